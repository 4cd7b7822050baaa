#include "Common/Application/Documents/SXSoundCopies.h"

#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// -- One of them

namespace {

std::optional<platform::FileVersion> getVersionOfAnalysis(ZKFilePath* soundPath) {
    ZKFilePath* path = SXSourceWavePool::getSharedPool()->getSXDFilePath(soundPath);
    return platform::fileVersion(path->getPosixPath()->getUTF8String());
}

} // namespace

/// Nobody has deleted it, or saved an analysis of his own beside it.
bool SXSoundCopies::Copy::isAsLeft() const { return path->isFile() && getVersionOfAnalysis(path) == analysisVersion; }

bool SXSoundCopies::Copy::hasPresentAnalysis() const {
    return !sound->needsSXDWrite() && saveCount == sound->getSaveCount();
}

bool SXSoundCopies::Copy::writeAnalysis() {
    if (!SXSourceWavePool::getSharedPool()->writeSXDFileOfCopy(sound, path))
        return false;
    saveCount = sound->getSaveCount();
    analysisVersion = getVersionOfAnalysis(path);
    return true;
}

// -- All of them

const SXSoundCopies::Copy* SXSoundCopies::findCopy(SXSourceWave* sound, ZKFilePath* folder) const {
    const auto copy = std::ranges::find_if(_copies, [&](const Copy& other) {
        return other.sound == sound && other.path->getDirectory()->isEqual(folder);
    });
    return copy == _copies.end() ? nullptr : &*copy;
}

ZKFilePath* SXSoundCopies::find(SXSourceWave* sound, ZKFilePath* folder) const {
    const Copy* copy = findCopy(sound, folder);
    return copy ? copy->path.get() : nullptr;
}

bool SXSoundCopies::hasPresentAnalysis(SXSourceWave* sound, ZKFilePath* folder) const {
    const Copy* copy = findCopy(sound, folder);
    return copy && copy->hasPresentAnalysis();
}

bool SXSoundCopies::contains(SXSourceWave* sound) const {
    return std::ranges::any_of(_copies, [sound](const Copy& copy) { return copy.sound == sound; });
}

void SXSoundCopies::forget(SXSourceWave* sound) {
    std::erase_if(_copies, [sound](const Copy& copy) { return copy.sound == sound; });
}

ZKFilePath* SXSoundCopies::lay(SXSourceWave* sound, ZKFilePath* folder) {
    const Copy* present = findCopy(sound, folder);
    const bool isThere = present && present->isAsLeft();
    if (isThere && present->hasPresentAnalysis())
        return present->path;
    Copy copy = isThere ? *present : Copy{.sound = sound, .path = sound->createCopyInDirectory(folder)};
    if (!copy.path || !copy.writeAnalysis())
        return nullptr;
    if (present)
        _copies.erase(_copies.begin() + (present - _copies.data()));
    return _copies.emplace_back(copy).path;
}
