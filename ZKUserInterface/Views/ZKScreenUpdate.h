#pragma once

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <span>
#include <vector>

class ZKRootView;

/// While it lives, what is drawn in a window waits, and then comes to the screen at once: the steps between are not
/// seen.
class ZKScreenUpdate {
public:
    explicit ZKScreenUpdate(ZKRootView* rootView);
    ~ZKScreenUpdate();
    ZKScreenUpdate(const ZKScreenUpdate&) = delete;
    ZKScreenUpdate& operator=(const ZKScreenUpdate&) = delete;

    /// For whoever has drawn there: now, or together with the rest.
    static void present(platform::Window* window, std::span<const platform::PixelRect> rects);

private:
    const ZKRef<ZKRootView> _rootView;
    std::vector<platform::PixelRect> _rects;
    ZKScreenUpdate* const _former;
};
