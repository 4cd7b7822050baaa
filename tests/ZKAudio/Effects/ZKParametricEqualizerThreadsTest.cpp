/*
 * One thread changes gain, frequency and Q and asks for the magnitude while the main thread keeps
 * filtering a constant signal. Both must see sensible numbers throughout.
 */
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>
#include <gtest/gtest.h>
#include <thread>

namespace {

TEST(ZKParametricEqualizerThreads, IsSetAndDrawnWhileItSounds) {
    ZKPoolScope pool;
    const ZKRef<ZKPeakingEqualizer> equalizer = ZKNew<ZKPeakingEqualizer>();
    equalizer->setInputChannelFormat(ZKAudioMono);
    equalizer->setOutputChannelFormat(ZKAudioMono);
    equalizer->setSampleRate(44100);
    equalizer->setBufferSize(16);
    equalizer->run();

    std::atomic<bool> isDone{false};
    std::thread editor([&] {
        for (int32_t turn = 0; turn < 20000; ++turn) {
            // The remainders by 2, 3 and 5 mix the settings into eight combinations.
            equalizer->setDbGain(turn % 2 ? 6.0f : -6.0f);
            equalizer->setFreq(turn % 3 ? 1100.0f : 900.0f);
            equalizer->setQ(turn % 5 ? 1.0f : 0.8f);
            EXPECT_LT(std::abs(equalizer->getMagnitudeAtFrequency(1000)), 6.1f);
        }
        isDone = true;
    });
    float samples[16];
    float* buffers[] = {samples};
    // The flag keeps the sound going until the last edit, and the join comes before stop().
    while (!isDone) {
        std::fill(std::begin(samples), std::end(samples), 0.1f);
        equalizer->process(buffers, buffers, 16);
        EXPECT_LT(std::abs(samples[15]), 10);
    }
    editor.join();
    equalizer->stop();
}

} // namespace
