#pragma once

#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

/// Upward and downward movement bends the way of the pitch from note to note.
class SXTransitionGesture : public SXNoteGesture {
public:
    using SXNoteGesture::SXNoteGesture;

    void drag(const Movement& movement) override;
};
