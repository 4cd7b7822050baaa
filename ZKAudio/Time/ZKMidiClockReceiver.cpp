/*
 * Turns incoming MIDI clocks into a song position for a given system time, and lets the machine's
 * commands drive the transport. On the MIDI thread, packets are split into commands and clocks,
 * which update one estimate: the latest clock's number, its smoothed time, the interval and the
 * beat of clock 0. Changes to it are published through a ring, from which the thread that fills
 * the buffers takes the newest and extrapolates. While recording, clocks also pass through a
 * second ring, which is emptied into a list of time stamps. The threads meet only in these rings
 * and in atomics.
 */
#include "ZKAudio/Time/ZKMidiClockReceiver.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKAudio/Time/ZKMTCReceiver.h"
#include "ZKAudio/Time/ZKTransport.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKMidiClockReceiver);

namespace {

constexpr double beatsPerClock = 1.0 / 24;
constexpr double usualInterval = 0.025; // at 100 beats a minute, until the tempo is known
// As a clock interval this would be 1250 beats a minute, so two clocks closer than this are no
// tempo.
constexpr double shortestInterval = 0.002;
// A quarter of the places in _recordedClocks, so the collecting thread may be late without losing
// clocks. At 100 beats a minute this is every 25.6 seconds.
constexpr int32_t clocksPerCollection = 1024;

ZKString* getDidRecordClocksName() { return "ZKMidiClockReceiverDidRecordClocksNotification"_zk; }

} // namespace

void ZKMidiClockReceiver::initObject() {
    Inherited::initObject();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, getDidRecordClocksName(), this);
}

void ZKMidiClockReceiver::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

void ZKMidiClockReceiver::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual(getDidRecordClocksName()))
        collectRecordedClocks();
    else
        Inherited::handleNotification(notification);
}

// -- The MIDI thread

void ZKMidiClockReceiver::receivePacket(ZKMidiEventPacket* packet) {
    const double time = packet->getTimeStamp();
    int32_t clockCount = 0;
    for (const ZKMidiEvent* event : ZKEach<ZKMidiEvent>(packet->getEvents()))
        if (event->getStatus() != ZKMidiEvent::Clock)
            receiveCommand(event, time);
        else if (_isRunning)
            clockCount += isNewClock(clockCount, time);
    if (clockCount > 0)
        receiveClocks(clockCount, time);
}

// Some machines send the second clock together with the first one. It counts, but tells nothing of the tempo.
bool ZKMidiClockReceiver::isNewClock(int32_t waitingClockCount, double time) {
    // The waiting clocks are those of this packet that the estimate doesn't count yet. The second
    // clock is due when the latest is 0 and none waits, or when it is -1 and one waits.
    const bool isSecond = _estimate.clock + waitingClockCount == 0;
    const bool isTogether = time - std::exchange(_lastClockTime, time) < shortestInterval;
    if (!isSecond || !isTogether)
        return true;
    // The start moves instead of the clock number, so no interval near zero gets into the tempo.
    // From beat 4, clock 0 then lies at 4.0417.
    _estimate.startBeat += beatsPerClock;
    publish();
    return false;
}

namespace {

// Of two machines the one leads that has started the transport. The place of the other one is only kept in mind.
bool isFollowingTimeCode() {
    const auto setup = ZKGetTransport()->readSetup();
    return setup->mtcReceiver && setup->mtcReceiver->isFollowing();
}

void requestStop() {
    if (!isFollowingTimeCode())
        ZKGetTransport()->enqueueStop();
}

void requestPlayRange(double beat) {
    if (isFollowingTimeCode())
        return;
    const ZKRef<ZKAudioTimeStamp> start = ZKNew<ZKAudioTimeStamp>();
    start->setBeat(beat);
    // The range has no end, as wrapIntoCycle needs it to follow a cycle.
    ZKGetTransport()->enqueueSetPlayRange(start, nullptr);
}

} // namespace

void ZKMidiClockReceiver::receiveCommand(const ZKMidiEvent* event, double time) {
    switch (event->getStatus()) {
    case ZKMidiEvent::SongPosition:
        if (ZKGetTransport()->isPlaying())
            requestStop();
        return locate(event->getSongPosition());
    // Start is a continuation from beat 0; Continue keeps the beat that stop or a song position
    // has left.
    case ZKMidiEvent::Start: locate(0); return start(time);
    case ZKMidiEvent::Continue: return start(time);
    case ZKMidiEvent::Stop: return stop();
    default: return;
    }
}

void ZKMidiClockReceiver::locate(double beat) {
    // With -1 the next clock becomes number 0 and lies exactly at the start beat. The new
    // locateCount tells the other thread to drop its cycle offset.
    _estimate.clock = -1;
    _estimate.startBeat = beat;
    ++_estimate.locateCount;
    publish();
    requestPlayRange(beat);
}

void ZKMidiClockReceiver::start(double time) {
    _isRunning = true;
    _estimate.clock = -1;
    _estimate.clockTime = time;
    _estimate.interval = usualInterval;
    ++_estimate.locateCount;
    publish();
    _lastClockTime = _lastPacketTime = time;
    _firstStage = _secondStage = usualInterval;
    // The times and their sum must be cleared together, since receiveClock subtracts the time it
    // replaces. The intervals may stay: the median is first asked for at clock 5, when all five
    // are new.
    _times = {};
    _timeSum = 0;
    ZKGetTransport()->enqueuePlay(ZKAudioTimeManager::Synchronous);
}

// The machine goes on from here when it continues.
void ZKMidiClockReceiver::stop() {
    _isRunning = false;
    requestStop();
    // Adds the clocks heard so far: from beat 8, after clock 47, it is 8 + 48 / 24 = 10. A second
    // stop adds nothing, as the clock is -1 by then.
    _estimate.startBeat += (_estimate.clock + 1) * beatsPerClock;
    _estimate.clock = -1;
    publish();
}

// Clocks that come together share the time since those before them.
void ZKMidiClockReceiver::receiveClocks(int32_t count, double time) {
    double interval = (time - std::exchange(_lastPacketTime, time)) / count;
    for (int32_t index = 0; index < count; ++index)
        receiveClock(time, interval);
    // The mean of the last nine times is the time of the middle one.
    const bool isMeanKnown = _estimate.clock >= static_cast<int32_t>(_times.size());
    // The middle one of nine lies four intervals before the latest: for times from 0 to 0.2 at
    // 0.025 the mean is 0.1, and 0.1 + 4 * 0.025 = 0.2. It is used from clock 9 on, when clock 0
    // has left the nine.
    _estimate.clockTime = isMeanKnown ? _timeSum / static_cast<double>(_times.size()) + 4 * _estimate.interval : time;
    publish();
}

namespace {

/// Of the clocks whose times are known. At first a usual one counts among them, since clock 0 may have come late.
template <size_t Count>
double getMeanInterval(const std::array<double, Count>& times, size_t clock) {
    // The time of this clock must be stored already. Clock 3, 0.06 after clock 0, gives (0.06 +
    // 0.025) / 4 = 0.02125; from clock 9 on, the place after it holds the oldest time, eight
    // intervals back.
    const double time = times[clock % Count];
    return clock < Count ? (time - times[0] + usualInterval) / static_cast<double>(clock + 1)
                         : (time - times[(clock + 1) % Count]) / (Count - 1);
}

} // namespace

void ZKMidiClockReceiver::receiveClock(double time, double& interval) {
    const auto number = static_cast<size_t>(++_estimate.clock);
    // Before the time is stored below: recordEarlierClocks still needs the one it replaces, that
    // of nine clocks ago.
    recordClock(time);
    _timeSum += time - std::exchange(_times[number % _times.size()], time);
    _intervals[number % _intervals.size()] = interval;
    // A single clock that is early or late doesn't move the median of five. The result also goes
    // back to the caller, for the next clock of the packet.
    if (number >= _intervals.size())
        interval = getMedianInterval();
    // Clocks that were held up come all at once.
    if (const double mean = getMeanInterval(_times, number); interval < mean / 2)
        interval = mean;
    if (number < _intervals.size()) {
        _estimate.interval = interval;
        return;
    }
    // Both stages begin at the first median, so that they needn't creep there from the usual
    // interval.
    if (number == _intervals.size())
        _firstStage = _secondStage = interval;
    // Two low passes in a row: when the interval steps from 0.020 to 0.025, the first gives 0.021
    // and the second 0.0202.
    _firstStage = 0.8 * _firstStage + 0.2 * interval;
    _secondStage = 0.2 * _firstStage + 0.8 * _secondStage;
    _estimate.interval = _secondStage;
}

double ZKMidiClockReceiver::getMedianInterval() const {
    // A copy, since the places in _intervals belong to clock numbers.
    auto sorted = _intervals;
    std::ranges::sort(sorted);
    return sorted[sorted.size() / 2];
}

void ZKMidiClockReceiver::publish() {
    _estimates.put([this](Estimate& place) { place = _estimate; });
}

// -- The thread that fills the buffers

double ZKMidiClockReceiver::getBeatForSystemTime(double systemTime) noexcept {
    while (const auto estimate = _estimates.take()) {
        if (estimate->locateCount != _lastEstimate.locateCount)
            _cycleOffset = 0;
        _lastEstimate = *estimate;
    }
    const Estimate& last = _lastEstimate;
    const double interval = last.clock > 0 && last.interval > 0 ? last.interval : usualInterval;
    // Clock 48 at 10.0 with an interval of 0.02 gives 50.5 clocks at 10.05. A time before the
    // latest clock counts backwards.
    const double clocks = (systemTime - last.clockTime) / interval + last.clock;
    // It may count in before the first clock.
    const bool isWaiting = _isRunning && last.clock < 0;
    return wrapIntoCycle((isWaiting ? 0 : clocks) * beatsPerClock + last.startBeat);
}

// The machine goes straight on where the transport repeats a part of the song. The rounds that were played still count
// when the transport goes on beyond the cycle.
double ZKMidiClockReceiver::wrapIntoCycle(double beat) noexcept {
    ZKAudioTimeManager* transport = ZKGetTransport();
    // No further rounds are taken off in these cases, but those taken off before still count.
    if (transport->getCycleMode() != 1 || transport->getPlayRangeEnd() || _recording != 0)
        return beat + _cycleOffset;
    const std::optional<double> start = ZKFindBeat(transport->getCycleStart(), transport);
    const std::optional<double> end = ZKFindBeat(transport->getCycleEnd(), transport);
    // For a cycle from 4 to 8, beat 17 is 9 past the end: three rounds, an offset of -12 and beat
    // 5. The least length keeps the division away from zero.
    if (start && end && *end - *start > beatsPerClock && beat + _cycleOffset > *end)
        _cycleOffset -= std::ceil((beat + _cycleOffset - *end) / (*end - *start)) * (*end - *start);
    return beat + _cycleOffset;
}

// -- Recording

void ZKMidiClockReceiver::recordClock(double time) {
    // Read once, as it may change on another thread meanwhile.
    const uint32_t recording = _recording;
    if (recording == 0 || !ZKGetTransport()->isPlaying())
        return;
    const int32_t clock = _estimate.clock;
    // Set before the earlier clocks are recorded, since record marks each with this number.
    if (std::exchange(_begunRecording, recording) != recording)
        recordEarlierClocks();
    record(clock, time);
    if (clock % clocksPerCollection == clocksPerCollection - 1)
        ZKNotificationCenter::getDistributedCenter()->postNotification(getDidRecordClocksName(), this);
}

// The transport has started after the machine.
void ZKMidiClockReceiver::recordEarlierClocks() {
    const int32_t rememberedCount = static_cast<int32_t>(_times.size());
    // At clock 20 the times of 11 to 19 are known; those of 0 to 10 are reckoned back from 11 by
    // the present interval.
    const int32_t firstRemembered = std::max(0, _estimate.clock - rememberedCount);
    const auto getRememberedTime = [&](int32_t clock) { return _times[static_cast<size_t>(clock % rememberedCount)]; };
    for (int32_t clock = 0; clock < _estimate.clock; ++clock)
        record(clock, clock >= firstRemembered
                          ? getRememberedTime(clock)
                          : getRememberedTime(firstRemembered) - (firstRemembered - clock) * _estimate.interval);
}

void ZKMidiClockReceiver::record(int32_t clock, double time) {
    const double beat = clock * beatsPerClock + _estimate.startBeat;
    _recordedClocks.put([&](RecordedClock& place) { place = {_begunRecording, clock, time, beat}; });
}

void ZKMidiClockReceiver::setRecordsTimeStamps(bool recordsTimeStamps) {
    // Each recording has a new number, by which clocks of an earlier one that are still in the
    // ring are told apart.
    _recording = recordsTimeStamps ? ++_recordingCount : 0;
    _recordedTimeStamps = recordsTimeStamps ? ZKNew<ZKList>() : nullptr;
}

ZKList* ZKMidiClockReceiver::getRecordedTimeStamps() {
    collectRecordedClocks();
    return _recordedTimeStamps;
}

void ZKMidiClockReceiver::collectRecordedClocks() {
    while (const auto clock = _recordedClocks.take()) {
        // When nothing records, this skips all that is left, so the null list isn't touched.
        if (clock->recording != _recording)
            continue;
        if (clock->clock == 0)
            _recordedTimeStamps->removeAllObjects(); // the machine has started anew
        const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
        timeStamp->setSystemTime(clock->time);
        timeStamp->setBeat(clock->beat);
        _recordedTimeStamps->addObject(timeStamp);
    }
}
