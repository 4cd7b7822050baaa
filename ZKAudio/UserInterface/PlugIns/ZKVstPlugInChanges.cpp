#include "ZKAudio/UserInterface/PlugIns/ZKVstPlugInChanges.h"

#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <cmath>

namespace {

// All in seconds. Nobody is quicker with his next change than an effect with its answer.
constexpr double longestAnswer = 0.25;
constexpr double shortestRest = 0.5;
constexpr double longestStop = 0.2; // of what moves on and on

constexpr int32_t looksUntilRestless = 3;

} // namespace

void ZKVstPlugInChanges::watchParameters(ZKAudioVSTPlugIn* plugIn, double now) {
    _parameters.resize(static_cast<size_t>(plugIn->getParameterCount()));
    expectAnswer(now); // it has set itself up
}

void ZKVstPlugInChanges::expectAnswer(double now) {
    _endOfAnswer = now + longestAnswer;
    _changeOfDisplay.reset();
    _state.reset();
}

ZKVstPlugInChanges::Former ZKVstPlugInChanges::take(ZKAudioVSTPlugIn* plugIn, Hand hand, double now, bool mustKnowNow) {
    const bool isAnswering = isAnswerExpected(now);
    Former former{takeValues(plugIn, hand, now, mustKnowNow), nullptr};
    if (plugIn->takeChangeOfDisplay() && !isAnswering)
        _changeOfDisplay = _changeOfDisplay.value_or(now);
    if (!former.values.empty()) {
        const auto state = std::exchange(_state, std::nullopt);
        if (std::exchange(_changeOfDisplay, std::nullopt))
            former.state = state.value_or(nullptr); // a preset may hold more than values
        return former;
    }
    const bool isMoving =
        std::ranges::any_of(_parameters, &Parameter::isInDoubt) || (hand == Hand::AtWork && !mustKnowNow);
    const bool isResting = mustKnowNow || now - _changeOfDisplay.value_or(now) > shortestRest;
    if (!isAnswering && !isMoving && (!_state || (_changeOfDisplay && isResting)))
        former.state = takeState(plugIn);
    return former;
}

std::vector<ZKAudioProcessorEdits::Value> ZKVstPlugInChanges::takeValues(ZKAudioVSTPlugIn* plugIn, Hand hand,
                                                                         double now, bool mustKnowNow) {
    using Movement = ZKAudioVSTPlugIn::Movement;
    std::vector<ZKAudioProcessorEdits::Value> formerValues;
    for (size_t place = 0; place < _parameters.size(); ++place) {
        const auto index = static_cast<int32_t>(place);
        Parameter& parameter = _parameters[place];
        const Movement movement = plugIn->takeMovementOfParameter(index);
        const Hand mover = movement == Movement::Touched ? Hand::AtWork : hand;
        if (isAnswerExpected(now) && (movement == Movement::None || mover != Hand::AtWork)) {
            parameter.settle(plugIn->getParameterValue(index));
            continue;
        }
        const float value = movement == Movement::None ? parameter.getValue() : plugIn->getParameterValue(index);
        const bool isMovedByHand = value != parameter.getValue() && parameter.move(value, mover, now);
        if (!isMovedByHand && !parameter.rest(now, mustKnowNow))
            continue;
        formerValues.push_back({index, parameter.getFormerValue()});
        parameter.settle(value);
    }
    return formerValues;
}

// What has changed, though no parameter has, is something else that the user has set there, such as a sound that was
// loaded. Of an effect that moves by itself nobody knows whose change it is.
ZKRef<ZKData> ZKVstPlugInChanges::takeState(ZKAudioVSTPlugIn* plugIn) {
    const ZKRef<ZKData> present = plugIn->getStateWithoutSwitching();
    const ZKRef<ZKData> former = std::exchange(_state, present).value_or(nullptr);
    const bool isTold = std::exchange(_changeOfDisplay, std::nullopt).has_value();
    const bool isSame = !former || !present || std::ranges::equal(ZKLockedBytes(former), ZKLockedBytes(present));
    return isTold && !isSame && std::ranges::none_of(_parameters, &Parameter::isRestless) ? former : nullptr;
}

// -- One parameter

void ZKVstPlugInChanges::Parameter::settle(float value) {
    _value = value;
    _doubtfulLooks = _looksAlone = 0;
}

// What moves on and on while no hand is there does so by itself.
bool ZKVstPlugInChanges::Parameter::move(float value, Hand hand, double now) {
    if (!isInDoubt())
        _formerValue = _value;
    _value = value;
    if (hand == Hand::AtWork || _isRestless)
        return hand == Hand::AtWork;
    if (hand == Hand::JustAtWork)
        return true;
    _lastMovement = now;
    ++_doubtfulLooks;
    _isRestless = hand == Hand::Away && ++_looksAlone >= looksUntilRestless;
    if (_isRestless)
        settle(value);
    return false;
}

// A meter that has moved for long is where it was when it comes to rest.
bool ZKVstPlugInChanges::Parameter::rest(double now, bool mustKnowNow) {
    constexpr int32_t manyLooks = 10;
    const double stop = _doubtfulLooks < looksUntilRestless ? 0 : longestStop;
    if (!isInDoubt() || now - _lastMovement < (mustKnowNow ? stop : shortestRest))
        return false;
    const bool hasReturned = _doubtfulLooks >= manyLooks && std::abs(_value - _formerValue) < 0.01f;
    settle(_value);
    return !hasReturned;
}
