/*
 * Feeds hand-made timing events and sixteenth-note entries to a time track and compares the bar
 * positions that it derives with maps worked out beforehand. Events gathers stamps and
 * environments in one list, where order matters: an environment has no position of its own and
 * takes it from the stamps around it. The fixture's take() runs such a list through
 * makeBarPositionsFromTimingEvents() for one source and reads the map back. The fixture's track
 * lasts for a whole test, so a loop around take() begins each round with the map that the last one
 * left.
 */
#include "SampleTimeTrack.h"
#include "ZKAudio/Processing/ZKAudioTimeEnvironment.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"

#include <gmock/gmock.h>
#include <random>

using namespace testing;

namespace {

using Map = std::vector<SampleBars>;

/// What a recorder or a reader of files has put down.
class Events {
public:
    // Hands out the list but keeps the reference, so the Events object has to live until the call
    // that takes the pointer is done.
    operator ZKList*() const { return _events; }

    // Sets neither clock: the tests for MIDI files give beats only, and time follows from the
    // tempos between them.
    Events& addBeat(double beat) { return addBeat(beat, -1, -1); }
    /// Negative times stay unknown.
    Events& addBeat(double beat, double systemTime, double songTime) {
        const ZKRef<ZKAudioTimeStamp> stamp = ZKNew<ZKAudioTimeStamp>();
        // Zero counts as known, so beat 0 and song time 0 are set; only numbers below zero skip
        // the setter.
        if (beat >= 0)
            stamp->setBeat(beat);
        if (systemTime >= 0)
            stamp->setSystemTime(systemTime);
        if (songTime >= 0)
            stamp->setSongTime(songTime);
        _events->addObject(stamp);
        return *this;
    }
    Events& addTempo(double tempo) {
        const ZKRef<ZKAudioTimeEnvironment> environment = ZKNew<ZKAudioTimeEnvironment>();
        environment->setTempo(tempo);
        _events->addObject(environment);
        return *this;
    }
    Events& addSignature(int32_t numerator, int32_t denominator) {
        const ZKRef<ZKAudioTimeEnvironment> environment = ZKNew<ZKAudioTimeEnvironment>();
        environment->setTimeSignature(numerator, denominator);
        _events->addObject(environment);
        return *this;
    }

private:
    ZKRef<ZKList> _events = ZKNew<ZKList>();
};

class SXTimeTrackTiming : public Test {
protected:
    Map take(ZKList* events, SXTimingSource source) {
        timeTrack->makeBarPositionsFromTimingEvents(events, source, 1, 1);
        return timeTrack.getMap();
    }

    // Declared before the track so that it is made first and goes last, as members are destroyed
    // in reverse order.
    ZKPoolScope pool;
    SampleTimeTrack timeTrack;
};

// -- MIDI files

TEST_F(SXTimeTrackTiming, TakesTemposOfMidiFiles) {
    Events events;
    events.addTempo(120);
    for (int32_t beat = 0; beat <= 16; ++beat) {
        events.addBeat(beat);
        // The new tempo stands behind the stamp of beat 8 and counts from there. Eight beats at
        // 120 take 4 s, hence the start of the second bars.
        if (beat == 8)
            events.addTempo(60);
    }
    EXPECT_EQ(take(events, SXTimingFromMidiFile), Map({{}, {4, 4, 60, 4}}));
}

TEST_F(SXTimeTrackTiming, GoesOnInTheLastTempoOfMidiFilesWhereverThatBegins) {
    // None of these beats is on a bar line: some are just behind beat 4, others on either side of
    // beat 8. Only the last tempo is checked, not how many bar positions lead up to it.
    for (const double beat : {4.002, 4.07, 4.25, 7.93, 8.07}) {
        ZKPoolScope casePool;
        Events events;
        events.addTempo(120).addBeat(0).addBeat(beat).addTempo(60);
        EXPECT_NEAR(take(events, SXTimingFromMidiFile).back().tempo, 60, 0.1) << beat;
    }
}

TEST_F(SXTimeTrackTiming, MovesSignaturesOfMidiFilesToBarLines) {
    // Each pair holds the beat at which the signature comes and the second at which 3/4 has to
    // begin. At 120 the bar lines of 4/4 at beats 4 and 8 are at 2 s and 4 s. Beat 7.5 goes on to
    // 8, but 7 goes back to 4 although 8 is nearer, so this is not plain rounding.
    const std::pair<double, double> cases[] = {{7.5, 4}, {4.5, 2}, {7, 2}};
    for (const auto& [beat, start] : cases) {
        ZKPoolScope casePool;
        Events events;
        events.addBeat(0.5).addBeat(beat).addSignature(3, 4).addBeat(20);
        EXPECT_EQ(take(events, SXTimingFromMidiFile), Map({{}, {3, 4, 120, start}})) << beat;
    }
}

TEST_F(SXTimeTrackTiming, RefusesMidiFilesWithoutEnd) {
    Events events;
    // At four beats a bar this would be 2.5e11 bars. Nothing of the list is taken, not even its
    // first beat, and the default map stays.
    EXPECT_EQ(take(events.addBeat(1).addBeat(1e12), SXTimingFromMidiFile), Map({{}}));
}

// -- Clock ticks

Events recordTicks(double tempo, int32_t count, double firstBeat = 0, uint32_t seed = 0) {
    std::mt19937 random(seed);
    Events events;
    for (int32_t i = 0; i < count; ++i) {
        // Seed 0 means ticks exactly on time. With other seeds each tick is late by up to 3 ms,
        // but delays do not add up, so the tempo over a longer stretch holds.
        const double delay = seed == 0 ? 0 : random() / 0x1p32 * 0.003;
        events.addBeat(i == 0 ? firstBeat : -1, 100 + i * 2.5 / tempo + delay, -1);
    }
    return events;
}

TEST_F(SXTimeTrackTiming, TakesTheTempoOfAClock) {
    // 47 ticks are one short of two quarter notes' worth and change nothing. 400 ticks, about 11
    // s, give one entry at 90.
    EXPECT_EQ(take(recordTicks(90, 47), SXTimingFromClockTicks), Map({{}}));
    EXPECT_EQ(take(recordTicks(90, 400), SXTimingFromClockTicks), Map({{.tempo = 90}}));
}

TEST_F(SXTimeTrackTiming, IgnoresTicksThatAreLate) {
    Events events;
    // 48 ticks a second are two quarter notes a second, a tempo of 120. Tick 100 alone is 5 ms
    // late, about a quarter of the gap between ticks, and must not leave an entry of its own.
    for (int32_t i = 0; i < 400; ++i)
        events.addBeat(-1, i / 48.0 + (i == 100 ? 0.005 : 0), -1);
    EXPECT_EQ(take(events, SXTimingFromClockTicks), Map({{}}));
    // Begins at 1, since seed 0 would switch the delays off. The map may have several entries
    // here, as long as each is within 2 of the true tempo.
    for (uint32_t seed = 1; seed < 10; ++seed) {
        take(recordTicks(100, 800, 0, seed), SXTimingFromClockTicks);
        for (const SampleBars& bars : timeTrack.getMap())
            EXPECT_NEAR(bars.tempo, 100, 2) << seed;
    }
}

TEST_F(SXTimeTrackTiming, KeepsTheMapAroundARecording) {
    timeTrack->_setBarPositions(SampleTimeTrack({{3, 4}, {3, 4, 90, 30}})->getBarPositions());
    timeTrack->_setDetectionState(SXTimeIsFromUser);
    // The one tick beyond 24 * 12 marks the end of the twelfth quarter note. Beat 12 is at 6 s in
    // the map at 120, and twelve quarter notes at 60 last 12 s, so beat 24 comes at 18 s.
    take(recordTicks(60, 24 * 12 + 1, 12), SXTimingFromClockTicks);
    const Map map = timeTrack.getMap();
    // An ASSERT, because the lines below read map[0] and map[1] and must not run on a shorter map.
    ASSERT_GE(map.size(), 4u);
    EXPECT_EQ(map[0], (SampleBars{3, 4, 120, 0}));
    EXPECT_EQ(map[1], (SampleBars{3, 4, 60, 6}));
    EXPECT_NEAR(map.back().tempo, 90, 1e-6);
    for (const SampleBars& bars : map)
        EXPECT_EQ(bars.signatureNum, 3);
    EXPECT_NEAR(timeTrack->getTimeForQuarterNotes(24), 18, 0.001);
}

// -- Beats of a host

TEST_F(SXTimeTrackTiming, TakesTheBeatsOfAHost) {
    std::mt19937 random(3);
    Events events;
    events.addBeat(0.3, 10, -1).addSignature(3, 4);
    for (int32_t i = 1; i < 500; ++i) {
        // The beat falls from 15.15 to 1 and goes on from 7.8 at nearly the same system time.
        // Neither jump may turn into a tempo: before and after, 0.15 beats in 0.1 s make 90.
        if (i == 100) // the host has gone back
            events.addBeat(1, 10 + i * 0.1, -1);
        const double beat = 0.3 + (i < 100 ? i : i - 50) * 0.15;
        events.addBeat(beat, 10 + i * 0.1 + random() / 0x1p32 * 0.0005, -1);
    }
    take(events, SXTimingFromBeatStamps);
    for (const SampleBars& bars : timeTrack.getMap()) {
        EXPECT_EQ(bars.signatureNum, 3);
        EXPECT_NEAR(bars.tempo, 90, 2);
    }
    // The first stamp is at beat 0.3, yet the map has to begin at 0.
    EXPECT_EQ(timeTrack.getMap()[0].start, 0);
}

TEST_F(SXTimeTrackTiming, NeedsEnoughBeats) {
    Events events;
    // One beat a second would make 60, but 45 stamps are too few for this source, so 120 stays.
    // Tapped beats get by with twelve.
    for (int32_t i = 0; i < 45; ++i)
        events.addBeat(i, 10 + i, -1);
    EXPECT_EQ(take(events, SXTimingFromBeatStamps), Map({{}}));
}

// -- Tapped beats

TEST_F(SXTimeTrackTiming, TakesTappedBeats) {
    Events events;
    // Taps 0.75 s apart make 80. The song time stays at 99 after the first tap, so the tempo can
    // only come from system times.
    for (int32_t i = 0; i < 12; ++i)
        events.addBeat(i, 50 + i * 0.75, i == 0 ? 0 : 99);
    const Map map = take(events, SXTimingFromTappedBeats);
    EXPECT_EQ(map[0], (SampleBars{.tempo = 80}));
    EXPECT_NEAR(timeTrack->getTimeForQuarterNotes(11), 8.25, 1e-6);
}

TEST_F(SXTimeTrackTiming, PutsBeatsOfTheSongIntoTheMap) {
    timeTrack->_setBarPositions(SampleTimeTrack({{}, {.start = 24}})->getBarPositions());
    Events events;
    // At 120 the first time, 8 s, is quarter note 16, so beat i lands on 16 + i. The gaps of 0.6,
    // 0.5, 0.4 and 0.5 s add up to the 2 s that the map had there, which is why quarter notes 8
    // and 40 keep their times.
    const double times[] = {8, 8.6, 9.1, 9.5, 10};
    for (int32_t i = 0; i < 5; ++i)
        events.addBeat(i, -1, times[i]);
    take(events, SXTimingFromBeatSequence);
    for (int32_t i = 0; i < 5; ++i)
        EXPECT_NEAR(timeTrack->getTimeForQuarterNotes(16 + i), times[i], 1e-6) << i;
    EXPECT_NEAR(timeTrack->getTimeForQuarterNotes(8), 4, 1e-6);
    EXPECT_NEAR(timeTrack->getTimeForQuarterNotes(40), 20, 1e-6);
}

TEST_F(SXTimeTrackTiming, LeavesSignaturesAtTheirBarsWhereverThoseBeginNow) {
    for (const double lateness : {-0.05, 0.05}) {
        // Bars of 3/4 at 120 last 1.5 s, so 4/4 begins with the fifth bar, at 6 s and quarter note
        // 12.
        const SampleTimeTrack song({{.signatureNum = 3}, {.start = 6}, {.start = 16}});
        Events events;
        for (int32_t beat = 0; beat < 4; ++beat) // from the last bar in 3/4 to the first one in 4/4
            events.addBeat(beat, -1, 4.5 + 0.5 * beat + (beat < 3 ? 0 : lateness));
        song->makeBarPositionsFromTimingEvents(events, SXTimingFromBeatSequence, 1, 1);
        // The last tap puts quarter note 12 at 5.95 s or 6.05 s. The signature has to go with its
        // bar, not stay at 6 s.
        EXPECT_EQ(song->getBarPositionForQuarterNotes(11.5)->getSignatureNum(), 3) << lateness;
        EXPECT_EQ(song->getBarPositionForQuarterNotes(12)->getSignatureNum(), 4) << lateness;
        EXPECT_NEAR(song->getTimeForQuarterNotes(12), 6 + lateness, 1e-6);
    }
}

TEST_F(SXTimeTrackTiming, LeavesBarOneWhereItIsForWhoTapsItsUpbeat) {
    // The first tap is at 2.41 s with one upbeat and at 1.21 s with three, both before the map
    // begins at 3 s. Quarter note 0 belongs to the tap at 3.01 s, next to that beginning, and not
    // to the first one.
    for (const int32_t upbeats : {1, 3}) {
        const SampleTimeTrack song(Map{{.start = 3}});
        Events events;
        for (int32_t beat = 0; beat < 9; ++beat) // slower than the map is
            events.addBeat(beat, -1, 3.01 + 0.6 * (beat - upbeats));
        song->makeBarPositionsFromTimingEvents(events, SXTimingFromBeatSequence, 1, 1);
        EXPECT_NEAR(song->getTimeForQuarterNotes(0), 3.01, 1e-6);
        EXPECT_NEAR(song->getTimeForQuarterNotes(4), 5.41, 1e-6);
    }
}

TEST_F(SXTimeTrackTiming, TakesHalfNotesOnTwoAndFourAndLeavesWhatWasBefore) {
    // The bar of 3/4 takes 1.5 s, so 4/4 at 60 has bar lines at quarter notes 3 and 7, the latter
    // at 5.5 s. The first tap, at 6.5 s, is thus beat two, and the next, 2 s later, beat four. The
    // taps agree with the map, so all times below are the former ones.
    const SampleTimeTrack song({{.signatureNum = 3}, {.tempo = 60, .start = 1.5}});
    Events events;
    for (int32_t tap = 0; tap < 4; ++tap)
        events.addBeat(2 * tap, -1, 6.5 + 2 * tap);
    song->makeBarPositionsFromTimingEvents(events, SXTimingFromBeatSequence, 1, 1);
    for (const auto& [quarterNotes, time] : {std::pair{3.0, 1.5}, {4.0, 2.5}, {7.0, 5.5}, {8.0, 6.5}, {12.0, 10.5}})
        EXPECT_NEAR(song->getTimeForQuarterNotes(quarterNotes), time, 1e-6) << quarterNotes;
}

TEST_F(SXTimeTrackTiming, LeavesBarsInTheirPlacesForWhoTapsTheBeatsOfTheSecondOne) {
    const SampleTimeTrack song({{.signatureNum = 7, .signatureDenom = 8}});
    Events events;
    // A bar of 7/8 has 3.5 quarter notes and lasts 1.75 s here. The taps begin with the second
    // bar, and the half steps to 3.5 and 7 are the short last beats before the next bar lines.
    for (const double beat : {0.0, 1.0, 2.0, 3.0, 3.5, 4.5, 5.5, 6.5, 7.0})
        events.addBeat(beat, -1, (3.5 + beat) * 0.5);
    song->makeBarPositionsFromTimingEvents(events, SXTimingFromBeatSequence, 1, 1);
    // Bar 8 begins at 14 s, far behind the last tap at 5.25 s, so the bars that follow the taps
    // are checked too.
    for (const double bar : {1, 2, 3, 8})
        EXPECT_NEAR(song->getNearestBarTime(bar * 1.75 + 0.2), bar * 1.75, 1e-6) << bar;
}

// A song that was tapped, and is tapped again from its third bar on.
TEST_F(SXTimeTrackTiming, LeadsByOneBeatToTapsBesideTheFormerOnes) {
    constexpr int32_t beatCount = 24;
    constexpr int32_t firstNewBeat = 8;
    // Odd beats are 30 ms late: beat 3 is at 1.53 s, beat 4 at 2 s.
    const auto getTime = [](int32_t beat) { return 0.5 * beat + beat % 2 * 0.03; };
    for (const double shift : {-0.15, -0.07, 0.07, 0.15}) {
        SCOPED_TRACE(shift);
        const SampleTimeTrack song({{.tempo = 120, .start = 0}});
        Events former;
        for (int32_t beat = 0; beat < beatCount; ++beat)
            former.addBeat(beat, -1, getTime(beat));
        song->makeBarPositionsFromTimingEvents(former, SXTimingFromBeatSequence, 1, 1);
        Events later;
        // Beats are numbered from 0 again, so only the song times tell which bar is meant.
        for (int32_t beat = firstNewBeat; beat < beatCount; ++beat)
            later.addBeat(beat - firstNewBeat, -1, getTime(beat) + shift);
        song->makeBarPositionsFromTimingEvents(later, SXTimingFromBeatSequence, 1, 1);
        for (int32_t beat = firstNewBeat - 4; beat < firstNewBeat + 4; ++beat)
            EXPECT_NEAR(song->getTimeForQuarterNotes(beat), getTime(beat) + (beat < firstNewBeat ? 0 : shift), 1e-3);
        // The beat before the first new tap takes up the whole shift evenly. With 0.15, beat 7
        // stays at 3.53 s, beat 8 goes to 4.15 s, and 7.5 is halfway at 3.84 s.
        EXPECT_NEAR(song->getTimeForQuarterNotes(firstNewBeat - 0.5),
                    (getTime(firstNewBeat - 1) + getTime(firstNewBeat) + shift) / 2, 1e-3);
    }
}

// The last section has a tempo and a signature of its own, and the last tap is late.
TEST_F(SXTimeTrackTiming, LeadsBackByOneBeatToTheBarsBehindTheTaps) {
    constexpr double lastSection = 32; // in quarter notes
    const auto getFormerTime = [=](double beat) {
        return 0.6 * std::min(beat, lastSection) + 60.0 / 140 * std::max(beat - lastSection, 0.0);
    };
    // Taps end amid the first section, one beat before the last section, or on the very beat that
    // opens it.
    for (const int32_t lastTap : {15, 31, 32})
        for (const double late : {0.0, 0.06, 0.2}) {
            SCOPED_TRACE(testing::Message() << lastTap << " " << late);
            const SampleTimeTrack song({{.tempo = 100, .start = 0}, {.signatureNum = 3, .tempo = 140, .start = 19.2}});
            // Lateness grows by a quarter with each of the last four taps. For a last tap of 31
            // and 0.2 s, beats 28 to 31 are late by 0.05, 0.1, 0.15 and 0.2 s.
            const auto getTime = [&](int32_t beat) {
                return getFormerTime(beat) + late * std::max(beat - lastTap + 4, 0) / 4;
            };
            Events taps;
            for (int32_t beat = 8; beat <= lastTap; ++beat)
                taps.addBeat(beat - 8, -1, getTime(beat));
            song->makeBarPositionsFromTimingEvents(taps, SXTimingFromBeatSequence, 1, 1);
            for (int32_t beat = 0; beat < 100; ++beat) {
                const bool isTapped = beat >= 8 && beat <= lastTap;
                // One beat has to lead back: after beat 31 at 18.8 s, beat 32 is at 19.2 s as
                // before. A last tap on beat 32 moves the whole section instead.
                const double delay = beat > lastTap && lastTap == lastSection ? late : 0; // it begins with that tap
                EXPECT_NEAR(song->getTimeForQuarterNotes(beat), isTapped ? getTime(beat) : getFormerTime(beat) + delay,
                            0.01)
                    << beat;
            }
            EXPECT_EQ(song->getLastBarPosition()->getSignatureNum(), 3);
        }
}

TEST_F(SXTimeTrackTiming, RefusesSequencesThatDoNotRise) {
    // A step of 0.1 beats does rise, but is refused like a repeated beat and one that goes back.
    // Both clocks rise in each case, so the beats are the reason.
    for (const double second : {0.1, 0.0, -1.0}) {
        ZKPoolScope casePool;
        Events events;
        events.addBeat(2, 10, 1).addBeat(2 + second, 11, 2).addBeat(4, 12, 3);
        EXPECT_EQ(take(events, SXTimingFromBeatSequence), Map({{}}));
        EXPECT_EQ(take(events, SXTimingFromTappedBeats), Map({{}}));
    }
}

// -- Bar positions from sixteenth notes

/// Sixteenth notes at these tempos, a bar of 4/4 each.
SubBeatEntries makeBars(const std::vector<double>& tempos) {
    // The default entry is the start and each bar adds 16, so two bars make 33 entries, the last
    // being their end. A sixteenth note lasts 60 / 4 / tempo seconds, 0.125 at 120.
    SubBeatEntries entries = {{}};
    for (const double tempo : tempos)
        for (int32_t i = 0; i < 16; ++i)
            entries.push_back(entries.back().movedBy(1, 15 / tempo));
    return entries;
}

TEST_F(SXTimeTrackTiming, SharesBarPositionsAmongBarsOfOneTempo) {
    // The tempo that opened a bar position is the measure, not that of the bar before: 120.8 joins
    // 120, but 121.6 does not, though both steps are 0.8. That third bar begins after 2 s and 240
    // / 120.8 s, which is the sum written here.
    const std::pair<std::vector<double>, std::vector<double>> cases[] = {
        {{120}, {0}}, {{120, 121.5}, {0, 2}}, {{120, 120.5}, {0}}, {{120, 120.8, 121.6}, {0, 4 - 2 * 0.8 / 120.8}}};
    for (const auto& [tempos, starts] : cases) {
        timeTrack->makeNewBarPositionsFromSubBeatEntries(makeBars(tempos), 1, 1);
        std::vector<double> found;
        for (const SampleBars& bars : timeTrack.getMap())
            found.push_back(bars.start);
        EXPECT_THAT(found, Pointwise(DoubleNear(1e-9), starts));
    }
}

TEST_F(SXTimeTrackTiming, GivesUnevenBarsIndividualBeats) {
    SubBeatEntries entries = makeBars({120, 120, 120});
    // Entry 16 opens the second bar, so 20 is quarter note 5, which goes from 2.5 s to 2.51 s.
    entries[20].time += 0.01;
    timeTrack->makeNewBarPositionsFromSubBeatEntries(entries, 1, 1);
    ASSERT_EQ(timeTrack.getMap(), Map({{}, {.start = 2}, {.start = 4}}));
    // The 16 sixteenth notes and the end of the bar.
    EXPECT_EQ(timeTrack[1]->getIndividualBeats().size(), 17u);
    EXPECT_NEAR(timeTrack->getTimeForQuarterNotes(5), 2.51, 1e-9);

    // 33 entries are two bars and their end. A third position is still due at 4 s, without
    // individual beats.
    entries.resize(33); // the uneven bar is the last one, and regular ones follow
    timeTrack->makeNewBarPositionsFromSubBeatEntries(entries, 1, 1);
    EXPECT_EQ(timeTrack.getMap(), Map({{}, {.start = 2}, {.start = 4}}));
    EXPECT_FALSE(timeTrack[2]->hasIndividualBeats());
}

TEST_F(SXTimeTrackTiming, KeepsTheMapWhenThereIsNoBar) {
    // A single entry spans no bar. With a tempo of 0 or 400 the map stays; with 100 the entry's
    // time and tempo make a new map, and 3/4 gives way to 4/4.
    const SampleTimeTrack other({{3, 4, 90, 1}});
    for (const double tempo : {0.0, 400.0}) {
        other->makeNewBarPositionsFromSubBeatEntries({{.tempo = tempo}}, 1, 1);
        EXPECT_EQ(other.getMap(), Map({{3, 4, 90, 1}}));
    }
    other->makeNewBarPositionsFromSubBeatEntries({{.time = 2, .tempo = 100}}, 1, 1);
    EXPECT_EQ(other.getMap(), Map({{4, 4, 100, 2}}));
}

TEST_F(SXTimeTrackTiming, TellsTheMapAsSixteenthNotes) {
    // Eight quarter notes are 32 sixteenths of 0.125 s, so entry 32 is at 4 s, and the list goes
    // one entry further.
    const SubBeatEntries entries = timeTrack->getSubBeatEntries(8);
    ASSERT_EQ(entries.size(), 34u);
    EXPECT_EQ(entries[33].time, 4.125);
    EXPECT_EQ(entries[33].tempo, 120);
}

TEST(SubBeatEntries, AreBroughtBackBetweenRegularNeighbours) {
    SubBeatEntries entries = makeBars({120, 120});
    // Entry 12 belongs at 12 * 0.125 = 1.5 s and is put at 1.52 s, between neighbours that are on
    // time.
    entries[12].time += 0.02;
    smoothSubBeatEntries(entries);
    EXPECT_NEAR(entries[12].time, 1.5, 1e-9);
    EXPECT_NEAR(entries[11].tempo, 120, 1e-6);
}

} // namespace
