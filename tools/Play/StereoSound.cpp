/*
 * Holds a stereo sound in memory between two sound files: read fills both channels from a file,
 * level makes a copy of even loudness, and write stores the sound as 16-bit WAVE. Both channels
 * have to be of the same length, as the left one gives the frame count for both. A chunk in the
 * written file tells the key and the beats of a loop.
 */
#include "tools/Play/StereoSound.h"

#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <sndfile.h>

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace {

/// By which a sound file tells its key, and of how many beats it is a loop.
class LoopChunk : public ZKSoundFileChunk {
    ZK_OBJECT(LoopChunk, ZKSoundFileChunk)
public:
    static ZKRef<LoopChunk> create(int32_t key, int32_t beats) {
        ZKRef<LoopChunk> chunk = ZKNew<LoopChunk>();
        chunk->_key = key;
        chunk->_beats = beats;
        return chunk;
    }
    const char* getChunkID() override { return "acid"; }
    ZKData* getDataForFile(int64_t, int32_t) override {
        enum Flags { IsOneShot = 1, HasKey = 2 };
        constexpr int32_t fourQuarters = 4 | 4 << 16;
        // No beats means a sound that is played once, and key 0 means none. Key 60 with 8 beats
        // gives 2; key 0 with 0 beats gives 1.
        const int32_t flags = (_beats == 0 ? IsOneShot : 0) | (_key > 0 ? HasKey : 0);
        std::vector<uint8_t> bytes;
        // Six fields of 32 bits, each with its lowest byte first whatever the machine's own order,
        // make 24 bytes.
        for (const int32_t field : {flags, _key, 0, _beats, fourQuarters, 0})
            for (int32_t shift = 0; shift < 32; shift += 8)
                bytes.push_back(static_cast<uint8_t>(field >> shift));
        return ZKData::createWithBytes(bytes.data(), static_cast<int32_t>(bytes.size()));
    }

private:
    int32_t _key = 0;
    int32_t _beats = 0;
};

ZK_DESCRIBE(LoopChunk);

} // namespace

StereoSound StereoSound::read(const std::string& path) {
    SF_INFO info{};
    SNDFILE* const file = sf_open(path.c_str(), SFM_READ, &info);
    // With no file to ask, libsndfile tells why the last opening failed.
    if (!file)
        throw std::runtime_error("Cannot read " + path + ": " + sf_strerror(nullptr));
    const ZKScopeExit end([file] { sf_close(file); });
    std::vector<float> samples(static_cast<size_t>(info.frames * info.channels));
    sf_readf_float(file, samples.data(), info.frames);
    StereoSound sound;
    const auto channelCount = static_cast<size_t>(info.channels);
    for (size_t index = 0; index < samples.size(); index += channelCount) {
        sound.left.push_back(samples[index]);
        // The last channel of the frame: in mono it is the first one again, so both sides get the
        // same sound. Of more than two channels, those between are dropped.
        sound.right.push_back(samples[index + channelCount - 1]);
    }
    return sound;
}

float StereoSound::findPeak(size_t firstFrame) const {
    float peak = 0;
    for (size_t frame = firstFrame; frame < left.size(); ++frame)
        peak = std::max({peak, std::abs(left[frame]), std::abs(right[frame])});
    return peak;
}

StereoSound StereoSound::level() const {
    // 17640 frames, or 0.4 seconds.
    constexpr size_t momentLength = sampleRate * 2 / 5;
    constexpr double loudness = 0.125; // of the loudest moment, and
    constexpr double highestPeak = 0.9;
    double energy = 0, greatestEnergy = 0;
    const auto getEnergy = [&](size_t frame) {
        return (double(left[frame]) * left[frame] + double(right[frame]) * right[frame]) / 2;
    };
    for (size_t frame = 0; frame < left.size(); ++frame) {
        // A running sum over the last 17640 frames: the new frame comes in and the one that has
        // left the window goes out, so each frame is added and removed once instead of summing
        // every window anew.
        energy += getEnergy(frame) - (frame >= momentLength ? getEnergy(frame - momentLength) : 0);
        greatestEnergy = std::max(greatestEnergy, energy);
    }
    const float peak = findPeak();
    StereoSound sound = *this;
    // Silence stays as it is; both divisions below would be by zero.
    if (peak == 0)
        return sound;
    // The smaller gain wins, so that no peak exceeds 0.9. A steady 0.5 gets 0.125 / 0.5 = 0.25, as
    // its peak would allow 1.8. A single frame of 1 in both channels would get about 16.6 for its
    // loudness, but is held to 0.9. A sound shorter than the window is measured as if silence
    // filled the rest.
    const auto gain =
        static_cast<float>(std::min(loudness / std::sqrt(greatestEnergy / momentLength), highestPeak / peak));
    for (std::vector<float>* channel : {&sound.left, &sound.right})
        for (float& sample : *channel)
            sample *= gain;
    return sound;
}

void StereoSound::write(ZKFilePath* path, int32_t key, int32_t beats) const {
    const ZKRef<LoopChunk> loop = LoopChunk::create(key, beats);
    ZKDictionary* chunks = ZKDictionary::createWithObjectsAndKeys(
        ZKDictionary::createWithObjectsAndKeys(loop.get(), "loop"_zk, nullptr), "chunks"_zk, nullptr);
    const ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
    file->openForWriting(path, ZKSoundFileWAVE, ZKAudioStereo, sampleRate, ZKAudioInt16, false, chunks);
    // This method is const, while appendSamples is given pointers to samples that may be changed,
    // so it gets copies.
    std::vector<float> copy[] = {left, right};
    float* channels[] = {copy[0].data(), copy[1].data()};
    file->appendSamples(channels, static_cast<int32_t>(left.size()));
    file->close();
}
