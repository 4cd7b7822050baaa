#pragma once

#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>
#include <string>

/// Where the window shows anything else than a full drawing would, as "300, 20 to 310, 400"; empty when nowhere does.
inline std::string findStalePicture(ZKRootView* rootView) {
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
    for (int y = 0; y < whole.height(); ++y)
        for (int x = 0; x < whole.width(); ++x)
            if (whole.row(y)[static_cast<size_t>(x)] != before->row(y)[static_cast<size_t>(x)]) {
                first = {std::min(first.x, x), std::min(first.y, y)};
                last = {std::max(last.x, x), std::max(last.y, y)};
            }
    if (last.x < 0)
        return {};
    return std::to_string(first.x) + ", " + std::to_string(first.y) + " to " + std::to_string(last.x) + ", " +
           std::to_string(last.y);
}
