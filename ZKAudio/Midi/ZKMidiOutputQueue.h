#pragma once

#include "ZKAudio/Processing/ZKHandOver.h"

#include <algorithm>
#include <array>
#include <limits>
#include <span>

class ZKMidiEvent;
class ZKMidiEventPacket;

/// Messages on their way to a MIDI device, each of which waits until its time has come. Any thread may put some in, the
/// audio thread included; one thread takes them out.
///
/// What that thread takes over in time is never lost. Where it can't keep up, controllers skip positions first, and
/// every note still ends.
class ZKMidiOutputQueue {
public:
    /// How many messages may come before the other thread looks for them.
    static constexpr uint32_t capacity = 4096;

    void put(ZKMidiEventPacket* packet) noexcept;

    // -- The thread that takes

    /// Calls the function with the bytes of each message that is due until then, in the order in which they came.
    /// Answers when the next one is due.
    template <class Send>
    double sendUntil(double time, Send&& send) {
        takeMessages();
        skipLateControllers(time);
        double nextTime = std::numeric_limits<double>::infinity();
        std::erase_if(_waiting, [&](const Message& message) {
            if (message.isDue(time)) {
                send(message.getBytes());
                return true;
            }
            nextTime = std::min(nextTime, message.time);
            return false;
        });
        return nextTime;
    }
    /// For a device that is left: calls the function with what ends something, although it is not due yet, and forgets
    /// all else.
    template <class Send>
    void finish(Send&& send) {
        takeMessages();
        for (const Message& message : _waiting)
            if (message.endsSomething())
                send(message.getBytes());
        _waiting.clear();
    }
    /// Forgets all messages.
    void clear();

private:
    struct Message {
        void set(ZKMidiEvent* event, double dueTime);
        std::span<const uint8_t> getBytes() const;
        bool isDue(double now) const;
        bool endsSomething() const;

        double time = 0;
        std::array<uint8_t, 3> bytes{};
        uint8_t length = 0;
        std::vector<uint8_t> exclusive; ///< in place of the bytes
    };

    void noteLoss(const Message& message) noexcept;
    void takeMessages();
    void endLostNotes();
    void endNote(size_t key);
    void skipLateControllers(double time);

    ZKRing<Message, capacity> _messages;
    std::array<std::atomic<uint32_t>, 16 * 128 / 32> _lostNoteOffs{}; ///< a bit for each key of each channel
    std::vector<Message> _waiting;                                    ///< of the thread that takes
};
