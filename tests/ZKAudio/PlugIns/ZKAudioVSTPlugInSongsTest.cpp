#include "Platform/Clock.h"
#include "SampleEffects.h"
#include "ZKAudio/PlugIns/ZKAudioMissingPlugIn.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInActivation.h"
#include "ZKAudio/PlugIns/ZKAudioVSTHostApplication.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

/// One frame at a time.
void prepareToPlay(ZKAudioProcessor* effect) {
    effect->setInputChannelFormat(ZKAudioStereo);
    effect->setOutputChannelFormat(ZKAudioStereo);
    effect->setSampleRate(48000);
    effect->setBufferSize(1);
}

/// An editor that waits for a thread that has crashed, while another one looks for the effect.
class WaitingEditor : public ZKAudioVSTHostApplication {
public:
    WaitingEditor() { install(this); }
    ~WaitingEditor() override { install(nullptr); }
    bool canEditorWork(ZKAudioProcessor*) override {
        std::thread([] { ZKEnter(ZKAudioVSTPlugIn::findCrashedEffect); }).join();
        return false;
    }
};

/// A song with one effect, which is known on this machine.
class ZKAudioVSTPlugInSongsTest : public testing::Test {
protected:
    ZKAudioVSTPlugInSongsTest() {
        ZKTimerService::installService(&timers);
        ZKAudioPlugInDescription::setKnownPlugIns(ZKList::createWithObjects(description));
        slot->setProcessor(description->createProcessor());
    }
    ~ZKAudioVSTPlugInSongsTest() override {
        ZKAudioPlugInDescription::setKnownPlugIns(nullptr);
        ZKTimerService::installService(nullptr);
    }

    ZKRef<ZKData> save() { return ZKNew<ZKArchiver>()->getDataForRootObject(ZKList::createWithObjects(slot)); }
    ZKAudioProcessor* open(ZKData* song) {
        auto* slots = ZKCast<ZKList>(ZKNew<ZKUnarchiver>()->getRootObjectForData(song));
        slot = slots ? slots->getFirstObject<ZKAudioMixerInsert>() : nullptr;
        return slot ? slot->getProcessor() : nullptr;
    }

    inline static ZKManualTimerService& timers = *new ZKManualTimerService; ///< effects may outlive the test
    ZKPoolScope pool;
    const ZKRef<ZKAudioPlugInDescription> description = describeEffect("Gain");
    ZKRef<ZKAudioMixerInsert> slot = ZKNew<ZKAudioMixerInsert>();
};

TEST_F(ZKAudioVSTPlugInSongsTest, KeepTheLastStateOfAnEffectThatFailsWhenTheyAreSaved) {
    slot->getProcessor()->setParameterValue(0.25f, 0);
    save();
    slot->getProcessor()->setParameterValue(0.75f, 0);
    ZKRef<ZKData> song;
    {
        const EffectFailure failure(effGetProgramName);
        song = save();
    }
    ASSERT_TRUE(song);
    ZKAudioProcessor* effect = open(song);
    ASSERT_TRUE(ZKCast<ZKAudioVSTPlugIn>(effect));
    EXPECT_EQ(effect->getParameterValue(0), 0.25f);
}

TEST_F(ZKAudioVSTPlugInSongsTest, DoWithoutAnEffectThatFailsWhenTheyAreOpened) {
    slot->getProcessor()->setParameterValue(0.25f, 0);
    ZKRef<ZKData> song = save();
    for (const int32_t opcode : {effOpen, effSetProgramName}) {
        const EffectFailure failure(opcode);
        ASSERT_TRUE(ZKCast<ZKAudioMissingPlugIn>(open(song))) << opcode;
        song = save();
    }
    ZKAudioProcessor* effect = open(song);
    ASSERT_TRUE(ZKCast<ZKAudioVSTPlugIn>(effect));
    EXPECT_EQ(effect->getParameterValue(0), 0.25f);
}

TEST_F(ZKAudioVSTPlugInSongsTest, PlayOnWithoutAnEffectThatFailsWhenItIsSwitchedOn) {
    ZKAudioProcessor* effect = slot->getProcessor();
    effect->setParameterValue(0, 0);
    prepareToPlay(effect);
    float left = 1, right = 1;
    float* channels[] = {&left, &right};
    {
        const EffectFailure failure(effStartProcess);
        effect->run();
        effect->process(channels, channels, 1);
        EXPECT_EQ(left, 1);
        effect->stop();
    }
    effect->run();
    effect->process(channels, channels, 1);
    EXPECT_EQ(left, 0);
    effect->stop();
}

TEST_F(ZKAudioVSTPlugInSongsTest, TellTheLogOnceThatAnEffectHasFailedAsTheyPlayed) {
    ZKAudioProcessor* effect = slot->getProcessor();
    failAtSound(getLastEffect("Gain"));
    prepareToPlay(effect);
    effect->run();
    float left = 1, right = 1;
    float* channels[] = {&left, &right};
    testing::internal::CaptureStdout();
    for (int32_t buffer = 0; buffer < 3; ++buffer) {
        effect->process(channels, channels, 1);
        ZKAudioVSTPlugIn::idleEditors();
    }
    EXPECT_TRUE(effect->hasFailed());
    effect->stop();
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Gain does not run: it has failed while it played.\n");
    effect->run();
    EXPECT_FALSE(effect->hasFailed()) << "it gets another chance";
    effect->stop();
}

TEST_F(ZKAudioVSTPlugInSongsTest, GoOnWhateverTheirEffectFailsToAnswer) {
    const ZKRef<ZKAudioVSTPlugIn> effect = ZKCast<ZKAudioVSTPlugIn>(slot->getProcessor());
    prepareToPlay(effect);
    float left = 1, right = 1;
    float* channels[] = {&left, &right};
    for (const int32_t opcode :
         {effSetProgram, effGetProgram, effGetProgramName, effGetParamName, effSetSampleRate, effMainsChanged,
          effEditGetRect, effGetTailSize, effSetBypass, effStartProcess, effStopProcess}) {
        const EffectFailure failure(opcode);
        EXPECT_NO_THROW({
            effect->run();
            effect->reset();
            effect->process(channels, channels, 1);
            effect->setBypass(false);
            effect->getTailTime();
            effect->hasEditor();
            effect->getParameterName(0);
            effect->setProgram(0);
            effect->getProgramNames();
            effect->getBankData();
            effect->stop();
        }) << opcode;
        EXPECT_FALSE(effect->isRunning());
    }
    effect->setParameterValue(0, 0);
    effect->run();
    effect->process(channels, channels, 1);
    EXPECT_EQ(left, 0);
    effect->stop();
}

TEST_F(ZKAudioVSTPlugInSongsTest, DoWithoutAnEffectThatHasCrashedAsTheyBeganToPlay) {
    const TestFolder folder;
    setenv("ORVO_SETTINGS_FOLDER", folder.path().c_str(), 1);
    setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1); // others may be testing the same effect
    ZKPreferences::setRegistryPath("HKEY_CURRENT_USER\\Software\\PlugInSongsTest"_zk);
    const ZKRef<ZKData> song = save();
    ZKAudioProcessor* effect = slot->getProcessor();
    prepareToPlay(effect);
    effect->run();
    ZKAudioVSTPlugIn::findCrashedEffect();
    EXPECT_EQ(ZKAudioPlugInActivation::disableCrashedPlugIns()->getCount(), 0);

    getLastEffect("Gain").isStuck = true;
    std::thread audioThread([&] {
        float left = 1, right = 1;
        float* channels[] = {&left, &right};
        effect->process(channels, channels, 1);
    });
    platform::sleepFor(platform::Milliseconds(50));
    ZKCast<ZKAudioVSTPlugIn>(effect)->openEditor(77);
    {
        const WaitingEditor editor;
        timers.advance(0.1);
    }
    getLastEffect("Gain").isStuck = false;
    audioThread.join();
    effect->stop();
    EXPECT_EQ(ZKAudioPlugInActivation::disableCrashedPlugIns()->getCount(), 1); // at the next start
    EXPECT_TRUE(ZKCast<ZKAudioMissingPlugIn>(open(song)));
    ZKPreferences::setRegistryPath(nullptr);
    unsetenv("ORVO_SETTINGS_FOLDER");
    unsetenv("XDG_RUNTIME_DIR");
}

} // namespace
