#pragma once

#include "Platform/UserInterface/Geometry.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

/// What goes from one place to another by the clipboard or a drag: the same thing in one or more formats, the best one
/// first. Formats have MIME names, by which other programs know them too.
class TransferData {
public:
    using Bytes = std::vector<std::byte>;

    static constexpr std::string_view textFormat = "text/plain;charset=utf-8";
    static constexpr std::string_view filesFormat = "text/uri-list";

    void set(std::string format, Bytes bytes);
    void setText(std::string_view utf8);
    void setFiles(const std::vector<std::string>& paths);

    std::vector<std::string> formats() const;
    /// Null when there is no such format.
    const Bytes* find(std::string_view format) const;
    std::string text() const;
    std::vector<std::string> files() const;

private:
    struct Item {
        std::string format;
        Bytes bytes;
    };
    std::vector<Item> _items;
};

/// What may become of dragged things, added up.
enum DragOperation : uint8_t {
    NoDragOperation = 0,
    CopyDragOperation = 1,
    LinkDragOperation = 2,
    MoveDragOperation = 4,
};

/// Something that is being dragged over a window.
struct Drag {
    std::shared_ptr<const TransferData> data;
    uint8_t allowedOperations = NoDragOperation;
    PixelPoint position{}; ///< in the window
};

} // namespace platform
