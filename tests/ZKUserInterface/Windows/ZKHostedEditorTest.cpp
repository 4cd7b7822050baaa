#include "ZKUserInterface/Windows/ZKHostedEditor.h"

#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

class ZKHostedEditorTest : public testing::Test, protected WindowFixture {};

TEST_F(ZKHostedEditorTest, MayGoWhileItIsIdle) {
    const auto controller = ZKNew<ZKViewController>();
    auto editor = std::make_unique<ZKHostedEditor>();
    ASSERT_TRUE(editor->open(controller, window->getRootView()->getPlatformWindow()->handle(), [] {}));
    ZKTimer::scheduledTimerWithFunction(
        [](void* place) { static_cast<std::unique_ptr<ZKHostedEditor>*>(place)->reset(); }, &editor, 0, false);
    editor->idle();
    EXPECT_FALSE(editor);
    EXPECT_FALSE(controller->isViewInstalled());
}

} // namespace
