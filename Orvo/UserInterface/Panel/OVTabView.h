#pragma once

#include "ZKUserInterface/Views/ZKTabView.h"

/// The panel's pages: their tabs are narrow and stand at the left.
class OVTabView : public ZKTabView {
    ZK_OBJECT(OVTabView, ZKTabView)
public:
    ZKRect getTabRect(int32_t index) override;
};
