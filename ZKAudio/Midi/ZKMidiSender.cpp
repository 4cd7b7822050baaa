#include "ZKAudio/Midi/ZKMidiSender.h"

#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

#include <mutex>

ZK_DESCRIBE(ZKMidiSender);

namespace {

// Made before any thread asks, and there until the process ends.
ZKMidiSender::ActiveSenders& activeSenders = *new ZKMidiSender::ActiveSenders;

// Lets one thread at a time change the active senders.
template <class Change>
void changeActiveSenders(Change&& change) {
    static std::mutex lock;
    const std::lock_guard guard(lock);
    activeSenders.change(change);
}

} // namespace

ZKMidiSender::ActiveSenders::Reader ZKMidiSender::getActiveSenders() noexcept { return activeSenders.read(); }

void ZKMidiSender::addToActiveSenders() {
    ZKMidiEventPacket::getAllNotesOffPacket(0); // made now, since senders need it on the audio thread
    changeActiveSenders([this](auto& senders) { senders.push_back(this); });
}

void ZKMidiSender::removeFromActiveSenders() {
    changeActiveSenders([this](auto& senders) { std::erase(senders, this); });
}

void ZKMidiSender::_addConnection(ZKMidiConnection* connection) {
    Inherited::_addConnection(connection);
    if (getConnectionCount() == 1)
        addToActiveSenders();
}

void ZKMidiSender::_removeConnection(ZKMidiConnection* connection) {
    Inherited::_removeConnection(connection);
    if (getConnectionCount() == 0)
        removeFromActiveSenders();
}

// Buffers overlap by no more than the length of one. Whatever is earlier than that goes by another clock.
double ZKMidiSender::putInOrder(double time) noexcept {
    constexpr double longestOverlap = 0.2;
    const double lastTime = _lastTime;
    if (leadsMachines() && time < lastTime && lastTime - time < longestOverlap)
        return lastTime;
    _lastTime = time;
    return time;
}
