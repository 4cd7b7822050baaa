/*
 * Converts between seconds and a position in bars by way of a time track. For showing, a client of
 * the track is moved to the time and tells the bar definition there; for reading, the track itself
 * is asked. Track and client change together, and the client is taken off its track before it is
 * dropped.
 */
#include "Common/UserInterface/Formatters/SXBeatPosFormatter.h"

#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/SXTimeTrackClient.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXBeatPosFormatter);

void SXBeatPosFormatter::setTimeTrack(SXTimeTrack* timeTrack) {
    // The old client has to leave first: after the assignments below this object no longer refers
    // to it. Its own track is asked, which may be gone already.
    if (_timeTrackClient && _timeTrackClient->getTimeTrack())
        _timeTrackClient->getTimeTrack()->removeTimeTrackClient(_timeTrackClient);
    _timeTrack = timeTrack;
    _timeTrackClient = timeTrack ? timeTrack->createTimeTrackClient() : nullptr;
}

void SXBeatPosFormatter::releaseObjects() {
    // Takes the client off the track while both are still referred to.
    setTimeTrack(nullptr);
    Inherited::releaseObjects();
}

ZKString* SXBeatPosFormatter::getStringForFloatValue(float seconds) {
    SXDisplayPosition position;
    if (_timeTrackClient) {
        // The time has to be set before the bar definition is asked for, which is the one at the
        // client's place.
        _timeTrackClient->setTime(seconds);
        position = SXTimeTrack::getBarBeatSubBeatTickForTime(_timeTrackClient->getBarDefinition(), seconds);
    }
    if (ZKAudioTimeManager::getDefaultTimeManager()->isPlaying())
        position.tick = 0;
    return ZKString::createWithFormat("%04d.%02d.%02d.%03d", position.bar, position.beat, position.subBeat,
                                      position.tick);
}

double SXBeatPosFormatter::getTimeForString(ZKString* string) {
    if (!_timeTrack)
        return 0;
    SXDisplayPosition position;
    int32_t* const parts[] = {&position.bar, &position.beat, &position.subBeat, &position.tick};
    const ZKList* texts = string->splitByString("."_zk, true);
    // Parts that are missing keep their defaults, and those after the fourth are ignored: "5.3"
    // sets bar 5 and beat 3 alone. The order of the pointers is that of the text.
    for (int32_t index = 0; index < std::min(texts->getCount(), static_cast<int32_t>(std::size(parts))); ++index)
        *parts[index] = texts->getObjectAtIndex<ZKString>(index)->getIntValue();
    return _timeTrack->getTimeForBarBeatSubBeatTick(position);
}
