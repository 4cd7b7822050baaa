/*
 * Checks how song documents are written and read, and above all what becomes of a song when its
 * sound files or their .sxd analyses were moved, changed, corrected or deleted in between. A
 * typical test writes synthetic sounds into a folder, imports and saves them, alters files on
 * disk, and opens the song in a fresh document; the notes of both are then compared as text.
 * Sounds that are still open are shared through one pool, so most stories that begin "as after a
 * new start" must first close the song and drain the autorelease pool. Questions are scripted by
 * two routes: answer() with takeQuestions(), and the answers and questions of SampleServices.
 * Answers have to be set before the call that asks.
 */
#include "Common/Application/Documents/SXArrangementDocument.h"

#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/SXViewPasteboard.h"
#include "DescribePhrase.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerAux.h"
#include "ZKAudio/Mixer/ZKAudioMixerInsert.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/PlugIns/ZKAudioMissingPlugIn.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "tests/BuiltFiles.h"
#include "tests/Common/Model/SourceWaves/SampleAnalysis.h"
#include "tests/Common/Model/SourceWaves/SampleServices.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/Guest.h"
#include "tests/Platform/HangingFolder.h"

#include <chrono>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

using namespace testing;

namespace {

// Gives a test one new document. The expectation in the destructor runs behind the body of each
// test, in the derived fixtures too, so a reading or writing that leaves the global archive path
// set fails the very test that caused it.
class SXArrangementDocumentTest : public Test, protected SampleApplication {
protected:
    // Described anew at each call, so a string that was kept before a change can be compared with
    // a later one. It follows `document`: once a test has put another song there, this tells the
    // notes of that one.
    std::string notes() const { return describePhrase(document->getArrangement()); }
    /// Nothing of a read or a write stays behind.
    ~SXArrangementDocumentTest() override { EXPECT_EQ(SXArrangement::getCurrentArchivePath(), nullptr); }

    ZKRef<SXArrangementDocument> document = ZKNew<SXArrangementDocument>();
};

TEST_F(SXArrangementDocumentTest, BeginsWithEmptyTracks) {
    ASSERT_EQ(document->getArrangement()->getTracks()->getCount(), 8);
    // Names count from 1 and indices from 0, so the last of the eight tracks has index 7.
    EXPECT_EQ(document->getArrangement()->getTrackAtIndex(7)->getName()->getUTF8String(), "Track 8");
    EXPECT_FALSE(document->isDocumentEdited());
}

// -- Its file

TEST_F(SXArrangementDocumentTest, IsReadByAnotherProcess) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    EXPECT_THAT(notes(), StartsWith("Lead 60@"));
    EXPECT_TRUE(document->isDocumentEdited());
    // The document has no file yet, so save() takes its path from the chooser. The answer must
    // stand there before the call.
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    EXPECT_FALSE(document->isDocumentEdited());

    const std::string file = folder.read("Song.sar");
    // The length is given because the literal holds zero bytes, at which a C string would end: 8 +
    // 4 + 4 + 4 = 20. The literal is split behind \x04, since the digits 1512 would otherwise be
    // read as part of the hexadecimal escape.
    const std::string head("ZKOAVRSN\0\0\0\x04"
                           "1512DATA",
                           20);
    ASSERT_GT(file.size(), head.size() + 4);
    EXPECT_EQ(file.substr(0, head.size()), head);
    // A char may be signed. Without the step through uint8_t, a byte such as 0xD0 would be widened
    // as a negative number and spoil the sum of the four bytes.
    const auto byte = [&](size_t index) {
        return static_cast<size_t>(static_cast<uint8_t>(file[head.size() + index]));
    };
    // The length of the DATA chunk stands with its highest byte first and counts what follows it.
    // For a file of 1000 bytes it would be 1000 - 20 - 4 = 976, written as 00 00 03 D0.
    EXPECT_EQ(byte(0) << 24 | byte(1) << 16 | byte(2) << 8 | byte(3), file.size() - head.size() - 4);

    // The helper runs in a process of its own, so it can't find the sounds and objects that are
    // still open here. What it writes must equal notes() to the letter, which also means that it
    // had nothing else to tell.
    const std::string command = std::string(testsFolder) + "/Common/Application/helpers/DescribePhrase " +
                                folder / "Song.sar" + " " + folder / "description";
    ASSERT_EQ(std::system(command.c_str()), 0);
    EXPECT_EQ(folder.read("description"), notes());
}

// Takes that begin with a long silence keep their places in time, so that voices which were
// recorded together stay together. A loop that begins at once goes to the first bar. Moving each
// file to the bar would satisfy the last expectation, but break the two before it.
TEST_F(SXArrangementDocumentTest, KeepsTheVoicesOfARecordingTogetherThatBeginsWithSilence) {
    // Finds where the first sounding note of a track begins. Silences are notes as well and have
    // to be skipped. The track must have a sounding note, as only such a one ends the search.
    const auto getStart = [this](int32_t track) {
        SXMelodyNote* note = document->getArrangement()->getTrackAtIndex(track)->getMelody()->getFirstNote();
        while (note->isSilence())
            note = note->getNextNote();
        return note->getStartTime();
    };
    // A tone has a beginning and an end in seconds, and a key in semitones. The alto enters with
    // the second tone of the bass, 0.5 s after it.
    const std::vector<SampleTone> bass = {{4.1, 4.6, 48}, {4.6, 5.1, 52}, {5.1, 5.6, 55}, {5.6, 6.1, 60}};
    const std::vector<SampleTone> alto = {{4.6, 5.1, 64}, {5.1, 5.6, 67}};
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav", ZKSoundFileWAVE, bass)));
    ASSERT_TRUE(document->importSoundFile(writeMelody("Alto.wav", ZKSoundFileWAVE, alto)));
    ASSERT_TRUE(document->importSoundFile(writeMelody("Loop.wav")));
    EXPECT_NEAR(getStart(0), 4.1, 0.05);
    EXPECT_NEAR(getStart(1), 4.6, 0.05);
    const double firstBar = document->getArrangement()->getTimeTrack()->getFirstBarPosition()->getExternalTime();
    // The next check allows 0.05 s. If the bar lay nearer to time 0 than that, a loop that was
    // wrongly left at 0 would pass as well.
    ASSERT_GT(std::abs(firstBar), 0.06);
    EXPECT_NEAR(getStart(2), firstBar, 0.05) << "of another recording";
}

TEST_F(SXArrangementDocumentTest, KeepsVoicesTogetherThatAreAsLongAndFillBarsByChance) {
    constexpr double duration = 6.2;
    // Twelve beats fill the file exactly: 6.2 / 12 is about 0.517 s, or some 116 bpm. That makes
    // the strings look like a loop, though they are a voice of the same recording as the bass.
    constexpr double beat = duration / 12;
    const std::vector<SampleTone> bass = {{4.1, 4.6, 48}, {4.6, 5.1, 52}, {5.1, 5.6, 55}, {5.6, 6.1, 60}};
    std::vector<SampleTone> strings;
    for (int32_t index = 0; index < 12; ++index)
        strings.push_back({index * beat, (index + 0.9) * beat, 60.0 + index % 5});
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav", ZKSoundFileWAVE, bass, duration)));
    ASSERT_TRUE(document->importSoundFile(writeMelody("Strings.wav", ZKSoundFileWAVE, strings, duration)));
    SXArrangement* arrangement = document->getArrangement();
    // An offset of 0 below proves something only as long as the first bar lies elsewhere.
    ASSERT_GT(arrangement->getTimeTrack()->getFirstBarPosition()->getExternalTime(), 0.05);
    SXMelody* melody = arrangement->getTrackAtIndex(1)->getMelody();
    // The strings are indeed taken for a loop. What keeps them at time 0 must therefore be
    // something else than this flag, such as that they last as long as the bass.
    ASSERT_TRUE(melody->getFirstNote()->getSourceWave()->isLoop());
    EXPECT_NEAR(melody->getMedianTimeOffset(), 0, 0.001);
}

TEST_F(SXArrangementDocumentTest, BeginsLoopsOnABarThatAreAsLongAsARecording) {
    const std::vector<SampleTone> bass = {{4.1, 4.6, 48}, {4.6, 5.1, 52}, {5.1, 5.6, 55}, {5.6, 6.1, 60}};
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav", ZKSoundFileWAVE, bass)));
    const SXBarTimeDefinition* bars = document->getArrangement()->getTimeTrack()->getFirstBarPosition();
    ASSERT_GT(bars->getExternalTime(), 0.05);
    int32_t track = 0;
    // Both tempos are fixed before the first round, so what an import does to the song's bars
    // can't change the loops that are made here.
    for (const double tempo : {bars->getTempo(), 75.0}) {
        SCOPED_TRACE(tempo);
        // At 75 bpm eight beats last 8 * 60 / 75 = 6.4 s, close to the recording, whose last tone
        // ends at 6.1 s. Length alone must not make such a loop one of its voices.
        const int32_t beatCount = tempo == 75 ? 8 : 12;
        std::vector<SampleTone> tones;
        for (int32_t beat = 0; beat < beatCount; ++beat)
            tones.push_back({beat * 60 / tempo, (beat + 0.9) * 60 / tempo, 60.0 + beat % 5});
        // The track number rises here, before it is used below: the bass has track 0, so the loops
        // come to tracks 1 and 2.
        const std::string name = "Loop " + std::to_string(++track) + ".wav";
        ASSERT_TRUE(document->importSoundFile(writeMelody(name, ZKSoundFileWAVE, tones, beatCount * 60 / tempo)));
        SXMelody* melody = document->getArrangement()->getTrackAtIndex(track)->getMelody();
        EXPECT_NEAR(melody->getMedianTimeOffset(), bars->getExternalTime(), 0.01);
    }
}

// A stick's hit has no beats of its own, and stands on the first bar, which doesn't lie at time 0.
TEST_F(SXArrangementDocumentTest, KeepsAShortSoundOnItsBeat) {
    const std::vector<SampleTone> bass = {{4.1, 4.6, 48}, {4.6, 5.1, 52}, {5.1, 5.6, 55}, {5.6, 6.1, 60}};
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav", ZKSoundFileWAVE, bass)));
    SXTimeTrack* timeTrack = document->getArrangement()->getTimeTrack();
    SXBarTimeDefinition* bars = timeTrack->getFirstBarPosition();
    ASSERT_GT(std::abs(bars->getExternalTime()), 0.05);
    int32_t track = 0;
    // The hit reaches the song in two ways: analysed by the import itself, or found with an
    // analysis that was made beforehand against the song's bars but without a place in the song.
    // The result must be the same.
    for (const bool wasAnalysedAtTimeZero : {false, true}) {
        SCOPED_TRACE(wasAnalysedAtTimeZero);
        ZKFilePath* path =
            writeMelody("Hit " + std::to_string(++track) + ".wav", ZKSoundFileWAVE, {{0, 0.1, 84}}, 0.12);
        // Stands outside the branch so that the wave is still held while the file is imported.
        // Inside, it would be let go at the closing brace.
        ZKRef<SXSourceWave> analysis;
        if (wasAnalysedAtTimeZero) {
            const ZKRef<SXDetectSoundfileParameters> parameters = SXDetectSoundfileParameters::createForSoundFile(path);
            parameters->setReferenceTimeTrack(timeTrack);
            analysis = SXSourceWavePool::getSharedPool()->openSourceWave(parameters, nullptr, path);
        }
        ASSERT_TRUE(document->importSoundFile(path));
        SXMelody* melody = document->getArrangement()->getTrackAtIndex(track)->getMelody();
        // Compares a note with a place in the score. The time is asked from the time track at each
        // call, so the expectation moves along when the tempo changes. A failed ASSERT leaves only
        // this lambda, and the test goes on.
        const auto expectHit = [&](int32_t index, double quarterNotes) {
            ASSERT_GT(melody->getMelodyNotes()->getCount(), index);
            EXPECT_NEAR(melody->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index)->getStartTime(),
                        timeTrack->getTimeForQuarterNotes(quarterNotes), 0.02);
        };
        expectHit(0, 0);
        // At 0.8 of the tempo, the score takes 1 / 0.8 = 1.25 times as long. The hit stands on
        // quarter note 0 and must stay on the bar line, however far the later beats move.
        timeTrack->setTempoOfBarPosition(bars, 0.8 * bars->getTempo(), true);
        melody->updateNoteTimesFromTimeTrack(nullptr);
        expectHit(0, 0);
        if (!wasAnalysedAtTimeZero)
            melody->adaptOriginalTimingToScore();
        expectHit(0, 0);
        melody->copyNotesToPasteboard(melody->getMelodyNotes());
        // The copy is pasted at quarter note 5 with snapping. It becomes the second note of the
        // melody, hence index 1 in the check below.
        melody->pasteNotesFromPasteboard(
            {.playTime = timeTrack->getTimeForQuarterNotes(5), .gridQuanta = SXQuantaPerQuarterNote, .snaps = true});
        expectHit(1, 5);
    }
}

// Its analysis knows the tempo that the song had then, and no beats that would tell another one.
TEST_F(SXArrangementDocumentTest, StretchesAShortSoundByItsOwnTempoAlone) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    SXTimeTrack* timeTrack = document->getArrangement()->getTimeTrack();
    SXBarTimeDefinition* bars = timeTrack->getFirstBarPosition();
    ZKFilePath* hit = writeMelody("Hit.wav", ZKSoundFileWAVE, {{0, 0.1, 84}}, 0.12);
    ASSERT_TRUE(document->importSoundFile(hit));
    // The same file is imported once more after the song's tempo was halved, while its analysis
    // still stems from the first import. The bass has track 0 and the hits have tracks 1 and 2, so
    // the melody below is that of the second import.
    timeTrack->setTempoOfBarPosition(bars, bars->getTempo() / 2, true);
    ASSERT_TRUE(document->importSoundFile(hit));
    SXMelody* melody = document->getArrangement()->getTrackAtIndex(2)->getMelody();
    timeTrack->setTempoOfBarPosition(bars, 1.02 * bars->getTempo(), true);
    melody->updateNoteTimesFromTimeTrack(nullptr);
    SXMelodyNote* note = melody->getFirstNote();
    // Only the last change of tempo, by 1.02, may count: 0.12 / 1.02 is about 0.118 s. If the
    // halved tempo counted as well, the note would last about 0.235 s, far outside the tolerance.
    EXPECT_NEAR(note->getEndTime() - note->getStartTime(), 0.12 / 1.02, 0.01);
}

TEST_F(SXArrangementDocumentTest, StaysAsItIsWhenAFileCantBeRead) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    const std::string whole = folder.read("Song.sar");
    // This archive is sound in its form and has a DATA entry, but that holds a string in place of
    // an arrangement. The reader must check what it has got and not only that it got something.
    ZKNew<ZKArchiver>()->writeObjectsToFile(ZKDictionary::createWithObjectsAndKeys("no phrase"_zk, "DATA"_zk),
                                            pathOf("Text.sar"));
    const std::string before = notes();
    // Each content fails at another stage: no bytes, no archive at all, the head and version alone
    // (8 + 4 + 4 = 16 bytes) without a DATA chunk, a chunk that is cut off, and a wrong object.
    // The first two would not even get as far as the chunks.
    const std::pair<const char*, std::string> files[] = {
        {"nothing", ""},
        {"no archive", "This is a letter, and no song."},
        {"no chunk with a phrase", whole.substr(0, 16)},
        {"an end in the middle", whole.substr(0, whole.size() / 2)},
        {"another object", folder.read("Text.sar")},
    };
    for (const auto& [name, content] : files) {
        SCOPED_TRACE(name);
        folder.write("Damaged.sar", content);
        // What the reader prints about damaged files is caught and dropped, so that it doesn't
        // clutter the output of the tests.
        internal::CaptureStdout();
        answer("OK");
        EXPECT_FALSE(document->readFromFile(pathOf("Damaged.sar")));
        internal::GetCapturedStdout();
        // One message for each file, the notes as they were, and the archive path reset: a failed
        // reading must leave neither a half read song nor global state.
        EXPECT_EQ(takeQuestions().size(), 1U);
        EXPECT_EQ(notes(), before);
        EXPECT_EQ(SXArrangement::getCurrentArchivePath(), nullptr);
    }
}

TEST_F(SXArrangementDocumentTest, IsNotCalledDamagedWhereItMayNotBeRead) {
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    // The file is for its owner alone, while others may enter the folder. So it is the file that
    // refuses, and the message must name that reason.
    std::filesystem::permissions(folder / "Song.sar", std::filesystem::perms(0600));
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0755));
    // From here on, the test works as another user, which only the administrator can do. Elsewhere
    // it is skipped.
    Guest guest;
    if (!guest.isHere())
        GTEST_SKIP() << "only the administrator can work as somebody else";
    answer("OK");
    EXPECT_FALSE(ZKNew<SXArrangementDocument>()->readFromFile(pathOf("Song.sar")));
    EXPECT_THAT(takeQuestions(), ElementsAre("Song.sar cannot be read: Permission denied."));
}

TEST_F(SXArrangementDocumentTest, AsksBeforeItReadsFilesOfNewerVersions) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    std::string file = folder.read("Song.sar");
    // Byte 15 is the last digit of the version: 8 bytes of name and 4 of length come before
    // "1512", which fills bytes 12 to 15. The file then calls itself 1513, and nothing else in it
    // changes.
    file[15] = '3';
    folder.write("Song.sar", file);
    const ZKRef<SXArrangementDocument> other = ZKNew<SXArrangementDocument>();
    // The same document is asked twice. After "Cancel" it must still be able to read the file, so
    // the refusal may not leave anything behind in it.
    answer("Cancel");
    EXPECT_FALSE(other->readFromFile(pathOf("Song.sar")));
    answer("Try to Open");
    EXPECT_TRUE(other->readFromFile(pathOf("Song.sar")));
    EXPECT_THAT(takeQuestions(), Each("This Arrangement was probably written with a newer version of Sonoptic."));
    EXPECT_EQ(describePhrase(other->getArrangement()), notes());
}

// The first documents were graphs of objects without chunks.
TEST_F(SXArrangementDocumentTest, ReadsOldFiles) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    // Writes the arrangement as the bare root of the object graph, without the chunks that the
    // document puts around it.
    ASSERT_TRUE(ZKNew<ZKArchiver>()->writeRootObjectToFile(document->getArrangement(), pathOf("Old.sar")));
    // Archives can be read in two ways, which a preference selects. Old files must give the same
    // notes with either.
    for (const bool isFast : {false, true}) {
        ZKPreferences::getDefaultPreferences()->setObjectForKey(ZKNumber::createWithBool(isFast),
                                                                "SXFastArchiveAccessEnabled"_zk);
        const ZKRef<SXArrangementDocument> other = ZKNew<SXArrangementDocument>();
        EXPECT_TRUE(other->readFromFile(pathOf("Old.sar")));
        EXPECT_EQ(describePhrase(other->getArrangement()), notes());
        // The old form is taken as the song's own file: the path is kept, and the document doesn't
        // count as edited merely because it was converted on reading.
        EXPECT_TRUE(other->getFilePath()->isEqual(pathOf("Old.sar")));
        EXPECT_FALSE(other->isDocumentEdited());
    }
}

// Its window would be late, and nothing would tell the user why.
TEST_F(SXArrangementDocumentTest, IsReadyToBeShownOnceItIsRead) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    const ZKRef<SXArrangementDocument> other = ZKNew<SXArrangementDocument>();
    ASSERT_TRUE(other->readFromFile(pathOf("Song.sar")));
    // Nothing runs between the reading and this line that could finish work later. A segment that
    // still waited would make the window late.
    EXPECT_EQ(SXWaveSegment::getSegmentsAwaitingTableUpdate()->getCount(), 0);
}

TEST_F(SXArrangementDocumentTest, KeepsTheOldFileOnAFullDisk) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    folder.write("Song.sar", "old");
    document->setFilePath(pathOf("Song.sar"));
    // A limit on file sizes holds for the whole process and would hinder the tests that follow, so
    // it is set in a child. Expectations that fail there don't reach this process, hence the
    // single result that joins all conditions.
    Child child([&] {
        limitFileSize(1000);
        answer("OK");
        return !document->save() && document->isDocumentEdited() && takeQuestions().size() == 1;
    });
    EXPECT_TRUE(child.succeeds());
    // The child has failed to write, yet the former file is whole. A writer that emptied the file
    // before it had the new contents would be found out here.
    EXPECT_EQ(folder.read("Song.sar"), "old");
}

TEST_F(SXArrangementDocumentTest, TellsWhichAnalysesWereMissing) {
    const std::vector<std::string> names = {"One.wav", "Two.wav"};
    for (const std::string& name : names)
        ASSERT_TRUE(document->importSoundFile(writeMelody(name)));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    // Reads the song in another process, as this one still has both sounds open with their
    // analyses and would miss nothing. If the helper fails, the empty string matches neither of
    // the expected sentences.
    const auto readElsewhere = [&] {
        const std::string command = std::string(testsFolder) + "/Common/Application/helpers/DescribePhrase " +
                                    folder / "Song.sar" + " " + folder / "description";
        return std::system(command.c_str()) == 0 ? folder.read("description") : "";
    };
    std::filesystem::remove(folder / "One.wav.sxd");
    EXPECT_THAT(readElsewhere(), HasSubstr("The SXD file of One.wav was not found."));
    // Removing a file that isn't there is no error. So it makes no difference whether the helper
    // has written the first analysis again meanwhile.
    for (const std::string& name : names)
        std::filesystem::remove(folder / (name + ".sxd"));
    EXPECT_THAT(readElsewhere(), HasSubstr("The SXD files of some sound files were not found."));
}

TEST_F(SXArrangementDocumentTest, TellsWhichEffectsAreMissing) {
    const auto newMissing = [](const char* name) {
        return ZKAudioMissingPlugIn::createWithIdentifier(ZKString::createWithCString(name));
    };
    ZKAudioMixer* mixer = document->getArrangement()->getAudioMixer();
    // With two slots added, each of the tracks used below has inserts 0 and 1.
    mixer->addInsertSlot();
    mixer->addInsertSlot();
    // The same effect on two tracks must be named only once in the message.
    for (int32_t track : {0, 1})
        mixer->getTrackAtIndex(track)->getInsertAtIndex(0)->setProcessor(newMissing("Famous Compressor"));
    ZKAudioMixerInsert* unheard = mixer->getTrackAtIndex(1)->getInsertAtIndex(1);
    unheard->setProcessor(newMissing("Old Tape"));
    // An effect that is bypassed isn't heard, so its absence changes nothing, and the message must
    // not name it.
    unheard->setIsBypassing(true);
    mixer->getAuxAtIndex(0)->setProcessor(newMissing("Great Hall"));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    answer("OK");
    EXPECT_TRUE(ZKNew<SXArrangementDocument>()->readFromFile(pathOf("Song.sar")));
    // One message holds both names, a line for each: inserts first, then the aux. "Old Tape" is
    // left out, and "Famous Compressor" appears once for its two tracks.
    EXPECT_THAT(takeQuestions(), ElementsAre("Famous Compressor is missing.\nGreat Hall is missing."));
}

TEST_F(SXArrangementDocumentTest, FindsSoundsThatHaveMoved) {
    std::filesystem::create_directories(folder / "Studio/Takes");
    std::filesystem::create_directories(folder / "Songs/Takes");
    std::filesystem::create_directories(folder / "Songs/Song.sar Audio");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Studio/Takes/Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Songs/Song.sar")));
    std::string place = "Studio/Takes/Lead.wav";
    // The song is saved only once, so it goes on naming Studio/Takes/Lead.wav while the sound
    // wanders from place to place. The places are the song's own audio folder, the song's folder,
    // a folder of the same name beside the song, and names that differ only in their case.
    for (const char* newPlace : {"Songs/Song.sar Audio/Lead.wav", "Songs/Lead.wav", "Songs/Takes/Lead.wav",
                                 "Songs/Song.sar Audio/LEAD.WAV", "Songs/lead.wav"}) {
        SCOPED_TRACE(newPlace);
        // The sound and its analysis go together. A sound without its .sxd would be analysed anew,
        // and the notes might differ for that reason.
        for (const char* end : {"", ".sxd"})
            std::filesystem::rename(folder / (place + end), folder / (newPlace + std::string(end)));
        place = newPlace;
        const ZKRef<SXArrangementDocument> other = ZKNew<SXArrangementDocument>();
        ASSERT_TRUE(other->readFromFile(pathOf("Songs/Song.sar")));
        EXPECT_EQ(describePhrase(other->getArrangement()), notes());
        // Reads the same file without a document, which is another way into the search. Such a
        // phrase has nobody to close it, so its resources have to be released here.
        const ZKRef<SXArrangement> phrase = SXArrangement::createWithContentsOfFile(pathOf("Songs/Song.sar"));
        ASSERT_TRUE(phrase);
        EXPECT_EQ(describePhrase(phrase), notes());
        phrase->releaseResources();
        EXPECT_EQ(SXSourceWave::getCurrentReadPath(), nullptr);
    }
    // Now lead.wav and LEAD.wav lie side by side, and neither bears the name that the song knows.
    // Taking one of them would be a guess, so the reading must not succeed without an answer.
    writeMelody("Songs/LEAD.wav");
    const ZKRef<SXArrangementDocument> other = ZKNew<SXArrangementDocument>();
    EXPECT_FALSE(other->readFromFile(pathOf("Songs/Song.sar"))) << "only the user knows which one it is";
}

// As when the song was not saved after they were copied.
TEST_F(SXArrangementDocumentTest, FindsCopiesThatAreNamedForAnyDisk) {
    std::filesystem::create_directory(folder / "Studio");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Studio/Who?.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    std::filesystem::create_directory(folder / "Song.sar Audio");
    auto* wave = document->getArrangement()->getSourceWaves()->getFirstObject<SXSourceWave>();
    // The copy is made after the song was written. The file therefore still names Studio/Who?.wav
    // and knows nothing of the copy, whose name may differ where a disk doesn't allow the question
    // mark.
    ASSERT_TRUE(wave->copySoundFileToDirectory(pathOf("Song.sar Audio"), true));
    std::filesystem::remove_all(folder / "Studio");
    const ZKRef<SXArrangementDocument> other = ZKNew<SXArrangementDocument>();
    ASSERT_TRUE(other->readFromFile(pathOf("Song.sar")));
    EXPECT_EQ(describePhrase(other->getArrangement()), notes());
}

// Events come in while the user thinks. They must not meet notes that are only half there.
TEST_F(SXArrangementDocumentTest, AsksForMissingSoundsBetweenReadings) {
    std::filesystem::create_directory(folder / "Elsewhere");
    for (const char* name : {"Bass.wav", "Lead.wav", "Solo.wav"})
        ASSERT_TRUE(document->importSoundFile(writeMelody(name)));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    for (const std::string name : {"Lead.wav", "Lead.wav.sxd", "Solo.wav", "Solo.wav.sxd"})
        std::filesystem::rename(folder / name, folder / ("Elsewhere/" + name));

    // Looks at the global archive path at the moment of each question. That moment is past once
    // readFromFile() has returned, so no later check could see it.
    struct Services : SampleServices {
        int32_t ask(ZKString* title, ZKString* message, ZKList* buttonTitles) override {
            EXPECT_EQ(SXArrangement::getCurrentArchivePath(), nullptr) << "something is being read";
            return SampleServices::ask(title, message, buttonTitles);
        }
    } services;
    // The values are the positions of the buttons, as the scripted answers are given by number.
    enum Button { Choose, Cancel, Drop };
    // Opens the song with the given answers and returns how many tracks have notes, or -1 where
    // the song wasn't opened. Zero thus remains a valid result for a song without any sound.
    const auto open = [&](std::initializer_list<int32_t> answers) {
        services.answers = answers;
        const ZKRef<SXArrangementDocument> other = ZKNew<SXArrangementDocument>();
        return other->readFromFile(pathOf("Song.sar")) ? other->getArrangement()->getNumberOfTracksWithNotes() : -1;
    };
    const std::string questions[] = {"Cannot locate sound file Lead.wav.", "Cannot locate sound file Solo.wav."};
    // The sounds must leave the pool before the song is opened again. As long as they are open
    // there, the reader might not miss their files. Closing, letting go and draining are all
    // needed, and the count proves that they were enough.
    document->closeDocument();
    document = nullptr;
    ZKAutoreleasePool::getCurrentPool()->drain();
    ASSERT_EQ(::pool()->getSourceWaves()->getCount(), 0);
    EXPECT_EQ(open({Cancel}), -1);
    EXPECT_EQ(::pool()->getSourceWaves()->getCount(), 0) << "no sound stays open";
    // Takes the questions out and leaves an empty list, so the next round is judged by its own
    // questions alone.
    EXPECT_THAT(std::exchange(services.questions, {}), ElementsAre(questions[0]));
    EXPECT_EQ(open({Drop, Cancel}), -1);
    EXPECT_THAT(std::exchange(services.questions, {}), ElementsAreArray(questions));
    // Both missing sounds are dropped, and the bass, which was never moved, remains as the only
    // track with notes.
    EXPECT_EQ(open({Drop, Drop}), 1);
    EXPECT_THAT(std::exchange(services.questions, {}), ElementsAreArray(questions));
    services.chosenFile = folder / "Elsewhere/Lead.wav";
    // Solo.wav lies beside the chosen Lead.wav. One answer must do for both, and all three tracks
    // keep their notes.
    EXPECT_EQ(open({Choose}), 3);
    EXPECT_THAT(services.questions, ElementsAre(questions[0])) << "where one is, the other is found";
}

/// Opens songs as a later start of the program does, and answers for the missing sounds.
class SXMissingSoundsTest : public SXArrangementDocumentTest {
protected:
    // The positions of the buttons in the question for a missing sound. Other questions count
    // their own buttons, so tests cast their numbers to this type only to pass them to open().
    enum Button { Choose, Cancel, Drop };
    static constexpr int32_t percussive = 1;

    // Makes the program forget the song as if it had quit. Objects that were autoreleased still
    // hold their sounds, so the pool is drained before the count is taken. A test that keeps
    // another document or wave must let it go first, or the count won't be 0.
    void closeSong() {
        document->closeDocument();
        document = nullptr;
        ZKAutoreleasePool::getCurrentPool()->drain();
        ASSERT_EQ(::pool()->getSourceWaves()->getCount(), 0);
    }
    // Moves a sound along with its analysis. An existing file in the new place is replaced, which
    // some tests use to exchange one recording for another.
    void move(const std::string& sound, const std::string& newPlace) const {
        for (const char* end : {"", ".sxd"})
            std::filesystem::rename(folder / (sound + end), folder / (newPlace + end));
    }
    static SXMelody* getFirstMelody(SXArrangementDocument* song) {
        return song->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>();
    }
    static int32_t countNotes(SXArrangementDocument* song) {
        return getFirstMelody(song)->getMelodyNotes()->getCount();
    }
    static SXMelodyNote* getNote(SXArrangementDocument* song, int32_t index) {
        return getFirstMelody(song)->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index);
    }
    static SXMelodyNote* getThirdNote(SXArrangementDocument* song) { return getNote(song, 2); }
    SXSourceWave* getSourceWave() const {
        return document->getArrangement()->getSourceWaves()->getFirstObject<SXSourceWave>();
    }
    int32_t getMaterialMode() const { return getSourceWave()->getDetectSoundfileParameters()->getNoteSeparationMode(); }
    static float getCenter(SXArrangementDocument* song) { return getThirdNote(song)->getOrigPitchCenter(); }
    // Corrects the detected pitch of one note by 1200 cents, the way a user does by hand: set the
    // correction, detect this note anew, and write the analysis. The file on disk changes at once,
    // so a test that needs the former analysis must read it before.
    static void correctByAnOctave(SXArrangementDocument* song, int32_t index = 2) {
        SXMelodyNote* note = getNote(song, index);
        note->_setPitchDetectCorrection(1200);
        note->getSourceWave()->redetectNotePitches(ZKList::createWithObjects(note), false, false, true);
        ::pool()->writeEditedSXDFile(note->getSourceWave());
    }
    void setRightsOfAnalysis(int32_t rights) const {
        std::filesystem::permissions(folder / "Lead.wav.sxd", std::filesystem::perms(rights));
    }
    /// The questions that came.
    std::vector<std::string> open(const std::string& song, Button button) { return open(song, {int32_t{button}}); }
    // Opens a song as a new document and hands out the questions, leaving the list empty for the
    // next call. The former document is replaced here, but not closed: a test that wants it to
    // stay open keeps a reference of its own, and others call closeSong() before.
    std::vector<std::string> open(const std::string& song, std::initializer_list<int32_t> answers) {
        services.answers = answers;
        document = ZKNew<SXArrangementDocument>();
        EXPECT_TRUE(document->readFromFile(pathOf(song)));
        return std::exchange(services.questions, {});
    }

    /// Its sound has become longer or shorter.
    std::vector<std::string> openWithNewNotes(const std::string& song) {
        constexpr int32_t redetect = 0;
        constexpr int32_t takeNewNotes = 1;
        return open(song, {redetect, takeNewNotes});
    }

    SampleServices services;
};

TEST_F(SXMissingSoundsTest, AreNoOtherSoundsOfTheSameName) {
    // Both recordings begin with the same two tones and differ in their length, 1.4 s against 3 s
    // in the tones. Neither the name nor the beginning tells them apart.
    const std::vector<SampleTone> others = {{0, 0.7, 50}, {0.7, 1.4, 53}};
    const std::vector<SampleTone> longer = {{0, 0.7, 50}, {0.7, 1.4, 53}, {1.4, 3, 57}};
    std::filesystem::create_directories(folder / "A");
    std::filesystem::create_directories(folder / "B");
    // The first two cases exchange which of two used sounds is missing, so that it is once the
    // first and once the second to be read. In the third one, the other sound merely lies on the
    // disk, and the song has never used it.
    struct Case {
        const char* missing;
        const char* song;
        bool isOtherUsed;
    };
    // The song's sounds are read in the order of its tracks.
    for (const Case& other :
         {Case{"B/01.wav", "A/Song.sar", true}, {"A/01.wav", "B/Song.sar", true}, {"B/01.wav", "A/Song.sar", false}}) {
        SCOPED_TRACE(testing::Message() << other.missing << " " << other.isOtherUsed);
        document = ZKNew<SXArrangementDocument>();
        for (const std::string name : {"A/01.wav", "B/01.wav"}) {
            ZKFilePath* sound = writeMelody(name, ZKSoundFileWAVE, name == other.missing ? others : longer);
            const bool isUsed = other.isOtherUsed || name == other.missing;
            // The sound is imported only if the song is to use it. Otherwise the condition stops
            // before the import, both sides are false, and the file just lies there without an
            // analysis.
            ASSERT_EQ(isUsed && document->importSoundFile(sound), isUsed);
        }
        ASSERT_TRUE(document->writeToFile(pathOf(other.song)));
        const std::string before = notes();
        closeSong();
        move(other.missing, "Moved.wav");
        services.chosenFile = folder / "Moved.wav";
        EXPECT_THAT(open(other.song, Choose), ElementsAre("Cannot locate sound file 01.wav."));
        // The chosen file belongs to the missing sound alone. If the namesake had stood in for it,
        // or had been moved along with it, the notes would differ.
        EXPECT_EQ(notes(), before);
        const ZKRef<ZKList> files = document->getArrangement()->getSoundFilePaths();
        EXPECT_TRUE(files->containsObject(pathOf("Moved.wav")));
        closeSong();
        // Whatever the round has left is removed, as the next one writes other contents under the
        // same names. A file that doesn't exist is passed over.
        for (const char* sound : {"A/01.wav", "B/01.wav", "Moved.wav"})
            for (const char* end : {"", ".sxd"})
                std::filesystem::remove(folder / (sound + std::string(end)));
    }
}

TEST_F(SXMissingSoundsTest, AreAskedForUntilTheSongIsSavedWithTheAnswer) {
    std::filesystem::create_directory(folder / "Elsewhere");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    move("Lead.wav", "Elsewhere/Vocals.wav");
    services.chosenFile = folder / "Elsewhere/Vocals.wav";
    const auto isQuestion = ElementsAre("Cannot locate sound file Lead.wav.");
    // The first round closes the song without saving, so the same question must return. The second
    // one saves the answer, after which nobody may be asked.
    for (const bool isSaved : {false, true}) {
        EXPECT_THAT(open("Song.sar", Choose), isQuestion);
        document->clearUndoHistory(); // as when its windows open
        // Clearing the undo history must not make the song look saved. The new place of the sound
        // is a change that would otherwise be lost without a warning.
        EXPECT_TRUE(document->isDocumentEdited());
        EXPECT_TRUE(!isSaved || document->save());
        EXPECT_EQ(document->isDocumentEdited(), !isSaved);
        closeSong();
    }
    // The song now names Vocals.wav itself. The scripted answer is there only in case a question
    // comes, and the expectation is that none does.
    EXPECT_THAT(open("Song.sar", Choose), IsEmpty());
    EXPECT_FALSE(document->isDocumentEdited());
}

TEST_F(SXMissingSoundsTest, LeaveTheOtherNotesOfTheirTrackWhereTheyWereSeen) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    ZKFilePath* answer = writeMelody("Answer.wav", ZKSoundFileWAVE, {{4, 4.5, 80}, {4.5, 5, 82}});
    // One melody now holds notes of two files: four of Lead.wav, and behind them two of Answer.wav
    // at 4 s and 4.5 s.
    ASSERT_TRUE(getFirstMelody(document)->takeNotesFromSoundFile(nullptr, answer, nullptr, nullptr, nullptr, nullptr));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    std::filesystem::remove(folder / "Answer.wav");
    EXPECT_THAT(open("Song.sar", Drop), ElementsAre("Cannot locate sound file Answer.wav."));
    SXMelody* melody = getFirstMelody(document);
    EXPECT_EQ(countNotes(document), 4);
    melody->updatePitchSummary();
    // The remaining notes go from key 60 to key 72. If the range still counted the dropped notes,
    // its upper end would be 8200 cents.
    EXPECT_NEAR(melody->getLowestPitch(), 6000, 50);
    EXPECT_NEAR(melody->getHighestPitch(), 7200, 50);
}

// Also by one as long as it was.
TEST_F(SXMissingSoundsTest, MayBeReplacedByTheirNextVersions) {
    enum { KeepNotes, TakeNewNotes };
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    move("Bass.wav", "Away.wav");
    services.chosenFile = folder / "Bass v2.wav";
    // With an end of 2 s the new version is as long as the former one, and with 3 s it is longer.
    // Length alone must not decide whether the user is asked.
    for (const double end : {2, 3})
        for (const int32_t answer : {KeepNotes, TakeNewNotes}) {
            SCOPED_TRACE(testing::Message() << end << " " << answer);
            writeMelody("Bass v2.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, end, 53}});
            // The first answer is for the missing file, and the second one for the notes. One list
            // serves both questions in the order in which they come.
            services.answers = {Choose, answer};
            document = ZKNew<SXArrangementDocument>();
            EXPECT_TRUE(document->readFromFile(pathOf("Song.sar")));
            EXPECT_THAT(
                std::exchange(services.questions, {}),
                ElementsAre(
                    "Cannot locate sound file Bass.wav.",
                    "Sound File Bass v2.wav differs from the one that this arrangement was saved with. With new "
                    "notes, changes that you made to single notes are lost."));
            if (answer == KeepNotes) {
                EXPECT_EQ(countNotes(document), 4);
            } else {
                EXPECT_EQ(countNotes(document), 2);
                // The file goes on for 0.1 s after its last tone, and the last note reaches to its
                // end: 2.1 s or 3.1 s.
                EXPECT_NEAR(getFirstMelody(document)->getLastNoteEndTime(), end + 0.1, 0.01);
            }
            closeSong();
            // The next round writes other tones under this name. An analysis that stayed behind
            // would bring up a further question about it.
            std::filesystem::remove(folder / "Bass v2.wav.sxd");
        }
}

// While the question stands, the song is not half read.
TEST_F(SXMissingSoundsTest, MayHaveBeenWrittenAnewSinceTheSongWasSaved) {
    enum { KeepNotes, Redetect };
    const std::vector<SampleTone> others = {{0, 1, 50}, {1, 2, 53}};
    // Reads the notes of the last track as pairs of a rounded key and the end in the sound, in
    // tenths of a second. Rounding lets small errors of the detection pass: an end at 1.98 s gives
    // 20.
    const auto getBass = [this] {
        ZKList* notes = document->getArrangement()->getMelodiesWithNotes()->getLastObject<SXMelody>()->getMelodyNotes();
        std::vector<std::pair<int, int>> borders; // in semitones, and tenths of a second
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
            borders.emplace_back(std::lround(note->getPitch() / 100), std::lround(note->getEndInSourceWave() * 10));
        return borders;
    };
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    const std::string before = notes();
    closeSong();
    for (const int32_t answer : {KeepNotes, Redetect}) {
        SCOPED_TRACE(answer);
        // The sound must differ from its analysis in each round. The first answer keeps the former
        // notes for keys 50 and 53, so the second round writes 62 in place of 53 to make it differ
        // once more.
        writeMelody("Bass.wav", ZKSoundFileWAVE,
                    answer == KeepNotes ? others : std::vector{others[0], SampleTone{1, 2, 62}});
        EXPECT_THAT(open("Song.sar", static_cast<Button>(answer)),
                    ElementsAre("Sound File Bass.wav has changed since its notes were detected. With new notes, "
                                "changes that you made to single notes are lost."));
        EXPECT_EQ(document->getArrangement()->getNumberOfTracksWithNotes(), 2);
        if (answer == KeepNotes) {
            EXPECT_EQ(notes(), before);
        } else {
            // The second note ends at 21 tenths: its tone stops at 2 s, and the file goes on for
            // another 0.1 s.
            EXPECT_THAT(getBass(), ElementsAre(Pair(50, 10), Pair(62, 21)));
        }
        // Keeping the notes leaves the song as it was saved, so it isn't edited. Detecting anew
        // changes it, and only then does it have to be saved before it is opened once more.
        EXPECT_EQ(document->isDocumentEdited(), answer == Redetect);
        if (answer == Redetect) {
            ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        }
        closeSong();
        EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
        closeSong();
    }
}

// Whoever opens the second song has not been asked for the first one.
TEST_F(SXMissingSoundsTest, MayHaveBecomeLongerSinceSongsWereSaved) {
    enum { KeepNotes, TakeNewNotes };
    constexpr int32_t redetect = 0;
    const std::string detection = "Sound File Bass.wav has changed since its notes were detected.";
    const std::string change = "Sound File Bass.wav has changed since this arrangement was saved.";
    for (const int32_t firstAnswer : {KeepNotes, TakeNewNotes}) {
        SCOPED_TRACE(firstAnswer);
        document = ZKNew<SXArrangementDocument>();
        writeMelody("Bass.wav");
        // The file comes to two tracks, and still the user is asked only once about it below.
        for (int32_t track = 0; track < 2; ++track)
            ASSERT_TRUE(document->importSoundFile(pathOf("Bass.wav")));
        // A note that was changed by hand tells kept notes from new ones, since detecting anew
        // would lose the 300 cents.
        getThirdNote(document)->setPitch(getThirdNote(document)->getPitch() + 300, true, nullptr);
        for (const char* song : {"Song.sar", "Kept.sar", "Other.sar"})
            ASSERT_TRUE(document->writeToFile(pathOf(song)));
        const std::string before = notes();
        closeSong();
        writeMelody("Bass.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 3, 53}});
        // Both tracks are looked at, as an answer holds for each use of the sound. The song counts
        // as edited with either answer, since even the decision to keep the notes has to be saved.
        const auto checkNotes = [&](int32_t answer) {
            EXPECT_EQ(notes() == before, answer == KeepNotes) << notes();
            EXPECT_EQ(document->getArrangement()->getNumberOfTracksWithNotes(), 2);
            for (SXMelody* melody : ZKEach<SXMelody>(document->getArrangement()->getMelodiesWithNotes()))
                EXPECT_EQ(melody->getMelodyNotes()->getCount(), answer == KeepNotes ? 4 : 2);
            EXPECT_TRUE(document->isDocumentEdited());
        };
        // First the analysis no longer fits the file, then the notes of the song no longer fit the
        // analysis. The change is matched only by its beginning, as an explanation follows it.
        EXPECT_THAT(open("Song.sar", {redetect, firstAnswer}), ElementsAre(detection, StartsWith(change)));
        checkNotes(firstAnswer);
        // Keeps the first song open, and with it the sound as it was detected anew. The other
        // songs below meet that analysis, so only their own notes are in question.
        ZKRef<SXArrangementDocument> first = document;
        // Each of these songs is asked for itself, whatever was answered for the first one, and
        // with both answers in turn. Once it is saved, it is opened again without a question.
        for (const auto& [song, answer] : {std::pair{"Kept.sar", KeepNotes}, {"Other.sar", TakeNewNotes}}) {
            EXPECT_THAT(open(song, static_cast<Button>(answer)), ElementsAre(StartsWith(change)));
            checkNotes(answer);
            ASSERT_TRUE(document->writeToFile(pathOf(song)));
            document->closeDocument();
            EXPECT_THAT(open(song, Cancel), IsEmpty()) << "the answer was saved";
            document->closeDocument();
        }
        // Moves the first song back, so that closeSong() closes it and no second reference keeps
        // its sound in the pool.
        document = std::exchange(first, nullptr);
        closeSong();
        std::filesystem::remove(folder / "Bass.wav.sxd");
    }
}

// Somebody has sung it anew on another machine, and a program that keeps folders alike has brought both files.
TEST_F(SXMissingSoundsTest, MayHaveBeenReplacedTogetherWithTheirAnalysis) {
    enum { KeepNotes, TakeNewNotes };
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    for (const char* song : {"Song.sar", "Other.sar"})
        ASSERT_TRUE(document->writeToFile(pathOf(song)));
    closeSong();
    document = ZKNew<SXArrangementDocument>();
    // The new recording is imported in a folder of its own, only so that it gets an analysis that
    // fits it.
    std::filesystem::create_directory(folder / "Away");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Away/Bass.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 2, 53}})));
    closeSong();
    // Replaces both files at once. The sound and its analysis agree with each other, so the change
    // can only be noticed by what the song itself has kept.
    move("Away/Bass.wav", "Bass.wav");
    for (const auto& [song, answer] : {std::pair{"Song.sar", KeepNotes}, {"Other.sar", TakeNewNotes}}) {
        EXPECT_THAT(open(song, static_cast<Button>(answer)),
                    ElementsAre(StartsWith("Sound File Bass.wav has changed since this arrangement was saved.")));
        // Two tones were sung anew in place of four, so the count of notes tells which answer was
        // followed.
        EXPECT_EQ(countNotes(document), answer == KeepNotes ? 4 : 2);
        ASSERT_TRUE(document->writeToFile(pathOf(song)));
        closeSong();
        EXPECT_THAT(open(song, Cancel), IsEmpty()) << "the answer was saved";
        closeSong();
    }
}

// Two people have recorded under one name, and a program that keeps folders alike has renamed one of the takes. Or a
// new one was imported, and the song got a copy of its own.
TEST_F(SXMissingSoundsTest, MayLieBesideOthersThatHaveTheirNames) {
    // This question has a third button, at position 2, which goes on with the sound that the song
    // was saved with.
    constexpr auto useFormerSound = static_cast<Button>(2);
    // The former sound is once renamed in its own folder, and once copied into the audio folder of
    // the song under another name. Both must be found although the sound with the right name is a
    // wrong one.
    for (const auto& [song, place] : {std::pair{"Song.sar", "His/Bass (conflicted copy).wav"},
                                      {"His/Other.sar", "His/Other.sar Audio/Bass (other).wav"}}) {
        SCOPED_TRACE(song);
        const std::string formerSound = folder / place;
        std::filesystem::create_directories(std::filesystem::path(formerSound).parent_path());
        document = ZKNew<SXArrangementDocument>();
        ASSERT_TRUE(document->importSoundFile(writeMelody("His/Bass.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 2, 53}})));
        ASSERT_TRUE(document->writeToFile(pathOf(song)));
        closeSong();
        document = ZKNew<SXArrangementDocument>();
        ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
        closeSong();
        // The names are exchanged in three steps: the song's recording steps aside, its analysis
        // gets a name that isn't simply the sound's with .sxd behind it, and the four-note
        // recording takes the place that has become free.
        std::filesystem::rename(folder / "His/Bass.wav", formerSound);
        std::filesystem::rename(folder / "His/Bass.wav.sxd", formerSound + " (conflicted copy).sxd");
        move("Bass.wav", "His/Bass.wav");
        const std::string name = std::filesystem::path(formerSound).filename();
        EXPECT_THAT(open(song, useFormerSound), ElementsAre(HasSubstr(name + "\" now")));
        // The former recording has two notes and the one that took its name has four. So the count
        // shows which sound the song plays, also after it was saved and opened again.
        EXPECT_EQ(countNotes(document), 2);
        ASSERT_TRUE(document->writeToFile(pathOf(song)));
        closeSong();
        EXPECT_THAT(open(song, Cancel), IsEmpty()) << "the answer was saved";
        EXPECT_EQ(countNotes(document), 2);
        closeSong();
        std::filesystem::remove_all(folder / "His");
    }
}

// It counted the header, too, and songs keep its count.
TEST_F(SXMissingSoundsTest, MayLieBesideOthersAlsoWhereTheFirstEditionHasAnalysedThem) {
    constexpr auto useFormerSound = static_cast<Button>(2);
    constexpr int32_t samplesOfHeader = 22;
    // Writes a number as four bytes with the highest first, as it stands in the analysis. For
    // 92610, which is 0x000169C2, these are 00 01 69 C2; the cast drops what lies above the lowest
    // eight bits.
    const auto toBytes = [](int32_t number) {
        std::string bytes;
        for (const int32_t shift : {24, 16, 8, 0})
            bytes += static_cast<char>(number >> shift);
        return bytes;
    };
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 2, 53}})));
    const int32_t count = getSourceWave()->getSampleCount();
    closeSong();
    std::string analysis = folder.read("Bass.wav.sxd");
    // Exchanges the count of samples in the analysis for a smaller one. The search begins at the
    // DATA chunk, so the same four bytes in an earlier chunk are left alone, and the length stays,
    // so that no other position moves.
    analysis.replace(analysis.find(toBytes(count), analysis.find("DATA")), 4, toBytes(count - samplesOfHeader));
    folder.write("Bass.wav.sxd", analysis);
    document = ZKNew<SXArrangementDocument>();
    ASSERT_TRUE(document->importSoundFile(pathOf("Bass.wav")));
    // Makes sure that the analysis was read with the exchanged count. Had the sound been analysed
    // anew, the song would keep the true count, and the rest would prove nothing.
    ASSERT_EQ(getSourceWave()->getSampleCount(), count - samplesOfHeader);
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    move("Bass.wav", "Bass (conflicted copy).wav");
    document = ZKNew<SXArrangementDocument>();
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    closeSong();
    EXPECT_THAT(open("Song.sar", useFormerSound), ElementsAre(HasSubstr("\"Bass (conflicted copy).wav\"")));
    EXPECT_EQ(countNotes(document), 2);
}

// It was detected anew for one of two songs that were open. A longer one with its name lies beside them.
TEST_F(SXMissingSoundsTest, AreNoNamesakesAlsoWhereAnotherSongHasTakenNewNotes) {
    // Where the sound is as long as before, the first button keeps the notes and the second one
    // detects anew. Where its length has changed, the first one detects anew.
    constexpr auto redetect = static_cast<Button>(1);
    std::filesystem::create_directory(folder / "His");
    ASSERT_TRUE(document->importSoundFile(writeMelody("His/Bass.wav")));
    for (const char* song : {"Song.sar", "Other.sar"})
        ASSERT_TRUE(document->writeToFile(pathOf(song)));
    // Other.sar stays open while Song.sar has the sound detected anew. Both share it, so the notes
    // in Other.sar are still the former ones when it is saved below.
    ZKRef<SXArrangementDocument> other = document;
    writeMelody("His/Bass.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 2, 53}});
    open("Song.sar", redetect);
    ASSERT_TRUE(other->writeToFile(pathOf("Other.sar")));
    other->closeDocument();
    other = nullptr;
    closeSong();
    std::filesystem::remove_all(folder / "His");
    document = ZKNew<SXArrangementDocument>();
    // Has the name that the song looks for, but lasts 3.5 s in its tones where the others last 2
    // s. It must not be taken for the lost one, so the song has to ask.
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav", ZKSoundFileWAVE, {{0, 1.5, 40}, {1.5, 3.5, 45}})));
    closeSong();
    EXPECT_THAT(open("Other.sar", Drop), ElementsAre("Cannot locate sound file Bass.wav."));
}

// The reading begins anew behind each question.
TEST_F(SXMissingSoundsTest, AreAskedForBesideThoseWhoseAnalysesAreMissing) {
    for (const char* name : {"Lead.wav", "Bass.wav"})
        ASSERT_TRUE(document->importSoundFile(writeMelody(name)));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    // Lead.wav lacks only its analysis, and Bass.wav can't be found at all. The one is reported
    // through answer(), and the other is asked for through the services.
    std::filesystem::remove(folder / "Lead.wav.sxd");
    move("Bass.wav", "Away.wav");
    answer("OK");
    EXPECT_THAT(open("Song.sar", Drop), ElementsAre("Cannot locate sound file Bass.wav."));
    // Exactly one message, although the reading starts over after the question about Bass.wav and
    // passes Lead.wav again.
    EXPECT_THAT(takeQuestions(), ElementsAre(StartsWith("The SXD file of Lead.wav was not found.")));
}

// As somebody delivers new stems, which he has sung anew.
TEST_F(SXMissingSoundsTest, MayHaveBeenReplacedWithoutAnAnalysis) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    const std::string former = folder.read("Bass.wav");
    // Opens the song after its sound has lost the analysis. A new one then fits the file whatever
    // it holds, so only the song can know that the recording was another.
    const auto openWithoutAnalysis = [&] {
        closeSong();
        std::filesystem::remove(folder / "Bass.wav.sxd");
        answer("OK"); // it is told
        return open("Song.sar", {0});
    };
    const auto question = StartsWith("Sound File Bass.wav has changed since this arrangement was saved.");
    EXPECT_THAT(openWithoutAnalysis(), Not(Contains(question)));
    // The new take has other keys but the same length. The next line makes sure that the files are
    // equally large, so size can't be what gives the change away.
    writeMelody("Bass.wav", ZKSoundFileWAVE, {{0, 0.5, 50}, {0.5, 1, 53}, {1, 1.5, 55}, {1.5, 2, 53}});
    ASSERT_EQ(folder.read("Bass.wav").size(), former.size());
    EXPECT_THAT(openWithoutAnalysis(), Contains(question));
}

// The user was asked while the first song was open, and has quit the program since.
TEST_F(SXMissingSoundsTest, MayHaveBeenSungAnewAndDetectedAnewForAnotherSong) {
    enum { KeepNotes, Redetect };
    const char* change = "Sound File Bass.wav has changed since this arrangement was saved.";
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    for (const char* song : {"Song.sar", "Other.sar"})
        ASSERT_TRUE(document->writeToFile(pathOf(song)));
    closeSong();
    writeMelody("Bass.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 2, 53}});
    // Puts the time of the file well behind that of the analysis. Both were written within
    // moments, and a disk with coarse times might show them as equal.
    std::filesystem::last_write_time(folder / "Bass.wav",
                                     std::filesystem::file_time_type::clock::now() + std::chrono::seconds(10));
    // Song.sar takes the new notes and writes the analysis. From then on, the sound and its
    // analysis agree, and the file tells nothing of a change.
    open("Song.sar", static_cast<Button>(Redetect));
    EXPECT_EQ(countNotes(document), 2);
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    // The question speaks of the song and no longer of the detection, since only Other.sar is
    // behind. With its notes kept, it still has four.
    EXPECT_THAT(open("Other.sar", static_cast<Button>(KeepNotes)), ElementsAre(StartsWith(change)));
    EXPECT_EQ(countNotes(document), 4);
}

TEST_F(SXMissingSoundsTest, MayHaveBeenSungAnewAndDetectedAnewWhileAnotherSongIsOpen) {
    // The second button has a different meaning in each of the two questions, but the same
    // position.
    enum { KeepNotes, Redetect, TakeNewNotes = Redetect };
    const char* change = "Sound File Bass.wav has changed since the notes of this arrangement were detected.";
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    for (const char* song : {"Song.sar", "Other.sar"})
        ASSERT_TRUE(document->writeToFile(pathOf(song)));
    // Keeps the second song open while the first one is opened again, so that the sound changes
    // below its notes.
    ZKRef<SXArrangementDocument> other = document;
    writeMelody("Bass.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 2, 53}});
    open("Song.sar", static_cast<Button>(Redetect));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    // Other.sar is saved after the sound was detected anew, but still holds the earlier notes.
    // Therefore the later question speaks of when its notes were detected and not of when it was
    // saved.
    ASSERT_TRUE(other->writeToFile(pathOf("Other.sar")));
    // Takes the reference out, closes the song, and lets it go at the end of the statement.
    // Otherwise closeSong() would find the sound still in the pool.
    std::exchange(other, nullptr)->closeDocument();
    closeSong();
    EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
    // The first answer isn't saved, so the question comes again for the second one. The song is
    // written only after the loop.
    for (const int32_t answer : {KeepNotes, TakeNewNotes}) {
        closeSong();
        EXPECT_THAT(open("Other.sar", static_cast<Button>(answer)), ElementsAre(StartsWith(change)));
        EXPECT_EQ(countNotes(document), answer == KeepNotes ? 4 : 2);
    }
    ASSERT_TRUE(document->writeToFile(pathOf("Other.sar")));
    closeSong();
    EXPECT_THAT(open("Other.sar", Cancel), IsEmpty()) << "the answer was saved";
}

// As another program repairs a long recording. Its checksum of some stretches stays the same.
TEST_F(SXMissingSoundsTest, MayHaveASingleNewNoteForWhichOtherSongsWereNotAsked) {
    enum { KeepNotes, Redetect, TakeNewNotes = Redetect };
    // Each note is followed by a silence that counts as a note, so nine notes and nine silences
    // come before it: index 2 * 9 = 18.
    constexpr int32_t newNote = 18; // behind nine others, and the silence of each
    // Writes the recording with another key in its one variable note. The captured time grows by
    // 10 s with each call, so each version is later than the last one even if both are written
    // within the same second.
    auto sing = [this, written = std::filesystem::file_time_type::clock::now()](double key) mutable {
        writeMonoSound(pathOf("Solo.wav"), renderSolo(key, 44100), 44100);
        std::filesystem::last_write_time(folder / "Solo.wav", written += std::chrono::seconds(10));
    };
    const auto isForNotes = ElementsAre(StartsWith("Sound File Solo.wav has changed since its notes were detected."));
    const auto isForSong = ElementsAre(StartsWith("Sound File Solo.wav has changed since this arrangement was saved."));
    const auto openAndClose = [this](const std::string& song, std::initializer_list<int32_t> answers) {
        const std::vector<std::string> questions = open(song, answers);
        closeSong();
        return questions;
    };
    sing(60);
    ASSERT_TRUE(document->importSoundFile(pathOf("Solo.wav")));
    // Raises this note from key 60 to 62. The shift of 200 cents is what tells kept notes from new
    // ones further below.
    getNote(document, newNote)->setPitch(6200, true, nullptr);
    for (const char* song : {"Song.sar", "Other.sar"})
        ASSERT_TRUE(document->writeToFile(pathOf(song)));
    closeSong();
    // The same samples with a later time. Only the contents may count, or a file that was merely
    // copied would bring up a question.
    sing(60);
    EXPECT_THAT(openAndClose("Song.sar", {}), IsEmpty()) << "it is the same";
    sing(67);
    EXPECT_THAT(openAndClose("Song.sar", {KeepNotes}), isForNotes);
    for (const char* song : {"Song.sar", "Other.sar"})
        EXPECT_THAT(openAndClose(song, {}), IsEmpty()) << "the notes are the same";

    sing(72);
    EXPECT_THAT(openAndClose("Song.sar", {Redetect}), isForNotes);
    // Hides the checksum of the whole sound from the reader by changing the case of three letters.
    // The length of the name stays, so the lengths in the archive are still right.
    std::string earlier = folder.read("Song.sar");
    earlier.replace(earlier.find("all samples"), 3, "ALL");
    folder.write("Earlier.sar", earlier);
    EXPECT_THAT(openAndClose("Earlier.sar", {}), IsEmpty()) << "earlier versions kept only the checksum of stretches";
    EXPECT_THAT(openAndClose("Song.sar", {KeepNotes}), isForSong) << "nobody has saved the new notes";
    for (const int32_t answer : {KeepNotes, TakeNewNotes}) {
        EXPECT_THAT(open("Other.sar", {answer}), isForSong);
        // The sound now has key 72. Kept notes still carry the shift of 200 cents, which makes
        // 7400, and new ones are heard as they are, at 7200.
        EXPECT_NEAR(getNote(document, newNote)->getPitch(), answer == KeepNotes ? 7400 : 7200, 20);
        if (answer == KeepNotes)
            closeSong();
    }
    ASSERT_TRUE(document->writeToFile(pathOf("Other.sar")));
    closeSong();
    EXPECT_THAT(openAndClose("Other.sar", {}), IsEmpty()) << "the answer was saved";
}

TEST_F(SXMissingSoundsTest, MayBeReasonsNotToOpenASong) {
    // The sound has become longer, so its notes can't simply stay, and the second button gives up
    // opening the song.
    constexpr int32_t dontOpen = 1;
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    writeMelody("Bass.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 3, 53}});
    services.answers = {dontOpen};
    document = ZKNew<SXArrangementDocument>();
    EXPECT_FALSE(document->readFromFile(pathOf("Song.sar")));
    EXPECT_THAT(services.questions, SizeIs(1));
    // The refusal came from the user. A further message that the song can't be opened would only
    // tell what is known.
    EXPECT_THAT(takeQuestions(), IsEmpty()) << "the user knows why";
}

TEST_F(SXMissingSoundsTest, MayHaveBecomeLongerInSeveralFoldersUnderTheSameName) {
    const std::vector<std::string> sounds = {"A/01.wav", "B/01.wav"};
    for (const std::string& sound : sounds) {
        std::filesystem::create_directories(folder / sound.substr(0, 1));
        ASSERT_TRUE(document->importSoundFile(writeMelody(sound)));
    }
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    for (const std::string& sound : sounds)
        writeMelody(sound, ZKSoundFileWAVE, {{0, 1, 50}, {1, 3, 53}});
    constexpr int32_t redetect = 0;
    constexpr int32_t takeNewNotes = 1;
    const char* detection = "Sound File 01.wav has changed since its notes were detected.";
    const char* change = "Sound File 01.wav has changed since this arrangement was saved.";
    // Both sounds have the same name and are told apart by their folders. All analyses are settled
    // first, and only then is the song asked about its notes, so the four answers come in this
    // order.
    EXPECT_THAT(open("Song.sar", {redetect, redetect, takeNewNotes, takeNewNotes}),
                ElementsAre(detection, detection, StartsWith(change), StartsWith(change)));
    EXPECT_EQ(document->getArrangement()->getNumberOfTracksWithNotes(), 2);
    for (SXMelody* melody : ZKEach<SXMelody>(document->getArrangement()->getMelodiesWithNotes()))
        EXPECT_EQ(melody->getMelodyNotes()->getCount(), 2);
}

// A note that was moved by itself belongs to the sound that is gone.
TEST_F(SXMissingSoundsTest, AreHeardWhereTheirFormerVersionsWere) {
    constexpr auto redetect = static_cast<Button>(1);
    const auto getTimes = [this] {
        std::vector<double> times;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(getFirstMelody(document)->getMelodyNotes()))
            times.insert(times.end(), {note->getStartTime(), note->getEndTime()});
        return times;
    };
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    // The song is played at 1.25 times its tempo, so the end of the sound at 2.1 s comes at 2.1 /
    // 1.25 = 1.68 s. The new version must be fitted into these times.
    document->getArrangement()->setPlayTempo(1.25);
    document->getArrangement()->applyGlobalChangesToNotes(false);
    const std::vector<double> times = getTimes();
    ASSERT_NEAR(times.back(), 2.1 / 1.25, 0.01);
    // The shift is made after the expected times were taken, and so isn't part of them: the new
    // note must stand where the old one was before it was moved by hand.
    ASSERT_TRUE(getThirdNote(document)->shiftTimeAnchorPlayTime(0.1));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    writeMelody("Lead.wav", ZKSoundFileWAVE, {{0, 0.5, 62}, {0.5, 1, 65}, {1, 1.5, 69}, {1.5, 2, 74}});
    EXPECT_THAT(open("Song.sar", redetect),
                ElementsAre(StartsWith("Sound File Lead.wav has changed since its notes were detected.")));
    EXPECT_THAT(getTimes(), Pointwise(DoubleNear(0.01), times));
}

// As who exports all phrases once more, when the song has got another tempo.
TEST_F(SXMissingSoundsTest, ArePlayedAsTheyAreOnceTheyWereMadeAtTheTempoOfTheSong) {
    for (const double speed : {1.08, 0.9}) {
        SCOPED_TRACE(speed);
        // Writes four beats at a tempo that is given as a factor. At 1.08 a beat lasts 0.5 / 1.08,
        // about 0.463 s, and the whole loop about 1.85 s.
        const auto writeLoop = [&](double tempo) {
            const double beat = 0.5 / tempo;
            writeMelody("Lead.wav", ZKSoundFileWAVE,
                        {{0, beat, 60}, {beat, 2 * beat, 64}, {2 * beat, 3 * beat, 67}, {3 * beat, 3.8 * beat, 72}},
                        4 * beat);
        };
        const auto getTimes = [this] {
            std::vector<double> times;
            for (SXMelodyNote* note : ZKEach<SXMelodyNote>(getFirstMelody(document)->getMelodyNotes()))
                times.push_back(note->getStartTime());
            times.push_back(getFirstMelody(document)->getLastNoteEndTime());
            return times;
        };
        document = ZKNew<SXArrangementDocument>();
        writeLoop(1);
        ASSERT_TRUE(document->importSoundFile(pathOf("Lead.wav")));
        // Puts the loop a second time behind the first one, from 2 s to 4 s. So the new version
        // has to fit in two places.
        getFirstMelody(document)->insertSoundFile({.path = pathOf("Lead.wav"), .playTime = 2, .length = 2});
        document->getArrangement()->setPlayTempo(static_cast<float>(speed));
        document->getArrangement()->applyGlobalChangesToNotes(false);
        const std::vector<double> times = getTimes();
        // The two loops last 4 s at the original speed, hence about 3.70 s at 1.08 and 4.44 s at
        // 0.9.
        ASSERT_NEAR(times.back(), 4 / speed, 0.01);
        ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        closeSong();
        // The new file already has the tempo of the song. If it were stretched as its former
        // version was, the end would lie at 4 / 1.08 / 1.08, about 3.43 s, in place of 3.70 s.
        writeLoop(speed);
        openWithNewNotes("Song.sar");
        EXPECT_THAT(getTimes(), Pointwise(DoubleNear(0.02), times));
        closeSong();
        std::filesystem::remove(folder / "Lead.wav.sxd");
    }
}

TEST_F(SXMissingSoundsTest, StayInTheKeyOfASongThatWasTransposed) {
    constexpr auto redetect = static_cast<Button>(1);
    const auto getPitches = [this] {
        std::vector<float> pitches;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(getFirstMelody(document)->getMelodyNotes()))
            pitches.push_back(note->getPitch());
        return pitches;
    };
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    std::vector<float> pitches = getPitches();
    // Transposing is set as a ratio of frequencies: 200 cents are 2 to the power of 200 / 1200,
    // about 1.122.
    document->getArrangement()->_setArrPitch(std::exp2(200 / 1200.0F));
    document->getArrangement()->applyGlobalChangesToNotes(false);
    SXWaveSegment* beginning = getThirdNote(document)->getWaveSegment();
    // Splits the sound in two pieces, so that each of them has to keep the transposition when its
    // notes are taken anew.
    beginning->splitAtNotes(beginning->getNotesInSourceRange(1.1, 2), false);
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    writeMelody("Lead.wav", ZKSoundFileWAVE, {{0, 0.5, 61}, {0.5, 1, 65}, {1, 1.5, 68}, {1.5, 2, 73}});
    EXPECT_THAT(open("Song.sar", redetect),
                ElementsAre(StartsWith("Sound File Lead.wav has changed since its notes were detected.")));
    // The pitches were noted before the song was transposed. To them come 200 cents of the song
    // and 100 of the new recording, whose tones lie at 61, 65, 68 and 73 in place of 60, 64, 67
    // and 72.
    for (float& pitch : pitches)
        pitch += 300; // by which the new sound is higher, and the song
    EXPECT_THAT(getPitches(), Pointwise(FloatNear(5), pitches));
}

TEST_F(SXMissingSoundsTest, StayOnTheBeatsOfASongThatChangesItsTempo) {
    const auto makeTones = [](int32_t count) {
        std::vector<SampleTone> tones;
        for (int32_t index = 0; index < count; ++index)
            tones.push_back({0.5 * index, 0.5 * index + 0.5, 60.0 + 4 * (index % 3)});
        return tones;
    };
    const auto getTimes = [this] {
        std::vector<double> times;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(getFirstMelody(document)->getMelodyNotes()))
            times.push_back(note->getTimeAnchorPlayTime());
        return times;
    };
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav", ZKSoundFileWAVE, makeTones(10))));
    SXTimeTrack* timeTrack = document->getArrangement()->getTimeTrack();
    // Asks for the bar line next to 2.5 s, so that the change of tempo falls on a line that
    // exists, in the middle of the ten notes.
    const double thirdBar = timeTrack->getNearestBarTime(2.5);
    timeTrack->toggleBarPositionAtTime(false, thirdBar);
    // Looks 0.1 s behind the line, so that rounding can't return the bar position before it.
    SXBarTimeDefinition* barPosition = timeTrack->getBarPositionForTime(thirdBar + 0.1);
    // From the third bar on, the song is slower by 1.5, so notes that were 0.5 s apart are now
    // 0.75 s apart. The check of the last two notes makes sure that the change has reached them.
    timeTrack->setTempoOfBarPosition(barPosition, barPosition->getTempo() / 1.5, true);
    getFirstMelody(document)->updateNoteTimesFromTimeTrack(nullptr);
    std::vector<double> times = getTimes();
    ASSERT_EQ(times.size(), 10U);
    ASSERT_NEAR(times[9] - times[8], 0.75, 0.01);
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    writeMelody("Lead.wav", ZKSoundFileWAVE, makeTones(14));
    openWithNewNotes("Song.sar");
    // The new version has four more notes than the ten before. They lie in the slower part, so
    // each must follow the last one by 0.75 s and not by the 0.5 s of the file.
    for (int32_t index = 10; index < 14; ++index)
        times.push_back(times.back() + 0.75);
    EXPECT_THAT(getTimes(), Pointwise(DoubleNear(0.02), times));
}

TEST_F(SXMissingSoundsTest, AreHeardToTheirNewEndWhereTheOldOneWas) {
    for (const bool isCut : {false, true}) {
        SCOPED_TRACE(isCut);
        document = ZKNew<SXArrangementDocument>();
        ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
        SXMelody* melody = getFirstMelody(document);
        // Moving the end by 0 leaves the sound to be heard to its natural end. Moving it by -0.3 s
        // is a cut that the user has made.
        const double shortening = isCut ? -0.3 : 0;
        ASSERT_TRUE(melody->moveSegmentEnd(melody->getMelodyNotes()->getLastObject<SXMelodyNote>(), shortening));
        const double end = melody->getLastNoteEndTime();
        ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        closeSong();
        writeMelody("Lead.wav", ZKSoundFileWAVE,
                    {{0, 0.5, 60}, {0.5, 1, 64}, {1, 1.5, 67}, {1.5, 2, 72}, {2, 2.5, 60}, {2.5, 3, 64}});
        openWithNewNotes("Song.sar");
        // An end that was cut stays where it was. An end that was that of the file goes along with
        // the new file, whose tones last until 3 s and which ends 0.1 s later.
        EXPECT_NEAR(getFirstMelody(document)->getLastNoteEndTime(), isCut ? end : 3.1, 0.01);
        closeSong();
        std::filesystem::remove(folder / "Lead.wav.sxd");
    }
}

TEST_F(SXMissingSoundsTest, AreSilentWhereTheirNewVersionsHaveEnded) {
    for (const bool isBeginningUsed : {true, false}) {
        SCOPED_TRACE(isBeginningUsed);
        document = ZKNew<SXArrangementDocument>();
        ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
        SXWaveSegment* beginning = getThirdNote(document)->getWaveSegment();
        // Splits off the notes behind 1.1 s in the sound and moves them away. In the second round
        // the beginning is removed as well, so that only this later piece is left.
        SXWaveSegment* end = beginning->splitAtNotes(beginning->getNotesInSourceRange(1.1, 2), false);
        end->shiftInPlayTime(SXQuantaPerQuarterNote, 4);
        if (!isBeginningUsed)
            beginning->removeFromMelody();
        ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        closeSong();
        // The new version ends at 0.9 + 0.1 = 1 s, before the second piece begins. There is
        // nothing left to play in that piece, and it must go.
        writeMelody("Lead.wav", ZKSoundFileWAVE, {{0, 0.5, 60}, {0.5, 0.9, 64}});
        openWithNewNotes("Song.sar");
        // The flag is compared as a number: one track with notes as long as the beginning is used,
        // and none otherwise.
        EXPECT_EQ(document->getArrangement()->getNumberOfTracksWithNotes(), isBeginningUsed);
        if (isBeginningUsed) {
            EXPECT_NEAR(getFirstMelody(document)->getLastNoteEndTime(), 1, 0.01);
        }
        closeSong();
        std::filesystem::remove(folder / "Lead.wav.sxd");
    }
}

// The song that is open knows it by another path.
TEST_F(SXMissingSoundsTest, MayHaveBecomeLongerThanASongKnowsThatALinkLeadsToThem) {
    constexpr auto takeNewNotes = static_cast<Button>(1);
    // The link leads back to the folder that holds it, so Music/Bass.wav and Bass.wav are one file
    // with two paths. The song knows the first, and the document below opens the second.
    std::filesystem::create_directory_symlink(folder.path(), folder / "Music");
    writeMelody("Bass.wav");
    ASSERT_TRUE(document->importSoundFile(pathOf("Music/Bass.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    // Without it, the document below analyses the longer sound from the start and is not asked
    // anything itself.
    std::filesystem::remove(folder / "Bass.wav.sxd");
    const ZKRef<SXArrangementDocument> other = ZKNew<SXArrangementDocument>();
    ASSERT_TRUE(other->importSoundFile(writeMelody("Bass.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 3, 53}})));
    EXPECT_THAT(open("Song.sar", takeNewNotes),
                ElementsAre(StartsWith("Sound File Bass.wav has changed since this arrangement was saved.")));
    // The open sound must be recognised behind the link. Then the user is asked about the change
    // of the song only, and the two new notes replace the four former ones.
    EXPECT_EQ(countNotes(document), 2);
    other->closeDocument();
}

TEST_F(SXMissingSoundsTest, MayHaveBeenWrittenAnewWhileAnotherSongIsOpen) {
    enum { KeepNotes, Redetect };
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    const ZKRef<SXArrangementDocument> first = document;
    for (const int32_t answer : {KeepNotes, Redetect}) {
        // One tone of half a second, with another key in each round. After the first answer the
        // former notes are kept for the file with key 50, so the second round needs a different
        // file to be asked again.
        writeMelody("Bass.wav", ZKSoundFileWAVE, {{0, 0.5, answer == KeepNotes ? 50.0 : 53.0}});
        EXPECT_THAT(open("Song.sar", static_cast<Button>(answer)),
                    ElementsAre(StartsWith("Sound File Bass.wav has changed since its notes were detected.")));
        EXPECT_EQ(countNotes(document), answer == KeepNotes ? 4 : 1);
        document->closeDocument();
    }
    // The first one goes on with what it has.
    EXPECT_EQ(countNotes(first), 4);
    // Song time 1.5 s lies well behind the end of the new file, which has only one tone of 0.5 s.
    // The song must get along with that, as its own sound still reaches to 2 s.
    first->getArrangement()->syncPlaySegments(ZKAudioTimeStamp::createWithSongTime(1.5));
    first->getArrangement()->syncPlaySegments(nullptr);
    EXPECT_TRUE(first->writeToFile(pathOf("Song.sar")));
    first->closeDocument();
}

// As a copy that another program has made. Then its notes are the same, with all that was corrected by hand.
TEST_F(SXMissingSoundsTest, MayHaveGotAnotherSampleRate) {
    constexpr auto keepNotes = static_cast<Button>(0);
    // Renders the same tones for each rate, so that only the samples differ, and not what is
    // heard.
    const auto writeLead = [this](double sampleRate) {
        const SampleTone tones[] = {{0, 0.5, 60}, {0.5, 1, 64}, {1, 1.5, 67}, {1.5, 2, 72}};
        writeMonoSound(pathOf("Lead.wav"), renderTones(tones, 2.1, sampleRate), sampleRate);
    };
    writeLead(44100);
    ASSERT_TRUE(document->importSoundFile(pathOf("Lead.wav")));
    correctByAnOctave(document);
    for (const char* song : {"Song.sar", "Other.sar"})
        ASSERT_TRUE(document->writeToFile(pathOf(song)));
    const std::string before = notes();
    const float center = getCenter(document);
    // Checks that the analysis was carried over to the new rate and not only left in place: the
    // tables are read at the frame that belongs to a time within the third note.
    const auto checkNotes = [&](double sampleRate) {
        constexpr double timeInNote = 1.25;
        SXSourceWave* wave = getSourceWave();
        const auto frame = static_cast<size_t>(wave->getFrameForTime(timeInNote));
        EXPECT_EQ(notes(), before);
        EXPECT_EQ(wave->getSampleRate(), sampleRate);
        EXPECT_NEAR(wave->getPitchTable()->at(frame), center, 20);
        // Periods are counted in samples, so they have to grow with the rate: 100 samples at 44100
        // Hz become about 108.8 at 48000 Hz. Divided into the rate, both must give the corrected
        // pitch.
        EXPECT_NEAR(SXParameters::getCentsForFrequency(sampleRate / wave->getPeriodTable()->at(frame)), center, 20);
        // Makes the note take its pitch from the tables again. If the correction by hand had
        // stayed only in the note and not in the analysis, the center would jump here.
        getThirdNote(document)->followAnalysedPitch();
        EXPECT_NEAR(getCenter(document), center, 0.1);
    };
    // The rates go up, up again, and back to the first one. Each differs from the one before it,
    // so each opening has a reason to ask.
    for (const bool isOpen : {false, true})
        for (const double sampleRate : {48000.0, 96000.0, 44100.0}) {
            SCOPED_TRACE(testing::Message() << isOpen << " " << sampleRate);
            // In the later rounds, the song that is still open from the round before goes on while
            // the file changes. In the earlier ones it is closed first, as after a new start.
            ZKRef<SXArrangementDocument> first = isOpen ? document : nullptr;
            if (!isOpen)
                closeSong();
            writeLead(sampleRate);
            EXPECT_THAT(open("Song.sar", keepNotes),
                        ElementsAre(StartsWith("Sound File Lead.wav has changed since its notes were detected.")));
            checkNotes(sampleRate);
            if (first)
                first->closeDocument();
            first = nullptr;
            closeSong();
            // The answer was given for the sound and not for one song, so a second song with the
            // same notes opens without a question.
            EXPECT_THAT(open("Other.sar", keepNotes), IsEmpty()) << "it was answered";
            checkNotes(sampleRate);
        }
}

// They may be those of somebody else, whose new recording is still on its way to this machine.
TEST_F(SXMissingSoundsTest, LeaveCorrectedNotesBesideThoseThatAreDetectedAnew) {
    constexpr auto redetect = static_cast<Button>(1);
    for (const bool isCorrected : {false, true}) {
        document = ZKNew<SXArrangementDocument>();
        ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
        if (isCorrected)
            correctByAnOctave(document);
        ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        closeSong();
        const std::string analysis = folder.read("Bass.wav.sxd");
        writeMelody("Bass.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 2, 53}});
        EXPECT_THAT(open("Song.sar", redetect), SizeIs(1));
        closeSong();
        // A copy of the former analysis is worth its place only if somebody has corrected it. What
        // was merely detected can be detected again.
        EXPECT_EQ(std::filesystem::exists(folder / "Bass.wav (former).sxd"), isCorrected);
        EXPECT_TRUE(!isCorrected || folder.read("Bass.wav (former).sxd") == analysis);
        // The next round begins with the original tones again and needs an analysis that fits
        // them.
        std::filesystem::remove(folder / "Bass.wav.sxd");
    }
}

// Somebody else has kept the notes for a recording of his, and a program that keeps folders alike has brought them
// back.
TEST_F(SXMissingSoundsTest, HaveNotChangedForASongWhoseNotesWereOnlyKeptForOthers) {
    constexpr int32_t keepNotes = 0;
    const auto isQuestion = ElementsAre(StartsWith("Sound File Bass.wav has changed since its notes were detected."));
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    correctByAnOctave(document);
    for (const char* song : {"Song.sar", "Other.sar"})
        ASSERT_TRUE(document->writeToFile(pathOf(song)));
    const std::string before = notes();
    closeSong();
    const std::string recording = folder.read("Bass.wav");
    const auto written = std::filesystem::last_write_time(folder / "Bass.wav");
    // Brings back the recording with its bytes and also its time. Both matter: further below the
    // same bytes with another time do bring up a question.
    const auto bringBack = [&] {
        folder.write("Bass.wav", recording);
        std::filesystem::last_write_time(folder / "Bass.wav", written);
    };
    writeMelody("Bass.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 2, 53}});
    EXPECT_THAT(open("Song.sar", {keepNotes}), isQuestion);
    closeSong();
    bringBack();
    // Opened twice, since the first opening might settle something that would come up only in the
    // second one.
    for (int32_t time = 0; time < 2; ++time) {
        EXPECT_THAT(open("Song.sar", {}), IsEmpty());
        EXPECT_EQ(notes(), before);
        EXPECT_FALSE(getSourceWave()->hasOtherSoundFile()) << "or an export would ask";
        EXPECT_FALSE(document->isDocumentEdited());
        closeSong();
    }

    // The bytes are the same, but the time is an hour later. So the recording counts as perhaps
    // changed, and the user is asked.
    std::filesystem::last_write_time(folder / "Bass.wav", written + std::chrono::hours(1));
    EXPECT_THAT(open("Song.sar", {keepNotes}), isQuestion) << "a single note may be new";
    closeSong();
    writeMelody("Bass.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 2, 53}});
    EXPECT_THAT(open("Song.sar", {keepNotes}), isQuestion);
    // This correction is made while the other recording is in place. When the first one comes
    // back, the analysis holds something that wasn't meant for it.
    correctByAnOctave(document, 1);
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    bringBack();
    for (const char* song : {"Song.sar", "Other.sar"}) {
        // Keeps the analysis as it is before the question and puts it back behind it. Otherwise
        // the answer given for the first song might be found in it, and the second one would not
        // be asked.
        const std::string analysis = folder.read("Bass.wav.sxd");
        EXPECT_THAT(open(song, {keepNotes}), isQuestion) << "the notes were corrected for the other one";
        closeSong();
        folder.write("Bass.wav.sxd", analysis);
    }
}

// Two people have corrected one recording, and each keeps his notes.
TEST_F(SXMissingSoundsTest, KeepTheNotesOfASongThatWasSavedWhileTheyWereAway) {
    constexpr int32_t keepTheirs = 0;
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    const std::string former = folder.read("Bass.wav.sxd");
    // Two notes are corrected, and both of them twice. Each correction writes the file, so this
    // version has been saved more often than the one that the song will work with.
    for (const int32_t note : {0, 1, 0, 1})
        correctByAnOctave(document, note);
    const std::string theirs = folder.read("Bass.wav.sxd");
    closeSong();
    // Puts back the analysis as it was before these corrections, and opens the song with it.
    // Theirs returns to the disk only behind its back, as when somebody else saves meanwhile.
    folder.write("Bass.wav.sxd", former);
    open("Song.sar", Cancel);
    folder.write("Bass.wav.sxd", theirs);
    correctByAnOctave(document);
    const float center = getCenter(document);
    // Keeps the file of the others. The corrections made here are therefore known to the song
    // alone.
    services.answers = {keepTheirs};
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_THAT(services.questions, ElementsAre(HasSubstr("has been saved by somebody else")));
    // The song is saved while neither the sound nor its analysis can be found. It must go on
    // carrying its own notes instead of dropping them because there is nothing to compare them
    // with.
    move("Bass.wav", "Away.wav");
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    move("Away.wav", "Bass.wav");
    open("Song.sar", Cancel);
    EXPECT_NEAR(getCenter(document), center, 0.1);
}

// What earlier versions wrote tells nothing of the sound. Loops of two bars last as long as one another.
TEST_F(SXMissingSoundsTest, MayBeOthersAtAnotherSampleRateBesideAnEarlierAnalysis) {
    constexpr auto redetect = static_cast<Button>(1);
    // Writes 2 s at the given rate. Both loops have this length, so length in seconds gives no
    // hint that they are different sounds.
    const auto writeLoop = [this](double sampleRate, const std::vector<SampleTone>& tones) {
        writeMonoSound(pathOf("Loop.wav"), renderTones(tones, 2, sampleRate), sampleRate);
    };
    writeLoop(44100, {{0, 0.5, 60}, {0.5, 1, 64}, {1, 1.5, 67}, {1.5, 2, 72}});
    ASSERT_TRUE(document->importSoundFile(pathOf("Loop.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    std::string analysis = folder.read("Loop.wav.sxd");
    // Spoils the names of the two checksum chunks, so that a reader doesn't know them. Only one
    // letter is exchanged, and the lengths in the file stay right.
    for (const char* chunk : {"CSUM", "FSUM"})
        analysis.replace(analysis.find(chunk), 1, "X");
    folder.write("Loop.wav.sxd", analysis);
    writeLoop(48000, {{0, 1, 50}, {1, 2, 53}});
    EXPECT_THAT(open("Song.sar", redetect), SizeIs(1));
    // Two notes are those of the new loop. Carrying the former four over to the new rate would
    // have been wrong, as nothing proves that it is the same sound.
    EXPECT_EQ(countNotes(document), 2);
}

/// Bob and Ann have recorded under one name, and a program that keeps their folders alike has renamed his song and his
/// sound. His analysis lies beside her sound, which has none yet, and as it was before he corrected it under a third
/// name.
class SXConflictingSoundsTest : public SXMissingSoundsTest {
protected:
    // The buttons of the question for a sound that is as long as before.
    enum AnswerForOtherAnalysis { KeepNotes, Redetect };

    static constexpr const char* renamedSound = "Track 2_1 (Bob's conflicted copy).wav";
    const std::filesystem::path sounds = folder / "Duo.sar Audio";

    // Builds the folder step by step, and the order matters. Bob's song is made and its files are
    // put away under other names before Ann's song is made under the first name. His analysis
    // comes back last and replaces hers. The length of her sound decides whether the two can be
    // told apart by it.
    void makeSongs(double endOfHerSound) {
        std::filesystem::remove_all(sounds);
        std::filesystem::create_directory(sounds);
        makeSong({{0, 0.5, 50}, {0.5, 1, 53}, {1, 2, 55}});
        notesOfBob = notes();
        centerOfBob = getCenter(document);
        closeSong();
        std::filesystem::rename(folder / "Duo.sar", folder / "Bob's.sar");
        std::filesystem::rename(sounds / "Track 2_1.wav", sounds / renamedSound);
        // His analysis waits outside the audio folder. If it stayed beside the sound, her
        // recording would be imported with it.
        std::filesystem::rename(sounds / "Track 2_1.wav.sxd", folder / "Bob's.sxd");
        makeSong({{0, 0.5, 62}, {0.5, 1, 60}, {1, endOfHerSound, 57}});
        closeSong();
        // The renaming replaces the analysis that was made with her song, so her sound now lies
        // beside the notes of his.
        std::filesystem::rename(folder / "Bob's.sxd", sounds / "Track 2_1.wav.sxd");
    }
    /// She opens hers, and is asked.
    void openSongOfAnn(int32_t answer) {
        EXPECT_THAT(open("Duo.sar", {answer}),
                    ElementsAre(StartsWith("Sound File Track 2_1.wav has changed since its notes were detected.")));
        closeSong();
    }
    /// Those in the folder.
    int32_t countAnalyses() const {
        return static_cast<int32_t>(std::ranges::count_if(std::filesystem::directory_iterator(sounds), [](auto& entry) {
            return entry.path().extension() == ".sxd";
        }));
    }

    std::string notesOfBob;
    float centerOfBob = 0;

private:
    void makeSong(const std::vector<SampleTone>& tones) {
        document = ZKNew<SXArrangementDocument>();
        ASSERT_TRUE(document->importSoundFile(writeMelody("Duo.sar Audio/Track 2_1.wav", ZKSoundFileWAVE, tones)));
        // Keeps a copy of the analysis from before the correction. It exists already when the
        // second song is made and is then left alone, so it is the one of Bob's recording.
        std::filesystem::copy_file(sounds / "Track 2_1.wav.sxd", sounds / "Track 2_1.wav (Monday).sxd",
                                   std::filesystem::copy_options::skip_existing);
        correctByAnOctave(document);
        ASSERT_TRUE(document->writeToFile(pathOf("Duo.sar")));
    }
};

TEST_F(SXConflictingSoundsTest, KeepTheCorrectionsOfTheOneThatWasRenamed) {
    constexpr auto useFormerSound = static_cast<Button>(2);
    // Where the lengths differ, detecting anew is the first button and not the second.
    constexpr int32_t redetectOtherLength = 0;
    for (const double endOfHerSound : {2, 3}) {
        SCOPED_TRACE(endOfHerSound);
        makeSongs(endOfHerSound);
        openSongOfAnn(endOfHerSound == 2 ? Redetect : redetectOtherLength);
        // The uncorrected analysis becomes the newest file of the folder. If the latest one were
        // chosen for his sound, his correction would be lost.
        std::filesystem::last_write_time(sounds / "Track 2_1.wav (Monday).sxd", // which nobody has corrected
                                         std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
        EXPECT_THAT(open("Bob's.sar", useFormerSound), ElementsAre(HasSubstr(renamedSound)));
        EXPECT_EQ(notes(), notesOfBob);
        // The notes alone would look right, as the song keeps them. Following the analysed pitch
        // shows whether his corrected analysis was found, too.
        getThirdNote(document)->followAnalysedPitch();
        EXPECT_NEAR(getCenter(document), centerOfBob, 0.1) << "he had corrected it";
        closeSong();
    }
}

// The program brings it again and again. With "Keep Notes", all corrections go on in the present one.
TEST_F(SXConflictingSoundsTest, HaveOneCopyOfTheSameAnalysis) {
    makeSongs(2);
    const std::string analysis = folder.read("Duo.sar Audio/Track 2_1.wav.sxd");
    const int32_t formerCount = countAnalyses();
    // The same foreign analysis is put in place three times. Keeping the notes makes no copy, the
    // first detection makes one, and the second finds that this very copy exists and adds no
    // other.
    for (const int32_t answer : {KeepNotes, Redetect, Redetect}) {
        folder.write("Duo.sar Audio/Track 2_1.wav.sxd", analysis);
        openSongOfAnn(answer);
        EXPECT_EQ(countAnalyses(), formerCount + (answer == Redetect ? 1 : 0));
        EXPECT_TRUE(answer != Redetect || folder.read("Duo.sar Audio/Track 2_1.wav (former).sxd") == analysis);
    }
}

// A wave editor has written them, again and again.
TEST_F(SXConflictingSoundsTest, LeaveOneAnalysisThatNobodyHasCorrected) {
    makeSongs(2);
    const std::string corrected = folder.read("Duo.sar Audio/Track 2_1.wav.sxd");
    openSongOfAnn(Redetect);
    // Counted once his corrected analysis has been set aside. The loop may add a single file to
    // this, however often the recording changes.
    const int32_t count = countAnalyses();
    // Each round writes another first key, so the sound no longer fits its analysis, and the
    // former one is replaced. As nobody has corrected these, they must not pile up.
    for (const double pitch : {50, 52, 55}) {
        writeMelody("Duo.sar Audio/Track 2_1.wav", ZKSoundFileWAVE, {{0, 0.5, pitch}, {0.5, 1, 60}, {1, 2, 57}});
        openSongOfAnn(Redetect);
        EXPECT_EQ(countAnalyses(), count + 1);
    }
    EXPECT_TRUE(folder.read("Duo.sar Audio/Track 2_1.wav (former).sxd") == corrected);
}

/// A song with a sound of a library.
class SXLibrarySoundsTest : public SXMissingSoundsTest {
protected:
    // Packs a sound and its analysis into an archive, opens it under the entry "Drums", and
    // imports the sound by its path in there. Songs of this fixture therefore refer to the library
    // and not to the Lead.wav that lies in the folder.
    SXLibrarySoundsTest() {
        writeLibrary("Drums", writeMelody("Lead.wav"));
        library->openForReading(pathOf("Drums"));
        ::pool()->resetArchiveEntry(library, "Drums"_zk);
        document->importSoundFile(library->getFilePathForPosixPath("/Lead.wav"_zk));
    }
    // The entry belongs to the shared pool and would outlive the test. An empty archive takes its
    // place.
    ~SXLibrarySoundsTest() override { ::pool()->resetArchiveEntry(ZKNew<ZKFileArchive>(), "Drums"_zk); }
    // Imports the sound into a document of its own first, since it is this import that leaves the
    // .sxd file which is packed along with it.
    void writeLibrary(const char* file, ZKFilePath* lead) const {
        const ZKRef<SXArrangementDocument> other = ZKNew<SXArrangementDocument>();
        other->importSoundFile(lead);
        other->closeDocument();
        const ZKRef<ZKFileArchive> writer = ZKNew<ZKFileArchive>();
        writer->openForWriting(pathOf(file));
        for (const char* name : {"Lead.wav", "Lead.wav.sxd"})
            writer->createFileData(ZKString::createWithFormat("/%s", name),
                                   ZKData::createWithContentsOfFile(pathOf(name)));
        writer->close();
    }

    const ZKRef<ZKFileArchive> library = ZKNew<ZKFileArchive>();
};

TEST_F(SXLibrarySoundsTest, AreAskedForWheneverASongIsOpened) {
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    // A library of the same name that holds nothing, as where another edition lacks the sound.
    const ZKRef<ZKFileArchive> emptyLibrary = ZKNew<ZKFileArchive>();
    emptyLibrary->openForWriting(pathOf("Empty"));
    ::pool()->resetArchiveEntry(emptyLibrary, "Drums"_zk);
    // The song is opened without its notes and closed unsaved. So the same question has to come
    // the second time.
    for (int32_t time = 0; time < 2; ++time) {
        services.answers = {1};
        document = ZKNew<SXArrangementDocument>();
        EXPECT_TRUE(document->readFromFile(pathOf("Song.sar")));
        EXPECT_THAT(std::exchange(services.questions, {}),
                    ElementsAre("File archive Drums does not provide /Lead.wav."));
        EXPECT_EQ(document->getArrangement()->getNumberOfTracksWithNotes(), 0);
        closeSong();
    }
}

TEST_F(SXLibrarySoundsTest, MayHaveChangedInANewEdition) {
    enum { KeepNotes, TakeNewNotes };
    for (const char* song : {"Song.sar", "Other.sar"})
        ASSERT_TRUE(document->writeToFile(pathOf(song)));
    const int32_t count = countNotes(document);
    closeSong();
    // The analysis in the folder stems from the first edition. The import for the new one must not
    // find it beside a sound that has changed.
    std::filesystem::remove(folder / "Lead.wav.sxd");
    const std::vector<SampleTone> tones = {{0, 1, 50}, {1, 2, 53}};
    writeLibrary("New", writeMelody("Lead.wav", ZKSoundFileWAVE, tones));
    // The new archive is written beside the old one and then takes its name. Writing straight into
    // Drums would change the file that the library still has open.
    std::filesystem::rename(folder / "New", folder / "Drums");
    for (const auto& [song, answer] : {std::pair{"Song.sar", KeepNotes}, {"Other.sar", TakeNewNotes}}) {
        // The new edition brings a sound and an analysis that agree with each other, so only the
        // song can tell that they aren't those it was saved with.
        EXPECT_THAT(open(song, static_cast<Button>(answer)),
                    ElementsAre(StartsWith("Sound File Lead.wav has changed since this arrangement was saved.")));
        EXPECT_EQ(countNotes(document), answer == KeepNotes ? count : 2);
        EXPECT_TRUE(document->isDocumentEdited());
        ASSERT_TRUE(document->writeToFile(pathOf(song)));
        closeSong();
        EXPECT_THAT(open(song, Cancel), IsEmpty()) << "the answer was saved";
        closeSong();
    }
}

// Nothing can be written into a library.
TEST_F(SXLibrarySoundsTest, KeepTheirNewAnalysisInTheSong) {
    getSourceWave()->changeMaterialMode(percussive);
    const std::string before = notes();
    // The second round saves a song that was itself opened with the analysis in it. So the
    // analysis must be passed on, and not only be written once when it is new.
    for (int32_t time = 0; time < 2; ++time) {
        ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        EXPECT_THAT(takeQuestions(), IsEmpty());
        closeSong();
        EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
        EXPECT_EQ(getMaterialMode(), percussive);
        EXPECT_EQ(notes(), before);
    }

    // The program may come to its end while it shows another song in the Tune Depot.
    ::pool()->lookIntoDocument([this] { EXPECT_TRUE(document->writeToFile(pathOf("Copy.sar"))); });
    // The copy was written while the program looked into a document. What only the song keeps must
    // be in such a file as well.
    closeSong();
    EXPECT_THAT(open("Copy.sar", Cancel), IsEmpty());
    EXPECT_EQ(getMaterialMode(), percussive);
}

// One song has corrected the sound, the other one plays it, too.
TEST_F(SXLibrarySoundsTest, SoundAlikeInWhateverOrderSongsAreOpened) {
    // Other.sar is saved before the change and so knows nothing of the percussive mode. Song.sar
    // is saved behind it and does.
    ASSERT_TRUE(document->writeToFile(pathOf("Other.sar")));
    getSourceWave()->changeMaterialMode(percussive);
    const int32_t saveCount = getSourceWave()->getSaveCount();
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    const std::string before = notes();
    closeSong();
    for (const bool isOtherFirst : {false, true}) {
        SCOPED_TRACE(isOtherFirst);
        // A newly opened library has no analysis from the rounds before, so what is heard can only
        // come from the songs.
        const ZKRef<ZKFileArchive> reopened = ZKNew<ZKFileArchive>(); // of which nobody has heard anything
        reopened->openForReading(pathOf("Drums"));
        ::pool()->resetArchiveEntry(reopened, "Drums"_zk);
        const ZKRef<SXArrangementDocument> other = ZKNew<SXArrangementDocument>();
        if (isOtherFirst) {
            EXPECT_TRUE(other->readFromFile(pathOf("Other.sar")));
        }
        EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
        if (!isOtherFirst) {
            EXPECT_TRUE(other->readFromFile(pathOf("Other.sar")));
        }
        // Both songs use one and the same wave. Whichever is opened first, the changed analysis
        // must win, and its count of savings must not grow by the mere opening.
        EXPECT_EQ(other->getArrangement()->getSourceWaves()->getFirstObject<SXSourceWave>(), getSourceWave());
        EXPECT_EQ(getMaterialMode(), percussive);
        EXPECT_EQ(getSourceWave()->getSaveCount(), saveCount);
        EXPECT_EQ(notes(), before);
        other->closeDocument();
        closeSong();
    }
}

// The first one that is opened has its way.
TEST_F(SXLibrarySoundsTest, HaveOnePitchInSongsThatHaveCorrectedThemDifferently) {
    // Registers the library as after a new start of the program. The result is needed only where a
    // sound is imported from it directly.
    const auto reopen = [&] {
        const ZKRef<ZKFileArchive> reopened = ZKNew<ZKFileArchive>(); // of which nobody has heard anything
        reopened->openForReading(pathOf("Drums"));
        ::pool()->resetArchiveEntry(reopened, "Drums"_zk);
        return reopened;
    };
    const float heard = getCenter(document);
    // The two songs change the same sound independently: this one its mode, which leaves the pitch
    // of the third note as it was heard, and the other one that pitch, by an octave.
    getSourceWave()->changeMaterialMode(1);
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    ZKRef<ZKFileArchive> archive = reopen();
    document = ZKNew<SXArrangementDocument>();
    document->importSoundFile(archive->getFilePathForPosixPath("/Lead.wav"_zk));
    correctByAnOctave(document);
    EXPECT_NEAR(getCenter(document), heard + 1200, 5);
    ASSERT_TRUE(document->writeToFile(pathOf("Other.sar")));
    closeSong();
    reopen();
    const ZKRef<SXArrangementDocument> first = ZKNew<SXArrangementDocument>();
    EXPECT_TRUE(first->readFromFile(pathOf("Song.sar")));
    EXPECT_THAT(open("Other.sar", Cancel), IsEmpty());
    // Song.sar was opened first, so its analysis holds for both. The octave of the second song
    // must not be heard, as one sound can't have two pitches at a time.
    EXPECT_NEAR(getCenter(first), heard, 5);
    EXPECT_NEAR(getCenter(document), heard, 5);
    first->closeDocument();
}

TEST_F(SXMissingSoundsTest, HaveOneAnalysisThatOnlyASongKnowsAlsoWhereALinkLeadsToThem) {
    std::filesystem::create_directory_symlink(folder.path(), folder / "Music");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    const std::string former = folder.read("Lead.wav.sxd");
    closeSong();
    document = ZKNew<SXArrangementDocument>();
    ASSERT_TRUE(document->importSoundFile(pathOf("Music/Lead.wav")));
    std::filesystem::remove(folder / "Lead.wav.sxd");
    // A folder of this name keeps the analysis from being written. The song is then the only place
    // for it, which is what is needed here.
    std::filesystem::create_directory(folder / "Lead.wav.sxd");
    getSourceWave()->changeMaterialMode(percussive);
    ASSERT_TRUE(document->writeToFile(pathOf("Other.sar")));
    std::filesystem::remove(folder / "Lead.wav.sxd");
    ASSERT_TRUE(::pool()->writeSXDFile(getSourceWave())); // so that only the song has it when the program begins anew
    closeSong();
    // The analysis from before the change lies on the disk again, and Other.sar holds the changed
    // one. The program has to notice which of them is the later.
    folder.write("Lead.wav.sxd", former);
    // Lets what is still waiting be told now, so that the questions can be cleared before the part
    // that counts them.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    services.questions.clear();

    EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
    const ZKRef<SXArrangementDocument> first = document;
    const ZKRef<SXSourceWave> wave = getSourceWave();
    EXPECT_THAT(open("Other.sar", Cancel), IsEmpty());
    // One song names the sound directly and the other through the link. Both must get the same
    // wave, or each would play another analysis of one file.
    EXPECT_EQ(getSourceWave(), wave);
    EXPECT_EQ(getMaterialMode(), percussive);
    first->closeDocument();
}

// He works on another one, or sends it to somebody.
TEST_F(SXMissingSoundsTest, AreThoseOfTheCopyWhereASongWasCopiedThatALinkLeadsTo) {
    std::filesystem::create_directory(folder / "Songs");
    // The target of the link is relative, so it is looked up from the folder that holds the link.
    std::filesystem::create_directory_symlink("Songs", folder / "Music");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Songs/Lead.wav")));
    const ZKRef<SXArrangementDocument> first = document;
    // One document opens the sound by its folder, and the second one by the link. The wave is thus
    // known by another path than the one that the song will be saved with.
    document = ZKNew<SXArrangementDocument>();
    ASSERT_TRUE(document->importSoundFile(pathOf("Music/Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Music/Song.sar")));
    first->closeDocument();
    closeSong();
    // Copies the folder with the song, the sound and its analysis. All former files stay, so the
    // reader has the choice between two sounds of the same contents.
    std::filesystem::copy(folder / "Songs", folder / "Copy", std::filesystem::copy_options::recursive);
    EXPECT_THAT(open("Copy/Song.sar", Cancel), IsEmpty());
    EXPECT_TRUE(getSourceWave()->getSoundFilePath()->isEqual(pathOf("Copy/Lead.wav")));
}

// He takes it home from the studio's server, with a sound that lies elsewhere at home.
TEST_F(SXMissingSoundsTest, AreThoseOfTheCopyWhereTheFormerDiskDoesNotAnswer) {
    std::filesystem::create_directories(folder / "Server/Song.sar Audio");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Server/Song.sar Audio/Lead.wav")));
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Server/Song.sar")));
    const std::string before = notes();
    closeSong();
    // The song at home still names the sound on the server, but has a copy of it in its own audio
    // folder. Bass.wav wasn't copied and lies where it was.
    std::filesystem::copy(folder / "Server", folder / "Home", std::filesystem::copy_options::recursive);
    // A folder that doesn't answer would block the tests that follow, so it hangs only in a child
    // process. The result is joined into one value, as expectations that fail in there aren't seen
    // here.
    Child child([&] {
        hangFolderWithItsFiles(folder / "Server");
        // No question and the same notes: both sounds were found without waiting for the server.
        return open("Home/Song.sar", Cancel).empty() && notes() == before;
    });
    EXPECT_TRUE(child.succeeds());
}

// He has dragged them from there into a song that lies at home.
TEST_F(SXMissingSoundsTest, AreThoseOfAServerThatDoesNotAnswer) {
    std::filesystem::create_directories(folder / "Server/Takes");
    std::filesystem::create_directory(folder / "Copies");
    for (const char* sound : {"Server/Lead.wav", "Server/Takes/Choir.wav", "Bass.wav"})
        ASSERT_TRUE(document->importSoundFile(writeMelody(sound)));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    // Only the song is copied, without any sound. The second round must get along with a song that
    // lies elsewhere than when it was saved.
    std::filesystem::copy(folder / "Song.sar", folder / "Copies/Song.sar");
    for (const char* song : {"Song.sar", "Copies/Song.sar"}) {
        Child child([&] {
            hangFolderWithItsFiles(folder / "Server");
            // Both sounds of the server are dropped after one question each, and the bass remains
            // as the only wave. The last question shows that the reading got as far as the second
            // sound.
            const std::vector<std::string> questions = open(song, {Drop, Drop});
            return questions.size() == 2 && questions.back() == "Cannot locate sound file Choir.wav." &&
                   document->getArrangement()->getSourceWaves()->getCount() == 1;
        });
        EXPECT_TRUE(child.succeeds()) << song;
    }
}

// As long as it couldn't be written, the song had the last one.
TEST_F(SXMissingSoundsTest, DoNotBringBackAnalysesThatAreOlderThanTheFile) {
    // A folder with the name of the analysis keeps it from being written, so the song is saved
    // with the analysis in itself.
    std::filesystem::create_directory(folder / "Lead.wav.sxd");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    std::filesystem::remove(folder / "Lead.wav.sxd");
    // Nothing is in the way now, so this change goes to the file. The song isn't saved again and
    // still holds the earlier analysis.
    getSourceWave()->changeMaterialMode(percussive);
    ASSERT_TRUE(std::filesystem::is_regular_file(folder / "Lead.wav.sxd"));
    closeSong();
    EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
    EXPECT_EQ(getMaterialMode(), percussive);
    // The file is as new as what is in memory. If the older analysis had come back from the song,
    // it would wait to be written over the newer one.
    EXPECT_FALSE(getSourceWave()->needsSXDWrite());
}

// The folder on which it is mounted stays, and can be written.
TEST_F(SXMissingSoundsTest, KeepCorrectionsThatAreMadeWhileTheirDiskIsAway) {
    std::filesystem::create_directory(folder / "Disk");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Disk/Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    std::filesystem::rename(folder / "Disk", folder / "Away");
    // An empty folder stands where the disk was, just as a mount point does. It could be written,
    // so the mere success of writing proves nothing.
    std::filesystem::create_directory(folder / "Disk");
    getSourceWave()->changeMaterialMode(percussive);
    // The failed attempt to keep the correction is told by a queued notification, which a test has
    // to fire itself.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_THAT(std::exchange(services.questions, {}), ElementsAre(HasSubstr("Its disk may be missing")));
    // The analysis must not be written here: once the disk is back, it would lie hidden below it.
    EXPECT_TRUE(std::filesystem::is_empty(folder / "Disk"));

    std::filesystem::remove(folder / "Disk");
    // The disk is back with its old analysis, while the correction still waits in memory. Saving
    // the song now offers to write it.
    std::filesystem::rename(folder / "Away", folder / "Disk");
    answer("Save");
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_THAT(takeQuestions(), ElementsAre("Save melody definition of Lead.wav?"));
    closeSong();
    EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
    EXPECT_EQ(getMaterialMode(), percussive);
}

// The song brings it back with the correction: nothing has failed.
TEST_F(SXMissingSoundsTest, KeepCorrectionsOfRecordingsThatSomebodyHasDeleted) {
    std::filesystem::create_directory(folder / "Song.sar Audio");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Song.sar Audio/Take.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    // Only the recording is deleted. Its analysis and the audio folder stay, so nothing hints at a
    // missing disk.
    std::filesystem::remove(folder / "Song.sar Audio/Take.wav");
    getSourceWave()->changeMaterialMode(percussive);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    // What was told before the saving isn't of interest here. The saving itself must pass without
    // a message.
    services.questions.clear();
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_THAT(takeQuestions(), IsEmpty());
    closeSong();
    EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
    EXPECT_EQ(getMaterialMode(), percussive);
}

TEST_F(SXMissingSoundsTest, LieBesideTheSongOnceSomebodyHasDeletedThem) {
    std::filesystem::create_directory(folder / "Shared");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Shared/Lead.wav")));
    const std::string sound = folder.read("Shared/Lead.wav");
    // The folder has another name now but still holds the sound. For all the song can see, its
    // disk may come back, so it makes no copy.
    std::filesystem::rename(folder / "Shared", folder / "Away"); // as when a disk is missing
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_FALSE(std::filesystem::exists(folder / "Song.sar Audio"));

    // Now the sound is truly deleted. The path was gone before as well, so the song has to tell
    // the two apart by the file that it has open, and it must write the copy from there.
    std::filesystem::remove_all(folder / "Away");
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_TRUE(folder.read("Song.sar Audio/Lead.wav") == sound);
    closeSong();
    EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
}

// As an editor does where the disk is full. One in a form that is not read can be converted.
TEST_F(SXMissingSoundsTest, LieBesideTheSongOnceAnEmptyFileHasTheirName) {
    writeMelody("Lead.wav");
    // The first 44 bytes of the wave file, which are a head without any sound behind it.
    const std::string header = folder.read("Lead.wav").substr(0, 44);
    // Three files that may have taken the name: one with contents that aren't known, a head
    // without sound, and nothing at all. The first may be of use to somebody; the other two can't
    // be.
    for (const std::string& other : {std::string(2000, 'x'), header, std::string()}) {
        SCOPED_TRACE(other.size());
        document = ZKNew<SXArrangementDocument>();
        ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
        // Written under another name and then renamed, so the former file itself stays untouched
        // for whoever has it open. Writing straight into Lead.wav would destroy the sound that is
        // to be saved.
        folder.write("New.wav", other);
        std::filesystem::rename(folder / "New.wav", folder / "Lead.wav");
        ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        const bool isKept = std::filesystem::exists(folder / "Song.sar Audio/Lead.wav");
        // The file with 2000 bytes is larger than the head, so no copy is made. For 44 and 0
        // bytes, the song must lay its sound beside itself.
        EXPECT_EQ(isKept, other.size() <= header.size());
        closeSong();
        if (isKept) {
            EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
            closeSong();
        }
        std::filesystem::remove_all(folder / "Song.sar Audio");
        std::filesystem::remove(folder / "Lead.wav.sxd");
    }
}

TEST_F(SXMissingSoundsTest, LieBesideTheSongOnceSomebodyHasThrownThemAway) {
    for (const char* place : {"Shared/Drums", "Trash/files", "Trash/info"})
        std::filesystem::create_directories(folder / place);
    ASSERT_TRUE(document->importSoundFile(writeMelody("Shared/Drums/Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    // The folder was thrown away as a whole, so the entry in Trash/info names Shared and not the
    // sound within it.
    folder.write("Trash/info/Shared.trashinfo", "[Trash Info]");
    std::filesystem::rename(folder / "Shared", folder / "Trash/files/Shared");
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    // Emptying the trash is the proof: the song opens only if its second saving has already laid a
    // copy beside it.
    std::filesystem::remove_all(folder / "Trash");
    EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
}

// The song shows only the name of the left one.
TEST_F(SXMissingSoundsTest, StayStereoWhereSomebodyHasDeletedTheirRightFile) {
    std::filesystem::create_directory(folder / "Shared");
    for (const char* name : {"Shared/Lead-L.wav", "Shared/Lead-R.wav"})
        writeMelody(name);
    // Only the left file is imported, and the right one is found by its name.
    ASSERT_TRUE(document->importSoundFile(pathOf("Shared/Lead-L.wav")));
    // The left file is still there, so looking at the path that the song shows would find nothing
    // wrong.
    std::filesystem::remove(folder / "Shared/Lead-R.wav");
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
    EXPECT_TRUE(getSourceWave()->isStereo());
}

// What is left of one that was begun takes its room as long as it is open, and the song itself may not fit.
TEST_F(SXMissingSoundsTest, LeaveNothingOnADiskThatHasNoRoomForThem) {
    std::filesystem::create_directory(folder / "Shared");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Shared/Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    // Counts the files in the song's audio folder that this process has open. The system lists
    // them as links, and a file that was already deleted still shows its path there, so one that
    // was removed but not closed is counted as well.
    const auto countOpenFiles = [this] {
        const auto liesBesideSong = [this](const std::filesystem::path& file) {
            // With an error code, an entry that can't be read gives an empty path instead of an
            // exception.
            std::error_code error;
            return std::filesystem::read_symlink(file, error).string().starts_with(folder / "Song.sar Audio");
        };
        return std::ranges::count_if(std::filesystem::directory_iterator("/proc/self/fd"), liesBesideSong);
    };
    std::filesystem::remove(folder / "Shared/Lead.wav");
    // The room is enough for the song but not for the sound, so the song must be saved although
    // the copy fails.
    const FullDisk full(100'000);
    answer("OK");
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("'Lead.wav' could not be copied")));
    EXPECT_EQ(countOpenFiles(), 0);
}

// Somebody else corrects the same sound for a song of his own, again and again.
TEST_F(SXMissingSoundsTest, KeepTheAnalysisThatTheirUserHasChosen) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    const std::string first = folder.read("Lead.wav.sxd");
    std::vector<std::string> others;
    // Makes nine later versions of the same analysis by writing it again and again. They differ
    // from the first one without any correction.
    for (int32_t count = 0; count < 9; ++count) {
        ASSERT_TRUE(::pool()->writeSXDFile(getSourceWave()));
        others.push_back(folder.read("Lead.wav.sxd"));
    }
    // Lays one of these versions on the disk, dated into the future by 1 s and its number more. So
    // a higher number is also the later file.
    const auto saveAsOthers = [&](int32_t count) {
        folder.write("Lead.wav.sxd", others[count]);
        std::filesystem::last_write_time(folder / "Lead.wav.sxd", std::filesystem::file_time_type::clock::now() +
                                                                      std::chrono::seconds(1 + count));
    };
    closeSong();
    folder.write("Lead.wav.sxd", first);
    EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
    saveAsOthers(2);
    getSourceWave()->changeMaterialMode(percussive);
    const std::string before = notes();
    // The user declines to replace the file of the others. From now on the percussive mode is kept
    // by the song alone.
    services.answers = {0}; // "Cancel"
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_THAT(std::exchange(services.questions, {}), ElementsAre(HasSubstr("saved by somebody else")));
    // Meanwhile the others save versions with higher numbers. However far they get ahead, the
    // choice made above holds, and the question must not return.
    for (const int32_t count : {5, 8}) {
        ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        EXPECT_THAT(services.questions, IsEmpty());
        ::pool()->takeSXDFileVersion(getSourceWave());
        ASSERT_TRUE(
            ::pool()->writeSXDFile(getSourceWave())); // so that only the song has it when the program begins anew
        closeSong();
        saveAsOthers(count);
        EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
        EXPECT_EQ(getMaterialMode(), percussive);
        EXPECT_EQ(notes(), before);
        // The song has got its own analysis back, and the file of the others has still not been
        // touched.
        EXPECT_EQ(folder.read("Lead.wav.sxd"), others[count]);
    }
}

// Somebody else has the sound, and corrects another note of it later.
TEST_F(SXMissingSoundsTest, KeepTheCorrectionsOfWhoMayOnlyReadTheirAnalysis) {
    constexpr uid_t somebody = 65534;
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    // Gives the sound to another user and leaves its group as it is, which is what -1 stands for.
    // Only the administrator may do this, so the test is skipped where it fails.
    if (chown((folder / "Lead.wav").c_str(), somebody, static_cast<gid_t>(-1)) != 0)
        GTEST_SKIP() << "only the administrator has sounds of somebody else";
    const std::string former = folder.read("Lead.wav.sxd");
    // Saves the analysis once more, so that there is a version for the others which is later than
    // the one that is opened below.
    ASSERT_TRUE(::pool()->writeSXDFile(getSourceWave()));
    const std::string others = folder.read("Lead.wav.sxd");
    closeSong();
    folder.write("Lead.wav.sxd", former);
    document = ZKNew<SXArrangementDocument>();
    ASSERT_TRUE(document->importSoundFile(pathOf("Lead.wav")));
    setRightsOfAnalysis(0444);
    // Taken before the correction, so it is the pitch that the note must have afterwards.
    const float heard = getCenter(document) + 1200;
    correctByAnOctave(document);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_THAT(std::exchange(services.questions, {}), ElementsAre(HasSubstr("Permission denied")));
    answer("Skip");
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    setRightsOfAnalysis(0644);
    ASSERT_TRUE(::pool()->writeSXDFile(getSourceWave())); // so that only the song has it when the program begins anew
    closeSong();
    folder.write("Lead.wav.sxd", others);
    EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
    EXPECT_NEAR(getCenter(document), heard, 5);
    // The correction comes from the song, while the file on the disk is still recognised as
    // somebody else's and may not be replaced without asking.
    EXPECT_TRUE(::pool()->isSXDFileSavedByOthers(getSourceWave()));
}

// Which its owner keeps to himself.
TEST_F(SXMissingSoundsTest, KeepTheCorrectionsOfWhoMayNotReadTheirAnalysis) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    const std::string owners = folder.read("Lead.wav.sxd");
    // Only the owner can read the analysis, while the sound beside it is open to others. The guest
    // needs a folder of his own, as he can't write into this one.
    setRightsOfAnalysis(0600);
    std::filesystem::create_directory(folder / "Guest");
    std::filesystem::permissions(folder / "Guest", std::filesystem::perms(0777));
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0755));
    closeSong();
    Guest guest;
    if (!guest.isHere())
        GTEST_SKIP() << "only the administrator can work as somebody else";
    document = ZKNew<SXArrangementDocument>();
    ASSERT_TRUE(document->importSoundFile(pathOf("Lead.wav")));
    // The guest isn't told on importing: the sound gets an analysis of its own, and there is
    // nothing yet that would have to be written.
    EXPECT_THAT(std::exchange(services.questions, {}), IsEmpty());
    getSourceWave()->changeMaterialMode(percussive);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_THAT(std::exchange(services.questions, {}), ElementsAre(HasSubstr("Permission denied")));
    answer("Skip");
    ASSERT_TRUE(document->writeToFile(pathOf("Guest/Song.sar")));
    EXPECT_THAT(takeQuestions(), ElementsAre("Save melody definition of Lead.wav?"));
    // Goes back to the owner's rights, since the guest may not write the file. With the version
    // taken and written, no change waits in memory, so that the song's analysis alone can bring
    // the mode back.
    ASSERT_TRUE(guest.leave());
    ::pool()->takeSXDFileVersion(getSourceWave());
    ASSERT_TRUE(::pool()->writeSXDFile(getSourceWave())); // so that only the song has it when the program begins anew
    closeSong();
    folder.write("Lead.wav.sxd", owners);

    // The song is read by the guest again, who still can't read the owner's analysis.
    ASSERT_TRUE(guest.come());
    EXPECT_THAT(open("Guest/Song.sar", Cancel), IsEmpty());
    EXPECT_EQ(getMaterialMode(), percussive);
}

// He has asked for the rights, and goes on with what he has detected himself.
TEST_F(SXMissingSoundsTest, AskBeforeAnAnalysisIsReplacedThatCouldNotBeRead) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    const std::string owners = folder.read("Lead.wav.sxd");
    setRightsOfAnalysis(0600);
    // The guest may write into the folder, but not read the analysis. So nothing but the program's
    // own care keeps him from replacing it.
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0777));
    closeSong();
    Guest guest;
    if (!guest.isHere())
        GTEST_SKIP() << "only the administrator can work as somebody else";
    document = ZKNew<SXArrangementDocument>();
    ASSERT_TRUE(document->importSoundFile(pathOf("Lead.wav")));
    ASSERT_TRUE(guest.leave());
    // The file can be read and written now. It has been there all the time, though, and the guest
    // has never seen what it holds.
    setRightsOfAnalysis(0666);
    ASSERT_TRUE(guest.come());
    getSourceWave()->changeMaterialMode(percussive);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    // The change isn't written over a file that couldn't be read before. It waits until the user
    // is asked.
    EXPECT_EQ(folder.read("Lead.wav.sxd"), owners);
    services.questions.clear();
    services.answers = {0}; // "Cancel"
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_THAT(std::exchange(services.questions, {}), ElementsAre(HasSubstr("saved by somebody else")));
    // Cancelling saves the song and leaves the analysis of the owner as it was, byte for byte.
    EXPECT_EQ(folder.read("Lead.wav.sxd"), owners);
}

// Its owner has never opened it.
TEST_F(SXMissingSoundsTest, HaveTheAnalysisOfAGuestWhereNobodyElseHasMadeOne) {
    ZKFilePath* sound = writeMelody("Lead.wav");
    std::filesystem::create_directory(folder / "Guest");
    // The guest may write into his own folder, and the folder above is closed to him. So he has a
    // sound without any analysis, for which he can't write one.
    std::filesystem::permissions(folder / "Guest", std::filesystem::perms(0777));
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0755));
    Guest guest;
    if (!guest.isHere())
        GTEST_SKIP() << "only the administrator can work as somebody else";
    ASSERT_TRUE(document->importSoundFile(sound));
    ASSERT_TRUE(document->importSoundFile(writeMelody("Guest/Bass.wav")));
    getSourceWave()->changeMaterialMode(percussive);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_THAT(std::exchange(services.questions, {}), ElementsAre(HasSubstr("Permission denied")));
    answer("Skip");
    ASSERT_TRUE(document->writeToFile(pathOf("Guest/Song.sar")));
    ASSERT_TRUE(guest.leave());
    ASSERT_TRUE(::pool()->writeSXDFile(getSourceWave())); // so that only the song has it when the program begins anew
    closeSong();
    std::filesystem::remove(folder / "Lead.wav.sxd");
    // With the bass missing, the song is read twice. The analysis that only the song holds must
    // survive the first reading that was broken off.
    std::filesystem::remove(folder / "Guest/Bass.wav"); // for whose question the reading begins anew

    EXPECT_THAT(open("Guest/Song.sar", Drop), ElementsAre("Cannot locate sound file Bass.wav."));
    EXPECT_EQ(getMaterialMode(), percussive);
    // The guest's analysis is the only one there is, so it must not be treated as if somebody
    // else's lay on the disk.
    EXPECT_FALSE(::pool()->isSXDFileSavedByOthers(getSourceWave()));
}

// His disk was locked for a while.
TEST_F(SXMissingSoundsTest, KeepTheLaterCorrectionsOfTheirOwner) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    // The analysis can't be written for a while, so the first song is saved with the octave
    // correction in itself.
    setRightsOfAnalysis(0444);
    correctByAnOctave(document);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    services.questions.clear();
    answer("Skip");
    ASSERT_TRUE(document->writeToFile(pathOf("Other.sar")));
    takeQuestions();
    setRightsOfAnalysis(0644);
    // The disk is open again, and this later correction reaches the file. Other.sar still holds
    // the earlier state.
    getSourceWave()->changeMaterialMode(percussive);
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    closeSong();
    EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
    const ZKRef<SXArrangementDocument> first = document;
    // Opening the song with the earlier analysis must not push back the later one, which the first
    // song has open.
    EXPECT_THAT(open("Other.sar", Cancel), IsEmpty());
    EXPECT_EQ(getMaterialMode(), percussive);
    // Had the earlier state been taken in, it would differ from the file and wait to be written.
    EXPECT_FALSE(getSourceWave()->needsSXDWrite());
    first->closeDocument();
}

/// Somebody else has corrected the sound of a song that is open, and saved his own one.
class SXCorrectedSoundsTest : public SXMissingSoundsTest {
protected:
    // Makes two states of one sound: `former` as it was detected, and `others` with the third note
    // an octave higher, each with a song that was saved along with it. EXPECT is used since ASSERT
    // returns from its function, which a constructor doesn't allow.
    SXCorrectedSoundsTest() {
        EXPECT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
        EXPECT_TRUE(document->writeToFile(pathOf("Song.sar")));
        former = folder.read("Lead.wav.sxd");
        heard = getCenter(document);
        correctByAnOctave(document);
        EXPECT_TRUE(document->writeToFile(pathOf("Other.sar")));
        others = folder.read("Lead.wav.sxd");
        notesOfOther = notes();
        closeSong();
    }
    // Opens Song.sar with the former analysis and only then lays the corrected one on the disk,
    // with a later time. The song that is open has therefore not seen it yet.
    void openSong() {
        folder.write("Lead.wav.sxd", former);
        EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
        folder.write("Lead.wav.sxd", others);
        std::filesystem::last_write_time(folder / "Lead.wav.sxd",
                                         std::filesystem::file_time_type::clock::now() + std::chrono::seconds(1));
    }

    std::string former;
    std::string others;
    std::string notesOfOther;
    float heard;
};

TEST_F(SXCorrectedSoundsTest, HaveTheAnalysisThatTheOtherSongKnows) {
    // The three rounds open the second song beside the first one, read it in place of the first
    // one, and open it while the sound has a change that isn't written.
    struct Case {
        bool isReverted; ///< the other song is read in place of the first one
        bool isCorrected;
    };
    for (const auto& [isReverted, isCorrected] : {Case{false, false}, {true, false}, {false, true}}) {
        SCOPED_TRACE(testing::Message() << isReverted << isCorrected);
        openSong();
        const ZKRef<SXArrangementDocument> first = document;
        const ZKRef<SXSourceWave> wave = getThirdNote(first)->getSourceWave();
        // The file on the disk is no longer the one that was read, so this edit can't simply be
        // written. The open sound then has something of its own to lose.
        if (isCorrected)
            ::pool()->writeEditedSXDFile(wave);
        if (isReverted) {
            EXPECT_TRUE(first->readFromFile(pathOf("Other.sar")));
        } else {
            EXPECT_THAT(open("Other.sar", Cancel), IsEmpty());
        }
        EXPECT_EQ(getThirdNote(document)->getSourceWave(), wave);
        // Without an edit of its own, the open sound takes over the analysis of the other song.
        // With one, it keeps what it has, and the second song is heard with that, too.
        EXPECT_EQ(notes() == notesOfOther, !isCorrected);
        for (SXArrangementDocument* song : {first.get(), document.get()})
            EXPECT_NEAR(getCenter(song), isCorrected ? heard : heard + 1200, 5);
        EXPECT_EQ(wave->needsSXDWrite(), isCorrected);
        EXPECT_FALSE(first->isDocumentEdited());
        // Only where the edit was kept do the file and the open sound differ, and only then must
        // the user be asked before it is replaced.
        EXPECT_EQ(::pool()->isSXDFileSavedByOthers(wave), isCorrected);
        EXPECT_EQ(folder.read("Lead.wav.sxd"), others);
        if (!isReverted)
            first->closeDocument();
        closeSong();
    }
}

// Each of both has written it once since then, and a program that keeps their folders alike has brought that of the
// other.
TEST_F(SXCorrectedSoundsTest, HaveTheAnalysisOfAColleagueWhoHasCorrectedThemAsOften) {
    folder.write("Lead.wav.sxd", former);
    open("Song.sar", Cancel);
    const float heardFirst = getNote(document, 0)->getOrigPitchCenter();
    // Corrects another note than the colleague did: the first one here, and the third one there.
    // So it can be heard whose analysis is in use.
    correctByAnOctave(document, 0);
    ASSERT_NEAR(getNote(document, 0)->getOrigPitchCenter(), heardFirst + 1200, 5);
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    const int32_t saveCount = getSourceWave()->getSaveCount();
    closeSong();
    folder.write("Lead.wav.sxd", others);
    EXPECT_THAT(open("Song.sar", Cancel), IsEmpty());
    // Both analyses were saved equally often, so the count can't tell which one is later. The
    // assertion makes sure that the test really has this case.
    ASSERT_EQ(getSourceWave()->getSaveCount(), saveCount);
    // The first note is as it was detected, and the third one is an octave higher: the file on the
    // disk counts as a whole, and the two corrections aren't mixed.
    EXPECT_NEAR(getNote(document, 0)->getOrigPitchCenter(), heardFirst, 5);
    EXPECT_NEAR(getCenter(document), heard + 1200, 5);
}

// The instrument reads songs so.
TEST_F(SXCorrectedSoundsTest, HaveTheAnalysisThatAPhraseKnows) {
    openSong();
    SXArrangement* phrase = SXArrangement::createWithContentsOfFile(pathOf("Other.sar"));
    ASSERT_TRUE(phrase);
    EXPECT_EQ(describePhrase(phrase), notesOfOther);
    // The song was open before the phrase was read and shares its sound. The correction has to
    // arrive there as well.
    EXPECT_NEAR(getCenter(document), heard + 1200, 5);
    phrase->releaseResources();
    closeSong();
}

TEST_F(SXCorrectedSoundsTest, HaveTheAnalysisThatPastedNotesKnow) {
    // Gives the melodies a pasteboard, which they need for copying and pasting.
    struct : SampleServices {
        SXPasteboard* getPasteboard() override { return &pasteboard; }
        SXViewPasteboard pasteboard{ZKPasteboard::getGeneralPasteboard()};
    } desktopServices;
    open("Other.sar", Cancel);
    SXMelodyNote* copied = getThirdNote(document);
    // Adds 200 cents in the song, apart from the analysis. So the pasted note must bring along
    // both: the corrected pitch of the sound and its own shift.
    copied->_setPitchOffset(200);
    const float pitch = copied->getPitch();
    getFirstMelody(document)->copyNotesToPasteboard(ZKList::createWithObjects(copied));
    ::pool()->setKeptSourceWaves(nullptr); // they were copied by another program
    closeSong();

    openSong();
    // Pastes at 10 s, well behind the notes of the song, so that the pasted one stands by itself.
    const SXMelody::PasteResult result = getFirstMelody(document)->pasteNotesFromPasteboard({.playTime = 10});
    ASSERT_EQ(result.status, SXMelody::NotesWerePasted);
    auto* pasted = result.notes->getFirstObject<SXMelodyNote>();
    EXPECT_NEAR(pasted->getPitch(), pitch, 5);
    // The song had the former analysis when the notes were pasted. They and its own notes share
    // one sound, so both must now have the corrected pitch.
    for (SXMelodyNote* note : {pasted, getThirdNote(document)})
        EXPECT_NEAR(note->getOrigPitchCenter(), heard + 1200, 5);
}

// -- What belongs to it

TEST_F(SXArrangementDocumentTest, AsksOnceWhetherAnEarlyAnalysisIsWrittenAnew) {
    SXSettings::updatesAnalysesOnSaving.set(true);
    const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
    analysis->version = 16;
    analysis->write(folder, "Old.wav");
    ASSERT_TRUE(document->importSoundFile(pathOf("Old.wav")));
    document->setFilePath(pathOf("Song.sar"));
    // Skipping leaves the early analysis as it is, so the question comes again with the next
    // saving. Once it was saved, there is nothing more to ask.
    for (const char* button : {"Skip", "Save"}) {
        answer(button);
        ASSERT_TRUE(document->save());
        EXPECT_THAT(takeQuestions(), ElementsAre("Save melody definition of Old.wav?"));
    }
    ASSERT_TRUE(document->save());
    EXPECT_THAT(takeQuestions(), IsEmpty());
}

TEST_F(SXArrangementDocumentTest, IsSavedWithSoundsOfReadOnlyDisks) {
    std::filesystem::create_directory(folder / "Lead.wav.sxd"); // no analysis can be written
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_THAT(takeQuestions(), IsEmpty());
    std::filesystem::remove(folder / "Lead.wav.sxd");
    // The same song is saved again after the obstacle is gone. The analysis must still be waiting
    // and reach the disk now.
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_TRUE(std::filesystem::is_regular_file(folder / "Lead.wav.sxd"));
}

TEST_F(SXArrangementDocumentTest, TakesRecordingsAlong) {
    // With this mask, new files would get the rights 0644. The folder lets its group write, and
    // the copies have to follow it with 0664, or colleagues could not work on them.
    umask(022);
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0775));
    ASSERT_TRUE(document->importSoundFile(writeTake()));
    ASSERT_TRUE(document->importSoundFile(writeMelody("Loop.wav")));

    // A plain file bears the name of the folder that is needed. The song must not be written
    // without its recordings, so nothing at all may appear on the disk.
    folder.write("Song.sar Audio", "in the way");
    answer("OK");
    EXPECT_FALSE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("does already contain a file called 'Song.sar Audio'")));
    EXPECT_FALSE(std::filesystem::exists(folder / "Song.sar"));

    std::filesystem::remove(folder / "Song.sar Audio");
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    for (const char* copy : {"Song.sar Audio/Take.wav", "Song.sar Audio/Take.wav.sxd"})
        EXPECT_EQ(std::filesystem::status(folder / copy).permissions(), std::filesystem::perms(0664)) << copy;
    // Only the take is a recording that belongs to the song. The loop was brought in from
    // elsewhere and stays where it is.
    EXPECT_FALSE(std::filesystem::exists(folder / "Song.sar Audio/Loop.wav"));
}

// The user may have chosen its folder for what he records into new songs.
TEST_F(SXArrangementDocumentTest, LeavesItsRecordingsAloneThatLieBesideItAlready) {
    std::filesystem::create_directory(folder / "Song.sar Audio");
    SXSonopticApplication::storePreference("SXDefaultRecordingDirectory"_zk, pathOf("Song.sar Audio"));
    ASSERT_TRUE(document->importSoundFile(writeMelody("Song.sar Audio/Take.wav")));
    chooser.answer = {folder / "Song.sar"};
    for (int32_t round = 0; round < 2; ++round) {
        // Gives the song a change to save in each round. Closing the frame completes this step for
        // the undo manager.
        document->getArrangement()->addNewTrack();
        document->getUndoManager()->closeCurrentFrame();
        ASSERT_TRUE(document->save());
    }
    // A second copy would have to avoid the name that is taken, and would be called Take.1.wav.
    EXPECT_FALSE(std::filesystem::exists(folder / "Song.sar Audio/Take.1.wav"));
    EXPECT_EQ(document->getSoundFilePaths()->getFirstObject<ZKFilePath>()->getPosixPath()->getUTF8String(),
              folder / "Song.sar Audio/Take.wav");
}

TEST_F(SXArrangementDocumentTest, WritesItsRecordingsAgainWhenTheyAreGone) {
    std::filesystem::create_directory(folder / "Song.sar Audio");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Song.sar Audio/Take.wav")));
    // Read before the folder is deleted, as afterwards only the program still has the sound.
    const std::string take = folder.read("Song.sar Audio/Take.wav");
    std::filesystem::remove_all(folder / "Song.sar Audio"); // as when it lies below a disk that has come back
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_EQ(folder.read("Song.sar Audio/Take.wav"), take);
    EXPECT_TRUE(std::filesystem::exists(folder / "Song.sar Audio/Take.wav.sxd"));

    std::filesystem::remove(folder / "Song.sar Audio/Take.wav");
    // Another analysis lies there when the recording is written again. It isn't the song's to
    // replace, not even without asking being an option: it must stay as it is.
    folder.write("Song.sar Audio/Take.wav.sxd", "an analysis of somebody else");
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_EQ(folder.read("Song.sar Audio/Take.wav"), take);
    EXPECT_EQ(folder.read("Song.sar Audio/Take.wav.sxd"), "an analysis of somebody else");
    EXPECT_THAT(takeQuestions(), IsEmpty());
}

// As when its whole folder is gone, and it is saved in another one.
TEST_F(SXArrangementDocumentTest, TakesRecordingsAlongThatAreGone) {
    std::filesystem::create_directories(folder / "Old/Song.sar Audio");
    std::filesystem::create_directory(folder / "New");
    ASSERT_TRUE(document->importSoundFile(writeMelody("Old/Song.sar Audio/Take.wav")));
    chooser.answer = {folder / "Old/Song.sar"};
    ASSERT_TRUE(document->save());
    const std::string take = folder.read("Old/Song.sar Audio/Take.wav");
    // The song's file, the recording and its analysis are gone. The new folder can only be filled
    // from what the program has open.
    std::filesystem::remove_all(folder / "Old");
    chooser.answer = {folder / "New/Song.sar"};
    ASSERT_TRUE(document->saveAs());
    EXPECT_TRUE(folder.read("New/Song.sar Audio/Take.wav") == take);
}

// Whoever goes on under the song's former name tidies the copy up, or has renamed it himself.
TEST_F(SXArrangementDocumentTest, TakesRecordingsAlongThatLieBesideACopyOfUnsavedChanges) {
    const std::string copyFolder = "Evening (unsaved changes 2).sar Audio";
    const auto getFolder = [&] {
        return document->getSoundFilePaths()->getFirstObject<ZKFilePath>()->getDirectory()->getLastPathComponent();
    };
    std::filesystem::create_directory(folder / copyFolder);
    std::filesystem::create_directory(folder / "Evening.sar Audio");
    // Another Take.wav lies in the folder that the recording will come to. It must be kept, so the
    // copy needs another name.
    folder.write("Evening.sar Audio/Take.wav", "a former one");
    ASSERT_TRUE(document->importSoundFile(writeMelody(copyFolder + "/Take.wav")));
    const std::string take = folder.read(copyFolder + "/Take.wav");
    // Saved under its own name, the copy leaves its recordings alone. Under the song's name they
    // go along. Saved as yet another song, it goes on using those of the second one.
    const std::pair<const char*, const char*> foldersOfNames[] = {
        {"Evening (unsaved changes 2).sar", copyFolder.c_str()},
        {"Evening.sar", "Evening.sar Audio"},
        {"Encore.sar", "Evening.sar Audio"}}; // as with any two songs
    for (const auto& [name, soundFolder] : foldersOfNames) {
        chooser.answer = {folder / name};
        ASSERT_TRUE(document->saveAs());
        EXPECT_EQ(getFolder()->getUTF8String(), soundFolder);
    }
    // Asks the document for the name, since it depends on how the taken one was avoided.
    ZKFilePath* path = document->getSoundFilePaths()->getFirstObject<ZKFilePath>();
    EXPECT_TRUE(folder.read("Evening.sar Audio/" + std::string(path->getLastPathComponent()->getUTF8String())) == take);
    EXPECT_EQ(folder.read("Evening.sar Audio/Take.wav"), "a former one");
}

// A full disk may have taken them, but not the song.
TEST_F(SXArrangementDocumentTest, TakesRecordingsAlongFromWhereItCouldNotBeSaved) {
    ASSERT_TRUE(document->importSoundFile(writeTake()));
    // A folder with the name of the song keeps the file from being written, while the audio folder
    // beside it can still be made. So the recordings arrive and the song doesn't.
    std::filesystem::create_directories(folder / "Full/Song.sar");
    // The second attempt finds the copies of the first one and must use them. Otherwise a
    // Take.1.wav would appear with each attempt.
    for (int32_t attempt = 0; attempt < 2; ++attempt) {
        chooser.answer = {folder / "Full/Song.sar"};
        answer("OK");
        EXPECT_FALSE(document->save());
        EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("Saving Song.sar failed.")));
        EXPECT_TRUE(std::filesystem::exists(folder / "Full/Song.sar Audio/Take.wav"));
        EXPECT_FALSE(std::filesystem::exists(folder / "Full/Song.sar Audio/Take.1.wav"));
    }
    // The copies beside the failed file belong to no song. So the recordings have to be copied to
    // where the song is saved in the end.
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    EXPECT_TRUE(std::filesystem::exists(folder / "Song.sar Audio/Take.wav"));
    std::filesystem::create_directory(folder / "Copies");
    chooser.answer = {folder / "Copies/Song.sar"};
    ASSERT_TRUE(document->saveAs());
    // Now a saved song has the recordings, and the second file can refer to them instead of making
    // copies.
    EXPECT_FALSE(std::filesystem::exists(folder / "Copies/Song.sar Audio")) << "the first file still has them";
}

// As when its disk is pulled out for a while.
TEST_F(SXArrangementDocumentTest, CanBeSavedAgainWhenARecordingCouldNotBeCopied) {
    ASSERT_TRUE(document->importSoundFile(writeTake()));
    const std::string take = folder.read("Recordings/Take.wav");
    // Cuts the file itself, and not only its name, so the open sound has lost its samples, too.
    // There is nothing left to copy from.
    std::filesystem::resize_file(folder / "Recordings/Take.wav", 0);
    chooser.answer = {folder / "Song.sar"};
    answer("OK");
    ASSERT_TRUE(document->save());
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("'Take.wav' could not be copied")));
    // The song was written, but counts as edited because a recording is still missing beside it.
    // So the next saving tries again.
    EXPECT_TRUE(document->isDocumentEdited());

    folder.write("Recordings/Take.wav", take);
    ASSERT_TRUE(document->save());
    EXPECT_FALSE(document->isDocumentEdited());
    EXPECT_TRUE(folder.read("Song.sar Audio/Take.wav") == take);
}

// -- Sound files

TEST_F(SXArrangementDocumentTest, TakesInSoundFilesByTheirNames) {
    std::filesystem::create_directory(folder / "Sounds");
    writeMelody("Sounds/b.wav");
    writeMelody("Sounds/A.aif", ZKSoundFileAIFF);
    writeMelody("Sounds/c.snd", ZKSoundFileSND);
    folder.write("Sounds/d.wav", "no sound");
    folder.write("Sounds/e.txt", "text");
    const ZKRef<ZKList> paths = ZKNew<ZKList>();
    // The order is turned round on purpose. The tracks and the messages below come in the order of
    // the names, so the import must sort them.
    for (const char* name : {"e.txt", "d.wav", "c.snd", "b.wav", "A.aif"})
        paths->addObject(pathOf("Sounds/" + std::string(name)));
    answer("OK");
    answer("OK");
    document->importSoundFiles(paths);
    EXPECT_THAT(takeQuestions(), ElementsAre("Sound file d.wav cannot be opened: it holds no sound that can be read.",
                                             "File e.txt cannot be opened."));
    SXArrangement* phrase = document->getArrangement();
    // The three sounds fill tracks that were empty, and no track is added to the eight.
    ASSERT_EQ(phrase->getTracks()->getCount(), 8);
    // Takes the letters A, b and c one by one: the tracks are named after the files without their
    // extensions, and upper and lower case are sorted alike.
    for (int32_t index = 0; index < 3; ++index)
        EXPECT_EQ(phrase->getTrackAtIndex(index)->getName()->getUTF8String(), std::string(1, "Abc"[index]));
    EXPECT_EQ(phrase->getNumberOfTracksWithNotes(), 3);
}

TEST_F(SXArrangementDocumentTest, TakesInAStereoPairOnceWhenBothFilesAreChosen) {
    const ZKRef<ZKList> paths = ZKNew<ZKList>();
    for (const char* name : {"Vox-R.wav", "Vox-L.wav", "Gtr-L.wav"})
        paths->addObject(writeMelody(name));
    // This file lasts longer than Gtr-L.wav and has other tones. The names alone would make the
    // two a pair, but the contents don't.
    paths->addObject(writeMelody("Gtr-R.wav", ZKSoundFileWAVE, {{0, 1, 60}, {1, 3, 64}})); // another take
    document->importSoundFiles(paths);
    std::vector<std::string> names;
    for (SXMelody* melody : ZKEach<SXMelody>(document->getArrangement()->getMelodiesWithNotes()))
        names.push_back(melody->getSourceWaves()
                            ->getFirstObject<SXSourceWave>()
                            ->getSoundFilePath()
                            ->getLastPathComponent()
                            ->getUTF8String());
    // The two guitars stay apart, and the pair of voices appears once under its left file,
    // although the right one was chosen first.
    EXPECT_THAT(names, ElementsAre("Gtr-L.wav", "Gtr-R.wav", "Vox-L.wav"));
}

TEST_F(SXArrangementDocumentTest, HoldsOneFileOpenForEachSound) {
    // Counts the entries of this process's open files. The one that the iterator needs for itself
    // is in both counts and drops out of the difference.
    const auto countOpenFiles = [] {
        return std::distance(std::filesystem::directory_iterator("/proc/self/fd"),
                             std::filesystem::directory_iterator());
    };
    // Whatever the program opens once and keeps is opened by this first import, and doesn't count
    // for the sounds below.
    document->importSoundFile(writeMelody("First.wav")); // some files are open from then on
    const ZKRef<ZKList> paths = ZKNew<ZKList>();
    for (const char* name : {"a.wav", "b.L.wav", "c.aif"})
        paths->addObject(
            writeMelody(name, std::string_view(name).ends_with("aif") ? ZKSoundFileAIFF : ZKSoundFileWAVE));
    const ZKPoolScope pool;
    const auto before = countOpenFiles();
    document->importSoundFiles(paths);
    // One more open file for each of the three sounds. Long songs would otherwise reach the limit
    // of files that a process may open.
    EXPECT_EQ(countOpenFiles(), before + 3);
}

TEST_F(SXArrangementDocumentTest, SaysWhyASoundFileCannotBeRead) {
    // A link that leads nowhere: its name can be seen in the folder, but it can't be opened. The
    // .sxd file beside it can be read and holds no analysis, and the message must still give the
    // reason of the sound.
    std::filesystem::create_symlink("/Locked/Vox.wav", folder / "Vox.wav");
    ZKNew<ZKArchiver>()->writeRootObjectToFile("no analysis"_zk, pathOf("Vox.wav.sxd"));
    answer("OK");
    EXPECT_FALSE(document->importSoundFile(pathOf("Vox.wav")));
    EXPECT_THAT(takeQuestions(), ElementsAre("Sound file Vox.wav cannot be opened: No such file or directory."));
}

TEST_F(SXArrangementDocumentTest, SaysHowToMakeAWaveFileThatIsRead) {
    // Needs sox on the machine. With 24 bits, it writes the extensible form of the wave header,
    // and the message is to name the command that writes the plain one.
    ASSERT_EQ(std::system(("sox -n -b 24 " + folder / "Loop.wav" + " synth 1 sine").c_str()), 0);
    answer("OK");
    EXPECT_FALSE(document->importSoundFile(pathOf("Loop.wav")));
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("sox in.wav -t wavpcm out.wav")));
}

TEST_F(SXArrangementDocumentTest, LetsLoopsKeepTheirTempo) {
    constexpr double tempo = 136.9;
    const auto makeTones = [](int32_t count, double length) {
        std::vector<SampleTone> tones;
        for (int32_t index = 0; index < count; ++index)
            tones.push_back({index * length, (index + 0.9) * length, 60.0 + index % 5});
        return tones;
    };
    std::vector<SampleTone> words; // which by chance last 15 beats of the tempo that is heard
    double time = 0;
    for (int32_t word = 0; word < 25; ++word) {
        words.push_back({time, time + 0.1, 50.0 + word % 5});
        // Lets the words follow one another irregularly, between 0.13 s and 0.43 s apart, but in
        // the same way in each run: 0.13 s behind the first one and about 0.315 s behind the
        // second.
        time += 0.13 + 0.3 * std::fmod(word * 0.618, 1);
    }
    const double beat = 60 / tempo;
    struct Case {
        const char* name;
        std::vector<SampleTone> tones;
        double duration;
        double tempo;
    };
    // An expected tempo of 101 means that the sound gets that of the song: because it has no whole
    // bars, has no beat at all, or already fits. Only the first two must be known as loops of
    // their own.
    const Case cases[] = {
        {"Two bars.wav", makeTones(8, beat), 8 * beat, tempo},
        {"Two bars of a waltz.wav", makeTones(6, beat), 6 * beat, tempo},
        {"No whole bars.wav", makeTones(7, beat), 7.3 * beat, 101},
        {"Speech.wav", words, words.back().end + 0.1, 101},
        {"The song's own bars.wav", makeTones(8, 60.0 / 101), 8 * 60.0 / 101, 101},
        {"Nine beats of the song.wav", makeTones(9, 60.0 / 101), 9 * 60.0 / 101 + 0.01, 101},
    };
    for (const auto& [name, tones, duration, expectedTempo] : cases) {
        SCOPED_TRACE(name);
        document = ZKNew<SXArrangementDocument>();
        SXTimeTrack* timeTrack = document->getArrangement()->getTimeTrack();
        // The song has a tempo that differs from that of the loops, so taking over either one can
        // be told from the other.
        timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), 101, false);
        ASSERT_TRUE(document->importSoundFile(writeMelody(name, ZKSoundFileWAVE, tones, duration)));
        auto* melody = document->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>();
        auto* sourceWave = melody->getSourceWaves()->getFirstObject<SXSourceWave>();
        EXPECT_NEAR(sourceWave->getTimeTrack()->getFirstBarPosition()->getTempo(), expectedTempo, 0.1);
        EXPECT_EQ(timeTrack->getFirstBarPosition()->getTempo(), 101);
        // For these, there is no tempo to be adapted. The rest is about the two loops at 136.9
        // bpm.
        if (expectedTempo == 101)
            continue;
        EXPECT_NEAR(melody->getLastNoteEndTime(), duration, 0.05);
        melody->adaptOriginalTimingToScore();
        // Fitted to the song, the loop keeps its count of beats. Two bars last 8 * 60 / 136.9,
        // about 3.51 s, and at 101 bpm about 4.75 s.
        EXPECT_NEAR(melody->getLastNoteEndTime(), duration * tempo / 101, 0.05);
    }
}

TEST_F(SXArrangementDocumentTest, LetsStemsKeepTheirTempoAlsoWhenTheSongHasAnotherOne) {
    constexpr double tempo = 96;
    // Half a beat: 30 / 96 = 0.3125 s. The files last 37.5 of them, about 11.72 s, which is no
    // whole number of bars.
    constexpr double eighth = 30 / tempo;
    constexpr double duration = 37.5 * eighth;
    struct Stem {
        const char* name;
        int32_t firstEighth; ///< the end of its silence
        int32_t length;      ///< of its notes, in eighths
    };
    const Stem stems[] = {{"Bass.wav", 0, 1}, {"Lead.wav", 4, 1}, {"Strings.wav", 16, 8}}; // too few to tell a tempo
    for (const double newTempo : {110.0, 120.0}) {
        const bool isNewSong = newTempo == 120; // which nobody has chosen
        document = ZKNew<SXArrangementDocument>();
        SXArrangement* song = document->getArrangement();
        SXTimeTrack* timeTrack = song->getTimeTrack();
        if (isNewSong)
            timeTrack->_setDetectionState(SXTimeIsFromUser);
        for (const auto& [name, firstEighth, length] : stems) {
            SCOPED_TRACE(name + std::to_string(newTempo));
            std::vector<SampleTone> tones;
            // The tones stop at 36 eighths, before the file ends. The strings have only two of
            // them, at eighths 16 and 24.
            for (int32_t start = firstEighth; start + length <= 36; start += length)
                tones.push_back({start * eighth, (start + 0.9 * length) * eighth, 60.0 + start % 5});
            // The number of the round goes in front of the name, so the second round writes files
            // of its own and finds no analyses of the first one.
            ASSERT_TRUE(document->importSoundFile(
                writeMelody(std::to_string(isNewSong) + name, ZKSoundFileWAVE, tones, duration)));
            SXMelody* melody = song->getMelodiesWithNotes()->getLastObject<SXMelody>();
            auto* sourceWave = melody->getSourceWaves()->getFirstObject<SXSourceWave>();
            EXPECT_NEAR(sourceWave->getTimeTrack()->getFirstBarPosition()->getTempo(), tempo, 0.1);
            // Brings the stem to the new tempo in one of two ways. As long as the song has another
            // one, the song is changed and the melody follows. Once the song has it, the melody is
            // adapted to the score.
            if (timeTrack->getFirstBarPosition()->getTempo() != newTempo) {
                timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), newTempo, false);
                melody->updateNoteTimesFromTimeTrack(nullptr);
            } else
                melody->adaptOriginalTimingToScore();
            std::vector<double> starts;
            for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
                if (!note->isSilence())
                    starts.push_back(note->getStartTime());
            ASSERT_FALSE(starts.empty());
            // What stood at a certain beat must still stand there. The strings begin at 16 *
            // 0.3125 = 5 s, which becomes 5 * 96 / 120 = 4 s at 120 bpm.
            EXPECT_NEAR(starts.front(), tones.front().start * tempo / newTempo, 0.05);
            EXPECT_NEAR(starts.back(), tones.back().start * tempo / newTempo, 0.05);
        }
    }
}

TEST_F(SXArrangementDocumentTest, LetsPhrasesFollowASongThatChangesItsTempo) {
    SXTimeTrack* timeTrack = document->getArrangement()->getTimeTrack();
    timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), 110, false);
    // The song goes at 110 bpm for 32 quarter notes and at 90 from there on. The forty tones thus
    // pass the change and have eight beats behind it.
    timeTrack->toggleBarPositionAtTime(true, timeTrack->getTimeForQuarterNotes(32));
    timeTrack->setTempoOfBarPosition(timeTrack->getLastBarPosition(), 90, true);
    std::vector<SampleTone> tones;
    // The tones are laid on the beats of the song itself, so the phrase slows down where the song
    // does.
    for (int32_t beat = 0; beat < 40; ++beat)
        tones.push_back(
            {timeTrack->getTimeForQuarterNotes(beat), timeTrack->getTimeForQuarterNotes(beat + 0.9), 60.0 + beat % 5});
    ASSERT_TRUE(document->importSoundFile(writeMelody("Sung along.wav", ZKSoundFileWAVE, tones)));
    auto* melody = document->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>();
    melody->adaptOriginalTimingToScore();
    // The phrase already fits the score, so adapting it must leave its end in place, 0.1 s behind
    // the last tone. Read as a phrase of a single tempo, it would be bent.
    EXPECT_NEAR(melody->getLastNoteEndTime(), tones.back().end + 0.1, 0.05);
}

TEST_F(SXArrangementDocumentTest, TakesSoundFilesBackOut) {
    ZKUndoManager* undoManager = document->getUndoManager();
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    // Ends the step for undoing. Without this, both imports could become one step, and the first
    // undo would take both out.
    undoManager->closeCurrentFrame();
    const std::string lead = notes();
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    undoManager->closeCurrentFrame();
    const std::string both = notes();
    document->undo();
    EXPECT_EQ(notes(), lead);
    document->undo();
    EXPECT_EQ(notes(), "");
    EXPECT_EQ(document->getArrangement()->getTracks()->getCount(), 8);
    // Undoing as far as the song was new also takes back that it was edited.
    EXPECT_FALSE(document->isDocumentEdited());
    document->redo();
    document->redo();
    EXPECT_EQ(notes(), both);
    undoManager->removeAllActions();
}

TEST_F(SXArrangementDocumentTest, PlaysTheBarsOfTheFirstMelody) {
    struct Case {
        // The range must cover the phrase and end on a round position: the first phrase goes to
        // 7.9 and gets 0 to 8, and the second one goes to 0.8 and gets 0 to 1.
        std::vector<SampleTone> tones;
        double start, end;
    };
    for (const Case& phrase : {Case{{{0.1, 2, 60}, {2, 4, 62}, {4, 6, 64}, {6, 7.9, 65}}, 0, 8},
                               Case{{{0, 0.4, 60}, {0.4, 0.8, 67}}, 0, 1}}) {
        document = ZKNew<SXArrangementDocument>();
        document->getArrangement()->getTimeTrack()->_setDetectionState(SXTimeIsFromUser);
        ASSERT_TRUE(document->importSoundFile(
            writeMelody("Phrase" + std::to_string(phrase.end) + ".wav", ZKSoundFileWAVE, phrase.tones)));
        EXPECT_EQ(document->getArrangement()->getArrPlayRangeStartPos(), phrase.start);
        EXPECT_EQ(document->getArrangement()->getArrPlayRangeEndPos(), phrase.end);
    }
}

// The first bar line lies on an attack, which comes after the file's beginning.
// Where bars move below the notes, it tells whether the locators go along.
TEST_F(SXArrangementDocumentTest, KnowsWhoHasSetItsLocatorsOnceItIsOpenedAgain) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    chooser.answer = {folder / "Song.sar"};
    // Saves the song and reads it with another document, so the answer comes from the file and not
    // from memory.
    const auto isAroundSoundAfterReopening = [this] {
        EXPECT_TRUE(document->save());
        const ZKRef<SXArrangementDocument> opened = ZKNew<SXArrangementDocument>();
        EXPECT_TRUE(opened->readFromFile(pathOf("Song.sar")));
        return opened->getArrangement()->playRangeIsAroundSound();
    };
    EXPECT_TRUE(isAroundSoundAfterReopening());
    // Sets the range as a user does. The song must remember that, or the locators would later be
    // moved along with the bars against his wish.
    document->getArrangement()->setPlayRangeUnsnapped(0, 1, true);
    EXPECT_FALSE(isAroundSoundAfterReopening());
}

TEST_F(SXArrangementDocumentTest, StandsAtTheFirstBarOfARecording) {
    // Once the sound begins at once, and once after 0.7 s of silence. The position must be on the
    // first bar in both, and not at the beginning of the file.
    for (const double silence : {0.0, 0.7}) {
        std::vector<SampleTone> tones;
        for (const double pitch : {57, 59, 60, 62, 64, 62, 60, 59}) {
            const double start = silence + 0.4 * static_cast<double>(tones.size());
            tones.push_back({start, start + 0.4, pitch});
        }
        document = ZKNew<SXArrangementDocument>();
        // A sound file is read as a document here, which makes a new song of it.
        ASSERT_TRUE(
            document->readFromFile(writeMelody("After" + std::to_string(silence) + ".wav", ZKSoundFileWAVE, tones)));
        const SXArrangement* song = document->getArrangement();
        const auto position = song->getTimeTrack()->getBarBeatSubBeatTickForTime(song->getArrCurrentPos());
        // Bars, beats and their parts count from 1, and ticks from 0, so 1, 1, 1, 0 is the very
        // first position.
        EXPECT_THAT((std::array{position.bar, position.beat, position.subBeat, position.tick}), ElementsAre(1, 1, 1, 0))
            << song->getArrCurrentPos();
        EXPECT_LE(song->getArrCurrentPos(), silence + 0.001) << "the first note is heard from its beginning";
    }
}

// -- The tempo of a host

class HostTempo {
public:
    // Lets the program be the client of a host with this tempo as long as the object lives. The
    // time manager is shared by all tests, so the destructor sets it back to standing alone.
    explicit HostTempo(double tempo) {
        timeManager->setClientMode(ZKAudioTimeManager::ReWire2Client);
        timeManager->_setTempo(tempo);
    }
    ~HostTempo() { timeManager->setClientMode(ZKAudioTimeManager::StandAlone); }

private:
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
};

TEST_F(SXArrangementDocumentTest, MayBeStretchedToTheTempoOfAHost) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
    SXTimeTrack* timeTrack = document->getArrangement()->getTimeTrack();
    // Sets the song's tempo and then finds the score positions of its notes anew, so that a later
    // change of tempo starts from the new score.
    const auto setTempo = [&](double tempo) {
        timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), tempo, true);
        document->getArrangement()->getMelodiesWithNotes()->getObjectAtIndex<SXMelody>(0)->findScorePositions(nullptr,
                                                                                                              0);
    };
    setTempo(119.5);
    {
        const HostTempo host(120);
        // 119.5 bpm is within half a beat of the host. No answer is prepared for this call, and
        // the check further below finds only the question that the next one asks.
        document->askToStretchToHostTempo(); // near enough
        setTempo(118);
        answer("Keep");
        document->askToStretchToHostTempo();
        EXPECT_THAT(takeQuestions(),
                    ElementsAre(StartsWith("The opened file has a tempo of 118 bpm but the ReWire host "
                                           "is running at 120 bpm.")));
        // With "Keep", the song stays at its own tempo although the host runs at another one.
        EXPECT_EQ(timeTrack->getFirstBarPosition()->getTempo(), 118);
    }
    // By half a tempo at most; the rest is counted otherwise.
    setTempo(100);
    const double end = document->getArrangement()->getLastNoteEndTime();
    // This host lives to the end of the test, while the one above was gone with its block. The two
    // must not overlap, as the first destructor would end the mode for both.
    const HostTempo host(240);
    answer("Stretch");
    document->askToStretchToHostTempo();
    EXPECT_NEAR(timeTrack->getFirstBarPosition()->getTempo(), 240, 1e-6);
    // From 100 to 240 bpm would be 2.4 times as fast. Counted in half time, 240 is 120, so the
    // notes are stretched only by 1.2, while the tempo is shown as 240.
    EXPECT_NEAR(document->getArrangement()->getLastNoteEndTime(), end / 1.2, 0.05);
}

} // namespace
