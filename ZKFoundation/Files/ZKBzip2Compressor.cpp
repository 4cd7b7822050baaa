#include "ZKFoundation/Files/ZKBzip2Compressor.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <bzlib.h>
#include <string_view>
#include <vector>

ZK_DESCRIBE(ZKBzip2Compressor);

namespace {

// A few bytes can stand for any amount, and no report has more than this. Larger data is not compressed, so that
// nothing is made that cannot be read.
constexpr int32_t largestPlainLength = 64 << 20;

bool isCompressed(const ZKLockedBytes& bytes) {
    constexpr std::string_view marker = "BZh";
    return bytes.size() >= marker.size() && std::equal(marker.begin(), marker.end(), bytes.begin());
}

} // namespace

ZKCompressor* ZKBzip2Compressor::getSharedInstance() { return getCompressorForName("ZKBzip2Compressor"_zk); }

ZKData* ZKBzip2Compressor::compressData(ZKData* plainData) {
    ZKAssert(plainData);
    constexpr int blockSize = 5; // times 100,000 bytes
    constexpr int workFactor = 30;

    ZKLockedBytes plain(plainData);
    if (isCompressed(plain) || plain.size() > largestPlainLength)
        return ZKData::createWithData(plainData);
    // The library promises that this is enough for any input.
    std::vector<char> compressed(plain.size() + plain.size() / 100 + 600);
    unsigned length = static_cast<unsigned>(compressed.size());
    char nothing = 0;
    char* input = plain.size() > 0 ? reinterpret_cast<char*>(plain.data()) : &nothing;
    const int result = BZ2_bzBuffToBuffCompress(compressed.data(), &length, input, static_cast<unsigned>(plain.size()),
                                                blockSize, 0, workFactor);
    // Plain data is read back just as well.
    return result == BZ_OK ? ZKData::createWithBytes(compressed.data(), static_cast<int32_t>(length))
                           : ZKData::createWithData(plainData);
}

ZKData* ZKBzip2Compressor::decompressData(ZKData* compressedData) {
    ZKAssertNamed(compressedData, "plainData");
    ZKLockedBytes compressed(compressedData);
    if (!isCompressed(compressed))
        return ZKData::createWithData(compressedData);

    bz_stream stream = {};
    ZKRef<ZKData> plain = ZKNew<ZKData>();
    if (BZ2_bzDecompressInit(&stream, 0, 0) != BZ_OK)
        return plain.autorelease();
    stream.next_in = reinterpret_cast<char*>(compressed.data());
    stream.avail_in = static_cast<unsigned>(compressed.size());

    std::vector<char> piece(256 * 1024);
    for (int result = BZ_OK; result == BZ_OK;) {
        stream.next_out = piece.data();
        stream.avail_out = static_cast<unsigned>(piece.size());
        result = BZ2_bzDecompress(&stream);
        const int32_t length = static_cast<int32_t>(piece.size() - stream.avail_out);
        const bool isUsable = result == BZ_OK || result == BZ_STREAM_END;
        // A stream that was cut gives nothing more, and never ends by itself.
        if (!isUsable || length == 0 || plain->getLength() > largestPlainLength - length)
            break;
        plain->appendBytes(piece.data(), length);
    }
    BZ2_bzDecompressEnd(&stream);
    return plain.autorelease();
}
