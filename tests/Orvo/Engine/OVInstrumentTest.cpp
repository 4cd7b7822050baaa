#include "Orvo/Engine/OVInstrument.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "SampleInstrument.h"
#include "tests/ZKAudio/SampleAllocations.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>
#include <random>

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

TEST_F(OVInstrumentTest, SoundsTheSameWhenItsStateIsRestored) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 100)), 60);
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.write("bass.wav", {45, 48, 50, 45})),
                                             62);
    OVKeyMapping* bass = instrument.getKeyMapping(62);
    bass->setPan(-0.3f);
    bass->setPitchOffset(-0.25f);
    bass->setFormantOffset(0.1f);
    bass->setTempoFactor(2);
    bass->updatePlayTempo();
    bass->getTimeStamp()->setSongTime(0.25);
    bass->setLoopEndTime(1.5);
    instrument->setParameterValue(0.3f, 7);
    instrument->updateWhileIdle();
    const ZKRef<ZKData> state = instrument->getParameterState();

    SampleInstrument other;
    other->setParameterState(state);
    EXPECT_EQ(bytesOf(other->getParameterState()), bytesOf(state));
    const auto play = [](SampleInstrument& player) {
        player.setTempo(93);
        player.noteOn(60, 100, 77);
        player.noteOn(62, 80, 9000);
        player.noteOff(60, 70000);
        SampleSound sound = player.play(44100);
        player->updateWhileIdle();
        const SampleSound rest = player.play(88200);
        sound.insert(sound.end(), rest.begin(), rest.end());
        return sound;
    };
    const SampleSound sound = play(instrument);
    EXPECT_GT(*std::max_element(sound[1].begin(), sound[1].end()), 0.1f);
    EXPECT_TRUE(play(other) == sound);
    EXPECT_FLOAT_EQ(other->getParameterValue(7), 0.3f);
}

TEST_F(OVInstrumentTest, StaysAsItIsWhenAStateIsDamaged) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 100)), 60);
    instrument->setParameterValue(0.25f, 0);
    const std::string state = bytesOf(instrument->getParameterState());
    OVProgram* program = instrument.getProgram();

    std::vector<std::string> states = {
        "",
        "i",
        std::string(1000, '\0'),
        std::string(1000, 'i'),
        bytesOf(ZKNew<ZKArchiver>()->getDataForRootObject("text"_zk)),
        bytesOf(ZKNew<ZKArchiver>()->getDataForRootObject(instrument.getKeyMapping(60)->getPhrase()))};
    for (size_t length = 1; length < state.size(); length += state.size() / 50)
        states.push_back(state.substr(0, length));
    for (const std::string& damaged : states) {
        const ZKPoolScope inner;
        instrument->setParameterState(dataOf(damaged));
        ASSERT_EQ(instrument.getProgram(), program) << damaged.size();
    }
    instrument->setParameterState(nullptr);
    EXPECT_EQ(instrument.getProgram(), program);
    EXPECT_EQ(bytesOf(instrument->getParameterState()), state);
}

TEST_F(OVInstrumentTest, TakesWrongValuesInAStateWithoutHarm) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 100)), 60);
    const std::string state = bytesOf(instrument->getParameterState());
    std::mt19937 random(1);
    for (int32_t trial = 0; trial < 300; ++trial) {
        const ZKPoolScope inner;
        std::string damaged = state;
        for (uint32_t count = 1 + random() % 3; count > 0; --count)
            damaged[random() % damaged.size()] = static_cast<char>(random());
        instrument->setParameterState(dataOf(damaged));
        instrument.noteOn(60);
        instrument.play(2000);
        instrument->updateWhileIdle();
    }
}

} // namespace
