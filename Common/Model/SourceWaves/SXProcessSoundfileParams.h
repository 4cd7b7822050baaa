#pragma once

#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"

/// What a script asks for when it has a sound file rendered with another pitch, timbre or length.
class SXProcessSoundfileParams : public ZKObject {
    ZK_OBJECT(SXProcessSoundfileParams, ZKObject)
public:
    void initObject() override;

    bool _shouldAllowUserEditing = false; ///< of the detected notes, before they are rendered
    bool _skipIfTargetExists = true;
    /// The format, the sample rate and the kind of samples follow the source; what is set below does not count then.
    bool _soundFormatsFromSource = true;
    int32_t _soundFileFormat = ZKSoundFileWAVE;
    double _sampleRate = 44100;
    int32_t _sampleFormat = ZKAudioInt16;
    ZKRef<SXPlayAlgorithmParams> _playAlgorithm;
    float _pitchOffset = 0; ///< cents
    float _formantOffset = 0;
    float _durationFactor = 1; ///< length of the result, relative to the source
};
