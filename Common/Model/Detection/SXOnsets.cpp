/*
 * Measures frame by frame where a sound rises, and shapes curves of such frames. The sound is
 * split into two bands part by part, each sample gets the ratio of the level ahead to the level
 * behind, and the ratios are averaged into frames, with an onset near each positive peak that is
 * followed by a fall. Frames must be measured in ascending order, since each band carries its last
 * strength and slope along. The remaining functions turn region pitches into filter corners,
 * filter a curve with them and compare two bands.
 */
#include "Common/Model/Detection/SXOnsets.h"

#include "Common/Model/Signal/SXFilters.h"

#include <algorithm>

namespace {

constexpr double halfLife = 0.0025; // seconds, of what the ear keeps of a sound
constexpr float greatestStrength = 4;
constexpr float smallestLevel = 0.0001f;

/// For each sample the level of what follows, relative to the level of what came before.
void compareAheadAndBehind(const SXMonoSound& band, float floor, std::vector<float>& ratios) {
    // The level is a decaying sum, not a mean. At 44100 Hz it halves in 110 samples, and a steady
    // amplitude adds up to about 160 times itself, so a floor of 0.8 stands for an amplitude of
    // 0.005.
    const auto decay = static_cast<float>(std::exp2(-1 / (halfLife * band.sampleRate)));
    ratios.resize(band.samples.size());
    float level = floor;
    // Runs backwards to store the level ahead, which the second loop divides by the level behind.
    // Silence gives exactly 1, since both levels rest on the floor.
    for (size_t i = ratios.size(); i-- > 0;)
        ratios[i] = level = std::max(floor, level * decay + std::fabs(band.samples[i]));
    level = floor;
    for (size_t i = 0; i < ratios.size(); ++i) {
        level = std::max(floor, level * decay + std::fabs(band.samples[i]));
        ratios[i] /= level;
    }
}

/// Measures the frames of one band, one after the other.
class OnsetCurve {
public:
    /// Levels below the floor count as the floor.
    OnsetCurve(float floor, int32_t frameCount) : _floor(floor) {
        result.strengths.resize(static_cast<size_t>(frameCount));
        result.levels.resize(static_cast<size_t>(frameCount));
    }

    /// Takes a part of the band that begins with the sample `first`.
    void setPart(const SXMonoSound& part, int64_t first) {
        // This is a view, so the caller must keep the samples in place until the next part is set.
        // The last strength and slope stay, so a peak at the border between parts is still found.
        _part = part;
        _first = first;
        compareAheadAndBehind(part, _floor, _ratios);
    }

    /// The frame lies between two samples; an onset is looked for from an earlier one on.
    void measure(int32_t frame, int64_t start, int64_t end, int64_t searchStart, double hop) {
        double ratioSum = 0;
        double energy = 0;
        for (auto i = static_cast<size_t>(start - _first); i < static_cast<size_t>(end - _first); ++i) {
            const float sample = _part.samples[i];
            ratioSum += _ratios[i];
            energy += sample * sample;
        }
        // About 0 for a steady sound. The cap applies to the stored curve alone; the comparison
        // below uses the full strength, so peaks above 4 are found too.
        const double strength = ratioSum / hop - 1;
        result.strengths[static_cast<size_t>(frame)] = std::min(static_cast<float>(strength), greatestStrength);
        result.levels[static_cast<size_t>(frame)] = static_cast<float>(std::sqrt(energy / hop));

        // A peak shows one frame late, when the strength falls after a rise. The search therefore
        // includes the frame before, and the sample with the highest ratio gives the time.
        if (_previous > 0 && _slope >= 0 && strength < _previous) {
            const auto highest =
                std::max_element(_ratios.begin() + (searchStart - _first), _ratios.begin() + (end - _first));
            const auto sample = static_cast<double>(_first + (highest - _ratios.begin()));
            result.onsets.push_back({sample / _part.sampleRate, *highest - 1});
        }
        _slope = strength - _previous;
        _previous = strength;
    }

    /// The frames from this one on have no samples.
    void repeatLast(int32_t frame) {
        for (std::vector<float>* curve : {&result.strengths, &result.levels})
            std::fill(curve->begin() + frame, curve->end(), frame > 0 ? (*curve)[static_cast<size_t>(frame) - 1] : 0);
    }

    SXBandOnsets result;

private:
    float _floor;
    SXMonoSound _part{};
    int64_t _first = 0;
    std::vector<float> _ratios;
    double _previous = 0;
    double _slope = -1;
};

/// One filter of the curve between two points, and how it joins the pieces beside it.
struct CurvePiece {
    int32_t start;
    int32_t end;
    int32_t fadeIn; // frames
    int32_t fadeOut;
    double frequency;
};

std::vector<CurvePiece> makePieces(std::span<const SXCurvePoint> points, int32_t frameCount, double frameRate) {
    const auto width = static_cast<int32_t>(0.02 * frameRate);
    const auto count = static_cast<int32_t>(points.size());
    const auto getFrame = [&](int32_t point) {
        if (point >= count)
            return frameCount;
        const double time = points[static_cast<size_t>(point)].position;
        return std::min(static_cast<int32_t>(time * frameRate + 0.5), frameCount);
    };
    // Neighbours overlap around their common boundary, by no more than half the shorter of them.
    const auto getMargin = [&](int32_t point) {
        if (point <= 0 || point >= count)
            return 0;
        const int32_t before = getFrame(point) - getFrame(point - 1);
        const int32_t after = getFrame(point + 1) - getFrame(point);
        return std::min({width, before / 2, after / 2});
    };
    std::vector<CurvePiece> pieces;
    for (int32_t i = 0; i < count; ++i) {
        const int32_t left = getMargin(i);
        const int32_t right = getMargin(i + 1);
        // The first piece has nobody to fade in from.
        const int32_t start = i == 0 ? 0 : getFrame(i) - left;
        // Two pieces share twice the margin. With a boundary at frame 100 and a margin of 8 the
        // first ends at 108 and the next starts at 92, so both fade over 16 frames and their
        // weights add up to 1.
        pieces.push_back({start, std::min(getFrame(i + 1) + right, frameCount), 2 * left, 2 * right,
                          points[static_cast<size_t>(i)].value});
    }
    return pieces;
}

} // namespace

SXOnsetBands computeOnsetCurves(const SXMonoSound& sound, double corner, int32_t frameCount, double frameRate,
                                const SXDetectionProgress& progress) {
    constexpr int32_t framesPerPart = 4096;
    constexpr double memory = 0.1; // seconds, after which neither filter nor levels know how a part began
    const double hop = sound.sampleRate / frameRate;
    const auto margin = static_cast<int64_t>(memory * sound.sampleRate);
    // Frames are centred on multiples of the hop: at 44100 Hz and 441 frames a second frame 0 ends
    // at sample 50 and frame 1 at 150. Negative frames end at 0.
    const auto getEnd = [=](int32_t frame) {
        return std::max<int64_t>(static_cast<int64_t>(frame * hop) + static_cast<int64_t>(hop / 2), 0);
    };

    OnsetCurve low(0.8f, frameCount);
    OnsetCurve high(0.03f, frameCount);
    std::vector<float> lowBand, highBand;
    for (int32_t frame = 0; frame < frameCount; ++frame) {
        const int64_t end = getEnd(frame);
        if (end > sound.getSampleCount()) {
            low.repeatLast(frame);
            high.repeatLast(frame);
            break;
        }
        if (frame % framesPerPart == 0) {
            progress(static_cast<float>(frame) / static_cast<float>(frameCount));
            // Goes back two frames, as far as the search for an onset reaches, and then 0.1 s
            // more, which is 40 half-lives of the level. The margin at the end does the same for
            // the level ahead.
            const int64_t first = std::max<int64_t>(getEnd(frame - 2) - margin, 0);
            const int64_t partEnd =
                std::min<int64_t>(getEnd(frame + framesPerPart - 1) + margin, sound.getSampleCount());
            const auto part = sound.samples.subspan(static_cast<size_t>(first), static_cast<size_t>(partEnd - first));
            lowBand.resize(part.size());
            highBand.resize(part.size());
            // The outputs cross: what the filter writes as `low` becomes the high band, and the
            // other way round.
            filterShelving(part, {.low = highBand, .high = lowBand}, -18, corner, 0.8, sound.sampleRate);
            low.setPart({lowBand, sound.sampleRate}, first);
            high.setPart({highBand, sound.sampleRate}, first);
        }
        const int64_t start = frame > 0 ? getEnd(frame - 1) : 0;
        low.measure(frame, start, end, getEnd(frame - 2), hop);
        high.measure(frame, start, end, getEnd(frame - 2), hop);
    }
    return {std::move(low.result), std::move(high.result)};
}

std::vector<SXCurvePoint> regionPitchPoints(const SXDetectionRegions& regions) {
    constexpr double lowest = 16;
    constexpr double highest = 100;
    std::vector<SXCurvePoint> points;
    double last = -100;
    for (size_t i = 0; i < regions.size(); ++i) {
        const double frequency = std::clamp<double>(regions[i].pitch, lowest, highest);
        // Compared with the last point kept, so a slow drift adds a point once it reaches 1.
        // Pitches of 200 and 300 both clamp to 100 and share a point.
        if (std::fabs(frequency - last) < 1)
            continue;
        points.push_back({i > 0 ? (regions[i - 1].end + regions[i].start) / 2 : 0, frequency});
        last = frequency;
    }
    if (points.empty()) // the quickest sounds are those without a pitch
        points.push_back({0, highest});
    return points;
}

void filterCurveByPoints(std::span<const SXCurvePoint> points, std::span<float> curve, double frameRate, float floor) {
    // Pieces overlap, so each has to read the unfiltered curve while the results add up. Without
    // points the curve would become zero, or the floor if that is higher.
    const std::vector<float> original(curve.begin(), curve.end());
    std::vector<float> filtered;
    std::fill(curve.begin(), curve.end(), 0.0f);
    for (const CurvePiece& piece : makePieces(points, static_cast<int32_t>(curve.size()), frameRate)) {
        const int32_t length = piece.end - piece.start;
        if (length <= 0)
            continue;
        filtered.assign(original.begin() + piece.start, original.begin() + piece.end);
        filterShelving(filtered, {.high = filtered}, -30, piece.frequency, 0.8, frameRate);
        for (int32_t i = 0; i < length; ++i) {
            float weight = i < piece.fadeIn ? static_cast<float>(i) / static_cast<float>(piece.fadeIn) : 1;
            const int32_t untilEnd = length - i;
            if (untilEnd <= piece.fadeOut)
                weight = std::min(weight, static_cast<float>(untilEnd) / static_cast<float>(piece.fadeOut));
            curve[static_cast<size_t>(piece.start + i)] += filtered[static_cast<size_t>(i)] * weight;
        }
    }
    for (float& value : curve)
        value = std::max(value, floor);
}

SXBandBalance logRatioCurve(std::span<const float> highBand, std::span<const float> levels, float threshold,
                            double frameRate) {
    double highSum = 0;
    double levelSum = 0;
    for (size_t i = 0; i < levels.size(); ++i) {
        if (levels[i] > threshold) {
            highSum += highBand[i];
            levelSum += levels[i];
        }
    }
    const auto ratio = static_cast<float>(highSum > 0 && levelSum > 0 ? levelSum / highSum : 1);
    // Makes 0 the usual share and 1 a high band equal to the whole level. With a ratio of 4, a
    // high band of 0.5 at a level of 1 gives log(2) / log(4) = 0.5. The logarithm of 1 is 0, hence
    // the separate case.
    const float scale = ratio == 1 ? 1 : 1 / std::log(ratio);
    SXBandBalance balance = {std::vector<float>(levels.size()), ratio};
    for (size_t i = 0; i < levels.size(); ++i)
        balance.curve[i] =
            std::log(std::max(highBand[i] * ratio, smallestLevel) / std::max(levels[i], smallestLevel)) * scale;
    // The width is the same in seconds at different frame rates: 2 frames at 441.
    smoothCosine(balance.curve, 2 * frameRate / SXParameters::frameRate, SXEdgeMode::PointReflection);
    return balance;
}
