/*
 * Launches the application on a desktop kept in memory and checks its launch, sliders, alerts and
 * clipboard. The fixture installs the desktop and the resource packet before it launches, and
 * takes them away only after the application is gone. Alerts and drags hold up the code that
 * starts them, so a test queues its answers or pointer moves with desktop.later() first and makes
 * the blocking call last. The texts of answered alerts collect in messages.
 */
#include "Orvo/UserInterface/Application/OVApplication.h"

#include "Common/Model/SXModelServices.h"
#include "Common/Model/SXPasteboard.h"
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKUserInterface/Actions/ZKActionGroup.h"
#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "tests/BuiltFiles.h"
#include "tests/ZKFoundation/Files/Bytes.h"
#include "tests/ZKUserInterface/Answers.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Writes down the notifications of the launch.
class LaunchListener : public ZKObject {
public:
    LaunchListener() {
        for (ZKString* name :
             {"ZKApplicationLaunchingNotification"_zk, "ZKApplicationFinishedLaunchingNotification"_zk})
            ZKNotificationCenter::getDefaultCenter()->addObserver(this, name);
    }
    ~LaunchListener() override { ZKNotificationCenter::getDefaultCenter()->removeObserver(this); }
    void handleNotification(ZKNotification* notification) override {
        // Without user info the notification is noted as "finished". With it, the message is
        // noted, and textOf() gets null if there is none.
        auto* info = ZKCast<ZKDictionary>(notification->getUserInfo());
        auto* message = info ? info->getObjectForKey<ZKString>("message"_zk) : nullptr;
        heard.push_back(info ? textOf(message) : "finished");
    }

    std::vector<std::string> heard;
};

class OVApplicationTest : public Test {
protected:
    OVApplicationTest() {
        // Must come before the application is created, so that it finds the test's own settings
        // folder and not the user's.
        setenv("ORVO_SETTINGS_FOLDER", (folder / "settings").c_str(), 1);
        platform::WindowSystem::install(&desktop);
        ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(pathOf(resourcePacket)));
        application = ZKNew<OVApplication>();
        application->launch();
    }
    ~OVApplicationTest() override {
        application->shutDown();
        // Dropping the reference, delivering what is queued and draining the pool come in this
        // order while the desktop and the resource packet are still installed, so objects that go
        // only now can still reach both.
        application = nullptr;
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        pool->drain();
        ZKPreferences::setRegistryPath(nullptr);
        ZKApplication::setResourcePacket(nullptr);
        platform::WindowSystem::install(nullptr);
        unsetenv("ORVO_SETTINGS_FOLDER");
    }

    /// Reads the alert, and presses a button.
    void answerLater(const char* button) {
        // Runs when the alert is already open. The button's name is captured as a pointer, so it
        // must outlive this call, as string literals do. Texts are read before the button is
        // pressed, since that ends the alert.
        desktop.later([=, this] {
            ZKRootView* alert = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView();
            for (ZKView* view : ZKEach<ZKView>(alert->getSubviews()->getFirstObject<ZKView>()->getSubviews()))
                if (auto* text = ZKCast<ZKTextView>(view))
                    messages.push_back(textOf(text->getString()));
            pressButton(desktop, button);
        });
    }

    // Declared first and so destroyed last, after everything that may draw on it.
    platform::MemoryWindowSystem desktop;
    TestFolder folder;
    ZKPoolScope pool;
    // Exists before the constructor's body launches the application, so it hears the launch from
    // the start.
    const ZKRef<LaunchListener> listener = ZKNew<LaunchListener>();
    ZKRef<OVApplication> application;
    std::vector<std::string> messages;
};

TEST_F(OVApplicationTest, BringsTheLookAndTheActionsOfTheInstrument) {
    EXPECT_THAT(listener->heard, ElementsAre("Setting up application", "(none)", "finished"));
    EXPECT_EQ(textOf(ZKAppearance::getCurrentAppearance()->getIdentifier()), "com.kestrelhorn.vaspen.green");
    EXPECT_EQ(textOf(application->getTitle()), "VaspenInstrument");
    const ZKActionPool* actions = ZKActionPool::getSharedActionPool();
    EXPECT_EQ(actions->getRegistrations()->getCount(), 5);
    // Launching again must leave five registrations, not add a second five. The fixture's
    // destructor ends this second launch.
    application->shutDown();
    application->launch(); // for another first instance
    EXPECT_EQ(actions->getRegistrations()->getCount(), 5);
}

TEST_F(OVApplicationTest, MovesSlidersFinelyWithCtrl) {
    const ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
    window->initWithStyleMask(ZKWindow::Panel);
    window->setContentSize({220, 40});
    const ZKRef<ZKSlider> slider = ZKNew<ZKSlider>();
    slider->setFrame({10, 10, 200, 16});
    window->addSubview(slider);
    window->makeKeyAndOrderFront();
    // Drags from the middle of the slider, 40 pixels to the right, and returns how far the value
    // moved. Each drag starts again from 0.5, so the two can be compared.
    const auto drag = [&](uint8_t modifiers) {
        slider->setFloatValue(0.5F);
        const ZKPoint middle = slider->convertPointToScreen({100, 8});
        const platform::PixelPoint start{ZKTruncate(middle.x), ZKTruncate(middle.y)};
        // Move and release are separate steps, queued before press() because the drag runs inside
        // it. The modifier is down before the pointer moves, and let go at the end so that it
        // can't reach a later drag.
        desktop.later([=, this] {
            desktop.holdModifiers(modifiers);
            desktop.movePointer({start.x + 40, start.y});
        });
        desktop.later([=, this] {
            desktop.release({start.x + 40, start.y});
            desktop.holdModifiers(0);
        });
        desktop.press(start);
        return slider->getFloatValue() - 0.5F;
    };
    const float distance = drag(0);
    // Without this, a slider that doesn't move at all would pass the next check with 0 against 0.
    EXPECT_GT(distance, 0.1F);
    // Accepts 8 to 12 percent of the plain distance: for 0.2 that is 0.016 to 0.024.
    EXPECT_NEAR(drag(platform::ControlModifier), distance / 10, distance / 50);
    window->close();
}

TEST_F(OVApplicationTest, ShowsWhatHasGoneWrongAndGoesOn) {
    // Answers are used in the order queued: the first alert leads to a second one with the
    // details, and each adds one text to messages.
    answerLater("Show details");
    answerLater("OK");
    try {
        ZKRaiseException("SampleException", "Out of tune.");
    } catch (ZKException* exception) {
        application->reportRunLoopError(exception);
    }
    EXPECT_THAT(messages, ElementsAre(StartsWith("VaspenInstrument detected an internal error."),
                                      "SampleException: Out of tune."));
}

TEST_F(OVApplicationTest, AsksWhatPhrasesWantToKnow) {
    ZKList* buttons = ZKList::createWithObjects("Search"_zk, "Skip"_zk, "Drop"_zk);
    // The answer is the index of the button in the list, so "Skip" gives 1. With no desktop to ask
    // on, the last button, 2, is expected.
    answerLater("Skip");
    EXPECT_EQ(SXModelServices::get()->ask(nullptr, "Where is it?"_zk, buttons), 1);
    platform::WindowSystem::install(nullptr);
    unsetenv("DISPLAY"); // nobody can be asked
    EXPECT_EQ(SXModelServices::get()->ask(nullptr, "Where is it?"_zk, buttons), 2);
    // The fixture's destructor shuts the application down and needs the desktop back for that.
    platform::WindowSystem::install(&desktop);
}

TEST_F(OVApplicationTest, SharesTheClipboardWithOtherPrograms) {
    SXPasteboard* pasteboard = SXModelServices::get()->getPasteboard();
    pasteboard->clearContents();
    pasteboard->setObjectForType("notes"_zk, "SXNotesPboardType"_zk);
    // Keeps what was copied, so that it can be put back after the clipboard has been replaced.
    const std::shared_ptr<const platform::TransferData> copied = desktop.clipboard();
    EXPECT_FALSE(copied->formats().empty());
    // Stands for another program that copies something else. The pasteboard must now deny having
    // notes, which shows that it asks the desktop and doesn't answer from its own memory.
    desktop.setClipboard(std::make_shared<platform::TransferData>());
    EXPECT_FALSE(pasteboard->hasType("SXNotesPboardType"_zk));
    desktop.setClipboard(copied); // by another program
    EXPECT_TRUE(pasteboard->hasType("SXNotesPboardType"_zk));
    EXPECT_EQ(textOf(ZKCast<ZKString>(pasteboard->getObjectForType("SXNotesPboardType"_zk))), "notes");
}

} // namespace
