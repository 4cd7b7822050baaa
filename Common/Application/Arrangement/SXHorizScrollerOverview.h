#pragma once

#include "Common/Application/Arrangement/SXScrollerOverview.h"

/// Shows how loud a melody is from its beginning to its end. The ends of the scroller's knob can be dragged to see more
/// or less of it.
class SXHorizScrollerOverview : public SXScrollerOverview {
    ZK_OBJECT(SXHorizScrollerOverview, SXScrollerOverview)
};
