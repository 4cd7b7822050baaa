/*
 * Runs the whole detection on sounds made by the tests and checks the notes, key, tempo and pitch
 * curves it finds. The helpers render tones, voices, hits or drum patterns; detect() writes them
 * to a stereo file and has a new wave analyse it. The first tests cover notes and their limits to
 * one another, a group in the middle covers tempo and the place of the first bar, and the later
 * ones cover parameters, odd files, edits with undo and new pitch detection. A test that detects
 * in a loop may call TearDown() itself, to take one wave out of the shared pool before the next
 * replaces it.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Detection/SXRawNoteSeparation.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>

using namespace testing;

namespace {

/// Hears what detections tell of themselves.
class Listener : public ZKObject {
public:
    void handleNotification(ZKNotification* notification) override {
        // Copies the name, so the list stays valid after the notification is gone.
        names.push_back(notification->getName()->getUTF8String());
    }
    std::vector<std::string> names;
};

/// Gives the edits of a wave an undo manager.
class SampleDocument : public SXModelServices {
public:
    // The undo manager already exists when the constructor body runs, and still exists when the
    // destructor takes the services away. Only one document can be installed at a time, and none
    // is left behind for the next test.
    SampleDocument() { install(this); }
    ~SampleDocument() override { install(nullptr); }
    ZKUndoManager* getUndoManagerOfSourceWave(SXSourceWave*) override { return undoManager; }
    ZKRef<ZKUndoManager> undoManager = ZKNew<ZKUndoManager>();
};

class SXSourceWaveDetection : public Test {
protected:
    // The wave is not cleared here. After a loop that calls this by hand, the last wave is
    // therefore removed a second time when the test ends, which the pool has to accept.
    void TearDown() override {
        if (wave)
            SXSourceWavePool::getSharedPool()->removeSourceWave(wave);
    }

    /// A stereo file, as most are.
    ZKFilePath* write(std::vector<float> samples, int32_t sampleFormat) {
        ZKFilePath* path = pathOf(folder / "Take.wav");
        ZKSoundFile* file = ZKSoundFile::soundFileForWriting(path, ZKSoundFileWAVE, ZKAudioStereo, 44100, sampleFormat);
        // Both channels read the same buffer, so left and right are equal in the file.
        float* channels[] = {samples.data(), samples.data()};
        file->appendSamples(channels, static_cast<int32_t>(samples.size()));
        file->close();
        return path;
    }

    // Leaves the new wave in the fixture and answers what the detection returned: the wave itself,
    // or null if it failed. The file has the same name each time, so a second call replaces the
    // first sound.
    SXSourceWave* detect(std::vector<float> samples, SXDetectSoundfileParameters* parameters = nullptr,
                         int32_t sampleFormat = ZKAudioInt16) {
        ZKFilePath* path = write(std::move(samples), sampleFormat);
        wave = ZKNew<SXSourceWave>();
        return SXSourceWave::detect(path, wave, nullptr, parameters);
    }

    SXMelodyNote* getNote(int32_t index) { return wave->getNotes()->getObjectAtIndex<SXMelodyNote>(index); }

    // In semitones, as the tones are given, while notes hold cents: 6700 becomes 67. A silence is
    // shown as -1, so that its place in the order is checked as well.
    std::vector<float> getPitches() {
        std::vector<float> pitches;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(wave->getNotes()))
            pitches.push_back(note->isSilence() ? -1 : note->getPitch() / 100);
        return pitches;
    }

    // Has to stay the first member, so that it is destroyed after the wave.
    ZKPoolScope pool;
    TestFolder folder;
    ZKRef<SXSourceWave> wave;
    /// Half a scale in G, and a pause.
    const std::vector<SampleTone> tones = {{0, 0.5, 67}, {0.5, 1, 69}, {1, 1.5, 71},
                                           {2, 2.5, 74}, {2.5, 3, 66}, {3, 4, 67}};
};

TEST_F(SXSourceWaveDetection, MakesNotesInAKeyAndATempo) {
    const ZKRef<Listener> listener = ZKNew<Listener>();
    for (ZKString* name :
         {"ZKSourceWaveWillStartDetectionNotification"_zk, "ZKSourceWaveDidFinishDetectionNotification"_zk})
        ZKNotificationCenter::getDefaultCenter()->addObserver(listener, name);
    ASSERT_EQ(detect(renderTones(tones, 4, 44100)), wave);
    // The center must not keep a listener that ends with this test.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(listener);
    EXPECT_THAT(listener->names, ElementsAre("ZKSourceWaveWillStartDetectionNotification",
                                             "ZKSourceWaveDidFinishDetectionNotification"));
    EXPECT_FALSE(wave->isDetecting());
    EXPECT_TRUE(wave->hasTonalNotes());

    const auto near = [](float pitch) { return FloatNear(pitch, 0.1f); };
    EXPECT_THAT(getPitches(), ElementsAre(near(67), near(69), near(71), -1, near(74), near(66), near(67)));
    EXPECT_NEAR(getNote(2)->getStartInSourceWave(), 1, 0.02);
    EXPECT_NEAR(getNote(3)->getStartInSourceWave(), 1.5, 0.05);
    EXPECT_NEAR(getNote(4)->getTimeAnchorInSourceWave(), 2, 0.02);
    // The last note reaches exactly to the end of the file, without a tolerance.
    EXPECT_EQ(getNote(6)->getEndInSourceWave(), 4);
    // Counted in semitones from C: G is 67, and 67 % 12 is 7. The F sharp at 66 tells G major from
    // C major.
    EXPECT_EQ(wave->getToneScale()->getKeyBaseNote(), 7);
    // The tones start on multiples of half a second, which is a beat at 120.
    EXPECT_FLOAT_EQ(static_cast<float>(wave->getTimeTrack()->getFirstBarPosition()->getTempo()), 120);
    // The result of the detection is stored beside the sound.
    EXPECT_TRUE(std::filesystem::exists(folder / "Take.wav.sxd"));
}

/// A tone of two seconds that begins after 0.1 s. The functions answer its pitch, and the levels of the first partial
/// and of the others.
template <class Pitch, class Level>
std::vector<float> renderVoice(Pitch getPitch, Level getLevel, double otherLevel) {
    std::vector<float> samples(2 * 44100);
    double phase = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        const double time = static_cast<double>(i) / 44100;
        // Adds up the frequency sample by sample. Computing the phase as frequency times time
        // would make it jump whenever the pitch moves, and such a jump could be heard as the start
        // of a note.
        phase += 440 * std::exp2((getPitch(time) - 69) / 12) / 44100;
        double value = getLevel(time) * std::sin(2 * M_PI * phase);
        for (int partial = 2; partial <= 6; ++partial)
            value += otherLevel * std::sin(2 * M_PI * partial * phase) / partial;
        // Fades in from 0.1 to 0.13 s and out from 1.8 to 1.83 s, with silence on both sides.
        const double envelope = std::clamp(std::min((time - 0.1) / 0.03, (1.83 - time) / 0.03), 0.0, 1.0);
        samples[i] = static_cast<float>(0.2 * value * envelope);
    }
    return samples;
}

TEST_F(SXSourceWaveDetection, TellsNotesFromMovementsWithinThem) {
    const auto near = [](float pitch) { return FloatNear(pitch, 0.1f); };
    // The vibrato swings this far to both sides, 0.7 semitones in all at the larger value. That is
    // still less than the step of one semitone, which has to be the only thing that parts notes.
    for (const double vibrato : {0.25, 0.35}) { // semitones
        ASSERT_TRUE(detect(renderVoice(
            [=](double time) {
                return 68 - std::clamp((time - 1) / 0.05, 0.0, 1.0) + vibrato * std::sin(2 * M_PI * 5.5 * time);
            },
            [](double) { return 1; }, 1)));
        EXPECT_THAT(getPitches(), ElementsAre(near(68), near(67))) << vibrato;
        // The pitch glides down from 1 to 1.05 s, so the new note is expected at the middle of the
        // glide.
        EXPECT_NEAR(getNote(1)->getTimeAnchorInSourceWave(), 1.025, 0.03);
        TearDown();
    }
    // An attack in two stages.
    ASSERT_TRUE(
        detect(renderVoice([](double) { return 61.0; },
                           [](double time) { return std::clamp(0.25 + 75 * (time - 0.25), 0.25, 1.0); }, 0.25)));
    // The first partial stays at a quarter of its level until 0.25 s and is at full level 10 ms
    // later, as 0.25 + 75 × 0.01 is 1. The rise must not count as a second note.
    EXPECT_THAT(getPitches(), ElementsAre(near(61)));
}

TEST_F(SXSourceWaveDetection, HearsEachOfSeveralShortHits) {
    constexpr int32_t hitCount = 8;
    std::vector<float> hit(600); // 14 ms
    // The square of the index lets the frequency run through the whole range again and again, so
    // the hit sounds like noise and has no pitch. At its end it has decayed to about exp(-6).
    for (size_t i = 0; i < hit.size(); ++i)
        hit[i] = static_cast<float>(0.8 * std::sin(1.1 * static_cast<double>(i * i)) *
                                    std::exp(-0.01 * static_cast<double>(i)));
    std::vector<float> sound(hitCount * 22050);
    for (int32_t index = 0; index < hitCount; ++index)
        addSound(sound, hit, index * 0.5);
    detect(sound);
    int32_t count = 0;
    // The pauses between the hits may be notes of their own, so only those that sound are counted.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(wave->getNotes()))
        count += !note->isSilence();
    EXPECT_EQ(count, hitCount);
}

// Repeats a bar of 16 steps: the kick on steps 0, 7 and 10, the snare on 4 and 12, the hat on 2,
// 6, 10 and 14. Two of the kicks fall beside the beat, so the tempo cannot be read from evenly
// spaced hits. The length may be a fraction, which cuts the sound within a step.
std::vector<float> renderBeat(double tempo, double sixteenths) {
    const std::vector<float> kick = readDrum("bd_haus");
    const std::vector<float> snare = readDrum("drum_snare_hard");
    const std::vector<float> hat = readDrum("drum_cymbal_closed");
    // A quarter of a beat: 60 / tempo / 4, or 0.125 s at 120.
    const double sixteenth = 15 / tempo;
    std::vector<float> sound(static_cast<size_t>(sixteenths * sixteenth * 44100));
    for (int32_t step = 0; step < sixteenths; ++step) {
        if (step % 16 == 0 || step % 16 == 7 || step % 16 == 10)
            addSound(sound, kick, step * sixteenth);
        if (step % 8 == 4)
            addSound(sound, snare, step * sixteenth);
        if (step % 4 == 2)
            addSound(sound, hat, step * sixteenth);
    }
    return sound;
}

TEST_F(SXSourceWaveDetection, FindsTheTempoOfABeatWhereverItWasCut) {
    struct Case {
        double tempo;
        double sixteenths;
    };
    // 64 sixteenths are four whole bars. 130 end half a beat into the ninth bar, and 155.5 even
    // within a step, so the length of the file is no help there.
    for (const auto& [tempo, sixteenths] :
         {Case{92, 64}, Case{100, 64}, Case{140, 64}, Case{160, 155.5}, Case{126, 130}}) {
        detect(renderBeat(tempo, sixteenths));
        const double found = wave->getTimeTrack()->getFirstBarPosition()->getTempo();
        EXPECT_NEAR(found, tempo, 1) << sixteenths << " sixteenths";
        TearDown();
    }
}

// Here the sound is a whole number of beats long, though not always of bars of four. The tempo has
// to be far closer than for a beat cut anywhere: an error of 0.005 at 97 shifts the end of 12
// beats by less than half a millisecond.
TEST_F(SXSourceWaveDetection, FindsTheExactTempoOfLoopsWithAnyNumberOfBeats) {
    for (const int32_t beatCount : {3, 6, 12, 20, 24}) {
        detect(renderBeat(97, 4 * beatCount));
        const double found = wave->getTimeTrack()->getFirstBarPosition()->getTempo();
        EXPECT_NEAR(found, 97, 0.005) << beatCount << " beats";
        // The first bar begins with the file, not at the first hit heard a little later.
        EXPECT_EQ(wave->getTimeTrack()->getFirstBarPosition()->getExternalTime(), 0);
        TearDown();
    }
}

/// Quarter notes that begin after so many beats.
std::vector<SampleTone> makeWaltz(double tempo, double firstBeat, bool isLegato) {
    std::vector<SampleTone> waltz;
    const double beat = 60 / tempo;
    double time = firstBeat * beat;
    for (const double pitch : {67, 69, 71, 72, 71, 67, 66, 69, 74, 72, 69, 67}) {
        // The last field stays off for the first tone, as there is none before it to be joined to.
        waltz.push_back({time, time + beat * (isLegato ? 1 : 0.9), pitch, isLegato && !waltz.empty()});
        time += beat;
    }
    return waltz;
}

TEST_F(SXSourceWaveDetection, FindsTheTempoOfSlurredNotes) {
    for (const double tempo : {97.0, 141.0}) {
        // Exactly twelve beats long, so tempo and first bar can be expected as precisely as for
        // the loops of drums.
        detect(renderTones(makeWaltz(tempo, 0, true), 12 * 60 / tempo, 44100));
        EXPECT_NEAR(wave->getTimeTrack()->getFirstBarPosition()->getTempo(), tempo, 0.005);
        EXPECT_EQ(wave->getTimeTrack()->getFirstBarPosition()->getExternalTime(), 0);
        TearDown();
    }
}

TEST_F(SXSourceWaveDetection, FindsTheTempoOfMelodiesThatRepeatNothing) {
    for (const double tempo : {97.0, 133.0}) {
        std::vector<SampleTone> tones;
        double start = 0;
        // Adds up to 9.25 beats, and 0.3 s follow below. Neither the rhythm nor the length of the
        // file gives a whole number of beats, hence the wider tolerance of 0.5.
        for (const double beats : {0.5, 1.0, 0.5, 1.0, 0.5, 0.25, 0.5, 0.5, 0.5, 1.5, 0.5, 0.25, 0.5, 0.5, 0.25, 0.5}) {
            const double length = beats * 60 / tempo;
            // Steps through seven pitches by fives, 60, 65, 63, 61 and so on, so neighbours always
            // differ.
            tones.push_back({start, start + 0.9 * length, 60.0 + static_cast<double>(tones.size() * 5 % 7)});
            start += length;
        }
        detect(renderTones(tones, start + 0.3, 44100));
        EXPECT_NEAR(wave->getTimeTrack()->getFirstBarPosition()->getTempo(), tempo, 0.5);
    }
}

TEST_F(SXSourceWaveDetection, FindsTheTempoOfTriplets) {
    constexpr double beat = 60 / 110.0;
    std::vector<SampleTone> tones;
    // Each beat has a long tone and a short one that enters after two thirds of it. The starts are
    // thus about 0.36 and 0.18 s apart in turn, and the beat has to be found as the sum of both.
    for (int32_t index = 0; index < 8; ++index) {
        const double start = index * beat;
        const double pitch = 60 + 2 * (index % 4);
        tones.push_back({start, start + 0.6 * beat, pitch});
        tones.push_back({start + 2 * beat / 3, start + 0.95 * beat, pitch + 5});
    }
    detect(renderTones(tones, 8 * beat, 44100));
    EXPECT_NEAR(wave->getTimeTrack()->getFirstBarPosition()->getTempo(), 110, 0.005);
}

// However many beats it lasts.
TEST_F(SXSourceWaveDetection, LeavesTheBeatsOnTheNotesOfARecordingThatBeginsBetweenThem) {
    constexpr double beat = 60 / 97.0;
    // The notes run from beat 0.5 to 12.5 in a file of 13 beats. Its whole number of beats
    // suggests a bar at the start of the file, but there the beats would miss every note.
    detect(renderTones(makeWaltz(97, 0.5, false), 13 * beat, 44100));
    const SXBarTimeDefinition* bars = wave->getTimeTrack()->getFirstBarPosition();
    EXPECT_NEAR(bars->getTempo(), 97, 0.1);
    // The bar may lie half a beat before or after the start of the file, about 0.31 s, as both put
    // the beats on the notes.
    EXPECT_NEAR(std::abs(bars->getExternalTime()), beat / 2, 0.03);
}

TEST_F(SXSourceWaveDetection, DoesAsTheParametersSay) {
    const ZKRef<SXDetectSoundfileParameters> parameters = ZKNew<SXDetectSoundfileParameters>();
    parameters->setPercussivePreset();
    ASSERT_TRUE(detect(renderTones(tones, 4, 44100), parameters));
    EXPECT_FALSE(wave->hasTonalNotes());
    EXPECT_EQ(wave->getPlayAlgorithmParams()->getPlayMode(), 4);
    EXPECT_EQ(wave->getDetectSoundfileParameters()->getNoteSeparationMode(), 1);

    // Works on the wave as detected, without the file being passed again. It then has the key and
    // the seven notes that a detection without parameters finds for this sound.
    wave->changeMaterialMode(0);
    EXPECT_TRUE(wave->hasTonalNotes());
    EXPECT_EQ(wave->getPlayAlgorithmParams()->getPlayMode(), 5);
    EXPECT_EQ(wave->getToneScale()->getKeyBaseNote(), 7);
    EXPECT_EQ(wave->getNotes()->getCount(), 7);
}

TEST_F(SXSourceWaveDetection, HearsPitchesBetweenTheLimitsAlsoWhereTheyWereMixedUpOrOneIsAutomatic) {
    const auto near = [](float pitch) { return FloatNear(pitch, 0.1f); };
    // The tones lie between about 370 and 587 Hz, so every pair leaves room for them: in order,
    // swapped, and with -1 for the automatic limit. The notes must be the same each time.
    const std::pair<float, float> limits[] = {{200, 2000}, {2000, 200}, {200, -1}};
    for (const auto& [low, high] : limits) {
        const ZKRef<SXDetectSoundfileParameters> parameters = ZKNew<SXDetectSoundfileParameters>();
        parameters->setLowPitchLimit(low);
        parameters->setHighPitchLimit(high);
        ASSERT_TRUE(detect(renderTones(tones, 4, 44100), parameters));
        EXPECT_THAT(getPitches(), ElementsAre(near(67), near(69), near(71), -1, near(74), near(66), near(67)))
            << low << " to " << high;
        TearDown();
    }
}

TEST_F(SXSourceWaveDetection, EndsForFilesWithoutSound) {
    // No samples at all, 10 ms and one second. Even the empty file has to give one note, a
    // silence, so that other code can count on a first note.
    for (const size_t count : {size_t{0}, size_t{441}, size_t{44100}}) {
        ASSERT_TRUE(detect(std::vector<float>(count))) << count;
        ASSERT_EQ(wave->getNotes()->getCount(), 1);
        EXPECT_TRUE(getNote(0)->isSilence());
        TearDown();
    }
    wave = ZKNew<SXSourceWave>();
    // A file that cannot be opened is a failure, unlike one that holds no sound.
    EXPECT_FALSE(SXSourceWave::detect(pathOf(folder / "missing.wav"), wave, nullptr, nullptr));
}

TEST_F(SXSourceWaveDetection, TakesDamagedSamplesForSilence) {
    std::vector<float> samples = renderTones(tones, 4, 44100);
    for (size_t i = 0; i < samples.size(); i += 10000)
        samples[i] = i % 20000 ? NAN : 1e30f;
    ASSERT_TRUE(detect(std::move(samples), nullptr, ZKAudioFloat32));
    const auto isFinite = [](float value) { return std::isfinite(value); };
    EXPECT_TRUE(std::ranges::all_of(*wave->getPeriodTable(), isFinite));
    EXPECT_TRUE(std::ranges::all_of(*wave->getPeriodCheckTable(), isFinite));
    // The damage may split notes into more, but none may get lost.
    EXPECT_GE(wave->getNotes()->getCount(), 7);
}

TEST_F(SXSourceWaveDetection, TakesEditsOfThePitchBackExactly) {
    ASSERT_TRUE(detect(renderTones(tones, 4, 44100)));
    SampleDocument document;
    const std::vector<float> periods = *wave->getPeriodTable();
    // Holds on to the table as a player would. An edit has to put a new table in its place instead
    // of writing into this one.
    const SXFrameTable played = wave->getPeriodTable();
    const std::vector<float> drawn(100, 200.0f);
    ZKData* data = ZKData::createWithBytes(drawn.data(), 400);
    // Covers frames 50 to 149 with 100 floats of 4 bytes each, so frame 150 is the first that must
    // keep its value.
    wave->_setPitchDetectionValues(data, data, data, 50, 100);
    EXPECT_EQ(wave->getPeriodTable()->at(50), 200);
    EXPECT_EQ(wave->getPeriodTable()->at(150), periods[150]);
    EXPECT_EQ(*played, periods) << "somebody may be playing from it";

    // Ends the step that the edit belongs to, so that there is something complete to undo.
    document.undoManager->closeCurrentFrame();
    document.undoManager->undo();
    EXPECT_EQ(*wave->getPeriodTable(), periods);
    document.undoManager->redo();
    EXPECT_EQ(wave->getPeriodTable()->at(149), 200);

    wave->savePitchValues();
    // Only the first 20 of the 100 values fit into the table; the rest must not be written behind
    // it.
    wave->_setPitchDetectionValues(data, data, data, wave->getFrameCount() - 20, 100); // beyond the end
    wave->restorePitchValues();
    // The last frame was outside the first edit, so its saved value is still the detected one.
    EXPECT_EQ(wave->getPeriodTable()->back(), periods.back());
}

TEST_F(SXSourceWaveDetection, FindsPitchesAgain) {
    ASSERT_TRUE(detect(renderTones(tones, 4, 44100)));
    SXMelodyNote* note = getNote(1);
    // The middle of the second note, which lasts from 0.5 to 1 s. There are 441 frames to a
    // second, one for every 100 samples.
    const auto middle = static_cast<size_t>(0.75 * 441);
    ZKList* notes = ZKList::createWithObjects(note);
    note->_setPitchDetectCorrection(-1200);
    EXPECT_EQ(wave->redetectNotePitches(notes, false, false, true), 3);
    // The tone is at 6900 cents. With the last argument true the correction is taken as it is,
    // which gives 6900 - 1200 = 5700.
    EXPECT_NEAR(wave->getPitchTable()->at(middle), 5700, 10);

    note->_setPitchDetectCorrection(30); // near enough to settle on the true one
    EXPECT_EQ(wave->redetectNotePitches(notes, false, false, false), 3);
    // With the last argument false the sound has its say: the search starts 30 cents too high and
    // returns to the pitch that is really there, not to 6930.
    EXPECT_NEAR(wave->getPitchTable()->at(middle), 6900, 10);
    EXPECT_GT(wave->getPitchWeightTable()->at(middle), 0.8f);
    EXPECT_EQ(wave->redetectNotePitches(ZKList::createWithObjects(), false, false, false), 0);
}

TEST_F(SXSourceWaveDetection, LeavesTheWholeCurveOfANoteWhoseSoundDoesNotHaveTheCorrectedPitch) {
    const SampleTone voice[] = {{0, 0.5, 45}, {0.5, 1, 44}};
    std::vector<float> sound = renderTones(voice, 1.1, 44100);
    std::minstd_rand random;
    std::normal_distribution<float> breath(0, 0.06F);
    // Each tone fades to exp(-4), about 0.02, over its half second while the noise stays as loud.
    // Towards the end there is hardly a pitch left to hear. The generator has its default seed, so
    // the noise is the same in every run.
    for (size_t sample = 0; sample < sound.size(); ++sample)
        sound[sample] = sound[sample] * std::exp(-4 * static_cast<float>(sample % 22050) / 22050) + breath(random);
    ASSERT_TRUE(detect(sound));
    const std::vector<float> periods = *wave->getPeriodTable();
    for (const float correction : {200.0F, -300.0F, 500.0F}) {
        getNote(0)->_setPitchDetectCorrection(correction);
        wave->redetectNotePitches(ZKList::createWithObjects(getNote(0)), false, false, false);
        // Compares the whole table, as a correction that fits only some frames must not leave a
        // curve made of old and new parts. Since nothing changes, every correction starts from the
        // same curve.
        EXPECT_EQ(*wave->getPeriodTable(), periods) << correction;
    }
}

TEST_F(SXSourceWaveDetection, AnswersSamplesAndTheirCrossings) {
    ASSERT_TRUE(detect(renderTones(tones, 4, 44100)));
    // Starts at 1 so that a zero read later must have been written by the call.
    float left = 1;
    float right = 1;
    wave->getSampleValuesAtTime(0.25, &left, &right);
    EXPECT_NE(left, 0);
    EXPECT_EQ(left, right);
    // Before the start and after the end at 4 s there is silence rather than an error.
    for (const double time : {-1.0, 4.5}) {
        wave->getSampleValuesAtTime(time, &left, &right);
        EXPECT_EQ(left, 0);
    }

    // About two samples from the start, so the start itself is the nearest place.
    EXPECT_EQ(wave->snapTimeToZeroCrossing(0.00005), 0);
    const double crossing = wave->snapTimeToZeroCrossing(0.25);
    // The tone there has 392 Hz and crosses zero about every 1.3 ms, so a crossing is always
    // within reach.
    EXPECT_NEAR(crossing, 0.25, 0.003);
    // The small step is far below the 23 µs of a sample. It keeps a rounded time from falling to
    // the sample before.
    wave->getSampleValuesAtTime(crossing + 1e-7, &left, &right);
    EXPECT_NEAR(left, 0, 0.02);
    EXPECT_EQ(wave->getFrameForTime(-1), 0);
    // Times beyond the sound are held to its range. The upper bound is the number of frames, one
    // past the last index, so it must not be used to read a table.
    EXPECT_EQ(wave->getFrameForTime(100), wave->getFrameCount());
}

} // namespace
