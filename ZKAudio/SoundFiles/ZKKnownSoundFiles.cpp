#include "ZKAudio/SoundFiles/ZKKnownSoundFiles.h"

#include "Platform/Files.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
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
    static auto& known = *new Known;
    return known;
}

bool isSameFolder(ZKFilePath* folder, ZKFilePath* other) {
    return folder && other && folder->getPosixPath() && other->getPosixPath() &&
           platform::isSameFile(folder->getPosixPath()->getUTF8String(), other->getPosixPath()->getUTF8String());
}

/// The file itself need not be there.
bool isSamePlace(ZKFilePath* path, ZKFilePath* other) {
    return path->isEqual(other) || (path->getLastPathComponent()->isEqual(other->getLastPathComponent()) &&
                                    isSameFolder(path->getDirectory(), other->getDirectory()));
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
