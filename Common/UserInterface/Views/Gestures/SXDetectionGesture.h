#pragma once

#include "Common/UserInterface/Views/Gestures/SXValueGesture.h"

#include <array>

/// The user shows where he hears the pitch of notes, and they are detected again around it. Who lets go with a flick
/// means another octave.
class SXDetectionGesture : public SXValueGesture {
public:
    void drag(const Movement& movement) override;
    void finish() override;

private:
    friend class SXValueGesture;
    using SXValueGesture::SXValueGesture;

    std::array<float, 2> _lastMoves{}; ///< downwards, in pixels
};
