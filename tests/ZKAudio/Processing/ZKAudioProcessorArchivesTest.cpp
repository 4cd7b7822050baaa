/*
 * Checks what audio processors write into archives and what comes back, also from older forms
 * spelled out as text. A processor without a plug-in is archived directly, with its links,
 * parameters and owner. One that belongs to a plug-in travels inside a Slot, whose coder methods
 * use encodePlugInProcessor and decodePlugInProcessor. Decoding depends on the static list of
 * known plug-ins, so tests set that list before they decode, and the fixture clears it afterwards.
 */
#include "SampleProcessors.h"
#include "tests/ZKFoundation/Archives/SampleRecord.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// A plug-in of our own, which makes sample processors.
class PlugIn : public ZKAudioPlugInDescription {
    ZK_OBJECT(PlugIn, ZKAudioPlugInDescription)
public:
    ZKString* getIdentifier() override { return "Sample Synthesizer"_zk; }
    // The processor is autoreleased, so a caller that wants to keep it must take a reference
    // before the pool ends.
    ZKAudioProcessor* createProcessor() override {
        SampleProcessor* processor = ZKNew<SampleProcessor>().autorelease();
        processor->setPlugInDescription(this);
        return processor;
    }
};
ZK_DESCRIBE(PlugIn);

// Holds a plug-in's processor, and a number behind it that must still be read right.
class Slot : public ZKObject {
    ZK_OBJECT(Slot, ZKObject)
public:
    // The 7 follows straight after the processor. If decodePlugInProcessor read an item too many
    // or too few, initWithCoder would not find it.
    void encodeWithCoder(ZKCoder* coder) override {
        ZKAudioProcessor::encodePlugInProcessor(_processor, coder);
        coder->encodeInt(7);
    }
    void initWithCoder(ZKCoder* coder) override {
        _processor = ZKAudioProcessor::decodePlugInProcessor(coder);
        EXPECT_EQ(coder->decodeInt(), 7);
    }

    ZKRef<ZKAudioProcessor> _processor;
};
ZK_DESCRIBE(Slot);

class ZKAudioProcessorArchivesTest : public Test {
protected:
    // The list is static and outlives the test, so a plug-in left in it could be found by the next
    // one.
    ~ZKAudioProcessorArchivesTest() override { ZKAudioPlugInDescription::setKnownPlugIns(nullptr); }

    template <class T>
    T* decode(const std::string& bytes) {
        return ZKCast<T>(ZKNew<ZKUnarchiver>()->getRootObjectForData(dataOf(bytes)));
    }

    // The processor that comes back from an archive of a slot with this one.
    ZKAudioProcessor* archiveInSlot(ZKAudioProcessor* processor, bool plugInRemains) {
        const ZKRef<PlugIn> plugIn = ZKNew<PlugIn>();
        processor->setPlugInDescription(plugIn);
        const ZKRef<Slot> slot = ZKNew<Slot>();
        slot->_processor = processor;
        // Written before the known plug-ins change, so that plugInRemains affects the reading
        // alone.
        const std::string archive = archiveOf(ZKList::createWithObjects(slot));
        ZKAudioPlugInDescription::setKnownPlugIns(plugInRemains ? ZKList::createWithObjects(plugIn) : nullptr);
        return decode<ZKList>(archive)->getFirstObject<Slot>()->_processor;
    }

    ZKPoolScope pool;
};

TEST_F(ZKAudioProcessorArchivesTest, WritesLinksParametersAndTheOwner) {
    const ZKRef<SampleProcessor> processor = ZKNew<SampleProcessor>();
    const ZKRef<SampleProcessor> source = ZKNew<SampleProcessor>();
    processor->setParameterValue(0.5f, 1);
    processor->setSourceProcessor(source);
    source->setSuperobject(processor);
    // Each record holds two links, the flag Y, the count 3 with its values, and the number of the
    // owner. The first processor links to object 2 and has owner 0, which is none. The second ends
    // in 1, the number of the first.
    EXPECT_EQ(archiveOf(processor), items("i1 i2 i1 i3 *ZKAudioProcessor i2 i0 *SampleProcessor i2 i2 i2 "
                                          "i0 i2 cY i3 f0 f0.5 f0 i0 "
                                          "i0 i0 cY i3 f0 f0 f0 i1"));
    SampleProcessor* copy = decode<SampleProcessor>(archiveOf(processor));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getParameterValue(1), 0.5f);
    EXPECT_EQ(copy->getSourceProcessor()->getSuperobject(), copy);
}

TEST_F(ZKAudioProcessorArchivesTest, ReadsArchivesFromBeforeOwnersWereKnown) {
    // The first record ends after the flag N and has no owner to read. The second goes on with a
    // 1, the number of the only object in the archive, so this processor comes back as its own
    // owner.
    const std::pair<const char*, bool> cases[] = {
        {"i1 i2 i1 i2 *ZKAudioProcessor i2 i1 *SampleProcessor i1 i2 i0 i0 cN", false},
        {"i1 i2 i1 i3 *ZKAudioMixer i2 i1 *SampleProcessor i1 i2 i0 i0 cN i1", true},
    };
    for (const auto& [archive, hasOwner] : cases) {
        SampleProcessor* processor = decode<SampleProcessor>(items(archive));
        ASSERT_TRUE(processor);
        EXPECT_EQ(processor->hasSuperobject(), hasOwner);
    }
}

TEST_F(ZKAudioProcessorArchivesTest, TakesNoOtherObjectForAProcessor) {
    // Both links and the owner name object 2, which is a ZKNull, so each has to come back as null.
    SampleProcessor* processor = decode<SampleProcessor>(
        items("i1 i3 i1 i3 *ZKAudioProcessor i2 i1 *SampleProcessor i3 i1 *ZKNull i2 i2 i3 i2 i2 cN i2"));
    ASSERT_TRUE(processor);
    EXPECT_EQ(processor->getSourceProcessor(), nullptr);
    EXPECT_EQ(processor->getDestinationProcessor(), nullptr);
    EXPECT_FALSE(processor->hasSuperobject());
}

TEST_F(ZKAudioProcessorArchivesTest, MakesProcessorsOfPlugInsAnew) {
    const ZKRef<SampleProcessor> processor = ZKNew<SampleProcessor>();
    processor->setParameterValue(0.5f, 2);
    ZKAudioProcessor* copy = archiveInSlot(processor, true);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getParameterValue(2), 0.5f);
    EXPECT_TRUE(copy->getPlugInDescription());
}

TEST_F(ZKAudioProcessorArchivesTest, KeepsWhatBelongsToAMissingPlugIn) {
    const auto archiveSlot = [](ZKAudioProcessor* processor) {
        const ZKRef<Slot> slot = ZKNew<Slot>();
        slot->_processor = processor;
        return archiveOf(ZKList::createWithObjects(slot));
    };
    const ZKRef<SampleProcessor> processor = ZKNew<SampleProcessor>();
    processor->setParameterValue(0.5f, 2);
    ZKAudioProcessor* missing = archiveInSlot(processor, false);
    ASSERT_TRUE(missing);
    EXPECT_EQ(missing->getName()->getUTF8String(), "Sample Synthesizer");
    // Equal bytes mean that saving again while the plug-in is missing loses neither its identifier
    // nor its parameters.
    EXPECT_EQ(archiveSlot(missing), archiveSlot(processor));
}

TEST_F(ZKAudioProcessorArchivesTest, ReadsPlugInsWhoseParametersStoodAlone) {
    const ZKRef<PlugIn> plugIn = ZKNew<PlugIn>();
    ZKAudioPlugInDescription::setKnownPlugIns(ZKList::createWithObjects(plugIn));
    // Strings of version 2, as they came with the older form: a list, the identifier, the slot.
    const char* archive = "i1 i3 i1 i3 *ZKList i2 i2 *ZKString i3 i1 *Slot i3 i1 i2 i3 "
                          "cN cN i1 i3 i1 b53616D706C652053796E74686573697A657200 cN "
                          "i2 i2 f1 f0.25 i7";
    // The slot's record is the last line of the text: 2 for the identifier's object, 2 for the
    // count of parameters, the values 1 and 0.25, then the 7.
    ZKList* slots = decode<ZKList>(items(archive));
    ASSERT_TRUE(slots);
    ZKAudioProcessor* processor = slots->getFirstObject<Slot>()->_processor;
    ASSERT_TRUE(processor);
    EXPECT_EQ(processor->getParameterValue(1), 0.25f);

    // With no plug-in known, the old values must still be kept, in a state that a real processor
    // can take over later.
    ZKAudioPlugInDescription::setKnownPlugIns(nullptr);
    slots = decode<ZKList>(items(archive));
    ASSERT_TRUE(slots);
    const ZKRef<SampleProcessor> found = ZKNew<SampleProcessor>(); // on another machine
    found->setParameterState(slots->getFirstObject<Slot>()->_processor->getParameterState());
    EXPECT_EQ(found->getParameterValue(1), 0.25f);
}

TEST_F(ZKAudioProcessorArchivesTest, RefusesToWriteAPlugInByItself) {
    const ZKRef<SampleProcessor> processor = ZKNew<SampleProcessor>();
    // A processor with a plug-in description has to be written through encodePlugInProcessor, as
    // Slot does.
    processor->setPlugInDescription(ZKNew<PlugIn>());
    EXPECT_THROW(archiveOf(processor), ZKException*);
}

} // namespace
