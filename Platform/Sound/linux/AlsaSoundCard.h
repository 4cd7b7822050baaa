#pragma once

#include "Platform/Sound/SoundCard.h"
#include "Platform/Sound/linux/AlsaDelays.h"
#include "Platform/Threads.h"

#include <alsa/asoundlib.h>

namespace platform {

struct AlsaDevice {
    std::string name;
    std::string address; ///< in the kernel, such as "hw:1,0"
    bool isOfDesktop = false;
    bool hasInput = true;
    bool hasOutput = true;
};

/// One direction of a card. Its samples are floats, which the library converts; its rate is the card's own.
class AlsaStream {
public:
    AlsaStream() = default;
    ~AlsaStream();
    AlsaStream(const AlsaStream&) = delete;
    AlsaStream& operator=(const AlsaStream&) = delete;

    // These answer an error's number, 0 for none.

    int open(const AlsaDevice& device, snd_pcm_stream_t direction);
    int prepare(int channelCount, double sampleRate, int frameCount);
    /// From now on recorded frames come, or silence is played.
    int start();
    /// Until there is a buffer to read, or room for one.
    int wait();
    int read(int half);
    /// From that frame on.
    int write(int half, int firstFrame);
    /// Reads so many frames for nobody.
    int skip(int frameCount);

    bool isOpen() const { return _pcm != nullptr; }
    int channelCount() const { return _channelCount; }
    int smallestBuffer() const { return _smallestBuffer; }
    int greatestBuffer() const { return _greatestBuffer; }
    bool canRunAt(double sampleRate) const;
    SoundCard::Channel channel(int index) const;
    /// Frames that wait in the card: recorded ones, or those that are still to be heard.
    int delay() const;
    /// Frames that can be read or written at once.
    int available() const;
    /// Whether nothing waits to be heard.
    bool hasRunDry() const;

private:
    int readLimits(const AlsaDevice& device, snd_pcm_stream_t direction);

    snd_pcm_t* _pcm = nullptr;
    bool _isInput = false;
    int _channelCount = 0;
    int _smallestBuffer = 0;
    int _greatestBuffer = 0;
    snd_pcm_uframes_t _frameCount = 0;
    snd_pcm_uframes_t _capacity = 0;
    std::vector<float> _samples;               ///< of all channels, both halves of each
    std::array<std::vector<void*>, 2> _halves; ///< where each channel's half begins
    std::vector<void*> _places;                ///< from which each channel is being written
};

class AlsaSoundCard final : public SoundCard {
public:
    /// Null, and the error, when somebody else has the card, or it is gone.
    static std::unique_ptr<AlsaSoundCard> open(const AlsaDevice& device, Error& error);
    ~AlsaSoundCard() override;

    int inputCount() const override { return _input.channelCount(); }
    int outputCount() const override { return _output.channelCount(); }
    std::optional<BufferSizes> bufferSizes() const override;
    bool canRunAt(double sampleRate) const override;
    double sampleRate() const override { return _sampleRate; }
    bool setSampleRate(double sampleRate) override;
    bool createBuffers(int inputCount, int outputCount, int frameCount, SoundCardClient& client) override;
    Channel input(int index) const override;
    Channel output(int index) const override;
    std::optional<SoundCardLatencies> latencies() const override { return std::nullopt; }
    void measureLatencies() override { _measuresLatencies = true; }
    bool start() override;
    int showControlPanel() override;

private:
    int startStreams();
    int startOutput();
    void processUntilEnd();
    int processBuffer(int half);
    int play(int half);
    void spareInput();
    void noticeLateInput();
    bool isOutputStuck();

    AlsaStream _input;
    AlsaStream _output;
    double _sampleRate = 0; ///< 0 until one is set
    int _frameCount = 0;
    SoundCardClient* _client = nullptr;
    int64_t _position = 0;
    int _bufferCount = 0;        ///< since the last start
    int _shortRunCount = 0;      ///< how often in turn the output ran dry soon after its start, for want of input
    int _sparedFrames = 0;       ///< of the input, that are kept at a start
    int _lateFrames = 0;         ///< of what is played next, that come too late to be heard
    bool _isOutputLate = false;  ///< it has run dry, and starts anew once all that has come in is recorded
    bool _waitsForInput = false; ///< whether the next buffer had not come in as it was asked for
    AlsaDelays _delays;
    double _lastSupplied = 0; ///< when something was left to be heard as the next buffer came
    std::atomic<bool> _measuresLatencies{false};
    std::atomic<bool> _isEnding{false};
    Thread _thread;
};

} // namespace platform
