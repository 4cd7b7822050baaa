#pragma once

#include "ZKFoundation/ZKForward.h"

class ZKSoundFile;

// For who writes a sound under a name that the user has chosen.

/// An open song would play what is written to this file, in place of its recording.
bool SXIsPlayedBySong(ZKFilePath* path);
/// When the sound is written: the analysis beside a file that was replaced is that of the former one. False where it
/// stays, as somebody may have corrected it.
bool SXRemoveFormerAnalysis(ZKSoundFile* file);
