/*
 * Renders in two passes, as the gain that fills the file is known only once the song is over. The
 * first pass plays the song buffer by buffer into a draft of floats, scaled down, and keeps the
 * peak. The second reads the draft back, scales it to the wanted peak and writes it as 16-bit
 * stereo. The draft has to be closed before it is read, and its name goes as soon as it is open.
 * The result carries the maker's name in a chunk, by which hasRendered knows it again.
 */
#include "tools/Play/SongRenderer.h"

#include "Platform/FreePath.h"
#include "Platform/Platform.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tools/Play/Progress.h"
#include "tools/Play/WithPool.h"

#include <sndfile.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr float highestPeak = 0.9f;
/// Sound files hold nothing above 1, and nobody knows how loud a song is before its end. Floats lose nothing by that.
constexpr float draftGain = 1.0f / 256;

constexpr char makerName[] = "Orvo Play";

/// By which a sound file tells the program that has made it.
class MakerChunk : public ZKSoundFileChunk {
    ZK_OBJECT(MakerChunk, ZKSoundFileChunk)
public:
    const char* getChunkID() override { return "LIST"; }
    ZKData* getDataForFile(int64_t, int32_t) override {
        // Ten: the nine characters and the zero at their end, which sizeof counts. It is the low
        // byte of a 32-bit length whose other three bytes are zeros, so it has to fit into a char.
        constexpr char length = sizeof makerName;
        static_assert(length % 2 == 0, "the next chunk begins at an even position");
        // Appending makerName stops before its zero, so the zero is added by hand to match the
        // length. In all 8 + 4 + 10 = 22 bytes.
        const std::string content = std::string("INFOISFT") + length + std::string(3, '\0') + makerName + '\0';
        return ZKData::createWithBytes(content.data(), static_cast<int32_t>(content.size()));
    }
};

ZK_DESCRIBE(MakerChunk);

ZKFilePath* createFilePath(const std::string& path) {
    return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path));
}

/// Nothing is left of it when the program ends before its end.
ZKRef<ZKSoundFile> createSoundFile(const std::string& path, double sampleRate, ZKAudioSampleFormat sampleFormat) {
    ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
    file->setCanRepeat(true);
    ZKDictionary* chunks = ZKDictionary::createWithObjectsAndKeys(
        ZKDictionary::createWithObjectsAndKeys(ZKNew<MakerChunk>().get(), "maker"_zk), "chunks"_zk);
    file->openForWriting(createFilePath(path), ZKSoundFileWAVE, ZKAudioStereo, sampleRate, sampleFormat, false, chunks);
    return file;
}

/// The file goes as soon as nobody reads it any more.
ZKRef<ZKSoundFile> openOnce(const std::string& path) {
    // Runs on every way out, so the draft goes even when it cannot be opened. A file that is open
    // stays readable on Unix after its name is gone.
    const ZKScopeExit end([&] { platform::removeFile(path); });
    ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
    file->openForReading(createFilePath(path));
    return file;
}

/// In seconds. A phrase that is held may have pauses, after which it goes on.
double findEnd(const HostSong& song, std::span<const SongPlayer::Track> tracks) {
    // Parts without a phrase do not count here. A song of 10 seconds with a phrase held until 12
    // ends at 12.
    double end = song.getDuration();
    for (const SongPlayer::Track& track : tracks)
        if (!track.part.sound.phrase.empty())
            end = std::max(end, track.part.getEnd());
    return end;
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

// The draft sets the limit, as its frames take 8 bytes and those of the result only 4. At 44100 Hz
// that gives 4294967295 / 8 / 44100, or about 12174 seconds.
double SongRenderer::getLongestDuration(double sampleRate) {
    constexpr double greatestFileLength = std::numeric_limits<uint32_t>::max();
    constexpr double draftFrameLength = 2 * sizeof(float);
    return greatestFileLength / draftFrameLength / sampleRate;
}

// Programs that write an edited sound put their own name there, or add it.
bool SongRenderer::hasRendered(const std::string& path) {
    SF_INFO info{};
    SNDFILE* const file = sf_open(path.c_str(), SFM_READ, &info);
    const ZKScopeExit end([file] { sf_close(file); });
    // Null when the file cannot be opened or names no program; either way it does not count as
    // rendered.
    const char* const maker = file ? sf_get_string(file, SF_STR_SOFTWARE) : nullptr;
    return maker && std::string(maker) == makerName;
}

void SongRenderer::render(const HostSong& song, std::span<const SongPlayer::Track> tracks, const std::string& path,
                          Progress& progress) const {
    const std::string draftPath = platform::freePath(path + ".draft", "");
    ZKRef<ZKSoundFile> draft = createSoundFile(draftPath, _sampleRate, ZKAudioFloat32);
    const float peak = play(song, tracks, draft, progress);
    draft->close();
    draft = openOnce(draftPath);
    // Made only after the song has been played to its end, so that a failure or a stop while
    // playing leaves the old file alone.
    const ZKRef<ZKSoundFile> result = createSoundFile(path, _sampleRate, ZKAudioInt16);
    // Undoes the draft's gain and brings the peak to 0.9 at once. With a peak of 1.8 it is 0.5 *
    // 256 = 128. A song that is silent throughout has no peak to divide by, and only gets the
    // draft's gain undone.
    const float gain = (peak > 0 ? highestPeak / peak : 1) / draftGain;
    std::vector<float> left(static_cast<size_t>(_bufferSize)), right(left);
    float* const channels[] = {left.data(), right.data()};
    const int32_t frameCount = draft->getSampleCount();
    for (int32_t frame = 0; frame < frameCount; frame += _bufferSize) {
        // The last round may be shorter than the buffer; only this many samples are scaled and
        // written.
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
    constexpr size_t restAtEnd = 512; // frames of silence: in fewer, even a loud sound may only pass zero
    // The least that is played. What still sounds after it is added by the loop below, so the file
    // may be longer.
    const auto songLength = static_cast<size_t>(findEnd(song, tracks) * _sampleRate);
    SongPlayer player(_plugIn, song, tracks, _sampleRate);
    std::vector<float> left(static_cast<size_t>(_bufferSize)), right(left);
    float* const channels[] = {left.data(), right.data()};
    float peak = 0;
    size_t rest = 0;
    // Goes on past the song's end until it has been quiet long enough. With buffers of 128 frames
    // that takes four quiet ones in a row, with 512 a single one. The buffer size has to be above
    // 0, or neither count would grow.
    for (size_t frame = 0; frame < songLength || rest < restAtEnd; frame += left.size()) {
        progress.show("Playing", std::min(frame, songLength), songLength);
        player.play(left, right);
        // Measured before the samples are scaled for the draft, as render expects the peak of what
        // the plug-in played.
        const float newPeak = std::max(findPeak(left), findPeak(right));
        rest = newPeak > silence ? 0 : rest + left.size();
        peak = std::max(peak, newPeak);
        withPool([&] {
            scale(left, draftGain);
            scale(right, draftGain);
            file->appendSamples(channels, _bufferSize);
        });
    }
    return peak;
}
