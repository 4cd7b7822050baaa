#pragma once

#include "Host/HostSong.h"
#include "Orvo/Engine/OVGainRamp.h"

/// How a song mixes one of its MIDI channels: by its volume, expression, panorama, pitch wheel and fine tuning,
/// which may move all the time.
class ChannelMix {
public:
    struct Moment {
        double seconds = 0;
        OVGainRamp::Gains gains;
        double octaves = 0; ///< of the pitch wheel and the fine tuning
    };

    ChannelMix(const HostSong& song, int32_t channel);
    const Moment& getMoment(double seconds) const;
    /// In seconds: where the pitch moves next after that moment. Infinite after its last movement.
    double findNextBend(double seconds) const;

private:
    std::vector<Moment> _moments;
};
