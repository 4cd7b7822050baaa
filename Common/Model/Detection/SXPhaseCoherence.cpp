/*
 * Tells how steadily the phases of a sound go on from one period to the next. For each region the
 * frame with the greatest pitch weight is taken, and the sound around it is read so that its
 * period stays constant. Two blocks one period apart are then transformed and the phases of their
 * low bins compared. The differences of all regions run into one weighted mean, and the result is
 * larger the smaller that mean is.
 */
#include "Common/Model/Detection/SXMaterial.h"

#include "Common/Model/Signal/ZKFastFourierTransformer.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <array>
#include <complex>
#include <numbers>

namespace {

constexpr int32_t frameSize = 512;
// Room for two blocks, so that the second can begin a period after the first.
constexpr int32_t windowSize = 2 * frameSize;
constexpr size_t comparedBinCount = 64;

using Window = std::array<float, 2 * windowSize>; // the second half stays silent

class PhaseCoherence {
public:
    PhaseCoherence(const SXMonoSound& sound, std::span<const float> periods, double frameRate)
        : _sound(sound), _periods(periods), _frameRate(frameRate) {}

    /// Compares two periods around the frame of the region.
    void addFrame(int32_t frame, const SXDetectionRegion& region) {
        const float period = _periods[static_cast<size_t>(frame)];
        const auto samples = ZKTruncate<int32_t>(period + 0.5);
        // Regions shorter than four periods are passed over and add nothing to the mean.
        if (samples < 1 || (region.end - region.start) * _sound.sampleRate < 4.0 * samples)
            return;
        int32_t decimation = 1;
        // Halves the number of points until a period fits into a block: 1200 samples need a
        // decimation of 4, which makes 300 points.
        while (samples / decimation > frameSize)
            decimation *= 2;
        decimation *= std::max(static_cast<int32_t>(_sound.sampleRate / 44000), 1);

        Window window{};
        readWindow(window, frame, decimation, region.start);
        const auto length = std::max(ZKTruncate<int32_t>(period / static_cast<float>(decimation)), 1);
        // The second block can reach a little beyond the points that were read, but stays within
        // the silent half of the window.
        compare(&window[0], &window[static_cast<size_t>(findPeriod(window, length))]);
    }

    float getCoherence() const {
        constexpr double smallestDifference = 1e-6;
        // A mean difference of 0.05 radians gives 2. The lower limit keeps an exact repetition
        // finite, at 100000; without any weight the answer is 0.1.
        return _weight > 0 ? static_cast<float>(0.1 / std::max(_difference / _weight, smallestDifference)) : 0.1f;
    }

private:
    /// Reads the sound at the speed at which its period stays the same. What rings on of the note before would look
    /// like a second voice.
    void readWindow(Window& window, int32_t frame, int32_t decimation, double regionStart) const {
        constexpr float greatestPeriodStep = 1.1f;
        constexpr double attack = 0.005; // seconds
        // The window begins one block before the frame, but at least 5 ms after the start of the
        // region.
        double position = std::max(frame / _frameRate * _sound.sampleRate - frameSize * decimation,
                                   (regionStart + attack) * _sound.sampleRate);
        const float referencePeriod = _periods[static_cast<size_t>(frame)];
        double speed = 1;
        bool followsPeriod = true;
        for (int32_t i = 0; i < windowSize && position < _sound.getSampleCount(); ++i) {
            window[static_cast<size_t>(i)] = _sound.samples[static_cast<size_t>(position)];
            const double place = position / _sound.sampleRate * _frameRate;
            // Leaves room for the next period. With fewer than two periods this subtraction would
            // wrap round, which is why the function at the end of the file returns early.
            const auto index = std::min(static_cast<size_t>(place), _periods.size() - 2);
            const float period = _periods[index];
            const float nextPeriod = _periods[index + 1];
            // Once the period has jumped by 10 percent or more, the speed stays as it was for the
            // rest of the window. The division would otherwise stretch the sound to fit a wrong
            // period.
            followsPeriod &= std::max(period / nextPeriod, nextPeriod / period) < greatestPeriodStep;
            // Where the period has grown from 200 to 220 samples, the steps are 1.1 times as long,
            // so a period still takes the same number of points.
            if (followsPeriod)
                speed = (period + (nextPeriod - period) * (place - static_cast<double>(index))) / referencePeriod;
            position += decimation * speed;
        }
    }

    /// The period that the window really has, near the one that was tracked.
    int32_t findPeriod(const Window& window, int32_t length) const {
        Window correlation;
        _correlator->autocorrelate(correlation.data(), window.data());
        int32_t best = length;
        float highest = 0;
        // Tries lags within 10 percent: 270 to 329 for a length of 300. If no correlation there is
        // above 0, the tracked length is kept.
        for (auto lag = static_cast<int32_t>(0.9 * length); lag < static_cast<int32_t>(1.1 * length); ++lag) {
            if (correlation[static_cast<size_t>(lag)] > highest) {
                highest = correlation[static_cast<size_t>(lag)];
                best = lag;
            }
        }
        return best;
    }

    void compare(const float* first, const float* second) {
        std::array<std::complex<float>, frameSize / 2> spectra[2];
        _transformer->forward(reinterpret_cast<float*>(spectra[0].data()), first);
        _transformer->forward(reinterpret_cast<float*>(spectra[1].data()), second);
        for (size_t bin = 1; bin < comparedBinCount; ++bin) {
            const double distance = std::fabs(std::arg(spectra[1][bin]) - std::arg(spectra[0][bin]));
            // Loud bins decide, since the phase of a nearly silent one is arbitrary.
            const double weight = std::norm(spectra[0][bin]) + std::norm(spectra[1][bin]);
            // Phases go round in a circle: 3 and -3 are 6 apart by subtraction, but about 0.28 the
            // short way.
            _difference += weight * std::min(distance, 2 * std::numbers::pi - distance);
            _weight += weight;
        }
    }

    SXMonoSound _sound;
    std::span<const float> _periods;
    double _frameRate;
    ZKRef<ZKFastFourierTransformer> _transformer = ZKFastFourierTransformer::createWithSize(frameSize);
    ZKRef<ZKFastFourierTransformer> _correlator = ZKFastFourierTransformer::createWithSize(2 * windowSize);
    // Both sums run on over all regions, so loud regions count more than quiet ones.
    double _difference = 0; // radians, weighted
    double _weight = 0;
};

} // namespace

float measurePhaseCoherence(const SXMonoSound& sound, const SXDetectionRegions& regions, std::span<const float> periods,
                            std::span<const float> pitchWeights, double frameRate) {
    if (periods.size() < 2)
        return 0.1f;
    PhaseCoherence coherence(sound, periods, frameRate);
    for (const SXDetectionRegion& region : regions) {
        // The limits are clamped to the weights, but the frame found is then looked up in the
        // periods, so there must be no fewer periods than weights.
        const auto first = std::min(static_cast<size_t>(region.start * frameRate), pitchWeights.size());
        const auto end = std::clamp(static_cast<size_t>(region.end * frameRate), first, pitchWeights.size());
        const auto best = std::max_element(pitchWeights.begin() + static_cast<ptrdiff_t>(first),
                                           pitchWeights.begin() + static_cast<ptrdiff_t>(end));
        // The range is checked first, as an empty one has no best weight to read.
        if (end > first && *best > -SXParameters::leastPitchWeight)
            coherence.addFrame(static_cast<int32_t>(best - pitchWeights.begin()), region);
    }
    return coherence.getCoherence();
}
