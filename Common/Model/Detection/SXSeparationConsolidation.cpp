/*
 * Brings separations and regions into agreement, in place. Regions mark the separation they begin
 * with by their kind, and where a tonal or noisy one has none, a new one may be made. Unmarked
 * ones inside noises are then dropped, noises and attacks just before a note are folded into the
 * note's separation, and the remaining noises are given a side. The steps share both lists, and
 * each relies on the kinds, starts and separations left by those before it.
 */
#include "Common/Model/Detection/SXSeparationConsolidation.h"

#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Detection/SXRegionBounds.h"
#include "Common/Model/Detection/SXSeparations.h"

#include <algorithm>

namespace {

using Measure = SXRawNoteSeparation::Measure;

constexpr double reach = 0.07;       // seconds, within which events belong together
constexpr double tonalAttack = 0.05; // seconds, by which a note begins before its pitch is heard
constexpr int32_t regionKinds = SXTonalRegionSeparation | SXLoudRegionSeparation | SXNoisyRegionSeparation;

void addKind(SXRawNoteSeparation* separation, SXSeparationKind kind) {
    separation->setKindFlags(separation->getKindFlags() | kind);
}

// Works on the caller's lists and levels without copying them, so they must outlive it. The levels
// must not be empty, and the pitch weights need at least as many frames, since getFrame() limits
// places by the levels alone.
class Consolidation {
public:
    Consolidation(SXSeparations& separations, SXFoundRegions& regions, std::span<const float> pitchWeights,
                  std::span<const float> levels, float minStrength, double duration, double frameRate)
        : _separations(separations), _regions(regions), _pitchWeights(pitchWeights), _levels(levels),
          _minStrength(minStrength), _duration(duration), _frameRate(frameRate) {}

    void beginTonalRegions() {
        SXDetectionRegions& tonal = _regions.tonal;
        for (size_t i = 0; i < tonal.size();) {
            SXDetectionRegion& region = tonal[i];
            SXDetectionRegion* previous = i > 0 ? &tonal[i - 1] : nullptr;
            // A region without voice leaves its outer stretch to the one before it, or to the next
            // if it is the first, so that the outer bounds still meet.
            if (!hasVoice(region)) {
                if (previous)
                    previous->outerEnd = region.outerEnd;
                else if (tonal.size() > 1)
                    tonal[1].outerStart = region.outerStart;
                tonal.erase(tonal.begin() + static_cast<ptrdiff_t>(i));
                continue;
            }
            // If the voice goes on from the previous region without a break and no separation was
            // matched, the region stays without one.
            if (region.separation) {
                addKind(region.separation, SXTonalRegionSeparation);
            } else if (hasUnvoicedFrame(previous ? previous->end : 0, region.start)) {
                // A start at 2.00 gives 1.95, but with an outer start at 1.97 it gives 1.97, so
                // the note does not reach back beyond its bounds.
                const double time = std::max(region.start - tonalAttack, region.outerStart);
                beginRegion(region, time, SXTonalRegionSeparation);
                region.outerStart = time;
                if (previous)
                    previous->outerEnd = time;
            }
            ++i;
        }
    }

    void beginLoudRegions() {
        SXDetectionRegions& loud = _regions.loud;
        for (size_t i = 1; i < loud.size();) {
            // Joining comes before the test for voice, so voice anywhere in the joined stretch
            // removes all of it.
            if (loud[i].start - loud[i - 1].end < 0.03) {
                loud[i - 1].end = loud[i].end;
                loud.erase(loud.begin() + static_cast<ptrdiff_t>(i));
            } else {
                ++i;
            }
        }
        std::erase_if(loud, [this](const SXDetectionRegion& region) { return hasVoice(region); });
        matchRegionSeparations(mix({&_regions.tonal, &loud}), _separations, SXDetectionRegion::Loud, _minStrength,
                               _duration);
        for (SXDetectionRegion& region : loud) {
            if (!region.separation)
                continue;
            region.start = region.separation->getTime();
            addKind(region.separation, SXLoudRegionSeparation);
        }
    }

    /// What lies in a noise and begins no region of its own is a part of the noise.
    void beginNoisyRegions() {
        matchRegionSeparations(mix({&_regions.tonal, &_regions.noisy}), _separations, SXDetectionRegion::Noisy,
                               _minStrength, _duration);
        for (SXDetectionRegion& region : _regions.noisy) {
            if (region.separation) {
                region.start = region.separation->getTime();
                addKind(region.separation, SXNoisyRegionSeparation);
            } else {
                beginRegion(region, region.start, SXNoisyRegionSeparation);
            }
            const auto begin = std::find(_separations.begin(), _separations.end(), region.separation);
            if (begin == _separations.end())
                continue; // it went with the noise before
            // The list is in the order of time, so the noise's part of it ends at the first
            // separation after region.end. What carries a region kind stays, such as the beginning
            // of a note inside the noise.
            const auto first = begin + 1;
            const auto end = std::find_if(first, _separations.end(),
                                          [&](const auto& separation) { return separation->getTime() > region.end; });
            _separations.erase(
                std::remove_if(first, end,
                               [](const auto& separation) { return (separation->getKindFlags() & regionKinds) == 0; }),
                end);
        }
    }

    /// A consonant right before a vowel is the beginning of the same note.
    void joinNoisesToNotes() {
        // Mixed anew because the starts of noises have moved. The pointers serve the two later
        // steps as well, so no region may be added or erased from here on.
        _mixed = mix({&_regions.tonal, &_regions.noisy, &_regions.silent});
        for (size_t i = 1; i < _mixed.size(); ++i) {
            SXDetectionRegion& region = *_mixed[i];
            SXDetectionRegion& noise = *_mixed[i - 1];
            // Only the direct predecessor counts, so a silence in between prevents the join. With
            // the note's separation at 2.00, a noise from 1.95 is joined and one from 1.90 is not.
            if (region.kind != SXDetectionRegion::Tonal || !region.separation ||
                noise.kind != SXDetectionRegion::Noisy || region.separation->getTime() - reach >= noise.start)
                continue;
            SXRawNoteSeparation* separation = region.separation;
            separation->setBoundaryTime(noise.start);
            separation->getMeasures()[Measure::SecondStrength] = noise.separation ? noise.separation->getStrength() : 1;
            region.outerStart = std::min(region.outerStart, noise.start);
            // The note and the noise may have been matched with the same separation; erasing it
            // would take away the beginning of the note.
            if (noise.separation && noise.separation != separation) {
                std::erase(_separations, noise.separation);
                noise.separation = nullptr;
            }
            _joinedNoises.push_back(&noise);
        }
    }

    /// An attack shortly before a note's own separation is where the transition to it begins.
    void joinAttacksToNotes() {
        size_t next = 0;
        for (SXDetectionRegion* region : _mixed) {
            if (region->kind != SXDetectionRegion::Tonal || !region->separation)
                continue;
            SXRawNoteSeparation* separation = region->separation;
            const double time = separation->getTime();
            // A boundary that already lies more than 10 ms earlier, as it can after a joined
            // noise, is kept.
            if (time - 0.01 > separation->getBoundaryTime())
                continue;
            const size_t first = next;
            while (next < _separations.size() && _separations[next] != separation &&
                   _separations[next]->getTime() < time)
                ++next;
            const size_t attack = findAttack(first, next, time);
            if (attack == next)
                continue;
            separation->setBoundaryTime(_separations[attack]->getBoundaryTime());
            separation->getMeasures()[Measure::SecondStrength] = _separations[attack]->getStrength();
            // Whatever lies between the attack and the note's own separation goes too. What stood
            // at `next` then moves down to the place of the attack, where the following search
            // goes on.
            _separations.erase(_separations.begin() + static_cast<ptrdiff_t>(attack),
                               _separations.begin() + static_cast<ptrdiff_t>(next));
            next = attack;
        }
    }

    /// A noise belongs to the neighbour towards which the sound does not fall off.
    void findSidesOfNoises() {
        const auto isFree = [](const SXDetectionRegion* region) {
            return !region || region->kind == SXDetectionRegion::Silent || region->kind == SXDetectionRegion::Noisy;
        };
        for (size_t i = 0; i < _mixed.size(); ++i) {
            SXDetectionRegion* region = _mixed[i];
            // A joined noise is passed over because its separation may be the note's own, whose
            // side must not change.
            if (region->kind != SXDetectionRegion::Noisy || !region->separation ||
                std::find(_joinedNoises.begin(), _joinedNoises.end(), region) != _joinedNoises.end())
                continue;
            const SXDetectionRegion* before = i > 0 ? _mixed[i - 1] : nullptr;
            const SXDetectionRegion* after = i + 1 < _mixed.size() ? _mixed[i + 1] : nullptr;
            // The side is 0 between two free neighbours, 1 if only the one after is a note and -1
            // if only the one before is; between two notes the levels decide.
            int32_t side = isFree(before) ? isFree(after) ? 0 : 1 : -1;
            if (!isFree(before) && !isFree(after)) {
                const double length = region->end - region->start;
                // For a noise from 1.0 to 1.3 this compares the stretch up to about 1.1 with the
                // one from about 1.2. Lowest levels of 0.2 before and 0.4 after give 1; equal ones
                // give -1.
                const float levelBefore = findLowestLevel(before->end, region->start + 0.33 * length);
                const float levelAfter = findLowestLevel(region->start + 0.66 * length, after->start);
                side = levelBefore < levelAfter ? 1 : -1;
            }
            region->separation->setSide(side);
        }
    }

private:
    static std::vector<SXDetectionRegion*> mix(std::initializer_list<SXDetectionRegions*> lists) {
        std::vector<SXDetectionRegion*> mixed;
        for (SXDetectionRegions* regions : lists)
            for (SXDetectionRegion& region : *regions)
                mixed.push_back(&region);
        std::stable_sort(mixed.begin(), mixed.end(), [](auto* a, auto* b) { return a->start < b->start; });
        return mixed;
    }

    size_t getFrame(double time) const {
        // Times beyond either end of the sound are moved to the first or last frame.
        return std::min(static_cast<size_t>(std::max(time, 0.0) * _frameRate), _levels.size() - 1);
    }

    bool hasVoice(const SXDetectionRegion& region) const {
        const auto first = _pitchWeights.begin() + static_cast<ptrdiff_t>(getFrame(region.start));
        const auto end = _pitchWeights.begin() + static_cast<ptrdiff_t>(getFrame(region.end));
        // The end frame is not included, so a region within a single frame has no voice.
        return std::any_of(first, std::max(first, end),
                           [](float weight) { return weight > SXParameters::leastPitchWeight; });
    }

    bool hasUnvoicedFrame(double from, double to) const {
        // Here both end frames are included. A weight exactly at the limit counts neither as voice
        // nor as its absence.
        for (size_t frame = getFrame(from); frame <= getFrame(to); ++frame)
            if (_pitchWeights[frame] < SXParameters::leastPitchWeight)
                return true;
        return false;
    }

    float findLowestLevel(double from, double to) const {
        const auto first = _levels.begin() + static_cast<ptrdiff_t>(getFrame(from));
        const auto end = _levels.begin() + static_cast<ptrdiff_t>(getFrame(to));
        return *std::min_element(first, std::max(end, first + 1));
    }

    /// The near and strong one among some separations before a note's own. Their end when there is none.
    size_t findAttack(size_t first, size_t end, double time) const {
        size_t best = end;
        double bestScore = -1000;
        for (size_t place = first; place < end; ++place) {
            SXRawNoteSeparation* candidate = _separations[place];
            if (candidate->getTime() <= time - reach || candidate->getStrength() <= _minStrength)
                continue;
            const double nearness = 1 - (time - candidate->getTime()) / reach;
            // An attack 0.035 s before the note, with a rise of 0.5 and a strength of 0.6, scores
            // 0.5 * 0.5 * 0.6 = 0.15.
            const double score = nearness * candidate->getMeasures()[Measure::LevelRise] * candidate->getStrength();
            if (score > bestScore) {
                bestScore = score;
                best = place;
            }
        }
        return best;
    }

    void beginRegion(SXDetectionRegion& region, double time, SXSeparationKind kind) {
        // The measures of the new separation stay 0, so it scores 0 in a later match or as an
        // attack. Inserting it by time keeps the order that the searches rely on.
        region.separation = SXRawNoteSeparation::create(time, 1, kind);
        insertByTime(_separations, region.separation);
    }

    SXSeparations& _separations;
    SXFoundRegions& _regions;
    std::span<const float> _pitchWeights;
    std::span<const float> _levels;
    float _minStrength;
    double _duration;
    double _frameRate;

    std::vector<SXDetectionRegion*> _mixed; ///< tonal, noisy and silent ones in the order of time
    std::vector<SXDetectionRegion*> _joinedNoises;
};

} // namespace

// Tonal and loud beginnings must be marked before beginNoisyRegions() drops the unmarked
// separations, and joinNoisesToNotes() must run before the last two steps, which use its mixed
// list and, for the sides, its joined noises.
void consolidateSeparations(SXSeparations& separations, SXFoundRegions& regions, std::span<const float> pitchWeights,
                            std::span<const float> levels, float minStrength, double duration, double frameRate) {
    Consolidation consolidation(separations, regions, pitchWeights, levels, minStrength, duration, frameRate);
    consolidation.beginTonalRegions();
    consolidation.beginLoudRegions();
    consolidation.beginNoisyRegions();
    consolidation.joinNoisesToNotes();
    consolidation.joinAttacksToNotes();
    consolidation.findSidesOfNoises();
}

void limitBoundaryTimes(const SXSeparations& separations) {
    constexpr double shortestTransition = 0.0025; // seconds
    for (const ZKRef<SXRawNoteSeparation>& separation : separations) {
        // At a time of 1.0 the boundary is at most 0.9975, while one at 0.95 stays; close to the
        // beginning of the sound the limit is 0.
        const double latest = std::max(separation->getTime() - shortestTransition, 0.0);
        separation->setBoundaryTime(std::min(separation->getBoundaryTime(), latest));
    }
}
