#pragma once

#include <cstdint>
#include <memory>

class ZKAudioProcessor;

/// A processor that runs for those who share this. It stops when the last of them lets go.
///
/// Pictures for the audio thread hold their processors so: one that is taken out runs on until nobody can read the old
/// picture any more, and one that is put back meanwhile just goes on.
using ZKAudioRunningProcessor = std::shared_ptr<ZKAudioProcessor>;

struct ZKAudioProcessorSettings {
    double sampleRate;
    int32_t bufferSize;
    int32_t inputChannelFormat;
    int32_t outputChannelFormat;

    bool operator==(const ZKAudioProcessorSettings&) const = default;
};

/// Runs the processor, unless it does already. Null if it still runs with other settings: those who hold it so must let
/// go first. Never for the audio thread.
ZKAudioRunningProcessor ZKAudioRunProcessor(ZKAudioProcessor* processor, const ZKAudioProcessorSettings& settings);
