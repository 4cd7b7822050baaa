/*
 * Puts a file browser into a window, works it with simulated mouse events and checks when it asks
 * for a sound to be played or stopped. The browser gets its rows from a data source that reads a
 * folder filled by the fixture. The same object observes both notifications and logs them for the
 * tests to compare.
 */
#include "ZKAudio/UserInterface/ZKSoundFileBrowser.h"

#include "ZKAudio/UserInterface/ZKSoundFileBrowserDataField.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "tests/ZKFoundation/Files/Bytes.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// The files of a folder, and what is to be played of them.
class SampleFolder : public ZKObject, public ZKBrowserDataSource {
public:
    ZKList* browserChildrenOfItem(ZKBrowser*, ZKObject* item) override {
        // A null item stands for the top level, so root has to be set before the browser loads.
        return (item ? ZKCast<ZKFilePath>(item) : root.get())->getDirectoryContent();
    }
    ZKString* browserTitleOfItem(ZKBrowser*, ZKObject* item) override {
        return ZKCast<ZKFilePath>(item)->getLastPathComponent();
    }
    bool browserIsItemExpandable(ZKBrowser*, ZKObject* item) override {
        return ZKCast<ZKFilePath>(item)->isDirectory();
    }
    void handleNotification(ZKNotification* notification) override {
        auto* info = ZKCast<ZKDictionary>(notification->getUserInfo());
        auto* path = info ? info->getObjectForKey<ZKFilePath>("path"_zk) : nullptr;
        // The path in the user info tells play from stop, not the name of the notification.
        log += path ? "play " + path->getLastPathComponent()->getUTF8String() + "; " : "stop; ";
    }
    std::string takeLog() { return std::exchange(log, {}); }

    ZKRef<ZKFilePath> root;
    std::string log;
};

/// One column, 120 wide, with a folder, a sound and a text in rows of 18; it begins at (300, 200).
class ZKSoundFileBrowserTest : public Test, protected WindowFixture {
protected:
    ZKSoundFileBrowserTest() {
        std::filesystem::create_directory(folder / "a folder");
        ZKSoundFile::soundFileForWriting(pathOf(folder / "b.wav"), ZKSoundFileWAVE, ZKAudioMono, 44100, ZKAudioInt16)
            ->close();
        std::ofstream(folder / "c.txt") << "no sound";
        files->root = pathOf(folder / "");
        for (ZKString* name :
             {"ZKSoundFileBrowserRequestsPlayNotification"_zk, "ZKSoundFileBrowserRequestsStopNotification"_zk})
            ZKNotificationCenter::getDefaultCenter()->addObserver(files, name);
        window->setContentSize({360, 120});
        browser->setFrame({0, 0, 360, 120});
        window->addSubview(browser);
        browser->setDataSource(files);
        browser->reloadData();
    }
    ~ZKSoundFileBrowserTest() override { browser->breakResponderChain(); }

    // The middle of a row: 9 is half of 18, so row 1 lies at 200 + 9 + 18 = 227. Row 3 is below
    // the three files.
    static platform::PixelPoint at(int x, int row) { return {300 + x, 209 + row * 18}; }
    int32_t getSelectedRow() { return browser->getLastColumn()->getTableView()->getSelectedRow(); }

    TestFolder folder;
    ProductLook look;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<SampleFolder> files = ZKNew<SampleFolder>();
    ZKRef<ZKSoundFileBrowser> browser = ZKNew<ZKSoundFileBrowser>();
};

TEST_F(ZKSoundFileBrowserTest, PlaysASoundAsLongAsItsButtonIsHeld) {
    window->displayIfNeeded();
    keepPicture(window->getRootView()->getPlatformWindow()->picture(), "sound-file-browser");
    constexpr int button = 90;
    // Queued first because the press returns only once tracking has ended. The pointer leaves the
    // button here, and no stop is logged before the release.
    desktop.later([this] { desktop.movePointer(at(200, 3)); });
    desktop.later([this] {
        EXPECT_EQ(files->takeLog(), "play b.wav; ");
        desktop.release(at(200, 3));
    });
    desktop.press(at(button, 1));
    EXPECT_EQ(files->takeLog(), "stop; ");

    // Tracking ends without a release this time, and the stop still has to come.
    desktop.later([this] { window->getRootView()->cancelTracking(); });
    desktop.press(at(button, 1));
    EXPECT_EQ(files->takeLog(), "play b.wav; stop; ");
    desktop.release(at(button, 1));
}

TEST_F(ZKSoundFileBrowserTest, SelectsWhatCannotBePlayed) {
    // At 90, where the sound has its button, a click selects the text and the folder. The folder
    // comes last because its open column is counted below.
    for (const auto& [x, row] : {std::pair{90, 2}, {20, 1}, {90, 0}}) {
        desktop.click(at(x, row));
        EXPECT_EQ(browser->getPath()->getCount(), 1);
        EXPECT_EQ(browser->getRowOfItem(browser->getPath()->getFirstObject()), row);
    }
    EXPECT_EQ(browser->getColumns()->getCount(), 2); // the folder is open
    EXPECT_EQ(files->takeLog(), "");
}

TEST_F(ZKSoundFileBrowserTest, HasASmallerButtonInALowRow) {
    const ZKRef<ZKSoundFileBrowserDataField> cell = ZKNew<ZKSoundFileBrowserDataField>();
    // The button ends at 99 and is at most 18 high: a height of 14 gives {76, 1, 23, 14}, one of
    // 30 gives {72, 1, 27, 18}.
    for (const auto& [height, width] : {std::pair{14.0f, 23.0f}, {30.0f, 27.0f}}) {
        cell->setFrame({0, 0, 100, height});
        const ZKRect rect = cell->getPlayButtonRect();
        EXPECT_EQ(rect, (ZKRect{99 - width, 1, width, std::min(height, 18.0f)}));
    }
}

} // namespace
