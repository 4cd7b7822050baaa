#pragma once

#include "Common/UserInterface/Views/Gestures/SXDraggedPitches.h"
#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

/// Moves the selected notes up and down, freely or from step to step of the scale. With Shift and Alt it is copies of
/// them that move, on the next track.
class SXPitchGesture : public SXNoteGesture {
public:
    using SXNoteGesture::SXNoteGesture;

    void drag(const Movement& movement) override;
    void finish() override;
    void drawImage() override;
    float getRisenCents() const override { return _risenCents; }

private:
    bool wantsCopies(int32_t keyFlags) const;
    void copyNotes(const Movement& movement);
    void movePitch(float cents);
    void placeImageAtPointer();

    std::optional<SXDraggedPitches> _formerPitches; ///< once the notes have moved
    float _distance = 0;                            ///< from the press, downwards and in pixels, until there are copies
    float _pendingCents = 0;                        ///< the way of the pointer until they came
    float _risenCents = 0;
    bool _hasMoved = false;
    bool _hasCopied = false;
};
