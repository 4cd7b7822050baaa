#include "Common/Application/Depot/SXFolderContents.h"

#include "Common/Application/Depot/SXFolderDetection.h"
#include "tests/Common/Application/SampleApplication.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXFolderContentsTest : public Test, protected SampleApplication {
protected:
    static std::string describe(ZKList* paths) {
        std::string names;
        for (ZKFilePath* path : ZKEach<ZKFilePath>(paths))
            names += (names.empty() ? "" : " ") + path->getLastPathComponent()->getUTF8String();
        return paths ? names : "(null)";
    }
    std::string describeItems(const char* name = "") {
        return describe(SXFolderContents::filterBrowserItems(SXFolderContents::getContentsOfDirectory(pathOf(name))));
    }
};

TEST_F(SXFolderContentsTest, ListsWhatCanBeOpenedByName) {
    for (const char* name : {"Gamma", "beta", ".hidden", "English.lproj"})
        pathOf(name)->createDirectory();
    for (const char* name : {"delta.wav", "Alpha.wav", ".ghost.wav", "Vox.L.wav", "Vox.R.wav", "Lonely.R.wav"})
        writeMelody(name);
    folder.write("Damaged.wav", "no sound at all");
    folder.write("Song.sar", "an arrangement by its name");
    folder.write("Notes.txt", "text");
    std::filesystem::create_symlink("gone.wav", folder / "Dangling.wav");
    EXPECT_EQ(describeItems(), "Alpha.wav beta delta.wav Gamma Lonely.R.wav Song.sar Vox.L.wav");
    EXPECT_EQ(describeItems("beta"), "");
    EXPECT_EQ(describeItems("missing"), "(null)");
}

TEST_F(SXFolderContentsTest, ReadsAFolderOnceUntilItIsForgotten) {
    ZKFilePath* path = pathOf("Sounds");
    path->createDirectory();
    EXPECT_EQ(describeItems("Sounds"), "");
    EXPECT_FALSE(SXFolderContents::folderContainsSoundFiles(path));
    writeMelody("Sounds/New.wav");
    EXPECT_EQ(describeItems("Sounds"), "");
    EXPECT_FALSE(SXFolderContents::folderContainsSoundFiles(path));
    SXFolderContents::forgetDirectory(path);
    EXPECT_EQ(describeItems("Sounds"), "New.wav");
    EXPECT_TRUE(SXFolderContents::folderContainsSoundFiles(path));
}

TEST_F(SXFolderContentsTest, FindsTheSoundsToDetect) {
    pathOf("Drums/Old")->createDirectoryPath();
    for (const char* name : {"b.wav", "a.L.wav", "a.R.wav", "Drums/Kick.wav", "Drums/Old/Kick.wav"})
        writeMelody(name);
    std::filesystem::create_directory_symlink("..", folder / "Drums/Back");
    EXPECT_EQ(describe(SXFolderDetection(false).collectSoundFiles(pathOf(""))), "a.L.wav b.wav");
    EXPECT_EQ(describe(SXFolderDetection(true).collectSoundFiles(pathOf(""))), "a.L.wav b.wav Kick.wav Kick.wav");
}

} // namespace
