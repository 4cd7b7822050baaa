#pragma once

#include <cstdint>

class ZKSoundFile;

/// Tells a sound from others of the same length. Of a long one it reads some stretches only, from the first sample to
/// the last. 0 when it can't be read.
uint32_t SXCalcSoundChecksum(ZKSoundFile* soundFile);
