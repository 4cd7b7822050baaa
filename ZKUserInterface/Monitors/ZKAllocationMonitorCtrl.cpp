#include "ZKUserInterface/Monitors/ZKAllocationMonitorCtrl.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Views/ZKAllocationMonitorView.h"
#include "ZKUserInterface/Views/ZKBoxView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

ZK_DESCRIBE(ZKAllocationMonitorCtrl);

namespace {

constexpr int32_t staysLeft = ZKViewMaxXMargin | ZKViewMaxYMargin;
constexpr int32_t staysRight = ZKViewMinXMargin | ZKViewMaxYMargin;
constexpr int32_t growsWider = ZKViewWidthSizable | ZKViewMaxYMargin;
constexpr int32_t growsBothWays = ZKViewWidthSizable | ZKViewHeightSizable;

} // namespace

// -- Its window

template <class Control>
Control* ZKAllocationMonitorCtrl::add(ZKRect frame, int32_t mask, ZKString* title, const char* actionName,
                                      ZKString* toolTip) {
    const ZKRef<Control> control = ZKNew<Control>();
    control->setFrame(frame);
    control->setAutoresizingMask(mask);
    control->setTitle(title);
    control->setActionName(actionName ? ZKString::createStaticWithConstCString(actionName) : nullptr);
    control->setResponder(this);
    control->setToolTip(toolTip);
    getWindow()->addSubview(control);
    return control;
}

ZKPopUpButton* ZKAllocationMonitorCtrl::addPopUp(ZKRect frame, ZKList* titles, const char* actionName) {
    auto* popUp = add<ZKPopUpButton>(frame, staysLeft, nullptr, actionName);
    popUp->setItemTitles(titles);
    popUp->setIntValue(0);
    return popUp;
}

void ZKAllocationMonitorCtrl::openWindow() {
    openWindowWithStyleMask(4);
    getWindow()->setTitle("Object Allocation"_zk);
    getWindow()->setContentSize({600, 275});

    add<ZKButton>({508, 12, 40, 20}, staysRight, "Mem"_zk, "-11008", "Check"_zk);
    add<ZKButton>({548, 12, 40, 20}, staysRight, "XML"_zk, "-11009", "XML"_zk);
    add<ZKLabel>({2, 15, 80, 21}, staysLeft, "Snapshot:"_zk, nullptr);
    _snapshotPopUp = addPopUp({90, 12, 80, 21}, ZKList::createWithObjects("1"_zk), "-11005");
    add<ZKButton>({180, 12, 70, 21}, staysLeft, "New"_zk, "-11006", "Tool Tip"_zk);
    _testField = add<ZKTextField>({440, 12, 56, 21}, growsWider, nullptr, "-11999");
    _testField->setFormatter(ZKNew<ZKByteFormatter>());
    _differenceSwitch = add<ZKSwitchButton>({280, 12, 156, 21}, staysLeft, "Difference to previous shot"_zk, "-11007");
    _differenceSwitch->setIsEnabled(false);

    add<ZKLabel>({2, 42, 60, 21}, staysLeft, "Sort By:"_zk, nullptr);
    _sortPopUp = addPopUp({70, 39, 100, 21}, ZKList::createWithObjects("Name"_zk, "Bytes"_zk, "Total"_zk, "Current"_zk),
                          "-11000");
    _totalSwitch = add<ZKSwitchButton>({180, 39, 100, 21}, staysLeft, "Show Total"_zk, "-11001");
    _bytesSwitch = add<ZKSwitchButton>({280, 39, 100, 21}, staysLeft, "Show Bytes"_zk, "-11002");
    add<ZKSwitchButton>({380, 39, 100, 21}, staysLeft, "Live Update"_zk, "-11003");
    add<ZKButton>({508, 39, 80, 21}, staysRight, "Update"_zk, "-11004", "Update"_zk);
    addMonitorView();
}

void ZKAllocationMonitorCtrl::addMonitorView() {
    const ZKRef<ZKBoxView> box = ZKNew<ZKBoxView>();
    box->setFrame({-2, 73, 604, 204});
    box->setAutoresizingMask(growsBothWays);
    getWindow()->addSubview(box);

    const ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    scrollView->setFrame({0, 75, 600, 200});
    scrollView->setAutoresizingMask(growsBothWays);
    scrollView->setHasHorizontalScroller(true);
    scrollView->setHasVerticalScroller(true);
    scrollView->getClipView()->setBackgroundColor(ZKColor::colorWithRGB(0.6f, 0.6f, 0.6f));
    getWindow()->addSubview(scrollView);
    _monitorView = ZKNew<ZKAllocationMonitorView>();
    _monitorView->setFrame({0, 75, 600, 200});
    scrollView->setDocumentView(_monitorView);
    _monitorView->setSortKey(ZKAllocationMonitorView::ByClassname);
}

ZKSize ZKAllocationMonitorCtrl::windowWillResize(ZKSize size) {
    return {std::max(size.width, 600.0f), std::max(size.height, 100.0f)};
}

// -- Its actions

void ZKAllocationMonitorCtrl::chooseSnapshot(int32_t index) {
    _differenceSwitch->setIsEnabled(index != 0);
    _monitorView->setSnapshotIndex(index);
}

void ZKAllocationMonitorCtrl::addSnapshot() {
    const int32_t count = _snapshotPopUp->getNumberOfItems();
    _monitorView->takeSnapshot();
    _snapshotPopUp->addItemWithTitle(ZKString::createWithFormat("%i", count + 1));
    _snapshotPopUp->setIntValue(count);
    chooseSnapshot(count);
}

void ZKAllocationMonitorCtrl::logPropertyList() {
    const ZKRef<ZKList> paths =
        ZKApplication::getApplication()->runOpenPanel(nullptr, ZKList::createWithObjects("xml"_zk), false, false);
    auto* path = paths ? paths->getLastObject<ZKFilePath>() : nullptr;
    ZKData* data = path ? ZKData::createWithContentsOfFile(path) : nullptr;
    if (!data)
        return;
    ZKDictionary* dictionary = ZKDictionary::createWithPropertyListData(data);
    ZKString* description = dictionary ? dictionary->getObjectDescription() : nullptr;
    ZKLog("%s", description ? description : ""_zk);
}

void ZKAllocationMonitorCtrl::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    const auto isNamed = [&](std::string_view other) { return name && name->isEqualToCString(other); };
    if (isNamed("-11000")) { // the view counts its keys from the other end
        _monitorView->setSortKey(ZKAllocationMonitorView::ByClassname - _sortPopUp->getIntValue());
    } else if (isNamed("-11001")) {
        _monitorView->setShowsTotals(_totalSwitch->getIntValue());
    } else if (isNamed("-11002")) {
        _monitorView->setShowsBytes(_bytesSwitch->getIntValue());
        _totalSwitch->setIsEnabled(!_bytesSwitch->getIntValue());
    } else if (isNamed("-11003")) {
        _monitorView->setUpdatesAutomatically(action->getIntValue());
    } else if (isNamed("-11004")) {
        _monitorView->update();
    } else if (isNamed("-11005")) {
        chooseSnapshot(_snapshotPopUp->getIntValue());
    } else if (isNamed("-11006")) {
        addSnapshot();
    } else if (isNamed("-11007")) {
        _monitorView->setComparesWithPreviousSnapshot(action->getIntValue());
    } else if (isNamed("-11008")) {
        ZKLogMemoryHandles();
    } else if (isNamed("-11009")) {
        logPropertyList();
    } else if (isNamed("-11999")) {
        ZKLog("Received action from %s", _testField->getTitle() ? _testField->getTitle() : ""_zk);
    } else if (ZKMenuItem* item = isNamed("-11998") ? action->getMenuItem() : nullptr) {
        item->setChecked(!item->isChecked());
    } else {
        Inherited::performAction(action);
    }
}
