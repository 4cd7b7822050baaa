#pragma once

#include "Platform/Threads.h"
#include "ZKAudio/Devices/Clients/ZKAudioClientDevice.h"
#include "ZKAudio/Devices/Clients/ZKAudioClientDeviceMessages.h"
#include "ZKFoundation/System/ZKTimerService.h"

#include <deque>
#include <memory>
#include <vector>

class ZKProcessBridge;

/// A device that talks with its host through two bridges, one for the messages of each side.
///
/// The receiver's thread takes the host's messages and keeps them until the worker's thread has time: it renders, and
/// sends to the host.
class ZKAudioStreamClientDevice : public ZKAudioClientDevice {
    ZK_OBJECT(ZKAudioStreamClientDevice, ZKAudioClientDevice)
public:
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

    /// Raises ZKAssertionException when it is open already.
    void open() override;
    void close() override;
    bool isOpen() override { return static_cast<bool>(_worker); }
    void run() override;

    /// Every rate that the host has had.
    ZKList* getAvailableSampleRates() override;
    void setSampleRate(double sampleRate) override;
    /// The user's choice, as far as the bridge can carry it.
    void setBufferSize(int32_t frames) override;
    ZKList* getAvailableBufferSizes() override { return createNumberList({_chosenBufferSize}); }
    double getOutputLatency() override;

    void showDocument(ZKFilePath* path) override;
    void showNoDocument() override;
    void showTracks(ZKAudioMixer* mixer) override { updateTrackTitles(); }

protected:
    using Message = std::vector<uint8_t>;

    /// The bridges, by their keys.
    struct Bridges {
        uint32_t receiving;
        uint32_t sending;
    };
    static constexpr uint32_t keyOf(const char (&letters)[5]) {
        uint32_t key = 0;
        for (int index = 3; index >= 0; --index)
            key = key << 8 | static_cast<uint8_t>(letters[index]);
        return key;
    }

    ZKAudioStreamClientDevice(Bridges bridges, int32_t channelCount, int32_t clientMode);

    /// The receiver's thread: a message of that kind is about to join those that wait.
    virtual void makeRoomForMessage(uint32_t kind, std::deque<Message>& waitingMessages) {}

    // -- The worker's thread

    struct Cycle {
        double start = 0;
        double end = 0;
        bool isOn = false;
        bool operator==(const Cycle&) const = default;
    };
    /// What was last heard of the host's transport.
    struct HostState {
        Cycle cycle;
        double tempo = 0;
        bool isPlaying = false;
    };

    virtual void handleMessage(uint32_t kind, const ZKHostMessageReader& message);
    /// What stands in `_deviceOutputBuffers`.
    virtual void sendOutput() = 0;
    /// Asks the host for one thing that the system wants of it. False when there is nothing, or the host is deaf.
    virtual bool sendNextRequest() = 0;
    /// A map of the host's tempo: time stamps, each followed by its time environment.
    virtual void takeTimeMap(ZKList* timeMap) = 0;
    virtual ZKRef<ZKAudioTimeStamp> makeTimeMapStamp(const ZKHostMessageReader& message, size_t offset);
    /// What the host shows beside the titles of the tracks.
    virtual void addTexts(ZKAudioClientDevicePresentation& presentation) {}

    /// Begins an answer with sound, which has no chunks yet.
    void beginAudioMessage();
    /// Whether the message takes so many frames of one more channel.
    bool hasRoomForChunk(int32_t frames) const;
    void addChunk(int32_t channel, int32_t location, int32_t length);
    /// Answers whether the host has taken the message.
    bool sendMessage();

    ZKHostMessageWriter _message;
    HostState _hostState;

private:
    void receiveMessages();
    void enqueueMessage(std::span<const uint8_t> bytes);
    bool takeMessage(Message& message);

    void work();
    void workOnce();
    void sendStartupMessage();
    void resynchronise(const ZKHostMessageReader& message);
    void render(const ZKHostMessageReader& message);
    void followHost(const HostState& state);
    void takeTimeMapChunk(const ZKHostMessageReader& message);
    void updateTrackTitles();

    const Bridges _bridges;
    const int32_t _clientMode;
    int32_t _chosenBufferSize;
    ZKRef<ZKList> _knownSampleRates;
    bool _hasDocument = false;
    ZKRepeatingCall _titleTimer;

    std::atomic<bool> _isEnding{false};
    platform::Thread _worker;
    platform::Thread _receiver;

    std::mutex _messageLock;
    std::deque<Message> _messages; ///< the oldest first
    platform::Event _messageArrived;
    std::mutex _titleLock;
    std::vector<std::u16string> _trackTitles;

    // Of the worker's thread.
    std::unique_ptr<ZKProcessBridge> _host;
    std::vector<uint8_t> _answer;
    double _startupTime = 0;
    uint32_t _echo[2] = {}; ///< what the host wants to hear with the buffer that it has asked for
    uint32_t _chunkCount = 0;
    ZKRef<ZKList> _timeMap;
    bool _isTimeMapComplete = true;
};
