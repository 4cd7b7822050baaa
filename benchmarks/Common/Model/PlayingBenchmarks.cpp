/*
 * Measures how fast the play modes of a phrase turn 10 s of recording into sound, against
 * SoundTouch, Rubber Band or one another. Voice wraps a phrase that plays the shared recording at
 * a fixed tempo and pitch, and goes back to the start before the recording runs out. The peers get
 * the same samples, tempo and pitch in buffers of the same size. Other comparisons set many voices
 * against one, and one mode against another.
 */
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "benchmarks/Support/Comparison.h"
#include "tests/Common/Model/Playing/SampleMeasures.h"

#include <rubberband/RubberBandStretcher.h>
#include <soundtouch/SoundTouch.h>

#include <cmath>
#include <memory>

namespace {

constexpr int32_t bufferSize = 512;
constexpr int32_t length = 10 * 44100;
constexpr double tempo = 1.1;
// 2 to the power of 2/12.
constexpr double pitch = 1.122462; // two semitones

// Built at the first call and shared by all voices and peers afterwards, so the building falls
// into a timed round only if nobody has asked for it before.
const SampleRecording& getRecording() {
    static const SampleRecording recording = [] {
        SampleRecording tone = makeTone([](double time) { return 200 + 20 * std::sin(5 * time); }, 1000, 2);
        std::vector<float>& sound = tone.channels[0];
        // A copy, since insert may move the vector's memory and its source must not lie in the
        // vector itself. Whole copies are appended, so the sound may end up longer than length.
        const std::vector<float> part = sound;
        while (sound.size() < length)
            sound.insert(sound.end(), part.begin(), part.end());
        return tone;
    }();
    return recording;
}

/// Plays the whole recording, again and again.
class Voice {
public:
    explicit Voice(int32_t playMode) : _phrase(getRecording(), playMode) {
        // Nobody refills its memory here.
        ZKSoundFile::setCacheBufferDuration(length / 44100.0);
        _phrase.getSegment()->stop();
        _phrase.getSegment()->start(0);
        _phrase.tempo = tempo;
        _phrase.getMelodyValues()->melodyPitchRatio = pitch;
    }

    void play(int32_t frameCount) {
        _buffer.resize(static_cast<size_t>(frameCount));
        // Clears what the last call left, so each buffer starts from silence.
        std::fill(_buffer.begin(), _buffer.end(), 0.0f);
        float* out[] = {_buffer.data()};
        _phrase.playBuffer(out, frameCount);
        // Starts over when fewer than four buffers remain, so that no call runs past the end. With
        // 512 frames that is after frame 438,952, at about 9.95 s.
        if (_phrase.songTime * 44100 > length - 4 * frameCount)
            _phrase.songTime = 0;
    }
    void playAll() {
        // At tempo 1.1 the 441,000 recorded frames last for 400,909 played ones, which takes 784
        // buffers.
        for (int32_t frame = 0; frame < length / tempo; frame += bufferSize)
            play(bufferSize);
    }

private:
    SamplePhrase _phrase;
    std::vector<float> _buffer;
};

void compareWithSoundTouch(const Comparison& compare, int32_t playMode) {
    ZKPoolScope pool;
    Voice voice(playMode);
    std::vector<float> received(4 * bufferSize);
    compare([&] { voice.playAll(); },
            [&] {
                soundtouch::SoundTouch soundTouch;
                soundTouch.setSampleRate(44100);
                soundTouch.setChannels(1);
                soundTouch.setTempo(tempo);
                soundTouch.setPitch(pitch);
                // Only whole buffers go in: 861 of them, which leaves out the last 168 frames.
                for (int32_t frame = 0; frame + bufferSize <= length; frame += bufferSize) {
                    soundTouch.putSamples(&getRecording().channels[0][static_cast<size_t>(frame)], bufferSize);
                    // Takes out all that is ready before the next buffer goes in, so the output
                    // doesn't pile up. What SoundTouch still holds after the last buffer is never
                    // fetched.
                    while (soundTouch.receiveSamples(received.data(), 4 * bufferSize) > 0) {
                    }
                }
            });
}

// One buffer of many voices, beside as many buffers of one.
void compareManyWithOne(const Comparison& compare, int32_t playMode) {
    constexpr int32_t voiceCount = 32;
    constexpr int32_t smallBuffer = 128;
    ZKPoolScope pool;
    std::vector<std::unique_ptr<Voice>> voices;
    for (int32_t i = 0; i < voiceCount; ++i)
        voices.push_back(std::make_unique<Voice>(playMode));
    Voice one(playMode);
    // Both sides play 32 × 128 = 4,096 frames. They differ in that the first goes through the
    // state of 32 phrases, while the second stays with one, so a ratio above 1 is the price of
    // changing voices.
    compare(
        [&] {
            for (const auto& voice : voices)
                voice->play(smallBuffer);
        },
        [&] {
            for (int32_t i = 0; i < voiceCount; ++i)
                one.play(smallBuffer);
        });
}

} // namespace

ZK_COMPARE("play 10 s resampled along a time map", 0.7) { compareWithSoundTouch(compare, 3); }
ZK_COMPARE("play 10 s smoothly by periods", 0.7) { compareWithSoundTouch(compare, 5); }
ZK_COMPARE("play 10 s crisply by periods", 1.5) { compareWithSoundTouch(compare, 6); }

ZK_COMPARE("play 10 s with the vocoder", 0.3) {
    using RubberBand::RubberBandStretcher;
    ZKPoolScope pool;
    Voice voice(4);
    std::vector<float> received(4 * bufferSize);
    compare([&] { voice.playAll(); },
            [&] {
                // The time ratio is output length over input length, hence the reciprocal: tempo
                // 1.1 gives about 0.909.
                RubberBandStretcher stretcher(
                    44100, 1, RubberBandStretcher::OptionProcessRealTime | RubberBandStretcher::OptionEngineFaster,
                    1 / tempo, pitch);
                for (int32_t frame = 0; frame + bufferSize <= length; frame += bufferSize) {
                    const float* in[] = {&getRecording().channels[0][static_cast<size_t>(frame)]};
                    float* out[] = {received.data()};
                    stretcher.process(in, bufferSize, false);
                    // available() turns negative only after a block marked as final, and none is
                    // sent here, so the loop ends at 0.
                    while (const int available = stretcher.available())
                        stretcher.retrieve(out, static_cast<size_t>(std::min(available, 4 * bufferSize)));
                }
            });
}

ZK_COMPARE("32 voices smoothly by periods, and 32 times one", 1.1) { compareManyWithOne(compare, 5); }
ZK_COMPARE("32 voices crisply by periods, and 32 times one", 1.1) { compareManyWithOne(compare, 6); }

// Chords go through the vocoder, melodies by periods.
ZK_COMPARE("play 10 s of chords, and of a melody", 10) {
    // Both voices play the same recording and differ only in their mode, so the ratio compares the
    // modes and not the music.
    ZKPoolScope pool;
    Voice chords(4);
    Voice melody(5);
    compare([&] { chords.playAll(); }, [&] { melody.playAll(); });
}
