#include "SampleInstrument.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"

#include <atomic>
#include <chrono>
#include <gtest/gtest.h>
#include <thread>

namespace {

// The user may end it while a buffer is on its way to the file. What was left to record must not come back: the key
// would sound for ever, as it takes no other notes until the recording is over.
TEST(OVVoiceThreadsTest, EndsARecordingInTheMiddleOfABuffer) {
    constexpr int32_t bufferSize = 512;
    constexpr int32_t frames = 1 << 30;
    const ZKPoolScope pool;
    const SampleBeats recordings;
    SampleInstrument instrument(2, bufferSize);
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 120)), 60);
    const ZKRef<ZKSoundFile> file = ZKSoundFile::soundFileForWriting(
        recordings.pathOf("recording.wav"), ZKSoundFileWAVE, ZKAudioStereo, 44100, ZKAudioInt24);
    file->openWriteBuffers(bufferSize, 1);
    OVKeyMapping* mapping = instrument.getKeyMapping(60);
    mapping->setRecordingFile(file);
    mapping->setSamplesToRecord(frames);
    instrument->sendEditorNote(60, 127);

    std::atomic<int> bufferCount = 0;
    std::atomic<bool> isDone = false;
    std::thread audioThread([&] {
        for (; !isDone; ++bufferCount)
            instrument.play(bufferSize);
    });
    const auto waitForBuffers = [&](int count) {
        for (const int end = bufferCount + count; bufferCount < end;)
            std::this_thread::yield();
    };
    int failures = 0;
    for (int round = 0; round < 1000; ++round) {
        mapping->setSamplesToRecord(frames);
        while (mapping->getSamplesToRecord() == frames)
            std::this_thread::yield();
        std::this_thread::sleep_for(std::chrono::microseconds(round % 100 * 10)); // anywhere in a buffer
        mapping->setSamplesToRecord(0);
        waitForBuffers(2);
        failures += mapping->getSamplesToRecord() != 0;
    }
    isDone = true;
    audioThread.join();
    EXPECT_EQ(failures, 0);
    mapping->setRecordingFile(nullptr);
    file->closeWriteBuffers();
    file->close();
}

// A host renders a song into a file faster than the editing side times all phrases to its next tempo.
TEST(OVVoiceThreadsTest, StaysOnTheBeatWhilePhrasesAreTimed) {
    const ZKPoolScope pool;
    const SampleBeats recordings;
    ZKFilePath* path = recordings.writeBeats("beats.wav", 100);
    SampleInstrument instrument;
    for (int32_t key = 50; key < 70; ++key)
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), key);
    instrument.noteOn(60);
    std::vector<float> sound;
    std::vector<int32_t> beats;
    std::atomic<bool> isDone = false;
    std::thread audioThread([&] {
        for (int32_t beat = 0; beat < 40; ++beat) {
            const int32_t tempo = 80 + beat * 37 % 60;
            beats.push_back(static_cast<int32_t>(sound.size()));
            instrument.setTempo(tempo);
            const std::vector<float> played = instrument.playLeft(60 * SampleBeats::sampleRate / tempo);
            sound.insert(sound.end(), played.begin(), played.end());
        }
        isDone = true;
    });
    while (!isDone)
        instrument->updateWhileIdle();
    audioThread.join();
    const std::vector<int32_t> onsets = SampleBeats::findOnsets(sound);
    ASSERT_EQ(onsets.size(), beats.size());
    for (size_t beat = 0; beat < beats.size(); ++beat)
        EXPECT_NEAR(onsets[beat], beats[beat], 90) << beat; // 2 ms
}

} // namespace
