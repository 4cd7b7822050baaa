/*
 * Opens the built resource packet from disk and from memory, expects the same tree from both, and
 * then reads the German texts out of the one in memory. The settings found there make a locale
 * that is current while the texts are looked up.
 */
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "tests/BuiltFiles.h"
#include "tests/ZKFoundation/Files/ArchiveBytes.h"

#include <gtest/gtest.h>

namespace {

// As an application finds it beside its library, and as a library that holds it in memory.
TEST(ResourcePacket, GivesTheUserTheTextsOfALanguage) {
    ZKPoolScope pool;
    ZKFilePath* path = pathOf(resourcePacket);
    ZKFileArchive* onDisk = ZKFileArchive::createWithFilePath(path);
    ASSERT_TRUE(onDisk) << resourcePacket;
    ZKFileArchive* inMemory = openArchive(bytesOf(ZKData::createWithContentsOfFile(path)));
    EXPECT_TRUE(onDisk->isReadOnly());
    EXPECT_EQ(treeOf(onDisk), treeOf(inMemory));

    ZKDictionary* settings = ZKDictionary::createWithContentsOfFile(pathIn(inMemory, "/German.lproj/Locale.xml"));
    ASSERT_TRUE(settings);
    ZKRef<ZKLocale> german = ZKNew<ZKLocale>();
    german->initWithNameAndDictionary("German"_zk, settings);
    // The current locale outlasts this test, so the previous one is put back at the end.
    ZKLocale* previous = ZKLocale::getCurrentLocale();
    ZKLocale::setCurrentLocale(german);
    EXPECT_EQ(textOf(ZKLocalizedString("Unknown", "FileType")), "Unbekannt");
    EXPECT_EQ(textOf(ZKLocalizedString("Undo %@", "UndoManager")), "%@ widerrufen");
    // Index 2 is the third month; its umlaut takes two bytes in UTF-8.
    EXPECT_EQ(textOf(ZKCast<ZKList>(german->getObjectForKey("MonthTitles"_zk))->getObjectAtIndex<ZKString>(2)),
              "M\xC3\xA4rz");
    ZKLocale::setCurrentLocale(previous);
}

} // namespace
