#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXNoteLists.h"

// Moving the notes' pitches towards those of the tone scale.

void SXMelody::correctPitch(ZKList* notes, float amount, float pitchDrift) {
    const ZKRef<ZKList> correctedNotes = getRemainingNotes(notes);
    ZTToneScale* toneScale = getToneScale();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(correctedNotes)) {
        const float scalePitch = note->getAssignedPitch(SXPitchModeFree, toneScale);
        note->setPitch(scalePitch + (note->getPitch() - scalePitch) * (1 - amount), true, toneScale);
        note->_setNoteCurveWideAlignRate(pitchDrift);
    }
    notesDidChange(ZKList::createWithList(correctedNotes), SXPitchChange);
    notesDidChange(correctedNotes, SXPitchCurveChange);
}
