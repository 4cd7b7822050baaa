/*
 * Checks when timers fire and what happens, in which order, once an event has been dealt with.
 * Timers run on an in-memory desktop: pass() moves its time on and then lets the main loop handle
 * what is due. For the end of an event, SampleApplication appends a word to its log at each call
 * it gets, and run loop observers append their numbers to the same log. A test takes the log after
 * each step and compares the whole text, so a wrong order shows as well as a missing call.
 */
#include "ZKUserInterface/Application/ZKTimer.h"
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "tests/ZKUserInterface/Application/SampleResponders.h"

#include <gmock/gmock.h>

#include <thread>

using namespace testing;

namespace {

/// Writes down in which order an event's end brings what.
class SampleApplication : public ZKApplication {
public:
    void handleLowResources(int32_t kind) override { log += "short of " + std::to_string(kind) + " "; }
    void afterEventProcessing() override { log += "after "; }
    void updateWindows() override { log += "windows "; }
    void processPendingUpdates() override {
        log += "updates ";
        // The work of the base class still has to be done, so this override adds to it and does
        // not replace it.
        ZKApplication::processPendingUpdates();
    }

    // Empties the log as well, so each check sees just what came since the last one.
    std::string take() { return std::exchange(log, {}); }
    std::string log;
};

class ZKTimerTest : public Test {
protected:
    // The timers take their time from the installed window system, so it has to be in place before
    // a test schedules one. The destructor removes it again, because the desktop goes with the
    // fixture.
    ZKTimerTest() { platform::WindowSystem::install(&desktop); }
    ~ZKTimerTest() override { platform::WindowSystem::install(nullptr); }

    // Both steps are needed: the first makes a timer due, the second gives the loop the chance to
    // call it.
    void pass(double seconds) {
        desktop.passTime(seconds);
        ZKEventLoop::getMainLoop().processWaiting();
    }
    static void count(void* counter) { ++*static_cast<int*>(counter); }

    ZKPoolScope pool;
    platform::MemoryWindowSystem desktop;
    int calls = 0;
};

TEST_F(ZKTimerTest, CallsOnceOrAgainAndAgain) {
    ZKTimer::scheduledTimerWithFunction(count, &calls, 0.5, false);
    pass(0.4);
    EXPECT_EQ(calls, 0);
    // Now 0.6 seconds have passed, more than the 0.5 asked for. The 5 seconds after that bring no
    // second call.
    pass(0.2);
    pass(5);
    EXPECT_EQ(calls, 1);

    const ZKRef<ZKTimer> timer = ZKTimer::scheduledTimerWithFunction(count, &calls, 0.5, true);
    pass(0.5);
    pass(0.5);
    // One call from the first timer and two from the repeating one.
    EXPECT_EQ(calls, 3);
    timer->invalidate();
    // Stopping a timer that has already stopped must do nothing.
    timer->invalidate();
    pass(5);
    EXPECT_EQ(calls, 3);
}

TEST_F(ZKTimerTest, SendsAnActionAlongAChain) {
    const auto panel = ZKNew<SamplePanel>();
    const auto view = ZKNew<SampleResponder>();
    view->next = panel;
    // A delay of 0 still waits for the loop, so pass(0) is needed. The view does not know "open"
    // and the action goes on to the panel.
    ZKTimer::scheduledTimerWithActionName("open"_zk, view, 0, false);
    pass(0);
    EXPECT_EQ(panel->openCount, 1);
}

// The function gets the only pointer to its timer.
TEST_F(ZKTimerTest, MayStopOrScheduleItselfWhileItFires) {
    struct Alarm {
        ZKRef<ZKTimer> timer = ZKNew<ZKTimer>();
        int calls = 0;

        static void ring(void* argument) {
            auto* alarm = static_cast<Alarm*>(argument);
            if (++alarm->calls == 1) {
                // Scheduling again from within the call replaces the repetition every second by a
                // single call in 2 seconds.
                alarm->timer->scheduleWithFunction(ring, alarm, 2, false);
            } else {
                alarm->timer->invalidate();
                // Lets the last reference go while the timer is still in its call, so the timer
                // has to outlive this function by other means.
                alarm->timer = nullptr;
            }
        }
    } alarm;
    // The first ring comes at 1 second and sets the next for 3. At 2 seconds the count is
    // therefore still 1, at 3 it is 2, and the 10 seconds after that add nothing.
    alarm.timer->scheduleWithFunction(Alarm::ring, &alarm, 1, true);
    pass(1);
    pass(1);
    EXPECT_EQ(alarm.calls, 1);
    pass(1);
    pass(10);
    EXPECT_EQ(alarm.calls, 2);
    EXPECT_FALSE(alarm.timer);
}

// -- What follows an event

TEST_F(ZKTimerTest, AnEventsEndComesInOrder) {
    ZKInstallRunLoopObservers();
    const auto application = ZKNew<SampleApplication>();
    // Static, because the observers' function captures nothing and can reach the log only this
    // way.
    static std::string* log;
    log = &application->log;
    std::vector<ZKRef<ZKRunLoopObserver>> observers;
    // The ten observers share one function and differ in their order, from 0 to 9. Each call
    // writes down the activity it was given.
    for (int32_t order = 0; order < 10; ++order) {
        observers.push_back(ZKNew<ZKRunLoopObserver>());
        observers.back()->setOrder(order);
        observers.back()->setFunction(
            [](ZKRunLoopObserver*, int32_t activity) { *log += std::to_string(activity) + " "; });
        observers.back()->registerObserver();
    }
    const auto end = [&](ZKEvent::Type type) {
        ZKRunPostEventProcessing(ZKEvent::createMouseEvent(type, {}, 1, 1, 0));
        return application->take();
    };
    // While the button is held the user's action goes on.
    EXPECT_EQ(end(ZKEvent::MouseDown), "0 after 1 4 5 windows 6 ");
    // Releasing the button ends the user's action, which adds 7, 8, 9 and the pending updates to
    // what the press brought.
    EXPECT_EQ(end(ZKEvent::MouseUp), "0 after 1 4 5 windows 6 7 8 9 updates ");
    ZKNotificationCenter::getDefaultCenter()->addObserver(application, "SampleNotification"_zk);
    ZKNotificationCenter::getDefaultCenter()->postNotification("SampleNotification"_zk, application, nullptr,
                                                               ZKPostWhenIdle);
    // The notification that waits for an idle moment brings 2 and 3, which are absent from the
    // other runs. A mere movement brings no 7 to 9.
    EXPECT_EQ(end(ZKEvent::MouseMoved), "0 after 1 2 3 4 5 windows 6 ");
    application->beginModalActivity();
    // During a modal activity even a release does not end the action, so 7 to 9 and the updates
    // are held back.
    EXPECT_EQ(end(ZKEvent::MouseUp), "0 after 1 4 5 windows 6 ");
    application->endModalActivity();
    for (const auto& observer : observers)
        observer->unregister();
    // With the observers gone just the application's own calls are left. Without an event the
    // action counts as ended, so the updates come too.
    ZKRunPostEventProcessing(nullptr);
    EXPECT_EQ(application->take(), "after windows updates ");
}

TEST_F(ZKTimerTest, ACommandWithoutAnEventEndsTheActionUnlessTheUserDrags) {
    const auto application = ZKNew<SampleApplication>();
    const auto undoManager = ZKNew<ZKUndoManager>();
    ZKUndoManager::setCurrentUndoManager(undoManager);
    // Takes the local undo manager out of its global place on every way out of the test, so that
    // no later test meets it.
    const ZKScopeExit end([] { ZKUndoManager::setCurrentUndoManager(nullptr); });
    // Undo registration has not been disabled here, unlike in the loop below, and the command
    // brings no updates.
    ZKEndCommand();
    EXPECT_EQ(application->take(), "") << "a knob is turned on";
    // The rows build on each other, so their order matters. A TimerTick after MouseDown brings no
    // updates, while the same tick after MouseUp does, because the held button is remembered from
    // one event to the next.
    const struct {
        ZKEvent::Type type;
        bool isFollowingPointer;
        std::string updates;
    } steps[] = {
        {ZKEvent::MouseMoved, false, "updates "}, {ZKEvent::MouseDown, false, ""},
        {ZKEvent::MouseMoved, true, ""},          {ZKEvent::KeyDown, true, ""},
        {ZKEvent::ScrollWheel, true, ""},         {ZKEvent::TimerTick, false, ""},
        {ZKEvent::MouseUp, false, "updates "},    {ZKEvent::TimerTick, false, "updates "},
    };
    for (const auto& [type, isFollowingPointer, updates] : steps) {
        ZKRunPostEventProcessing(ZKEvent::createMouseEvent(type, {}, 1, 1, 0), isFollowingPointer);
        // Throws away what the event itself wrote, so that the next check sees the command alone.
        application->take();
        undoManager->disableUndoRegistration(); // as who closes his step
        ZKEndCommand();
        EXPECT_EQ(application->take(), updates) << type;
        // Registration is enabled again in every row, also where the updates are held back.
        EXPECT_FALSE(undoManager->isUndoRegistrationDisabled()) << "what comes next can be undone, too";
    }
}

TEST_F(ZKTimerTest, ACommandEndsItsStepInWhicheverDocumentItWas) {
    struct SampleDocument : ZKDocument {
        void makeWindowControllers() override {}
        ZKUndoManager* getUndoManager() override { return undoManager; }
        const ZKRef<ZKUndoManager> undoManager = ZKNew<ZKUndoManager>();
    };
    const auto application = ZKNew<SampleApplication>();
    const ZKRef<SampleDocument> document = ZKNew<SampleDocument>();
    // No current undo manager is set in this test. The command can find the document's own one
    // because the application knows the document.
    application->addDocument(document);
    document->getUndoManager()->disableUndoRegistration();
    ZKEndCommand();
    EXPECT_FALSE(document->getUndoManager()->isUndoRegistrationDisabled());
    EXPECT_EQ(application->take(), "updates ");
    application->removeDocument(document);
}

TEST_F(ZKTimerTest, TheApplicationHearsOnceOfALackOfMemory) {
    const auto application = ZKNew<SampleApplication>();
    // The lack is noted on another thread, and join() makes sure that this is done. The
    // application hears of it only at the next processing, and the second processing no longer
    // mentions it.
    std::thread(ZKNoteLackOfMemory).join();
    EXPECT_EQ(application->take(), "");
    ZKRunPostEventProcessing(nullptr);
    ZKRunPostEventProcessing(nullptr);
    EXPECT_EQ(application->take(), "short of 0 after windows updates after windows updates ");
}

TEST_F(ZKTimerTest, AnObserverThatRaisesDoesNotEndTheProcessing) {
    ZKInstallRunLoopObservers();
    const auto application = ZKNew<SampleApplication>();
    static int reports;
    reports = 0;
    ZKSetUncaughtExceptionHandler([](ZKException*) { ++reports; });
    const auto observer = ZKNew<ZKRunLoopObserver>();
    // The observer is called in the first processing and not in the second, so two runs make one
    // report.
    observer->setRepeats(false);
    observer->setFunction([](ZKRunLoopObserver*, int32_t) { ZKRaiseException("SampleException", "no"); });
    observer->registerObserver();
    ZKRunPostEventProcessing(nullptr);
    ZKRunPostEventProcessing(nullptr);
    ZKSetUncaughtExceptionHandler(nullptr);
    EXPECT_EQ(reports, 1);
    EXPECT_EQ(application->take(), "after windows updates after windows updates ");
}

} // namespace
