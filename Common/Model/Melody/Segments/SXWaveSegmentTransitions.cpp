/*
 * Splits the source pitch curve of a segment into a line between the note centres and the
 * deviation from that line, both held in tables with one entry a frame. calcRawNoteBlendTable has
 * to come first: it fills the blend table, places the best pitch positions and stores the slow
 * drift inside the notes. calcTransitionTable builds on both results, for the pitch positions cut
 * the segment into stretches and the blend says how fast the line moves within them. Both take a
 * list of changed notes and go on to the note behind it.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXRawNoteBlend.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Signal/SXSmoothing.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <cmath>

// The pitch of a sound is taken apart: a line from note to note, and what the voice does around it. So notes can be
// moved, and the voice goes on as it did.

// -- What is stable, and what drifts

void SXWaveSegment::calcRawNoteBlendTable(ZKList* notes) {
    if (notes->getCount() == 0)
        return;
    // The note behind changes with them. One more on each side is there to be seen, and keeps what it has.
    std::vector<SXNoteInFrames> frames;
    const auto addNote = [&](SXMelodyNote* note) {
        if (note)
            frames.push_back(SXNoteInFrames::of(this, note));
    };
    SXMelodyNote* previous = notes->getFirstObject<SXMelodyNote>()->getPreviousNoteInSegment();
    addNote(previous);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        addNote(note);
    SXMelodyNote* next = frames.back().note->getNextNoteInSegment();
    SXMelodyNote* noteBehind = next ? next->getNextNoteInSegment() : nullptr;
    addNote(next);
    addNote(noteBehind);

    SXRawNoteBlend blend;
    // A failed blend ends here, before this method has written to a table or moved a pitch
    // position.
    if (!blend.compute(this, frames))
        return;
    const SXElements<float> table(_rawNoteBlendTable);
    // With two notes in the list and neighbours on both sides, frames holds five entries, and the
    // three from index 1 are worked on: the two notes and next.
    const std::span changedNotes =
        std::span(frames).subspan(previous ? 1 : 0).first(frames.size() - (previous ? 1 : 0) - (noteBehind ? 1 : 0));
    for (const SXNoteInFrames& note : changedNotes) {
        const double time = blend.findPitchFrame(note) * _frameDuration;
        note.note->_setBestPitchPosition(_timeOffsetToSourceWave + std::clamp(time, 0.0, _duration));
        // The table is the reverse of the blend: 0 where the blend is 1 or more, so the line rests
        // there, and 1 where it is 0 or less. calcTransition raises these values to a power, and a
        // negative one could give NaN there.
        for (int32_t frame = note.firstFrame; frame < note.behindFrame; ++frame)
            table[frame] = 1 - std::clamp(blend[frame], 0.0f, 1.0f);
        calcWidePitchDeviation(note);
    }
}

// Away from its borders, a note keeps how its pitch drifts from its centre.
void SXWaveSegment::calcWidePitchDeviation(const SXNoteInFrames& note) {
    const SourceTable pitches = lockSourcePitches();
    const int32_t behind = std::min(note.behindFrame, _frameCount);
    if (!pitches || note.firstFrame >= behind)
        return;
    constexpr float furthestDrift = 100;
    const auto framesPerStandardFrame = static_cast<float>(_frameRate / 441);
    const float center = note.note->getOrigPitchCenter();

    // The negated comparison also catches a pitch that is NaN, which would otherwise spread
    // through the smoothing.
    std::vector<float> drift(pitches.get() + note.firstFrame, pitches.get() + behind);
    for (float& pitch : drift)
        if (!(std::abs(pitch - center) <= furthestDrift))
            pitch = center;
    smoothExponentialToValues(drift, 100 * framesPerStandardFrame, center, center);

    const SXElements<float> table(_widePitchDeviationTable);
    const int32_t fadeLength = ZKTruncate(5 * framesPerStandardFrame);
    // With a fadeLength of 5 the weight goes 0, 0.2, 0.4, 0.6, 0.8 and then stays at 1. A negative
    // distance, from a frame outside start and end, gives 1 too.
    const auto getFade = [&](int32_t distance) {
        return distance >= 0 && distance < fadeLength ? static_cast<float>(distance) / static_cast<float>(fadeLength)
                                                      : 1;
    };
    for (int32_t frame = note.firstFrame; frame < behind; ++frame) {
        // Centre minus pitch, so a drift upwards is stored as negative; _pitchDeviationTable has
        // the opposite sign.
        const float deviation = center - drift[static_cast<size_t>(frame - note.firstFrame)];
        table[frame] = deviation * getFade(frame - note.start) * getFade(note.end - frame);
    }
    // The loop stops before _frameCount at the latest, so this last entry is set apart.
    table[_frameCount] = 0;
}

// -- From note to note

int32_t SXWaveSegment::getPitchFrame(SXMelodyNote* note) const { return getFrameIndex(note->getBestPitchPosition()); }

// The first note of a segment also takes the frames ahead of its own pitch frame.
int32_t SXWaveSegment::getFirstPitchFrame(SXMelodyNote* note) const {
    return note->getPreviousNoteInSegment() ? getPitchFrame(note) : 0;
}

// Without a next note the stretch includes entry _frameCount, hence the 1 added to this exclusive
// end.
int32_t SXWaveSegment::getBehindPitchFrame(SXMelodyNote* nextNote) const {
    return nextNote ? getPitchFrame(nextNote) : _frameCount + 1;
}

void SXWaveSegment::calcTransitionTable(ZKList* notes) {
    if (notes->getCount() == 0)
        return;
    auto* note = notes->getFirstObject<SXMelodyNote>();
    // The walk includes this note. If it is null, the walk ends with the segment.
    SXMelodyNote* lastNote = notes->getLastObject<SXMelodyNote>()->getNextNoteInSegment();
    int32_t frame = getFirstPitchFrame(note);
    while (note) {
        SXMelodyNote* next = note->getNextNoteInSegment();
        const int32_t behind = getBehindPitchFrame(next);
        calcTransition(note, next, frame, behind);
        frame = behind;
        note = note == lastNote ? nullptr : next;
    }
}

// The line leads from the note's pitch to the next one's as the transition weights add up.
void SXWaveSegment::calcTransition(SXMelodyNote* note, SXMelodyNote* next, int32_t firstFrame, int32_t behindFrame) {
    const SourceTable pitches = lockSourcePitches();
    if (!pitches)
        return;
    const SXElements<float> blend(_rawNoteBlendTable);
    const SXElements<float> transition(_transitionTable);
    const SXElements<float> deviation(_pitchDeviationTable);

    float alignRate = std::abs(note->getNoteCurveAlignRate());
    if (next)
        alignRate = std::min(alignRate, std::abs(next->getNoteCurveAlignRate()));
    // A product of 1 leaves the blend as it is. A product of 0.5 gives the exponent 2, so a blend
    // of 0.5 weighs only 0.25 and the movement gathers where the blend is near 1. The lower limit
    // keeps an align rate of 0 from dividing by zero.
    const float exponent = 1 / (note->getPitchTransition() * std::max(alignRate, 0.0001f));
    float sum = 0;
    for (int32_t frame = firstFrame; frame < behindFrame; ++frame) {
        transition[frame] = exponent == 1 ? blend[frame] : std::pow(blend[frame], exponent);
        sum += transition[frame];
    }
    const float scale = sum >= 0.0001f ? 1 / sum : 1;
    note->_setTransitionIntegralScale(scale);

    // Scaled weights add up to 1, so the line arrives at the next centre by the end of the
    // stretch. From 6000 to 6200 with the weights 0, 1, 1, 0 the scale is 0.5 and the step 100,
    // and the line runs 6000, 6100, 6200, 6200.
    const float step = next ? scale * (next->getOrigPitchCenter() - note->getOrigPitchCenter()) : 0;
    float reached = 0;
    for (int32_t frame = firstFrame; frame < behindFrame; ++frame) {
        reached += transition[frame];
        deviation[frame] = pitches[frame] - (note->getOrigPitchCenter() + step * reached);
    }
}
