/*
 * Checks what a wave segment hands to the player: the fields of SXPlaySegment, its tables of
 * gains, pitches and periods, the list of notes and the vocoder's marks, and besides these the
 * tables for MIDI. After notes are changed directly, the change has to be marked and the pending
 * updates flushed before the tables are read, which PlayedMelody::update does in one call. Tables
 * by time have 441 frames to a second, and the sample's segment begins one second into the song.
 */
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/Segments/SXTransformationFilter.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// The sample's notes are half a second long and rise by semitones from C 4; every fourth one is a silence. The sound
// itself stays at 440 Hz.
struct PlayedMelody : SampleMelody {
    explicit PlayedMelody(int32_t noteCount = 6)
        : SampleMelody(1, noteCount), segment(melody->getWaveSegmentOfFirstNote()) {
        // The first tables wait for a flush too, and the tests read them right away.
        SXWaveSegment::flushPendingTableUpdates();
    }

    const SXPlaySegment& getPlayed() const { return segment->getPlaySegment()->get(); }
    void update(int32_t change) {
        segment->invalidateTablesForChange(change, nullptr);
        SXWaveSegment::flushPendingTableUpdates();
    }

    SXWaveSegment* segment;
};

TEST(SXWaveSegmentPlaying, TellsThePlayerAllItNeeds) {
    PlayedMelody sample;
    const SXPlaySegment& played = sample.getPlayed();
    EXPECT_TRUE(played.isEnabled);
    EXPECT_EQ(played.soundFile.get(), sample.sourceWave->getSoundFile());
    EXPECT_EQ(played.fileStartSample, 0);
    // Half a second is 4000 samples, at 8000 samples per second.
    EXPECT_EQ(played.sampleCount, 6 * 4000);
    EXPECT_FALSE(played.isStereo);
    EXPECT_NEAR(played.activeStart, 1, 1e-4);
    EXPECT_NEAR(played.activeEnd, 4, 1e-4);
    // 3 s of 441 frames make 1323, and the map has one entry more than there are frames.
    EXPECT_EQ(played.timeMapCount, 1323);
    EXPECT_EQ(played.timeMap->size(), 1324u);
    EXPECT_EQ(played.playMode, 5);
    EXPECT_EQ(played.sourceCurveA, sample.sourceWave->getPeriodTable());
    EXPECT_EQ(played.melodyValues, sample.melody->getPlayValues());

    EXPECT_THAT(*played.segmentTableA, Each(1));
    EXPECT_THAT(*played.segmentTableB, Each(FloatNear(440, 0.01f)));
}

TEST(SXWaveSegmentPlaying, ListsNotesByTheirAnchors) {
    PlayedMelody sample;
    sample.getNote(1)->_setPitchOffset(1200);
    sample.update(SXPitchChange);
    const std::vector<double>& list = *sample.getPlayed().timeList;
    // Two leading values are followed by six for each of the five sounding notes and six for the
    // end: 2 + 30 + 6 = 38.
    ASSERT_EQ(list.size(), 5u * 6 + 8); // without the silence
    EXPECT_EQ(list[0], 5.5);
    EXPECT_EQ(list[1], 5.5);
    // The second note plays at 1.5 s and lies at 0.5 s in the sound. Its C sharp 4 of 277.18 Hz is
    // raised by 1200 cents to 554.36 Hz, which is the factor 2.0 before it.
    const std::vector<double> second(list.begin() + 8, list.begin() + 14);
    EXPECT_THAT(second, Pointwise(DoubleNear(0.01), {1.5, 0.5, 0.0, 2.0, 554.36, 1.5}));
    // The end is at 4 s in the song and 3 s in the sound, with the pitch of the last note, F 4.
    const std::vector<double> end(list.begin() + 32, list.end());
    EXPECT_THAT(end, Pointwise(DoubleNear(0.01), {4.0, 3.0, 0.0, 1.0, 349.23, 4.0}));

    // A silence that begins the segment is there nevertheless.
    sample.getNote(0)->_setNoteType(SXMelodyNote::Silence);
    sample.update(SXPitchChange);
    // The leading silence and four sounding notes again make five entries; the silence at index 3
    // is still left out.
    EXPECT_EQ(sample.getPlayed().timeList->size(), 5u * 6 + 8);
    // Index 7 is the last of the first note's six values.
    EXPECT_DOUBLE_EQ((*sample.getPlayed().timeList)[7], sample.getPlayed().activeStart);
}

TEST(SXWaveSegmentPlaying, MarksWhereTheVocoderBeginsAnew) {
    PlayedMelody sample;
    // Applying an algorithm needs no marked change, just the flush.
    sample.segment->applyPlayAlgorithm(SXPlayAlgorithmParams::createPercussive());
    SXWaveSegment::flushPendingTableUpdates();
    EXPECT_EQ(sample.getPlayed().playMode, 4);
    const std::vector<uint8_t>& bins = *sample.getPlayed().segmentTableE;
    ASSERT_EQ(bins.size(), 5u * 1024);
    // Each listed note has a block of 1024 bins. This takes the first bin and both sides of the
    // border between 199 and 200, where the marks of the first note go from 3 to 0.
    const auto getBins = [&](size_t note) {
        return std::array{bins[note * 1024], bins[note * 1024 + 199], bins[note * 1024 + 200]};
    };
    EXPECT_THAT(getBins(0), ElementsAre(3, 3, 0));
    EXPECT_THAT(getBins(1), ElementsAre(3, 1, 1));

    sample.segment->applyPlayAlgorithm(SXPlayAlgorithmParams::createPlain());
    SXWaveSegment::flushPendingTableUpdates();
    EXPECT_EQ(sample.getPlayed().playMode, 2);
}

TEST(SXWaveSegmentPlaying, LeavesWhatSoundsAsItIs) {
    PlayedMelody sample;
    // Copies the struct, which shares its tables by pointer, and then the pitches by value. A
    // change must build a new pitch table, because a holder of the old struct goes on reading the
    // old one.
    const SXPlaySegment before = sample.getPlayed();
    const std::vector<float> pitches = *before.segmentTableB;
    sample.getNote(2)->_setPitchOffset(500);
    sample.update(SXPitchChange);
    EXPECT_EQ(*before.segmentTableB, pitches);
    EXPECT_NE(*sample.getPlayed().segmentTableB, pitches);
    // Compares pointers: a change of pitch must not replace the gains.
    EXPECT_EQ(sample.getPlayed().segmentTableA, before.segmentTableA);

    sample.segment->removeFromMelody();
    EXPECT_FALSE(sample.getPlayed().isEnabled);
}

TEST(SXWaveSegmentPlaying, FadesAroundMutedNotes) {
    PlayedMelody sample;
    sample.getNote(1)->_setIsMuted(true);
    sample.getNote(4)->_setAmplitude(0.5f);
    sample.update(SXMuteChange);
    const std::vector<float>& gains = *sample.getPlayed().segmentTableA;
    // The muted note lasts from 0.5 to 1. Its fades are short and over within 5 ms inside the gap
    // or after it, and the neighbours are still at full level 10 ms before.
    const auto getGain = [&](double time) { return gains[static_cast<size_t>(sample.segment->getFrameIndex(time))]; };
    EXPECT_EQ(getGain(0.49), 1);
    EXPECT_EQ(getGain(0.505), 0);
    EXPECT_EQ(getGain(0.99), 0);
    EXPECT_EQ(getGain(1.005), 1);
    EXPECT_EQ(getGain(1.94), 1);
    // A change of level is spread around the border between two notes: halfway from 1 to 0.5 at
    // the start of the note at 2, and done by 2.06.
    EXPECT_NEAR(getGain(2), 0.75, 0.05);
    EXPECT_EQ(getGain(2.06), 0.5);
}

TEST(SXWaveSegmentPlaying, KeepsFormantsAsFarAsItIsAsked) {
    // With full correction a small shift of 40 cents still moves the formants along, 75 cents move
    // them by half, and an octave leaves them in place. Without correction they follow the pitch,
    // so an octave gives 2. A formant other than 1 ends the leeway for small shifts: 1.5 stays
    // 1.5. Half a correction leaves half of the octave, a factor of sqrt(2), which is multiplied
    // by the formant 2.
    struct {
        float correction, shift, formant;
        double expectedRatio;
    } const cases[] = {
        {1, 40, 1, std::exp2(40 / 1200.0)},
        {1, 75, 1, std::exp2(0.5 * 75 / 1200)},
        {1, 1200, 1, 1},
        {0, 1200, 1, 2},
        {1, 40, 1.5f, 1.5},
        {0.5f, 1200, 2, 2 * std::sqrt(2)},
    };
    for (const auto& [correction, shift, formant, expectedRatio] : cases) {
        SCOPED_TRACE(shift);
        PlayedMelody sample(1);
        const ZKRef<SXPlayAlgorithmParams> params = ZKNew<SXPlayAlgorithmParams>();
        params->_formantCorrection = correction;
        sample.segment->applyPlayAlgorithm(params);
        sample.getNote(0)->_setPitchOffset(shift);
        sample.getNote(0)->_setFormant(formant);
        sample.update(SXPitchChange);
        // A period of 440 Hz is 8000 / 440 = 18.18 samples long, and raising the formants shortens
        // it by the ratio. Frame 50 lies well within the single note.
        EXPECT_NEAR((*sample.getPlayed().segmentTableC)[50], 8000 / 440.0 / expectedRatio, 1e-4);
    }
}

TEST(SXWaveSegmentPlaying, IsHeardAtAssignedPitches) {
    PlayedMelody sample;
    sample.getNote(0)->_setPitchOffset(30);
    sample.update(SXPitchChange);
    // Switching takes effect at once, without a flush. Frame 100 is 0.23 s in and so belongs to
    // the first note.
    sample.segment->setPlaysAssignedPitches(true);
    EXPECT_EQ(sample.getPlayed().playMode, 5);
    const float assignedPitch = sample.getNote(0)->getAssignedPitch(SXPitchModeFree, nullptr);
    EXPECT_EQ((*sample.getPlayed().segmentTableB)[100], ZTToneScale::centsToHertz(assignedPitch));
    sample.segment->setPlaysAssignedPitches(false);
    EXPECT_NEAR((*sample.getPlayed().segmentTableB)[100], 440 * std::exp2(30 / 1200.0), 0.01);
}

TEST(SXWaveSegmentPlaying, WeighsTransients) {
    PlayedMelody sample(1);
    // The weights fit a straight line from 0.1 to 0.6: (0.35 - 0.1) / 0.5 = 0.5.
    for (const auto& [attack, weight] : {std::pair{0.35f, 0.5f}, {0.1f, 0.0f}, {0.6f, 1.0f}}) {
        const ZKRef<SXPlayAlgorithmParams> params = ZKNew<SXPlayAlgorithmParams>();
        params->_attackValue = attack;
        sample.segment->applyPlayAlgorithm(params);
        EXPECT_NEAR(sample.segment->getTransientWeight(), weight, 1e-6);
    }
    sample.segment->applyPlayAlgorithm(SXPlayAlgorithmParams::createPercussive());
    EXPECT_EQ(sample.segment->getTransientWeight(), 0);
}

// -- MIDI

TEST(SXWaveSegmentPlaying, BendsTowardsASurePitchFromTheStartOfANote) {
    PlayedMelody sample;
    std::vector<float> periods(100, 18), pitches(100, 6950), weights(100, 1);
    std::fill_n(pitches.begin(), 10, 6900);
    std::fill_n(weights.begin() + 70, 10, -1); // no pitch, whatever the curve says there
    std::fill_n(pitches.begin() + 70, 10, 3000);
    const auto makeData = [](const std::vector<float>& values) {
        return ZKData::createWithBytes(values.data(), static_cast<int32_t>(values.size() * sizeof(float)));
    };
    sample.sourceWave->_setPitchDetectionValues(makeData(periods), makeData(pitches), makeData(weights), 0, 100);
    sample.update(SXDetectedPitchChange);

    sample.melody->getMidiOutput()->_setPitchBendRange(2);
    // A bend range of 2 semitones spreads 200 cents over 8192 steps, so a cent is 40.96 steps and
    // 6950 cents are 284672.
    const auto bends = sample.segment->lockPitchBendTable();
    ASSERT_EQ(bends.getCount(), 1324);
    // The bend climbs by 5 cents a frame, from 6900 at frame 0 over 6925 at frame 5 to 6950 at
    // frame 10. Frame 75 has no sure pitch and keeps 6950 instead of dropping to 3000, and frame
    // 300 is past the detected values.
    for (const auto& [frame, cents] : {std::pair{0, 6900}, {5, 6925}, {9, 6945}, {10, 6950}, {75, 6950}, {300, 6900}})
        EXPECT_NEAR(bends[frame], cents * 40.96, 1) << frame;
}

TEST(SXWaveSegmentPlaying, SendsLevelsAsAnEnvelope) {
    PlayedMelody sample;
    // An amplitude of 1 gives a level of 0.5. The power comes first, 0.5 squared being 0.25, then
    // the limits: 0.2 + 0.5 * (0.6 - 0.2) = 0.4. An amplitude of 9 is capped at 1, and a high
    // limit below the low one yields the low one.
    struct {
        float low, high, power, amplitude;
        double value;
    } const cases[] = {
        {0, 1, 1, 1, 0.5}, {0, 1, 2, 1, 0.25}, {0.2f, 0.6f, 1, 1, 0.4}, {0, 1, 1, 9, 1}, {0.5f, 0.4f, 1, 1, 0.5},
    };
    for (const auto& [low, high, power, amplitude, value] : cases) {
        sample.melody->getMidiOutput()->_setEnvelopeMapLowLimit(low);
        sample.melody->getMidiOutput()->_setEnvelopeMapHighLimit(high);
        sample.melody->getMidiOutput()->_setEnvelopeMapPower(power);
        sample.getNote(0)->_setAmplitude(amplitude);
        sample.update(SXAmplitudeChange);
        // Scaled to 7 bits and rounded: 0.4 * 127 + 0.5 = 51.3 becomes 51.
        EXPECT_EQ(sample.segment->lockEnvelopeTable()[100], static_cast<uint8_t>(value * 127 + 0.5)) << low;
    }
}

// -- Levels

TEST(SXWaveSegmentPlaying, MeasuresLevelsAlongANote) {
    PlayedMelody sample;
    sample.getNote(1)->_setAmplitude(0.5f);
    sample.update(SXAmplitudeChange);
    // An empty range gives the value at that time instead of dividing by nothing.
    EXPECT_EQ(sample.segment->getAverageCurveValue(false, false, 1.1, 1.1), 1);
    EXPECT_FLOAT_EQ(sample.segment->getAverageCurveValue(false, true, 1.6, 1.8), 0.5f);
    // The quieter note begins at 1.5 s in the song, so this range still holds a part of the louder
    // one before it.
    EXPECT_GT(sample.segment->getAverageCurveValue(false, true, 1.2, 1.6), 0.5f);
    EXPECT_FLOAT_EQ(sample.segment->getAverageCurveValue(true, true, 1.2, 1.8), 0.5f); // from 1.6 on
    EXPECT_EQ(sample.segment->getMaximumCurveValue(0.1, 0.3, false), 1);

    PlayedMelody shorter(1); // goes on where it cannot
    EXPECT_EQ(sample.segment->getMaximumCurveValue(0, 3, false), 1);
    EXPECT_EQ(shorter.segment->getMaximumCurveValue(0, 0.2, true), 1);
}

} // namespace
