/*
 * Takes a snapshot of the analysis of a source wave and writes it back on request. The constructor
 * makes copies of the values, lists, tone scale, bar positions and detection parameters, and
 * putInto() fills the objects that the wave already has instead of replacing them. The sound
 * identity, the pitch table and the save count are kept for the three queries, by which a caller
 * can tell whether the snapshot still suits the wave.
 */
#include "Common/Model/SourceWaves/SXKeptAnalysis.h"

#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Detection/SXRawNoteSeparation.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"

namespace {

ZKRef<ZTToneScale> copyToneScale(ZTToneScale* toneScale) {
    // Stands first, so that copy() and the setting of the state both fall within its lifetime.
    const ZTToneScale::Silence silence;
    const ZKRef<ZTToneScale> copy = toneScale->copy();
    copy->_setDefinitionState(toneScale->getDefinitionState());
    return copy;
}

ZKRef<SXDetectSoundfileParameters> copyParameters(SXDetectSoundfileParameters* parameters) {
    const ZKRef<SXDetectSoundfileParameters> copy = ZKNew<SXDetectSoundfileParameters>();
    copy->takeValuesFromParameters(parameters);
    return copy;
}

} // namespace

// getAnalysisValues() gives a tuple of references. copy() turns it into a tuple of values, as the
// snapshot would otherwise change together with the wave.
SXKeptAnalysis::SXKeptAnalysis(SXSourceWave* sourceWave)
    : _values(copy(sourceWave->getAnalysisValues())), _sound(sourceWave->getSoundIdentity()),
      _pitches(sourceWave->getPitchTable()), _saveCount(sourceWave->getSaveCount()),
      _noteSeparations(ZKList::createWithList(sourceWave->getNoteSeparations())),
      _onsets(ZKList::createWithList(sourceWave->getOnsets())), _notes(ZKList::createWithList(sourceWave->getNotes())),
      _toneScale(copyToneScale(sourceWave->getToneScale())),
      _timeTrack(ZKNew<SXTimeTrack>()->takeBarPositionsFrom(sourceWave->getTimeTrack())),
      _parameters(copyParameters(sourceWave->getDetectSoundfileParameters())) {}

void SXKeptAnalysis::putInto(SXSourceWave* sourceWave) const {
    // Assigning to a tuple of references writes through to what they refer to in the wave.
    sourceWave->getAnalysisValues() = _values;
    sourceWave->getNoteSeparations()->setList(_noteSeparations);
    sourceWave->getOnsets()->setList(_onsets);
    sourceWave->getNotes()->setList(_notes);
    sourceWave->getTimeTrack()->takeBarPositionsFrom(_timeTrack);
    sourceWave->getDetectSoundfileParameters()->takeValuesFromParameters(_parameters);
    ZTToneScale* toneScale = sourceWave->getToneScale();
    // Comes before the values are taken, so that both scales have the same number of notes per
    // octave by then.
    if (toneScale->getNotesPerOctave() != _toneScale->getNotesPerOctave())
        toneScale->setNotesPerOctave(_toneScale->getNotesPerOctave());
    toneScale->takeValuesFromToneScale(_toneScale);
}

bool SXKeptAnalysis::fitsSound(SXSourceWave* sourceWave) const { return _sound.mayBe(sourceWave->getSoundIdentity()); }

// Compares which table it is, not its floats: a new table with equal content counts as different.
bool SXKeptAnalysis::hasSamePitches(SXSourceWave* sourceWave) const { return _pitches == sourceWave->getPitchTable(); }

bool SXKeptAnalysis::isOlderThanFile(SXSourceWave* sourceWave) const {
    // Any difference counts, not just a greater number.
    return _saveCount != sourceWave->getSaveCount();
}
