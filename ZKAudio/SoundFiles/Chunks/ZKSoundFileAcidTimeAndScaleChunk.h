#pragma once

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileTimeAndScaleChunk.h"

/// The "acid" chunk of WAVE files.
class ZKSoundFileAcidTimeAndScaleChunk : public ZKSoundFileTimeAndScaleChunk {
    ZK_OBJECT(ZKSoundFileAcidTimeAndScaleChunk, ZKSoundFileTimeAndScaleChunk)
public:
    void readFromData(ZKData* data) override;
};
