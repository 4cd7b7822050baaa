#include "Orvo/Engine/OVInstrument.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "SampleInstrument.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

constexpr double sampleRate = SampleRecordings::sampleRate;

class OVInstrumentTest : public Test {
protected:
    /// Expects a beat at each of the times, in seconds, and no others.
    static void expectBeats(const std::vector<float>& sound, const std::vector<double>& times) {
        std::vector<double> onsets;
        for (const int32_t frame : SampleBeats::findOnsets(sound))
            onsets.push_back(frame / sampleRate);
        EXPECT_THAT(onsets, Pointwise(DoubleNear(0.002), times));
    }

    ZKPoolScope pool;
    SampleBeats recordings;
};

TEST_F(OVInstrumentTest, PlaysPhrasesOnTheBeatsOfTheHost) {
    ZKFilePath* path = recordings.writeBeats("beats.wav", 100);
    for (const double tempo : {73.0, 100.0, 160.0}) {
        SCOPED_TRACE(tempo);
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), 60);
        instrument.setTempo(tempo);
        std::vector<double> beats;
        for (int32_t beat = 0; beat < 20; ++beat) // and round again
            beats.push_back(0.1 + beat * 60 / tempo);
        instrument.noteOn(60, 127, 4410);
        expectBeats(instrument.playLeft(static_cast<int32_t>((beats.back() + 0.3) * sampleRate)), beats);
    }
}

} // namespace
