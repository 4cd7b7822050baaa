#include "Host/HostWindow.h"
#include "SampleSession.h"
#include "tests/BuiltFiles.h"
#include "tests/Platform/UserInterface/TestDesktop.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// The library as it is, in a host's window on a real desktop. False when it is not seen there.
bool showsItsPanel(TestDesktop& desktop) {
    const SamplePlugIn plugIn;
    HostInstance instance(*plugIn.findType(2), 44100);
    HostWindow window(instance, "Track 1");
    const platform::PixelRect frame = window.getWindow().frame();
    const auto pass = [&] {
        for (int step = 0; step < 20; ++step)
            window.runOnce(platform::Milliseconds(10));
    };
    const auto countColors = [&](const std::string& name) {
        const std::string file = std::string(picturesFolder) + "/" + name + ".png";
        const std::string place = "800x600+" + std::to_string(frame.x) + "+" + std::to_string(frame.y);
        const std::string command = "import -window root -crop " + place + " " + file + "; convert " + file;
        return std::atoi(desktop.run("sh", {"-c", command + " -format %k info:"}).c_str());
    };
    int colorCount = 0;
    for (int round = 0; round < 50 && colorCount <= 20; ++round) { // a busy machine draws late
        pass();
        colorCount = countColors("host-panel");
    }
    desktop.run("xdotool", {"mousemove", std::to_string(frame.x + 755), std::to_string(frame.y + 96), "click", "1"});
    pass();
    countColors("host-setup");
    return colorCount > 20 && frame.width == 800 && frame.height == 600;
}

/// Also when the last instance has gone, and another one comes.
bool showsItsPanelAgainAndAgain() {
    TestDesktop desktop;
    platform::WindowSystem::install(desktop.system.get());
    return showsItsPanel(desktop) && showsItsPanel(desktop);
}

// In a process of its own: here the library may have found no desktop already.
TEST(PlugInEditorTest, ShowsTheInstrumentInTheHostsWindow) {
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    EXPECT_EXIT(std::_Exit(showsItsPanelAgainAndAgain() ? 0 : 1), ExitedWithCode(0), "");
}

} // namespace
