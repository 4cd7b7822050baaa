/*
 * Packs text and file paths into byte strings under a format name, and unpacks them again.
 * Whatever is stored goes through `set`, and `text` and `files` read it back through `find`, so
 * both sides meet only in the list of items. A format that isn't there reads as empty text or as
 * no files.
 */
#include "Platform/UserInterface/Transfer.h"

#include <glib.h>

#include <algorithm>
#include <span>

namespace platform {

namespace {

TransferData::Bytes bytesOf(std::string_view text) {
    const auto bytes = std::as_bytes(std::span(text));
    return {bytes.begin(), bytes.end()};
}

std::string_view textOf(const TransferData::Bytes* bytes) {
    return bytes ? std::string_view(reinterpret_cast<const char*>(bytes->data()), bytes->size()) : std::string_view();
}

} // namespace

void TransferData::set(std::string format, Bytes bytes) {
    // A format that is there already keeps its place and gets new bytes; a new one goes to the
    // end. The order of the first calls is therefore the order of preference that `formats` gives.
    const auto place = std::ranges::find(_items, format, &Item::format);
    if (place != _items.end())
        place->bytes = std::move(bytes);
    else
        _items.push_back({std::move(format), std::move(bytes)});
}

void TransferData::setText(std::string_view utf8) { set(std::string(textFormat), bytesOf(utf8)); }

void TransferData::setFiles(const std::vector<std::string>& paths) {
    std::string addresses;
    // A path that GLib can't turn into an address, such as a relative one, is left out. The format
    // is set even when nothing remains.
    for (const std::string& path : paths)
        if (char* address = g_filename_to_uri(path.c_str(), nullptr, nullptr)) {
            addresses += address;
            addresses += "\r\n";
            g_free(address);
        }
    set(std::string(filesFormat), bytesOf(addresses));
}

std::vector<std::string> TransferData::formats() const {
    std::vector<std::string> names;
    for (const Item& item : _items)
        names.push_back(item.format);
    return names;
}

const TransferData::Bytes* TransferData::find(std::string_view format) const {
    const auto place = std::ranges::find(_items, format, &Item::format);
    return place == _items.end() ? nullptr : &place->bytes;
}

std::string TransferData::text() const { return std::string(textOf(find(textFormat))); }

std::vector<std::string> TransferData::files() const {
    std::vector<std::string> paths;
    std::string_view addresses = textOf(find(filesFormat));
    while (!addresses.empty()) {
        const size_t end = std::min(addresses.find('\n'), addresses.size());
        std::string address(addresses.substr(0, end));
        // The last line may lack its line feed: then `end` is the size, and one more would go past
        // the end.
        addresses.remove_prefix(std::min(end + 1, addresses.size()));
        if (address.ends_with('\r'))
            address.pop_back();
        // Comments and places that are no files are left out.
        if (char* path =
                address.starts_with("file:") ? g_filename_from_uri(address.c_str(), nullptr, nullptr) : nullptr) {
            paths.emplace_back(path);
            g_free(path);
        }
    }
    return paths;
}

} // namespace platform
