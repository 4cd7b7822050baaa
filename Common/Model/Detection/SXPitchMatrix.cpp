/*
 * Finds the pitches that each step of a sound may have, by autocorrelation. Quiet steps are passed
 * over and keep an empty list, so the index of a list still tells its time. For the others a row
 * of bins is filled from one frame per octave, coarse for low pitches and fine for high ones. The
 * row is trimmed, tilted and split into lobes, of which the highest within the limits stay. The
 * first four are then rescored and sorted again.
 */
#include "Common/Model/Detection/SXPitchMatrix.h"

#include "Common/Model/Detection/SXPeriodicity.h"
#include "Common/Model/Signal/ZKFastFourierTransformer.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <algorithm>
#include <array>

namespace {

constexpr int32_t octaveCount = 7; // a band of two octaves begins at each
constexpr int32_t frameSize = 256;
constexpr int32_t bandWidth = 2 * SXParameters::binsPerOctave;
constexpr size_t rescoredPeakCount = 4;
constexpr size_t greatestPeakCount = 20;
constexpr float relativePeakThreshold = 0.2f; // below the highest peak of the step
constexpr double lowPitchTilt = 0.9;          // what an octave down makes of a pitch before it is rescored,
constexpr double highPitchTilt = 1.05;        // and an octave up afterwards

using Row = std::array<float, SXParameters::binCount>;
using BandWeights = std::array<float, bandWidth>;

/// Where the bins of a band lie in the autocorrelation of its frame, and how much they count there.
struct BandTables {
    std::array<int32_t, bandWidth> lags;
    // Bands overlap by an octave, in which one fades into the next.
    BandWeights lowest;
    BandWeights middle;
    BandWeights highest;

    // The bands differ only in the spacing of their points, so one table of lags serves them all:
    // 128 points at the lower end, 64 an octave up.
    BandTables() {
        constexpr int32_t half = bandWidth / 2;
        for (int32_t i = 0; i < bandWidth; ++i) {
            const auto index = static_cast<size_t>(i);
            lags[index] =
                ZKTruncate<int32_t>(128 / std::exp2(static_cast<double>(i) / SXParameters::binsPerOctave) + 0.5);
            const float weight = 1 / static_cast<float>(frameSize - lags[index]); // as many products are added up there
            // Where two bands overlap, the fall of the lower and the rise of the upper add up to
            // 1: a quarter into the octave they are 0.75 and 0.25. The outermost bands have no
            // partner on one side and keep their full weight there.
            const float rise = static_cast<float>(std::min(i, half)) / half;
            const float fall = static_cast<float>(std::min(bandWidth - i, half)) / half;
            lowest[index] = weight * fall;
            middle[index] = weight * rise * fall;
            highest[index] = weight * rise;
        }
    }
};

/// Measures one step of the sound after the other.
class OctaveAutocorrelation {
public:
    explicit OctaveAutocorrelation(const SXMonoSound& sound) : _sound(sound) {}

    /// Adds up what each octave has to say about its bins, and answers the mean square of the sound.
    float computeOctaveAutocorrelation(Row& row, double centre) {
        float energy = 0;
        for (int32_t octave = 0; octave < octaveCount; ++octave) {
            // Halves with each octave: at 44100 Hz from 16 samples down to a quarter of one, so
            // that a lag of 128 points spans 2048 samples in the lowest band and 32 in the
            // highest.
            const double step = std::exp2(4 - octave) * _sound.sampleRate / 44100;
            readPoints(std::max(centre - frameSize / 2 * step, 0.0), step);
            _transformer->autocorrelate(_correlation.data(), _points.data());
            energy += _correlation[0] / frameSize;

            const BandWeights& weights = octave == 0                 ? _tables.lowest
                                         : octave == octaveCount - 1 ? _tables.highest
                                                                     : _tables.middle;
            // Adds to what the band below left in the shared octave, so the row has to be zero
            // before the first one.
            float* bins = &row[static_cast<size_t>(octave * SXParameters::binsPerOctave)];
            for (size_t i = 0; i < bandWidth; ++i)
                bins[i] += _correlation[static_cast<size_t>(_tables.lags[i])] * weights[i];
        }
        return energy / octaveCount;
    }

private:
    void readPoints(double start, double step) {
        // A point is the mean of as many samples as lie between two points. At 44100 Hz the widths
        // are 16, 8, 4, 2 and 1, then 0 for the two finest octaves, where values between samples
        // are interpolated.
        const auto width = ZKTruncate<int32_t>(step + 0.4);
        const float* samples = _sound.samples.data();
        const int32_t sampleCount = _sound.getSampleCount();
        int32_t made = 0;
        for (; made < frameSize; ++made) {
            const double position = start + made * step;
            const auto index = static_cast<int32_t>(width == 1 ? position + 0.5 : position);
            // Interpolation also reads the sample after the index, hence the 2.
            if (index + std::max(width, width == 0 ? 2 : 1) > sampleCount)
                break;
            float value = samples[index];
            if (width == 0)
                value += (samples[index + 1] - value) * static_cast<float>(position - index);
            for (int32_t i = 1; i < width; ++i)
                value += samples[index + i];
            _points[static_cast<size_t>(made)] = width > 1 ? value / static_cast<float>(width) : value;
        }
        // The buffer serves all octaves, so points past the end of the sound would otherwise still
        // hold those of an earlier frame.
        std::fill(_points.begin() + made, _points.begin() + frameSize, 0.0f);
    }

    SXMonoSound _sound;
    BandTables _tables;
    // Twice the frame size, because an autocorrelation by Fourier transform wraps round: the
    // silent half keeps the end of the frame from meeting its start.
    ZKRef<ZKFastFourierTransformer> _transformer = ZKFastFourierTransformer::createWithSize(2 * frameSize);
    std::array<float, 2 * frameSize> _points{}; // the second half stays silent
    std::array<float, 2 * frameSize> _correlation;
};

bool hasHigherValue(const SXPitchMatrixPeak& a, const SXPitchMatrixPeak& b) { return a.value > b.value; }

/// Clears what rises towards the upper end of the row, where no lobe can end. Answers the last bin that is left.
int32_t trimTop(Row& row) {
    // With 0.3, -0.1, 0.2, 0.4 at the end of the row, everything from -0.1 on is cleared and the
    // bin of 0.3 is the answer. A row without such a drop is cleared whole and gives -1, in which
    // findLobes finds nothing.
    auto end = static_cast<int32_t>(row.size()) - 1;
    while (end > 0 && !(row[static_cast<size_t>(end - 1)] > 0 && row[static_cast<size_t>(end)] <= 0))
        --end;
    std::fill(row.begin() + end, row.end(), 0.0f);
    return end - 1;
}

void tiltTowardsLowPitches(Row& row) {
    // The bins of an octave multiply up to 0.9, so a bin two octaves below the highest keeps 0.81
    // of its value.
    static const double factor = std::pow(lowPitchTilt, 1.0 / SXParameters::binsPerOctave);
    double weight = 1;
    for (auto bin = row.rbegin(); bin != row.rend(); ++bin, weight *= factor)
        *bin *= static_cast<float>(weight);
}

/// One peak for each stretch of positive values.
std::vector<SXPitchMatrixPeak> findLobes(const Row& row, int32_t top, int32_t step) {
    std::vector<SXPitchMatrixPeak> peaks;
    SXPitchMatrixPeak peak;
    const auto close = [&] {
        peak.step = step;
        peak.rawScore = peak.value;
        peaks.push_back(peak);
        peak = {};
    };
    float value = 0;
    for (int32_t bin = 0; bin <= top; ++bin) {
        value = row[static_cast<size_t>(bin)];
        if (value <= 0 && peak.value > 0) {
            close();
        } else if (value > peak.value) {
            peak.value = value;
            peak.bin = bin;
        }
    }
    // trimTop leaves a positive value in the last bin, so the last lobe is still open here. It
    // counts only if it has passed its highest value.
    if (peak.value > value)
        close();
    return peaks;
}

/// Leaves the highest peaks within the limits, the highest first.
void choosePeaks(std::vector<SXPitchMatrixPeak>& peaks, int32_t lowestBin, int32_t highestBin) {
    // Peaks outside the limits count here too: next to one of 0.9, a peak of 0.15 within the
    // limits goes, as 0.18 is needed.
    float greatest = 0;
    for (const SXPitchMatrixPeak& peak : peaks)
        greatest = std::max(greatest, peak.value);
    std::erase_if(peaks, [=](const SXPitchMatrixPeak& peak) {
        return peak.bin < lowestBin || peak.bin > highestBin || peak.value < greatest * relativePeakThreshold;
    });
    std::stable_sort(peaks.begin(), peaks.end(), hasHigherValue);
    peaks.resize(std::min(peaks.size(), greatestPeakCount));
}

} // namespace

SXPitchSteps buildPitchMatrix(const SXMonoSound& sound, std::span<const float> levels, float levelThreshold,
                              int32_t stepCount, const SXPitchLimits* limits, const SXDetectionProgress& progress) {
    OctaveAutocorrelation autocorrelation(sound);
    SXPeriodicity periodicity(sound);
    const int32_t lowestBin = limits ? SXParameters::getBinForFrequency(limits->low) : 0;
    const int32_t highestBin = limits ? SXParameters::getBinForFrequency(limits->high) : SXParameters::binCount;

    SXPitchSteps steps(static_cast<size_t>(std::max(stepCount, 0)));
    for (int32_t step = 0; step < stepCount; ++step) {
        progress(static_cast<float>(step) / static_cast<float>(stepCount));
        const double time = step * SXParameters::stepDuration;
        const double centre = time * sound.sampleRate;
        // Needs at least one level, as size() - 1 would wrap round for none. Steps beyond the last
        // frame use its level.
        const auto frame = std::min(static_cast<size_t>(time * SXParameters::frameRate), levels.size() - 1);
        if (!(levels[frame] > levelThreshold))
            continue;
        Row row{};
        if (autocorrelation.computeOctaveAutocorrelation(row, centre) <= levelThreshold * levelThreshold)
            continue;

        const int32_t top = trimTop(row);
        tiltTowardsLowPitches(row);
        std::vector<SXPitchMatrixPeak>& peaks = steps[static_cast<size_t>(step)];
        peaks = findLobes(row, top, step);
        choosePeaks(peaks, lowestBin, highestBin);
        // The peaks behind these keep their values from the tilted row, so they are not compared
        // with the rescored ones and stay behind them.
        const std::span<SXPitchMatrixPeak> best = std::span(peaks).first(std::min(peaks.size(), rescoredPeakCount));
        periodicity.rescorePitchPeaks(best, centre, highPitchTilt);
        std::stable_sort(best.begin(), best.end(), hasHigherValue);
    }
    return steps;
}
