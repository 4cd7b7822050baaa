/*
 * Adds to the common time and scale chunk how its values are read from AIFF.
 */
#pragma once

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileTimeAndScaleChunk.h"

/// The "basc" chunk of AIFF files.
class ZKSoundFileAppleLoopTimeAndScaleChunk : public ZKSoundFileTimeAndScaleChunk {
    ZK_OBJECT(ZKSoundFileAppleLoopTimeAndScaleChunk, ZKSoundFileTimeAndScaleChunk)
public:
    void readFromData(ZKData* data) override;
};
