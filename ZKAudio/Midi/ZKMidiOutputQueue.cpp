#include "ZKAudio/Midi/ZKMidiOutputQueue.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <bit>
#include <bitset>
#include <ranges>

namespace {

constexpr uint8_t noteOffVelocity = 64;

int64_t getMilliseconds(double seconds) { return ZKTruncate<int64_t>(seconds * 1000); }

uint8_t getStatus(std::span<const uint8_t> message) { return message[0] & 0xF0; }

bool isNote(std::span<const uint8_t> message) {
    return getStatus(message) == ZKMidiEvent::NoteOn || getStatus(message) == ZKMidiEvent::NoteOff;
}
bool isNoteOff(std::span<const uint8_t> message) {
    return isNote(message) && (getStatus(message) == ZKMidiEvent::NoteOff || message[2] == 0);
}

/// One for each key or controller of each channel.
size_t getNumber(std::span<const uint8_t> message) {
    return static_cast<size_t>((message[0] & 0x0F) << 7 | (message[1] & 0x7F));
}

/// Wheels and sliders, of which only the last position counts. Others choose or switch something.
bool isPosition(std::span<const uint8_t> message) {
    constexpr uint8_t dataEntry = 6;
    constexpr uint8_t firstFinePosition = 32;
    const uint8_t status = getStatus(message);
    return status == ZKMidiEvent::PitchBend || (status == ZKMidiEvent::ControlChange && message[1] > 0 &&
                                                message[1] < firstFinePosition && message[1] != dataEntry);
}

/// Number 0 is no position of a controller, and so it is free for the pitch bend.
size_t getPositionNumber(std::span<const uint8_t> message) {
    const size_t number = getNumber(message);
    return getStatus(message) == ZKMidiEvent::PitchBend ? number & ~size_t{0x7F} : number;
}

} // namespace

// -- Messages

void ZKMidiOutputQueue::Message::set(ZKMidiEvent* event, double dueTime) {
    const uint8_t* const first = event->getBytes();
    time = dueTime;
    exclusive.clear();
    if (event->isSystemExclusive()) {
        exclusive.assign(first, first + event->getLength());
        return;
    }
    length = static_cast<uint8_t>(event->getLength());
    std::copy_n(first, length, bytes.begin());
}

std::span<const uint8_t> ZKMidiOutputQueue::Message::getBytes() const {
    return exclusive.empty() ? std::span(bytes.data(), length) : std::span(exclusive);
}

bool ZKMidiOutputQueue::Message::isDue(double now) const { return getMilliseconds(time) <= getMilliseconds(now); }

// Without it a note would sound on and on, or be bent for ever, or another machine run on.
bool ZKMidiOutputQueue::Message::endsSomething() const {
    const std::span<const uint8_t> message = getBytes();
    return isNoteOff(message) || isPosition(message) || message[0] == ZKMidiEvent::Stop;
}

// -- Any thread

void ZKMidiOutputQueue::put(ZKMidiEventPacket* packet) noexcept {
    for (ZKMidiEvent* event : ZKEach<ZKMidiEvent>(packet->getEvents()))
        if (event->getLength() > 0)
            _messages.put([&](Message& message) { message.set(event, packet->getTimeStamp()); },
                          [this](const Message& message) { noteLoss(message); });
}

void ZKMidiOutputQueue::noteLoss(const Message& message) noexcept {
    if (!isNoteOff(message.getBytes()))
        return;
    const size_t key = getNumber(message.getBytes());
    _lostNoteOffs[key / 32] |= 1U << key % 32;
}

// -- The thread that takes

void ZKMidiOutputQueue::clear() {
    takeMessages();
    _waiting.clear();
}

void ZKMidiOutputQueue::takeMessages() {
    endLostNotes(); // before the next ones of the same keys come
    while (const auto message = _messages.take())
        _waiting.push_back(std::move(*message));
}

void ZKMidiOutputQueue::endLostNotes() {
    for (size_t word = 0; word < _lostNoteOffs.size(); ++word)
        for (uint32_t bits = _lostNoteOffs[word].exchange(0); bits != 0; bits &= bits - 1)
            endNote(32 * word + static_cast<size_t>(std::countr_zero(bits)));
}

// At once, or when it begins.
void ZKMidiOutputQueue::endNote(size_t key) {
    Message noteOff;
    noteOff.bytes = {static_cast<uint8_t>(ZKMidiEvent::NoteOff | key >> 7), static_cast<uint8_t>(key & 0x7F),
                     noteOffVelocity};
    noteOff.length = 3;
    for (const Message& message : _waiting)
        if (isNote(message.getBytes()) && getNumber(message.getBytes()) == key)
            noteOff.time = std::max(noteOff.time, message.time);
    _waiting.push_back(noteOff);
}

// A device that is slower than what it is sent would fall behind more and more.
void ZKMidiOutputQueue::skipLateControllers(double time) {
    constexpr std::ptrdiff_t mostLateMessages = 1024;
    if (std::ranges::count_if(_waiting, [=](const Message& message) { return message.isDue(time); }) <=
        mostLateMessages)
        return;
    std::bitset<16 * 128> hasLaterPosition;
    for (Message& message : std::views::reverse(_waiting)) {
        if (!message.isDue(time) || !isPosition(message.getBytes()))
            continue;
        const size_t number = getPositionNumber(message.getBytes());
        if (hasLaterPosition[number])
            message.length = 0;
        hasLaterPosition.set(number);
    }
    std::erase_if(_waiting, [](const Message& message) { return message.getBytes().empty(); });
}
