#pragma once

#include "Common/Application/Arrangement/SXScrollerOverview.h"

/// Shows the pitches of a melody's notes beside a note editor. The ends of the scroller's knob can be dragged to see
/// more or fewer of them.
class SXVertiScrollerOverview : public SXScrollerOverview {
    ZK_OBJECT(SXVertiScrollerOverview, SXScrollerOverview)
};
