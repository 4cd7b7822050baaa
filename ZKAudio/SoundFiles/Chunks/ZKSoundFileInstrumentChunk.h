#pragma once

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileChunk.h"

/// How a sampler is to play the sound: the key at which it sounds unchanged, and where on the keyboard it lies.
class ZKSoundFileInstrumentChunk : public ZKSoundFileChunk {
    ZK_OBJECT(ZKSoundFileInstrumentChunk, ZKSoundFileChunk)
public:
    /// Null for content that is damaged, or for a file format without such a chunk.
    static ZKSoundFileInstrumentChunk* chunkWithData(int32_t fileFormat, ZKData* data);
    static ZKSoundFileInstrumentChunk* chunkWithValues(int32_t fileFormat, int32_t baseNote, int32_t fineTune,
                                                       int32_t lowNote, int32_t highNote, int32_t lowVelocity,
                                                       int32_t highVelocity, int32_t gain);

    /// The tuning is in cents, the gain in decibels.
    virtual void setValues(int32_t baseNote, int32_t fineTune, int32_t lowNote, int32_t highNote, int32_t lowVelocity,
                           int32_t highVelocity, int32_t gain);

    ZKString* getDictionaryKey() override;
    ZKString* getObjectDescription() override;

protected:
    int32_t _baseNote = 0;
    int32_t _fineTune = 0;
    int32_t _lowNote = 0;
    int32_t _highNote = 0;
    int32_t _lowVelocity = 0;
    int32_t _highVelocity = 0;
    int32_t _gain = 0;
};
