/*
 * Times the drawing of a waveform picture from a long sound file against merely reading all of its
 * samples. TenMinutes writes the file when it is created and removes it at its end, so it has to
 * live as long as the comparison.
 */
#include "Common/UserInterface/SoundFiles/SXSoundFileOverView.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"

#include <filesystem>
#include <unistd.h>

namespace {

constexpr int32_t sampleRate = 44100;
// 26,460,000 samples, which take 1,615 buffers.
constexpr int32_t sampleCount = 600 * sampleRate;
constexpr int32_t samplesPerBuffer = 16384;

/// Ten minutes of noise in memory, which go with this object.
class TenMinutes {
public:
    TenMinutes() {
        std::vector<float> noise(samplesPerBuffer);
        uint32_t random = 1;
        // The unsigned product wraps around at 32 bits, which the generator relies on. Read as
        // signed and divided by 2 to the 31st, it gives samples from -1 to 1.
        for (float& sample : noise)
            sample = static_cast<float>(static_cast<int32_t>(random = random * 1664525 + 1013904223)) / 2147483648.0F;
        const ZKPoolScope pool;
        ZKSoundFile* file =
            ZKSoundFile::soundFileForWriting(getPath(), ZKSoundFileWAVE, ZKAudioMono, sampleRate, ZKAudioInt16);
        float* const channels[] = {noise.data()};
        // Repeats the one block of noise over the whole file. The last turn writes only the 16,224
        // samples that are left.
        for (int32_t done = 0; done < sampleCount; done += samplesPerBuffer)
            file->appendSamples(channels, std::min(samplesPerBuffer, sampleCount - done));
        file->close();
    }
    ~TenMinutes() { std::filesystem::remove(_path); }

    ZKFilePath* getPath() const { return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(_path)); }

private:
    // The process number keeps two runs at the same time from writing to one file.
    std::string _path = "/dev/shm/overview-benchmark-" + std::to_string(getpid()) + ".wav";
};

} // namespace

ZK_COMPARE("waveform picture of ten minutes, the first time, beside reading the file", 1.5) {
    const TenMinutes sound;
    const ZKPoolScope outerPool;
    const ZKRef<SXSoundFileOverView> view = ZKNew<SXSoundFileOverView>();
    view->setFilePath(sound.getPath());
    view->setDisplayMode(SXSoundFileOverView::Waveform);
    std::vector<float> samples(samplesPerBuffer);
    compare(
        [&] {
            const ZKPoolScope pool;
            // Without this, rounds after the first could get the finished picture from the cache.
            SXSoundFileOverView::purgeImageCache();
            view->getImage(34, 1000.0F / 600); // as wide as it is on the screen
        },
        [&] {
            const ZKPoolScope pool;
            ZKSoundFile* file = ZKSoundFile::soundFileWithPath(sound.getPath());
            for (int32_t start = 0; start < sampleCount; start += samplesPerBuffer)
                file->getSamplesOfChannelForRange(samples.data(), 0, start, samplesPerBuffer);
        });
}
