/*
 * Checks how libraries enter the catalogue, how they are followed when files move, and how the
 * list survives in the preferences. The identifier in a library's Info.plist ties things together:
 * the catalogue entry is matched by it, the vendor is derived from it, and the wave pool finds the
 * open archive by it. An entry and its archive can part ways, as the entry may take a new path
 * while the archive stays with its file. Child processes play the part of separate program starts.
 */
#include "Common/Application/SoundLibrary/SXSoundbank.h"

#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "tests/Common/Application/SoundLibrary/SampleLibrary.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/HangingFolder.h"
#include "tests/Platform/LostFile.h"

#include <gmock/gmock.h>

#include <cstdlib>

using namespace testing;

namespace {

class SXSoundbankTest : public Test {
protected:
    // Gives the test a preferences file of its own, so that what it stores stays in its folder.
    SXSoundbankTest() { ZKPreferences::setPreferencesFilePath(pathOf(folder / "Preferences.plist")); }
    // Catalogue, locale and LC_ALL belong to the whole process and would otherwise carry over into
    // the next test.
    ~SXSoundbankTest() override {
        SXSoundbank::getSoundbanks()->removeAllObjects();
        ZKLocale::setCurrentLocale(nullptr);
        unsetenv("LC_ALL");
    }

    // Joins title, vendor and status, as in "Cello / Unknown / OK", so that one comparison covers
    // all three. A null soundbank gives "(none)".
    static std::string describe(SXSoundbank* soundbank) {
        return soundbank ? textOf(soundbank->getTitle()) + " / " + textOf(soundbank->getVendorTitle()) + " / " +
                               textOf(soundbank->getStatusDescription())
                         : "(none)";
    }
    static std::vector<std::string> describeCatalogue() {
        std::vector<std::string> descriptions;
        for (SXSoundbank* soundbank : ZKEach<SXSoundbank>(SXSoundbank::getSoundbanks()))
            descriptions.push_back(describe(soundbank));
        return descriptions;
    }

    TestFolder folder;
    // Declared after the folder and therefore destroyed before it, so pooled objects are let go
    // while their files still exist.
    ZKPoolScope pool;
};

TEST_F(SXSoundbankTest, SpeaksTheUsersLanguageWhereTheLibraryDoes) {
    setenv("LC_ALL", "de_DE", 1);
    SXSoundbank* soundbank = SXSoundbank::addSoundbankWithFilePath(writeLibrary(
        folder / "Cello.sbl",
        {{"/Info.plist",
          R"({ identifier = "org.cello"; title = "Cello"; credits = { player = "Ann"; year = "2010"; }; })"},
         {"/German.lproj/Info.plist", R"({ title = "Violoncello"; credits = { year = "Zweitausendzehn"; }; })"},
         {"/French.lproj/Info.plist", R"({ title = "Violoncelle"; })"}}));
    ASSERT_TRUE(soundbank);
    EXPECT_EQ(describe(soundbank), "Violoncello / Unknown / OK");
    const auto getCredit = [&](const char* key) {
        return textOf(ZKCast<ZKString>(soundbank->getValueForKeyPath(ZKString::createWithCString(key))));
    };
    // Nested dictionaries are merged key by key. The German credits have just a year, so the
    // player still comes from the general Info.plist, while the year is replaced.
    EXPECT_EQ(getCredit("infoDictionary.credits.player"), "Ann");
    EXPECT_EQ(getCredit("infoDictionary.credits.year"), "Zweitausendzehn");

    EXPECT_TRUE(std::filesystem::remove(folder / "Cello.sbl")); // by another program
    // The title is still known from the earlier reading, but the status follows the disk.
    EXPECT_EQ(describe(soundbank), "Violoncello / Unknown / not found");
}

TEST_F(SXSoundbankTest, KnowsTheMakerByTheIdentifier) {
    // A null page means that the vendor has none. In the first row the page's id is "cello",
    // without the words around it in the identifier. In the second, & and = become %26 and %3D, so
    // that they stay part of the id and do not begin another parameter.
    const struct {
        const char* identifier;
        const char* vendor;
        const char* page;
    } libraries[] = {
        {"com.tarvinox.strings.cello.demo", "Tarvinox Software", "https://tarvinox.example/cms/index.php?id=cello&L=1"},
        {"com.tarvinox.cello&L=9", "Tarvinox Software", "https://tarvinox.example/cms/index.php?id=cello%26L%3D9&L=1"},
        {"com.kestrelhorn.flute", "Kestrelhorn", nullptr},
        {"org.somebody.drums", "Unknown", nullptr},
    };
    ZKLocale::setCurrentLocale(ZKNew<ZKLocale>()->initWithNameAndDictionary("German"_zk, ZKNew<ZKDictionary>()));
    for (const auto& [identifier, vendor, page] : libraries) {
        SXSoundbank* soundbank =
            SXSoundbank::addSoundbankWithFilePath(writeLibrary(folder / identifier, identifier, "Sounds"));
        ASSERT_TRUE(soundbank) << identifier;
        EXPECT_EQ(textOf(soundbank->getVendorTitle()), vendor);
        ZKURL* url = soundbank->getProductWebSiteURL();
        // A null URL reads as "(none)", so a library without a page must return no URL at all, not
        // an empty one.
        EXPECT_EQ(textOf(url ? url->getString() : nullptr), page ? page : "(none)");
    }
}

TEST_F(SXSoundbankTest, TakesNothingButLibraries) {
    dataOf("sounds")->writeToFile(pathOf(folder / "Text.sbl"));
    // In order: no path, no file, a file that is no archive, an archive without Info.plist, one
    // without an identifier, and one whose identifier is a dictionary instead of a string.
    ZKFilePath* others[] = {
        nullptr,
        pathOf(folder / "Missing.sbl"),
        pathOf(folder / "Text.sbl"),
        writeLibrary(folder / "Silent.sbl", {{"/Readme.txt", "Nothing"}}),
        writeLibrary(folder / "Nameless.sbl", {{"/Info.plist", R"({ title = "Cello"; })"}}),
        writeLibrary(folder / "Wrong.sbl", {{"/Info.plist", R"({ identifier = { title = "Cello"; }; })"}}),
    };
    // Added before the others are tried, so that a lookup which wrongly fell back on an existing
    // entry would be noticed.
    SXSoundbank* cello =
        SXSoundbank::addSoundbankWithFilePath(writeLibrary(folder / "Cello.sbl", "org.cello", "Cello"));
    for (ZKFilePath* path : others) {
        EXPECT_FALSE(SXSoundbank::addSoundbankWithFilePath(path)) << textOf(path);
        EXPECT_FALSE(SXSoundbank::getSoundbankForFilePath(path)) << textOf(path);
    }
    // Silent.sbl exists but has no identifier, so the entry must keep its former path.
    cello->setFilePathAndRegister(pathOf(folder / "Silent.sbl"));
    EXPECT_EQ(textOf(cello->getFilePath()), folder / "Cello.sbl");
    EXPECT_THAT(describeCatalogue(), ElementsAre("Cello / Unknown / OK"));
}

TEST_F(SXSoundbankTest, IsNotWaitedForWhileItsDiskDoesNotAnswer) {
    std::filesystem::create_directory(folder / "Server");
    SXSoundbank* soundbank =
        SXSoundbank::addSoundbankWithFilePath(writeLibrary(folder / "Server/Cello.sbl", "org.cello", "Cello"));
    Child child([&] {
        hangFolderWithItsFiles(folder / "Server");
        // The file exists, but its disk gives no answer. The call has to return all the same and
        // leave the library as "not found".
        soundbank->registerArchive(); // as at the next start
        return describe(soundbank) == "Cello / Unknown / not found";
    });
    EXPECT_TRUE(child.succeeds());
}

TEST_F(SXSoundbankTest, FollowsALibraryToAnotherPlace) {
    SXSoundbank* soundbank =
        SXSoundbank::addSoundbankWithFilePath(writeLibrary(folder / "Cello.sbl", "org.cello", "Cello"));
    ZKFilePath* newPlace = writeLibrary(folder / "Cello 2.sbl", "org.cello", "Cello II");
    // The path is new, but the identifier in the file leads to the present entry. Adding it then
    // changes that entry's path and title, even though the first file still exists.
    EXPECT_EQ(SXSoundbank::getSoundbankForFilePath(newPlace), soundbank);
    EXPECT_EQ(SXSoundbank::addSoundbankWithFilePath(newPlace), soundbank);
    EXPECT_THAT(describeCatalogue(), ElementsAre("Cello II / Unknown / OK"));
    EXPECT_EQ(textOf(soundbank->getFilePath()), textOf(newPlace));
}

TEST_F(SXSoundbankTest, GoesOnFromAnotherPlaceOnlyWhenItIsGoneFromTheFormerOne) {
    const auto write = [&](const std::string& name, const std::string& sound) {
        return writeLibrary(folder / name, {{"/Info.plist", R"({ identifier = "org.cello"; })"}, {"/Soft", sound}});
    };
    SXSoundbank* cello = SXSoundbank::addSoundbankWithFilePath(write("Cello.sbl", "soft"));
    const ZKRef<ZKFileArchive> archive = SXSourceWavePool::getSharedPool()->findRelocatedArchive("org.cello"_zk);
    ASSERT_TRUE(archive);
    // Taken from the archive once and used for the reads that follow, so the same path object must
    // lead to the sound wherever the archive goes.
    ZKFilePath* sound = archive->getFilePathForPosixPath("/Soft"_zk);
    const auto read = [&] { return bytesOf(ZKData::createWithContentsOfFile(sound)); };
    // Offers the entry another file and returns the name of the file that the archive uses
    // afterwards, which need not be the one offered.
    const auto choose = [&](const char* name) {
        cello->setFilePathAndRegister(pathOf(folder / name));
        return std::filesystem::path(textOf(archive->getFilePath())).filename().string();
    };
    write("Copy.sbl", "copied");
    // Cello.sbl is still in place, so the archive stays with it and reads "soft", not "copied".
    EXPECT_EQ(choose("Copy.sbl"), "Cello.sbl");
    EXPECT_EQ(read(), "soft");

    const LostFile lost(folder / "Cello.sbl");
    // A library with another identifier does not count as the former one, even at the same path,
    // so the archive is free to move on to Copy.sbl.
    writeLibrary(folder / "Cello.sbl", "org.flute", "Flute"); // which has its name now
    EXPECT_EQ(choose("Copy.sbl"), "Copy.sbl");
    EXPECT_EQ(read(), "copied");

    std::filesystem::rename(folder / "Copy.sbl", folder / "Renamed.sbl");
    EXPECT_EQ(choose("Renamed.sbl"), "Renamed.sbl");
    write("New.sbl", "a newer version");
    // Puts new content into Renamed.sbl without choosing a path again, so the archive has to
    // notice the change by itself at the next read.
    std::filesystem::copy_file(folder / "New.sbl", folder / "Renamed.sbl",
                               std::filesystem::copy_options::overwrite_existing);
    EXPECT_EQ(read(), "a newer version");
}

TEST_F(SXSoundbankTest, PlaysOnWhenAnotherLibraryTakesItsName) {
    const auto write = [&](const std::string& name, const std::string& id, const std::string& sound) {
        return writeLibrary(folder / name, {{"/Info.plist", "{ identifier = \"" + id + "\"; }"}, {"/Soft", sound}});
    };
    SXSoundbank::addSoundbankWithFilePath(write("Cello.sbl", "org.cello", "cello"));
    const ZKRef<ZKFileArchive> archive = SXSourceWavePool::getSharedPool()->findRelocatedArchive("org.cello"_zk);
    ZKFilePath* sound = archive->getFilePathForPosixPath("/Soft"_zk);
    // This read comes before the exchange, so the archive has already used the file when its name
    // passes to another.
    EXPECT_EQ(bytesOf(ZKData::createWithContentsOfFile(sound)), "cello");
    write("Flute.sbl", "org.flute", "flute");
    // Replaces Cello.sbl by the flute library in one step. The sound must still read "cello": on
    // POSIX systems a replaced file lives on for as long as it is held open.
    std::filesystem::rename(folder / "Flute.sbl", folder / "Cello.sbl");
    EXPECT_EQ(bytesOf(ZKData::createWithContentsOfFile(sound)), "cello");
}

TEST_F(SXSoundbankTest, ComesBackAtTheNextStartWithItsSounds) {
    // Runs the function in a process of its own, which begins with what this one has in memory.
    // Expectations that fail in the child are not recorded here, so HasFailure turns them into the
    // child's result.
    const auto start = [](const std::function<void()>& use) {
        Child program([&] {
            use();
            return !HasFailure();
        });
        EXPECT_TRUE(program.succeeds());
    };
    start([&] {
        SXSoundbank::addSoundbankWithFilePath(writeLibrary(folder / "Cello.sbl", "com.tarvinox.cello", "Cello"));
        SXSoundbank::addSoundbankWithFilePath(writeLibrary(folder / "Flute.vaspen", "com.kestrelhorn.flute", "Flute"));
        SXSoundbank::addSoundbankWithFilePath(writeLibrary(folder / "Harp.sbl", "org.harp", "Harp"));
        // The first call has three new libraries to store and returns true. Nothing changes before
        // the second, which returns false.
        EXPECT_TRUE(SXSoundbank::storeChangedSoundbanks());
        EXPECT_FALSE(SXSoundbank::storeChangedSoundbanks());
        // What is stored so far would end with this process; saving writes the file from which the
        // next start reads.
        EXPECT_TRUE(ZKPreferences::getDefaultPreferences()->save());
    });
    // Between the two starts Flute disappears, Organ appears without being added, and Harp's path
    // passes to a library with a different identifier.
    pathOf(folder / "Flute.vaspen")->deleteFile();
    writeLibrary(folder / "Organ.sbl", "org.organ", "Organ");
    pathOf(folder / "Harp.sbl")->deleteFile();
    writeLibrary(folder / "Harp.sbl", "org.other", "Another one, which has got that name");

    start([&] {
        SXSourceWavePool* sounds = SXSourceWavePool::getSharedPool();
        EXPECT_FALSE(sounds->findRelocatedArchive("com.tarvinox.cello"_zk));
        SXSoundbank::loadSoundbanks();
        // Flute keeps its title and vendor without its file, so both can be told from what was
        // stored. Harp is still listed under its old title with the status OK, yet the pool has no
        // archive for org.harp, because the file there is now org.other.
        EXPECT_THAT(describeCatalogue(), ElementsAre("Cello / Tarvinox Software / OK",
                                                     "Flute / Kestrelhorn / not found", "Harp / Unknown / OK"));
        EXPECT_TRUE(sounds->findRelocatedArchive("com.tarvinox.cello"_zk));
        EXPECT_FALSE(sounds->findRelocatedArchive("org.harp"_zk));

        // Unreadable data must leave an empty catalogue, not the entries loaded before.
        ZKPreferences::getDefaultPreferences()->setObjectForKey(dataOf("<damaged"), "SXSoundbankPreferences"_zk);
        SXSoundbank::loadSoundbanks();
        EXPECT_THAT(describeCatalogue(), IsEmpty());
    });
}

TEST_F(SXSoundbankTest, KeepsTheLibrariesThatAnotherProgramHasStored) {
    const auto add = [&](const std::string& name) {
        return SXSoundbank::addSoundbankWithFilePath(writeLibrary(folder / (name + ".sbl"), "org." + name, name));
    };
    SXSoundbank* cello = add("Cello");
    const ZKRef<SXSoundbank> flute = add("Flute");
    SXSoundbank::storeSoundbanks();
    // Cello and Flute are stored, but memory now has Cello alone. Adding Organ brings Flute back
    // ahead of it, so the stored list is taken in before a new entry is appended.
    SXSoundbank::getSoundbanks()->removeObject(flute); // it was the other one's
    add("Organ");
    EXPECT_THAT(describeCatalogue(),
                ElementsAre("Cello / Unknown / OK", "Flute / Unknown / OK", "Organ / Unknown / OK"));

    SXSoundbank::storeSoundbanks();
    // Organ leaves memory but stays stored. Removing Cello also takes in the stored list, which
    // restores Organ, yet Cello itself must not return from there.
    SXSoundbank::getSoundbanks()->removeLastObject();
    SXSoundbank::removeSoundbanks(ZKList::createWithObjects(cello));
    EXPECT_THAT(describeCatalogue(), ElementsAre("Flute / Unknown / OK", "Organ / Unknown / OK"));
}

} // namespace
