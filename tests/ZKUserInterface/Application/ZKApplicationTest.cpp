/*
 * Checks how an application names itself and where it looks for resources and preferences. The
 * fixture builds small folder trees in a temporary folder, and each file contains its own name.
 * Results are compared as paths relative to that folder, with "none" for a null path. The
 * application, the resource packet, the file types and the current locale are shared by the whole
 * process, so tests that change the packet or the locale put them back.
 */
#include "tests/BuiltFiles.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"

#include <gtest/gtest.h>

namespace {

ZKFilePath* pathOf(const std::string& path) {
    return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path));
}

class ZKApplicationTest : public testing::Test {
protected:
    // The packet belongs to the class and not to the application, so it would stay for the tests
    // that follow.
    ~ZKApplicationTest() override { ZKApplication::setResourcePacket(nullptr); }

    // Creates the folders above the file first, since the names contain several levels.
    void write(const std::string& name) {
        std::filesystem::create_directories(std::filesystem::path(folder / name).parent_path());
        folder.write(name, name);
    }
    // Cuts off the temporary folder and the slash behind it. The path has to lie in that folder,
    // or the cut would hit the wrong place.
    std::string relative(ZKFilePath* path) {
        return path ? path->getPosixPath()->getUTF8String().substr(folder.path().size() + 1) : "none";
    }

    ZKPoolScope pool;
    TestFolder folder;
    ZKRef<SampleProduct> application = ZKNew<SampleProduct>(folder.path());
};

TEST_F(ZKApplicationTest, NamesItselfWithOrWithoutInformation) {
    EXPECT_EQ(ZKApplication::getApplication(), application);
    EXPECT_TRUE(application->getTitle()->isEqual("Application"_zk));
    EXPECT_TRUE(application->getVersionString()->isEqual("1"_zk));
    // Information that is given wins over the built-in values: the version changes from 1 to 2.1.
    application->info = ZKDictionary::createWithObjectsAndKeys(""_zk, "ZKTitleInfo"_zk, "2.1"_zk, "ZKVersionInfo"_zk);
    EXPECT_TRUE(application->getTitle()->isEqual("Application"_zk));
    EXPECT_TRUE(application->getVersionString()->isEqual("2.1"_zk));
    // This is the last reference, and with it the application has to take itself out of
    // getApplication().
    application = nullptr;
    EXPECT_FALSE(ZKApplication::getApplication());
}

TEST_F(ZKApplicationTest, FindsResourcesInTheUsersLanguageFirst) {
    for (const char* name :
         {"Resources/Foo.txt", "Resources/Bar.txt", "Resources/German.lproj/Foo.txt", "Resources/English.lproj/Foo.txt",
          "Resources/English.lproj/Bar.txt", "Resources/Deep/Only.txt", "Extra/Bar.txt"})
        write(name);
    const auto textType = ZKNew<ZKFileType>();
    textType->setDescription("Sample text"_zk);
    textType->addExtension("txt"_zk);
    ZKFileType::registerFileType(textType);
    ZKLocale* previous = ZKLocale::getCurrentLocale();
    const auto german = ZKNew<ZKLocale>();
    german->initWithNameAndDictionary("German"_zk, ZKNew<ZKDictionary>());
    ZKLocale::setCurrentLocale(german);

    // Foo exists in three places, and the German one wins over the English and the plain one.
    EXPECT_EQ(relative(application->findResource("Foo"_zk, "txt"_zk)), "Resources/German.lproj/Foo.txt");
    EXPECT_EQ(relative(application->findResource("Foo.txt"_zk, nullptr)), "Resources/German.lproj/Foo.txt");
    // Bar has no German version, so English is next and still comes before the plain file. An
    // extension that is in the name already isn't added again.
    EXPECT_EQ(relative(application->findResource("Bar.txt"_zk, "txt"_zk)), "Resources/English.lproj/Bar.txt");
    // Deep is neither a language folder nor a registered directory, so a search by name doesn't
    // look into it.
    EXPECT_EQ(relative(application->findResource("Only"_zk, "txt"_zk)), "none");
    // An added directory comes before the application's own resources, even before their language
    // folders.
    application->addResourceDirectory(pathOf(folder / "Extra"));
    EXPECT_EQ(relative(application->findResource("Bar"_zk, "txt"_zk)), "Extra/Bar.txt");

    std::string collected;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(application->getResourcesOfTypes(ZKList::createWithObjects(textType))))
        collected += relative(path) + " ";
    // Collecting by type works differently from the search by name: it goes down into Deep, gives
    // one file for each name in the best language, and leaves out the added Extra folder.
    EXPECT_EQ(collected, "Resources/English.lproj/Bar.txt Resources/Deep/Only.txt Resources/German.lproj/Foo.txt ");
    ZKLocale::setCurrentLocale(previous);
}

TEST_F(ZKApplicationTest, ReadsThePacketUnlessThereIsAFolder) {
    ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(pathOf(resourcePacket)));
    ZKFilePath* locale = application->getLocalizationDirectory("German"_zk);
    EXPECT_TRUE(locale->getPathToFileWithName("Locale.xml"_zk)->isFile());
    // As soon as a Resources folder exists it is preferred to the packet, although the packet is
    // still set.
    write("Resources/Info.plist");
    EXPECT_EQ(relative(application->getResourceArchive()), "Resources");

    // Six bytes that are no archive have to be passed over. The folder is gone too, yet its path
    // is still the answer, not null.
    ZKApplication::setResourcePacket(ZKData::createWithBytes("broken", 6));
    std::filesystem::remove_all(folder / "Resources");
    EXPECT_EQ(relative(application->getResourceArchive()), "Resources");
}

TEST_F(ZKApplicationTest, NamesVariantsForThePlatform) {
    // The suffix goes before the extension, or to the end if there is none.
    EXPECT_TRUE(application->getPlatformVariantFileName("Info.plist"_zk)->isEqual("Info_W32.plist"_zk));
    EXPECT_TRUE(application->getPlatformVariantFileName("Readme"_zk)->isEqual("Readme_W32"_zk));
    // None of these files exist: the paths are worked out from their text, and only the last part
    // gets the suffix.
    EXPECT_EQ(relative(application->getPlatformVariantPath(pathOf(folder / "Skin/Info.plist"))), "Skin/Info_W32.plist");
    // Goes up from the file until it reaches the folder named Resources.
    EXPECT_EQ(relative(application->findResourcesFolder(pathOf(folder / "Resources/Skin/a.tif"))), "Resources");
}

TEST_F(ZKApplicationTest, KeepsPreferencesBesideItselfUnlessToldOtherwise) {
    application->info = ZKDictionary::createWithObjectsAndKeys("Song"_zk, "ZKTitleInfo"_zk);
    // The file takes its name from the title and lies directly in the application's folder.
    EXPECT_EQ(relative(application->getPreferencesFilePath()), "Song.pref");
}

} // namespace
