#include "Platform/linux/System.h"

#include <cstdio>
#include <random>

namespace platform {

namespace {

// Bytes that cannot stand in a name as it is shown are shown as this character plus their value. In UTF-8 these
// characters are 0xEE, then 0xBC to 0xBF, then 0x80 to 0xBF.
constexpr unsigned firstPrivateCharacter = 0xEF00;

bool isContinuation(unsigned char byte) { return (byte & 0xC0) == 0x80; }

// How many bytes the well-formed character at the front has; 0 when there is none.
size_t characterLength(std::string_view text) {
    const auto byte = [&](size_t index) { return index < text.size() ? static_cast<unsigned char>(text[index]) : 0u; };
    const unsigned first = byte(0);
    if (first < 0x80)
        return 1;
    const size_t length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    for (size_t index = 1; index < length; index++)
        if (!isContinuation(byte(index)))
            return 0;
    const unsigned second = byte(1);
    const bool isOutOfRange = first < 0xC2 || first > 0xF4 || (first == 0xF4 && second > 0x8F);
    const bool isTooLong = (first == 0xE0 && second < 0xA0) || (first == 0xF0 && second < 0x90);
    const bool isSurrogate = first == 0xED && second > 0x9F;
    return isOutOfRange || isTooLong || isSurrogate ? 0 : length;
}

// The byte that the private character at the front stands for; 0 when there is none.
unsigned char shownByte(std::string_view text) {
    if (text.size() < 3 || text[0] != '\xEE' || !isContinuation(text[1]) || !isContinuation(text[2]))
        return 0;
    const unsigned character = 0xE000 | (text[1] & 0x3F) << 6 | (text[2] & 0x3F);
    const unsigned byte = character - firstPrivateCharacter;
    return byte == '\\' || (byte >= 0x80 && byte <= 0xFF) ? byte : 0;
}

void appendShownByte(std::string& text, unsigned char byte) {
    const unsigned character = firstPrivateCharacter + byte;
    text += '\xEE';
    text += static_cast<char>(0x80 | ((character >> 6) & 0x3F));
    text += static_cast<char>(0x80 | (character & 0x3F));
}

} // namespace

std::string toSystemPath(std::string_view path) {
    if (path.find('\0') != path.npos)
        return {};
    while (path.size() > 1 && path.ends_with('/'))
        path.remove_suffix(1);

    std::string bytes;
    bytes.reserve(path.size());
    while (!path.empty()) {
        const unsigned char byte = shownByte(path);
        bytes += byte ? static_cast<char>(byte) : path.front();
        path.remove_prefix(byte ? 3 : 1);
    }
    return bytes;
}

std::string fromSystemPath(std::string_view bytes) {
    std::string text;
    text.reserve(bytes.size());
    while (!bytes.empty()) {
        const size_t length = characterLength(bytes);
        if (length == 0 || bytes.front() == '\\' || shownByte(bytes)) {
            appendShownByte(text, bytes.front());
            bytes.remove_prefix(1);
        } else {
            text += bytes.substr(0, length);
            bytes.remove_prefix(length);
        }
    }
    return text;
}

std::string parentFolder(const std::string& systemPath) {
    const size_t separator = systemPath.rfind('/');
    if (separator == systemPath.npos)
        return ".";
    return systemPath.substr(0, separator == 0 ? 1 : separator);
}

std::string lastName(const std::string& systemPath) { return systemPath.substr(systemPath.rfind('/') + 1); }

std::string uniqueName(const char* prefix) {
    std::random_device random;
    char digits[17];
    std::snprintf(digits, sizeof digits, "%08x%08x", random(), random());
    return std::string(prefix) + digits;
}

std::string toHex(std::string_view bytes) {
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    for (const char byte : bytes) {
        text += digits[static_cast<unsigned char>(byte) >> 4];
        text += digits[byte & 15];
    }
    return text;
}

} // namespace platform
