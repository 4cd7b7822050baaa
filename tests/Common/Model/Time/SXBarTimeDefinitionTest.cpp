/*
 * Tests how bar positions turn times into bars, beats and quanta, how they change tempo or split,
 * and how they are read from archives. Most cases start from the first entry of a sample time
 * track in 4/4 at 120, where a beat lasts 0.5 s, a bar 2 s and a quarter note has 3072 quanta. The
 * archive tests spell out records item by item and decode them.
 */
#include "SampleTimeTrack.h"
#include "tests/ZKFoundation/Archives/SampleRecord.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// The first beat's sixteenths come unevenly, the others do not.
std::vector<double> getUnevenBeats() {
    // The first sixteenth lasts 0.1 s and the second 0.15 s instead of 0.125 s each. Seventeen
    // times bound sixteen sixteenths, the last being the bar's end at 2 s.
    std::vector<double> beats = {0, 0.1, 0.25, 0.375};
    for (int32_t i = 4; i <= 16; ++i)
        beats.push_back(i * 0.125);
    return beats;
}

class SXBarTimeDefinitionTest : public Test {
protected:
    SXBarTimeDefinition* makeUneven() {
        timeTrack[0]->_setIndividualBeats(SXBarTimeDefinition::newIndividualBeats(getUnevenBeats()));
        return timeTrack[0];
    }

    ZKPoolScope pool;
    SampleTimeTrack timeTrack;
    // Must stay below timeTrack, since members are initialised in the order of their declaration.
    SXBarTimeDefinition* const bars = timeTrack[0];
};

TEST_F(SXBarTimeDefinitionTest, KeepsOnlySignaturesThatMakeBars) {
    // Denominators go up to the next power of two, between 1 and 4096. A whole note has 12288
    // quanta, so even a 4096th keeps 3.
    const std::pair<int32_t, int32_t> cases[] = {{4, 4}, {6, 8}, {3, 4}, {0, 1}, {-7, 1}, {1 << 30, 4096}};
    for (const auto& [denominator, stored] : cases) {
        bars->_setSignatureDenom(denominator);
        EXPECT_EQ(bars->getSignatureDenom(), stored) << denominator;
        EXPECT_GE(bars->getQuantaPerTick(), 1);
        EXPECT_GE(bars->getQuantaPerSubBeat(), 1);
    }
    bars->_setSignatureNum(0);
    EXPECT_EQ(bars->getSignatureNum(), 1);
}

TEST_F(SXBarTimeDefinitionTest, RoundsTimesToItsGrid) {
    // 0.25 s is 1536 quanta, half of the 3072 grid, and halves round away from zero on both sides.
    // 0.24 s is about 1475 and drops to 0. A grid of 0 leaves the quanta unrounded.
    const struct {
        double time;
        int32_t grid;
        int32_t quanta;
    } cases[] = {{1, 1, 6144}, {0.25, 3072, 3072}, {-0.25, 3072, -3072}, {0.24, 3072, 0}, {0.25, 0, 1536}};
    for (const auto& [time, grid, quanta] : cases)
        EXPECT_EQ(bars->getQuantaForTime(time, grid), quanta) << time;
}

TEST_F(SXBarTimeDefinitionTest, FindsTheBarAndTheBeatOfATime) {
    // A time just short of a bar line already counts as the next bar; bars and beats are numbered
    // from 0.
    const auto bar = bars->getBarAndBeatForTime(2 - 0.000001);
    EXPECT_EQ(bar.bar, 1);
    EXPECT_EQ(bar.beat, 0);
    const struct {
        double time;
        double start;
        int32_t beatInBar;
    } cases[] = {{-0.25, -0.5, 3}, {0.7, 0.5, 1}, {2.6, 2.5, 1}, {-2.1, -2.5, 3}};
    for (const auto& [time, start, beatInBar] : cases) {
        EXPECT_DOUBLE_EQ(bars->getBeatStartForTime(time).time, start);
        EXPECT_EQ(bars->getBeatStartForTime(time).index, beatInBar) << time;
    }
    // Unlike the index of a beat's start, which wraps within the bar, this one goes below zero.
    EXPECT_EQ(bars->getNearestBeatTime(0.25).index, 1);
    EXPECT_EQ(bars->getNearestBeatTime(-0.25).index, -1);
}

TEST_F(SXBarTimeDefinitionTest, FollowsIndividualBeats) {
    const SXBarTimeDefinition* uneven = makeUneven();
    EXPECT_DOUBLE_EQ(uneven->getTimeForQuarterNotes(0.125), 0.05);
    EXPECT_DOUBLE_EQ(uneven->getExactQuarterNotesForTime(0.1), 0.25);
    EXPECT_EQ(uneven->getQuantaForTime(0.1), 768);
    // A quarter of a beat in 0.1 s makes 0.4 s for a whole one, and 60 / 0.4 is 150.
    EXPECT_DOUBLE_EQ(uneven->getTempoAtTime(0.05), 150);
    EXPECT_DOUBLE_EQ(uneven->getSecondsPerQuarterNoteAtTime(0.05), 0.4);
    EXPECT_DOUBLE_EQ(uneven->getLongestBeatDuration(), 0.5);
    // The range reaches beyond the 0 to 2 s that the beats cover, so both conversions must stay
    // inverse outside them too.
    for (double time = -1; time < 5; time += 0.0625)
        EXPECT_NEAR(uneven->getTimeForQuarterNotes(uneven->getExactQuarterNotesForTime(time)), time, 1e-12);
}

TEST_F(SXBarTimeDefinitionTest, RefusesBeatsThatDoNotRise) {
    // In turn: a repeated time, a start other than 0, a falling time, and a NaN, for which every
    // ordering comparison is false.
    const std::vector<double> cases[] = {{0, 0.5, 0.5}, {0.1, 0.5}, {0, 1, 0.5}, {0, std::nan("")}};
    for (const std::vector<double>& beats : cases)
        EXPECT_THROW(bars->_setIndividualBeats(SXBarTimeDefinition::newIndividualBeats(beats)), ZKException*);
}

TEST_F(SXBarTimeDefinitionTest, DividesNotesAsItsSignatureDoes) {
    bars->_setSignatureNum(6);
    bars->_setSignatureDenom(8);
    // Three eighths of 1536 quanta make the group. It divides by three, an eighth by two, or by
    // three with triplets, and a single quantum stays whole.
    EXPECT_EQ(bars->getBeatGroupingQuanta(), 4608);
    EXPECT_EQ(bars->getSubquantaForQuanta(4608), 1536);
    EXPECT_EQ(bars->getSubquantaForQuanta(1536), 768);
    EXPECT_EQ(bars->getSubquantaForQuanta(1), 1);
    bars->_setTriplets(true);
    EXPECT_EQ(bars->getSubquantaForQuanta(1536), 512);
}

TEST_F(SXBarTimeDefinitionTest, KeepsTheAnchorWhereItIsWhenAloneItChangesItsTempo) {
    bars->_setExternalTimeAnchor(4);
    bars->setTempoKeepingAnchor(60);
    // The anchor lies 8 beats after the start. At 60 these take 8 s, so the start moves to 4 - 8 =
    // -4.
    EXPECT_EQ(timeTrack.getMap(), std::vector<SampleBars>({{4, 4, 60, -4}}));
    bars->setTempoKeepingAnchor(2000);
    EXPECT_EQ(bars->getTempo(), 960);
}

TEST(SXBarTimeDefinition, ReachesTheNextBarPositionWithWholeBars) {
    // 7.9 s is nearest to four bars of 2 s, and 16 beats in 7.9 s make a tempo of 121.519. One bar
    // in 0.1 s would need 2400, above the limit of 960, so that fit fails.
    const struct {
        double nextStart;
        double tempo;
        bool fits;
    } cases[] = {{7.9, 121.5190, true}, {0.1, 960, false}, {100000, 120, true}};
    for (const auto& [nextStart, tempo, fits] : cases) {
        ZKPoolScope pool;
        SampleTimeTrack timeTrack({{}, {.start = nextStart}});
        EXPECT_EQ(timeTrack[0]->fitTempoToNextBarPosition(0), fits);
        EXPECT_NEAR(timeTrack[0]->getTempo(), tempo, 0.0001);
    }
}

TEST(SXBarTimeDefinition, SplitsAtBarLinesThatLeaveBarsOnBothSides) {
    // A start of 0 stands for no split. 1.8 is close enough to the bar line at 2, 1.7 is not, and
    // 7.9 belongs to the line at 8, where the next position begins and no bar would be left.
    const std::pair<double, double> cases[] = {{1.7, 0}, {1.8, 2}, {5.9, 6}, {7.9, 0}};
    for (const auto& [time, start] : cases) {
        ZKPoolScope pool;
        SampleTimeTrack timeTrack({{}, {.start = 8}});
        const SXBarTimeDefinition* rest = timeTrack[0]->splitAtTime(time);
        EXPECT_EQ(rest ? rest->getExternalTime() : 0, start) << time;
    }
}

// -- Archives

/// A bar position as each version has written it, alone in its archive: 6/8, 90, starting at 1.5 s.
std::string getBarPositionRecord(int32_t version) {
    // 90, 1.5 and 2.5 are exact as floats too, so the values read can be compared without a
    // tolerance.
    const std::string number = version < 4 ? "f" : "d";
    std::string record = "i1 i1 i1 i" + std::to_string(version) + " *SXBarTimeDefinition i1 i1 ";
    if (version >= 3)
        record += "i0 ";
    record += "i6 i8 ";
    if (version >= 5)
        record += "cY ";
    record += number + "90 " + number + "1.5 ";
    if (version >= 2)
        record += number + "2.5 ";
    if (version >= 3)
        record += "cY ";
    if (version >= 6)
        record += "i0 ";
    return items(record);
}

TEST(SXBarTimeDefinition, ReadsArchivesOfAllVersions) {
    for (int32_t version = 1; version <= 6; ++version) {
        ZKPoolScope pool;
        auto* bars = ZKCast<SXBarTimeDefinition>(
            ZKNew<ZKUnarchiver>()->getRootObjectForData(dataOf(getBarPositionRecord(version))));
        ASSERT_TRUE(bars) << version;
        EXPECT_EQ(SampleTimeTrack::readMap(ZKList::createWithObjects(bars)),
                  std::vector<SampleBars>({{6, 8, 90, 1.5}}));
        EXPECT_EQ(bars->getExternalTimeAnchor(), version >= 2 ? 2.5 : 0);
        EXPECT_EQ(bars->getPrevExternalTimeAnchor(), bars->getExternalTimeAnchor());
        EXPECT_EQ(bars->isNewDefinitionSequenceStart(), version >= 3);
        EXPECT_EQ(bars->getTriplets(), version >= 5);
        // Versions before 5 hold no triplets flag and read as false, so writing them again cannot
        // give the record of version 6, where it is set.
        EXPECT_EQ(archiveOf(bars) == getBarPositionRecord(6), version >= 5);
    }
}

TEST(SXBarTimeDefinition, RefusesDamagedArchives) {
    const char* damages[] = {
        "i4 i4 cN dnan d0 d0 cN i0",   // a tempo that is no number
        "i4 i4 cN d120 dinf d0 cN i0", // a start that is none
        "i4 i4 cN d120 d0 d0 cN i1",   // itself in place of its beats
        "i4 i4 cN d120 d0 d0 cN",      // an end in the middle
    };
    for (const char* damage : damages) {
        ZKPoolScope pool;
        // Held in a variable because the failure reason is asked of it after decoding has returned
        // null.
        const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
        const std::string record = std::string("i1 i1 i1 i6 *SXBarTimeDefinition i1 i1 i0 ") + damage;
        EXPECT_FALSE(unarchiver->getRootObjectForData(dataOf(items(record)))) << damage;
        EXPECT_TRUE(unarchiver->getFailureReason());
    }
}

} // namespace
