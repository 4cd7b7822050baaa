#include "tools/Play/SongRenderer.h"

#include "Host/HostException.h"
#include "Platform/Platform.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tools/Play/Progress.h"
#include "tools/Play/WithPool.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double restAtEnd = 0.5; // seconds
constexpr float highestPeak = 0.9f;

/// Puts the draft in the place of the file, or leaves nothing of it.
class Draft {
public:
    explicit Draft(const std::string& path) : _path(path) {}
    ~Draft() { platform::removeFile(getPath()); }

    std::string getPath() const { return _path + ".new"; }
    void replaceFile() const {
        if (!platform::replaceFile(getPath(), _path))
            throw HostException(_path + ": " + platform::errorText(platform::lastError()));
    }

private:
    std::string _path;
};

} // namespace

void SongRenderer::render(const HostSong& song, std::span<const SongPlayer::Track> tracks, const std::string& path,
                          Progress& progress) const {
    const auto frameCount = static_cast<int64_t>((song.getDuration() + restAtEnd) * _sampleRate);
    std::vector<float> left(static_cast<size_t>(_bufferSize)), right(left);
    const auto play = [&](int64_t framesBefore, auto&& take) {
        SongPlayer player(_plugIn, song, tracks, _sampleRate);
        for (int64_t frame = 0; frame < frameCount; frame += _bufferSize) {
            progress.show("Playing", static_cast<size_t>(framesBefore + frame), static_cast<size_t>(2 * frameCount));
            const auto count = static_cast<size_t>(std::min<int64_t>(_bufferSize, frameCount - frame));
            player.play(std::span(left).first(count), std::span(right).first(count));
            withPool([&] { take(static_cast<int32_t>(count)); });
        }
    };

    const Draft draft(path);
    const ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
    file->openForWriting(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(draft.getPath())),
                         ZKSoundFileWAVE, ZKAudioStereo, _sampleRate, ZKAudioInt16);
    float peak = 0;
    play(0, [&](int32_t count) {
        for (int32_t frame = 0; frame < count; ++frame)
            peak = std::max(
                {peak, std::abs(left[static_cast<size_t>(frame)]), std::abs(right[static_cast<size_t>(frame)])});
    });
    const float gain = peak > 0 ? highestPeak / peak : 1;
    play(frameCount, [&](int32_t count) {
        for (std::vector<float>* channel : {&left, &right})
            for (float& sample : *channel)
                sample *= gain;
        float* channels[] = {left.data(), right.data()};
        file->appendSamples(channels, count);
    });
    file->close();
    draft.replaceFile();
}
