#pragma once

#include "ZKAudio/UserInterface/ZKAudioProcessorEdits.h"

#include <optional>

class ZKAudioVSTPlugIn;

/// Tells what the user sets in an effect's own window from what moves there by itself, as meters do: to some effects
/// they are parameters, too. What is in doubt is the user's, since a step too many costs less than lost settings.
class ZKVstPlugInMovements {
public:
    /// As far as it can be seen from outside.
    enum class Hand : uint8_t { Away, Near, JustAtWork, AtWork };

    bool isWatching() const { return !_parameters.empty(); }
    /// What the effect has now was not set there.
    void learnValues(ZKAudioVSTPlugIn* plugIn);
    void learnValue(ZKAudioVSTPlugIn* plugIn, int32_t index);
    /// What the user has set since the last call, with the values before. To be called again and again, and without a
    /// time when nobody will look once more.
    std::vector<ZKAudioProcessorEdits::Value> take(ZKAudioVSTPlugIn* plugIn, Hand hand, std::optional<double> now);

    /// Whether some of it moves by itself.
    bool isRestless() const;

private:
    class Parameter {
    public:
        float getValue() const { return _value; }
        float getFormerValue() const { return _formerValue; }
        bool isRestless() const { return _isRestless; }
        /// What it has now is where the next movement begins.
        void settle(float value);
        /// Whether the user has moved it there; without a time, nobody will see whether it moves on.
        bool move(float value, Hand hand, std::optional<double> now);
        /// For one that has not moved: whether it had been set, as is seen only now.
        bool rest(std::optional<double> now);

    private:
        float _value = 0;
        float _formerValue = 0;     ///< before it began to move
        int32_t _doubtfulLooks = 0; ///< that have found it moved, though no hand was seen at work
        int32_t _looksAlone = 0;    ///< those of them that found no hand near
        double _lastMovement = 0;
        bool _isRestless = false; ///< known to move by itself
    };

    std::vector<Parameter> _parameters;
};
