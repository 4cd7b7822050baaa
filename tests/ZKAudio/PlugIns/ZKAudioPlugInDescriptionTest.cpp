#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"

#include "ZKAudio/Processing/ZKAudioProcessor.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

using Description = ZKAudioPlugInDescription;

class ZKAudioPlugInDescriptionTest : public Test {
protected:
    ~ZKAudioPlugInDescriptionTest() override { Description::setKnownPlugIns(nullptr); }

    static ZKRef<Description> newReverb(ZKString* identifier = "Plain Reverb"_zk) {
        ZKRef<Description> reverb = ZKNew<Description>();
        reverb->setBinary(ZKAudioPlugInBinary::createWithKindIdentifierTitleAndVersion(
            ZKAudioPlugInBinary::Internal, "ZKSimpleReverb"_zk, "Reverb"_zk, nullptr));
        reverb->setKind(ZKAudioPlugInBinary::Internal);
        reverb->setIdentifier(identifier);
        reverb->setTitle("Reverb"_zk);
        reverb->setValidationState(Description::Valid);
        reverb->addSupportedChannelFormat(1, 2);
        return reverb;
    }

    ZKPoolScope pool;
};

TEST_F(ZKAudioPlugInDescriptionTest, MakesProcessorsOfWhatWorks) {
    const ZKRef<Description> reverb = newReverb();
    const std::pair<int32_t, bool> states[] = {{Description::Untested, true},
                                               {Description::Missing, false},
                                               {Description::Failed, false},
                                               {Description::Valid, true}};
    for (const auto& [state, works] : states) {
        reverb->setValidationState(state);
        ZKAudioProcessor* processor = reverb->createProcessor();
        ASSERT_EQ(processor != nullptr, works) << state;
        if (works) {
            EXPECT_TRUE(processor->isKindOfClassWithName("ZKSimpleReverb"_zk));
            EXPECT_EQ(processor->getPlugInDescription(), reverb);
        }
    }
    for (const char* className : {"ZKString", "NoClassAtAll"}) {
        reverb->setBinary(ZKAudioPlugInBinary::createWithKindIdentifierTitleAndVersion(
            ZKAudioPlugInBinary::Internal, ZKString::createWithUTF8String(className), nullptr, nullptr));
        EXPECT_EQ(reverb->createProcessor(), nullptr) << className;
    }
}

TEST_F(ZKAudioPlugInDescriptionTest, IsTheSameInArchives) {
    const ZKRef<Description> reverb = newReverb();
    reverb->setIsEnabled(true);
    const ZKRef<ZKCoder> archivers[] = {ZKNew<ZKArchiver>(), ZKNew<ZKKeyValueArchiver>()};
    const ZKRef<ZKCoder> unarchivers[] = {ZKNew<ZKUnarchiver>(), ZKNew<ZKKeyValueUnarchiver>()};
    for (size_t form = 0; form < 2; ++form) {
        SCOPED_TRACE(form);
        auto* copy =
            ZKCast<Description>(unarchivers[form]->getRootObjectForData(archivers[form]->getDataForRootObject(reverb)));
        ASSERT_TRUE(copy);
        EXPECT_TRUE(copy->isEqual(reverb));
        EXPECT_EQ(textOf(copy->getObjectDescription()), "Internal Effect: Reverb ()");
        EXPECT_TRUE(copy->supportsChannelFormats(1, 2));
        EXPECT_FALSE(copy->supportsChannelFormats(2, 2));
        EXPECT_TRUE(copy->isEnabled());
        EXPECT_TRUE(copy->createProcessor());
    }
    reverb->setBinary(nullptr);
    EXPECT_THROW(ZKNew<ZKArchiver>()->getDataForRootObject(reverb), ZKException*);
}

TEST_F(ZKAudioPlugInDescriptionTest, IsFoundByItsIdentifier) {
    const ZKRef<Description> missing = newReverb();
    missing->setValidationState(Description::Missing);
    const ZKRef<Description> valid = newReverb();
    const ZKRef<Description> failed = newReverb();
    failed->setValidationState(Description::Failed);
    const auto find = [](ZKList* known) {
        Description::setKnownPlugIns(known);
        return Description::getKnownPlugInWithIdentifier("Plain Reverb"_zk);
    };
    EXPECT_EQ(find(ZKList::createWithObjects(missing, valid, failed)), valid);
    EXPECT_EQ(find(ZKList::createWithObjects(missing, failed)), failed);
    EXPECT_EQ(find(ZKList::createWithObjects(newReverb("Other"_zk))), nullptr);
    EXPECT_FALSE(newReverb(nullptr)->isEqual(newReverb(nullptr)));
}

TEST_F(ZKAudioPlugInDescriptionTest, KnowsOurOwnEffects) {
    Description::setKnownPlugIns(nullptr);
    Description* reverb = Description::getKnownPlugInWithIdentifier("Tarvinox Reverb"_zk);
    ASSERT_TRUE(reverb);
    EXPECT_TRUE(reverb->createProcessor());
    EXPECT_TRUE(
        Description::getEffectMenuDictionary()->getValueForKeyPath("Internal.Tarvinox Software GmbH.Reverb"_zk));
}

TEST_F(ZKAudioPlugInDescriptionTest, StandsInTheMenuUnderItsKindAndItsMaker) {
    const ZKRef<ZKList> known = ZKNew<ZKList>();
    const auto add = [&](const char* title, const char* maker, int32_t kind, bool isEnabled = true) {
        const ZKRef<Description> plugIn = newReverb(ZKString::createWithUTF8String(title));
        plugIn->setTitle(ZKString::createWithUTF8String(title));
        plugIn->setManufacturer(maker ? ZKString::createWithUTF8String(maker) : nullptr);
        plugIn->setKind(kind);
        plugIn->setIsEnabled(isEnabled);
        known->addObject(plugIn);
        return plugIn;
    };
    add("Room", nullptr, ZKAudioPlugInBinary::VST);
    add("gate", "Zoll", ZKAudioPlugInBinary::VST);
    add("Echo", "Zoll", ZKAudioPlugInBinary::VST);
    add("Chorus", "aria", ZKAudioPlugInBinary::VST);
    add("Broken", "aria", ZKAudioPlugInBinary::VST, false);
    add("Reverb", "Ours", ZKAudioPlugInBinary::Internal);
    add("Piano", "Ours", ZKAudioPlugInBinary::Internal)->setType(Description::Instrument);
    Description::setKnownPlugIns(known);

    const auto write = [](auto& self, ZKDictionary* menu) -> std::string {
        std::string text;
        for (ZKString* title : ZKEach<ZKString>(menu->getKeys())) {
            auto* submenu = menu->getObjectForKey<ZKDictionary>(title);
            text += textOf(title) + (submenu ? "(" + self(self, submenu) + ")" : "") + " ";
        }
        return text;
    };
    EXPECT_EQ(write(write, Description::getEffectMenuDictionary()),
              "VST(aria(Chorus ) Zoll(Echo gate ) Others(Room ) ) Audio Unit() Internal(Ours(Reverb ) ) ");
    EXPECT_EQ(write(write, Description::getInstrumentMenuDictionary()), "VST() Audio Unit() Internal(Ours(Piano ) ) ");
}

} // namespace
