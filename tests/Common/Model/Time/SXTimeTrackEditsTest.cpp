/*
 * Runs edits of a tempo map from tables: each case builds a time track from one map, applies an
 * edit, and compares both the resulting map and the bar positions that the edit answers. Small
 * helpers turn arguments into functions that run later on that time track. Separate tests cover
 * bar positions of another time track and smoothing, which is checked by times and a range of
 * tempos instead of a map.
 */
#include "SampleTimeTrack.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

using Map = std::vector<SampleBars>;

/// A map, an edit, the map that comes out and the bar positions that the edit answers. "Same" stands for an edit that
/// is refused.
struct Edit {
    const char* name;
    Map before;
    // Gets the time track of the running test, since the tables are built before one exists.
    std::function<ZKList*(SampleTimeTrack& timeTrack)> edit;
    Map after;
    // In the tables, {{}} holds one bar position with the default values, 4/4 at 120 from 0, while
    // {} holds none. The order does not count here.
    Map changed;
};

// GoogleTest finds this overload by the type of its argument and prints the case's name in place
// of its bytes.
void PrintTo(const Edit& edit, std::ostream* stream) { *stream << edit.name; }

class SXTimeTrackEdits : public TestWithParam<Edit> {};

TEST_P(SXTimeTrackEdits, GiveTheMapThatTheUserExpects) {
    ZKPoolScope pool;
    const Edit& edit = GetParam();
    SampleTimeTrack timeTrack(edit.before);
    ZKList* changed = edit.edit(timeTrack);
    EXPECT_EQ(timeTrack.getMap(), edit.after);
    // Edits wrapped by edit() answer nullptr, which has to read as an empty map. Their cases leave
    // changed empty even where the map changes.
    EXPECT_THAT(SampleTimeTrack::readMap(changed), UnorderedElementsAreArray(edit.changed));
    for (SXBarTimeDefinition* barPosition : ZKEach<SXBarTimeDefinition>(timeTrack->getBarPositions()))
        EXPECT_EQ(barPosition->getTimeTrack(), timeTrack);
}

// The times are copied into the lambda, because it runs long after this call has returned.
auto drag(bool shiftFollowing, double grabTime, double dropTime) {
    return [=](SampleTimeTrack& timeTrack) { return timeTrack->dragBeat(shiftFollowing, grabTime, dropTime); };
}

auto dragKeepingBars(bool shiftFollowing, double grabTime, double dropTime) {
    return [=](SampleTimeTrack& timeTrack) {
        return timeTrack->dragBeatKeepingBarCounts(shiftFollowing, grabTime, dropTime);
    };
}

auto toggle(bool shiftFollowing, double time) {
    return [=](SampleTimeTrack& timeTrack) { return timeTrack->toggleBarPositionAtTime(shiftFollowing, time); };
}

auto setTempo(int32_t index, double tempo, bool shiftFollowing) {
    return [=](SampleTimeTrack& timeTrack) {
        return timeTrack->setTempoOfBarPosition(timeTrack[index], tempo, shiftFollowing);
    };
}

/// For edits that answer nothing, or whether they were done.
template <class Function>
auto edit(Function&& function) {
    return [=](SampleTimeTrack& timeTrack) -> ZKList* {
        function(timeTrack);
        return nullptr;
    };
}

// Has to stand before the tables that copy it, as globals in one source file are initialised in
// their order. A bar lasts 2 s here, so the first two bar positions hold four bars each.
const Map threeTimesFourBars = {{}, {.start = 8}, {.start = 16}};

// A start between two others changes the tempo on both sides. Moved from 8 to 8.4, it leaves 8.4 s
// for the four bars before, 4 * 240 / 8.4 = 114.2857, and 7.6 s for the four after, 126.3158.
// Dropped at 10.5, it has five bars before and three after, unless the counts are kept: then 4 *
// 240 / 10.5 = 91.4286 and 4 * 240 / 5.5 = 174.5455. A later beat leaves its start alone: dragged
// from 1 s to 2 s behind it, 120 becomes 60.
const Edit drags[] = {
    {"Start", {{}}, drag(false, 0, 0.1), {{.start = 0.1}}, {{.start = 0.1}}},
    {"StartBetweenOthers",
     threeTimesFourBars,
     drag(false, 8, 8.4),
     {{.tempo = 114.2857}, {4, 4, 126.3158, 8.4}, {.start = 16}},
     {{.tempo = 114.2857}, {4, 4, 126.3158, 8.4}}},
    {"StartOverMoreThanABar",
     threeTimesFourBars,
     drag(false, 8, 10.5),
     {{.tempo = 114.2857}, {4, 4, 130.9091, 10.5}, {.start = 16}},
     {{.tempo = 114.2857}, {4, 4, 130.9091, 10.5}}},
    {"StartOverMoreThanABarKeepingBarCounts",
     threeTimesFourBars,
     dragKeepingBars(false, 8, 10.5),
     {{.tempo = 91.4286}, {4, 4, 174.5455, 10.5}, {.start = 16}},
     {{.tempo = 91.4286}, {4, 4, 174.5455, 10.5}}},
    {"StartTooNearToTheNext", threeTimesFourBars, drag(false, 8, 15.9), threeTimesFourBars, {}},
    {"StartTooNearToTheNextKeepingBarCounts",
     threeTimesFourBars,
     dragKeepingBars(false, 8, 15.1),
     threeTimesFourBars,
     {}},
    {"LastStartKeepingBarCounts",
     {{}, {.start = 8}},
     dragKeepingBars(false, 8, 8.4),
     {{.tempo = 114.2857}, {.start = 8.4}},
     {{.tempo = 114.2857}, {.start = 8.4}}},
    {"StartWithAllThatFollows",
     threeTimesFourBars,
     drag(true, 8, 8.4),
     {{.tempo = 114.2857}, {.start = 8.4}, {.start = 16.4}},
     {{.tempo = 114.2857}, {.start = 8.4}, {.start = 16.4}}},
    {"StartBehindTheOneBefore", threeTimesFourBars, drag(true, 16, 7), threeTimesFourBars, {}},
    {"BeatOfTheLastBars", {{}, {.start = 8}}, drag(false, 9, 10), {{}, {4, 4, 60, 8}}, {{4, 4, 60, 8}}},
    {"BeatToItsStart", {{}, {.start = 8}}, drag(false, 9, 8), {{}, {.start = 8}}, {}},
    {"BeatBetweenOthers", threeTimesFourBars, drag(false, 9, 9.2), threeTimesFourBars, {}},
    {"BeatWithAllThatFollows",
     threeTimesFourBars,
     drag(true, 9, 10),
     {{}, {4, 4, 60, 8}, {.start = 24}},
     {{4, 4, 60, 8}, {.start = 24}}},
    {"FirstStartKeepingBarCounts", {{}}, dragKeepingBars(false, 0, 0.1), {{}}, {}},
};
INSTANTIATE_TEST_SUITE_P(Drag, SXTimeTrackEdits, ValuesIn(drags));

const Edit toggles[] = {
    {"Split", {{}, {.start = 8}}, toggle(false, 3.9), {{}, {.start = 4}, {.start = 8}}, {}},
    {"Join", {{}, {.start = 4}, {.start = 8}}, toggle(false, 4.1), {{}, {.start = 8}}, {{}}},
    {"JoinAndShift", {{}, {4, 4, 60, 4}, {.start = 12}}, toggle(true, 4), {{}, {.start = 8}}, {{}, {.start = 8}}},
    {"JoinTheLast", {{}, {4, 4, 60, 4}}, toggle(false, 4), {{}}, {{}}},
    {"TooFarFromABarLine", {{}, {.start = 8}}, toggle(false, 3), {{}, {.start = 8}}, {}},
    {"First", {{}, {.start = 8}}, toggle(false, 0), {{}, {.start = 8}}, {}},
    {"NoWholeBars", {{}, {3, 4, 120, 4}, {.start = 5.5}}, toggle(false, 4), {{}, {3, 4, 120, 4}, {.start = 5.5}}, {}},
};
INSTANTIATE_TEST_SUITE_P(Toggle, SXTimeTrackEdits, ValuesIn(toggles));

const Edit tempos[] = {
    {"Alone", {{.start = 1}}, setTempo(0, 60, false), {{.tempo = 60, .start = 1}}, {{.tempo = 60, .start = 1}}},
    {"Shift",
     threeTimesFourBars,
     setTempo(1, 240, true),
     {{}, {4, 4, 240, 8}, {.start = 12}},
     {{4, 4, 240, 8}, {.start = 12}}},
    {"ShiftBehindABarCutShort",
     {{3, 2, 72}, {4, 4, 120, 2.5}},
     setTempo(0, 180, true),
     {{3, 2, 180}, {4, 4, 120, 1}},
     {{3, 2, 180}, {4, 4, 120, 1}}},
    {"NextStartsEarlier",
     threeTimesFourBars,
     setTempo(0, 240, false),
     {{.tempo = 240}, {4, 4, 120, 4}, {.start = 16}},
     {{.tempo = 240}, {4, 4, 120, 4}}},
    {"NextIsOvertaken",
     {{}, {.start = 8}, {.start = 12}, {.start = 30}},
     setTempo(0, 60, false),
     {{.tempo = 60}, {4, 4, 120, 16}, {.start = 30}},
     {{.tempo = 60}, {4, 4, 120, 16}}},
    {"Double", {{}, {4, 4, 600, 8}}, edit([](auto& t) { t->doubleTempo(); }), {{.tempo = 240}, {4, 4, 960, 8}}, {}},
    {"HalveOneBar",
     {{3, 4}, {.start = 1.5}},
     edit([](auto& t) { t->halveTempo(); }),
     {{3, 8, 60}, {4, 4, 60, 1.5}},
     {}},
    {"HalveFiveBars",
     {{}, {.start = 10}},
     edit([](auto& t) { t->halveTempo(); }),
     {{.tempo = 60}, {2, 4, 60, 8}, {4, 4, 60, 10}},
     {}},
    {"Constant",
     {{}, {4, 4, 60, 20}, {3, 4, 120, 60}},
     edit([](auto& t) { t->makeTempoConstant(); }),
     {{.tempo = 80}, {3, 4, 80, 60}},
     {}},
    {"ConstantWithoutAQuarterNote",
     {{1, 8}, {4, 4, 120, 0.25}},
     edit([](auto& t) { t->makeTempoConstant(); }),
     {{1, 8}, {4, 4, 120, 0.25}},
     {}},
    {"ScaleAll",
     {{.start = 1}, {4, 4, 60, 9}},
     edit([](auto& t) { t->scaleTempo(2, 0, 0); }),
     {{.tempo = 240, .start = 0.5}, {4, 4, 120, 4.5}},
     {}},
    {"ScaleABarCutShort",
     {{3, 2, 72}, {4, 4, 120, 2.5}},
     edit([](auto& t) { t->scaleTempo(2.5, 0, 0); }),
     {{3, 2, 180}, {4, 4, 300, 1}},
     {}},
    {"ScaleRange",
     {{}, {4, 4, 60, 16}},
     edit([](auto& t) { t->scaleTempo(2, 4.1, 7.8); }),
     {{}, {4, 4, 240, 4}, {4, 4, 120, 6}, {4, 4, 60, 14}},
     {}},
    {"ScaleRangeToPresentBarLines",
     threeTimesFourBars,
     edit([](auto& t) { t->scaleTempo(2, 7.9, 15.9); }),
     {{}, {4, 4, 240, 8}, {.start = 12}},
     {}},
    {"ScaleTooShortARange", {{}}, edit([](auto& t) { t->scaleTempo(2, 1, 1.5); }), {{}}, {}},
    {"DefineBar", {{}, {.start = 8}}, edit([](auto& t) { t->defineBarDuration(10, 2.5, 0.3); }), {{.tempo = 96}}, {}},
    {"DefineBarLaterThanTheEarliest",
     {{}},
     edit([](auto& t) { t->defineBarDuration(10, 2, 1.5); }),
     {{.start = 2}},
     {}},
    {"DefineBarBeforeTheEarliest", {{}}, edit([](auto& t) { t->defineBarDuration(1, 2, 5); }), {{.start = 1}}, {}},
    {"DefineTooLongABar", {{}}, edit([](auto& t) { EXPECT_FALSE(t->defineBarDuration(1, 20, 0)); }), {{}}, {}},
    {"DefineNoBar", {{}}, edit([](auto& t) { EXPECT_FALSE(t->defineBarDuration(1, 0, 0)); }), {{}}, {}},
    {"DeriveFromDuration",
     {{.tempo = 240 / 2.2}},
     edit([](auto& t) { t->deriveTempoFromDuration(3, 10); }),
     {{.start = 3}},
     {}},
};
INSTANTIATE_TEST_SUITE_P(Tempo, SXTimeTrackEdits, ValuesIn(tempos));

const Edit wholeMaps[] = {
    {"Shift",
     {{.start = 1}, {.start = 3}},
     edit([](auto& t) { t->setStartTime(5); }),
     {{.start = 5}, {.start = 7}},
     {}},
    {"MoveFirstByBars", {{}}, edit([](auto& t) { t->moveFirstBarPositionTowards(7.1); }), {{.start = 8}}, {}},
    {"NudgeLater", {{}}, [](auto& t) { return t->nudgeBarPositions(-1); }, {{.start = 2}}, {{.start = 2}}},
    {"NudgeEarlier", {{}}, [](auto& t) { return t->nudgeBarPositions(1); }, {{.start = -2}}, {{.start = -2}}},
    {"NudgeByQuanta", {{}}, [](auto& t) { return t->nudgeBarPositions(768); }, {{.start = 0.125}}, {{.start = 0.125}}},
    {"RemoveBefore",
     {{}, {4, 4, 60, 4}},
     edit([](auto& t) { EXPECT_EQ(t->removeBarPositionsBeforeQuanta(40000), 36864); }),
     {{4, 4, 60, 8}},
     {}},
    {"RemoveAfter",
     threeTimesFourBars,
     edit([](auto& t) { t->removeBarPositionsAfterTime(9); }),
     {{}, {.start = 8}},
     {}},
    {"SameTempo",
     {{}, {3, 4, 60, 4}, {4, 4, 90, 10}},
     [](auto& t) { return t->setFollowingBarsToSameTempo(t[0]); },
     {{}, {3, 4, 120, 4}, {4, 4, 120, 7}},
     {{}, {3, 4, 120, 4}, {4, 4, 120, 7}}},
    {"SameSignature",
     {{3, 4}, {4, 4, 60, 3}, {4, 4, 120, 15}},
     [](auto& t) { return t->setFollowingBarsToSameSignature(t[0]); },
     {{3, 4}, {3, 4, 60, 3}, {3, 4, 120, 15}},
     {{3, 4}, {3, 4, 60, 3}, {3, 4, 120, 15}}},
    {"SmoothOneTempo", {{}}, edit([](auto& t) { t->smoothTempoChanges(); }), {{}}, {}},
    {"NumeratorOfTheLast", {{}}, [](auto& t) { return t->setSignatureNumeratorAt(t[0], 3); }, {{3, 4}}, {{3, 4}}},
    {"NumeratorBeforeOthers",
     {{}, {.start = 8}},
     [](auto& t) { return t->setSignatureNumeratorAt(t[0], 3); },
     {{3, 4}, {.start = 7.5}},
     {{3, 4}, {.start = 7.5}}},
    {"NoNumerator", {{}}, [](auto& t) { return t->setSignatureNumeratorAt(t[0], 0); }, {{1, 4}}, {{1, 4}}},
    {"NumeratorOfABarCutShort",
     {{4, 2}, {4, 4, 90, 10}},
     [](auto& t) { return t->setSignatureNumeratorAt(t[0], 2); },
     {{2, 2}, {4, 4, 90, 10}},
     {{2, 2}, {4, 4, 90, 10}}},
    {"SignatureThatLeavesHalfABarOver",
     {{}, {4, 4, 90, 10}},
     [](auto& t) { return t->setSignatureAt(t[0], 4, 2); },
     {{4, 2}, {2, 2, 120, 8}, {4, 4, 90, 10}},
     {{4, 2}}},
    {"SignatureOverTheNextBars",
     {{}, {4, 4, 120, 2}, {3, 4, 120, 4}, {4, 4, 90, 5.5}},
     [](auto& t) { return t->setSignatureAt(t[0], 5, 4); },
     {{5, 4}, {3, 4, 120, 2.5}, {4, 4, 90, 5.5}},
     {{5, 4}}},
    {"Signature", {{}}, [](auto& t) { return t->setSignatureAt(t[0], 6, 7); }, {{6, 8}}, {{6, 8}}},
};
INSTANTIATE_TEST_SUITE_P(WholeMap, SXTimeTrackEdits, ValuesIn(wholeMaps));

TEST(SXTimeTrackEditsOfOthers, ChangeNothing) {
    ZKPoolScope pool;
    const SampleTimeTrack timeTrack(threeTimesFourBars);
    const SampleTimeTrack other;
    // Has the same values as the first bar position of timeTrack, 4/4 at 120 from 0, so the edits
    // cannot tell it apart by comparing values.
    SXBarTimeDefinition* foreign = other[0];
    ZKList* const answers[] = {
        timeTrack->setTempoOfBarPosition(foreign, 60, true), timeTrack->setSignatureAt(foreign, 3, 4),
        timeTrack->setSignatureNumeratorAt(foreign, 3),      timeTrack->setFollowingBarsToSameTempo(foreign),
        timeTrack->setFollowingBarsToSameSignature(foreign), timeTrack->setEqualBeatsFromBar(foreign)};
    for (ZKList* answer : answers)
        EXPECT_EQ(answer->getCount(), 0);
    EXPECT_EQ(timeTrack.getMap(), threeTimesFourBars);
    EXPECT_EQ(other.getMap(), Map{{}});
}

TEST(SXTimeTrackSmoothing, SpreadsTempoChangesAndKeepsTheStart) {
    ZKPoolScope pool;
    const SampleTimeTrack timeTrack({{}, {4, 4, 60, 8}, {4, 4, 120, 24}});
    timeTrack->smoothTempoChanges();
    EXPECT_NEAR(timeTrack->getTimeForQuarterNotes(0), 0, 1e-9);
    // 16 quarter notes at 120 take 8 s, and 8 more at 60 take another 8 s.
    EXPECT_NEAR(timeTrack->getTimeForQuarterNotes(24), 16, 0.01); // far from the changes
    // Just behind the change at quarter note 16, the tempo must lie clearly between the old 120
    // and the new 60.
    const double tempo = timeTrack->getTempoAtTime(timeTrack->getTimeForQuarterNotes(16.1));
    EXPECT_GT(tempo, 70);
    EXPECT_LT(tempo, 110);
}

} // namespace
