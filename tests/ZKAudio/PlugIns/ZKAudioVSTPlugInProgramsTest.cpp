#include "SampleEffects.h"
#include "ZKAudio/PlugIns/ZKAudioVSTHostApplication.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

ZKRef<ZKAudioVSTPlugIn> newEffect(const std::string& name) {
    return ZKCast<ZKAudioVSTPlugIn>(describeEffect(name)->createProcessor());
}

std::vector<std::string> textsOf(ZKList* strings) {
    std::vector<std::string> texts;
    for (ZKString* string : ZKEach<ZKString>(strings))
        texts.push_back(textOf(string));
    return texts;
}

std::string wordOf(uint32_t word) {
    return {static_cast<char>(word >> 24), static_cast<char>(word >> 16), static_cast<char>(word >> 8),
            static_cast<char>(word)};
}

class ZKAudioVSTPlugInProgramsTest : public Test {
protected:
    std::string describe() const {
        std::string text = std::to_string(effect.program) + ":";
        for (const Effect::Program& program : effect.programs)
            text += " " + program.name + " " + std::to_string(static_cast<int>(program.parameters[0] * 100)) + "," +
                    std::to_string(static_cast<int>(program.parameters[1] * 100));
        return text;
    }
    /// Sets the bank, or the program, after a change of its bytes.
    std::string describeAfter(std::string bytes, size_t place, const std::string& change) {
        bytes.replace(place, std::string::npos, change + bytes.substr(std::min(bytes.size(), place + change.size())));
        gain->setBankData(dataOf(bytes));
        return describe();
    }

    ZKPoolScope pool;
    ZKRef<ZKAudioVSTPlugIn> gain = newEffect("Gain");
    Effect& effect = getLastEffect("Gain");
    const std::string original = describe();
};

TEST_F(ZKAudioVSTPlugInProgramsTest, HaveNames) {
    gain->setProgram(1);
    EXPECT_THAT(textsOf(gain->getProgramNames()), ElementsAre("Loud", "Left", "Unnamed"));
    EXPECT_EQ(gain->getProgram(), 1);
    gain->setProgramName("A name that is too long for programs"_zk);
    EXPECT_EQ(textOf(gain->getProgramName()), "A name that is too long");
    gain->setCachedProgramName(gain->getProgramName(), 1);
    EXPECT_THAT(textsOf(gain->getProgramNames()), ElementsAre("Loud", "A name that is too long", "Unnamed"));
}

TEST_F(ZKAudioVSTPlugInProgramsTest, HaveNamesInAllLanguages) {
    gain->setProgramName(ZKString::createWithUTF8String("Große Flöte, 大きな笛"));
    EXPECT_EQ(effect.programs[0].name, "Große Flöte, 大き") << "as much as there is room for";
    EXPECT_EQ(gain->getProgramName()->getUTF8String(), effect.programs[0].name);
    const ZKRef<ZKData> state = gain->getParameterState();
    effect.programs[0].name = "Fl\xF6te"; // code page 1252
    EXPECT_EQ(gain->getProgramName()->getUTF8String(), "Flöte");
    gain->setParameterState(state);
    EXPECT_EQ(effect.programs[0].name, "Große Flöte, 大き");
}

TEST_F(ZKAudioVSTPlugInProgramsTest, AreKeptOneByOne) {
    gain->setProgram(1);
    const std::string bytes = bytesOf(gain->getProgramData());
    EXPECT_EQ(bytes, "CcnK" + wordOf(0) + "FxCk" + wordOf(1) + "Gain" + wordOf(7) + wordOf(2) + "Left" +
                         std::string(24, 0) + wordOf(0x3F800000) + wordOf(0));
    gain->setProgram(2);
    gain->setProgramData(dataOf(bytes));
    EXPECT_EQ(describe(), "2: Loud 100,100 Left 100,0 Left 100,0");
    gain->setProgram(0);
    for (const std::string& damaged : {bytes.substr(0, bytes.size() - 1), bytes.substr(0, 10), std::string(),
                                       "XcnK" + bytes.substr(4), bytes.substr(0, 24) + wordOf(3) + bytes.substr(28)})
        gain->setProgramData(dataOf(damaged));
    EXPECT_EQ(describe(), "0: Loud 100,100 Left 100,0 Left 100,0");
    // A name without an end, and a value that is no number.
    gain->setProgramData(dataOf(bytes.substr(0, 28) + std::string(28, 'n') + wordOf(0x7FC00000) + wordOf(0)));
    EXPECT_EQ(describe(), "0: " + std::string(27, 'n') + " 100,0 Left 100,0 Left 100,0");
}

TEST_F(ZKAudioVSTPlugInProgramsTest, AreKeptTogether) {
    gain->setProgram(1);
    const std::string bytes = bytesOf(gain->getBankData());
    ASSERT_EQ(bytes.size(), 156 + 3 * 64);
    EXPECT_EQ(bytes.substr(0, 32),
              "CcnK" + wordOf(0) + "FxBk" + wordOf(1) + "Gain" + wordOf(7) + wordOf(3) + wordOf(0));
    gain->setParameterValue(0.75f, 1);
    gain->setProgram(2);
    gain->setProgramName("Other"_zk);
    const std::string changed = describe();
    EXPECT_EQ(changed, "2: Loud 100,100 Left 100,75 Other 50,25");

    constexpr size_t secondProgram = 156 + 64;
    const std::pair<size_t, std::string> damages[] = {
        {0, "XcnK"},
        {8, "FxXk"},
        {12, wordOf(2)}, // of a later version
        {16, "Vain"},    // another effect's
        {20, wordOf(8)},
        {24, wordOf(2)},
        {secondProgram + 8, "FxBk"}, // the first program alone would fit
        {secondProgram + 24, wordOf(1)},
    };
    for (const auto& [place, change] : damages)
        EXPECT_EQ(describeAfter(bytes, place, change), changed) << place;
    EXPECT_EQ(describeAfter(bytes.substr(0, bytes.size() - 1), 0, ""), changed);
    EXPECT_EQ(describeAfter(bytes.substr(0, 100), 0, ""), changed);
    EXPECT_EQ(describeAfter(bytes, 0, ""), "2: Loud 100,100 Left 100,0 Unnamed 50,25");
}

TEST_F(ZKAudioVSTPlugInProgramsTest, MayBeOneBlockOfBytes) {
    const ZKRef<ZKAudioVSTPlugIn> tone = newEffect("Tone");
    Effect& toneEffect = getLastEffect("Tone");
    tone->setProgram(1);
    const std::string bytes = bytesOf(tone->getBankData());
    EXPECT_EQ(bytes, "CcnK" + wordOf(0) + "FBCh" + wordOf(1) + "Tone" + wordOf(7) + wordOf(1) + wordOf(1) +
                         std::string(124, 0) + wordOf(5) + "set \x64");
    tone->setParameterValue(0.5f, 0);
    for (const uint32_t length : {6u, 0xFFFFFF60u, 0xFFFFFFFFu}) // more than there are
        tone->setBankData(dataOf(bytes.substr(0, 156) + wordOf(length) + bytes.substr(160)));
    EXPECT_EQ(toneEffect.getParameters()[0], 0.5f);
    tone->setBankData(dataOf(bytes));
    EXPECT_EQ(toneEffect.getParameters()[0], 1);
}

TEST_F(ZKAudioVSTPlugInProgramsTest, AreTheStateOfTheProcessor) {
    gain->setProgram(1);
    gain->setUsesProcessReplacing(true);
    const std::string state = bytesOf(gain->getParameterState());
    EXPECT_EQ(state.substr(state.size() - 4), wordOf(0x80000001));

    const ZKRef<ZKAudioVSTPlugIn> copy = newEffect("Gain");
    copy->setParameterValue(0, 0);
    copy->setParameterState(dataOf(state));
    EXPECT_EQ(copy->getProgram(), 1);
    EXPECT_TRUE(copy->usesProcessReplacing());
    EXPECT_EQ(bytesOf(copy->getParameterState()), state);

    copy->setParameterState(dataOf(state.substr(0, state.size() - 4) + wordOf(3))); // there is no such program
    EXPECT_EQ(copy->getProgram(), 1);
    EXPECT_FALSE(copy->usesProcessReplacing());
    copy->setParameterState(dataOf("abc"));
    EXPECT_EQ(copy->getProgram(), 1);
    EXPECT_THROW(copy->setParameterState(nullptr), ZKException*);
}

// Such an effect forgets what the user has set as soon as it is told which program is current.
TEST_F(ZKAudioVSTPlugInProgramsTest, KeepWhatWasSetInAnEffectThatLoadsPresets) {
    for (const char* name : {"Gain", "Tone"}) { // one tells its values, the other a block of bytes
        SCOPED_TRACE(name);
        const auto make = [&] {
            ZKRef<ZKAudioVSTPlugIn> plugIn = newEffect(name);
            getLastEffect(name).presets = getLastEffect(name).programs;
            return plugIn;
        };
        const ZKRef<ZKAudioVSTPlugIn> first = make();
        const auto expectAsSet = [](ZKAudioVSTPlugIn* plugIn) {
            EXPECT_EQ(plugIn->getProgram(), 1);
            EXPECT_EQ(plugIn->getParameterValue(0), 0.75f);
        };
        first->setProgram(1);
        first->setParameterValue(0.75f, 0);
        const ZKRef<ZKData> state = first->getParameterState();
        expectAsSet(first);
        EXPECT_GT(first->getProgramNames()->getCount(), 1);
        expectAsSet(first);
        const ZKRef<ZKAudioVSTPlugIn> opened = make();
        opened->setParameterState(state);
        expectAsSet(opened);
        opened->setParameterValue(0.5f, 0);
        opened->setBankData(first->getBankData());
        expectAsSet(opened);
    }
}

// Its settings are those that the user has made, all the same.
TEST_F(ZKAudioVSTPlugInProgramsTest, AreNotNeededToKeepWhatWasSet) {
    effect.numPrograms = 0;
    gain->setParameterValue(0.75f, 0);
    for (const bool isFile : {false, true}) {
        const ZKRef<ZKAudioVSTPlugIn> opened = newEffect("Gain");
        getLastEffect("Gain").numPrograms = 0;
        if (isFile)
            opened->setBankData(gain->getBankData());
        else
            opened->setParameterState(gain->getParameterState());
        EXPECT_EQ(opened->getParameterValue(0), 0.75f) << isFile;
        EXPECT_EQ(opened->getProgramNames()->getCount(), 0);
    }
    const ZKRef<ZKData> values = gain->ZKAudioProcessor::getParameterState(); // of an old song
    gain->setParameterValue(0.25f, 0);
    gain->setParameterState(values);
    EXPECT_EQ(gain->getParameterValue(0), 0.75f);
}

TEST_F(ZKAudioVSTPlugInProgramsTest, MayBecomeMoreByASetting) {
    const auto make = [] {
        ZKRef<ZKAudioVSTPlugIn> plugIn = newEffect("Gain");
        Effect& made = getLastEffect("Gain");
        made.numPrograms = 2;
        made.setParameter = [](AEffect* record, int32_t index, float value) {
            auto& self = *static_cast<Effect*>(record);
            if (index == 0)
                self.getParameters()[0] = value;
            else
                for (Effect::Program& program : self.programs) // it is the same for all
                    program.parameters[1] = value;
            self.numPrograms = self.getParameters()[1] > 0.5f ? 3 : 2;
        };
        made.setParameter(&made, 1, 0);
        return plugIn;
    };
    const ZKRef<ZKAudioVSTPlugIn> first = make();
    EXPECT_EQ(first->getProgramNames()->getCount(), 2);
    first->setParameterValue(1, 1);
    EXPECT_EQ(first->getProgramNames()->getCount(), 3);
    first->setProgram(2);
    first->setParameterValue(0.75f, 0);
    const ZKRef<ZKAudioVSTPlugIn> opened = make();
    opened->setParameterState(first->getParameterState());
    EXPECT_EQ(opened->getProgamCount(), 3);
    EXPECT_EQ(opened->getProgram(), 2);
    EXPECT_EQ(opened->getParameterValue(0), 0.75f);
}

// Its block may hold more than them.
TEST_F(ZKAudioVSTPlugInProgramsTest, KeepTheirValuesWhenTheEffectFailsToTellItsBlock) {
    for (const bool wasToldBefore : {false, true}) {
        SCOPED_TRACE(wasToldBefore);
        const ZKRef<ZKAudioVSTPlugIn> tone = newEffect("Tone");
        if (wasToldBefore)
            tone->getParameterState();
        const EffectFailure failure(effGetChunk);
        tone->setProgram(1);
        for (const float value : {0.25f, 0.75f}) {
            tone->setParameterValue(value, 0);
            const ZKRef<ZKData> state = tone->getParameterState();
            const ZKRef<ZKAudioVSTPlugIn> opened = newEffect("Tone");
            opened->setParameterState(state);
            EXPECT_EQ(opened->getProgram(), 1);
            EXPECT_EQ(opened->getParameterValue(0), value);
            EXPECT_EQ(std::ranges::count(getLastEffect("Tone").calls, effSetChunk), wasToldBefore ? 1 : 0);
        }
    }
}

// An earlier version has stored them one by one.
TEST_F(ZKAudioVSTPlugInProgramsTest, StayInTheSongWhenTheEffectFailsToTellItsBlock) {
    const ZKRef<ZKAudioVSTPlugIn> earlier = newEffect("Tone");
    getLastEffect("Tone").flags &= ~effFlagsProgramChunks;
    earlier->setParameterValue(0.25f, 0);
    const ZKRef<ZKAudioVSTPlugIn> tone = newEffect("Tone");
    tone->setParameterState(earlier->getParameterState());
    const EffectFailure failure(effGetChunk);
    tone->setProgram(1);
    const ZKRef<ZKAudioVSTPlugIn> opened = newEffect("Tone");
    opened->setParameterState(tone->getParameterState());
    opened->setProgram(0);
    EXPECT_EQ(opened->getParameterValue(0), 0.25f);
}

TEST_F(ZKAudioVSTPlugInProgramsTest, GetNoBlockOfAnotherEffect) {
    std::string others = bytesOf(newEffect("Tone")->getParameterState());
    others.replace(16, 4, "Vain");
    const ZKRef<ZKAudioVSTPlugIn> tone = newEffect("Tone");
    tone->setParameterState(dataOf(others));
    const EffectFailure failure(effGetChunk);
    const ZKRef<ZKAudioVSTPlugIn> opened = newEffect("Tone");
    opened->setParameterState(tone->getParameterState());
    EXPECT_EQ(std::ranges::count(getLastEffect("Tone").calls, effSetChunk), 0);
}

TEST_F(ZKAudioVSTPlugInProgramsTest, BringParametersAlong) {
    effect.setParameter = [](AEffect* record, int32_t index, float value) {
        static_cast<Effect*>(record)->getParameters()[static_cast<size_t>(index)] = value;
        if (index == 0)
            record->numParams = value > 0.5f ? 2 : 1;
    };
    gain->setParameterValue(0.75f, 1);
    const ZKRef<ZKData> program = gain->getProgramData();
    gain->setParameterValue(0, 1);
    gain->setParameterValue(0, 0);
    EXPECT_EQ(textOf(gain->getParameterCurrentValueText(1)), "") << "there is none any more";
    gain->setProgramData(program);
    EXPECT_EQ(gain->getParameterCount(), 2);
    EXPECT_EQ(gain->getParameterValue(1), 0.75f);
}

// The second of these sets the first, too, whoever moves it.
TEST_F(ZKAudioVSTPlugInProgramsTest, KeepWhatOneParameterWouldMove) {
    const auto make = [] {
        ZKRef<ZKAudioVSTPlugIn> plugIn = newEffect("Gain");
        getLastEffect("Gain").setParameter = [](AEffect* record, int32_t index, float value) {
            std::array<float, 2>& parameters = static_cast<Effect*>(record)->getParameters();
            if (index == 1 && parameters[1] != value)
                parameters[0] = 0;
            parameters[static_cast<size_t>(index)] = value;
        };
        return plugIn;
    };
    const ZKRef<ZKAudioVSTPlugIn> first = make();
    first->setParameterValue(0.5f, 1);
    first->setParameterValue(0.75f, 0);
    const ZKRef<ZKAudioVSTPlugIn> opened = make();
    opened->setParameterState(first->getParameterState());
    EXPECT_EQ(opened->getParameterValue(0), 0.75f);
    EXPECT_EQ(opened->getParameterValue(1), 0.5f);
}

TEST_F(ZKAudioVSTPlugInProgramsTest, SurviveAnUpdateOfTheEffect) {
    const ZKRef<ZKAudioVSTPlugIn> tone = newEffect("Tone");
    getLastEffect("Tone").version = 6;
    tone->setParameterValue(0.25f, 0);
    const std::string block = bytesOf(tone->getParameterState());
    const ZKRef<ZKAudioVSTPlugIn> newTone = newEffect("Tone");
    newTone->setParameterState(dataOf(block));
    EXPECT_EQ(newTone->getParameterValue(0), 0.25f);

    effect.version = 6;
    gain->setProgram(1);
    gain->setParameterValue(0.25f, 0);
    const std::string values = bytesOf(gain->getParameterState());
    effect.numParams = 1; // the maker has added a parameter and a program since
    effect.numPrograms = 2;
    const std::string fewerValues = bytesOf(gain->getParameterState());
    for (const std::string& state : {values, fewerValues}) {
        const ZKRef<ZKAudioVSTPlugIn> newGain = newEffect("Gain");
        newGain->setParameterState(dataOf(state));
        EXPECT_EQ(newGain->getProgram(), 1);
        EXPECT_EQ(newGain->getParameterValue(0), 0.25f);
        EXPECT_EQ(newGain->getParameterValue(1), 0);
    }
}

} // namespace
