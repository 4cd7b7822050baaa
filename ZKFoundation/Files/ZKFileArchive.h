#pragma once

#include "ZKFoundation/Files/ZKFileArchiveTable.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <optional>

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
/// An archive that is written has the room for each file's data behind its record. A compact copy has all records in a
/// row and then all data, and can only be read.
///
/// Whatever ends the process while an archive is written, each file in it has its old content or the new one.
class ZKFileArchive : public ZKObject {
    ZK_OBJECT(ZKFileArchive, ZKObject)
public:
    /// Null when the archive cannot be opened for reading.
    static ZKFileArchive* createWithFilePath(ZKFilePath* filePath);

    // -- These raise what is wrong with the file, as "ZKFileArchive...Exception".

    void openWithFile(ZKFile* file, int32_t length);
    void openForReading(ZKFilePath* filePath);
    /// Creates a missing archive. A compact one can only be read.
    void openForWriting(ZKFilePath* filePath);

    void close();
    ZKFilePath* getFilePath();
    ZKFileArchiveFilePath* getFilePathForPosixPath(ZKString* posixPath);
    ZKFileArchiveFilePath* getRootFilePath();
    /// Replaces the file at the path whole, or answers false.
    bool writeCompactCopyToFilePath(ZKFilePath* filePath);
    /// Not retained.
    void setDelegate(ZKFileArchiveDelegate* delegate) { _delegate = delegate; }

    void initObject() override;
    void releaseObjects() override;

    // -- For the paths and files of the archive, which hold its lock meanwhile. Entries are numbered as in the table.

    using Filter = bool (*)(ZKFileArchive* archive, uint32_t entryNumber, void* context);

    ZKLock* getLock() const { return _lock; }
    bool isOpen() const { return _isOpen; }
    bool isReadOnly() const { return _isReadOnly; }
    uint64_t getTableVersion() const { return _table.getVersion(); }

    bool isFile(uint32_t entryNumber) const;
    bool isDirectory(uint32_t entryNumber) const;
    uint64_t getFileSizeOfEntry(uint32_t entryNumber) const;
    ZKDate* getDateOfEntry(uint32_t entryNumber) const;
    ZKString* getNameOfEntry(uint32_t entryNumber) const;
    ZKString* getPosixPathOfEntry(uint32_t entryNumber) const;
    /// Nothing when the path names nothing.
    std::optional<uint32_t> resolvePosixPath(ZKString* posixPath);
    ZKList* getEntriesOfDirectory(uint32_t entryNumber, Filter filter = nullptr, void* context = nullptr);
    ZKFilePath* findFileInDirectory(uint32_t entryNumber, ZKString* name, ZKString* extension);

    /// False when the folder could not be made.
    bool createDirectoryPath(ZKString* posixPath);
    /// False when the path cannot be in an archive.
    bool createFileData(ZKString* posixPath, ZKData* data);
    void writeFileData(uint32_t fileNumber, ZKData* data);
    ZKData* readFileData(uint32_t fileNumber);
    /// Whether another program had written the archive anew. Its entries lie elsewhere now, so those who read find them
    /// again by their paths.
    bool followChanges();
    /// As ZKFile::readBytesAtPosition, without the delegate.
    bool readFileBytes(uint32_t fileNumber, int64_t position, void* bytes, int32_t* length);
    /// The same for an entry of the file that the archive has, or had before another one took its place.
    static bool readEntryBytes(ZKFile* archiveFile, const ZKFileArchiveEntry& entry, int64_t position, void* bytes,
                               int32_t* length);
    ZKFile* getFile() const { return _file; }
    const ZKFileArchiveEntry& getEntry(uint32_t entryNumber) const { return _table.getEntry(entryNumber); }
    bool deleteEntry(uint32_t entryNumber);
    bool deleteEntryTree(uint32_t entryNumber);

private:
    using Entry = ZKFileArchiveEntry;

    void open(ZKFile* file, int64_t length, bool isReadOnly);
    void readTable();
    const Entry& addEntry(const uint8_t* record, int64_t position);
    static std::vector<std::u16string_view> splitPosixPath(ZKString* posixPath);
    /// Time stamps count from here.
    static ZKDate* getReferenceDate();

    uint32_t storeEntry(uint32_t entryNumber, Entry entry, std::u16string_view name, ZKData* data);
    bool choosePlace(uint32_t entryNumber, Entry& entry, int32_t length) const;
    bool writeEntry(Entry entry, std::u16string_view name, ZKData* data, uint32_t countOfEntries);
    bool writeSize(const Entry& entry, uint64_t size);
    bool writeCount(uint32_t countOfEntries);
    void dropLastEntry();
    bool deleteOtherVersions(uint32_t fileNumber, uint32_t stored);
    // Both answer the first free record that will do, or 0.
    uint32_t findFreeDirectory() const;
    uint32_t findFreeFile(uint64_t length) const;
    uint32_t createDirectory(std::u16string_view name, uint32_t parent);
    std::optional<uint32_t> createDirectories(const std::vector<std::u16string_view>& names);
    Entry prepareFile(ZKData** data, ZKString* name, uint32_t parent);

    bool writeCompactCopy(ZKFile* target);
    bool copyFileData(uint32_t fileNumber, ZKFile* target);

    ZKRef<ZKFile> _file;
    ZKFileArchiveDelegate* _delegate = nullptr;
    ZKRef<ZKLock> _lock;
    ZKFileArchiveHeader _header;
    ZKFileArchiveTable _table;
    int64_t _endPosition = 0; ///< of the archive; the next record goes there
    bool _isOpen = false;
    bool _isReadOnly = true;
};
