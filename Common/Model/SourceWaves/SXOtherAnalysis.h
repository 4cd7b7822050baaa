#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>

class SXSourceWave;

// Two people may each have corrected a sound once, and a program that keeps their folders alike has brought the
// analysis of the other one. It was written as often as the one that a document knows, and has other pitches.

/// Tells an analysis from others of the same sound.
uint32_t SXCalcPitchChecksum(const SXSourceWave* sourceWave);

/// For the notes of the document that is being read.
void SXRememberOtherAnalysis(ZKCoder* coder, SXSourceWave* sourceWave);
/// Whether that was called for it.
bool SXHasOtherAnalysis(ZKCoder* coder, SXSourceWave* sourceWave);
