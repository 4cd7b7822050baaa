/*
 * Plays a range of a sound file into the output's channels and fits its sample rate to theirs.
 * First open works out the step, makes the rings and requests the sound; from then on the audio
 * thread calls render. This goes through the range in passes, one for each round of a loop, and
 * cuts a pass into stretches that a ring can hold. A stretch fills the rings and then copies or
 * interpolates from them. Only the position is atomic, so the audio thread must stay away during
 * open and close.
 */
#include "ZKAudio/Processing/ZKAudioFilePlayback.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileClient.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>

namespace {

constexpr int32_t ringCapacity = 32768;
// What lies in memory before and after the position.
constexpr double secondsInMemory = 2;

int32_t findEnd(ZKRange range, int32_t sampleCount) {
    // The sum needs 64 bits: a range from 1000 with the greatest 32-bit length would overflow, and
    // here it ends with the file.
    return static_cast<int32_t>(std::min<int64_t>(int64_t{range.location} + range.length, sampleCount));
}

// The ring's samples from there on, in the file's own rate.
void copySamples(const ZKAudioSampleRing& ring, int64_t start, float gain, float* out, int32_t count) noexcept {
    const auto index = static_cast<int32_t>(start & ring.mask);
    // From index 32760, 20 samples come in two parts: 8 up to the ring's end and 12 from its
    // beginning.
    const int32_t countBeforeEnd = std::min(count, ring.capacity - index);
    const auto amplify = [=](float sample) { return sample * gain; };
    out = std::transform(&ring.storage[static_cast<size_t>(index)],
                         &ring.storage[static_cast<size_t>(index)] + countBeforeEnd, out, amplify);
    std::transform(ring.storage.data(), ring.storage.data() + (count - countBeforeEnd), out, amplify);
}

// Straight lines between the ring's samples. The counter begins at the start, and goes on by a step for each sample.
void interpolateSamples(const ZKAudioSampleRing& ring, int32_t start, double step, int64_t counter, float gain,
                        float* out, int32_t count) noexcept {
    const float* samples = ring.storage.data();
    const int32_t mask = ring.mask;
    const auto firstCount = static_cast<double>(counter);
    for (int32_t i = 0; i < count; ++i) {
        // Each distance is worked out from the counter, not added up, so rounding errors don't
        // grow. With a step of 0.5 and a counter of 3 it is 1.5, halfway between the first and
        // second sample after the start.
        const double distance = (firstCount + i) * step;
        const auto wholeDistance = static_cast<int32_t>(distance);
        const auto fraction = static_cast<float>(distance - wholeDistance);
        const float sample = samples[(start + wholeDistance) & mask];
        const float nextSample = samples[(start + wholeDistance + 1) & mask];
        out[i] = (sample + (nextSample - sample) * fraction) * gain;
    }
}

} // namespace

ZKAudioFilePlayback::ZKAudioFilePlayback(ZKSoundFile* soundFile, ZKRange range, int32_t position)
    : _soundFile(soundFile), _start(std::max(range.location, 0)), _end(findEnd(range, soundFile->getSampleCount())),
      _position(std::max(position, 0)) {}

// -- Editing side

void ZKAudioFilePlayback::open(int32_t outputChannelCount, double outputSampleRate) {
    const double fileSampleRate = _soundFile->getSampleRate();
    // A file at 44100 and an output at 48000 give 0.91875. If a rate isn't positive, the frames
    // are played as they are.
    _step = fileSampleRate > 0 && outputSampleRate > 0 ? fileSampleRate / outputSampleRate : 1;
    _outputChannelCount = outputChannelCount;
    const int32_t ringCount = std::min(outputChannelCount, _soundFile->getChannelCount());
    _rings.assign(static_cast<size_t>(ringCount), ZKAudioSampleRing(ringCapacity));
    _client = _soundFile->addClient();
    _client->requestRange(getPosition(), ringCapacity, secondsInMemory, secondsInMemory);
    beginPass(getPosition());
}

void ZKAudioFilePlayback::close() {
    if (_client)
        _soundFile->removeClient(_client);
    _client = nullptr;
    _rings.clear();
}

void ZKAudioFilePlayback::setLoopInMemory(bool isInMemory) {
    if (_client)
        _client->setPlayRange(_start, isInMemory ? _end - _start : 0, secondsInMemory, secondsInMemory);
}

// -- Audio thread

void ZKAudioFilePlayback::beginPass(int32_t position) noexcept {
    _passStart = position;
    // Rounded down, so that each output frame begins before _end: 5 frames with a step of 2 make
    // 2. A position at or past _end makes an empty pass.
    _passLength = position < _end ? ZKTruncateToInt64((_end - position) / _step) : 0;
    _renderedCount = 0;
}

int32_t ZKAudioFilePlayback::findFrame(int64_t renderedCount) const noexcept {
    return _passStart + ZKTruncate(static_cast<double>(renderedCount) * _step);
}

int32_t ZKAudioFilePlayback::render(const Output& output, bool loops) noexcept {
    if (!_client)
        return 0;
    int32_t written = continuePass(output);
    // A short range may fit in several times: with a step of 1, 150 frames left and a range of
    // 200, a buffer of 600 gets 150, 200, 200 and 50.
    while (hasPassEnded() && loops) {
        beginPass(_start);
        if (hasPassEnded()) // a range without a frame
            break;
        written += continuePass({output.channels, output.start + written, output.count - written, output.gain});
    }
    // As the pass length is rounded down, findFrame may stop short of _end. The end is stored as
    // such, or isAtEnd might not become true.
    _position.store(hasPassEnded() ? _end : findFrame(_renderedCount), std::memory_order_relaxed);
    return written;
}

int32_t ZKAudioFilePlayback::continuePass(Output output) noexcept {
    const auto count = static_cast<int32_t>(std::min<int64_t>(output.count, _passLength - _renderedCount));
    // With a step of 2 this allows 16383 frames, which need 16382 * 2 + 2 = 32766 of the ring's
    // 32768 samples. The 3 leaves room for the line's second end and for rounding.
    const double longestStretch = (ringCapacity - 3) / _step + 1;
    for (int32_t written = 0; written < count; written += output.count) {
        output.count = static_cast<int32_t>(std::min<double>(count - written, longestStretch));
        renderStretch(output);
        output.start += output.count;
        _renderedCount += output.count;
    }
    return count;
}

// No more than a ring holds.
void ZKAudioFilePlayback::renderStretch(const Output& output) noexcept {
    const int32_t start = findFrame(_renderedCount);
    const int32_t count = findFrame(_renderedCount + output.count - 1) - start + 2; // a line has two ends
    for (size_t channel = 0; channel < _rings.size(); ++channel)
        _client->fillSampleRing(&_rings[channel], static_cast<int32_t>(channel), start, count, secondsInMemory,
                                secondsInMemory);
    for (int32_t channel = 0; channel < _outputChannelCount; ++channel) {
        const ZKAudioSampleRing& ring = _rings[static_cast<size_t>(channel) % _rings.size()];
        float* out = output.channels[channel] + output.start;
        // Interpolation counts from the beginning of the pass, because the start of the stretch
        // has lost its fraction.
        if (_step == 1)
            copySamples(ring, start, output.gain, out, output.count);
        else
            interpolateSamples(ring, _passStart, _step, _renderedCount, output.gain, out, output.count);
    }
}
