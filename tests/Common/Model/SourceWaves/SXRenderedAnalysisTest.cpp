/*
 * Checks the analysis that a wave takes from the melody it was rendered from, instead of detecting
 * its own notes. The fixture detects a three-tone phrase and puts it into a melody as a segment.
 * Then render() writes the phrase again at another tempo, fills an empty wave with a recorded
 * pitch and has it take its notes from the melody. The tests compare the result with the tones
 * that went in.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPitchRecorder.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/ZKAudio/SoundFiles/MonoSound.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A phrase of one sound, which is rendered by writing the sound once more.
class SXRenderedAnalysisTest : public Test {
protected:
    void SetUp() override {
        _source = ZKNew<SXSourceWave>();
        ASSERT_TRUE(SXSourceWave::detect(writeSound("Source.wav", 1), _source, nullptr, nullptr));
        _arrangement->addNewTrack();
        _melody = _arrangement->getTrackAtIndex(0)->getMelody();
        ASSERT_TRUE(_segment->initFromDetectedSourceWave(_source));
        _segment->insertIntoMelodyAtTime(_melody, nullptr, 0);
    }
    void TearDown() override {
        _segment->removeFromMelody();
        _arrangement->releaseResources();
        SXSourceWavePool::getSharedPool()->removeSourceWave(_source);
    }

    // Times are divided by the factor, the pitches stay: at 2, the tone from 1.5 to 2.5 s sounds
    // from 0.75 to 1.25 s in a file of 1.5 s.
    ZKFilePath* writeSound(const std::string& name, double tempoFactor) {
        std::vector<SampleTone> tones = _tones;
        for (SampleTone& tone : tones) {
            tone.start /= tempoFactor;
            tone.end /= tempoFactor;
        }
        std::vector<float> samples = renderTones(tones, 3 / tempoFactor, 44100);
        for (float& sample : samples)
            sample *= _gain;
        // Float samples keep values beyond 1, which the test with the raised gain depends on.
        return writeMonoSound(pathOf(_folder / name), std::move(samples), 44100, ZKAudioFloat32);
    }

    bool render(float pitchFactor, double tempoFactor, double start = 0, double end = 3) {
        ZKFilePath* path = writeSound("Rendered.wav", tempoFactor);
        _rendered = ZKNew<SXSourceWave>();
        _rendered->prepareEmptyAnalysis((end - start) / tempoFactor);
        // The recorder takes its size from the wave, so the empty analysis has to be prepared
        // first.
        SXPitchRecorder recorder(_rendered->getFrameRate(), _rendered->getFrameCount());
        recorder.reset();
        recorder.start(0, 100, 0.9f);
        recorder.follow((end - start) / tempoFactor, 100, 0.9f);
        _rendered->takeRecordedPitch(recorder);
        return _rendered->takeAnalysisFromRenderedMelody(_rendered->getFrameCount(), path, _melody, pitchFactor, start,
                                                         end, tempoFactor);
    }

    SXMelodyNote* getNote(int32_t index) { return _rendered->getNotes()->getObjectAtIndex<SXMelodyNote>(index); }

    // Declared first and so destroyed last, after the references below have let go of their
    // objects.
    ZKPoolScope _pool;
    TestFolder _folder;
    float _gain = 1;
    const std::vector<SampleTone> _tones = {{0.5, 1, 60}, {1, 1.5, 64}, {1.5, 2.5, 67}};
    ZKRef<SXSourceWave> _source;
    ZKRef<SXSourceWave> _rendered;
    ZKRef<SXArrangement> _arrangement = ZKNew<SXArrangement>();
    ZKRef<SXWaveSegment> _segment = ZKNew<SXWaveSegment>();
    SXMelody* _melody = nullptr;
};

TEST_F(SXRenderedAnalysisTest, HasTheNotesOfTheMelody) {
    ASSERT_TRUE(render(1, 1));
    ASSERT_EQ(_rendered->getNotes()->getCount(), 3);
    for (int32_t i = 0; i < 3; ++i) {
        const SampleTone& tone = _tones[static_cast<size_t>(i)];
        EXPECT_NEAR(getNote(i)->getTimeAnchorInSourceWave(), tone.start, 0.02);
    }
    // The recorder was given a period of 100 samples, which is 44100 / 100 = 441 Hz. The tones lie
    // at about 262, 330 and 392 Hz, so this value can only come from the recording.
    EXPECT_NEAR(_rendered->getPitchTable()->at(500), SXParameters::getCentsForFrequency(441), 0.1);
    EXPECT_GT(_rendered->getNoteSeparations()->getCount(), 2);
}

TEST_F(SXRenderedAnalysisTest, FollowsTheTempoOfTheRender) {
    ASSERT_TRUE(render(1, 2));
    ASSERT_EQ(_rendered->getNotes()->getCount(), 3);
    EXPECT_NEAR(getNote(2)->getTimeAnchorInSourceWave(), 0.75, 0.02);
}

// A song that plays the sound would cut its peaks off.
TEST_F(SXRenderedAnalysisTest, TellsWhetherTheSoundIsLouderThanFullScale) {
    ASSERT_TRUE(render(1, 1));
    EXPECT_FALSE(_rendered->isClipped());
    // Changes just the files written from now on; the source was detected at the gain of 1.
    _gain = 10;
    ASSERT_TRUE(render(1, 1));
    EXPECT_TRUE(_rendered->isClipped());
}

TEST_F(SXRenderedAnalysisTest, NeedsNotesInTheRange) {
    // The phrase ends at 3 s, so no note lies between 20 and 22. This call also makes the wave
    // that the next line uses.
    EXPECT_FALSE(render(1, 1, 20, 22));
    EXPECT_FALSE(_rendered->takeAnalysisFromRenderedMelody(0, nullptr, _melody, 1, 0, 3, 1));
}

} // namespace
