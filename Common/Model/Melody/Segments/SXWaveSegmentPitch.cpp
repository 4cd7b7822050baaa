/*
 * Computes the pitch of every frame, in cents and in hertz, for a run of notes. Each note covers
 * the frames from its own stable frame to that of the next, where the next note takes over, so the
 * list has to be in order and without gaps. The last note in the list still leads to its neighbour
 * in the segment, even if that one is not in the list.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <cmath>

void SXWaveSegment::calcFrequencyTable(ZKList* notes) {
    if (notes->getCount() == 0)
        return;
    int32_t frame = getFirstPitchFrame(notes->getFirstObject<SXMelodyNote>());
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        SXMelodyNote* next = note->getNextNoteInSegment();
        const int32_t behind = getBehindPitchFrame(next);
        calcFrequencies(note, next, frame, behind);
        frame = behind;
    }
}

namespace {

/// A value that passes from one note to the next.
struct Passage {
    float start;
    float step;

    Passage(float value, float nextValue) : start(value), step(nextValue - value) {}
    float at(float part) const { return start + part * step; }
};

} // namespace

// From the stable frame of one note to that of the next: along the line between their pitches, with what the voice did
// around it. That counts less where the line is another one than in the recording.
void SXWaveSegment::calcFrequencies(SXMelodyNote* note, SXMelodyNote* next, int32_t firstFrame, int32_t behindFrame) {
    const SXElements<float> blend(_rawNoteBlendTable);
    const SXElements<float> transition(_transitionTable);
    const SXElements<float> deviation(_pitchDeviationTable);
    const SXElements<float> wideDeviation(_widePitchDeviationTable);
    const SXElements<float> cents(_pitchCentsTable);
    const SXElements<float> frequencies(_frequencyTable);

    const SXMelodyNote* target = next ? next : note;
    const Passage pitch(note->getPitch(), next ? next->getPitch() : note->getPitch());
    const Passage alignRate(std::abs(note->getNoteCurveAlignRate()), std::abs(target->getNoteCurveAlignRate()));
    const float sourceStep = target->getOrigPitchCenter() - note->getOrigPitchCenter();
    // If the recording steps by 200 cents and the notes now by 450, this is 250 / 500 = 0.5, and
    // the voice is halved where the transition is 1. Without a next note both steps are 0 and
    // nothing is taken away.
    const float foreignness = std::min(std::abs(sourceStep - pitch.step) / 500, 1.0f);
    const float transitionValue = note->getPitchTransition();
    // Values of 2 and 0.5 both give 0.5. Where the blend is 0 the power is 1 and the voice stays
    // whole.
    const float sharpness = transitionValue > 1 ? 1 / transitionValue : transitionValue;

    const int32_t border = next ? getFrameIndex(next->getStartInSourceWave()) : _frameCount + 1;
    float reached = 0;
    for (int32_t frame = firstFrame; frame < behindFrame; ++frame) {
        const SXMelodyNote* owner = frame < border ? note : target;
        // The share of the way covered so far: from 6000 to 6200 cents, 0.25 gives 6050.
        reached += transition[frame] * note->getTransitionIntegralScale();
        float voice = (1 - foreignness * transition[frame]) * deviation[frame];
        if (sharpness != 1)
            voice *= std::pow(sharpness, blend[frame]);
        // The rates pass over as absolute values and the sign comes from the owner. From -1 to 1
        // the voice thus keeps its size and turns over at the border, instead of fading to nothing
        // on the way.
        if (owner->getNoteCurveAlignRate() < 0)
            voice = -voice;
        cents[frame] = pitch.at(reached) + alignRate.at(reached) * voice +
                       owner->getNoteCurveWideAlignRate() * wideDeviation[frame];
        frequencies[frame] = ZTToneScale::centsToHertz(cents[frame]);
    }
}
