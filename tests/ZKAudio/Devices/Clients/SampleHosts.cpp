/*
 * Plays both ends of a conversation between an audio application and the system, for tests of
 * client devices. One host exchanges messages over a pair of process bridges, each message being
 * answered by four bytes; the other serves a named message port, records what it is asked and
 * answers through a callback. The fixture supplies the system's side, connecting a device to
 * transport and mixer and delivering queued notifications by hand while a test waits.
 */
#include "SampleHosts.h"

#include "tests/ZKFoundation/Files/Bytes.h"

SampleMessage::SampleMessage(ZKData* data) {
    if (!data)
        return;
    const ZKLockedBytes locked(data);
    bytes.assign(locked.begin(), locked.end());
}

// Reads a 16-bit count at the offset, then that many 16-bit characters: with offset 16 and count
// 2, they lie at 18 and 20. Each is narrowed to one byte, so only ASCII survives intact.
std::string SampleMessage::text(size_t offset) const {
    std::string text;
    for (size_t index = 0; index < get<uint16_t>(offset); ++index)
        text += static_cast<char>(get<char16_t>(offset + 2 + 2 * index));
    return text;
}

// -- The application at the other end

uint32_t SampleStreamHost::keyOf(const char* letters) {
    uint32_t key = 0;
    // Copies the bytes in memory order, so "abcd" becomes 0x64636261 on a little-endian machine.
    // The text needs at least four bytes.
    std::memcpy(&key, letters, 4);
    return key;
}

SampleStreamHost::SampleStreamHost(const char* systemReceives, const char* systemSends)
    : _toSystem(false, keyOf(systemReceives)), _fromSystem(true, keyOf(systemSends)) {}

bool SampleStreamHost::send(uint32_t kind, SampleMessage message, uint32_t version) {
    message.set(0, kind).set(12, version);
    std::vector<uint8_t> answer(ZKProcessBridge::maximumLength);
    for (int attempt = 0; attempt < 100; ++attempt) { // the system may still be opening its bridge
        // Only a failed send is repeated, 100 times at most with 10 ms between. Once a message is
        // out, its answer decides: four bytes, the first of them zero, mean success.
        if (_toSystem.send(message.bytes.data(), static_cast<int32_t>(message.length())) > 0)
            return _toSystem.receive(answer.data(), 1000) == 4 && answer[0] == 0;
        ZKThread::sleepForSeconds(0.01);
    }
    return false;
}

SampleMessage SampleStreamHost::receive() {
    SampleMessage message(ZKProcessBridge::maximumLength);
    message.bytes.resize(static_cast<size_t>(_fromSystem.receive(message.bytes.data(), 2000)));
    const uint32_t acknowledge = 0;
    if (message.length() > 0)
        _fromSystem.send(&acknowledge, 4);
    return message;
}

// Messages of other kinds are dropped, though already acknowledged by receive(). An empty message
// ends the search; the time limit applies to each wait, not to the whole.
SampleMessage SampleStreamHost::receive(uint32_t kind) {
    SampleMessage message = receive();
    while (message.length() > 0 && message.word(0) != kind)
        message = receive();
    return message;
}

namespace {

// Carries the host's address through the port's context, as the static serve() has no object of
// its own. It does not own the host.
class HostHolder : public ZKObject {
public:
    SamplePortHost* host = nullptr;
};

} // namespace

SamplePortHost::SamplePortHost(const char* name, Answer answer) : _answer(std::move(answer)) {
    const ZKPoolScope pool;
    const ZKRef<HostHolder> holder = ZKNew<HostHolder>();
    holder->host = this;
    _port = ZKMessagePort::createServerPort(ZKString::createWithCString(name), serve, 65536, 5, holder);
    EXPECT_TRUE(_port);
}

ZKData* SamplePortHost::serve(ZKMessagePort* port, ZKData* request) {
    SamplePortHost* host = static_cast<HostHolder*>(port->getContext())->host;
    const SampleMessage message(request);
    {
        // The lock covers only the recording, so the answer callback runs without it and may
        // itself call takeRequests().
        const std::lock_guard guard(host->_lock);
        host->_requests.push_back(message);
    }
    const SampleMessage answer = host->_answer ? host->_answer(message) : SampleMessage();
    return answer.length() > 0 ? answer.data() : nullptr;
}

std::vector<SampleMessage> SamplePortHost::takeRequests() {
    const std::lock_guard guard(_lock);
    // Leaves an empty list behind, so each request is handed out once.
    return std::exchange(_requests, {});
}

SampleMessage SamplePortHost::ask(const char* systemPort, const SampleMessage& message) {
    const ZKPoolScope pool;
    ZKMessagePort* port = nullptr;
    // The system's port may appear late, so this tries for about a second before giving up with an
    // empty message.
    for (int attempt = 0; !port && attempt < 1000; ++attempt) {
        port = ZKMessagePort::connectToPort(ZKString::createWithCString(systemPort));
        if (!port)
            ZKThread::sleepForSeconds(0.001);
    }
    return port ? SampleMessage(port->sendMessage(message.data(), 20)) : SampleMessage();
}

// -- The system's side

ClientDeviceTest::ClientDeviceTest() {
    setenv("XDG_RUNTIME_DIR", std::string(folder / "").c_str(), 1);
    ZKPreferences::setPreferencesFilePath(pathOf(folder / "settings.plist"));
    transport->setDelegate(&application);
    mixer->_addTrack(ZKNew<ZKAudioMixerTrack>()); // which hosts never see
}

ClientDeviceTest::~ClientDeviceTest() {
    stop();
    // Delivers what stop() has queued while the delegate is still set.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    transport->setDelegate(nullptr);
}

ZKAudioMixerTrack* ClientDeviceTest::addTrack(float level, int32_t channelFormat, const char* title) {
    const ZKRef<ZKAudioMixerTrack> track = ZKNew<ZKAudioMixerTrack>();
    track->setChannelFormat(channelFormat);
    track->setTitle(ZKString::createWithCString(title));
    track->setOutProcessor(newSource(level));
    mixer->_addTrack(track);
    return track;
}

void ClientDeviceTest::play(ZKAudioDevice* device) {
    playingDevice = device;
    transport->setDevice(device);
    mixer->setRecordsOnlyWhilePlaying(false);
    mixer->setDevice(device);
    device->run();
}

// Can be called repeatedly: without a playing device it only stops the transport. The device is
// closed before mixer and transport let go of it.
void ClientDeviceTest::stop() {
    transport->stopPlaying();
    if (!playingDevice)
        return;
    playingDevice->stop();
    playingDevice->close();
    mixer->setDevice(nullptr);
    transport->setDevice(nullptr);
    transport->setClientMode(ZKAudioTimeManager::StandAlone);
    playingDevice = nullptr;
}

bool ClientDeviceTest::wait(const std::function<bool()>& condition) {
    for (int turn = 0; turn < 3000; ++turn) {
        const ZKPoolScope turnPool;
        // Notifications are fired before the condition is checked, so it sees their effects. With
        // 3000 turns of 1 ms, the wait lasts at least three seconds before it fails.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        if (condition())
            return true;
        ZKThread::sleepForSeconds(0.001);
    }
    return false;
}
