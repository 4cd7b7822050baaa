/*
 * Takes beats, meter and key from a big-endian content of exactly 84 bytes, of which only the
 * first 18 are used. The loop type has to be known before the beats, which count only for a loop.
 */
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileAppleLoopTimeAndScaleChunk.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileFields.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZKSoundFileAppleLoopTimeAndScaleChunk);

void ZKSoundFileAppleLoopTimeAndScaleChunk::readFromData(ZKData* data) {
    constexpr int32_t contentLength = 84;
    constexpr int32_t lowestRootNote = 48;
    constexpr int32_t oneShot = 2;

    checkLength(data, contentLength, contentLength);
    ZKSoundFileFields content(data, std::endian::big);
    content.skip(4); // the version
    const int32_t beats = content.readInt();
    const int32_t rootNote = content.readShort();
    const int32_t scaleType = content.readShort();
    _numerator = content.readShort();
    _denominator = content.readShort();
    const int32_t loopType = content.readShort();

    if (loopType != oneShot)
        _isLoop = true;
    _beats = _isLoop ? beats : 0;
    _tonalGender = scaleType == 1 ? Minor : scaleType == 2 ? Major : scaleType == 4 ? MinorOrMajor : NoKey;
    // Without a scale or a root note the key is 0. Otherwise it counts from note 48, so 50 gives
    // 2.
    _tonalKey = _tonalGender != NoKey && rootNote != 0 ? rootNote - lowestRootNote : 0;
}
