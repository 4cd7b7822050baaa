/*
 * Turns a tree of settings into lines of text and back. Writing goes depth first: a key's values,
 * then its child keys, then "end". Reading keeps a stack of open keys, where "key" pushes one,
 * "end" pops one and a value goes into the topmost. The root has no "key" line, but its own "end"
 * empties the stack and must be the last line, which shows that the text is whole.
 */
#include "Platform/linux/SettingsText.h"

#include "Platform/linux/System.h"

namespace platform {

namespace {

constexpr std::string_view firstLine = "settings 1";
// The root counts as 0, so a key at depth 1000 passes and one at 1001 is refused, in writing and
// reading alike. This also bounds the recursion in writeKey.
constexpr size_t deepestNesting = 1000;

// Looks at the first two characters only and ignores what follows. For "41" the value goes from 4
// to 4 * 16 + 1 = 65, the letter A. A single digit gives nothing.
std::optional<char> readHex(std::string_view digits) {
    int value = 0;
    for (const char digit : digits.substr(0, 2)) {
        const size_t nibble = std::string_view("0123456789abcdef").find(digit);
        if (nibble == digits.npos)
            return std::nullopt;
        value = value << 4 | static_cast<int>(nibble);
    }
    return digits.size() < 2 ? std::nullopt : std::optional(static_cast<char>(value));
}

std::optional<std::string> fromHex(std::string_view text) {
    std::string bytes;
    // Removing two is always possible here, as readHex has already refused a shorter rest. An odd
    // number of digits therefore fails at the last one.
    for (; !text.empty(); text.remove_prefix(2)) {
        const auto byte = readHex(text);
        if (!byte)
            return std::nullopt;
        bytes += *byte;
    }
    return bytes;
}

std::string escape(std::string_view bytes) {
    std::string text;
    for (const char byte : bytes) {
        // Where char is signed, bytes from 128 up are negative and would pass for control
        // characters without the cast.
        const bool isControl = static_cast<unsigned char>(byte) < ' ';
        // An escaped "=" lets the first plain one in a line separate name and value, and an
        // escaped "%" keeps it from being read as the start of an escape.
        if (isControl || byte == '%' || byte == '=')
            text += "%" + toHex({&byte, 1});
        else
            text += byte;
    }
    return text;
}

std::optional<std::string> unescape(std::string_view text) {
    std::string bytes;
    while (!text.empty()) {
        const bool isEscaped = text.front() == '%';
        const auto byte = isEscaped ? readHex(text.substr(1)) : text.front();
        if (!byte)
            return std::nullopt;
        bytes += *byte;
        // An escape takes three characters, the sign and two digits, and readHex has made sure
        // that they are there.
        text.remove_prefix(isEscaped ? 3 : 1);
    }
    return bytes;
}

bool writeKey(std::string& text, const SettingsKey& key, size_t nesting) {
    if (nesting > deepestNesting)
        return false;
    for (const auto& [name, value] : key.values) {
        const bool isText = value.type == SettingsValue::Type::text;
        text += isText ? "text " : "data ";
        text += escape(name) + "=" + (isText ? escape(value.bytes) : toHex(value.bytes)) + "\n";
    }
    for (const auto& [name, child] : key.keys) {
        text += "key " + escape(name) + "\n";
        if (!writeKey(text, child, nesting + 1))
            return false;
    }
    text += "end\n";
    return true;
}

class Reader {
public:
    explicit Reader(std::string_view text) : _rest(text) {}

    std::optional<SettingsKey> read() {
        SettingsKey root;
        if (nextLine() != firstLine)
            return std::nullopt;
        _openKeys.push_back(&root);
        // A text that is cut off gives an empty line, which readLine refuses, so this loop can't
        // go on forever.
        while (!_openKeys.empty())
            if (!readLine(nextLine()))
                return std::nullopt;
        return _rest.empty() ? std::optional(std::move(root)) : std::nullopt;
    }

private:
    // Empty, which no line is, when the text has ended before the line did.
    std::string_view nextLine() {
        const size_t end = _rest.find('\n');
        if (end == _rest.npos)
            return {};
        const std::string_view line = _rest.substr(0, end);
        _rest.remove_prefix(end + 1);
        return line;
    }

    bool readLine(std::string_view line) {
        if (line == "end") {
            _openKeys.pop_back();
            return true;
        }
        if (line.starts_with("key "))
            return openKey(line.substr(4));
        if (line.starts_with("text "))
            return readValue(line.substr(5), SettingsValue::Type::text);
        if (line.starts_with("data "))
            return readValue(line.substr(5), SettingsValue::Type::binary);
        return false;
    }

    bool openKey(std::string_view escapedName) {
        const auto name = unescape(escapedName);
        if (!name || _openKeys.size() > deepestNesting)
            return false;
        // A name that comes twice opens the same key again, and the contents are merged. The
        // pointers on the stack stay good because a key gets new children only while it is the
        // topmost.
        _openKeys.push_back(&_openKeys.back()->keys[*name]);
        return true;
    }

    bool readValue(std::string_view line, SettingsValue::Type type) {
        const size_t separator = line.find('=');
        if (separator == line.npos)
            return false;
        const auto name = unescape(line.substr(0, separator));
        const std::string_view written = line.substr(separator + 1);
        const auto bytes = type == SettingsValue::Type::text ? unescape(written) : fromHex(written);
        if (!name || !bytes)
            return false;
        // Where a name comes twice in a key, the later value replaces the earlier.
        _openKeys.back()->values[*name] = {type, *bytes};
        return true;
    }

    std::string_view _rest;
    std::vector<SettingsKey*> _openKeys;
};

} // namespace

std::optional<std::string> writeSettingsText(const SettingsKey& root) {
    std::string text(firstLine);
    text += '\n';
    if (!writeKey(text, root, 0))
        return std::nullopt;
    return text;
}

std::optional<SettingsKey> readSettingsText(std::string_view text) { return Reader(text).read(); }

} // namespace platform
