/*
 * Drives instruments buffer by buffer and checks their sound, tempo, keys and stored states. Most
 * tests write a recording, put a phrase of it on key 60, and compare the onsets they hear with
 * beats computed from the tempo. Tests of states carry them from one instrument into another and
 * expect the same sound, notes or bytes; some move a sound file away in between to see what a
 * state keeps without it. The work that an instrument does when idle happens where a test calls
 * for it.
 */
#include "Orvo/Engine/OVInstrument.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Orvo/Engine/OVArchives.h"
#include "SampleInstrument.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/Common/Model/Playing/SampleMeasures.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <functional>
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
        // Pointwise compares the counts as well, so a beat too many or too few fails. The
        // tolerance of 2 ms is 88 frames at 44100.
        for (const int32_t frame : SampleBeats::findOnsets(sound))
            onsets.push_back(frame / sampleRate);
        EXPECT_THAT(onsets, Pointwise(DoubleNear(0.002), times));
    }

    /// Its second note comes late.
    static ZKRef<SXArrangement> newUnevenPhrase(ZKFilePath* path) {
        ZKRef<SXArrangement> phrase = SampleBeats::newPhrase(path);
        SXMelody* melody = phrase->getTrackAtIndex(0)->getMelody();
        // Moves one note only, so that quantizing has something to put right.
        melody->moveNotesTime(ZKList::createWithObjects(melody->getMelodyNotes()->getObjectAtIndex(1)),
                              SXQuantaPerQuarterNote, 0.04);
        return phrase;
    }
    /// As in a host whose song plays from its first beat on. Answers the song's time, which has to live as long.
    static ZKRef<ZKAudioTimeStamp> beginSong(SampleInstrument& instrument) {
        instrument.setTempo(120);
        instrument->getTimeEnvironment()->setPlaying(true);
        ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
        instrument->setTimeStamp(timeStamp);
        timeStamp->setBeat(0);
        return timeStamp;
    }
    static void quantize(const SampleInstrument& instrument, float ratio) {
        // The ratio is kept by the key, and applying takes it from there, so it has to be set
        // first.
        instrument.getKeyMapping(60)->setQuantizeRatio(ratio);
        instrument.getKeyMapping(60)->applyQuantizeRatio();
    }
    /// Start, anchor and end of each note of the phrase at key 60, in seconds.
    static std::vector<double> getNoteTimes(const SampleInstrument& instrument) {
        // Three values a note, in the order of the notes: a phrase of four gives twelve.
        std::vector<double> times;
        const SXTrack* track = instrument.getKeyMapping(60)->getPhrase()->getTrackAtIndex(0);
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(track->getMelody()->getMelodyNotes()))
            times.insert(times.end(), {note->getStartTime(), note->getTimeAnchorPlayTime(), note->getEndTime()});
        return times;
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
        // The phrase has eight beats, so twenty go round twice and half way again. Across a loop's
        // end the distance of the beats must stay the same.
        for (int32_t beat = 0; beat < 20; ++beat) // and round again
            beats.push_back(0.1 + beat * 60 / tempo);
        // Frame 4410 is the 0.1 s by which the expected beats are late. The 0.3 s after the last
        // beat are shorter than a beat even at 160, where it lasts 0.375 s, so no further one is
        // due.
        instrument.noteOn(60, 127, 4410);
        expectBeats(instrument.playLeft(static_cast<int32_t>((beats.back() + 0.3) * sampleRate)), beats);
    }
}

TEST_F(OVInstrumentTest, StaysOnTheBeatWhileTheTempoChanges) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 100)), 60);
    instrument.noteOn(60);
    std::vector<float> sound;
    std::vector<double> beats;
    double position = 0; // in beats
    for (int32_t buffer = 0; buffer < 1500; ++buffer) {
        // Climbs to almost 153 in steps of 0.08 a buffer, then drops to 90 at once.
        const double tempo = buffer < 1000 ? 73 + buffer * 0.08 : 90; // rises and then jumps
        const double step = tempo / 60 / sampleRate;
        // Computes where whole beats fall in the coming buffer from its tempo alone. From position
        // 3.99 at a tempo of 90, a frame is 0.000034 beats, so beat 4 comes 294 frames into the
        // buffer.
        for (double beat = std::ceil(position); beat < position + 512 * step; ++beat)
            beats.push_back((static_cast<double>(sound.size()) + (beat - position) / step) / sampleRate);
        position += 512 * step;
        instrument.setTempo(tempo);
        const std::vector<float> played = instrument.playLeft(512);
        sound.insert(sound.end(), played.begin(), played.end());
        // Idle after one buffer in four only, so most tempo changes have to be followed while
        // rendering.
        if (buffer % 4 == 0)
            instrument->updateWhileIdle();
    }
    expectBeats(sound, beats);
}

// As if they had been played at that tempo since their key was pressed.
TEST_F(OVInstrumentTest, MovesLoopsToTheirBeatWhenTheirTempoIsDoubledOrHalved) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 120)), 60);
    instrument.setTempo(120);
    instrument.noteOn(60);
    OVKeyMapping* mapping = instrument.getKeyMapping(60);
    mapping->getPhrase()->createUndoManager();
    ZKUndoManager* undoManager = mapping->getPhrase()->getUndoManager();
    const auto scale = [&](double factor) { mapping->setTempoFactor(mapping->getTempoFactor() * factor); };
    // The factor that holds after a change, beside the change itself. The undo takes back the
    // second doubling alone, from 4 to 2, and 0.25 then brings it to 0.5.
    const struct {
        double factor;
        std::function<void()> change;
    } steps[] = {{1, [] {}},
                 {2, [&] { scale(2); }},
                 {4, [&] { scale(2); }},
                 {2, [&] { undoManager->undo(); }},
                 {0.5, [&] { scale(0.25); }},
                 {1, [&] { scale(2); }}};
    constexpr double length = 4; // of the loop, in seconds
    double seconds = 0;
    for (const auto& [factor, change] : steps) {
        SCOPED_TRACE(seconds);
        change();
        // Closes the undo step, so that the next change gets one of its own and undo takes back a
        // single change.
        undoManager->closeCurrentFrame();
        instrument.play(static_cast<int32_t>(3.3 * sampleRate));
        seconds += 3.3;
        // The position is that of a loop which had this factor from the beginning: 6.6 s at factor
        // 2 are 13.2 s, thus 1.2 s into the loop. Without a play time the -1 fails.
        EXPECT_NEAR(mapping->getPlayTime().value_or(-1), std::fmod(seconds * factor, length), 0.001);
    }
    // Six steps make 19.8 s at factor 1, which is 3.8 s into the loop. The loop begins again 0.2 s
    // later, and its next beat follows half a second after that.
    expectBeats(instrument.playLeft(sampleRate), {0.2, 0.7});
}

// Whatever tempo of their own they had meanwhile, and wherever the host has jumped.
TEST_F(OVInstrumentTest, MovesLoopsToTheBeatOfTheHostWhenTheyFollowItAgain) {
    ZKFilePath* path = recordings.writeBeats("beats.wav", 120);
    // When switched, the program stops following while the host itself goes to 97; otherwise the
    // host stays at 120 and a tempo of 97 is typed beside it. A cycle of 1000 is never reached,
    // while 12 makes the host jump back, after two beats from 10 or after nine from 3.
    const struct {
        bool isSwitched;
        double hostCycle, firstBeat; // in beats
    } cases[] = {{false, 1000, 0}, {true, 1000, 0}, {false, 12, 10}, {true, 12, 10}, {false, 12, 3}};
    for (const auto& [isSwitched, hostCycle, firstBeat] : cases) {
        SCOPED_TRACE(Message() << isSwitched << ' ' << hostCycle << ' ' << firstBeat);
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), 60);
        instrument->getTimeEnvironment()->setPlaying(true);
        const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
        instrument->setTimeStamp(timeStamp);
        double beat = 0;
        const auto play = [&](double tempo, double beats) {
            instrument.setTempo(tempo);
            // The beat counts on without a jump, since the expected position rests on it. Only the
            // position that the instrument sees wraps round.
            for (const double end = beat + beats; beat < end; beat += 512 / sampleRate * tempo / 60) {
                timeStamp->setBeat(std::fmod(firstBeat + beat, hostCycle));
                instrument.play(512);
                instrument->updateWhileIdle();
            }
        };
        play(120, 0.1);
        // From here the beat counts from the moment when the key is pressed.
        beat = 0;
        instrument.noteOn(60);
        play(120, 1);
        if (isSwitched)
            instrument.getProgram()->setAutosyncTempo(false);
        else
            instrument->setHostTempo(97);
        play(isSwitched ? 97 : 120, 9.3);
        if (isSwitched)
            instrument.getProgram()->setAutosyncTempo(true);
        else
            instrument->setHostTempo(120);
        play(120, 0.7);
        // Two beats a second and eight beats in the loop: about 11 beats are 5.5 s, thus 1.5 s
        // into it. The time at 97 must leave no trace.
        EXPECT_NEAR(instrument.getKeyMapping(60)->getPlayTime().value_or(-1), std::fmod(beat / 2, 4), 0.001);
    }
}

// A key that is pressed between two beats of a running host stays there.
TEST_F(OVInstrumentTest, BringsHeldLoopsBackToTheBeatOfAHostThatStopsOrJumps) {
    ZKFilePath* path = recordings.writeBeats("beats.wav", 120);
    // With no buffers before, the key is pressed while the host stands. With none stopped, the
    // host jumps while it runs. In the last case the instrument has a tempo of its own from the
    // stop until shortly after the host runs again.
    const struct {
        int32_t buffersBefore;  // the host runs for so long, or stands until the key is pressed
        int32_t buffersStopped; // after some beats
        double nextBeat;
        bool hasOwnTempo;
    } cases[] = {{1, 31, 0, false}, {1, 60, 16.4, false}, {7, 45, 3, false}, {1, 0, 17.3, false},
                 {0, 20, 0, false}, {0, 33, 5.6, false},  {7, 45, 3, true}};
    for (const auto& [buffersBefore, buffersStopped, nextBeat, hasOwnTempo] : cases) {
        SCOPED_TRACE(Message() << buffersBefore << ' ' << buffersStopped << ' ' << nextBeat << ' ' << hasOwnTempo);
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), 60);
        instrument.setTempo(120);
        const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
        instrument->setTimeStamp(timeStamp);
        double beat = 0;
        const auto play = [&](int32_t bufferCount, bool isRunning) {
            instrument->getTimeEnvironment()->setPlaying(isRunning);
            for (; bufferCount > 0; --bufferCount) {
                timeStamp->setBeat(beat);
                instrument.play(512);
                instrument->updateWhileIdle();
                // The host's position moves only while it runs. A stopped host sends the same beat
                // again and again.
                beat += isRunning ? 512 / sampleRate * 2 : 0;
            }
        };
        play(buffersBefore, true);
        constexpr int32_t frame = 300;
        // Where the key goes down, in beats of the host: after one buffer 0.0232 + 0.0136 =
        // 0.0368. A key that is pressed while the host stands has no such offset and belongs on
        // the whole beat.
        const double firstBeat = buffersBefore > 0 ? beat + frame / sampleRate * 2 : 0;
        instrument.noteOn(60, 127, frame);
        play(buffersBefore > 0 ? 100 : 0, true);
        if (hasOwnTempo)
            instrument->setHostTempo(97);
        play(buffersStopped, false);
        // Sets the host to another place, which the instrument learns from the first buffer that
        // follows.
        beat = nextBeat;
        play(10, true);
        if (hasOwnTempo)
            instrument->setHostTempo(120);
        play(40, true);
        const double phraseBeat = instrument.getKeyMapping(60)->getPlayTime().value_or(-1) * 2;
        // Only the place within a beat counts, not which beat it is. The remainder lies around
        // zero, so a phrase that is early by a hair gives -0.001 and not 0.999.
        EXPECT_NEAR(std::remainder(beat - firstBeat - phraseBeat, 1), 0, 0.002);
    }
}

TEST_F(OVInstrumentTest, PlaysPhrasesWithoutALoopSteadilyWhenTheHostStarts) {
    ZKFilePath* path = recordings.writeBeats("beats.wav", 120);
    for (const double firstBeat : {5.0, 5.3}) { // the phrase is between both
        const ZKRef<SXArrangement> phrase = SampleBeats::newPhrase(path);
        phrase->setLoopMode(false);
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(phrase, 60);
        instrument.setTempo(120);
        const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
        instrument->setTimeStamp(timeStamp);
        instrument.noteOn(60);
        for (int32_t buffer = 0; buffer < 100; ++buffer) {
            // The host starts after 50 buffers, when the phrase is 1.16 beats in. Its own place
            // within a beat is then behind that for 5.0 and ahead for 5.3, so a pull in either
            // direction would show.
            instrument->getTimeEnvironment()->setPlaying(buffer >= 50);
            timeStamp->setBeat(firstBeat + std::max(buffer - 50, 0) * 512 / sampleRate * 2);
            instrument.play(512);
        }
        // All 100 buffers count in full, 1.161 s, as though the host had never started.
        EXPECT_NEAR(instrument.getKeyMapping(60)->getPlayTime().value_or(-1), 100 * 512 / sampleRate, 0.001);
    }
}

TEST_F(OVInstrumentTest, CatchesUpWithItsHostWhateverElseGoesOn) {
    ZKFilePath* path = recordings.writeBeats("beats.wav", 120);
    for (const int32_t bufferSize : {512, 4096}) {
        SCOPED_TRACE(bufferSize);
        SampleInstrument instrument(2, bufferSize);
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), 60);
        instrument->getTimeEnvironment()->setPlaying(true);
        instrument.setTempo(120);
        const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
        instrument->setTimeStamp(timeStamp);
        instrument.noteOn(60);
        std::vector<float> sound;
        while (sound.size() < 4 * sampleRate) {
            // A lead of 0.2 beats is 0.1 s at 120. The instrument's tempo stays the same, so only
            // the position tells it that it is late.
            const double lead = sound.size() > 0.6 * sampleRate ? 0.2 : 0; // in beats: it has changed its tempo
            timeStamp->setBeat(static_cast<double>(sound.size()) / sampleRate * 2 + lead);
            const std::vector<float> played = instrument.playLeft(bufferSize);
            sound.insert(sound.end(), played.begin(), played.end());
            instrument->updateWhileIdle();
        }
        // The sound ends at a different length for each buffer size. It is cut before the next
        // beat, which is due at 3.9 s.
        sound.resize(3.8 * sampleRate);
        // The beat that was due at 1 s comes 0.1 s earlier, and those after it keep their distance
        // of 0.5 s from there.
        expectBeats(sound, {0, 0.5, 0.9, 1.4, 1.9, 2.4, 2.9, 3.4});
    }
}

TEST_F(OVInstrumentTest, PlaysAtThePitchThatIsAskedFor) {
    ZKFilePath* path = recordings.write("tone.wav", {57, 57, 57, 57}); // at 220 Hz
    // Offsets are in octaves: half of one makes 220 * 1.414 = 311.127 Hz. The parameter is neutral
    // at 0.5; 0.25 takes half an octave away, which cancels that offset, and 1 adds a whole one.
    const struct {
        double tempo, pitchOffset;
        float parameter;
        double expected;
    } cases[] = {
        {120, 0, 0.5f, 220},       {73, 0, 0.5f, 220},       {160, 0, 0.5f, 220},
        {120, 0.5, 0.5f, 311.127}, {160, 0.5, 0.25f, 220.0}, {120, 0, 1, 440},
    };
    for (const auto& [tempo, pitchOffset, parameter, expected] : cases) {
        SCOPED_TRACE(Message() << tempo << ' ' << pitchOffset << ' ' << parameter);
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), 60);
        instrument.getKeyMapping(60)->setPitchOffset(static_cast<float>(pitchOffset));
        // The parameter has an effect on pitch only once its mapping has that target, so this
        // comes before the value is set.
        instrument.getProgram()->getParameterMappings()->getFirstObject<OVParameterMapping>()->setTarget(
            OVParameterMapping::Pitch);
        instrument->setParameterValue(parameter, 0);
        instrument.setTempo(tempo);
        instrument.noteOn(60);
        // Measures after the attack and allows 5 cents, about 0.6 Hz at 220. The tempo must not
        // move the pitch.
        EXPECT_NEAR(getCents(findPitch(instrument.playLeft(10000), {3000, 9000}, expected), expected), 0, 5);
    }
}

TEST_F(OVInstrumentTest, TellsOfTheHostsTempoWhenItFollows) {
    SampleInstrument instrument;
    const ZKRef<ZKStorage> changes = ZKNew<ZKStorage>();
    instrument->addParameterObserver(changes);
    const auto setTempo = [&](double tempo) {
        instrument.setTempo(tempo);
        // The tempo is taken up while rendering, so a short buffer has to be played before the
        // change is asked for.
        instrument.play(100);
        return ZKAudioProcessor::takeParameterChange(changes, OVInstrument::HostTempoDidChange);
    };
    // No change is told at 120, the tempo that a new instrument already has.
    EXPECT_FALSE(setTempo(120));
    EXPECT_TRUE(setTempo(90));
    EXPECT_FALSE(setTempo(90));
    // Tempos that are not finite and above zero are passed over, and the 90 stays.
    for (const double tempo : {0.0, -90.0, double(NAN), double(INFINITY)})
        EXPECT_FALSE(setTempo(tempo));
    instrument.getProgram()->setAutosyncTempo(false);
    EXPECT_FALSE(setTempo(100));
    // Once the program no longer follows, the host's 100 neither replaces the tempo nor is told.
    EXPECT_EQ(instrument->getHostTempo(), 90);
    instrument->removeParameterObserver(changes);
}

TEST_F(OVInstrumentTest, KnowsWhichKeysAreHeld) {
    SampleInstrument instrument;
    const ZKRef<ZKStorage> changes = ZKNew<ZKStorage>();
    instrument->addParameterObserver(changes);
    const auto play = [&](int32_t status, int32_t key) {
        instrument.send(status, key, 100, 0);
        instrument.play(10);
        return std::pair(instrument->getLastNote(), instrument->isAnyKeyDown());
    };
    EXPECT_EQ(play(0x90, 60), std::pair(60, true));
    EXPECT_TRUE(ZKAudioProcessor::takeParameterChange(changes, OVInstrument::KeysDidChange));
    // Key 0 is a key like others and must not be taken for none.
    EXPECT_EQ(play(0x90, 0), std::pair(0, true));
    EXPECT_EQ(play(0x80, 60), std::pair(0, true));
    EXPECT_FALSE(instrument->isKeyDown(60));
    // Adding 0 makes a plain value of the constant, so that the pair does not refer to the
    // constant itself.
    EXPECT_EQ(play(0x80, 0), std::pair(OVInstrument::noNote + 0, false));
    // A release of a key that was not down changes nothing.
    EXPECT_EQ(play(0x80, 127), std::pair(OVInstrument::noNote + 0, false));

    constexpr int32_t allNotesOff = 123;
    play(0x90, 60);
    EXPECT_EQ(play(0xB0, allNotesOff), std::pair(OVInstrument::noNote + 0, false));
    // A note that takes the place of another one leaves its key where it is.
    instrument.getProgram()->setVoiceMode(OVProgram::Solo);
    instrument->applyVoiceMode();
    play(0x90, 60);
    // In solo mode the second note takes the voice, yet both keys are down, and the last one
    // pressed is told.
    EXPECT_EQ(play(0x90, 62), std::pair(62, true));
    EXPECT_TRUE(instrument->isKeyDown(60));
    instrument->removeParameterObserver(changes);
}

TEST_F(OVInstrumentTest, PlaysAKeyOnOneVoice) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 120)), 60);
    instrument.noteOn(60);
    // What the phrase sounds like from its beginning, with which each repetition is compared.
    const std::vector<float> sound = instrument.playLeft(4000);
    // Again while it is held, after it was released, and in the very buffer of its release.
    for (const bool isReleased : {false, true}) {
        if (isReleased)
            instrument.noteOff(60, 100);
        // Begins 200 frames into the buffer, 100 after the release where there is one. The
        // comparison below shifts by the same 200.
        instrument.noteOn(60, 127, 200);
        const std::vector<float> again = instrument.playLeft(4200);
        for (size_t frame = 64; frame < 4000; ++frame) // the old note fades for so long
            ASSERT_NEAR(again[frame + 200], sound[frame], 1e-6) << frame;
    }
    // Keys without a phrase take no voice away.
    for (int32_t key = 0; key < 60; ++key)
        instrument.noteOn(key);
    // The last note is 4000 frames old, so its beats at 22050 and 44100 fall into this second, and
    // no others. Had the 60 empty keys taken its voice, it would be silent.
    EXPECT_EQ(SampleBeats::findOnsets(instrument.playLeft(44100)).size(), 2u);
}

TEST_F(OVInstrumentTest, SoundsOnWhenItsProgramIsReplaced) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 120)), 60);
    instrument.noteOn(60);
    instrument.play(1000);
    // The new program has no phrases. The key that is held keeps the one it began with and sounds
    // on.
    instrument->setProgram(ZKNew<OVProgram>());
    instrument->updateWhileIdle();
    EXPECT_EQ(SampleBeats::findOnsets(instrument.playLeft(4 * 44100)).size(), 9u);
    instrument.noteOff(60);
    // Pressing the key again asks the new program, which has nothing on it. The 1000 frames let
    // the old note fade before silence is expected.
    instrument.noteOn(60, 127, 500);
    instrument.play(1000);
    EXPECT_THAT(instrument.playLeft(44100), Each(0));
    // A null program is refused by an exception, which is thrown as a pointer.
    EXPECT_THROW(instrument->setProgram(nullptr), ZKException*);
}

TEST_F(OVInstrumentTest, HoldsNotesAtTheTempoOfTheHostWhateverBecomesOfTheirKey) {
    ZKFilePath* path = recordings.writeBeats("beats.wav", 120);
    const std::pair<const char*, void (*)(SampleInstrument&)> changes[] = {
        {"none", [](SampleInstrument&) {}},
        {"the same state", [](SampleInstrument& player) { player->setParameterState(player->getParameterState()); }},
        {"a state of another tempo",
         [](SampleInstrument& player) {
             // The state is stored at 120 and restored while the instrument is at 115. The single
             // frame makes the instrument take up that tempo first.
             const ZKRef<ZKData> state = player->getParameterState();
             player.setTempo(115);
             player.play(1);
             player->setParameterState(state);
         }},
        {"another phrase",
         [](SampleInstrument& player) {
             player.getProgram()->setPhraseForKey(player.getKeyMapping(60)->getPhrase(), 60);
         }},
        {"no phrase", [](SampleInstrument& player) { player.getProgram()->removeAllKeyMappings(); }},
    };
    for (const auto& [name, change] : changes) {
        SCOPED_TRACE(name);
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), 60);
        instrument.setTempo(120);
        instrument.noteOn(60);
        // A quarter of a second at 120 is half a beat, so the change comes between two beats.
        instrument.play(sampleRate / 4);
        change(instrument);
        for (const double tempo : {100.0, 90.0}) { // from the middle between two beats on
            instrument->updateWhileIdle();
            instrument.setTempo(tempo);
            // Plays exactly two beats from the middle of one, so they fall after half a beat and
            // after one and a half: at 100 within 1.2 s at 0.3 and 0.9. It ends in the middle
            // again, where the next tempo begins.
            expectBeats(instrument.playLeft(static_cast<int32_t>(120 / tempo * sampleRate)), {30 / tempo, 90 / tempo});
        }
    }
}

TEST_F(OVInstrumentTest, HoldsNotesAtAChosenTempoWhenTheNextProgramFollowsTheHost) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 120)), 60);
    instrument.setTempo(120);
    instrument.play(1);
    // Stored while the program follows the host, before a tempo is typed. Restoring it below
    // brings the following back while a note is held.
    const ZKRef<ZKData> nextProgram = instrument->getParameterState();
    instrument->setHostTempo(100);
    instrument.noteOn(60);
    // Three tenths of a second are half a beat at the typed tempo of 100.
    instrument.play(sampleRate * 3 / 10);
    instrument->setParameterState(nextProgram);
    for (const double tempo : {100.0, 80.0}) { // the host comes past the chosen one
        SCOPED_TRACE(tempo);
        // The host first says the very tempo that was typed and then another one. The held note
        // must take neither as a reason to follow: the beats stay 0.6 s apart at 80 as well.
        instrument.setTempo(tempo);
        expectBeats(instrument.playLeft(sampleRate * 12 / 10), {0.3, 0.9});
    }
}

TEST_F(OVInstrumentTest, KeepsWhatIsTooLoudWithinFullScale) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 120)), 60);
    const auto play = [&](float gain) {
        instrument.getProgram()->setGain(gain);
        instrument.noteOn(60);
        std::vector<float> sound = instrument.playLeft(4000);
        // Releases the key and lets it fade, so that the second sound begins from silence like the
        // first.
        instrument.noteOff(60);
        instrument.play(1000);
        return sound;
    };
    // The quiet sound stays below the limit and serves as measure: gain 4 is 40 times 0.1.
    const std::vector<float> quiet = play(0.1f);
    const std::vector<float> loud = play(4);
    for (size_t frame = 0; frame < loud.size(); ++frame) {
        const float level = std::abs(quiet[frame] * 40);
        // Up to 0.95 nothing changes, and above that the rest is bent towards 1 without reaching
        // it. A level of 1.05 is two steps of 0.05 above, which gives 0.95 + 0.05 * 2 / 3 = 0.983.
        const float limited = level <= 0.95f ? level : 0.95f + 0.05f * (1 - 1 / ((level - 0.95f) / 0.05f + 1));
        ASSERT_NEAR(loud[frame], std::copysign(limited, quiet[frame]), 1e-4);
    }
    // Shows that the sound was loud enough to be limited at all.
    EXPECT_GT(std::ranges::max(loud), 0.99f);
}

TEST_F(OVInstrumentTest, WaitsForTheDiskOffline) {
    ZKFilePath* path = recordings.write("melody.wav", {45, 48, 50, 45, 52, 47, 50, 43, 45, 48, 50, 45});
    const auto render = [&](double secondsInMemory) {
        SampleInstrument instrument;
        // These durations are static, so they hold for sound files in general and not just for
        // this instrument.
        ZKSoundFile::setCachePrefetchDuration(secondsInMemory);
        ZKSoundFile::setCacheBufferDuration(secondsInMemory);
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), 60);
        instrument->setOffline(true);
        instrument.noteOn(60);
        return instrument.playLeft(6 * 44100); // while no timer runs
    };
    // With 128 s in memory the six seconds never need the disk while they play, which makes this
    // the sound to compare with.
    const std::vector<float> sound = render(128);
    EXPECT_GT(std::ranges::max(sound), 0.1f);
    // With a tenth of a second in memory the rendering has to wait for the disk again and again,
    // yet must not lose a single sample.
    EXPECT_TRUE(render(0.1) == sound);
    // Refilling at once is for offline rendering and must not outlast the instruments that asked
    // for it.
    EXPECT_FALSE(ZKSoundFile::refillsCacheSynchronously());
}

// The host renders while its song plays on, whose own loops belong into the file.
TEST_F(OVInstrumentTest, KeepsKeysThatArePlayedInEditorsOutOfFiles) {
    ZKFilePath* path = recordings.writeBeats("beats.wav", 120);
    const auto render = [&](int32_t voiceMode, bool hasUser) {
        SampleInstrument instrument;
        for (const int32_t key : {60, 61, 62})
            instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), key);
        instrument.getProgram()->setVoiceMode(voiceMode);
        instrument->applyVoiceMode();
        const ZKRef<ZKAudioTimeStamp> timeStamp = beginSong(instrument);
        double beat = 0;
        const auto play = [&] {
            timeStamp->setBeat(beat);
            beat += 512 / sampleRate * 2;
            return instrument.playLeft(512);
        };
        if (hasUser)
            instrument->sendEditorNote(61, 127);
        // Played with and without a user, so that the song's key goes down at the same beat in
        // both renderings.
        play();
        EXPECT_EQ(instrument->isKeyDown(61), hasUser);
        instrument.noteOn(60);
        play();
        EXPECT_TRUE(!hasUser || instrument->sendEditorNote(62, 127)); // on its way when the file begins
        instrument->setOffline(true);
        std::vector<float> file;
        for (int32_t buffer = 0; buffer < 100; ++buffer) {
            std::ranges::copy(play(), std::back_inserter(file));
            // Halfway through the file the user releases the song's own key 60 in an editor.
            // Offline that is refused, so the key sounds on. The order of the conditions sends it
            // once, and only when there is a user.
            EXPECT_FALSE(hasUser && buffer == 50 && instrument->sendEditorNote(60, 0));
        }
        EXPECT_FALSE(instrument->isKeyDown(61));
        return file;
    };
    for (const int32_t voiceMode : {OVProgram::Multi, OVProgram::Solo}) {
        const std::vector<float> song = render(voiceMode, false);
        EXPECT_GT(std::ranges::max(song), 0.1f);
        // The files have to be equal sample for sample, whatever the user pressed before.
        EXPECT_TRUE(render(voiceMode, true) == song) << voiceMode;
    }
}

TEST_F(OVInstrumentTest, LeavesNoKeySoundingThatIsExportedWhileTheSongPlaysItAndAFileBegins) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 120)), 60);
    const ZKRef<ZKAudioTimeStamp> timeStamp = beginSong(instrument);
    // Twenty buffers are to be recorded. The user's note plays ten, the song's note comes and
    // goes, and twenty more follow, so the recording is complete before the file begins.
    instrument.getKeyMapping(60)->setSamplesToRecord(20 * 512);
    instrument.getKeyMapping(60)->setRecordingFile(ZKNew<ZKSoundFile>());
    instrument->sendEditorNote(60, 127);
    instrument.playLeft(10 * 512);
    instrument.noteOn(60);
    instrument.playLeft(512);
    instrument.noteOff(60);
    instrument.playLeft(20 * 512);
    ASSERT_EQ(instrument.getKeyMapping(60)->getSamplesToRecord(), 0) << "all is recorded";
    instrument->setOffline(true);
    // Exactly zero: neither the user's note nor the exported one may be left in the file.
    EXPECT_EQ(std::ranges::max(instrument.playLeft(44100)), 0);
}

TEST_F(OVInstrumentTest, KeepsTheSongsOwnKeysInFilesThoughTheUserPressesThemToo) {
    ZKFilePath* path = recordings.writeBeats("beats.wav", 120);
    for (const int32_t voiceMode : {OVProgram::Multi, OVProgram::Solo})
        for (const bool isUserFirst : {false, true}) {
            SampleInstrument instrument;
            instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), 60);
            instrument.getProgram()->setVoiceMode(voiceMode);
            instrument->applyVoiceMode();
            const ZKRef<ZKAudioTimeStamp> timeStamp = beginSong(instrument);
            // Both press the same key, in either order, with a buffer between them. The file must
            // keep the song's press even where the user's came first or took the key over.
            for (const bool isUser : {isUserFirst, !isUserFirst}) {
                if (isUser)
                    instrument->sendEditorNote(60, 127);
                else
                    instrument.noteOn(60);
                instrument.play(512);
            }
            instrument->setOffline(true);
            EXPECT_GT(std::ranges::max(instrument.playLeft(44100)), 0.1f) << voiceMode << isUserFirst;
        }
}

TEST_F(OVInstrumentTest, PlaysTheSongOnWhereTheUserPlaysOrExportsItsKeysInAnEditor) {
    constexpr int32_t bufferCount = 120;
    struct Note {
        int32_t start;
        int32_t end; ///< in buffers
    };
    ZKFilePath* path = recordings.writeBeats("beats.wav", 120);
    const auto play = [&](int32_t voiceMode, std::optional<Note> ofSong, std::optional<Note> ofUser, bool isExported) {
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), 60);
        instrument.getProgram()->setVoiceMode(voiceMode);
        // Soft enough that two notes together stay below the level from which sounds are limited.
        // Otherwise the sum of two renderings would not be that of both at once.
        instrument.getProgram()->setGain(0.2f);
        instrument->applyVoiceMode();
        const ZKRef<ZKAudioTimeStamp> timeStamp = beginSong(instrument);
        if (isExported)
            instrument.getKeyMapping(60)->setSamplesToRecord(bufferCount * 512);
        std::vector<float> sound;
        for (int32_t buffer = 0; buffer < bufferCount; ++buffer) {
            timeStamp->setBeat(buffer * 512 / sampleRate * 2);
            if (ofSong && buffer == ofSong->start)
                instrument.noteOn(60, 90, 100);
            if (ofSong && buffer == ofSong->end)
                instrument.noteOff(60, 100);
            if (ofUser && buffer == ofUser->start)
                instrument->sendEditorNote(60, 127);
            if (ofUser && buffer == ofUser->end) {
                // Ends the export before the key is let go.
                instrument.getKeyMapping(60)->setSamplesToRecord(0);
                instrument->sendEditorNote(60, 0);
            }
            std::ranges::copy(instrument.playLeft(512), std::back_inserter(sound));
            const auto isHeld = [=](const std::optional<Note>& note) {
                return note && buffer >= note->start && buffer < note->end;
            };
            // The key is down as long as the song or the user holds it, so a release by one of
            // them must not lift it for the other.
            EXPECT_EQ(instrument->isKeyDown(60), isHeld(ofSong) || isHeld(ofUser)) << buffer;
        }
        return sound;
    };
    const Note ofSong = {20, 100};
    // The song alone, in multi mode and without export. It serves all the cases, since neither the
    // voice mode nor an export may change the song's part.
    const std::vector<float> song = play(OVProgram::Multi, ofSong, std::nullopt, false);
    // The user's note lies within that of the song, begins before it, ends after it, or encloses
    // it.
    const std::tuple<Note, int32_t, bool> cases[] = {{{30, 60}, OVProgram::Multi, false},
                                                     {{0, 50}, OVProgram::Solo, false},
                                                     {{50, 110}, OVProgram::Solo, true},
                                                     {{10, 110}, OVProgram::Multi, true}};
    for (const auto& [ofUser, voiceMode, isExported] : cases) {
        SCOPED_TRACE(ofUser.start);
        const std::vector<float> user = play(voiceMode, std::nullopt, ofUser, isExported);
        const std::vector<float> both = play(voiceMode, ofSong, ofUser, isExported);
        // Both together are the sum of each alone, so neither takes the other's voice, restarts it
        // or changes its level.
        for (size_t frame = 0; frame < both.size(); ++frame)
            ASSERT_NEAR(both[frame], song[frame] + user[frame], 1e-6) << frame;
    }
}

TEST_F(OVInstrumentTest, LetsKeysThatArePressedInAnEditorFollowEdits) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 120)), 60);
    instrument->sendEditorNote(60, 127);
    EXPECT_GT(std::ranges::max(instrument.playLeft(44100)), 0.1f);
    SXSonopticProcessor* track = instrument.getKeyMapping(60)->getPhrase()->getTrackAtIndex(0)->getProcessor();
    // Keeps a reference of its own, so the segment lives on while it is out of the track and can
    // be added again.
    const ZKRef<SXPlaySegStruct> segment = track->getSegments().front();
    const std::pair<std::function<void()>, bool> edits[] = {
        {[&] { segment->change([](SXPlaySegment& changed) { changed.isEnabled = false; }); }, false},
        {[&] { segment->change([](SXPlaySegment& changed) { changed.isEnabled = true; }); }, true},
        {[&] { track->removeSegment(segment); }, false},
        {[&] { track->addSegment(segment); }, true},
    };
    for (const auto& [edit, isHeard] : edits) {
        edit();
        // Gives each edit one buffer to take effect, so that what still fades is not taken for
        // sound. The key is held throughout and never pressed again.
        instrument.play(512);
        EXPECT_EQ(std::ranges::max(instrument.playLeft(44100)) > 0.1f, isHeard);
    }
}

TEST_F(OVInstrumentTest, TellsHostsWhatItOffers) {
    // Sixteen channels are offered as eight pairs, of which the last is 15 and 16.
    SampleInstrument instrument(16);
    ZKList* groups = instrument->getOutputChannelGroups();
    ASSERT_EQ(groups->getCount(), 8);
    EXPECT_EQ(textOf(groups->getLastObject<ZKDictionary>()->getObjectForKey<ZKString>("name"_zk)), "Vaspen 15-16");
    EXPECT_EQ(SampleInstrument()->getOutputChannelGroups()->getCount(), 1);
    // Input channels, output channels and whether the two go together: one, two or sixteen outputs
    // without input are accepted, but neither four outputs nor any input.
    const std::tuple<int32_t, int32_t, bool> formats[] = {{0, 1, true},  {0, 2, true},          {0, 16, true},
                                                          {0, 4, false}, {0, 0x100 | 16, true}, {2, 2, false}};
    for (const auto& [input, output, isSupported] : formats)
        EXPECT_EQ(instrument->supportsChannelFormats(input, output), isSupported) << output;
    EXPECT_EQ(textOf(instrument->getParameterName(7)), "Vaspen Parameter 8");
    // A value that is not a number leaves the parameter at 0.
    instrument->setParameterValue(NAN, 3);
    EXPECT_EQ(instrument->getParameterValue(3), 0);
}

TEST_F(OVInstrumentTest, SoundsTheSameWhenItsStateIsRestored) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 100)), 60);
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.write("bass.wav", {45, 48, 50, 45})),
                                             62);
    // This key differs from its defaults in pan, pitch, formant, tempo and loop, so a value that
    // the state lost would be heard or seen in the bytes.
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
    // Storing what was restored gives the same bytes, so saving a session again and again does not
    // alter it.
    EXPECT_EQ(bytesOf(other->getParameterState()), bytesOf(state));
    const auto play = [](SampleInstrument& player) {
        player.setTempo(93);
        player.noteOn(60, 100, 77);
        player.noteOn(62, 80, 9000);
        // Frame 70000 is beyond the first 44100, so the release comes in the second part, after
        // the idle work.
        player.noteOff(60, 70000);
        SampleSound sound = player.play(44100);
        player->updateWhileIdle();
        const SampleSound rest = player.play(88200);
        // Appends channels, not frames: the first two are of the first part and the next two of
        // the second.
        sound.insert(sound.end(), rest.begin(), rest.end());
        return sound;
    };
    const SampleSound sound = play(instrument);
    EXPECT_GT(*std::max_element(sound[1].begin(), sound[1].end()), 0.1f);
    EXPECT_TRUE(play(other) == sound);
    EXPECT_FLOAT_EQ(other->getParameterValue(7), 0.3f);
}

TEST_F(OVInstrumentTest, PlaysAKeyAtAnotherPitchAsTheNextSessionDoes) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.write("bass.wav", {45, 48, 50, 45})),
                                             60);
    instrument.setTempo(90);
    instrument.play(100);
    instrument->updateWhileIdle();
    // Ends with 0, so that a key that was moved and moved back must also sound as one in a fresh
    // session does.
    for (const float octaves : {1.0f, -0.5f, 0.0f}) {
        instrument.getKeyMapping(60)->setPitchOffset(octaves);
        instrument.getKeyMapping(60)->playEdits();
        // An empty answer means that no difference was found.
        EXPECT_EQ(instrument.findDifferenceInReopenedSession(60), "") << octaves;
    }
}

TEST_F(OVInstrumentTest, KeepsTheTempoThatWasTypedForItsProgram) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 100)), 60);
    instrument.setTempo(90);
    instrument.play(100);
    // Two states of one program: this one follows the host, and the next one has a typed tempo of
    // 150 and does not follow.
    const ZKRef<ZKData> following = instrument->getParameterState();
    instrument.getProgram()->setAutosyncTempo(false);
    instrument->setHostTempo(150);
    const ZKRef<ZKData> typed = instrument->getParameterState();

    SampleInstrument reopened;
    reopened.setTempo(120);
    reopened->setParameterState(typed);
    reopened.noteOn(60);
    // The reopened instrument has 120 from its host but keeps 150, where a beat lasts 0.4 s.
    expectBeats(reopened.playLeft(44100), {0, 0.4, 0.8});
    reopened->setParameterState(following);
    // The following state brings back the host's 120 and neither the 150 nor the 90 at which it
    // was stored.
    EXPECT_EQ(reopened->getHostTempo(), 120);
    reopened.noteOff(60);
    reopened.play(1000);
    reopened.noteOn(60);
    expectBeats(reopened.playLeft(44100), {0, 0.5});
}

TEST_F(OVInstrumentTest, KeepsATempoThatWasTypedBesideThatOfTheHostUntilTheHostChangesIt) {
    SampleInstrument instrument;
    instrument.setTempo(90);
    instrument.play(100);
    instrument->setHostTempo(150);
    // The host's tempo after reopening and the one expected. At 90, as when 150 was typed, the
    // typed tempo stays; 120 is a change by the host and replaces it.
    for (const auto& [tempo, expected] : {std::pair(90.0, 150.0), std::pair(120.0, 120.0)}) {
        SampleInstrument reopened;
        reopened->setParameterState(instrument->getParameterState());
        reopened.setTempo(tempo);
        reopened.play(100);
        EXPECT_EQ(reopened->getHostTempo(), expected);
    }
}

TEST_F(OVInstrumentTest, PlaysAProgramOfAnotherSongAtTheTempoOfTheHost) {
    SampleInstrument instrument;
    instrument.setTempo(90);
    instrument.play(100);
    instrument->setHostTempo(150);
    SampleInstrument other;
    other.setTempo(90);
    other.play(100);
    // Loads the same bytes as a program and not as a session: the typed 150 belongs to the other
    // song and stays behind.
    ASSERT_TRUE(other->loadProgram(instrument->getParameterState()));
    EXPECT_EQ(other->getHostTempo(), 90);
}

TEST_F(OVInstrumentTest, LeavesAnalysesOutOfSessions) {
    ZKFilePath* path = recordings.writeBeats("beats.wav", 100);
    const std::string analysisPath = textOf(SXSourceWavePool::getSharedPool()->getSXDFilePath(path)->getPosixPath());
    // A directory that is not empty stands where the analysis file would go, so the file cannot be
    // written there. Even then the analysis must not end up in the state.
    std::filesystem::create_directories(analysisPath + "/in the way"); // as on a disk that is only read
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), 60);
    EXPECT_EQ(bytesOf(instrument->getParameterState()).find("SXAnalyses"), std::string::npos);
}

TEST_F(OVInstrumentTest, StoresPhrasesWhoseSoundsAreMissingUntilTheyAreReplaced) {
    const std::string path = textOf(recordings.writeBeats("beats.wav", 100)->getPosixPath());
    const std::string away = path + ".away";
    SampleInstrument instrument;
    for (const int32_t key : {60, 61})
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(pathOf(path)), key);
    const ZKRef<ZKData> state = instrument->getParameterState();

    std::filesystem::rename(path, away);
    SampleInstrument lacking;
    lacking->setParameterState(state);
    lacking.noteOn(60);
    EXPECT_THAT(lacking.playLeft(10000), Each(0));
    EXPECT_TRUE(lacking.getKeyMapping(60)->hasMissingSounds());
    // Edits of a key without its sound have to be stored as well. Key 61 gets a new phrase
    // instead, which must replace the lost one for good.
    lacking.getKeyMapping(60)->setPitchOffset(0.5f);
    lacking.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.write("bass.wav", {45, 48})), 61);
    lacking->updateWhileIdle();
    ZKRef<ZKData> saved = lacking->getParameterState();
    // Restores and stores once more, so that what is kept for the lost sound survives a second
    // session without it.
    lacking->setParameterState(saved); // still missing
    saved = lacking->getParameterState();
    std::filesystem::rename(away, path);

    SampleInstrument whole;
    whole->setParameterState(saved);
    EXPECT_FALSE(whole.getKeyMapping(60)->hasMissingSounds());
    EXPECT_FLOAT_EQ(whole.getKeyMapping(60)->getPitchOffset(), 0.5f);
    EXPECT_EQ(textOf(whole.getKeyMapping(61)->getPhrase()->getSoundFilePaths()->getLastObject<ZKFilePath>()),
              textOf(recordings.pathOf("bass.wav")));
    // Takes back the edit, so that the key can be compared with the original, sample for sample.
    whole.getKeyMapping(60)->setPitchOffset(0);
    for (SampleInstrument* each : {&instrument, &whole})
        each->noteOn(60);
    EXPECT_TRUE(whole.playLeft(44100) == instrument.playLeft(44100));
}

TEST_F(OVInstrumentTest, StoresEditsOfPhrasesThatLackSomeOfTheirSounds) {
    std::filesystem::create_directories(recordings.pathOf("phrase")->getPosixPath()->getUTF8String());
    recordings.write("phrase/bass.wav", {45, 48, 50});
    const std::string path = textOf(recordings.write("phrase/lead.wav", {69, 72})->getPosixPath());
    const std::string away = path + ".away";
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(OVNewPhraseWithFilePath(recordings.pathOf("phrase")), 60);
    // Tells the two tracks apart by their number of notes: three in the bass, two in the lead.
    // When no track fits it answers an empty list and not null, so callers can ask for its count
    // or first note.
    const auto getNotes = [](const SampleInstrument& player, int32_t count) {
        for (const SXTrack* track : ZKEach<SXTrack>(player.getKeyMapping(60)->getPhrase()->getTracks()))
            if (track->getMelody()->getMelodyNotes()->getCount() == count)
                return track->getMelody()->getMelodyNotes();
        return ZKSharedList();
    };
    const auto getFormant = [&](const SampleInstrument& player, int32_t count) {
        auto* note = getNotes(player, count)->getFirstObject<SXMelodyNote>();
        return note ? note->getFormant() : 0;
    };
    ASSERT_EQ(getNotes(instrument, 3)->getCount(), 3);

    std::filesystem::rename(path, away);
    SampleInstrument lacking;
    lacking->setParameterState(instrument->getParameterState());
    // The track of the sound that is away has no notes to offer, while the bass can still be
    // edited.
    EXPECT_EQ(getNotes(lacking, 2)->getCount(), 0);
    ZKList* bass = ZKList::createWithList(getNotes(lacking, 3));
    SXMelody* melody = bass->getFirstObject<SXMelodyNote>()->getMelody();
    melody->shiftNotesFormant(bass, 100);
    const float formant = getFormant(lacking, 3);
    EXPECT_NE(formant, getFormant(instrument, 3));
    // Two more rounds of storing and restoring, still without the lead.
    for (int32_t round = 0; round < 2; ++round)
        lacking->setParameterState(lacking->getParameterState());
    std::filesystem::rename(away, path);

    SampleInstrument whole;
    whole->setParameterState(lacking->getParameterState());
    EXPECT_FLOAT_EQ(getFormant(whole, 3), formant);
    EXPECT_EQ(getNotes(whole, 2)->getCount(), 2);
    // The lead comes back with its own formant, untouched by the edit of the bass.
    EXPECT_FLOAT_EQ(getFormant(whole, 2), getFormant(instrument, 2));
}

TEST_F(OVInstrumentTest, QuantizesPhrasesAlsoWhileTheirSoundsAreMissing) {
    const std::string path = textOf(recordings.write("bass.wav", {45, 48, 50, 45})->getPosixPath());
    const std::string away = path + ".away";
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(newUnevenPhrase(pathOf(path)), 60);
    // Goes to a part, back to none and then fully, and the instrument keeps its result from one
    // ratio to the next. The instrument without sounds starts from that same state each time.
    for (const float ratio : {0.6f, 0.0f, 1.0f}) { // each on the phrase as the last one has left it
        SCOPED_TRACE(ratio);
        const ZKRef<ZKData> state = instrument->getParameterState();
        std::filesystem::rename(path, away);
        SampleInstrument lacking;
        lacking->setParameterState(state);
        quantize(lacking, ratio);
        const ZKRef<ZKData> saved = lacking->getParameterState();
        // Storing twice in a row gives the same bytes, so storing does not itself apply anything
        // again.
        EXPECT_TRUE(bytesOf(lacking->getParameterState()) == bytesOf(saved));
        std::filesystem::rename(away, path);

        // The same step with the sound at hand gives the note times that the other state must lead
        // to once the file is back.
        quantize(instrument, ratio);
        SampleInstrument whole;
        whole->setParameterState(saved);
        EXPECT_THAT(getNoteTimes(whole), Pointwise(DoubleNear(1e-6), getNoteTimes(instrument)));
    }
}

TEST_F(OVInstrumentTest, GivesBackTheTimesOfBowedNotesThatWereQuantizedWithoutTheirSounds) {
    // Each tone begins where the one before it ends, so that moving one note touches its
    // neighbours.
    const std::vector<SampleTone> tones{{0, 0.46, 69},          {0.46, 1.07, 71, true}, {1.07, 1.48, 72, true},
                                        {1.48, 2.04, 76},       {2.04, 2.2, 74, true},  {2.2, 2.55, 72, true},
                                        {2.55, 3.02, 71, true}, {3.02, 3.9, 69}};
    const std::string path =
        textOf(recordings.writeSound("bowed.wav", renderTones(tones, 4, sampleRate))->getPosixPath());
    const std::string away = path + ".away";
    for (const double tempo : {120.0, 90.0}) {
        SCOPED_TRACE(tempo);
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(pathOf(path)), 60);
        const ZKRef<ZKData> state = instrument->getParameterState();
        std::filesystem::rename(path, away);
        SampleInstrument lacking;
        lacking->setParameterState(state);
        // The tempo comes before the ratio, as quantizing has to happen at the tempo that is
        // tested.
        lacking.getProgram()->setTempoForKeyMappings(tempo);
        quantize(lacking, 0.66f);
        const ZKRef<ZKData> saved = lacking->getParameterState();
        std::filesystem::rename(away, path);

        instrument.getProgram()->setTempoForKeyMappings(tempo);
        // The times at this tempo before quantizing, which ratio 0 has to give back below.
        const std::vector<double> times = getNoteTimes(instrument);
        quantize(instrument, 0.66f);
        SampleInstrument found;
        found->setParameterState(saved);
        found.getProgram()->setTempoForKeyMappings(tempo);
        // The second way back: the instrument that was open all the time finds its sounds again,
        // while the other one restores the stored state.
        lacking->reviveSilentKeys();
        lacking.getProgram()->setTempoForKeyMappings(tempo);
        for (const SampleInstrument* player : {&found, &lacking}) {
            EXPECT_THAT(getNoteTimes(*player), Pointwise(DoubleNear(1e-6), getNoteTimes(instrument)));
            // A ratio of 0 has to undo the quantizing completely, even though it was asked for
            // when the sound was away.
            quantize(*player, 0);
            EXPECT_THAT(getNoteTimes(*player), Pointwise(DoubleNear(1e-6), times));
        }
    }
}

TEST_F(OVInstrumentTest, QuantizesPhrasesThatComeWithoutTheirSounds) {
    const std::string path = textOf(recordings.write("bass.wav", {45, 48, 50, 45})->getPosixPath());
    const std::string away = path + ".away";
    // The phrase by itself as archived data. Each call below reads it anew, once while its sound
    // is away and once when it is back.
    const ZKRef<ZKData> phrase = ZKNew<ZKArchiver>()->getDataForRootObject(newUnevenPhrase(pathOf(path)));
    const auto putOnQuantizedKey = [&] {
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.write("lead.wav", {69, 72})), 60);
        // The ratio is set while another phrase is on the key. The phrase that comes next has to
        // take it over from the key.
        instrument.getKeyMapping(60)->setQuantizeRatio(1);
        instrument.getProgram()->setPhraseForKey(ZKCast<SXArrangement>(OVNewObjectWithData(phrase)), 60);
        return ZKRef<ZKData>(instrument->getParameterState());
    };
    std::filesystem::rename(path, away);
    const ZKRef<ZKData> saved = putOnQuantizedKey();
    std::filesystem::rename(away, path);
    SampleInstrument found;
    found->setParameterState(saved);
    SampleInstrument whole;
    whole->setParameterState(putOnQuantizedKey());
    EXPECT_THAT(getNoteTimes(found), Pointwise(DoubleNear(1e-6), getNoteTimes(whole)));
}

TEST_F(OVInstrumentTest, GivesBackAStateThatItCannotReadUntilItHasAPhrase) {
    const ZKRef<ZKData> newer = dataOf("written by a newer version");
    SampleInstrument instrument;
    const std::string empty = bytesOf(instrument->getParameterState());
    // Data that cannot be read is kept and answered unchanged, so that saving the session does not
    // destroy it.
    instrument->setParameterState(newer);
    instrument->setParameterValue(0.5f, 3); // as a host restores it
    EXPECT_EQ(bytesOf(instrument->getParameterState()), bytesOf(newer));
    // A new program ends that. The parameter goes back to 0 as well, since only then is the state
    // that of an empty instrument.
    instrument->setProgram(ZKNew<OVProgram>());
    instrument->setParameterValue(0, 3);
    EXPECT_EQ(bytesOf(instrument->getParameterState()), empty);

    instrument->setParameterState(newer);
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 100)), 60);
    // With a phrase there is something of its own to store, and the unreadable data is given up.
    EXPECT_NE(bytesOf(instrument->getParameterState()), bytesOf(newer));
}

/// Belongs into no archive.
class Unstorable : public ZKObject {
    ZK_OBJECT(Unstorable, ZKObject)
public:
    // Raises while an archive is being written, so storing a program that holds such an object
    // fails halfway.
    void encodeWithCoder(ZKCoder*) override { ZKRaiseException("SampleException", "Not for others."); }
};

ZK_DESCRIBE(Unstorable);

TEST_F(OVInstrumentTest, GivesTheLastGoodStateOfAProgramThatCannotBeStored) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 100)), 60);
    const std::string state = bytesOf(instrument->getParameterState());
    const auto spoil = [&] {
        instrument.getProgram()->getDictionary()->setObjectForKey(ZKNew<Unstorable>(), "secret"_zk);
    };
    spoil();
    EXPECT_EQ(bytesOf(instrument->getParameterState()), state);
    // A state that was restored counts as the last good one, although this program has not been
    // stored since.
    instrument->setParameterState(dataOf(state)); // of a session that was just opened
    spoil();
    EXPECT_EQ(bytesOf(instrument->getParameterState()), state);

    // The last good state goes with its program. Without one there is nothing to answer but null.
    instrument->setProgram(ZKNew<OVProgram>());
    spoil();
    EXPECT_EQ(instrument->getParameterState(), nullptr) << "the old one belongs to another program";
    instrument.getProgram()->getDictionary()->removeObjectForKey("secret"_zk);
    EXPECT_NE(instrument->getParameterState(), nullptr);
}

TEST_F(OVInstrumentTest, StaysAsItIsWhenAStateIsDamaged) {
    SampleInstrument instrument;
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 100)), 60);
    instrument->setParameterValue(0.25f, 0);
    const std::string state = bytesOf(instrument->getParameterState());
    OVProgram* program = instrument.getProgram();

    // Data that is no archive at all, and at the end archives that are whole but hold a text or a
    // phrase where a program belongs.
    std::vector<std::string> states = {
        "",
        "i",
        std::string(1000, '\0'),
        std::string(1000, 'i'),
        bytesOf(ZKNew<ZKArchiver>()->getDataForRootObject("text"_zk)),
        bytesOf(ZKNew<ZKArchiver>()->getDataForRootObject(instrument.getKeyMapping(60)->getPhrase()))};
    // About fifty beginnings of a good state, each cut off at another place. The step needs a
    // state of at least 50 bytes, or it would be zero and the loop would not end.
    for (size_t length = 1; length < state.size(); length += state.size() / 50)
        states.push_back(state.substr(0, length));
    for (const std::string& damaged : states) {
        const ZKPoolScope inner;
        instrument->setParameterState(dataOf(damaged));
        // Compares the object itself: the program must not even be replaced by an equal one.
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
    // A fixed seed, so each run damages the same bytes.
    std::mt19937 random(1);
    for (int32_t trial = 0; trial < 300; ++trial) {
        const ZKPoolScope inner;
        // Starts from the good state in each trial, so that damage does not add up. One to three
        // bytes are then overwritten.
        std::string damaged = state;
        for (uint32_t count = 1 + random() % 3; count > 0; --count)
            damaged[random() % damaged.size()] = static_cast<char>(random());
        // Whether the state is taken or refused is left open. The test wants only that restoring,
        // playing and idle work get through without a crash or an exception.
        instrument->setParameterState(dataOf(damaged));
        instrument.noteOn(60);
        instrument.play(2000);
        instrument->updateWhileIdle();
    }
}

// As damaged data can have it. What stays is a leak, which the sanitizer tells when the test ends.
TEST_F(OVInstrumentTest, LetsPhrasesAndProgramsGoThatHoldThemselves) {
    SampleInstrument instrument;
    const ZKRef<SXArrangement> phrase = SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 100));
    // The phrase now holds itself through its own user info, so counting references alone would
    // never let it go.
    phrase->getUserInfo()->setObjectForKey(phrase, "phrase"_zk);
    instrument.getProgram()->setPhraseForKey(phrase, 60);
    ASSERT_EQ(instrument.getKeyMapping(60)->getPhrase(), phrase);
    instrument.getProgram()->removeAllKeyMappings();
    instrument->updateWhileIdle();
    // The program of the first round is replaced in the second, and that of the second goes when
    // the instrument is destroyed. Both hold themselves through their dictionary.
    for (int32_t count = 0; count < 2; ++count) { // one is replaced, and one goes with its instrument
        instrument->setProgram(ZKNew<OVProgram>());
        instrument.getProgram()->getDictionary()->setObjectForKey(instrument.getProgram(), "program"_zk);
    }
}

} // namespace
