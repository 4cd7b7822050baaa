#pragma once

#include "ZKUserInterface/Tables/ZKTableView.h"

class SXFileBrowserController;

/// The places where the user begins in the Tune Depot, with a line between the volumes and his own.
class SXFileBrowserRootTableView : public ZKTableView {
    ZK_OBJECT(SXFileBrowserRootTableView, ZKTableView)
public:
    /// Not retained.
    void setController(SXFileBrowserController* controller) { _controller = controller; }
    void drawRect(ZKRect rect) override;

private:
    SXFileBrowserController* _controller = nullptr;
};
