/*
 * Pins how ZKString takes file paths apart and joins them, shortens text to a maximum, and changes
 * letter case and English number. Most tests run a table of inputs and expected 8-bit texts, which
 * holds the odd inputs too: empty text, a lone slash, a leading dot. The methods under test hand
 * back a string or an answer, so one source string can serve several calls in a row.
 */
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"
#include "tests/ZKFoundation/Text/Texts.h"

#include <gtest/gtest.h>

// Paths, abbreviations and letter case.

namespace {

TEST(ZKStringPaths, TakesPathsApart) {
    ZKPoolScope pool;
    // Both kinds of slash separate. An extension needs something on each side of its dot within
    // the last component, so ".profile", "name." and "dir.d/file" have none. Without a separator
    // the directory is the whole text, and "/a" keeps its root "/" instead of becoming empty.
    const struct {
        const char* path;
        const char* lastComponent;
        const char* directory;
        const char* extension;
        const char* withoutExtension;
    } cases[] = {
        {"/banks/piano.rx", "piano.rx", "/banks", "rx", "/banks/piano"},
        {"C:\\banks\\piano.rx", "piano.rx", "C:\\banks", "rx", "C:\\banks\\piano"},
        {"archive.tar.gz", "archive.tar.gz", "archive.tar.gz", "gz", "archive.tar"},
        {".profile", ".profile", ".profile", "", ".profile"},
        {"name.", "name.", "name.", "", "name."},
        {"dir.d/file", "file", "dir.d", "", "dir.d/file"},
        {"/a", "a", "/", "", "/a"},
        {"/", "", "", "", "/"},
        {"dir/", "", "dir", "", "dir/"},
        {"", "", "", "", ""},
    };
    for (const auto& [path, lastComponent, directory, extension, withoutExtension] : cases) {
        EXPECT_STREQ(text(path)->getLastPathComponent()->getCString(), lastComponent);
        EXPECT_STREQ(text(path)->getStringByDeletingLastPathComponent()->getCString(), directory);
        EXPECT_STREQ(text(path)->getPathExtension()->getCString(), extension);
        EXPECT_STREQ(text(path)->getStringByDeletingPathExtension()->getCString(), withoutExtension);
    }
}

TEST(ZKStringPaths, PutsPathsTogether) {
    ZKPoolScope pool;
    // One separator stands at the joint, whichever side brings it, and a backslash already there
    // is kept. An empty component still adds the slash, and null counts as empty.
    const char* cases[][3] = {{"", "a", "/a"},        {"dir", "a", "dir/a"},    {"dir/", "a", "dir/a"},
                              {"dir", "/a", "dir/a"}, {"dir\\", "a", "dir\\a"}, {"dir", "", "dir/"}};
    for (const auto& [path, component, expected] : cases)
        EXPECT_STREQ(text(path)->getStringByAppendingPathComponent(text(component))->getCString(), expected);
    EXPECT_STREQ("dir"_zk->getStringByAppendingPathComponent(nullptr)->getCString(), "dir/");
    EXPECT_STREQ("a"_zk->getStringByAppendingPathExtension("rx"_zk)->getCString(), "a.rx");
    EXPECT_STREQ("a"_zk->getStringByAppendingPathExtension(nullptr)->getCString(), "a");
}

TEST(ZKStringPaths, KnowsItsExtension) {
    ZKPoolScope pool;
    EXPECT_TRUE("a.rx"_zk->hasPathExtension("rx"_zk));
    EXPECT_FALSE(".rx"_zk->hasPathExtension("rx"_zk));
    EXPECT_FALSE("arx"_zk->hasPathExtension("rx"_zk));
    // Null asks for a name that has no extension.
    EXPECT_TRUE("a"_zk->hasPathExtension(nullptr));
}

TEST(ZKStringPaths, AbbreviatesToTheMaximum) {
    ZKPoolScope pool;
    // The three dots count towards the maximum. In the middle mode the front keeps twice as much
    // as the back: a maximum of 9 leaves 6 units, 4 in front and 2 behind. Mode 4 is none of the
    // three, so the text stays whole although it is too long.
    const struct {
        const char* text;
        int32_t mode;
        int32_t maximum;
        const char* expected;
    } cases[] = {
        {"abcdefghij", ZKString::AbbreviatesEnd, 6, "abc..."},
        {"abcdefghij", ZKString::AbbreviatesStart, 6, "...hij"},
        {"abcdefghij", ZKString::AbbreviatesMiddle, 6, "ab...j"},
        {"abcdefghij", ZKString::AbbreviatesMiddle, 9, "abcd...ij"},
        {"abcdefghijk", ZKString::AbbreviatesMiddle, 3, "..."},
        {"abcdefghij", ZKString::AbbreviatesMiddle, 3, "..."},
        {"abcdefghij", ZKString::AbbreviatesEnd, 10, "abcdefghij"},
        {"abcdefghij", 4, 6, "abcdefghij"},
    };
    for (const auto& [string, mode, maximum, expected] : cases)
        EXPECT_STREQ(text(string)->getAbbreviatedString(mode, maximum)->getCString(), expected) << mode << maximum;
    // Two units have no room for the dots.
    EXPECT_THROW("abcdef"_zk->getAbbreviatedString(ZKString::AbbreviatesEnd, 2), ZKException*);
    // The extension is kept and paid for first: 10 less the 4 of ".wav" leaves 6, which is "lon"
    // and three dots. The fourth dot belongs to the extension.
    EXPECT_STREQ("long name.wav"_zk->getAbbreviatedFileName(ZKString::AbbreviatesEnd, 10)->getCString(), "lon....wav");
    EXPECT_STREQ("long name"_zk->getAbbreviatedFileName(ZKString::AbbreviatesEnd, 7)->getCString(), "long...");
}

TEST(ZKStringPaths, ChangesCase) {
    ZKPoolScope pool;
    // The last byte is é, and it stays as it is in both directions because just the ASCII letters
    // change.
    ZKString* string = "sound_file NAME \xE9"_zk;
    EXPECT_STREQ(string->getUppercaseString()->getCString(), "SOUND_FILE NAME \xE9");
    EXPECT_STREQ(string->getLowercaseString()->getCString(), "sound_file name \xE9");
    // Underscores and spaces part the words and are dropped, and the rest of a word becomes
    // lowercase.
    EXPECT_STREQ(string->getCapitalizedString()->getCString(), "SoundFileName\xE9");
    EXPECT_STREQ(string->getCapitalizedFirstCharacterString()->getCString(), "Sound_file NAME \xE9");
    EXPECT_STREQ("Min"_zk->getUncapitalizedFirstCharacterString()->getCString(), "min");
    EXPECT_STREQ(""_zk->getCapitalizedFirstCharacterString()->getCString(), "");
}

TEST(ZKStringPaths, CountsInEnglish) {
    ZKPoolScope pool;
    // A final y turns into ies whatever stands before it, and the ending follows the case of the
    // word.
    const char* plurals[][2] = {
        {"item", "items"}, {"entry", "entries"}, {"ENTRY", "ENTRIES"}, {"key", "keies"}, {"", ""}};
    for (const auto& [singular, plural] : plurals)
        EXPECT_STREQ(text(singular)->getPluralizedString()->getCString(), plural);
    // Without an "ies" the last letter goes, whichever it is. "ies" alone has no stem that could
    // take a y, so it loses one letter too.
    const char* singulars[][2] = {{"entries", "entry"}, {"ENTRIES", "ENTRY"}, {"keys", "key"},
                                  {"abc", "ab"},        {"ies", "ie"},        {"", ""}};
    for (const auto& [plural, singular] : singulars)
        EXPECT_STREQ(text(plural)->getSingularizedString()->getCString(), singular);
}

} // namespace
