#pragma once

#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

/// Moves a note below its beat: another moment of the sound falls on it.
class SXNoteAnchorGesture : public SXNoteGesture {
public:
    using SXNoteGesture::SXNoteGesture;

    void drag(const Movement& movement) override;
};
