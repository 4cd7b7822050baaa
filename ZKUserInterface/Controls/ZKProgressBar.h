#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// Shows how much of something is done: a float value from 0 to 1.
class ZKProgressBar : public ZKControl {
    ZK_OBJECT(ZKProgressBar, ZKControl)
public:
    void drawRect(ZKRect rect) override;
    bool isOpaque() override;

private:
    bool _isIndetermined = false; ///< documents have it, nothing draws it
};
