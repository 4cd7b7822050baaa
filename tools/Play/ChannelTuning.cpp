/*
 * Registered parameters come in two steps: one pair of controllers selects a parameter by 14 bits,
 * then data entry sets it. The selection stays until it is replaced, so the order of the messages
 * matters.
 */
#include "tools/Play/ChannelTuning.h"

void ChannelTuning::takeController(int32_t controller, int32_t value) {
    enum Controller : uint8_t {
        DataEntry = 6,
        DataEntryLow = 38,
        OtherParameterLow = 98,
        OtherParameterHigh = 99,
        ParameterLow = 100,
        ParameterHigh = 101
    };
    switch (controller) {
    case ParameterLow: _parameter = (_parameter & 0x3F80) | value; break;
    case ParameterHigh: _parameter = value << 7 | (_parameter & 0x7F); break;
    case OtherParameterLow:
    case OtherParameterHigh: _parameter = NoParameter; break; // one that only its maker knows
    // For the fine tuning this clears the low seven bits, so DataEntryLow has to come after it. 64
    // alone gives 8192, the middle.
    case DataEntry:
        if (_parameter == WheelRange)
            _wheelRange = value;
        else if (_parameter == Fine)
            _fine = value << 7;
        else if (_parameter == Coarse)
            _coarse = value;
        break;
    case DataEntryLow:
        if (_parameter == Fine)
            _fine = (_fine & 0x3F80) | value;
        break;
    }
}
