// Takes that were recorded together stay together when they are dropped on the same line, whichever of them enters
// first.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXRawNote.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXSoundFileDrop.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

namespace {

/// Also where the sound is repeated.
bool beginsSound(SXMelodyNote* note, SXMelodyNote* previous) {
    return !previous || previous->getSourceWave() != note->getSourceWave() ||
           previous->getTimeAnchorInSourceWave() > note->getTimeAnchorInSourceWave();
}

double getStartOfSound(SXMelodyNote* note) { return note->getTimeAnchorPlayTime() - note->getTimeAnchorInSourceWave(); }

} // namespace

/// Takes of one recording have the same length. So have single hits, which have nothing else in common.
bool SXSoundFileDrop::wasRecordedWith(SXSourceWave* sound) const {
    constexpr double shortestTake = 3; // seconds
    constexpr double rounding = 0.0001;
    return sound && _duration >= shortestTake && std::abs(sound->getDuration() - _duration) < rounding;
}

/// Whether it lies where it came when it was dropped there.
bool SXSoundFileDrop::isOnLine(SXMelodyNote* firstNote, int32_t quanta) const {
    constexpr double nearby = 0.05; // seconds
    SXSourceWave* sound = firstNote->getSourceWave();
    SXSoundFileDrop former(_view);
    former._analysis = readAnalysis(sound->getSoundFilePath(), sound->getFileArchiveIdentifier());
    const ZKRef<ZKList> notes = former.getNotes();
    if (!notes || notes->getCount() == 0)
        return false;
    former.align(notes);
    const bool beganWithNote = followsTempo() || !former._keepsSilence;
    const double time = followsTempo()  ? firstNote->getScorePositionPlayTime()
                        : beganWithNote ? firstNote->getTimeAnchorPlayTime()
                                        : getStartOfSound(firstNote);
    return std::abs(time - former.getTimeOnLine(quanta, beganWithNote)) < nearby;
}

/// The first note of such a take that is there already, or null.
SXMelodyNote* SXSoundFileDrop::findTakeOnLine(int32_t quanta) const {
    const bool hasLines = (_view->snapsTimeToGrid() || _view->adaptsNotesToTempo()) && _view->getQuantizeQuanta() != 0;
    if (!hasLines || isPart() || !SXMidiFileFromSxdReader::hasNotes(_analysis))
        return nullptr;
    for (SXMelody* melody : ZKEach<SXMelody>(_view->getArrangement()->getMelodiesWithNotes())) {
        SXMelodyNote* previous = nullptr;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes())) {
            if (note->isNonTonal())
                continue;
            if (beginsSound(note, std::exchange(previous, note)) && wasRecordedWith(note->getSourceWave()) &&
                isOnLine(note, quanta))
                return note;
        }
    }
    return nullptr;
}

/// Of the dragged sound's first note, or of the silence before it.
double SXSoundFileDrop::getTimeBesideTake(SXMelodyNote* firstNoteOfTake, bool beginsWithNote) const {
    const auto* first = getNotes()->getFirstObject<SXRawNote>();
    const double timeOffset = SXMidiFileFromSxdReader::getTimeOffset(_analysis);
    if (!followsTempo())
        return getStartOfSound(firstNoteOfTake) + (beginsWithNote ? first->getSecondStartTime() + timeOffset : 0);
    // The beats of both were detected apart from each other, but their notes lie on the same sixteenths.
    constexpr double stepsPerBeat = 4;
    const int32_t quantaInTake = firstNoteOfTake->getOrigScorePositionQuanta();
    const double timeInTake = firstNoteOfTake->getSourceWave()->getTimeTrack()->getTimeForQuanta(quantaInTake);
    const double distance = (first->getStartTime() + timeOffset - timeInTake) * firstNoteOfTake->getOrigTempo() / 60;
    const double scoreDistance = first->getStartBeat() - SXGetQuarterNotesOfQuanta(quantaInTake);
    const double beats = scoreDistance + std::round((distance - scoreDistance) * stepsPerBeat) / stepsPerBeat;
    const int32_t start = firstNoteOfTake->getCurrentScorePositionQuanta() - (beginsWithNote ? 0 : _silenceQuanta);
    return _view->getArrangement()->getTimeTrack()->getTimeForQuarterNotes(SXGetQuarterNotesOfQuanta(start) + beats);
}
