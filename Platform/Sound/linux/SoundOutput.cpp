/*
 * Plays interleaved float samples on ALSA's default device, unless an opener was installed that
 * supplies another output. The device is opened without blocking, so play() itself limits how long
 * a full buffer holds up its caller: it writes what fits, waits in short steps for room, and
 * recovers from errors such as an underrun before it goes on. Destroying the output drops what has
 * not sounded yet.
 */
#include "Platform/Sound/SoundOutput.h"

#include "Platform/Sound/linux/AlsaMessages.h"

#include <algorithm>
#include <cerrno>

namespace platform {

namespace {

class AlsaOutput final : public SoundOutput {
public:
    AlsaOutput(snd_pcm_t* device, int channelCount) : _device(device), _channelCount(channelCount) {}
    ~AlsaOutput() override {
        snd_pcm_drop(_device);
        snd_pcm_close(_device);
    }

    bool play(std::span<const float> samples) override {
        const size_t channelCount = static_cast<size_t>(_channelCount);
        // Counts whole frames: of 7 samples for two channels, 3 frames are written and the last
        // sample is left out. After a partial write, a wait or a recovery the loop goes on with
        // what remains.
        while (samples.size() >= channelCount) {
            const snd_pcm_sframes_t written = snd_pcm_writei(_device, samples.data(), samples.size() / channelCount);
            if (written == -EAGAIN && !waitForRoom())
                return false;
            if (written < 0 && written != -EAGAIN && snd_pcm_recover(_device, static_cast<int>(written), 1) < 0)
                return false;
            if (written > 0)
                samples = samples.subspan(static_cast<size_t>(written) * channelCount);
        }
        return true;
    }

    std::optional<int> delay() override {
        snd_pcm_sframes_t frames = 0;
        const int error = snd_pcm_delay(_device, &frames);
        if (error == -EPIPE)
            return 0; // it has run dry
        if (error < 0)
            return std::nullopt;
        return static_cast<int>(std::clamp<snd_pcm_sframes_t>(frames, 0, 1 << 20));
    }

private:
    // Another program may have taken the card from the desktop, which then plays nothing and says so to nobody.
    bool waitForRoom() {
        constexpr int longestWait = 4000; // milliseconds; a desktop that was silent may take two seconds to begin
        constexpr int step = 20;
        int answer = 0;
        for (int time = 0; answer == 0 && time < longestWait && isWorthWaiting(); time += step)
            answer = snd_pcm_wait(_device, step);
        return answer > 0 || (answer < 0 && snd_pcm_recover(_device, answer, 1) >= 0);
    }

    snd_pcm_t* _device;
    int _channelCount;
};

SoundOutput::Opener& getOpener() {
    static SoundOutput::Opener opener;
    return opener;
}

} // namespace

void SoundOutput::replaceWith(Opener opener) { getOpener() = std::move(opener); }

std::unique_ptr<SoundOutput> SoundOutput::open(const Format& format) {
    if (getOpener())
        return getOpener()(format);
    silenceAlsaMessages();
    snd_pcm_t* device = nullptr;
    if (snd_pcm_open(&device, "default", SND_PCM_STREAM_PLAYBACK, SND_PCM_NONBLOCK) < 0)
        return nullptr;
    // Owns the handle before the parameters are set, so that a refusal there closes the device
    // too.
    std::unique_ptr<SoundOutput> output = std::make_unique<AlsaOutput>(device, format.channelCount);
    // Three blocks of 512 frames at 48000 Hz ask for 32000 microseconds; beginning with a long
    // long keeps the product from overflowing an int.
    const auto microseconds = 1'000'000LL * format.frameCount * format.blockCount / format.sampleRate;
    const bool isReady =
        snd_pcm_set_params(device, SND_PCM_FORMAT_FLOAT, SND_PCM_ACCESS_RW_INTERLEAVED,
                           static_cast<unsigned>(format.channelCount), static_cast<unsigned>(format.sampleRate), 1,
                           static_cast<unsigned>(microseconds)) >= 0;
    return isReady ? std::move(output) : nullptr;
}

} // namespace platform
