#pragma once

#include "ZKFoundation/Files/ZKFilePath.h"

class ZKFileArchive;

/// Names a file or folder inside an archive, which lives as long as its paths. A path may name what does not exist yet:
/// it is looked up again at each use until it is found.
class ZKFileArchiveFilePath : public ZKFilePath {
    ZK_OBJECT(ZKFileArchiveFilePath, ZKFilePath)
public:
    ZKFileArchive* getFileArchive() const;

    bool isEqual(ZKObject* object) override;
    uint32_t getHash() override;
    ZKString* getPosixPath() override;

    bool isFile() override;
    bool isDirectory() override;
    int32_t getFileSize() override;
    int64_t getLongFileSize() override;
    /// Both tell when the entry was last written.
    ZKDate* getCreationDate() override;
    ZKDate* getModificationDate() override;

    ZKList* getDirectoryContent() override;
    ZKFilePath* getDirectory() override;
    ZKFilePath* getRootDirectory() override;
    ZKFilePath* getPathToFileWithNameAndType(ZKString* name, ZKString* extension) override;
    ZKFilePath* getPathToFileWithName(ZKString* name) override;

    bool deleteFile() override;
    /// Deletes a folder with all that it holds.
    bool deleteDirectory() override;
    bool createDirectory() override;
    bool moveToPath(ZKFilePath* destination) override;

    ZKFilePath* findFileNextTo(ZKFilePath* other) override;
    ZKFilePath* findFileWithNameAndType(ZKString* name, ZKString* extension) override;
    /// Does not look into folders below this one.
    ZKList* findFilesWithType(ZKFileType* fileType) override;

    ZKFile* openFileForReading() override;
    /// What is written is stored when the file is closed.
    ZKFile* openFileForWriting() override;
    ZKFile* openFileForAppending() override;
    ZKFile* openFileForReplacing() override;

    int32_t getSizeLimit() override;
    void releaseObjects() override;

private:
    friend class ZKFileArchive;
    friend class ZKFileArchiveFile;

    ZKRef<ZKFileArchive> _archive;
    uint32_t _entryNumber = 0;
    ZKRef<ZKString> _posixPath; ///< null once the entry is known
};
