#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "SampleEffects.h"
#include "ZKAudio/PlugIns/ZKAudioVSTHostApplication.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKAudio/SampleAllocations.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

constexpr int32_t frameCount = 256;

class ZKAudioVSTPlugInTest : public Test {
protected:
    ~ZKAudioVSTPlugInTest() override {
        if (_processor && _processor->isRunning())
            _processor->stop();
    }

    /// Runs an effect; its buffers hold a 1 in each frame of the first channel, a 2 in those of the second.
    ZKAudioProcessor* run(const std::string& name, int32_t input, int32_t output, const std::string& number = "") {
        _processor = describeEffect(name, number)->createProcessor();
        EXPECT_TRUE(_processor) << name;
        _processor->setSampleRate(44100);
        _processor->setBufferSize(frameCount);
        _processor->setInputChannelFormat(input);
        _processor->setOutputChannelFormat(output);
        _processor->run();
        for (int32_t channel = 0; channel < 2; ++channel)
            std::fill_n(_in[channel], frameCount, static_cast<float>(channel + 1));
        return _processor;
    }
    /// The sound of the last frame. The effect finds something in its output.
    std::vector<float> render(float* const* out) {
        _processor->process(_in.get(), const_cast<float**>(out), frameCount);
        return {out[0][frameCount - 1], out[1][frameCount - 1]};
    }
    std::vector<float> render() {
        for (int32_t channel = 0; channel < 2; ++channel)
            std::fill_n(_out[channel], frameCount, 10.0f);
        return render(_out.get());
    }
    std::vector<float> renderInPlace() { return render(_in.get()); }

    ZKPoolScope pool;
    ZKRef<ZKAudioProcessor> _processor;
    ZKAudioChannels _in = ZKAudioMakeChannels(frameCount, ZKAudioStereo);
    ZKAudioChannels _out = ZKAudioMakeChannels(frameCount, ZKAudioStereo);
};

TEST_F(ZKAudioVSTPlugInTest, ComesOnlyFromLibrariesWithSuchAnEffect) {
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"Gain", "", true},
        {"Tone", "-no number", true},
        {"Shell", "-0001abcd", true},
        {"Shell", "-00000002", true},
        {"Shell", "-00000003", false},
        {"Shell", "-1abcd", false}, // too short
        {"Shell", "-0001ABCD", false},
        {"Shell", "", false},
        {"OtherMagic", "", false},
        {"NoEntryPoint", "", false},
        {"NoLibrary", "", false},
    };
    for (const auto& [name, number, works] : cases) {
        ZKAudioProcessor* processor = describeEffect(name, number)->createProcessor();
        EXPECT_EQ(processor != nullptr, works) << name << number;
        if (processor) {
            EXPECT_EQ(textOf(processor->getName()), name);
        }
    }
    _processor = describeEffect("Shell", "-0001abcd")->createProcessor();
    EXPECT_EQ(getLastEffect("Shell").uniqueID, 0x1ABCD);
    EXPECT_EQ(getLastEffect("Shell").askHost(audioMasterCurrentId), 0);
}

TEST_F(ZKAudioVSTPlugInTest, LeadsTheEffectThroughItsLife) {
    _processor = describeEffect("Gain")->createProcessor();
    Effect& effect = getLastEffect("Gain");
    EXPECT_THAT(std::exchange(effect.calls, {}), ElementsAre(effGetVstVersion, effOpen));
    _processor->reset(); // stands still
    _processor->setSampleRate(48000);
    _processor->run();
    _processor->reset();
    _processor->stop();
    EXPECT_THAT(std::exchange(effect.calls, {}),
                ElementsAre(effSetSampleRate, effSetBlockSize, effMainsChanged, effStartProcess, effMainsChanged,
                            effMainsChanged, effStopProcess, effMainsChanged));
    _processor->setBypass(true);
    EXPECT_THAT(effect.calls, ElementsAre(effSetBypass));
    EXPECT_EQ(effect.lastValue, 1);
}

TEST_F(ZKAudioVSTPlugInTest, TellsWhatTheEffectSays) {
    auto* gain = ZKCast<ZKAudioVSTPlugIn>(run("Gain", ZKAudioStereo, ZKAudioStereo));
    EXPECT_EQ(textOf(gain->getVendorString()), "Sample Effects");
    EXPECT_EQ(textOf(gain->getBinaryFilePath()), getEffectPath("Gain"));
    EXPECT_DOUBLE_EQ(gain->getLatency(), 0.1);
    EXPECT_DOUBLE_EQ(gain->getTailTime(), 0.5);
    EXPECT_EQ(gain->getParameterCount(), 2);
    EXPECT_EQ(textOf(gain->getParameterName(1)), "Right");
    EXPECT_EQ(textOf(gain->getParameterUnit(1)), "%");
    gain->setParameterValue(0.25f, 1);
    EXPECT_EQ(textOf(gain->getParameterCurrentValueText(1)), "25");
    EXPECT_FALSE(gain->isParameterAutomatable(0));
    EXPECT_TRUE(gain->isParameterAutomatable(1));

    gain->setParameterValue(7, 0);
    gain->setParameterValue(NAN, 1);
    gain->setParameterValue(0.5f, 2); // there is none
    EXPECT_THAT(getLastEffect("Gain").getParameters(), ElementsAre(1, 0.25f));
    EXPECT_EQ(gain->getParameterValue(2), 0);

    _processor->stop();
    const ZKRef<ZKAudioVSTPlugIn> empty = ZKNew<ZKAudioVSTPlugIn>();
    EXPECT_THROW(empty->getParameterCount(), ZKException*);
    EXPECT_THROW(empty->run(), ZKException*);
    EXPECT_THROW(empty->getName(), ZKException*);
    EXPECT_EQ(empty->getLatency(), 0);
    EXPECT_EQ(empty->getBankData(), nullptr);
}

// Songs have always known it by that text.
TEST_F(ZKAudioVSTPlugInTest, IsShownByItsNameAndKnownByItsBytes) {
    const ZKRef<ZKAudioProcessor> processor = describeEffect("Gain")->createProcessor();
    getLastEffect("Gain").title = "Flöte";
    const auto* description =
        ZKCast<ZKAudioVSTPlugIn>(processor)->describePlugIns()->getFirstObject<ZKAudioPlugInDescription>();
    EXPECT_EQ(description->getTitle()->getUTF8String(), "Flöte");
    EXPECT_EQ(const_cast<ZKAudioPlugInDescription*>(description)->getIdentifier()->getUTF8String(), "FlÃ¶te 4761696e");
}

TEST_F(ZKAudioVSTPlugInTest, FitsOnlySomeChannelFormats) {
    const std::tuple<const char*, const char*, int32_t, int32_t, bool> cases[] = {
        {"Gain", "", ZKAudioStereo, ZKAudioStereo, true},
        {"Gain", "", ZKAudioBus | 2, ZKAudioBus | 2, true},
        {"Gain", "", ZKAudioMono, ZKAudioMono, true}, // it says that it can
        {"Gain", "", ZKAudioMono, ZKAudioStereo, true},
        {"Gain", "", ZKAudioStereo, ZKAudioMono, false},
        {"Shell", "-00000002", ZKAudioMono, ZKAudioMono, false},
        {"Tone", "", ZKAudioNoChannels, ZKAudioStereo, true},
        {"Tone", "", ZKAudioNoChannels, ZKAudioMono, true},
        {"Tone", "", ZKAudioNoChannels, ZKAudioQuad, false},
    };
    for (const auto& [name, number, input, output, fits] : cases)
        EXPECT_EQ(describeEffect(name, number)->createProcessor()->supportsChannelFormats(input, output), fits)
            << name << " " << input << " " << output;
    EXPECT_FALSE(ZKNew<ZKAudioVSTPlugIn>()->supportsChannelFormats(ZKAudioStereo, ZKAudioStereo));
}

// -- Sound

TEST_F(ZKAudioVSTPlugInTest, AddsToTheOutputOrReplacesIt) {
    auto* gain = ZKCast<ZKAudioVSTPlugIn>(run("Gain", ZKAudioStereo, ZKAudioStereo));
    gain->setParameterValue(0.5f, 1);
    EXPECT_THAT(render(), ElementsAre(11, 11));
    EXPECT_THAT(renderInPlace(), ElementsAre(1, 1));
    gain->setUsesProcessReplacing(true);
    EXPECT_THAT(render(), ElementsAre(1, 0.5f));
    EXPECT_THAT(renderInPlace(), ElementsAre(1, 0.5f));
    EXPECT_EQ(gain->getRenderedRange(), (ZKRange{0, frameCount}));
    _processor->stop();

    auto* member = ZKCast<ZKAudioVSTPlugIn>(run("Shell", ZKAudioStereo, ZKAudioStereo, "-00000002"));
    EXPECT_TRUE(member->usesProcessReplacing()); // as all that share a library, if they can
    EXPECT_THAT(render(), ElementsAre(3, 4));
}

TEST_F(ZKAudioVSTPlugInTest, IsSilentWhereTheEffectAnswersNoNumber) {
    run("Gain", ZKAudioStereo, ZKAudioStereo);
    _in[0][frameCount - 1] = std::nanf("");
    _in[1][frameCount - 1] = std::numeric_limits<float>::infinity();
    EXPECT_THAT(render(), ElementsAre(0, 0));
}

TEST_F(ZKAudioVSTPlugInTest, LeavesOutChannelsThatAreNotThere) {
    run("Gain", ZKAudioMono, ZKAudioMono);
    EXPECT_THAT(render(), ElementsAre(11, 10));
    EXPECT_THAT(renderInPlace(), ElementsAre(1, 2));
    _processor->stop();
    run("Gain", ZKAudioMono, ZKAudioStereo); // hears silence in its second input
    EXPECT_THAT(render(), ElementsAre(11, 10));
}

TEST_F(ZKAudioVSTPlugInTest, PlaysMessagesInTheirFrames) {
    run("Tone", ZKAudioNoChannels, ZKAudioMono);
    Effect& tone = getLastEffect("Tone");
    const ZKRef<ZKList> events = ZKNew<ZKList>();
    const auto play = [&] {
        tone.calls.clear();
        _processor->setCurrentEventList(events);
        _processor->applyQueuedEvents();
        const SampleAllocations allocations;
        _processor->process(nullptr, _out.get(), frameCount);
        EXPECT_EQ(allocations.getCount(), 0);
        events->removeAllObjects();
    };
    const auto addMessage = [&](ZKMidiEvent* message, int32_t frame) {
        events->addObject(ZKAudioProcessorEvent::createWithMidiEvent(message, frame));
    };
    addMessage(ZKMidiEvent::createNoteOn(3, 60, 127), 100);
    events->addObject(ZKAudioProcessorEvent::createWithParameter(0, 0.25f, 0));
    play();
    EXPECT_EQ(_out[0][99], 0);
    EXPECT_EQ(_out[0][100], 0.25f);
    EXPECT_THAT(tone.calls, ElementsAre(effProcessEvents));

    events->addObject(ZKAudioProcessorEvent::createWithParameter(0, 1, 0));
    play();
    EXPECT_EQ(_out[0][0], 1);
    EXPECT_THAT(tone.calls, IsEmpty());

    for (int32_t i = 0; i < 600; ++i) // more than there is room for
        addMessage(ZKMidiEvent::createNoteOn(0, 60, i < 512 ? 127 : 1), 0);
    play();
    EXPECT_EQ(_out[0][0], 1);
}

} // namespace
