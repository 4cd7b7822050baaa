#pragma once

#include <optional>

/// Where a host is when a buffer begins.
struct OVHostTime {
    std::optional<double> beat; ///< while its transport runs
    double tempo = 0;
    bool isFollowed = false; ///< whether the instrument has that tempo
};

/// Keeps a phrase on the beats of a host that changes its tempo. A host tells its tempo once a buffer, so that a change
/// within a buffer comes too late; what is played then goes a little faster or slower until it has caught up. What
/// begins later was never late, and has a follower of its own.
class OVBeatFollower {
public:
    /// Before each buffer, in which the phrase goes on by so many beats. The host stands at that beat, or at none when
    /// its transport does not run.
    void follow(std::optional<double> hostBeat, double beatCount) noexcept;
    /// In its place while the phrase has a tempo of its own. The host goes on by so many beats more than the phrase, or
    /// its transport does not run. Where that jumps to is no matter.
    void stray(std::optional<double> lead) noexcept;
    /// How fast this buffer is to be played, beside the host's tempo.
    double getFactor() const noexcept { return _factor; }
    /// By how many beats the phrase has to jump before this buffer: it has strayed, and follows again.
    double getJump() const noexcept { return _jump; }

private:
    std::optional<double> _beat; ///< to which the phrase has come
    double _factor = 1;
    double _jump = 0;
    std::optional<double> _lead; ///< of the host, in all, since the phrase has strayed
};
