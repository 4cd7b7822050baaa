#pragma once

#include "ZKFoundation/Files/ZKFile.h"

#include <vector>

/// Holds the bytes of data objects that nobody has looked at for a while. There is one a process, used on the main
/// thread.
class ZKSwapFile : public ZKFile {
    ZK_OBJECT(ZKSwapFile, ZKFile)
public:
    static ZKSwapFile* getDefaultSwapFile();
    static ZKFilePath* getDefaultSwapFilePath();

    /// From now on the data may be swapped out while it is not locked. It is not retained.
    void registerData(ZKData* data);
    void unregisterData(ZKData* data);
    void swapOutData(ZKData* data);
    void swapInData(ZKData* data);
    void swapInDataAndLog(ZKData* data);
    /// Looks at the next registered data, and swaps it out when it is in memory and not locked.
    void runSwapOutPass();

private:
    struct Record {
        ZKData* data = nullptr;
        int64_t offset = -1; ///< in the file; -1 while the bytes are in memory
        int32_t length = 0;  ///< in the file
    };

    static ZKSwapFile* createDefaultSwapFile();
    bool openPrivately(ZKFilePath* path);
    Record* findRecord(ZKData* data);
    int64_t findPlace(int32_t length) const;

    std::vector<Record> _records;
    size_t _nextRecord = 0;
};
