#pragma once

#include "Common/Model/Playing/SXPlayParameters.h"
#include "ZKAudio/Processing/ZKHandOver.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <atomic>

class ZKSoundFile;

/// How a key plays its phrase, and all of it may move while it sounds. The key mapping shares it with the player.
struct OVKeySettings {
    SXMovingValue<int32_t> key = 0;
    SXMovingValue<float> gain = 1;
    SXMovingValue<float> pan = 0;             ///< -1 left ... 1 right
    SXMovingValue<int32_t> outputChannel = 0; ///< the left one of the pair
    SXMovingValue<double> tempoFactor = 1;    ///< 0.5 plays at half the tempo
    SXMovingValue<float> formantOffset = 0;   ///< in octaves
    SXMovingValue<float> quantizeRatio = 0;   ///< how far notes are moved to their beats
    SXMovingValue<double> startTime = 0;      ///< where in the phrase a voice begins

    ZKPublished<ZKRef<ZKSoundFile>> recordingFile;
    std::atomic<int32_t> samplesToRecord = 0; ///< counted down on the audio thread; the editing side may end it
};
