#pragma once

#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

/// Does at once what the tool does with a double click: it resets a value, puts notes on their beats or the scale, or
/// separates and combines them. A drag that follows does nothing.
class SXDoubleClick : public SXNoteGesture {
public:
    SXDoubleClick(SXEditorView* view, SXNoteTool tool) : SXNoteGesture(view), _tool(tool) {}

    /// On what the first click has hit.
    void perform(ZKPoint point, int32_t keyFlags);
    void drag(const Movement&) override {}
    void tellFailure() override;

private:
    void changeNotes(SXMelodyNote* note);
    void snapNotesToScale();
    void redetectNotes();

    // -- Notes and segments

    void separate(double time);
    bool combineAtSeparator();
    bool splitOrCombineNotes(double time);
    void splitOrCombineSegments();
    void combineWithNeighbour(bool isAfter);
    void splitSegment();
    void combineSegments();

    // -- On empty space

    void makeKeyOfPitch(float cents);
    void toggleTempoChange(double time, bool shiftsFollowing);
    void followTempoChange(ZKList* barPositions);

    const SXNoteTool _tool;
    bool _segmentsDontFit = false;
    bool _notesCannotFollow = false;
};
