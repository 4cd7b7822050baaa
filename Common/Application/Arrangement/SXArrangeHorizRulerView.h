#pragma once

#include "Common/UserInterface/Rulers/SXZoroHorizRulerView.h"

/// The time ruler above the tracks of a phrase.
class SXArrangeHorizRulerView : public SXZoroHorizRulerView {
    ZK_OBJECT(SXArrangeHorizRulerView, SXZoroHorizRulerView)
};
