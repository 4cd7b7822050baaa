#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Whether the button of a slot has nothing to name: nobody has chosen an effect or an equalizer.
bool ZKIsFreeSlot(ZKControl* button);

/// Draws such a button: an outline that can be clicked, with the word for what belongs there. A mixer has dozens of
/// them, so they are quieter than what is in use.
void ZKDrawFreeSlot(ZKControl* button, ZKString* purpose);
