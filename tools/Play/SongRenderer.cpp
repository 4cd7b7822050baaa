#include "tools/Play/SongRenderer.h"

#include "Platform/FreePath.h"
#include "Platform/Platform.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tools/Play/Progress.h"
#include "tools/Play/WithPool.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr float highestPeak = 0.9f;
/// Sound files hold nothing above 1, and nobody knows how loud a song is before its end. Floats lose nothing by that.
constexpr float draftGain = 1.0f / 256;

ZKFilePath* createFilePath(const std::string& path) {
    return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path));
}

/// Nothing is left of it when the program ends before its end.
ZKRef<ZKSoundFile> createSoundFile(const std::string& path, double sampleRate, ZKAudioSampleFormat sampleFormat) {
    ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
    file->setCanRepeat(true);
    file->openForWriting(createFilePath(path), ZKSoundFileWAVE, ZKAudioStereo, sampleRate, sampleFormat);
    return file;
}

/// The file goes as soon as nobody reads it any more.
ZKRef<ZKSoundFile> openOnce(const std::string& path) {
    const ZKScopeExit end([&] { platform::removeFile(path); });
    ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
    file->openForReading(createFilePath(path));
    return file;
}

void scale(std::span<float> samples, float gain) {
    for (float& sample : samples)
        sample *= gain;
}

float findPeak(std::span<const float> samples) {
    float peak = 0;
    for (const float sample : samples)
        peak = std::max(peak, std::abs(sample));
    return peak;
}

} // namespace

double SongRenderer::getLongestDuration(double sampleRate) {
    constexpr double greatestFileLength = std::numeric_limits<uint32_t>::max();
    constexpr double draftFrameLength = 2 * sizeof(float);
    return greatestFileLength / draftFrameLength / sampleRate;
}

void SongRenderer::render(const HostSong& song, std::span<const SongPlayer::Track> tracks, const std::string& path,
                          Progress& progress) const {
    const std::string draftPath = platform::freePath(path + ".draft", "");
    ZKRef<ZKSoundFile> draft = createSoundFile(draftPath, _sampleRate, ZKAudioFloat32);
    const float peak = play(song, tracks, draft, progress);
    draft->close();
    draft = openOnce(draftPath);
    const ZKRef<ZKSoundFile> result = createSoundFile(path, _sampleRate, ZKAudioInt16);
    const float gain = (peak > 0 ? highestPeak / peak : 1) / draftGain;
    std::vector<float> left(static_cast<size_t>(_bufferSize)), right(left);
    float* const channels[] = {left.data(), right.data()};
    const int32_t frameCount = draft->getSampleCount();
    for (int32_t frame = 0; frame < frameCount; frame += _bufferSize) {
        const int32_t count = std::min(_bufferSize, frameCount - frame);
        withPool([&] {
            if (!draft->readSamples(channels, frame, count))
                throw std::runtime_error(draftPath + " cannot be read.");
            for (float* channel : channels)
                scale({channel, static_cast<size_t>(count)}, gain);
            result->appendSamples(channels, count);
        });
    }
    result->close();
}

/// Answers how loud the song is.
float SongRenderer::play(const HostSong& song, std::span<const SongPlayer::Track> tracks, ZKSoundFile* file,
                         Progress& progress) const {
    constexpr float silence = 0.0003f;
    const auto songLength = static_cast<size_t>(song.getDuration() * _sampleRate);
    SongPlayer player(_plugIn, song, tracks, _sampleRate);
    std::vector<float> left(static_cast<size_t>(_bufferSize)), right(left);
    float* const channels[] = {left.data(), right.data()};
    float peak = 0, lastPeak = 1;
    for (size_t frame = 0; frame < songLength || lastPeak > silence; frame += left.size()) {
        progress.show("Playing", std::min(frame, songLength), songLength);
        player.play(left, right);
        lastPeak = std::max(findPeak(left), findPeak(right));
        peak = std::max(peak, lastPeak);
        withPool([&] {
            scale(left, draftGain);
            scale(right, draftGain);
            file->appendSamples(channels, _bufferSize);
        });
    }
    return peak;
}
