/*
 * Exercises the shared soundbank registry and individual soundbank files, with archives that the
 * tests write into their own folder, and judges the outcome by the preferences or by the samples
 * that an instrument renders. Registry, source wave pool, default preferences and notification
 * center outlive a test, so the base fixture empties what it has put there. The derived fixture
 * packs several builds of one soundbank and swaps them under a single path. Its tests follow one
 * pattern: open a song, exchange the file, give the instrument an idle moment, then compare sound
 * and saved state with those from before.
 */
#include "Orvo/Engine/OVSoundbank.h"

#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "Orvo/Engine/OVSoundbankWriter.h"
#include "SampleInstrument.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Common/Model/SourceWaves/SampleServices.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class OVSoundbankTest : public Test {
protected:
    // The body runs after the members are built, so the folder exists by the time the preferences
    // are pointed into it.
    OVSoundbankTest() { ZKPreferences::setPreferencesFilePath(pathOf(folder / "Preferences.plist")); }
    ~OVSoundbankTest() override {
        // The registry is shared, so soundbanks left here would be counted by the next test.
        registry->getSoundbanks()->removeAllObjects();
        preferences()->setObjectForKey(nullptr, "registeredSoundbanks"_zk);
        // Notifications still queued would otherwise arrive in the middle of the next test, when
        // the folder they concern is no longer its own.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }
    static ZKPreferences* preferences() { return ZKPreferences::getDefaultPreferences(); }

    /// A soundbank with that property list, or without one.
    ZKFilePath* writeSoundbank(const char* name, const char* info) {
        ZKFilePath* path = pathOf(folder / name);
        const ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
        archive->openForWriting(path);
        // With a null info the archive has no /Info.plist at all, which is another case than one
        // with unreadable text. The agreement is written either way, so it can be read without a
        // property list.
        if (info)
            archive->createFileData("/Info.plist"_zk, dataOf(info));
        archive->createFileData("/agreement.txt"_zk, dataOf("Be kind."));
        // Callers open the path at once, so the archive has to be complete on disk before it is
        // returned.
        archive->close();
        return path;
    }
    // A second preferences object plays the other process. It appends an entry with a path but no
    // identifier and saves it, without telling the registry or the default preferences object of
    // this process.
    static void addInOtherHost(ZKFilePath* path) {
        const ZKRef<ZKPreferences> otherHost = ZKNew<ZKPreferences>();
        // Starts from a copy of the saved list, because setting the key replaces the whole value
        // and would drop the entries already there.
        const ZKRef<ZKList> entries =
            ZKList::createWithList(ZKCast<ZKList>(otherHost->getObjectForKey("registeredSoundbanks"_zk)));
        entries->addObject(ZKDictionary::createWithObjectsAndKeys(path->getPosixPath(), "path"_zk));
        otherHost->setObjectForKey(entries, "registeredSoundbanks"_zk);
        // A fatal assertion leaves just this helper, so the calling test goes on after a failed
        // save.
        ASSERT_TRUE(otherHost->save());
    }
    // Gives a line per entry with its identifier and bare file name, in the order of the list: an
    // entry for org.A in some folder becomes "org.A A.vaspen". A missing identifier reads
    // "(none)".
    std::string readRegistry() {
        std::string text;
        ZKList* entries = ZKCast<ZKList>(preferences()->getObjectForKey("registeredSoundbanks"_zk));
        for (ZKDictionary* entry : ZKEach<ZKDictionary>(entries)) {
            // Without a slash rfind gives npos, and npos + 1 wraps to 0, so such a text is kept
            // whole.
            const std::string path = textOf(entry->getObjectForKey<ZKString>("path"_zk));
            text += textOf(entry->getObjectForKey<ZKString>("identifier"_zk)) + " " + path.substr(path.rfind('/') + 1) +
                    "\n";
        }
        return text;
    }

    // Members are destroyed from the bottom up, so the folder outlasts the pool and whatever the
    // pool still releases.
    TestFolder folder;
    ZKPoolScope pool;
    SampleServices user;
    OVSoundbankRegistry* registry = OVSoundbankRegistry::getSharedRegistry();
};

TEST_F(OVSoundbankTest, IsNamedByItsInfo) {
    const std::string path = folder / "Own.vaspen";
    // Each value falls back by itself: the identifier to the full path, the title to the file name
    // without its ending, the color to none. The rows cover absent keys, values of the wrong type,
    // text that cannot be parsed, a value kind that is no string, and no list at all.
    const struct {
        const char* info;
        std::string identifier, title, color;
    } cases[] = {
        {R"({ identifier = "org.bank"; title = "Big Bank"; color = "blue"; })", "org.bank", "Big Bank", "blue"},
        {R"({ title = "Big Bank"; })", path, "Big Bank", "(none)"},
        {R"({ identifier = ("org.bank"); title = { a = b; }; })", path, "Own", "(none)"},
        {"no property list {", path, "Own", "(none)"},
        {R"(<?xml version="1.0"?><plist version="1.0"><dict><key>identifier</key><uid>7</uid></dict></plist>)", path,
         "Own", "(none)"},
        {nullptr, path, "Own", "(none)"},
    };
    for (const auto& [info, identifier, title, color] : cases) {
        SCOPED_TRACE(info ? info : "without");
        // Each round starts without a file, so nothing of the previous row's archive can be found.
        std::filesystem::remove(path);
        OVSoundbank* soundbank = OVSoundbank::createSoundbankWithPath(writeSoundbank("Own.vaspen", info));
        ASSERT_TRUE(soundbank);
        EXPECT_EQ(textOf(soundbank->getIdentifier()), identifier);
        EXPECT_EQ(textOf(soundbank->getTitle()), title);
        EXPECT_EQ(textOf(soundbank->getColor()), color);
        EXPECT_EQ(textOf(soundbank->getAgreementText()), "Be kind.");
    }
}

// The first add saves One, the other host then appends Two to the saved list, and the second add
// has to merge with that list. Writing just what this registry knows would lose Two.
TEST_F(OVSoundbankTest, KeepsWhatAnotherHostHasRegistered) {
    const auto add = [&](const char* name) {
        registry->addSoundbank(OVSoundbank::createSoundbankWithPath(writeSoundbank(name, nullptr)));
    };
    add("One.vaspen");
    addInOtherHost(writeSoundbank("Two.vaspen", nullptr));
    add("Three.vaspen");
    // Order and identifiers are left open, since Two was entered without an identifier.
    EXPECT_THAT(readRegistry(), AllOf(HasSubstr("One.vaspen"), HasSubstr("Two.vaspen"), HasSubstr("Three.vaspen")));
}

TEST_F(OVSoundbankTest, TellsTheUserOfAFileThatIsNone) {
    EXPECT_EQ(OVSoundbank::createSoundbankWithPath(nullptr), nullptr);
    // Bank.zip is a proper archive and fails by its ending alone. Like a null path, it is turned
    // down without a message.
    EXPECT_EQ(OVSoundbank::createSoundbankWithPath(writeSoundbank("Bank.zip", nullptr)), nullptr);
    EXPECT_THAT(user.questions, IsEmpty());
    // The temporary stream is closed at the end of this statement, so the text is on disk before
    // the loop opens the file.
    std::ofstream(folder / "Bad.vaspen") << "no archive";
    // Both names have the right ending, so the user is told, once per attempt and with the full
    // path, whether the file is damaged or absent.
    for (const char* name : {"Bad.vaspen", "Missing.vaspen"}) {
        EXPECT_EQ(OVSoundbank::createSoundbankWithPath(pathOf(folder / name)), nullptr);
        EXPECT_THAT(user.questions, ElementsAre("The soundbank '" + (folder / name) + "' is not loadable !"));
        user.questions.clear();
    }
}

TEST_F(OVSoundbankTest, OpensAnotherFileWhenItsPathChanges) {
    OVSoundbank* soundbank =
        OVSoundbank::createSoundbankWithPath(writeSoundbank("A.vaspen", R"({ identifier = "a"; title = "A"; })"));
    soundbank->setSourceFilePosixPath(
        writeSoundbank("B.vaspen", R"({ identifier = "b"; title = "B"; })")->getPosixPath());
    // A null color means that the path can be opened; the last expectation shows the color name
    // for one that cannot.
    EXPECT_EQ(soundbank->getDisplayColorForKey("sourceFilePosixPath"_zk, false), nullptr);
    EXPECT_EQ(textOf(soundbank->getIdentifier()), "b");
    // Sets the path by its key instead of the setter, which has to let go of B's archive just the
    // same.
    soundbank->setValueForKey("/nowhere.vaspen"_zk, "sourceFilePosixPath"_zk);
    EXPECT_EQ(soundbank->openFileArchive(), nullptr);
    EXPECT_EQ(soundbank->getAgreementText(), nullptr);
    EXPECT_EQ(textOf(ZKCast<ZKString>(soundbank->getDisplayColorForKey("sourceFilePosixPath"_zk, false))),
              "invalidTextColor");
}

TEST_F(OVSoundbankTest, AreThereAgainAfterARestart) {
    for (const char* name : {"A", "B"}) {
        // The info has no title, so the title comes from the file name; that is why "B" is
        // expected below.
        const std::string info = std::string("{ identifier = \"org.") + name + "\"; }";
        registry->getSoundbanks()->addObject(OVSoundbank::createSoundbankWithPath(
            writeSoundbank((name + std::string(".vaspen")).c_str(), info.c_str())));
    }
    // C.vaspen is never written. Its entry has to survive the restart all the same, as the disk
    // that holds it may just be absent.
    const ZKRef<OVSoundbank> moved = ZKNew<OVSoundbank>();
    moved->setSourceFilePosixPath(ZKString::createWithUTF8String(folder / "C.vaspen"));
    registry->getSoundbanks()->addObject(moved);
    // The soundbanks went straight into the list and not through addSoundbank, so the list is
    // saved explicitly.
    registry->writeSoundbankRegistry();
    EXPECT_EQ(readRegistry(), "org.A A.vaspen\norg.B B.vaspen\n(none) C.vaspen\n");

    // Emptying the list while the preferences stay stands for a new process; setUpSoundbanks has
    // to rebuild it from the saved entries.
    registry->getSoundbanks()->removeAllObjects();
    registry->setUpSoundbanks();
    EXPECT_EQ(registry->getSoundbanks()->getCount(), 3);
    EXPECT_TRUE(registry->hasOpenableSoundbank());
    EXPECT_EQ(textOf(registry->getSoundbankWithIdentifier("org.B"_zk)->getTitle()), "B");
    // C could not be read when it was saved, so its entry has no identifier by which to find it.
    EXPECT_EQ(registry->getSoundbankWithIdentifier("org.C"_zk), nullptr);
    // Compares pointers: the pool has to hand out the very archive that the soundbank opened, not
    // a second one for the same file.
    EXPECT_EQ(SXSourceWavePool::getSharedPool()->findRelocatedArchive("org.A"_zk),
              registry->getSoundbankWithIdentifier("org.A"_zk)->openFileArchive());
}

TEST_F(OVSoundbankTest, AreHeardInEveryInstrumentOnceTheyAreFound) {
    const SampleBeats beats;
    beats.writeBeats("Beats.wav", 120);
    OVSoundbankWriter("org.beats"_zk, "Beats"_zk, nullptr).write(beats.pathOf(), pathOf(folder / "Beats.vaspen"));
    // Adds and announces a soundbank, then delivers the queued notifications at once, so the
    // instruments have heard of it before the lambda returns.
    const auto add = [&](const char* name) {
        OVSoundbank* soundbank = OVSoundbank::createSoundbankWithPath(pathOf(folder / name));
        registry->addSoundbank(soundbank);
        registry->soundbanksDidChange(soundbank);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        return soundbank->openFileArchive();
    };
    registry->setUpSoundbanks();
    // The path leads into the archive, not to the loose recording, so the phrase depends on the
    // soundbank being found.
    ZKFilePath* path = add("Beats.vaspen")->getFilePathForPosixPath("/Beats.wav"_zk);
    SampleInstrument instruments[2];
    instruments[0].getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), 60);
    const ZKRef<ZKData> session = instruments[0]->getParameterState();

    std::filesystem::rename(folder / "Beats.vaspen", folder / "Moved.vaspen");
    registry->getSoundbanks()->removeAllObjects();
    // The pool is shared and still knows the archive by its identifier. An empty archive in its
    // place makes the sounds unreachable, as in a fresh process.
    SXSourceWavePool::getSharedPool()->resetArchiveEntry(ZKNew<ZKFileArchive>(), "org.beats"_zk);
    // Counts the beats in one second on each instrument. At 120 beats a minute they are 0.5 s
    // apart, at 0 and 0.5 s, which gives 2; a missing sound gives 0.
    const auto playAll = [&] {
        std::vector<size_t> beatCounts;
        for (SampleInstrument& instrument : instruments) {
            instrument->updateWhileIdle();
            instrument.noteOn(60);
            beatCounts.push_back(SampleBeats::findOnsets(instrument.playLeft(44100)).size());
            instrument.noteOff(60);
            // Plays on after the release so that the end of this note does not reach the next
            // count.
            instrument.play(512);
        }
        return beatCounts;
    };
    for (SampleInstrument& instrument : instruments)
        instrument->setParameterState(session);
    EXPECT_THAT(playAll(), Each(0));
    add("Moved.vaspen");
    // The session is not set again: the arrival of the soundbank alone has to bring the sound
    // back, in both instruments.
    EXPECT_THAT(playAll(), Each(2));
    // The file now has another name, yet the saved bytes are those of the first session, so a song
    // does not change by a move.
    for (SampleInstrument& instrument : instruments)
        EXPECT_TRUE(bytesOf(instrument->getParameterState()) == bytesOf(session));

    std::filesystem::copy(folder / "Moved.vaspen", folder / "Beats.vaspen"); // there are two of it from now on
    add("Beats.vaspen");
    // Two files share one identifier now. Mounting again while neither has changed has to find
    // nothing to do, so the count stands still.
    const int32_t mountCount = registry->getMountCount();
    registry->mountSoundbanks();
    EXPECT_EQ(registry->getMountCount(), mountCount);
}

TEST_F(OVSoundbankTest, ComeFromOlderPreferencesOnce) {
    writeSoundbank("Old.vaspen", R"({ identifier = "org.old"; })");
    // The old keys end in a number. They are set out of order here, and the entries are expected
    // by rising number: Gone of 0 before Old of 31. The number stored under 1 is no path and gives
    // no entry.
    preferences()->setObjectForKey(ZKString::createWithUTF8String(folder / "Old.vaspen"), "OVSoundbankPath31"_zk);
    preferences()->setObjectForKey(ZKString::createWithUTF8String(folder / "Gone.vaspen"), "OVSoundbankPath0"_zk);
    preferences()->setObjectForKey(ZKNumber::createWithInt(3), "OVSoundbankPath1"_zk);
    // The second launch finds OVSoundbankPath31 cleared and must still list Old from the new
    // registry, and it must not enter Gone a second time.
    for (int32_t launch = 0; launch < 2; ++launch) {
        registry->setUpSoundbanks();
        EXPECT_EQ(readRegistry(), "(none) Gone.vaspen\norg.old Old.vaspen\n");
        EXPECT_EQ(registry->getSoundbanks()->getCount(), 2);
        preferences()->setObjectForKey(nullptr, "OVSoundbankPath31"_zk);
    }
    // Entries that somebody has damaged name no file.
    preferences()->setObjectForKey(ZKList::createWithObjects("x"_zk, ZKDictionary::createWithObjectsAndKeys(
                                                                         ZKNumber::createWithInt(1), "path"_zk)),
                                   "registeredSoundbanks"_zk);
    // The list holds a string where a dictionary belongs and a dictionary whose path is a number.
    // One soundbank comes of the two, and it cannot be opened.
    registry->setUpSoundbanks();
    EXPECT_EQ(registry->getSoundbanks()->getCount(), 1);
    EXPECT_FALSE(registry->hasOpenableSoundbank());
}

/// One that is made anew while instruments play it.
class OVReplacedSoundbankTest : public OVSoundbankTest {
protected:
    // pack() takes what the recordings folder holds at that moment, so the order decides the
    // contents: Whole gets Low.wav and High.wav, High gets High.wav alone, and Empty gets neither.
    OVReplacedSoundbankTest() {
        low = beats.writeBeats("Low.wav", 120, 200)->getPosixPath();
        high = beats.writeBeats("High.wav", 120, 500)->getPosixPath();
        pack("Whole");
        lose(low);
        pack("High");
        lose(high);
        pack("Empty");
        place("Whole");
        registry->addSoundbank(OVSoundbank::createSoundbankWithPath(pathOf(folder / "Beats.vaspen")));
        registry->mountSoundbanks();
    }
    // The builds share identifier and title, so a song cannot tell them apart by these. They are
    // just templates that place() copies.
    void pack(const char* name) const {
        OVSoundbankWriter("org.beats"_zk, "Beats"_zk, nullptr).write(beats.pathOf(), pathOf(folder / name));
    }
    static void lose(ZKString* path) {
        // The analysis lies beside the sound with .sxd appended; it goes too, so that nothing of
        // the sound is left to pack.
        for (const char* extension : {"", ".sxd"})
            std::filesystem::remove(textOf(path) + extension);
    }
    /// As file managers do it, or into the same file.
    void place(const char* name, bool isOverwritten = false) const {
        const std::string target = folder / "Beats.vaspen";
        // With a separate copy the rename puts a new file at the target, and an archive that is
        // open keeps reading the former one. Copying onto the target itself changes the bytes
        // beneath an open archive, and the rename then does nothing.
        const std::string copy = isOverwritten ? target : target + ".part";
        std::filesystem::copy_file(folder / name, copy, std::filesystem::copy_options::overwrite_existing);
        std::filesystem::rename(copy, target);
    }
    // Needs org.beats to be registered and its file to open. The archive is asked for at each
    // call, not kept, because place() may have exchanged it.
    ZKFilePath* pathInSoundbank(const char* path) const {
        return registry->getSoundbankWithIdentifier("org.beats"_zk)
            ->openFileArchive()
            ->getFilePathForPosixPath(ZKString::createWithCString(path));
    }
    /// Nothing of the former song stays open.
    static void open(SampleInstrument& instrument, ZKData* song) {
        instrument->setParameterState(song);
        instrument->updateWhileIdle();
        // Objects that wait in the autorelease pool could keep the former song's sounds open and
        // hide that they have to be looked for anew.
        ZKAutoreleasePool::getCurrentPool()->drain();
    }
    /// The host is idle while the key is held.
    static void press(SampleInstrument& instrument, int32_t key) {
        instrument.noteOn(key);
        // The note has to be rendering before the idle moment, as it is the played key that asks
        // for its missing sound.
        instrument.play(512);
        instrument->updateWhileIdle();
        instrument.noteOff(key);
        instrument.play(512);
    }
    // Unlike press(), it idles before the key goes down, and it returns the first second of the
    // left channel. The 512 frames after the release keep the note out of the next call.
    static std::vector<float> play(SampleInstrument& instrument, int32_t key) {
        instrument->updateWhileIdle();
        instrument.noteOn(key);
        const std::vector<float> sound = instrument.playLeft(44100);
        instrument.noteOff(key);
        instrument.play(512);
        return sound;
    }

    SampleBeats beats;
    ZKRef<ZKString> low, high;
};

TEST_F(OVReplacedSoundbankTest, IsHeardInSongsWithThePhrasesThatItHasAgain) {
    SampleInstrument instrument;
    // Taken before a phrase is set, so opening this state closes the sounds of the song.
    const ZKRef<ZKData> otherSong = instrument->getParameterState();
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(pathInSoundbank("/Low.wav")), 60);
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(pathInSoundbank("/High.wav")), 61);
    const ZKRef<ZKData> song = instrument->getParameterState();
    const std::vector<float> sound = play(instrument, 60);
    for (const bool isOverwritten : {false, true})
        for (const bool hasOtherSongBetween : {false, true}) {
            // Four rounds: both ways to exchange the file, each with the song reopened directly or
            // after another one.
            SCOPED_TRACE(testing::Message() << isOverwritten << hasOtherSongBetween);
            open(instrument, otherSong);
            place("High", isOverwritten);
            open(instrument, song);
            // High has no Low.wav, so key 60 is silent, but the instrument has to remember the
            // phrase for when it returns.
            EXPECT_THAT(play(instrument, 60), Each(0));
            place("Whole", isOverwritten);
            if (hasOtherSongBetween)
                open(instrument, otherSong);
            open(instrument, song);
            EXPECT_TRUE(play(instrument, 60) == sound);
            EXPECT_TRUE(bytesOf(instrument->getParameterState()) == bytesOf(song));
        }
}

TEST_F(OVReplacedSoundbankTest, GivesNewPhrasesTheSoundThatItHasNow) {
    SampleInstrument instrument;
    const auto putOnKey = [&](int32_t key) {
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(pathInSoundbank("/Low.wav")), key);
        return play(instrument, key);
    };
    const std::vector<float> former = putOnKey(60);
    // The constructor removed both recordings, so New holds nothing but this different Low.wav.
    beats.writeBeats("Low.wav", 100, 300);
    pack("New");
    for (const bool isOverwritten : {false, true}) {
        SCOPED_TRACE(isOverwritten);
        place("New", isOverwritten);
        EXPECT_FALSE(putOnKey(61) == former);
        EXPECT_EQ(instrument.findDifferenceInReopenedSession(61), "");
        // Key 60 got its phrase from the former file. The new sound has the same identifier and
        // path, and still must not take its place.
        EXPECT_TRUE(play(instrument, 60) == former) << "which nobody has changed";
        place("Whole", isOverwritten);
        EXPECT_TRUE(putOnKey(61) == former);
    }
}

/// Its own file comes while the host runs, and nobody does anything but play.
TEST_F(OVReplacedSoundbankTest, IsHeardOnceAKeyIsPlayedWhereAnotherOneOrNoneWasAtFirst) {
    beats.writeBeats("Low.wav", 100, 300);
    // Other has a Low.wav too, but another identifier. Put at the path of Beats.vaspen, it must
    // not be played for org.beats.
    OVSoundbankWriter("org.other"_zk, "Other"_zk, nullptr).write(beats.pathOf(), pathOf(folder / "Other"));
    SampleInstrument instrument;
    const ZKRef<ZKData> emptySong = instrument->getParameterState();
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(pathInSoundbank("/Low.wav")), 60);
    const ZKRef<ZKData> song = instrument->getParameterState();
    const std::vector<float> sound = play(instrument, 60);
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"replaced", [&] { place("Whole"); }},
        {"overwritten", [&] { place("Whole", true); }},
        {"former one renamed",
         [&] {
             std::filesystem::rename(folder / "Beats.vaspen", folder / "Renamed.vaspen");
             place("Whole");
         }},
        {"missing at first", [&] { place("Whole"); }},
    };
    for (const auto& [name, comeBack] : cases) {
        SCOPED_TRACE(name);
        open(instrument, emptySong);
        place("Other");
        // The names are char pointers; making one a string compares the text and not the
        // addresses.
        if (name == std::string("missing at first"))
            std::filesystem::remove(folder / "Beats.vaspen");
        registry->getSoundbanks()->removeAllObjects(); // the host starts
        SXSourceWavePool::getSharedPool()->resetArchiveEntry(ZKNew<ZKFileArchive>(), "org.beats"_zk);
        // The saved registry still names the path of Beats.vaspen, whatever file is there now, so
        // the soundbank is listed before its own file comes.
        registry->setUpSoundbanks();
        open(instrument, song);
        EXPECT_THAT(play(instrument, 60), Each(0));

        comeBack();
        press(instrument, 60);
        EXPECT_TRUE(play(instrument, 60) == sound);
        // Where Other lay at the path first, the listed soundbank has to read its info again and
        // take the title of the file that came.
        EXPECT_EQ(textOf(registry->getSoundbanks()->getFirstObject<OVSoundbank>()->getTitle()), "Beats");
        EXPECT_TRUE(bytesOf(instrument->getParameterState()) == bytesOf(song));
    }
}

TEST_F(OVReplacedSoundbankTest, IsHeardOnceAKeyIsPlayedWhenAnotherHostHasAddedIt) {
    SampleInstrument instrument;
    const ZKRef<ZKData> emptySong = instrument->getParameterState();
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(pathInSoundbank("/Low.wav")), 60);
    const ZKRef<ZKData> song = instrument->getParameterState();
    const std::vector<float> sound = play(instrument, 60);
    open(instrument, emptySong);
    registry->getSoundbanks()->removeAllObjects();
    // Saves the empty list too, so that the soundbank can come back just through the entry of the
    // other host.
    registry->writeSoundbankRegistry();
    SXSourceWavePool::getSharedPool()->resetArchiveEntry(ZKNew<ZKFileArchive>(), "org.beats"_zk);
    open(instrument, song);
    EXPECT_THAT(play(instrument, 60), Each(0));

    addInOtherHost(pathOf(folder / "Beats.vaspen"));
    press(instrument, 60);
    EXPECT_TRUE(play(instrument, 60) == sound);
    // Other entries or repeated searches must not list the file twice.
    EXPECT_EQ(registry->getSoundbanks()->getCount(), 1);
}

/// A disk that comes back while a song is read.
class LateDisk : public SampleServices {
public:
    void lookForFileArchives() override {
        // Fires once, when the count reaches 0: from 3 the calls leave 2, 1 and 0. Starting at 0,
        // the first call leaves -1 and the disk never comes. comeBack has to be set before the
        // count runs out.
        if (--searchesLeft == 0)
            comeBack();
    }
    int32_t searchesLeft = 0;
    std::function<void()> comeBack;
};

TEST_F(OVReplacedSoundbankTest, GivesEachPhraseOnceThatComesWhileASongIsRead) {
    SampleInstrument instrument;
    const ZKRef<ZKData> otherSong = instrument->getParameterState();
    // The root path puts the whole soundbank on one key, so its phrases have to be told apart when
    // some are missing.
    instrument.getProgram()->setPhraseForKey(OVNewPhraseWithFilePath(pathInSoundbank("/")), 60);
    const ZKRef<ZKData> song = instrument->getParameterState();
    const std::vector<float> sound = play(instrument, 60);
    for (const char* found : {"High", "Whole"}) {
        SCOPED_TRACE(found);
        open(instrument, otherSong);
        place("Empty");
        LateDisk disk;
        disk.searchesLeft = 3; // each of both sounds is looked for once before
        disk.comeBack = [&] { place(found); };
        instrument->setParameterState(song);
        // Saved right after the search was interrupted by the disk, so the state has to hold the
        // phrases that came as well as those still missing.
        const ZKRef<ZKData> state = instrument->getParameterState();
        EXPECT_EQ(instrument.getKeyMapping(60)->hasMissingSounds(), found == std::string("High"));
        place("Whole");
        instrument->setParameterState(state);
        EXPECT_FALSE(instrument.getKeyMapping(60)->hasMissingSounds());
        // A phrase entered twice, once as missing and once as found, would sound twice and change
        // the samples.
        EXPECT_TRUE(play(instrument, 60) == sound);
    }
}

} // namespace
