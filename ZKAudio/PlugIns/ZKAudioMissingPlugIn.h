#pragma once

#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include <vector>

/// Keeps the place of a plug-in that this machine does not have, and what a song has stored of it: where the plug-in is
/// there, the song sounds as it did. Until then no mixer runs it, and it has nothing to edit.
class ZKAudioMissingPlugIn : public ZKAudioProcessor {
    ZK_OBJECT(ZKAudioMissingPlugIn, ZKAudioProcessor)
public:
    static ZKAudioMissingPlugIn* createWithIdentifier(ZKString* identifier);

    /// The identifier: nobody here knows another name.
    ZKString* getName() override;
    bool canProcessInPlace() override { return true; }

    ZKData* getParameterState() override;
    void setParameterState(ZKData* state) override { _state = state; }

    // Old songs tell the values one by one.
    int32_t getParameterCount() override { return static_cast<int32_t>(_values.size()); }
    float getParameterValue(int32_t index) override { return _values.at(static_cast<size_t>(index)); }
    void setParameterValue(float value, int32_t index) override;

private:
    ZKRef<ZKData> _state;
    std::vector<float> _values;
};
