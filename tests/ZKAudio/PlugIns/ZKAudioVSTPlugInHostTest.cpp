#include "SampleEffects.h"
#include "ZKAudio/PlugIns/ZKAudioVSTHostApplication.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// An application with one window, which may show an effect's editor.
class SampleApplication : public ZKAudioVSTHostApplication {
public:
    SampleApplication() { install(this); }
    ~SampleApplication() override { install(nullptr); }

    ZKString* getInfo(ZKString* key) override {
        ZKDictionary* info = ZKDictionary::createWithObjectsAndKeys(
            "Sample"_zk, "ZKTitleInfo"_zk, ZKString::createWithUTF8String(std::string(100, 'v')), "ZKVendorInfo"_zk,
            "1.5.257.2"_zk, "ZKVersionInfo"_zk);
        return info->getObjectForKey<ZKString>(key);
    }
    bool canEditorWork(ZKAudioProcessor* processor) override { return processor == shown; }
    bool growEditor(ZKAudioProcessor* processor, ZKSize growth) override {
        size = {size.width + growth.width, size.height + growth.height};
        // Some effects ask again when their window has changed.
        EXPECT_EQ(getLastEffect("Gain").askHost(audioMasterSizeWindow, 1, 1), 0);
        return processor == shown;
    }
    void redrawEditor(ZKAudioProcessor* processor) override { redrawn = processor; }

    ZKAudioProcessor* shown = nullptr;
    ZKAudioProcessor* redrawn = nullptr;
    ZKSize size{320, 120};
};

class ZKAudioVSTPlugInHostTest : public Test {
protected:
    ZKAudioVSTPlugInHostTest() {
        ZKThread::getCurrentThread()->setMainThread(true);
        plugIn->setSampleRate(48000);
        plugIn->setBufferSize(64);
        plugIn->setInputChannelFormat(ZKAudioMono);
        plugIn->setOutputChannelFormat(ZKAudioStereo);
        effect.calls.clear();
    }
    ~ZKAudioVSTPlugInHostTest() override {
        plugIn = nullptr;
        ZKThread::getCurrentThread()->setMainThread(false);
        ZKTimerService::installService(nullptr);
    }

    std::string askForText(int32_t opcode) {
        std::string text(64, '?');
        EXPECT_EQ(effect.askHost(opcode, 0, 0, text.data()), 1);
        return text.c_str();
    }

    ZKRef<ZKAudioVSTPlugIn> newEffect(const std::string& name) {
        const ZKPoolScope innerPool; // the answer is the only owner
        ZKTimerService::installService(&timers);
        return ZKCast<ZKAudioVSTPlugIn>(describeEffect(name)->createProcessor());
    }

    ZKManualTimerService timers;
    ZKPoolScope pool;
    SampleApplication application;
    ZKRef<ZKAudioVSTPlugIn> plugIn = newEffect("Gain");
    Effect& effect = getLastEffect("Gain");
};

TEST_F(ZKAudioVSTPlugInHostTest, AnswersWhatEffectsAsk) {
    const std::tuple<int32_t, int32_t, intptr_t, intptr_t> cases[] = {
        {audioMasterAutomate, 0, 0, 0},
        {audioMasterVersion, 0, 0, 2400},
        {audioMasterCurrentId, 0, 0, 0},
        {audioMasterIdle, 0, 0, 1},
        {audioMasterPinConnected, 0, 0, 0}, // it is
        {audioMasterPinConnected, 1, 0, 1},
        {audioMasterPinConnected, 1, 1, 0},
        {audioMasterProcessEvents, 0, 0, 0},
        {audioMasterGetVendorVersion, 0, 0, 0x010501},
        {audioMasterGetLanguage, 0, 0, 1},
        {audioMasterGetCurrentProcessLevel, 0, 0, 0},
        {999, 0, 0, 0},
    };
    for (const auto& [opcode, index, value, answer] : cases)
        EXPECT_EQ(effect.askHost(opcode, index, value), answer) << opcode << " " << index << " " << value;
    plugIn->setUsesSharedOfflineState(false);
    plugIn->setOffline(true);
    EXPECT_EQ(effect.askHost(audioMasterGetCurrentProcessLevel), 4);

    char ability[] = "sendVstMidiEvent, and more";
    EXPECT_EQ(effect.askHost(audioMasterCanDo, 0, 0, ability), 1);
    char other[] = "sendVst";
    EXPECT_EQ(effect.askHost(audioMasterCanDo, 0, 0, other), 0);
    EXPECT_EQ(askForText(audioMasterGetProductString), "Sample");
    EXPECT_EQ(askForText(audioMasterGetVendorString), std::string(63, 'v'));
    std::string path = getEffectPath("Gain");
    std::ranges::replace(path, '/', '\\');
    EXPECT_EQ(reinterpret_cast<const char*>(effect.askHost(audioMasterGetDirectory)), path);

    effect.askHost(audioMasterGetSampleRate);
    EXPECT_EQ(effect.lastOpt, 48000);
    effect.askHost(audioMasterGetBlockSize);
    EXPECT_EQ(effect.lastValue, 64);
    EXPECT_THAT(effect.calls, ElementsAre(effSetSampleRate, effSetBlockSize));
    // A library that has no effect yet may ask, too.
    EXPECT_EQ(ZKAudioVSTPlugIn::hostCallback(nullptr, audioMasterPinConnected, 9, 0, nullptr, 0), 0);
    EXPECT_EQ(ZKAudioVSTPlugIn::hostCallback(nullptr, audioMasterGetDirectory, 0, 0, nullptr, 0), 0);
}

// -- The song

TEST_F(ZKAudioVSTPlugInHostTest, TellsWhereTheSongIs) {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    const ZKAudioChannels samples = ZKAudioMakeChannels(64, ZKAudioStereo);
    const auto ask = [&]() -> const VstTimeInfo& {
        plugIn->process(samples.get(), samples.get(), 64);
        return *reinterpret_cast<const VstTimeInfo*>(effect.askHost(audioMasterGetTime));
    };
    plugIn->run();
    const VstTimeInfo& info = ask();
    EXPECT_EQ(info.flags, kVstTempoValid);
    EXPECT_EQ(info.tempo, 120);
    EXPECT_EQ(info.sampleRate, 48000);

    const ZKRef<ZKAudioTimeEnvironment> environment = ZKNew<ZKAudioTimeEnvironment>();
    environment->setTempo(90);
    environment->setTimeSignature(6, 8);
    timeManager->setTimeEnvironment(environment);
    const ZKRef<ZKAudioTimeStamp> now = ZKAudioTimeStamp::createWithSongTime(2);
    now->setSystemTime(5);
    timeManager->setCurrentTimeStamp(now);
    const auto setCycle = [&](double start, double end) {
        timeManager->_setCycleRange(ZKAudioTimeStamp::createWithSongTime(start),
                                    ZKAudioTimeStamp::createWithSongTime(end));
    };
    setCycle(4, 8);
    timeManager->_setCycleMode(1);
    ask();
    EXPECT_EQ(info.flags, kVstTempoValid | kVstTimeSigValid | kVstPpqPosValid | kVstNanosValid | kVstCyclePosValid);
    EXPECT_EQ(info.tempo, 90);
    EXPECT_EQ(info.timeSigNumerator, 6);
    EXPECT_EQ(info.timeSigDenominator, 8);
    EXPECT_EQ(info.ppqPos, 3);
    EXPECT_EQ(now->getBeat(), 3);
    EXPECT_EQ(info.nanoSeconds, 5e9);
    EXPECT_EQ(info.cycleStartPos, 6);
    EXPECT_EQ(info.cycleEndPos, 12);

    now->setBeat(0);
    setCycle(0, 8);
    timeManager->setIsPlaying(true);
    ask();
    EXPECT_EQ(info.flags,
              kVstTempoValid | kVstTimeSigValid | kVstNanosValid | kVstTransportPlaying | kVstTransportCycleActive);

    timeManager->setIsPlaying(false);
    timeManager->_setCycleMode(0);
    timeManager->_setCycleRange(nullptr, nullptr);
    timeManager->forgetTimeStamp(now);
    timeManager->setTimeEnvironment(nullptr);
    plugIn->stop();
}

// -- The editor

TEST_F(ZKAudioVSTPlugInHostTest, OpensTheEffectsEditor) {
    ASSERT_TRUE(plugIn->hasEditor());
    EXPECT_EQ(plugIn->getEditorFrame(), (ZKRect{0, 0, 600, 120})); // it does not know its width yet
    EXPECT_FALSE(plugIn->editorKeyDown('g', 0, 0));
    plugIn->closeEditor();
    EXPECT_THAT(effect.calls, IsEmpty());

    plugIn->openEditor(77);
    EXPECT_EQ(plugIn->getEditorFrame(), (ZKRect{0, 0, 320, 120}));
    EXPECT_TRUE(plugIn->editorKeyDown('g', 0, 3));
    EXPECT_EQ(effect.lastOpt, 3);
    EXPECT_FALSE(plugIn->editorKeyDown('x', 0, 0));
    EXPECT_FALSE(plugIn->editorKeyUp('g', 0, 0));
    plugIn->closeEditor();
    plugIn->closeEditor();
    EXPECT_THAT(effect.calls, ElementsAre(effEditOpen, effEditKeyDown, effEditKeyDown, effEditKeyUp, effEditClose));

    const ZKRef<ZKAudioVSTPlugIn> tone = newEffect("Tone");
    EXPECT_FALSE(tone->hasEditor());
    EXPECT_THROW(tone->openEditor(77), ZKException*);
}

TEST_F(ZKAudioVSTPlugInHostTest, LetsOpenEditorsDraw) {
    plugIn->openEditor(77);
    effect.calls.clear();
    timers.advance(0.1);
    EXPECT_THAT(effect.calls, IsEmpty());
    application.shown = plugIn;
    timers.advance(0.075);
    EXPECT_THAT(effect.calls, ElementsAre(effEditIdle));
    EXPECT_EQ(effect.askHost(audioMasterNeedIdle), 1);
    EXPECT_THAT(effect.calls, ElementsAre(effEditIdle, effEditIdle));
    effect.askHost(audioMasterUpdateDisplay);
    EXPECT_EQ(application.redrawn, plugIn);
    plugIn->closeEditor();
    effect.calls.clear();
    timers.advance(0.1);
    EXPECT_THAT(effect.calls, IsEmpty());
    EXPECT_EQ(timers.getTimerCount(), 1);
    plugIn = nullptr;
    EXPECT_EQ(timers.getTimerCount(), 0);
}

TEST_F(ZKAudioVSTPlugInHostTest, GivesAnEditorTheSizeThatItWants) {
    EXPECT_EQ(effect.askHost(audioMasterSizeWindow, 400, 200), 0); // it is not open
    plugIn->openEditor(77);
    application.shown = plugIn;
    EXPECT_EQ(effect.askHost(audioMasterSizeWindow, 400, 200), 1);
    EXPECT_EQ(application.size, (ZKSize{400, 200}));
    EXPECT_EQ(effect.askHost(audioMasterSizeWindow, 400, 200), 1);
    EXPECT_EQ(application.size, (ZKSize{400, 200}));
    EXPECT_EQ(plugIn->getEditorFrame(), (ZKRect{0, 0, 400, 200}));
    application.shown = nullptr;
    EXPECT_EQ(effect.askHost(audioMasterSizeWindow, 500, 200), 0);
    plugIn->closeEditor();
}

TEST_F(ZKAudioVSTPlugInHostTest, DoesSoonWhatAnEditorAsksForOnAThreadOfItsOwn) {
    plugIn->openEditor(77);
    application.shown = plugIn;
    intptr_t answer = 0;
    std::thread([&] {
        answer = effect.askHost(audioMasterSizeWindow, 400, 200);
        effect.askHost(audioMasterUpdateDisplay);
    }).join();
    EXPECT_EQ(answer, 1);
    EXPECT_FALSE(application.redrawn);
    timers.advance(0.075);
    EXPECT_EQ(application.size, (ZKSize{400, 200}));
    EXPECT_EQ(application.redrawn, plugIn);
    plugIn->closeEditor();
}

} // namespace
