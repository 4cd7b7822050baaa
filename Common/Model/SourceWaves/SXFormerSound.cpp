#include "Common/Model/SourceWaves/SXFormerSound.h"

#include "Common/Model/SourceWaves/SXSoundChecksum.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Files/ZKFileVersion.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <utility>
#include <vector>

bool SXHasSampleCount(ZKSoundFile* soundFile, int32_t sampleCount) {
    if (soundFile->getSampleCount() == sampleCount)
        return true;
    ZKDictionary* info = soundFile->getInfoDictionary();
    ZKNumber* count = info ? info->getObjectForKey<ZKNumber>("Sonoptic1WaveSampleCount"_zk) : nullptr;
    return soundFile->getFileType() == ZKSoundFileWAVE && count && count->getIntValue() == sampleCount;
}

bool SXIsSound(ZKFilePath* file, SXSoundOfNotes sound) {
    const ZKRef<ZKSoundFile> soundFile = file->isFile() ? SXSourceWave::openSoundFileAtPath(file) : nullptr;
    return soundFile && (sound.sampleCount == 0 || SXHasSampleCount(soundFile, sound.sampleCount)) &&
           SXCalcSoundChecksum(soundFile) == sound.checksum;
}

namespace {

/// A checksum of 0 stands for any. All of the sound is only read where its analysis doesn't tell.
bool mayHaveContent(ZKFilePath* file, uint32_t checksum) {
    const ZKRef<ZKSoundFile> soundFile = checksum != 0 ? SXSourceWave::openSoundFileAtPath(file) : nullptr;
    if (!soundFile)
        return checksum == 0;
    const SXSoundContent known =
        SXSoundContent::readFromAnalysis(SXSourceWavePool::getSharedPool()->getSXDFilePath(file), soundFile);
    const bool isPresent = known.checksum != 0 && known.written == SXGetTimeOfWriting(soundFile);
    return checksum == (isPresent ? known.checksum : SXSoundContent::read(soundFile).checksum);
}

ZKFilePath* findSound(ZKFilePath* folder, ZKFileType* type, SXSoundOfNotes sound) {
    for (ZKFilePath* file : ZKEach<ZKFilePath>(folder->getDirectoryContent()))
        if (file->getFileType()->isEqual(type) && SXIsSound(file, sound) && mayHaveContent(file, sound.contentChecksum))
            return file;
    return nullptr;
}

/// Also one that was renamed, as "Song.sar Audio (1)".
bool mayBeSoundFolder(ZKFilePath* folder) {
    return folder->getLastPathComponent()->containsString(SXSourceWavePool::getSoundFolderOfDocument(""_zk)) &&
           folder->isDirectory();
}

} // namespace

ZKFilePath* SXFindFormerSound(ZKFilePath* present, SXSoundOfNotes sound) {
    ZKFilePath* folder = present->getDirectory();
    if (ZKFilePath* file = findSound(folder, present->getFileType(), sound))
        return file;
    for (ZKFilePath* place : {folder, folder->getDirectory()})
        for (ZKFilePath* other : ZKEach<ZKFilePath>(place ? place->getDirectoryContent() : nullptr))
            if (ZKFilePath* file = mayBeSoundFolder(other) ? findSound(other, present->getFileType(), sound) : nullptr)
                return file;
    return nullptr;
}

// -- Its analysis

namespace {

/// Those beside this place that were written for a sound.
std::vector<ZKFilePath*> findAnalyses(ZKFilePath* place, const SXSoundIdentity& sound) {
    std::vector<ZKFilePath*> analyses;
    for (ZKFilePath* file : ZKEach<ZKFilePath>(place->getDirectory()->getDirectoryContent()))
        if (file->getFileType()->isEqual(place->getFileType()) && SXReadSoundIdentity(file).mayBe(sound))
            analyses.push_back(file);
    return analyses;
}

/// False where nobody has touched it since the program made it by itself, and could do so again.
bool mayBeCorrected(ZKFilePath* analysis) {
    const auto hasMark = [=](ZKString* mark) { return ZKNew<ZKUnarchiver>()->hasChunk(analysis, mark); };
    return !hasMark("AUTO"_zk) && !hasMark("EXPT"_zk);
}

/// The last one has most corrections, if it has any.
std::pair<bool, int64_t> getValue(ZKFilePath* analysis) {
    const auto version = ZKGetFileVersion(analysis);
    return {mayBeCorrected(analysis), version ? version->modified : 0};
}

} // namespace

void SXBringAnalysisOfFormerSound(ZKFilePath* place, const SXSoundIdentity& sound) {
    if (place->isFile())
        return;
    const std::vector<ZKFilePath*> analyses = findAnalyses(place, sound);
    const auto best = std::ranges::max_element(analyses, {}, getValue);
    if (best != analyses.end())
        (*best)->copyToPath(place);
}

namespace {

bool hasSameContent(ZKFilePath* file, ZKFilePath* other) {
    if (file->getFileSize() != other->getFileSize())
        return false;
    const ZKRef<ZKData> content = ZKData::createWithContentsOfFile(file);
    const ZKRef<ZKData> otherContent = ZKData::createWithContentsOfFile(other);
    return content && otherContent && std::ranges::equal(ZKLockedBytes(content), ZKLockedBytes(otherContent));
}

/// No sound is called like that without its extension, so that nobody takes it for the analysis of one. A copy that
/// nobody has corrected gives way: a wave editor may write a sound again and again. Null when too many others are
/// there.
ZKFilePath* findPathForCopy(ZKFilePath* analysis) {
    constexpr int32_t greatestNumber = 9999;
    constexpr int32_t greatestLength = 50; // of a name, which any disk takes with what is added
    ZKString* name = analysis->getLastPathComponentWithoutExtension()->getAbbreviatedFileName(
        ZKString::AbbreviatesMiddle, greatestLength);
    for (int32_t number = 1; number <= greatestNumber; ++number) {
        ZKString* mark = number == 1 ? "former"_zk : ZKString::createWithFormat("former %i", number);
        ZKFilePath* path = analysis->getDirectory()->getPathToFileWithName(
            ZKString::createWithFormat("%@ (%@).%@", name, mark, analysis->getFileExtension()));
        if (!path->isDirectory() && (!path->isFile() || !mayBeCorrected(path)))
            return path;
    }
    return nullptr;
}

/// Unless the folder has the same already.
bool keepCopy(ZKFilePath* analysis, const SXSoundIdentity& sound) {
    const auto isSame = [analysis](ZKFilePath* other) {
        return !other->isEqual(analysis) && hasSameContent(other, analysis);
    };
    if (std::ranges::any_of(findAnalyses(analysis, sound), isSame))
        return true;
    ZKFilePath* copy = findPathForCopy(analysis);
    return copy && analysis->copyToPath(copy);
}

/// Where its name tells so.
bool liesInSoundFolder(ZKFilePath* file) {
    ZKString* extension = file->getDirectory()->getFileExtension(); // that of the song, and what is behind it
    return extension && extension->containsString(SXSourceWavePool::getSoundFolderOfDocument(""_zk));
}

} // namespace

// Elsewhere, other programs write their sounds again and again, and nobody wants a copy of what was only detected.
bool SXKeepAnalysisOfOtherSound(ZKFilePath* place, SXSourceWave* sourceWave) {
    const SXSoundIdentity former = place->isFile() ? SXReadSoundIdentity(place) : SXSoundIdentity();
    if (former.checksum == 0 || sourceWave->mayHaveNotesOfSound(former)) // with what was corrected in them
        return true;
    if (!liesInSoundFolder(place) && !mayBeCorrected(place))
        return true;
    return keepCopy(place, former);
}

bool SXMayLoseAnalysis(ZKFilePath* analysis, ZKFilePath* soundFilePath) {
    const SXSoundIdentity sound = SXReadSoundIdentity(analysis);
    const bool isOther = sound.checksum == 0 || SXIsAnalysisOfOtherSound(analysis, soundFilePath);
    return !mayBeCorrected(analysis) || (isOther && keepCopy(analysis, sound));
}
