#pragma once

#include "ZKUserInterface/Controls/ZKToolBox.h"
#include "ZKUserInterface/Views/ZKView.h"

/// Shows a tool box in a window. A click chooses a tool; a longer one opens the whole box.
class ZKToolBoxView : public ZKView {
    ZK_OBJECT(ZKToolBoxView, ZKView)
public:
    void setToolBox(ZKToolBox* toolBox);

    void sizeToFit() override;
    void drawRect(ZKRect rect) override;
    void handleEvent(ZKEvent* event) override;
    void handleNotification(ZKNotification* notification) override;
    ZKString* getToolTipAtPoint(ZKPoint point) override;
    ZKRect getToolTipRectAtPoint(ZKPoint point) override;
    double getToolTipDelay() override { return 0.2; }

private:
    ZKRef<ZKToolBox> _toolBox;
};
