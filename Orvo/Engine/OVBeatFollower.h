#pragma once

#include <optional>

/// Keeps phrases on the beats of a host that changes its tempo. A host tells its tempo once a buffer, so that a change
/// within a buffer comes too late; what is played then goes a little faster or slower until it has caught up.
class OVBeatFollower {
public:
    /// How fast the next buffer is to be played, beside the host's tempo. The host stands at that beat, or at none when
    /// its transport does not run, and goes on by so many beats.
    double findFactor(std::optional<double> hostBeat, double beatCount) noexcept;

private:
    std::optional<double> _beat; ///< to which the phrases have come
};
