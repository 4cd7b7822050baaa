#include "ZKAudio/UserInterface/PlugIns/ZKVstPlugInMovements.h"

#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"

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
        _parameters[place].doubtfulLooks = 0;
    }
}

// What moves on and on while no hand is there does so by itself. What comes to rest was set: a preset may take its time
// to load. Of a hand that is near the wheel isn't seen, which nobody turns for long.
std::vector<ZKAudioProcessorEdits::Value> ZKVstPlugInMovements::take(ZKAudioVSTPlugIn* plugIn, Hand hand,
                                                                     std::optional<double> now) {
    const int32_t looksUntilRestless = hand == Hand::Near ? 40 : 3;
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
        const bool isTouched = movement == ZKAudioVSTPlugIn::Movement::Touched || hand == Hand::AtWork;
        const bool isSet = hasMoved
                               ? isTouched || (!now && !parameter.isRestless)
                               : parameter.doubtfulLooks > 0 && (!now || *now - parameter.lastMovement > shortestRest);
        if (isSet) {
            formerValues.push_back({index, parameter.formerValue});
            parameter.doubtfulLooks = 0;
        } else if (hasMoved && now && !parameter.isRestless) {
            parameter.lastMovement = *now;
            parameter.isRestless = ++parameter.doubtfulLooks >= looksUntilRestless;
            if (parameter.isRestless)
                parameter.doubtfulLooks = 0;
        }
    }
    return formerValues;
}
