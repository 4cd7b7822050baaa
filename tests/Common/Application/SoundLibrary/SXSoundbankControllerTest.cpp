/*
 * Drives the window of sound libraries by drops, button presses and direct calls, and compares the
 * outcome with the list in SXSoundbank, the paths of its entries and the stored preferences. The
 * fixture launches a program and opens the window before a test begins. Two rules run through the
 * tests: a library is recognized by its identifier, and changes made in the window are stored
 * after a delay or when it closes.
 */
#include "Common/Application/SoundLibrary/SXSoundbankController.h"

#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Platform/UserInterface/Transfer.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "tests/Common/Application/Application/SampleProgram.h"
#include "tests/Common/Application/SoundLibrary/SampleLibrary.h"
#include "tests/Platform/LostFile.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXSoundbankControllerTest : public Test, protected SampleProgram {
protected:
    SXSoundbankControllerTest() {
        launch();
        // One turn of the loop lets the launch finish before the menu action is sent, and another
        // lets the window open before the test begins.
        program->runOnce(0);
        program->getApplication()->sendAction(
            ZKAction::actionWithName(findMenuItem("Window/Sound Libraries")->getActionName()));
        program->runOnce(0);
    }
    // The controller is the shared one and outlives the fixture, so its window has to go here,
    // while the program in the base class still exists.
    ~SXSoundbankControllerTest() override { controller->closeAndDetach(); }

    ZKRootView* root() const { return controller->getWindow()->getRootView(); }
    // Drops the files on the window as if they came from another program. The result is the
    // operation that the target chose, NoDragOperation when it refuses.
    uint8_t drop(const std::vector<std::string>& paths) {
        const auto files = std::make_shared<platform::TransferData>();
        files->setFiles(paths);
        const ZKPoint place = root()->convertPointToScreen({200, 150});
        const uint8_t answer = desktop.dropFromOutside({ZKTruncate(place.x), ZKTruncate(place.y)}, files);
        program->runOnce(0);
        return answer;
    }
    static std::vector<std::string> titles() {
        std::vector<std::string> titles;
        for (SXSoundbank* soundbank : ZKEach<SXSoundbank>(SXSoundbank::getSoundbanks()))
            titles.push_back(textOf(soundbank->getTitle()));
        return titles;
    }
    /// What is in the preferences file.
    static bool isStored(const char* title) {
        auto* data =
            ZKCast<ZKData>(ZKPreferences::getDefaultPreferences()->getObjectForKey("SXSoundbankPreferences"_zk));
        // The raw bytes are searched, so a file name can be asked for as well as a title. Without
        // stored data the answer is false.
        return data && bytesOf(data).find(title) != std::string::npos;
    }

    SXSoundbankController* const controller = SXSoundbankController::getSharedController();
};

TEST_F(SXSoundbankControllerTest, TakesLibrariesThatAreDroppedThere) {
    writeLibrary(folder / "Cello.sbl", "com.tarvinox.cello", "Solo Cello");
    writeLibrary(folder / "Flute.vaspen", "com.kestrelhorn.flute", "Wooden Flute");
    // Bears the identifier of Cello.sbl, so dropping it later has to give the present entry a new
    // path and must not add a second one.
    writeLibrary(folder / "Moved.sbl", "com.tarvinox.cello", "Solo Cello");
    dataOf("text")->writeToFile(pathOf("Notes.txt"));
    EXPECT_NE(drop({folder / "Cello.sbl", folder / "Flute.vaspen"}), platform::NoDragOperation);
    EXPECT_EQ(drop({folder / "Notes.txt"}), platform::NoDragOperation);
    EXPECT_THAT(titles(), ElementsAre("Solo Cello", "Wooden Flute"));
    keepPicture(root()->getPlatformWindow()->picture(), "SXSoundbankController");

    drop({folder / "Moved.sbl"});
    EXPECT_THAT(titles(), ElementsAre("Solo Cello", "Wooden Flute"));
    EXPECT_EQ(textOf(SXSoundbank::getSoundbankWithIdentifier("com.tarvinox.cello"_zk)->getFilePath()),
              folder / "Moved.sbl");
    // Storing waits for about a second: right after the drop the preferences lack the library, and
    // 1.1 seconds later they have it.
    EXPECT_FALSE(isStored("Wooden Flute"));
    passTime(1.1);
    EXPECT_TRUE(isStored("Wooden Flute"));
}

TEST_F(SXSoundbankControllerTest, RemovesALibraryOnlyWhenTheUserIsSure) {
    controller->showSoundbankAtPath(writeLibrary(folder / "Organ.sbl", "org.organ", "Organ"));
    controller->showSoundbankAtPath(writeLibrary(folder / "Cello.sbl", "org.cello", "Cello"));
    const auto remove = [&](const char* answer) {
        return answerAlert(desktop, answer, [&] { pressButton(desktop, "Remove"); });
    };
    EXPECT_EQ(remove("No"), "Would you really like to remove the sound library from this list?");
    EXPECT_THAT(titles(), ElementsAre("Organ", "Cello"));
    // Cello goes and Organ stays, as Cello was the library shown last.
    remove("Yes");
    EXPECT_THAT(titles(), ElementsAre("Organ"));
    controller->closeWindow(); // before the second is over
    // No time has passed for the delayed store, so closing the window must have stored the list
    // itself.
    EXPECT_TRUE(isStored("Organ"));
    EXPECT_FALSE(isStored("Cello"));
}

TEST_F(SXSoundbankControllerTest, OpensTheSoundsOfALibraryWhoseDiskHasComeLate) {
    controller->closeWindow();
    const ZKRef<SXSoundbank> cello = ZKNew<SXSoundbank>();
    cello->setFilePath(writeLibrary(folder / "Cello.sbl", "org.cello", "Cello"));
    SXSoundbank::getSoundbanks()->addObject(cello);
    SXSoundbank::storeSoundbanks();
    // The file is away while the stored list is loaded, so its archive cannot be opened then.
    // Bringing it back is not enough: the pool finds nothing until the window is shown.
    std::filesystem::rename(folder / "Cello.sbl", folder / "away");
    SXSoundbank::loadSoundbanks(); // as the next launch does
    SXSourceWavePool* sounds = SXSourceWavePool::getSharedPool();
    std::filesystem::rename(folder / "away", folder / "Cello.sbl");
    EXPECT_FALSE(sounds->findRelocatedArchive("org.cello"_zk));
    controller->showWindow();
    EXPECT_TRUE(sounds->findRelocatedArchive("org.cello"_zk));
}

TEST_F(SXSoundbankControllerTest, ShowsALibraryThatIsOpenedElsewhereUnlessTheListIsSeen) {
    ZKFilePath* cello = writeLibrary(folder / "Cello.sbl", "org.cello", "Cello");
    // The window is open here, so the call leaves the list alone. With the window closed, the same
    // call adds the library and shows the window.
    controller->openSoundbankFile(cello);
    EXPECT_THAT(titles(), IsEmpty());
    controller->closeWindow();
    controller->openSoundbankFile(cello);
    EXPECT_TRUE(controller->isWindowVisible());
    EXPECT_THAT(titles(), ElementsAre("Cello"));

    controller->closeWindow();
    ZKFilePath* copy = writeLibrary(folder / "Cello 2.sbl", "org.cello", "Cello");
    // Opens the copy while the window is closed and returns the path that the entry has
    // afterwards. The window stays closed because the identifier is already in the list.
    const auto openCopy = [&] {
        controller->openSoundbankFile(copy);
        EXPECT_FALSE(controller->isWindowVisible());
        return textOf(SXSoundbank::getSoundbankWithIdentifier("org.cello"_zk)->getFilePath());
    };
    EXPECT_EQ(openCopy(), folder / "Cello.sbl") << "songs stay with the library that they have";
    const LostFile lost(folder / "Cello.sbl");
    EXPECT_EQ(openCopy(), folder / "Cello 2.sbl");
    // No time passes before this check, so the new path is stored at once and not after the delay.
    EXPECT_TRUE(isStored("Cello 2.sbl")) << "other programs add theirs to what is stored";
}

} // namespace
