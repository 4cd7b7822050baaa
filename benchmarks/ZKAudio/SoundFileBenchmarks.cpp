#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"

#include <algorithm>
#include <filesystem>
#include <sndfile.h>
#include <string>
#include <unistd.h>
#include <vector>

// Ten minutes of stereo, beside libsndfile with the same file. The disk takes no part: the file stays in memory.

namespace {

constexpr int32_t sampleRate = 44100;
constexpr int32_t frameCount = 600 * sampleRate;
constexpr int32_t framesPerBuffer = 16384;
constexpr int32_t channelCount = 2;

// A path that is free, and whose file goes with this object.
class TemporaryFile {
public:
    explicit TemporaryFile(const char* extension)
        : _path("/dev/shm/sound-benchmark-" + std::to_string(getpid()) + extension) {}
    ~TemporaryFile() { std::filesystem::remove(_path); }
    TemporaryFile(const TemporaryFile&) = delete;

    const char* getPath() const { return _path.c_str(); }
    ZKFilePath* getFilePath() const { return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(_path)); }

private:
    std::string _path;
};

std::vector<float> makeNoise(int32_t count) {
    std::vector<float> samples(static_cast<size_t>(count));
    uint32_t random = 1;
    for (float& sample : samples)
        sample = static_cast<float>(static_cast<int32_t>(random = random * 1664525 + 1013904223)) / 2147483648.0f;
    return samples;
}

template <class Work>
void forEachBuffer(Work&& work) {
    for (int32_t done = 0; done < frameCount; done += framesPerBuffer)
        work(std::min(framesPerBuffer, frameCount - done));
}

void writeWithPeer(const char* path, int format, const std::vector<float>& interleaved) {
    SF_INFO info{.samplerate = sampleRate, .channels = channelCount, .format = format};
    SNDFILE* file = sf_open(path, SFM_WRITE, &info);
    forEachBuffer([&](int32_t frames) { sf_writef_float(file, interleaved.data(), frames); });
    sf_close(file);
}

void compareReading(const Comparison& compare, const char* extension, int format) {
    const TemporaryFile file(extension);
    writeWithPeer(file.getPath(), format, makeNoise(channelCount * framesPerBuffer));
    std::vector<float> samples(channelCount * framesPerBuffer);
    compare(
        [&] {
            ZKPoolScope pool;
            ZKSoundFile* soundFile = ZKSoundFile::soundFileWithPath(file.getFilePath());
            float* const buffers[] = {samples.data(), samples.data() + framesPerBuffer};
            int64_t start = 0;
            forEachBuffer([&](int32_t frames) {
                soundFile->readSamples(buffers, start, frames);
                start += frames;
            });
        },
        [&] {
            SF_INFO info{};
            SNDFILE* soundFile = sf_open(file.getPath(), SFM_READ, &info);
            forEachBuffer([&](int32_t frames) { sf_readf_float(soundFile, samples.data(), frames); });
            sf_close(soundFile);
        });
}

} // namespace

ZK_COMPARE("read 10 minutes of 16-bit WAVE", 1.0) { compareReading(compare, ".wav", SF_FORMAT_WAV | SF_FORMAT_PCM_16); }
ZK_COMPARE("read 10 minutes of 24-bit AIFF", 1.0) {
    compareReading(compare, ".aif", SF_FORMAT_AIFF | SF_FORMAT_PCM_24);
}

ZK_COMPARE("write 10 minutes of float WAVE", 1.1) {
    const TemporaryFile file(".wav");
    std::vector<float> samples = makeNoise(channelCount * framesPerBuffer);
    compare(
        [&] {
            ZKPoolScope pool;
            ZKSoundFile* soundFile = ZKSoundFile::soundFileForWriting(file.getFilePath(), ZKSoundFileWAVE,
                                                                      ZKAudioStereo, sampleRate, ZKAudioFloat32);
            float* const buffers[] = {samples.data(), samples.data() + framesPerBuffer};
            forEachBuffer([&](int32_t frames) { soundFile->appendSamples(buffers, frames); });
            soundFile->close();
        },
        [&] { writeWithPeer(file.getPath(), SF_FORMAT_WAV | SF_FORMAT_FLOAT, samples); });
}
