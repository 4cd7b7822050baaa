/*
 * Tests the tree of a checklist: how its lines name their reports, who owns them, and which files
 * are refused. The fixture builds the smallest full tree, with one line in one chapter at the
 * root. Titles and owners depend on the links upwards from a line to its checklist, so several
 * tests change the tree and then ask the line again.
 */
#include "Common/Application/Reports/Checklists/ZKBetaChecklist.h"

#include "Common/Application/Reports/Checklists/ZKBetaChecklistChapter.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistDocument.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistLine.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistState.h"
#include "tests/Common/Application/SampleApplication.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKBetaChecklistTest : public Test, protected SampleApplication {
protected:
    ZKBetaChecklistTest() {
        chapter->addSubitem(line);
        checklist->setRootChapter(chapter);
    }

    const ZKRef<ZKBetaChecklist> checklist = ZKNew<ZKBetaChecklist>();
    const ZKRef<ZKBetaChecklistChapter> chapter = ZKNew<ZKBetaChecklistChapter>();
    const ZKRef<ZKBetaChecklistLine> line = ZKBetaChecklistLine::createWithTitle("Plays"_zk);
};

TEST_F(ZKBetaChecklistTest, NamesReportsAfterTheFileAndTheVerdict) {
    const auto getState = [](ZKString* key) {
        return ZKBetaChecklistState::getStateTable()->getObjectForKey<ZKBetaChecklistState>(key);
    };
    EXPECT_EQ(line->getReportTitle()->getUTF8String(), "");
    line->setState(getState("crash"_zk));
    EXPECT_EQ(line->getReportTitle()->getUTF8String(), "crash");
    checklist->setValueForKey("Round 1"_zk, "fileName"_zk);
    EXPECT_EQ(line->getReportTitle()->getUTF8String(), "Round 1 / crash");
    line->setState(getState("not set"_zk));
    // "not set" adds no verdict of its own, but the file name and the separator remain.
    EXPECT_EQ(line->getReportTitle()->getUTF8String(), "Round 1 / ");
    line->addSubitem(ZKBetaChecklistLine::createWithTitle("Plays twice"_zk));
    // A line with lines below it no longer combines file name and verdict; it gives its own title.
    EXPECT_EQ(line->getReportTitle()->getUTF8String(), "Plays");
}

TEST_F(ZKBetaChecklistTest, HoldsEachLineOnce) {
    chapter->addSubitem(line);
    EXPECT_EQ(chapter->getSubitems()->getCount(), 1);
    const ZKRef<ZKBetaChecklistChapter> other = ZKNew<ZKBetaChecklistChapter>();
    other->removeSubitem(line);
    // The other chapter never held the line, so removing it there must not clear the owner.
    EXPECT_EQ(line->getOwner(), chapter);
    chapter->removeSubitem(line);
    EXPECT_EQ(line->getOwner(), nullptr);
    EXPECT_EQ(line->getCheckList(), nullptr);
}

TEST_F(ZKBetaChecklistTest, TakesThePreferencesOfTheTestedProgram) {
    // Set before the registry path is written, so that the write and the later lookup both use the
    // test's own folder.
    setenv("ORVO_SETTINGS_FOLDER", (folder / "settings").c_str(), 1);
    ZKString* path = "HKEY_CURRENT_USER\\SOFTWARE\\Tarvinox\\Tested\\prefs"_zk;
    ASSERT_TRUE(ZKDictionary::createWithObjectsAndKeys("Blue"_zk, "look"_zk, nullptr)->writeToRegistryPath(path));
    for (const auto& [place, look] :
         {std::pair{path, true}, {"HKEY_CURRENT_USER\\SOFTWARE\\Nothing\\there"_zk, false}}) {
        checklist->setValueForKey(place, "prefIdentWin"_zk);
        checklist->updateApplicationData();
        const std::string preferences =
            static_cast<ZKString*>(checklist->getValueForKey("preferences"_zk))->getUTF8String();
        // The second place holds nothing. As both rounds use the same checklist, this also shows
        // that the text of the first round does not linger.
        EXPECT_EQ(preferences.find("look = Blue") != std::string::npos, look) << preferences;
    }
    unsetenv("ORVO_SETTINGS_FOLDER");
}

// Nobody writes such files, but somebody may send them.
TEST_F(ZKBetaChecklistTest, RefusesTreesThatGoInCircles) {
    const ZKRef<ZKBetaChecklistDocument> document = ZKNew<ZKBetaChecklistDocument>();
    ASSERT_TRUE(checklist->restoreOwners());
    // The chapter already holds the line, so now each contains the other.
    line->addSubitem(chapter);
    ASSERT_TRUE(ZKNew<ZKKeyValueArchiver>()->writeRootObjectToFile(checklist, pathOf("Circle.zkbc")));
    // Opened again once the file is written, so that the objects in memory do not go on holding
    // each other.
    line->removeSubitem(chapter);
    EXPECT_FALSE(document->readFromFile(pathOf("Circle.zkbc")));
    EXPECT_EQ(document->getChecklist(), nullptr);
}

} // namespace
