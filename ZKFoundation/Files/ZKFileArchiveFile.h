#pragma once

#include "ZKFoundation/Files/ZKFile.h"

class ZKFileArchiveFilePath;

/// An open file of an archive. From an archive that can only be read it takes the bytes as they are wanted; otherwise it
/// is a file in memory, which is stored as a whole when it is closed.
class ZKFileArchiveFile : public ZKFile {
    ZK_OBJECT(ZKFileArchiveFile, ZKFile)
public:
    /// Answers false, and stores nothing, when the archive was closed meanwhile.
    bool close() override;
    ZKFilePath* getFilePath() override;
    void synchronize() override;
    int64_t getLongLength() override;
    bool readBytesAtPosition(int64_t position, void* bytes, int32_t* length) override;
    bool writeBytesAtPosition(int64_t position, const void* bytes, int32_t length) override;
    void releaseObjects() override;

private:
    friend class ZKFileArchiveFilePath;

    ZKRef<ZKFileArchiveFilePath> _fileArchiveFilePath;
    bool _readsFromArchive = false;
    bool _writesBack = false;
};
