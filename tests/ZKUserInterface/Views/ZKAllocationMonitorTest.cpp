#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Monitors/ZKAllocationMonitorCtrl.h"
#include "ZKUserInterface/Views/ZKAllocationMonitorView.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKAllocationMonitorTest : public Test, protected WindowFixture {
protected:
    ZKAllocationMonitorTest() { ZKObject::setAllocationMonitorEnabled(true); }
    ~ZKAllocationMonitorTest() { ZKObject::setAllocationMonitorEnabled(false); }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
};

TEST_F(ZKAllocationMonitorTest, ComparesWithTheSnapshotBefore) {
    const ZKRef<ZKAllocationMonitorView> monitor = ZKNew<ZKAllocationMonitorView>();
    monitor->setFrame({0, 0, 400, 100});
    window->addSubview(monitor);
    monitor->update();
    EXPECT_EQ(monitor->getBounds().width, 5000);
    std::vector<ZKRef<ZKNumber>> numbers(100);
    for (ZKRef<ZKNumber>& number : numbers)
        number = ZKNew<ZKNumber>();
    monitor->takeSnapshot();
    monitor->update();
    monitor->setSnapshotIndex(1);
    monitor->setComparesWithPreviousSnapshot(true);
    window->displayIfNeeded();
    desktop.click({310, 200 + 13 + 6}); // the most come first
    EXPECT_EQ(monitor->getSelectedClass(), ZKNumber::classDescription());
    monitor->setSnapshotIndex(0);
    desktop.click({310, 290});
    EXPECT_NE(monitor->getSelectedClass(), ZKNumber::classDescription());
}

TEST_F(ZKAllocationMonitorTest, HasAWindow) {
    const ZKRef<ZKAllocationMonitorCtrl> controller = ZKNew<ZKAllocationMonitorCtrl>();
    controller->openWindow();
    const auto send = [&](const char* name) {
        controller->performAction(ZKAction::actionWithName(ZKString::createWithCString(name)));
    };
    send("-11004");
    send("-11006");
    send("-11004");
    const ZKRef<ZKWindow> opened = controller->getWindow();
    opened->displayIfNeeded();
    keepPicture(opened->getRootView()->getPlatformWindow()->picture(), "allocations");
    EXPECT_EQ(controller->windowWillResize({10, 10}), (ZKSize{600, 100}));
    send("-11008");
    opened->getRootView()->breakResponderChain();
    opened->close();
}

} // namespace
