/*
 * Checks how a source wave estimates tuning, key and scale from a list of notes. The fixture
 * writes a sound with its analysis to a folder, opens it through the shared pool and builds notes
 * that belong to that wave, differing just in pitch and length. The tests pass such lists to the
 * static detection methods and compare what comes back.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "SampleAnalysis.h"

#include <gtest/gtest.h>

namespace {

// A hundred cents make a semitone, and 6000 falls on key base note 0, so 6900 gives 6900 % 1200 /
// 100 = 9.
struct SamplePitch {
    float cents;
    double duration = 1;
};

/// Notes of an analysed sound that has a key.
class SXSourceWaveTuning : public testing::Test {
protected:
    void SetUp() override {
        ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
        wave = openSampleWave(folder / "Take.wav");
        ASSERT_TRUE(wave->hasTonalNotes());
    }
    void TearDown() override { SXSourceWavePool::getSharedPool()->removeSourceWave(wave); }

    ZKList* makeNotes(std::initializer_list<SamplePitch> pitches) {
        ZKList* notes = ZKList::createWithObjects();
        for (const auto& [cents, duration] : pitches) {
            const ZKRef<SXMelodyNote> note = ZKNew<SXMelodyNote>();
            note->setSourceWave(wave);
            note->initWithTimesAndPitch(0, 0, duration, cents);
            note->_setPitchQuality(1);
            notes->addObject(note);
        }
        return notes;
    }

    ZKPoolScope pool;
    TestFolder folder;
    ZKRef<SXSourceWave> wave;
};

TEST_F(SXSourceWaveTuning, FindsHowFarTheNotesAreOut) {
    EXPECT_EQ(SXSourceWave::estimateTuningOffset(makeNotes({})), 0);
    EXPECT_EQ(SXSourceWave::estimateTuningOffset(makeNotes({{6070}, {6270}, {-1230}})), -30);
    // Halfway between two semitones the offset comes out as +50, not -50.
    EXPECT_EQ(SXSourceWave::estimateTuningOffset(makeNotes({{6050}, {7250}})), 50);
    // The longer note decides: its offset is 10 and that of 6260 is -40, while a mean weighted by
    // duration would give 0.
    EXPECT_EQ(SXSourceWave::estimateTuningOffset(makeNotes({{6010, 4}, {6260, 1}})), 10);
}

TEST_F(SXSourceWaveTuning, FindsMajorAndMinorKeys) {
    const auto detect = [](ZKList* notes) { return SXSourceWave::detectKey(notes, nullptr); };
    EXPECT_EQ(detect(makeNotes({}))->getKeyBaseNote(), 0);
    EXPECT_EQ(detect(makeNotes({{6000}, {6400}, {6700}}))->getKeyBaseNote(), 0);
    EXPECT_FALSE(detect(makeNotes({{6000}, {6400}, {6700}}))->isMinorPattern());
    EXPECT_EQ(detect(makeNotes({{6200}, {6400}, {6600}, {6700}, {6900}, {7300}}))->getKeyBaseNote(), 2);

    // These pitches fit C major as well; the long A and E are what tip the result to A minor.
    ZTToneScale* minor = detect(makeNotes({{6900, 9}, {6000}, {6400, 4}, {7100}}));
    EXPECT_EQ(minor->getKeyBaseNote(), 9);
    EXPECT_TRUE(minor->isMinorPattern());

    // Were this offset taken off the notes, 6000 would become 5940, round to 5900 and lead to key
    // 11.
    wave->getToneScale()->_setTuningOffset(60);
    EXPECT_EQ(detect(makeNotes({{6000}, {6400}, {6700}}))->getKeyBaseNote(), 0) << "the sound's former scale counts";
}

TEST_F(SXSourceWaveTuning, AssignsTheNotesToTheScaleItFinds) {
    ZKList* notes = makeNotes({{6030}, {6430}, {6730}});
    ZTToneScale* tuned = SXSourceWave::detectToneScale(notes, nullptr, true, 20);
    EXPECT_EQ(tuned->getTuningOffset(), 30);
    EXPECT_EQ(tuned->getKeyBaseNote(), 0);
    EXPECT_EQ(SXSourceWave::detectToneScale(notes, nullptr, false, 20)->getTuningOffset(), 0);
}

} // namespace
