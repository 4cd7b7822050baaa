#pragma once

#include <cstdint>

class ZKSoundFile;

/// Lets the editor of sound that runs beside this program, if there is one, take the file of the channel into a track:
/// so many below the selected one.
void ZKSoundFileSpotRegionInHostEditor(ZKSoundFile* soundFile, int32_t channel, int16_t trackOffset);
