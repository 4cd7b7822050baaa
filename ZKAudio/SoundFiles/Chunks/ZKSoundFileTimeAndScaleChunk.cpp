/*
 * Creates the chunk that tells key, signature and beats of a loop, and keeps those values in one
 * form for both file formats. chunkWithData picks the subclass and lets its takeData parse the
 * content, and the getters then answer the same questions whichever format it was.
 */
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileTimeAndScaleChunk.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileAcidTimeAndScaleChunk.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileAppleLoopTimeAndScaleChunk.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKSoundFileTimeAndScaleChunk)
    .field<&ZKSoundFileTimeAndScaleChunk::_isLoop>("_isLoop")
    .field<&ZKSoundFileTimeAndScaleChunk::_beats>("_beats")
    .field<&ZKSoundFileTimeAndScaleChunk::_tonalKey>("_tonalKey")
    .field<&ZKSoundFileTimeAndScaleChunk::_numerator>("_numerator")
    .field<&ZKSoundFileTimeAndScaleChunk::_denominator>("_denominator")
    .field<&ZKSoundFileTimeAndScaleChunk::_tonalGender>("_tonalGender");

namespace {

// The two formats keep these facts in chunks of different layout, hence a class for each. Other
// formats give null.
ZKRef<ZKSoundFileTimeAndScaleChunk> createChunk(int32_t fileFormat) {
    switch (fileFormat) {
    case ZKSoundFileWAVE: return ZKNew<ZKSoundFileAcidTimeAndScaleChunk>();
    case ZKSoundFileAIFF: return ZKNew<ZKSoundFileAppleLoopTimeAndScaleChunk>();
    default: return nullptr;
    }
}

} // namespace

ZKSoundFileTimeAndScaleChunk* ZKSoundFileTimeAndScaleChunk::chunkWithData(int32_t fileFormat, ZKData* data) {
    ZKRef<ZKSoundFileTimeAndScaleChunk> chunk = createChunk(fileFormat);
    // The test for null must come first, as takeData is called on the new object.
    return chunk && chunk->takeData(data) ? chunk.autorelease() : nullptr;
}

// Five of the values are plain integers, so a wrong order at a call compiles without a word: key
// and gender come first, beats after the signature.
void ZKSoundFileTimeAndScaleChunk::setValues(int32_t tonalKey, int32_t tonalGender, int32_t numerator,
                                             int32_t denominator, int32_t beats, bool isLoop) {
    _tonalKey = tonalKey;
    _tonalGender = tonalGender;
    _numerator = numerator;
    _denominator = denominator;
    _beats = beats;
    _isLoop = isLoop;
}

ZKString* ZKSoundFileTimeAndScaleChunk::getDictionaryKey() { return "ZKSoundFileTimeAndScaleChunk"_zk; }

ZKString* ZKSoundFileTimeAndScaleChunk::getObjectDescription() {
    // The gender is printed as its number in TonalGender. A loop in A minor of 8 beats reads
    // "Key:9 Gen:1 Sig:4/4 Beats:8 Loop:YES".
    return ZKString::createWithFormat("Key:%d Gen:%d Sig:%d/%d Beats:%d Loop:%s", _tonalKey, _tonalGender, _numerator,
                                      _denominator, _beats, _isLoop ? "YES" : "NO");
}
