#pragma once

#include "ZKFoundation/Files/ZKFilePath.h"

#include <optional>

/// Names a file or folder inside an archive, which lives as long as its paths. A path may name what does not exist yet,
/// or no longer: it is looked up again whenever the archive has changed.
class ZKFileArchiveFilePath : public ZKFilePath {
    ZK_OBJECT(ZKFileArchiveFilePath, ZKFilePath)
public:
    static ZKFileArchiveFilePath* createWithArchive(ZKFileArchive* archive, ZKString* posixPath);
    /// The same for a path that the archive has just looked up.
    static ZKFileArchiveFilePath* createWithEntry(ZKFileArchive* archive, ZKString* posixPath, uint32_t entryNumber);

    ZKFileArchive* getFileArchive() const { return _archive; }
    /// The number of what the path names now; nothing when there is none. Called under the archive's lock.
    std::optional<uint32_t> findEntry();

    bool isEqual(ZKObject* object) override;
    uint32_t getHash() override;
    ZKString* getPosixPath() override;

    bool isFile() override;
    bool isDirectory() override;
    int64_t getFileSize() override;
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
    /// Both create every missing folder of the path.
    bool createDirectory() override;
    bool createDirectoryPath() override;
    /// Afterwards this object names the moved file.
    bool moveToPath(ZKFilePath* destination) override;

    ZKFilePath* findFileNextTo(ZKFilePath* other) override;
    ZKFilePath* findFileWithNameAndType(ZKString* name, ZKString* extension) override;
    /// Does not look into the folders below this one.
    ZKList* findFilesWithType(ZKFileType* fileType) override;

    ZKFile* openFileForReading() override;
    /// What is written is stored when the file is closed; until then the present file stands.
    ZKFile* openFileForWriting() override;
    ZKFile* openFileForAppending() override;
    ZKFile* openFileForReplacing() override;

    int32_t getSizeLimit() override;
    void initObject() override;

private:
    /// Answers false, with a line in the log, for an archive that can only be read.
    bool isWritable();
    ZKFile* openFile(bool keepsContent);

    ZKRef<ZKFileArchive> _archive;
    ZKRef<ZKString> _posixPath;
    // What the last search found, and for which state of the archive that holds.
    std::optional<uint32_t> _entryNumber;
    uint64_t _tableVersion = 0;
};
