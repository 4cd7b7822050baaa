/*
 * Turns the path of one place in an archive into an entry number and passes that on to the
 * archive. Methods that ask about the entry hold the archive's lock and go through findEntry,
 * which searches again only when the table's version differs from the remembered one. Entry 0 is
 * the root, so a result is tested for being present, not for being nonzero. Opening a file hands
 * this path to a ZKFileArchiveFile.
 */
#include "ZKFoundation/Files/ZKFileArchiveFilePath.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFileArchiveFile.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLock.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKDate.h"

#include <mutex>

ZK_DESCRIBE(ZKFileArchiveFilePath);

// A path that was made by the name of its class leads into an archive that is closed.
void ZKFileArchiveFilePath::initObject() {
    // Made once and never released, so a path made by class name has an archive too, and the lock
    // can be taken without a null check.
    static ZKFileArchive* const closedArchive = ZKNew<ZKFileArchive>().detach();
    Inherited::initObject();
    _archive = closedArchive;
    _posixPath = "/"_zk;
}

namespace {

// One spelling for each path: a single "/" before each name, and none at the end.
ZKString* normalizePosixPath(ZKString* posixPath) {
    const std::u16string_view path = posixPath->getUniCharsView();
    // The lone "/" ends in a slash but must keep it, hence the test for length 1. "/a//b/" is
    // split and becomes "/a/b".
    if (path.size() == 1 || (path.find(u"//") == path.npos && path.back() != u'/'))
        return posixPath->getImmutableString();
    ZKList* names = posixPath->splitByString("/"_zk, true);
    return ZKString::createWithFormat("/%@", ZKString::createByJoiningComponents(names, "/"_zk));
}

} // namespace

ZKFileArchiveFilePath* ZKFileArchiveFilePath::createWithArchive(ZKFileArchive* archive, ZKString* posixPath) {
    ZKRef<ZKFileArchiveFilePath> path = ZKNew<ZKFileArchiveFilePath>();
    path->_archive = archive;
    path->_posixPath = normalizePosixPath(posixPath);
    return path.autorelease();
}

ZKFileArchiveFilePath* ZKFileArchiveFilePath::createWithEntry(ZKFileArchive* archive, ZKString* posixPath,
                                                              uint32_t entryNumber) {
    ZKFileArchiveFilePath* path = createWithArchive(archive, posixPath);
    path->_entryNumber = entryNumber;
    // Marks the number as current without a search. The lock must be held since the number was
    // found, or an outdated number could pass for a current one.
    path->_tableVersion = archive->getTableVersion();
    return path;
}

// A failed search is remembered as well, so a missing path costs no further search until the table
// changes. A number found at version 12 is looked up anew at version 13, whichever entry was
// changed.
std::optional<uint32_t> ZKFileArchiveFilePath::findEntry() {
    if (_tableVersion != _archive->getTableVersion()) {
        _entryNumber = _archive->resolvePosixPath(_posixPath);
        _tableVersion = _archive->getTableVersion();
    }
    return _entryNumber;
}

bool ZKFileArchiveFilePath::isEqual(ZKObject* object) {
    ZKFileArchiveFilePath* other = ZKCast<ZKFileArchiveFilePath>(object);
    if (!other || other->_archive != _archive)
        return false;
    std::lock_guard guard(*_archive->getLock());
    const std::optional<uint32_t> entry = findEntry();
    // Two present paths are equal when they lead to the same entry; two missing ones when their
    // text agrees. A present and a missing path differ, so the answer can change with the archive.
    return entry ? entry == other->findEntry() : !other->findEntry() && _posixPath->isEqual(other->_posixPath);
}

uint32_t ZKFileArchiveFilePath::getHash() { return _posixPath->getHash(); }

ZKString* ZKFileArchiveFilePath::getPosixPath() {
    std::lock_guard guard(*_archive->getLock());
    // Null stands for a closed archive; getDirectory, getPathToFileWithName and findFileNextTo
    // stop on it.
    return _archive->isOpen() ? _posixPath.get() : nullptr;
}

// -- What the path names

/// What is missing may have come with a new file of the archive.
bool ZKFileArchiveFilePath::isFile() {
    std::lock_guard guard(*_archive->getLock());
    const auto isThere = [this] { return _archive->isOpen() && findEntry() && _archive->isFile(*findEntry()); };
    // A file found at once costs no check for changes; the second look needs followChanges to
    // answer true.
    return isThere() || (_archive->followChanges() && isThere());
}

bool ZKFileArchiveFilePath::isDirectory() {
    std::lock_guard guard(*_archive->getLock());
    return _archive->isOpen() && findEntry() && _archive->isDirectory(*findEntry());
}

int64_t ZKFileArchiveFilePath::getFileSize() {
    std::lock_guard guard(*_archive->getLock());
    const bool isFound = _archive->isOpen() && findEntry();
    return isFound ? static_cast<int64_t>(_archive->getFileSizeOfEntry(*findEntry())) : 0;
}

ZKDate* ZKFileArchiveFilePath::getCreationDate() { return getModificationDate(); }

ZKDate* ZKFileArchiveFilePath::getModificationDate() {
    std::lock_guard guard(*_archive->getLock());
    return findEntry() ? _archive->getDateOfEntry(*findEntry()) : nullptr;
}

// Lies below 2'147'483'647, the position up to which choosePlace lets new data reach.
int32_t ZKFileArchiveFilePath::getSizeLimit() { return 2'000'000'000; }

// -- Other paths

ZKList* ZKFileArchiveFilePath::getDirectoryContent() {
    std::lock_guard guard(*_archive->getLock());
    // Comes before the search, so that the list shows the archive as it is now. Null means closed,
    // while a missing folder gives an empty list.
    _archive->followChanges();
    if (!_archive->isOpen())
        return nullptr;
    return findEntry() ? _archive->getEntriesOfDirectory(*findEntry()) : ZKNew<ZKList>().autorelease();
}

ZKFilePath* ZKFileArchiveFilePath::getDirectory() {
    ZKString* posixPath = getPosixPath();
    // The root "/" has length 1 and no folder above it.
    if (!posixPath || posixPath->getLength() < 2)
        return nullptr;
    return _archive->getFilePathForPosixPath(posixPath->getStringByDeletingLastPathComponent());
}

ZKFilePath* ZKFileArchiveFilePath::getRootDirectory() { return _archive->getRootFilePath(); }

ZKFilePath* ZKFileArchiveFilePath::getPathToFileWithNameAndType(ZKString* name, ZKString* extension) {
    return isDirectory() ? getPathToFileWithName(getNameWithExtension(name, extension)) : nullptr;
}

ZKFilePath* ZKFileArchiveFilePath::getPathToFileWithName(ZKString* name) {
    ZKString* posixPath = getPosixPath();
    return posixPath ? _archive->getFilePathForPosixPath(posixPath->getStringByAppendingPathComponent(name)) : nullptr;
}

ZKFilePath* ZKFileArchiveFilePath::findFileNextTo(ZKFilePath* other) {
    ZKString* otherPath = other ? other->getPosixPath() : nullptr;
    if (!otherPath || !getPosixPath())
        return nullptr;
    // With this path "/a/x.txt" and the other "/b/y.txt", the candidate is "/b/x.txt", looked up
    // in this archive.
    ZKString* directory = otherPath->getStringByDeletingLastPathComponent();
    ZKFilePath* path =
        createWithArchive(_archive, directory->getStringByAppendingPathComponent(getLastPathComponent()));
    return path->isFile() ? path : nullptr;
}

ZKFilePath* ZKFileArchiveFilePath::findFileWithNameAndType(ZKString* name, ZKString* extension) {
    std::lock_guard guard(*_archive->getLock());
    const bool isFound = _archive->isOpen() && findEntry();
    return isFound ? _archive->findFileInDirectory(*findEntry(), name, extension) : nullptr;
}

ZKList* ZKFileArchiveFilePath::findFilesWithType(ZKFileType* fileType) {
    std::lock_guard guard(*_archive->getLock());
    _archive->followChanges();
    if (!_archive->isOpen())
        return nullptr;
    // Captures nothing: the extensions arrive through the untyped argument passed below, so the
    // cast must match what is passed there.
    const auto hasType = [](ZKFileArchive* archive, uint32_t entryNumber, void* extensions) {
        return static_cast<ZKList*>(extensions)
            ->containsObject(archive->getNameOfEntry(entryNumber)->getPathExtension());
    };
    return findEntry() ? _archive->getEntriesOfDirectory(*findEntry(), hasType, fileType->getExtensions())
                       : ZKNew<ZKList>().autorelease();
}

// -- Changes

bool ZKFileArchiveFilePath::isWritable() {
    if (!_archive->isReadOnly())
        return _archive->isOpen();
    ZKLog("Archive is readonly");
    return false;
}

bool ZKFileArchiveFilePath::deleteFile() {
    std::lock_guard guard(*_archive->getLock());
    if (!isWritable())
        return false;
    const std::optional<uint32_t> entry = findEntry();
    // Nothing there counts as deleted; a folder is refused.
    return !entry || (_archive->isFile(*entry) && _archive->deleteEntry(*entry));
}

bool ZKFileArchiveFilePath::deleteDirectory() {
    std::lock_guard guard(*_archive->getLock());
    // Here a missing folder is a failure. Deletion stops at the first entry that fails, and what
    // went before stays deleted. For entry 0 the content goes and the root remains.
    return isWritable() && findEntry() && _archive->deleteEntryTree(*findEntry());
}

bool ZKFileArchiveFilePath::createDirectory() {
    std::lock_guard guard(*_archive->getLock());
    if (!isWritable())
        return false;
    const std::optional<uint32_t> entry = findEntry();
    // An existing folder is a success, an existing file is not.
    return entry ? _archive->isDirectory(*entry) : _archive->createDirectoryPath(_posixPath);
}

bool ZKFileArchiveFilePath::createDirectoryPath() { return createDirectory(); }

bool ZKFileArchiveFilePath::moveToPath(ZKFilePath* destination) {
    ZKFilePath* target = getTargetInDestination(destination);
    // Held here while the move runs and taken over only when it succeeds, so a failed move leaves
    // this path as it was.
    ZKRef<ZKString> posixPath = target ? target->getPosixPath() : nullptr;
    if (!posixPath || !Inherited::moveToPath(destination))
        return false;
    _posixPath = posixPath;
    // Forces a new search: the remembered number belongs to the former path, and its version may
    // still be the table's.
    _tableVersion = 0;
    return true;
}

// -- Content

ZKFile* ZKFileArchiveFilePath::openFileForReading() {
    std::lock_guard guard(*_archive->getLock());
    _archive->followChanges();
    const bool isFound = _archive->isOpen() && findEntry() && _archive->isFile(*findEntry());
    if (!isFound)
        return nullptr;
    // A writable archive can reuse the place of the bytes while the file is open, so the content
    // is read now, under the lock.
    return _archive->isReadOnly() ? ZKFileArchiveFile::createForStreaming(this)
                                  : ZKFileArchiveFile::createWithContent(this, _archive->readFileData(*findEntry()));
}

// Writing and replacing both begin empty; only appending carries over the present content.
ZKFile* ZKFileArchiveFilePath::openFileForWriting() { return openFile(false); }
ZKFile* ZKFileArchiveFilePath::openFileForReplacing() { return openFile(false); }
ZKFile* ZKFileArchiveFilePath::openFileForAppending() { return openFile(true); }

ZKFile* ZKFileArchiveFilePath::openFile(bool keepsContent) {
    std::lock_guard guard(*_archive->getLock());
    if (!isWritable())
        return nullptr;
    const std::optional<uint32_t> entry = findEntry();
    if (entry && _archive->isDirectory(*entry))
        return nullptr;
    return ZKFileArchiveFile::createForStoring(this, entry && keepsContent ? _archive->readFileData(*entry) : nullptr);
}
