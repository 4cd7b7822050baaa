#include "ZKAudio/Midi/ZKMidiPortOutput.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKEntry.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <limits>

namespace {

// A thread may be woken a little late.
constexpr double lead = 0.002;
constexpr double never = std::numeric_limits<double>::infinity();

int64_t getMilliseconds(double seconds) { return ZKTruncate<int64_t>(seconds * 1000); }

} // namespace

void ZKMidiPortOutput::open(const std::string& deviceName) {
    close();
    _system = &platform::MidiSystem::current();
    _device = _system->openOutput(deviceName);
    if (!_device)
        return;
    _lastError = 0;
    _isClosing = false;
    _waiting.reserve(capacity);
    while (_packets.take()) { // what was sent before is no longer meant
    }
    _thread = platform::Thread::start([this] { run(); });
}

void ZKMidiPortOutput::close() {
    _isClosing = true;
    _work.signal();
    if (_thread)
        _thread.join();
    _thread = platform::Thread();
    _device.reset();
}

void ZKMidiPortOutput::put(ZKMidiEventPacket* packet) noexcept {
    if (!packet->getEvents())
        return;
    _packets.put([packet](ZKMidiPacketCopy& copy) { copy.set(packet); });
    _work.signal();
}

void ZKMidiPortOutput::flush() noexcept {
    _isFlushing = true;
    _work.signal();
}

// -- The thread

void ZKMidiPortOutput::run() noexcept {
    platform::setCurrentThreadPriority(platform::ThreadPriority::timeCritical);
    double nextTime = never;
    for (bool isLastTurn = false; !isLastTurn;) {
        _system->wait(_work, nextTime);
        isLastTurn = _isClosing;
        const bool isFlushing = _isFlushing.exchange(false);
        ZKEnter([&] {
            takePackets();
            nextTime = sendPackets(isFlushing);
        });
    }
    _waiting.clear();
}

void ZKMidiPortOutput::takePackets() {
    while (_waiting.size() < capacity) {
        auto packet = _packets.take();
        if (!packet)
            return;
        _waiting.push_back(std::move(packet));
    }
}

double ZKMidiPortOutput::sendPackets(bool isFlushing) {
    double nextTime = never;
    std::erase_if(_waiting, [&](const Packets::Taken& waiting) {
        ZKMidiEventPacket* packet = waiting->getPacket();
        const double time = packet->getTimeStamp();
        if (!isFlushing && getMilliseconds(time) > getMilliseconds(_system->now() + lead)) {
            nextTime = std::min(nextTime, time - lead);
            return false;
        }
        send(packet);
        return true;
    });
    return nextTime;
}

void ZKMidiPortOutput::send(ZKMidiEventPacket* packet) {
    for (ZKMidiEvent* event : ZKEach<ZKMidiEvent>(packet->getEvents())) {
        const int error = _device->send({event->getBytes(), static_cast<size_t>(event->getLength())});
        // A device that has gone answers so each time.
        if (error != std::exchange(_lastError, error) && error != 0)
            ZKLog("Cannot send midi: %i %s", error, _system->errorText(error).c_str());
    }
}
