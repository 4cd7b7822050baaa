#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <memory>

class ZKAudioProcessor;

/// A processor that runs for those who share this object. It stops when the last of them lets go.
///
/// Pictures for the audio thread hold their processors so: one that is taken out runs on until nobody can read the old
/// picture any more, and one that is put back meanwhile just goes on.
class ZKAudioRunningProcessor {
public:
    struct Settings {
        double sampleRate;
        int32_t bufferSize;
        int32_t inputChannelFormat;
        int32_t outputChannelFormat;

        bool operator==(const Settings&) const = default;
    };

    /// Runs the processor, unless it does already. Null if it still runs with other settings: those who hold it so must
    /// let go first.
    static std::shared_ptr<ZKAudioRunningProcessor> run(ZKAudioProcessor* processor, const Settings& settings);

    ZKAudioRunningProcessor(ZKAudioProcessor* processor, const Settings& settings);
    ~ZKAudioRunningProcessor();
    ZKAudioRunningProcessor(const ZKAudioRunningProcessor&) = delete;
    ZKAudioRunningProcessor& operator=(const ZKAudioRunningProcessor&) = delete;

    ZKAudioProcessor* get() const noexcept { return _processor; }
    ZKAudioProcessor* operator->() const noexcept { return _processor; }

private:
    ZKRef<ZKAudioProcessor> _processor;
    Settings _settings;
};
