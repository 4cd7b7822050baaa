#pragma once

#include "tests/ZKFoundation/Files/Bytes.h"

/// From UTF-8, in which the tests are written.
inline ZKString* stringOf(const std::string& text) { return ZKString::createWithUTF8String(text); }
