#pragma once

#include "ZKFoundation/Files/ZKCompressor.h"

/// Compresses with bzip2. Data that is compressed already, or was never compressed, comes back as a copy.
class ZKBzip2Compressor : public ZKCompressor {
    ZK_OBJECT(ZKBzip2Compressor, ZKCompressor)
public:
    static ZKCompressor* getSharedInstance();

    ZKData* compressData(ZKData* plainData) override;
    /// Of a damaged stream, what could be read before the damage.
    ZKData* decompressData(ZKData* compressedData) override;
};
