/*
 * Keeps track of the sound files laid as copies in a song's folder, and decides whether such a
 * copy can still be used, needs a new analysis or has to be made again. An entry records the
 * versions of its files and the sound's save count from the time it was laid. The checks compare
 * these with the disk and the sound when they are asked, so an answer holds for that moment.
 * Laying a copy makes or reuses the file, writes the analysis, and then replaces the old entry and
 * drops the request for it.
 */
#include "Common/Application/Documents/SXSoundCopies.h"

#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/Files/ZKFileVersion.h"

#include <algorithm>

// -- One of them

namespace {

std::array<std::optional<platform::FileVersion>, 2> getVersions(ZKSoundFile* file) {
    return {ZKGetFileVersion(file->getFilePathOfChannel(0)), ZKGetFileVersion(file->getFilePathOfChannel(1))};
}

ZKFilePath* getAnalysisPath(ZKSoundFile* file) {
    return SXSourceWavePool::getSharedPool()->getSXDFilePath(file->getFilePath());
}

} // namespace

bool SXSoundCopies::Copy::liesIn(ZKFilePath* folder) const {
    return file->getFilePath()->getDirectory()->isEqual(folder);
}

bool SXSoundCopies::Copy::hasAnalysisAsLeft() const {
    // No file gives an empty version, which differs from a recorded one, so a deleted analysis
    // counts as changed.
    return ZKGetFileVersion(getAnalysisPath(file)) == analysisVersion;
}

bool SXSoundCopies::Copy::canBeOpened() const {
    const ZKRef<ZKSoundFile> present = SXSourceWave::openSoundFileAtPath(file->getFilePath());
    return present && present->isSplitStereo() == file->isSplitStereo();
}

/// Also where another program has worked it over, and left a sound. Another one that has its name now has an analysis
/// of its own.
bool SXSoundCopies::Copy::isThere() const {
    // The file is opened only when its versions differ; then the untouched analysis has to vouch
    // for it.
    return getVersions(file) == versions || (hasAnalysisAsLeft() && canBeOpened());
}

/// Nobody has saved an analysis of his own beside it, and the song plays no other sound in its place.
bool SXSoundCopies::Copy::isAsLeft() const {
    return isThere() && hasAnalysisAsLeft() && identity.mayBe(sound->getSoundIdentity());
}

bool SXSoundCopies::Copy::hasPresentAnalysis() const {
    return isAsLeft() && !sound->needsSXDWrite() && saveCount == sound->getSaveCount();
}

bool SXSoundCopies::Copy::writeAnalysis() {
    if (!SXSourceWavePool::getSharedPool()->writeSXDFileOfCopy(sound, file->getFilePath()))
        return false;
    // Both are read after the write, so that they describe the new analysis. A failed write leaves
    // the old record as it was.
    saveCount = sound->getSaveCount();
    analysisVersion = ZKGetFileVersion(getAnalysisPath(file));
    return true;
}

// -- All of them

const SXSoundCopies::Copy* SXSoundCopies::findCopy(SXSourceWave* sound, ZKFilePath* folder) const {
    const auto copy =
        std::ranges::find_if(_copies, [&](const Copy& other) { return other.sound == sound && other.liesIn(folder); });
    // Points into _copies and is valid until that vector changes.
    return copy == _copies.end() ? nullptr : &*copy;
}

ZKFilePath* SXSoundCopies::find(SXSourceWave* sound, ZKFilePath* folder) const {
    const Copy* copy = findCopy(sound, folder);
    return copy && copy->isThere() ? copy->file->getFilePath() : nullptr;
}

bool SXSoundCopies::hasPresentAnalysis(SXSourceWave* sound, ZKFilePath* folder) const {
    const Copy* copy = findCopy(sound, folder);
    return copy && copy->hasPresentAnalysis();
}

bool SXSoundCopies::contains(SXSourceWave* sound) const {
    return std::ranges::any_of(_copies, [sound](const Copy& copy) { return copy.sound == sound; }) ||
           std::find(_missingCopies.begin(), _missingCopies.end(), sound) != _missingCopies.end();
}

std::vector<SXSourceWave*> SXSoundCopies::findCorrectedSounds(ZKFilePath* folder) const {
    std::vector<SXSourceWave*> sounds;
    for (const Copy& copy : _copies)
        if (copy.saveCount != copy.sound->getSaveCount() && copy.liesIn(folder))
            sounds.push_back(copy.sound);
    return sounds;
}

void SXSoundCopies::forget(SXSourceWave* sound) {
    std::erase_if(_copies, [sound](const Copy& copy) { return copy.sound == sound; });
    std::erase(_missingCopies, sound);
}

void SXSoundCopies::forgetAll() {
    _copies.clear();
    _missingCopies.clear();
}

std::optional<SXSoundCopies::Copy> SXSoundCopies::makeCopy(SXSourceWave* sound, ZKFilePath* folder) {
    ZKFilePath* path = sound->createCopyInDirectory(folder);
    const ZKRef<ZKSoundFile> file = path ? SXSourceWave::openSoundFileAtPath(path) : nullptr;
    if (!file)
        return std::nullopt;
    file->close();
    // The save count stays 0 and the analysis version empty until writeAnalysis fills them, so lay
    // stores the copy after that.
    return Copy{.sound = sound, .file = file, .identity = sound->getSoundIdentity(), .versions = getVersions(file)};
}

ZKFilePath* SXSoundCopies::lay(SXSourceWave* sound, ZKFilePath* folder) {
    const Copy* present = findCopy(sound, folder);
    if (present && present->hasPresentAnalysis())
        return present->file->getFilePath();
    // When the sound is at save 4 and the copy at save 3, the audio file is kept and its analysis
    // alone is written again.
    const bool isKept = present && present->isAsLeft();
    std::optional<Copy> copy = isKept ? *present : makeCopy(sound, folder);
    if (!copy)
        return nullptr;
    // This works on a local copy of the entry, so after a failure _copies is unchanged.
    if (!copy->writeAnalysis()) {
        if (!isKept) // the next time would lay another one beside it
            copy->file->deleteFiles();
        return nullptr;
    }
    // Nothing above has changed _copies, so present still points into it; the append below could
    // move the entries.
    if (present)
        _copies.erase(_copies.begin() + (present - _copies.data()));
    std::erase(_missingCopies, sound);
    return _copies.emplace_back(*copy).file->getFilePath();
}
