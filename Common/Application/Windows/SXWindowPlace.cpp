/*
 * Centers a window that has no geometry key, or whose key has nothing stored under it in the
 * preferences.
 */
#include "Common/Application/Windows/SXWindowPlace.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

void SXCenterNewWindow(ZKWindow* window) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKString* key = window->getGeometryKey();
    if (!preferences || !key || !preferences->getObjectForKey(key))
        window->center();
}
