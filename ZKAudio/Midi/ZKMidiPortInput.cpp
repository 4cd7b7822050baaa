/*
 * Turns the byte stream of a device into events and sends each through the port in a packet of its
 * own. Status bytes choose what the following data bytes mean, exclusive messages are gathered
 * until their end, and real-time bytes are handled at once without disturbing either. The keys
 * that are down are noted, so that opening the device anew leaves no note hanging. A device that
 * reports its presence is also watched, and notes are ended on all channels when it falls silent.
 */
#include "ZKAudio/Midi/ZKMidiPortInput.h"

#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKAudio/Midi/ZKMidiPort.h"
#include "ZKAudio/Midi/ZKMidiSystemExclusiveEvent.h"
#include "ZKAudio/Processing/ZKDriverPool.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKException.h"

namespace {

constexpr uint8_t activeSensing = 0xFE;
constexpr uint8_t firstRealTimeMessage = 0xF8;
constexpr double secondsBetweenChecks =
    0.333; // a device that tells that it is there does so at least every 0.3 seconds

// Longer than any that makes sense: its end has got lost.
constexpr size_t greatestExclusiveLength = 1 << 20;
constexpr size_t usualExclusiveLength = 4096;

// What a receiver raises stays here.
template <class Work>
void enter(Work&& work) noexcept {
    const ZKDriverPool pool;
    try {
        work();
    } catch (...) {
        ZKReportCaughtException();
    }
}

} // namespace

ZKMidiPortInput::ZKMidiPortInput(ZKMidiPort* port)
    : _port(port), _event(ZKNew<ZKMidiEvent>()), _exclusiveEvent(ZKNew<ZKMidiSystemExclusiveEvent>()),
      _events(ZKNew<ZKList>()), _packet(ZKNew<ZKMidiEventPacket>()) {
    _events->setCapacity(1);
    _exclusive.reserve(usualExclusiveLength);
}

void ZKMidiPortInput::open(const std::string& deviceName) {
    // The old device must go before the state below is reset, as it calls into the same fields.
    // The keys are let go while the packet still has the source from the earlier opening.
    _device.reset();
    enter([this] { releaseKeys(); }); // one that was unplugged can't
    _status = 0;
    _firstData = -1;
    _exclusive.clear();
    _tellsThatItIsThere = false;
    _packet->setSource(_port);
    _device = platform::MidiSystem::current().openInput(deviceName, *this);
}

void ZKMidiPortInput::close() {
    _device.reset();
    _heldKeys.reset();
    _packet->setSource(nullptr);
}

// -- Bytes

void ZKMidiPortInput::receiveBytes(std::span<const uint8_t> bytes, double time) noexcept {
    _wasHeard = true;
    enter([&] {
        for (const uint8_t byte : bytes)
            if (byte >= firstRealTimeMessage)
                receiveRealTimeMessage(byte, time);
            else if (byte & 0x80)
                receiveStatus(byte, time);
            else
                receiveData(byte, time);
    });
}

// Stands anywhere, also within other messages, of which it is no part.
void ZKMidiPortInput::receiveRealTimeMessage(uint8_t status, double time) {
    if (status != activeSensing)
        return sendMessage(status, 0, 0, time);
    if (!std::exchange(_tellsThatItIsThere, true))
        _nextCheckTime = time + secondsBetweenChecks;
}

void ZKMidiPortInput::receiveStatus(uint8_t status, double time) {
    if (status == ZKMidiEvent::EndOfSystemExclusive && !_exclusive.empty())
        sendExclusive();
    _exclusive.clear(); // also one whose end has not come
    _firstData = -1;
    _status = ZKMidiGetDataByteCount(status) > 0 ? status : 0;
    if (status == ZKMidiEvent::SystemExclusive) {
        _exclusive.push_back(status);
        _exclusiveTime = time;
    } else if (ZKMidiGetDataByteCount(status) == 0) {
        sendMessage(status, 0, 0, time);
    }
}

void ZKMidiPortInput::receiveData(uint8_t data, double time) {
    if (!_exclusive.empty())
        return receiveExclusiveData(data);
    // Take the bytes 0x90, 60, 100, 62, 80. The 60 waits in _firstData and the 100 completes the
    // note-on; since _status stays 0x90, the 62 and 80 make a second one.
    if (ZKMidiGetDataByteCount(_status) == 2 && _firstData < 0) {
        _firstData = data;
        return;
    }
    if (_status == 0)
        return;
    const uint8_t status = _status;
    if (status > ZKMidiEvent::SystemExclusive)
        _status = 0; // only channel messages go on with further data
    if (_firstData < 0)
        sendMessage(status, data, 0, time);
    else
        sendMessage(status, static_cast<uint8_t>(std::exchange(_firstData, -1)), data, time);
}

// The status byte counts towards the limit. A data byte beyond it drops the whole message: the end
// then finds nothing gathered, so no part is sent.
void ZKMidiPortInput::receiveExclusiveData(uint8_t data) {
    if (_exclusive.size() < greatestExclusiveLength)
        _exclusive.push_back(data);
    else
        _exclusive.clear();
}

// -- Packets

void ZKMidiPortInput::sendMessage(uint8_t status, uint8_t data1, uint8_t data2, double time) {
    _event->setBytes(status, data1, data2);
    // Channel 2 and key 60 give 2 * 128 + 60 = 316, from which releaseKeys() gets back 316 / 128 =
    // 2 and 316 % 128 = 60.
    if (_event->isNoteOn() || _event->isNoteOff())
        _heldKeys[static_cast<size_t>(_event->getChannel() * keyCount + data1)] = _event->isNoteOn();
    send(_event, time);
}

void ZKMidiPortInput::releaseKeys() {
    const double now = platform::MidiSystem::current().now();
    for (size_t key = 0; key < _heldKeys.size(); ++key)
        if (_heldKeys[key])
            sendMessage(static_cast<uint8_t>(ZKMidiEvent::NoteOff | key / keyCount),
                        static_cast<uint8_t>(key % keyCount), 0, now);
}

void ZKMidiPortInput::sendExclusive() {
    _exclusive.push_back(ZKMidiEvent::EndOfSystemExclusive);
    _exclusiveEvent->setData(_exclusive.data(), static_cast<int32_t>(_exclusive.size()));
    send(_exclusiveEvent, _exclusiveTime);
}

// Receivers that keep the packet must copy it, as the next message overwrites it.
void ZKMidiPortInput::send(ZKMidiEvent* event, double time) {
    _events->removeAllObjects();
    _events->addObject(event);
    _packet->setEvents(_events, time);
    _port->sendPacket(_packet);
}

// -- Silence

void ZKMidiPortInput::timePasses(double time) noexcept {
    if (!_tellsThatItIsThere || time < _nextCheckTime)
        return;
    _nextCheckTime = time + secondsBetweenChecks;
    // The mark is cleared at each check, so a whole interval must pass without any byte. With the
    // last byte at 10.1 and checks at 10.333 and 10.666, the first finds the mark set and the
    // second ends the notes.
    if (!std::exchange(_wasHeard, false))
        enter([&] { silence(time); });
}

// Nobody will let go of the keys that are down.
void ZKMidiPortInput::silence(double time) {
    // Stops the checks until the device reports its presence again.
    _tellsThatItIsThere = false;
    for (int32_t channel = 0; channel < 16; ++channel) {
        // Only the events are borrowed, so that the packet carries this port as its source and the
        // present time.
        _packet->setEvents(ZKMidiEventPacket::getAllNotesOffPacket(channel)->getEvents(), time);
        _port->sendPacket(_packet);
    }
}
