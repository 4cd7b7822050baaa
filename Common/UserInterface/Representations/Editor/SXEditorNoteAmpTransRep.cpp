/*
 * Takes the length of the fade from the note's amplitude transition. Its test for a transition is
 * the one by which SXEditorMelodyRep picks the notes.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNoteAmpTransRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXEditorNoteAmpTransRep);

double SXEditorNoteAmpTransRep::getLength(SXMelodyNote* note) { return note->getAmpTransition(); }

bool SXEditorNoteAmpTransRep::hasTransition(SXMelodyNote* note) { return note->hasAmplitudeStepToNextNote(); }
