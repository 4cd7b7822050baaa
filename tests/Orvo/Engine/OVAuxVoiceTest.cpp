/*
 * Lets the audition voice play two phrases that differ in pitch and reads from the sound which of
 * them is heard. The fixture turns each half second into a letter, so a test compares words such
 * as "llllh" with what it expects. Playing goes on from call to call, so the beats of all calls of
 * a test add up. Observed changes, keys and the offline state are checked along the way.
 */
#include "Orvo/Engine/OVAuxVoice.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "SampleInstrument.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

constexpr int32_t framesPerSecond = SampleRecordings::sampleRate;

/// Phrases of eight beats, half a second each, that sound at another pitch.
class OVAuxVoiceTest : public Test {
protected:
    OVAuxVoiceTest()
        : low(SampleBeats::newPhrase(recordings.writeBeats("low.wav", 120, 300))),
          high(SampleBeats::newPhrase(recordings.writeBeats("high.wav", 120, 900))),
          voice(instrument->getAuditionVoice()) {
        instrument->addParameterObserver(changes);
    }
    ~OVAuxVoiceTest() override {
        // The observer goes and the audition stops before the phrases release their resources, so
        // that the voice no longer plays them then.
        instrument->removeParameterObserver(changes);
        voice->stopAudition();
        low->releaseResources();
        high->releaseResources();
    }

    /// Plays some beats and answers which is whose: "lllh".
    std::string playBeats(int32_t count) {
        // Half a second a beat, so only whole beats are played and the next call begins on a beat
        // again.
        const std::vector<float> sound = instrument.playLeft(count * framesPerSecond / 2);
        std::string beats;
        for (int32_t beat = 0; beat < count; ++beat) {
            int32_t crossings = 0;
            float loudest = 0;
            // Looks at 3900 frames just after the beat, about 88 ms. In that time 300 Hz crosses
            // zero some 53 times and 900 Hz some 159 times, so 100 tells them apart.
            for (int32_t frame = beat * framesPerSecond / 2 + 100; frame < beat * framesPerSecond / 2 + 4000; ++frame) {
                const auto index = static_cast<size_t>(frame);
                crossings += (sound[index] > 0) != (sound[index + 1] > 0);
                loudest = std::max(loudest, std::abs(sound[index]));
            }
            beats += loudest < 0.1f ? '-' : crossings > 100 ? 'h' : 'l';
        }
        return beats;
    }
    bool takeChange() { return ZKAudioProcessor::takeParameterChange(changes, OVInstrument::AuditionDidChange); }

    ZKPoolScope pool;
    SampleBeats recordings;
    SampleInstrument instrument;
    ZKRef<ZKStorage> changes = ZKNew<ZKStorage>();
    // The phrases and the voice are made from the recordings and the instrument, so they have to
    // be declared after them.
    ZKRef<SXArrangement> low;
    ZKRef<SXArrangement> high;
    OVAuxVoice* voice;
};

TEST_F(OVAuxVoiceTest, PlaysOnePhraseAsItLoops) {
    voice->setLoopsPhrase(false);
    EXPECT_FALSE(voice->isSounding());
    voice->startAudition(low);
    EXPECT_EQ(voice->getAuditionPhrase(), low);
    // Ten beats of a phrase that has eight: it loops by itself, although the voice was told not to
    // loop.
    EXPECT_EQ(playBeats(10), "llllllllll");
    voice->stopAudition();
    EXPECT_EQ(voice->getAuditionPhrase(), nullptr);
    // The stopped phrase may still fade in this beat, so silence is expected only from the next
    // one on.
    playBeats(1);
    EXPECT_EQ(playBeats(1), "-");

    high->setLoopMode(false);
    voice->startAudition(high);
    EXPECT_EQ(playBeats(10), "hhhhhhhh--");
    EXPECT_FALSE(takeChange());
}

TEST_F(OVAuxVoiceTest, PlaysTwoPhrasesByTurns) {
    voice->setLoopsPhrase(true);
    voice->playPhrases(low, high);
    EXPECT_EQ(voice->getCurrentKeyMapping(), voice->getPhraseA());
    EXPECT_EQ(playBeats(4), "llll");
    EXPECT_FALSE(takeChange());
    // The first four of these complete the eight beats of the low phrase, and the ninth beat is
    // the first of the high one. The change is told only then.
    EXPECT_EQ(playBeats(5), "llllh");
    EXPECT_TRUE(takeChange());
    EXPECT_EQ(voice->getAuditionPhrase(), high);
    // The one that waits may be exchanged, and there may be none.
    voice->getPhraseA()->setPhrase(nullptr);
    // One beat of the high phrase was heard before, so seven are left. Then it would be the turn
    // of the phrase that was taken away, and the voice ends.
    EXPECT_EQ(playBeats(10), "hhhhhhh---");
    EXPECT_TRUE(takeChange());
    EXPECT_FALSE(voice->isSounding());
}

TEST_F(OVAuxVoiceTest, IsHeardInNoFile) {
    instrument.getProgram()->setPhraseForKey(high, 60);
    voice->startAudition(low);
    EXPECT_EQ(playBeats(2), "ll");
    instrument.noteOn(60); // as the editor does
    playBeats(1);
    instrument->setOffline(true);
    // Going offline silences the audition and lets go of the key that was pressed before.
    EXPECT_THAT(instrument.playLeft(framesPerSecond), Each(0));
    EXPECT_FALSE(instrument->isAnyKeyDown());
    // A key that is pressed while offline belongs into the file and is heard.
    instrument.noteOn(60);
    EXPECT_EQ(playBeats(2), "hh");
    instrument.noteOff(60);
    playBeats(1);
    instrument->setOffline(false);
    // The audition was silent but not stopped, so it is heard again without a new start.
    EXPECT_EQ(playBeats(2), "ll");
}

// Whoever begins first.
TEST_F(OVAuxVoiceTest, HasALevelOfItsOwnBesideNotes) {
    instrument.getProgram()->setPhraseForKey(high, 60);
    voice->setLoopsPhrase(false);
    // Each call plays another half second. Calls whose result is not used let a released note die
    // away.
    const auto getLoudest = [this] { return std::ranges::max(instrument.playLeft(framesPerSecond / 2)); };
    instrument.noteOn(60);
    const float note = getLoudest();
    // The level is static and thus shared by all voices, so it has to be 1 again before the test
    // ends.
    OVAuxVoice::setAuditionLevel(0);
    voice->startAudition(low);
    EXPECT_NEAR(getLoudest(), note, 0.05f);
    instrument.noteOff(60);
    getLoudest();
    // Now the audition has begun first and the note joins it, the other way round than above.
    instrument.noteOn(60);
    EXPECT_NEAR(getLoudest(), note, 0.05f);
    instrument.noteOff(60);
    getLoudest();
    EXPECT_NEAR(getLoudest(), 0, 0.001f);
    OVAuxVoice::setAuditionLevel(1);
    // The audition has run on at level 0 all the while and is heard as soon as its level is
    // raised.
    EXPECT_GT(getLoudest(), 0.3f);
}

} // namespace
