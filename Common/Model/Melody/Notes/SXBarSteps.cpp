/*
 * Measures steps by bars in the score and turns them into seconds through the time track.
 */
#include "Common/Model/Melody/Notes/SXBarSteps.h"

#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

int32_t SXGetBarStep(const SXTimeTrack* timeTrack, int32_t quanta, int32_t direction) {
    // For a step back the length that counts is that of the bar before, so quanta goes to the
    // start of its bar and then one quantum further back. With bars of 400 and 300 quanta, 450
    // becomes 399, and the answer is -400.
    if (direction < 0) {
        timeTrack->getTimeOfBarAtOrBeforeQuanta(&quanta);
        quanta = ZKSaturate<int32_t>(int64_t{quanta} - 1);
    }
    return direction * timeTrack->getBarPositionForQuarterNotes(SXGetQuarterNotesOfQuanta(quanta))->getQuantaPerBar();
}

int32_t SXGetBarStep(const SXTimeTrack* timeTrack, const ZKList* notes, int32_t direction) {
    return SXGetBarStep(timeTrack, SXGetScoreStart(notes), direction);
}

double SXGetStepDuration(const SXTimeTrack* timeTrack, int32_t quanta, int32_t step) {
    return timeTrack->getTimeForQuanta(quanta + step) - timeTrack->getTimeForQuanta(quanta);
}

int32_t SXGetScoreStart(const ZKList* notes) {
    const SXMelodyNote* first = notes->getFirstObject<SXMelodyNote>();
    // Non-tonal notes at the front are passed over; if there are no others, the first note counts,
    // and an empty list answers 0.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (!note->isNonTonal()) {
            first = note;
            break;
        }
    return first ? first->getCurrentScorePositionQuanta() : 0;
}
