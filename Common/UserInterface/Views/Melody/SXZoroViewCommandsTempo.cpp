// Commands that change the tempo map, and those that stretch the notes themselves.

#include "Common/Model/Arrangements/SXTempoOfSound.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXLocatorHold.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewActions.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <cmath>

// -- The map alone

namespace {

/// No list of bar positions stands for all.
template <auto change>
ZKList* changeAll(SXTimeTrack& timeTrack, SXBarTimeDefinition*) {
    (timeTrack.*change)();
    // For retimeNotesForTimeChanges null and an empty list differ: null stands for the whole map,
    // while the empty list from makeTempoConstant names no bar position at all.
    return nullptr;
}

/// Where the notes go along, each bar keeps its number, and the first one its place.
template <double factor>
ZKList* scaleTempo(SXTimeTrack& timeTrack, SXBarTimeDefinition*) {
    // The start is read before scaling and set again afterwards, since scaling may move the first
    // bar along with the others. At a factor of 2, a bar of two seconds lasts one and still begins
    // where it did.
    const double start = timeTrack.getFirstBarPosition()->getExternalTime();
    timeTrack.scaleTempo(factor, 0, 0);
    timeTrack.setStartTime(start);
    return nullptr;
}

/// A map of one tempo has nothing to change, and the notes stay where they are.
ZKList* makeTempoConstant(SXTimeTrack& timeTrack, SXBarTimeDefinition*) {
    return timeTrack.makeTempoConstant() ? nullptr : ZKList::createWithObjects();
}

template <auto change>
ZKList* changeFrom(SXTimeTrack& timeTrack, SXBarTimeDefinition* current) {
    return (timeTrack.*change)(current);
}

// Tells whether a change had any effect, by comparing bar positions, beat times and signatures and
// not the objects themselves.
bool haveSameBeats(const SXTimeTrack& timeTrack, const SXTimeTrack& other) {
    constexpr double tolerance = 1e-6;
    const SXBarTimeDefinition* last = timeTrack.getLastBarPosition();
    // A last bar that begins at quarter note 12 and has 4 of them gives 16. Both maps are read up
    // to this same end, or the longer one would seem different only for its length.
    const double end = last->getStartQuarterNotes() + last->getQuarterNotesPerBar();
    // The number of bar positions counts as well, because a position may have been added or taken
    // away without moving a beat.
    return timeTrack.getBarPositions()->getCount() == other.getBarPositions()->getCount() &&
           std::ranges::equal(timeTrack.getSubBeatEntries(end), other.getSubBeatEntries(end),
                              [](const SubBeatEntry& one, const SubBeatEntry& two) {
                                  // Times less than a millionth apart are the same, so rounding is
                                  // not taken for a change. A new signature is one even if no beat
                                  // moves.
                                  return std::abs(one.time - two.time) < tolerance && one.hasSignatureOf(two);
                              });
}

} // namespace

// The change runs twice, first on a copy to see whether it does anything and then on the real map.
// It must therefore depend on nothing but the map and the bar position it is given.
void SXZoroView::changeTimeTrack(TimeTrackChange change, bool takesNotesAlong) {
    const ZKRef<SXArrangement> arrangement = getArrangement();
    if (!arrangement)
        return;
    timeTrackWillChange();
    // The current bar position is looked up in the map that is passed in. One from the real map
    // would not belong to the copy.
    const auto changeFromHere = [&](SXTimeTrack& timeTrack) {
        return change(timeTrack, timeTrack.getShownBarPositionForTime(arrangement->getArrCurrentPos()));
    };
    // What would change nothing is no step.
    SXTimeTrack& timeTrack = *arrangement->getTimeTrack();
    const ZKRef<SXTimeTrack> trial = ZKNew<SXTimeTrack>()->takeBarPositionsFrom(&timeTrack);
    changeFromHere(*trial);
    // This return comes before the real map is touched and before any step is finished.
    if (haveSameBeats(timeTrack, *trial))
        return;
    // The hold is made before the map changes and lasts to the end of the method, so it also
    // covers the finishing call.
    const SXLocatorHold hold(arrangement, !takesNotesAlong, isMusicalTime());
    // Without the notes, the map changes first, and the list it returns says for which bar
    // positions the notes are retimed. With them, the change is handed over as a function, so that
    // it runs inside changeTimeTrackWithNotes, which can refuse.
    if (!takesNotesAlong)
        retimeNotesForTimeChanges(changeFromHere(timeTrack));
    else if (!changeTimeTrackWithNotes([&] { return changeFromHere(timeTrack); }))
        tellThatTimeCannotChange();
    finishTimeTrackChange("Changing Tempo");
}

// -- The map after the melody

namespace {

// This is when the beginning of the sound would play, even if the segment starts later in it. A
// segment that plays from second 10 and lies 3 seconds into its sound gives 7.
double getPlayTimeOfSound(SXWaveSegment* waveSegment) {
    return waveSegment->getPlayStartTime() - waveSegment->getTimeOffsetToSourceWave();
}

bool startWithSound(SXZoroView& view, SXTimeTrack& timeTrack, SXWaveSegment* firstWaveSegment) {
    // In a definition view the map begins at 0, elsewhere with the beginning of the sound. Neither
    // can fail, hence the plain true.
    timeTrack.setStartTime(view.isDefinitionView() ? 0 : getPlayTimeOfSound(firstWaveSegment));
    return true;
}

bool takeTempoFromSoundFile(SXZoroView&, SXTimeTrack& timeTrack, SXWaveSegment* firstWaveSegment) {
    const SXSourceWave* sourceWave = firstWaveSegment->getSourceWave();
    return sourceWave &&
           timeTrack.deriveTempoFromDuration(getPlayTimeOfSound(firstWaveSegment), sourceWave->getDuration());
}

/// The selected notes become a bar.
bool takeBarFromNotes(SXZoroView& view, SXTimeTrack& timeTrack, SXWaveSegment*) {
    // The bar reaches from the first selected note to the end of the last.
    const ZKRef<ZKList> notes = view.getSelectedNotes();
    auto* first = notes->getFirstObject<SXMelodyNote>();
    auto* last = notes->getLastObject<SXMelodyNote>();
    // A list that has a first note also has a last one, so this test is enough for both.
    if (!first)
        return false;
    // A rest after the last note belongs to the bar. If the notes go from 2.0 to 3.8 and the next
    // begins at 4.0, the bar lasts 2 seconds; with no next note it lasts 1.8.
    const double end = last->getNextNote() ? last->getNextNote()->getStartTime() : last->getEndTime();
    return timeTrack.defineBarDuration(first->getStartTime(), end - first->getStartTime(),
                                       view.getArrangement()->getFirstNoteStartTime());
}

} // namespace

// The arrangement and the first wave segment are tested here, and the fits rely on that: they use
// both without a test of their own.
void SXZoroView::fitTimeTrackToMelody(TimeTrackFit fit) {
    const ZKRef<SXArrangement> arrangement = getArrangement();
    const ZKRef<SXMelody> melody = getCurrentMelody();
    SXWaveSegment* waveSegment = melody ? melody->getWaveSegmentOfFirstNote() : nullptr;
    if (!arrangement || !waveSegment)
        return;
    timeTrackWillChange();
    // The hold has to exist before the fit changes the map.
    const SXLocatorHold hold(arrangement, true, isMusicalTime());
    // A fit that finds nothing to go by returns false. The notes are then not retimed, and no undo
    // step is finished.
    if (!fit(*this, *arrangement->getTimeTrack(), waveSegment))
        return;
    retimeNotesForTimeChanges(nullptr);
    finishTimeTrackChange("Changing Tempo");
}

// Both ways take the tempo of the sound. Without the notes, the arrangement adopts the time scale
// and the notes are retimed to it; with them, the change runs inside changeTimeTrackWithNotes.
void SXZoroView::takeDetectedTimeTrack(bool takesNotesAlong) {
    const ZKRef<SXArrangement> arrangement = getArrangement();
    const ZKRef<SXMelody> melody = getCurrentMelody();
    if (!arrangement || !melody)
        return;
    timeTrackWillChange();
    const SXLocatorHold hold(arrangement, !takesNotesAlong, isMusicalTime());
    // The return type is spelled out, because from nullptr alone the compiler would not deduce a
    // list pointer. The null again stands for the whole map.
    const auto takeTempo = [&]() -> ZKList* {
        SXTakeTempoOfSound(*arrangement, *melody);
        return nullptr;
    };
    if (!takesNotesAlong) {
        arrangement->adoptSourceWaveTimeScale(melody, true);
        retimeNotesForTimeChanges(nullptr);
    } else if (!changeTimeTrackWithNotes(takeTempo)) {
        tellThatTimeCannotChange();
    }
    finishTimeTrackChange("Changing Tempo");
}

// -- The commands

namespace {

bool hasArrangement(SXZoroView& view) { return view.getArrangement(); }

// With a single bar position there are no other bars to make equal or smooth. The arrangement is
// tested first, since its time track is used right after.
bool hasSeveralBarPositions(SXZoroView& view) {
    return hasArrangement(view) && view.getArrangement()->getTimeTrack()->getBarPositions()->getCount() > 1;
}

bool hasOneWaveSegment(SXZoroView& view) {
    SXMelody* melody = view.getCurrentMelody();
    return melody && melody->getAllWaveSegments()->getCount() == 1;
}

// The method of the view cannot be passed to canStretchSong, whose template parameter takes a
// pointer to a free function.
bool showsNotes(SXZoroView& view) { return view.hasNotes(); }

bool hasNotesOfOneSound(SXZoroView& view) { return view.hasNotes() && hasOneWaveSegment(view); }

template <bool (*test)(SXZoroView& view)>
bool canStretch(SXZoroView& view) {
    return test(view) && view.canEditNotes();
}

/// Notes that are still to come from a take could not go along.
template <bool (*test)(SXZoroView& view)>
bool canStretchSong(SXZoroView& view) {
    return canStretch<test>(view) && !SXTransportServices::get()->awaitsTake();
}

/// The name says by how much.
auto scaleNotesTime(const char* actionName) {
    // Only the pointer is captured, and it stays in the table as long as the program runs. The
    // name must therefore be a string literal.
    return SXNoteEdit([actionName](SXMelody& melody) {
        melody.scaleTimeByAction(ZKString::createStaticWithConstCString(actionName));
    });
}

} // namespace

const SXZoroView::ValueActions& SXZoroView::getTempoCommands() {
    using View = SXZoroView;
    using Track = SXTimeTrack;
    // The two helpers differ only in the last argument, which says whether the notes go along, so
    // one edit can serve both forms of a command.
    constexpr auto change = [](TimeTrackChange edit) {
        return [edit](View& view) { view.changeTimeTrack(edit, false); };
    };
    constexpr auto stretch = [](TimeTrackChange edit) {
        return [edit](View& view) { view.changeTimeTrack(edit, true); };
    };
    constexpr auto fit = [](TimeTrackFit edit) { return [edit](View& view) { view.fitTimeTrackToMelody(edit); }; };
    constexpr auto hasBars = hasSeveralBarPositions;
    constexpr auto hasBarsAndNotes = canStretchSong<hasSeveralBarPositions>;
    constexpr auto scalingTitle = "Changing Notes Time";
    // Only the rows made with SXNoteEdit carry an undo title. The methods behind the others finish
    // their step themselves, under "Changing Tempo".
    static const ValueActions commands = {
        {"SXArrTakeDoubleTempoAction", change(changeAll<&Track::doubleTempo>), hasArrangement},
        {"SXArrTakeDoubleTempoAndStretchAction", stretch(scaleTempo<2.0>), canStretchSong<hasArrangement>},
        {"SXArrTakeHalfTempoAction", change(changeAll<&Track::halveTempo>), hasArrangement},
        {"SXArrTakeHalfTempoAndStretchAction", stretch(scaleTempo<0.5>), canStretchSong<hasArrangement>},
        {"SXArrTakeEqualTempoAction", change(makeTempoConstant), hasBars},
        {"SXArrTakeEqualTempoAndStretchAction", stretch(makeTempoConstant), hasBarsAndNotes},
        {"SXSetFollowingBarsToSameTempoAction", change(changeFrom<&Track::setFollowingBarsToSameTempo>), hasBars},
        {"SXSetFollowingBarsToSameTempoAndStretchAction", stretch(changeFrom<&Track::setFollowingBarsToSameTempo>),
         hasBarsAndNotes},
        {"SXSetFollowingBarsToSameSignatureAction", change(changeFrom<&Track::setFollowingBarsToSameSignature>),
         hasBars},
        {"SXSetEqualBeatsInCurrentBarAction", change(changeFrom<&Track::setEqualBeatsInBar>), hasBars},
        {"SXSetEqualBeatsInCurrentBarAndStretchAction", stretch(changeFrom<&Track::setEqualBeatsInBar>),
         hasBarsAndNotes},
        {"SXSetEqualBeatsInFollowingBarsAction", change(changeFrom<&Track::setEqualBeatsFromBar>), hasBars},
        {"SXSetEqualBeatsInFollowingBarsAndStretchAction", stretch(changeFrom<&Track::setEqualBeatsFromBar>),
         hasBarsAndNotes},
        {"SXSetSmoothTempoChangesAction", change(changeAll<&Track::smoothTempoChanges>), hasBars},
        {"SXSetSmoothTempoChangesAndStretchAction", stretch(changeAll<&Track::smoothTempoChanges>), hasBarsAndNotes},

        {"SXSetStartToSoundZeroAction", fit(startWithSound), hasNotesOfOneSound},
        {"SXDeriveTempoFromFileDurationAction", fit(takeTempoFromSoundFile), hasNotesOfOneSound},
        {"SXDefineBarDurationFromSelectionAction", fit(takeBarFromNotes), &View::hasSelectedNotes},
        {"SXTakeTimeFromMelodyDefinitionAction", [](View& view) { view.takeDetectedTimeTrack(false); },
         &View::hasNotes},
        {"SXTakeTimeFromMelodyDefinitionAndStretchAction", [](View& view) { view.takeDetectedTimeTrack(true); },
         canStretchSong<showsNotes>},

        {"SXTimeAdaptOriginalToScoreAction", SXNoteEdit(&SXMelody::adaptOriginalTimingToScore),
         canStretch<hasOneWaveSegment>, "Adapting Notes Time"},
        {"SXStretchByTwoAction", scaleNotesTime("SXStretchByTwoAction"), &View::hasNotesToEdit, scalingTitle},
        {"SXReduceByTwoAction", scaleNotesTime("SXReduceByTwoAction"), &View::hasNotesToEdit, scalingTitle},
        {"SXStretchByThreeAction", scaleNotesTime("SXStretchByThreeAction"), nullptr, scalingTitle},
        {"SXReduceByThreeAction", scaleNotesTime("SXReduceByThreeAction"), nullptr, scalingTitle},

        // Scripts may name these, which change nothing.
        {"SXTakeTimeFromArrangementAction", nullptr},
        {"SXTakeToneScaleFromArrangementAction", nullptr},
        {"SXOptimizeTempoAction", nullptr},
    };
    return commands;
}
