/*
 * Runs action scripts as the user would, by picking a file in the open panel, and compares the log
 * that is written beside each script. A sample action that only logs its text shows which steps
 * were reached. Problems are reported in dialogs, so the tests queue the button press before they
 * open the script.
 */
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace {

class ZKApplicationScriptsTest : public testing::Test, protected WindowFixture {
protected:
    ZKApplicationScriptsTest() {
        window->close(); // the actions go to the application
        // Adds an action for the scripts to call. It writes to the queue that is running at the
        // time, so it works only from within a script.
        ZKApplication::getActions().add({"sampleLog",
                                         [](ZKApplication&, ZKAction* action) {
                                             ZKActionQueue::getRunningQueue()->log(
                                                 "%s", action->getUserInfo()->getObjectForKey<ZKString>("text"_zk));
                                         },
                                         ZKAlways});
    }
    // The file and the chooser's answer have to be ready before the action is performed, and the
    // callers read the log as soon as it returns.
    void openScript(const std::string& name, const std::string& script) {
        product.write(name, script);
        chooser.answer = {product.folder / name};
        product.application->performAction(ZKAction::actionWithName("ZKOpenScript"_zk));
    }

    SampleProductFolder product;
    SampleFileChooser chooser;
};

TEST_F(ZKApplicationScriptsTest, LogsBesideTheScript) {
    // The log replaces .xml by .log.txt, but a script that ends in .txt keeps its whole name,
    // which gives Batch.txt.log.txt.
    openScript("Batch.xml", "{ actions = ({ action = sampleLog; text = one; }); }");
    EXPECT_EQ(product.folder.read("Batch.log.txt"), "one\n");
    openScript("Batch.txt", "{ actions = ({ action = sampleLog; text = two; }); }");
    EXPECT_EQ(product.folder.read("Batch.txt.log.txt"), "two\n");
}

// Scripts come from strangers, and so do the links beside them.
TEST_F(ZKApplicationScriptsTest, LogsNothingIntoOtherFiles) {
    product.write("precious", "old");
    // The log's name is already taken by a link to another file. The log has to replace the link
    // and leave its target as it was.
    std::filesystem::create_symlink("precious", product.folder / "Batch.log.txt");
    // Line breaks in the text become spaces, so one action can't pretend to be several lines: the
    // first gives one space, the pair in the middle two, and the last adds nothing before the end
    // of the line.
    openScript("Batch.xml", "{ actions = ({ action = sampleLog; text = \"\nrun\r\nthis\n\"; }); }");
    EXPECT_EQ(product.folder.read("Batch.log.txt"), " run  this\n");
    EXPECT_EQ(product.folder.read("precious"), "old");
}

TEST_F(ZKApplicationScriptsTest, AsksWhenNobodyKnowsAnAction) {
    const std::string script = "{ actions = ({ action = nobodyKnowsThis; }, { action = sampleLog; text = after; }); }";
    // Stop logs the unknown action and ends the script, so "after" is missing. Continue goes on
    // without that message, and the second run starts its log anew.
    desktop.later([&] { pressButton(desktop, "Stop"); });
    openScript("Batch.xml", script);
    EXPECT_EQ(product.folder.read("Batch.log.txt"), "Action 'nobodyKnowsThis' was not handled.\n");
    desktop.later([&] { pressButton(desktop, "Continue"); });
    openScript("Batch.xml", script);
    EXPECT_EQ(product.folder.read("Batch.log.txt"), "after\n");
    EXPECT_FALSE(desktop.hasStepsLeft());
}

TEST_F(ZKApplicationScriptsTest, SaysThatAFileIsNoScript) {
    desktop.later([&] { pressButton(desktop, "OK"); });
    openScript("Batch.xml", "{ }");
    EXPECT_FALSE(desktop.hasStepsLeft());
    EXPECT_EQ(product.folder.read("Batch.log.txt"), "No 'actions' found.\n");
    // A script without actions also marks the task as failed, so whoever started the program can
    // tell from its exit status.
    EXPECT_EQ(ZKTask::getCurrentTask()->getTerminationStatus(), EXIT_FAILURE);
}

} // namespace
