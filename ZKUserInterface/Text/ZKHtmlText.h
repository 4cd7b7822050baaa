#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

/// The text of an HTML page: what is said, how loud, and where the links lead. Pictures, tables and scripts are left
/// out.
struct ZKHtmlText {
    struct Span {
        size_t start = 0; ///< up to the next span
        bool isBold = false;
        bool isItalic = false;
        int32_t headingLevel = 0; ///< 1 to 3, or 0
        std::string link;
        bool operator==(const Span&) const = default;
    };

    /// The bytes are UTF-8, or code page 1252 where they are no UTF-8. Anything is a page, if need be an empty one.
    static ZKHtmlText read(std::string_view html);

    std::u16string text;
    std::vector<Span> spans;
    std::map<std::string, size_t> anchors; ///< places that links lead to, by their names
};
