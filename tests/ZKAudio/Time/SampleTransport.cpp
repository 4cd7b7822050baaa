/*
 * Computes song positions for the transport tests and turns what the transport tells its partners
 * into lines of text. The application derives a buffer's position from the time manager's last
 * buffer and writes it back into the manager's time stamp. The observer and the client device
 * report to the same list behind SampleApplication::hear(), so a test can compare the order in
 * which different partners were told.
 */
#include "SampleTransport.h"

ZK_DESCRIBE(SampleObserver);
ZK_DESCRIBE(SampleSender);
ZK_DESCRIBE(SampleClientDevice);

void SampleApplication::audioTimeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) {
    const ZKAudioTimeStamp* last = timeManager->getLastBufferTimeStamp();
    // The reference time still holds the length of the previous buffer, set by the last call.
    // After 44100 frames from second 1, the next buffer begins at 1 + 1 = 2.
    double position = last->isSongTimeValid() ? last->getSongTime() + timeManager->getReferenceTime()
                                              : timeManager->getPlayRangeStart()->getSongTime();
    if (timeManager->getCycleMode() == 1) {
        const double end = timeManager->getCycleEnd()->getSongTime();
        // The tolerance catches sums that rounding leaves just short of the end. Subtracting the
        // cycle's length keeps an overshoot: in a cycle from 1 to 3, position 3.25 becomes 1.25.
        if (position > end - 1e-9)
            position -= end - timeManager->getCycleStart()->getSongTime();
    }
    ZKAudioTimeStamp* timeStamp = timeManager->getTimeStamp();
    timeStamp->setSongTime(position);
    timeStamp->setBeat(audioTimeManagerGetBeatForTime(timeManager, position));
    // Must come after the position is computed, which needs the old value.
    timeManager->setReferenceTime(frames / 44100.0);
}

void SampleObserver::initObject() {
    Inherited::initObject();
    for (const char* name :
         {"ZKAudioTimeManagerWillStartPlayingNotification", "ZKAudioTimeManagerDidStartPlayingNotification",
          "ZKAudioTimeManagerWillStopPlayingNotification", "ZKAudioTimeManagerDidStopPlayingNotification",
          "ZKAudioTimePlayRangeChangedNotification", "ZKAudioTimeCycleChangedNotification",
          "ZKAudioTimeManagerDidEnqueueRequestNotification", "ZKAudioDeviceDidChangeConfigurationNotification",
          "ZKAudioDeviceBufferUnderrunNotification", "ZKAudioDeviceProcessingExceptionNotification"})
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, ZKString::createStaticWithConstCString(name));
}

void SampleObserver::handleNotification(ZKNotification* notification) {
    SampleApplication::hear(notification->getName()->getUTF8String());
}

void SampleClientDevice::requestHostStop() {
    SampleApplication::hear("host stop");
    // The stop goes through the queue, so it takes effect when requests are carried out and not
    // inside this call.
    ZKAudioTimeManager::getDefaultTimeManager()->enqueueStop();
}

void SampleClientDevice::requestHostLocate(double beat) {
    SampleApplication::hear("host locate " + std::to_string(beat));
}

void SampleClientDevice::requestHostCycle(double startBeat, double endBeat, bool isOn) {
    SampleApplication::hear("host cycle " + std::to_string(startBeat) + " " + std::to_string(endBeat) +
                            (isOn ? " on" : " off"));
}

void SampleClientDevice::requestHostTempo(double tempo) {
    SampleApplication::hear("host tempo " + std::to_string(tempo));
}

void SampleClientDevice::applyTrackConfiguration(int32_t activeMask, int32_t stereoMask, int32_t recordMask) {
    SampleApplication::hear("host tracks " + std::to_string(activeMask) + " " + std::to_string(stereoMask) + " " +
                            std::to_string(recordMask));
}

ZKAudioTimeStamp* sampleBeat(double beat) {
    // Autoreleased, so the caller needs a pool. Only the beat is set here.
    ZKAudioTimeStamp* timeStamp = ZKNew<ZKAudioTimeStamp>().autorelease();
    timeStamp->setBeat(beat);
    return timeStamp;
}
