/*
 * Keeps one tree of settings per root, each in a text file that is read and written as a whole.
 * Changing and deleting share one path: take the root's lock, parse the text, let a callback edit
 * the tree, and replace the file if the text has become different. Reading takes no lock, and
 * relies on the file being replaced atomically. A file that can't be parsed is moved aside before
 * a new one takes its place.
 */
#include "Platform/Settings.h"

#include "Platform/AtomicFile.h"
#include "Platform/Clock.h"
#include "Platform/Errors.h"
#include "Platform/linux/SettingsText.h"
#include "Platform/linux/System.h"
#include "Platform/linux/UserFolders.h"

#include <cstdlib>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>

namespace platform {

namespace {

std::string settingsFolder() {
    const char* chosen = std::getenv("ORVO_SETTINGS_FOLDER");
    // A variable that is set but empty counts as not set.
    if (chosen && *chosen)
        return fromSystemPath(chosen);
    const std::string folder = userFolder("XDG_CONFIG_HOME", ".config");
    return folder.empty() ? folder : folder + "/" + systemName;
}

std::string pathFor(SettingsRoot root) {
    return settingsFolder() + (root == SettingsRoot::currentUser ? "/current-user" : "/local-machine");
}

bool makeSettingsFolder() {
    const std::string folder = toSystemPath(settingsFolder());
    std::error_code error; // seen by the next step
    std::filesystem::create_directories(parentFolder(folder), error);
    return mkdir(folder.c_str(), 0700) == 0 || errno == EEXIST || fail();
}

// Waits for other processes, but not for one that hangs.
File lockSettings(SettingsRoot root) {
    if (!makeSettingsFolder())
        return {};
    // The lock has a file of its own because the settings file is replaced on each write. A lock
    // on that one would stay with the old file and not stop whoever opens the new one.
    File lock = File::open(pathFor(root) + ".lock", {.write = true, .creation = Creation::ifMissing});
    const double giveUpAt = monotonicSeconds() + 10;
    // Tries every 5 milliseconds for about 10 seconds while another holds the lock; any other
    // error ends the wait at once.
    while (lock && flock(lock.handle(), LOCK_EX | LOCK_NB) != 0) {
        if (errno != EWOULDBLOCK || monotonicSeconds() > giveUpAt) {
            fail();
            return {};
        }
        sleepFor(Milliseconds(5));
    }
    return lock;
}

// Empty when the file is missing; nothing when it cannot be read.
std::optional<std::string> readText(const std::string& path) {
    File file = File::open(path);
    if (!file)
        return lastError() == ENOENT ? std::optional(std::string()) : std::nullopt;
    const auto size = file.size();
    if (!size)
        return std::nullopt;
    std::string text(static_cast<size_t>(*size), '\0');
    const auto length = file.readAt(0, text.data(), text.size());
    if (!length)
        return std::nullopt;
    // The file may have yielded fewer bytes than its size promised, and the zeros left at the end
    // must not count as text.
    text.resize(*length);
    return text;
}

bool setAside(const std::string& path) {
    return moveFile(path, path + ".damaged") || moveFile(path, path + uniqueName(".damaged-"));
}

// An empty path gives the root itself. The result points into the tree, so it is good only as long
// as the tree is.
SettingsKey* findKey(SettingsKey& root, const SettingsPath& path) {
    SettingsKey* key = &root;
    for (const std::string& name : path) {
        const auto found = key->keys.find(name);
        if (found == key->keys.end())
            return nullptr;
        key = &found->second;
    }
    return key;
}

bool editTree(SettingsRoot root, const std::function<bool(SettingsKey&)>& edit) {
    const File lock = lockSettings(root);
    if (!lock)
        return false;
    const std::string path = pathFor(root);
    const auto textBefore = readText(path);
    if (!textBefore)
        return false;
    // A missing or empty file means an empty tree. It has to be told apart here, since the parser
    // refuses text without its first line.
    auto tree = textBefore->empty() ? SettingsKey() : readSettingsText(*textBefore);
    const bool isDamaged = !tree;
    if (isDamaged)
        tree.emplace();

    if (!edit(*tree))
        return false;
    const auto text = writeSettingsText(*tree);
    // Writing fails only for keys nested too deeply, hence this error.
    if (!text)
        return fail(ELOOP);
    if (text == textBefore)
        return true;
    if (isDamaged && !setAside(path))
        return false;
    return writeFileAtomically(path, text->data(), text->size());
}

} // namespace

std::optional<SettingsKey> readSettings(SettingsRoot root, const SettingsPath& path) {
    const auto text = readText(pathFor(root));
    if (!text)
        return std::nullopt;
    auto tree = readSettingsText(*text);
    SettingsKey* key = tree ? findKey(*tree, path) : nullptr;
    // A missing file, a damaged one and a missing key all give the same answer.
    if (!key)
        return noAnswer(ENOENT);
    return std::move(*key);
}

bool changeSettings(SettingsRoot root, const SettingsPath& path, const std::function<bool(SettingsKey&)>& change) {
    return editTree(root, [&](SettingsKey& tree) {
        SettingsKey* key = &tree;
        // Keys missing along the path are created on the way. They are saved only if the change
        // returns true.
        for (const std::string& name : path)
            key = &key->keys[name];
        return change(*key);
    });
}

bool deleteSettings(SettingsRoot root, const SettingsPath& path) {
    return editTree(root, [&](SettingsKey& tree) {
        if (path.empty())
            return fail(EINVAL);
        // For the path a, b, c this finds b under a, and then erases c with everything below it.
        SettingsKey* parent = findKey(tree, {path.begin(), path.end() - 1});
        return (parent && parent->keys.erase(path.back()) > 0) || fail(ENOENT);
    });
}

} // namespace platform
