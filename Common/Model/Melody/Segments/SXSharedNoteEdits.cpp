#include "Common/Model/Melody/Segments/SXSharedNoteEdits.h"

#include "Common/Model/Melody/Edits/SXNoteEdits.h"
#include "Common/Model/Signal/SXStatistics.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

using Values = std::vector<float>;

bool isShared(const Values& values, float value, float tolerance) {
    constexpr double smallestPart = 0.8; // a third that follows the scale is major or minor for about half of the notes
    const auto count = std::ranges::count_if(values, [=](float other) { return std::abs(other - value) <= tolerance; });
    return static_cast<double>(count) >= smallestPart * static_cast<double>(values.size());
}

float findSharedValue(const Values& values, float unchanged) {
    constexpr float roundingError = 0.01f;
    const float value = calcMedian(values);
    return isShared(values, value, roundingError) ? value : unchanged;
}

/// Notes that were also drawn to their steps lie around the semitone by which all were moved. The cents of a single
/// note are such a correction, too.
float findTransposition(const Values& cents) {
    constexpr float semitone = 100;
    constexpr float farthestStep = 75; // in a recording that is out of tune as a whole
    const float median = calcMedian(cents);
    const float semitones = std::abs(median) > farthestStep ? semitone * std::round(median / semitone) : 0;
    const float transposition = isShared(cents, semitones, semitone / 2) ? semitones : 0;
    return cents.size() > 1 ? findSharedValue(cents, transposition) : transposition;
}

std::vector<SXMelodyNote*> getHeardNotes(ZKList* notes) {
    std::vector<SXMelodyNote*> heardNotes;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (!note->isNonTonal())
            heardNotes.push_back(note);
    return heardNotes;
}

} // namespace

SXSharedNoteEdits::SXSharedNoteEdits(ZKList* notes) {
    const std::vector<SXMelodyNote*> heardNotes = getHeardNotes(notes);
    if (heardNotes.empty())
        return;
    Values pitches, formants, amplitudes;
    for (SXMelodyNote* note : heardNotes) {
        pitches.push_back(note->getPitchOffset() + note->getPitchCorrection());
        formants.push_back(note->getFormant());
        amplitudes.push_back(note->getAmplitude());
    }
    _pitch = findTransposition(pitches);
    _formant = findSharedValue(formants, 1);
    _amplitude = findSharedValue(amplitudes, 1);
    _isMuted = std::ranges::all_of(heardNotes, [](SXMelodyNote* note) { return note->isMuted(); });
}

void SXSharedNoteEdits::applyTo(ZKList* notes, SXMelody* melody) const {
    if (_pitch == 0 && _formant == 1 && _amplitude == 1 && !_isMuted)
        return;
    SXEditNotes(melody, notes, SXWholeMelodyChange, [this](SXMelodyNote* note) {
        note->changePitchBy(_pitch, SXPitchModeFree, false, nullptr);
        if (note->supportsFormantChanges())
            note->_setFormant(_formant);
        note->_setAmplitude(_amplitude);
        note->_setIsMuted(_isMuted);
    });
}
