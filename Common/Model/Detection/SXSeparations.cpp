/*
 * Turns the onset strengths of a low and a high band into separations, measures the levels around
 * each one, and joins those of the two bands that belong together. bandSeparations returns those
 * of the low band first and then those of the high band, so they need sortByTime before
 * mergeBandSeparations, which looks only at neighbours. separationFeatures has to run before
 * merging too, since the choice of which one survives rests on its measures. Filtering, measuring
 * and merging change the curves and separations in place.
 */
#include "Common/Model/Detection/SXSeparations.h"

#include "Common/Model/Signal/SXFilters.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>

namespace {

using Measure = SXRawNoteSeparation::Measure;

constexpr double shortestRise = 0.007; // seconds
constexpr double slowestRise = 7;      // Hz

/// Takes away what changes more slowly than the frequency.
void removeSlowPart(std::span<float> curve, std::span<const float> reference, double frequency, double frameRate) {
    // The slow part is complete before the first subtraction, so curve and reference may be the
    // same memory. The reference must be at least as long as the curve.
    std::vector<float> slow(reference.size());
    filterShelving(reference, {.high = slow}, -40, frequency, 0.8, frameRate);
    for (size_t i = 0; i < curve.size(); ++i)
        curve[i] -= slow[i];
}

/// A separation for each positive stretch of the strengths, at the strongest onset in it.
void addRises(SXSeparations& separations, const SXBandOnsets& band, SXSeparationKind kind, double frameRate) {
    const std::vector<float>& strengths = band.strengths;
    // Truncated to whole frames: at 1000 frames per second this is 7, so a stretch of 7 frames is
    // dropped and one of 8 is kept.
    const auto shortest = static_cast<size_t>(shortestRise * frameRate);
    // Moves forward only, through all stretches, so the onsets must be ordered by position. Those
    // before a stretch are passed over by the check against its start.
    auto onset = band.onsets.begin();
    size_t start = 0;
    for (size_t end = 1; end < strengths.size(); ++end) {
        if (strengths[end - 1] <= 0 && strengths[end] > 0)
            start = end;
        // A stretch counts only once it has ended, so one that is still positive at the end of the
        // curve gives no separation.
        if (!(strengths[end - 1] > 0 && strengths[end] <= 0) || end - start <= shortest)
            continue;

        const auto highest = std::max_element(strengths.begin() + static_cast<ptrdiff_t>(start),
                                              strengths.begin() + static_cast<ptrdiff_t>(end));
        // The time of the highest frame stands only if no onset with a positive value lies in the
        // stretch. The strength comes from the curve in either case.
        double time = static_cast<double>(highest - strengths.begin()) / frameRate;
        double strongest = 0;
        for (; onset != band.onsets.end() && onset->position <= static_cast<double>(end) / frameRate; ++onset) {
            if (onset->position > static_cast<double>(start) / frameRate && onset->value > strongest) {
                strongest = onset->value;
                time = onset->position;
            }
        }
        separations.emplace_back(SXRawNoteSeparation::create(time, *highest, kind));
    }
}

/// A curve of levels that follows itself by halves, and how high it gets.
struct FollowedLevel {
    explicit FollowedLevel(float first) : value(first) {}

    // Older levels lose half their weight with each frame: from 0, three levels of 1 give 0.5,
    // 0.75 and 0.875.
    void follow(float level) { value = (value + level) / 2; }

    float value;
    float highest = 0;
};

// Compares a short window before the separation with one after it, and follows both bands further
// to find their peaks. There must be at least one frame of low levels, and as many high ones.
void measureSeparation(SXRawNoteSeparation* separation, std::span<const float> lowLevels,
                       std::span<const float> highLevels, double frameRate) {
    const auto shortWindow = std::max<int64_t>(static_cast<int64_t>(0.01 * frameRate), 1);
    const auto longWindow = std::max<int64_t>(static_cast<int64_t>(0.03 * frameRate), 1);
    const auto last = static_cast<int64_t>(lowLevels.size()) - 1;
    // The frame after the one that holds the time: 1.234 s at 100 frames per second gives 124.
    const int64_t frame = std::clamp<int64_t>(static_cast<int64_t>(separation->getTime() * frameRate) + 1, 0, last);
    const auto getLow = [&](int64_t i) { return lowLevels[static_cast<size_t>(i)]; };
    const auto getHigh = [&](int64_t i) { return highLevels[static_cast<size_t>(i)]; };

    const int64_t first = std::max<int64_t>(frame - shortWindow, 0);
    FollowedLevel low(getLow(first));
    FollowedLevel high(getHigh(first));
    float lowBefore = 0, highBefore = 0, lowAfter = 0, highAfter = 0;
    // This run also settles the followed levels before peaks are taken. Near the beginning it has
    // fewer frames, but the sums are still divided by the full width, so the absent ones count as
    // 0.
    for (int64_t i = first; i < frame; ++i) {
        lowBefore += getLow(i);
        highBefore += getHigh(i);
        low.follow(getLow(i));
        high.follow(getHigh(i));
    }
    for (int64_t i = frame; i < std::min(frame + longWindow, last); ++i) {
        low.follow(getLow(i));
        high.follow(getHigh(i));
        low.highest = std::max(low.highest, low.value);
        high.highest = std::max(high.highest, high.value);
        if (i < frame + shortWindow) {
            lowAfter += getLow(i);
            highAfter += getHigh(i);
        }
    }

    const auto width = static_cast<float>(shortWindow);
    const float level = frame < 1 ? getLow(frame) : (getLow(frame - 1) + getLow(frame)) / 2;
    SXRawNoteSeparation::Measures& measures = separation->getMeasures();
    measures[Measure::SecondLevel] = level;
    // The smaller of the two levels is the base, so a dip right at the separation adds to the
    // rise: 0.5 before, 0.3 at it and 0.8 after give 0.5, not 0.3.
    measures[Measure::LevelRise] = lowAfter / width - std::min(lowBefore / width, level);
    measures[Measure::HighBandRise] = (highAfter - highBefore) / width;
    measures[Measure::PeakLevel] = low.highest;
    measures[Measure::PeakHighBand] = high.highest;
}

/// Whether the bands found the same event; a high band that comes first is less far ahead.
bool areOneEvent(const SXRawNoteSeparation* a, const SXRawNoteSeparation* b) {
    constexpr double lowToHighGap = 0.025;
    constexpr double highToLowGap = 0.01;
    const double gap = b->getTime() - a->getTime();
    return (a->getKindFlags() == SXLowBandSeparation && b->getKindFlags() == SXHighBandSeparation &&
            gap < lowToHighGap) ||
           (a->getKindFlags() == SXHighBandSeparation && b->getKindFlags() == SXLowBandSeparation &&
            gap < highToLowGap);
}

float getMergeScore(SXRawNoteSeparation* separation) {
    const SXRawNoteSeparation::Measures& measures = separation->getMeasures();
    // Each 1 that the level at the separation is higher halves the score, so a rise out of quiet
    // wins over an equal one out of loud sound.
    return std::exp2(1 - measures[Measure::SecondLevel]) * measures[Measure::LevelRise] * separation->getStrength();
}

/// Lets one of the two take over what the other one has. Answers whether it is the later one.
bool merge(SXRawNoteSeparation* earlier, SXRawNoteSeparation* later) {
    // Decided before anything is changed; equal scores keep the later one.
    const bool keepsLater = !(getMergeScore(earlier) > getMergeScore(later));
    SXRawNoteSeparation* kept = keepsLater ? later : earlier;
    const SXRawNoteSeparation* other = keepsLater ? earlier : later;
    // The kept one retains its own time, so the earlier start in the high band is recorded as its
    // boundary.
    if (keepsLater && earlier->getKindFlags() == SXHighBandSeparation) {
        kept->setBoundaryTime(earlier->getTime());
        kept->getMeasures()[Measure::SecondStrength] = earlier->getStrength();
    }
    kept->setStrength(std::max(kept->getStrength(), other->getStrength()));
    for (size_t i = Measure::SecondLevel; i <= Measure::PeakHighBand; ++i)
        kept->getMeasures()[i] = std::max(kept->getMeasures()[i], other->getMeasures()[i]);
    kept->setKindFlags(kept->getKindFlags() | other->getKindFlags());
    return keepsLater;
}

} // namespace

SXSeparations getSeparationsOfList(ZKList* list) {
    SXSeparations separations;
    for (SXRawNoteSeparation* separation : ZKEach<SXRawNoteSeparation>(list))
        separations.emplace_back(separation);
    return separations;
}

ZKRef<ZKList> makeListOfSeparations(const SXSeparations& separations) {
    ZKRef<ZKList> list = ZKNew<ZKList>();
    for (const ZKRef<SXRawNoteSeparation>& separation : separations)
        list->addObject(separation);
    return list;
}

void sortByTime(SXSeparations& separations) {
    // Stable, so at equal times a low band separation stays ahead of a high band one if it was
    // added first.
    std::stable_sort(separations.begin(), separations.end(),
                     [](const auto& a, const auto& b) { return a->getTime() < b->getTime(); });
}

size_t insertByTime(SXSeparations& separations, SXRawNoteSeparation* separation) {
    // Needs separations already sorted by time. One with an equal time goes behind those present,
    // and indices from there on shift by one.
    const auto place = std::upper_bound(separations.begin(), separations.end(), separation->getTime(),
                                        [](double time, const auto& candidate) { return time < candidate->getTime(); });
    return static_cast<size_t>(separations.emplace(place, separation) - separations.begin());
}

SXSeparations bandSeparations(SXBandOnsets& lowBand, SXBandOnsets& highBand, double lowestPitch, double frameRate) {
    // A pitch of 80 Hz gives 24 Hz; below 50 Hz it stays at 15 and above 100 Hz at 30.
    const double corner = std::clamp(0.3 * lowestPitch, 15.0, 30.0);
    removeSlowPart(lowBand.strengths, lowBand.strengths, corner, frameRate);
    removeSlowPart(highBand.strengths, highBand.strengths, corner, frameRate);
    // Taken before either band changes again, so that both lose the same slow curve and the weaker
    // band falls below zero more easily where the other dominates. Both bands must have the same
    // length.
    std::vector<float> highest(lowBand.strengths.size());
    for (size_t i = 0; i < highest.size(); ++i)
        highest[i] = std::max(lowBand.strengths[i], highBand.strengths[i]);
    removeSlowPart(lowBand.strengths, highest, slowestRise, frameRate);
    removeSlowPart(highBand.strengths, highest, slowestRise, frameRate);

    SXSeparations separations;
    addRises(separations, lowBand, SXLowBandSeparation, frameRate);
    addRises(separations, highBand, SXHighBandSeparation, frameRate);
    return separations;
}

float getReferenceStrength(const SXSeparations& separations) {
    if (separations.empty())
        return 1;
    std::vector<float> strengths(separations.size());
    std::transform(separations.begin(), separations.end(), strengths.begin(),
                   [](const auto& separation) { return separation->getStrength(); });
    // Always a valid index, as the product is less than the size: 40 strengths give index 38, with
    // one place above it, and 10 give 9, the greatest.
    const auto place = strengths.begin() + static_cast<ptrdiff_t>(static_cast<double>(strengths.size()) * 0.95);
    std::nth_element(strengths.begin(), place, strengths.end());
    return *place;
}

void separationFeatures(const SXSeparations& separations, std::span<const float> lowLevels,
                        std::span<const float> highLevels, double frameRate) {
    for (const ZKRef<SXRawNoteSeparation>& separation : separations)
        measureSeparation(separation, lowLevels, highLevels, frameRate);
}

void mergeBandSeparations(SXSeparations& separations) {
    SXSeparations merged;
    for (size_t i = 0; i < separations.size(); ++i) {
        // Plain pointers suffice here, because the original list holds its references until it is
        // replaced at the end.
        SXRawNoteSeparation* later = separations[i];
        SXRawNoteSeparation* earlier = merged.empty() ? nullptr : merged.back().get();
        const SXRawNoteSeparation* next = i + 1 < separations.size() ? separations[i + 1].get() : nullptr;
        // One that is nearer to its next neighbour in the other band belongs there.
        const bool belongsToNext = earlier && next && next->getKindFlags() != later->getKindFlags() &&
                                   next->getTime() - later->getTime() < later->getTime() - earlier->getTime();
        // With high at 1.000 s, low at 1.008 s and high at 1.010 s, the low one is kept apart from
        // the first and joins the third in the next round.
        if (!earlier || !areOneEvent(earlier, later) || belongsToNext)
            merged.emplace_back(later);
        else if (merge(earlier, later))
            merged.back() = later;
    }
    separations = std::move(merged);
}
