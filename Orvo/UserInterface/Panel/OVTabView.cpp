/*
 * Places the tabs in a row of fixed slots and takes the remaining measures from the inherited
 * rectangle.
 */
#include "Orvo/UserInterface/Panel/OVTabView.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(OVTabView);

// The selected tab reaches down to its page.
ZKRect OVTabView::getTabRect(int32_t index) {
    constexpr float margin = 10;
    constexpr float width = 70;
    constexpr float distance = 74;
    constexpr float reach = 2;
    ZKRect rect = Inherited::getTabRect(index);
    // Tab 2 starts at 10 + 2 * 74 = 158 and ends at 228, which leaves 4 before tab 3 at 232.
    rect.x = margin + static_cast<float>(index) * distance;
    rect.width = width;
    if (getSelectedItem() && getSelectedItemIndex() != index)
        rect.height -= reach;
    return rect;
}
