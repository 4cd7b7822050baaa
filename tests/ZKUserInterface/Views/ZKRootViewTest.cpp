/*
 * Draws two nested views in a window and feeds it pointer and key input, to check how a root view
 * redraws, moves pixels and hands out events. Pixel checks use window coordinates, whereas the
 * simulated desktop uses screen coordinates, in which the window's content begins at 300,200.
 * Changes are first marked with setNeedsDisplay() or a rectangle and take effect at the next
 * displayIfNeeded(). Several tests change or remove views and windows from within their own
 * callbacks, which the root view must survive.
 */
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// The pixels read back carry an alpha byte of FF on top, which the colours given to
// SampleView::make() lack.
constexpr platform::Color red = 0xFFFF0000;
constexpr platform::Color green = 0xFF00FF00;

/// Does something while it tells of an error.
class SampleReporter : public ZKApplication {
    ZK_OBJECT(SampleReporter, ZKApplication)
public:
    void reportRunLoopError(ZKException*) override { onError(); }

    // Must be set before an error is reported, because calling an empty std::function throws
    // std::bad_function_call.
    std::function<void()> onError;
};

ZK_DESCRIBE(SampleReporter);

class ZKRootViewTest : public Test, protected WindowFixture {
protected:
    ZKRootViewTest() {
        window->addSubview(back);
        back->addSubview(front);
        // The first display draws everything. Taking the counts afterwards lets the tests see just
        // the drawing they cause themselves.
        window->displayIfNeeded();
        back->takeDrawCount();
        front->takeDrawCount();
    }

    ZKRef<SampleView> back = SampleView::make({10, 10, 100, 80}, 0xFF0000);
    // Placed relative to back: 20,30 inside a view at 10,10 is 30,40 in the window, so front
    // covers x 30 to 69 and y 40 to 59.
    ZKRef<SampleView> front = SampleView::make({20, 30, 40, 20}, 0x00FF00);
};

TEST_F(ZKRootViewTest, ShowsItsViewsAndDrawsOnlyWhatChanged) {
    EXPECT_EQ(pixel(10, 10), red);
    EXPECT_EQ(pixel(109, 89), red);
    EXPECT_EQ(pixel(30, 40), green);
    EXPECT_EQ(pixel(69, 59), green);
    EXPECT_EQ(pixel(70, 60), red);

    // What lies beneath is drawn too: 30,10 in front is 50,40 in back, since front begins at
    // 20,30.
    front->setNeedsDisplayInRect({30, 10, 10, 10});
    window->displayIfNeeded();
    EXPECT_THAT(front->drawnRects, ElementsAre(ZKRect{30, 10, 10, 10}));
    EXPECT_THAT(back->drawnRects, ElementsAre(ZKRect{50, 40, 10, 10}));
    // Nothing is marked any more, so this call draws nothing and the count stays at 1.
    window->displayIfNeeded();
    EXPECT_EQ(front->takeDrawCount(), 1U);

    // The old place has to be redrawn as well as the new one, or green would remain at 30,40.
    front->setFrame({0, 0, 10, 10});
    window->displayIfNeeded();
    EXPECT_EQ(pixel(30, 40), red);
    EXPECT_EQ(pixel(10, 10), green);
    front->removeFromSuperview();
    window->displayIfNeeded();
    EXPECT_EQ(pixel(10, 10), red);
}

TEST_F(ZKRootViewTest, MergesRectanglesThatHaveMuchInCommon) {
    back->setNeedsDisplayInRect({0, 0, 20, 20});
    // The first two rectangles share 15 by 20 and become one of 25 by 20. The third lies far off
    // and stays separate, since a common rectangle would cover much that has not changed.
    back->setNeedsDisplayInRect({5, 0, 20, 20});
    back->setNeedsDisplayInRect({80, 60, 10, 10});
    window->displayIfNeeded();
    EXPECT_THAT(back->drawnRects, ElementsAre(ZKRect{0, 0, 25, 20}, ZKRect{80, 60, 10, 10}));
    for (int i = 0; i < 40; ++i)
        back->setNeedsDisplayInRect({static_cast<float>(i * 2), static_cast<float>(i * 2), 1, 1});
    // Empties drawnRects too, so the next check sees the coming pass alone. The 40 small squares
    // end at 78 + 1, and their common rectangle is 79 by 79.
    back->takeDrawCount();
    window->displayIfNeeded();
    EXPECT_THAT(back->drawnRects, ElementsAre(ZKRect{0, 0, 79, 79}));
}

TEST_F(ZKRootViewTest, AViewThatFailsToDrawKeepsNothingElseFromBeingDrawn) {
    ZKContinueAfterFatalErrors();
    // Raises with a saved state and a translation still in force. If the root view did not undo
    // both, the other view would land at 200,60 instead of 150,10.
    back->onDraw = [] {
        ZKGraphicsContext::getCurrentContext()->saveGraphicsState();
        ZKGraphicsContext::getCurrentContext()->translate(50, 50);
        ZKRaiseException("SampleException", "no ink");
    };
    const auto other = SampleView::make({150, 10, 20, 20}, 0x00FF00);
    window->addSubview(other);
    back->setNeedsDisplay();
    window->displayIfNeeded();
    EXPECT_EQ(pixel(150, 10), green);
    EXPECT_EQ(ZKGraphicsContext::getFocusStackDepth(), 0);
    back->onDraw = nullptr;
    back->setNeedsDisplay();
    window->displayIfNeeded();
    EXPECT_EQ(pixel(30, 40), green);
}

TEST_F(ZKRootViewTest, WhatChangesWhileAnErrorIsShownIsDrawnAfterwards) {
    const ZKRef<SampleReporter> application = ZKNew<SampleReporter>();
    const ZKRef<ZKWindow> otherWindow = ZKNew<ZKWindow>();
    otherWindow->initWithStyleMask(ZKWindow::DocumentStyle);
    const auto other = SampleView::make({0, 0, 20, 20});
    otherWindow->addSubview(other);
    otherWindow->makeKeyAndOrderFront();
    otherWindow->displayIfNeeded();
    other->takeDrawCount();
    // Runs in the midst of drawing the first window and asks for a second one to be drawn. That
    // request may be put off but not lost: in the end the other view is drawn exactly once.
    application->onError = [&] {
        other->setNeedsDisplay();
        otherWindow->displayIfNeeded();
    };
    back->onDraw = [] { ZKRaiseException("SampleException", "no ink"); };
    back->setNeedsDisplay();
    window->displayIfNeeded();
    otherWindow->displayIfNeeded();
    EXPECT_EQ(other->takeDrawCount(), 1U);
    back->onDraw = nullptr;
    otherWindow->close();
}

TEST_F(ZKRootViewTest, AViewThatMovesWhileItIsDrawnLeavesNoTrace) {
    const auto view = SampleView::make({150, 10, 20, 20}, 0x00FF00);
    view->isOpaqueView = false;
    int drawCount = 0;
    view->onDraw = [&] {
        // Moves on the first drawing alone; otherwise the view would wander on with each pass. It
        // goes from y 10 to y 50, and the second displayIfNeeded() shows it there.
        if (++drawCount == 1)
            view->moveFrameBy(0, 40);
    };
    window->addSubview(view);
    window->displayIfNeeded();
    window->displayIfNeeded();
    EXPECT_EQ(pixel(160, 60), green);
    // The point 190,20 was never covered by a view, so its colour is that of the bare background,
    // which the old place must show again.
    EXPECT_EQ(pixel(160, 20), pixel(190, 20));
}

TEST_F(ZKRootViewTest, MayLoseItsWindowWhileItIsDrawn) {
    back->onDraw = [&] { window->getRootView()->detachWindow(); }; // as a host does that closes an editor
    back->setNeedsDisplay();
    window->displayIfNeeded();
    back->onDraw = nullptr;
    EXPECT_EQ(ZKGraphicsContext::getCurrentContext(), nullptr);
}

TEST_F(ZKRootViewTest, GivesThePointerToTheViewUnderIt) {
    // In the window this is 35,45, and less the origin of front at 30,40 it gives the 5,5 in the
    // log.
    desktop.click({335, 245});
    EXPECT_EQ(front->takeLog(), "down 5,5; up 5,5; ");
    EXPECT_EQ(back->takeLog(), "");
    // The way of 8,40 is made in four steps of 2,10. From 9,25 on the pointer is below front,
    // which is 20 high, yet front still gets the events.
    desktop.dragPointer({335, 245}, {343, 285}); // the view keeps the pointer outside its frame too
    EXPECT_EQ(front->takeLog(), "down 5,5; drag 7,15; drag 9,25; drag 11,35; drag 13,45; up 13,45; ");
    desktop.click({335, 245}, platform::PointerButton::Left, 2);
    EXPECT_EQ(front->takeLog(), "down 5,5 twice; up 5,5; ");
}

// Whoever presses another window next has the pointer already.
TEST_F(ZKRootViewTest, TakesThePointerNoMoreOnceTheButtonIsUp) {
    // Starts as true so that the test also fails if onClick never runs.
    bool isHeld = true;
    front->onClick = [&] { isHeld = window->getRootView()->getPlatformWindow()->holdsPointer(); };
    // Queued before the press, because the view follows the pointer inside press(): the log is
    // already complete when that call returns.
    desktop.later([&] { // while the view works
        desktop.movePointer({337, 255});
        desktop.release({337, 255});
    });
    desktop.press({335, 245});
    EXPECT_EQ(front->takeLog(), "down 5,5; drag 7,15; up 7,15; ");
    EXPECT_FALSE(isHeld);
}

TEST_F(ZKRootViewTest, AViewMayGoWhileItIsClicked) {
    front->onClick = [&] { front->detachFromSuperview(); };
    desktop.click({335, 245});
    back->onClick = [&] {
        // The window can be closed just once, so a further call finds the reference empty and does
        // nothing.
        if (window)
            window->close();
        window = nullptr;
    };
    // Drops the test's own references. Now back lives through the window alone, and closing that
    // in the callback takes away the view being clicked.
    back = nullptr;
    front = nullptr;
    desktop.dragPointer({320, 220}, {340, 240});
    EXPECT_TRUE(desktop.visibleWindows().empty());
}

TEST_F(ZKRootViewTest, GivesKeysToTheFirstResponder) {
    ZKRootView* rootView = window->getRootView();
    EXPECT_TRUE(rootView->makeFirstResponder(front));
    back->takesKeys = true;
    desktop.type(u"a"); // travels up to the next one that takes it
    EXPECT_EQ(back->takeLog(), "key a 0; ");
    front->takesKeys = true;
    desktop.holdModifiers(platform::ControlModifier);
    desktop.pressKey(platform::Key::Left);
    // The log may hold more than this entry, as the modifier was pressed before the key.
    EXPECT_THAT(front->takeLog(), HasSubstr("key  258; "));
    front->removeFromSuperview();
    // A removed view must not go on receiving keys, so the root view takes its place.
    EXPECT_EQ(rootView->getFirstResponder(), rootView);
}

TEST_F(ZKRootViewTest, FollowsThePointerOnWhileAKeyIsLetGo) {
    class Key : public ZKResponder {
    public:
        // Any event but KeyUp sets the flag, so a FlagsChanged that reached this responder after
        // the release would turn it back to true.
        void handleEvent(ZKEvent* event) override { isHeld = event->getType() != ZKEvent::KeyUp; }
        bool isHeld = false;
    };
    const ZKRef<Key> key = ZKNew<Key>();
    ZKRootView* rootView = window->getRootView();
    rootView->makeFirstResponder(key);
    const platform::InputEvent press = desktop.holdKey(platform::Key::Space, u" ");
    EXPECT_TRUE(key->isHeld);
    std::vector<int32_t> events;
    front->onClick = [&] {
        // Pulls events itself, as a control does while it tracks the pointer. The release of the
        // space key goes to its responder and not into this list, while Shift going down and up
        // gives the two entries.
        while (events.size() < 2)
            events.push_back(rootView->getNextEvent(-1)->getType());
    };
    desktop.later([&] { desktop.letKeyGo(press); });
    desktop.later([&] { desktop.pressKey(platform::Key::Shift); });
    desktop.later([&] { desktop.release({335, 245}); });
    desktop.press({335, 245});
    EXPECT_THAT(events, ElementsAre(ZKEvent::FlagsChanged, ZKEvent::FlagsChanged));
    EXPECT_FALSE(key->isHeld);
    // The window outlives this test body, so it should not be left with the local responder.
    rootView->makeFirstResponder(nullptr);
}

TEST_F(ZKRootViewTest, AnswersWhetherAKeyWasTaken) {
    ZKRootView* rootView = window->getRootView();
    rootView->makeFirstResponder(front);
    const auto press = [&] {
        return rootView->dispatchEvent(ZKEvent::createKeyEvent(ZKEvent::KeyDown, "x"_zk, 0, u'X'));
    };
    EXPECT_FALSE(press());
    // Front is still first responder and takes no keys. The answer changes because back, its
    // superview, now does.
    back->takesKeys = true;
    EXPECT_TRUE(press());
}

TEST_F(ZKRootViewTest, ScrollsByMovingPixels) {
    // Moving up by 30 leaves the lowest 30 rows of the area, y 60 to 89, without valid pixels, and
    // these are returned for redrawing. Front's rows 40 to 59 are now at 10 to 29.
    const std::vector<ZKRect> uncovered = window->getRootView()->movePixels({10, 10, 100, 80}, 0, -30);
    EXPECT_THAT(uncovered, ElementsAre(ZKRect{10, 60, 100, 30}));
    EXPECT_EQ(pixel(30, 10), green);
    EXPECT_EQ(pixel(30, 29), green);
    EXPECT_EQ(pixel(30, 30), red);
}

} // namespace
