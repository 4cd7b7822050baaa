/*
 * Drives the phrase browser inside a whole instrument panel with simulated clicks and menu
 * choices, and judges the result by the sound that the instrument gives. The fixture opens a
 * folder by the titles of its items and turns each beat of sound into a letter, so that a test can
 * compare what is heard with a short string. A second fixture adds a loaded phrase and the menus
 * for key and scale, to check how phrases are adapted. The last tests write soundbanks of their
 * own and register them while the panel is open.
 */
#include "Orvo/UserInterface/Browser/OVBrowser.h"

#include "../SamplePanel.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScaleCatalogue.h"
#include "Orvo/Engine/OVAuxVoice.h"
#include "Orvo/Engine/OVSoundbankWriter.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "tests/Common/Model/Playing/SampleMeasures.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

constexpr int32_t beat = SampleRecordings::sampleRate / 2;

/// The browser of the panel, with a folder of a soundbank open: Deep, High and Middle are its phrases.
class OVBrowserTest : public Test {
protected:
    // The members are ready by now, so the browser can be used here. A derived fixture may open
    // another folder afterwards, which replaces this path.
    OVBrowserTest() { open({"Beats", "Riffs"}); }
    // The audition has to end while the panel still exists: members are destroyed after this body
    // has run.
    ~OVBrowserTest() override { panel.instrument->getAuditionVoice()->stopAudition(); }

    // Walks down from the top, looking for each name among the children of the item found last.
    // While the path is empty there is no such item, and the search begins at the topmost items. A
    // name that isn't found is passed over, and the next one is looked for in the same folder. An
    // empty list closes all folders.
    void open(const std::vector<std::string>& names) {
        const ZKRef<ZKList> path = ZKNew<ZKList>();
        for (const std::string& name : names)
            for (ZKObject* item : *browser->getChildrenOfItem(path->getLastObject()))
                if (browser->getTitleOfItem(item)->getUTF8String() == name) {
                    path->addObject(item);
                    break;
                }
        browser->setPath(path);
    }
    ZKFilePath* getPhrase(int32_t row) {
        return browser->getLastColumn()->getChildren()->getObjectAtIndex<ZKFilePath>(row);
    }
    /// The row's play button.
    platform::PixelPoint at(int32_t row) {
        // The button sits at the right end of the row, so the point lies 8 pixels from the right
        // edge and halfway down.
        ZKTableView* table = browser->getLastColumn()->getTableView();
        const ZKRect rect = table->getRectOfCell(row, 0);
        return SamplePanel::placeOf(table, rect.x + rect.width - 8, rect.y + rect.height / 2);
    }
    int32_t getSelectedRow() { return browser->getLastColumn()->getTableView()->getSelectedRow(); }
    // Finds the menu by the title it shows at the moment, so a test has to know what was chosen
    // before. Setting the value doesn't replace the user's choice, so the action is sent
    // separately.
    void choose(const char* shownTitle, const char* title) {
        auto* popUp = panel.find<ZKPopUpButton>(shownTitle);
        popUp->setStringValue(ZKString::createWithCString(title));
        popUp->sendAction();
    }
    void perform(const char* actionName) {
        browser->performAction(ZKAction::actionWithName(ZKString::createWithCString(actionName)));
    }

    /// What is heard in each beat: "d" deep, "m" in the middle, "h" high, "-" nothing.
    std::string playBeats(int32_t count) {
        std::string heard;
        for (; count > 0; --count) {
            const std::vector<float> sound = panel.play(beat);
            int32_t crossings = 0;
            float loudest = 0;
            // Leaves out the first 100 frames, where the sound of the beat before may still be
            // ending. A beat must be longer than 4000 frames, since the loop also looks at the
            // frame after the current one.
            for (size_t frame = 100; frame < 4000; ++frame) {
                crossings += (sound[frame] > 0) != (sound[frame + 1] > 0);
                loudest = std::max(loudest, std::abs(sound[frame]));
            }
            // A wave crosses zero twice in each cycle. More than 80 crossings in these 3900
            // frames, or some 40 cycles, make a high sound, and 41 to 80 one in the middle.
            // Silence is tested first, because the crossings of a very soft rest mean nothing.
            heard += loudest < 0.1f ? '-' : crossings > 80 ? 'h' : crossings > 40 ? 'm' : 'd';
        }
        return heard;
    }

    // Has to stand before the browser, which is looked up in it during initialization.
    SamplePanel panel;
    OVBrowser* browser = panel.find<OVBrowser>();
};

TEST_F(OVBrowserTest, ShowsPhrasesInThreeWays) {
    for (const char* name : {"Titles", "Waveform", "Wavenotes"}) {
        const std::string action = "OVShow" + std::string(name) + "Action";
        EXPECT_TRUE(browser->validateAction(ZKString::createWithCString(action.c_str())));
        perform(action.c_str());
        panel.keep("browser-" + std::string(name));
    }
    open({"Melodies"});
    panel.keep("browser-melodies");
}

// -- Hearing phrases

TEST_F(OVBrowserTest, PlaysAPhraseWhileItsButtonIsHeld) {
    // A press doesn't return until the button is released, so everything that happens in between
    // is queued beforehand, the release included.
    panel.desktop.later([this] {
        EXPECT_EQ(playBeats(2), "hh");
        EXPECT_TRUE(browser->isAuditioned(getPhrase(1)));
        EXPECT_FALSE(browser->isAuditioned(getPhrase(0)));
        panel.keep("browser-audition");
        panel.desktop.release(at(1));
    });
    panel.desktop.press(at(1));
    EXPECT_EQ(getSelectedRow(), 1);
    // One beat is played without a check, which gives the sound time to end after the release.
    playBeats(1);
    EXPECT_EQ(playBeats(1), "-");
    EXPECT_FALSE(browser->isAuditioned(getPhrase(1)));
}

TEST_F(OVBrowserTest, RepeatsAPhraseUntilItsButtonIsPressedAgain) {
    choose("One Shot", "Cycle");
    panel.desktop.click(at(0));
    // A phrase lasts eight beats, so the ninth and tenth are heard only if it starts again.
    EXPECT_EQ(playBeats(10), "dddddddddd");
    panel.desktop.click(at(0));
    playBeats(1);
    EXPECT_EQ(playBeats(1), "-");
}

TEST_F(OVBrowserTest, GoesThroughAFolder) {
    choose("One Shot", "Folder");
    panel.desktop.click(at(0));
    // The strings run on from call to call: eight beats of Deep, then High, whose first beat falls
    // into this call and whose other seven open the next one. Middle follows in the same way, and
    // two silent beats show that the end of the folder is the end of playing. The selected row
    // moves along with the sound.
    EXPECT_EQ(playBeats(9), "ddddddddh");
    EXPECT_EQ(getSelectedRow(), 1);
    EXPECT_EQ(playBeats(8), "hhhhhhhm");
    EXPECT_EQ(getSelectedRow(), 2);
    EXPECT_EQ(playBeats(9), "mmmmmmm--");
    EXPECT_FALSE(browser->isAuditioned(getPhrase(2)));
    EXPECT_EQ(browser->getNextItem(getPhrase(2)), nullptr);
}

TEST_F(OVBrowserTest, StopsWhenItsPanelCloses) {
    panel.desktop.later([this] {
        EXPECT_EQ(playBeats(1), "h");
        // The panel goes while the button is still held, without any release.
        panel.close();
    });
    panel.desktop.press(at(1));
    // The first beat after closing is thrown away, as the sound may still be fading in it.
    panel.instrument.playLeft(beat);
    EXPECT_LT(std::ranges::max(panel.instrument.playLeft(beat)), 0.01f);
}

// -- In the chosen key, scale and tempo

/// A phrase from A on, in the key and the scale that were found in it.
class OVBrowserKeyTest : public OVBrowserTest {
protected:
    OVBrowserKeyTest() {
        open({"Melodies"});
        phrase = browser->loadPhrase(getPhrase(1));
        sourceWave = phrase->getSourceWaves()->getFirstObject<SXSourceWave>();
        // The scale menu starts at Major. It is set to the template that matches the scale found
        // in the phrase, so that the tests begin with a scale that fits and change just what they
        // are about.
        ZTToneScale* scale =
            ZTToneScaleCatalogue::getSharedCatalogue()->findMatchingTemplate(sourceWave->getToneScale());
        choose("Major", scale->getScaleName()->getCString());
    }
    ~OVBrowserKeyTest() override { phrase->releaseResources(); }

    /// So many semitones away from the key in which it was recorded.
    void chooseKey(int32_t steps) {
        // Adding 12 keeps the sum from getting negative for steps down to -12. From a base note of
        // 9, six steps up give 27 % 12 = 3 and six steps down give 15 % 12 = 3, the same key.
        const int32_t key = (sourceWave->getToneScale()->getKeyBaseNote() + steps + 12) % 12;
        auto* popUp = panel.find<ZKPopUpButton>(shownKey.c_str());
        popUp->setStringValue(ZTToneScale::getDefaultToneScale()->getNoteName(key, true));
        popUp->sendAction();
        // The menu is found by its title, so the title it shows now is kept for the next call.
        shownKey = popUp->getTitle()->getUTF8String();
    }
    std::vector<int32_t> getNotes() { return getNotes(phrase); }
    // Pitches are in cents, so 6004 becomes note 60. Notes without a positive pitch are left out,
    // and just the first melody is read.
    static std::vector<int32_t> getNotes(SXArrangement* phrase) {
        std::vector<int32_t> notes;
        for (SXMelodyNote* note :
             ZKEach<SXMelodyNote>(phrase->getMelodies()->getFirstObject<SXMelody>()->getMelodyNotes()))
            if (note->getPitch() > 0)
                notes.push_back(static_cast<int32_t>(std::lround(note->getPitch() / 100)));
        return notes;
    }

    ZKRef<SXArrangement> phrase;
    SXSourceWave* sourceWave;
    std::string shownKey = "C";
};

TEST_F(OVBrowserKeyTest, Transposes) {
    choose("Map Scale", "Transpose");
    // The phrase takes the shorter way to the new key: seven semitones up become five down, while
    // six, up or down, end as six up. All rows count from the recorded notes 57, 60, 62 and 64, so
    // one transposition must not add to the last, and key 0 brings the recording back.
    for (const auto& [key, steps] : {std::pair{3, 3}, {6, 6}, {7, -5}, {-6, 6}, {0, 0}}) {
        chooseKey(key);
        browser->adaptPhrase(phrase);
        EXPECT_THAT(getNotes(), ElementsAre(57 + steps, 60 + steps, 62 + steps, 64 + steps)) << key;
    }
}

TEST_F(OVBrowserKeyTest, LeavesSoundsAloneWhoseFolderAsksForIt) {
    choose("Map Scale", "Transpose");
    chooseKey(3);
    const SampleRecordings recordings;
    // The same four notes go into two folders that differ in name alone. The key is applied while
    // the phrase is loaded, without a call of adaptPhrase, and the notes below "Fixed=" stay where
    // they were.
    for (const auto& [folder, steps] : {std::pair{"Free", 3}, {"Fixed=", 0}}) {
        std::filesystem::create_directories(recordings.pathOf(folder)->getPosixPath()->getUTF8String());
        const ZKRef<SXArrangement> other =
            browser->loadPhrase(recordings.write(std::string(folder) + "/Rise.wav", {57, 60, 62, 64}));
        EXPECT_THAT(getNotes(other), ElementsAre(57 + steps, 60 + steps, 62 + steps, 64 + steps)) << folder;
        other->releaseResources();
    }
}

TEST_F(OVBrowserKeyTest, MapsToAScale) {
    // What the menu shows depends on the scale that the fixture found in the phrase, so the title
    // is looked up before it is used.
    choose(panel.find<ZKPopUpButton>("Minor (natural)") ? "Minor (natural)" : "Major", "Whole Tone");
    chooseKey(1);
    browser->adaptPhrase(phrase);
    for (const int32_t note : getNotes())
        EXPECT_TRUE(phrase->getToneScale()->isNoteInKey(note)) << note;
    // A whole tone scale divides the octave into six equal steps, so six of the twelve notes are
    // in use.
    EXPECT_EQ(phrase->getToneScale()->getNumberOfUsedKeyNotes(), 6);
}

TEST_F(OVBrowserKeyTest, MovesWhatIsHeard) {
    choose("Map Scale", "Transpose");
    choose("One Shot", "Cycle");
    chooseKey(0);
    panel.desktop.click(at(1));
    // Takes four beats at a time and measures the pitch near their beginning, where the first note
    // sounds. The result is the distance from the expected pitch in cents.
    const auto playFirstNote = [this](double pitch) {
        return getCents(findPitch(panel.play(4 * beat), {beat / 4, beat / 2}, pitch), pitch);
    };
    constexpr double pitchOfA = 220;
    // Three semitones above A: 220 * 2^(3/12) = 261.63. The key changes while the phrase is
    // sounding, and the next round has to be heard in the new one.
    constexpr double pitchOfC = 261.63;
    EXPECT_NEAR(playFirstNote(pitchOfA), 0, 20);
    chooseKey(3);
    EXPECT_NEAR(playFirstNote(pitchOfC), 0, 20);
}

TEST_F(OVBrowserKeyTest, FollowsTheTempoOfTheHost) {
    const double phraseTempo = phrase->getTimeTrack()->getFirstBarPosition()->getTempo();
    // A tempo too far from that of the phrase is halved or doubled until it is near: 2.2 becomes
    // 1.1, 0.46 becomes 0.92, and 5.0 is halved twice to 1.25. Exactly twice the tempo is still
    // played as it is.
    for (const auto& [factor, playTempo] : {std::pair{1.0, 1.0}, {2.2, 1.1}, {0.46, 0.92}, {5.0, 1.25}, {2.0, 2.0}}) {
        panel.instrument->setHostTempo(factor * phraseTempo);
        browser->adaptPhrase(phrase);
        EXPECT_NEAR(phrase->getArrPlayTempo(), playTempo, 1e-6) << factor;
    }
}

// -- Finding phrases

TEST_F(OVBrowserTest, RevealsAPhrase) {
    // Held by a reference, because opening another folder replaces the columns from which the path
    // was taken.
    const ZKRef<ZKFilePath> path = getPhrase(2);
    open({"Melodies"});
    browser->revealPhrase(path, "org.orvo.Beats"_zk);
    EXPECT_EQ(browser->getSelectedItem(), getPhrase(2));
    EXPECT_TRUE(path->isEqual(getPhrase(2)));
}

TEST_F(OVBrowserTest, ListsWhatASoundbankHoldsNowWhenItIsClicked) {
    const TestFolder folder;
    const SampleBeats beats;
    ZKFilePath* path = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "New.vaspen"));
    // Adds one more recording to the same folder and writes the whole folder over the same
    // soundbank, so the number of phrases grows by one with each call.
    const auto pack = [&](const char* newPhrase, const char* title = "New") {
        beats.writeBeats(newPhrase, 120);
        OVSoundbankWriter(ZKString::createWithCString(title), ZKString::createWithCString(title), nullptr)
            .write(beats.pathOf(), path);
    };
    const auto click = [&](int32_t row) {
        ZKTableView* table = browser->getColumns()->getFirstObject<ZKBrowserColumn>()->getTableView();
        const ZKRect rect = table->getRectOfCell(row, 0);
        // Clicks near the left end of the row, away from the play button at its right.
        panel.desktop.click(SamplePanel::placeOf(table, rect.x + 10, rect.y + rect.height / 2));
        panel.idle();
        return browser->getLastColumn()->getChildren()->getCount();
    };
    pack("One.wav");
    OVSoundbankRegistry::getSharedRegistry()->getSoundbanks()->addObject(OVSoundbank::createSoundbankWithPath(path));
    open({});
    panel.controller->reloadSoundbanks();
    EXPECT_EQ(click(2), 1);
    pack("Two.wav");
    // The row is selected already, and a second click on it still has to bring the new content.
    // Further down the same is tried after a visit to another row, and with a title that has
    // changed as well.
    EXPECT_EQ(click(2), 2);
    pack("Three.wav");
    click(0);
    EXPECT_EQ(click(2), 3);
    pack("Four.wav", "Another one");
    EXPECT_EQ(click(2), 4);
    EXPECT_EQ(browser->getTitleOfItem(browser->getSelectedItem())->getUTF8String(), std::string("Another one"));
}

TEST_F(OVBrowserTest, HoldsThousandsOfPhrasesInAnyScript) {
    const TestFolder folder;
    const ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
    ZKFilePath* path = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "Words.vaspen"));
    archive->openForWriting(path);
    const SampleRecordings recordings;
    std::vector<float> click(2000);
    // A sine that dies away: at the last frame it is down to about e^-4, or 2 percent.
    for (size_t frame = 0; frame < click.size(); ++frame)
        click[frame] = std::sin(static_cast<float>(frame) * 0.05f) * std::exp(static_cast<float>(frame) * -0.002f);
    ZKData* sound = ZKData::createWithContentsOfFile(recordings.writeSound("click.wav", click));
    const char* words[] = {"Nachtstück", "Ночная песня", "Νυχτερινό", "夜想曲",
                           "야상곡",     "أغنية الليل",  "שיר לילה",  "रात का गीत"};
    constexpr int32_t count = 2000;
    for (int32_t number = 0; number < count; ++number) {
        // Starting at 1000 gives each number four digits, so the order of the names is also that
        // of the numbers.
        const std::string name = "/夜/" + std::to_string(1000 + number) + " " + words[number % 8] + ".wav";
        archive->createFileData(ZKString::createWithUTF8String(name), sound);
    }
    // The archive is finished before the registry is given a soundbank that reads the same path.
    archive->close();
    OVSoundbankRegistry::getSharedRegistry()->getSoundbanks()->addObject(OVSoundbank::createSoundbankWithPath(path));
    panel.controller->reloadSoundbanks();

    perform("OVShowTitlesAction");
    open({"Words", "夜"});
    panel.keep("browser-scripts");
    browser->selectItemInLastColumn(getPhrase(count - 1));
    perform("OVShowWaveformAction");
    panel.keep("browser-thousands");
    EXPECT_EQ(getSelectedRow(), count - 1);
    // The title expected here is the position counted from one. The name of the last file begins
    // with 2999.
    EXPECT_EQ(browser->getTitleOfItem(browser->getSelectedItem())->getUTF8String(), "2000");
}

} // namespace
