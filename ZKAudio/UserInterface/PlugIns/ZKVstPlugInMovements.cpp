#include "ZKAudio/UserInterface/PlugIns/ZKVstPlugInMovements.h"

#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"

#include <cmath>

void ZKVstPlugInMovements::learnValues(ZKAudioVSTPlugIn* plugIn) {
    _parameters.resize(static_cast<size_t>(plugIn->getParameterCount()));
    for (int32_t index = 0; index < plugIn->getParameterCount(); ++index) {
        plugIn->takeMovementOfParameter(index);
        learnValue(plugIn, index);
    }
}

void ZKVstPlugInMovements::learnValue(ZKAudioVSTPlugIn* plugIn, int32_t index) {
    if (const auto place = static_cast<size_t>(index); place < _parameters.size()) {
        _parameters[place].value = plugIn->getParameterValue(index);
        _parameters[place].doubtfulLooks = _parameters[place].looksAlone = 0;
    }
}

// Of a hand that is near the wheel isn't seen, and some knobs need many of its notches. But a meter that has moved for
// long is where it was when it comes to rest.
bool ZKVstPlugInMovements::hasReturned(const Parameter& parameter) {
    constexpr int32_t manyLooks = 10;
    return parameter.doubtfulLooks >= manyLooks && std::abs(parameter.value - parameter.formerValue) < 0.01f;
}

// What moves on and on while no hand is there does so by itself. What comes to rest was set: a preset may take its time
// to load.
std::vector<ZKAudioProcessorEdits::Value> ZKVstPlugInMovements::take(ZKAudioVSTPlugIn* plugIn, Hand hand,
                                                                     std::optional<double> now) {
    constexpr int32_t looksUntilRestless = 3;
    constexpr double shortestRest = 0.5; // seconds
    std::vector<ZKAudioProcessorEdits::Value> formerValues;
    for (size_t place = 0; place < _parameters.size(); ++place) {
        const auto index = static_cast<int32_t>(place);
        Parameter& parameter = _parameters[place];
        const auto movement = plugIn->takeMovementOfParameter(index);
        const bool isReported = movement != ZKAudioVSTPlugIn::Movement::None;
        const float value = isReported ? plugIn->getParameterValue(index) : parameter.value;
        const bool hasMoved = value != parameter.value;
        if (hasMoved && parameter.doubtfulLooks == 0)
            parameter.formerValue = parameter.value;
        parameter.value = value;
        const bool isTouched = movement == ZKAudioVSTPlugIn::Movement::Touched || hand == Hand::AtWork ||
                               (hand == Hand::JustAtWork && !parameter.isRestless);
        const bool hasComeToRest =
            !hasMoved && parameter.doubtfulLooks > 0 && (!now || *now - parameter.lastMovement > shortestRest);
        const bool isSet =
            hasMoved ? isTouched || (!now && !parameter.isRestless) : hasComeToRest && !hasReturned(parameter);
        if (isSet)
            formerValues.push_back({index, parameter.formerValue});
        if (isSet || hasComeToRest) {
            parameter.doubtfulLooks = parameter.looksAlone = 0;
        } else if (hasMoved && now && !parameter.isRestless) {
            parameter.lastMovement = *now;
            ++parameter.doubtfulLooks;
            parameter.isRestless = hand == Hand::Away && ++parameter.looksAlone >= looksUntilRestless;
            if (parameter.isRestless)
                parameter.doubtfulLooks = 0;
        }
    }
    return formerValues;
}
