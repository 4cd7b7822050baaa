#include "Common/Model/Detection/SXVoicing.h"

#include "Common/Model/Detection/SXPeriodTracking.h"
#include "Common/Model/Signal/SXSmoothing.h"

#include <algorithm>
#include <limits>

namespace {

constexpr float voicedEvidence = 0.75f;
constexpr float extendingEvidence = 0.7f;
constexpr float greatestPitchDrift = 30; // cents, within which a voiced stretch grows

/// A frame at which voicing begins or ends, and how clearly the stretch before it was voiced, or unvoiced when
/// negative.
struct VoicingChange {
    int32_t frame;
    float value;
};

class VoicingDecision {
public:
    VoicingDecision(std::span<const float> evidence, std::span<const float> pitches, double frameRate)
        : _evidence(evidence), _pitches(pitches), _end(static_cast<int32_t>(evidence.size())),
          _shortest(static_cast<int32_t>(0.03 * frameRate)),
          _weakest(static_cast<float>(0.1 * frameRate / SXParameters::frameRate)) {}

    void findChanges() {
        float sum = 0;
        for (int32_t i = 0; i < _end; ++i) {
            const float excess = getEvidence(i) - voicedEvidence;
            if (i > 0 && (excess > 0) != (getEvidence(i - 1) > voicedEvidence)) {
                changes.push_back({i, sum});
                sum = 0;
            }
            sum += excess;
            total += excess;
        }
    }

    /// Takes out the boundaries of stretches that are too short or too undecided to count.
    void removeWeakStretches() {
        constexpr int32_t none = std::numeric_limits<int32_t>::max();
        int32_t firstPassedOver = none;
        for (int32_t i = 0; i < getCount();) {
            if (!isWeak(i)) {
                ++i;
                continue;
            }
            const bool hasNext = i + 1 < getCount();
            const int32_t length = getFrame(i) - getFrame(i - 1);
            const int32_t nextLength = getFrame(i + 1) - getFrame(i);
            const bool isNextWeak = hasNext ? isWeak(i + 1) : nextLength < _shortest;
            if (isNextWeak && nextLength < length) { // the next one is the worse one
                firstPassedOver = std::min(firstPassedOver, i);
                ++i;
                continue;
            }
            if (i > 0 && hasNext)
                changes[static_cast<size_t>(i + 1)].value += changes[static_cast<size_t>(i - 1)].value;
            const int32_t firstRemoved = std::max(i - 1, 0);
            remove(firstRemoved, i);
            i = std::min(firstPassedOver, firstRemoved);
            firstPassedOver = none;
        }
    }

    /// Lets voiced stretches grow while the pitch stays where it was.
    void extendVoicedStretches() {
        for (int32_t i = 0; i < getCount();)
            i = changes[static_cast<size_t>(i)].value > 0 ? extendForward(i) : extendBackward(i);
    }

    template <class Function>
    void forEachUnvoicedFrame(Function&& call) const {
        if (changes.empty()) {
            for (int32_t i = 0; total < 0 && i < _end; ++i)
                call(i);
            return;
        }
        for (int32_t change = 0; change < getCount(); ++change)
            if (changes[static_cast<size_t>(change)].value < 0)
                for (int32_t i = getFrame(change - 1); i < getFrame(change); ++i)
                    call(i);
        if (changes.back().value > 0)
            for (int32_t i = changes.back().frame; i < _end; ++i)
                call(i);
    }

    std::vector<VoicingChange> changes;
    float total = 0;

private:
    float getEvidence(int32_t frame) const { return _evidence[static_cast<size_t>(frame)]; }
    float getPitch(int32_t frame) const { return _pitches[static_cast<size_t>(frame)]; }
    int32_t getCount() const { return static_cast<int32_t>(changes.size()); }
    int32_t getFrame(int32_t change) const {
        return change < 0 ? 0 : change >= getCount() ? _end : changes[static_cast<size_t>(change)].frame;
    }

    bool isWeak(int32_t change) const {
        return std::fabs(changes[static_cast<size_t>(change)].value) < _weakest ||
               getFrame(change) - getFrame(change - 1) < _shortest;
    }

    void remove(int32_t first, int32_t last) {
        changes.erase(changes.begin() + first, changes.begin() + std::min(last + 1, getCount()));
    }

    // Both answer the change to look at next. A stretch that is used up goes with its two boundaries.

    int32_t extendForward(int32_t change) {
        int32_t& frame = changes[static_cast<size_t>(change)].frame;
        const float pitch = getPitch(frame > 2 ? frame - 2 : frame);
        const int32_t next = getFrame(change + 1);
        while (frame < next && belongsToVoice(frame, pitch))
            ++frame;
        if (next - frame >= _shortest / 2)
            return change + 1;
        remove(change, change + 1);
        return change;
    }

    int32_t extendBackward(int32_t change) {
        int32_t& frame = changes[static_cast<size_t>(change)].frame;
        const float pitch = getPitch(frame - 1);
        const int32_t previous = getFrame(change - 1);
        while (frame > previous && belongsToVoice(frame - 1, pitch))
            --frame;
        if (frame - previous >= _shortest / 2)
            return change + 1;
        const int32_t firstRemoved = std::max(change - 1, 0);
        remove(firstRemoved, change);
        return firstRemoved;
    }

    bool belongsToVoice(int32_t frame, float pitch) const {
        return getEvidence(frame) > extendingEvidence && std::fabs(getPitch(frame) - pitch) < greatestPitchDrift;
    }

    std::span<const float> _evidence;
    std::span<const float> _pitches;
    int32_t _end;
    int32_t _shortest;
    float _weakest;
};

/// High where the sound is periodic and its pitch holds still.
std::vector<float> collectEvidence(std::span<const float> qualities, std::span<const float> pitches,
                                   std::span<const int32_t> frameFlags, double frameRate) {
    constexpr float silentQuality = 0.3f;
    const auto greatestStep = static_cast<float>(SXGreatestPitchRate * 1000 / frameRate); // cents a frame
    const auto scale = static_cast<float>(frameRate / SXParameters::frameRate);
    std::vector<float> evidence(qualities.size());
    for (size_t i = 0; i < evidence.size(); ++i) {
        const float step = i > 0 ? std::min(std::fabs(pitches[i] - pitches[i - 1]), greatestStep) : 0;
        const float steadiness = std::max(1 - step * 0.01f * scale, 0.0f);
        evidence[i] = std::sqrt(steadiness * (frameFlags[i] || i == 0 ? std::fabs(qualities[i]) : silentQuality));
    }
    smoothExponentialWidth(evidence, 5 * scale, SXEdgeMode::Constant);
    return evidence;
}

} // namespace

std::vector<float> decideVoicing(std::span<float> qualities, std::span<const float> pitches,
                                 std::span<const int32_t> frameFlags, int32_t first, int32_t end, double frameRate) {
    const auto start = static_cast<size_t>(first);
    const auto count = static_cast<size_t>(end - first);
    const std::span<float> changed = qualities.subspan(start, count);
    const std::span<const float> changedPitches = pitches.subspan(start, count);
    std::vector<float> evidence = collectEvidence(changed, changedPitches, frameFlags.subspan(start, count), frameRate);

    VoicingDecision decision(evidence, changedPitches, frameRate);
    decision.findChanges();
    decision.removeWeakStretches();
    decision.extendVoicedStretches();
    for (float& quality : changed)
        quality = std::fabs(quality);
    decision.forEachUnvoicedFrame([changed](int32_t frame) { changed[static_cast<size_t>(frame)] *= -1; });
    return evidence;
}
