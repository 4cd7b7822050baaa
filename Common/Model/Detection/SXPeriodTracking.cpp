/*
 * Follows the period of a sound from frame to frame, beginning with a rough pitch somewhere in a
 * range and going first to its end, then back to its start. The range is resampled once, and in
 * each frame a short window is compared with itself at lags near the last period. The period found
 * becomes the starting point for the next frame, so the order of the frames matters. Regions are
 * tracked one after the other and hand on their mean pitch, which fills a later region where no
 * period is found.
 */
#include "Common/Model/Detection/SXPeriodTracking.h"

#include "Common/Model/Detection/SXPeriodicity.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int32_t pointsPerPeriod = 346;
constexpr float unvoicedQuality = SXParameters::leastPitchWeight;
constexpr float qualityOfConstantSound = 0.3333f;

/// Tells when a search that began with a rough pitch has settled on a period: when it finds the same one again, or
/// turns round.
class LockIn {
public:
    enum State { Searching, Settled, Failed };

    // The first step is the lag itself, as there is none before it, so one call can't settle
    // anything. Lags of 340, 345, 345 settle at the third call. A change of direction counts from
    // the fifth call on, since early steps may still swing; after eight calls without success the
    // search fails.
    State next(int32_t lag) {
        ++_count;
        const int32_t step = lag - _lag;
        const bool isSettled = (_count > 1 && step == 0) || (_count > 4 && step * _step < 0);
        _step = step;
        _lag = lag;
        if (isSettled)
            return Settled;
        return _count >= 8 ? Failed : Searching;
    }

private:
    int32_t _count = 0;
    int32_t _lag = 0;
    int32_t _step = 0;
};

class PeriodTracker {
public:
    PeriodTracker(const SXMonoSound& sound, const SXPitchCurves& curves, const SXPeriodTrackingRange& range,
                  SXPeriodTrackingOptions options, double frameRate)
        : _sound(sound), _curves(curves), _options(options), _hop(sound.sampleRate / frameRate) {
        const auto frameCount = static_cast<int32_t>(curves.periods.size());
        // Each limit is clamped to the one before it, so first, start and end frame stay in order
        // even when the range lies outside the sound.
        firstFrame = std::clamp(ZKTruncate<int32_t>(range.start * frameRate), 0, frameCount);
        endFrame = std::clamp(ZKTruncate<int32_t>(range.end * frameRate), firstFrame, frameCount);
        _startFrame = std::clamp(ZKTruncate<int32_t>(range.pitchTime * frameRate), firstFrame, endFrame);
        _firstSample = std::clamp(ZKTruncate<int32_t>(range.start * sound.sampleRate), 0, sound.getSampleCount());
        _endSample =
            std::clamp(ZKTruncate<int32_t>(range.end * sound.sampleRate), _firstSample, sound.getSampleCount());
        // With a halved pitch twice the period is tracked and half of it written: at 44100 Hz a
        // pitch of 441 Hz is followed at 200 samples and comes out as 100.
        _factor = options.halvesPitch ? 0.5f : 1;
        _period = static_cast<float>(sound.sampleRate / (range.pitch * _factor));
        // The factor by which the period may change from one frame to the next: at 200 frames a
        // second, 20 cents a millisecond are 100 cents a frame, or about 1.06.
        _greatestChange = static_cast<float>(std::exp2(SXGreatestPitchRate * 1000 / frameRate / 1200));
    }

    /// Answers the mean period, or 0 when none was found.
    double track() {
        // This sets the step and the points, on which the search in each frame depends.
        makePoints();
        // The way back begins at the first frame that was written: what a search passed over is tracked then.
        int32_t firstWritten = _startFrame;
        float periodThere = _period;
        bool hasWritten = false;
        for (int32_t frame = _startFrame; frame < endFrame && _lockInState != LockIn::Failed; ++frame) {
            trackFrame(frame);
            // Remembers the frame and period at which writing began, since the way forward goes on
            // to change the period.
            if (isWriting() && !std::exchange(hasWritten, true)) {
                firstWritten = frame;
                periodThere = _period;
            }
        }
        // Without this the way back would begin with the period from the end of the range.
        _period = periodThere;
        for (int32_t frame = firstWritten - 1; frame >= firstFrame && _lockInState != LockIn::Failed; --frame)
            trackFrame(frame);
        // A mean weighted by quality, so that unsure frames hardly count. Written qualities are
        // above 0, so a sum of 0 means that no frame was written.
        return _qualitySum > 0 ? _factor * _periodSum / _qualitySum : 0;
    }

    int32_t firstFrame;
    int32_t endFrame;

private:
    bool isWriting() const { return !_options.locksIn || _lockInState == LockIn::Settled; }

    // The step follows from the first period and stays the same for the whole range: 1000 samples
    // give a step of 3, 100 samples a step of 1/3.
    void makePoints() {
        _step = getResamplingStep(_period / pointsPerPeriod);
        _points.resize(static_cast<size_t>((_endSample - _firstSample) / _step));
        const auto first = static_cast<size_t>(_firstSample);
        resampleBlock(_sound.samples.subspan(first, static_cast<size_t>(_endSample - _firstSample)), _points, _step);
        if (_options.comb)
            combPoints(static_cast<size_t>(_period / _step + 0.5));
    }

    // Adds a quarter of the points one period before and after to half of each point. What repeats
    // itself keeps its level, other things grow weaker. The copy is needed because points already
    // changed would otherwise be added again.
    void combPoints(size_t distance) {
        const std::vector<float> plain = _points;
        for (size_t i = 0; i < plain.size(); ++i) {
            _points[i] = plain[i] / 2;
            if (i >= distance)
                _points[i] += plain[i - distance] / 4;
            if (i + distance < plain.size())
                _points[i] += plain[i + distance] / 4;
        }
    }

    void trackFrame(int32_t frame) {
        // The quality can fall below 0 when the sound doesn't repeat itself. The floor keeps the
        // sum of the weights positive.
        const float quality = std::max(findPeriod(frame), 0.0001f);
        if (!isWriting())
            _lockInState = _lockIn.next(_lastLag);
        // Asked again because the call above may just have settled the search; that frame is
        // written already.
        if (!isWriting())
            return;
        const auto index = static_cast<size_t>(frame);
        _curves.periods[index] = _factor * _period;
        _curves.qualities[index] = quality;
        _qualitySum += quality;
        _periodSum += static_cast<double>(quality) * _period;
    }

    /// Looks for the period near the last one, and answers how periodic the sound is.
    float findPeriod(int32_t frame) {
        // Before it settles, the search may move by 6 percent a frame to make up for a rough
        // pitch; after that the greatest pitch rate holds.
        const float limit = isWriting() ? _greatestChange : 1.06f;
        const auto toLag = [this](float period) { return ZKTruncate<int32_t>(period / _step + 0.5); };
        const int32_t shortest = std::max(toLag(_period / limit), 1);
        const int32_t range = toLag(_period * limit) - shortest;
        // Gives the lock-in a lag even when the search below is left out.
        _lastLag = shortest;

        const auto pointCount = static_cast<int32_t>(_points.size());
        // Three periods leave two to compare once the window is shifted by one. Near the ends of
        // the range the window is moved inwards, not shortened; a range that is too short for it
        // leaves the period as it was.
        const int32_t window = std::min(std::max(3 * shortest, 2), pointCount);
        const int32_t centre = ZKTruncate<int32_t>((frame * _hop - _firstSample) / _step);
        const int32_t start = std::clamp(centre - window / 2, 0, pointCount - window);
        if (window <= 2 * shortest)
            return qualityOfConstantSound;
        const std::span<const float> points =
            std::span(_points).subspan(static_cast<size_t>(start), static_cast<size_t>(window));
        const float deviation = getMeanDeviation(points);
        // The quality is divided by the deviation, so silence must not get there.
        return deviation > 0.0001f ? searchLag(points, deviation, shortest, range) : qualityOfConstantSound;
    }

    /// Goes back and forth in steps that become half as long each time.
    float searchLag(std::span<const float> points, float deviation, int32_t shortest, int32_t range) {
        const auto window = static_cast<int32_t>(points.size());
        const auto getQuality = [=](int32_t lag) {
            const int32_t count = window - lag;
            const float difference = sumAbsoluteDifferences(points.data(), points.data() + lag, count);
            // An exact repetition gives 1. If each point meets its opposite, the mean difference
            // is twice the deviation and the quality is 0.
            return 1 - difference / static_cast<float>(2 * count) / deviation;
        };
        int32_t best = shortest;
        float quality = getQuality(best);
        int32_t direction = 1;
        // Both ends of the range are tried first. With 100 and a range of 12, if 112 is better the
        // search turns back to 106, then goes on around the best lag in steps of 3, 2 and 1.
        int32_t lag = shortest + range;
        while (lag > 0 && 2 * lag < window) {
            _lastLag = lag;
            const float candidate = getQuality(lag);
            if (candidate > quality) {
                quality = candidate;
                best = lag;
                direction = -direction;
            }
            if (range < 2) {
                // The period changes just here, when the steps have become 1. A search that ends
                // because the lag is too long for the window keeps the old period.
                _period = static_cast<float>(best * _step);
                return quality;
            }
            range = (range + 1) / 2;
            lag = best + direction * range;
        }
        _lastLag = lag;
        return quality;
    }

    SXMonoSound _sound;
    SXPitchCurves _curves;
    SXPeriodTrackingOptions _options;
    double _hop;
    float _factor;
    float _greatestChange;
    // In samples, and twice what is written when the pitch is halved.
    float _period;
    int32_t _startFrame;
    int32_t _firstSample;
    int32_t _endSample;

    double _step = 1; // samples a point
    std::vector<float> _points;
    LockIn _lockIn;
    LockIn::State _lockInState = LockIn::Searching;
    // In points: the lag tried last, which need not be the best one.
    int32_t _lastLag = 0;
    double _qualitySum = 0;
    double _periodSum = 0;
};

} // namespace

bool trackPeriod(const SXMonoSound& sound, const SXPitchCurves& curves, const SXPeriodTrackingRange& range,
                 SXPeriodTrackingOptions options, float& lastPitch, double frameRate) {
    PeriodTracker tracker(sound, curves, range, options, frameRate);
    // The tracker is made even without a pitch, because its frame limits are needed for filling
    // the range below.
    const double period = range.pitch > 0 ? tracker.track() : 0;
    if (period > 0) {
        lastPitch = static_cast<float>(sound.sampleRate / period);
        return true;
    }
    const auto first = static_cast<size_t>(tracker.firstFrame);
    const auto count = static_cast<size_t>(tracker.endFrame - tracker.firstFrame);
    std::fill_n(curves.periods.begin() + tracker.firstFrame, count, static_cast<float>(sound.sampleRate / lastPitch));
    // This quality is still positive, unlike the one that is written when there are no regions at
    // all.
    std::fill_n(curves.qualities.subspan(first).begin(), count, unvoicedQuality);
    return false;
}

void trackRegionPeriods(const SXMonoSound& sound, const SXPitchCurves& curves, const SXDetectionRegions& regions,
                        float mainPitch, double frameRate, const SXDetectionProgress& progress) {
    if (regions.empty()) {
        std::fill(curves.periods.begin(), curves.periods.end(), static_cast<float>(sound.sampleRate / mainPitch));
        std::fill(curves.qualities.begin(), curves.qualities.end(), -unvoicedQuality);
        return;
    }
    // Until a region has a period of its own, the main pitch stands in.
    float lastPitch = mainPitch;
    for (size_t i = 0; i < regions.size(); ++i) {
        const SXDetectionRegion& region = regions[i];
        trackPeriod(sound, curves, {region.outerStart, region.outerEnd, region.pitchTime, region.pitch}, {}, lastPitch,
                    frameRate);
        progress(static_cast<float>(i + 1) / static_cast<float>(regions.size()));
    }

    const auto count = static_cast<double>(curves.periods.size());
    // The first and last region are taken as the outermost ones, so the regions must be in order
    // of time. The limits keep both indices valid when a region reaches beyond the curve, which
    // needs at least one frame.
    const auto first = static_cast<ptrdiff_t>(std::min(regions.front().outerStart * frameRate, count - 1));
    const auto end = static_cast<ptrdiff_t>(std::clamp(regions.back().outerEnd * frameRate, 1.0, count));
    std::fill_n(curves.periods.begin(), first, curves.periods[static_cast<size_t>(first)]);
    std::fill(curves.periods.begin() + end, curves.periods.end(), curves.periods[static_cast<size_t>(end - 1)]);
}

// The pitches must have room for as many values as there are periods, and no period may be 0.
void computePitches(std::span<const float> periods, std::span<float> pitches, double sampleRate) {
    for (size_t i = 0; i < periods.size(); ++i)
        pitches[i] = SXParameters::getCentsForFrequency(sampleRate / periods[i]);
}
