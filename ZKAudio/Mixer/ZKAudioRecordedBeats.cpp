#include "ZKAudio/Mixer/ZKAudioRecordedBeats.h"

#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double shortestInterval = 0.05;
constexpr size_t greatestCount = 1 << 14;
constexpr size_t neighbourCount = 8; // among which is a buffer that came in time

} // namespace

ZKAudioRecordedBeats::ZKAudioRecordedBeats() : _places(greatestCount), _interval(shortestInterval) {}

// -- Audio thread

void ZKAudioRecordedBeats::note(double duration) noexcept {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    const ZKAudioTimeStamp* buffer = timeManager->getTimeStamp();
    const ZKAudioTimeStamp* last = timeManager->getLastBufferTimeStamp();
    const ZKAudioTimeStamp* source = timeManager->getStartReferenceSource();
    const ZKAudioTimeStamp* input = source ? source : buffer;
    // A buffer begins where the machine was at the end of the one before it.
    if (buffer && buffer->isBeatValid() && input->isSystemTimeValid() && last->isSystemTimeValid())
        add({_recordedTime, input->getSystemTime(), last->getSystemTime() + duration, buffer->getBeat()});
    _recordedTime += duration;
}

void ZKAudioRecordedBeats::add(Place place) noexcept {
    constexpr double hitch = 0.05;
    constexpr double rounding = 0.001;
    const double delay = place.getDelay();
    place.delaySum = delay;
    place.bufferCount = 1;
    Place* latest = _count > 0 ? &_places[_count - 1] : nullptr;
    if (latest && delay < latest->getDelay() + hitch && place.recordedTime < _intervalStart + _interval) {
        place.delaySum += latest->delaySum;
        place.bufferCount += latest->bufferCount;
        if (delay < latest->getDelay() - rounding)
            *latest = place;
        latest->delaySum = place.delaySum;
        latest->bufferCount = place.bufferCount;
        return;
    }
    if (_count == _places.size()) { // a long recording gets along with fewer
        _count /= 2;
        for (size_t index = 0; index < _count; ++index)
            _places[index] = _places[2 * index];
        _interval *= 2;
    }
    _places[_count++] = place;
    _intervalStart = place.recordedTime;
}

// -- Editing side

ZKRef<ZKList> ZKAudioRecordedBeats::makeTimeStamps() const {
    ZKRef<ZKList> timeStamps = ZKNew<ZKList>();
    if (_count < 2)
        return timeStamps;
    const double lateness = findUsualLateness();
    for (size_t index = 0; index < _count; ++index) {
        const double recordedTime = _places[index].recordedTime;
        const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
        timeStamp->setSystemTime(recordedTime);
        timeStamp->setBeat(findBeat(recordedTime + findShortestDelay(index) + lateness));
        timeStamps->addObject(timeStamp);
    }
    return timeStamps;
}

// Most buffers come late, and none too early. What comes late for a moment is all there; but when all that follow are
// late, too, then something was lost just before them. At the end too few follow to tell that.
double ZKAudioRecordedBeats::findShortestDelay(size_t index) const {
    const auto findShortest = [this](size_t first, size_t last) {
        double delay = _places[first].getDelay();
        while (++first <= last)
            delay = std::min(delay, _places[first].getDelay());
        return delay;
    };
    const size_t end = _count - 1;
    return std::max(
        findShortest(index - std::min(index, neighbourCount), index),
        findShortest(std::min(index, end - std::min(end, neighbourCount)), std::min(index + neighbourCount, end)));
}

// The song asks the machine where it is when a buffer comes, and so it is ahead by as much as that is late.
double ZKAudioRecordedBeats::findUsualLateness() const {
    std::vector<double> latenesses;
    for (size_t index = 0; index < _count; ++index)
        latenesses.push_back(_places[index].delaySum / _places[index].bufferCount - findShortestDelay(index));
    const auto middle = latenesses.begin() + static_cast<std::ptrdiff_t>(_count / 2);
    std::ranges::nth_element(latenesses, middle);
    return *middle;
}

// What came in with the first buffers was played to what had been heard before.
double ZKAudioRecordedBeats::findBeat(double systemTime) const {
    const auto end = _places.begin() + static_cast<std::ptrdiff_t>(_count);
    const auto next = std::ranges::upper_bound(_places.begin(), end, systemTime, {}, &Place::beatTime);
    const bool isBefore = next == _places.begin();
    const Place& first = isBefore ? *next : *(next - 1);
    const Place& second = isBefore ? _places[std::min(neighbourCount, _count - 1)] : next == end ? first : *next;
    const double duration = second.beatTime - first.beatTime;
    return first.beat + (duration > 0 ? (systemTime - first.beatTime) * (second.beat - first.beat) / duration : 0);
}
