/*
 * Gives a file inside an archive the interface of an ordinary one, in three forms. A streamed file
 * reads straight from the archive's file, under the archive's lock; one with content reads from
 * memory; one for storing collects in memory what is written and puts it into the archive on
 * close. A streamed file goes on with the entry it was opened with as long as the archive's file
 * is as opened, and otherwise finds its entry again by the path.
 */
#include "ZKFoundation/Files/ZKFileArchiveFile.h"

#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFileArchiveFilePath.h"
#include "ZKFoundation/Files/ZKLastingFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLock.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Values/ZKData.h"

#include <mutex>

ZK_DESCRIBE(ZKFileArchiveFile);

ZKFileArchiveFile* ZKFileArchiveFile::createForStreaming(ZKFileArchiveFilePath* path) {
    ZKRef<ZKFileArchiveFile> file = ZKNew<ZKFileArchiveFile>();
    file->_fileArchiveFilePath = path;
    file->_isStreaming = true;
    ZKFileArchive* archive = path->getFileArchive();
    file->_tableVersion = archive->getTableVersion();
    // A copy, since the table it comes from may be read anew while this file is in use.
    file->_entry = archive->getEntry(file->requireEntry());
    // Null when the archive's file is of another class. isInPlace is then false, and each access
    // looks the entry up by its path.
    file->_archiveFile = ZKCast<ZKLastingFile>(archive->getFile());
    return file.autorelease();
}

ZKFileArchiveFile* ZKFileArchiveFile::createWithContent(ZKFileArchiveFilePath* path, ZKData* content) {
    ZKRef<ZKFileArchiveFile> file = ZKNew<ZKFileArchiveFile>();
    file->_fileArchiveFilePath = path;
    file->setDataForReading(content);
    return file.autorelease();
}

ZKFileArchiveFile* ZKFileArchiveFile::createForStoring(ZKFileArchiveFilePath* path, ZKData* content) {
    ZKRef<ZKFileArchiveFile> file = ZKNew<ZKFileArchiveFile>();
    file->_fileArchiveFilePath = path;
    // The same data object is written to and later stored, so close needs no further copy. Without
    // content it starts empty.
    file->_contentToStore = content ? ZKRef<ZKData>(content) : ZKNew<ZKData>();
    file->setDataForAppending(file->_contentToStore);
    return file.autorelease();
}

ZKFilePath* ZKFileArchiveFile::getFilePath() { return _fileArchiveFilePath; }

bool ZKFileArchiveFile::close() {
    if (_isStreaming)
        return true;
    // This comes first because the data is locked and longer than its content until the inherited
    // close is done.
    const bool isWritten = Inherited::close();
    // Taking the content out makes sure that a second close does not store it again.
    ZKRef<ZKData> content = std::exchange(_contentToStore, nullptr);
    if (!content)
        return isWritten;

    ZKFileArchive* archive = _fileArchiveFilePath->getFileArchive();
    std::lock_guard guard(*archive->getLock());
    if (!isWritten || !archive->isOpen()) {
        ZKLog("Archive is closed");
        return false;
    }
    // The entry is looked up only now, as the path may have been created or deleted since the file
    // was opened. A folder that has the path by now is left alone.
    const std::optional<uint32_t> entry = _fileArchiveFilePath->findEntry();
    if (!entry)
        return archive->createFileData(_fileArchiveFilePath->getPosixPath(), content);
    if (!archive->isFile(*entry))
        return false;
    archive->writeFileData(*entry, content);
    return true;
}

void ZKFileArchiveFile::synchronize() {
    if (!_isStreaming)
        Inherited::synchronize();
}

// -- Streaming

uint32_t ZKFileArchiveFile::requireEntry() {
    ZKFileArchive* archive = _fileArchiveFilePath->getFileArchive();
    // A closed archive still has its table, so it is asked first. Raises when the path names
    // nothing or a folder.
    const std::optional<uint32_t> entry = archive->isOpen() ? _fileArchiveFilePath->findEntry() : std::nullopt;
    ZKAssertNamed(entry, "_fileArchiveFilePath->_posixPath == 0");
    ZKAssertNamed(archive->isFile(*entry), "desc != 0");
    return *entry;
}

bool ZKFileArchiveFile::isInPlace() const { return _archiveFile && _archiveFile->isAsOpened(); }

// Raises when the file is no longer there.
bool ZKFileArchiveFile::isOpen() { return _isStreaming ? getLength() > 0 : Inherited::isOpen(); }

int64_t ZKFileArchiveFile::getLength() {
    if (!_isStreaming)
        return Inherited::getLength();
    ZKFileArchive* archive = _fileArchiveFilePath->getFileArchive();
    std::lock_guard guard(*archive->getLock());
    return static_cast<int64_t>(isInPlace() ? _entry.size : archive->getFileSizeOfEntry(requireEntry()));
}

bool ZKFileArchiveFile::readBytesAtPosition(int64_t position, void* bytes, int32_t* length) {
    if (!_isStreaming)
        return Inherited::readBytesAtPosition(position, bytes, length);
    ZKFileArchive* archive = _fileArchiveFilePath->getFileArchive();
    std::lock_guard guard(*archive->getLock());
    // In the second case the read may find the archive changed and answer no bytes. The next call
    // then gets the new number, because requireEntry searches by path each time.
    return isInPlace() ? ZKFileArchive::readEntryBytes(_archiveFile, _entry, position, bytes, length)
                       : archive->readFileBytes(requireEntry(), position, bytes, length);
}

bool ZKFileArchiveFile::hasChanged() {
    if (!_isStreaming)
        return false;
    ZKFileArchive* archive = _fileArchiveFilePath->getFileArchive();
    std::lock_guard guard(*archive->getLock());
    if (isInPlace())
        return false;
    archive->followChanges();
    // The answer of followChanges is not enough, because another file of the same archive may have
    // followed the change already. The version noted at opening shows that too.
    return archive->getTableVersion() != _tableVersion;
}
