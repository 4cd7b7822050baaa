/*
 * Checks how a time track converts between seconds, quanta, quarter notes and displayed positions,
 * then how it stores bar positions and markers, and last how it is read from and written to
 * archives. The fixture's default map is 4/4 at 120, where 3072 quanta make a quarter note and
 * 6144 a second; longer maps test the borders between bar positions. Records of older versions are
 * put together as text.
 */
#include "Common/Model/Time/SXTimeMarker.h"
#include "SampleTimeTrack.h"
#include "tests/ZKFoundation/Archives/SampleRecord.h"

#include <gmock/gmock.h>
#include <limits>
#include <random>

using namespace testing;

namespace {

class SXTimeTrackTest : public Test {
protected:
    ZKPoolScope pool;
    SampleTimeTrack timeTrack;
};

using SXTimeTrackLookups = SXTimeTrackTest;

// -- Lookups

TEST_F(SXTimeTrackLookups, ConvertBetweenSecondsAndMusicalTime) {
    EXPECT_EQ(timeTrack->getTimeForQuanta(12288), 2);
    EXPECT_EQ(timeTrack->getQuantaForTime(1.0, 3072), 6144);
    double gridTime = 0;
    // 0.9 s are 5529.6 quanta, which round to the grid line at 6144; gridTime gets the time of
    // that line, 1 s.
    EXPECT_EQ(timeTrack->getQuantaForTime(0.9, 3072, &gridTime), 6144);
    EXPECT_EQ(gridTime, 1);
    EXPECT_EQ(timeTrack->getQuarterNotesForTime(0.8), 1.6);
}

TEST_F(SXTimeTrackLookups, TellPositionsAsDisplaysShowThem) {
    // There is no bar 0, so -0.1 s lies in bar -1. A tick is 32 quanta, about 5.2 ms, and 24 of
    // them make a sixteenth note. 2.625 s are 16128 quanta: a bar of 12288, a beat of 3072 and a
    // sixteenth note of 768, which reads 2, 2, 2, 0. A time less than a tick before a bar line
    // already shows that line, as 1.9975 does, but a whole tick before it shows tick 23.
    const struct {
        double time;
        SXDisplayPosition position;
    } cases[] = {{2.625, {2, 2, 2, 0}},           {0, {1, 1, 1, 0}},      {-0.1, {-1, 4, 4, 4}},
                 {-0.00001, {1, 1, 1, 0}},        {-0.004, {1, 1, 1, 0}}, {1.9975, {2, 1, 1, 0}},
                 {2 - 32 / 6144.0, {1, 4, 4, 23}}};
    for (const auto& [time, expected] : cases) {
        const SXDisplayPosition position = timeTrack->getBarBeatSubBeatTickForTime(time);
        EXPECT_THAT((std::array{position.bar, position.beat, position.subBeat, position.tick}),
                    ElementsAre(expected.bar, expected.beat, expected.subBeat, expected.tick))
            << time;
        EXPECT_NEAR(timeTrack->getTimeForBarBeatSubBeatTick(position), time, 0.006);
    }
    EXPECT_EQ(timeTrack->getBarIndexForTime(-0.1), -1);
    for (const double time : {-0.02, -0.06})
        EXPECT_EQ(timeTrack->getBarBeatSubBeatTickForTime(time).bar, 1) << "where the first note begins to rise";
}

TEST_F(SXTimeTrackLookups, StayInTheLastBarForLaterTimes) {
    // 1e6 s would be 6144000000 quanta, more than an int32_t holds, so the answer stays at its
    // maximum: 2147483647 / 12288 + 1 = 174763.
    EXPECT_EQ(timeTrack->getBarBeatSubBeatTickForTime(1e6).bar, std::numeric_limits<int32_t>::max() / 12288 + 1);
}

TEST_F(SXTimeTrackLookups, AnswerForSignaturesWithVeryShortBeats) {
    // A beat is then 3 quanta, too short for four whole sub-beats, and a bar is 12, so 0.5 s or
    // 3072 quanta lie 256 bars in.
    timeTrack[0]->_setSignatureDenom(4096);
    EXPECT_EQ(timeTrack->getBarBeatSubBeatTickForTime(0.5).bar, 257);
}

TEST_F(SXTimeTrackLookups, RoundPositionsToBarLines) {
    const struct {
        int32_t quanta;
        int32_t before;
        int32_t after;
    } cases[] = {{12289, 12288, 24576}, {12288, 12288, 12288}, {-1, -12288, 0}, {0, 0, 0}};
    for (const auto& [quanta, before, after] : cases) {
        int32_t bar = quanta;
        EXPECT_EQ(timeTrack->getTimeOfBarAtOrBeforeQuanta(&bar), before / 6144.0);
        EXPECT_EQ(bar, before);
        // The call before has put the bar line into this variable, so the position must be set
        // again.
        bar = quanta;
        EXPECT_EQ(timeTrack->getTimeOfBarAtOrAfterQuanta(&bar), after / 6144.0);
        EXPECT_EQ(bar, after);
    }
}

TEST_F(SXTimeTrackLookups, AdaptGridsToTheBar) {
    // 1.6 s are 9830 quanta, nearest to 12288 on a half note grid. In 3/4 that grid does not fit
    // the bar of 9216, so adapting gives the bar line.
    EXPECT_EQ(timeTrack->getQuantaForTimeAdaptingGrid(1.6, 6144, true), 12288);
    timeTrack[0]->_setSignatureNum(3);
    EXPECT_EQ(timeTrack->getQuantaForTimeAdaptingGrid(1.6, 6144, true), 9216);
    EXPECT_EQ(timeTrack->getQuantaForTimeAdaptingGrid(1.6, 6144, false), 12288);
}

TEST(SXTimeTrackLookupsInLongerMaps, FindTheBarPositionThatHolds) {
    ZKPoolScope pool;
    const SampleTimeTrack timeTrack({{}, {3, 4, 60, 4}, {4, 4, 240, 10}});
    const std::pair<double, int32_t> times[] = {{-5, 0}, {3.999, 0}, {4, 1}, {9.9, 1}, {10, 2}, {1000, 2}};
    for (const auto& [time, index] : times)
        EXPECT_EQ(timeTrack->getBarPositionForTime(time), timeTrack[index]) << time;
    // The second part begins after 8 quarter notes, or two bars. Its 6 s at 60 hold two 3/4 bars,
    // so the third begins at quarter note 14 and bar index 4.
    const std::pair<double, int32_t> positions[] = {{-1, 0}, {0, 0}, {7.9, 0}, {8, 1}, {14, 2}};
    for (const auto& [quarterNotes, index] : positions)
        EXPECT_EQ(timeTrack->getBarPositionForQuarterNotes(quarterNotes), timeTrack[index]) << quarterNotes;
    const std::pair<int32_t, int32_t> barIndexes[] = {{-1, 0}, {1, 0}, {2, 1}, {3, 1}, {4, 2}, {9, 2}};
    for (const auto& [bar, index] : barIndexes)
        EXPECT_EQ(timeTrack->getBarPositionForBarIndex(bar), timeTrack[index]) << bar;
}

TEST(SXTimeTrackLookupsInLongerMaps, KnowNoBeatsBehindTheNextStart) {
    ZKPoolScope pool;
    const SampleTimeTrack timeTrack({{4, 4, 60, 0}, {4, 4, 360, 12}});
    // Beats last 1 s before 12 and 1/6 s after it, so 12.1 is nearer to 12.1667 than to 12, while
    // the times from 11.6 up to 12 get the next start itself.
    const std::pair<double, double> beats[] = {{11.4, 11}, {11.6, 12}, {11.999, 12}, {12.05, 12}, {12.1, 12 + 1 / 6.0}};
    for (const auto& [time, beatTime] : beats)
        EXPECT_NEAR(timeTrack->getNearestBeatTime(time), beatTime, 1e-9) << time;
    const std::pair<double, double> bars[] = {{9.9, 8}, {10.1, 12}, {11.9, 12}, {12.5, 12 + 4 / 6.0}};
    for (const auto& [time, barTime] : bars)
        EXPECT_NEAR(timeTrack->getNearestBarTime(time), barTime, 1e-9) << time;
}

TEST(SXTimeTrackLookupsInLongerMaps, ShowABarPositionFromItsFirstBeatOn) {
    ZKPoolScope pool;
    // At 100 a 4/4 bar takes 2.4 s, so the second part is cut off halfway. A tick takes 6.25 ms
    // there, which is why 5.396, 4 ms before the start at 5.4, shows the second part and 5.393, 7
    // ms before it, does not.
    const SampleTimeTrack timeTrack({{3, 4, 100, 0}, {4, 4, 100, 5.4}, {3, 4, 100, 6.6}, {4, 4, 112, 8.4}});
    std::vector<double> beats; // the last sixteenth note is a long one
    for (int32_t index = 0; index < 12; ++index)
        beats.push_back(index * 0.1);
    beats.push_back(1.8);
    timeTrack[2]->_setIndividualBeats(SXBarTimeDefinition::newIndividualBeats(beats));
    const std::pair<double, int32_t> cases[] = {{5.393, 0}, {5.396, 1}, {5.4 - 1e-7, 1}, {5.4, 1},
                                                {6.593, 1}, {6.596, 2}, {6.6 - 1e-7, 2}, {8.4 - 1e-7, 3}};
    for (const auto& [time, index] : cases)
        EXPECT_EQ(timeTrack->getShownBarPositionForTime(time), timeTrack[index]) << time;
    // The step of 0.37 ms is small against a tick, so the sweep also meets the narrow spans before
    // each start.
    for (double time = 5; time < 9; time += 0.00037) {
        const int32_t bar = timeTrack->getBarBeatSubBeatTickForTime(time).bar;
        ASSERT_EQ(timeTrack->getShownBarPositionForTime(time), timeTrack->getBarPositionForBarIndex(bar - 1)) << time;
    }
}

TEST(SXTimeTrackLookupsInLongerMaps, FindTheirWayBack) {
    for (uint32_t seed = 0; seed < 20; ++seed) {
        ZKPoolScope pool;
        std::mt19937 random(seed);
        std::vector<SampleBars> map;
        double start = -3;
        for (int32_t i = 0; i < 50; ++i) {
            // Braces evaluate their entries from left to right, so a seed gives the same map on
            // each run.
            const SampleBars bars{static_cast<int32_t>(random() % 7 + 1), 1 << random() % 5, 30.0 + random() % 300,
                                  start};
            // Goes on by 1 to 9 whole bars. With a bar cut short, the quarter notes could fall
            // back and the check that they rise would fail.
            start += static_cast<double>(random() % 9 + 1) * bars.signatureNum * 240 / bars.signatureDenom / bars.tempo;
            map.push_back(bars);
        }
        const SampleTimeTrack timeTrack(map);
        // The sweep begins 1 s before the first start; even at a tempo of 329 that is about -5.5
        // quarter notes, still above -10.
        double last = -10;
        for (double time = -4; time < start + 5; time += 0.37) {
            const double quarterNotes = timeTrack->getQuarterNotesForTime(time);
            EXPECT_GT(quarterNotes, last);
            EXPECT_NEAR(timeTrack->getTimeForQuarterNotes(quarterNotes), time, 1e-9) << seed;
            const int32_t quanta = timeTrack->getQuantaForTime(time);
            // Quanta are whole numbers, so this round trip starts from quanta and has to be exact.
            EXPECT_EQ(timeTrack->getQuantaForTime(timeTrack->getTimeForQuanta(quanta)), quanta) << seed;
            last = quarterNotes;
        }
    }
}

// -- Stored values

TEST_F(SXTimeTrackTest, BeginsWithOneBarPosition) {
    const ZKRef<SXTimeTrack> fresh = ZKNew<SXTimeTrack>();
    EXPECT_EQ(SampleTimeTrack::readMap(fresh->getBarPositions()), std::vector<SampleBars>({{}}));
    EXPECT_TRUE(fresh->getFirstBarPosition()->isNewDefinitionSequenceStart());
    EXPECT_EQ(fresh->getDetectionState(), SXTimeIsUndefined);
    EXPECT_TRUE(fresh->getClickTable());
}

TEST_F(SXTimeTrackTest, CopiesTheBarPositionsOfOthers) {
    SampleTimeTrack other({{3, 4, 90, 1}, {4, 4, 100, 5}});
    other->_setDetectionState(SXTimeIsFromSoundFile);
    timeTrack->takeBarPositionsFrom(other);
    EXPECT_EQ(timeTrack.getMap(), other.getMap());
    EXPECT_EQ(timeTrack->getDetectionState(), SXTimeIsFromSoundFile);
    // The copy marks its first bar position as the start of a sequence, while the source keeps its
    // own objects and flags.
    EXPECT_TRUE(timeTrack[0]->isNewDefinitionSequenceStart());
    EXPECT_FALSE(other[0]->isNewDefinitionSequenceStart());
    EXPECT_EQ(other[0]->getTimeTrack(), other);
}

TEST_F(SXTimeTrackTest, PutsRemovedBarPositionsBackWhereTheyWere) {
    SampleTimeTrack longer({{}, {.start = 4}, {.start = 8}});
    const ZKRef<SXBarTimeDefinition> removed = longer[1];
    longer->_removeBarPosition(removed);
    EXPECT_FALSE(removed->getTimeTrack());
    // Taking one out moves no others: the last still starts at 8 s, four bars in.
    EXPECT_EQ(longer[1]->getStartBar(), 4);
    longer.getUndoManager()->closeCurrentFrame();
    longer.getUndoManager()->undo();
    EXPECT_EQ(longer[1], removed);
    EXPECT_EQ(removed->getTimeTrack(), longer);
    EXPECT_EQ(longer[2]->getStartBar(), 4);
}

// -- Markers

ZKRef<SXTimeMarker> newMarker(const char* title, int32_t startQuanta) {
    ZKRef<SXTimeMarker> marker = ZKNew<SXTimeMarker>();
    marker->_setTitle(ZKString::createWithCString(title));
    marker->_setStartQuanta(startQuanta);
    return marker;
}

TEST_F(SXTimeTrackTest, KeepsMarkersInTheOrderOfTheirTimes) {
    // "c" and "d" share a time and keep the order in which they were added.
    const std::pair<const char*, int32_t> markers[] = {{"c", 6144}, {"a", 0}, {"d", 6144}, {"b", 3072}};
    for (const auto& [title, quanta] : markers)
        timeTrack->addTimeMarker(newMarker(title, quanta));
    std::string titles;
    for (const SXTimeMarker* marker : ZKEach<SXTimeMarker>(timeTrack->getTimeMarkers()))
        titles += marker->getTitle()->getCString();
    EXPECT_EQ(titles, "abcd");
    EXPECT_FALSE(timeTrack->hasNoTimeMarkerAtTime(1));
    EXPECT_TRUE(timeTrack->hasNoTimeMarkerAtTime(1.5));
    EXPECT_EQ(timeTrack->getTimeMarkerWithName("b"_zk), timeTrack->getTimeMarkerAtIndex(1));
    EXPECT_FALSE(timeTrack->getTimeMarkerAtIndex(4));
}

TEST_F(SXTimeTrackTest, MarkersFollowTheMapOrStayAtTheirTimes) {
    const ZKRef<SXTimeMarker> marker = newMarker("", 6144);
    // Without a time track there is no map to turn quanta into seconds.
    EXPECT_THROW(marker->getStartTime(), ZKException*);
    timeTrack->addTimeMarker(marker);
    timeTrack->doubleTempo();
    EXPECT_EQ(marker->getStartTime(), 0.5);
    // From here on the seconds count: 12288 quanta are 1 s at 240, and it stays 1 s when the tempo
    // doubles again.
    marker->_setBase(SXTimeMarkerInSeconds);
    marker->setStartPositionQuanta(12288);
    timeTrack->doubleTempo();
    EXPECT_EQ(marker->getStartTime(), 1);
}

TEST_F(SXTimeTrackTest, NumbersMarkersWithOneTitle) {
    for (const char* expected : {"Marker", "Marker 1", "Marker 2"}) {
        const ZKRef<SXTimeMarker> marker = newMarker("x", 0);
        timeTrack->addTimeMarker(marker);
        marker->setUniqueTitle(ZKString::getEmptyString());
        EXPECT_EQ(textOf(marker->getTitle()), expected);
        // A marker that is given its present title must not count itself as a duplicate, or its
        // number would change with each call.
        marker->setUniqueTitle(marker->getTitle());
        EXPECT_EQ(textOf(marker->getTitle()), expected);
    }
}

// -- Archives

/// A time track with two bar positions in the wrong order, as each version has written it.
std::string getTimeTrackRecord(int32_t version, const std::string& barPositions = "i2 i3 i4 ") {
    std::string record = "i1 i3 i1 i" + std::to_string(version) +
                         " *SXTimeTrack i2 i3 *ZKList i3 i1 *SXBarTimeDefinition i4 i1 i2 i3 i3 ";
    if (version >= 4)
        record += "i0 ";
    record += "i2 ";
    // This value is found in versions 2 to 6 alone, while those below came with versions 4, 5 and
    // 6 and stayed.
    if (version >= 2 && version <= 6)
        record += "cY ";
    if (version >= 4)
        record += "i2 ";
    if (version >= 5)
        record += "i0 ";
    if (version >= 6)
        record += "i0 ";
    // The bar position at 8 s is written before the one at 0, so reading has to put them in order.
    return items(record + "cN cN " + barPositions + "i3 i4 f60 f8 i4 i4 f120 f0");
}

// Returns a bare pointer although the unarchiver's reference ends here, so callers open a
// ZKPoolScope first and use the result within it.
SXTimeTrack* decodeTimeTrack(const std::string& record) {
    const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    return ZKCast<SXTimeTrack>(unarchiver->getRootObjectForData(dataOf(record)));
}

TEST(SXTimeTrackArchives, AreReadInAllVersions) {
    for (int32_t version = 1; version <= 7; ++version) {
        ZKPoolScope pool;
        SXTimeTrack* timeTrack = decodeTimeTrack(getTimeTrackRecord(version));
        ASSERT_TRUE(timeTrack) << version;
        EXPECT_EQ(SampleTimeTrack::readMap(timeTrack->getBarPositions()),
                  std::vector<SampleBars>({{4, 4, 120, 0}, {3, 4, 60, 8}}));
        EXPECT_EQ(timeTrack->getLastBarPosition()->getStartBar(), 4);
        // Records before version 4 carry no detection state, so the default has to stand.
        EXPECT_EQ(timeTrack->getDetectionState(), version >= 4 ? SXTimeIsFromUser : SXTimeIsUndefined);
        EXPECT_EQ(timeTrack->getTimeMarkers()->getCount(), 0);
    }
}

TEST(SXTimeTrackArchives, AreRefusedWhenTheMapIsDamaged) {
    // The default record gives the count 2 and two different entries; these include a list without
    // entries and one that has the same entry twice.
    for (const char* barPositions : {"i0 ", "i1 i1 ", "i2 i3 i3 "}) {
        ZKPoolScope pool;
        EXPECT_FALSE(decodeTimeTrack(getTimeTrackRecord(7, barPositions))) << barPositions;
    }
}

TEST(SXTimeTrackArchives, ComeBackByteForByte) {
    ZKPoolScope pool;
    SampleTimeTrack timeTrack({{7, 8, 131.7, -0.3}, {4, 4, 60, 8}});
    timeTrack->addTimeMarker(newMarker("Verse", 3072));
    timeTrack->getMixerTrack();
    timeTrack[0]->_setIndividualBeats(SXBarTimeDefinition::newIndividualBeats({0, 0.1, 0.3}));
    timeTrack->rebuildClickTable();
    const std::string archive = archiveOf(timeTrack);
    SXTimeTrack* copy = decodeTimeTrack(archive);
    ASSERT_TRUE(copy);
    // Writing the copy again also covers values that have no expectation of their own here.
    EXPECT_EQ(archiveOf(copy), archive);
    EXPECT_EQ(bytesOf(copy->getClickTable()), bytesOf(timeTrack->getClickTable()));
    EXPECT_EQ(copy->getTimeMarkerAtIndex(0)->getTimeTrack(), copy);
}

} // namespace
