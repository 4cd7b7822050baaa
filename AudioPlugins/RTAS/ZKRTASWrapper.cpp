/*
 * Runs the processor of one instance: sets it up, feeds it audio in parts, and converts parameters
 * between the host's 0 to 1 and the processor's own range. Rendering cuts the host's buffer, and
 * gives the processor the events and the time of each part before its sound. What the user does in
 * the editor goes to the host with the editing lock released, as the host may wait or call back.
 * The first wrapper in the process launches the product and the last one shuts it down.
 */
#include "AudioPlugins/RTAS/ZKRTASWrapper.h"

#include "AudioPlugins/RTAS/ZKEditingLock.h"
#include "AudioPlugins/RTAS/ZKPlugInProduct.h"
#include "Platform/Clock.h"
#include "Platform/FlushToZero.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/Processing/ZKAudioProcessor.h"
#include "ZKAudio/Processing/ZKAudioTimeEnvironment.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Windows/ZKHostedEditor.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <utility>

namespace {

// Has to equal `firstParameterControl` in CTemplateProcessRTAS.cpp, or moves in the editor would
// reach the host under the number of another control.
constexpr int32_t firstControl = 2; ///< of those that are parameters

int32_t wrapperCount = 0;

void deliverNotifications() { ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); }

} // namespace

ZKRTASWrapper::ZKRTASWrapper(PlugInHost* host)
    : _host(host), _timeEnvironment(ZKNew<ZKAudioTimeEnvironment>()), _timeStamp(ZKNew<ZKAudioTimeStamp>()),
      _events(mostEvents) {
    if (wrapperCount++ > 0)
        return;
    // A pause that ends at once: those who already wait for the editing lock get their turns
    // before this thread has it again.
    ZKHostedEditor::setLoopWithoutEditor([] { const ZKEditingPause pause; });
    ZKPlugInProduct::getProduct()->launch();
}

ZKRTASWrapper::~ZKRTASWrapper() {
    // The processor came from the product, so it stops and is let go before the product may shut
    // down.
    stopProcessor();
    _processor = nullptr;
    if (--wrapperCount > 0)
        return;
    ZKPlugInProduct::getProduct()->shutDown();
    ZKHostedEditor::setLoopWithoutEditor(nullptr);
}

void ZKRTASWrapper::createProcessor(int32_t channelCount, double sampleRate) {
    // `renderPart` has arrays of `mostChannels` entries, and its loop over the channels must not
    // run past them.
    _channelCount = std::min(channelCount, mostChannels);
    _sampleRate = sampleRate;
    _processor = ZKPlugInProduct::getProduct()->createProcessor();
    const ZKRef<ZKAudioPlugInDescription> description = ZKNew<ZKAudioPlugInDescription>();
    description->setKind(ZKAudioPlugInBinary::RTAS);
    _processor->setPlugInDescription(description);
    _processor->setUsesSharedOfflineState(false); // the host says whether it renders into a file
    _processor->setInputChannelFormat(channelCount);
    _processor->setOutputChannelFormat(channelCount);
    // `render` keeps to this size by never passing on a longer part.
    _processor->setBufferSize(bufferSize);
    _processor->setSampleRate(sampleRate);
    // What the settings have queued is delivered before the processor runs, and what its start has
    // queued after that.
    deliverNotifications();
    _processor->run();
    deliverNotifications();
}

void ZKRTASWrapper::stopProcessor() {
    if (!_processor || !_processor->isRunning())
        return;
    deliverNotifications();
    _processor->stop();
    deliverNotifications();
}

// -- The audio thread

void ZKRTASWrapper::render(const float* const* inputs, float* const* outputs, int32_t frameCount) {
    if (!_processor)
        return;
    const platform::FlushToZero mode;
    const PlugInTransport& transport = _host->getTransport();
    // `std::exchange` stores the new value and gives back the old one, so this is true just for
    // the first buffer after a change.
    const bool startsOrStops = std::exchange(_wasPlaying, transport.isPlaying) != transport.isPlaying;
    const bool changesPurpose = std::exchange(_wasOffline, transport.isOffline) != transport.isOffline;
    // The sample position counts from the last start or stop, and is not the host's place in the
    // song.
    if (startsOrStops)
        _samplePosition = 0;
    if (changesPurpose)
        _processor->setOffline(transport.isOffline);
    if (startsOrStops || changesPurpose) { // somebody may have edited since
        // Forgetting the tempo makes the next part for a file prepare again, even at the same
        // tempo, and a wait may again take its full time.
        _preparedTempo = 0;
        _hasWaitedInVain = false;
    }
    if (_processor->isBypassed() != _host->isBypassed())
        _processor->setBypass(_host->isBypassed());
    // With no frames, `renderPart` would also clamp offsets to an upper bound below 0.
    if (frameCount <= 0)
        return keepMessages(transport);
    // If `bufferSize` were 512, a buffer of 1200 frames would make parts of 512, 512 and 176.
    for (int32_t start = 0; start < frameCount; start += bufferSize)
        renderPart(transport, inputs, outputs, start, std::min(bufferSize, frameCount - start), frameCount);
}

// Some hosts send messages alone, with no frames to play. They sound at the beginning of the next buffer.
void ZKRTASWrapper::keepMessages(const PlugInTransport& transport) {
    for (int32_t index = 0; index < transport.packetCount; ++index)
        _events.put(transport.packets[index], 0);
}

void ZKRTASWrapper::renderPart(const PlugInTransport& transport, const float* const* inputs, float* const* outputs,
                               int32_t start, int32_t frames, int32_t frameCount) {
    for (int32_t index = 0; index < transport.packetCount; ++index) {
        // What a host puts beyond its own buffer still belongs into it.
        const int32_t offset = std::clamp(transport.packets[index].frameOffset, 0, frameCount - 1);
        // After the clamp each packet falls into exactly one part. With parts of 512 in a buffer
        // of 1200 frames, offset 700 goes to the second part at 188, and offset 1300 becomes 1199
        // and goes to the third at 175.
        if (offset >= start && offset < start + frames)
            _events.put(transport.packets[index], offset - start);
    }
    tellTime(transport, start);
    // Taking the events also empties the cache, so those of this part don't come again, even if a
    // bypass skips the processing below.
    _processor->setCurrentEventList(_events.takeEvents());
    _processor->setTimeEnvironment(_timeEnvironment);
    _processor->setTimeStamp(_timeStamp);
    if (transport.isOffline)
        prepareForFile(transport.tempo);
    _processor->applyQueuedEvents();
    if (!_processor->isBypassed() || _processor->needsDriving()) {
        float* in[mostChannels];
        float* out[mostChannels];
        for (int32_t channel = 0; channel < _channelCount; ++channel) {
            in[channel] = const_cast<float*>(inputs[channel]) + start; // processors read their input alone
            out[channel] = outputs[channel] + start;
        }
        _processor->process(in, out, frames);
    }
    // What `tellTime` has filled in holds for this part alone.
    _timeEnvironment->invalidate();
    _timeStamp->invalidate();
    _samplePosition += frames;
}

void ZKRTASWrapper::tellTime(const PlugInTransport& transport, int32_t start) {
    // At least 1, so that a host that gives 0 causes no division by zero.
    const double ticks = std::max<uint32_t>(1, transport.ticksPerQuarterNote);
    // A tempo that is 0, negative or not finite is not passed on and doesn't move the beat below.
    const bool hasTempo = std::isfinite(transport.tempo) && transport.tempo > 0;
    if (hasTempo)
        _timeEnvironment->setTempo(transport.tempo);
    if (transport.meterNumerator > 0 && transport.meterDenominator > 0)
        _timeEnvironment->setTimeSignature(transport.meterNumerator, transport.meterDenominator);
    _timeEnvironment->setCycle(static_cast<double>(transport.cycleStartTick) / ticks,
                               static_cast<double>(transport.cycleEndTick) / ticks, transport.isCycling);
    _timeEnvironment->setPlaying(transport.isPlaying);

    // With 960000 ticks to a quarter note, tick 2400000 is beat 2.5.
    double beat = static_cast<double>(transport.tickPosition) / ticks;
    // The host's position is that of its whole buffer, so later parts add their own distance:
    // 24000 frames at 48000 Hz and a tempo of 120 are half a second, or 1 beat.
    if (transport.isPlaying && hasTempo)
        beat += start / _sampleRate * transport.tempo / 60;
    _timeStamp->setBeat(beat);
    _timeStamp->setSystemTime(platform::monotonicSeconds());
    _timeStamp->setSampleIndex(_samplePosition);
}

// There is time to wait for whoever edits, but a host may let him wait for this thread. A tempo that glides is followed
// in steps: preparing for it may take longer than the sound.
void ZKRTASWrapper::prepareForFile(double tempo) {
    constexpr double interval = 0.1; // seconds
    // A prepared tempo of 0 means none yet, so the first part is never too soon. At 48000 Hz a
    // changed tempo is taken up 4800 samples after the last preparation at the earliest.
    const bool isSoonAfter = _preparedTempo != 0 && _samplePosition < _preparedPosition + interval * _sampleRate;
    if (tempo == _preparedTempo || isSoonAfter)
        return;
    // After one wait in vain the next parts just try, or a host that blocks the lock would cost 60
    // seconds for each of them. Getting the lock restores the full limit.
    const std::chrono::seconds longestStandstill(_hasWaitedInVain ? 0 : 60);
    const std::unique_lock turn(ZKGetEditingLock(), longestStandstill);
    _hasWaitedInVain = !turn;
    if (_hasWaitedInVain)
        return;
    ZKEnter([this] { ZKPlugInProduct::getProduct()->prepareForFile(_processor); });
    _preparedTempo = tempo;
    _preparedPosition = _samplePosition;
}

// -- Parameters

double ZKRTASWrapper::getParameterValue(int32_t index) const {
    const float smallest = _processor->getParameterMinValue(index);
    const float range = _processor->getParameterMaxValue(index) - smallest;
    // In a range from -12 to 12 the value 0 gives 0.5. An empty range gives 0 instead of a
    // division by zero.
    return range > 0 ? (_processor->getParameterValue(index) - smallest) / range : 0;
}

void ZKRTASWrapper::setParameterValue(int32_t index, double value) {
    // `std::clamp` would let NaN through to the processor. Infinite values are dropped here as
    // well, not clamped.
    if (!std::isfinite(value))
        return;
    const float smallest = _processor->getParameterMinValue(index);
    const float range = _processor->getParameterMaxValue(index) - smallest;
    _processor->setParameterValue(smallest + static_cast<float>(std::clamp(value, 0.0, 1.0)) * range, index);
}

std::string ZKRTASWrapper::getParameterName(int32_t index) const {
    const ZKPoolScope pool;
    ZKString* name = _processor->getParameterName(index);
    // The text is copied into a std::string before the pool's scope ends, so no ZKString leaves
    // this method.
    return name ? name->getUTF8String() : std::string();
}

std::string ZKRTASWrapper::getParameterValueText(int32_t index, double value) const {
    const ZKPoolScope pool;
    const float smallest = _processor->getParameterMinValue(index);
    const float range = _processor->getParameterMaxValue(index) - smallest;
    // In a range from -12 to 12 the value 0.75 asks for the text of 6.
    ZKString* text = _processor->getParameterValueText(index, smallest + static_cast<float>(value) * range);
    return text ? text->getUTF8String() : std::string();
}

void ZKRTASWrapper::touchParameter(int32_t index) {
    // Noted before the host is called: if it closes the editor during that call,
    // `releaseHeldParameter` has to find the parameter.
    _heldParameter = index;
    const ZKEditingPause pause;
    _host->controlTouched(index + firstControl);
}

void ZKRTASWrapper::moveParameter(int32_t index, float value) {
    const float smallest = _processor->getParameterMinValue(index);
    const float range = _processor->getParameterMaxValue(index) - smallest;
    // The limits are read above while the lock is still held. Once the host has been called, the
    // instance may be gone, so nothing of it is used after that.
    const ZKEditingPause pause;
    _host->controlChanged(index + firstControl, range > 0 ? (value - smallest) / range : 0);
}

void ZKRTASWrapper::releaseParameter(int32_t index) {
    // Cleared before the call, so that an editor closed from within it doesn't release the
    // parameter a second time.
    _heldParameter = -1;
    const ZKEditingPause pause;
    _host->controlReleased(index + firstControl);
}

void ZKRTASWrapper::releaseHeldParameter() {
    if (_heldParameter >= 0)
        releaseParameter(_heldParameter);
}

// -- State

ZKRef<ZKData> ZKRTASWrapper::getState() const {
    const ZKPoolScope pool;
    // Without a processor the answer is new data and not null, which `getChunkSize` would report
    // as a state that cannot be had.
    return _processor ? ZKRef<ZKData>(_processor->getParameterState()) : ZKNew<ZKData>();
}

void ZKRTASWrapper::setState(const void* bytes, int32_t length) {
    const ZKPoolScope pool;
    if (_processor && length > 0)
        _processor->setParameterState(ZKData::createWithBytes(bytes, length));
}
