#pragma once

#include <cstdint>

/// What a MIDI channel has set of its registered parameters, all of which concern its pitch.
class ChannelTuning {
public:
    /// Other controllers change nothing.
    void takeController(int32_t controller, int32_t value);

    int32_t getWheelRange() const { return _wheelRange; } ///< semitones, up and down
    int32_t getSemitones() const { return _coarse - 64; }
    /// Beside the semitones: from one down to just under one up.
    double getFineSemitones() const { return _fine / double{middle} - 1; }

private:
    enum Parameter : int32_t { WheelRange = 0, Fine = 1, Coarse = 2, NoParameter = 0x3FFF };
    static constexpr int32_t middle = 0x2000;

    int32_t _parameter = NoParameter;
    int32_t _wheelRange = 2;
    int32_t _fine = middle;
    int32_t _coarse = 64;
};
