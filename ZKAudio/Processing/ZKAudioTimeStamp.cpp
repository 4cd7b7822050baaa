/*
 * Holds up to four readings of one moment, with a validity bit for each that its setter raises.
 * The getters assert that bit, since an invalidated stamp still contains its old numbers.
 */
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

ZK_DESCRIBE(ZKAudioTimeStamp);

ZKAudioTimeStamp* ZKAudioTimeStamp::createWithSongTime(double seconds) {
    // The autorelease pool owns the result, so whoever needs it for longer must retain it. Only
    // the song time is valid in it.
    ZKAudioTimeStamp* timeStamp = ZKNew<ZKAudioTimeStamp>().autorelease();
    timeStamp->setSongTime(seconds);
    return timeStamp;
}

ZKRef<ZKAudioTimeStamp> ZKAudioTimeStamp::newCopy(const ZKAudioTimeStamp* timeStamp) {
    if (!timeStamp)
        return nullptr;
    ZKRef<ZKAudioTimeStamp> copy = ZKNew<ZKAudioTimeStamp>();
    copy->setFromTimeStamp(timeStamp);
    return copy;
}

void ZKAudioTimeStamp::setFromTimeStamp(const ZKAudioTimeStamp* other) {
    // Values are copied even where they are invalid; the validity, replaced as a whole, decides
    // which of them count. Unlike `newCopy`, this needs a stamp that is not null.
    _systemTime = other->_systemTime;
    _songTime = other->_songTime;
    _sampleIndex = other->_sampleIndex;
    _beat = other->_beat;
    _validity = other->_validity;
}

double ZKAudioTimeStamp::getSystemTime() const {
    ZKAssertNamed(isSystemTimeValid(), "_validity.systemTime");
    return _systemTime;
}

double ZKAudioTimeStamp::getSongTime() const {
    ZKAssertNamed(isSongTimeValid(), "_validity.songTime");
    return _songTime;
}

int64_t ZKAudioTimeStamp::getSampleIndex() const {
    ZKAssertNamed(isSampleIndexValid(), "_validity.sampleIndex");
    return _sampleIndex;
}

double ZKAudioTimeStamp::getBeat() const {
    ZKAssertNamed(isBeatValid(), "_validity.beat");
    return _beat;
}
