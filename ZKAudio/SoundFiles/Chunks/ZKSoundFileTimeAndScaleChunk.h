#pragma once

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileChunk.h"

/// What sample libraries tell of a loop: its key, its signature and its length in beats. It is read, never written.
class ZKSoundFileTimeAndScaleChunk : public ZKSoundFileChunk {
    ZK_OBJECT(ZKSoundFileTimeAndScaleChunk, ZKSoundFileChunk)
public:
    enum TonalGender : int32_t { NoKey, Minor, Major, MinorOrMajor };

    /// Null for content that is damaged, or for a file format without such a chunk.
    static ZKSoundFileTimeAndScaleChunk* chunkWithData(int32_t fileFormat, ZKData* data);

    virtual void setValues(int32_t tonalKey, int32_t tonalGender, int32_t numerator, int32_t denominator, int32_t beats,
                           bool isLoop);
    /// False for a sound that is played once; it has no beats.
    bool isLoop() const { return _isLoop; }
    int32_t getBeats() const { return _beats; }
    int32_t getNumerator() const { return _numerator; }
    int32_t getDenominator() const { return _denominator; }
    /// In semitones above C.
    int32_t getTonalKey() const { return _tonalKey; }
    int32_t getTonalGender() const { return _tonalGender; }

    ZKString* getDictionaryKey() override;
    ZKString* getObjectDescription() override;

protected:
    bool _isLoop = false;
    int32_t _numerator = 0;
    int32_t _denominator = 0;
    int32_t _beats = 0;
    int32_t _tonalKey = 0;
    int32_t _tonalGender = NoKey;
};
