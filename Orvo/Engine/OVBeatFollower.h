#pragma once

#include <optional>

/// Where a host is when a buffer begins.
struct OVHostTime {
    std::optional<double> beat; ///< while its transport runs
    double tempo = 0;
    bool isFollowed = false; ///< whether the instrument has that tempo
};

/// Keeps a phrase on the beats of its host. What began between two beats stays there; what began while the host stood
/// has begun on a beat.
///
/// A host tells its tempo once a buffer, so that a change within a buffer comes too late: what is played then goes a
/// little faster or slower until it has caught up. Where the host has stopped meanwhile or has jumped, the phrase goes
/// on, and only takes up the host's fraction of a beat again.
class OVBeatFollower {
public:
    /// Before each buffer, in which the phrase goes on by so many beats. The host stands at that beat, or at none when
    /// its transport does not run.
    void follow(std::optional<double> hostBeat, double beatCount) noexcept;
    /// In its place while the phrase has a tempo of its own. The host goes on by so many beats if it runs.
    void stray(std::optional<double> hostBeat, double beatCount, double hostBeatCount) noexcept;
    /// How fast this buffer is to be played, beside the host's tempo.
    double getFactor() const noexcept { return _factor; }
    /// By how many beats the phrase has to jump before this buffer.
    double getJump() const noexcept { return _jump; }

private:
    double findLag(double hostBeat) const noexcept;

    std::optional<double> _beat; ///< to which the phrase has come, but for whole ones
    double _lead = 0;            ///< of the host, in all, since the phrase has strayed
    double _factor = 1;
    double _jump = 0;
};
