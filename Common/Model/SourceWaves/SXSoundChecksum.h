#pragma once

#include <cstdint>

class ZKSoundFile;

/// Tells a sound from others of the same length. Of a long one it reads some stretches only, from the first sample to
/// the last. Never 0, which stands for none.
uint32_t SXCalcSoundChecksum(ZKSoundFile* soundFile);
