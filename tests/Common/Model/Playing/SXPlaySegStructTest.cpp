/*
 * Spoils the numbers and tables of a segment and measures what a phrase then plays, first with
 * recordings and later with the clicks of mode 0. The tests edit the segment through change(), let
 * the phrase render, and look at levels, onsets or exact silence. The song time moves on with what
 * is played, so calls of play() continue one another unless a test sets songTime. One test renders
 * nothing and asks when follow() lets the segment stream.
 */
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "tests/Common/Model/Playing/SampleMeasures.h"

#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>
#include <limits>

namespace {

using testing::Each;

constexpr float noNumber = std::numeric_limits<float>::quiet_NaN();
constexpr float infinity = std::numeric_limits<float>::infinity();

class SXPlaySegStructTest : public testing::Test {
protected:
    ZKPoolScope pool;
};

// One entry more than timeMapCount, all alike: a count of 10 gives 11 values.
template <class Value>
SXPlayTable<Value> tableOf(const SXPlaySegment& segment, Value value) {
    return std::make_shared<const std::vector<Value>>(static_cast<size_t>(segment.timeMapCount) + 1, value);
}

TEST_F(SXPlaySegStructTest, MendsNumbersThatNoAnalysisShouldTell) {
    const SampleRecording recording = makeTone([](double) { return 150; }, 1000, 0.5);
    for (int32_t playMode : {1, 2, 3, 4, 5, 6})
        for (float value : {0.0f, -100.0f, 1e30f, 1e-30f, noNumber, infinity, -infinity})
            for (SXPlayTable<float> SXPlaySegment::*table :
                 {&SXPlaySegment::segmentTableA, &SXPlaySegment::segmentTableB, &SXPlaySegment::segmentTableC,
                  &SXPlaySegment::sourceCurveA, &SXPlaySegment::sourceCurveB, &SXPlaySegment::sourceCurveC}) {
                // A new phrase for each of the 6 * 7 * 6 = 252 cases, so that a bad value left in
                // the rendering state can't reach the next case.
                SamplePhrase phrase(recording, playMode);
                phrase.getSegment()->change([&](SXPlaySegment& segment) { segment.*table = tableOf(segment, value); });
                const SampleChannels sound = phrase.play(5000);
                for (float sample : sound[0])
                    ASSERT_TRUE(std::isfinite(sample)) << "mode " << playMode << ", value " << value;
            }
}

TEST_F(SXPlaySegStructTest, IsSilentWhileSomethingIsMissing) {
    // The damage must bring exact silence, and putting the copy back must make the same phrase
    // sound again. The level is taken from frame 500 on, which leaves the sound time to set in.
    const auto expectSilence = [](const char* what, const std::function<void(SXPlaySegment&)>& damage) {
        for (int32_t playMode : {4, 5}) {
            SamplePhrase phrase(makeTone([](double) { return 150; }, 1000, 0.5), playMode);
            const SXPlaySegment whole = phrase.getSegment()->get();
            phrase.getSegment()->change(damage);
            EXPECT_THAT(phrase.play(2000)[0], Each(0)) << what;
            phrase.getSegment()->change([&](SXPlaySegment& segment) { segment = whole; });
            EXPECT_GT(getLevel(phrase.play(2000)[0], {500, 2000}), -40) << what;
        }
    };
    expectSilence("no sound", [](SXPlaySegment& segment) { segment.soundFile = nullptr; });
    expectSilence("no time map", [](SXPlaySegment& segment) { segment.timeMap = nullptr; });
    // The tables stay as long as they were, so they are now one entry short of the count.
    expectSilence("a short table", [](SXPlaySegment& segment) { ++segment.timeMapCount; });
    expectSilence("a curve that ends too early", [](SXPlaySegment& segment) { segment.curveOffset = 1; });
    expectSilence("no notes", [](SXPlaySegment& segment) {
        segment.timeList = std::make_shared<const std::vector<double>>(14, 0.5);
    });
    expectSilence("fewer notes than it says", [](SXPlaySegment& segment) {
        std::vector<double> list = *segment.timeList;
        list[0] = 1e9;
        segment.timeList = std::make_shared<const std::vector<double>>(list);
    });
    expectSilence("no rate", [](SXPlaySegment& segment) { segment.sampleRate = noNumber; });
}

TEST_F(SXPlaySegStructTest, StreamsWhileTheSongIsNear) {
    SamplePhrase phrase(makeTone(150));
    SXPlaySegStruct* segment = phrase.getSegment();
    segment->change([](SXPlaySegment& description) {
        description.activeStart = 200;
        description.activeEnd = 203;
    });
    const auto startsAt = [&](double songTime) {
        segment->follow(ZKAudioTimeStamp::createWithSongTime(songTime));
        return segment->isStarted();
    };
    // The segment lasts from 200 to 203. It streams 100 s ahead of its start but not 200 s ahead,
    // and 127 s after its end (330) but not 129 s after it (332).
    EXPECT_TRUE(startsAt(100));
    EXPECT_FALSE(startsAt(0));
    EXPECT_TRUE(startsAt(330));
    EXPECT_FALSE(startsAt(332));

    // It will sound right after the cycle has begun anew.
    phrase.getTimeManager()->setCycleRange(ZKAudioTimeStamp::createWithSongTime(190),
                                           ZKAudioTimeStamp::createWithSongTime(400));
    phrase.getTimeManager()->setCycleMode(1);
    // From 399 it is 1 s to the end of the cycle and 10 s from its beginning to the segment.
    // Without the cycle, the segment would lie 196 s back.
    EXPECT_TRUE(startsAt(399));
    segment->follow(nullptr);
    EXPECT_FALSE(segment->isStarted());
}

void becomeClick(SamplePhrase& phrase, const std::vector<double>& beats) {
    phrase.getSegment()->change([&](SXPlaySegment& segment) {
        // Drops the sound, the tables and all other settings, so the assignments below have to
        // follow it.
        segment = {};
        segment.playMode = 0;
        segment.isEnabled = true;
        segment.timeList = std::make_shared<const std::vector<double>>(beats);
    });
}

std::vector<double> getBeats(double seconds) { return {0, seconds, 4.1, 0, 0.1, seconds, 4.1}; }

TEST_F(SXPlaySegStructTest, ClicksOnTheBeatsOfItsTable) {
    SamplePhrase phrase(makeTone(150));
    // Beats every half a second up to the table, two to the bar, and every second after it.
    becomeClick(phrase, {1, 0.5, 2.1, 2, 2.1, 1, 3.1, 1, 0.1, 1.4, 1.1});
    // Starts 0.1 s early, so the beat at 0 falls on frame 4410 and the one at 0.5 on frame 26460.
    // The onset is expected one frame later.
    phrase.songTime = -0.1;
    const std::vector<float> sound = phrase.play(6 * 44100)[0];
    int32_t frame = 0;
    for (const auto& [time, isFirst] : {std::pair(0.0, true),
                                        {0.5, false},
                                        {1.0, true},
                                        {1.4, false},
                                        {2.0, true},
                                        {3.0, false},
                                        {4.0, false},
                                        {5.0, true}}) {
        frame = findOnset(sound, frame, 0.001f);
        EXPECT_NEAR(frame, (time + 0.1) * 44100 + 1, 2) << time;
        EXPECT_NEAR(findPitch(sound, {frame, frame + 400}, isFirst ? 2000 : 1000), isFirst ? 2000 : 1000, 10) << time;
        // A click is over after 528 frames, about 12 ms. The closest beats, 1.0 and 1.4, are 17640
        // frames apart, so 8000 frames don't reach the next click.
        EXPECT_THAT(std::vector(sound.begin() + frame + 528, sound.begin() + frame + 8000), Each(0));
        frame += 528;
    }
    phrase.tempo = -1;
    EXPECT_THAT(phrase.play(44100)[0], Each(0));
}

TEST_F(SXPlaySegStructTest, KeepsTheBeatWhenItChanges) {
    for (const double newLength : {0.3, 0.5, 0.8}) {
        SamplePhrase phrase(makeTone(150));
        becomeClick(phrase, getBeats(0.5));
        // Shorter than a click of 528 frames, so the new table arrives while the click at 1 s
        // still has 87 frames to go.
        phrase.bufferSize = 441;
        std::vector<float> sound = phrase.play(44100 + 441)[0]; // and the third click has begun
        phrase.getSegment()->change([&](SXPlaySegment& segment) {
            segment.timeList = std::make_shared<const std::vector<double>>(getBeats(newLength));
        });
        const std::vector<float> rest = phrase.play(4 * 44100)[0];
        EXPECT_LT(findGreatestStep({sound.back(), rest.front()}, {0, 2}), 0.3f) << "the click was cut";
        sound.insert(sound.end(), rest.begin(), rest.end());
        int32_t frame = 44100 + 4410;
        // The first beat after 1 s is number 4 for 0.3 (1.2 s), 3 for 0.5 (1.5 s) and 2 for 0.8
        // (1.6 s). Beats are counted from song time 0, not from the moment of the change.
        for (int32_t beat = static_cast<int32_t>(1 / newLength) + 1; beat * newLength < 4.5; ++beat) {
            frame = findOnset(sound, frame, 0.001f);
            EXPECT_NEAR(frame, beat * newLength * 44100 + 1, 2) << newLength << ", beat " << beat;
            frame += 4410;
        }
    }
}

TEST_F(SXPlaySegStructTest, ClicksOnceWhereACycleBeginsAnew) {
    SamplePhrase phrase(makeTone(150));
    becomeClick(phrase, getBeats(0.5));
    phrase.getTimeManager()->setCycleMode(1);
    const double bufferDuration = phrase.bufferSize / 44100.0;
    std::vector<float> peaks{0};
    while (peaks.size() <= 30) {
        // The buffer that would run over the end of the cycle starts less than a buffer before 0
        // instead. It holds the one beat that is both the end of a pass and the beginning of the
        // next.
        if (phrase.songTime > 0.5 - bufferDuration) {
            phrase.songTime -= 0.5;
            peaks.push_back(0);
        }
        const std::vector<float> sound = phrase.play(phrase.bufferSize)[0];
        peaks.back() = std::max(peaks.back(), std::ranges::max(sound));
    }
    // The last pass has only just begun. In the 30 whole ones a missed click would leave a peak of
    // 0.
    peaks.pop_back();
    EXPECT_THAT(peaks, Each(testing::FloatNear(0.95F, 0.05F)));
}

TEST_F(SXPlaySegStructTest, DoesNotClickWithoutEnd) {
    SamplePhrase phrase(makeTone(150));
    // Compared with getBeats(0.5), these lists have distances of 0, 0.1 in place of 4.1, 9.1 in
    // place of 0.1, or nothing after the first entry.
    for (const std::vector<double>& list : {std::vector<double>{0, 0, 4.1, 0, 0.1, 0, 4.1},
                                            {0, 0.5, 0.1, 0, 0.1, 0.5, 0.1},
                                            {0, 0.5, 4.1, 0, 9.1, 0.5, 4.1},
                                            {0}}) {
        phrase.getSegment()->change([&](SXPlaySegment& segment) {
            segment.playMode = 0;
            segment.timeList = std::make_shared<const std::vector<double>>(list);
        });
        phrase.songTime = 10;
        EXPECT_THAT(phrase.play(4410)[0], Each(0));
    }
}

} // namespace
