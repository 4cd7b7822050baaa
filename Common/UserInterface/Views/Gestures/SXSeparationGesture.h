#pragma once

#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

/// Moves the line between two notes; they follow when the button is released. The ends of a segment follow at once.
class SXSeparationGesture : public SXNoteGesture {
public:
    using SXNoteGesture::SXNoteGesture;

    void drag(const Movement& movement) override;
    void finish() override;
    void drawImage() override;

private:
    void dragSegmentEnd(double seconds);

    double _seconds = 0; ///< by which the pointer is ahead of what it drags
};
