#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace platform {

/// How a card keeps one sample in its memory. Big-endian types are numbered from 0 on, little-endian ones from 16 on.
enum SoundCardSample : int32_t {
    cardInt16BigEndian = 0,
    cardInt24BigEndian = 1,
    cardInt32BigEndian = 2,
    cardFloat32BigEndian = 3,
    cardFloat64BigEndian = 4,
    cardInt16LittleEndian = 16,
    cardInt24LittleEndian = 17,
    cardInt32LittleEndian = 18,
    cardFloat32LittleEndian = 19,
    cardFloat64LittleEndian = 20,
    cardInt24In32LittleEndian = 27,
};

/// In frames, from the first one of a buffer: how long ago it was played into the card when the client gets it, and how
/// long it takes from there until it is heard.
struct SoundCardLatencies {
    int input = 0;
    int output = 0;
};

/// What a card calls for while it runs.
class SoundCardClient {
public:
    virtual ~SoundCardClient() = default;

    /// On the card's own thread, once a buffer: this half, 0 or 1, of all inputs is full. When the call returns, the
    /// card plays that half of all outputs. The position counts frames from the card's start, where the card knows
    /// it, and leaps where some were lost.
    virtual void processHalf(int half, std::optional<int64_t> position) noexcept = 0;

    // Any thread.

    /// The card must be closed and opened again: it was set up anew elsewhere, or it has gone.
    virtual void requestReset() noexcept = 0;
    virtual void latenciesDidChange(SoundCardLatencies latencies) noexcept = 0;
};

/// A card that records and plays with little delay. Each channel has a buffer of two halves: one is the client's while
/// the card works in the other.
///
/// It is opened, set up, given its buffers and started, in this order, and stops when it goes: nobody is called any
/// more then.
class SoundCard {
public:
    virtual ~SoundCard() = default;

    struct Error {
        int number = 0; ///< 0 where all went well
        std::string text;
    };
    /// In frames.
    struct BufferSizes {
        int minimum = 0;
        int maximum = 0;
        int preferred = 0;
        int granularity = 0; ///< from one size to the next; 0 where the card's own settings decide
    };
    struct Channel {
        int32_t sampleType = cardInt32LittleEndian; ///< a SoundCardSample, or a number that nobody knows
        std::array<std::byte*, 2> halves{};
    };

    virtual int inputCount() const = 0;
    virtual int outputCount() const = 0;
    virtual std::optional<BufferSizes> bufferSizes() const = 0;
    virtual bool canRunAt(double sampleRate) const = 0;
    /// 0 when the card does not know it yet.
    virtual double sampleRate() const = 0;
    /// A card that refuses keeps its own rate.
    virtual bool setSampleRate(double sampleRate) = 0;

    /// For the first channels of each kind. The client outlives the card.
    virtual bool createBuffers(int inputCount, int outputCount, int frameCount, SoundCardClient& client) = 0;
    virtual Channel input(int index) const = 0;
    virtual Channel output(int index) const = 0;
    virtual std::optional<SoundCardLatencies> latencies() const = 0;
    /// The client hears of them anew, no later than with the next buffer: some cards take their time to settle.
    virtual void measureLatencies() = 0;
    virtual bool start() = 0;

    /// Opens the card's own settings. Answers an error's number.
    virtual int showControlPanel() = 0;
};

/// The sound cards of the machine. Tests install some in memory (see memory/MemorySoundCards.h).
class SoundCards {
public:
    virtual ~SoundCards() = default;

    static SoundCards& current();
    /// The caller keeps them alive; null brings the machine's own back.
    static void install(SoundCards* cards);

    /// No name comes twice.
    virtual std::vector<std::string> names() = 0;
    /// Null when there is no such card, without an error, or when it can't be used, with one.
    virtual std::unique_ptr<SoundCard> open(const std::string& name, SoundCard::Error& error) = 0;

private:
    static SoundCards& ofMachine();
};

} // namespace platform
