/*
 * Holds the description of one segment and decides when it has a player, and with it sound in
 * memory. An edit replaces the shared description instead of changing it. Whatever alters the
 * state publishes last, so that the twin and the processor find description, start and player in
 * agreement. A player is there only while the segment is started and whole, and it survives an
 * edit that leaves the way of reading the sound as it was.
 */
#include "Common/Model/Playing/SXPlaySegStruct.h"

#include "Common/Model/Playing/SXPlayRange.h"
#include "Common/Model/Playing/SXPlaySegmentChecks.h"
#include "Common/Model/Playing/SXSegmentCurves.h"
#include "Common/Model/Playing/SXSegmentPlayer.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(SXPlaySegStruct);

namespace {

double preStartMargin = 128;

// Samples around a cycle that stay in memory with it.
constexpr int64_t cycleMargin = 10000;

// One count for all segments: set gives each description a new number, and the empty first one
// keeps 0.
int64_t nextNumber = 1;

// Whether the two read the same sound in the same way.
bool sharePlayer(const SXPlaySegment& first, const SXPlaySegment& second) {
    // The play mode may change without a new player, except between the click and the others, as a
    // click has no source.
    return first.soundFile.get() == second.soundFile.get() && first.isStereo == second.isStereo &&
           first.sampleRate == second.sampleRate &&
           (first.playMode == SXPlaySegment::Click) == (second.playMode == SXPlaySegment::Click);
}

} // namespace

double SXPlaySegStruct::getPreStartMargin() { return preStartMargin; }
void SXPlaySegStruct::setPreStartMargin(double seconds) { preStartMargin = seconds; }

SXPlaySegStruct::SXPlaySegStruct() : _segment(std::make_shared<const SXPlaySegment>()) {}

void SXPlaySegStruct::releaseObjects() {
    stop();
    ZKObject::releaseObjects();
}

void SXPlaySegStruct::set(SXPlaySegment next) {
    // Must come before the old description is replaced, because the check compares both and may
    // put mended tables into the next one.
    _isWhole = SXCheckPlaySegment(next, *_segment);
    next.number = nextNumber++;
    if (!_isWhole || !sharePlayer(next, *_segment))
        _player = nullptr;
    _segment = std::make_shared<const SXPlaySegment>(std::move(next));
    preparePlayer();
    publish();
}

void SXPlaySegStruct::playLike(const SXPlaySegStruct& original) {
    // The twin keeps or makes a player of its own and does not take the original's. The comparison
    // needs the twin's old description, so it precedes the assignment.
    if (!original._isStarted || !original._isWhole || !sharePlayer(*original._segment, *_segment))
        _player = nullptr;
    _segment = original._segment;
    _isWhole = original._isWhole;
    _isStarted = original._isStarted;
    _startTime = original._startTime;
    preparePlayer();
    publish();
}

void SXPlaySegStruct::publish() {
    // playLike publishes in its turn, which reaches the twin's own processor. Twins must not form
    // a ring, or this would not end.
    if (_twin)
        _twin->playLike(*this);
    if (_processor)
        _processor->publish();
}

// -- Streaming

void SXPlaySegStruct::preparePlayer() {
    if (!_isStarted || !_isWhole || _player)
        return;
    _player = std::make_shared<SXSegmentPlayer>(*_segment);
    if (SXSegmentSource* source = _player->getSource())
        source->prepare(sampleForSongTime(_startTime));
    refreshLoopCache();
}

void SXPlaySegStruct::start(double songTime) {
    if (_isStarted)
        return;
    // Both are set before preparePlayer, which does nothing for a segment that is not started and
    // loads from the start time.
    _isStarted = true;
    _startTime = songTime;
    preparePlayer();
    publish();
}

void SXPlaySegStruct::stop() {
    if (!_isStarted)
        return;
    _isStarted = false;
    _player = nullptr;
    publish();
}

void SXPlaySegStruct::follow(const ZKAudioTimeStamp* timeStamp) {
    if (isNear(timeStamp))
        start(timeStamp->getSongTime());
    else
        stop();
}

bool SXPlaySegStruct::isNear(const ZKAudioTimeStamp* timeStamp) const {
    if (!timeStamp || !timeStamp->isSongTimeValid())
        return false;
    const double songTime = timeStamp->getSongTime();
    // With a margin of 128 seconds, a segment from 300 to 400 is in reach from 172 to 528.
    const bool isInReach =
        _segment->activeStart <= songTime + preStartMargin && songTime - preStartMargin <= _segment->activeEnd;
    return _segment->playMode == SXPlaySegment::Click || isInReach || isCycleNear(songTime);
}

// Whether the segment will sound right after the cycle has begun anew.
bool SXPlaySegStruct::isCycleNear(double songTime) const {
    const std::optional<SXPlayRange> cycle = SXPlayRange::findCycle(*getTimeManager());
    // For a cycle from 1000 to 2000 and a margin of 128, this holds from 1872 to 2000, for
    // segments that start before 1128 and end after 872.
    return cycle && songTime <= cycle->end && songTime + preStartMargin >= cycle->end &&
           _segment->activeStart < cycle->start + preStartMargin && cycle->start - preStartMargin < _segment->activeEnd;
}

void SXPlaySegStruct::refreshLoopCache() {
    SXSegmentSource* source = _player ? _player->getSource() : nullptr;
    if (!source)
        return;
    const std::optional<SXPlayRange> cycle = SXPlayRange::findCycle(*getTimeManager());
    // Only the part of the segment under the cycle is kept, widened by the margin at both ends.
    // Without an overlap the range handed over is empty.
    if (cycle && _segment->activeEnd > cycle->start && _segment->activeStart < cycle->end)
        source->keep(sampleForSongTime(std::max(cycle->start, _segment->activeStart)) - cycleMargin,
                     sampleForSongTime(std::min(cycle->end, _segment->activeEnd)) + cycleMargin);
    else
        source->keep(0, 0);
}

ZKAudioTimeManager* SXPlaySegStruct::getTimeManager() const {
    return _processor ? _processor->getTimeManager() : ZKAudioTimeManager::getDefaultTimeManager();
}

int64_t SXPlaySegStruct::sampleForSongTime(double songTime) const {
    return static_cast<int64_t>(SXSegmentPlace::find(*_segment, songTime).sample);
}
