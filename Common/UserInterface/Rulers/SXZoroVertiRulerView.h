#pragma once

#include "Common/UserInterface/Rulers/SXZoroRulerView.h"

/// A ruler beside a note view.
class SXZoroVertiRulerView : public SXZoroRulerView {
public:
    ZKPoint convertPointFromClientView(ZKPoint point) override { return {0, point.y}; }
};
