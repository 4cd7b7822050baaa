/*
 * Keeps a melody's highest and lowest note, center octave and amplitude scale up to date, and
 * computes averages over its notes. updatePitchSummary does the work only while the summary is
 * invalid, and marks the MIDI output as changed when pitches or scale have moved. The averages are
 * worked out anew on each call.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Signal/SXStatistics.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

// The range of a melody's pitches, by which displays place it and MIDI data is scaled.

namespace {

/// Where a melody without notes is shown: 400 Hz.
constexpr int32_t pitchWithoutNotes = 6734;

// Pitches are compared in whole cents, so smaller changes do not count as a new range.
int32_t getWholeCents(SXMelodyNote* note) { return ZKTruncate(note->getPitch()); }

/// Loud notes have velocities near the upper end, whatever the level of the recording.
float findAmplitudeScale(const ZKList* notes) {
    std::vector<float> energies;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (!note->isNonTonal())
            energies.push_back(note->getMaximumEnergy());
    // A median energy of 0.2 gives a scale of 0.4. The lower limit keeps silent recordings from
    // making the scale 0, by which velocities are divided.
    return energies.empty() ? 1 : std::max(2 * calcMedian(energies), 0.01f);
}

} // namespace

// Returns whether the highest or lowest pitch changed; a new amplitude scale alone gives false.
// Without notes it returns true on each call.
bool SXMelody::updatePitchSummary() {
    const int32_t oldHighestPitch = _highestPitch;
    const int32_t oldLowestPitch = _lowestPitch;
    if (_melodyNotes.getCount() == 0) {
        _highestPitch = _lowestPitch = pitchWithoutNotes;
        _highestNote = _lowestNote = nullptr;
        _amplitudeScale = 1;
        _isPitchSummaryValid = true;
        return true;
    }
    if (_isPitchSummaryValid)
        return false;

    // Must come first: the center octave is computed from the notes found here.
    findHighestAndLowestNote();
    updateCenterOctave();
    const float oldAmplitudeScale = std::exchange(_amplitudeScale, findAmplitudeScale(_melodyNotes));
    const bool hasOtherPitches = _highestPitch != oldHighestPitch || _lowestPitch != oldLowestPitch;
    const bool hasOtherScale = hasOtherPitches || std::abs(_amplitudeScale - oldAmplitudeScale) > 0.01f;
    // The highest note is non-tonal only if there are no tonal notes at all, and then no velocity
    // depends on the scale.
    if (hasOtherScale && !_highestNote->isNonTonal())
        _midiOutput->markChangedForMidi(SXMelodyMidiOutput::MidiEnvelopeMapChange);
    _isPitchSummaryValid = true;
    return hasOtherPitches;
}

void SXMelody::findHighestAndLowestNote() {
    // Without tonal notes the first one stands for all.
    _highestNote = _lowestNote = nullptr;
    for (SXMelodyNote* note : _melodyNotes) {
        if (note->isNonTonal())
            continue;
        // Of equally high notes the first is kept.
        if (!_highestNote || getWholeCents(note) > getWholeCents(_highestNote))
            _highestNote = note;
        if (!_lowestNote || getWholeCents(note) < getWholeCents(_lowestNote))
            _lowestNote = note;
    }
    // Needs at least one note; updatePitchSummary has dealt with an empty melody before.
    if (!_highestNote)
        _highestNote = _lowestNote = getFirstNote();
    _highestPitch = getWholeCents(_highestNote);
    _lowestPitch = getWholeCents(_lowestNote);
}

void SXMelody::updateCenterOctave() {
    ZTToneScale* toneScale = getToneScale();
    const int32_t centerNumber = (_lowestNote->getAssignedNoteNumber(SXPitchModeFree, toneScale) +
                                  _highestNote->getAssignedNoteNumber(SXPitchModeFree, toneScale)) /
                                 2;
    // Octaves are centered on multiples of 12: numbers 54 to 65 give 4, and 66 gives 5.
    const int32_t centerOctave = (centerNumber + 6) / 12 - 1;
    if (std::exchange(_centerOctave, centerOctave) != centerOctave)
        markNoteRepresentationsOfTypes24And25(_melodyNotes);
}

// -- Averages

float SXMelody::getAverageNotePitch() {
    double sum = 0;
    double totalDuration = 0;
    for (SXMelodyNote* note : _melodyNotes) {
        if (note->isNonTonal())
            continue;
        // Weighted by length: 6000 cents for 1 second and 7200 for 3 give 6900.
        sum += getWholeCents(note) * note->getTimeSegmentPlaySpan();
        totalDuration += note->getTimeSegmentPlaySpan();
    }
    // Also covers a melody without tonal notes, where both sums are 0.
    return totalDuration < 0.0001 ? 0 : static_cast<float>(sum / totalDuration);
}

float SXMelody::getMedianTimeOffset() {
    const SXWaveSegment* waveSegment = getWaveSegmentOfFirstNote();
    return waveSegment ? waveSegment->getMedianTimeOffset() : 0;
}
