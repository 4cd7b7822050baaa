#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// One open menu: the list of its items, one of which is highlighted.
class ZKMenuView : public ZKView {
    ZK_OBJECT(ZKMenuView, ZKView)
public:
    /// Keys stand beside the titles, if any item has one.
    void setMenu(ZKMenu* menu, ZKFont* font, int32_t textAlignment, bool showsKeys = false);
    ZKMenu* getMenu() const { return _menu; }
    /// Where submenus open.
    void setDirection(int32_t direction) { _direction = direction; }
    int32_t getDirection() const { return _direction; }
    /// The item of the present choice is drawn bold; -1 for none.
    void setMarkedIndex(int32_t index) { _markedIndex = index; }

    /// The size at which every item is seen whole.
    ZKSize getContentSize() override;
    /// In rows of full width, from the top down.
    void layoutItems();

    // A menu that is higher than its view shows a part of itself, with an arrow where it goes on.

    void scrollBy(float distance);
    void scrollToItem(int32_t index);
    /// Up, Down, or -1 where there is no arrow.
    int32_t getArrowAtPoint(ZKPoint point) const;
    ZKRect getItemRect(int32_t index) const { return _itemRects[static_cast<size_t>(index)]; }
    /// -1 for none.
    int32_t getItemIndexAtPoint(ZKPoint point) const;
    void highlightItem(int32_t index);
    /// Steps up or down to the next one that can be chosen. Where there is none, it stays.
    void highlightNextItem(int32_t direction);
    int32_t getHighlightedIndex() const { return _highlightedIndex; }
    /// Null when the highlighted item can't be chosen.
    ZKMenuItem* getHighlightedItem() const;

    void drawRect(ZKRect rect) override;
    bool isOpaque() override { return true; }

private:
    ZKSize getItemSize(ZKMenuItem* item) const;
    bool hasArrow(int32_t direction) const;
    /// What the arrows leave free.
    ZKRect getItemArea() const;
    void drawArrow(ZKGraphicsContext* context, int32_t direction);

    ZKRef<ZKMenu> _menu;
    ZKRef<ZKFont> _font;
    int32_t _textAlignment = 255;
    int32_t _direction = 3;
    int32_t _highlightedIndex = -1;
    int32_t _markedIndex = -1;
    bool _hasCheckMarkColumn = false;
    float _keyColumnWidth = 0;
    std::vector<ZKRect> _itemRects;
    float _contentHeight = 0;
    float _hiddenAbove = 0;
};
