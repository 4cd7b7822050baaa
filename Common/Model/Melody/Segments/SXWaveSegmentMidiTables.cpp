/*
 * Fills two tables with one entry a frame for MIDI output, pitch bend and envelope, note by note.
 * Each note writes the frames from its anchor up to the next note's anchor, so neighbours leave no
 * gap and do not overlap. The bend reads _pitchCentsTable, which calcFrequencies fills, so that
 * has to run first for the same frames. Where the locked source table is not there, the note's
 * frames stay as they were.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <cmath>

// What is sent as MIDI belongs to a note from its time anchor on, where the receiver starts it.

int32_t SXWaveSegment::getAnchorFrame(SXMelodyNote* note) const {
    // Without a note the result lies behind the last frame, so a loop that stops before it still
    // writes index _frameCount.
    return note ? getFrameIndex(note->getTimeAnchorInSourceWave()) : _frameCount + 1;
}

// -- Pitch bend

namespace {

constexpr float lowestPitchWeight = 1e-06f;

/// In cents a frame, towards the start of a note.
constexpr float steepestBend = 5;

} // namespace

void SXWaveSegment::calcPitchBendTable(ZKList* notes) {
    // 8192 units span the whole bend range: a range of 2 gives 8192 / 200 = 40.96 units a cent.
    // The lower limit of 1 keeps a range of 0 from dividing by zero.
    const float unitsPerCent =
        8192.0f / (100 * static_cast<float>(std::max(_melody->getMidiOutput()->getPitchBendRange(), 1)));
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        calcPitchBend(note, unitsPerCent);
}

// Where there is no pitch, the last one holds. Around its border a note is not sure of its pitch yet.
void SXWaveSegment::calcPitchBend(SXMelodyNote* note, float unitsPerCent) {
    const SourceTable weights = lockSourcePitchWeights();
    if (!weights)
        return;
    const SXElements<float> cents(_pitchCentsTable);
    const SXElements<int32_t> table(_pitchBendTable);
    const auto hasPitch = [&](int32_t frame) { return weights[frame] >= lowestPitchWeight; };
    const auto write = [&](int32_t frame, float pitch) {
        table[frame] = ZKTruncate(static_cast<double>(pitch * unitsPerCent) + 0.5);
    };

    SXMelodyNote* next = note->getNextNoteInSegment();
    const int32_t anchor = getAnchorFrame(note);
    const int32_t behind = getAnchorFrame(next);
    const int32_t end = next ? getFrameIndex(next->getStartInSourceWave()) - 1 : _frameCount + 1;
    // At 100 frames a second, a note with 20 frames from anchor to end gets min(5, 4) = 4. If the
    // next note starts before this anchor, no frame is searched and the note's own pitch serves.
    const int32_t guard =
        ZKTruncate(std::min(0.05f * static_cast<float>(_frameRate), 0.2f * static_cast<float>(end - anchor)));

    int32_t first = anchor + std::max(guard, 0);
    while (first < end - guard && !hasPitch(first))
        ++first;
    const bool isFound = first < end - guard;
    const float pitch = isFound ? cents[first] : note->getPitch();

    float held = pitch;
    float sent = pitch;
    // Backwards from the frame found, so that the limit bends the start towards the settled pitch:
    // with 6000 found and 5900 before it, this writes 6000, 5995, 5990 and so on.
    for (int32_t frame = std::min(first, behind - 1); frame >= anchor; --frame) {
        if (hasPitch(frame))
            held = cents[frame];
        sent = std::clamp(held, sent - steepestBend, sent + steepestBend);
        write(frame, sent);
    }
    held = pitch;
    for (int32_t frame = std::max(first + 1, anchor); frame < behind; ++frame) {
        if (frame < end && hasPitch(frame))
            held = cents[frame];
        write(frame, held);
    }
}

// -- Envelope

void SXWaveSegment::calcEnvelopeTable(ZKList* notes) {
    _melody->updatePitchSummary();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        calcEnvelope(note);
}

// Up to its peak a note is not softer than a part of it, so that its start is heard.
void SXWaveSegment::calcEnvelope(SXMelodyNote* note) {
    const SourceTable levels = lockSourcePeriodChecks();
    if (!levels)
        return;
    const SXElements<float> amplitudes(_amplitudeTable);
    const SXElements<uint8_t> table(_envelopeTable);
    const SXMelodyMidiOutput& output = *_melody->getMidiOutput();
    const float lowLimit = output.getEnvelopeMapLowLimit();
    const float range = output.getEnvelopeMapHighLimit() - lowLimit;
    const float power = output.getEnvelopeMapPower();
    const auto getLevel = [&](int32_t frame) {
        return levels[frame] * amplitudes[frame] / _melody->getAmplitudeScale();
    };

    const int32_t anchor = getAnchorFrame(note);
    const int32_t behind = getAnchorFrame(note->getNextNoteInSegment());
    // No later than 0.1 s after the anchor. If the strongest moment lies before the anchor, no
    // frame is raised.
    const int32_t peak = getFrameIndex(std::min(note->getTimeAnchorInSourceWave() + 0.1, note->getMaximumEnergyTime()));
    const float startLevel = getLevel(peak) * output.getStartEnvelopeFactor();
    for (int32_t frame = anchor; frame < behind; ++frame) {
        const float level = frame < peak ? std::max(getLevel(frame), startLevel) : getLevel(frame);
        // With limits 0.2 and 1, power 1 and level 0.5 this is 0.6, then 76.2 + 0.5, cut to 76. A
        // level above 1 can pass the high limit, so the clamp has to come before the cast.
        const float value = range < 0 ? lowLimit : lowLimit + range * std::pow(level, power);
        table[frame] = static_cast<uint8_t>(std::clamp(ZKTruncate(value * 127.0f + 0.5f), 0, 127));
    }
}
