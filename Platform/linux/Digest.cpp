#include "Platform/Digest.h"

#include <md5.h>
#include <sys/types.h>

namespace platform {

std::array<uint8_t, 16> md5(const void* bytes, size_t length) {
    std::array<uint8_t, 16> digest;
    MD5_CTX context;
    MD5Init(&context);
    MD5Update(&context, static_cast<const uint8_t*>(bytes), length);
    MD5Final(digest.data(), &context);
    return digest;
}

} // namespace platform
