#pragma once

#include "Common/UserInterface/Representations/SXMelodyDisplayRep.h"
#include "Common/UserInterface/Representations/SXNoteDisplayRep.h"
#include "Common/UserInterface/Views/SXEditorView.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "tests/Common/Model/Arrangements/SampleArrangement.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

/// A bar at the time and the pitch of its note.
class SampleEditorNoteRep : public SXNoteDisplayRep {
public:
    SampleEditorNoteRep() : SXNoteDisplayRep(SXEditorNoteRepType) {}

protected:
    void layout() override {
        const auto* view = static_cast<SXEditorView*>(getRepresentationView());
        const float x = view->getXForTime(getNote()->getStartTime());
        const float height = 100 * view->getPixelsPerCent();
        const float middle = view->getOriginY() - getNote()->getPitch() * view->getPixelsPerCent();
        _bounds = {x, middle - height / 2, view->getXForTime(getNote()->getEndTime()) - x, height};
        _hitRect = _extendedBounds = _bounds;
    }
    void drawItem(ZKGraphicsContext* context, ZKRect) override {
        context->setColor(isSelected() ? ZKColor::colorWithRGB(0.9F, 0.3F, 0.1F)
                                       : ZKColor::colorWithRGB(0, 0.4F, 0.3F));
        context->fillRect(_bounds);
    }
};

/// Shows the notes, and no silences.
class SampleEditorMelodyRep : public SXMelodyDisplayRep {
    ZK_OBJECT(SampleEditorMelodyRep, SXMelodyDisplayRep)
public:
    SampleEditorMelodyRep() : SXMelodyDisplayRep(SXEditorMelodyRepType) {}

    ZKList* getItemsForRepType(ZTRepresentationType) override {
        const ZKRef<ZKList> notes = ZKNew<ZKList>();
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(getMelody()->getMelodyNotes()))
            if (!note->isNonTonal())
                notes->addObject(note);
        return ZKRef<ZKList>(notes).autorelease();
    }
    ZKRef<ZTDisplayRep> createRepresentationOfType(ZTRepresentationType) override {
        return ZKNew<SampleEditorNoteRep>();
    }
};

class SampleEditorView : public SXEditorView {
public:
    SXArrangement* getArrangement() override { return arrangement; }
    const char* getMelodyRepresentationClassname() override { return "SampleEditorMelodyRep"; }
    void updateRepresentationTypes() override {
        _displayedRepresentationTypes = _selectableRepresentationTypes = {SXEditorNoteRepType};
        if (_currentRepresentation)
            _currentRepresentation->setRepTypes(_displayedRepresentationTypes);
    }
    void setTimeGrid(int32_t mode, int32_t quanta) {
        _timeDisplayMode = mode;
        _quantizeQuanta = quanta;
        discardDrawing();
    }
    void chooseTool(SXNoteTool tool) { _tool = tool; }

    ZKRef<SXArrangement> arrangement;
};

/// A phrase of quarter notes in a window, as an editor shows it first.
struct EditorFixture : WindowFixture {
    explicit EditorFixture(int32_t noteCount = 8) : sample(noteCount) {
        window->setContentSize({windowWidth, windowHeight});
        clipView->setEnclosingFrame({0, 0, windowWidth, windowHeight});
        window->getRootView()->addSubview(clipView);
        view->arrangement = sample.phrase;
        view->setFrame({0, 0, windowWidth, windowHeight});
        clipView->setDocumentView(view);
        view->setArrangement(sample.phrase);
        draw();
    }
    ~EditorFixture() {
        view->removeAllRepresentations();
        clipView->removeFromSuperview();
    }

    void draw() {
        view->invalidateChangedRepresentations();
        window->displayIfNeeded();
    }
    void perform(const char* action) {
        view->performAction(ZKAction::actionWithName(ZKString::createWithCString(action)));
        endUserAction();
    }
    void endUserAction() {
        sample.phrase->getUndoManager()->closeCurrentFrame();
        draw();
    }
    void select(const std::vector<int32_t>& indices) {
        const ZKRef<ZKList> notes = ZKNew<ZKList>();
        for (int32_t index : indices)
            notes->addObject(sample.getNote(index));
        view->getCurrentRepresentation()->deselectAllSubRepresentations();
        view->getCurrentRepresentation()->selectRepresentationsOfItems({SXEditorNoteRepType}, notes);
    }
    std::vector<int32_t> getSelection() const {
        std::vector<int32_t> indices;
        for (ZKObject* note : *view->getSelectedNotes())
            indices.push_back(sample.melody->getMelodyNotes()->getIndexOfObject(note));
        return indices;
    }
    std::vector<int> getPitches() const {
        std::vector<int> pitches;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.melody->getMelodyNotes()))
            pitches.push_back(static_cast<int>(std::lround(note->getPitch())));
        return pitches;
    }
    void keepPicture(const std::string& name) const {
        ::keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
    }

    static constexpr float windowWidth = 800;
    static constexpr float windowHeight = 400;
    SampleArrangement sample;
    ZKRef<ZKClipView> clipView = ZKNew<ZKClipView>();
    ZKRef<SampleEditorView> view = ZKNew<SampleEditorView>();
};
