/*
 * Answers the questions of the fade representation with formant values, taking its level from the
 * formant bar's own calculation.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNoteFormTransRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteFormantRep.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXEditorNoteFormTransRep);

double SXEditorNoteFormTransRep::getLength(SXMelodyNote* note) { return note->getFormantTransition(); }

float SXEditorNoteFormTransRep::getLevel(SXMelodyNote* note) { return SXEditorNoteFormantRep::getFormantPitch(note); }

bool SXEditorNoteFormTransRep::hasTransition(SXMelodyNote* note) { return note->hasFormantStepToNextNote(); }

bool SXEditorNoteFormTransRep::showsCurve(SXMelodyNote* note, SXMelodyNote* next) {
    // The bar of a note without formant changes stays at the display pitch, so a curve that used
    // getFormantPitch could miss it.
    return hasTransition(note) && note->supportsFormantChanges() && next->supportsFormantChanges();
}
