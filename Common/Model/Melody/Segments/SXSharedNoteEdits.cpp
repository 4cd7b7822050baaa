#include "Common/Model/Melody/Segments/SXSharedNoteEdits.h"

#include "Common/Model/Melody/Edits/SXNoteEdits.h"
#include "Common/Model/Signal/SXStatistics.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

namespace {

using Values = std::vector<float>;

bool isShared(const Values& values, float value, float tolerance) {
    constexpr double smallestPart = 0.8; // a third that follows the scale is major or minor for about half of the notes
    const auto count = std::ranges::count_if(values, [=](float other) { return std::abs(other - value) <= tolerance; });
    return static_cast<double>(count) >= smallestPart * static_cast<double>(values.size());
}

std::optional<float> findSharedValue(const Values& values) {
    constexpr float roundingError = 0.01f;
    const float value = calcMedian(values);
    return isShared(values, value, roundingError) ? std::optional(value) : std::nullopt;
}

/// Notes that were also drawn to their steps lie around the semitone by which all were moved. The cents of a single
/// note are such a correction, too.
std::optional<float> findTransposition(const Values& cents) {
    constexpr float semitone = 100;
    constexpr float farthestStep = 75; // in a recording that is out of tune as a whole
    const float median = calcMedian(cents);
    const float semitones = std::abs(median) > farthestStep ? semitone * std::round(median / semitone) : 0;
    const std::optional<float> value = cents.size() > 1 ? findSharedValue(cents) : std::nullopt;
    return value || !isShared(cents, semitones, semitone / 2) ? value : semitones;
}

/// Of all notes that are heard.
struct NoteValues {
    explicit NoteValues(ZKList* notes) {
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
            if (note->isNonTonal())
                continue;
            pitches.push_back(note->getPitchOffset() + note->getPitchCorrection());
            formants.push_back(note->getFormant());
            amplitudes.push_back(note->getAmplitude());
            areMuted = areMuted && note->isMuted();
        }
    }

    Values pitches;
    Values formants;
    Values amplitudes;
    bool areMuted = true;
};

} // namespace

SXSharedNoteEdits::SXSharedNoteEdits(ZKList* notes, ZKList* notesOfSound) {
    const NoteValues own(notes);
    if (own.pitches.empty())
        return;
    const NoteValues all(notesOfSound);
    const auto find = [&](auto findShared, Values NoteValues::*values, float unchanged) {
        const std::optional<float> value = findShared(own.*values);
        return value ? *value : findShared(all.*values).value_or(unchanged);
    };
    _pitch = find(findTransposition, &NoteValues::pitches, 0);
    _formant = find(findSharedValue, &NoteValues::formants, 1);
    _amplitude = find(findSharedValue, &NoteValues::amplitudes, 1);
    _isMuted = own.areMuted;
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
