/*
 * Fills tables with a value for each frame, for amplitudes, formant periods and assigned
 * frequencies, from values that belong to whole notes. The three methods share writeFadingValues
 * and hand it a rule for the fades, the value of a note and a function that writes a frame.
 * Amplitudes and formants are written for a given run of notes, so a change needs only the frames
 * around it, while assigned pitches are written for the whole segment. Frames run from 0 up to and
 * including the frame count.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Signal/SXSupportingTables.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <cmath>

// Values that each note has for itself, and that fade into those of the next note around the border of the two.

namespace {

/// In seconds.
struct Fade {
    // The part of the duration that lies ahead of the end of the first note; the rest falls into
    // the next note.
    double beforeBorder;
    double duration;
};

struct FadeFrames {
    int32_t start;
    int32_t length;
};

template <class GetFade>
FadeFrames getFadeFrames(const SXWaveSegment& segment, SXMelodyNote* note, SXMelodyNote* next, GetFade getFade) {
    const Fade fade = getFade(note, next);
    // A damaged note may say anything of its transitions.
    const int32_t length = std::clamp(ZKTruncate(fade.duration * segment.getFrameRate()), 0, segment.getFrameCount());
    return {segment.getFrameIndex(note->getEndInSourceWave() - fade.beforeBorder), length};
}

/// Writes the frames of some notes that follow each other, from the end of the fade into the first one to the fade out
/// of the note behind the last one: the fade into that note may have been longer before.
template <class GetFade, class GetValue, class Write>
void writeFadingValues(const SXWaveSegment& segment, ZKList* notes, GetFade getFade, GetValue getValue, Write write) {
    if (notes->getCount() == 0)
        return;
    const int32_t frameCount = segment.getFrameCount();
    const auto& fadeTable = SXSupportingTables::getSharedSupportingTables()->fadeTable;
    int32_t frame = 0;
    auto* firstNote = notes->getFirstObject<SXMelodyNote>();
    if (SXMelodyNote* previous = firstNote->getPreviousNoteInSegment()) {
        // The fade out of the previous note is not written here, so the work starts where that
        // fade ends.
        const FadeFrames fade = getFadeFrames(segment, previous, firstNote, getFade);
        frame = fade.start + fade.length;
    }

    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        SXMelodyNote* next = note->getNextNoteInSegment();
        // Without a next note the fade starts one past the last index, so the loop below holds the
        // value to the end of the table.
        const FadeFrames fade = next ? getFadeFrames(segment, note, next, getFade) : FadeFrames{frameCount + 1, 0};
        const float value = getValue(note);
        for (; frame < fade.start; ++frame)
            write(frame, value);

        const float nextValue = next ? getValue(next) : value;
        // Stretches the whole fade table over the fade: of 30 frames, place 15 reads its middle. A
        // length of 0 makes the step infinite, but then the loop does not run.
        const float step = SXSupportingTables::fadeTableLength / static_cast<float>(fade.length);
        for (int32_t place = 0; place < fade.length && fade.start + place <= frameCount; ++place) {
            const float part = fadeTable[static_cast<size_t>(static_cast<float>(place) * step)];
            write(fade.start + place, (1 - part) * value + part * nextValue);
        }
        // If the next fade starts before this frame, no steady frames are written between the two,
        // and that fade overwrites the end of this one.
        frame = fade.start + fade.length;
    }

    SXMelodyNote* noteBehind = notes->getLastObject<SXMelodyNote>()->getNextNoteInSegment();
    if (!noteBehind)
        return;
    SXMelodyNote* next = noteBehind->getNextNoteInSegment();
    // Only the steady part of the note behind is renewed; its own fade out does not depend on the
    // notes passed in.
    const int32_t end = next ? getFadeFrames(segment, noteBehind, next, getFade).start : frameCount + 1;
    for (const float value = getValue(noteBehind); frame < end; ++frame)
        write(frame, value);
}

} // namespace

// -- Amplitudes

void SXWaveSegment::calcAmplitudeTable(ZKList* notes) {
    const SXElements<float> table(_amplitudeTable);
    // A muted note ends its neighbours, and itself, in a moment.
    const auto getFade = [](SXMelodyNote* note, SXMelodyNote* next) -> Fade {
        // Both numbers are the same, so the fade is over at the border: a note that ends at 1 s
        // fades from 0.997 s to 1 s.
        if (note->isMuted() || next->isMuted())
            return {0.003, 0.003};
        const double transition = note->getAmpTransition();
        // A fade takes at most half of a note, so those at its two ends cannot overlap. A
        // transition of 0.1 s from a note of 0.12 s to one of 1 s starts 0.06 s before the border
        // and lasts 0.16 s.
        const double before = std::min(transition, note->getDurationInSourceWave() / 2);
        return {before, before + std::min(transition, next->getDurationInSourceWave() / 2)};
    };
    writeFadingValues(
        *this, notes, getFade, [](SXMelodyNote* note) { return note->isMuted() ? 0 : note->getAmplitude(); },
        [&](int32_t frame, float amplitude) { table[frame] = amplitude; });
}

// -- Formants

// Small changes of the pitch take the formants along, unless the note has formants of its own.
static float getFormantWeight(float formant, float centsDistance, float correction) {
    // A weight of 1 moves the formants with the pitch, 0 holds them in place. With a correction of
    // 1, a distance of 75 cents gives 1 - 25 * 0.02 = 0.5. At 100 cents the slope arrives at 1 -
    // correction, so there is no jump.
    const bool isFormantEdited = !(0.9975f < formant && formant < 1.0025f);
    if (isFormantEdited || centsDistance >= 100)
        return 1 - correction;
    return centsDistance < 50 ? 1 : 1 - (centsDistance - 50) * 0.02f * correction;
}

// The table of pitch cents must be filled before, because the shift of each frame is its distance
// from the pitch of the source. Without the source tables the old formant periods stay.
void SXWaveSegment::calcFormantTables(ZKList* notes) {
    const SourceTable periods = lockSourcePeriods();
    const SourceTable pitches = lockSourcePitches();
    if (!periods || !pitches)
        return;
    const SXElements<float> cents(_pitchCentsTable);
    const SXElements<float> table(_formantPeriodTable);
    const float correction = _playAlgorithm->_formantCorrection;

    const auto getFade = [](SXMelodyNote* note, SXMelodyNote* next) -> Fade {
        const double transition = note->getFormantTransition();
        const double before = std::min(transition, note->getDurationInSourceWave() / 2);
        const double behind = std::min(transition, next->getDurationInSourceWave() / 2);
        return {before, static_cast<float>(before + behind)};
    };
    writeFadingValues(
        *this, notes, getFade, [](SXMelodyNote* note) { return note->getFormant(); },
        [&](int32_t frame, float formant) {
            const float shift = cents[frame] - pitches[frame];
            const float weight = getFormantWeight(formant, std::abs(shift), correction);
            const float ratio = weight == 0 ? 1 : static_cast<float>(std::exp2(shift * weight / 1200.0));
            // A shorter period means higher formants: a shift of 1200 cents with a weight of 1
            // halves it, and a formant of 2 halves it once more.
            table[frame] = periods[frame] / (ratio * formant);
        });
}

// -- Assigned pitches

void SXWaveSegment::calcAssignedFrequencyTable() {
    makeTablesIfMissing();
    if (!isDetected())
        return;
    if (!_assignedFrequencyTable)
        _assignedFrequencyTable = SXData::createTable<float>(_frameCount + 1, _frameCount);
    const SXElements<float> table(_assignedFrequencyTable);

    const auto getFade = [](SXMelodyNote* note, SXMelodyNote* next) -> Fade {
        // At most 20 ms and a quarter of the note on each side, so at least half of a note keeps
        // its own pitch.
        const double before = std::min(0.02, note->getDurationInSourceWave() * 0.25);
        return {before, before + std::min(0.02, next->getDurationInSourceWave() * 0.25)};
    };
    // The fade runs in cents and each frame is converted afterwards, so a glide is even in pitch:
    // the middle between 6000 and 7200 cents is 6600, not the mean of the two frequencies.
    writeFadingValues(
        *this, _notes, getFade, [](SXMelodyNote* note) { return note->getAssignedPitch(SXPitchModeFree, nullptr); },
        [&](int32_t frame, float cents) { table[frame] = ZTToneScale::centsToHertz(cents); });
    _assignedFrequencyTable->validate();
    // The play segment depends on this table only while it plays the assigned pitches.
    if (_playsAssignedPitches)
        syncPlaySegment();
}
