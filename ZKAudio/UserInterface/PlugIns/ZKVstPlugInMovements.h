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

private:
    struct Parameter {
        float value;
        float formerValue = 0;     ///< while it is in doubt who has moved it
        int32_t doubtfulLooks = 0; ///< that have found it moved, though no hand was seen at work
        int32_t looksAlone = 0;    ///< those of them that found no hand near
        double lastMovement = 0;
        bool isRestless = false; ///< known to move by itself
    };

    static bool hasReturned(const Parameter& parameter);

    std::vector<Parameter> _parameters;
};
