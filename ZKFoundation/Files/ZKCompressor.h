#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// Makes data smaller, and gives it back as it was. Compressors keep nothing between calls: one of each class serves
/// everybody, on any thread.
class ZKCompressor : public ZKObject {
    ZK_OBJECT(ZKCompressor, ZKObject)
public:
    /// The shared compressor of that class; null when there is no such compressor. Callers do not release it.
    static ZKCompressor* getCompressorForName(ZKString* classname);

    virtual ZKData* compressData(ZKData* plainData);
    virtual ZKData* decompressData(ZKData* compressedData);
};
