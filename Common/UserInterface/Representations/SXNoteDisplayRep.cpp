/*
 * Casts the displayed item to a melody note, giving null for any other class.
 */
#include "Common/UserInterface/Representations/SXNoteDisplayRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXNoteDisplayRep);

SXMelodyNote* SXNoteDisplayRep::getNote() const { return ZKCast<SXMelodyNote>(getDisplayedItem()); }
