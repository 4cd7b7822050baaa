#pragma once

#include "ZKUserInterface/Controls/ZKToolBox.h"
#include "ZKUserInterface/Views/ZKView.h"

/// Shows a popped up tool box, or the subtools of its selected tool, and selects what is under the pointer.
class ZKToolBoxWorkerView : public ZKView {
    ZK_OBJECT(ZKToolBoxWorkerView, ZKView)
public:
    /// Not retained.
    void setToolBox(ZKToolBox* toolBox, bool showsSubtools);

    /// A point on the screen. False when no tool is there.
    bool selectToolAtPoint(ZKPoint point);

    void drawRect(ZKRect rect) override;

private:
    void selectTool(int32_t index);
    void selectSubtool(int32_t index);
    void showToolTipOfTool(const ZKToolBoxTool* tool, ZKRect cell);

    ZKToolBox* _toolBox = nullptr;
    bool _showsSubtools = false;
};
