#pragma once

#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFileArchiveTable.h"

class ZKLastingFile;

/// An open file of an archive. From an archive that can only be read it takes the bytes as they are wanted; otherwise
/// it is a file in memory, which is stored as a whole when it is closed.
class ZKFileArchiveFile : public ZKFile {
    ZK_OBJECT(ZKFileArchiveFile, ZKFile)
public:
    static ZKFileArchiveFile* createForStreaming(ZKFileArchiveFilePath* path);
    static ZKFileArchiveFile* createWithContent(ZKFileArchiveFilePath* path, ZKData* content);
    /// The present content, to which is added, may be null.
    static ZKFileArchiveFile* createForStoring(ZKFileArchiveFilePath* path, ZKData* content);

    /// False when the archive was closed meanwhile, or cannot hold such a path. Raises when it cannot be written.
    bool close() override;
    ZKFilePath* getFilePath() override;
    void synchronize() override;
    int64_t getLength() override;
    bool readBytesAtPosition(int64_t position, void* bytes, int32_t* length) override;
    /// Whether another program has written to the archive since this was opened. The file may be elsewhere in it now,
    /// and another one. An archive that has taken the place of the former one changes nothing.
    bool hasChanged();

protected:
    bool isOpen() override;

private:
    /// The entry that is streamed. Called under the archive's lock.
    uint32_t requireEntry();
    /// Whether the bytes still lie where they were when this was opened. Called under the archive's lock.
    bool isInPlace() const;

    ZKRef<ZKFileArchiveFilePath> _fileArchiveFilePath;
    ZKRef<ZKData> _contentToStore;
    bool _isStreaming = false;
    // When it was opened:
    uint64_t _tableVersion = 0;
    ZKFileArchiveEntry _entry;
    ZKRef<ZKLastingFile> _archiveFile; ///< null for an archive in memory
};
