#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"

/// The window "Object Allocation", which shows developers how many objects of each class there are.
class ZKAllocationMonitorCtrl : public ZKWindowController {
    ZK_OBJECT(ZKAllocationMonitorCtrl, ZKWindowController)
public:
    void openWindow() override;
    ZKSize windowWillResize(ZKSize size) override;
    void performAction(ZKAction* action) override;

private:
    template <class Control>
    Control* add(ZKRect frame, int32_t mask, ZKString* title, const char* actionName, ZKString* toolTip = nullptr);
    ZKPopUpButton* addPopUp(ZKRect frame, ZKList* titles, const char* actionName);
    void addMonitorView();
    void addSnapshot();
    void chooseSnapshot(int32_t index);
    void logPropertyList();

    // All of them belong to the window.
    ZKRef<ZKPopUpButton> _sortPopUp;
    ZKRef<ZKPopUpButton> _snapshotPopUp;
    ZKRef<ZKAllocationMonitorView> _monitorView;
    ZKRef<ZKSwitchButton> _totalSwitch;
    ZKRef<ZKSwitchButton> _bytesSwitch;
    ZKRef<ZKSwitchButton> _differenceSwitch;
    ZKRef<ZKTextField> _testField;
};
