#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "tests/Common/Model/Melody/SampleMelody.h"
#include "tests/Common/Model/SamplePitches.h"

#include <gmock/gmock.h>

using namespace testing;

// Five notes of half a second, played from the first second on; the fourth is a silence.

namespace {

constexpr double noteLength = SampleSourceWave::noteLength;
constexpr int32_t sixteenth = 768;

struct SXMelodyAutomaticSeparations : SampleMelody, Test {
    SXMelodyAutomaticSeparations() : SampleMelody(1, 5) {}

    /// Of the second note.
    void setPitch(const std::function<double(double)>& getPitch) const {
        SamplePitches::set(sourceWave, noteLength, noteLength, getPitch);
    }
    /// Since the start of the second note.
    static std::vector<double> getStartTimes(ZKList* notes) {
        std::vector<double> times;
        if (notes)
            for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
                times.push_back(note->getStartInSourceWave() - noteLength);
        return times;
    }
    std::vector<int32_t> getScorePositions(int32_t count) const {
        std::vector<int32_t> positions;
        for (int32_t index = 0; index < count; ++index)
            positions.push_back(getNote(index)->getCurrentScorePositionQuanta());
        return positions;
    }
};

} // namespace

TEST_F(SXMelodyAutomaticSeparations, CutATrillWhereItsPitchChanges) {
    setPitch(SamplePitches::trill);
    ZKList* pieces = melody->separateTrill(getNotes({1}), sixteenth);
    EXPECT_THAT(getStartTimes(pieces), areAbout({0, 0.1, 0.2, 0.3, 0.4}, 0.015));
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 9);
    EXPECT_EQ(getNote(5), pieces->getLastObject());
    EXPECT_NEAR(getNote(1)->getPitch(), 6000, 30);
    EXPECT_NEAR(getNote(2)->getPitch(), 6200, 30);
}

TEST_F(SXMelodyAutomaticSeparations, LeaveNotesThatAreNoTrills) {
    for (const double halfRange : {0.0, 15.0}) { // too little for notes of their own
        setPitch([&](double seconds) { return 6100 + (std::fmod(seconds, 0.2) < 0.1 ? -halfRange : halfRange); });
        EXPECT_FALSE(melody->separateTrill(getNotes({1}), sixteenth)) << halfRange;
        EXPECT_FALSE(melody->separateSlide(getNotes({1}), sixteenth)) << halfRange;
    }
    EXPECT_FALSE(melody->separateTrill(getNotes({3}), sixteenth)) << "a silence";
    EXPECT_FALSE(melody->separateTrill(getNotes({}), sixteenth));
}

TEST_F(SXMelodyAutomaticSeparations, CutASlideAtItsSteps) {
    const auto stairs = [](double seconds) { // three steps of two semitones, each taken within 40 ms
        double pitch = 6000;
        for (const double step : {0.12, 0.25, 0.38})
            pitch += 200 * std::clamp((seconds - step + 0.02) / 0.04, 0.0, 1.0);
        return pitch;
    };
    setPitch(stairs);
    EXPECT_THAT(getStartTimes(melody->separateSlide(getNotes({1}), sixteenth)), areAbout({0, 0.12, 0.25, 0.38}, 0.015));
}

TEST_F(SXMelodyAutomaticSeparations, CutAnEvenSlideIntoSemitones) {
    setPitch([](double seconds) { return 6600 - 1000 * seconds; });
    const std::vector<double> times = getStartTimes(melody->separateSlide(getNotes({1}), sixteenth));
    ASSERT_GE(times.size(), 3U);
    for (size_t index = 1; index < times.size(); ++index)
        EXPECT_LE(times[index] - times[index - 1], 0.18);
}

// -- Beats

TEST_F(SXMelodyAutomaticSeparations, CutNotesAtTheGrid) {
    const std::vector<int32_t> before = getScorePositions(1);
    EXPECT_FALSE(melody->separateNotesToBeats(getNotes({0}), 0.1F, 0));
    EXPECT_FALSE(melody->separateNotesToBeats(getNotes({0}), 0.1F, 4 * sixteenth)) << "no beat lies within the note";
    ASSERT_TRUE(melody->separateNotesToBeats(getNotes({0}), 0.1F, sixteenth));
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 8);
    EXPECT_THAT(getScorePositions(4),
                ElementsAre(before[0], before[0] + sixteenth, before[0] + 2 * sixteenth, before[0] + 3 * sixteenth));
    for (int32_t index = 0; index < 4; ++index)
        EXPECT_NEAR(getNote(index)->getStartTime(), 1 + index * 0.125, 0.015) << index;
}

TEST_F(SXMelodyAutomaticSeparations, CutNotesAtRecordedBeats) {
    const ZKRef<ZKList> beats = ZKNew<ZKList>();
    for (const double time : {0.85, 1.25, 1.65, 2.05, 2.45, 9.0}) {
        ZKAudioTimeStamp* beat = ZKAudioTimeStamp::createWithSongTime(time);
        beat->setBeat(time / 0.4);
        beats->addObject(beat);
    }
    ASSERT_TRUE(melody->separateNotesToBeatsWithTimeMap(getNotes({0, 1, 2}), beats, 0.1F));
    std::vector<double> times;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
        times.push_back(note->getStartTime());
    EXPECT_THAT(times, areAbout({1, 1.25, 1.65, 2.05, 2.45, 3}, 0.015)) << "the silence joins the last beat";
    EXPECT_EQ(beats->getCount(), 6);
}
