#include "Host/HostPlayer.h"

#include "Host/HostInstance.h"
#include "Platform/Sound/SoundOutput.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <vector>

HostPlayer::HostPlayer(HostInstance& instance, int32_t sampleRate, int32_t bufferSize, const std::string& soundFile)
    : _instance(instance), _sampleRate(sampleRate), _bufferSize(bufferSize), _soundFile(soundFile) {
    std::shared_ptr<platform::SoundOutput> output =
        platform::SoundOutput::open({instance.getChannelCount(), sampleRate, bufferSize});
    _hasLoudspeakers = output != nullptr;
    _thread = platform::Thread::start([this, output = std::move(output)] {
        platform::setCurrentThreadPriority(platform::ThreadPriority::timeCritical);
        if (!output)
            return ZKEnter([this] { playFile(); });
        std::vector<float> frames(static_cast<size_t>(_bufferSize * _instance.getChannelCount()));
        renderUntilEnd([&](std::span<float* const> channels) {
            auto place = frames.begin();
            for (int32_t frame = 0; frame < _bufferSize; ++frame)
                for (const float* channel : channels)
                    *place++ = channel[frame];
            if (!output->play(frames)) // nobody waits for the sound any more
                platform::sleepFor(platform::Milliseconds(1000LL * _bufferSize / _sampleRate));
        });
    });
}

HostPlayer::~HostPlayer() {
    _isEnding = true;
    _thread.join();
}

template <class Take>
void HostPlayer::renderUntilEnd(Take take) {
    const auto channelCount = static_cast<size_t>(_instance.getChannelCount());
    std::vector<std::vector<float>> buffers(channelCount, std::vector<float>(static_cast<size_t>(_bufferSize)));
    std::vector<float*> channels;
    for (std::vector<float>& buffer : buffers)
        channels.push_back(buffer.data());
    while (!_isEnding) {
        _instance.play(std::span<const PlugInMidiPacket>(), channels, _bufferSize);
        take(channels);
    }
}

// Nothing but the clock says when the next buffer is due.
void HostPlayer::playFile() {
    const ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
    file->openForWriting(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(_soundFile)), ZKSoundFileWAVE,
                         _instance.getChannelCount(), _sampleRate, ZKAudioInt16);
    const double start = platform::monotonicSeconds();
    int64_t frameCount = 0;
    renderUntilEnd([&](std::span<float* const> channels) {
        const ZKPoolScope pool;
        file->appendSamples(channels.data(), _bufferSize);
        frameCount += _bufferSize;
        const double due = start + static_cast<double>(frameCount) / _sampleRate;
        const double wait = due - platform::monotonicSeconds();
        if (wait > 0)
            platform::sleepFor(platform::Milliseconds(static_cast<int64_t>(wait * 1000)));
    });
    file->close();
}
