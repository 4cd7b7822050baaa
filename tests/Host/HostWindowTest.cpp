#include "Host/HostWindow.h"

#include "AudioPlugins/AudioPlugins.h"
#include "Host/HostInstance.h"
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Views/ZKAtomicRootView.h"
#include "ZKUserInterface/Windows/ZKHostedEditor.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "tests/Platform/UserInterface/TestDesktop.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Takes the Delete key, and shows a menu where it is clicked.
class SampleEditorView : public ZKView {
    ZK_OBJECT(SampleEditorView, ZKView)
public:
    SampleEditorView() {
        menu->addItemWithTitle("Play"_zk, "play"_zk);
        setContextMenu(menu);
    }
    bool handleKeySequence(ZKString*, int32_t flags) override {
        const bool isDelete = flags & ZKEvent::DeleteKey;
        deleteCount += isDelete;
        return isDelete;
    }

    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    int deleteCount = 0;
};

ZK_DESCRIBE(SampleEditorView);

/// A plug-in without sound whose editor has a view and a text field.
class SampleEditorProduct : public ZKPlugInProduct {
public:
    SampleEditorProduct() { install(this); }
    ~SampleEditorProduct() override { install(nullptr); }

    void launch() override {
        ZKInstallRunLoopObservers();
        application = ZKNew<ZKApplication>();
        view->setFrame({0, 0, 300, 200});
        field->setFrame({10, 10, 100, 20});
        view->addSubview(field);
        controller->setView(view);
    }
    void shutDown() override { application = nullptr; }
    ZKRef<ZKAudioProcessor> createProcessor() override { return ZKNew<ZKSimpleLimiter>(); }
    void idle(ZKAudioProcessor*) override { editor.idle(); }
    void getEditorSize(int32_t* width, int32_t* height) override {
        *width = 300;
        *height = 200;
    }
    bool openEditor(ZKAudioProcessor*, PlugInHost* host, uintptr_t window) override {
        if (!editor.open(controller, window, [host] { host->runLoopOnce(); }))
            return false;
        editor.getRootView()->setDefaultFirstResponder(view);
        return true;
    }
    void closeEditor(ZKAudioProcessor*) override { editor.close(); }

    ZKRef<ZKApplication> application;
    ZKRef<SampleEditorView> view = ZKNew<SampleEditorView>();
    ZKRef<ZKTextField> field = ZKNew<ZKTextField>();
    ZKRef<ZKViewController> controller = ZKNew<ZKViewController>();
    ZKHostedEditor editor;
};

class HostWindowTest : public Test {
protected:
    HostWindowTest() {
        CTemplateGroup::open();
        instance.emplace(CTemplateGroup::getGroup()->types[0], 48000);
    }
    ~HostWindowTest() override {
        window = nullptr;
        instance.reset();
        CTemplateGroup::close();
        pool->drain();
        platform::WindowSystem::install(nullptr);
    }
    void open(platform::WindowSystem& desktop) {
        platform::WindowSystem::install(&desktop);
        window = std::make_unique<HostWindow>(*instance, "Track 1");
    }

    platform::MemoryWindowSystem desktop;
    ZKPoolScope pool;
    SampleEditorProduct product;
    std::optional<HostInstance> instance;
    std::unique_ptr<HostWindow> window;
};

TEST_F(HostWindowTest, KeysGoBackWhenNobodyTakesThem) {
    open(desktop);
    const platform::PixelRect frame = window->getWindow().frame();
    desktop.movePointer({frame.x + 200, frame.y + 150});
    desktop.pressKey(platform::Key::Delete);
    desktop.pressKey(platform::Key::Space, u" ");
    EXPECT_EQ(product.view->deleteCount, 1);
    EXPECT_THAT(window->takeKeys(), ElementsAre(platform::Key::Space));
}

TEST_F(HostWindowTest, TheKeyboardIsTheHostsUntilATextIsEdited) {
    open(desktop);
    const platform::PixelRect frame = window->getWindow().frame();
    desktop.click({frame.x + 200, frame.y + 150});
    EXPECT_TRUE(window->getWindow().hasKeyboard());
    desktop.click({frame.x + 50, frame.y + 20});
    EXPECT_FALSE(window->getWindow().hasKeyboard());
    desktop.movePointer({5, 5});
    desktop.type(u"Bass");
    desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_EQ(product.field->getTitle()->getUTF8String(), "Bass");
    EXPECT_TRUE(window->getWindow().hasKeyboard());
    EXPECT_THAT(window->takeKeys(), IsEmpty());
}

TEST_F(HostWindowTest, MayCloseWhileAMenuIsOpen) {
    open(desktop);
    const platform::PixelRect frame = window->getWindow().frame();
    desktop.later([&] { EXPECT_EQ(desktop.visibleWindows().size(), 3U); });
    desktop.later([&] { instance->getProcess().closeEditor(); });
    desktop.press({frame.x + 200, frame.y + 150}, platform::PointerButton::Right);
    EXPECT_FALSE(product.editor.isOpen());
    EXPECT_EQ(desktop.visibleWindows().size(), 1U);
    window = nullptr;
    open(desktop); // and open again
    EXPECT_TRUE(product.view->getRootView());
}

TEST_F(HostWindowTest, LivesInTheWindowOfAnotherProgram) {
    TestDesktop server;
    ASSERT_TRUE(server.isOpen());
    open(*server.system);
    server.settle();
    const platform::PixelRect frame = window->getWindow().frame();
    const auto at = [&](int x, int y) {
        return "mousemove " + std::to_string(frame.x + x) + " " + std::to_string(frame.y + y) + " ";
    };
    const auto hand = [&](const std::string& what) { server.run("sh", {"-c", "xdotool " + what}); };
    window->getWindow().takeKeyboard();
    hand(at(200, 150) + "sleep 0.1 key Delete key space");
    EXPECT_EQ(product.view->deleteCount, 1);
    EXPECT_THAT(window->takeKeys(), ElementsAre(platform::Key::Space));
    hand(at(50, 20) + "click 1 sleep 0.1 type Bass");
    hand("key Return");
    EXPECT_EQ(product.field->getTitle()->getUTF8String(), "Bass");
    window = nullptr;
    platform::WindowSystem::install(nullptr);
}

} // namespace
