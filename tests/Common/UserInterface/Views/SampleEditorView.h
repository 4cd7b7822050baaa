/*
 * Puts an editor view with adjustable parts into a window, for tests that need a laid-out phrase
 * without the full application. The view answers its arrangement, time track and host from plain
 * fields, so a test sets these instead of building a controller. The fixture joins phrase, clip
 * view and window and draws once, after which tests perform actions, select notes and compare
 * pitches or pictures. Changes become visible through draw(), which perform() and endUserAction()
 * call themselves.
 */
#pragma once

#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "Common/UserInterface/Views/SXSavedTimeTrack.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "tests/Common/Model/Arrangements/SampleArrangement.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

class SampleEditorView : public SXEditorView, public SXSavedTimeTrack {
public:
    SXArrangement* getArrangement() override { return arrangement; }
    SXTimeTrack* getSavedTimeTrack() override { return savedTimeTrack; }
    bool showsPitchCurves() override { return alwaysShowsPitchCurves || SXEditorView::showsPitchCurves(); }
    SXMelodyViewHost* getWindowController() override { return host; }
    /// All tools show the same, unless the test is about them.
    void updateRepresentationTypes() override {
        if (followsTool)
            return SXEditorView::updateRepresentationTypes();
        // Whatever is shown can also be selected. The current representation may still be missing
        // when this is called, hence the check.
        _displayedRepresentationTypes = _selectableRepresentationTypes = shownTypes;
        if (_currentRepresentation)
            _currentRepresentation->setRepTypes(_displayedRepresentationTypes);
    }
    // Writes the fields directly, so the drawing has to be discarded here.
    void setTimeGrid(int32_t mode, int32_t quanta) {
        _timeDisplayMode = mode;
        _quantizeQuanta = quanta;
        discardDrawing();
    }
    void stopNotePreview() override {
        // The preview has already stopped when the exception is raised, so a test of a failing
        // release leaves no note sounding.
        SXEditorView::stopNotePreview();
        if (failsAtRelease)
            ZKRaiseExceptionWithName("SampleException");
    }
    void chooseTool(SXNoteTool tool) { _tool = tool; }
    void setScales(float pixelsPerSecond, float pixelsPerCent) {
        _pixelsPerSecond = pixelsPerSecond;
        _pixelsPerCent = pixelsPerCent;
        // An octave is 1200 cents: at 0.1 pixels per cent it is 120 pixels high. The frame is
        // updated after the representations are invalidated, as it depends on the new scales.
        _octaveHeight = static_cast<int32_t>(std::lround(1200 * pixelsPerCent));
        invalidateAllRepresentations();
        updateFrameToContent();
        discardDrawing();
    }

    ZKRef<SXArrangement> arrangement;
    ZKRef<SXTimeTrack> savedTimeTrack;
    bool alwaysShowsPitchCurves = false;
    ZTRepresentationTypes shownTypes{SXEditorNoteRepType};
    SXMelodyViewHost* host = nullptr;
    bool followsTool = false;
    bool failsAtRelease = false;
};

/// A phrase of quarter notes in a window, as an editor shows it first.
struct EditorFixture : WindowFixture {
    using MakeView = ZKRef<SampleEditorView> (*)();
    // A plain function pointer, so a test can pass a lambda without captures that makes a subclass
    // of the view.
    explicit EditorFixture(
        int32_t noteCount = 8, MakeView makeView = [] { return ZKNew<SampleEditorView>(); })
        : sample(noteCount), view(makeView()) {
        window->setContentSize({windowWidth, windowHeight});
        clipView->setEnclosingFrame({0, 0, windowWidth, windowHeight});
        window->getRootView()->addSubview(clipView);
        // Must come before setArrangement, because getArrangement() answers this field.
        view->arrangement = sample.phrase;
        view->setFrame({0, 0, windowWidth, windowHeight});
        clipView->setDocumentView(view);
        view->setArrangement(sample.phrase);
        draw();
    }
    ~EditorFixture() {
        // The representations go while the view, its clip view and the phrase are all still there.
        view->removeAllRepresentations();
        clipView->removeFromSuperview();
    }

    void draw() {
        view->invalidateChangedRepresentations();
        window->displayIfNeeded();
    }
    void perform(const char* action) {
        view->performAction(ZKAction::actionWithName(ZKString::createWithCString(action)));
        // Closes the undo frame, so each performed action is a step of its own.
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
        // Clears the old selection first, so that exactly the given notes are selected.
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
    // Declared before the views, so the phrase is destroyed after them.
    SampleArrangement sample;
    ZKRef<ZKClipView> clipView = ZKNew<ZKClipView>();
    ZKRef<SampleEditorView> view;
};
