/*
 * Makes recordings whose pitch, formant and note starts are known, and measures in rendered sound
 * what the tests compare with them. Frames are counted at 44100 per second. A range includes its
 * first frame but not its second, and it has to lie within the sound. Levels are in decibels.
 */
#include "SampleMeasures.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

namespace {

constexpr double sampleRate = 44100;
constexpr double fullCircle = 2 * std::numbers::pi;

// The mean of the squares, so ranges of different lengths can be compared. An empty range gives
// NaN.
double getPower(const std::vector<float>& sound, SampleRange range) {
    double sum = 0;
    for (int32_t i = range.first; i < range.second; ++i)
        sum += std::pow(sound.at(static_cast<size_t>(i)), 2);
    return sum / (range.second - range.first);
}

// How strong a frequency is, under a bell.
double getMagnitude(const std::vector<float>& sound, SampleRange range, double frequency) {
    std::complex<double> sum;
    const double length = range.second - range.first;
    for (int32_t i = range.first; i < range.second; ++i) {
        // The weight is 0 at the first frame and 2 in the middle, so the cut edges hardly spread
        // power to other frequencies.
        const double weight = 1 - std::cos(fullCircle * (i - range.first) / length);
        sum += weight * sound[static_cast<size_t>(i)] * std::polar(1.0, fullCircle * frequency * i / sampleRate);
    }
    return std::abs(sum);
}

} // namespace

SampleRecording makeTone(const std::function<double(double)>& getPitch, double formant, double duration) {
    std::vector<float> sound(static_cast<size_t>(duration * sampleRate));
    double phase = 0;
    for (size_t i = 0; i < sound.size(); ++i) {
        const double pitch = getPitch(static_cast<double>(i) / sampleRate);
        // The phase counts periods and is summed up, so that a changing pitch bends the wave
        // without a jump.
        phase += pitch / sampleRate;
        double sample = 0;
        // The pitch has to be above 0 for this loop to end. At 150 Hz it adds 53 harmonics, up to
        // 7950 Hz.
        for (int harmonic = 1; harmonic * pitch < 8000; ++harmonic) {
            // A bell around the formant: with 1000 Hz, the seventh harmonic of 150 Hz gets about
            // 1. The small second term keeps distant harmonics, and so the pitch, audible.
            const double loudness = std::exp(-std::pow((harmonic * pitch - formant) / 400, 2)) + 0.1 / harmonic;
            sample += loudness * std::cos(fullCircle * harmonic * phase);
        }
        sound[i] = static_cast<float>(0.1 * sample);
    }
    return {.channels = {sound}, .getPitch = getPitch};
}

SampleRecording makePlucks(double firstTime, double distance, double duration) {
    std::vector<float> sound(static_cast<size_t>(duration * sampleRate));
    SampleRecording recording{.getPitch = [](double) { return 220; }, .noteStarts = {}};
    for (double start = firstTime; start < duration; start += distance) {
        recording.noteStarts.push_back(start);
        const auto firstFrame = static_cast<size_t>(start * sampleRate);
        // Each pluck rings to the end of the recording and is added to the earlier ones. Its sines
        // start at zero, and higher harmonics die away faster.
        for (size_t i = firstFrame; i < sound.size(); ++i) {
            const double time = static_cast<double>(i - firstFrame) / sampleRate;
            double sample = 0;
            for (int harmonic = 1; harmonic < 20; ++harmonic)
                sample +=
                    std::exp(-time * (4 + 3 * harmonic)) / harmonic * std::sin(fullCircle * 220 * harmonic * time);
            sound[i] += static_cast<float>(0.3 * sample);
        }
    }
    recording.channels = {sound};
    return recording;
}

double findPitch(const std::vector<float>& sound, SampleRange range, double guess) {
    // Over many periods, so that a sample hardly counts.
    const double period = sampleRate / guess;
    // Half the range at most, as each sample needs a partner that far away. For 400 frames and a
    // guess of 1000 Hz, 200 / 44.1 gives 4 periods, and distances from 171 to 183 are tried. The
    // range must hold at least two periods.
    const double periodCount = std::floor(std::min(20.0, (range.second - range.first) / 2 / period));
    const auto first = static_cast<int32_t>(periodCount * period * 0.97);
    const auto last = static_cast<int32_t>(periodCount * period * 1.03) + 2;
    std::vector<double> likeness;
    for (int32_t distance = first; distance <= last; ++distance) {
        double product = 0, power = 0, otherPower = 0;
        // Bounded by the longest distance, so that all distances compare the same number of
        // samples.
        for (int32_t i = range.first; i + last < range.second; ++i) {
            const double sample = sound[static_cast<size_t>(i)];
            const double other = sound[static_cast<size_t>(i + distance)];
            product += sample * other;
            power += sample * sample;
            otherPower += other * other;
        }
        likeness.push_back(product / std::sqrt(power * otherPower + 1e-20));
    }
    // Leaves out both ends, because the next line reads the neighbours.
    const auto best = std::max_element(likeness.begin() + 1, likeness.end() - 1);
    // The top of a parabola through three points: 0.8, 1 and 0.9 give an offset of about 0.17
    // towards the higher neighbour.
    const double offset = (best[-1] - best[1]) / 2 / (best[-1] - 2 * best[0] + best[1]);
    return sampleRate * periodCount / (first + static_cast<double>(best - likeness.begin()) + offset);
}

double getCents(double pitch, double otherPitch) { return 1200 * std::log2(pitch / otherPitch); }

// The tiny addend makes silence -200 dB instead of minus infinity.
double getLevel(const std::vector<float>& sound, SampleRange range) {
    return 10 * std::log10(getPower(sound, range) + 1e-20);
}

float findGreatestStep(const std::vector<float>& sound, SampleRange range) {
    float greatest = 0;
    for (int32_t i = range.first + 1; i < range.second; ++i)
        greatest = std::max(greatest, std::abs(sound[static_cast<size_t>(i)] - sound[static_cast<size_t>(i) - 1]));
    return greatest;
}

// The mean frequency of the harmonics below 3500 Hz, weighted by their power.
double findFormant(const std::vector<float>& sound, SampleRange range, double pitch) {
    double sum = 0, weights = 0;
    for (double frequency = pitch; frequency < 3500; frequency += pitch) {
        const double power = std::pow(getMagnitude(sound, range, frequency), 2);
        sum += power * frequency;
        weights += power;
    }
    return sum / weights;
}

// Returns the size of the sound if nothing is louder. A level of 0 finds the first sample that
// isn't exactly 0.
int32_t findOnset(const std::vector<float>& sound, int32_t firstFrame, float level) {
    const auto onset =
        std::find_if(sound.begin() + firstFrame, sound.end(), [=](float sample) { return std::abs(sample) > level; });
    return static_cast<int32_t>(onset - sound.begin());
}

// How far the difference lies below the sound itself: -30 means a thousandth of its power. Both
// sounds need at least range.second frames.
double getDifference(const std::vector<float>& sound, const std::vector<float>& other, SampleRange range) {
    std::vector<float> difference(sound.size());
    std::transform(sound.begin(), sound.begin() + range.second, other.begin(), difference.begin(), std::minus<>());
    return getLevel(difference, range) - getLevel(sound, range);
}
