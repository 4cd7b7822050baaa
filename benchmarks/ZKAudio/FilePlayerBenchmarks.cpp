/*
 * Times the file player, which plays a 44100 Hz file at 48000 Hz, against libsamplerate's linear
 * converter working on the same sound in memory. A manual timer service is installed before the
 * player is made and advanced by hand after each buffer, so work that hangs on timers falls into
 * the measured job. The inner block ends the player's reference before that service is taken away.
 */
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"
#include "tests/Platform/TestFolder.h"

#include <samplerate.h>

#include <cmath>
#include <stdexcept>
#include <vector>

namespace {

constexpr int32_t fileRate = 44100;
constexpr int32_t playerRate = 48000;
constexpr int32_t bufferSize = 512;
// Twenty seconds, or 882000 frames a channel.
constexpr int32_t frameCount = 20 * fileRate;

// A tone, one row a channel.
std::vector<std::vector<float>> makeSound() {
    std::vector<std::vector<float>> channels(2, std::vector<float>(frameCount));
    for (size_t channel = 0; channel < channels.size(); ++channel)
        for (size_t frame = 0; frame < frameCount; ++frame)
            channels[channel][frame] = std::sin(static_cast<float>(frame * (channel + 1)) / 100);
    return channels;
}

// Takes the channels by value, since appendSamples gets pointers to writable samples and the
// caller's are const. The file is closed before it is opened again for reading, so that it is
// complete by then.
ZKSoundFile* makeSoundFile(const std::string& path, std::vector<std::vector<float>> channels) {
    ZKFilePath* filePath = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path));
    ZKSoundFile* file =
        ZKSoundFile::soundFileForWriting(filePath, ZKSoundFileWAVE, ZKAudioStereo, fileRate, ZKAudioFloat32);
    float* buffers[] = {channels[0].data(), channels[1].data()};
    file->appendSamples(buffers, frameCount);
    file->close();
    return ZKSoundFile::soundFileWithPath(filePath);
}

// Converts interleaved frames from memory, and begins anew at the end.
class Converter {
public:
    explicit Converter(const std::vector<std::vector<float>>& channels) {
        // Puts the two samples of a frame side by side, so frame n begins at index 2n. _position
        // counts frames and is doubled where it is used as an index.
        for (size_t frame = 0; frame < frameCount; ++frame)
            for (const auto& channel : channels)
                _frames.push_back(channel[frame]);
    }
    ~Converter() { src_delete(_state); }

    void convert(float* out) {
        SRC_DATA data = {};
        data.data_in = &_frames[static_cast<size_t>(_position) * 2];
        // Offers everything up to the end; the converter takes what it needs. For 512 frames that
        // is about 512 * 44100 / 48000 = 470.
        data.input_frames = frameCount - _position;
        data.data_out = out;
        data.output_frames = bufferSize;
        data.src_ratio = static_cast<double>(playerRate) / fileRate;
        if (src_process(_state, &data) != 0 || data.output_frames_gen != bufferSize)
            throw std::runtime_error("The converter has failed.");
        _position += data.input_frames_used;
        // Begins anew while there is still a reserve: with at least 1024 frames left, the next
        // call cannot run out of the 470 or so it needs. The converter keeps its state across the
        // jump.
        if (_position + 2 * bufferSize > frameCount)
            _position = 0;
    }

private:
    SRC_STATE* const _state = src_new(SRC_LINEAR, 2, nullptr);
    std::vector<float> _frames;
    long _position = 0;
};

} // namespace

// We also read the file, have it in memory in time and apply a gain.
ZK_COMPARE("play 512 stereo frames of a 44100 Hz file at 48000 Hz", 1.0) {
    ZKPoolScope pool;
    const TestFolder folder;
    const auto channels = makeSound();
    ZKManualTimerService timers;
    ZKTimerService::installService(&timers);
    {
        const ZKRef<ZKAudioFilePlayer> player = ZKNew<ZKAudioFilePlayer>();
        player->setOutputChannelFormat(ZKAudioStereo);
        player->setBufferSize(bufferSize);
        player->setSampleRate(playerRate);
        // The measured runs may take more than the 20 seconds in the file.
        player->setLoops(true);
        player->run();
        player->setSoundFile(makeSoundFile(folder / "file.wav", channels));
        const ZKAudioChannels out = ZKAudioMakeChannels(bufferSize, ZKAudioStereo);

        Converter converter(channels);
        std::vector<float> convertedFrames(2 * bufferSize);
        compare(
            [&] {
                player->process(nullptr, out.get(), bufferSize);
                // Moves the clock on by what the buffer lasts, 512 / 48000 s or about 10.7 ms, as
                // if it had been played.
                timers.advance(static_cast<double>(bufferSize) / playerRate);
            },
            [&] { converter.convert(convertedFrames.data()); });
        player->stop();
    }
    ZKTimerService::installService(nullptr);
}
