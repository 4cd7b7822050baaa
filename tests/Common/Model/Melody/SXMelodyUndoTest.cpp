/*
 * Performs random edits on a melody and checks that undo and redo lead through the same archives
 * and the same sound. Tables pair the name of each edit with a function that draws its arguments
 * from a SampleChoice, and editUndoAndRedo picks from them, records the state after each edit that
 * can be undone, and then walks back and forth through these records. After each step, a group of
 * expect functions checks the order of the notes, their wave segments and the play tables.
 * Separate tests cover long drags and pitches drawn over manual corrections.
 */
#include "Common/Model/Melody/Edits/SXInvertPitchRange.h"
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "tests/Common/Model/Melody/SampleEdits.h"
#include "tests/Common/Model/Melody/SamplePlayTables.h"
#include "tests/Common/Model/SamplePitches.h"
#include "tests/Common/Model/SourceWaves/SampleServices.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <span>

// Whatever a musician does can be taken back and made again, to the last byte of the archive, and leaves a melody that
// can be played. An operation that edits a melody belongs into one of these tables.

namespace {

// Edits are picked by their place in a table, so a new or moved entry changes what each seed does.
const SampleEdit timeEdits[] = {
    {"moveNotesTime", [](SXMelody* m, SampleChoice& c) { m->moveNotesTime(c.notes(m), c.grid(), c.seconds()); }},
    {"moveSelectedNotesTime", [](SXMelody* m, SampleChoice& c) { m->moveSelectedNotesTime(c.grid(), c.seconds()); }},
    {"moveNotesByQuanta", [](SXMelody* m, SampleChoice& c) { m->moveNotesByQuanta(c.notes(m), c.quanta(), c.grid()); }},
    {"moveSelectedNotesByQuanta",
     [](SXMelody* m, SampleChoice& c) { m->moveSelectedNotesByQuanta(c.quanta(), c.grid()); }},
    {"stretchNotesTime",
     [](SXMelody* m, SampleChoice& c) { m->stretchNotesTime(c.notes(m), c.flag(), c.grid(), c.seconds()); }},
    {"warpNotesAroundNote",
     [](SXMelody* m, SampleChoice& c) {
         m->warpNotesAroundNote(c.notes(m), c.note(m), c.factor(), c.grid(), c.seconds());
     }},
    {"moveInTime", [](SXMelody* m, SampleChoice& c) { m->moveInTime(c.seconds(), c.grid()); }},
    {"shiftScorePositions", [](SXMelody* m, SampleChoice& c) { m->shiftScorePositions(c.quanta()); }},
    {"shiftScorePositionsInPlace", [](SXMelody* m, SampleChoice& c) { m->shiftScorePositionsInPlace(c.quanta()); }},
    {"scaleTimeByAction",
     [](SXMelody* m, SampleChoice& c) {
         m->scaleTimeByAction(c.oneOf({"SXStretchByTwoAction"_zk, "SXReduceByTwoAction"_zk, "SXStretchByThreeAction"_zk,
                                       "SXReduceByThreeAction"_zk}));
     }},
    {"resetNotesTimeCurveKeepingLength",
     [](SXMelody* m, SampleChoice& c) { m->resetNotesTimeCurveKeepingLength(c.grid()); }},
    {"resetNotesTimeCurveToOriginal", [](SXMelody* m, SampleChoice& c) { m->resetNotesTimeCurveToOriginal(c.grid()); }},
    {"randomizeNotesTimeCourse",
     [](SXMelody* m, SampleChoice& c) { m->randomizeNotesTimeCourse(c.notes(m), c.factor()); }},
    {"applyQuantizeRatio",
     [](SXMelody* m, SampleChoice& c) { m->applyQuantizeRatio(c.notes(m), c.flag() ? m : nullptr, c.factor()); }},
    {"changeSelectedNotesQuantize",
     [](SXMelody* m, SampleChoice& c) { m->changeSelectedNotesQuantize(nullptr, 100 * c.seconds()); }},
    {"quantizeSelectedNotesPermanently",
     [](SXMelody* m, SampleChoice& c) { m->quantizeSelectedNotesPermanently(nullptr); }},
    {"quantizeTime",
     [](SXMelody* m, SampleChoice& c) {
         // Besides common values, 0, a negative and a very large number are among the choices, and
         // the melody has to cope with them too.
         m->quantizeTime(c.notes(m), c.factor(), c.oneOf({0, 3, 4, 8, -4, 99999}));
     }},
    {"adaptOriginalTimingToScore", [](SXMelody* m, SampleChoice& c) { m->adaptOriginalTimingToScore(); }},
    {"correctNoteBeat", [](SXMelody* m, SampleChoice& c) { m->correctNoteBeat(c.note(m), c.seconds()); }},
    {"shiftNoteScorePosition", [](SXMelody* m, SampleChoice& c) { m->shiftNoteScorePosition(c.note(m), c.quanta()); }},
    {"shiftDefinitionNoteBeat",
     [](SXMelody* m, SampleChoice& c) { m->shiftDefinitionNoteBeat(c.note(m), c.quanta(), m->getTimeTrack()); }},
    {"findScorePositions", [](SXMelody* m, SampleChoice& c) { m->findScorePositions(c.notes(m), c.grid()); }},
    {"reassignScorePositions", [](SXMelody* m, SampleChoice& c) { m->reassignScorePositions(c.notes(m), c.grid()); }},
    {"repairScorePositionOrder", [](SXMelody* m, SampleChoice& c) { m->repairScorePositionOrder(c.grid()); }},
    {"applyTempoCompensation", [](SXMelody* m, SampleChoice& c) { m->updateTempoCompensation(); }},
};

// These change the time track and not the melody. The notes only follow once the melody is told,
// which is why each entry ends with updateNoteTimesFromTimeTrack.
const SampleEdit timeTrackEdits[] = {
    {"setTempo",
     [](SXMelody* m, SampleChoice& c) {
         SXTimeTrack* timeTrack = m->getTimeTrack();
         timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), c.between(60, 200), true);
         m->updateNoteTimesFromTimeTrack(nullptr);
     }},
    {"dragBeat",
     [](SXMelody* m, SampleChoice& c) {
         const double time = c.between(0, 20);
         // Drags a beat by at most 0.2 seconds either way. What dragBeat reports as changed is
         // handed on to the melody, while the tempo edit above passes no list.
         ZKList* changed = m->getTimeTrack()->dragBeat(c.flag(), time, time + c.between(-0.2, 0.2));
         m->updateNoteTimesFromTimeTrack(changed);
     }},
};

// Settings of the melody as a whole, and the bend range, which its MIDI output keeps.
const SampleEdit settingEdits[] = {
    {"setNameFromUser", [](SXMelody* m, SampleChoice& c) { m->setNameFromUser("Take 3"_zk); }},
    {"_setPitchRatio", [](SXMelody* m, SampleChoice& c) { m->_setPitchRatio(c.factor()); }},
    {"_setReferencePitch", [](SXMelody* m, SampleChoice& c) { m->_setReferencePitch(c.factor()); }},
    {"_setNotesHaveTonalMeaning", [](SXMelody* m, SampleChoice& c) { m->_setNotesHaveTonalMeaning(c.flag()); }},
    {"_setPitchBendRange", [](SXMelody* m, SampleChoice& c) { m->getMidiOutput()->_setPitchBendRange(c.pick(24)); }},
    {"correctPitch", [](SXMelody* m, SampleChoice& c) { m->correctPitch(c.notes(m), c.factor(), c.factor()); }},
};

// The melody is called with pitches in cents, except in transposeSelectedNotes, which gets whole
// steps from -12 to 12.
const SampleEdit pitchEdits[] = {
    {"moveNotesPitch",
     [](SXMelody* m, SampleChoice& c) {
         m->moveNotesPitch(c.notes(m), c.cents(), c.pitchMode(), c.flag(), nullptr, c.factor());
     }},
    {"moveSelectedNotesPitch",
     [](SXMelody* m, SampleChoice& c) {
         m->moveSelectedNotesPitch(c.cents(), c.pitchMode(), c.flag(), nullptr, c.factor());
     }},
    {"transposeSelectedNotes",
     [](SXMelody* m, SampleChoice& c) {
         m->transposeSelectedNotes(c.pick(25) - 12, c.pitchMode(), c.flag(), nullptr, c.factor());
     }},
    {"setPitchRatioAndUpdateNotes", [](SXMelody* m, SampleChoice& c) { m->setPitchRatioAndUpdateNotes(c.factor()); }},
    {"applyGlobalPitchRatio", [](SXMelody* m, SampleChoice& c) { m->applyGlobalPitchRatio(); }},
    {"writeRatiosIntoNotes",
     [](SXMelody* m, SampleChoice& c) {
         // The last two arguments are drawn apart from each other, so either can be 0 while the
         // other isn't.
         m->writeRatiosIntoNotes(c.factor(), c.factor(), c.flag() ? 1 : 0, c.flag() ? 3 : 0);
         // Here the caller reports the change, for all notes. Without it, expectTablesUpToDate
         // could find play tables from before the edit.
         m->notesDidChange(ZKList::createWithList(m->getMelodyNotes()), SXWholeMelodyChange);
     }},
};

// Edits that place notes by a scale, a key or an average. The scale is drawn anew for each call.
const SampleEdit scaleEdits[] = {
    {"applyToneScaleToNotes",
     [](SXMelody* m, SampleChoice& c) {
         // The shift lies between -12 and 12. The second tone scale is left out at times, so both
         // ways through the method are taken.
         m->applyToneScaleToNotes(c.toneScale(), c.notes(m), c.pitchMode(), c.flag(), c.pick(25) - 12, c.flag(),
                                  c.flag() ? c.toneScale() : nullptr, c.factor());
     }},
    {"moveNotesToScaleNotes",
     [](SXMelody* m, SampleChoice& c) {
         m->moveNotesToScaleNotes(c.toneScale(), c.notes(m), c.pitchMode(), c.factor());
     }},
    {"setNotesToKeyNote", [](SXMelody* m, SampleChoice& c) { m->setNotesToKeyNote(c.notes(m), c.pick(128)); }},
    {"setAllNotesToAveragePosition", [](SXMelody* m, SampleChoice& c) { m->setAllNotesToAveragePosition(); }},
    {"expandNotesPitchRange",
     [](SXMelody* m, SampleChoice& c) { m->expandNotesPitchRange(c.notes(m), c.cents(), c.pitchMode()); }},
    {"invertNotesPitchRange", [](SXMelody* m, SampleChoice& c) { SXInvertPitchRange(*m, c.notes(m)); }},
    {"zeroNotesPitchRange", [](SXMelody* m, SampleChoice& c) { m->zeroNotesPitchRange(c.notes(m), c.pitchMode()); }},
    {"randomizeNotesPitch",
     [](SXMelody* m, SampleChoice& c) { m->randomizeNotesPitch(c.notes(m), c.cents(), c.pitchMode()); }},
    {"redistributeNotes",
     [](SXMelody* m, SampleChoice& c) { m->redistributeNotes(c.toneScale(), c.notes(m), c.cents(), c.pick(3) - 1); }},
    {"foldPitchCorrectionIntoOffset", [](SXMelody* m, SampleChoice& c) { m->foldPitchCorrectionIntoOffset(); }},
    {"resetAllNotesPitch", [](SXMelody* m, SampleChoice& c) { m->resetAllNotesPitch(c.flag()); }},
    {"moveSelectedPitchCenters", [](SXMelody* m, SampleChoice& c) { m->moveSelectedPitchCenters(c.cents()); }},
    {"reassignSelectedNotePitches",
     [](SXMelody* m, SampleChoice& c) { m->reassignSelectedNotePitches(c.pick(5) - 2); }},
};

/// For edits that take some notes, a number, or both.
template <auto Edit>
void performWithNumber(SXMelody* melody, SampleChoice& choice) {
    // Chosen at compile time by what the method accepts: notes with a number, a number alone, or
    // nothing. The order matters little to the caller, but a method that takes only a list fits
    // none of them and doesn't compile. The whole number given along with notes lies between -2
    // and 2.
    if constexpr (std::is_invocable_v<decltype(Edit), SXMelody*, ZKList*, int32_t>)
        (melody->*Edit)(choice.notes(melody), choice.pick(3) - choice.pick(3));
    else if constexpr (std::is_invocable_v<decltype(Edit), SXMelody*, float>)
        (melody->*Edit)(choice.factor());
    else
        (melody->*Edit)();
}

// Makes the name in failure messages from the method itself, so the two can't drift apart. An
// overloaded method can't be named this way, since the template has no type to choose by.
#define EDIT(name) SampleEdit(#name, performWithNumber<&SXMelody::name>)

// The last entries are written out because they want cents or a factor along with the notes, where
// EDIT would hand them a whole number from -2 to 2.
const SampleEdit propertyEdits[] = {
    EDIT(addToPitchDetectCorrection),
    EDIT(setPitchDetectCorrection),
    EDIT(toggleSelectedNotesMute),
    EDIT(muteSelectedNotes),
    EDIT(scaleSelectedNotesAmplitude),
    EDIT(shiftSelectedNotesFormant),
    EDIT(scaleSelectedNotesPitchTransition),
    EDIT(shiftSelectedNotesAmpTransition),
    EDIT(shiftSelectedNotesFormantTransition),
    EDIT(setSelectedNotesModulation),
    EDIT(shiftSelectedNotesModulation),
    EDIT(setSelectedNotesDrift),
    EDIT(shiftSelectedNotesDrift),
    EDIT(setSelectedNotesWantPitchTransition),
    EDIT(resetManualNoteAssignments),
    EDIT(resetNotesPitchAlign),
    EDIT(resetNotesPitchWideAlign),
    EDIT(resetNotesPitchTransition),
    EDIT(resetNotesFormant),
    EDIT(resetNotesFormantTransition),
    EDIT(resetNotesAmp),
    EDIT(resetNotesAmpTransition),
    EDIT(resetNotesMute),
    EDIT(takeFormantCorrection),
    EDIT(takePeriodMultiple),
    EDIT(takeStretchPositionRatio),
    EDIT(takeStretchScalePow),
    EDIT(takeOverallDecayFactor),
    EDIT(takeReleaseRampTime),
    EDIT(takeTransientsIntensity),
    EDIT(takeFormantTuning),
    {"setNotesDisplayPitch", [](SXMelody* m, SampleChoice& c) { m->setNotesDisplayPitch(c.notes(m), c.cents()); }},
    {"resetNotesPitch", [](SXMelody* m, SampleChoice& c) { m->resetNotesPitch(c.notes(m), c.factor()); }},
    {"resetNotesPitchRelatedChanges",
     [](SXMelody* m, SampleChoice& c) { m->resetNotesPitchRelatedChanges(c.notes(m), c.factor()); }},
};

// Changes of speed curves are made in two parts, the change and finishSpeedCurveEdit. Both belong
// to one step here, so that the checks see a finished edit. Only the reset at the end does without
// the second part.
const SampleEdit speedEdits[] = {
    {"changeSelectedSpeedCurves",
     [](SXMelody* m, SampleChoice& c) {
         m->changeSelectedSpeedCurves(c.flag(), c.factor(), c.seconds());
         m->finishSpeedCurveEdit();
     }},
    {"changeNoteEndSpeedCurve",
     [](SXMelody* m, SampleChoice& c) {
         m->changeNoteEndSpeedCurve(m->getSelectedNotes()->getLastObject<SXMelodyNote>(), c.factor(), c.seconds());
         m->finishSpeedCurveEdit();
     }},
    {"offsetSpeedAngles",
     [](SXMelody* m, SampleChoice& c) {
         // Asks for the silences as well, in contrast to the call in changeNoteEndSpeedCurve.
         m->offsetSpeedAngles(m->getSelectedNotes(true), c.seconds());
         m->finishSpeedCurveEdit();
     }},
    {"randomizeSpeedAngles",
     [](SXMelody* m, SampleChoice& c) {
         m->randomizeSpeedAngles(m->getSelectedNotes(true), c.factor());
         m->finishSpeedCurveEdit();
     }},
    {"resetSelectedSpeedAngles", [](SXMelody* m, SampleChoice& c) { m->resetSelectedSpeedAngles(); }},
};

void pasteNotes(SXMelody* melody, SampleChoice& choice) {
    // Without a copy, the paste works with whatever an earlier step left on the pasteboard, which
    // can be notes that the melody has lost since.
    if (choice.flag())
        melody->copyNotesToPasteboard(choice.notes(melody));
    // Clears the selection at times, so that pasting is tried with selected notes to replace and
    // without any. The cast relies on the sample's own view being the current representation.
    if (choice.flag())
        static_cast<SampleRepresentation*>(melody->getCurrentRepresentation())->selectedItems = ZKNew<ZKList>();
    // A silly choice may give any time, others one from a second before the start to 30 seconds,
    // which is also far behind the last note.
    melody->pasteNotesFromPasteboard({.playTime = choice.isSilly() ? choice.seconds() : choice.between(-1, 30),
                                      .gridQuanta = choice.grid(),
                                      .snaps = choice.flag(),
                                      .scoreGridQuanta = choice.grid(),
                                      .pastesAtCopiedTime = choice.isSilly(),
                                      .takesReplacedPitches = choice.flag()});
}

const SampleEdit noteListEdits[] = {
    {"removeNoteRuns", [](SXMelody* m, SampleChoice& c) { m->removeNoteRuns(c.notes(m)); }},
    {"deleteNotes", [](SXMelody* m, SampleChoice& c) { m->deleteNotes(c.flag()); }},
    {"removeAllNotes",
     [](SXMelody* m, SampleChoice& c) {
         // Keeps the notes on the pasteboard before they go, so a later paste in the same run can
         // fill the melody again.
         m->copyNotesToPasteboard(ZKList::createWithList(m->getMelodyNotes()));
         m->removeAllNotes();
     }},
    {"pasteNotesFromPasteboard", pasteNotes},
    {"pastePitchesFromPasteboard", [](SXMelody* m, SampleChoice& c) { m->pastePitchesFromPasteboard(); }},
    {"resolveWaveSegmentOverlaps", [](SXMelody* m, SampleChoice& c) { m->resolveWaveSegmentOverlaps(); }},
};

// Edits that move the borders between notes, wave segments and groups, and so change which segment
// a note belongs to. They put expectEveryNoteInOneSegment to the test more than the others.
const SampleEdit separationEdits[] = {
    {"combineNotes", [](SXMelody* m, SampleChoice& c) { m->combineNotes(c.notes(m), c.grid()); }},
    {"combineWithPreviousNote", [](SXMelody* m, SampleChoice& c) { m->combineWithPreviousNote(c.grid()); }},
    {"combineSelectedNotes", [](SXMelody* m, SampleChoice& c) { m->combineSelectedNotes(c.grid()); }},
    {"splitNote",
     [](SXMelody* m, SampleChoice& c) {
         SXMelodyNote* note = c.note(m);
         // The place to split is up to half a second behind the start of the note. There may be no
         // note to choose, and the melody is then called with null and 0.
         m->splitNoteAndUpdate(note, note ? note->getStartTime() + c.between(0, 0.5) : 0, c.seconds(), c.grid());
     }},
    {"moveNoteSeparation",
     [](SXMelody* m, SampleChoice& c) { m->moveNoteSeparation(c.note(m), c.seconds(), c.grid()); }},
    {"moveSelectedSegmentStart",
     [](SXMelody* m, SampleChoice& c) { m->moveSelectedSegmentStart(c.grid(), c.seconds()); }},
    {"moveSelectedSegmentEnd", [](SXMelody* m, SampleChoice& c) { m->moveSelectedSegmentEnd(c.seconds()); }},
    {"splitSegmentAtSelectedNote", [](SXMelody* m, SampleChoice& c) { m->splitSegmentAtSelectedNote(); }},
    {"combineSelectedSegments", [](SXMelody* m, SampleChoice& c) { m->combineSelectedSegments(); }},
    {"splitSelectedNote", [](SXMelody* m, SampleChoice& c) { m->splitSelectedNote(c.grid(), 0, -1); }},
    {"makeNoteGroup", [](SXMelody* m, SampleChoice& c) { m->makeNoteGroup(c.notes(m)); }},
    {"ungroupNotes", [](SXMelody* m, SampleChoice& c) { m->ungroupNotes(c.notes(m)); }},
    {"setNoteGroupMainNote", [](SXMelody* m, SampleChoice& c) { m->setNoteGroupMainNote(c.note(m)); }},
    {"setRhythmSeparationState",
     [](SXMelody* m, SampleChoice& c) { m->setRhythmSeparationState(c.notes(m), c.pick(3)); }},
};

// -- What every melody is like

void expectNotesInOrder(SXMelody* melody) {
    // Two notes may share an anchor time, but none may come before its predecessor in the list.
    SXMelodyNote* previous = nullptr;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes())) {
        EXPECT_TRUE(!previous || previous->getTimeAnchorPlayTime() <= note->getTimeAnchorPlayTime());
        ZTBezierSegment* segment = note->getTimeHandle()->getBezierSegment();
        // A curve that stands still or runs back would give one moment of playing several places
        // in the recording.
        EXPECT_TRUE(segment->isStrictlyIncreasing())
            << "Note " << note->getIndexInContext(false) << " runs from " << segment->getStartPoint().x << " to "
            << segment->getEndPoint().x;
        previous = note;
    }
}

// Follows the links in both directions. A note listed by two segments fails the check of its own
// segment, and a note listed by none makes the count too small.
void expectEveryNoteInOneSegment(SXMelody* melody) {
    int32_t noteCount = 0;
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(melody->getAllWaveSegments())) {
        EXPECT_EQ(waveSegment->getMelody(), melody);
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(waveSegment->getNotes())) {
            EXPECT_EQ(note->getWaveSegment(), waveSegment);
            EXPECT_EQ(note->getMelody(), melody);
            ++noteCount;
        }
    }
    EXPECT_EQ(noteCount, melody->getMelodyNotes()->getCount());
}

// Compares neighbours where the segment changes on the way through the notes. As it asks for the
// last note of the whole segment left behind, a segment lying within another one is found too.
void expectSegmentsApart(SXMelody* melody) {
    constexpr double tolerance = 0.001;
    SXWaveSegment* current = nullptr;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes())) {
        // Nothing is left behind at the first note, so there is nothing to compare yet.
        const bool startsSegment = current && note->getWaveSegment() != current;
        EXPECT_TRUE(!startsSegment || current->getLastNote()->getEndTime() <= note->getStartTime() + tolerance);
        current = note->getWaveSegment();
    }
}

/// An edit brings up to date only what it touches. It must not forget anything.
void expectTablesUpToDate(SXMelody* melody) {
    // The sound has to be taken before the tables are invalidated. Otherwise two fresh sets of
    // tables would be compared, and a forgotten update would go unseen.
    const std::vector<SXPlaySegment> sound = getSound(melody);
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(melody->getAllWaveSegments()))
        waveSegment->invalidateTablesForChange(SXWholeMelodyChange, nullptr);
    expectSameSound(sound, getSound(melody));
}

// The last check rebuilds the tables, so each step starts from fresh ones and a failure belongs to
// the edit that was just made.
void expectSoundMelody(SXMelody* melody) {
    expectNotesInOrder(melody);
    expectEveryNoteInOneSegment(melody);
    expectSegmentsApart(melody);
    expectTablesUpToDate(melody);
}

// -- Long runs

std::string getArchive(SampleMelody& sample) {
    // The time track and the tone scale are archived along with the melody, as a change in them
    // has to be undone as well.
    ZKRef<ZKList> document = ZKList::createWithObjects(sample.melody, sample.track->timeTrack, sample.track->toneScale);
    ZKData* data = ZKNew<ZKArchiver>().autorelease()->getDataForRootObject(document);
    const ZKLockedBytes bytes(data);
    // Copies the bytes with their length, so zeros among them don't end the string and it can
    // outlive the data.
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

/// Where two archives differ, without printing them.
void expectSameArchive(const std::string& expected, const std::string& archive, const char* editName) {
    // The search ends with the shorter of the two. If the expected archive is merely the beginning
    // of the other, the reported byte equals its size.
    const auto difference = std::ranges::mismatch(expected, archive);
    EXPECT_TRUE(expected == archive) << editName << " left a difference at byte " << difference.in1 - expected.begin()
                                     << " of " << expected.size();
}

// Performs up to 40 edits, undoes all that were recorded and makes them again. The seed alone
// decides on tables, edits and arguments, so a failing run can be repeated with the seed from its
// message.
void editUndoAndRedo(std::initializer_list<std::span<const SampleEdit>> tables, uint32_t seed) {
    constexpr int32_t editCount = 40;
    // Every edit needs its own level. With fewer, the oldest steps would be dropped and the way
    // back would end before the first archive. It is set before the sample is made, so that its
    // undo manager starts with it.
    ZKUndoManager::setDefaultLevelsOfUndo(editCount);
    ZKLogOff(); // silly arguments give the model much to say
    // Turns the log on again however the function is left.
    const ZKScopeExit logAgain([] { ZKLogOn(); });
    SampleMelody sample(4, 9);
    SamplePitches::sing(sample.sourceWave);
    // Forgets the preparations, so that no undo can reach behind the first archive.
    sample.track->undoManager->removeAllActions();
    SampleChoice choice(seed);
    ZKUndoManager* undoManager = sample.track->undoManager;

    // Holds one state more than there are names: archives[0] is the beginning, and names[n] is the
    // edit that leads from archives[n] to archives[n + 1]. The sounds are counted in the same way.
    std::vector<std::string> archives{getArchive(sample)};
    std::vector<std::vector<SXPlaySegment>> sounds{getSound(sample.melody)};
    std::vector<const char*> names;
    // Ends at the first failure, since later steps would start from a melody that is already
    // broken.
    for (int32_t step = 0; step < editCount && !testing::Test::HasFailure(); ++step) {
        // The table is drawn first and the edit second, so the two entries of timeTrackEdits
        // aren't lost among the many of propertyEdits.
        const std::span<const SampleEdit> table = choice.oneOf(tables);
        const SampleEdit& edit = table[static_cast<size_t>(choice.pick(static_cast<int32_t>(table.size())))];
        SCOPED_TRACE(testing::Message() << "seed " << seed << ", step " << step << ": " << edit.name);
        ZKPoolScope pool;
        // A new selection for each step, as many edits take their notes from it and not from an
        // argument.
        sample.view->selectedItems = choice.notes(sample.melody);
        edit.perform(sample.melody, choice);
        expectSoundMelody(sample.melody);
        // Only edits that left something to undo become a step. One that was refused, or had
        // nothing to do, must leave the archive as it was, so a change that undo knows nothing of
        // is found here.
        if (undoManager->hasUncommittedChanges()) {
            names.push_back(edit.name);
            archives.push_back(getArchive(sample));
            sounds.push_back(getSound(sample.melody));
        } else
            expectSameArchive(archives.back(), getArchive(sample), edit.name);
        // Makes each edit a step of its own. Left open, the frame would take in the next edit, and
        // one undo would take back both.
        undoManager->closeCurrentFrame();
    }

    // With three recorded edits, the first undo has step 3: it takes back names[2] and must arrive
    // at archives[2].
    for (size_t step = names.size(); step > 0 && !testing::Test::HasFailure(); --step) {
        SCOPED_TRACE(testing::Message() << "seed " << seed << ", undo " << step);
        undoManager->undo();
        undoManager->closeCurrentFrame(); // as the application does after each event
        expectSameArchive(archives[step - 1], getArchive(sample), names[step - 1]);
        // Comes before expectSoundMelody, which rebuilds the tables and would hide what undo has
        // forgotten to update.
        expectSameSound(getSound(sample.melody), sounds[step - 1]);
        expectSoundMelody(sample.melody);
    }
    // Redo number step makes names[step] again and arrives at the state behind it.
    for (size_t step = 0; step < names.size() && !testing::Test::HasFailure(); ++step) {
        SCOPED_TRACE(testing::Message() << "seed " << seed << ", redo " << step);
        undoManager->redo();
        undoManager->closeCurrentFrame();
        expectSameArchive(archives[step + 1], getArchive(sample), names[step]);
        expectSameSound(getSound(sample.melody), sounds[step + 1]);
        expectSoundMelody(sample.melody);
    }
}

// -- Drags

TEST(SXMelodyUndo, TakesNoMoreMemoryTheLongerADragLasts) {
    // Eight notes in each of two segments. The dragged ones include the silence at 3.
    SampleMelody sample(2, 8);
    ZKUndoManager* undoManager = sample.track->undoManager;
    const std::string before = getArchive(sample);
    const ZKRef<ZKList> notes = sample.getNotes({2, 3, 4});
    int32_t countAfterStart = 0;
    for (int32_t step = 1; step <= 40; ++step) {
        // Goes forth by 0.01 and back by 0.005 seconds in turn, so after 40 steps the notes are
        // 0.1 seconds late and still clear of their neighbours.
        const double seconds = step % 2 ? 0.01 : -0.005;
        // Each step hands over a new list with the same notes, so entries in the undo frame can't
        // be recognized by the list object.
        EXPECT_TRUE(sample.melody->moveNotesTime(ZKList::createWithList(notes), 0, seconds));
        sample.melody->moveNotesPitch(ZKList::createWithList(notes), 5, SXPitchModeFree, false, nullptr, 0);
        SXWaveSegment::flushPendingTableUpdates();
        // The first steps may still add entries of a new kind. From the fourth on, the number has
        // to stay the same.
        if (step == 4)
            countAfterStart = undoManager->getCurrentFrameInvocationCount();
    }
    EXPECT_EQ(undoManager->getCurrentFrameInvocationCount(), countAfterStart);
    const std::string after = getArchive(sample);
    undoManager->closeCurrentFrame();
    // The frame was open during the whole drag, so a single undo takes back all 40 moves in time
    // and in pitch.
    undoManager->undo();
    expectSameArchive(before, getArchive(sample), "undo");
    undoManager->redo();
    expectSameArchive(after, getArchive(sample), "redo");
}

// -- Pitches that are drawn

TEST(SXMelodyUndo, BringsCorrectionsBackThatADrawnPitchHasReplaced) {
    SampleMelody sample(1, 4);
    SamplePitches::sing(sample.sourceWave);
    sample.sourceWave->setEditedWaveSegment(sample.melody->getWaveSegmentOfFirstNote());
    // Declared after the sample and so run before the sample goes, while the source wave still
    // exists.
    const ZKScopeExit endEditing([&] { sample.sourceWave->setEditedWaveSegment(nullptr); });
    SXMelodyNote* note = sample.getNote(1);
    note->_setOrigPitchCenter(6050);
    // Marks the centre as set by hand, which is what the drawn pitch is going to replace.
    note->_setOrigPitchCenterWasEditedManually(true);
    note->setAssignedNoteNumber(nullptr, 62, true);
    // The corrections are preparations. The undo below must lead to them and not past them.
    sample.track->undoManager->removeAllActions();
    const std::string before = getArchive(sample);
    const std::vector<SXPlaySegment> soundBefore = getSound(sample.melody);

    // Draws over the part of the recording that note 1 uses, which costs it the manual centre.
    SamplePitches::set(sample.sourceWave, 0.5, 0.5, [](double) { return 6900; });
    const std::string after = getArchive(sample);
    EXPECT_FALSE(note->wasOrigPitchCenterEditedManually());
    const std::vector<SXPlaySegment> soundAfter = getSound(sample.melody);
    // The second round undoes what redo has made, so the entries that redo leaves for undo are
    // tested as well.
    for (int32_t round = 0; round < 2; ++round) {
        sample.track->undoManager->closeCurrentFrame();
        sample.track->undoManager->undo();
        expectSameArchive(before, getArchive(sample), "undo");
        expectSameSound(getSound(sample.melody), soundBefore);
        sample.track->undoManager->closeCurrentFrame();
        sample.track->undoManager->redo();
        expectSameArchive(after, getArchive(sample), "redo");
        expectSameSound(getSound(sample.melody), soundAfter);
    }
}

// Like the test before, but for the notes of the source wave itself, with services that report the
// note editor in front.
TEST(SXMelodyUndo, BringsCorrectionsOfTheRecordingBack) {
    struct : SampleServices {
        bool isNoteEditorInFront() override { return true; }
    } services;
    SampleMelody sample(1, 4);
    SamplePitches::sing(sample.sourceWave);
    sample.sourceWave->setEditedWaveSegment(sample.melody->getWaveSegmentOfFirstNote());
    const ZKScopeExit endEditing([&] { sample.sourceWave->setEditedWaveSegment(nullptr); });
    // All four notes get the same correction, so that it can be seen which of them lose it.
    for (SXMelodyNote* note : SXGetNotes(sample.sourceWave->getNotes())) {
        note->_setOrigPitchCenter(6050);
        note->_setOrigPitchCenterWasEditedManually(true);
    }
    // Lists the notes that have both the mark and the value of 6050. One without the other doesn't
    // count as brought back.
    const auto getCorrectedNotes = [&] {
        std::vector<int32_t> indices;
        for (SXMelodyNote* note : SXGetNotes(sample.sourceWave->getNotes()))
            if (note->wasOrigPitchCenterEditedManually() && note->getOrigPitchCenter() == 6050)
                indices.push_back(note->getIndexInContext(true));
        return indices;
    };
    ZKUndoManager* undoManager = sample.track->undoManager;
    undoManager->removeAllActions();

    // Lies within note 1, so the corrections of its neighbours have to survive.
    SamplePitches::set(sample.sourceWave, 0.6, 0.3, [](double) { return 6900; });
    for (int32_t round = 0; round < 2; ++round) {
        // In the second round this looks at the result of redo, which has to match that of the
        // drawing.
        EXPECT_THAT(getCorrectedNotes(), testing::ElementsAre(0, 2, 3));
        undoManager->closeCurrentFrame();
        undoManager->undo();
        EXPECT_THAT(getCorrectedNotes(), testing::ElementsAre(0, 1, 2, 3));
        undoManager->closeCurrentFrame();
        undoManager->redo();
    }
}

// The parameter is the seed, which SCOPED_TRACE puts into each failure message.
class SXMelodyUndoTest : public testing::TestWithParam<uint32_t> {};

// With one table, all 40 edits deal with time and build on one another more than in the mixed
// runs.
TEST_P(SXMelodyUndoTest, TakesEditsInTimeBackAndMakesThemAgain) { editUndoAndRedo({timeEdits}, GetParam()); }

// The only run that uses all nine tables, and so the one where time track and settings change
// between other edits. A new table has to be added here.
TEST_P(SXMelodyUndoTest, TakesAllKindsOfEditsBackAndMakesThemAgain) {
    editUndoAndRedo({timeEdits, timeTrackEdits, settingEdits, pitchEdits, scaleEdits, propertyEdits, speedEdits,
                     noteListEdits, separationEdits},
                    GetParam());
}

TEST_P(SXMelodyUndoTest, TakesEditsOfSoundBackAndMakesThemAgain) {
    editUndoAndRedo({pitchEdits, scaleEdits, propertyEdits, speedEdits}, GetParam());
}

// Note lists come along because pasting and deleting make and split wave segments, which the
// separations then work on.
TEST_P(SXMelodyUndoTest, TakesSeparationsBackAndMakesThemAgain) {
    editUndoAndRedo({separationEdits, noteListEdits}, GetParam());
}

// The end of the range is left out, so the seeds are 1 to 12 and the four tests make 48 runs.
INSTANTIATE_TEST_SUITE_P(, SXMelodyUndoTest, testing::Range(1u, 13u));

} // namespace
