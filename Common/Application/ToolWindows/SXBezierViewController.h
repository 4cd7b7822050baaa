#pragma once

#include "Common/Application/ToolWindows/SXBezierView.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

/// A window to look at the time curves of wave segments. Each time that it is opened it is a new one.
class SXBezierViewController : public ZKWindowController {
    ZK_OBJECT(SXBezierViewController, ZKWindowController)
public:
    static SXBezierViewController* getSharedController();
    SXBezierView* getBezierView() const { return _bezierView; }
    void openWindow() override;

private:
    ZKRef<SXBezierView> _bezierView;
};
