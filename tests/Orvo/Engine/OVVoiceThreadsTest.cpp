/*
 * Plays an instrument on a second thread, as a host's audio thread would, while the test thread
 * works on the same keys and phrases. An atomic isDone ends each run: the test thread sets it in
 * two tests, the rendering thread in the one that plays a fixed number of beats. The vectors that
 * the second thread fills have no lock, so they are read only after join(), and the recording file
 * and the time stamp are taken away after it too.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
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
    // About 6.8 hours at 44100 frames a second, so the recording cannot run out by itself during
    // the test.
    constexpr int32_t frames = 1 << 30;
    // Locals go in reverse order: the instrument stops before the folder with its recordings is
    // removed, and the pool goes last.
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
    // A buffer may be under way when this is called, and its end gives the first count. Waiting
    // for two thus covers one whole buffer that began after the call.
    const auto waitForBuffers = [&](int count) {
        for (const int end = bufferCount + count; bufferCount < end;)
            std::this_thread::yield();
    };
    int failures = 0;
    for (int round = 0; round < 1000; ++round) {
        mapping->setSamplesToRecord(frames);
        // A changed count shows that the audio thread has taken frames off it, so the recording is
        // running before it is ended.
        while (mapping->getSamplesToRecord() == frames)
            std::this_thread::yield();
        std::this_thread::sleep_for(std::chrono::microseconds(round % 100 * 10)); // anywhere in a buffer
        mapping->setSamplesToRecord(0);
        waitForBuffers(2);
        // Counted, not asserted: a fatal assertion would return while the thread is still
        // joinable, and its destructor would call std::terminate.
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
            // Jumps about between 80 and 139: beats 0 to 3 get 80, 117, 94 and 131. As 37 and 60
            // share no factor, none of the 40 tempos repeats.
            const int32_t tempo = 80 + beat * 37 % 60;
            beats.push_back(static_cast<int32_t>(sound.size()));
            instrument.setTempo(tempo);
            // Renders exactly one beat, so that the next tempo starts on the next beat. At 117
            // that is 22615 frames: 44 buffers of 512 and one of 87.
            const std::vector<float> played = instrument.playLeft(60 * SampleBeats::sampleRate / tempo);
            sound.insert(sound.end(), played.begin(), played.end());
        }
        isDone = true;
    });
    while (!isDone)
        instrument->updateWhileIdle();
    audioThread.join();
    const std::vector<int32_t> onsets = SampleBeats::findOnsets(sound);
    // Fatal, because the loop below uses one index for both lists.
    ASSERT_EQ(onsets.size(), beats.size());
    for (size_t beat = 0; beat < beats.size(); ++beat)
        EXPECT_NEAR(onsets[beat], beats[beat], 90) << beat; // 2 ms
}

// The song plays its keys while the user presses the same ones, edits their phrases and takes others.
TEST(OVVoiceThreadsTest, PlaysKeysInAnEditorBesideTheSongWhileTheirPhrasesChange) {
    // Nothing is compared here; the test passes when both threads get through to the end.
    const ZKPoolScope pool;
    const SampleBeats recordings;
    ZKFilePath* path = recordings.writeBeats("beats.wav", 120);
    SampleInstrument instrument;
    for (int32_t key = 60; key < 64; ++key)
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), key);
    const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
    timeStamp->setBeat(0);
    instrument.setTempo(120);
    instrument->setTimeStamp(timeStamp);
    instrument->getTimeEnvironment()->setPlaying(true);
    std::atomic<bool> isDone = false;
    std::thread audioThread([&] {
        for (int32_t buffer = 0; !isDone; ++buffer) {
            const ZKPoolScope bufferPool;
            // At 120 beats a minute and 44100 frames a second, a beat lasts 22050 frames.
            timeStamp->setBeat(buffer * 512 / 22050.0);
            if (buffer % 7 == 0)
                instrument.noteOn(60 + buffer % 4);
            if (buffer % 11 == 0)
                instrument.noteOff(60 + buffer % 4);
            instrument->getTimeEnvironment()->setPlaying(buffer % 64 < 48);
            instrument.play(512);
        }
    });
    for (int32_t round = 0; round < 400; ++round) {
        const ZKPoolScope roundPool;
        const int32_t key = 60 + round % 4;
        instrument->sendEditorNote(key, 127);
        SXArrangement* phrase = instrument.getKeyMapping(key)->getPhrase();
        SXSonopticProcessor* track = phrase->getTrackAtIndex(0)->getProcessor();
        // Holds a reference of its own, so that the segment outlives its removal from the track
        // below.
        const ZKRef<SXPlaySegStruct> segment = track->getSegments().front();
        segment->change([&](SXPlaySegment& changed) { changed.isEnabled = round % 3 != 0; });
        if (round % 5 == 0) {
            track->removeSegment(segment);
            track->addSegment(segment);
        }
        phrase->setLoopMode(round % 2 == 0);
        instrument.getKeyMapping(key)->resetPlayback();
        // The key has another phrase from here on, so the phrase and track pointers from above are
        // not used again in this round.
        if (round % 9 == 0)
            instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), key);
        // Key 63 comes up when round % 4 is 3, so the editor never releases it.
        if (round % 4 != 3)
            instrument->sendEditorNote(key, 0);
        instrument->updateWhileIdle();
        std::this_thread::sleep_for(std::chrono::microseconds(round % 10 * 100));
    }
    isDone = true;
    audioThread.join();
    instrument->setTimeStamp(nullptr);
}

} // namespace
