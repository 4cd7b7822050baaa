#include "ZKUserInterface/Views/ZKScreenUpdate.h"

#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>
#include <utility>

namespace {

ZKScreenUpdate* current = nullptr;

} // namespace

ZKScreenUpdate::ZKScreenUpdate(ZKRootView* rootView) : _rootView(rootView), _former(std::exchange(current, this)) {}

// What was drawn last comes first: a line that has moved is rather seen twice than not at all.
ZKScreenUpdate::~ZKScreenUpdate() {
    current = _former;
    std::ranges::reverse(_rects);
    if (platform::Window* window = _rootView->getPlatformWindow())
        present(window, _rects);
}

void ZKScreenUpdate::present(platform::Window* window, std::span<const platform::PixelRect> rects) {
    if (current && current->_rootView->getPlatformWindow() == window)
        current->_rects.insert(current->_rects.end(), rects.begin(), rects.end());
    else
        window->present(rects);
}
