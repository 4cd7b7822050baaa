#include "ZKAudio/Mixer/ZKAudioRecordedBeats.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

constexpr double duration = 0.05; // of a buffer

/// The last beat of a recording in which another machine plays two beats a second. The sound is held up so many buffers
/// before its end, and nothing of it is lost.
double findLastBeat(int32_t bufferCount, int32_t lateBufferCount) {
    const ZKPoolScope pool;
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    const ZKRef<ZKAudioTimeStamp> buffer = ZKNew<ZKAudioTimeStamp>();
    timeManager->setCurrentTimeStamp(buffer);
    const ZKScopeExit end([&] { timeManager->forgetTimeStamp(buffer); });
    ZKAudioRecordedBeats beats;
    double last = 100 - duration;
    for (int32_t index = 0; index < bufferCount; ++index) {
        buffer->setBeat(2 * (last + duration - 100));
        timeManager->getLastBufferTimeStamp()->setSystemTime(last);
        last = 100 + duration * index + (index < bufferCount - lateBufferCount ? 0 : 0.4);
        buffer->setSystemTime(last);
        beats.note(duration);
    }
    return beats.makeTimeStamps()->getLastObject<ZKAudioTimeStamp>()->getBeat();
}

TEST(ZKAudioRecordedBeats, EndWhereTheyEndedAlsoWhenTheSoundCameLateByThen) {
    const double lastBeat = findLastBeat(40, 0);
    EXPECT_NEAR(lastBeat, 4, 0.15);
    for (const int32_t lateBufferCount : {1, 3, 6})
        EXPECT_NEAR(findLastBeat(40, lateBufferCount), lastBeat, 0.15) << lateBufferCount;
}

TEST(ZKAudioRecordedBeats, AreKnownToTheEndOfLongRecordings) {
    constexpr int32_t bufferCount = 40'000;
    EXPECT_NEAR(findLastBeat(bufferCount, 0), 2 * duration * bufferCount, 0.4);
}

} // namespace
