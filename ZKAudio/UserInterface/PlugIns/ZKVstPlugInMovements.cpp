#include "ZKAudio/UserInterface/PlugIns/ZKVstPlugInMovements.h"

#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"

#include <algorithm>
#include <cmath>

void ZKVstPlugInMovements::learnValues(ZKAudioVSTPlugIn* plugIn) {
    _parameters.resize(static_cast<size_t>(plugIn->getParameterCount()));
    for (int32_t index = 0; index < plugIn->getParameterCount(); ++index) {
        plugIn->takeMovementOfParameter(index);
        learnValue(plugIn, index);
    }
}

void ZKVstPlugInMovements::learnValue(ZKAudioVSTPlugIn* plugIn, int32_t index) {
    if (const auto place = static_cast<size_t>(index); place < _parameters.size())
        _parameters[place].settle(plugIn->getParameterValue(index));
}

bool ZKVstPlugInMovements::isRestless() const {
    return std::ranges::any_of(_parameters, [](const Parameter& parameter) { return parameter.isRestless(); });
}

std::vector<ZKAudioProcessorEdits::Value> ZKVstPlugInMovements::take(ZKAudioVSTPlugIn* plugIn, Hand hand,
                                                                     std::optional<double> now) {
    std::vector<ZKAudioProcessorEdits::Value> formerValues;
    for (size_t place = 0; place < _parameters.size(); ++place) {
        using Movement = ZKAudioVSTPlugIn::Movement;
        const auto index = static_cast<int32_t>(place);
        Parameter& parameter = _parameters[place];
        const Movement movement = plugIn->takeMovementOfParameter(index);
        const float value = movement == Movement::None ? parameter.getValue() : plugIn->getParameterValue(index);
        const Hand seenHand = movement == Movement::Touched ? Hand::AtWork : hand;
        if (value == parameter.getValue() ? !parameter.rest(now) : !parameter.move(value, seenHand, now))
            continue;
        formerValues.push_back({index, parameter.getFormerValue()});
        parameter.settle(value);
    }
    return formerValues;
}

// -- One parameter

void ZKVstPlugInMovements::Parameter::settle(float value) {
    _value = value;
    _doubtfulLooks = _looksAlone = 0;
}

// What moves on and on while no hand is there does so by itself.
bool ZKVstPlugInMovements::Parameter::move(float value, Hand hand, std::optional<double> now) {
    constexpr int32_t looksUntilRestless = 3;
    if (_doubtfulLooks == 0)
        _formerValue = _value;
    _value = value;
    if (hand == Hand::AtWork)
        return true;
    if (_isRestless)
        return false;
    if (hand == Hand::JustAtWork || !now)
        return true;
    _lastMovement = *now;
    ++_doubtfulLooks;
    _isRestless = hand == Hand::Away && ++_looksAlone >= looksUntilRestless;
    if (_isRestless)
        settle(value);
    return false;
}

// What comes to rest was set: a preset may take its time to load, and of a hand that is near the wheel isn't seen, of
// which some knobs need many notches. But a meter that has moved for long is where it was when it comes to rest.
bool ZKVstPlugInMovements::Parameter::rest(std::optional<double> now) {
    constexpr double shortestRest = 0.5; // seconds
    constexpr int32_t manyLooks = 10;
    if (_doubtfulLooks == 0 || (now && *now - _lastMovement <= shortestRest))
        return false;
    const bool hasReturned = _doubtfulLooks >= manyLooks && std::abs(_value - _formerValue) < 0.01f;
    settle(_value);
    return !hasReturned;
}
