/*
 * Keeps an instance sounding from a thread of its own until the player is destroyed. The
 * constructor picks the output, falling back to a sound file, and hands it to the thread, which
 * renders buffer after buffer without messages and interleaves the channels. The instance is only
 * referenced, so it must outlive the player.
 */
#include "Host/HostPlayer.h"

#include "Host/HostException.h"
#include "Host/HostInstance.h"
#include "Platform/Platform.h"
#include "ZKAudio/Sound/ZKSoundFileOutput.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <vector>

namespace {

/// Before the first sound comes, on a thread that can tell nobody. What the file holds stays until then.
void checkSoundFile(const std::string& path) {
    // Asked before opening, which creates a missing file; only a file that this test made is
    // removed again.
    const bool isMissing = !platform::fileInfo(path);
    const platform::OpenMode mode{
        .write = true, .creation = platform::Creation::ifMissing, .othersMayRead = true, .othersMayWrite = false};
    if (!platform::File::open(path, mode))
        throw HostException(path + ": " + platform::errorText(platform::lastError()));
    if (isMissing)
        platform::removeFile(path);
}

/// As many buffers wait as last for 20 ms: the machine may do something else meanwhile.
int32_t getBlockCount(int32_t sampleRate, int32_t bufferSize) {
    constexpr int64_t fewest = 3;
    const int64_t shortestQueue = sampleRate / 50;
    // Rounds up to whole buffers. At 48000 Hz the queue needs 960 frames: buffers of 256 give 4,
    // while buffers of 512 give 2 and are raised to 3.
    return static_cast<int32_t>(std::max(fewest, (shortestQueue + bufferSize - 1) / bufferSize));
}

} // namespace

HostPlayer::HostPlayer(HostInstance& instance, int32_t sampleRate, int32_t bufferSize, const std::string& soundFile)
    : _instance(instance), _sampleRate(sampleRate), _bufferSize(bufferSize) {
    std::shared_ptr<platform::SoundOutput> output = platform::SoundOutput::open(
        {instance.getChannelCount(), sampleRate, bufferSize, getBlockCount(sampleRate, bufferSize)});
    _hasLoudspeakers = output != nullptr;
    if (!output) {
        checkSoundFile(soundFile);
        output = std::make_shared<ZKSoundFileOutput>(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(soundFile)), instance.getChannelCount(),
            sampleRate);
    }
    // Started last, when all that the thread reads is set.
    _thread = platform::Thread::start([this, output = std::move(output)] {
        platform::setCurrentThreadPriority(platform::ThreadPriority::timeCritical);
        playUntilEnd(*output);
    });
}

HostPlayer::~HostPlayer() {
    // The flag is looked at once per buffer, so the join waits until the current one is done.
    _isEnding = true;
    _thread.join();
}

void HostPlayer::playUntilEnd(platform::SoundOutput& output) {
    const auto channelCount = static_cast<size_t>(_instance.getChannelCount());
    std::vector<std::vector<float>> buffers(channelCount, std::vector<float>(static_cast<size_t>(_bufferSize)));
    std::vector<float*> channels;
    for (std::vector<float>& buffer : buffers)
        channels.push_back(buffer.data());
    std::vector<float> frames(static_cast<size_t>(_bufferSize) * channelCount);
    while (!_isEnding) {
        _instance.play(std::span<const PlugInMidiPacket>(), channels, _bufferSize);
        // From one array per channel to frames: left 1, 2 and right 3, 4 become 1, 3, 2, 4.
        auto place = frames.begin();
        for (int32_t frame = 0; frame < _bufferSize; ++frame)
            for (const float* channel : channels)
                *place++ = channel[frame];
        // Sleeps about as long as the buffer would sound, 10 ms for 512 frames at 48000 Hz, so
        // that the loop does not spin.
        if (!output.play(frames)) // nobody waits for the sound any more
            platform::sleepFor(platform::Milliseconds(1000LL * _bufferSize / _sampleRate));
    }
}
