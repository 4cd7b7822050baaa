/*
 * Renders mixers buffer by buffer and compares samples whose values can be worked out by hand.
 * Small processors give known sounds, such as a short burst, an echo or a fixed sum, and the tests
 * run them through tracks, slots and auxes, also while the mixer is stopped, changed or read
 * elsewhere. The picture tests move time by hand with their own timer service. What tests share,
 * such as the transport, the finder and the timer service, is put back at the end of each test
 * that changes it.
 */
#include "SampleMixer.h"
#include "tests/ZKAudio/Instruments/SampleInstrument.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Sounds in some frames only, and says in which.
class ShortSource : public SampleProcessor {
    ZK_OBJECT(ShortSource, SampleProcessor)
public:
    // Turns the absolute frames _start and _end into places in this buffer. With 10, 12 and
    // buffers of 64, the first call fills frames 10 and 11 and reports the range 10, 2; in the
    // next one _position is 64, both ends clamp to 0 and the range is empty.
    void process(float** in, float** out, int32_t frames) override {
        const int32_t start = std::clamp(_start - _position, 0, frames);
        const int32_t end = std::clamp(_end - _position, 0, frames);
        for (int32_t channel = 0; channel < getOutputChannelCount(); ++channel)
            std::fill(out[channel] + start, out[channel] + end, 1.0f);
        // Frames outside the range are left unwritten, so the caller has to learn from here which
        // ones count.
        setRenderedRange(start, end - start);
        _position += frames;
    }

    int32_t _start = 0, _end = 0, _position = 0;
};
ZK_DESCRIBE(ShortSource);

// Gives what it has heard once more, and softer.
class Echo : public SampleProcessor {
    ZK_OBJECT(Echo, SampleProcessor)
public:
    static constexpr size_t delay = 100000; // more than 2 seconds

    bool canProcessInPlace() override { return true; }
    // _position may stay where it is, since a ring of zeros is the same from any place.
    void reset() override { std::ranges::fill(_heard, 0.0F); }
    // _heard is a ring: the exchange takes out the sample of 100000 frames ago and puts in the new
    // one. The input is read before the output changes, so even in a shared buffer the echo is not
    // heard again, and adding keeps the direct sound. A 1 at frame 11 comes back as 0.125 at frame
    // 100011.
    void process(float** in, float** out, int32_t frames) override {
        for (int32_t i = 0; i < frames; ++i) {
            const float sample = std::exchange(_heard[_position++ % delay], in[0][i]);
            out[0][i] += sample / 8;
        }
    }

    std::vector<float> _heard = std::vector<float>(delay);
    size_t _position = 0;
};
ZK_DESCRIBE(Echo);

TEST(ZKAudioMixerProcessing, WaitsForEachEchoWithEveryDevice) {
    constexpr int32_t length = 8 * Echo::delay;
    std::vector<float> expected;
    for (const int32_t bufferSize : {64, 100, 2048, 4096}) {
        ZKPoolScope pool;
        SampleMixer mixer(2, bufferSize);
        mixer->addInsertSlot();
        ZKAudioMixerTrack* track = mixer.addTrack(ZKAudioMixerAudioTrack, ZKAudioMono);
        const ZKRef<ShortSource> source = ZKNew<ShortSource>();
        source->_start = 10;
        source->_end = 12;
        track->setOutProcessor(source);
        const ZKRef<Echo> echo = ZKNew<Echo>();
        track->getInsertAtIndex(0)->setProcessor(echo);
        const std::vector<float> samples = mixer.renderChannel(0, length);
        EXPECT_EQ(samples[11], 1);
        EXPECT_EQ(samples[11 + Echo::delay], 0.125f);
        // The echo counts the frames it was given, so a smaller number shows that the mixer
        // stopped calling it before the end.
        EXPECT_LT(echo->_position, length) << "nothing is left that it could give";

        const auto playShortly = [&](int32_t frames) {
            source->_position = 0;
            return mixer.renderChannel(0, frames);
        };
        // Leaves a burst in the ring. With buffers of 64 its echo would fall on frame 100010 - 64
        // = 99946 of the next rendering, while the echo of the new burst comes only after the end.
        // So just the two frames of the new burst may sound.
        playShortly(bufferSize);
        mixer->stop();
        mixer->run();
        const std::vector<float> later = playShortly(Echo::delay);
        EXPECT_EQ(std::ranges::count(later, 0.0F), std::ssize(later) - 2) << "no echo from before it was stopped";
        if (expected.empty())
            expected = samples;
        EXPECT_TRUE(samples == expected) << bufferSize;
    }
}

TEST(ZKAudioMixerProcessing, BeginsWithoutAnEchoOfWhatWasSentToAnAuxBefore) {
    ZKPoolScope pool;
    SampleMixer mixer(2, 1000);
    ZKAudioMixerTrack* track = mixer.addSource(1);
    mixer.addAux(ZKNew<Echo>());
    track->setAuxGainFloatValueAtIndex(1, 0);
    // One buffer of ones enters the aux. If it stayed in the echo, it would come out from frame
    // 100000 - 1000 = 99000, which the rendering below still reaches.
    mixer.render();
    mixer->stop();
    track->setOutProcessor(nullptr);
    mixer->run();
    EXPECT_THAT(mixer.renderChannel(0, Echo::delay), Each(0));
}

TEST(ZKAudioMixerProcessing, ForgetsTheEchoesOfTracksAndAuxesWhileItRuns) {
    ZKPoolScope pool;
    SampleMixer mixer(2, 1000);
    mixer->addInsertSlot();
    ZKAudioMixerTrack* track = mixer.addSource(1);
    track->getInsertAtIndex(0)->setProcessor(ZKNew<Echo>());
    mixer.addAux(ZKNew<Echo>());
    track->setAuxGainFloatValueAtIndex(1, 0);
    mixer.render();
    track->setOutProcessor(nullptr);
    mixer->resetEffects();
    // Twice the delay, because an echo of the insert that went on into the aux would come out only
    // from frame 199000.
    EXPECT_THAT(mixer.renderChannel(0, 2 * Echo::delay), Each(0));
}

TEST(ZKAudioMixerProcessing, SwitchesAnEffectOnWithoutAnEchoOfLongAgo) {
    ZKPoolScope pool;
    SampleMixer mixer(2, 1000);
    mixer->addInsertSlot();
    ZKAudioMixerTrack* track = mixer.addSource(1);
    ZKAudioMixerInsert* insert = track->getInsertAtIndex(0);
    insert->setProcessor(ZKNew<Echo>());
    mixer.render();
    insert->setIsBypassing(true);
    EXPECT_THAT(mixer.renderChannel(0, 2 * Echo::delay), Each(1)) << "nobody hears it while it is switched off";
    track->setOutProcessor(nullptr);
    insert->setIsBypassing(false);
    // One full delay goes once round the ring, so a sample still held from before the bypass would
    // be found.
    EXPECT_THAT(mixer.renderChannel(0, Echo::delay), Each(0));
}

// Multiplies the sound by 2 and adds 1.
class Effect : public SampleProcessor {
    ZK_OBJECT(Effect, SampleProcessor)
public:
    bool canProcessInPlace() override { return true; }
    void process(float** in, float** out, int32_t frames) override {
        for (int32_t channel = 0; channel < getOutputChannelCount(); ++channel)
            for (int32_t i = 0; i < frames; ++i)
                out[channel][i] = in[channel][i] * 2 + 1;
    }
};
ZK_DESCRIBE(Effect);

TEST(ZKAudioMixerProcessing, PassesEqualizersBeforeInserts) {
    ZKPoolScope pool;
    SampleMixer mixer;
    ZKAudioMixerTrack* track = mixer.addSource(1);
    mixer->addInsertSlot();
    mixer->addEqualizerSlot();
    // The two effects give another result in the other order: with the insert first it would be (1
    // + 4) * 2 + 1 = 11.
    const ZKRef<SampleProcessor> addition = newSource(4);
    addition->_canProcessInPlace = true;
    track->getInsertAtIndex(0)->setProcessor(addition);
    track->getEqualizerAtIndex(0)->setProcessor(ZKNew<Effect>());
    EXPECT_THAT(mixer.render(), ElementsAre(7, 7)); // (1 * 2 + 1) + 4
    track->getEqualizerAtIndex(0)->setIsBypassing(true);
    EXPECT_THAT(mixer.render(), ElementsAre(5, 5));
    // The equalizer is still bypassed, so the new level gives 1 + 6 = 7.
    addition->enqueueEvent(ZKAudioProcessorEvent::createWithParameter(0, 6, 0));
    EXPECT_THAT(mixer.render(), ElementsAre(7, 7));
}

// Puts the timers under the control of the tests, so that delayed work waits until a test advances
// the time. The service is taken out while timers still exists, as the body of a destructor runs
// before the members are destroyed.
class ZKAudioMixerPicturesTest : public Test {
protected:
    ZKAudioMixerPicturesTest() { ZKTimerService::installService(&timers); }
    ~ZKAudioMixerPicturesTest() override { ZKTimerService::installService(nullptr); }

    ZKPoolScope pool;
    ZKManualTimerService timers;
};

TEST_F(ZKAudioMixerPicturesTest, StopProcessorsWhenNobodyReadsThemAnyMore) {
    SampleMixer mixer;
    ZKAudioMixerTrack* track = mixer.addSource(1);
    const ZKRef<ZKAudioProcessor> source = track->getOutProcessor();
    {
        const auto picture = mixer->readPicture(); // as the audio thread does for one buffer
        // The picture was taken while the track was there, so the source has to keep running until
        // the picture is given back at the end of this block.
        mixer->_removeTrack(track);
        timers.advance(1);
        EXPECT_TRUE(source->isRunning());
        // One that comes back meanwhile goes on.
        SampleProcessor::_heard.clear();
        mixer->_addTrack(track);
        EXPECT_THAT(mixer.render(), ElementsAre(1, 1));
        EXPECT_EQ(SampleProcessor::_heard, "");
        mixer->_removeTrack(track);
    }
    // With the picture gone, the next timer may stop the source, and after that no timer should be
    // left.
    timers.advance(1);
    EXPECT_FALSE(source->isRunning());
    EXPECT_EQ(timers.getTimerCount(), 0);
}

TEST_F(ZKAudioMixerPicturesTest, ChangeTheFormatOfProcessorsThatNobodyReads) {
    SampleMixer mixer;
    ZKAudioMixerTrack* track = mixer.addSource(1);
    ZKAudioProcessor* source = track->getOutProcessor();
    {
        const auto picture = mixer->readPicture();
        // The source may not change its format under a reader. Until the picture is given back it
        // stays stereo and the track is silent; then the timer makes it mono and the sound returns
        // in both channels.
        track->setChannelFormat(ZKAudioMono);
        EXPECT_EQ(source->getOutputChannelFormat(), ZKAudioStereo);
        EXPECT_THAT(mixer.render(), ElementsAre(0, 0)); // it waits
    }
    timers.advance(1);
    EXPECT_EQ(source->getOutputChannelFormat(), ZKAudioMono);
    EXPECT_THAT(mixer.render(), ElementsAre(1, 1));
}

TEST_F(ZKAudioMixerPicturesTest, ShareProcessorsWithOtherMixersOneAfterTheOther) {
    SampleMixer mixer;
    SampleMixer other(2, 16);
    ZKAudioMixerTrack* track = mixer.addSource(1);
    const ZKRef<ZKAudioProcessor> source = track->getOutProcessor();
    other.addTrack(ZKAudioMixerAudioTrack, ZKAudioStereo)->setOutProcessor(source);
    // The first mixer still has the source, so the second stays silent instead of processing it as
    // well.
    EXPECT_THAT(other.render(), ElementsAre(0, 0));
    other->stop(); // while it waits
    EXPECT_FALSE(*other->readPicture());
    // Stopping and starting must not lose the wait: the source is still handed over once the first
    // track has given it up and the timer has run.
    other->run();
    track->setOutProcessor(nullptr);
    timers.advance(1);
    EXPECT_THAT(other.render(), ElementsAre(1, 1));
}

TEST(ZKAudioMixerProcessing, PlaysNotesAtTheirFrames) {
    ZKPoolScope pool;
    SampleMixer mixer(2, 64);
    ZKAudioMixerTrack* track = mixer.addTrack(ZKAudioMixerInstrumentTrack, ZKAudioStereo);
    const ZKRef<SampleInstrument> instrument = ZKNew<SampleInstrument>();
    instrument->createVoices();
    track->setOutProcessor(instrument);
    const ZKRef<ZKAudioTimeStamp> now = ZKNew<ZKAudioTimeStamp>();
    now->setSystemTime(100);
    ZKAudioTimeManager::getDefaultTimeManager()->setCurrentTimeStamp(now);
    const auto send = [track](int32_t note, double frame) {
        // The half frame keeps rounding from moving a note into the neighbouring frame.
        track->getMidiQueue()->receivePacket(
            ZKMidiEventPacket::createWithEvent(ZKMidiEvent::createNoteOn(0, note, 64), 100 + (frame + 0.5) / 44100));
    };
    send(60, -1000);
    send(61, 10);
    send(62, 64); // belongs to the next buffer, but comes now
    const std::vector<float> samples = mixer.renderChannel(0, 64);
    ZKAudioTimeManager::getDefaultTimeManager()->forgetTimeStamp(now);
    // Each note adds 0.5. The late one sounds from frame 0, the second from 10, and the one due at
    // 64 is pulled forward to 63, the last frame, which makes 3 * 0.5 = 1.5.
    EXPECT_EQ(samples[9], 0.5f);
    EXPECT_EQ(samples[10], 1);
    EXPECT_EQ(samples[62], 1);
    EXPECT_EQ(samples[63], 1.5f);
}

TEST(ZKAudioMixerProcessing, LetsArmedTracksHearTheirInput) {
    ZKPoolScope pool;
    SampleMixer mixer(2, 1);
    ZKAudioMixerTrack* track = mixer.addTrack(ZKAudioMixerAudioTrack, ZKAudioStereo);
    float left = 0.5f, right = -0.75f;
    float* inputs[] = {&left, &right};
    const auto receive = [&](int32_t first, int32_t count) {
        track->setInChannels(first, count);
        mixer->receiveDeviceInput(inputs, 1, 44100, ZKAudioStereo, nullptr);
        return mixer.render();
    };
    EXPECT_THAT(receive(0, 2), ElementsAre(0, 0));
    track->setIsRecording(true);
    EXPECT_THAT(receive(0, 2), ElementsAre(0.5f, -0.75f));
    EXPECT_EQ(track->takePeakLevel(), 0.75f);
    EXPECT_EQ(track->getMaximumPeakLevel(), 0);            // that is for the output
    EXPECT_THAT(receive(0, 3), ElementsAre(0.5f, -0.75f)); // a pair at most
    EXPECT_STREQ(track->getInChannelStringValue()->getCString(), "1-2");
    EXPECT_THAT(receive(1, 1), ElementsAre(-0.75f, -0.75f));
    EXPECT_THAT(receive(1, 2), ElementsAre(-0.75f, 0)); // there is no third one
    EXPECT_THAT(receive(2, 1), ElementsAre(0, 0));
    EXPECT_THAT(mixer.render(), ElementsAre(0, 0));
    mixer->setIsPlayingThrough(false);
    EXPECT_THAT(receive(0, 2), ElementsAre(0, 0));
}

// Another application, whose channel n sounds at the level n.
class OtherApplication : public SampleProcessor, public ZKReWireSource {
    ZK_OBJECT(OtherApplication, SampleProcessor)
public:
    bool isChannelInStereoPair(int32_t channel) override { return channel < 4; }
    void setChannelEnabled(int32_t channel, bool isEnabled) override { _isEnabled[channel] = isEnabled; }
    // Channels that are not enabled give 0, so the expected sums are reached only if the mixer has
    // switched them on first.
    void readChannels(float** out, int32_t channel, int32_t channelFormat, int32_t frames) override {
        for (int32_t i = 0; i < channelFormat; ++i)
            std::fill_n(out[i], frames, _isEnabled[channel + i] ? static_cast<float>(channel + i) : 0);
    }

    bool _isEnabled[8] = {};
};
ZK_DESCRIBE(OtherApplication);

// A null device except that it calls itself live; the tests of clicks give it to their mixers
// before the changes they check.
class LiveDevice : public ZKAudioNullDevice {
    ZK_OBJECT(LiveDevice, ZKAudioNullDevice)
public:
    bool isOffline() override { return false; }
};
ZK_DESCRIBE(LiveDevice);

// A note at the place where the song stands would be held.
TEST(ZKAudioMixerProcessing, IsSilentWhileTheSongAwaitsAClock) {
    ZKPoolScope pool;
    SampleMixer mixer;
    mixer->setRecordsOnlyWhilePlaying(true);
    mixer.addSource(1);
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    transport->setMidiClockReceiver(ZKNew<ZKMidiClockReceiver>());
    transport->play(ZKAudioTimeManager::Synchronous);
    transport->setReferenceTime(0);
    EXPECT_THAT(mixer.render(), Each(0));
    transport->setReferenceTime(0.01);
    EXPECT_THAT(mixer.render(), Each(Gt(0)));
    // The default transport is shared, so it is stopped and loses its clock before another test
    // uses it.
    transport->stop();
    transport->setMidiClockReceiver(nullptr);
}

TEST(ZKAudioMixerProcessing, MutesTracksWithoutAClick) {
    ZKPoolScope pool;
    const ZKRef<LiveDevice> device = ZKNew<LiveDevice>();
    SampleMixer mixer(2, device->getBufferSize());
    ZKAudioMixerTrack* track = mixer.addSource(0.5f);
    device->open();
    device->run();
    mixer->setDevice(device);
    std::vector<float> samples = mixer.renderChannel(0, 10);
    for (const bool isMuted : {true, false}) {
        track->setIsMuted(isMuted);
        for (int32_t count = 0; count < 10; ++count) {
            const std::vector<float> next = mixer.renderChannel(0, 30);
            samples.insert(samples.end(), next.begin(), next.end());
        }
        EXPECT_EQ(samples.back(), isMuted ? 0 : 0.5f);
    }
    // A hard switch would be a step of 0.5. Steps of 0.01 need at least 50 frames for that, and
    // 300 are rendered after each change. The buffers are joined, so steps from one to the next
    // are checked too.
    for (size_t index = 1; index < samples.size(); ++index)
        EXPECT_NEAR(samples[index], samples[index - 1], 0.01f) << index;
    mixer->setDevice(nullptr);
    device->stop();
}

TEST(ZKAudioMixerProcessing, MovesFadersAndKnobsWithoutAClick) {
    ZKPoolScope pool;
    const ZKRef<LiveDevice> device = ZKNew<LiveDevice>();
    constexpr int32_t bufferSize = 100;
    SampleMixer mixer(2, bufferSize);
    ZKAudioMixerTrack* track = mixer.addSource(0.5f);
    ZKAudioMixerAux* aux = mixer.addAux(ZKNew<SampleProcessor>());
    track->setAuxGainFloatValueAtIndex(0.5f, 0);
    device->open();
    device->run();
    mixer->setDevice(device);
    // Each move starts where the last one ended, and each has to change output 0, the channel that
    // is rendered below.
    const std::pair<const char*, std::function<void()>> moves[] = {
        {"fader", [&] { track->setGainFloatValue(0.2f); }},
        {"panorama", [&] { track->setPanFloatValue(1); }},
        {"panorama back", [&] { track->setPanFloatValue(0); }},
        {"send", [&] { track->setAuxGainFloatValueAtIndex(1, 0); }},
        {"send off", [&] { track->setIsAuxBypassingAtIndex(true, 0); }},
        {"send on", [&] { track->setIsAuxBypassingAtIndex(false, 0); }},
        {"return", [&] { aux->setGainFloatValue(1); }},
        {"output", [&] { mixer->setGainForOutputChannelAtIndex(0.1f, 0); }},
    };
    float last = mixer.renderChannel(0, bufferSize).back();
    for (const auto& [name, move] : moves) {
        const float before = last;
        move();
        for (int32_t count = 0; count < 6; ++count)
            for (const float sample : mixer.renderChannel(0, bufferSize)) {
                EXPECT_NEAR(sample, last, 0.003f) << name;
                last = sample;
            }
        // Without this, a move that had no effect would pass as a smooth one.
        EXPECT_GT(std::fabs(last - before), 0.01f) << name;
        EXPECT_EQ(mixer.renderChannel(0, bufferSize).front(), last) << name;
    }
    mixer->setDevice(nullptr);
    device->stop();
}

TEST(ZKAudioMixerProcessing, PlaysOtherApplications) {
    ZKPoolScope pool;
    // Static, because the finder's lambda captures nothing and could not reach a local variable.
    static OtherApplication* application = nullptr;
    const ZKRef<OtherApplication> owner = ZKNew<OtherApplication>();
    application = owner;
    ZKReWireSource::setFinder(
        [](ZKString* name) -> ZKReWireSource* { return name->isEqual("Drums"_zk) ? application : nullptr; });
    SampleMixer mixer;
    ZKAudioMixerTrack* pair = mixer.addTrack(ZKAudioMixerAudioTrack, ZKAudioMono);
    pair->setReWireDevice("Drums"_zk, 2);
    EXPECT_EQ(pair->getChannelFormat(), ZKAudioStereo);
    EXPECT_THAT(mixer.render(), ElementsAre(2, 3));
    mixer.addTrack(ZKAudioMixerAudioTrack, ZKAudioStereo)->setReWireDevice("Drums"_zk, 5);
    // Channel 5 is in no pair and sounds in both outputs, which adds 5 to the 2 and 3 of the first
    // track.
    EXPECT_THAT(mixer.render(), ElementsAre(7, 8));
    mixer.addTrack(ZKAudioMixerAudioTrack, ZKAudioMono)->setReWireDevice("Organ"_zk, 1);
    EXPECT_THAT(mixer.render(), ElementsAre(7, 8));
    ZKReWireSource::setFinder(nullptr);
}

} // namespace
