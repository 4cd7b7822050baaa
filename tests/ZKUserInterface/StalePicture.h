#pragma once

#include "ZKUserInterface/Views/ZKRootView.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <span>
#include <string>
#include <utility>

inline bool isAlike(uint32_t color, uint32_t other, int tolerance) {
    for (int shift = 0; shift < 32; shift += 8)
        if (std::abs(static_cast<int>(color >> shift & 0xFF) - static_cast<int>(other >> shift & 0xFF)) > tolerance)
            return false;
    return true;
}

/// Where the window shows anything else than a full drawing would, as "300, 20 to 310, 400"; empty when nowhere does.
/// Both pictures are kept then. Red, green and blue may differ by the tolerance.
inline std::string findStalePicture(ZKRootView* rootView, int tolerance = 0) {
    const auto picture = [=]() -> const platform::Surface& {
        rootView->displayIfNeeded();
        return rootView->getPlatformWindow()->picture();
    };
    const std::unique_ptr<platform::Surface> before =
        platform::Surface::create(picture().width(), picture().height(), picture().hasAlpha());
    before->copy(picture(), picture().bounds(), {0, 0});
    rootView->setNeedsDisplay();
    const platform::Surface& whole = picture();
    platform::PixelPoint first{whole.width(), whole.height()};
    platform::PixelPoint last{-1, -1};
    for (int y = 0; y < whole.height(); ++y) {
        const std::span<const uint32_t> row = whole.row(y);
        const std::span<const uint32_t> rowBefore = std::as_const(*before).row(y);
        if (std::memcmp(row.data(), rowBefore.data(), row.size_bytes()) == 0)
            continue; // as nearly all are, in much less time than pixel by pixel
        for (int x = 0; x < whole.width(); ++x)
            if (!isAlike(row[static_cast<size_t>(x)], rowBefore[static_cast<size_t>(x)], tolerance)) {
                first = {std::min(first.x, x), std::min(first.y, y)};
                last = {std::max(last.x, x), std::max(last.y, y)};
            }
    }
    if (last.x < 0)
        return {};
    keepPicture(*before, "stale");
    keepPicture(whole, "stale-drawn-anew");
    return std::to_string(first.x) + ", " + std::to_string(first.y) + " to " + std::to_string(last.x) + ", " +
           std::to_string(last.y);
}
