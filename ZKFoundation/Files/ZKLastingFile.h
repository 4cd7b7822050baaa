#pragma once

#include "ZKFoundation/Files/ZKFile.h"

/// A file that is only read, also after its disk has gone and come back: for the system that is another disk, and what
/// was opened on the former one stays unreadable.
class ZKLastingFile : public ZKFile {
    ZK_OBJECT(ZKLastingFile, ZKFile)
public:
    /// Null when the file cannot be opened.
    static ZKLastingFile* createForReading(ZKFilePath* filePath);

    bool readBytesAtPosition(int64_t position, void* bytes, int32_t* length) override;

private:
    bool openAgain();

    int64_t _length = 0; ///< when it was opened
};
