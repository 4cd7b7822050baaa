/*
 * Takes beats, meter and key from a little-endian content of exactly 24 bytes, of which the last 4
 * stay unread. The fields have to be read in their order, the denominator before the numerator.
 */
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileAcidTimeAndScaleChunk.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileFields.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZKSoundFileAcidTimeAndScaleChunk);

namespace {

constexpr int32_t contentLength = 24;
constexpr int32_t lowestRootNote = 48;

enum Flags { IsOneShot = 1, HasRootNote = 2 };

} // namespace

void ZKSoundFileAcidTimeAndScaleChunk::readFromData(ZKData* data) {
    checkLength(data, contentLength, contentLength);
    ZKSoundFileFields content(data, std::endian::little);
    const int32_t flags = content.readInt();
    const int32_t rootNote = content.readShort();
    content.skip(6); // two fields without a known meaning
    const int32_t beats = content.readInt();
    _denominator = content.readShort();
    _numerator = content.readShort();

    _tonalGender = flags & HasRootNote && rootNote != 0 ? MinorOrMajor : NoKey;
    // Counted from note 48, so a root note of 57 gives the key 9.
    _tonalKey = _tonalGender != NoKey ? rootNote - lowestRootNote : 0;
    if (!(flags & IsOneShot))
        _isLoop = true;
    // A one-shot sound has no beats, whatever the field says.
    _beats = flags & IsOneShot ? 0 : beats;
}
