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
    /// In seconds. A note that is moved may come to another tempo.
    virtual double getStepDuration(int32_t direction) const;
    /// Where the pointer has the note that stands there.
    virtual ZKRect getRectAtPointer(ZKRect noteRect, float distance);

    double _firstStepDuration = 0; ///< where the note was grabbed; 0 without a grid

private:
    void placeImageAtPointer();

    double _remainder = 0; ///< seconds by which the pointer is ahead of the notes
};
