#pragma once

#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKAudio/Mixer/SampleMixer.h"
#include "tests/ZKAudio/Time/SampleTransport.h"

#include <cstring>
#include <gtest/gtest.h>
#include <mutex>

/// A message as it lies in memory.
class SampleMessage {
public:
    SampleMessage() = default;
    explicit SampleMessage(size_t length) : bytes(length) {}
    explicit SampleMessage(ZKData* data);

    template <class Value>
    SampleMessage& set(size_t offset, Value value) {
        if (bytes.size() < offset + sizeof(Value))
            bytes.resize(offset + sizeof(Value));
        std::memcpy(&bytes[offset], &value, sizeof(Value));
        return *this;
    }
    template <class Value>
    Value get(size_t offset) const {
        Value value{};
        if (offset + sizeof(Value) <= bytes.size())
            std::memcpy(&value, &bytes[offset], sizeof(Value));
        else
            ADD_FAILURE() << "The message ends at " << bytes.size() << ", before " << offset + sizeof(Value);
        return value;
    }
    uint32_t word(size_t offset) const { return get<uint32_t>(offset); }
    float sample(size_t offset) const { return get<float>(offset); }
    double number(size_t offset) const { return get<double>(offset); }
    std::string text(size_t offset) const;
    size_t length() const { return bytes.size(); }
    ZKData* data() const { return ZKData::createWithBytes(bytes.data(), static_cast<int32_t>(bytes.size())); }

    std::vector<uint8_t> bytes;
};

/// Another application, at the other end of the two bridges. It answers only when it is asked to listen.
class SampleStreamHost {
public:
    /// The keys as the system names them.
    SampleStreamHost(const char* systemReceives, const char* systemSends);

    /// A message with its header. True when the system has acknowledged it.
    bool send(uint32_t kind, SampleMessage message = {}, uint32_t version = 0x2060009);
    /// The next message, which is acknowledged; none after a second.
    SampleMessage receive();
    /// The next one of that kind.
    SampleMessage receive(uint32_t kind);

private:
    static uint32_t keyOf(const char* letters);

    ZKProcessBridge _toSystem;
    ZKProcessBridge _fromSystem;
};

/// Another application with a port. It keeps what the system asks of it, and may answer.
class SamplePortHost {
public:
    using Answer = std::function<SampleMessage(const SampleMessage& request)>;

    explicit SamplePortHost(const char* name, Answer answer = {});

    /// The requests that have come since the last call.
    std::vector<SampleMessage> takeRequests();

    /// Sends a message to the system's port, which may take a while to be there. An empty answer is none.
    static SampleMessage ask(const char* systemPort, const SampleMessage& message);

private:
    static ZKData* serve(ZKMessagePort* port, ZKData* request);

    const Answer _answer;
    std::mutex _lock;
    std::vector<SampleMessage> _requests;
    ZKRef<ZKMessagePort> _port;
};

/// Names of this test alone, and a mixer that plays through a device.
class ClientDeviceTest : public testing::Test {
protected:
    ClientDeviceTest();
    ~ClientDeviceTest() override;

    /// A track that plays a constant level.
    ZKAudioMixerTrack* addTrack(float level, int32_t channelFormat, const char* title);
    void play(ZKAudioDevice* device);
    void stop();
    /// Does what the main thread does between events, until the condition holds.
    static bool wait(const std::function<bool()>& condition);

    const TestFolder folder;
    ZKPoolScope pool;
    SampleApplication application;
    ZKAudioTimeManager* const transport = ZKAudioTimeManager::getDefaultTimeManager();
    ZKRef<ZKAudioMixer> mixer = ZKNew<ZKAudioMixer>();
    ZKRef<ZKAudioDevice> playingDevice;
};
