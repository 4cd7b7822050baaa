/*
 * Learns a filter that turns the harmonics of this segment's tones into those of a reference
 * sound. learnFilter goes through the sounds in steps of one period: PeriodCurve gives the step,
 * HarmonicReader measures the harmonics there, and FilterRows sums their quotients over the tones,
 * then averages and smooths them. The reference is either read at the same positions as this
 * sound, or its first tone is measured once and compared with each tone. Row n stands for period n
 * from the time anchor of a tone. If something needed is absent, the filter from before stays.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXTransformationFilter.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/Signal/SXSmoothing.h"
#include "Common/Model/Signal/SXStatistics.h"
#include "Common/Model/Signal/ZKFastFourierTransformer.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKAudio/Processing/ZKAudioSampleRing.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <array>
#include <bit>
#include <cmath>
#include <vector>

// A filter has a row for each period of a tone, and in it a bin for each harmonic. It is learned by reading both sounds
// period by period.

namespace {

constexpr int32_t binCount = 256;
constexpr double highestHarmonic = 20000; ///< Hz
// Magnitudes are raised to this before they divide, so a silent harmonic does not lead to a
// division by zero.
constexpr float lowestMagnitude = 1e-7f;
/// The rows of a filter with pairs of values fill no more than a data object holds.
constexpr int32_t highestRowCount = 1 << 20;

/// The length of the periods of a sound, in samples.
class PeriodCurve {
public:
    PeriodCurve(SXSourceWave* sourceWave, double frameRate, double sampleRate)
        : _table(sourceWave->getPeriodTable()), _framesPerSample(frameRate / sampleRate) {}

    // Two entries are the least, as getPeriod interpolates between neighbours and size() - 2 would
    // wrap around with fewer.
    bool isUsable() const { return _table && _table->size() >= 2; }

    /// At least a sample, so that whoever goes from period to period arrives.
    double getPeriod(double position) const {
        // Positions are in samples: at 48000 samples and 200 frames per second, sample 4800 falls
        // on frame 20.
        const double frame = std::max(position * _framesPerSample, 0.0);
        // Behind the end of the table the last pair of entries stays in use.
        const size_t index = std::min(static_cast<size_t>(frame), _table->size() - 2);
        const float period =
            std::lerp((*_table)[index], (*_table)[index + 1], static_cast<float>(frame - std::floor(frame)));
        // The comparison is false for NaN too, which therefore also gives 1.
        return period >= 1 ? std::min<double>(period, longestPeriod) : 1;
    }

    // Stops at the highest count, so a caller that passes the lowest count so far gets the lower
    // of the two back.
    int32_t countPeriods(double start, double end, int32_t highestCount) const {
        int32_t count = 0;
        for (double position = start; position < end && count < highestCount; ++count)
            position += getPeriod(position);
        return count;
    }

private:
    static constexpr double longestPeriod = 16000; ///< two of them fit into the ring of the source wave

    SXFrameTable _table;
    double _framesPerSample;
};

struct Harmonic {
    float magnitude = 0;
    float phase = 0;
};

/// Measures the harmonics of single periods.
class HarmonicReader {
public:
    HarmonicReader(SXSourceWave* sourceWave, double sampleRate)
        : _soundFile(sourceWave->getSoundFile()), _ring(sourceWave->getSampleRing()), _sampleRate(sampleRate) {}

    bool isUsable() const { return _soundFile && _ring; }

    /// Those up to the limit of hearing.
    std::span<const Harmonic> read(double position, double period) {
        // Harmonic n lies at n * sampleRate / period. A period of 441 samples at 44100 Hz is a
        // tone of 100 Hz, which has 200 harmonics up to the limit. A period too short for even one
        // gives an empty span.
        const int32_t count = std::min(ZKTruncate(highestHarmonic * period / _sampleRate), binCount - 1);
        if (count < 1)
            return {};
        // A power of two above twice the highest harmonic: 200 harmonics take 512 points. The most
        // possible, 255, take 512 as well, which is just the size of _points.
        const size_t pointCount = std::bit_ceil(static_cast<uint32_t>(2 * count + 1));
        readPeriod(position, period, std::span(_points).first(pointCount));
        realForwardFFT(std::span(_points).first(pointCount), std::span(_spectrum).first(pointCount + 2));
        // The points span exactly one period, so bin n of the spectrum is harmonic n. Bin 0, the
        // constant part, is left out.
        for (int32_t harmonic = 1; harmonic <= count; ++harmonic) {
            const double real = _spectrum[static_cast<size_t>(2 * harmonic)];
            const double imaginary = _spectrum[static_cast<size_t>(2 * harmonic + 1)];
            _harmonics[static_cast<size_t>(harmonic - 1)] = {static_cast<float>(std::hypot(real, imaginary)),
                                                             static_cast<float>(std::atan2(imaginary, real))};
        }
        // The span refers to a member that the next read overwrites, so two sounds to be compared
        // need a reader each.
        return std::span(_harmonics).first(static_cast<size_t>(count));
    }

private:
    // The period fades into the one before it, so that its end fits its start.
    void readPeriod(double position, double period, std::span<double> points) {
        // The ring has to hold the period before the position as well as the one behind it, with
        // 100 samples to spare on each side for the interpolation.
        const int64_t start = std::max<int64_t>(ZKTruncate<int64_t>(position - period) - 100, 0);
        _soundFile->fillSampleRing(_ring, 0, start, 200 + ZKTruncate(2 * period));
        for (size_t index = 0; index < points.size(); ++index) {
            const double part = static_cast<double>(index) / static_cast<double>(points.size());
            const double place = position + part * period;
            // At part 0 this is the sample at the position. Towards part 1 the weight goes to
            // place - period, which approaches that same position, so the points close to a cycle.
            points[index] = std::lerp(getSample(place), getSample(place - period), part);
        }
    }

    double getSample(double place) const {
        const double before = std::floor(std::max(place, 0.0));
        const auto index = static_cast<int64_t>(before);
        // The mask wraps the number of a sample in the file to its place in the ring.
        const auto getValue = [&](int64_t sample) { return _ring->storage[static_cast<size_t>(sample & _ring->mask)]; };
        return std::lerp<double, double, double>(getValue(index), getValue(index + 1), std::max(place, 0.0) - before);
    }

    ZKSoundFile* _soundFile;
    ZKAudioSampleRing* _ring;
    double _sampleRate;
    std::array<double, 2 * binCount> _points{};
    std::array<double, 2 * binCount + 2> _spectrum{};
    std::array<Harmonic, binCount> _harmonics{};
};

/// The bins of a filter while it is learned: a magnitude and a phase each.
class FilterRows {
public:
    explicit FilterRows(int32_t rowCount) : _rowCount(rowCount), _bins(static_cast<size_t>(rowCount) * binCount) {}

    int32_t getCount() const { return _rowCount; }
    std::span<Harmonic> operator[](int32_t row) {
        return std::span(_bins).subspan(static_cast<size_t>(row) * binCount, binCount);
    }

    /// Above the last harmonic the values fall to 0.
    void add(int32_t row, std::span<const Harmonic> harmonics) {
        const std::span<Harmonic> bins = (*this)[row];
        for (size_t bin = 0; bin < bins.size() && !harmonics.empty(); ++bin) {
            const Harmonic& harmonic = harmonics[std::min(bin, harmonics.size() - 1)];
            const auto rest = static_cast<float>(bins.size() - harmonics.size());
            // With 200 harmonics, bin 200 gets 55/56 of the last one and bin 255 gets 0. With 256
            // harmonics rest would be 0, but then no bin comes to the division.
            const float part = bin < harmonics.size() ? 1 : static_cast<float>(bins.size() - 1 - bin) / rest;
            bins[bin].magnitude += part * harmonic.magnitude;
            bins[bin].phase += part * harmonic.phase;
        }
    }

    /// The mean of what was added, smoothed from row to row.
    ZKRef<SXTransformationFilter> makeFilter(size_t additionCount, bool hasValuePairs) const {
        ZKRef<SXTransformationFilter> filter = ZKNew<SXTransformationFilter>();
        filter->_binCount = binCount;
        filter->_rowCount = _rowCount;
        filter->_hasValuePairs = hasValuePairs;
        // The fields above are set first, since getValuesPerRow takes no arguments and goes by the
        // filter. Even 2^20 rows of 512 values are 2^29 values, which fits into 32 bits.
        filter->allocateValues(_rowCount * filter->getValuesPerRow());

        const SXElements<float> values(filter->getFilterData());
        float* value = values.data();
        for (const Harmonic& bin : _bins) {
            *value++ = bin.magnitude / static_cast<float>(additionCount);
            if (hasValuePairs)
                *value++ = bin.phase / static_cast<float>(additionCount);
        }
        // Magnitudes and phases alternate within a row, so each of them is a column of its own and
        // they do not mix.
        smoothColumns(values.data(), filter->getValuesPerRow());
        return filter;
    }

private:
    void smoothColumns(float* values, int32_t columnCount) const;

    int32_t _rowCount;
    std::vector<Harmonic> _bins;
};

// By how much is a matter of trying out.
void FilterRows::smoothColumns(float* values, int32_t columnCount) const {
    const float amount = SXModelServices::get()->getTestValue(9);
    // An amount of 0.5 gives a window of 5 rows. With a width of 0 the rows stay as they are.
    const int32_t width = ZKTruncate(10 * amount);
    if (!(amount > 0.05f) || width < 1)
        return;
    std::vector<float> column(static_cast<size_t>(_rowCount));
    std::vector<float> window(static_cast<size_t>(width));
    for (int32_t index = 0; index < columnCount; ++index) {
        // Rows beyond either end repeat the outermost row, so the window is full at the edges too.
        const auto getValue = [&](int32_t row) -> float& {
            return values[int64_t{std::clamp(row, 0, _rowCount - 1)} * columnCount + index];
        };
        for (int32_t row = 0; row < _rowCount; ++row) {
            for (int32_t place = 0; place < width; ++place)
                window[static_cast<size_t>(place)] = getValue(row - width / 2 + place);
            // Kept aside until the column is done, because the windows of later rows still need
            // the values before smoothing.
            column[static_cast<size_t>(row)] = calcMedian(window);
        }
        smoothExponentialWidth(column, static_cast<float>(width), SXEdgeMode::Constant);
        for (int32_t row = 0; row < _rowCount; ++row)
            getValue(row) = column[static_cast<size_t>(row)];
    }
}

std::vector<SXMelodyNote*> getTones(ZKList* notes) {
    std::vector<SXMelodyNote*> tones;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (!note->isNonTonal() && !note->isMuted())
            tones.push_back(note);
    return tones;
}

int32_t countPeriodsOfTone(const PeriodCurve& periods, SXMelodyNote* tone, double sampleRate, int32_t highestCount) {
    // Times are in seconds and positions in samples. What lies ahead of the time anchor is not
    // counted.
    return periods.countPeriods(tone->getTimeAnchorInSourceWave() * sampleRate, tone->getEndInSourceWave() * sampleRate,
                                highestCount);
}

/// Hands the function the number, the position and the length of each period from the anchor of a tone on.
template <class Visit>
void visitPeriods(const PeriodCurve& periods, SXMelodyNote* tone, double sampleRate, int32_t count, Visit visit) {
    // Takes the same steps as countPeriods, so with a count from there each period starts before
    // the end of the tone.
    double position = tone->getTimeAnchorInSourceWave() * sampleRate;
    for (int32_t row = 0; row < count; ++row) {
        const double period = periods.getPeriod(position);
        visit(row, position, period);
        position += period;
    }
}

} // namespace

// Learns magnitudes only, from a reference that is read at the positions of this sound.
void SXWaveSegment::calcTransformationFilter(SXWaveSegment* reference) { learnFilter(reference, false); }

// Learns pairs of magnitude and phase, with the first tone of the reference as the model.
void SXWaveSegment::calcTransformationFilterWithPhases(SXWaveSegment* reference) { learnFilter(reference, true); }

// Either the other sound runs in parallel, or its first tone is the model for every tone.
void SXWaveSegment::learnFilter(SXWaveSegment* reference, bool usesFirstTone) {
    if (!reference || reference == this || !_sourceWave || !reference->_sourceWave)
        return;
    const double sampleRate = _sourceWave->getSampleRate();
    const PeriodCurve periods(_sourceWave, _frameRate, sampleRate);
    const PeriodCurve referencePeriods(reference->_sourceWave, _frameRate, sampleRate);
    HarmonicReader reader(_sourceWave, sampleRate);
    HarmonicReader referenceReader(reference->_sourceWave, sampleRate);
    const std::vector<SXMelodyNote*> tones = getTones(_notes);
    const std::vector<SXMelodyNote*> referenceTones = usesFirstTone ? getTones(reference->_notes) : tones;
    if (!periods.isUsable() || !referencePeriods.isUsable() || !reader.isUsable() || !referenceReader.isUsable() ||
        tones.empty() || referenceTones.empty())
        return;

    // A little less than the shortest tone has.
    int32_t periodCount = highestRowCount;
    if (usesFirstTone)
        periodCount = countPeriodsOfTone(referencePeriods, referenceTones.front(), sampleRate, periodCount);
    // Each count is the limit of the next, so the tone with the fewest periods decides: 120 and
    // then 90 periods leave 90, of which 85 become rows. Thus each tone reaches every row.
    for (SXMelodyNote* tone : tones)
        periodCount = countPeriodsOfTone(periods, tone, sampleRate, periodCount);
    FilterRows rows(ZKTruncate(0.95 * periodCount));

    // Has no rows if the sounds run in parallel, and the visit below then reads nothing.
    FilterRows model(usesFirstTone ? rows.getCount() : 0);
    visitPeriods(
        referencePeriods, referenceTones.front(), sampleRate, model.getCount(),
        [&](int32_t row, double position, double period) { model.add(row, referenceReader.read(position, period)); });
    // For parallel sounds both magnitudes have the same floor, so silence in both gives a quotient
    // of 1. Against a model tone, a harmonic that the model lacks gives 0.
    const float lowestWanted = usesFirstTone ? 0 : lowestMagnitude;
    std::vector<Harmonic> quotients;
    for (SXMelodyNote* tone : tones)
        visitPeriods(periods, tone, sampleRate, rows.getCount(), [&](int32_t row, double position, double period) {
            // Must have at least as many entries as own, since one index serves both. A row of the
            // model has all 256 bins, and a parallel read with the same period finds the same
            // number of harmonics.
            const std::span<const Harmonic> wanted =
                usesFirstTone ? model[row] : referenceReader.read(position, period);
            const std::span<const Harmonic> own = reader.read(position, period);
            quotients.assign(own.size(), {});
            for (size_t index = 0; index < own.size(); ++index)
                quotients[index] = {std::max(wanted[index].magnitude, lowestWanted) /
                                        std::max(own[index].magnitude, lowestMagnitude),
                                    wanted[index].phase - own[index].phase};
            rows.add(row, quotients);
        });
    // Each tone was added once to each row, so the number of tones is the divisor of the mean.
    _transformationFilter = rows.makeFilter(tones.size(), usesFirstTone);
}
