#pragma once

#include "Common/UserInterface/Rulers/SXZoroHorizRulerView.h"

/// The time ruler of note editors.
class SXEditorHorizRulerView : public SXZoroHorizRulerView {
    ZK_OBJECT(SXEditorHorizRulerView, SXZoroHorizRulerView)
};
