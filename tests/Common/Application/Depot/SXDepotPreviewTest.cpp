/*
 * Tests press the play buttons in the Depot and judge the preview by the name that is playing, the
 * position of the player and the colours in the window. Files are written before openDepot(),
 * which also fetches the preview player for the helpers. As sound runs in real time, waitUntil()
 * alternates short sleeps with passTime() until a condition holds. Later tests take away the sound
 * card, the file or the Depot's place in front, and check that a preview stops before a song is
 * exported.
 */
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "tests/Common/Application/Depot/SampleDepot.h"
#include "tests/Common/Application/Export/SampleExports.h"
#include "tests/Common/UserInterface/SoundFiles/SampleSound.h"
#include "tests/ZKUserInterface/ColorAt.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// What the user hears of a file before he opens it.
class SXDepotPreviewTest : public Test, protected SampleDepot {
protected:
    // Hides the method of the base class, as the player can be fetched only once the Depot is
    // there. The reference is not renewed when the preview changes to another player, which
    // happens when a song is opened.
    void openDepot() {
        SampleDepot::openDepot();
        player = depot->getPreview().getPreviewPlayer();
    }
    std::string getPlayedName() {
        // This has to come first: a player that has finished may have no sound file left, and the
        // line below would ask it for a path.
        if (!player->isPlaying())
            return "(nothing)";
        // An arrangement is known by the path that was attached to the player, a plain sound by
        // the path of its own file.
        ZKFilePath* path = player->getArrangement() ? ZKCast<ZKFilePath>(player->getAssociatedObject())
                                                    : player->getSoundFile()->getFilePath();
        return path->getLastPathComponent()->getUTF8String();
    }
    bool showsColor(platform::Color color) {
        const platform::Surface& picture = depot->getWindow()->getRootView()->getPlatformWindow()->picture();
        // One pixel is enough, but it must match exactly; a colour that is blended with its
        // surroundings is not found. The mask leaves out the top byte.
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                if ((picture.pixel(x, y) & 0xFFFFFF) == color)
                    return true;
        return false;
    }
    // This place in the row is the play button; clicks further to the right select the file or
    // open it.
    void pressPlayButton(const std::string& title) { click(title, 12, 9); }
    /// Until it is so, for as long as a slow machine needs.
    template <class Test>
    bool waitUntil(Test test) {
        // At most 500 rounds, which is at least 5 s of sleep and 50 s for passTime(). The
        // condition is asked once more for the result, so it has to bear being called repeatedly.
        for (int round = 0; round < 500 && !test(); ++round) {
            platform::sleepFor(platform::Milliseconds(10));
            passTime(0.1);
        }
        return test();
    }

    // A minute does not run out during a test, so a preview of it that falls silent was stopped.
    // The short tone is there to reach its end.
    const std::vector<SampleTone> longTone = {{0, 60, 50}};
    const std::vector<SampleTone> shortTone = {{0, 0.2, 50}};
    ZKRef<SXArrangementPlayer> player;
};

TEST_F(SXDepotPreviewTest, PlaysAFileUntilItIsAskedForAgain) {
    writeSound("Sounds/A.wav", longTone);
    writeSound("Sounds/B.wav", longTone);
    openDepot();
    pressPlayButton("A.wav");
    EXPECT_EQ(getPlayedName(), "A.wav");
    EXPECT_TRUE(waitUntil([&] { return player->getPosition() > 0; }));
    keepPicture("depot-playing");
    pressPlayButton("B.wav");
    EXPECT_EQ(getPlayedName(), "B.wav");
    // The second press on the same file stops it, whereas the press on B.wav before replaced A.wav
    // without a stop in between.
    pressPlayButton("B.wav");
    EXPECT_EQ(getPlayedName(), "(nothing)");
    EXPECT_EQ(getSelectedName(), "B.wav");
    // The selection has outlived the stop, so the command finds B.wav to play.
    perform("SXTogglePlayingAction");
    passTime(0.1);
    passTime(0.1);
    EXPECT_EQ(getPlayedName(), "B.wav");
    depot->closeWindow();
    EXPECT_EQ(getPlayedName(), "(nothing)");
}

TEST_F(SXDepotPreviewTest, GoesOnAsTheUserWants) {
    for (const char* name : {"Sounds/c.wav", "Sounds/A.wav", "Sounds/B.wav"})
        writeSound(name, shortTone);
    openDepot();
    pressPlayButton("A.wav");
    EXPECT_TRUE(waitUntil([&] { return !player->getSoundFile(); })); // once

    useControl("SXFileBrowserChoosePlayModeAction", SXDepotPreview::PlaysFolder);
    pressPlayButton("A.wav");
    // The selection follows the preview through the folder in the order shown, and after c.wav the
    // player has no sound file any more.
    EXPECT_TRUE(waitUntil([&] { return getSelectedName() == "B.wav"; }));
    EXPECT_TRUE(waitUntil([&] { return getSelectedName() == "c.wav"; }));
    EXPECT_TRUE(waitUntil([&] { return !player->getSoundFile(); }));

    useControl("SXFileBrowserChoosePlayModeAction", SXDepotPreview::Loops);
    pressPlayButton("B.wav");
    // The rounds sleep for 0.6 s in all, three times the length of the tone, so without the loop
    // it would have ended.
    for (int round = 0; round < 60; ++round) {
        platform::sleepFor(platform::Milliseconds(10));
        passTime(0.1);
    }
    EXPECT_EQ(getPlayedName(), "B.wav");
}

TEST_F(SXDepotPreviewTest, PlaysTheSelectedPart) {
    writeSound("Sounds/A.wav", longTone);
    writeSound("Sounds/B.wav", {{0, 3, 50}});
    openDepot();
    constexpr int pixelsPerSecond = 50;
    click("A.wav");
    // At 50 pixels per second, 200 pixels are 4 s. The drag is 10 * 50 / 4 = 125 pixels wide,
    // which makes 2.5 s.
    desktop.dragPointer(getPlace("A.wav", 200, 35), getPlace("A.wav", 200 + 10 * pixelsPerSecond / 4, 35));
    passTime(0);
    const auto [time, pixels, showsNotes] = depot->getPreview().getSelectedRange();
    EXPECT_NEAR(time.location, 4, 0.1);
    EXPECT_NEAR(time.length, 2.5, 0.1);
    keepPicture("depot-selection");
    EXPECT_TRUE(showsColor(skin::deep)) << "behind the part";
    pressPlayButton("A.wav");
    EXPECT_EQ(getPlayedName(), "A.wav");
    // The position counts samples, 44100 to a second; 3.9 s leaves a tenth of a second for the
    // inexact edge of the selection.
    EXPECT_GE(player->getPosition(), 44100 * 3.9);

    click("B.wav"); // which is shorter
    // The part began at 4 s, but this sound ends after 3 s, so it has to be played from its
    // beginning.
    pressPlayButton("B.wav");
    EXPECT_EQ(getPlayedName(), "B.wav");
    EXPECT_LT(player->getPosition(), 44100);
}

TEST_F(SXDepotPreviewTest, BeginsWithTheNotesWhereTheyAreShown) {
    constexpr SampleSound::Note notes[] = {{1.5, 1, 60}, {2.5, 20, 64}};
    SampleSound::write(pathOf("Sounds/Late.wav"), 30, notes);
    // The analysis beside the sound tells the Depot where the notes are; the first begins at 1.5
    // s, and the preview is expected to skip what comes before.
    SampleSound::writeAnalysis(pathOf("Sounds/Late.wav"), notes, 1.5);
    openDepot();
    pressPlayButton("Late.wav");
    EXPECT_GE(player->getPosition(), 1.5 * SampleSound::sampleRate);
    // A negative location means that no part is selected, although the preview did not begin at
    // zero.
    EXPECT_LT(depot->getPreview().getSelectedRange().time.location, 0) << "or only a part of it would be dropped";
    keepPicture("depot-notes");
    EXPECT_TRUE(showsColor(0x415445)) << "the sound, behind its notes";
    // Stops the preview first, as the next press would otherwise end it instead of beginning anew
    // under the other display.
    pressPlayButton("Late.wav");
    useControl("SXFileBrowserChooseDisplayModeAction", 1); // the plain sound
    pressPlayButton("Late.wav");
    EXPECT_LT(player->getPosition(), 1.5 * SampleSound::sampleRate);
}

TEST_F(SXDepotPreviewTest, EndsWhenTheSoundCardGoes) {
    writeSound("Sounds/A.wav", longTone);
    openDepot();
    pressPlayButton("A.wav");
    EXPECT_EQ(getPlayedName(), "A.wav");
    ZKAudioDevice* card = ZKAudioDevice::getDefaultDevice();
    card->stop();
    card->close();
    // The loss is noticed only as time passes, not within close().
    passTime(0.2);
    EXPECT_EQ(getPlayedName(), "(nothing)");
}

TEST_F(SXDepotPreviewTest, GoesOnWhereTheSoundCardIsSetUpAnew) {
    writeSound("Sounds/A.wav", longTone);
    openDepot();
    pressPlayButton("A.wav");
    ZKAudioDevice* card = ZKAudioDevice::getDefaultDevice();
    // Another buffer size sets the card up anew in the middle of the preview, which has to survive
    // this, unlike the closing of the card.
    card->setBufferSize(card->getBufferSize() * 2);
    passTime(0.3);
    EXPECT_EQ(getPlayedName(), "A.wav");
}

TEST_F(SXDepotPreviewTest, IsSilentWhenTheFileIsGone) {
    writeSound("Sounds/A.wav", longTone);
    writeSound("Sounds/B.wav", longTone);
    openDepot();
    pressPlayButton("A.wav");
    EXPECT_EQ(getPlayedName(), "A.wav");
    // The file goes after the Depot has listed it, so its row can still be clicked. A.wav must
    // fall silent even though nothing can take its place.
    pathOf("Sounds/B.wav")->deleteFile();
    pressPlayButton("B.wav");
    EXPECT_EQ(getPlayedName(), "(nothing)");
}

TEST_F(SXDepotPreviewTest, PlaysArrangements) {
    // Lies outside the folder Sounds, as it is only the material for the song.
    ZKFilePath* melody = writeSound("Lead.wav");
    folder.write("Sounds/Damaged.sar", "no arrangement");
    SXSonopticApplication* application = launch();
    const ZKRef<SXArrangementDocument> document = ZKNew<SXArrangementDocument>();
    application->addDocument(document);
    document->importSoundFile(melody);
    document->writeToFile(pathOf("Sounds/Song.sar"));
    document->closeWindows();
    passTime(0);
    openDepot();
    pressPlayButton("Song.sar");
    EXPECT_EQ(getPlayedName(), "Song.sar");
    keepPicture("depot-arrangement");
    pressPlayButton("Song.sar");
    EXPECT_EQ(getPlayedName(), "(nothing)");
    pressPlayButton("Song.sar");
    // Pressed while the song is playing: an arrangement that cannot be read must still end what
    // was heard before.
    pressPlayButton("Damaged.sar");
    EXPECT_EQ(getPlayedName(), "(nothing)");
}

TEST_F(SXDepotPreviewTest, EndsWhenTheUserGoesOnToASong) {
    writeSound("Sounds/A.wav", longTone);
    openDepot();
    pressPlayButton("A.wav");
    ASSERT_EQ(getPlayedName(), "A.wav");
    program->getApplication()->newDocument();
    passTime(0);
    EXPECT_EQ(getPlayedName(), "(nothing)");
    // The fixture still holds the former player, so the checks below ask the preview for its
    // present one.
    EXPECT_NE(depot->getPreview().getPreviewPlayer(), player); // the song's mixer is heard now
    depot->showWindow();
    pressPlayButton("A.wav");
    EXPECT_TRUE(depot->getPreview().getPreviewPlayer()->isPlaying());
}

TEST_F(SXDepotPreviewTest, EndsBeforeASongIsExported) {
    writeSound("Sounds/A.wav", longTone);
    writeSound("Lead.wav");
    launch()->newDocument();
    const ZKRef<SXArrangementDocument> document = program->getApplication()->getCurrentDocument();
    SXArrangement* song = document->getArrangement();
    ASSERT_TRUE(document->importSoundFile(pathOf("Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Sounds/Song.sar")));
    openDepot();
    // Looping keeps a short preview from ending by itself before the export begins.
    useControl("SXFileBrowserChoosePlayModeAction", SXDepotPreview::Loops);
    const auto getExportedLevel = [&](bool isRealtime) {
        // Sending MIDI is what makes the export run in real time here, so the flag is set before
        // the panel opens.
        song->getTrackAtIndex(0)->getMelody()->getMidiOutput()->_setShouldSendMidi(isRealtime);
        chooser.answer = {folder / "Mix.wav"};
        // The press is queued beforehand, as runPanel() returns only when the export is done.
        desktop.later([this] { pressButton(desktop, "Save As ..."); });
        SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, song);
        const ZKRef<ZKSoundFile> mix = ZKSoundFile::soundFileWithPath(pathOf("Mix.wav"));
        const double level = SampleExports::getLevel(mix, 0.6);
        // A mix left over from one round could otherwise be measured in the next.
        pathOf("Mix.wav")->deleteFile();
        return level;
    };
    // The level without any preview is the measure. A preview that got into the mix would shift it
    // by more than the 2 percent allowed below: for a level of 0.5 that is 0.01.
    const double level = getExportedLevel(false);
    // The first pair is written out because the type of the others is deduced from it.
    for (const auto& [name, isRealtime] : {std::pair("A.wav", false), {"A.wav", true}, {"Song.sar", false}}) {
        SCOPED_TRACE(testing::Message() << name << (isRealtime ? " in real time" : ""));
        pressPlayButton(name);
        ASSERT_EQ(getPlayedName(), name);
        EXPECT_NEAR(getExportedLevel(isRealtime), level, level / 50);
        EXPECT_EQ(getPlayedName(), "(nothing)");
    }
}

TEST_F(SXDepotPreviewTest, OpensFilesAndLetsThemBeDragged) {
    writeSound("Sounds/A.wav");
    openDepot();
    ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
    desktop.dragPointer(getPlace("A.wav", 100, 9), getPlace("A.wav", 130, 200));
    passTime(0);
    auto* path = ZKCast<ZKFilePath>(pasteboard->getObjectForType("ZKPosixPathPboardType"_zk));
    ASSERT_TRUE(path);
    EXPECT_TRUE(path->isEqual(pathOf("Sounds/A.wav")));
    // Location and length of the dragged part; a location of -1 says that nothing is selected and
    // the whole file is meant.
    EXPECT_STREQ(ZKCast<ZKString>(pasteboard->getObjectForType("SXTimeRangePBoardType"_zk))->getCString(),
                 "-1.000000,0.000000");

    click("A.wav", 100, 9, 2);
    SXArrangementDocument* document = program->getApplication()->getCurrentDocument();
    ASSERT_TRUE(document);
    EXPECT_EQ(document->getArrangement()->getNumberOfTracksWithNotes(), 1);
}

} // namespace
