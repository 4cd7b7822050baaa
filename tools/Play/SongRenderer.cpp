#include "tools/Play/SongRenderer.h"

#include "Host/HostException.h"
#include "Platform/Platform.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/Files/ZKOwnFilePath.h"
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

/// A sound file that goes when it is not needed any more.
class Draft {
public:
    Draft(std::string path, double sampleRate, ZKAudioSampleFormat sampleFormat) : _path(std::move(path)) {
        _file->openForWriting(getFilePath(), ZKSoundFileWAVE, ZKAudioStereo, sampleRate, sampleFormat);
    }
    ~Draft() { platform::removeFile(_path); }

    ZKSoundFile* getFile() const { return _file; }
    void readAgain() {
        _file->close();
        _file = ZKNew<ZKSoundFile>();
        _file->openForReading(getFilePath());
    }
    void moveTo(const std::string& path) const {
        _file->close();
        if (!platform::replaceFile(_path, path))
            throw HostException(path + ": " + platform::errorText(platform::lastError()));
    }

private:
    ZKFilePath* getFilePath() const {
        return ZKOwnFilePath::createWithPosixPath(ZKString::createWithUTF8String(_path));
    }

    std::string _path;
    ZKRef<ZKSoundFile> _file = ZKNew<ZKSoundFile>();
};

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
    Draft draft(path + ".draft", _sampleRate, ZKAudioFloat32);
    const float peak = play(song, tracks, draft.getFile(), progress);
    draft.readAgain();
    const Draft result(path + ".new", _sampleRate, ZKAudioInt16);
    const float gain = (peak > 0 ? highestPeak / peak : 1) / draftGain;
    std::vector<float> left(static_cast<size_t>(_bufferSize)), right(left);
    float* const channels[] = {left.data(), right.data()};
    const int32_t frameCount = draft.getFile()->getSampleCount();
    for (int32_t frame = 0; frame < frameCount; frame += _bufferSize) {
        const int32_t count = std::min(_bufferSize, frameCount - frame);
        withPool([&] {
            if (!draft.getFile()->readSamples(channels, frame, count))
                throw std::runtime_error(path + ".draft cannot be read.");
            for (float* channel : channels)
                scale({channel, static_cast<size_t>(count)}, gain);
            result.getFile()->appendSamples(channels, count);
        });
    }
    result.moveTo(path);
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
