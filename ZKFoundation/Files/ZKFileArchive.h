#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <atomic>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class ZKFileArchiveFilePath;

/// May change data on its way into an archive and back.
class ZKFileArchiveDelegate {
public:
    /// Answers what to store. The two words are stored with it.
    virtual ZKData* fileArchiveWillWriteData(ZKData* data, ZKString* name, uint32_t* encoding,
                                             uint32_t* encodingParameter) = 0;
    virtual ZKData* fileArchiveDidReadData(ZKData* data, ZKString* name, uint32_t encoding,
                                           uint32_t encodingParameter) = 0;

protected:
    ~ZKFileArchiveDelegate() = default;
};

/// One file that holds a tree of folders and files (ZKFA). The paths that it hands out work like any other ZKFilePath.
///
/// An archive is written incrementally: each record is followed by the room for its data. A compact copy has all records
/// in a row before all data, and can only be read.
class ZKFileArchive : public ZKObject {
    ZK_OBJECT(ZKFileArchive, ZKObject)
public:
    /// Null when the archive cannot be opened for reading.
    static ZKFileArchive* createWithFilePath(ZKFilePath* filePath);

    // -- These raise what is wrong with the file, named "ZKFileArchive...Exception".

    void openWithFile(ZKFile* file, int32_t length);
    void openForReading(ZKFilePath* filePath);
    /// Creates a missing archive. A compact one can only be read.
    void openForWriting(ZKFilePath* filePath);

    void close();
    ZKFilePath* getFilePath();
    ZKFileArchiveFilePath* getFilePathForPosixPath(ZKString* posixPath);
    ZKFileArchiveFilePath* getRootFilePath();
    /// Replaces the file at the path whole, or answers false. The archive's own file is allowed.
    bool writeCompactCopyToFilePath(ZKFilePath* filePath);
    /// Not retained.
    void setDelegate(ZKFileArchiveDelegate* delegate) { _delegate = delegate; }

    void initObject() override;
    void releaseObjects() override;

    // -- For the paths and files of the archive, which hold its lock meanwhile. Entries count from 1; 0 is the root.

    using Filter = bool (*)(ZKFileArchive* archive, uint32_t entryNumber, void* context);

    ZKLock* getLock() const { return _lock; }
    bool isOpen() const { return _isOpen; }
    bool isReadOnly() const { return _isReadOnly; }
    bool isFile(uint32_t entryNumber) const;
    bool isDirectory(uint32_t entryNumber) const;
    uint64_t getFileSizeOfEntry(uint32_t entryNumber) const;
    ZKDate* getDateOfEntry(uint32_t entryNumber) const;
    /// Null for the root and for an entry without a name.
    ZKString* getNameOfEntry(uint32_t entryNumber) const;
    uint32_t getParentOfEntry(uint32_t entryNumber) const;
    ZKString* getPosixPathOfEntry(uint32_t entryNumber) const;
    /// Turns the path's posix form into the number of the entry that it names, if there is one.
    void resolvePosixPath(ZKFileArchiveFilePath* path);
    ZKList* getEntriesOfDirectory(uint32_t entryNumber, Filter filter = nullptr, void* context = nullptr);
    ZKFilePath* findFileInDirectory(uint32_t entryNumber, ZKString* name, ZKString* extension);
    /// Both answer the folder's number, 0 when it could not be made.
    uint32_t createDirectory(ZKString* name, uint32_t parent);
    uint32_t createDirectoryPath(ZKString* posixPath);
    /// False when nothing was stored.
    bool createFileData(ZKString* posixPath, ZKData* data);
    /// Answers the number of the entry that holds the data now.
    uint32_t writeFileData(uint32_t fileNumber, ZKData* data);
    ZKData* readFileData(uint32_t fileNumber);
    bool readFileBytes(uint32_t fileNumber, int64_t position, void* bytes, int32_t* length);
    bool deleteEntry(uint32_t entryNumber);
    bool deleteEntryTree(uint32_t entryNumber);

private:
    struct Header;
    struct Entry;

    ZKFileArchiveDelegate* _delegate = nullptr;
    ZKRef<ZKFile> _file;
    ZKRef<ZKLock> _lock;
    std::atomic<bool> _isOpen{false};
    bool _isReadOnly = true;
};
