/*
 * Casts the displayed item to a melody, giving null for any other class.
 */
#include "Common/UserInterface/Representations/SXMelodyDisplayRep.h"

#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXMelodyDisplayRep);

SXMelody* SXMelodyDisplayRep::getMelody() const { return ZKCast<SXMelody>(getDisplayedItem()); }
