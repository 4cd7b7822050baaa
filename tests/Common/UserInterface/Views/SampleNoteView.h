/*
 * Provides a small but working note view and the window around it, which the tests of SXZoroView
 * share. Notes are plain blocks whose place follows from time and pitch, so tests can work out
 * pixels by hand. Pointer events pass through mouseDown, mouseDragged and mouseUp, which log
 * themselves and either move the selected notes or draw a selection rectangle. The fixture
 * connects phrase, representations, clip view and window; draw() must follow a change before its
 * pixels are read.
 */
#pragma once

#include "Common/UserInterface/Representations/SXMelodyDisplayRep.h"
#include "Common/UserInterface/Representations/SXNoteDisplayRep.h"
#include "Common/UserInterface/Views/Melody/SXPlayPositionLine.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "tests/Common/Model/Arrangements/SampleArrangement.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

/// A blue block at the time of its note, and as high as its pitch says; a red one while it is selected.
class SampleNoteRep : public SXNoteDisplayRep {
public:
    SampleNoteRep() : SXNoteDisplayRep(SXEditorNoteRepType) {}

protected:
    void layout() override {
        const auto* view = static_cast<SXZoroView*>(getRepresentationView());
        const float x = view->getXForTime(getNote()->getStartTime());
        // Pitch 6000 lies at 200, and every 100 above it is 10 pixels higher, so 7200 lies at 80.
        // At 66 pixels a second a note of half a second is 33 wide.
        _bounds = {x, 200 - (getNote()->getPitch() - 6000) / 10, view->getXForTime(getNote()->getEndTime()) - x, 40};
        // A click hits exactly what is painted, with no margin around the block.
        _hitRect = _extendedBounds = _bounds;
    }
    void drawItem(ZKGraphicsContext* context, ZKRect) override {
        context->setColor(isSelected() ? ZKColor::colorWithRGB(1, 0, 0) : ZKColor::colorWithRGB(0, 0, 1));
        context->fillRect(_bounds);
    }
};

class SampleMelodyRep : public SXMelodyDisplayRep {
public:
    SampleMelodyRep() : SXMelodyDisplayRep(SXEditorMelodyRepType) {}

    // The type is ignored: this melody has notes as its only items.
    ZKList* getItemsForRepType(ZTRepresentationType) override { return getMelody()->getMelodyNotes(); }
    ZKRef<ZTDisplayRep> createRepresentationOfType(ZTRepresentationType) override { return ZKNew<SampleNoteRep>(); }
};

/// The window's controller, as far as a view asks for it.
struct SampleHost final : SXMelodyViewHost {
    // The view under test answers its own arrangement and does not need the host's.
    SXArrangement* getArrangement() override { return nullptr; }
    bool isNoteAdaptionToTempoActive() override { return adaptsNotes; }
    void setNoteAdaptionToTempoActive(bool isActive) override { adaptsNotes = isActive; }
    void timeScaleDidChange() override {}
    void selectionDidChange(bool) override {}
    ZKRect getInspectorRect() override { return {}; }
    void showAuxiliaryViews(bool) override {}
    // Opens nothing and only remembers the note, for a test to look at.
    void openDefinitionEditorForNote(SXMelodyNote* note) override { editedNote = note; }

    bool adaptsNotes = false;
    SXMelodyNote* editedNote = nullptr;
};

/// The simplest view of notes: it selects those that are clicked or lie in a rectangle, and moves them sideways.
class SampleNoteView : public SXZoroView {
public:
    SXArrangement* getArrangement() override { return arrangement; }
    SXMelodyViewHost* getWindowController() override { return &host; }
    void updateRepresentationTypes() override {
        _displayedRepresentationTypes = _selectableRepresentationTypes = {SXEditorNoteRepType};
    }
    bool usesContextCursors() override { return true; }
    // Passes over SXZoroView's background and goes straight to the base class, which keeps the
    // picture simple.
    void drawBackground(ZKRect rect) override { ZTRepresentationView::drawBackground(rect); }

    void mouseDown(ZKPoint point, int32_t, int32_t) override {
        log += "down ";
        _mouseDownLocation = point;
        // Null over empty space. mouseDragged relies on this to tell moving notes from drawing a
        // rectangle.
        _mouseRepresentation = _currentRepresentation->hitTestForTypes(_selectableRepresentationTypes, point);
        if (SXNoteDisplayRep* note = static_cast<SXNoteDisplayRep*>(_mouseRepresentation))
            selectNote(note->getNote());
    }
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t) override {
        log += "drag ";
        if (_mouseRepresentation) {
            // The distance since the last event, not since the press, so the steps add up. 10
            // pixels at 66 a second are about 0.15 s.
            const double seconds = getTimeAtX(point.x) - getTimeAtX(previousPoint.x);
            getCurrentMelody()->moveSelectedNotesTime(0, seconds);
        } else {
            // Always measured from the place of the press, so each event replaces the rectangle as
            // a whole.
            _selectionRect = ZKMakeRect(_mouseDownLocation.x, _mouseDownLocation.y, point.x - _mouseDownLocation.x,
                                        point.y - _mouseDownLocation.y);
            updateSelectionRect(false);
        }
    }
    void mouseUp(ZKPoint, int32_t) override {
        log += "up ";
        // An empty frame takes the selection rectangle away, and does no harm after a move.
        setSelectionFrame({});
    }
    // Only records the rectangle; scale and scroll position stay as they were.
    void zoomToRect(ZKRect rect, bool) override { zoomedRect = rect; }
    void zoomBy(float horizontalFactor, float, int32_t mode) override {
        // The scale changes and the old layout is dropped before SXZoroView takes over. The
        // vertical factor is replaced by 1, so only time is zoomed.
        _pixelsPerSecond *= horizontalFactor;
        invalidateAllRepresentations();
        SXZoroView::zoomBy(horizontalFactor, 1, mode);
    }

    // Does not invalidate anything. A test that reads bounds afterwards has to call
    // invalidateAllRepresentations() itself.
    void setPixelsPerSecond(float pixels) { _pixelsPerSecond = pixels; }
    float getFollowFraction() const { return _playPositionLine->getFollowFraction(); }

    ZKRef<SXArrangement> arrangement;
    SampleHost host;
    ZKRect zoomedRect;
    std::string log;
};

/// A phrase in a window, 400 x 300, that shows a part of the view.
struct NoteViewFixture : WindowFixture {
    explicit NoteViewFixture(int32_t noteCount = 8, int32_t playCount = 1) : sample(noteCount, playCount) {
        window->setContentSize({400, 300});
        clipView->setEnclosingFrame({0, 0, 400, 300});
        window->getRootView()->addSubview(clipView);
        // Set first, since the view answers getArrangement() from this field while the rest is put
        // together.
        view->arrangement = sample.phrase;
        // Larger than the clip view in both directions, so there is room to scroll.
        view->setFrame({0, 0, 2000, 600});
        clipView->setDocumentView(view);
        view->addRepresentation(melodyRep);
        // The melody and the types come before the representation is made current, so the first
        // layout already finds the notes.
        melodyRep->setDisplayedItem(sample.melody);
        melodyRep->setRepTypes({SXEditorNoteRepType});
        view->setCurrentRepresentation(melodyRep);
        view->updateRepresentationBounds();
        draw();
    }
    ~NoteViewFixture() {
        // The view is deactivated while its representation and clip view are still attached; then
        // these are taken apart from the inside out.
        view->deactivate();
        melodyRep->removeRepresentation();
        clipView->removeFromSuperview();
    }

    /// What the end of a user's action does.
    void draw() {
        view->invalidateChangedRepresentations();
        window->displayIfNeeded();
    }
    /// On the screen, of a place in the view.
    platform::PixelPoint at(float x, float y) const {
        // Takes the scroll position into account, so the answer holds only until the view scrolls.
        // Fractions of a pixel are cut off.
        const ZKPoint point = view->convertPointToScreen({x, y});
        return {static_cast<int>(point.x), static_cast<int>(point.y)};
    }
    void select(std::initializer_list<int32_t> indices) {
        const ZKRef<ZKList> notes = ZKNew<ZKList>();
        for (const int32_t index : indices)
            notes->addObject(sample.getNote(index));
        // Replaces the selection; an empty list leaves nothing selected.
        view->selectOnlyNotes(notes);
    }
    void send(const char* name, float value = 0, ZKObject* object = nullptr) {
        view->performActionWithValue(ZKAction::actionWithName(ZKString::createWithCString(name)), value, object);
    }
    /// Ends the user's action. Answers what undoing it would be called.
    std::string takeStepName() const {
        ZKUndoManager* undoManager = sample.phrase->getUndoManager();
        // Closing the frame first makes the changes since the last step count as the newest one.
        // Without a frame or a name the answer is an empty text.
        undoManager->closeCurrentFrame();
        ZKUndoStackFrame* frame = undoManager->getLastUndoFrame();
        return frame && frame->getActionName() ? frame->getActionName()->getUTF8String() : std::string();
    }
    std::vector<int32_t> getSelection() const {
        std::vector<int32_t> indices;
        for (ZKObject* note : *view->getSelectedNotes())
            indices.push_back(sample.melody->getMelodyNotes()->getIndexOfObject(note));
        return indices;
    }

    // Members are destroyed from the last to the first, so the phrase outlives the view and the
    // representations that show it.
    SampleArrangement sample;
    ZKRef<ZKClipView> clipView = ZKNew<ZKClipView>();
    ZKRef<SampleNoteView> view = ZKNew<SampleNoteView>();
    ZKRef<SampleMelodyRep> melodyRep = ZKNew<SampleMelodyRep>();
};
