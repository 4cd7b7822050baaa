#pragma once

#include "tests/ZKFoundation/Files/Bytes.h"

#include <algorithm>

/// From UTF-8, in which the tests are written.
inline ZKString* stringOf(const std::string& text) { return ZKString::createWithUTF8String(text); }

inline ZKString* text(const char* utf8) {
    const std::string_view bytes = utf8;
    // Text beyond ASCII gets the UTF-16 form, so that the tables below cover both.
    const bool isASCII = std::ranges::all_of(bytes, [](char c) { return c > 0; });
    return isASCII ? ZKString::createWithCString(utf8) : ZKString::createWithUTF8String(bytes);
}
