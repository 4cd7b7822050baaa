/*
 * Replays the song once, in the constructor, and keeps a snapshot of gains and pitch after each
 * message for the channel; the two look-ups then only search these snapshots. Controllers carries
 * the running state between messages and leaves the controllers it does not know to ChannelTuning.
 * The binary searches need the snapshots in order of time, so the song has to give its messages in
 * that order.
 */
#include "tools/Play/ChannelMix.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "tools/Play/ChannelTuning.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

/// The controllers of a channel as the song has set them last.
class Controllers {
public:
    void take(const HostSong::Message& message) {
        const auto [status, data1, data2] = message.bytes;
        if (status == HostSong::reset)
            *this = {};
        else if ((status & 0xF0) == ZKMidiEvent::PitchBend)
            _wheel = data2 << 7 | data1;
        else if ((status & 0xF0) == ZKMidiEvent::ControlChange)
            takeController(data1, data2);
    }

    // Volume and expression are multiplied and squared: volume 100 with full expression gives a
    // gain of 1, volume 50 a quarter. Pan 0 would come to -64/63, hence the clamp. A wheel at
    // 0x3000 is halfway up: with a range of 2 that is one semitone, or 1/12 octave.
    ChannelMix::Moment makeMoment(double seconds) const {
        constexpr float usualVolume = 100;
        const float gain = std::pow(_volume / usualVolume * _expression / 127, 2.0f);
        const float pan = std::clamp((_pan - 64) / 63, -1.0f, 1.0f);
        const double wheel = (_wheel - middle) / double{middle} * _tuning.getWheelRange();
        return {seconds, OVGainRamp::Gains::create(gain, pan), (wheel + _tuning.getFineSemitones()) / 12};
    }

private:
    static constexpr int32_t middle = 0x2000;

    void takeController(uint8_t controller, uint8_t value) {
        enum Controller : uint8_t { Volume = 7, Pan = 10, Expression = 11, ResetAllControllers = 121 };
        switch (controller) {
        case Volume: _volume = value; break;
        case Pan: _pan = value; break;
        case Expression: _expression = value; break;
        // Volume, pan and tuning outlast this one; HostSong::reset in take() puts them back as
        // well.
        case ResetAllControllers:
            _expression = 127;
            _wheel = middle;
            break;
        default: _tuning.takeController(controller, value);
        }
    }

    float _volume = 100;
    float _expression = 127;
    float _pan = 64;
    int32_t _wheel = middle;
    ChannelTuning _tuning;
};

} // namespace

ChannelMix::ChannelMix(const HostSong& song, int32_t channel) {
    Controllers controllers;
    // Keeps the list from being empty, which getMoment() relies on when it dereferences.
    _moments.push_back(controllers.makeMoment(0));
    for (const HostSong::Message& message : song.getMessages())
        if (message.bytes[0] == HostSong::reset || (message.bytes[0] & 0xF) == channel) {
            controllers.take(message);
            _moments.push_back(controllers.makeMoment(song.getSecondsAt(message.quarterNote)));
        }
}

const ChannelMix::Moment& ChannelMix::getMoment(double seconds) const {
    const auto next = std::ranges::upper_bound(_moments, seconds, {}, &Moment::seconds);
    // Of several moments at the same time the last one counts. A time before the first moment gets
    // the first.
    return next == _moments.begin() ? *next : *(next - 1);
}

double ChannelMix::findNextBend(double seconds) const {
    const double octaves = getMoment(seconds).octaves;
    auto next = std::ranges::upper_bound(_moments, seconds, {}, &Moment::seconds);
    // Notes and volume changes add moments too, with the pitch unchanged; they are no bends.
    while (next != _moments.end() && next->octaves == octaves)
        ++next;
    return next == _moments.end() ? std::numeric_limits<double>::infinity() : next->seconds;
}
