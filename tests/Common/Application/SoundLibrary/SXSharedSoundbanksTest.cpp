/*
 * Lets two programs use a shared folder one after the other. A child adds a library, saves its
 * preferences and writes a song that uses one of the library's sounds; the parent then opens that
 * song. Preferences and song reach the parent through that folder, so the child must have ended
 * before the parent copies anything.
 */
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/Common/Application/SoundLibrary/SampleLibrary.h"
#include "tests/Platform/Child.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

TEST(SXSharedSoundbanksTest, AreFoundWhenAnotherProgramHasAddedThemSince) {
    const TestFolder shared;
    Child otherProgram([&] {
        SampleStudio studio;
        const auto read = [&](const char* name) {
            return bytesOf(ZKData::createWithContentsOfFile(studio.pathOf(name)));
        };
        SXSoundbank::addSoundbankWithFilePath(
            writeLibrary(shared / "Cello.sbl", {{"/Info.plist", R"({ identifier = "org.cello"; title = "Cello"; })"},
                                                {"/Soft.wav", read("Lead.wav")},
                                                {"/Soft.wav.sxd", read("Lead.wav.sxd")}}));
        SXSoundbank::storeSoundbanks();
        ZKPreferences::getDefaultPreferences()->save();
        std::filesystem::copy_file(studio.folder / "Preferences.plist", shared / "Preferences.plist");
        ZKFileArchive* library = SXSourceWavePool::getSharedPool()->findRelocatedArchive("org.cello"_zk);
        const ZKRef<SXArrangementDocument> song = studio.openNewDocument();
        return song->importSoundFile(library->getFilePathForPosixPath("/Soft.wav"_zk)) &&
               song->writeToFile(pathOf(shared / "Song.sar"));
    });
    ASSERT_TRUE(otherProgram.succeeds());

    SampleStudio studio;
    // The studio is already running when its preferences file is replaced, so the library counts
    // as added since the start.
    std::filesystem::copy_file(shared / "Preferences.plist", studio.folder / "Preferences.plist",
                               std::filesystem::copy_options::overwrite_existing);
    const ZKRef<SXArrangementDocument> song = studio.openNewDocument();
    // The answer lies ready in case a question comes up. The empty list of questions below shows
    // that the library was found without asking the user.
    studio.answer("Cancel");
    EXPECT_TRUE(song->readFromFile(pathOf(shared / "Song.sar")));
    EXPECT_THAT(studio.takeQuestions(), IsEmpty());
    EXPECT_EQ(song->getArrangement()->getNumberOfTracksWithNotes(), 1);
}

} // namespace
