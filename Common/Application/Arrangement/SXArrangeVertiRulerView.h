#pragma once

#include "Common/UserInterface/Rulers/SXZoroVertiRulerView.h"

class SXArrangement;

/// The headers of the tracks, to the left of them: their names, and the buttons for solo, mute and recording.
///
/// Headers are dragged to give the tracks another order, by their lower border to change a track's height, and by the
/// right edge to make all of them wider. Two clicks on a name let the user type another one.
class SXArrangeVertiRulerView : public SXZoroVertiRulerView {
    ZK_OBJECT(SXArrangeVertiRulerView, SXZoroVertiRulerView)
public:
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

    /// Hears of its mixer. Whoever shows the ruler sets it, and null before the phrase goes.
    void setArrangement(SXArrangement* arrangement);

    /// The user's choice.
    float getRuleThickness() override;

private:
    ZKRef<SXArrangement> _arrangement;
    float _headerWidth = -1;
};
