#pragma once

#include "Common/UserInterface/Views/Editor/SXEditorView.h"

/// What the pointer does in a note editor from the press of its button to the release. The editor makes one at each
/// press, as the tool says and what lies under the pointer, and tells it of every movement.
///
/// All that a gesture changes is one step of undo. Where notes move in steps, an image follows the pointer meanwhile.
class SXNoteGesture {
public:
    struct Movement {
        ZKPoint point;
        ZKPoint previousPoint;
        int32_t keyFlags;

        float getDx() const { return point.x - previousPoint.x; }
        float getDy() const { return point.y - previousPoint.y; }
    };

    explicit SXNoteGesture(SXEditorView* view) : _view(view) {}
    virtual ~SXNoteGesture() = default;
    SXNoteGesture(const SXNoteGesture&) = delete;
    SXNoteGesture& operator=(const SXNoteGesture&) = delete;

    virtual void drag(const Movement& movement) = 0;
    /// The button is released, or the pointer was lost.
    virtual void finish() {}
    /// When all is done: an alert lets others act.
    virtual void tellFailure() {}
    virtual void viewDidZoom() {}
    /// Draws what follows the pointer, in the view's pass.
    virtual void drawImage() {}
    /// How far the pointer has dragged the notes' values upwards; 0 for a gesture that does something else.
    virtual float getRisenCents() const { return 0; }

protected:
    static constexpr float shortestMove = 0.5F; ///< in pixels; less changes nothing

    SXMelody* getMelody() const { return _view->getCurrentMelody(); }
    /// Under the pointer when it was pressed. Null when an edit has removed it.
    ZTDisplayRep* getGrabbedRep() const { return _view->getMouseRepresentation(); }
    SXMelodyNote* getGrabbedNote() const;
    ZTRepresentationType getGrabbedType() const;
    /// Where the notes are, in cents of upward movement.
    float getCents(const Movement& movement) const { return -movement.getDy() / _view->getPixelsPerCent(); }
    double getSeconds(const Movement& movement) const { return movement.getDx() / _view->getPixelsPerSecond(); }
    /// Another note goes on with the pointer.
    void grabNoteAtTime(double seconds);
    void letNoteGo() { _view->_mouseRepresentation = nullptr; }

    /// Changes the current melody, which must be there, and answers what the change does.
    template <class Change>
    auto changeMelody(Change change) {
        const SXEditorView::Edit edit(_view);
        return change(getMelody());
    }
    /// The same as a part of the step of that name.
    template <class Change>
    auto edit(const char* undoTitle, Change change) {
        nameStep(undoTitle);
        return changeMelody(change);
    }
    void nameStep(const char* undoTitle);
    static void tellUser(const char* title, const char* message) {
        SXEditorView::tellUser(title, message, "EditorWindow");
    }
    static void tellThatTimeCannotChange() { SXEditorView::tellThatTimeCannotChange("EditorWindow"); }

    /// An empty rectangle takes the image away.
    void placeImage(ZKRect rect) { _view->setDragImageRect(rect); }
    ZKRect getImageRect() const { return _view->_dragFeedbackRect; }
    void redrawQuantizeMarks();

    /// Notes that snap to the scale remember where they would be without it, until the gesture ends.
    void foldPitchCorrectionsLater() { _view->_notesWereEdited = true; }
    static bool keepsChromaticNotes() { return SXEditorView::keepsChromaticNotes(); }

    // What the button was pressed with: 0 is free.
    int32_t getSnapQuanta() const { return _view->_mouseQuantizeQuanta; }
    int32_t getPitchSnapMode() const { return _view->_mousePitchSnapMode; }

    SXEditorView* const _view;
};
