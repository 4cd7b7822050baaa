/*
 * Puts a mixer, its MIDI queue and its recording under load by rendering on one thread while the
 * test's own thread edits, sends notes or ends takes. Renderer runs the audio loop of the first
 * two tests and tallies memory operations and frames that fell below the steady track; its
 * destructor expects both tallies to be 0 once the loop has ended. Editor draws random edits that
 * race with this loop, except where the test waits for a buffer. The last test drives a device
 * from a thread of its own, with beats that come from outside the transport.
 */
#include "SampleMixer.h"
#include "ZKAudio/SoundFiles/ZKTakeInfo.h"
#include "tests/ZKAudio/Instruments/SampleInstrument.h"
#include "tests/ZKAudio/SampleAllocations.h"
#include "tests/ZKAudio/SoundFiles/SampleSounds.h"
#include "tests/ZKAudio/Time/SampleTransport.h"

#include <gtest/gtest.h>
#include <random>
#include <thread>

namespace {

// Renders a mixer without pause until it goes. One track of the mixer plays all the time, at the level 1.
class Renderer {
public:
    // Returns only when a first buffer is done, so that what the test does next really overlaps
    // with rendering.
    explicit Renderer(ZKAudioMixer* mixer) : _thread([this, mixer] { ZKEnter([&] { render(mixer); }); }) {
        while (_bufferCount == 0)
            std::this_thread::yield();
    }
    // The two tallies are plain integers that the render thread writes. They may be read here only
    // because join() comes first.
    ~Renderer() {
        _isDone = true;
        _thread.join();
        EXPECT_EQ(_memoryOperationCount, 0);
        EXPECT_EQ(_missedBufferCount, 0);
    }

    // Returns when a buffer has begun and ended.
    void waitForBuffer() const {
        // The buffer under way may have begun before the caller's last edit, so its end proves
        // nothing. With a count of 7, 8 ends that buffer and 9 ends one that began after the call.
        const int32_t count = _bufferCount;
        while (_bufferCount < count + 2)
            std::this_thread::yield();
    }

private:
    void render(ZKAudioMixer* mixer) {
        const int32_t frames = mixer->getBufferSize();
        const ZKAudioChannels inputs = ZKAudioMakeChannels(frames, ZKAudioStereo);
        const ZKAudioChannels outputs = ZKAudioMakeChannels(frames, ZKAudioStereo);
        // Comes after the channels are made, so that making them is not part of the count, which
        // is read before they are freed.
        const SampleAllocations allocations;
        while (!_isDone) {
            mixer->receiveDeviceInput(inputs.get(), frames, 44100, ZKAudioStereo, nullptr);
            mixer->process(nullptr, outputs.get(), frames);
            // Other tracks can only add to the steady 1: sources give 0 or 1, gains go from 0 to
            // 2, and the file holds 4096 / 32768 = 0.125. A lower level therefore means that the
            // steady track was left out. The sum is of frames in the first channel.
            _missedBufferCount += std::count_if(outputs[0], outputs[0] + frames, [](float level) { return level < 1; });
            ++_bufferCount;
        }
        _memoryOperationCount = allocations.getCount();
    }

    std::atomic<bool> _isDone{false};
    std::atomic<int32_t> _bufferCount{0};
    int64_t _memoryOperationCount = 0;
    int64_t _missedBufferCount = 0;
    // Stays the last member. Members are initialized in the order of their declaration, and the
    // thread uses those above as soon as it starts.
    std::thread _thread;
};

// Edits a mixer here and there, as nobody could do by hand.
class Editor {
public:
    explicit Editor(ZKAudioMixer* mixer) : _mixer(mixer) {
        const SampleSound sound{16, 44100, {std::vector<int32_t>(1000, 4096)}};
        writeSampleSound(sound, _folder / "Sound.wav", ZKSoundFileWAVE, ZKAudioInt16);
    }

    // Makes one of twelve edits with equal chance. It relies on what the test set up: a group
    // called "Group", an aux at index 0 and two insert slots.
    void edit() {
        switch (choose(12)) {
        case 0: return addTrack();
        case 1: return removeTrack();
        case 2: return getTrack()->setGainFloatValue(static_cast<float>(choose(3)));
        case 3: return getTrack()->setPanFloatValue(static_cast<float>(choose(3)) - 1);
        case 4: return getTrack()->setIsMuted(choose(2));
        case 5: return getTrack()->setOutChannelStringValue(choose(2) ? "Group"_zk : "Main"_zk);
        case 6: return getTrack()->setAuxGainFloatValueAtIndex(1, 0);
        case 7: return getTrack()->setIsRecording(choose(2));
        case 8: return getTrack()->setChannelFormat(1 + choose(2));
        // The temporary reference lives until the end of the statement, so the raw pointer is
        // valid throughout the call.
        case 9: return getTrack()->getInsertAtIndex(choose(2))->setProcessor(choose(2) ? newEffect().get() : nullptr);
        case 10: return _mixer->getAuxAtIndex(0)->setProcessor(choose(2) ? newSource(0).get() : nullptr);
        case 11: return playFile();
        }
    }

private:
    int32_t choose(int32_t count) { return std::uniform_int_distribution(0, count - 1)(_random); }

    // The first two are the one that always plays, and the group.
    ZKAudioMixerTrack* getTrack() {
        // Makes sure that there is something to choose from, as choose(0) would ask for the
        // invalid range from 0 to -1. With 5 tracks the index is 2 + choose(3), so 2 to 4.
        if (_mixer->getNumberOfTracks() == 2)
            addTrack();
        return _mixer->getTrackAtIndex(2 + choose(_mixer->getNumberOfTracks() - 2));
    }
    void addTrack() {
        // A track that was removed before comes back with the state it had, so that tracks also
        // return and are not only made anew. The reference is cleared to keep the same track from
        // being added twice.
        const ZKRef<ZKAudioMixerTrack> track = _removedTrack ? _removedTrack : ZKNew<ZKAudioMixerTrack>();
        _removedTrack = nullptr;
        if (!track->getOutProcessor())
            track->setOutProcessor(newSource(1));
        _mixer->_addTrack(track);
    }
    void removeTrack() {
        // Holds the track beyond its removal. If only the two fixed tracks are left, getTrack()
        // first puts the held one back, and it is then removed again.
        _removedTrack = getTrack();
        _mixer->_removeTrack(_removedTrack);
    }
    void playFile() {
        const ZKRef<ZKAudioFilePlayer> player = choose(2) ? ZKNew<ZKAudioFilePlayer>().get() : _mixer->getFilePlayer();
        player->setLoops(true);
        player->setSoundFile(ZKSoundFile::soundFileWithPath(pathOf(_folder / "Sound.wav")));
        _mixer->setFilePlayer(player);
    }
    static ZKRef<SampleProcessor> newEffect() {
        ZKRef<SampleProcessor> effect = newSource(1);
        effect->_canProcessInPlace = true;
        return effect;
    }

    const TestFolder _folder;
    ZKAudioMixer* const _mixer;
    // The fixed seed repeats the choices from run to run, but not how they fall between the
    // buffers.
    std::mt19937 _random{5};
    ZKRef<ZKAudioMixerTrack> _removedTrack;
};

TEST(ZKAudioMixerThreads, RendersWhileItIsEditedWithoutPause) {
    ZKPoolScope pool;
    ZKManualTimerService timers;
    ZKTimerService::installService(&timers);
    {
        // The inner block ends the editor, the renderer and the mixer, in this order, while the
        // timer service is still installed.
        SampleMixer mixer(2, 16);
        mixer.addSource(1)->setIsInvisible(true); // whatever is solo or muted
        mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "Group");
        mixer.addAux(nullptr);
        mixer->addInsertSlot();
        mixer->addInsertSlot();
        const Renderer renderer(mixer);
        Editor editor(mixer);
        for (int32_t turn = 0; turn < 3000; ++turn) {
            ZKPoolScope editing;
            editor.edit();
            timers.advance(0.01);
            // Waits on 30 of the 3000 turns. Between them edits follow each other freely, and
            // several may meet within one buffer.
            if (turn % 100 == 0)
                renderer.waitForBuffer();
        }
    }
    ZKTimerService::installService(nullptr);
}

TEST(ZKAudioMixerThreads, PlaysEveryNoteThatAnotherThreadSends) {
    ZKPoolScope pool;
    SampleMixer mixer(2, 16);
    // Keeps the level at 1, which Renderer demands also while no note sounds.
    mixer.addSource(1);
    ZKAudioMixerTrack* track = mixer.addTrack(ZKAudioMixerInstrumentTrack, ZKAudioStereo);
    const ZKRef<SampleInstrument> instrument = ZKNew<SampleInstrument>();
    instrument->createVoices();
    track->setOutProcessor(instrument);
    const Renderer renderer(mixer);
    for (int32_t turn = 0; turn < 500; ++turn) {
        ZKPoolScope sending;
        const int32_t note = turn % 128;
        track->getMidiQueue()->receivePacket(
            ZKMidiEventPacket::createWithEvent(ZKMidiEvent::createNoteOn(0, note, 127), 0));
        renderer.waitForBuffer();
        EXPECT_GT(track->takePeakLevel(), 0) << turn;
        track->getMidiQueue()->receivePacket(
            ZKMidiEventPacket::createWithEvent(ZKMidiEvent::createNoteOff(0, note, 0), 0));
        // The note gets two whole buffers to end before the peak is reset. Otherwise its rest
        // could pass for the next turn's note.
        renderer.waitForBuffer();
        renderer.waitForBuffer();
        track->resetPeakLevel();
    }
}

/// Another machine leads the song, half a beat a buffer.
struct LedApplication : SampleApplication {
    void audioTimeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) override {
        SampleApplication::audioTimeManagerWillProcessBuffer(timeManager, frames);
        // Comes after the base class, so that this beat is the one that stays: 0.5 in the first
        // buffer, 1 in the second.
        timeManager->getTimeStamp()->setBeat(++bufferCount / 2.0);
    }
    std::atomic<int32_t> bufferCount{0};
};

struct StereoInputDevice : ZKAudioNullDevice {
    int32_t getMaximumInputChannelCount() override { return 2; }
    bool isOffline() override { return false; }
};

TEST(ZKAudioMixerThreads, KnowsTheBeatsOfARecordingThatEndsWhileTheSongGoesOn) {
    ZKPoolScope pool;
    const TestFolder folder;
    LedApplication application;
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    transport->setDelegate(&application);
    transport->setPlayRange(ZKAudioTimeStamp::createWithSongTime(0), nullptr);
    const ZKRef<ZKAudioNullDevice> device = ZKNew<StereoInputDevice>();
    device->setBufferSize(64);
    device->open();
    device->setDeviceInputChannelCount(2);
    SampleMixer mixer;
    mixer->setDevice(device);
    mixer->setRecordingDirectory(pathOf(folder.path()));
    mixer->setRecordingMode(ZKAudioMixer::PunchRecording);
    ZKAudioMixerTrack* track = mixer.addTrack(ZKAudioMixerAudioTrack, ZKAudioMono, "Voice");
    device->run();
    transport->play(ZKAudioTimeManager::Synchronous);
    std::atomic<bool> isDone{false};
    std::thread renderer([&] {
        ZKEnter([&] {
            while (!isDone)
                device->renderNextBuffer();
        });
    });
    for (int32_t turn = 0; turn < 50; ++turn) {
        track->setIsRecording(true);
        // Five more buffers begin while the track records, which is 2.5 beats of the song.
        for (const int32_t count = application.bufferCount; application.bufferCount < count + 5;)
            std::this_thread::yield();
        track->setIsRecording(false);
        ASSERT_TRUE(ZKTakeInfo::of(track->takeRecordedSoundFile()).beats);
    }
    // The loop must have ended before device and transport stop. The delegate is taken back
    // because the default transport is shared and the application goes with this test.
    isDone = true;
    renderer.join();
    transport->stop();
    device->stop();
    mixer->setDevice(nullptr);
    transport->setDelegate(nullptr);
}

} // namespace
