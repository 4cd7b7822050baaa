/*
 * Reads samples of the sound file for the rest of the source wave, and finds places where a sound
 * can be cut quietly. Reading goes through fillWithSound, which turns unusable values into silence
 * and tells whether the file could be read. readSamples passes over such a failure, while
 * readMonoSamples may raise on it. The single values and the zero crossings are built on
 * readSamples.
 */
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXUnreadableSound.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace {

constexpr int32_t ringCapacity = 32768;
constexpr float greatestSample = 10000; // 80 dB above full scale

// The ring is made when it is first asked for. It belongs to the field of the wave, and callers
// get a bare pointer.
ZKAudioSampleRing* getRing(std::unique_ptr<ZKAudioSampleRing>& ring) {
    if (!ring)
        ring = std::make_unique<ZKAudioSampleRing>(ringCapacity);
    return ring.get();
}

/// The way from a sample to a zero crossing, or to the quietest sample where there is none.
struct Crossing {
    // Counts within the samples that were handed over, not within the sound.
    int32_t index;
    float level;
    bool isFound = false;
};

/// Goes from sample to sample up to, but not including, the end.
Crossing findCrossing(const std::vector<float>& samples, int32_t start, int32_t end, int32_t direction) {
    const auto getSample = [&samples](int32_t index) { return samples[static_cast<size_t>(index)]; };
    Crossing quietest = {start, std::abs(getSample(start))};
    // The loop stops at the very index of the end, so the end must lie in the given direction, at
    // least one step from the start.
    for (int32_t index = start + direction; index != end; index += direction) {
        const float level = std::abs(getSample(index));
        const float previousLevel = std::abs(getSample(index - direction));
        // A sample of exactly 0 counts as a crossing too. Of the two samples around it the quieter
        // one is taken: for 0.5, 0.2, -0.1 from index 0 on, the signs change between 1 and 2, and
        // 2 is the result.
        if (getSample(index) * getSample(index - direction) <= 0)
            return level < previousLevel ? Crossing{index, level, true}
                                         : Crossing{index - direction, previousLevel, true};
        if (level < quietest.level)
            quietest = {index, level};
    }
    return quietest;
}

/// What lies outside the sound, and what cannot be read, is silence. False when something could not be read.
bool fillWithSound(std::vector<float>& samples, ZKSoundFile* soundFile, int32_t channel, int64_t start) {
    const bool isRead = samples.empty() || soundFile->getSamplesOfChannelForRange(samples.data(), channel, start,
                                                                                  static_cast<int32_t>(samples.size()));
    for (float& sample : samples) // files of floats may hold anything
        if (!(std::abs(sample) <= greatestSample))
            sample = 0;
    return isRead;
}

} // namespace

ZKAudioSampleRing* SXSourceWave::getSampleRing() { return getRing(_channel0Ring); }
ZKAudioSampleRing* SXSourceWave::getSecondSampleRing() { return getRing(_channel1Ring); }

std::vector<float> SXSourceWave::readSamples(int32_t channel, int64_t start, int32_t count) const {
    // A negative count gives an empty result, and without a sound file the samples stay 0.
    std::vector<float> samples(static_cast<size_t>(std::max(count, 0)));
    if (_soundFile)
        fillWithSound(samples, _soundFile, channel, start);
    return samples;
}

/// The whole sound; stereo becomes the mean of both channels. Raises when the disk has gone: silence has no notes.
/// Between its parts it tells how much has been read, 0 to 1.
std::vector<float> SXSourceWave::readMonoSamples(const std::function<void(float)>& progress) {
    // About 4.2 million samples a part, so the count of a part fits into 32 bits. A sound of 10
    // million takes three parts and reports 0.42 and 0.84; one that fits into a single part
    // reports nothing.
    constexpr int64_t partLength = 1 << 22;
    const auto read = [this](int32_t channel, int64_t start, int32_t count) {
        std::vector<float> part(static_cast<size_t>(count));
        // A file that is merely damaged goes on with silence in place of what can't be read.
        if (!fillWithSound(part, _soundFile, channel, start) && !SXIsOnlyDamaged(_soundFile))
            SXRaiseUnreadableSound(_soundFile->getFilePath());
        return part;
    };
    std::vector<float> samples;
    samples.reserve(static_cast<size_t>(_sampleCount));
    for (int64_t start = 0; start < _sampleCount; start += partLength) {
        if (start > 0)
            progress(static_cast<float>(start) / static_cast<float>(_sampleCount));
        const auto count = static_cast<int32_t>(std::min(partLength, _sampleCount - start));
        std::vector<float> part = read(0, start, count);
        if (isStereo())
            std::ranges::transform(part, read(1, start, count), part.begin(),
                                   [](float left, float right) { return (left + right) / 2; });
        samples.insert(samples.end(), part.begin(), part.end());
    }
    return samples;
}

void SXSourceWave::getSampleValuesAtTime(double time, float* left, float* right) {
    *left = *right = 0;
    const double position = time * _sampleRate;
    // The negated test also catches a time that is NaN. Both values are 0 by then, and the right
    // one stays so for mono.
    if (!(position >= 0) || time > _duration)
        return;
    *left = readSamples(0, ZKTruncate(position), 1)[0];
    if (isStereo())
        *right = readSamples(1, ZKTruncate(position), 1)[0];
}

// Moves a time to a nearby zero crossing of the first channel; the second one is not looked at.
// Without a period table or samples the time comes back unchanged.
double SXSourceWave::snapTimeToZeroCrossing(double time) {
    constexpr double shortestTime = 0.0001;
    if (time < shortestTime)
        return 0;
    if (!_periodTable || _sampleCount < 1)
        return time;

    const float period = (*_periodTable)[static_cast<size_t>(getFrameForTime(time))];
    // The search goes 0.7 periods to either side, 308 samples for a period of 441, but at least 1
    // and at most half a ring.
    const int32_t reach = std::clamp(ZKTruncate(0.7 * period), 1, ringCapacity / 2);
    const int32_t sample = std::min(ZKTruncate(time * _sampleRate + 0.5), _sampleCount - 1);
    const int32_t first = std::max(sample - reach, 0);
    const int32_t end = std::min(sample + reach, _sampleCount);
    const std::vector<float> samples = readSamples(0, first, end - first);
    const Crossing after = findCrossing(samples, sample - first, std::max(end, sample + 1) - first, 1);
    // The end of -1 lets the way back include the first sample that was read.
    const Crossing before = findCrossing(samples, sample - first, -1, -1);

    bool isBefore = before.isFound;
    // A crossing wins over a mere quiet sample. Of two crossings the nearer one is taken, of two
    // quiet samples the quieter, and the earlier one if they are equal. With crossings 8 samples
    // before and 12 after, the one before is taken.
    if (before.isFound == after.isFound)
        isBefore = before.isFound ? sample - first - before.index <= after.index - (sample - first)
                                  : before.level <= after.level;
    return (first + (isBefore ? before : after).index) / _sampleRate;
}
