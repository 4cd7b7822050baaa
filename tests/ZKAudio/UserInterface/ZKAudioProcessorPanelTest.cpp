#include "ZKAudio/UserInterface/ZKAudioProcessorPanel.h"

#include "ZKAudio/UserInterface/ZKAudioEffectPanels.h"
#include "ZKAudio/UserInterface/ZKAudioSampleFormatFormatter.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKToolTip.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "tests/BuiltFiles.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

constexpr ZKAudioParameter panelParameters[] = {
    {.name = "Cutoff", .unit = "Hz", .defaultValue = 440, .minValue = 20, .maxValue = 2000},
    {.name = "Bypass"},
    {.name = "Shape of the Resonance Curve", .defaultValue = 1, .maxValue = 2}};

/// Has a parameter of each type.
class SampleFilter : public ZKAudioProcessor {
public:
    SampleFilter() : ZKAudioProcessor(panelParameters) {}
    ZKString* getName() override { return "Filter"_zk; }
    int32_t getParameterType(int32_t index) override { return index; }
    ZKList* getParameterValueList(int32_t) override {
        return ZKList::createWithObjects("Low"_zk, "Band"_zk, "High"_zk);
    }
    float* getParameterField(int32_t index) override { return index >= 0 && index < 3 ? &values[index] : nullptr; }

    float values[3] = {440, 0, 1};
};

class ZKAudioProcessorPanelTest : public testing::Test, protected WindowFixture {
protected:
    ZKAudioProcessorPanelTest() { ZKUIDLoader::addResourceSearchPath(packet->getRootFilePath()); }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    const ProductLook look;
    ZKRef<ZKFileArchive> packet = ZKFileArchive::createWithFilePath(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket)));
    ZKRef<SampleFilter> filter = ZKNew<SampleFilter>();
};

TEST_F(ZKAudioProcessorPanelTest, ShowsWhatChangesEachParameter) {
    ZKAudioProcessorPanel::showPanelForProcessor(filter);
    ZKAudioProcessorPanel* panel = ZKAudioProcessorPanel::getPanelForProcessor(filter);
    ASSERT_TRUE(panel);
    ZKWindow* panelWindow = panel->getWindow();
    EXPECT_EQ(panelWindow->getTitle()->getUTF8String(), "Filter");
    EXPECT_EQ(panelWindow->getContentSize(), (ZKSize{354, 3 * 26 + 24}));
    panelWindow->displayIfNeeded();
    keepPicture(panelWindow->getRootView()->getPlatformWindow()->picture(), "GenericProcessorEditor");

    const ZKPoint corner = panelWindow->getFrameOrigin();
    const auto click = [&](int x, int y) {
        desktop.click({static_cast<int>(corner.x) + x, static_cast<int>(corner.y) + y});
    };
    click(12 + 112, 12 + 26 + 10);
    EXPECT_EQ(filter->values[1], 1);
    click(12 + 225, 12 + 10);
    EXPECT_GT(filter->values[0], 1500);

    // The list opens with its present item below the pointer; an item is as high as the button.
    const ZKPoint list{corner.x + 12 + 200, corner.y + 12 + 2 * 26 + 10};
    desktop.later([&] { desktop.passTime(0.6); });
    desktop.later([&] { desktop.click({static_cast<int>(list.x), static_cast<int>(list.y) + 18}); });
    desktop.press({static_cast<int>(list.x), static_cast<int>(list.y)});
    EXPECT_EQ(filter->values[2], 2);

    ZKAudioProcessorPanel::showPanelForProcessor(filter);
    EXPECT_EQ(ZKAudioProcessorPanel::getPanelForProcessor(filter), panel);
    panelWindow->close();
    EXPECT_FALSE(ZKAudioProcessorPanel::getPanelForProcessor(filter));
}

TEST_F(ZKAudioProcessorPanelTest, ShowsTheWholeOfALongNameUnderThePointer) {
    ZKAudioProcessorPanel::showPanelForProcessor(filter);
    ZKWindow* panelWindow = ZKAudioProcessorPanel::getPanelForProcessor(filter)->getWindow();
    const ZKPoint corner = panelWindow->getFrameOrigin();
    for (const int row : {0, 2}) {
        desktop.movePointer({static_cast<int>(corner.x) + 12 + 80, static_cast<int>(corner.y) + 12 + row * 26 + 10});
        desktop.passTime(1);
        ZKEventLoop::getMainLoop().processWaiting();
        EXPECT_EQ(ZKToolTip::isShown(), row == 2);
    }
    panelWindow->close();
}

TEST_F(ZKAudioProcessorPanelTest, LeavesTheTitlesOfOthersToBeSeen) {
    const ZKRef<SampleFilter> others[] = {ZKNew<SampleFilter>(), ZKNew<SampleFilter>()};
    std::vector<ZKWindow*> panelWindows;
    for (SampleFilter* each : {filter.get(), others[0].get(), others[1].get()}) {
        ZKAudioProcessorPanel::showPanelForProcessor(each);
        panelWindows.push_back(ZKAudioProcessorPanel::getPanelForProcessor(each)->getWindow());
    }
    EXPECT_LT(panelWindows[0]->getFrameOrigin().y, panelWindows[1]->getFrameOrigin().y);
    EXPECT_LT(panelWindows[1]->getFrameOrigin().y, panelWindows[2]->getFrameOrigin().y);
    for (ZKWindow* each : panelWindows)
        each->close();
}

TEST_F(ZKAudioProcessorPanelTest, GrowsWithAnEditorThatWantsMoreRoom) {
    ZKAudioEffectPanels panels;
    EXPECT_FALSE(panels.growEditor(filter, {100, 20}));
    ZKAudioProcessorPanel::showPanelForProcessor(filter);
    EXPECT_TRUE(panels.canEditorWork(filter));
    EXPECT_TRUE(panels.growEditor(filter, {100, 20}));
    ZKWindow* panelWindow = ZKAudioProcessorPanel::getPanelForProcessor(filter)->getWindow();
    EXPECT_EQ(panelWindow->getContentSize(), (ZKSize{454, 3 * 26 + 24 + 20}));
    panelWindow->close();
    EXPECT_FALSE(panels.canEditorWork(filter));
}

TEST(ZKAudioSampleFormatFormatter, FindsFormatsByTheirNames) {
    const auto formatter = ZKNew<ZKAudioSampleFormatFormatter>();
    for (const int32_t format : {64, 65, 66, 67, 68})
        EXPECT_EQ(formatter->getIntValueForString(formatter->getStringForIntValue(format)), format);
    EXPECT_EQ(formatter->getIntValueForString("ULaw"_zk), ZKAudioNoSampleFormat);
}

} // namespace
