/*
 * Keeps one process-wide set of raw pointers to sound files and tells whether any of them lies at
 * a given path. ZKSoundFile enters itself once opening has got its reader or writers and takes
 * itself out in releaseObjects. The set keeps no file alive, and one lock covers each access.
 */
#include "ZKAudio/SoundFiles/ZKKnownSoundFiles.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKSameFile.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <mutex>
#include <unordered_set>

namespace {

struct Known {
    std::mutex lock; // sounds are opened on many threads
    std::unordered_set<ZKSoundFile*> soundFiles;
};

Known& getKnown() {
    // Never freed, so that a sound file released while the process exits still finds the lock and
    // the set.
    static auto& known = *new Known;
    return known;
}

/// The file itself need not be there.
bool isSamePlace(ZKFilePath* path, ZKFilePath* other) {
    if (!path->getLastPathComponent()->isEqual(other->getLastPathComponent()))
        return false;
    ZKFilePath* folder = path->getDirectory();
    return folder && ZKIsSameFile(folder, other->getDirectory());
}

} // namespace

bool ZKKnownSoundFiles::contains(ZKFilePath* path) {
    const std::lock_guard guard(getKnown().lock);
    return std::ranges::any_of(getKnown().soundFiles,
                               [&](ZKSoundFile* known) { return isSamePlace(path, known->getFilePath()); });
}

void ZKKnownSoundFiles::add(ZKSoundFile* soundFile) {
    const std::lock_guard guard(getKnown().lock);
    getKnown().soundFiles.insert(soundFile);
}

void ZKKnownSoundFiles::remove(ZKSoundFile* soundFile) {
    const std::lock_guard guard(getKnown().lock);
    getKnown().soundFiles.erase(soundFile);
}
