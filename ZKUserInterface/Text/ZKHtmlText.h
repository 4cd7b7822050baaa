#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

/// The text of an HTML page: what is said, how loud, where the links lead, and where pictures stand. Tables and scripts
/// are left out.
struct ZKHtmlText {
    struct Span {
        size_t start = 0; ///< up to the next span
        bool isBold = false;
        bool isItalic = false;
        int32_t headingLevel = 0; ///< 1 to 3, or 0
        std::string link;
        ZKRef<ZKImage> picture; ///< takes the place of the span's text, a single blank
        bool operator==(const Span&) const = default;
    };

    /// Given what the page calls it. Null for a picture that can't be shown: what it says in words is read instead.
    using PictureLoader = std::function<ZKImage*(const std::string& source)>;

    /// The bytes are UTF-8, or code page 1252 where they are no UTF-8. Anything is a page, if need be an empty one.
    static ZKHtmlText read(std::string_view html, const PictureLoader& loadPicture = nullptr);

    std::u16string text;
    std::vector<Span> spans;
    std::map<std::string, size_t> anchors; ///< places that links lead to, by their names
};
