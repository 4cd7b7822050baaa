#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXNameOfSoundCopy.h"
#include "Common/Model/SourceWaves/SXSoundChecksum.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Platform/OwnFiles.h"
#include "Platform/Storing.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKFindFile.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <utility>
#include <vector>

// Where a sound file may be that is not where it was: documents are copied, folders get other names.

namespace {

ZKFilePath* findFile(ZKFilePath* path) {
    const bool canLook = SXSourceWavePool::getSharedPool()->canLookFor(path->getPosixPath());
    ZKFilePath* file = canLook ? ZKFindFile(path) : nullptr;
    return file && file->isFile() ? file : nullptr;
}

/// One that comes from a disk where the case of letters does not count. Null where several could be meant.
ZKFilePath* findFileIgnoringCase(ZKFilePath* path) {
    ZKString* name = path->getLastPathComponent();
    ZKFilePath* found = nullptr;
    for (ZKFilePath* file : ZKEach<ZKFilePath>(path->getDirectory()->getDirectoryContent())) {
        if (!file->getLastPathComponent()->isCaseInsensitiveEqualTo(name) || !file->isFile())
            continue;
        if (found)
            return nullptr;
        found = file;
    }
    return found;
}

/// Null unless the path lies in that folder.
ZKString* replaceFolder(ZKString* path, ZKString* folder, ZKString* newFolder) {
    if (!folder || !newFolder)
        return nullptr;
    // The separator belongs to the folder: "/Song" holds nothing of "/Songs".
    ZKString* beginning = folder->getStringByAppendingPathComponent(""_zk);
    if (!path->hasPrefix(beginning))
        return nullptr;
    return newFolder->getStringByAppendingPathComponent(path->getSubstringFromIndex(beginning->getLength()));
}

ZKString* getPathWithoutLinks(ZKString* path) {
    return ZKString::createWithUTF8String(platform::pathWithoutLinks(path->getUTF8String()));
}

/// Where a sound is that lay beside a document, or somewhere below its folder, and has come along with it. The
/// document's own folder for sounds has its present name, and comes first: that of the former name may belong to
/// another document by now. Null when there is none.
template <class Test>
ZKFilePath* followDocument(ZKString* path, ZKString* formerDocument, ZKString* document, Test&& isWanted) {
    const std::pair<ZKString*, ZKString*> places[] = {
        {SXSourceWavePool::getSoundFolderOfDocument(formerDocument),
         SXSourceWavePool::getSoundFolderOfDocument(document)},
        {formerDocument->getStringByDeletingLastPathComponent(), document->getStringByDeletingLastPathComponent()}};
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    for (const auto& [formerFolder, folder] : places) {
        if (folder->isEqual(formerFolder))
            continue;
        ZKString* moved = replaceFolder(path, formerFolder, folder);
        // Another song may have opened the sound by way of a link.
        if (!moved && pool->canLookFor(formerDocument) && pool->canLookFor(path))
            moved = replaceFolder(getPathWithoutLinks(path), getPathWithoutLinks(formerFolder), folder);
        if (ZKFilePath* file = moved ? findFile(ZKFilePath::createWithPosixPath(moved)) : nullptr;
            file && isWanted(file))
            return file;
    }
    return nullptr;
}

bool isRoot(const ZKString* folder) { return folder->getLength() <= 1; }

/// The folder may have moved into that of the document, with the same folders below it. So "/Old/Takes/Vox/1.wav" is
/// looked for as "Vox/1.wav", then as "Takes/Vox/1.wav".
template <class Test>
ZKFilePath* searchFolders(ZKFilePath* documentFolder, ZKString* path, Test&& isWanted) {
    ZKString* rest = path->getLastPathComponent();
    ZKString* folder = path->getStringByDeletingLastPathComponent();
    for (;;) {
        ZKString* name = folder->getLastPathComponent();
        if (!name || name->getLength() == 0 || name->isEqual(folder))
            return nullptr;
        rest = name->getStringByAppendingPathComponent(rest);
        if (ZKFilePath* file = findFile(documentFolder->getPathToFileWithName(rest)); isWanted(file))
            return file;
        folder = folder->getStringByDeletingLastPathComponent();
    }
}

} // namespace

ZKString* SXSourceWavePool::getSoundFolderOfDocument(ZKString* documentPath) {
    return ZKString::createWithFormat("%@ Audio", documentPath);
}

void SXSourceWavePool::setDocumentPaths(ZKString* storedPath, ZKString* currentPath) {
    _storedDocumentPath = storedPath;
    _currentDocumentPath = currentPath;
}

void SXSourceWavePool::forgetDroppedSoundFiles() { _droppedSoundFilePaths->removeAllObjects(); }

void SXSourceWavePool::forgetMissingSounds() {
    for (ZKList* list :
         {_droppedSoundFilePaths.get(), _droppedFileArchiveIdentifiers.get(), _chosenSoundFilePaths.get(),
          _refusedSoundFiles.get(), _newSoundFiles.get(), _firstDetectedFiles.get()})
        list->removeAllObjects();
    _locatedFiles->removeAllObjects();
    _oldPrefix = nullptr;
    _newPrefix = nullptr;
}

bool SXSourceWavePool::canLookFor(ZKString* path) {
    const std::string folder = path->getStringByDeletingLastPathComponent()->getUTF8String();
    const std::string answers = "has answered: " + folder;
    const std::string isLost = "has not answered: " + folder;
    if (_readingQuestions.isAnswered(answers))
        return true;
    const bool wasLost = _readingQuestions.isAnswered(isLost); // it may have come back while the user was asked
    const bool canLook = platform::canLookInto(folder, wasLost ? platform::shortWait : platform::longestAwakening);
    _readingQuestions.note(canLook ? answers : isLost);
    return canLook;
}

bool SXSourceWavePool::hasChosenSoundFiles() const { return _chosenSoundFilePaths->getCount() > 0; }

bool SXSourceWavePool::isDetectedAnew(SXSourceWave* sourceWave) const {
    return sourceWave && _newSoundFiles->containsObject(sourceWave->getSoundFilePath());
}

ZKString* SXSourceWavePool::relocatePathForMovedDocument(ZKString* path) {
    if (!_storedDocumentPath || !_currentDocumentPath)
        return path;
    ZKFilePath* moved = followDocument(path, _storedDocumentPath, _currentDocumentPath, [&](ZKFilePath* file) {
        return !_readingQuestions.isAnswered(getKeyOfRefusal(file, path));
    });
    return moved ? moved->getPosixPath() : path;
}

bool SXSourceWavePool::followMovedDocument(SXSourceWave* sourceWave, ZKFilePath* formerDocument, ZKFilePath* document) {
    // Of most sounds nothing lies at the other place, and none is read for that: a song may have hundreds.
    const auto hasMovedTo = [sourceWave](ZKFilePath* file) {
        if (!isSoundFileMissing(sourceWave) && !sourceWave->hasOtherSoundFile())
            return false;
        const ZKRef<ZKSoundFile> soundFile = SXSourceWave::openSoundFileAtPath(file);
        return soundFile && sourceWave->isAsLongAs(soundFile) &&
               SXCalcSoundChecksum(soundFile) == sourceWave->getSoundChecksum();
    };
    ZKFilePath* moved = followDocument(sourceWave->getSoundFilePath()->getPosixPath(), formerDocument->getPosixPath(),
                                       document->getPosixPath(), hasMovedTo);
    if (!moved || !sourceWave->moveToSoundFile(moved))
        return false;
    if (sourceWave->needsSXDWrite())
        writeSXDFile(sourceWave);
    for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(sourceWave->getWaveSegments()))
        segment->syncPlaySegment();
    return true;
}

ZKFilePath* SXSourceWavePool::searchMissingSoundFile(ZKString* path) {
    ZKString* name = path->getLastPathComponent();
    ZKFilePath* readPath = SXSourceWave::getCurrentReadPath();
    ZKFilePath* folder = readPath ? readPath->getDirectory() : nullptr;
    const auto isWanted = [this, path](ZKFilePath* file) {
        return file && !containsFile(_refusedSoundFiles, file) &&
               !_readingQuestions.isAnswered(getKeyOfRefusal(file, path)) && !getReadingProblem(file);
    };
    std::vector<ZKFilePath*> placesBesideDocument;
    if (folder) {
        ZKFilePath* copies = folder->getPathToFileWithName(getSoundFolderOfDocument(readPath->getLastPathComponent()));
        placesBesideDocument = {copies->getPathToFileWithName(name),
                                copies->getPathToFileWithName(SXGetNameOfSoundCopy(name)),
                                folder->getPathToFileWithName(name)};
    }
    std::vector<ZKFilePath*> places = {ZKFilePath::createWithPosixPath(path)}; // its name may have another form now
    places.insert(places.end(), placesBesideDocument.begin(), placesBesideDocument.end());
    if (ZKString* moved = replaceFolder(path, _oldPrefix, _newPrefix))
        places.push_back(ZKFilePath::createWithPosixPath(moved));
    for (ZKFilePath* place : places)
        if (ZKFilePath* file = findFile(place); isWanted(file))
            return file;
    if (ZKFilePath* file = folder ? searchFolders(folder, path, isWanted) : nullptr)
        return file;
    for (ZKFilePath* place : placesBesideDocument)
        if (ZKFilePath* file = findFileIgnoringCase(place); isWanted(file))
            return file;
    return nullptr;
}

/// What is left of both when the names that they end with alike are gone.
void SXSourceWavePool::learnRelocationPrefixes(ZKString* chosenPath, ZKString* missingPath) {
    ZKString* newFolder = chosenPath;
    ZKString* oldFolder = missingPath;
    while (ZKIsSameName(newFolder->getLastPathComponent(), oldFolder->getLastPathComponent())) {
        newFolder = newFolder->getStringByDeletingLastPathComponent();
        oldFolder = oldFolder->getStringByDeletingLastPathComponent();
        if (isRoot(newFolder) || isRoot(oldFolder))
            return;
    }
    if (oldFolder == missingPath)
        return; // one sound with a new name tells nothing about others
    _oldPrefix = oldFolder;
    _newPrefix = newFolder;
    ZKLog("%s", _oldPrefix.get());
    ZKLog("%s", _newPrefix.get());
}
