#pragma once

#include "ZKFoundation/ZKForward.h"

class SXMelody;

/// The highest of the notes becomes the lowest, and all others change places likewise.
void SXInvertPitchRange(SXMelody& melody, ZKList* notes);
