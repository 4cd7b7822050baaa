#pragma once

#include "Platform/Sound/SoundCard.h"

#include <span>

namespace platform {

/// Sound cards that a test plugs in, sets up, plays into and listens to. Time passes for them only when it says so.
class MemorySoundCards : public SoundCards {
public:
    /// What the test may set at any time. A card that is open keeps the buffers that it has.
    struct Setup {
        int inputCount = 2;
        int outputCount = 2;
        std::optional<SoundCard::BufferSizes> bufferSizes = SoundCard::BufferSizes{64, 64, 64, 0};
        std::vector<double> sampleRates = {44100, 48000};
        double sampleRate = 44100; ///< that the card runs at
        int32_t sampleType = cardInt32LittleEndian;
        std::optional<SoundCardLatencies> latencies = SoundCardLatencies{64, 64};
        std::optional<int64_t> position = 0; ///< of the next buffer

        SoundCard::Error error; ///< of the next opening
        bool givesBuffers = true;
        bool starts = true;
        int panelError = 0;

        /// Fills the half of an input before the client gets it.
        std::function<void(int input, std::span<std::byte> half)> play;
        /// Hears what the client has put into an output.
        std::function<void(int output, std::span<const std::byte> half)> hear;
    };

    MemorySoundCards();
    ~MemorySoundCards() override;

    Setup& plugIn(const std::string& name);
    /// A client is told to reset the card, and not called again.
    void unplug(const std::string& name);
    bool isOpen(const std::string& name) const;
    /// How often somebody has opened it, or tried to.
    int openingCount(const std::string& name) const;
    int panelCount(const std::string& name) const;

    /// So many buffers pass, on this thread. Nothing happens while the card does not run.
    void run(const std::string& name, int bufferCount);
    void requestReset(const std::string& name);
    void changeLatencies(const std::string& name, SoundCardLatencies latencies);

    std::vector<std::string> names() override;
    std::unique_ptr<SoundCard> open(const std::string& name, SoundCard::Error& error) override;

private:
    struct Device;
    class Card;

    Device* find(const std::string& name) const;

    std::vector<std::shared_ptr<Device>> _devices;
};

} // namespace platform
