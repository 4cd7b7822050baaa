#pragma once

#include "ZKUserInterface/Views/ZKToolbar.h"

/// The application's main menu at the top of a document window.
class ZKMenuBar : public ZKToolbar {
    ZK_OBJECT(ZKMenuBar, ZKToolbar)
public:
    /// Once, and only for an application that has a main menu.
    static void installInWindow(ZKWindow* window);
    static void removeFromWindow(ZKWindow* window);
    /// In which all of the window's menus are seen; 0 where it has none.
    static float getMenuWidth(ZKWindow* window);
    /// Where the window's content begins: below the menu bar, or at the top where there is none.
    static float getContentTop(ZKWindow* window);
    /// F10 opens the first menu, as everywhere on the desktop. Answers whether it was that key.
    static bool openWithKey(ZKWindow* window, ZKEvent* event);

    void setMenu(ZKMenu* menu) { _menu = menu; }

    ZKSize getFittingSize() override;
    bool isOpaque() override { return true; }
    bool canBecomeKeyView() override { return false; }
    bool tracksMouse() override { return false; }
    void drawRect(ZKRect rect) override;
    void handleEvent(ZKEvent* event) override;

private:
    static ZKMenuBar* findInWindow(ZKWindow* window);
    ZKRect getItemRect(int32_t index);
    int32_t getItemIndexAtPoint(ZKPoint point);
    void openMenus(int32_t firstIndex);
    /// Answers which menu the user goes on to, or -1.
    int32_t openMenu(int32_t index);

    ZKRef<ZKMenu> _menu;
    int32_t _openIndex = -1;
};
