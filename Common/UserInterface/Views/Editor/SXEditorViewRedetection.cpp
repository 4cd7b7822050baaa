// Notes whose pitch the user has corrected are heard again, around the pitch that he says.

#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"

#include <algorithm>

namespace {

/// Corrections of more cents may come from a wrong octave, which the neighbour has then, too.
constexpr float wideCorrection = 500;

void clearCorrection(SXMelodyNote* note) { note->_setPitchDetectCorrection(0); }

// Counts in both directions: 1200 cents up or down, an octave, is wide, while exactly 500 is not.
bool isWidelyCorrected(SXMelodyNote* note) {
    return !note->isNonTonal() && std::abs(note->getPitchDetectCorrection()) > wideCorrection;
}

bool isTonal(SXMelodyNote* note) { return note && !note->isNonTonal(); }

/// The detection must be allowed to find what the user hears.
void widenPitchLimits(SXDetectSoundfileParameters* parameters, ZKList* notes) {
    float highest = parameters->getHighPitchLimit();
    float lowest = parameters->getLowPitchLimit();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        // The correction is in cents and the limits are in hertz, so the corrected centre is
        // converted before it is compared.
        const float pitch = ZTToneScale::centsToHertz(note->getOrigPitchCenter() + note->getPitchDetectCorrection());
        highest = std::max(highest, pitch);
        lowest = std::min(lowest, pitch);
    }
    // A limit is touched only if a note lies beyond it, so the range never shrinks here. The 5
    // percent leave some room: with a low limit of 80 Hz and a note corrected to 60 Hz, the low
    // limit becomes 57 Hz.
    if (highest > parameters->getHighPitchLimit())
        parameters->setHighPitchLimit(highest * 1.05F);
    if (lowest < parameters->getLowPitchLimit())
        parameters->setLowPitchLimit(lowest * 0.95F);
}

/// The notes from the first one on that lie close together, with what lies between them, and with the neighbours that
/// have the same fault. They leave the list.
ZKRef<ZKList> takeFirstRun(ZKList* notes, ZKList* doneNotes, ZKList* melodyNotes) {
    constexpr int32_t largestDistance = 2;
    // The list must not be empty and must be in the order of the indices. From 3, 5, 6 and 10 the
    // run becomes 3 to 6, with note 4 that was not asked for, and 10 stays in the list because it
    // lies beyond 6 + 2.
    int32_t start = notes->getFirstObject<SXMelodyNote>()->getIndexInContext(false);
    int32_t end = start;
    while (notes->getCount() > 0 &&
           notes->getFirstObject<SXMelodyNote>()->getIndexInContext(false) <= end + largestDistance) {
        end = notes->getFirstObject<SXMelodyNote>()->getIndexInContext(false);
        notes->removeObjectAtIndex(0);
    }
    auto* first = melodyNotes->getObjectAtIndex<SXMelodyNote>(start);
    auto* last = melodyNotes->getObjectAtIndex<SXMelodyNote>(end);
    // The neighbour joins only if it is tonal, the first note is widely corrected and no
    // separation lies between them. One that is already among the done notes is not taken again.
    if (isTonal(first->getPreviousNoteInSegment()) && isWidelyCorrected(first) && !first->isSeparatedAtStart() &&
        !doneNotes->containsObject(first->getPreviousNoteInSegment()))
        --start;
    if (isTonal(last->getNextNoteInSegment()) && isWidelyCorrected(last) && !last->isSeparatedAtEnd())
        ++end;
    ZKRef<ZKList> run = ZKNew<ZKList>();
    for (int32_t index = start; index <= end; ++index)
        run->addObject(melodyNotes->getObjectAtIndex(index));
    return run;
}

} // namespace

bool SXEditorView::redetectSelectedNotePitches() {
    SXMelody* melody = getCurrentMelody();
    return melody && redetectNotePitches(melody->getSelectedNotes());
}

// Works on the source wave of the first note and answers whether notes were heard again. Without
// tonal meaning or a source wave the answer is false, but the corrections are still set to 0.
bool SXEditorView::redetectNotePitches(ZKList* notes) {
    const ZKRef<SXMelody> melody = getCurrentMelody();
    if (!melody || notes->getCount() == 0)
        return false;
    // A copy, because notes are taken out of it below and the caller's list must stay whole.
    const ZKRef<ZKList> remainingNotes = ZKList::createWithList(notes);
    const ZKRef<SXSourceWave> sourceWave = notes->getFirstObject<SXMelodyNote>()->getSourceWave();
    if (!melody->notesHaveTonalMeaning() || !sourceWave) {
        std::ranges::for_each(SXGetNotesBackwards(remainingNotes), clearCorrection);
        return false;
    }
    const ZKRef<ZKList> doneNotes = ZKNew<ZKList>();
    // Notes of another wave at the end of the list are not heard again and only lose their
    // correction. They count as done, so that their change is reported too. The loop stops at the
    // first note at the latest, as sourceWave is its wave.
    while (remainingNotes->getLastObject<SXMelodyNote>()->getSourceWave() != sourceWave) {
        clearCorrection(remainingNotes->getLastObject<SXMelodyNote>());
        doneNotes->addObject(remainingNotes->getLastObject());
        remainingNotes->removeLastObject();
    }
    // Must come before the loop, which sets the corrections to 0 that the new limits are reckoned
    // from.
    widenPitchLimits(sourceWave->getDetectSoundfileParameters(), remainingNotes);
    const ZKEvent* event = ZKEvent::getCurrentEvent();
    const bool keepsPitch = event && (event->getKeyFlags() & ZKEvent::AltKey);
    const SXSourceWavePool::Step step;
    while (remainingNotes->getCount() > 0) {
        const ZKRef<ZKList> run = takeFirstRun(remainingNotes, doneNotes, melody->getMelodyNotes());
        // A run may hold notes that were not asked for. They are heard again as well, so they
        // belong to the change that is reported below.
        for (ZKObject* note : *run)
            if (!doneNotes->containsObject(note))
                doneNotes->addObject(note);
        sourceWave->redetectNotePitches(run, _usesCombFilterOnRedetection, _usesSuboctaveOnRedetection, keepsPitch);
        // Cleared only after the detection, since the correction says where the user hears the
        // pitch. The analysis is updated when the whole run has lost its corrections.
        std::ranges::for_each(SXGetNotesBackwards(run), clearCorrection);
        std::ranges::for_each(SXGetNotesBackwards(run), &SXMelodyNote::updateAnalysis);
    }
    // Reported once for all runs together, not run by run.
    melody->notesDidChange(doneNotes, SXPitchCurveChange);
    setNeedsDisplay();
    // The user sees them before the analysis is written, which takes its time after an opera.
    SXMelody::flushPendingUpdates();
    invalidateChangedRepresentations();
    displayIfNeeded();
    return true;
}

// -- What inspectors show of the detection

SXDetectSoundfileParameters* SXEditorView::getDetectionParameters() {
    // Null if melody, segment or wave is missing, and the getters below answer 0 then. The
    // parameters are those that the source wave holds, which redetectNotePitches may have widened.
    SXMelody* melody = getCurrentMelody();
    const SXWaveSegment* waveSegment = melody ? melody->getWaveSegmentOfFirstNote() : nullptr;
    const SXSourceWave* sourceWave = waveSegment ? waveSegment->getSourceWave() : nullptr;
    return sourceWave ? sourceWave->getDetectSoundfileParameters() : nullptr;
}

float SXEditorView::getSeparationPeakLimit() {
    const SXDetectSoundfileParameters* parameters = getDetectionParameters();
    return parameters ? parameters->getSeparationPeakLimit() : 0;
}

float SXEditorView::getSilenceNoteLimit() {
    const SXDetectSoundfileParameters* parameters = getDetectionParameters();
    return parameters ? parameters->getSilenceNoteLimit() : 0;
}

int32_t SXEditorView::getNoteSeparationMode() {
    const SXDetectSoundfileParameters* parameters = getDetectionParameters();
    return parameters ? parameters->getNoteSeparationMode() : 0;
}
