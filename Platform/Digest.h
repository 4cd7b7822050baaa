/*
 * Declares the MD5 digest of a byte range, returned by value.
 */
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace platform {

std::array<uint8_t, 16> md5(const void* bytes, size_t length);

}
