#include "ZKUserInterface/Tables/ZKShortCutTableView.h"

#include "ZKUserInterface/Application/ZKAccelerators.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "tests/ZKUserInterface/Tables/SampleTable.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SampleRecorder : public ZKView {
public:
    void handleEvent(ZKEvent* event) override {
        if (event->getType() == ZKEvent::KeyDown)
            keys += event->getStoredKeyDescription()->getUTF8String() + " ";
    }
    std::string keys;
};

TEST(ZKShortCutTableViewTest, GetsTheKeysOfMenus) {
    const WindowFixture fixture;
    const ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    auto& desktop = const_cast<platform::MemoryWindowSystem&>(fixture.desktop);
    const ZKRef<SampleRows> data = ZKNew<SampleRows>();
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    menu->addItemWithResponder("Click"_zk, "click"_zk, "Command-s"_zk, data);
    menu->setAutoenablesItems(false);
    ZKBuildAcceleratorTable(menu);

    const ZKRef<SampleRecorder> recorder = ZKNew<SampleRecorder>();
    recorder->setFrame({0, 0, 200, 100});
    const ZKRef<ZKShortCutTableView> table = ZKNew<ZKShortCutTableView>();
    table->setFrame({0, 0, 100, 50});
    recorder->addSubview(table);
    fixture.window->addSubview(recorder);
    const auto pressKeys = [&] {
        desktop.holdModifiers(platform::ControlModifier);
        desktop.pressKey(static_cast<platform::Key>('S'), u"s");
        desktop.holdModifiers(0);
        return data->takeLog();
    };
    EXPECT_EQ(pressKeys(), "click; ");
    table->requestFirstResponder();
    EXPECT_EQ(pressKeys(), "");
    EXPECT_EQ(recorder->keys, "Command-S ");
    fixture.window->getRootView()->makeFirstResponder(fixture.window->getRootView());
    EXPECT_EQ(pressKeys(), "click; ");
    ZKDestroyAcceleratorTable();
}

} // namespace
