#pragma once

#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

/// Assigns a note to the next beat as soon as the pointer reaches it. With the tool for quantizing, upward movement
/// draws the selected notes closer to their beats.
class SXBeatGesture : public SXNoteGesture {
public:
    SXBeatGesture(SXEditorView* view, bool quantizes) : SXNoteGesture(view), _quantizes(quantizes) {}

    void drag(const Movement& movement) override;

private:
    void changeQuantize(float cents);
    void assignToBeat(const Movement& movement);

    const bool _quantizes;
    double _seconds = 0; ///< since the press, or since the last beat
};
