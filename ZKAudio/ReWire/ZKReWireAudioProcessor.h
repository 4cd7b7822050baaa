#pragma once

#include "ZKAudio/Mixer/ZKReWireSource.h"
#include "ZKAudio/Processing/ZKAudioProcessor.h"
#include "ZKAudio/ReWire/ZKReWireLibrary.h"

#include <array>
#include <atomic>
#include <mutex>
#include <vector>

class ZKAudioTimeManager;
class ZKMidiQueue;

/// A device of another application, which plays along with the transport: its channels sound in mixer tracks, it plays
/// the MIDI that melodies send it, and its panel may start, stop and move the transport.
///
/// All devices of the installed library are opened at once, when somebody first asks for them.
class ZKReWireAudioProcessor : public ZKAudioProcessor, public ZKReWireSource {
    ZK_OBJECT(ZKReWireAudioProcessor, ZKAudioProcessor)
public:
    ZKReWireAudioProcessor();
    ~ZKReWireAudioProcessor() override;

    // -- All devices

    /// The open ones. When the library could not be opened, they stay none.
    static ZKList* getProcessors();
    /// The same without opening any; null while nobody has asked for them.
    static ZKList* getOpenProcessors();
    /// Null also while nobody has opened the devices.
    static ZKReWireAudioProcessor* getProcessorWithName(ZKString* name);
    /// False while a panel application is still open or a device refuses.
    static bool closeAllDevices();

    /// Where melodies may send MIDI, sorted: the names of all devices that play.
    static ZKList* getAllMidiChannelNames();
    static ZKList* updateAllMidiChannelNames();
    /// Null when no device that plays has a channel of that name.
    static ZKMidiQueue* findMidiQueueForChannelName(ZKString* name);

    // -- One device

    ZKString* getName() override { return _name; }
    bool isChannelEnabled(int32_t channel) const;
    void setChannelEnabled(int32_t channel, bool isEnabled) override;
    void setAllChannelsEnabled(bool areEnabled);
    bool hasEnabledChannels() const;
    bool isChannelInStereoPair(int32_t channel) override;
    /// Null beyond the device's channels.
    ZKString* getChannelNameAtIndex(int32_t index);

    bool isPanelApplicationLaunched();
    void launchPanelApplication();

    /// Bus * 16 + channel for each name.
    ZKDictionary* getMidiChannelNames();
    /// What it receives, the device plays in its next buffer.
    ZKMidiQueue* getMidiQueueForChannelName(ZKString* name);

    void setBufferSize(int32_t frames) override;
    void setSampleRate(double sampleRate) override;

    // -- Audio thread

    /// Lets the device play one buffer, however often it is called for that.
    void process(float** in, float** out, int32_t frames) override;
    void readChannels(float** out, int32_t channel, int32_t channelFormat, int32_t frames) override;

private:
    struct Library;
    struct MidiRoute {
        ZKRef<ZKMidiQueue> queue;
        int32_t target = -1; ///< bus * 16 + channel; events without one are dropped
    };
    using Event = ZKReWireLibrary::Event;

    static constexpr int32_t inputEventCapacity = 1000;

    static Library& getLibrary();
    static void openLibrary();
    static void handleIdleTimer();
    static void openDeviceAtIndex(int32_t index);
    static void tellAudioInfo(ZKReWireLibrary::AudioInfo info);

    void takeDeviceInfo(const ZKReWireLibrary::DeviceInfo& info);
    bool closeDevice();
    void makeChannelBuffers(int32_t frames);
    void idle();
    void updateMidiChannelNames();
    void publishMidiRoutes();
    void forwardRequests();
    static void forward(const Event& request, ZKAudioTimeManager* transport);

    void followTransport(ZKAudioTimeManager& transport, int32_t frames) noexcept;
    void driveAudio(ZKReWireLibrary::Input::PlayMode playMode, int32_t frames) noexcept;
    void takeMidiEvents(int32_t frames) noexcept;
    void takeRequests() noexcept;
    void silenceChannelsNotRendered(bool hasSucceeded) noexcept;

    ZKRef<ZKString> _name;
    ZKRef<ZKList> _channelNames;
    const ZKReWireLibrary* _functions = nullptr;
    ZKReWireLibrary::Device _device = 0;
    std::array<bool, ZKReWireLibrary::maxChannelCount / 2> _isStereoPair{};
    std::array<std::atomic<bool>, ZKReWireLibrary::maxChannelCount> _isChannelEnabled{};

    ZKRef<ZKDictionary> _midiChannelNames;
    ZKRef<ZKDictionary> _midiQueues; ///< by the names of their channels
    bool _areNamesOutdated = true;
    std::atomic<bool> _haveBusesChanged{false};
    ZKPublished<std::vector<MidiRoute>> _midiRoutes;

    /// Held by who drives the device. The audio thread never waits for it: it is free but for the moments in which a
    /// device is closed, gets another buffer size, or rests without a channel.
    std::mutex _driving;
    bool _isOpen = false;
    double _lastDriveTime = -1;
    int32_t _lastPosition = 0;
    bool _isStarted = false; ///< a playing buffer has come since the last stop or jump backwards
    ZKReWireLibrary::Input _input{};
    ZKReWireLibrary::Output _output{};
    std::vector<Event> _inputEvents;
    std::vector<Event> _outputEvents;
    std::vector<float> _samples; ///< of all channels, one after the other
    ZKRing<Event, 64> _requests; ///< on their way to the main thread
};
