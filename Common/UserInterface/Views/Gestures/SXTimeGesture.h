#pragma once

#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

/// Takes the selected notes along in time, freely or from step to step of the grid.
class SXTimeGesture : public SXNoteGesture {
public:
    explicit SXTimeGesture(SXEditorView* view);

    void drag(const Movement& movement) override;
    void drawImage() override;

protected:
    /// False when the notes can't follow. Without a direction it is a free movement, else a step of the grid.
    virtual bool changeTime(double seconds, int32_t direction);
    /// Where the pointer has the note that stands there.
    virtual ZKRect getRectAtPointer(ZKRect noteRect, float distance);

private:
    void placeImageAtPointer();

    double _stepDuration = 0; ///< at the grabbed note, in seconds; 0 without a grid
    double _remainder = 0;    ///< seconds by which the pointer is ahead of the notes
};
