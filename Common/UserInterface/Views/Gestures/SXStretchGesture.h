#pragma once

#include "Common/UserInterface/Views/Gestures/SXTimeGesture.h"

/// Moves one end of the selected notes. A note within them that is grabbed takes its neighbours along, and what lies at
/// both ends stays; upward movement bends how they share the change.
class SXStretchGesture : public SXTimeGesture {
public:
    explicit SXStretchGesture(SXEditorView* view);

    void drag(const Movement& movement) override;

private:
    SXMelodyNote* findAnchorNote() const;
    bool changeTime(double seconds, int32_t direction) override;
    double getStepDuration(int32_t direction) const override { return _firstStepDuration; }
    ZKRect getRectAtPointer(ZKRect noteRect, float distance) override;

    ZKRef<ZKList> _notes;
    ZKRef<SXMelodyNote> _anchorNote; ///< null when a whole end moves
    bool _movesStart = false;
    float _distance = 0; ///< upwards since the press, in cents
};
