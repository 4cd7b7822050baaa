#pragma once

#include "ZKAudio/UserInterface/ZKAudioProcessorEdits.h"

#include <optional>

class ZKAudioVSTPlugIn;

/// Finds what the user changes in an effect's own window, of which we see little: where the pointer is, and that the
/// effect has something new, at once or later. Whose change that is, this rule says:
///
/// 1. What moves in the user's hand is his, at once.
/// 2. What else comes within a moment after a setting of ours is the effect's answer to it.
/// 3. All the rest is his once it has come to rest: a preset takes its time to load, and nobody sees the wheel.
/// 4. But what moves on and on moves by itself, as meters do: to some effects they are parameters, too.
///
/// What is in doubt is the user's, since a step too many costs less than lost settings.
class ZKVstPlugInChanges {
public:
    /// The user's, as far as it can be seen from outside.
    enum class Hand : uint8_t { Away, Near, JustAtWork, AtWork };

    /// How it was before the user changed it: all of the effect, where that is known and the change may be more than
    /// values.
    struct Former {
        std::vector<ZKAudioProcessorEdits::Value> values;
        ZKRef<ZKData> state;
    };

    /// The effect has a window from now on.
    void watchParameters(ZKAudioVSTPlugIn* plugIn, double now);
    /// We have set something, whatever it was.
    void expectAnswer(double now);
    bool isAnswerExpected(double now) const { return now < _endOfAnswer; }
    /// What the user has changed since the last call. To be called again and again; for the last time, or where
    /// somebody must know now, what has stopped moving counts as resting.
    Former take(ZKAudioVSTPlugIn* plugIn, Hand hand, double now, bool mustKnowNow);

private:
    class Parameter {
    public:
        float getValue() const { return _value; }
        float getFormerValue() const { return _formerValue; }
        bool isInDoubt() const { return _doubtfulLooks > 0; }
        bool isRestless() const { return _isRestless; }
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
        int32_t _looksAlone = 0;    ///< those of them that found no hand near
        double _lastMovement = 0;
        bool _isRestless = false; ///< known to move by itself
    };

    std::vector<ZKAudioProcessorEdits::Value> takeValues(ZKAudioVSTPlugIn* plugIn, Hand hand, double now,
                                                         bool mustKnowNow);
    ZKRef<ZKData> takeState(ZKAudioVSTPlugIn* plugIn);

    std::vector<Parameter> _parameters; ///< while the effect has a window
    double _endOfAnswer = 0;
    std::optional<double> _changeOfDisplay; ///< when the effect has first said so, until it is known what has changed
    std::optional<ZKRef<ZKData>> _state;    ///< where the next change begins, once that is known; null if it isn't told
};
