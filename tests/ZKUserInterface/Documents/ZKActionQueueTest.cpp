/*
 * Writes scripts to a test folder, reads them into queues and runs them against an application
 * that logs the actions it is sent. Some action names make the application steer the queue from
 * inside performAction: wait for the user, stop, give up, fail or run a further script. A queue
 * that waits stays the running one, and calling run on it again carries on with its next action.
 * The last two tests read scripts with mistakes and compare the reasons that the exceptions give.
 */
#include "ZKUserInterface/Documents/ZKActionQueue.h"

#include "ZKUserInterface/Application/ZKAction.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <cstdlib>
#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Writes down the actions that reach it, each with its "file".
class ScriptedProduct : public SampleProduct {
public:
    using SampleProduct::SampleProduct;

    // A script that is run from here is nested in the current action: its run returns when it has
    // ended or waits for the user, and then the outer action is finished, too.
    void performAction(ZKAction* action) override {
        const std::string name = action->getName()->getUTF8String();
        auto* file = action->getUserInfo()->getObjectForKey<ZKString>("file"_zk);
        log += name + (file ? "(" + file->getUTF8String() + ") " : " ");
        // The queue whose action this is. A script that is run further down can take its place as
        // the running queue.
        ZKActionQueue* queue = ZKActionQueue::getRunningQueue();
        // The name is passed as an argument, so that a percent sign in it would not be read as a
        // format.
        queue->log("%s", name.c_str());
        if (name == "ask")
            queue->markCurrentActionRunsModal();
        else if (name == "stop")
            queue->stop();
        else if (name == "giveUp")
            ZKActionQueue::endScriptOfAction("It came to nothing."_zk);
        else if (name == "run")
            otherScript->run();
        else if (name == "runThird")
            thirdScript->run();
        // For runThird this comes after the third script has run up to its wait, so the script in
        // the middle fails while the innermost is still open.
        if (name == "fail" || name == "runThird")
            ZKRaiseException("SampleException", "It is late.");
    }
    std::string take() { return std::exchange(log, {}); }

    void scriptDidEnd() override { ++endCount; }

    std::string log;
    int32_t endCount = 0;
    ZKRef<ZKActionQueue> otherScript, thirdScript;
};

class ZKActionQueueTest : public Test, protected WindowFixture {
protected:
    ZKActionQueueTest() { window->close(); }

    // The script is read at once, so a mistake in it is thrown from here, and Batch.txt can be
    // written again for the next queue. The queues of one test share one log file.
    ZKRef<ZKActionQueue> read(const std::string& script) {
        folder.write("Batch.txt", script);
        ZKRef<ZKActionQueue> queue = ZKNew<ZKActionQueue>();
        queue->readScript(pathOf("Batch.txt"));
        queue->setLogFilePath(pathOf("Batch.log"));
        return queue;
    }
    ZKFilePath* pathOf(const std::string& name) const {
        return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / name));
    }

    // Stands before the application, which needs the path when it is made: members are built in
    // the order of their declaration.
    TestFolder folder;
    ZKRef<ScriptedProduct> application = ZKNew<ScriptedProduct>(folder.path());
};

TEST_F(ZKActionQueueTest, PerformsOneActionAfterTheOther) {
    // Of the two defaults for open the later one holds, so the first action gets b.wav; the second
    // names its own file and keeps d.wav. The default without an action reaches nobody: save is
    // sent without a file.
    const auto queue = read(R"({
        defaults = ({ action = open; file = "a.wav"; }, { action = open; file = "b.wav"; }, { file = "c.wav"; });
        actions = ({ action = open; }, { action = open; file = "d.wav"; }, { action = save; });
    })");
    queue->run();
    EXPECT_EQ(application->take(), "open(b.wav) open(d.wav) save ");
    EXPECT_EQ(ZKActionQueue::getRunningQueue(), nullptr);
    EXPECT_FALSE(queue->isRunning());
    // The log can still be written when the script has ended. The object behind %@ arrives as
    // UTF-8, with its letters beyond ASCII.
    queue->log("%@ done\n", ZKString::createWithUTF8String("Żółć.wav"));
    EXPECT_EQ(application->take(), "");
    // The queue is used up, so running it again repeats nothing.
    queue->run();
    EXPECT_EQ(application->take(), "");
    EXPECT_EQ(folder.read("Batch.log"), "open\nopen\nsave\nŻółć.wav done\n");
}

TEST_F(ZKActionQueueTest, WaitsForTheUser) {
    // The reference from read dies at the end of this statement, while the script is still
    // waiting.
    read("{ actions = ({ action = ask; }, { action = open; }, { action = stop; }, { action = never; }); }")->run();
    EXPECT_EQ(application->take(), "ask ");
    ASSERT_NE(ZKActionQueue::getRunningQueue(), nullptr); // which nobody else holds
    ZKActionQueue::getRunningQueue()->run();
    // The action stop itself is still performed, and what follows it is dropped.
    EXPECT_EQ(application->take(), "open stop ");
    EXPECT_EQ(ZKActionQueue::getRunningQueue(), nullptr);
}

TEST_F(ZKActionQueueTest, GoesOnWhenAnActionHasRunAnotherScript) {
    application->otherScript = read("{ actions = ({ action = open; }); }");
    // When the inner script has ended, the outer one has to be the running queue again; otherwise
    // ask would mark the wrong queue as waiting.
    read("{ actions = ({ action = run; }, { action = ask; }); }")->run();
    EXPECT_EQ(application->take(), "run open ask ");
    ASSERT_NE(ZKActionQueue::getRunningQueue(), nullptr);
    ZKActionQueue::getRunningQueue()->run();
    // The end of the inner script is told as well as that of the outer one.
    EXPECT_EQ(application->endCount, 2);
}

TEST_F(ZKActionQueueTest, WaitsForTheUserOfAScriptThatItHasRun) {
    application->otherScript = read("{ actions = ({ action = ask; }, { action = open; }); }");
    const auto queue = read("{ actions = ({ action = run; }, { action = save; }); }");
    // The action run returns while the inner script still waits, and save must not be sent before
    // that script is done.
    queue->run();
    EXPECT_EQ(application->take(), "run ask ");
    EXPECT_EQ(ZKActionQueue::getRunningQueue(), application->otherScript);
    // Finishing the inner script carries on the outer one within the same call.
    ZKActionQueue::getRunningQueue()->run();
    EXPECT_EQ(application->take(), "open save ");
    EXPECT_EQ(ZKActionQueue::getRunningQueue(), nullptr);
}

TEST_F(ZKActionQueueTest, WaitsForTheUserAlsoWhenTheScriptBetweenThemHasFailed) {
    application->otherScript = read("{ actions = ({ action = runThird; }); }");
    application->thirdScript = read("{ actions = ({ action = ask; }, { action = open; }); }");
    // The alert about the failure blocks until it is answered, so the press is queued first.
    desktop.later([&] { pressButton(desktop, "OK"); });
    read("{ actions = ({ action = run; }, { action = save; }); }")->run();
    EXPECT_EQ(application->take(), "run runThird ask ");
    ASSERT_EQ(ZKActionQueue::getRunningQueue(), application->thirdScript);
    ZKActionQueue::getRunningQueue()->run();
    // The failure in the middle has ended the outer script too, so save does not follow. The
    // innermost one still finishes its own actions.
    EXPECT_EQ(application->take(), "open ");
    EXPECT_EQ(ZKActionQueue::getRunningQueue(), nullptr);
}

TEST_F(ZKActionQueueTest, EndsWhenAnActionFails) {
    const auto queue = read("{ actions = ({ action = fail; }, { action = never; }); }");
    bool isTold = false;
    // Looks for the alert while it is up, as it is gone when run returns.
    desktop.later([&] {
        isTold = application->isShowingAlert();
        pressButton(desktop, "OK");
    });
    queue->run();
    EXPECT_TRUE(isTold);
    EXPECT_EQ(application->take(), "fail ");
    EXPECT_EQ(ZKActionQueue::getRunningQueue(), nullptr);
    EXPECT_EQ(folder.read("Batch.log"), "fail\nRunning script failed: It is late.\n");
    EXPECT_EQ(ZKTask::getCurrentTask()->getTerminationStatus(), EXIT_FAILURE);
}

TEST_F(ZKActionQueueTest, EndsWithThoseThatHaveRunItWhenAnActionComesToNothing) {
    application->otherScript = read("{ actions = ({ action = giveUp; }, { action = never; }); }");
    const auto queue = read("{ actions = ({ action = run; }, { action = never; }); }");
    // Giving up in the inner script ends the outer one as well, so neither of them reaches its
    // second action.
    queue->run();
    EXPECT_EQ(application->take(), "run giveUp ");
    EXPECT_EQ(ZKActionQueue::getRunningQueue(), nullptr);
    EXPECT_FALSE(queue->isRunning());
}

TEST_F(ZKActionQueueTest, WaitsOnWhateverTheUserGivesUpMeanwhile) {
    const auto queue = read("{ actions = ({ action = ask; }, { action = open; }); }");
    queue->run();
    // No action is being performed now, as ask has returned, so the waiting script is left alone.
    ZKActionQueue::endScriptOfAction("It came to nothing."_zk);
    read("{ actions = ({ action = giveUp; }, { action = never; }); }")->run(); // chosen by the user, too
    EXPECT_EQ(application->take(), "ask giveUp ");
    // The script that gave up was not run by an action of the waiting one, so it has ended alone.
    ASSERT_EQ(ZKActionQueue::getRunningQueue(), queue);
    queue->run();
    EXPECT_EQ(application->take(), "open ");
}

TEST_F(ZKActionQueueTest, SaysWhatIsWrongWithAScript) {
    for (const auto& [script, reason] : {
             // This pair sets the type for the list, and the braces after it are converted to it.
             // Text that cannot be parsed is reported as bad XML even if it does not look like
             // XML.
             std::pair("{ actions = ", "Parsing XML property list failed."),
             {"({ action = save; })", "The root entry has to be a 'dict'"},
             {"<plist><array><dict/></array></plist>", "The root entry has to be a 'dict'"},
             {"{ action = save; }", "No 'actions' found."},
             {"{ actions = save; }", "Value of 'actions' is not an array"},
             {"{ actions = (save); }", "An action has to be a 'dict'"},
             {"{ defaults = (save); actions = ({ action = save; }); }", "A default entry has to be a 'dict'"},
         }) {
        try {
            read(script);
            ADD_FAILURE() << script;
        } catch (ZKException* exception) {
            EXPECT_TRUE(exception->hasName("ScriptingException"));
            EXPECT_EQ(exception->getReason()->getUTF8String(), reason);
        }
    }
    // An entry without an action is refused, too; its wording is not compared.
    EXPECT_THROW(read("{ actions = ({ file = a; }); }"), ZKException*);
}

// What can be read of "1,5" is 1, and nobody would hear of it before he hears the sounds.
TEST_F(ZKActionQueueTest, SaysInWhichRowOfAScriptAMistakeIs) {
    // Puts the parameter into row 3 of a script and returns the last line of the complaint, or an
    // empty string if the script is accepted.
    const auto findMistake = [this](const std::string& parameter) {
        try {
            read("<plist>\n<dict><key>actions</key><array><dict><key>action</key><string>open</string>\n" + parameter +
                 "\n</dict></array></dict></plist>");
            return std::string();
        } catch (ZKException* exception) {
            const std::string reason = exception->getReason()->getUTF8String();
            EXPECT_THAT(reason, StartsWith("Parsing XML property list failed.\n\n"));
            return reason.substr(reason.rfind('\n') + 1);
        }
    };
    // The last one begins with a typographic minus sign instead of a hyphen, which does not count
    // as a sign.
    for (const char* number : {"1,5", "3oo", "abc", "−300"})
        EXPECT_EQ(findMistake(std::string("<key>a</key><real>") + number + "</real>"),
                  std::string("Row 3: \"") + number + "\" is no number.");
    EXPECT_EQ(findMistake("<key>a</key><integer>1.5</integer>"), "Row 3: \"1.5\" is no number.");
    EXPECT_EQ(findMistake("<real>1</real>"), "Row 3: There is no key.");
    EXPECT_EQ(findMistake("<key>a</key><reel>1</reel>"), "Row 3: There is no such kind of value.");
    EXPECT_EQ(findMistake("</array>"), "Row 3: Error reading end tag.");
    // Blanks around a number, a sign, an exponent, an empty number and one beyond 32 bits
    // (4294967296 is 2 to the power of 32) are accepted. 1,5 is fine as text.
    for (const char* value :
         {"<real>-0.1</real>", "<real> +1.5e3\n</real>", "<real>2</real>", "<real></real>", "<integer>-300</integer>",
          "<integer>4294967296</integer>", "<true/>", "<string>1,5</string>"})
        EXPECT_EQ(findMistake(std::string("<key>a</key>") + value), "");
}

} // namespace
