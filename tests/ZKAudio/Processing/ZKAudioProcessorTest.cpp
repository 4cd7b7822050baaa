/*
 * Checks how linked processors are run, render, are driven and stop, and some services they share.
 * Sound is mostly pulled: renderOutput on one processor asks its source first, and each sample
 * processor adds its parameter 0 to what it gets. A device gives its buffer size and sample rate
 * to the chain through runConnectedProcessors. Settings are fixed between run and stop, so formats
 * and sizes must be set before. Further tests cover channel groups, the shared offline state,
 * resetting on the audio thread and undo of ownership.
 */
#include "SampleProcessors.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// A source, a processor in the middle, and a device that takes the sound.
class ZKAudioProcessorTest : public Test {
protected:
    ZKAudioProcessorTest() {
        // The log is static and would otherwise still hold what earlier tests ran and stopped.
        SampleProcessor::_heard.clear();
        source->_name = "source ";
        middle->_name = "middle ";
        device->_name = "device ";
        device->setInputChannelFormat(ZKAudioStereo);
        device->setOutputChannelFormat(ZKAudioStereo);
        device->setBufferSize(4);
        device->setSampleRate(48000);
        // Chosen so that the sums tell who took part: 0.25 from the source alone, 0.5 from the
        // middle alone, 0.75 from both.
        source->setParameterValue(0.25f, 0);
        middle->setParameterValue(0.5f, 0);
    }
    ~ZKAudioProcessorTest() override {
        // Stops the processors before their links go. Some tests have stopped them already or
        // never ran them, so stop must bear being called on a processor at rest.
        for (ZKAudioProcessor* processor : {source.get(), middle.get(), static_cast<SampleProcessor*>(device)})
            processor->stop();
        unlinkProcessors({source, middle, device});
    }

    ZKPoolScope pool;
    ZKRef<SampleProcessor> source = SampleProcessor::newWithFormats(ZKAudioNoChannels, ZKAudioStereo);
    ZKRef<SampleProcessor> middle = SampleProcessor::newWithFormats(ZKAudioStereo, ZKAudioStereo);
    ZKRef<SampleDevice> device = ZKNew<SampleDevice>();
    // The 9 marks frames that nobody has written.
    float left[4] = {9, 9, 9, 9};
    float right[4] = {9, 9, 9, 9};
    float* output[2] = {left, right};
};

TEST_F(ZKAudioProcessorTest, PullsTheSoundThroughTheWholeChain) {
    for (const bool inPlace : {false, true}) {
        middle->_canProcessInPlace = inPlace;
        linkProcessors(source, middle);
        linkProcessors(middle, device);
        middle->runConnectedProcessors(device, device);
        EXPECT_EQ(middle->needsWorkBuffers(), !inPlace);
        // Renders three of the four frames, so the last must still hold its 9. The result 0.75 is
        // the same whether the middle processor works in place or through buffers of its own.
        middle->renderOutput(output, 3);
        EXPECT_THAT(left, ElementsAre(0.75f, 0.75f, 0.75f, 9));
        EXPECT_THAT(right, ElementsAre(0.75f, 0.75f, 0.75f, 9));
        middle->stopConnectedProcessors(device, device);
    }
}

TEST_F(ZKAudioProcessorTest, HearsSilenceWithoutASource) {
    // Without a source the input is 0, to which the processor adds its 0.5.
    middle->run();
    middle->renderOutput(output, 4);
    EXPECT_THAT(left, Each(0.5f));
}

TEST_F(ZKAudioProcessorTest, RendersNothingIntoMissingBuffers) {
    middle->run();
    middle->renderOutput(nullptr, 4);
    // One missing channel is enough to skip the whole buffer: the left channel is there, yet keeps
    // its 9s.
    output[1] = nullptr;
    middle->renderOutput(output, 4);
    EXPECT_THAT(left, Each(9));
}

TEST_F(ZKAudioProcessorTest, CopiesItsInputUnlessASubclassKnowsBetter) {
    const ZKRef<ZKAudioProcessor> plain = ZKNew<ZKAudioProcessor>();
    float first[] = {1, 2};
    float second[] = {3, 4};
    float* input[] = {first, second};
    plain->setOutputChannelFormat(ZKAudioStereo);
    plain->setInputChannelFormat(ZKAudioMono);
    // With one input channel, that channel goes to both outputs, and the second array is not read.
    // Once the input is stereo, the right output takes 3 and 4 from it.
    plain->process(input, output, 2);
    EXPECT_THAT(left, ElementsAre(1, 2, 9, 9));
    EXPECT_THAT(right, ElementsAre(1, 2, 9, 9));
    plain->setInputChannelFormat(ZKAudioStereo);
    plain->process(input, output, 2);
    EXPECT_THAT(right, ElementsAre(3, 4, 9, 9));
}

TEST_F(ZKAudioProcessorTest, RunsAndStopsEachProcessorOfAChainOnceWithTheDevicesSettings) {
    linkProcessors(source, middle);
    linkProcessors(middle, device);
    device->runConnectedProcessors(device, device);
    device->runConnectedProcessors(device, device);
    EXPECT_EQ(source->getBufferSize(), 4);
    EXPECT_EQ(source->getSampleRate(), 48000);
    device->stopConnectedProcessors(device, device);
    device->stopConnectedProcessors(device, device);
    // A plus stands for run and a minus for stop. The second calls leave no trace, and stopping
    // goes in the reverse order of running.
    EXPECT_EQ(SampleProcessor::_heard, "+middle +source -source -middle ");
}

TEST_F(ZKAudioProcessorTest, KeepsItsSettingsWhileItRuns) {
    middle->run();
    EXPECT_THROW(middle->setSampleRate(96000), ZKException*);
    EXPECT_THROW(middle->setBufferSize(1), ZKException*);
    EXPECT_THROW(middle->setInputChannelFormat(ZKAudioMono), ZKException*);
    EXPECT_THROW(middle->setOutputChannelFormat(ZKAudioMono), ZKException*);
    // A setter that throws must leave the old value. The rate is 0 because nobody has set one on
    // this processor.
    EXPECT_EQ(middle->getSampleRate(), 0);
    EXPECT_EQ(middle->getBufferSize(), 4);
    EXPECT_EQ(middle->getInputChannelFormat(), ZKAudioStereo);
}

TEST_F(ZKAudioProcessorTest, IsDrivenOnlyWhereNobodyTakesItsSound) {
    linkProcessors(source, middle);
    source->run();
    middle->run();
    // Driving pushes sound the other way, from a source on to the processor it feeds. Once the
    // device takes the sound of the middle processor, driving must pass that one by, or it would
    // process the same time twice; its count stays at 4 instead of reaching 8.
    source->drive(4, 48000, ZKAudioStereo, device);
    EXPECT_EQ(source->_processedFrames, 4);
    EXPECT_EQ(middle->_processedFrames, 4);
    linkProcessors(middle, device);
    source->drive(4, 48000, ZKAudioStereo, device);
    EXPECT_EQ(middle->_processedFrames, 4);
}

TEST_F(ZKAudioProcessorTest, IsDrivenWithMoreOutputsThanInputs) {
    const ZKRef<SampleProcessor> mono = SampleProcessor::newWithFormats(ZKAudioNoChannels, ZKAudioMono);
    const ZKRef<SampleProcessor> widener = SampleProcessor::newWithFormats(ZKAudioMono, ZKAudioStereo);
    linkProcessors(mono, widener);
    mono->run();
    widener->run();
    mono->drive(4, 48000, ZKAudioStereo, device);
    EXPECT_EQ(widener->_processedFrames, 4);
    // The fixture's destructor knows just its own three processors, so these two are stopped and
    // unlinked here.
    mono->stop();
    widener->stop();
    unlinkProcessors({mono, widener});
}

TEST_F(ZKAudioProcessorTest, TellsWhichChannelsBelongTogether) {
    // Each text lists the groups as channel format and name. Four channels of quad become two
    // pairs, 5.1 stays one group of six, and a bus or a bare number falls apart into numbered
    // single channels.
    const std::pair<int32_t, const char*> cases[] = {
        {ZKAudioMono, "1 Mono, "},
        {ZKAudioStereo, "2 Stereo, "},
        {ZKAudioQuad, "2 Stereo Front, 2 Stereo Rear, "},
        {ZKAudio51, "6 Dolby51, "},
        {ZKAudioBus | 2, "1 Mono 1, 1 Mono 2, "},
        {3, "1 Mono 1, 1 Mono 2, 1 Mono 3, "},
    };
    for (const auto& [format, expected] : cases) {
        std::string groups;
        for (ZKDictionary* group : ZKEach<ZKDictionary>(ZKAudioProcessor::channelGroupsForFormat(format)))
            groups += ZKString::createWithFormat("%@ %@, ", group->getObjectForKey("channelFormat"_zk),
                                                 group->getObjectForKey("name"_zk))
                          ->getCString();
        EXPECT_EQ(groups, expected);
    }
    // No channels give null, not an empty list.
    EXPECT_EQ(ZKAudioProcessor::channelGroupsForFormat(ZKAudioNoChannels), nullptr);
}

TEST_F(ZKAudioProcessorTest, AsksTheTransportWhetherItIsOfflineUnlessItKnowsItself) {
    source->setUsesSharedOfflineState(false);
    source->setOffline(true);
    EXPECT_FALSE(middle->isOffline());
    // The middle processor shares the offline state by default and so answers with that of the
    // transport. Once it stops sharing, its own state counts, which nobody has set to true.
    ZKAudioProcessor::setTransport(source);
    EXPECT_TRUE(middle->isOffline());
    middle->setUsesSharedOfflineState(false);
    EXPECT_FALSE(middle->isOffline());
    // The transport is static, and the source goes away with this test.
    ZKAudioProcessor::setTransport(nullptr);
}

// Whatever kind of processor it is: drivers reset them on the audio thread.
TEST_F(ZKAudioProcessorTest, IsResetWithoutTouchingMemory) {
    int32_t count = 0;
    for (const ZKClassTable* each = ZKClassTable::getFirst(); each; each = each->getNext()) {
        // Classes without a factory cannot be made from their table.
        if (!each->isSubclassOf(*ZKTableOfClass<ZKAudioProcessor>) || !each->getFactory())
            continue;
        if (each == ZKTableOfClass<ZKAudioVSTPlugIn>) // works only with an effect from a library
            continue;
        // Adopts the object instead of taking another reference, as the factory's caller owns it.
        // The factory does not initialize it, so init follows.
        const auto processor = ZKRef<ZKAudioProcessor>::adopt(static_cast<ZKAudioProcessor*>(each->getFactory()()));
        processor->init();
        processor->setOutputChannelFormat(ZKAudioStereo);
        processor->setBufferSize(64);
        processor->setSampleRate(48000);
        processor->run();
        const SampleAllocations allocations;
        processor->reset();
        EXPECT_EQ(allocations.getCount(), 0) << each->getName();
        processor->stop();
        ++count;
    }
    // Guards against a loop that finds no classes and so checks nothing.
    EXPECT_GT(count, 10);
}

// The top of a tree whose edits can be taken back.
class Rack : public ZKAudioProcessor {
    ZK_OBJECT(Rack, ZKAudioProcessor)
public:
    ZKUndoManager* getUndoManager() override { return _undoManager; }

    ZKRef<ZKUndoManager> _undoManager = ZKNew<ZKUndoManager>();
};
ZK_DESCRIBE(Rack);

TEST_F(ZKAudioProcessorTest, GoesBackToItsOwnerByUndo) {
    const ZKRef<Rack> rack = ZKNew<Rack>();
    source->setSuperobject(rack);
    source->setSuperobject(middle);
    EXPECT_EQ(source->getSuperobject(), middle);
    // Undo works on closed frames, so the change of owner has to be closed in one first. It must
    // lead back to the rack, not to having no owner.
    rack->_undoManager->closeCurrentFrame();
    rack->_undoManager->undo();
    EXPECT_EQ(source->getSuperobject(), rack);
    // Lets go of the manager while the rack and both processors still exist.
    rack->_undoManager = nullptr;
}

} // namespace
