/*
 * Renders demo phrases, writes them to a soundbank file and reads that file back through the
 * engine, so that what a player gets is compared with what each DemoPhrase promised. Rendering is
 * first checked by itself, with one note from a fresh synthesizer and from one that has just
 * played another program. The round trip then opens the phrases one after another and compares
 * length, tempo and pitch, with counts that keep it from passing on nothing.
 */
#include "tools/Play/DemoSoundbank.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Orvo/Engine/OVPhraseFiles.h"
#include "Orvo/Engine/OrvoEngine.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"
#include "tools/Play/MelodySynthesizer.h"
#include "tools/Play/PhraseProgram.h"
#include "tools/Play/Progress.h"

#include <gtest/gtest.h>

namespace {

/// The pitch of the first note that the detection has found, as a MIDI key; 0 for a sound that has none.
double findFirstPitch(SXSourceWave* wave) {
    // Note pitches are in cents, so 6000 gives key 60.
    if (wave->hasTonalNotes())
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(wave->getNotes()))
            if (!note->isSilence())
                return note->getPitch() / 100;
    return 0;
}

TEST(DemoSoundbank, RecordsEachNoteByItself) {
    constexpr int32_t organ = 16, flute = 73, key = 60;
    const StereoSound alone = MelodySynthesizer().playNote(flute, key, 0.5);
    MelodySynthesizer synthesizer;
    synthesizer.playNote(organ, key, 1);
    // A tail of the organ note left in the synthesizer would show as a difference from the flute
    // alone.
    const StereoSound next = synthesizer.playNote(flute, key, 0.5);
    ASSERT_EQ(next.getFrameCount(), alone.getFrameCount());
    for (size_t frame = 0; frame < next.getFrameCount(); ++frame)
        ASSERT_NEAR(next.left[frame], alone.left[frame], 0.01) << frame;
}

TEST(DemoSoundbank, HoldsEachPhraseInItsTempoAndKey) {
    const ZKPoolScope pool;
    SXSourceWavePool::getSharedPool()->setInteractive(false);
    std::vector<DemoPhrase> phrases = DemoPhrase::createAll();
    // Of the instruments only key 60 is kept; phrases outside that folder all stay.
    std::erase_if(phrases, [](const DemoPhrase& phrase) {
        return phrase.place.starts_with("Instruments/") && !phrase.place.ends_with("/60");
    });
    EXPECT_GT(phrases.size(), 30);
    const TestFolder folder;
    Progress progress(false);
    DemoSoundbank::write(folder / "Demo.vaspen", phrases, progress);

    const ZKRef<OVSoundbank> soundbank = OVSoundbank::createSoundbankWithPath(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "Demo.vaspen")));
    ASSERT_TRUE(soundbank);
    EXPECT_GT(soundbank->getAgreementText()->getLength(), 100);
    ZKFileArchive* archive = soundbank->openFileArchive();
    SXSourceWavePool::getSharedPool()->resetArchiveEntry(archive, soundbank->getIdentifier());
    int32_t tonalCount = 0;
    for (const DemoPhrase& expected : phrases) {
        SCOPED_TRACE(expected.place);
        const ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(
            archive->getFilePathForPosixPath(ZKString::createWithUTF8String("/" + expected.place + ".wav")));
        ASSERT_TRUE(phrase);
        auto* wave = phrase->getSourceWaves()->getLastObject<SXSourceWave>();
        if (expected.beats > 0) {
            // A recording of 2 seconds at 120 quarter notes a minute gives 120 * 2 / 60 = 4 beats.
            EXPECT_NEAR(phrase->getPlayParameters()->baseTempo * wave->getDuration() / 60, expected.beats, 0.01);
            EXPECT_NEAR(phrase->getArrPlayRangeEndPos(), wave->getDuration(), 0.001);
        }
        EXPECT_TRUE(wave->hasTonalNotes() || !expected.place.starts_with("Leads/")) << "its melody can be edited";
        // A phrase without a key or without a detected pitch is passed over, so the compared ones
        // are counted and must exceed 20.
        if (const double pitch = findFirstPitch(wave); expected.key > 0 && pitch > 0) {
            EXPECT_NEAR(pitch, expected.key, 0.4);
            ++tonalCount;
        }
        phrase->releaseResources();
    }
    EXPECT_GT(tonalCount, 20);

    const PhraseProgram withoutFolder(soundbank, "Unknown");
    // A folder that the soundbank lacks still leaves a program with a phrase on key 36.
    EXPECT_TRUE(withoutFolder.hasPhrase(36));
    EXPECT_FALSE(withoutFolder.hasPhrase(35)) << "where the editor can't show it";
}

} // namespace
