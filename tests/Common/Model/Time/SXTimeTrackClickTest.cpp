/*
 * Checks the click table, a flat run of doubles, and the clients that answer lookups for a time
 * track. A client keeps its place between calls: a lookup by time sets it, and a call for the next
 * beat, bar or click moves it on by one. The client tests share one map whose middle part is in
 * 3/8.
 */
#include "Common/Model/Time/SXTimeTrackClient.h"
#include "SampleTimeTrack.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Seven values come first: start, beat length and beats per bar before the list, then the time
// where the list ends, its number of beats, and beat length and beats per bar after it. Pairs of a
// time and a beat in the bar follow. Counts carry an added 0.1, so 4.1 reads as four.
std::vector<double> getClickTable(SXTimeTrack* timeTrack) {
    const ZKLockedBytes bytes(timeTrack->getClickTable());
    const auto* table = reinterpret_cast<const double*>(bytes.data());
    return {table, table + bytes.size() / sizeof(double)};
}

TEST(SXTimeTrackClick, NeedsNoListForRegularBeats) {
    ZKPoolScope pool;
    const SampleTimeTrack timeTrack(std::vector<SampleBars>{{.start = 1}});
    EXPECT_THAT(getClickTable(timeTrack), ElementsAre(1, 0.5, 4.1, 1, 0.1, 0.5, 4.1));
}

TEST(SXTimeTrackClick, ListsBeatsUpToTheLastTempo) {
    ZKPoolScope pool;
    // The list includes the first bar of the last tempo: eight beats up to 3.5 and three from 4 to
    // 6 give 11.1, and regular beats go on from 7.
    const SampleTimeTrack timeTrack({{}, {3, 4, 60, 4}});
    const std::vector<double> table = getClickTable(timeTrack);
    EXPECT_THAT(std::vector(table.begin(), table.begin() + 7), ElementsAre(0, 0.5, 4.1, 7, 11.1, 1, 3.1));
    EXPECT_THAT(std::vector(table.begin() + 7, table.end()),
                ElementsAre(0, 0.1, 0.5, 1.1, 1, 2.1, 1.5, 3.1, 2, 0.1, 2.5, 1.1, 3, 2.1, 3.5, 3.1, //
                            4, 0.1, 5, 1.1, 6, 2.1));
}

TEST(SXTimeTrackClick, GoesOnRegularlyAfterIndividualBeats) {
    ZKPoolScope pool;
    SampleTimeTrack timeTrack({{}, {.start = 2}, {.start = 8}});
    std::vector<double> beats;
    // Every fourth value is a beat: 0, 16, 64 and 144 divided by 128 put beats at 2, 2.125, 2.5
    // and 3.125.
    for (int32_t i = 0; i <= 16; ++i)
        beats.push_back(i * i / 128.0);
    timeTrack[1]->_setIndividualBeats(SXBarTimeDefinition::newIndividualBeats(beats));
    timeTrack->rebuildClickTable();
    const std::vector<double> table = getClickTable(timeTrack);
    std::vector<double> times;
    // Seven values and four pairs for the beats before 2 s make index 15 the time of the fifth
    // beat.
    for (size_t i = 15; i < table.size() && table[i] < 8; i += 2)
        times.push_back(table[i]);
    EXPECT_THAT(times, ElementsAre(2, 2.125, 2.5, 3.125, 4, 4.5, 5, 5.5, 6, 6.5, 7, 7.5));
}

TEST(SXTimeTrackClick, TellsWhereBeatsGetOtherLengths) {
    ZKPoolScope pool;
    const SampleTimeTrack timeTrack({{}, {6, 8, 120, 4}, {3, 8, 120, 7}});
    const auto& changes = timeTrack->getBeatUnitChanges();
    // The step from 6/8 to 3/8 keeps the eighth note as the beat, so it adds no change.
    ASSERT_EQ(changes.size(), 2u);
    EXPECT_EQ(changes[1].time, 4);
    EXPECT_EQ(changes[1].quantaPerBeat, 1536);
}

// -- Clients

class SXTimeTrackClientTest : public Test {
protected:
    ZKPoolScope pool;
    SampleTimeTrack timeTrack{{{}, {3, 8, 60, 4}, {4, 4, 120, 7}}};
    SXTimeTrackClient* const client = timeTrack->createTimeTrackClient();
};

TEST_F(SXTimeTrackClientTest, FollowsTheMap) {
    EXPECT_EQ(client->getBarDefinition(), timeTrack[0]);
    EXPECT_EQ(client->getTempoAtTime(5), 60);
    // Two 4/4 bars, two 3/8 bars and an eighth note, which is 0.25 s at 120.
    EXPECT_EQ(client->getQuantaForTime(7.25), 24576 + 9216 + 1536);
    EXPECT_EQ(client->getTimeForQuarterNotes(9), 5);
    EXPECT_EQ(client->getExactQuarterNotesForTime(5), 9);
    timeTrack->doubleTempo();
    EXPECT_EQ(client->getTempoAtTime(5), 120);
    timeTrack->_removeBarPosition(timeTrack[1]);
    EXPECT_EQ(client->getTempoAtTime(5), 240);
}

TEST_F(SXTimeTrackClientTest, WalksOverBeatsAndBars) {
    std::vector<double> times = {client->getFirstBeatAtTime(3.2).time};
    std::vector<int32_t> beatsInBar;
    for (int32_t i = 0; i < 8; ++i) {
        const SXBeat beat = client->getNextBeat();
        times.push_back(beat.time);
        beatsInBar.push_back(beat.index);
    }
    EXPECT_THAT(times, ElementsAre(3, 3.5, 4, 4.5, 5, 5.5, 6, 6.5, 7));
    EXPECT_THAT(beatsInBar, ElementsAre(3, 0, 1, 2, 0, 1, 2, 0));

    EXPECT_EQ(client->getFirstBarAtTime(-0.5).number, -1);
    std::vector<double> starts;
    std::string firstBars;
    for (int32_t number = 0; number < 6; ++number) {
        const SXBar bar = client->getNextBar();
        EXPECT_EQ(bar.number, number);
        starts.push_back(bar.startTime);
        firstBars += bar.isFirstOfBarPosition ? 'x' : '-';
    }
    EXPECT_THAT(starts, ElementsAre(0, 2, 4, 5.5, 7, 9));
    EXPECT_EQ(firstBars, "x-x-x-");
}

TEST_F(SXTimeTrackClientTest, WalksOverClicksBeforeAndAfterTheList) {
    SXClick click = client->getFirstClickAtTime(-1.2);
    EXPECT_EQ(click.index, -3);
    double last = -2;
    for (int32_t i = 0; i < 40; ++i, click = client->getNextClick()) {
        EXPECT_GT(click.time, last);
        EXPECT_EQ(click.quantaPerBeat, click.time >= 4 && click.time < 7 ? 1536 : 3072) << click.time;
        // This lookup also sets the client's place, but to the click it is already at, so the walk
        // goes on undisturbed.
        EXPECT_EQ(client->getFirstClickAtTime(click.time + 0.01).index, click.index);
        last = click.time;
    }
    EXPECT_EQ(client->getFirstClickAtTime(11.2).time, 11);
    EXPECT_EQ(client->getFirstClickAtTime(11.2).beatInBar, 0);
}

TEST_F(SXTimeTrackClientTest, MayOutliveItsTimeTrack) {
    // Holds the client after the time track has let go of it; from then on it answers zeros.
    const ZKRef<SXTimeTrackClient> kept = client;
    timeTrack->removeTimeTrackClient(client);
    EXPECT_EQ(kept->getTimeForQuarterNotes(4), 0);
    EXPECT_EQ(kept->getNextClick().time, 0);
    EXPECT_EQ(kept->getFirstBeatAtTime(3).time, 0);
}

} // namespace
