#pragma once

#include "Common/UserInterface/Views/ZTRepresentationView.h"

/// A small picture of a whole melody in the scroller of its note view. The scroller's knob frames what is seen of it.
///
/// It is drawn anew after changes of the melody, but not while the user drags.
class SXScrollerOverview : public ZTRepresentationView {
    ZK_OBJECT(SXScrollerOverview, ZTRepresentationView)
public:
    /// Fills the track of the scroller that it was added to, from then on.
    void fitToScroller();

    bool linksItemToCurrentRepresentation() override { return false; }
};
