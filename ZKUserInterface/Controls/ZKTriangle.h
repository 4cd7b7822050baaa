#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// Opens and closes a section of its window, right below itself. The views of the section come from a window of their
/// own, and go back there when it is closed.
class ZKTriangle : public ZKControl {
    ZK_OBJECT(ZKTriangle, ZKControl)
public:
    /// Without one the triangle only changes its value.
    void setContentWindow(ZKWindow* window) { _contentWindow = window; }
    void openTriangle();
    void closeTriangle();

    void handleEvent(ZKEvent* event) override;
    void drawRect(ZKRect rect) override;

private:
    void showSection();
    void hideSection();
    /// In the superview; its height is that of the content.
    ZKRect getSectionRect();

    ZKRef<ZKWindow> _contentWindow;
    ZKRef<ZKList> _movedViews; ///< null while the section is closed
};
