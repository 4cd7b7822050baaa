#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>

// What a document stores of its sounds beside their references.

namespace {

ZKString* getSampleCountsKey() { return "SXSampleCounts"_zk; } // by the paths of the references

/// Texts that cannot change are decoded before all else.
ZKString* getReferencePath(const SXSourceWave* sourceWave) {
    ZKFilePath* path = sourceWave->getSoundFilePath();
    return path && path->getPosixPath() ? path->getPosixPath()->getImmutableString() : nullptr;
}

void store(ZKDictionary* documentInfo, ZKString* key, ZKObject* value, bool isEmpty) {
    if (isEmpty)
        documentInfo->removeObjectForKey(key);
    else
        documentInfo->setObjectForKey(value, key);
}

} // namespace

// -- Writing

void SXSourceWavePool::storeSoundsOfDocument(ZKDictionary* documentInfo, ZKList* sourceWaves) {
    const ZKRef<ZKDictionary> sampleCounts = ZKNew<ZKDictionary>();
    for (const SXSourceWave* sourceWave : ZKEach<SXSourceWave>(sourceWaves))
        if (ZKString* path = getReferencePath(sourceWave); path && !sourceWave->getFileArchiveIdentifier())
            sampleCounts->setObjectForKey(ZKNumber::createWithInt(sourceWave->getSampleCount()), path);
    store(documentInfo, getSampleCountsKey(), sampleCounts, sampleCounts->getCount() == 0);
}

// -- Reading

void SXSourceWavePool::checkSoundsOfDocument(ZKCoder* coder, ZKDictionary* documentInfo) {
    if (!_readingQuestions.isReading())
        return;
    const ZKRef<ZKDictionary> soundFiles = coder->getUserInfo()->getObjectForKey<ZKDictionary>("SoundFiles"_zk);
    if (soundFiles)
        checkFoundSoundFiles(soundFiles, documentInfo->getObjectForKey<ZKDictionary>(getSampleCountsKey()));
}

/// The search goes by names, and many sounds are called "01.wav".
void SXSourceWavePool::checkFoundSoundFiles(ZKDictionary* soundFiles, ZKDictionary* sampleCounts) {
    const auto isFoundBySearch = [this](ZKString* path) {
        return _locatedFiles->containsKey(path) && !_chosenSoundFilePaths->containsObject(path);
    };
    const auto hasOtherLength = [&](ZKString* path, ZKFilePath* file) {
        auto* count = sampleCounts ? sampleCounts->getObjectForKey<ZKNumber>(path) : nullptr;
        const SXSourceWave* sourceWave = findSourceWave(file);
        return count && sourceWave && sourceWave->getSampleCount() != count->getIntValue();
    };
    const ZKRef<ZKList> usedFiles = ZKNew<ZKList>();
    for (const bool isSearched : {false, true}) {
        for (ZKString* path : ZKEach<ZKString>(soundFiles->getKeys())) {
            auto* file = soundFiles->getObjectForKey<ZKFilePath>(path);
            if (isFoundBySearch(path) != isSearched)
                continue;
            if (isSearched && (containsFile(usedFiles, file) || hasOtherLength(path, file)))
                refuseFoundFile(file, path);
            usedFiles->addObject(file);
        }
    }
}

bool SXSourceWavePool::containsFile(ZKList* files, ZKFilePath* file) {
    return std::ranges::any_of(*files,
                               [file](ZKObject* other) { return isSameFile(file, static_cast<ZKFilePath*>(other)); });
}

void SXSourceWavePool::refuseFoundFile(ZKFilePath* soundFilePath, ZKString* path) {
    const auto refuse = [this, file = ZKRef<ZKFilePath>(soundFilePath), missing = ZKRef<ZKString>(path)] {
        if (SXSourceWave* sourceWave = findSourceWave(file))
            removeSourceWaveIfUnused(sourceWave);
        _refusedSoundFiles->addObject(file);
        _locatedFiles->removeObjectForKey(missing);
        return 0;
    };
    ZKString* key = ZKString::createWithFormat("%@ is not %@", soundFilePath->getPosixPath(), path);
    _readingQuestions.ask(key->getUTF8String(), refuse);
}
