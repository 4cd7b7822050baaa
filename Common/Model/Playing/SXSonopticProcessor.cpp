/*
 * Renders a track's segments into an audio buffer while they may be edited on another thread. The
 * editing side keeps the list of segments and, after each change to it, has `publish` build a
 * chain of links, each a segment with its player; `process` reads that chain, describes the buffer
 * and lets each player add its part. A removed segment that still sounds stays in the chain as a
 * disabled copy until its player is silent. Inside a `Hold`, publishing waits until the outermost
 * one on the thread ends, and a twin receives the same additions and removals.
 */
#include "Common/Model/Playing/SXSonopticProcessor.h"

#include "Common/Model/Playing/SXPitchRecorder.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "Common/Model/Playing/SXPlayTables.h"
#include "Common/Model/Playing/SXSegmentPlayer.h"
#include "Common/Model/Playing/SXVocoderWork.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/Processing/ZKOfflineScope.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

#include <algorithm>
#include <limits>
#include <utility>

ZK_DESCRIBE(SXSonopticProcessor);

namespace {

// In seconds of the song: a buffer that plays less stands still.
constexpr double standstill = 1e-7;
constexpr float slowestSpeed = 0.2f;
// A song that goes back by more has come to the end of its cycle.
constexpr double smallestJump = 0.01;

// Counted per thread, so a `Hold` does not delay what other threads publish, and nested ones act
// as one.
constinit thread_local int32_t holdDepth = 0;
// The references keep the processors alive until they are published.
thread_local std::vector<ZKRef<SXSonopticProcessor>> heldProcessors;

} // namespace

SXSonopticProcessor::SXSonopticProcessor() { SXPlayTables::get(); }

void SXSonopticProcessor::releaseObjects() {
    // Each call takes the last segment out of the list, along with its twin, so the loop comes to
    // an end.
    while (!_segments.empty())
        removeSegment(_segments.back());
    ZKAudioProcessor::releaseObjects();
}

void SXSonopticProcessor::unprepare() {
    // Must come before `publish`, which copies these links into the chain.
    _fadingLinks.clear(); // nobody hears them any more
    publish();
    _chain.collect();
    ZKAudioProcessor::unprepare();
}

bool SXSonopticProcessor::supportsChannelFormats(int32_t input, int32_t output) {
    return output == ZKAudioMono || output == ZKAudioStereo;
}

// -- Editing side

bool SXSonopticProcessor::addSegment(SXPlaySegStruct* segment) {
    if (std::find(_segments.begin(), _segments.end(), segment) != _segments.end())
        return false;
    _segments.emplace_back(segment);
    segment->_processor = this;
    // The twin's copy is added to the other processor, which publishes its own chain.
    addTwinOf(segment);
    publish();
    return true;
}

bool SXSonopticProcessor::removeSegment(SXPlaySegStruct* segment) {
    const auto place = std::find(_segments.begin(), _segments.end(), segment);
    if (place == _segments.end())
        return false;
    removeTwinOf(segment);
    segment->_processor = nullptr;
    // The player outlives its segment here, so that the sound can end by itself. A copy is
    // disabled rather than the segment, which the audio thread may be reading through the chain at
    // this moment.
    if (isRunning() && segment->_player && segment->_player->isSounding()) {
        const auto silent = std::make_shared<SXPlaySegment>(*segment->_segment);
        silent->isEnabled = false;
        _fadingLinks.push_back({silent, segment->_player});
    }
    // Last, because the list's reference may be the one that keeps the segment alive.
    _segments.erase(place);
    publish();
    return true;
}

void SXSonopticProcessor::setTwin(SXSonopticProcessor* twin) {
    const Hold hold; // a buffer takes over all segments or none
    // The old copies have to go while `_twin` still names the processor that holds them.
    for (SXPlaySegStruct* segment : _segments)
        removeTwinOf(segment);
    _twin = twin;
    for (SXPlaySegStruct* segment : _segments)
        addTwinOf(segment);
}

void SXSonopticProcessor::addTwinOf(SXPlaySegStruct* segment) {
    if (!_twin)
        return;
    segment->_twin = ZKNew<SXPlaySegStruct>();
    _twin->addSegment(segment->_twin);
    // Follows the addition, when the copy already belongs to its processor.
    segment->_twin->playLike(*segment);
}

void SXSonopticProcessor::removeTwinOf(SXPlaySegStruct* segment) {
    // Does nothing for a segment without a copy. If there is one, `_twin` is set, since
    // `addTwinOf` makes none without it.
    if (const ZKRef<SXPlaySegStruct> twin = std::exchange(segment->_twin, nullptr))
        _twin->removeSegment(twin);
}

SXSonopticProcessor::Hold::Hold() { ++holdDepth; }

SXSonopticProcessor::Hold::~Hold() {
    // The list is taken away before the loop. The depth is 0 by now, so each `publish` acts at
    // once instead of entering its processor again.
    if (--holdDepth == 0)
        for (const ZKRef<SXSonopticProcessor>& processor : std::exchange(heldProcessors, {}))
            processor->publish();
}

void SXSonopticProcessor::publish() {
    // A processor that is being destroyed cannot be kept for later by a new reference, so it
    // publishes even within a `Hold`.
    if (holdDepth > 0 && !isBeingDestroyed()) {
        if (std::ranges::find(heldProcessors, this, &ZKRef<SXSonopticProcessor>::get) == heldProcessors.end())
            heldProcessors.emplace_back(this);
        return;
    }
    // Drops players that have become silent, and those whose segment has come back: they would be
    // in the chain twice and sound twice.
    std::erase_if(_fadingLinks, [&](const SXPlayChain::Link& link) {
        const auto isThere = [&](const SXPlaySegStruct* segment) { return segment->_player == link.player; };
        return !link.player->isSounding() || std::ranges::any_of(_segments, isThere);
    });
    _chain.change([&](SXPlayChain& chain) {
        chain.links = _fadingLinks;
        for (const SXPlaySegStruct* segment : _segments)
            if (segment->_player)
                chain.links.push_back({segment->_segment, segment->_player});
        // Made here when a link first needs it, so that the audio thread does not have to allocate
        // it. It is not taken away again when the last such link goes.
        if (!chain.vocoderWork && std::any_of(chain.links.begin(), chain.links.end(), [](const auto& link) {
                return link.segment->playMode == SXPlaySegment::PhaseVocoder;
            }))
            chain.vocoderWork = std::make_shared<SXVocoderWork>();
    });
}

void SXSonopticProcessor::setPlayParameters(std::shared_ptr<const SXPlayParameters> parameters) {
    // Changes the chain directly and not through `publish`, so a `Hold` does not delay it.
    _chain.change([&](SXPlayChain& chain) { chain.parameters = std::move(parameters); });
}

void SXSonopticProcessor::setTimeManagerForSegments(ZKAudioTimeManager* timeManager) {
    _chain.change([&](SXPlayChain& chain) { chain.timeManager = timeManager; });
}

ZKAudioTimeManager* SXSonopticProcessor::getTimeManager() const {
    ZKAudioTimeManager* timeManager = _chain.get().timeManager;
    return timeManager ? timeManager : ZKAudioTimeManager::getDefaultTimeManager();
}

void SXSonopticProcessor::setPitchRecorder(std::shared_ptr<SXPitchRecorder> recorder) {
    _chain.change([&](SXPlayChain& chain) { chain.recorder = std::move(recorder); });
}

// -- Any thread

void SXSonopticProcessor::reset() { _needsReset = true; }

// -- Audio thread

void SXSonopticProcessor::process(float** in, float** out, int32_t frames) {
    const auto chain = _chain.read();
    ZKAudioTimeManager* timeManager = chain->timeManager;
    if (!timeManager)
        timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    const ZKAudioTimeStamp* timeStamp = timeManager->getTimeStamp();
    // Leaves the output as it is. A requested reset stays pending, because its flag is only taken
    // below.
    if (!timeStamp || !timeStamp->isSongTimeValid())
        return;
    // Before `makeBuffer`, which uses the play range, the last song time and the frame count that
    // a reset sets.
    if (_needsReset.exchange(false))
        resetNow(*chain, *timeManager);

    SXPlayBuffer buffer = makeBuffer(*chain, *timeManager, timeStamp->getSongTime(), frames);
    buffer.left = out[0];
    buffer.right = getOutputChannelCount() > 1 ? out[1] : nullptr;
    // An empty range, inside out, which the first sounding link replaces. Ranges of 50 frames from
    // 100 and 100 frames from 300 give 100 to 400, with the gap between them.
    int32_t start = frames;
    int32_t end = 0;
    for (const SXPlayChain::Link& link : chain->links) {
        const ZKRange range = link.player->render(*link.segment, buffer);
        if (range.length == 0)
            continue;
        start = std::min(start, range.location);
        end = std::max(end, range.location + range.length);
    }
    if (start < end)
        setRenderedRange(start, end - start);
    else
        setRenderedRange(0, 0);
    // Kept until after rendering, as `makeBuffer` compares the new time with that of the buffer
    // before.
    _lastSongTime = buffer.songTime;
    _recordedFrames += frames;
}

void SXSonopticProcessor::resetNow(const SXPlayChain& chain, const ZKAudioTimeManager& timeManager) noexcept {
    // No song time lies before it, so the first buffer after a reset never counts as a jump.
    _lastSongTime = -std::numeric_limits<double>::infinity();
    _recordedFrames = 0;
    if (chain.recorder)
        chain.recorder->reset();
    for (const SXPlayChain::Link& link : chain.links)
        link.player->reset();
    // Taken only here: a range that changes during playback has no effect before the next reset.
    _playRange = SXPlayRange::findPlayRange(timeManager);
}

SXPlayBuffer SXSonopticProcessor::makeBuffer(const SXPlayChain& chain, const ZKAudioTimeManager& timeManager,
                                             double songTime, int32_t frames) noexcept {
    const SXPlaySettings& settings = SXPlaySettings::get();
    const double duration = timeManager.getReferenceTime();
    // Song time per real time: 480 frames at 48000 Hz last 0.01 s, so 0.005 s of the song give
    // 0.5. There must be at least one frame.
    const auto playbackSpeed = static_cast<float>(duration / (frames / getSampleRate()));
    const int32_t direction = duration > standstill ? 1 : duration < -standstill ? -1 : 0;
    const bool isTimeDrivenExternally =
        timeManager.getSyncMode() == ZKAudioTimeManager::Scrubbing || settings.drivesPosition;
    // Only in cycle mode 1 and going forwards. After 8.0 s, a buffer at 4.0 s has jumped; one at
    // 7.995 s has not, as so small a step back may be mere inaccuracy.
    const bool hasJumped = timeManager.getCycleMode() == 1 && direction > 0 && songTime < _lastSongTime - smallestJump;
    // Playing backwards has a negative speed and therefore counts as slow too. The voice's
    // parameters come before the phrase's, and default ones stand in when both are missing.
    // Without a cycle the range is 0 to 0.
    return {.frameCount = frames,
            .sampleRate = getSampleRate(),
            .songTime = songTime,
            .songTimeStep = duration / frames,
            .playbackSpeed = playbackSpeed,
            .direction = direction,
            .isSlow = playbackSpeed < slowestSpeed || isTimeDrivenExternally,
            .hasJumped = hasJumped,
            .playRange = _playRange,
            .cycle = SXPlayRange::findCycle(timeManager).value_or(SXPlayRange{0, 0}),
            .usesBestQuality = settings.isExporting || settings.alwaysUsesBestQuality || isOffline() ||
                               ZKOfflineScope::isThreadOffline(),
            .processesStereoChannelsSeparately = settings.processesStereoChannelsSeparately,
            .isTimeDrivenExternally = isTimeDrivenExternally,
            .playsOriginal = settings.playsOriginal,
            .playsDetectedPitch = settings.playsDetectedPitch,
            .parameters = _voiceParameters   ? *_voiceParameters
                          : chain.parameters ? *chain.parameters
                                             : SXPlayParameters(),
            .recorder = chain.recorder.get(),
            .recordingTime = static_cast<double>(_recordedFrames) / getSampleRate(),
            .vocoderWork = chain.vocoderWork.get()};
}
