/*
 * Keeps the tables, frame by frame, from which a segment plays. A change only marks frames as out
 * of date and asks for an update; the calculation waits for updateTables() or for someone who
 * locks a table. Pitch runs from the raw note blend through the transitions to the frequencies,
 * and from there to formants and pitch bend; amplitudes lead to the envelope. Each step first
 * brings its source up to date, then calculates the notes concerned and marks the tables that are
 * made from it.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Notes/SXNoteChange.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <initializer_list>

// Some tables are filled together: the first of a pair tells what of both is out of date.

// -- Making them

void SXWaveSegment::makeTables() {
    // Both borders have an entry: 400 frames need the entries 0 to 400, which is why loops over
    // the tables run up to and including _frameCount.
    const int32_t entryCount = _frameCount + 1;
    for (ZKRef<SXData>* table : {&_playToSourceTimeTable, &_sourceToPlayTimeTable})
        *table = SXData::createTable<double>(entryCount, _frameCount);
    for (ZKRef<SXData>* table :
         {&_rawNoteBlendTable, &_widePitchDeviationTable, &_pitchDeviationTable, &_transitionTable, &_pitchCentsTable,
          &_frequencyTable, &_formantPeriodTable, &_amplitudeTable})
        *table = SXData::createTable<float>(entryCount, _frameCount);
    _noteAnchorTable = SXData::createTable<double>(8);
    _onsetBinTable = SXData::createTable<uint8_t>(8);

    // Belongs to the old frame count; updateTables() has it calculated again if the segment plays
    // assigned pitches.
    _assignedFrequencyTable = nullptr;
    // These two exist only once somebody has asked for them. They are replaced here for the new
    // size, but made for the first time by their own update methods.
    if (_pitchBendTable)
        _pitchBendTable = SXData::createTable<int32_t>(entryCount, _frameCount);
    if (_envelopeTable)
        _envelopeTable = SXData::createTable<uint8_t>(entryCount, _frameCount);
    _tablesReady = true;
}

// The optional tables go too, and come back only when they are asked for again.
void SXWaveSegment::releaseTables() {
    for (ZKRef<SXData>* table : {&_playToSourceTimeTable, &_sourceToPlayTimeTable, &_rawNoteBlendTable,
                                 &_widePitchDeviationTable, &_pitchDeviationTable, &_transitionTable, &_pitchCentsTable,
                                 &_frequencyTable, &_formantPeriodTable, &_amplitudeTable, &_noteAnchorTable,
                                 &_onsetBinTable, &_assignedFrequencyTable, &_pitchBendTable, &_envelopeTable})
        *table = nullptr;
    _tablesReady = false;
}

// The flag decides, not the pointers: after a change of the time range the old tables are still
// there, but must be replaced.
void SXWaveSegment::makeTablesIfMissing() {
    if (!_tablesReady)
        makeTables();
}

// -- Marking what is out of date

bool SXWaveSegment::markInvalid(SXData* table, SXData* companion, ZKList* notes) {
    // Without tables there is nothing to mark, and an optional table may be null. False tells
    // invalidate() that no update is needed.
    if (!_tablesReady || !table)
        return false;
    const ZKRange range = getFrameRangeOfNotes(notes);
    if (range.location == ZKInvalidCharacterRangeLocation)
        return false;
    // A table that is out of date as a whole already includes the range.
    for (SXData* changed : {table, companion})
        if (changed && !changed->isCompletelyInvalid())
            changed->invalidateRange(range);
    return true;
}

// Null notes stand for the whole segment. Unlike markInvalid(), which the update methods use while
// an update is running, this also asks for an update.
void SXWaveSegment::invalidate(SXData* table, SXData* companion, ZKList* notes) {
    if (markInvalid(table, companion, notes ? notes : _notes.get()))
        awaitTableUpdate();
}

void SXWaveSegment::invalidateTimeTables(ZKList* notes) {
    invalidate(_playToSourceTimeTable, _sourceToPlayTimeTable, notes);
}

void SXWaveSegment::invalidateFrequencyTables(ZKList* notes) { invalidate(_frequencyTable, _pitchCentsTable, notes); }

void SXWaveSegment::invalidateFormantTables(ZKList* notes) { invalidate(_formantPeriodTable, nullptr, notes); }

void SXWaveSegment::invalidateAmplitudeTable(ZKList* notes) { invalidate(_amplitudeTable, nullptr, notes); }

void SXWaveSegment::invalidateRawNoteBlendTables(ZKList* notes) {
    invalidate(_rawNoteBlendTable, _widePitchDeviationTable, notes);
}

void SXWaveSegment::invalidateTransitionTables(ZKList* notes) {
    invalidate(_transitionTable, _pitchDeviationTable, notes);
}

void SXWaveSegment::invalidatePitchBendTable(ZKList* notes) { invalidate(_pitchBendTable, nullptr, notes); }

void SXWaveSegment::invalidateEnvelopeTable(ZKList* notes) { invalidate(_envelopeTable, nullptr, notes); }

// Has no frames that belong to notes, so it can only go out of date as a whole.
void SXWaveSegment::invalidateNoteAnchorTable() {
    if (!_tablesReady)
        return;
    _noteAnchorTable->invalidateAll();
    awaitTableUpdate();
}

namespace {

// One bit for each table or pair of tables, so that a change can name several at once.
enum TableGroup : uint32_t {
    RawNoteBlend = 1 << 0,
    Transition = 1 << 1,
    Frequency = 1 << 2,
    PitchBend = 1 << 3,
    Formant = 1 << 4,
    Amplitude = 1 << 5,
    Envelope = 1 << 6,
    Time = 1 << 7,
    NoteAnchor = 1 << 8,

    AllPitch = Frequency | PitchBend | Formant,
    AllTime = Time | NoteAnchor,
    // The bit after the last one, less 1: (256 << 1) - 1 = 511 sets the bits 0 to 8. This holds
    // only as long as NoteAnchor is the highest group.
    All = (NoteAnchor << 1) - 1,
};

// Tells which groups a change touches. SXPitchChange gives the frequency, pitch bend, formant,
// time and note anchor tables, but leaves the note blend and the transitions, from which the
// frequencies are made, as they are. An unknown change gives 0 and marks nothing.
uint32_t getTableGroups(int32_t change) {
    switch (change) {
    case SXWholeMelodyChange:
    case SXNoteListChange:
    case SXNoteSeparationChange: return All;
    case SXDetectedPitchChange: return RawNoteBlend | Transition | AllPitch | AllTime;
    case SXRhythmSeparationChange: return AllPitch;
    case SXPitchChange: return AllPitch | AllTime;
    case SXAmplitudeChange:
    case SXMuteChange: return Amplitude | Envelope;
    case SXFormantChange: return Formant;
    case SXPitchCentreChange: return RawNoteBlend | Transition | AllPitch | NoteAnchor;
    case SXPitchTransitionChange:
    case SXPitchCurveChange: return Transition | AllPitch;
    case SXTimingChange: return AllTime;
    case SXPlayRangeChange: return NoteAnchor;
    default: return 0;
    }
}

} // namespace

void SXWaveSegment::invalidateTablesForChange(int32_t change, ZKList* notes) {
    // Other notes need another time modifier, not just new entries in the tables.
    if (change == SXWholeMelodyChange || change == SXNoteListChange)
        _timeModifierValid = false;
    if (change == SXPlayRangeChange)
        _playRangeValid = false;

    // The order of the checks does not matter, since they only mark; the order of calculation is
    // set by the update methods.
    const uint32_t groups = getTableGroups(change);
    if (groups & RawNoteBlend)
        invalidateRawNoteBlendTables(notes);
    if (groups & Transition)
        invalidateTransitionTables(notes);
    if (groups & Frequency)
        invalidateFrequencyTables(notes);
    if (groups & PitchBend)
        invalidatePitchBendTable(notes);
    if (groups & Formant)
        invalidateFormantTables(notes);
    if (groups & Amplitude)
        invalidateAmplitudeTable(notes);
    if (groups & Envelope)
        invalidateEnvelopeTable(notes);
    if (groups & Time)
        invalidateTimeTables(notes);
    if (groups & NoteAnchor)
        invalidateNoteAnchorTable();
}

// -- Bringing them up to date

// An update that fails is not tried again: the segment no longer waits.
void SXWaveSegment::updateTables() {
    // The wait ends before the work begins, so even a segment without notes does not go on
    // waiting.
    stopAwaitingTableUpdate();
    if (_notes.isEmpty())
        return;
    makeTablesIfMissing();
    // Only the last links of the chains are called: the formants bring the frequencies up to date,
    // and these the transitions and the note blend.
    if (isDetected()) {
        updateFrequencyTablesIfInvalid();
        updateFormantTablesIfInvalid();
        updateAmplitudeTableIfInvalid();
    } else {
        fillUndetectedTables();
    }
    updatePlayTimes();
    updateNoteAnchorTableIfInvalid();

    // Only a MIDI output that uses these tables has them made; otherwise they cost neither memory
    // nor time.
    if (_melody && _melody->getMidiOutput()->shouldUsePitchBend())
        updatePitchBendTableIfInvalid();
    if (_melody && _melody->getMidiOutput()->shouldUseEnvelope())
        updateEnvelopeTableIfInvalid();
    if (_playsAssignedPitches)
        calcAssignedFrequencyTable();
    // At the end, so that the play segment is brought in line with finished tables.
    syncPlaySegment();
}

// What a table is made of is up to date before it, and tells which of its frames have become others.
ZKList* SXWaveSegment::updateIfInvalid(SXData* table, SXData* companion,
                                       void (SXWaveSegment::*calculate)(ZKList* notes)) {
    // Null tells the caller that nothing was calculated, so what depends on this table can stay
    // valid.
    if (table->isValid())
        return nullptr;
    ZKList* notes = table->isCompletelyInvalid() ? _notes.get() : getNotesInFrameRange(table->getInvalidRange());
    (this->*calculate)(notes);
    table->validate();
    if (companion)
        companion->validate();
    // The neighbours are included, so the circle widens with each step. For notes A to G with a
    // change in the note blend of D alone, the transitions are calculated for C to E, the
    // frequencies for B to F and the formants for A to G.
    return getNotesWithNeighbours(notes);
}

ZKList* SXWaveSegment::getNotesWithNeighbours(ZKList* notes) {
    // A list of its own, because the given one may be _notes itself, which must not get its
    // neighbours inserted.
    ZKList* result = ZKList::createWithList(notes);
    if (notes->getCount() == 0)
        return result;
    if (SXMelodyNote* previous = notes->getFirstObject<SXMelodyNote>()->getPreviousNoteInSegment())
        result->insertObjectAtIndex(previous, 0);
    if (SXMelodyNote* next = notes->getLastObject<SXMelodyNote>()->getNextNoteInSegment())
        result->addObject(next);
    return result;
}

// No other table is marked from here: the time tables stand apart from the chains of pitch and
// amplitude.
void SXWaveSegment::updateTimeTablesIfInvalid() {
    updateIfInvalid(_playToSourceTimeTable, _sourceToPlayTimeTable, &SXWaveSegment::calcTimeTable);
}

void SXWaveSegment::updateRawNoteBlendTablesIfInvalid() {
    if (ZKList* notes =
            updateIfInvalid(_rawNoteBlendTable, _widePitchDeviationTable, &SXWaveSegment::calcRawNoteBlendTable))
        markInvalid(_transitionTable, _pitchDeviationTable, notes);
}

void SXWaveSegment::updateTransitionTablesIfInvalid() {
    // The source goes first. It may mark further frames of this table, which would be missed if
    // the check below came before it.
    updateRawNoteBlendTablesIfInvalid();
    if (ZKList* notes = updateIfInvalid(_transitionTable, _pitchDeviationTable, &SXWaveSegment::calcTransitionTable))
        markInvalid(_frequencyTable, _pitchCentsTable, notes);
}

void SXWaveSegment::updateFrequencyTablesIfInvalid() {
    updateTransitionTablesIfInvalid();
    if (ZKList* notes = updateIfInvalid(_frequencyTable, _pitchCentsTable, &SXWaveSegment::calcFrequencyTable)) {
        markInvalid(_formantPeriodTable, nullptr, notes);
        // Does nothing as long as there is no pitch bend table.
        markInvalid(_pitchBendTable, nullptr, notes);
    }
}

void SXWaveSegment::updateFormantTablesIfInvalid() {
    updateFrequencyTablesIfInvalid();
    updateIfInvalid(_formantPeriodTable, nullptr, &SXWaveSegment::calcFormantTables);
}

void SXWaveSegment::updateAmplitudeTableIfInvalid() {
    if (ZKList* notes = updateIfInvalid(_amplitudeTable, nullptr, &SXWaveSegment::calcAmplitudeTable))
        markInvalid(_envelopeTable, nullptr, notes);
}

void SXWaveSegment::updatePitchBendTableIfInvalid() {
    // Made on first use; from then on makeTables() renews it along with the others.
    if (!_pitchBendTable)
        _pitchBendTable = SXData::createTable<int32_t>(_frameCount + 1, _frameCount);
    updateFrequencyTablesIfInvalid();
    updateIfInvalid(_pitchBendTable, nullptr, &SXWaveSegment::calcPitchBendTable);
}

void SXWaveSegment::updateEnvelopeTableIfInvalid() {
    if (!_envelopeTable)
        _envelopeTable = SXData::createTable<uint8_t>(_frameCount + 1, _frameCount);
    // May mark the envelope, so it has to run before the envelope is checked.
    updateAmplitudeTableIfInvalid();
    updateIfInvalid(_envelopeTable, nullptr, &SXWaveSegment::calcEnvelopeTable);
}

void SXWaveSegment::updateNoteAnchorTableIfInvalid() {
    if (!_noteAnchorTable->isValid())
        calcNoteAnchorTables();
}

// A sound without an analysis plays as it is.
void SXWaveSegment::fillUndetectedTables() {
    // These tables begin with the segment's first frame, so both sides share one index. If one of
    // them is missing or too short, nothing is filled or declared valid.
    const SourceTable periods = lockSourcePeriods();
    const SourceTable pitches = lockSourcePitches();
    if (!periods || !pitches)
        return;
    const SXElements<float> amplitudes(_amplitudeTable);
    const SXElements<float> formantPeriods(_formantPeriodTable);
    const SXElements<float> frequencies(_frequencyTable);
    const SXElements<float> cents(_pitchCentsTable);
    const auto sampleRate = static_cast<float>(_sourceWave->getSampleRate());
    for (int32_t frame = 0; frame <= _frameCount; ++frame) {
        amplitudes[frame] = 1;
        formantPeriods[frame] = 1;
        // A period of 100 samples at a sample rate of 44100 gives 441.
        frequencies[frame] = sampleRate / periods[frame];
        cents[frame] = pitches[frame];
    }
    for (SXData* table : {_amplitudeTable.get(), _formantPeriodTable.get(), _frequencyTable.get(),
                          _pitchCentsTable.get(), _rawNoteBlendTable.get(), _widePitchDeviationTable.get()})
        table->validate();
}

// -- Tables for others

SXElements<int32_t> SXWaveSegment::lockPitchBendTable() {
    // Whoever locks a table need not wait for updateTables(): missing tables are made, and those
    // that lead to the wanted one are calculated on the spot.
    makeTablesIfMissing();
    updatePitchBendTableIfInvalid();
    return SXElements<int32_t>(_pitchBendTable);
}

SXElements<uint8_t> SXWaveSegment::lockEnvelopeTable() {
    makeTablesIfMissing();
    updateEnvelopeTableIfInvalid();
    return SXElements<uint8_t>(_envelopeTable);
}

SXElements<float> SXWaveSegment::lockPitchTable() {
    makeTablesIfMissing();
    updateFrequencyTablesIfInvalid();
    return SXElements<float>(_pitchCentsTable);
}

SXElements<float> SXWaveSegment::lockTransitionTable() {
    makeTablesIfMissing();
    updateTransitionTablesIfInvalid();
    return SXElements<float>(_transitionTable);
}

// Unlike the ones above, this neither makes nor updates the table. Who needs current times calls
// updatePlayTimes() before.
SXElements<double> SXWaveSegment::lockSourceToPlayTimeTable() { return SXElements<double>(_sourceToPlayTimeTable); }

SXWaveSegment::SourceTable SXWaveSegment::lockSourceTable(const SXFrameTable& table) const {
    // Entry _frameCount is read too, so the size must be greater than the sum, not equal to it:
    // from frame 100 with 400 frames, 501 entries are needed. The sum is formed in 64 bits, as it
    // could overflow in 32.
    const bool isLongEnough = table && static_cast<int64_t>(table->size()) > int64_t{_firstFrame} + _frameCount;
    // Entry 0 of the result is frame _firstFrame of the recording.
    return isLongEnough ? SourceTable(table, table->data() + _firstFrame) : nullptr;
}

// Null when there is no source wave, no such table, or one that ends before the segment does.
// Callers have to check; the same holds for the methods below.
SXWaveSegment::SourceTable SXWaveSegment::lockSourcePeriods() {
    return _sourceWave ? lockSourceTable(_sourceWave->getPeriodTable()) : nullptr;
}

SXWaveSegment::SourceTable SXWaveSegment::lockSourcePitches() {
    return _sourceWave ? lockSourceTable(_sourceWave->getPitchTable()) : nullptr;
}

SXWaveSegment::SourceTable SXWaveSegment::lockSourcePeriodChecks() {
    return _sourceWave ? lockSourceTable(_sourceWave->getPeriodCheckTable()) : nullptr;
}

SXWaveSegment::SourceTable SXWaveSegment::lockSourcePitchWeights() {
    return _sourceWave ? lockSourceTable(_sourceWave->getPitchWeightTable()) : nullptr;
}

SXWaveSegment::SourceTable SXWaveSegment::lockSourceLevels() {
    return _sourceWave ? lockSourceTable(_sourceWave->getLevelCurve()) : nullptr;
}
