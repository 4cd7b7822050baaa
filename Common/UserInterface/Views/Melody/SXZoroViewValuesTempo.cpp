// Commands that change the tempo map, and those that stretch the notes themselves.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyNote.h"
#include "Common/Model/Melody/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewSentValue.h"
#include "ZKFoundation/ZKFoundation.h"

// -- The map alone

namespace {

/// No list of bar positions stands for all.
template <auto change>
ZKList* changeAll(SXTimeTrack& timeTrack, SXBarTimeDefinition*) {
    (timeTrack.*change)();
    // Callers pass this on to retimeNotesForTimeChanges, where null means that every bar may have
    // moved.
    return nullptr;
}

/// A map of one tempo has nothing to change, and the notes stay where they are.
ZKList* makeTempoConstant(SXTimeTrack& timeTrack, SXBarTimeDefinition*) {
    // The two results must not be mixed up: null means all bars, an empty list means none.
    return timeTrack.makeTempoConstant() ? nullptr : ZKList::createWithObjects();
}

// With the method as a template argument, each instance is a plain function that fits into the
// table below. The bar positions that the method returns are handed on.
template <auto change>
ZKList* changeFrom(SXTimeTrack& timeTrack, SXBarTimeDefinition* current) {
    return (timeTrack.*change)(current);
}

} // namespace

// Carries out a command on the tempo map, with or without the notes. The result tells whether the
// name is one of these commands, not whether anything changed: a known name without an arrangement
// gives true as well.
bool SXZoroView::changeTimeTrack(const SentValue& sent) {
    struct Change {
        std::string_view name;
        std::string_view nameWithStretch; ///< takes the notes along
        ZKList* (*change)(SXTimeTrack& timeTrack, SXBarTimeDefinition* current);
    };
    static constexpr Change changes[] = {
        {"SXArrTakeDoubleTempoAction", "SXArrTakeDoubleTempoAndStretchAction", changeAll<&SXTimeTrack::doubleTempo>},
        {"SXArrTakeHalfTempoAction", "SXArrTakeHalfTempoAndStretchAction", changeAll<&SXTimeTrack::halveTempo>},
        {"SXArrTakeEqualTempoAction", "SXArrTakeEqualTempoAndStretchAction", makeTempoConstant},
        {"SXSetFollowingBarsToSameTempoAction", "SXSetFollowingBarsToSameTempoAndStretchAction",
         changeFrom<&SXTimeTrack::setFollowingBarsToSameTempo>},
        {"SXSetFollowingBarsToSameSignatureAction", "", changeFrom<&SXTimeTrack::setFollowingBarsToSameSignature>},
        {"SXSetEqualBeatsInCurrentBarAction", "SXSetEqualBeatsInCurrentBarAndStretchAction",
         changeFrom<&SXTimeTrack::setEqualBeatsInBar>},
        {"SXSetEqualBeatsInFollowingBarsAction", "SXSetEqualBeatsInFollowingBarsAndStretchAction",
         changeFrom<&SXTimeTrack::setEqualBeatsFromBar>},
        {"SXSetSmoothTempoChangesAction", "SXSetSmoothTempoChangesAndStretchAction",
         changeAll<&SXTimeTrack::smoothTempoChanges>},
    };
    // A search through an array gives its end, not null, when nothing fits. Either name of a row
    // finds it, and a value without a name finds none.
    const Change* found = std::ranges::find_if(changes, [&](const Change& change) {
        return !sent.name.empty() && (change.name == sent.name || change.nameWithStretch == sent.name);
    });
    const ZKRef<SXArrangement> arrangement = getArrangement();
    if (found == std::end(changes) || !arrangement)
        return found != std::end(changes);
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    // Only wrapped here, not yet run. The plain command runs it at once and retimes the notes by
    // its result, while the stretching one hands it to changeTimeTrackWithNotes. The bar at the
    // current position is looked up when the change runs.
    const auto change = [&] {
        return found->change(*timeTrack, timeTrack->getBarPositionForTime(arrangement->getArrCurrentPos()));
    };
    // Which of the two names was sent decides whether the notes are stretched along.
    if (found->name == sent.name)
        retimeNotesForTimeChanges(change());
    else if (!changeTimeTrackWithNotes(nullptr, change))
        tellThatTimeCannotChange();
    finishTimeTrackChange("Changing Tempo");
    return true;
}

// -- The map after the melody

namespace {

// Where the zero of the source wave falls in play time, even if the segment begins later in the
// sound. A start of 5 with an offset of 1.5 gives 3.5; a start of 1 with the same offset gives
// -0.5.
double getPlayTimeOfSound(SXWaveSegment* waveSegment) {
    return waveSegment->getPlayStartTime() - waveSegment->getTimeOffsetToSourceWave();
}

// What the fits below work from. The pointers are borrowed for the length of one call.
struct MelodyInBars {
    SXArrangement* arrangement;
    SXTimeTrack* timeTrack;
    SXWaveSegment* firstWaveSegment;
    ZKList* selectedNotes;
    bool isDefinition;
};

bool startWithSound(const MelodyInBars& melody) {
    // In the definition view the bars begin at 0, elsewhere where the sound has its zero.
    melody.timeTrack->setStartTime(melody.isDefinition ? 0 : getPlayTimeOfSound(melody.firstWaveSegment));
    return true;
}

bool takeTempoFromSoundFile(const MelodyInBars& melody) {
    // A segment without a source wave has no duration to derive a tempo from, and the map stays as
    // it is.
    const SXSourceWave* sourceWave = melody.firstWaveSegment->getSourceWave();
    return sourceWave && melody.timeTrack->deriveTempoFromDuration(getPlayTimeOfSound(melody.firstWaveSegment),
                                                                   sourceWave->getDuration());
}

/// The selected notes become a bar.
bool takeBarFromNotes(const MelodyInBars& melody) {
    // The ends of the list give the limits of the bar, so the notes must be in order of time. With
    // a single note, both are the same one.
    auto* first = melody.selectedNotes->getFirstObject<SXMelodyNote>();
    auto* last = melody.selectedNotes->getLastObject<SXMelodyNote>();
    if (!first)
        return false;
    // The bar reaches to the start of the next note, so that a rest after the last one counts. If
    // the selection starts at 2, its last note ends at 3.8 and the next starts at 4, the bar lasts
    // 2 and not 1.8. Behind the melody's last note there is only its own end.
    const double end = last->getNextNote() ? last->getNextNote()->getStartTime() : last->getEndTime();
    return melody.timeTrack->defineBarDuration(first->getStartTime(), end - first->getStartTime(),
                                               melody.arrangement->getFirstNoteStartTime());
}

} // namespace

bool SXZoroView::fitTimeTrackToMelody(const SentValue& sent) {
    struct Fit {
        std::string_view name;
        bool (*fit)(const MelodyInBars& melody);
    };
    static constexpr Fit fits[] = {
        {"SXSetStartToSoundZeroAction", startWithSound},
        {"SXDeriveTempoFromFileDurationAction", takeTempoFromSoundFile},
        {"SXDefineBarDurationFromSelectionAction", takeBarFromNotes},
    };
    const Fit* found = sent.findIn(fits);
    const ZKRef<SXArrangement> arrangement = getArrangement();
    const ZKRef<SXMelody> melody = getCurrentMelody();
    SXWaveSegment* waveSegment = melody ? melody->getWaveSegmentOfFirstNote() : nullptr;
    // The fit runs last, once everything it reads is known to be there. If it refuses, the notes
    // are not retimed and no change is finished.
    if (found && arrangement && waveSegment &&
        found->fit({arrangement, arrangement->getTimeTrack(), waveSegment, getSelectedNotes(), _isDefinitionView})) {
        retimeNotesForTimeChanges(nullptr);
        finishTimeTrackChange("Changing Tempo");
    }
    // True for a known name, even when the fit was refused or had no melody to work on.
    return found;
}

bool SXZoroView::takeDetectedTimeTrack(const SentValue& sent) {
    const bool stretches = sent.name == "SXTakeTimeFromMelodyDefinitionAndStretchAction";
    if (!stretches && sent.name != "SXTakeTimeFromMelodyDefinitionAction")
        return false;
    const ZKRef<SXArrangement> arrangement = getArrangement();
    const ZKRef<SXMelody> melody = getCurrentMelody();
    if (!arrangement || !melody)
        return true;
    // Both ways share this step. It returns null because the whole map is replaced.
    const auto takeTimeTrack = [&]() -> ZKList* {
        arrangement->adoptSourceWaveTimeScale(melody, true);
        return nullptr;
    };
    // The plain command changes the map first and then retimes the notes to it. The other passes
    // the melody along with the change, whereas the tempo commands pass null there.
    if (!stretches)
        retimeNotesForTimeChanges(takeTimeTrack());
    else if (!changeTimeTrackWithNotes(melody, takeTimeTrack))
        tellThatTimeCannotChange();
    finishTimeTrackChange("Changing Tempo");
    return true;
}

// -- The notes alone

bool SXZoroView::changeNotesTime(const SentValue& sent) {
    const ZKRef<SXMelody> melody = getCurrentMelody();
    constexpr std::string_view scalingNames[] = {"SXStretchByTwoAction", "SXReduceByTwoAction",
                                                 "SXStretchByThreeAction", "SXReduceByThreeAction"};
    const bool adaptsToScore = sent.name == "SXTimeAdaptOriginalToScoreAction";
    // Only names listed here are handled, as the melody is later given the name itself to tell the
    // four scalings apart.
    if (!adaptsToScore && std::ranges::find(scalingNames, sent.name) == std::end(scalingNames))
        return false;
    if (!melody)
        return true;
    if (adaptsToScore)
        melody->adaptOriginalTimingToScore();
    else
        melody->scaleTimeByAction(ZKString::createWithCString(sent.name.c_str()));
    // The tempo map is not touched, so an undo step is enough and no notes have to be retimed.
    finishUndoStep(adaptsToScore ? "Adapting Notes Time" : "Changing Notes Time");
    return true;
}
