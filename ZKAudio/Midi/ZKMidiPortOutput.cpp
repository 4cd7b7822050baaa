/*
 * Hands packets from any thread to a single one that sends each message when it is due. That
 * thread sleeps until the next message is due or until a signal tells of new packets, a flush or
 * the end. The device is changed, and the queue cleared, only while it is not running.
 */
#include "ZKAudio/Midi/ZKMidiPortOutput.h"

#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKFoundation/Runtime/ZKEntry.h"
#include "ZKFoundation/Runtime/ZKLog.h"

#include <limits>
#include <utility>

namespace {

// A thread may be woken a little late.
constexpr double lead = 0.002;
// As a time to wake up, it leaves only the signal to wait for; as the time to send until, it makes
// all messages due.
constexpr double never = std::numeric_limits<double>::infinity();

} // namespace

void ZKMidiPortOutput::open(const std::string& deviceName) {
    close();
    _system = &platform::MidiSystem::current();
    _device = _system->openOutput(deviceName);
    if (!_device)
        return;
    _lastError = 0;
    _isClosing = false;
    _queue.clear(); // what was sent before is no longer meant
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
    _queue.put(packet);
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
        // Read before sending, so that the last turn still sends what is due by then.
        isLastTurn = _isClosing;
        const bool isFlushing = _isFlushing.exchange(false);
        ZKEnter([&] {
            const double time = isFlushing ? never : _system->now() + lead;
            // A message for 5.000 sets the waking time to 4.998, when now() plus the lead comes to
            // 5.000. With none waiting, the time stays infinite.
            nextTime = _queue.sendUntil(time, [this](std::span<const uint8_t> message) { send(message); }) - lead;
        });
    }
    ZKEnter([this] { _queue.finish([this](std::span<const uint8_t> message) { send(message); }); });
}

void ZKMidiPortOutput::send(std::span<const uint8_t> message) {
    const int error = _device->send(message);
    // A device that has gone answers so each time.
    if (error != std::exchange(_lastError, error) && error != 0)
        ZKLog("Cannot send midi: %i %s", error, _system->errorText(error).c_str());
}
