/*
 * Runs a modal panel on sound files with region lists and checks which part of a file it hands
 * back, or that it makes a proper copy of that part. The files are written into the fixture's
 * folder and reopened, so the regions reach the panel by way of the disk. A modal run returns only
 * when the panel has closed; a test therefore queues its answers first, then starts the run and
 * reads the results from the panel afterwards.
 */
#include "ZKAudio/UserInterface/ZKSoundFileRegionPanel.h"

#include "ZKAudio/ZKAudio.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "tests/BuiltFiles.h"
#include "tests/ZKFoundation/Files/Bytes.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Start, stop and user time all count frames at the file's rate: at 2000 a second, a user time of
// 360000 is 180 seconds. A null name leaves that entry out.
struct Region {
    const char* name;
    int64_t start;
    int64_t stop;
    int64_t userTime;
};

class ZKSoundFileRegionPanelTest : public Test, protected WindowFixture {
protected:
    ZKSoundFileRegionPanelTest() {
        // The packet is set before the look is made, which is why the look is a pointer: a plain
        // member would be built before this body runs.
        ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(pathOf(resourcePacket)));
        look = std::make_unique<ProductLook>();
    }
    ~ZKSoundFileRegionPanelTest() override {
        // Undoes the setup in reverse. Members are destroyed only after this body, so the panel
        // has to be closed here, while the look and the packet are still there.
        panel->closeAndDetach();
        look = nullptr;
        ZKApplication::setResourcePacket(nullptr);
    }

    /// 4 seconds at 2000 frames each; every frame holds its number.
    ZKSoundFile* writeFile(const std::string& name, std::initializer_list<Region> regions, bool splitStereo = false) {
        constexpr int32_t frameCount = 8000;
        const ZKRef<ZKList> list = ZKNew<ZKList>();
        for (const Region& region : regions) {
            const ZKRef<ZKDictionary> entry = ZKNew<ZKDictionary>();
            if (region.name)
                entry->setObjectForKey(ZKString::createWithUTF8String(region.name), "name"_zk);
            entry->setObjectForKey(ZKNumber::createWithInt64(region.start), "startFrame"_zk);
            entry->setObjectForKey(ZKNumber::createWithInt64(region.stop), "stopFrame"_zk);
            entry->setObjectForKey(ZKNumber::createWithInt64(region.userTime), "userTimeStamp"_zk);
            list->addObject(entry);
        }
        ZKDictionary* regionList = ZKDictionary::createWithObjectsAndKeys(list, "regions"_zk);
        ZKDictionary* chunks = ZKDictionary::createWithObjectsAndKeys(regionList, "regionList"_zk);
        ZKSoundFile* file = ZKSoundFile::soundFileForWriting(
            pathOf(folder / name), ZKSoundFileWAVE, splitStereo ? ZKAudioStereo : ZKAudioMono, 2000, ZKAudioInt16,
            splitStereo, ZKDictionary::createWithObjectsAndKeys(chunks, "chunks"_zk));
        const ZKAudioChannels samples = ZKAudioMakeChannels(frameCount, ZKAudioStereo);
        // Both channels get the same ramp, so a sample tells its frame in either one. Each value
        // is a whole multiple of 1/32768, which 16 bits can hold exactly.
        for (int32_t frame = 0; frame < frameCount; ++frame)
            samples[0][frame] = samples[1][frame] = static_cast<float>(frame) / 32768;
        file->appendSamples(samples.get(), frameCount);
        file->close();
        return ZKSoundFile::soundFileWithPath(file->getFilePath());
    }

    static ZKView* getRootView() { return ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView(); }
    template <class Control>
    static std::vector<Control*> findAll() {
        std::vector<Control*> found;
        // Looks at direct subviews only and keeps their order, on which the order of the collected
        // texts depends.
        for (ZKView* view : ZKEach<ZKView>(getRootView()->getSubviews()))
            if (auto* control = ZKCast<Control>(view))
                found.push_back(control);
        return found;
    }
    static std::string getTexts() {
        std::string texts;
        for (ZKTextField* field : findAll<ZKTextField>())
            texts += std::string(field->getTitle()->getUTF8String()) + ", ";
        return texts;
    }
    template <class Control>
    static void choose(int32_t value) {
        findAll<Control>().front()->setIntValue(value);
        findAll<Control>().front()->sendAction();
    }
    static double getFrame(ZKAudioTimeStamp* timeStamp) {
        return timeStamp ? static_cast<double>(timeStamp->getSampleIndex()) : -1;
    }

    const TestFolder folder;
    std::unique_ptr<ProductLook> look;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    // Created before the constructor's body runs, so create() has to manage without the resource
    // packet and the look.
    ZKRef<ZKSoundFileRegionPanel> panel = ZKSoundFileRegionPanel::create();
};

TEST_F(ZKSoundFileRegionPanelTest, TellsWhichRegionTheUserWants) {
    ZKSoundFile* file =
        writeFile("Song.wav", {{"Verse", 0, 1000, 0}, {"Chorus", 1000, 7550, 360000}, {nullptr, 2, 3, 4}});
    std::vector<std::string> texts;
    desktop.later([&] {
        ZKWindow* front = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
        // The index counts from 0. The region at 2 has no name, so its title comes from its
        // position: Region 3.
        choose<ZKPopUpButton>(2);
        texts.emplace_back(findAll<ZKPopUpButton>().front()->getTitle()->getUTF8String());
        choose<ZKPopUpButton>(1);
        texts.push_back(getTexts());
        front->displayIfNeeded();
        keepPicture(front->getRootView()->getPlatformWindow()->picture(), "OpenSoundFileRegionPanel");
        pressButton(desktop, "OK");
    });
    EXPECT_EQ(panel->runModalForSoundFile(file), ZKSoundFileRegionPanel::Confirmed);
    // Frames divided by 2000, as minutes and seconds: 1000 is 0:0.5, 7550 is 0:3.775 and 360000 is
    // 3:0.
    EXPECT_THAT(texts, ElementsAre("Region 3", "0:0.500000, 0:3.775000, 3:0.000000, "));
    EXPECT_EQ(getFrame(panel->getStartTimeStamp()), 1000);
    EXPECT_EQ(getFrame(panel->getStopTimeStamp()), 7550);
    EXPECT_EQ(panel->getUserTimeStamp()->getSongTime(), 180);
    EXPECT_FALSE(panel->hasMadeCopy());

    desktop.later([&] {
        // Takes the whole file instead. The panel is the one from the first run, so the stamps of
        // Chorus must be gone afterwards.
        choose<ZKControlMatrix>(0);
        texts = {getTexts()};
        pressButton(desktop, "OK");
    });
    EXPECT_EQ(panel->runModalForSoundFile(file), ZKSoundFileRegionPanel::Confirmed);
    EXPECT_THAT(texts, ElementsAre("0:0.000000, 0:4.000000, 0:0.000000, "));
    EXPECT_FALSE(panel->getStartTimeStamp() || panel->getStopTimeStamp() || panel->getUserTimeStamp());
    EXPECT_EQ(panel->getDuration(), 4);
}

TEST_F(ZKSoundFileRegionPanelTest, AsksOnlyWhenThereIsSomethingToChoose) {
    EXPECT_EQ(panel->runModalForSoundFile(writeFile("None.wav", {})), ZKSoundFileRegionPanel::NothingToChoose);
    // A region of all 8000 frames with a user time of 0 offers nothing beyond the whole file.
    // Below, a user time of 1 is enough to open the panel.
    EXPECT_EQ(panel->runModalForSoundFile(writeFile("All.wav", {{"All", 0, 8000, 0}})),
              ZKSoundFileRegionPanel::NothingToChoose);
    for (const char* button : {"Cancel", "(the window's own)"}) {
        desktop.later([this, button] {
            if (std::string_view(button) == "Cancel")
                pressButton(desktop, button);
            else
                desktop.pressCloseButton(*desktop.visibleWindows().back());
        });
        EXPECT_EQ(panel->runModalForSoundFile(writeFile("Later.wav", {{"All", 0, 8000, 1}})),
                  ZKSoundFileRegionPanel::Cancelled);
    }
}

TEST_F(ZKSoundFileRegionPanelTest, CopiesARegionIntoAFileOfItsOwn) {
    panel->setCopyMode(true);
    // The rounds share one folder, so their order matters: the third finds Endcopy.L.wav taken and
    // gets a number in front of the channel's letter.
    for (const std::string name : {"Endcopy.wav", "Endcopy.L.wav", "Endcopy.1.L.wav"}) {
        const bool isSplit = name != "Endcopy.wav";
        // The region goes on for ever, as the file says.
        ZKSoundFile* file =
            writeFile(isSplit ? "Song.L.wav" : "Song.wav", {{"End", 5000, int64_t(1) << 62, 200}}, isSplit);
        desktop.later([this] {
            EXPECT_TRUE(findViewWithTitle<ZKButton>(getRootView(), "Create new file by copy:"));
            pressButton(desktop, "OK");
        });
        EXPECT_EQ(panel->runModalForSoundFile(file), ZKSoundFileRegionPanel::Confirmed);
        ASSERT_TRUE(panel->hasMadeCopy());
        // The stop is cut to the end of the file: (8000 - 5000) / 2000 = 1.5 seconds, or 3000
        // samples.
        EXPECT_EQ(panel->getDuration(), 1.5);
        EXPECT_EQ(panel->getUserTimeStamp()->getSongTime(), 0.1);
        EXPECT_EQ(textOf(panel->getResultPath()), folder / name);
        EXPECT_EQ(panel->getRightResultPath() != nullptr, isSplit);
        ZKSoundFile* copy = ZKSoundFile::soundFileWithPath(panel->getResultPath());
        ASSERT_EQ(copy->getSampleCount(), 3000);
        float sample = 0;
        // Sample 2999 of the copy is frame 5000 + 2999 = 7999, the last one of the source.
        copy->getSamplesOfChannelForRange(&sample, copy->getChannelCount() - 1, 2999, 1);
        EXPECT_EQ(sample, 7999.0F / 32768);
    }
}

TEST_F(ZKSoundFileRegionPanelTest, LeavesNoCopyThatLacksSomething) {
    panel->setCopyMode(true);
    ZKSoundFile* file = writeFile("Song.wav", {{"End", 5000, 8000, 0}});
    desktop.later([this] {
        // The samples alone took 16000 bytes. In 12000 there is room for fewer than 6000 frames,
        // so a copy can begin at 5000 but not reach 8000.
        std::filesystem::resize_file(folder / "Song.wav", 12000); // by somebody else
        // Queued before the first OK is pressed, to answer what comes up after it.
        desktop.later([this] { pressButton(desktop, "OK"); });
        pressButton(desktop, "OK");
    });
    EXPECT_EQ(panel->runModalForSoundFile(file), ZKSoundFileRegionPanel::Cancelled);
    EXPECT_FALSE(panel->hasMadeCopy());
    // The one file left is Song.wav itself, so no partial copy stays behind.
    EXPECT_EQ(folder.count(), 1u);
}

} // namespace
