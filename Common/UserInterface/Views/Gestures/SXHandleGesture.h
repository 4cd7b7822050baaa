#pragma once

#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

/// Turns and stretches the arm of a time handle, and so bends the speed of the selected notes.
class SXHandleGesture : public SXNoteGesture {
public:
    /// Grabs the arm whose end is there, if any.
    SXHandleGesture(SXEditorView* view, ZKPoint point);

    void drag(const Movement& movement) override;
    void finish() override;

private:
    enum class Arm { None, Outgoing, Incoming, Back };
    Arm findArm(ZKPoint point) const;
    /// From the anchor to the arm's end; for arms that reach back, the other way round. Upwards is positive.
    ZKPoint getArmVector(ZKPoint movement) const;

    const Arm _arm;
};
