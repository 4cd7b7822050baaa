#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"
#include "ZKUserInterface/Tables/ZKOutlineViewDataSource.h"

/// A window for one class of the allocation monitor, with room for its objects.
class ZKAllocationClassCtrl : public ZKWindowController, public ZKOutlineViewDataSource {
    ZK_OBJECT(ZKAllocationClassCtrl, ZKWindowController)
public:
    void setMonitoredClass(ZKClassDescription* description) { _monitoredClass = description; }

    void openWindow() override;

private:
    ZKClassDescription* _monitoredClass = nullptr; ///< lives as long as the program
};
