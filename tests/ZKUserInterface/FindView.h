#pragma once

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKUserInterface/Views/ZKView.h"

/// The first view of that class in the view or below it, or null.
template <class T>
T* findView(ZKView* view) {
    if (auto* found = ZKCast<T>(view))
        return found;
    for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
        if (T* below = findView<T>(subview))
            return below;
    return nullptr;
}
