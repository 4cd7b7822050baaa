#pragma once

#include "Platform/FileVersion.h"
#include "ZKFoundation/Files/ZKFile.h"

/// A file that is only read, also after its disk has gone and come back: for the system that is another disk, and what
/// was opened on the former one stays unreadable.
///
/// Whoever has learned from it where things lie in it asks `hasChanged` before he reads on.
class ZKLastingFile : public ZKFile {
    ZK_OBJECT(ZKLastingFile, ZKFile)
public:
    /// Null when the file cannot be opened.
    static ZKLastingFile* createForReading(ZKFilePath* filePath);

    bool readBytesAtPosition(int64_t position, void* bytes, int32_t* length) override;
    /// Whether somebody has written to it since it was opened.
    bool hasChanged();
    /// Whether it is still open, and nobody has written to it. Another file may have taken its place.
    bool isAsOpened() { return isOpen() && !hasChanged(); }

    /// How often files have come back in this process: with their disk, or written anew. What was missing is worth
    /// another look once there are more.
    static int32_t getReturnCount() noexcept;
    static void countReturn() noexcept;

private:
    bool openAgain();

    int64_t _length = 0; ///< when it was opened
    std::optional<platform::FileVersion> _version;
};

/// The same for any file, also for one that lies in an archive.
bool ZKHasFileChanged(ZKFile* file);
