/*
 * Stores and reads trees of settings in a temporary folder and checks that they outlast other
 * processes, kills, a full disk and damaged files. The fixture names the folder in
 * ORVO_SETTINGS_FOLDER before each test, and children inherit the variable, so both sides work on
 * the same settings. Tests save through store or changeSettings and compare what readSettings
 * gives; some write settings/current-user by hand to try contents that must be refused.
 */
#include "Platform/Settings.h"

#include "Platform/Clock.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/TestFolder.h"

#include <gtest/gtest.h>

using namespace platform;
using namespace std::literals;

namespace {

constexpr SettingsRoot user = SettingsRoot::currentUser;
const SettingsPath prefs = {"Software", "prefs"};

class Settings : public testing::Test {
protected:
    Settings() { setenv("ORVO_SETTINGS_FOLDER", (folder / "settings").c_str(), 1); }
    ~Settings() override { unsetenv("ORVO_SETTINGS_FOLDER"); }

    TestFolder folder;
};

SettingsValue text(const std::string& bytes) { return {SettingsValue::Type::text, bytes}; }

// Assigns the whole key, so values and keys that were at prefs before do not remain.
bool store(const SettingsKey& key, SettingsRoot root = user) {
    return changeSettings(root, prefs, [&](SettingsKey& stored) {
        stored = key;
        return true;
    });
}

// Gathers what is hard to keep in a text file: empty names, zero bytes, line ends, the signs = and
// %, bytes that are not valid UTF-8 and a very long name. The s suffix is needed, as a plain
// literal would end at its first zero byte.
const SettingsKey sample = {
    .values = {{"", text("Dict")}, {"Data", {SettingsValue::Type::binary, "\0\xFF%\n"s}}},
    .keys = {{"", {.values = {{"", text("an empty name")}}}},
             {"a\\b=%\n", {.values = {{"x=y", text("\0=%41\r\n\xC3\xA4\xE4"s)}}}},
             {std::string(10'000, 'n'), {}}},
};

TEST_F(Settings, WhatWasStoredComesBack) {
    EXPECT_EQ(readSettings(user, prefs), std::nullopt);
    ASSERT_TRUE(store(sample));
    EXPECT_EQ(readSettings(user, prefs), sample);
    // An empty last part names the key with the empty name, not prefs itself.
    EXPECT_EQ(readSettings(user, {"Software", "prefs", ""}), sample.keys.at(""));
    EXPECT_EQ(readSettings(SettingsRoot::localMachine, prefs), std::nullopt);
}

TEST_F(Settings, AKeyGoesWithAllBelowItAndNothingElse) {
    ASSERT_TRUE(store(sample));
    EXPECT_TRUE(deleteSettings(user, {"Software", "prefs", ""}));
    EXPECT_FALSE(deleteSettings(user, {"Software", "prefs", ""}));
    SettingsKey rest = sample;
    rest.keys.erase("");
    EXPECT_EQ(readSettings(user, prefs), rest);
}

TEST_F(Settings, ARefusedChangeStoresNothing) {
    ASSERT_TRUE(store(sample));
    EXPECT_FALSE(changeSettings(user, prefs, [](SettingsKey& key) {
        // Empties the key before refusing, so that a change stored in spite of the false would
        // show.
        key = {};
        return false;
    }));
    EXPECT_EQ(readSettings(user, prefs), sample);
}

TEST_F(Settings, NoChangeOfAnotherProcessIsLost) {
    // Adds one bar to the caller's own counter and one to the common counter in each of 50 turns.
    // If two processes could read the same state and both write it back, the common one would end
    // below 50 + 50 = 100.
    const auto countUp = [](const std::string& name) {
        for (int turn = 0; turn < 50; turn++)
            if (!changeSettings(user, prefs, [&](SettingsKey& key) {
                    for (const std::string& counter : {name, std::string("both")})
                        key.values[counter] = text(key.values[counter].bytes + "|");
                    return true;
                }))
                return false;
        return true;
    };
    Child child([&] { return countUp("child"); });
    EXPECT_TRUE(countUp("parent"));
    EXPECT_TRUE(child.succeeds());
    const auto key = readSettings(user, prefs);
    ASSERT_TRUE(key);
    EXPECT_EQ(key->values.at("child").bytes.size(), 50u);
    EXPECT_EQ(key->values.at("both").bytes.size(), 100u);
}

TEST_F(Settings, AProcessKilledWhileSavingLeavesThemWhole) {
    ASSERT_TRUE(store(sample));
    ChildSteps steps;
    for (int run = 0; run < 40; run++) {
        Child child([&] {
            // Flipping the lowest bit turns 'a' (0x61) into 0x60 and back, so each save differs
            // from the one before.
            for (char letter = 'a';; letter ^= 1) {
                store({.values = {{"", text(std::string(50'000, letter))}}});
                steps.add();
            }
            return true;
        });
        steps.waitForOne();
        // Waits 0 to 9 ms, so that the kills strike at different points of a save.
        sleepFor(Milliseconds(run % 10));
        child.kill();
        // Only the size is checked, since either letter may be the last one that was saved
        // completely.
        const auto key = readSettings(user, prefs);
        ASSERT_TRUE(key && key->values.at("").bytes.size() == 50'000);
    }
    EXPECT_TRUE(store(sample)) << "no lock is left";
}

TEST_F(Settings, AFullDiskLeavesTheOldOnes) {
    ASSERT_TRUE(store(sample));
    Child child([] {
        // Set within the child, so that the parent is not bound by it. The 50,000 bytes cannot
        // fit, and store must say so.
        limitFileSize(20'000);
        return !store({.values = {{"", text(std::string(50'000, 'x'))}}});
    });
    EXPECT_TRUE(child.succeeds());
    EXPECT_EQ(readSettings(user, prefs), sample);
}

TEST_F(Settings, ADamagedFileIsSetAsideAndNeverHalfRead) {
    ASSERT_TRUE(store({.values = {{"Name", text("value")}, {"Data", {SettingsValue::Type::binary, "ab"}}}}));
    const std::string whole = folder.read("settings/current-user");
    // Tries each shorter beginning of the file, from the empty one to the one that lacks just its
    // last byte.
    for (size_t length = 0; length < whole.size(); length++) {
        folder.write("settings/current-user", whole.substr(0, length));
        EXPECT_EQ(readSettings(user, prefs), std::nullopt) << "cut to " << length;
    }
    // In turn: text after the end, another number in the first line, a name without a value, an
    // escape cut short, a single digit of data, letters where digits belong, and an empty line.
    const std::string damaged[] = {
        whole + "end\n",
        "settings 2\nend\n",
        "settings 1\ntext a\nend\n",
        "settings 1\ntext a=%4\nend\n",
        "settings 1\ndata a=0\nend\n",
        "settings 1\ndata a=zz\nend\n",
        "settings 1\n\nend\n",
    };
    for (const std::string& content : damaged) {
        folder.write("settings/current-user", content);
        // Reads from the top, because prefs does not occur in most of these files and its absence
        // would prove nothing.
        EXPECT_EQ(readSettings(user, {}), std::nullopt) << content;
    }

    EXPECT_TRUE(store(sample));
    EXPECT_EQ(readSettings(user, prefs), sample);
    // The last content written is the one kept, so a newly damaged file takes the place of an
    // earlier one.
    EXPECT_EQ(folder.read("settings/current-user.damaged"), std::end(damaged)[-1]);
}

TEST_F(Settings, WhatCannotBeReadIsNotReplaced) {
    // A directory in the file's place cannot be read as settings, but must not be moved away like
    // a damaged file either.
    std::filesystem::create_directories(folder / "settings/current-user");
    EXPECT_FALSE(store(sample));
    EXPECT_TRUE(std::filesystem::is_directory(folder / "settings/current-user"));
}

TEST_F(Settings, NestingHasAnEnd) {
    ASSERT_TRUE(store(sample));
    EXPECT_FALSE(changeSettings(user, SettingsPath(5000, "deeper"), [](SettingsKey&) { return true; }));
    EXPECT_EQ(readSettings(user, prefs), sample);

    std::string text = "settings 1\n";
    // A reader that called itself for each nested key without a limit would run out of stack on
    // these million lines.
    for (int depth = 0; depth < 1'000'000; depth++)
        text += "key \n";
    folder.write("settings/current-user", text);
    EXPECT_EQ(readSettings(user, {}), std::nullopt);
}

} // namespace
