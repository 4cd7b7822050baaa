/*
 * Packs small recordings into soundbanks and then reads, through the shared source wave pool,
 * which notes were heard in them. The pool is made non-interactive before a sound is written or
 * analyzed. The tests depend on the analysis that is kept beside each recording: it has to use
 * what the file says of itself, to be storable, and to follow a recording that changes under the
 * same name.
 */
#include "Orvo/Engine/OVSoundbankWriter.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "tests/Orvo/Engine/SampleRecording.h"

#include <gmock/gmock.h>

#include <fstream>

using namespace testing;

namespace {

/// A high note with a breathy attack, in which every second period is louder: alone it sounds an octave lower.
std::vector<float> renderHighNote(double key) {
    // Key 84 gives 440 * 2^(15/12), about 1046.5 Hz. During the first 0.3 s, parts at half and one
    // and a half times that frequency double the period, which reads as 523 Hz or key 72.
    std::vector<float> sound(2 * SampleRecordings::sampleRate);
    for (size_t i = 0; i < sound.size(); ++i) {
        const double time = static_cast<double>(i) / SampleRecordings::sampleRate;
        const double phase = 2 * std::numbers::pi * 440 * std::exp2((key - 69) / 12) * time;
        const double breath = time < 0.3 ? 0.8 : 0;
        const double level = std::min({time / 0.02, (2 - time) / 0.1, 1.0});
        sound[i] = static_cast<float>(
            0.2 * level *
            (std::sin(phase) + 0.3 * std::sin(2 * phase) + breath * (std::sin(phase / 2) + std::sin(1.5 * phase))));
    }
    return sound;
}

/// Lets a sound file tell its key, as sample libraries do.
void addKey(ZKFilePath* path, char key) {
    // Opening for reading and writing keeps the sound that is there; writing alone would empty the
    // file.
    std::fstream file(path->getPosixPath()->getUTF8String(), std::ios::binary | std::ios::in | std::ios::out);
    constexpr char hasKey = 2;
    const char chunk[32] = {'a', 'c', 'i', 'd', 24, 0, 0, 0, hasKey, 0, 0, 0, key, 0, 0, 0,
                            0,   0,   0,   0,   4,  0, 0, 0, 4,      0, 4, 0, 0,   0, 0, 0};
    file.seekp(0, std::ios::end);
    file.write(chunk, sizeof chunk);
    // A RIFF file states its length at byte 4, without the first 8 bytes and with the low byte
    // first. A file of 1032 bytes gets 1024, written as 0, 4, 0, 0. The old length would leave the
    // new chunk outside.
    const auto length = static_cast<uint32_t>(file.tellp()) - 8;
    file.seekp(4);
    for (int shift = 0; shift < 32; shift += 8)
        file.put(static_cast<char>(length >> shift));
}

std::vector<float> readPitches(ZKFilePath* path) {
    std::vector<float> pitches;
    const ZKRef<SXSourceWave> wave = SXSourceWavePool::getSharedPool()->openSourceWave(nullptr, nullptr, path);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(wave->getNotes()))
        pitches.push_back(note->getPitch() / 100);
    return pitches;
}

TEST(OVSoundbankWriter, HearsSingleNotesAtTheirKeys) {
    ZKPoolScope pool;
    SXSourceWavePool::getSharedPool()->setInteractive(false);
    const SampleRecordings recordings;
    std::vector<float> sound = renderHighNote(84);
    ZKFilePath* const note = recordings.writeSound("84.wav", sound);
    ZKFilePath* const phrase = recordings.writeSound("Whistle.wav", sound);
    // Both files have the same samples and the same key chunk. They differ in name alone, so the
    // name 84.wav is what marks a single note.
    addKey(note, 84);
    addKey(phrase, 84);

    OVSoundbankWriter writer("org.orvo.notes"_zk, "Notes"_zk, nullptr);
    ASSERT_TRUE(writer.write(recordings.pathOf(), recordings.pathOf("Notes.vaspen")));
    EXPECT_THAT(readPitches(note), ElementsAre(FloatNear(84, 0.1f)));
    EXPECT_THAT(readPitches(phrase), Contains(FloatNear(72, 0.1f))); // anything may come in a phrase
}

TEST(OVSoundbankWriter, LeavesNoPhraseOutWhoseAnalysisCannotBeKept) {
    ZKPoolScope pool;
    SXSourceWavePool::getSharedPool()->setInteractive(false);
    const SampleRecordings recordings;
    recordings.write("Fall.wav", {64, 60});
    recordings.write("Rise.wav", {60, 64});
    ZKFilePath* const soundbank = recordings.pathOf("Phrases.vaspen");
    const std::filesystem::path place = recordings.pathOf("Rise.wav.sxd")->getPosixPath()->getUTF8String();
    // A directory where the analysis of Rise.wav belongs keeps it from being written, so the whole
    // soundbank has to fail rather than come without that phrase.
    std::filesystem::create_directory(place);

    OVSoundbankWriter writer("org.orvo.phrases"_zk, "Phrases"_zk, nullptr);
    EXPECT_FALSE(writer.write(recordings.pathOf(), soundbank));
    EXPECT_FALSE(soundbank->isFile());
    std::filesystem::remove(place);
    EXPECT_TRUE(writer.write(recordings.pathOf(), soundbank));
}

TEST(OVSoundbankWriter, HearsAgainWhatWasRecordedAnew) {
    ZKPoolScope pool;
    SXSourceWavePool::getSharedPool()->setInteractive(false);
    const SampleRecordings recordings;
    OVSoundbankWriter writer("org.orvo.phrases"_zk, "Phrases"_zk, nullptr);
    const auto hearAgain = [&](std::initializer_list<double> midiNotes) {
        ZKFilePath* const phrase = recordings.write("Phrase.WAV", midiNotes);
        EXPECT_TRUE(writer.write(recordings.pathOf(), recordings.pathOf("Phrases.vaspen")));
        return readPitches(phrase);
    };
    EXPECT_THAT(hearAgain({60, 64}), ElementsAre(FloatNear(60, 0.1f), FloatNear(64, 0.1f)));
    // As many notes as before under the same name, so the count alone could not reveal the change.
    EXPECT_THAT(hearAgain({67, 62}), ElementsAre(FloatNear(67, 0.1f), FloatNear(62, 0.1f)));
    EXPECT_THAT(hearAgain({67, 62, 69}), SizeIs(3));
}

} // namespace
