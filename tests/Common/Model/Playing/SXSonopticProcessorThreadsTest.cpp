/*
 * Renders on one thread while another edits the segment, its mode, its notes and the melody, and
 * takes the segment out and puts it back. Nothing is measured: the test passes if both threads
 * come to their end. The flag has to be set before join(), because the audio thread renders until
 * it sees it.
 */
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "tests/Common/Model/Playing/SampleMeasures.h"

#include <atomic>
#include <cmath>
#include <gtest/gtest.h>
#include <optional>
#include <thread>

namespace {

// The audio thread renders without a pause while everything that it reads is edited.
TEST(SXSonopticProcessorThreadsTest, SoundsOnWhileItIsEdited) {
    ZKPoolScope pool;
    SamplePhrase phrase(makePlucks(0, 0.1, 1), 5);
    std::atomic<bool> isDone = false;
    std::thread audioThread([&] {
        std::vector<float> buffer(128);
        float* out[] = {buffer.data()};
        while (!isDone) {
            phrase.playBuffer(out, 128);
            // Starts over before the recording of one second ends, so there is something to sound
            // throughout the edits.
            if (phrase.songTime > 0.9)
                phrase.songTime = 0;
        }
    });
    SXPlaySegStruct* segment = phrase.getSegment();
    const SXPlayTable<double> notes = segment->get().timeList;
    const auto oneNote = std::make_shared<const std::vector<double>>(
        std::vector<double>{1.5, 1.5, 0, 0, 0, 1, 220, 0, 1, 1, 0, 1, 220, 1});
    for (int32_t i = 0; i < 300; ++i) {
        // In every twentieth round a hold covers all edits, and it is released at the end of the
        // round.
        std::optional<SXSonopticProcessor::Hold> hold;
        if (i % 20 == 0)
            hold.emplace();
        segment->change([&](SXPlaySegment& next) {
            next.playMode = i % 7;
            next.activeStart = 0.001 * (i % 10);
            next.timeList = i % 2 == 0 ? notes : oneNote;
        });
        phrase.getMelodyValues()->melodyPitchRatio = 0.5f + 0.01f * static_cast<float>(i % 100);
        if (i % 10 == 0) {
            segment->stop();
            phrase.getProcessor()->removeSegment(segment);
            phrase.getProcessor()->reset();
            phrase.getProcessor()->addSegment(segment);
            segment->start(0);
        }
    }
    isDone = true;
    audioThread.join();
}

} // namespace
