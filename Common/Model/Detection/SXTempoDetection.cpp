#include "Common/Model/Detection/SXTempoDetection.h"

#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Signal/SXStatistics.h"
#include "Common/Model/Signal/ZKFastFourierTransformer.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <array>
#include <complex>
#include <numbers>

namespace {

constexpr double longestStretch = 30; // seconds
constexpr size_t windowSize = 2048;   // in steps of two frames
constexpr size_t longestPeriod = 1022;
constexpr size_t greatestPeakCount = 100; // in a window
constexpr double longestBeat = 0.75;      // seconds; the shortest one is half of it
constexpr float greatestStrength = 10;    // of an onset: stronger ones count no more

// -- The onsets

/// Where the stretch begins that has the most onsets, the earlier the better.
double findBusiestTime(const SXSeparations& onsets, double duration) {
    if (duration <= longestStretch)
        return 0;
    const auto getStrength = [&](size_t i) { return std::min(onsets[i]->getStrength(), greatestStrength); };
    double best = onsets.empty() ? 0 : onsets[0]->getTime();
    double bestScore = 0;
    double sum = 0; // of the onsets behind this one
    size_t end = 1;
    for (size_t i = 0; i < onsets.size(); ++i) {
        for (; end < onsets.size() && onsets[end]->getTime() <= onsets[i]->getTime() + longestStretch; ++end)
            sum += getStrength(end);
        const double score = (1 - onsets[i]->getTime() / duration) * sum;
        if (score > bestScore) {
            bestScore = score;
            best = onsets[i]->getTime();
        }
        if (i + 1 < end)
            sum -= getStrength(i + 1);
        else
            ++end;
    }
    return std::min(best, duration - longestStretch);
}

std::vector<float> makeOnsetEnvelope(const SXSeparations& onsets, int32_t frameCount, double frameRate) {
    std::vector<float> envelope(static_cast<size_t>(frameCount) + 1);
    for (const ZKRef<SXRawNoteSeparation>& onset : onsets)
        envelope[std::min(ZKTruncate<size_t>(onset->getTime() * frameRate), envelope.size() - 1)] =
            onset->getStrength();
    smoothExponentialWidth(envelope, static_cast<float>(frameRate / SXParameters::frameRate * 15), SXEdgeMode::Zero);
    const float highest = *std::max_element(envelope.begin(), envelope.end());
    if (highest > 0)
        for (float& value : envelope)
            value /= highest;
    return envelope;
}

// -- Periods

/// The lengths after which the envelope repeats itself, each second of the stretch, with weights.
std::vector<SXCurvePoint> findRepetitions(std::span<const float> envelope, double start, double end, double frameRate) {
    const ZKRef<ZKFastFourierTransformer> transformer = ZKFastFourierTransformer::createWithSize(windowSize);
    const auto shortestPeriod = std::max(static_cast<size_t>(frameRate / 8), size_t{1});
    const auto hop = std::max(std::trunc(frameRate), 1.0);
    std::vector<SXCurvePoint> periods;
    for (double position = start * frameRate; position < end * frameRate; position += hop) {
        std::array<float, windowSize> window{};
        double energy = 0;
        for (size_t i = 0; i < windowSize; ++i) {
            const int64_t frame = static_cast<int64_t>(position) + 2 * static_cast<int64_t>(i) - int64_t{windowSize};
            if (frame >= 0 && frame < static_cast<int64_t>(envelope.size()))
                window[i] = envelope[static_cast<size_t>(frame)];
            energy += window[i] * window[i];
        }
        transformer->autocorrelate(window.data(), window.data());

        // A few strong onsets repeat themselves more clearly than many weak ones. What is too small for a float is
        // noise.
        const auto gain = static_cast<float>(1 / std::max(std::pow(std::max(energy, 1e-5), 9.5), 1e-5));
        size_t peakCount = 0;
        for (size_t lag = shortestPeriod; lag <= longestPeriod && peakCount < greatestPeakCount; ++lag) {
            if (window[lag] < window[lag - 1] || window[lag] <= 0 || window[lag + 1] >= window[lag])
                continue;
            const float weight = std::pow(window[lag] / windowSize, 10.0f) * gain * static_cast<float>(lag);
            periods.push_back({static_cast<double>(lag), weight});
            ++peakCount;
        }
    }
    return periods;
}

/// The most frequent periods, in frames, the strongest first.
std::vector<SXCurvePoint> findCommonPeriods(std::vector<SXCurvePoint> periods) {
    double greatest = 0;
    for (const SXCurvePoint& period : periods)
        greatest = std::max(greatest, period.value);
    if (!(greatest > 0))
        return {};
    for (SXCurvePoint& period : periods)
        period.value /= greatest;
    std::erase_if(periods, [](const SXCurvePoint& period) { return period.value < 0.0001; });

    std::array<float, 1024> histogram;
    buildBumpCurve(histogram, 10, periods);
    periods.clear();
    for (size_t i = 1; i + 1 < histogram.size(); ++i)
        if (histogram[i] >= histogram[i - 1] && histogram[i + 1] < histogram[i] && histogram[i] > 0.2f)
            periods.push_back({2.0 * static_cast<double>(i), histogram[i]});
    std::stable_sort(periods.begin(), periods.end(),
                     [](const SXCurvePoint& a, const SXCurvePoint& b) { return a.value > b.value; });
    return periods;
}

/// A period and those that are in a simple ratio to it.
class PeriodFamily {
public:
    explicit PeriodFamily(const SXCurvePoint& period) : _period(period), _score(period.value) {}

    /// How near to a simple ratio the two periods are; 1 is exact.
    static double getDeviation(const SXCurvePoint& a, const SXCurvePoint& b, int32_t* numerator) {
        const double value = a.position / b.position;
        const SXRatio ratio = approximateRatio(value);
        *numerator = ratio.numerator;
        const double deviation = static_cast<double>(ratio.numerator) / ratio.denominator / value;
        return deviation < 1 ? 1 / deviation : deviation;
    }

    void add(const SXCurvePoint& other) {
        int32_t numerator = 0;
        const double deviation = getDeviation(_period, other, &numerator);
        if (numerator <= 0 || deviation > 1.01)
            return;
        _numerators.push_back(numerator);
        _score += (1.02 - deviation) * other.value;
    }

    double getScore() const { return _score; }

    /// The length that goes into all of them, in frames.
    double getBeat() const {
        int32_t multiple = 1;
        for (const int32_t numerator : _numerators)
            multiple = combine(multiple, numerator);
        return _period.position / multiple;
    }

private:
    static int32_t combine(int32_t multiple, int32_t numerator) {
        switch (numerator) {
        case 2: return multiple == 1 || multiple == 3 ? 2 * multiple : multiple;
        case 3: return multiple == 1 || multiple == 2 || multiple == 4 ? 3 * multiple : multiple;
        case 4: return multiple == 1 || multiple == 3 ? 4 * multiple : multiple == 2 ? 4 : multiple;
        case 5:
        case 7: return multiple == 1 ? numerator : multiple;
        case 6: return multiple <= 3 ? 6 : multiple;
        case 8: return multiple == 1 || multiple == 2 || multiple == 4 ? 8 : multiple;
        default: return multiple;
        }
    }

    SXCurvePoint _period;
    double _score;
    std::vector<int32_t> _numerators;
};

PeriodFamily chooseFamily(const std::vector<SXCurvePoint>& periods) {
    PeriodFamily best(periods[0]);
    for (size_t i = 1; i < periods.size(); ++i)
        best.add(periods[i]);
    if (periods.size() < 2)
        return best;

    // The second period gets a family of its own when it is not of the first one's.
    int32_t numerator = 0;
    if (PeriodFamily::getDeviation(periods[0], periods[1], &numerator) <= 1.01 || numerator <= 0)
        return best;
    PeriodFamily other(periods[1]);
    for (size_t i = 2; i < periods.size(); ++i)
        other.add(periods[i]);
    return other.getScore() > best.getScore() + 1e-7 ? other : best;
}

/// Twice or half as fast, until it lasts as long as that or down to half as long.
double foldBeat(double beat, double longest) {
    while (beat > longest)
        beat /= 2;
    while (beat < longest / 2)
        beat *= 2;
    return beat;
}

// -- The exact beat

using Onsets = std::span<const ZKRef<SXRawNoteSeparation>>;

/// How much the onsets keep together when beats, their halves, thirds and quarters of that length are laid on each
/// other.
double getRegularity(Onsets onsets, double beat) {
    std::array<std::complex<double>, 4> sums{};
    for (const ZKRef<SXRawNoteSeparation>& onset : onsets) {
        const auto turn = std::polar(1.0, 2 * std::numbers::pi * onset->getTime() / beat);
        std::complex<double> part = std::min(onset->getStrength(), greatestStrength);
        for (std::complex<double>& sum : sums)
            sum += part *= turn;
    }
    double regularity = 0;
    for (const std::complex<double>& sum : sums)
        regularity += std::norm(sum);
    return regularity;
}

double findMostRegularBeat(Onsets onsets, double beat, double range, double step) {
    const int32_t stepCount = ZKTruncate(range / step + 0.5);
    double best = beat;
    double highest = getRegularity(onsets, beat);
    for (int32_t i = -stepCount; i <= stepCount; ++i)
        if (const double regularity = getRegularity(onsets, beat + i * step); regularity > highest) {
            highest = regularity;
            best = beat + i * step;
        }
    return best;
}

Onsets getFirstStretch(const SXSeparations& onsets, double seconds) {
    const double end = onsets.front()->getTime() + seconds;
    return {onsets.begin(), std::ranges::find_if(onsets, [=](const auto& onset) { return onset->getTime() > end; })};
}

/// The beat in seconds, as exact as the whole sound tells it. The longer the stretch, the less the beat may be off
/// before its end lies between two beats, so it is found over a short one first.
double refineBeat(const SXSeparations& onsets, double beat) {
    constexpr double shortestStretch = 4; // seconds
    constexpr double greatestError = 0.01;
    const double start = onsets.front()->getTime();
    const double duration = onsets.back()->getTime() - start;
    double range = beat * greatestError;
    for (double stretch = std::min(longestStretch, duration); stretch > shortestStretch; stretch *= 2) {
        const Onsets heard = getFirstStretch(onsets, stretch);
        const double error = beat * beat / stretch; // after which the end is a whole beat off
        beat = findMostRegularBeat(heard, beat, range, error / 16);
        beat = findMostRegularBeat(heard, beat, error / 16, error / 256);
        range = error / 4;
        if (stretch >= duration)
            break;
    }
    return beat;
}

// -- The beat that the onsets tell themselves

/// How many beats have an onset where most have one, from 0 to 1.
double getShareOfBeats(Onsets onsets, double beat) {
    constexpr int32_t phaseCount = 20;
    constexpr double tolerance = 0.05; // beats
    const double beatCount = std::round((onsets.back()->getTime() - onsets.front()->getTime()) / beat) + 1;
    int32_t greatestCount = 0;
    for (int32_t phase = 0; phase < phaseCount; ++phase) {
        int32_t count = 0;
        double lastBeat = -1;
        for (const ZKRef<SXRawNoteSeparation>& onset : onsets) {
            const double place = onset->getTime() / beat + 1 - static_cast<double>(phase) / phaseCount;
            const double nearest = std::round(place);
            if (nearest == lastBeat || std::abs(place - nearest) >= tolerance)
                continue;
            lastBeat = nearest;
            ++count;
        }
        greatestCount = std::max(greatestCount, count);
    }
    return std::min(greatestCount / beatCount, 1.0);
}

/// Of the beat that lasts a second at most: few notes are on the beats of fast music.
double getShareOfFoldedBeats(Onsets onsets, double beat) {
    constexpr double longestCountedBeat = 1;
    return getShareOfBeats(onsets, foldBeat(beat, longestCountedBeat));
}

/// The beat whose sixteenths the onsets keep best: the given one, unless they keep another clearly better. None where
/// they keep a grid by chance.
std::optional<double> findStraightBeat(Onsets onsets, double repeatedBeat) {
    constexpr double step = 1.0005;
    constexpr double leastCoherence = 2.5; // times that of as many onsets without a grid
    constexpr double nearlyAsGood = 0.9;
    double bestBeat = longestBeat;
    double best = 0;
    const auto getCoherenceOfSixteenths = [onsets](double beat) {
        return getCoherence(onsets, [beat](double time) { return 4 * time / beat; });
    };
    for (double beat = longestBeat; beat > longestBeat / 2; beat /= step)
        if (const double coherence = getCoherenceOfSixteenths(beat); coherence > best) {
            best = coherence;
            bestBeat = beat;
        }
    if (best * std::sqrt(static_cast<double>(onsets.size())) < leastCoherence)
        return {};
    return getCoherenceOfSixteenths(repeatedBeat) >= nearlyAsGood * best ? repeatedBeat : bestBeat;
}

/// What repeats itself may last one and a half beats, or have no beat at all. Triplets keep the same grid as the
/// sixteenths of a slower or a faster beat, but fewer of those have an onset.
double chooseBeat(Onsets onsets, double repeatedBeat) {
    constexpr double clearlyMore = 0.15;
    const std::optional<double> straightBeat = findStraightBeat(onsets, repeatedBeat);
    if (!straightBeat)
        return repeatedBeat;
    double chosenBeat = *straightBeat;
    double greatestGain = 0;
    for (const double ratio : {0.75, 1.5}) {
        const double beat = foldBeat(*straightBeat * ratio, longestBeat);
        const bool isRepeated = std::abs(beat / repeatedBeat - 1) < 0.01;
        const double gain = getShareOfFoldedBeats(onsets, beat) - getShareOfFoldedBeats(onsets, *straightBeat) -
                            (isRepeated ? 0 : clearlyMore);
        if (gain > greatestGain) {
            greatestGain = gain;
            chosenBeat = beat;
        }
    }
    // Notes that are let go before the next ones begin keep a grid together with these, but it has empty beats.
    constexpr double emptyShare = 0.1;
    const bool hasEmptyBeats =
        getShareOfFoldedBeats(onsets, repeatedBeat) > getShareOfFoldedBeats(onsets, chosenBeat) + emptyShare;
    return hasEmptyBeats ? repeatedBeat : chosenBeat;
}

/// The time of the beat at the beginning of the sound, before or behind it. Where the first onset is nearly as strong
/// as others, it is on a beat.
double findPhase(std::span<const float> envelope, double beat, double firstOnset, double frameRate) {
    constexpr double longestBeginning = 15; // seconds
    const auto length = static_cast<size_t>(beat + 0.5);
    std::vector<float> profile(3 * length); // three beats, so that smoothing goes round
    const auto getPlace = [&](double frame) {
        return std::min(static_cast<size_t>(std::fmod(frame, beat)), length - 1);
    };
    const size_t end = std::min(ZKTruncate<size_t>((firstOnset + longestBeginning) * frameRate), envelope.size());
    for (size_t i = 0; i < end; ++i)
        profile[getPlace(static_cast<double>(i))] += envelope[i];
    for (size_t i = length; i < profile.size(); ++i)
        profile[i] = profile[i - length];
    smoothExponentialWidth(profile, static_cast<float>(frameRate / SXParameters::frameRate * 20), SXEdgeMode::Zero);

    const auto first = profile.begin() + static_cast<ptrdiff_t>(length / 2);
    auto highest = std::max_element(first, first + static_cast<ptrdiff_t>(length));
    const auto reach = static_cast<ptrdiff_t>(length / 10);
    const auto onset = profile.begin() + static_cast<ptrdiff_t>(length + getPlace(firstOnset * frameRate));
    if (const auto nearest = std::max_element(onset - reach, onset + reach + 1); *nearest > *highest / 2)
        highest = nearest;
    const auto phase = static_cast<double>(static_cast<size_t>(highest - profile.begin()) % length);
    return (phase > static_cast<double>(length / 2) ? phase - static_cast<double>(length) : phase) / frameRate;
}

} // namespace

std::optional<SXDetectedTempo> detectTempo(const SXSeparations& onsets, double duration, int32_t frameCount,
                                           double frameRate) {
    const SXSeparations selected = selectNoteSeparations(onsets, {}, {}, duration);
    const std::vector<float> envelope = makeOnsetEnvelope(selected, frameCount, frameRate);
    const double start = findBusiestTime(selected, duration);
    const double end = std::min(start + longestStretch, duration);
    const std::vector<SXCurvePoint> periods = findCommonPeriods(findRepetitions(envelope, start, end, frameRate));
    if (periods.empty())
        return {};

    double beat = foldBeat(chooseFamily(periods).getBeat() / frameRate, longestBeat);
    beat = refineBeat(selected, beat);
    if (const double chosenBeat = chooseBeat(getFirstStretch(selected, longestStretch), beat); chosenBeat != beat)
        beat = refineBeat(selected, chosenBeat);
    beat *= frameRate;
    return SXDetectedTempo{static_cast<float>(60 * frameRate / beat),
                           findPhase(envelope, beat, selected.front()->getTime(), frameRate)};
}

double getCoherence(std::span<const ZKRef<SXRawNoteSeparation>> onsets, const std::function<double(double)>& getPlace) {
    std::complex<double> sum;
    double weight = 0;
    for (const ZKRef<SXRawNoteSeparation>& onset : onsets) {
        const double strength = std::min(onset->getStrength(), greatestStrength);
        sum += std::polar(strength, 2 * std::numbers::pi * getPlace(onset->getTime()));
        weight += strength;
    }
    return weight > 0 ? std::abs(sum) / weight : 0;
}
