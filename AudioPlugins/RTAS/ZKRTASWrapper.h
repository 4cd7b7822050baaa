#pragma once

#include "AudioPlugins/RTAS/ZKAudioProcessorEventCache.h"

#include <string>

class ZKAudioProcessor;
class ZKAudioTimeEnvironment;
class ZKAudioTimeStamp;
class ZKData;

/// Stands between a host's instance and our processor: it turns the host's transport and messages into ours, and cuts
/// its buffers into such as the processor takes.
///
/// The first one in a process launches the product, and the last one shuts it down.
class ZKRTASWrapper {
public:
    explicit ZKRTASWrapper(PlugInHost* host);
    ~ZKRTASWrapper();
    ZKRTASWrapper(const ZKRTASWrapper&) = delete;
    ZKRTASWrapper& operator=(const ZKRTASWrapper&) = delete;

    void createProcessor(int32_t channelCount, double sampleRate);
    void stopProcessor();
    ZKAudioProcessor* getProcessor() const { return _processor; }

    // -- The audio thread

    void render(const float* const* inputs, float* const* outputs, int32_t frameCount);

    // -- Parameters. Values are from 0 to 1, whatever the parameter counts in.

    double getParameterValue(int32_t index) const;
    void setParameterValue(int32_t index, double value);
    std::string getParameterName(int32_t index) const;
    std::string getParameterValueText(int32_t index, double value) const;

    // What the user does in the editor goes to the host. It may close the editor in each of these calls, and take the
    // instance away: only who has made sure that both are still there goes on.

    void touchParameter(int32_t index);
    /// The value is what the parameter counts in.
    void moveParameter(int32_t index, float value);
    void releaseParameter(int32_t index);
    /// For an editor that closes while the user holds a slider.
    void releaseHeldParameter();

    // -- State

    /// Empty without a processor; null when the processor has none to give.
    ZKRef<ZKData> getState() const;
    /// Leaves the processor as it is when the bytes are no state of it.
    void setState(const void* bytes, int32_t length);

private:
    static constexpr int32_t bufferSize = 2048;
    static constexpr int32_t mostEvents = 1024;
    static constexpr int32_t mostChannels = 8;

    void keepMessages(const PlugInTransport& transport);
    void renderPart(const PlugInTransport& transport, const float* const* inputs, float* const* outputs, int32_t start,
                    int32_t frames, int32_t frameCount);
    void tellTime(const PlugInTransport& transport, int32_t start);
    void prepareForFile(double tempo);

    PlugInHost* _host;
    ZKRef<ZKAudioProcessor> _processor;
    ZKRef<ZKAudioTimeEnvironment> _timeEnvironment;
    ZKRef<ZKAudioTimeStamp> _timeStamp;
    ZKAudioProcessorEventCache _events;
    int32_t _channelCount = 0;
    double _sampleRate = 0;
    int32_t _heldParameter = -1;

    // The audio thread's own.
    int64_t _samplePosition = 0;
    bool _wasPlaying = false;
    bool _wasOffline = false;
    double _preparedTempo = 0; ///< the last one; 0 where somebody may have edited since
    int64_t _preparedPosition = 0;
    bool _hasWaitedInVain = false; ///< for somebody who edits, and got nowhere
};
