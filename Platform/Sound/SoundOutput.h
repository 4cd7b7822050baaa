#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>

namespace platform {

/// The machine's loudspeakers.
class SoundOutput {
public:
    virtual ~SoundOutput() = default;

    /// How sound leaves: it is asked for so many frames at a time, and is some of those blocks late.
    struct Format {
        int channelCount = 2;
        int sampleRate = 44100;
        int frameCount = 512;
        int blockCount = 3;
    };

    /// Null on a machine without any.
    static std::unique_ptr<SoundOutput> open(const Format& format);

    using Opener = std::function<std::unique_ptr<SoundOutput>(const Format&)>;
    /// Tests hear with ears of their own. Without an opener the machine's loudspeakers are back.
    static void replaceWith(Opener opener);

    /// Waits until there is room for the samples. The channels of a frame lie side by side. False when nothing can be
    /// played any more, as when the card is gone.
    virtual bool play(std::span<const float> samples) = 0;
    /// Asked again and again while there is no room: once it answers false, `play` gives up.
    void waitWhile(std::function<bool()> isWorthWaiting) { _isWorthWaiting = std::move(isWorthWaiting); }
    /// How many frames are still to be heard before those that are played next, where that is known.
    virtual std::optional<int> delay() { return std::nullopt; }

protected:
    bool isWorthWaiting() const { return !_isWorthWaiting || _isWorthWaiting(); }

private:
    std::function<bool()> _isWorthWaiting;
};

} // namespace platform
