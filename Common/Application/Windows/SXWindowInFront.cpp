/*
 * Walks the application's windows in their order and answers the first that is active and no
 * panel, or null without one.
 */
#include "Common/Application/Windows/SXWindowInFront.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZKWindow* SXFindWindowInFront() {
    for (ZKWindow* window : ZKEach<ZKWindow>(ZKApplication::getApplication()->getWindows()))
        if (window->isActive() && !window->isPanel())
            return window;
    return nullptr;
}
