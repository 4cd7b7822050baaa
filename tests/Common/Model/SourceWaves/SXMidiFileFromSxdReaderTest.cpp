/*
 * Checks the reader that gets notes, tempo and signatures from the MIDI file kept in an analysis
 * file. Some tests build such a file by hand from four tracks, in the order tempo map, score,
 * anchors and sound, and compare the dictionary that comes back. createSxdInfo() makes a new
 * dictionary, while getSxdInfo() keeps the ones used last. The rest deals with files that have no
 * such entry, are damaged or could not be written. There the shared pool and the questions to the
 * user come in, and the pool must be empty again afterwards.
 */
#include "Common/Model/CommonModel.h"
#include "Common/Model/Curves/ZTPosValue2.h"
#include "SampleAnalysis.h"
#include "SampleServices.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKFoundation/Files/Bytes.h"
#include "tests/ZKFoundation/Runtime/Raised.h"

#include <gtest/gtest.h>

namespace {

SXMidiEvent* on(double beat, uint8_t key) {
    // Beats become ticks, 3072 to a beat, and fractions of a tick are cut off.
    return SXMidiEvent::createMessage(static_cast<int32_t>(beat * 3072), 0x90, key, 64);
}
SXMidiEvent* off(double beat, uint8_t key) {
    return SXMidiEvent::createMessage(static_cast<int32_t>(beat * 3072), 0x80, key, 64);
}

/// The analysis file of a sound with these entries.
void writeAnalysis(const TestFolder& folder, const std::string& name, ZKData* midi, ZKData* offset = nullptr) {
    // The sound is an empty file, so what the reader finds can come from the entries alone.
    folder.write(name, "");
    ZKDictionary* entries = ZKDictionary::createWithObjectsAndKeys(midi, "MIDI"_zk, offset, "MITO"_zk, nullptr);
    ASSERT_TRUE(ZKNew<ZKArchiver>()->writeObjectsToFile(entries, pathOf(folder / name + ".sxd")));
}

ZKDictionary* readTracks(ZKList* tempoMap, ZKList* score, ZKList* anchors, ZKList* sound) {
    // Ends with this function, so the dictionary must hold all that the tests ask for and not go
    // back to the file.
    const TestFolder folder;
    ZKList* tracks = ZKList::createWithObjects(tempoMap, score, anchors, sound);
    writeAnalysis(folder, "Take.wav", SXMidiFile::createDataWithTracks(tracks),
                  dataOf(fromHex("3F E0 00 00 00 00 00 00"))); // 0.5
    return SXMidiFileFromSxdReader::getSharedReader()->createSxdInfo(pathOf(folder / "Take.wav"));
}

double numberOf(ZKDictionary* info, ZKString* key) { return info->getObjectForKey<ZKNumber>(key)->getDoubleValue(); }

TEST(SXMidiFileFromSxdReader, TellsOfNotesTempoAndSignature) {
    ZKPoolScope pool;
    ZKList* tempoMap = ZKList::createWithObjects(SXMidiEvent::createTimeSignature(0, 3, 4), //
                                                 SXMidiEvent::createTempo(0, 120),          //
                                                 SXMidiEvent::createKeySignature(0, -2, false),
                                                 SXMidiEvent::createTempo(8 * 3072, 60));
    // The second note of the score is never ended, nor is the last one.
    ZKList* score = ZKList::createWithObjects(on(0, 60), off(1, 60), on(4, 62), on(9, 64));
    ZKList* anchors = ZKList::createWithObjects(on(0.5, 60), off(1, 60), on(4, 62), off(5, 62), on(8, 64), off(9, 64));
    ZKList* sound = ZKList::createWithObjects(on(0, 60), off(2, 60), on(3, 62), off(5, 62), on(7, 64), off(8, 64));
    ZKDictionary* info = readTracks(tempoMap, score, anchors, sound);

    // Without this the lookups below would run on a dictionary that has no notes.
    ASSERT_TRUE(SXMidiFileFromSxdReader::hasNotes(info));
    EXPECT_EQ(SXMidiFileFromSxdReader::getTimeOffset(info), 0.5);
    // The last note starts at beat 9 and is never ended, so it gets a length of one beat.
    EXPECT_EQ(numberOf(info, "totalBeatDuration"_zk), 10);
    EXPECT_EQ(numberOf(info, "keySignature"_zk), -2);
    const auto* signature = info->getObjectForKey<ZKList>("timeSignatures"_zk)->getFirstObject<ZTPosValue2>();
    // The casts drop a fraction that the values may carry, as the 4.1 in the next test.
    EXPECT_EQ(static_cast<int>(signature->getValue()), 3);
    EXPECT_EQ(static_cast<int>(signature->getValue2()), 4);

    // The beats come from the score, the first two times from the score through the tempo map, the
    // second pair from the anchors and the last from the sound.
    const struct {
        double startBeat, beatLength, startTime, timeLength, secondStart, secondLength, sourceStart, sourceLength;
    } expected[] = {
        {0, 1, 0, 0.5, 0.25, 0.25, 0, 1},
        {4, 5, 2, 3, 2, 0.5, 1.5, 1},
        {9, 1, 5, 1, 4, 1, 3.5, 0.5},
    };
    ZKList* notes = info->getObjectForKey<ZKList>("notes"_zk);
    ASSERT_EQ(notes->getCount(), 3);
    for (int32_t index = 0; index < 3; ++index) {
        const auto* note = notes->getObjectAtIndex<SXRawNote>(index);
        const auto& values = expected[index];
        EXPECT_EQ(note->getKey(), 60 + 2 * index);
        EXPECT_DOUBLE_EQ(note->getStartBeat(), values.startBeat);
        EXPECT_DOUBLE_EQ(note->getBeatLength(), values.beatLength);
        EXPECT_DOUBLE_EQ(note->getStartTime(), values.startTime);
        EXPECT_DOUBLE_EQ(note->getTimeLength(), values.timeLength);
        EXPECT_DOUBLE_EQ(note->getSecondStartTime(), values.secondStart);
        EXPECT_DOUBLE_EQ(note->getSecondTimeLength(), values.secondLength);
        EXPECT_DOUBLE_EQ(note->getSourceStartTime(), values.sourceStart);
        EXPECT_DOUBLE_EQ(note->getSourceTimeLength(), values.sourceLength);
    }

    // The tempo changes at beat 8, which is 4 seconds in, so the positions asked for here are
    // beats.
    EXPECT_EQ(SXMidiFileFromSxdReader::getTempoAtTime(info, 7.9), 120);
    EXPECT_EQ(SXMidiFileFromSxdReader::getTempoAtTime(info, 8), 60);
    // Eight beats of half a second and two of a full one: 4 + 2 = 6.
    EXPECT_DOUBLE_EQ(SXMidiFileFromSxdReader::getTimeAtBeat(info, 10), 6);
    EXPECT_EQ(SXMidiFileFromSxdReader::getTimeAtBeat(info, -1), 0);
}

TEST(SXMidiFileFromSxdReader, FillsInWhatTheFileDoesNotTell) {
    ZKPoolScope pool;
    ZKList* empty = ZKList::createWithObjects(nullptr);
    // A key that is struck again ends the note before. The other timings have fewer notes and do not count.
    ZKDictionary* info = readTracks(empty, ZKList::createWithObjects(on(0, 60), on(2, 60), off(3, 60)),
                                    ZKList::createWithObjects(on(7, 60)), empty);
    // An empty tempo map means 120 throughout, so 4 beats take 2 seconds.
    EXPECT_EQ(SXMidiFileFromSxdReader::getTempoAtTime(info, 99), 120);
    EXPECT_EQ(SXMidiFileFromSxdReader::getTimeAtBeat(info, 4), 2);
    EXPECT_EQ(info->getObjectForKey<ZKList>("timeSignatures"_zk)->getFirstObject<ZTPosValue2>()->getValue2(), 4.1);
    const auto* first = info->getObjectForKey<ZKList>("notes"_zk)->getFirstObject<SXRawNote>();
    EXPECT_EQ(first->getBeatLength(), 2);
    // The anchors have one note and the score has two, so they cannot be paired. The times then
    // come from the score: 2 beats at 120 are 1 second.
    EXPECT_EQ(first->getSecondTimeLength(), 1);
    EXPECT_EQ(first->getSourceTimeLength(), 1);

    ZKDictionary* withoutNotes = readTracks(empty, empty, empty, empty);
    EXPECT_FALSE(SXMidiFileFromSxdReader::hasNotes(withoutNotes));
    // A dictionary without notes and no dictionary at all give the same answers. The file did hold
    // an offset of 0.5, but without notes it is not told, and a beat counts as a second.
    for (ZKDictionary* nothing : {withoutNotes, static_cast<ZKDictionary*>(nullptr)}) {
        EXPECT_EQ(SXMidiFileFromSxdReader::getTempoAtTime(nothing, 3), 120);
        EXPECT_EQ(SXMidiFileFromSxdReader::getTimeAtBeat(nothing, 3), 3);
        EXPECT_EQ(SXMidiFileFromSxdReader::getTimeOffset(nothing), 0);
    }
}

TEST(SXMidiFileFromSxdReader, KeepsTheHundredSoundsThatWereUsedLast) {
    ZKPoolScope pool;
    const TestFolder folder;
    // A reader of its own, so that sounds kept by the shared one do not count.
    const ZKRef<SXMidiFileFromSxdReader> reader = ZKNew<SXMidiFileFromSxdReader>();
    ZKData* midi = SXMidiFile::createDataWithTracks(
        ZKList::createWithObjects(ZKList::createWithObjects(nullptr), ZKList::createWithObjects(on(0, 60))));
    const auto getInfo = [&](int number) {
        return reader->getSxdInfo(pathOf(folder / std::to_string(number) + ".wav"));
    };
    // These are 101 sounds, one more than the reader keeps.
    for (int number = 0; number <= 100; ++number)
        writeAnalysis(folder, std::to_string(number) + ".wav", midi);
    // Held by references. A dictionary that was freed could give its address to a new one, and the
    // comparisons below would mean nothing.
    const ZKRef<ZKDictionary> first = getInfo(0);
    const ZKRef<ZKDictionary> second = getInfo(1);
    for (int number = 2; number < 100; ++number)
        getInfo(number);
    // Asking again makes sound 0 the latest used and leaves 1 as the oldest. Sound 100 therefore
    // pushes out 1 and not 0.
    EXPECT_EQ(getInfo(0), first);
    getInfo(100);
    EXPECT_EQ(getInfo(0), first);
    EXPECT_NE(getInfo(1), second);

    // After this the file is read again, though the sound was still kept.
    reader->forgetSxdInfo(pathOf(folder / "0.wav"));
    EXPECT_NE(getInfo(0), first);
    EXPECT_EQ(reader->getSxdInfo(nullptr), nullptr);
}

/// While the user thinks, a song may be opened, about which he is asked as ever.
struct ThinkingUser : SampleServices {
    int32_t ask(ZKString* title, ZKString* message, ZKList* buttonTitles) override {
        // The pool must not be switched to silent while the question is open.
        EXPECT_TRUE(pool()->isInteractive());
        return SampleServices::ask(title, message, buttonTitles);
    }
};

/// Early analysis files hold no MIDI file.
TEST(SXMidiFileFromSxdReader, BringsOldFilesUpToDateIfTheUserWantsIt) {
    ZKPoolScope pool;
    emptySharedPool();
    SXSourceWavePool::getSharedPool()->setInteractive(true);
    const TestFolder folder;
    ZKPreferences::setPreferencesFilePath(pathOf(folder / "Preferences.plist"));
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    SXMidiFileFromSxdReader* reader = SXMidiFileFromSxdReader::getSharedReader();
    const int32_t dontUpdate = 1;
    const int32_t update = 0;
    for (const int32_t answer : {dontUpdate, update}) {
        // Clears what an earlier round may have stored, so that each round has to ask.
        preferences->setObjectForKey(nullptr, "SXAskForSXDUpdating"_zk);
        ThinkingUser services;
        // There is one answer for two files, as the second must not ask again.
        services.answers = {answer};
        for (const char* name : {"One.wav", "Two.wav"}) {
            ZKNew<SampleAnalysis>()->write(folder, name);
            ZKDictionary* info = reader->createSxdInfo(pathOf(folder / name));
            // The notes are found whichever answer is given. The answer decides just whether the
            // file is rewritten in the new form.
            EXPECT_EQ(info->getObjectForKey<ZKList>("notes"_zk)->getCount(), 2);
            EXPECT_EQ(folder.read(std::string(name) + ".sxd").starts_with("ZKOA"), answer == update);
        }
        // Work put off until the queue runs has to be done before questions, progress and the pool
        // are looked at.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        EXPECT_EQ(services.questions.size(), 1u);
        EXPECT_EQ(services.progress, answer == update ? "" : "Opening old SXDs ... done");
        EXPECT_EQ(SXSourceWavePool::getSharedPool()->getSourceWaves()->getCount(), 0);
    }
}

TEST(SXMidiFileFromSxdReader, KnowsThatASilenceHasNoNotes) {
    ZKPoolScope scope;
    emptySharedPool();
    const TestFolder folder;
    ZKPreferences::setPreferencesFilePath(pathOf(folder / "Preferences.plist"));
    SampleServices services;
    writeSilence(folder / "Take.wav");
    const ZKRef<SXSourceWave> wave = openSampleWave(folder / "Take.wav");
    ASSERT_TRUE(wave);
    // The wave leaves the pool, so the reader has to go by the file that opening the sound has
    // left.
    pool()->removeSourceWave(wave);
    const std::string before = folder.read("Take.wav.sxd");
    ZKDictionary* info = SXMidiFileFromSxdReader::getSharedReader()->createSxdInfo(pathOf(folder / "Take.wav"));
    // The entry is there but has no notes. That differs from an old file, where it is missing and
    // the user would be asked.
    EXPECT_FALSE(SXMidiFileFromSxdReader::hasNotes(info));
    EXPECT_TRUE(services.questions.empty()) << "it is no old file";
    EXPECT_EQ(folder.read("Take.wav.sxd"), before);
}

// The Tune Depot reads it each time that it draws the folder.
TEST(SXMidiFileFromSxdReader, AsksNothingAboutADamagedFile) {
    ZKPoolScope scope;
    emptySharedPool();
    // Questions are allowed here, so their absence below is the doing of the reader.
    pool()->setInteractive(true);
    const TestFolder folder;
    ZKPreferences::setPreferencesFilePath(pathOf(folder / "Preferences.plist"));
    SampleServices services;
    writeSilence(folder / "Take.wav");
    folder.write("Take.wav.sxd", "no analysis");
    ZKDictionary* info = SXMidiFileFromSxdReader::getSharedReader()->createSxdInfo(pathOf(folder / "Take.wav"));
    EXPECT_FALSE(SXMidiFileFromSxdReader::hasNotes(info));
    EXPECT_TRUE(services.questions.empty());
}

TEST(SXMidiFileFromSxdReader, KnowsAnalysesThatHaveNoFile) {
    ZKPoolScope scope;
    const TestFolder folder;
    const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
    analysis->write(folder, "Take.wav");
    const ZKRef<SXSourceWave> wave = openSampleWave(folder / "Take.wav");
    ASSERT_TRUE(wave);
    std::filesystem::remove(folder / "Take.wav.sxd");
    // A folder in place of the analysis file makes the writing fail, so the notes cannot come from
    // there.
    std::filesystem::create_directory(folder / "Take.wav.sxd");
    EXPECT_FALSE(pool()->writeSXDFile(wave));
    pool()->removeSourceWave(wave);
    ZKDictionary* info = SXMidiFileFromSxdReader::getSharedReader()->createSxdInfo(pathOf(folder / "Take.wav"));
    ASSERT_TRUE(SXMidiFileFromSxdReader::hasNotes(info));
    // The two notes are known all the same, though nothing beside the sound holds them.
    EXPECT_EQ(info->getObjectForKey<ZKList>("notes"_zk)->getCount(), 2);
    EXPECT_EQ(pool()->getSourceWaves()->getCount(), 0);
}

TEST(SXMidiFileFromSxdReader, RefusesDamagedMidiFiles) {
    ZKPoolScope pool;
    const TestFolder folder;
    // Behind the length of 6 come format 1, two tracks and a division of 0, by which times could
    // not be divided.
    const std::string header = "MThd" + fromHex("00 00 00 06 00 01 00 02 00 00"); // no ticks in a quarter note
    for (const std::string& bytes : {std::string("no MIDI file"), header + "MTrk" + fromHex("00 00 00 00")}) {
        // Both texts are well-formed entries, so it is the MIDI reader that refuses them and not
        // the reading of the archive.
        writeAnalysis(folder, "Take.wav", dataOf(bytes));
        EXPECT_EQ(
            nameRaisedBy([&] { SXMidiFileFromSxdReader::getSharedReader()->getSxdInfo(pathOf(folder / "Take.wav")); }),
            "ZKMidiFileReaderException");
    }
    // A damaged offset counts as none.
    ZKList* tracks =
        ZKList::createWithObjects(ZKList::createWithObjects(nullptr), ZKList::createWithObjects(on(0, 60)));
    // The first offset has two bytes instead of eight, the second is a NaN. The tracks are sound,
    // so the notes are still read.
    for (const char* offset : {"3F E0", "7F F8 00 00 00 00 00 00"}) {
        writeAnalysis(folder, "Take.wav", SXMidiFile::createDataWithTracks(tracks), dataOf(fromHex(offset)));
        ZKDictionary* info = SXMidiFileFromSxdReader::getSharedReader()->createSxdInfo(pathOf(folder / "Take.wav"));
        EXPECT_EQ(SXMidiFileFromSxdReader::getTimeOffset(info), 0);
    }
}

} // namespace
