/*
 * Converts between the library's data, paths and strings and the standard strings that tests can
 * compare and print. A null object becomes "(none)" on the way out, so a failed read shows up as a
 * plain mismatch.
 */
#pragma once

#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "tests/Platform/TestFolder.h"

#include <string>
#include <string_view>

// Content as the tests write and compare it.

inline ZKData* dataOf(std::string_view bytes) {
    return ZKData::createWithBytes(bytes.data(), static_cast<int32_t>(bytes.size()));
}

inline std::string bytesOf(ZKData* data) {
    if (!data)
        return "(none)";
    // The lock lasts until the returned string has its copy of the bytes.
    const ZKLockedBytes bytes(data);
    return {bytes.begin(), bytes.end()};
}

/// "12 AB" stands for two bytes.
inline std::string fromHex(const std::string& digits) {
    std::string bytes;
    // A pair of digits and its space take three places: "12 AB" is read at 0 and 3.
    for (size_t place = 0; place < digits.size(); place += 3)
        bytes += static_cast<char>(std::stoi(digits.substr(place, 2), nullptr, 16));
    return bytes;
}

inline ZKFilePath* pathOf(const std::string& path) {
    return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path));
}

inline std::string textOf(ZKString* string) { return string ? string->getUTF8String() : "(none)"; }
inline std::string textOf(ZKFilePath* path) { return textOf(path ? path->getPosixPath() : nullptr); }
