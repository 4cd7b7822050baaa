/*
 * Drops text from another program, and from one view to another, on two views side by side, and
 * checks what each hears and what the source is told. DropView writes its calls to a log, and its
 * answer and isReady decide how far a drop gets. Drags that begin here start in onClick, while the
 * press is still being handled. What should happen during a drag or an alert panel is therefore
 * queued with later beforehand. The drag pasteboard is shared between tests, so the fixture clears
 * it at the end.
 */
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

using namespace platform;

namespace {

/// Takes text that is dropped on it, and writes down what it hears.
class DropView : public SampleView {
public:
    int32_t dragEntered(ZKDraggingInfo* info) override {
        // The mask is logged as a number, so the tests can see how the source's operations were
        // translated for the view.
        log += "entered " + std::to_string(info->getOperationMask()) + "; ";
        return answer;
    }
    int32_t dragUpdated(ZKDraggingInfo*) override {
        log += "updated; ";
        return answer;
    }
    void dragExited(ZKDraggingInfo*) override { log += "exited; "; }
    // Does not write to the log: a refusal here shows as "entered" with no drop after it.
    bool prepareDrop(ZKDraggingInfo*) override { return isReady; }
    bool performDrop(ZKDraggingInfo* info) override {
        // The cast gives null if there is no string for this type, which is logged as "nothing"
        // and does not crash.
        auto* text = ZKCast<ZKString>(info->getPasteboard()->getObjectForType("ZKStringPboardType"_zk));
        log += "drop " + (text ? text->getUTF8String() : "nothing") + "; ";
        return true;
    }
    void concludeDrop(ZKDraggingInfo*) override { log += "done; "; }

    int32_t answer = ZKDraggingInfo::Generic;
    bool isReady = true;
};

class ZKDropTargetTest : public testing::Test, protected WindowFixture {
protected:
    ZKDropTargetTest() {
        left->setFrame({0, 0, 100, 100});
        // Starts where the left view ends, so at 400 on the screen; 310 lies in the left view and
        // 410 in the right.
        right->setFrame({100, 0, 100, 100});
        window->addSubview(left);
        window->addSubview(right);
        text->setText("Bass");
    }
    ~ZKDropTargetTest() override { ZKPasteboard::getDragPasteboard()->clearContents(); }

    ZKRef<DropView> left = ZKNew<DropView>();
    ZKRef<DropView> right = ZKNew<DropView>();
    std::shared_ptr<TransferData> text = std::make_shared<TransferData>();
};

TEST_F(ZKDropTargetTest, HandsForeignDropsToTheViewBelow) {
    EXPECT_EQ(desktop.dropFromOutside({310, 210}, text), CopyDragOperation);
    EXPECT_EQ(left->takeLog(), "entered 1; drop Bass; done; ");
    // Refused at the last moment: the view accepted the drag on entering, so it hears no exit, but
    // nothing is dropped and the source is told so.
    right->isReady = false;
    EXPECT_EQ(desktop.dropFromOutside({410, 210}, text), NoDragOperation);
    EXPECT_EQ(right->takeLog(), "entered 1; ");
    // With no operation accepted on entering, the view is left again without being asked to
    // prepare, so here it does hear an exit.
    right->answer = ZKDraggingInfo::None;
    EXPECT_EQ(desktop.dropFromOutside({410, 210}, text), NoDragOperation);
    EXPECT_EQ(right->takeLog(), "entered 1; exited; ");
}

// The source offers both copying and moving, and the view gets the same mask 4 as for a generic
// drag within the program. The source is still told that it was a copy, so it has no reason to
// remove its original.
TEST_F(ZKDropTargetTest, NeverMovesFilesAwayFromAnotherProgram) {
    EXPECT_EQ(desktop.dropFromOutside({310, 210}, text, CopyDragOperation | MoveDragOperation), CopyDragOperation);
    EXPECT_EQ(left->takeLog(), "entered 4; drop Bass; done; ");
}

TEST_F(ZKDropTargetTest, DragsFromOneViewToAnother) {
    ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
    bool isWatched = false;
    left->onClick = [&] {
        // onClick also runs for the press itself, when the log holds only "down". The drag waits
        // for the first movement.
        if (left->log.find("drag") == std::string::npos)
            return;
        left->onClick = nullptr;
        pasteboard->clearContents();
        pasteboard->setObjectForType("Row 5"_zk, "ZKStringPboardType"_zk);
        // The last argument keeps this entry within the process, while the string beside it is
        // open to other programs.
        pasteboard->setObjectForType("here"_zk, "SampleRowsPboardType"_zk, true);
        window->getRootView()->dragImage(nullptr, {10, 10}, pasteboard, ZKDraggingInfo::Generic);
    };
    // The watcher must also be called while the drag runs its own loop. It refers to a local
    // variable, so it is removed as soon as the drag is over.
    ZKEventLoop::getMainLoop().setWatcher([&] { isWatched = true; });
    desktop.dragPointer({310, 210}, {410, 210});
    ZKEventLoop::getMainLoop().setWatcher(nullptr);
    EXPECT_TRUE(isWatched) << "for a crash, or the end of the session";
    // The pointer moves in steps of 25, so the first movement is at 35. The left view began the
    // press and also gets the release, in its own coordinates: 110 is already over the right view.
    EXPECT_EQ(left->takeLog(), "down 10,10; drag 35,10; entered 4; updated; exited; up 110,10; ");
    EXPECT_EQ(right->takeLog(), "entered 4; drop Row 5; done; ");
    // What stayed in this process does not turn up in the next drag, which is another program's.
    desktop.dropFromOutside({310, 210}, text);
    EXPECT_FALSE(pasteboard->getObjectForType("SampleRowsPboardType"_zk));
}

TEST_F(ZKDropTargetTest, RefusesDropsWhileTheUserIsAskedSomethingElse) {
    const ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    // Queued first, because runAlertPanel returns only when a button is pressed. The drop is tried
    // while the panel is open, and then the button ends it.
    desktop.later([&] {
        EXPECT_EQ(desktop.dropFromOutside({310, 210}, text), NoDragOperation);
        pressButton(desktop, "OK");
    });
    application->runAlertPanel(nullptr, "Which bar?"_zk);
    EXPECT_EQ(left->takeLog(), "");
    EXPECT_EQ(desktop.dropFromOutside({310, 210}, text), CopyDragOperation);
}

TEST_F(ZKDropTargetTest, EndsTheDragForAQuestion) {
    const ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    const ZKRef<ZKTimer> timer = ZKNew<ZKTimer>();
    // Captures nothing, as the timer passes only one pointer; the place for the answer goes
    // through that.
    const auto ask = [](void* asked) {
        *static_cast<int32_t*>(asked) = ZKApplication::getApplication()->runAlertPanel(nullptr, "Which bar?"_zk);
    };
    // Not an answer the panel gives here, so the 0 expected below proves that the question was
    // asked and answered.
    int32_t answer = -1;
    bool isDragging = false;
    left->onClick = [&] {
        if (std::exchange(isDragging, true))
            return;
        ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
        pasteboard->clearContents();
        pasteboard->setObjectForType("Row 5"_zk, "ZKStringPboardType"_zk);
        // These run in order within the drag: the pointer enters the right view, the timer puts
        // the question, and the button answers it. The right view hears an exit and no drop, since
        // the question ends the drag.
        desktop.later([&] { desktop.movePointer({410, 210}); });
        desktop.later([&] { timer->scheduleWithFunction(ask, &answer, 0, false); });
        desktop.later([&] { pressButton(desktop, "OK"); });
        window->getRootView()->dragImage(nullptr, {10, 10}, pasteboard, ZKDraggingInfo::Generic);
    };
    desktop.press({310, 210});
    EXPECT_EQ(answer, 0);
    EXPECT_EQ(right->takeLog(), "entered 4; exited; ");
}

TEST_F(ZKDropTargetTest, EndsTheDragWhenItsWindowIsClosed) {
    left->onClick = [&] {
        left->onClick = nullptr;
        ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
        pasteboard->clearContents();
        pasteboard->setObjectForType("Row 5"_zk, "ZKStringPboardType"_zk);
        // The window goes away in the middle of the drag. The press below has to return all the
        // same, with no window left behind.
        desktop.later([&] { window->getRootView()->detachWindow(); });
        window->getRootView()->dragImage(nullptr, {10, 10}, pasteboard, ZKDraggingInfo::Generic);
    };
    desktop.press({310, 210});
    EXPECT_FALSE(window->getRootView()->getPlatformWindow());
}

} // namespace
