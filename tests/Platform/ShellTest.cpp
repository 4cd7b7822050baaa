/*
 * Checks special folders, the user's language, the trash and the opening of pages and files, with
 * a home folder made for each test. The fixture points HOME there and empties the XDG and language
 * variables, so that the machine's own settings have no say; Environment puts the old values back
 * afterwards. The trash tests look straight at the files and info folders below
 * .local/share/Trash, and one takes /dev/shm as a second volume.
 */
#include "Platform/Shell.h"

#include "Platform/Clock.h"
#include "tests/Platform/TestFolder.h"

#include <gmock/gmock.h>
#include <optional>
#include <sys/stat.h>

using namespace platform;
using namespace testing;

namespace {

// Changes environment variables for one test.
class Environment {
public:
    ~Environment() {
        // A variable that did not exist before is removed, not left behind as an empty one.
        for (const auto& [name, value] : _before)
            value ? setenv(name.c_str(), value->c_str(), 1) : unsetenv(name.c_str());
    }

    void set(const std::string& name, const std::string& value) {
        const char* before = getenv(name.c_str());
        // emplace keeps an entry that is already there, so after several calls for one name the
        // value from before the test is still the one restored. The text is copied before setenv,
        // which may make the pointer from getenv invalid.
        _before.emplace(name, before ? std::optional<std::string>(before) : std::nullopt);
        setenv(name.c_str(), value.c_str(), 1);
    }

private:
    std::map<std::string, std::optional<std::string>> _before;
};

class Shell : public Test {
protected:
    Shell() {
        environment.set("HOME", home.path());
        for (const char* name :
             {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "LC_ALL", "LC_MESSAGES", "LANG", "LANGUAGE"})
            environment.set(name, "");
    }

    Environment environment;
    TestFolder home;
};

TEST_F(Shell, FoldersAreWhereTheUserHasThem) {
    EXPECT_EQ(specialFolder(SpecialFolder::documents), home.path()) << "there is no such folder";
    std::filesystem::create_directories(home / "Documents");
    EXPECT_EQ(specialFolder(SpecialFolder::documents), home / "Documents");

    std::filesystem::create_directories(home / ".config");
    std::filesystem::create_directories(home / "Meine \"Texte\"");
    // The first line is a comment and must not count. The others need a slash at the end cut off,
    // $HOME filled in and the escaped quotes undone.
    home.write(".config/user-dirs.dirs", "# XDG_DOCUMENTS_DIR=\"/tmp\"\n"
                                         "XDG_DESKTOP_DIR=\"/usr/\"\n"
                                         "XDG_DOCUMENTS_DIR=\"$HOME/Meine \\\"Texte\\\"\"\n");
    EXPECT_EQ(specialFolder(SpecialFolder::documents), home / "Meine \"Texte\"");
    EXPECT_EQ(specialFolder(SpecialFolder::desktop), "/usr");
    // An empty XDG variable counts as one that is not set, so the usual places below HOME apply.
    EXPECT_EQ(specialFolder(SpecialFolder::applicationData), home / ".local/share");
    EXPECT_EQ(specialFolder(SpecialFolder::caches), home / ".cache");
    environment.set("TMPDIR", "/var/tmp/");
    EXPECT_EQ(specialFolder(SpecialFolder::temporary), "/var/tmp");
}

TEST_F(Shell, TheLanguageIsTheOneToReadIn) {
    // LC_MESSAGES goes before LANG, and the first entry of LANGUAGE before both, so "fr:de" gives
    // "fr". With the C locale LANGUAGE does not count and the answer is "en", as it is when
    // nothing is set. What follows "_", "." or "@" is cut off.
    const struct {
        const char* lang;
        const char* messages;
        const char* language;
        const char* expected;
    } cases[] = {
        {"de_DE.UTF-8", "", "", "de"}, {"de_DE", "sv", "", "sv"}, {"de_DE", "", "fr:de", "fr"},
        {"C.UTF-8", "", "de", "en"},   {"", "", "", "en"},        {"ca@valencia", "", "", "ca"},
    };
    for (const auto& each : cases) {
        environment.set("LANG", each.lang);
        environment.set("LC_MESSAGES", each.messages);
        environment.set("LANGUAGE", each.language);
        EXPECT_EQ(userLanguage(), each.expected);
    }
}

TEST_F(Shell, ThrownAwayFilesCanBePutBack) {
    const std::string trash = ".local/share/Trash/";
    home.write("M\xC3\xA4rz 1%.wav", "first");
    EXPECT_TRUE(moveToTrash(home / "M\xC3\xA4rz 1%.wav"));
    EXPECT_EQ(home.read(trash + "files/M\xC3\xA4rz 1%.wav"), "first");
    // The path is encoded byte by byte: the two bytes of the umlaut become %C3%A4, the space %20
    // and the percent sign %25, while slashes stay. The file in the trash keeps its plain name.
    EXPECT_THAT(home.read(trash + "info/M\xC3\xA4rz 1%.wav.trashinfo"),
                MatchesRegex("\\[Trash Info\\]\nPath=" + home.path() +
                             "/M%C3%A4rz%201%25.wav\nDeletionDate=....-..-..T..:..:..\n"));
}

TEST_F(Shell, TheTrashKeepsAllFilesOfOneName) {
    for (const char* content : {"first", "second", "third"}) {
        home.write("take", content);
        EXPECT_TRUE(moveToTrash(home / "take"));
    }
    // A fourth item of that name, this time a folder with something in it, named with a slash at
    // the end.
    std::filesystem::create_directories(home / "take/full");
    EXPECT_TRUE(moveToTrash(home / "take/"));
    // Four entries in each folder mean that none has replaced another and each has its own info
    // file.
    for (const char* folder : {".local/share/Trash/files", ".local/share/Trash/info"})
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(home / folder), {}), 4);
}

TEST_F(Shell, OpenFilesAreKnownToLieInTheTrash) {
    // The inner folder is called "files" like the one in the trash; that name alone must not be
    // taken for the trash.
    std::filesystem::create_directories(home / "takes/files");
    home.write("takes/files/one", "x");
    // Opened before the move: the handle stays with the file when a folder above it is renamed, so
    // isInTrash has to find out where the file lies now.
    const File file = File::open(home / "takes/files/one");
    EXPECT_FALSE(isInTrash(file.handle()));
    EXPECT_TRUE(moveToTrash(home / "takes"));
    EXPECT_TRUE(isInTrash(file.handle()));
}

TEST_F(Shell, OfALinkOnlyTheLinkIsThrownAway) {
    const TestFolder other;
    other.write("precious", "x");
    std::filesystem::create_directory_symlink(other.path(), home / "link");
    // With a slash at the end the system takes the path for the folder behind the link, so the
    // slash must go before the move.
    EXPECT_TRUE(moveToTrash(home / "link/"));
    EXPECT_TRUE(std::filesystem::is_symlink(home / ".local/share/Trash/files/link"));
    EXPECT_EQ(other.read("precious"), "x");
}

TEST_F(Shell, WhatHasNoNameOfItsOwnStays) {
    // Kept for the way back, as all tests in this program share one current folder.
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::create_directories(home / "work/inner");
    std::filesystem::current_path(home / "work/inner");
    // From work/inner, "." and ".." mean folders that do exist, so they are refused for their
    // names and not because nothing is there.
    for (const char* path : {"", ".", "..", "missing", "/"})
        EXPECT_FALSE(moveToTrash(path)) << path;
    EXPECT_FALSE(moveToTrash(home.path())) << "the trash lies in it";
    EXPECT_TRUE(std::filesystem::exists(home / "work/inner"));
    std::filesystem::current_path(before);
}

TEST_F(Shell, AnotherVolumeHasItsOwnTrash) {
    struct stat here;
    struct stat there;
    struct stat above;
    ASSERT_TRUE(stat(home.path().c_str(), &here) == 0 && stat("/dev/shm", &there) == 0 && stat("/dev", &above) == 0);
    // Device numbers tell volumes apart. /dev/shm must differ from the home folder's volume and
    // also from /dev, or it is no volume of its own.
    if (here.st_dev == there.st_dev || there.st_dev == above.st_dev)
        GTEST_SKIP() << "this machine has one volume";
    const std::string trash = "/dev/shm/.Trash-" + std::to_string(getuid());
    // If the user already has a trash here, only this test's two entries are removed at the end,
    // not the whole folder.
    const bool isNew = !std::filesystem::exists(trash);
    const TestFolder folder("/dev/shm");
    // Cuts off the top of the volume, since the info files of a volume's own trash give paths
    // relative to it.
    const std::string folderName = folder.path().substr(strlen("/dev/shm/"));
    const std::string name = "take of " + folderName; // the user's trash may hold another take
    folder.write(name, "x");
    EXPECT_TRUE(moveToTrash(folder / name));
    std::ifstream file(trash + "/info/" + name + ".trashinfo");
    const std::string text((std::istreambuf_iterator(file)), {});
    EXPECT_THAT(text, HasSubstr("\nPath=" + folderName + "/take%20of%20" + folderName + "\n"));
    std::filesystem::remove(trash + "/files/" + name);
    std::filesystem::remove(trash + "/info/" + name + ".trashinfo");
    if (isNew)
        std::filesystem::remove_all(trash);
}

TEST_F(Shell, PagesAndFilesAreOpenedByTheUsersProgram) {
    // Writes to "part" and then renames it, so that the waiting loop below cannot meet a file that
    // is only half written.
    home.write("xdg-open", "#!/bin/sh\nprintf '%s' \"$1\" > \"$HOME/part\" && mv \"$HOME/part\" \"$HOME/opened\"\n");
    std::filesystem::permissions(home / "xdg-open", std::filesystem::perms::owner_all);
    // The home folder comes first, so that this script is found before the machine's own xdg-open.
    environment.set("PATH", home.path() + ":/usr/bin:/bin");
    home.write("$(id) manual.pdf", "");

    // A shell would expand $HOME and $(id) and split at & or the space; the target must arrive
    // unchanged as one argument.
    for (const std::string& target : {std::string("https://example.org/?a=$HOME&b"), home / "$(id) manual.pdf"}) {
        std::filesystem::remove(home / "opened");
        EXPECT_TRUE(openForUser(target));
        // The program may still be running when openForUser returns, so this waits for its file,
        // up to 1000 times 10 ms.
        for (int turn = 0; turn < 1000 && !std::filesystem::exists(home / "opened"); turn++)
            sleepFor(Milliseconds(10));
        EXPECT_EQ(home.read("opened"), target);
    }
    // Refuses a scheme that is no page, a word that the program would read as an option, a missing
    // file and an empty target.
    for (const char* target : {"javascript:alert(1)", "--help", "missing.pdf", ""})
        EXPECT_FALSE(openForUser(target)) << target;
}

} // namespace
