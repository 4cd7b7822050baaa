/*
 * Creates the instrument chunk that suits a file format and holds the values common to both kinds.
 * Both factories get an empty object from createChunk; one lets it parse content through takeData,
 * the other fills it through setValues. Callers see only the base class, so the differences
 * between WAVE and AIFF stay in the subclasses.
 */
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileInstrumentChunk.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileAifInstrumentChunk.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileWavInstrumentChunk.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKSoundFileInstrumentChunk)
    .field<&ZKSoundFileInstrumentChunk::_baseNote>("_baseNote")
    .field<&ZKSoundFileInstrumentChunk::_fineTune>("_fineTune")
    .field<&ZKSoundFileInstrumentChunk::_lowNote>("_lowNote")
    .field<&ZKSoundFileInstrumentChunk::_highNote>("_highNote")
    .field<&ZKSoundFileInstrumentChunk::_lowVelocity>("_lowVelocity")
    .field<&ZKSoundFileInstrumentChunk::_highVelocity>("_highVelocity")
    .field<&ZKSoundFileInstrumentChunk::_gain>("_gain");

namespace {

// Null for any other format, so both factories test the result before they use it.
ZKRef<ZKSoundFileInstrumentChunk> createChunk(int32_t fileFormat) {
    switch (fileFormat) {
    case ZKSoundFileWAVE: return ZKNew<ZKSoundFileWavInstrumentChunk>();
    case ZKSoundFileAIFF: return ZKNew<ZKSoundFileAifInstrumentChunk>();
    default: return nullptr;
    }
}

} // namespace

ZKSoundFileInstrumentChunk* ZKSoundFileInstrumentChunk::chunkWithData(int32_t fileFormat, ZKData* data) {
    ZKRef<ZKSoundFileInstrumentChunk> chunk = createChunk(fileFormat);
    // A chunk that cannot take the data is released with the local reference, and the caller never
    // sees one that is half filled.
    return chunk && chunk->takeData(data) ? chunk.autorelease() : nullptr;
}

ZKSoundFileInstrumentChunk* ZKSoundFileInstrumentChunk::chunkWithValues(int32_t fileFormat, int32_t baseNote,
                                                                        int32_t fineTune, int32_t lowNote,
                                                                        int32_t highNote, int32_t lowVelocity,
                                                                        int32_t highVelocity, int32_t gain) {
    ZKRef<ZKSoundFileInstrumentChunk> chunk = createChunk(fileFormat);
    // The call is virtual, so a subclass can adapt the values to what its format can hold.
    if (chunk)
        chunk->setValues(baseNote, fineTune, lowNote, highNote, lowVelocity, highVelocity, gain);
    return chunk.autorelease();
}

// Takes the values as they come, without a check of their ranges.
void ZKSoundFileInstrumentChunk::setValues(int32_t baseNote, int32_t fineTune, int32_t lowNote, int32_t highNote,
                                           int32_t lowVelocity, int32_t highVelocity, int32_t gain) {
    _baseNote = baseNote;
    _fineTune = fineTune;
    _lowNote = lowNote;
    _highNote = highNote;
    _lowVelocity = lowVelocity;
    _highVelocity = highVelocity;
    _gain = gain;
}

// The key does not depend on the format, and readChunkObject files the chunk under it.
ZKString* ZKSoundFileInstrumentChunk::getDictionaryKey() { return "ZKSoundFileInstrumentChunk"_zk; }

ZKString* ZKSoundFileInstrumentChunk::getObjectDescription() {
    // The two notes share one label. Base note 60 over the full range gives "BN:60 FT:0 RN:0/127
    // LV:0 HV:127 G:0".
    return ZKString::createWithFormat("BN:%d FT:%d RN:%d/%d LV:%d HV:%d G:%d", _baseNote, _fineTune, _lowNote,
                                      _highNote, _lowVelocity, _highVelocity, _gain);
}
