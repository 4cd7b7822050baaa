#include "ZKAudio/UserInterface/PlugIns/ZKVstPlugInChanges.h"

#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <cmath>

namespace {

// All in seconds. Nobody is quicker with his next change than an effect with its answer.
constexpr double longestAnswer = 0.25;
constexpr double longestTelling = 0.5; // of one change
constexpr double shortestRest = 1.5;   // clocks change once a second
constexpr double longestWay = 10;      // of a preset that is faded in, or a knob that is turned
constexpr double longestStop = 0.2;    // of what moves on and on

bool isSame(ZKData* state, ZKData* other) {
    return state == other || !state || !other || std::ranges::equal(ZKLockedBytes(state), ZKLockedBytes(other));
}

} // namespace

void ZKVstPlugInChanges::watchParameters(ZKAudioVSTPlugIn* plugIn, double now) {
    _parameters.resize(static_cast<size_t>(plugIn->getParameterCount()));
    expectAnswer(now); // it has set itself up
}

void ZKVstPlugInChanges::expectAnswer(double now) {
    _endOfAnswer = now + longestAnswer;
    _hasLooked = false;
    forgetState();
}

void ZKVstPlugInChanges::forgetState() {
    _changeOfDisplay.reset();
    _state.reset();
}

ZKVstPlugInChanges::Former ZKVstPlugInChanges::take(ZKAudioVSTPlugIn* plugIn, Hand hand, double now, bool mustKnowNow,
                                                    bool isStepOpen) {
    const bool isAnswering = isAnswerExpected(now);
    if (std::exchange(_lastHand, hand) != Hand::AtWork && hand == Hand::AtWork)
        _isClicked = true;
    Former former = takeProgram(plugIn, hand, now);
    if (former.values.empty())
        former = takeValues(plugIn, hand, now, mustKnowNow, isStepOpen);
    _hasLooked = true;
    if (plugIn->takeChangeOfDisplay() && !isAnswering)
        _changeOfDisplay = _changeOfDisplay.value_or(now);
    if (!former.values.empty()) {
        addFormerState(former, now);
        return former;
    }
    const bool isMoving =
        std::ranges::any_of(_parameters, &Parameter::isInDoubt) || (hand == Hand::AtWork && !mustKnowNow);
    if (isAnswering || isMoving)
        return former;
    const bool isTold = _changeOfDisplay && (mustKnowNow || now - *_changeOfDisplay > longestTelling);
    if (!_state || isTold)
        lookAtState(plugIn);
    former.state = takeFormerState(now, mustKnowNow);
    return former;
}

// A preset may hold more than the values that have changed.
void ZKVstPlugInChanges::addFormerState(Former& former, double now) {
    _isClicked = false;
    if (former.isInHand && _state)
        former.older.state = takeFormerState(now, true);
    const auto state = std::exchange(_state, std::nullopt);
    if (std::exchange(_changeOfDisplay, std::nullopt) || state != _latestState)
        former.state = state.value_or(nullptr);
    if (former.state)
        former.older.values.clear(); // which it holds, too
}

// The values that were set in the former one stay there.
ZKVstPlugInChanges::Former ZKVstPlugInChanges::takeProgram(ZKAudioVSTPlugIn* plugIn, Hand hand, double now) {
    Former former;
    const int32_t formerProgram = std::exchange(_program, plugIn->getProgram());
    if (formerProgram == _program || _parameters.empty() || isAnswerExpected(now))
        return former;
    former.values.push_back({ZKAudioProcessorEdits::Value::program, static_cast<float>(formerProgram)});
    former.isInHand = true;
    for (size_t place = 0; place < _parameters.size(); ++place) {
        Parameter& parameter = _parameters[place];
        if (parameter.rest(now, true))
            former.older.values.push_back({static_cast<int32_t>(place), parameter.getFormerValue()});
        parameter.settle(parameter.getValue());
    }
    takeOtherValues(plugIn, former.values);
    _unrestOfProgram.note(now);
    if (hand != Hand::AtWork && _unrestOfProgram.isEndless(now))
        return {};
    _changeOfDisplay = now; // it may hold more than values
    return former;
}

namespace {

using Movement = ZKAudioVSTPlugIn::Movement;
using Hand = ZKVstPlugInChanges::Hand;

/// Who moves a parameter of which the effect tells this. None where it stands still, or where a meter goes on while the
/// pointer is away. What moves along belongs to a change that goes on, and without one to nobody, wherever the pointer
/// is.
std::optional<Hand> findMover(Movement movement, Hand pointer, bool isChanging) {
    if (movement == Movement::None)
        return std::nullopt;
    if (movement == Movement::Touched || (movement == Movement::Along && isChanging))
        return Hand::AtWork;
    if (movement != Movement::Reported && pointer == Hand::Away)
        return std::nullopt;
    return movement == Movement::Along ? Hand::Away : pointer;
}

} // namespace

ZKVstPlugInChanges::Former ZKVstPlugInChanges::takeValues(ZKAudioVSTPlugIn* plugIn, Hand pointer, double now,
                                                          bool mustKnowNow, bool isStepOpen) {
    Former former;
    std::vector<Movement> movements;
    for (size_t place = 0; place < _parameters.size(); ++place)
        movements.push_back(plugIn->takeMovementOfParameter(static_cast<int32_t>(place)));
    const bool isChanging = isStepOpen || std::ranges::count(movements, Movement::Touched) > 0;
    former.isAlong = isStepOpen;
    for (size_t place = 0; place < _parameters.size(); ++place) {
        const auto index = static_cast<int32_t>(place);
        Parameter& parameter = _parameters[place];
        const std::optional<Hand> mover = findMover(movements[place], pointer, isChanging);
        if (!mover && movements[place] != Movement::None && !parameter.isInDoubt())
            parameter.answer(plugIn->getParameterValue(index), now); // a meter goes on below the pointer
        const bool isInHand = mover == Hand::AtWork;
        if (!isInHand && (isAnswerExpected(now) || parameter.isAnswering(now))) {
            if (parameter.answer(plugIn->getParameterValue(index), now)) {
                plugIn->takeChangeOfDisplay();
                forgetState();
            }
            continue;
        }
        const float value = mover ? plugIn->getParameterValue(index) : parameter.getValue();
        const bool isMovedByHand = mover && value != parameter.getValue() && parameter.move(value, *mover, now);
        if (!isMovedByHand && !parameter.rest(now, mustKnowNow))
            continue;
        former.values.push_back({index, parameter.getFormerValue()});
        former.isComplete = former.isComplete && !isMovedByHand;
        former.isAlong = former.isAlong && isMovedByHand && movements[place] == Movement::Along;
        former.isInHand = former.isInHand || (isMovedByHand && isInHand);
        parameter.settle(value);
    }
    if (!former.values.empty())
        takeOtherValues(plugIn, former.values);
    return former;
}

// An effect may tell of one parameter alone, and move others along.
void ZKVstPlugInChanges::takeOtherValues(ZKAudioVSTPlugIn* plugIn, std::vector<ZKAudioProcessorEdits::Value>& values) {
    const std::vector<ZKAudioProcessorEdits::Value> taken = values; // by their indices
    for (size_t place = 0; place < _parameters.size(); ++place) {
        const auto index = static_cast<int32_t>(place);
        Parameter& parameter = _parameters[place];
        if (parameter.isInDoubt() || std::ranges::binary_search(taken, index, {}, &ZKAudioProcessorEdits::Value::index))
            continue;
        const float value = plugIn->getParameterValue(index);
        if (value != parameter.getValue())
            values.push_back({index, parameter.getValue()});
        parameter.settle(value);
    }
}

// What has changed, though no parameter has, is something else that the user has set there, such as a sound that was
// loaded.
void ZKVstPlugInChanges::lookAtState(ZKAudioVSTPlugIn* plugIn) {
    const ZKRef<ZKData> present = plugIn->getStateWithoutSwitching();
    const std::optional<double> change = std::exchange(_changeOfDisplay, std::nullopt);
    if (!_state) {
        _state = _latestState = present;
    } else if (change && !isSame(present, _latestState)) {
        _unrestOfState.note(*change);
        _latestState = isSame(present, *_state) ? *_state : present;
    }
}

// Who clicks on something that moves by itself may have set it, too.
ZKRef<ZKData> ZKVstPlugInChanges::takeFormerState(double now, bool mustKnowNow) {
    if (*_state == _latestState)
        return nullptr;
    const bool isEndless = _unrestOfState.isEndless(now);
    const bool isOver = !_changeOfDisplay && _unrestOfState.isOver(now);
    const bool isOneChange = _unrestOfState.getLength() < shortestRest;
    if (!isEndless && !isOver && !(mustKnowNow && isOneChange))
        return nullptr;
    const ZKRef<ZKData> former = std::exchange(*_state, _latestState);
    return std::exchange(_isClicked, false) || !isEndless ? former : nullptr;
}

// -- What moves on and on

void ZKVstPlugInChanges::Unrest::note(double now) {
    if (isOver(now) && !isEndless(now))
        _beginning = now;
    _lastChange = now;
}

bool ZKVstPlugInChanges::Unrest::isOver(double now) const { return now - _lastChange > shortestRest; }

bool ZKVstPlugInChanges::Unrest::isEndless(double now) const {
    return getLength() > longestWay && now - _lastChange < longestWay;
}

// -- One parameter

bool ZKVstPlugInChanges::Parameter::answer(float value, double now) {
    const bool isMoving = value != _value;
    settle(value);
    if (!isMoving)
        return false;
    _endOfAnswer = now + longestAnswer;
    _unrest.note(now);
    return !_unrest.isEndless(now);
}

void ZKVstPlugInChanges::Parameter::settle(float value) {
    _value = value;
    _doubtfulLooks = 0;
}

bool ZKVstPlugInChanges::Parameter::move(float value, Hand hand, double now) {
    if (!isInDoubt())
        _formerValue = _value;
    _value = value;
    if (hand == Hand::AtWork)
        return true;
    if (hand == Hand::Away || _unrest.isEndless(now))
        _unrest.note(now);
    if (_unrest.isEndless(now)) {
        settle(value);
        return false;
    }
    _lastMovement = now;
    ++_doubtfulLooks;
    return hand == Hand::JustAtWork;
}

// A meter that has moved for long is where it was when it comes to rest.
bool ZKVstPlugInChanges::Parameter::rest(double now, bool mustKnowNow) {
    constexpr int32_t fewLooks = 3;
    constexpr int32_t manyLooks = 10;
    const double stop = _doubtfulLooks < fewLooks ? 0 : longestStop;
    if (!isInDoubt() || now - _lastMovement < (mustKnowNow ? stop : shortestRest))
        return false;
    const float way = std::abs(_value - _formerValue);
    const bool hasReturned = way == 0 || (_doubtfulLooks >= manyLooks && way < 0.01f);
    settle(_value);
    return !hasReturned;
}
