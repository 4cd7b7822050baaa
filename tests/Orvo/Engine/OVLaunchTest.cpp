/*
 * Launches the engine in processes of their own and checks what a saved session still plays after
 * its soundbanks were moved, damaged or out of reach for a while. The fixture writes two
 * soundbanks and registers them in the preferences; writeSession() then leaves the state of an
 * instrument and its sound as files in the folder. Later processes load that state and compare
 * what they play with that sound, so the folder carries results from one process to the next.
 * Where a process plays something, it constructs OVLaunch before the instrument and keeps it until
 * the end.
 */
#include "Orvo/Engine/OVLaunch.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Orvo/Engine/OVSoundbankWriter.h"
#include "SampleInstrument.h"
#include "tests/Common/Model/SourceWaves/SampleServices.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/LostFile.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

#include <sys/resource.h>

using namespace testing;

namespace {

/// Two soundbanks of one phrase each, "A" and "B", as the user has added them.
class OVLaunchTest : public Test {
protected:
    // The settings folder and the registry path are redirected before the preferences are first
    // used, so that the entries stored here don't mix with those of the user.
    OVLaunchTest() {
        setenv("ORVO_SETTINGS_FOLDER", (folder / "settings").c_str(), 1);
        ZKPreferences::setRegistryPath("HKEY_CURRENT_USER\\SOFTWARE\\Test\\prefs"_zk);
        // The identifiers become "org.A" and "org.B", which playSoundbank() looks up. The
        // recordings live for one round only; what the tests play comes out of the .vaspen files.
        for (const std::string name : {"A", "B"}) {
            const SampleBeats recordings;
            recordings.writeBeats("beats.wav", 100);
            OVSoundbankWriter(ZKString::createWithUTF8String("org." + name), nullptr, nullptr)
                .write(recordings.pathOf(), bankPath(name));
        }
        storeSoundbanks({folder / "A.vaspen", folder / "B.vaspen"});
    }
    // The entries are cleared while the registry path is still that of the test. After the reset
    // to null the same calls would go to other preferences.
    ~OVLaunchTest() override {
        storeSoundbanks({});
        preferences()->setObjectForKey(nullptr, "SXApplicationVersion"_zk);
        ZKPreferences::setRegistryPath(nullptr);
        unsetenv("ORVO_SETTINGS_FOLDER");
    }

    static ZKPreferences* preferences() { return ZKPreferences::getDefaultPreferences(); }
    // Replaces the whole list, so an empty vector unregisters every soundbank.
    static void storeSoundbanks(const std::vector<std::string>& paths) {
        const ZKRef<ZKList> entries = ZKNew<ZKList>();
        for (const std::string& path : paths)
            entries->addObject(ZKDictionary::createWithObjectsAndKeys(ZKString::createWithUTF8String(path), "path"_zk));
        preferences()->setObjectForKey(entries, "registeredSoundbanks"_zk);
    }

    ZKFilePath* bankPath(const std::string& name) const { return pathOf(folder / (name + ".vaspen")); }
    // Needs a registered identifier, as the soundbank that is found is used without a check for
    // null. The path is the name that the constructor gave to the recording, seen from the root of
    // the archive.
    static void playSoundbank(SampleInstrument& instrument, const char* identifier, int32_t key) {
        ZKFileArchive* archive = OVSoundbankRegistry::getSharedRegistry()
                                     ->getSoundbankWithIdentifier(ZKString::createWithUTF8String(identifier))
                                     ->openFileArchive();
        instrument.getProgram()->setPhraseForKey(
            SampleBeats::newPhrase(archive->getFilePathForPosixPath("/beats.wav"_zk)), key);
    }
    static bool isHeard(SampleInstrument& instrument, int32_t key) {
        instrument.noteOn(key);
        const bool isHeard = !SampleBeats::findOnsets(instrument.playLeft(10000)).empty();
        // Releasing the key and playing on for 1000 frames lets the note fade, so that it isn't
        // taken for the onset of the next key that is asked about.
        instrument.noteOff(key);
        instrument.play(1000);
        return isHeard;
    }

    // Returns the bytes of the samples, 4 for each of the 44100 frames, so that two renderings can
    // be compared exactly and stored as a file. The keys stay held, so another call on the same
    // instrument would not begin from silence.
    static std::string playBothKeys(SampleInstrument& instrument) {
        instrument.noteOn(60);
        instrument.noteOn(61, 127, 10000);
        const std::vector<float> sound = instrument.playLeft(44100);
        // Without this, two silent renderings would pass as equal.
        EXPECT_GE(SampleBeats::findOnsets(sound).size(), 3u);
        return {reinterpret_cast<const char*>(sound.data()), sound.size() * sizeof(float)};
    }

    /// One program plays both soundbanks.
    void writeSession() {
        inAnotherProcess([&] {
            const OVLaunch launch;
            SampleInstrument instrument;
            playSoundbank(instrument, "org.A", 60);
            playSoundbank(instrument, "org.B", 61);
            // The state is taken before the keys are played, so it is that of an instrument at
            // rest. The sound written next is the reference for every later comparison.
            folder.write("state", bytesOf(instrument->getParameterState()));
            folder.write("sound", playBothKeys(instrument));
        });
    }

    /// One has opened the session without the sounds of "A", and another one opens it when they have come back.
    void hearInEveryInstrument(const std::function<void()>& comeBack) {
        // Runs inside a process that already has its OVLaunch. The first instrument must be silent
        // on key 60 before comeBack(), or the rest would prove nothing.
        SampleInstrument first;
        first->setParameterState(dataOf(folder.read("state")));
        first->updateWhileIdle();
        EXPECT_FALSE(isHeard(first, 60));
        comeBack();
        SampleInstrument second;
        second->setParameterState(dataOf(folder.read("state")));
        // The first instrument gets no new state, only its idle update, and has to find the sounds
        // by that. The second has loaded the state after they came back and gets no idle update.
        first->updateWhileIdle();
        for (SampleInstrument* instrument : {&first, &second})
            EXPECT_TRUE(playBothKeys(*instrument) == folder.read("sound"));
    }

    /// Which knows nothing of what other ones have opened.
    static void inAnotherProcess(const std::function<void()>& work) {
        // Failed expectations in the child are unknown to the parent, so they travel as the exit
        // code: 0 if there were none, else 1. std::exit() doesn't destroy the fixture, so the
        // child leaves the folder to the parent.
        const auto workAndExit = [&] {
            work();
            std::exit(HasFailure());
        };
        EXPECT_EXIT(workAndExit(), ExitedWithCode(0), "");
    }

    // Declared first and so destroyed last, after the folder.
    ZKPoolScope pool;
    TestFolder folder;
};

TEST_F(OVLaunchTest, SaysWhenANewerVersionHasRun) {
    // The running version is 1.5, so 1.5 itself is not newer, while "2" is, though it has only one
    // part.
    for (const auto& [version, isNewer] : {std::pair("1.4", false), {"1.5", false}, {"1.6", true}, {"2", true}}) {
        SCOPED_TRACE(version);
        preferences()->setObjectForKey(ZKString::createWithUTF8String(version), "SXApplicationVersion"_zk);
        inAnotherProcess([&] {
            // Capturing has to begin before OVLaunch is constructed, as the constructor does the
            // printing.
            internal::CaptureStdout();
            const OVLaunch launch;
            const std::string said = internal::GetCapturedStdout();
            EXPECT_EQ(said.find("Last time you have used VaspenInstrument") != std::string::npos, isNewer);
            // Holds in all four cases: a newer version is overwritten too, so the message comes
            // once and not at each launch.
            EXPECT_EQ(textOf(ZKCast<ZKString>(preferences()->getObjectForKey("SXApplicationVersion"_zk))), "1.5");
        });
    }
}

TEST_F(OVLaunchTest, PlaysNotesHoweverFarTheyAreFromTheBeginning) {
    inAnotherProcess([&] {
        const OVLaunch launch;
        SampleInstrument instrument;
        playSoundbank(instrument, "org.A", 60);
        OVKeyMapping* mapping = instrument.getKeyMapping(60);
        SXMelody* melody = mapping->getPhrase()->getTrackAtIndex(0)->getMelody();
        // A loop would return to the start of the range and never reach the notes that are moved
        // far behind it.
        mapping->getPhrase()->setLoopMode(false);
        const ZKRef<ZKList> notes = ZKList::createWithList(melody->getMelodyNotes());
        melody->shiftNotesByQuanta(notes, 300 * SXQuantaPerQuarterNote);
        melody->notesDidChange(notes, SXTimingChange);
        // The host plays 120 beats a minute, so a factor of 30 makes 3600 a minute or 60 a second.
        // The notes moved by 300 beats come after 5 seconds, and the 6 seconds rendered below
        // leave one to hear them. The factor has no effect on the playback until updatePlayTempo()
        // is called.
        mapping->setTempoFactor(30);
        mapping->updatePlayTempo();
        mapping->resetPlayback();
        instrument.noteOn(60);
        EXPECT_GT(std::ranges::max(instrument.playLeft(6 * 44100)), 0.05f); // five seconds are 300 beats
    });
}

TEST_F(OVLaunchTest, PlaysWhatIsLeftOfTheSoundbanks) {
    writeSession();
    const std::string path = folder / "A.vaspen";
    const std::string content = folder.read("A.vaspen");
    // Each case harms "A" in its own way, and isHeard says whether key 60 should still sound. The
    // moved file is heard though its path is new, so a session must not depend on the path alone.
    const struct {
        const char* name;
        std::function<void()> harm;
        bool isHeard;
    } cases[] = {
        {"none", [] {}, true},
        {"moved, and added again",
         [&] {
             std::filesystem::rename(path, folder / "C.vaspen");
             storeSoundbanks({folder / "C.vaspen", folder / "B.vaspen"});
         },
         true},
        {"missing", [&] { std::filesystem::remove(path); }, false},
        {"without phrases",
         [&] { OVSoundbankWriter("org.A"_zk, nullptr, nullptr).write(pathOf(folder / "settings"), bankPath("A")); },
         false},
        {"cut", [&] { folder.write("A.vaspen", content.substr(0, content.size() / 2)); }, false},
        {"empty", [&] { folder.write("A.vaspen", ""); }, false},
    };
    // The third name differs from that of the field because isHeard would hide the function that
    // is called below.
    for (const auto& [name, harm, isHeardThen] : cases) {
        SCOPED_TRACE(name);
        inAnotherProcess([&] {
            // The harm is done before the launch, so the registry meets the soundbank as it is
            // then.
            harm();
            const OVLaunch launch;
            SampleServices user;
            SampleInstrument instrument;
            instrument->setParameterState(dataOf(folder.read("state")));
            EXPECT_EQ(isHeard(instrument, 60), isHeardThen);
            // Key 61 belongs to "B", which must play whatever has happened to "A".
            EXPECT_TRUE(isHeard(instrument, 61));
            EXPECT_THAT(user.questions, IsEmpty()) << "the host's call waits for the answer";
            // Saved while "A" may be silent. The state must still refer to it, which the next
            // process checks once the file is back.
            folder.write("saved", bytesOf(instrument->getParameterState()));
        });
        // Undoes each kind of harm, also the changed list of the moved case, before the next
        // round.
        folder.write("A.vaspen", content);
        storeSoundbanks({folder / "A.vaspen", folder / "B.vaspen"});
        inAnotherProcess([&] { // what was saved then has lost nothing
            const OVLaunch launch;
            SampleInstrument instrument;
            instrument->setParameterState(dataOf(folder.read("saved")));
            EXPECT_TRUE(playBothKeys(instrument) == folder.read("sound"));
        });
    }
}

TEST_F(OVLaunchTest, FindsSoundbanksWhoseDiskHasComeSinceForEveryInstrument) {
    writeSession();
    std::filesystem::rename(folder / "A.vaspen", folder / "away");
    // "A" is already away when OVLaunch starts and returns within the same process, so no new
    // launch helps to find it.
    inAnotherProcess([&] {
        const OVLaunch launch;
        hearInEveryInstrument([&] { std::filesystem::rename(folder / "away", folder / "A.vaspen"); });
    });
}

TEST_F(OVLaunchTest, HearsSoundbanksAgainThatCouldNotBeReadForAWhileInEveryInstrument) {
    writeSession();
    inAnotherProcess([&] {
        const OVLaunch launch;
        // Here the file is still in place at the launch and is lost only afterwards. The second
        // process does the same with a file that exists but is empty.
        LostFile disk(folder / "A.vaspen");
        hearInEveryInstrument([&] { disk.comeBack(); });
    });
    inAnotherProcess([&] {
        const OVLaunch launch;
        const std::string content = folder.read("A.vaspen");
        folder.write("A.vaspen", "");
        hearInEveryInstrument([&] { folder.write("A.vaspen", content); });
    });
}

TEST(OVLaunch, KeepsTheSoundbanksWhereTheHostHasNoFreeFileHandleForTheSettings) {
    const ZKPoolScope pool;
    const TestFolder folder;
    setenv("ORVO_SETTINGS_FOLDER", (folder / "settings").c_str(), 1);
    ZKPreferences::setRegistryPath("HKEY_CURRENT_USER\\SOFTWARE\\Kestrelhorn\\vaspeninstrument\\prefs"_zk);
    ZKDictionary* soundbank = ZKDictionary::createWithObjectsAndKeys("/mnt/A.vaspen"_zk, "path"_zk);
    const ZKRef<ZKPreferences> former = ZKNew<ZKPreferences>();
    former->setObjectForKey(ZKList::createWithObjects(soundbank), "registeredSoundbanks"_zk);
    // The list has to be on disk before the child starts, since the child must find it there and
    // not in memory.
    ASSERT_TRUE(former->save());
    Child host([] {
        rlimit usual{};
        getrlimit(RLIMIT_NOFILE, &usual);
        // Only the soft limit drops to 0, which makes every new file handle fail. The hard limit
        // stays, or the usual one could not be restored below.
        const rlimit none{0, usual.rlim_max};
        setrlimit(RLIMIT_NOFILE, &none);
        const OVLaunch launch;
        // With handles available again, storing would succeed. If the launch had taken unreadable
        // settings for empty ones, this would now overwrite the list.
        setrlimit(RLIMIT_NOFILE, &usual);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // when settings are stored
        return true;
    });
    EXPECT_TRUE(host.succeeds());
    // A new object shows what the child has left in the settings, not what this process remembers.
    auto* soundbanks = ZKCast<ZKList>(ZKNew<ZKPreferences>()->getObjectForKey("registeredSoundbanks"_zk));
    EXPECT_TRUE(soundbanks && soundbanks->getCount() == 1);
    ZKPreferences::setRegistryPath(nullptr);
    unsetenv("ORVO_SETTINGS_FOLDER");
}

} // namespace
