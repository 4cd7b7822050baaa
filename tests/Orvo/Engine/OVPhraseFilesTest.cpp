/*
 * Makes arrangements out of recordings, folders, songs and entries of a soundbank, all through
 * OVNewPhraseWithFilePath(), and checks their tracks, loop ranges and sound files. The kind of
 * input decides the result: one recording gives one track, a folder gives one for each recording,
 * and a song brings its own sounds along. A path that leads to nothing usable gives null. Phrases
 * that were made are let go with releaseResources() before their last reference ends.
 */
#include "Orvo/Engine/OVPhraseFiles.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Orvo/Engine/OVSoundbank.h"
#include "Orvo/Engine/OVSoundbankWriter.h"
#include "tests/Orvo/Engine/SampleInstrument.h"

#include <gtest/gtest.h>

namespace {

class OVPhraseFilesTest : public testing::Test {
protected:
    // The pool is shared by the whole process, so this holds beyond the single test.
    OVPhraseFilesTest() { SXSourceWavePool::getSharedPool()->setInteractive(false); }

    // Outlives the recordings, as members are destroyed in reverse order.
    ZKPoolScope pool;
    SampleRecordings recordings;
};

TEST_F(OVPhraseFilesTest, MakesALoopOfARecording) {
    const ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(recordings.write("bass.wav", {45, 48, 50, 45}));
    ASSERT_TRUE(phrase);
    EXPECT_EQ(phrase->getTracks()->getCount(), 1);
    // At least 4, since the analysis may split a note, but must not miss one of the four.
    EXPECT_GE(phrase->getTrackAtIndex(0)->getMelody()->getMelodyNotes()->getCount(), 4);
    EXPECT_DOUBLE_EQ(phrase->getArrPlayRangeStartPos(), 0);
    // Four notes of about half a second each make 2 seconds.
    EXPECT_NEAR(phrase->getArrPlayRangeEndPos(), 2, 0.05);
    EXPECT_TRUE(phrase->getArrLoopMode());
    phrase->releaseResources();
}

TEST_F(OVPhraseFilesTest, MakesATrackOfEachRecordingInAFolder) {
    recordings.write("a.wav", {60, 62});
    recordings.write("b.wav", {48, 50});
    // Without a name, pathOf() is the folder itself.
    const ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(recordings.pathOf());
    ASSERT_TRUE(phrase);
    EXPECT_EQ(phrase->getTracks()->getCount(), 2);
    phrase->releaseResources();
}

// Somebody else may go on with the song that still has the old name.
TEST_F(OVPhraseFilesTest, ReadsACopiedSongWithTheSoundsThatWereCopiedAlong) {
    const std::filesystem::path folder = recordings.pathOf()->getPosixPath()->getUTF8String();
    std::filesystem::create_directory(folder / "Gig.sar Audio");
    const ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(recordings.write("Gig.sar Audio/bass.wav", {45, 48}));
    // The archive path is set for the time of writing, so that the phrase is encoded as part of
    // this song. It is static, so it has to be reset below, or it would also apply to whatever is
    // archived or read next.
    SXArrangement::setCurrentArchivePath(recordings.pathOf("Gig.sar")->getPosixPath());
    ASSERT_TRUE(ZKNew<ZKArchiver>()->writeObjectsToFile(ZKDictionary::createWithObjectsAndKeys(phrase.get(), "DATA"_zk),
                                                        recordings.pathOf("Gig.sar")));
    SXArrangement::setCurrentArchivePath(nullptr);
    phrase->releaseResources();

    // The old song and its sounds stay in place. A copy that still pointed to them would load
    // without an error, so the test compares the path of the sound and not just the success.
    std::filesystem::copy(folder / "Gig.sar", folder / "Solo.sar");
    std::filesystem::copy(folder / "Gig.sar Audio", folder / "Solo.sar Audio");
    const ZKRef<SXArrangement> copy = OVNewPhraseWithFilePath(recordings.pathOf("Solo.sar"));
    ASSERT_TRUE(copy);
    EXPECT_TRUE(
        copy->getSoundFilePaths()->getFirstObject<ZKFilePath>()->isEqual(recordings.pathOf("Solo.sar Audio/bass.wav")));
    copy->releaseResources();
}

// Else they would drift from the song while their key is held.
TEST_F(OVPhraseFilesTest, MakesLoopsOfWholeBeatsAtAnyTempo) {
    const SampleBeats beats;
    for (const double tempo : {93.333, 96.96, 100.0, 120.0}) {
        SCOPED_TRACE(tempo);
        const ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(beats.writeBeats("Loop.wav", tempo));
        ASSERT_TRUE(phrase);
        // The end is converted with the phrase's own time track and must be exactly 8 quarter
        // notes. At 120 that is 4 seconds, at 100 it is 4.8, and at 93.333 it is about 5.143,
        // where a small error in the tempo would miss the beat.
        EXPECT_EQ(phrase->getTimeTrack()->getQuantaForTime(phrase->getArrPlayRangeEndPos()),
                  8 * SXQuantaPerQuarterNote);
        phrase->releaseResources();
        // The next round writes another recording under the same name. What this file holds
        // belongs to the present one and must not be applied to it.
        std::filesystem::remove(beats.pathOf("Loop.wav.sxd")->getPosixPath()->getUTF8String());
    }
}

TEST_F(OVPhraseFilesTest, MakesNothingOfOtherFiles) {
    EXPECT_FALSE(OVNewPhraseWithFilePath(nullptr));
    // Nothing has been written yet, so this folder is empty.
    EXPECT_FALSE(OVNewPhraseWithFilePath(recordings.pathOf()));
    EXPECT_FALSE(OVNewPhraseWithFilePath(recordings.pathOf("missing.wav")));
}

TEST_F(OVPhraseFilesTest, ReadsPhrasesOutOfASoundbank) {
    recordings.write("lead.wav", {60, 64, 67});
    std::filesystem::create_directory(recordings.pathOf("Basses")->getPosixPath()->getUTF8String());
    recordings.write("Basses/low.wav", {36, 38, 40, 41});
    ZKFilePath* file = recordings.pathOf("demo.vaspen");
    OVSoundbankWriter writer("com.example.demo"_zk, "Demo"_zk, "Play it."_zk);
    std::vector<int32_t> numbers;
    // The writer reports each recording once, counted from 1, including the one in the subfolder.
    writer.setProgress([&](int32_t number, int32_t, ZKString*) { numbers.push_back(number); });
    ASSERT_TRUE(writer.write(recordings.pathOf(), file));
    EXPECT_EQ(numbers, (std::vector<int32_t>{1, 2}));

    const ZKRef<OVSoundbank> soundbank = OVSoundbank::createSoundbankWithPath(file);
    ASSERT_TRUE(soundbank);
    EXPECT_TRUE(soundbank->getTitle()->isEqual("Demo"_zk));
    EXPECT_TRUE(soundbank->getAgreementText()->isEqual("Play it."_zk));
    ZKFileArchive* archive = soundbank->openFileArchive();
    // The pool gets the archive under the identifier of the soundbank before a phrase is read out
    // of it.
    SXSourceWavePool::getSharedPool()->resetArchiveEntry(archive, soundbank->getIdentifier());
    const ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(archive->getFilePathForPosixPath("/Basses/low.wav"_zk));
    ASSERT_TRUE(phrase);
    // Tells the two recordings apart: low.wav has four notes and lasts 2 seconds, while lead.wav
    // with three would end at about 1.5.
    EXPECT_NEAR(phrase->getArrPlayRangeEndPos(), 2, 0.05);
    phrase->releaseResources();
}

} // namespace
