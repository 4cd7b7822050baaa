/*
 * Puts time tracks through random edits and checks that their maps stay in order and that undo and
 * redo restore each recorded state exactly. RandomEdits draws an edit and its arguments from a
 * seeded generator, so a seed that fails can be run again. checkMap() tests the rules of the map
 * after each edit, and getState() turns a track into a string to compare. The undo test closes a
 * frame for each edit that recorded something, which keeps frames and stored states in step.
 */
#include "Common/Model/Time/SXTimeMarker.h"
#include "SampleTimeTrack.h"
#include "tests/ZKFoundation/Archives/SampleRecord.h"

#include <functional>
#include <gtest/gtest.h>
#include <random>

namespace {

/// Edits a time track as users do, without aim.
class RandomEdits {
public:
    explicit RandomEdits(uint32_t seed) : _random(seed) {}

    void make(SampleTimeTrack& timeTrack) {
        // Times range from 2 s before zero to 10 s behind the start of the last bar position, so
        // edits outside the bars come up as well.
        const double end = timeTrack->getLastBarPosition()->getExternalTime() + 10;
        const double time = getNumber(-2, end);
        const double otherTime = time + getNumber(-3, 3);
        const bool shifts = getInt(0, 1);
        SXBarTimeDefinition* barPosition = timeTrack[getInt(0, timeTrack->getBarPositions()->getCount() - 1)];
        // The lambdas draw their other numbers only when run, so the edit that is picked decides
        // how far the generator moves on. makeUnevenBars() is listed twice to be picked twice as
        // often. The time end - 11 is 1 s before the last bar position.
        const std::function<void()> edits[] = {
            [&] { timeTrack->dragBeat(shifts, time, otherTime); },
            [&] { timeTrack->dragBeatKeepingBarCounts(shifts, time, otherTime); },
            [&] { timeTrack->toggleBarPositionAtTime(shifts, time); },
            [&] { timeTrack->toggleBarPositionAtTime(shifts, timeTrack->getNearestBarTime(time)); },
            [&] { timeTrack->shiftBarPositions(otherTime - time); },
            [&] { timeTrack->nudgeBarPositions(getInt(-2, 2)); },
            [&] { timeTrack->removeBarPositionsBeforeQuanta(getInt(0, 12288)); },
            [&] { timeTrack->removeBarPositionsAfterTime(end - 11); },
            [&] { timeTrack->setFollowingBarsToSameTempo(barPosition); },
            [&] { timeTrack->setFollowingBarsToSameSignature(barPosition); },
            [&] { timeTrack->setEqualBeatsInBar(barPosition); },
            [&] { timeTrack->setEqualBeatsFromBar(barPosition); },
            [&] { timeTrack->smoothTempoChanges(); },
            [&] { timeTrack->setSignatureNumeratorAt(barPosition, getInt(1, 7)); },
            [&] { timeTrack->setSignatureAt(barPosition, getInt(1, 7), 1 << getInt(1, 4)); },
            [&] { timeTrack->setTempoOfBarPosition(barPosition, getNumber(10, 500), shifts); },
            [&] { timeTrack->doubleTempo(); },
            [&] { timeTrack->halveTempo(); },
            [&] { timeTrack->makeTempoConstant(); },
            [&] { timeTrack->scaleTempo(getNumber(0.5, 2), time, otherTime); },
            [&] { timeTrack->defineBarDuration(time, getNumber(1, 3), 0); },
            [&] { timeTrack->deriveTempoFromDuration(time, getNumber(1, 30)); },
            [&] { timeTrack->takeBarPositionsFrom(SXTimeTrack::getDefaultTimeTrack()); },
            [&] { makeUnevenBars(timeTrack); },
            [&] { makeUnevenBars(timeTrack); },
            [&] { timeTrack->addTimeMarker(ZKNew<SXTimeMarker>()); },
            [&] { timeTrack->getMixerTrack(); },
        };
        edits[getInt(0, std::ssize(edits) - 1)]();
    }

private:
    void makeUnevenBars(SampleTimeTrack& timeTrack) {
        SubBeatEntries entries = timeTrack->getSubBeatEntries(getInt(8, 80));
        // Each entry gets a delay of its own below 10 ms. Sixteenth notes are 125 ms apart at 120,
        // so bars there become uneven while their entries keep their order.
        for (SubBeatEntry& entry : entries)
            entry.time += getNumber(0, 0.01);
        timeTrack->makeNewBarPositionsFromSubBeatEntries(entries, 1, 3);
    }

    // Both ends can come up. A range from 0 to -1, as an empty map would give, makes the divisor
    // 0; checkMap() therefore insists on a bar position.
    int32_t getInt(int64_t lowest, int64_t highest) {
        return static_cast<int32_t>(lowest + _random() % static_cast<uint32_t>(highest - lowest + 1));
    }
    // The generator stays below 2^32, so the fraction stays below 1.
    double getNumber(double lowest, double highest) { return lowest + (highest - lowest) * _random() / 0x1p32; }

    std::mt19937 _random;
};

/// All that edits may change: what is stored, the table that the metronome plays, and where notes would stand.
std::string getState(const SampleTimeTrack& timeTrack) {
    std::string state = archiveOf(timeTrack) + bytesOf(timeTrack->getClickTable());
    for (double quarterNotes = 0; quarterNotes < 100; quarterNotes += 0.5)
        state += std::to_string(timeTrack->getTimeForQuarterNotes(quarterNotes)) + ' ';
    return state;
}

// ASSERT macros need a function that returns void and leave only that function. Callers wrap it in
// ASSERT_NO_FATAL_FAILURE to stop as well.
void checkMap(const SampleTimeTrack& timeTrack) {
    ASSERT_GT(timeTrack->getBarPositions()->getCount(), 0);
    ASSERT_LT(timeTrack->getClickTable()->getLength(), 1 << 20);
    // Far below zero because bar positions may start at negative times.
    double lastStart = -1e9;
    for (const SXBarTimeDefinition* bars : ZKEach<SXBarTimeDefinition>(timeTrack->getBarPositions())) {
        ASSERT_GT(bars->getExternalTime(), lastStart);
        ASSERT_GE(bars->getTempo(), SXLowestTempo);
        ASSERT_LE(bars->getTempo(), SXHighestTempo);
        lastStart = bars->getExternalTime();
    }
}

class SXTimeTrackUndo : public testing::TestWithParam<uint32_t> {};

TEST_P(SXTimeTrackUndo, BringsEveryStateBackByteForByte) {
    ZKPoolScope pool;
    SampleTimeTrack timeTrack({{}, {3, 4, 90, 8}, {6, 8, 140, 20}, {4, 4, 120, 30}});
    ZKUndoManager* undoManager = timeTrack.getUndoManager();
    RandomEdits edits(GetParam());
    std::vector<std::string> states = {getState(timeTrack)};
    for (int32_t i = 0; i < 12; ++i) {
        ZKPoolScope editPool;
        edits.make(timeTrack);
        ASSERT_NO_FATAL_FAILURE(checkMap(timeTrack)) << i;
        // An edit without effect leaves no frame to undo, so a state stored for it would put the
        // list one step ahead of the undo manager. An edit that changed the track without
        // recording it would show up below as a state that differs.
        if (undoManager->getCurrentFrameInvocationCount() == 0)
            continue;
        undoManager->closeCurrentFrame();
        states.push_back(getState(timeTrack));
    }
    // At least six of the twelve edits must have been recorded, or there would be little to undo.
    ASSERT_GT(states.size(), 6u);
    // The second round relies on what undo and redo recorded themselves in the first.
    for (int32_t round = 0; round < 2; ++round) {
        for (size_t i = states.size() - 1; i > 0; --i) {
            undoManager->undo();
            ASSERT_EQ(getState(timeTrack), states[i - 1]) << i;
        }
        for (size_t i = 1; i < states.size(); ++i) {
            undoManager->redo();
            ASSERT_EQ(getState(timeTrack), states[i]) << i;
        }
    }
}

// A new metre leaves bars that the next ones cut short.
TEST(SXTimeTrackOrder, StaysWhateverIsEdited) {
    for (uint32_t seed = 0; seed < 1000; ++seed) {
        SCOPED_TRACE(seed);
        ZKPoolScope pool;
        // The bars at 72 show the cut: 3/2 is six quarter notes or 5 s, but the next position
        // comes after 2.5 s. Likewise 7/4 at 140 needs 3 s and has 1.5 s.
        SampleTimeTrack timeTrack({{}, {3, 2, 72, 2}, {4, 4, 90, 4.5}, {7, 4, 140, 7}, {2, 4, 60, 8.5}, {.start = 10}});
        RandomEdits edits(seed);
        for (int32_t i = 0; i < 4; ++i) {
            edits.make(timeTrack);
            ASSERT_NO_FATAL_FAILURE(checkMap(timeTrack)) << i;
        }
    }
}

// Seeds 0 to 29, as Range leaves out its end.
INSTANTIATE_TEST_SUITE_P(Seed, SXTimeTrackUndo, testing::Range(0u, 30u));

} // namespace
