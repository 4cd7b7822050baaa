/*
 * Checks which folders of a soundbank count as sections and which of them the browser's cell
 * offers to play. An archive is written whose folders differ in the section entry of their
 * Info.plist, and one and the same cell is then given path after path. The archive stays open, so
 * a setting that is added later can show how long an earlier answer holds.
 */
#include "Orvo/UserInterface/Browser/OVBrowserDataField.h"

#include "tests/Orvo/Engine/SampleRecording.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>

namespace {

TEST(OVBrowserDataField, PlaysSectionsAsOnePhrase) {
    const ZKPoolScope pool;
    const TestFolder folder;
    const SampleRecordings recordings;
    ZKData* sound = ZKData::createWithContentsOfFile(recordings.write("note.wav", {60}));
    const ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
    archive->openForWriting(pathOf(folder / "Bank.vaspen"));
    const auto write = [&](const char* path, ZKData* data) {
        archive->createFileData(ZKString::createWithCString(path), data);
    };
    // Without an Info.plist of its own a folder goes by the one above it, so Inherits is a section
    // and Below isn't. Among the strings, YES and 1 count as true, but yes in small letters
    // doesn't.
    const struct {
        const char* folder;
        const char* info; ///< "section", or null without a file
        bool isSection;
        bool isPlayable;
    } cases[] = {
        {"/Yes", "YES", true, false}, // it holds the next ones
        {"/Yes/Inherits", nullptr, true, true},
        {"/Yes/No", "NO", false, false},
        {"/Yes/No/Below", nullptr, false, false},
        {"/Small", "yes", false, false},
        {"/Zero", "0", false, false},
        {"/One", "1", true, true},
        {"/Without", nullptr, false, false},
    };
    for (const auto& [path, info, isSection, isPlayable] : cases) {
        if (info)
            write((std::string(path) + "/Info.plist").c_str(), dataOf("{ section = \"" + std::string(info) + "\"; }"));
        write((std::string(path) + "/1.wav").c_str(), sound);
        write((std::string(path) + "/Notes.txt").c_str(), dataOf("no sound"));
    }
    // The 1 is written without quotes here, unlike in the table. With no sound inside, the folder
    // is a section that can't be played.
    write("/Empty/Info.plist", dataOf("{ section = 1; }"));

    const ZKRef<OVBrowserDataField> cell = ZKNew<OVBrowserDataField>();
    const auto check = [&](const char* path, bool isSection, bool isPlayable) {
        ZKFilePath* filePath = archive->getFilePathForPosixPath(ZKString::createWithCString(path));
        cell->setFilePath(filePath);
        EXPECT_EQ(OVBrowserDataField::isSectionFolder(filePath), isSection) << path;
        EXPECT_EQ(cell->isPlayable(), isPlayable) << path;
    };
    for (const auto& [path, info, isSection, isPlayable] : cases)
        check(path, isSection, isPlayable);
    check("/Empty", true, false);
    // A file takes the answer of its folder, but the text beside the sound still can't be played.
    check("/Yes/1.wav", true, true);
    check("/Yes/Notes.txt", true, false);

    // Another file may stand behind the soundbank from now on.
    write("/Without/Info.plist", dataOf("{ section = YES; }"));
    // The loop has already asked about this folder, and that answer holds although the archive has
    // the new Info.plist by now. The notification, with the archive as its object, makes the new
    // setting count.
    check("/Without", false, false);
    ZKNotificationCenter::getDefaultCenter()->postNotification("OVSoundbankConfigurationChangedNotification"_zk,
                                                               archive, nullptr, ZKPostNow);
    check("/Without", true, true);
}

} // namespace
