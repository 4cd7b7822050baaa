#pragma once

#include "ZKAudio/UserInterface/ZKAudioProcessorEdits.h"

#include <optional>

class ZKAudioVSTPlugIn;

/// Finds what the user changes in an effect's own window, of which we see little: where the pointer is, and that the
/// effect has something new, at once or later. Whose change that is, this rule says:
///
/// 1. What moves in the user's hand is his, at once.
/// 2. What else begins within a moment after a setting of ours is the effect's answer to it.
/// 3. All the rest is his once it has come to rest: a preset takes its time to load, and nobody sees the wheel.
/// 4. But what finds no rest for long moves by itself, as meters and clocks do: to some effects they are settings, too.
/// 5. What has moved along with a change, untold, belongs to it. So does what is told while the effect makes sound, by
///    one that says which parameter is in the user's hand, of others than that. Alone, it may be modulation.
/// 6. Another program is his choice at once, unless programs change by themselves. It has values of its own: those of
///    the former one haven't changed.
///
/// What is in doubt is the user's, since a step too many costs less than lost settings.
class ZKVstPlugInChanges {
public:
    /// The user's, as far as it can be seen from outside.
    enum class Hand : uint8_t { Away, Near, JustAtWork, AtWork };

    /// How it was before the user changed it: all of the effect, where that is known and the change may be more than
    /// values.
    struct Settings {
        bool isEmpty() const { return !state && values.empty(); }

        std::vector<ZKAudioProcessorEdits::Value> values;
        ZKRef<ZKData> state;
    };
    struct Former : Settings {
        Settings older;         ///< before another change, which the user had made when he began this one
        bool isComplete = true; ///< the change has come to rest, and is not in the user's hand any more
        bool isInHand = false;  ///< as is seen, and not only likely
        bool isAlong = false;   ///< nothing but what moves along with the open step, and may never rest
    };

    /// The effect has a window from now on.
    void watchParameters(ZKAudioVSTPlugIn* plugIn, double now);
    /// We have set something, whatever it was.
    void expectAnswer(double now);
    bool isAnswerExpected(double now) const { return !_hasLooked || now < _endOfAnswer; }
    /// What the user has changed since the last call. To be called again and again; for the last time, or where
    /// somebody must know now, what has stopped moving counts as resting. A step is open while the user's last change
    /// may go on.
    Former take(ZKAudioVSTPlugIn* plugIn, Hand hand, double now, bool mustKnowNow, bool isStepOpen);

private:
    /// How long something has been changing without a rest.
    class Unrest {
    public:
        void note(double now);
        bool isOver(double now) const;
        double getLength() const { return _lastChange - _beginning; }
        /// Whether it moves by itself. After a short rest it still does.
        bool isEndless(double now) const;

    private:
        double _beginning = 0;
        double _lastChange = -1000;
    };

    class Parameter {
    public:
        float getValue() const { return _value; }
        float getFormerValue() const { return _formerValue; }
        bool isInDoubt() const { return _doubtfulLooks > 0; }
        /// Whether it is still on its way to a setting of ours.
        bool isAnswering(double now) const { return now < _endOfAnswer; }
        /// Whether that way goes on.
        bool answer(float value, double now);
        /// What it has now is where the next movement begins.
        void settle(float value);
        /// Whether the user's hand has moved it there.
        bool move(float value, Hand hand, double now);
        /// Whether it has come to rest where the user has set it, as is seen only now.
        bool rest(double now, bool mustKnowNow);

    private:
        float _value = 0;
        float _formerValue = 0;     ///< before it began to move
        int32_t _doubtfulLooks = 0; ///< that have found it moved, though no hand was seen at work
        double _lastMovement = 0;
        double _endOfAnswer = 0;
        Unrest _unrest; ///< but for what may be the wheel
    };

    Former takeProgram(ZKAudioVSTPlugIn* plugIn, Hand hand, double now);
    Former takeValues(ZKAudioVSTPlugIn* plugIn, Hand hand, double now, bool mustKnowNow, bool isStepOpen);
    void takeOtherValues(ZKAudioVSTPlugIn* plugIn, std::vector<ZKAudioProcessorEdits::Value>& values);
    void addFormerState(Former& former, double now);
    void forgetState();
    void lookAtState(ZKAudioVSTPlugIn* plugIn);
    ZKRef<ZKData> takeFormerState(double now, bool mustKnowNow);

    std::vector<Parameter> _parameters; ///< while the effect has a window
    int32_t _program = 0;
    Unrest _unrestOfProgram;
    double _endOfAnswer = 0;
    bool _hasLooked = true;                 ///< since we have set something, which may have kept us busy for long
    std::optional<double> _changeOfDisplay; ///< when the effect has first said so, until it is known what has changed
    std::optional<ZKRef<ZKData>> _state;    ///< where the next change begins, once that is known; null if it isn't told
    ZKRef<ZKData> _latestState;             ///< the same object, unless it has changed
    Unrest _unrestOfState;
    Hand _lastHand = Hand::Away;
    bool _isClicked = false; ///< by a hand that has moved no parameter
};
