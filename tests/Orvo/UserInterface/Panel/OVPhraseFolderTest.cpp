/*
 * Checks what is listed of a folder of phrases and in which order, with real files in a temporary
 * place. A sort.plist names what comes first; what it leaves out follows.
 */
#include "Orvo/UserInterface/Panel/OVPhraseFolder.h"

#include "tests/Orvo/Engine/SampleRecording.h"

#include <gtest/gtest.h>

#include <fstream>

namespace {

TEST(OVPhraseFolder, HasTheOrderThatItsAuthorWants) {
    const ZKPoolScope pool;
    const SampleRecordings recordings;
    const std::string folder = recordings.pathOf("Inner")->getPosixPath()->getUTF8String();
    std::filesystem::create_directories(folder + "/Deeper");
    for (const char* name : {"Inner/c1.wav", "Inner/a1.wav", "Inner/b1.wav"})
        recordings.write(name, {60});
    std::ofstream(folder + "/notes.txt") << "no sound";
    const auto list = [&](ZKList* files) {
        std::string names;
        for (ZKFilePath* file : ZKEach<ZKFilePath>(files))
            names += file->getLastPathComponentWithoutExtension()->getUTF8String() + " ";
        return names;
    };
    // Three sounds and the folder Deeper make four; the text file counts in neither list.
    EXPECT_EQ(OVGetFoldersAndPhrases(recordings.pathOf("Inner"))->getCount(), 4);
    EXPECT_EQ(OVGetPhraseFiles(recordings.pathOf("Inner"))->getCount(), 3);
    // This one lies beside Inner, not in it, and still orders its files. The folder's own list,
    // written next, takes precedence.
    std::ofstream(recordings.pathOf("sort.plist")->getPosixPath()->getUTF8String()) << "{ sort = (b, a); }";
    EXPECT_EQ(list(OVGetSortedPhraseFiles(recordings.pathOf("Inner"))), "b1 a1 c1 ");
    std::ofstream(folder + "/sort.plist") << "{ sort = (c, b); }";
    EXPECT_EQ(list(OVGetSortedPhraseFiles(recordings.pathOf("Inner"))), "c1 b1 a1 ");
}

} // namespace
