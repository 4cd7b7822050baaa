#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInTestProgress.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKAudio/libraries/TestLibrary.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

#include <filesystem>

using namespace testing;

namespace {

using Description = ZKAudioPlugInDescription;
using Binary = ZKAudioPlugInBinary;

/// Writes down what the user is told, and cancels in the test of one library.
class Watcher : public ZKAudioPlugInTestProgress {
public:
    Watcher() { install(this); }
    ~Watcher() override { install(nullptr); }

    void begin(bool) override { ++openCount; }
    void setMessage(ZKString* message) override { messages.push_back(textOf(message)); }
    void setProgress(float progress) override { lastProgress = progress; }
    bool isCancelled() override {
        return !messages.empty() && messages.back().find(cancelledTitle) != std::string::npos;
    }
    void end() override { --openCount; }

    std::vector<std::string> messages;
    std::string cancelledTitle = "no library";
    int openCount = 0;
    float lastProgress = -1;
};

/// A folder of effects, and preferences of its own.
class ZKAudioPlugInSearchTest : public Test {
protected:
    ZKAudioPlugInSearchTest() {
        setenv("ORVO_SETTINGS_FOLDER", (folder / "settings").c_str(), 1);
        setPreference("ZKAudioKnownPlugIns2", nullptr);
        ZKAudioVSTPlugIn::setVSTPlugInFolder(ZKString::createWithUTF8String(folder / "effects"));
        std::filesystem::create_directories(folder / "effects");
        Description::setKindEnabled(Binary::VST, true);
    }
    ~ZKAudioPlugInSearchTest() override {
        setPreference("ZKAudioKnownPlugIns2", nullptr);
        setPreference("ZKAudioVSTPlugInsEnabled", nullptr);
        ZKAudioVSTPlugIn::setVSTPlugInFolder(nullptr);
        Description::setKnownPlugIns(nullptr);
        unsetenv("ORVO_SETTINGS_FOLDER");
    }

    static void setPreference(const char* key, ZKObject* value) {
        ZKPreferences::setRegistryPath("HKEY_CURRENT_USER\\Software\\PlugInSearchTest"_zk);
        ZKPreferences::getDefaultPreferences()->setObjectForKey(value, ZKString::createWithCString(key));
    }

    std::string install(const std::string& library, const std::string& name = {}) {
        const std::filesystem::path path = folder / ("effects/" + (name.empty() ? library + ".so" : name));
        std::filesystem::create_directories(path.parent_path());
        std::filesystem::copy_file(findTestLibrary(library), path);
        return path;
    }

    static std::string describe(Description* plugIn) {
        constexpr const char* states[] = {"untested", "missing", "failed", "valid"};
        return textOf(plugIn->getTitle()) + " " + states[plugIn->getValidationState()] +
               (plugIn->isEnabled() ? " on" : " off");
    }

    static std::vector<std::string> describeKnown() {
        std::vector<std::string> texts;
        for (Description* plugIn : ZKEach<Description>(Description::getKnownPlugIns()))
            texts.push_back(describe(plugIn));
        return texts;
    }

    static Description* find(const char* title) {
        for (Description* plugIn : ZKEach<Description>(Description::getKnownPlugIns()))
            if (plugIn->getTitle()->isEqualToCString(title))
                return plugIn;
        return nullptr;
    }

    ZKPoolScope pool;
    TestFolder folder;
    Watcher watcher;
};

TEST_F(ZKAudioPlugInSearchTest, FindsLibrariesWithEffectsInAllFolders) {
    install("Gain");
    install("Crashing", "more/Deep/Crash.so");
    install("NoEffect"); // would end this process if it were loaded
    install("Gain", "Sonoptic Gain.so");
    install("Gain", "Gain.txt");
    folder.write("effects/Text.so", "This is no library.");
    std::string cut = folder.read("effects/Gain.so");
    folder.write("effects/Cut.so", cut.substr(0, cut.size() / 2));
    std::filesystem::create_directory_symlink("..", folder / "effects/more/back");

    std::vector<std::string> found;
    for (Binary* binary : ZKEach<Binary>(ZKAudioVSTPlugIn::findPlugInBinaries(
             ZKFilePath::createWithPosixPath(ZKAudioVSTPlugIn::getVSTPlugInFolder()))))
        found.push_back(textOf(binary->getTitle()));
    EXPECT_THAT(found, UnorderedElementsAre("Gain", "Crash"));
}

TEST_F(ZKAudioPlugInSearchTest, KnowsWhatTheLibrariesHold) {
    install("Gain");
    install("SeveralShell");
    install("EmptyHanded");
    Description::rescanPlugIns();
    EXPECT_THAT(describeKnown(), ElementsAre("EmptyHanded failed off", "Half-Gain valid on", "Organ valid on",
                                             "Piano valid on", "Reverb valid on"));
    EXPECT_THAT(watcher.messages,
                UnorderedElementsAre(HasSubstr(" (1 of 3)"), HasSubstr(" (2 of 3)"), HasSubstr(" (3 of 3)")));
    EXPECT_EQ(watcher.openCount, 0);
    EXPECT_EQ(watcher.lastProgress > 0.5f, true);

    Description* gain = find("Half-Gain");
    EXPECT_EQ(textOf(gain->getIdentifier()), "Half Gain 1234abcd");
    EXPECT_EQ(textOf(gain->getManufacturer()), "Sample Makers");
    EXPECT_EQ(textOf(gain->getTestLog()), "Gain is open.\nGain is closed.\n");
    EXPECT_TRUE(gain->supportsChannelFormats(ZKAudioStereo, ZKAudioStereo));
    EXPECT_FALSE(gain->supportsChannelFormats(ZKAudioMono, ZKAudioMono));
    EXPECT_TRUE(gain->createProcessor());
    Description* piano = find("Piano");
    EXPECT_EQ(textOf(piano->getIdentifier()), "Piano-000000b2");
    EXPECT_EQ(piano->getType(), Description::Instrument);
    EXPECT_TRUE(piano->createProcessor());
    EXPECT_THAT(textOf(find("EmptyHanded")->getTestLog()), HasSubstr("no effect"));
}

TEST_F(ZKAudioPlugInSearchTest, SurvivesLibrariesThatCrash) {
    install("Crashing");
    install("CrashingAtEnd");
    Description::rescanPlugIns();
    EXPECT_THAT(describeKnown(), ElementsAre("Crashing failed off", "CrashingAtEnd untested off", "Reverb valid on"));
    EXPECT_THAT(textOf(find("Crashing")->getTestLog()), HasSubstr("Out of order!"));
}

TEST_F(ZKAudioPlugInSearchTest, StopsWhenTheUserHasHadEnough) {
    install("Hanging");
    install("Gain");
    watcher.cancelledTitle = ": ";
    Description::rescanPlugIns();
    EXPECT_THAT(describeKnown(), ElementsAre("Gain failed off", "Hanging failed off", "Reverb valid on"));
    EXPECT_EQ(watcher.messages.size(), 1U); // nothing is begun after it
    EXPECT_EQ(watcher.openCount, 0);

    watcher.cancelledTitle = "no library";
    Description::retestPlugInBinaries(
        ZKList::createWithObjects(find("Gain")->getBinary(), find("Gain")->getBinary(), find("Reverb")->getBinary()));
    EXPECT_THAT(describeKnown(), ElementsAre("Half-Gain valid on", "Hanging failed off", "Reverb valid on"));
    EXPECT_THAT(watcher.messages.back(), HasSubstr("(1 of 1)"));

    watcher.cancelledTitle = "Hanging";
    Description::retestPlugInBinaries(ZKList::createWithObjects(find("Hanging")->getBinary()));
    EXPECT_EQ(describe(find("Hanging")), "Hanging failed off");
}

TEST_F(ZKAudioPlugInSearchTest, TestsOnlyWhatIsNewOrHasChanged) {
    const std::string gain = install("Gain");
    const std::string shell = install("SeveralShell");
    Description::rescanPlugIns();
    find("Half-Gain")->setIsEnabled(false);
    Description::storeKnownPlugIns();

    const auto rescan = [&] {
        watcher.messages.clear();
        Description::rescanPlugIns();
        return watcher.messages.size();
    };
    EXPECT_EQ(rescan(), 0U);
    EXPECT_EQ(describe(find("Half-Gain")), "Half-Gain valid off");

    std::filesystem::last_write_time(gain, std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    std::filesystem::rename(shell, folder / "away");
    EXPECT_EQ(rescan(), 1U);
    EXPECT_THAT(describeKnown(),
                ElementsAre("Half-Gain valid on", "Organ missing off", "Piano missing off", "Reverb valid on"));

    std::filesystem::rename(folder / "away", shell);
    EXPECT_EQ(rescan(), 1U);
    EXPECT_EQ(describe(find("Organ")), "Organ valid on");

    Description::setKindEnabled(Binary::VST, false);
    EXPECT_EQ(rescan(), 0U);
    EXPECT_THAT(describeKnown(), ElementsAre("Reverb valid on"));
}

TEST_F(ZKAudioPlugInSearchTest, LeavesSongsTheirEffectsWhereOtherFoldersHaveLibrariesOfTheSameName) {
    ZKAudioVSTPlugIn::setVSTPlugInFolder(nullptr);
    setenv("VST_PATH", (folder / "own" + ":" + (folder / "effects")).c_str(), 1);
    install("Gain");
    Description::rescanPlugIns();
    find("Half-Gain")->setIsEnabled(false);
    Description::storeKnownPlugIns();
    install("SeveralShell", "../own/Gain.so");
    install("SeveralShell", "../own/Shell.so"); // in a folder that is new
    Description::rescanPlugIns();
    EXPECT_THAT(describeKnown(),
                ElementsAre("Half-Gain valid off", "Organ valid on", "Piano valid on", "Reverb valid on"));
}

TEST_F(ZKAudioPlugInSearchTest, TakesTheLibrariesThatTheApplicationBrings) {
    const std::string gain = install("Gain");
    Description::setAdditionalPlugInBinaries(ZKList::createWithObjects(Binary::createWithKindIdentifierTitleAndVersion(
        Binary::VST, ZKString::createWithUTF8String(gain), "Ours"_zk, "1"_zk)));
    Description::rescanPlugIns();
    Description::setAdditionalPlugInBinaries(nullptr);
    EXPECT_EQ(textOf(find("Half-Gain")->getBinary()->getTitle()), "Ours");
    EXPECT_THAT(watcher.messages, IsEmpty()); // tested without a word
}

TEST_F(ZKAudioPlugInSearchTest, LooksWhereTheUserOrTheMachineSays) {
    const auto getFolders = [] {
        ZKAudioVSTPlugIn::setVSTPlugInFolder(nullptr);
        std::vector<std::string> folders;
        for (ZKFilePath* folder : ZKEach<ZKFilePath>(ZKAudioVSTPlugIn::getVSTPlugInFolders()))
            folders.push_back(textOf(folder->getPosixPath()));
        EXPECT_EQ(folders.front(), textOf(ZKAudioVSTPlugIn::getVSTPlugInFolder()));
        return folders;
    };
    EXPECT_THAT(getFolders(), ElementsAre(EndsWith("/tests/Vstplugins")));
    setenv("VST_PATH", "/effects/of/nobody:/usr/lib:/usr/bin", 1);
    EXPECT_THAT(getFolders(), ElementsAre("/usr/lib", "/usr/bin"));
    unsetenv("VST_PATH");
    setenv("HOME", folder.path().c_str(), 1);
    std::filesystem::create_directory(folder / ".lxvst");
    EXPECT_THAT(getFolders(), Contains(folder / ".lxvst"));
    platform::changeSettings(platform::SettingsRoot::localMachine, {"SOFTWARE", "VST"}, [](platform::SettingsKey& key) {
        key.values["VSTPluginsPath"] = {platform::SettingsValue::Type::text, "/machine/effects"};
        return true;
    });
    EXPECT_THAT(getFolders(), ElementsAre("/machine/effects"));
    setPreference("ZKAudioVSTPlugInFolderName", "/my/effects"_zk);
    EXPECT_THAT(getFolders(), ElementsAre("/my/effects"));
    setPreference("ZKAudioVSTPlugInFolderName", nullptr);
}

} // namespace
