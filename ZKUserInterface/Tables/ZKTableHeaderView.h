#pragma once

#include "ZKUserInterface/Views/ZKRulerView.h"

/// The titles above a table's columns. The user resizes the columns there, moves, sorts, hides and selects them.
class ZKTableHeaderView : public ZKRulerView {
    ZK_OBJECT(ZKTableHeaderView, ZKRulerView)
public:
    /// What it stands above, or null.
    ZKTableView* getTableView();
    float getRightEdgeOfColumn(int32_t columnIndex);
    ZKRect getRectOfColumn(int32_t columnIndex);
    bool showsSortIndicatorForColumn(ZKTableColumn* column);
    /// A ZKSortDirection, or -1 for a column by which nothing is sorted. Null for others.
    static ZKImage* getSortIndicatorImage(int32_t direction);
    /// Null when there is nothing to choose.
    ZKMenu* createMenuForColumn(int32_t columnIndex);

    float getRuleThickness() override { return 20; }
    void drawRect(ZKRect rect) override;
    void performAction(ZKAction* action) override;
    void handleEvent(ZKEvent* event) override;
    bool tracksMouse() override { return true; }
    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;
    void mouseUp(ZKPoint point, int32_t flags) override;
    void breakResponderChain() override;

private:
    /// What the pointer drags.
    struct Drag {
        int32_t resizedColumn = -1;
        int32_t movedColumn = -1;
        ZKRef<ZKImage> image; ///< of the moved column's title
        float imageX = 0;
    };

    ZKRect getSortSquare(int32_t columnIndex);
    void drawColumn(int32_t columnIndex);
    void pressColumn(int32_t columnIndex, ZKPoint point);
    void clickSortSquare(ZKTableColumn* column);
    void beginMove(int32_t columnIndex);
    void resizeColumn(float dx);
    void fillClipView(int32_t firstColumnIndex);
    float makeRoomInClipView(int32_t columnIndex, float width);
    void moveColumn(float dx, float x);
    void sortMenuColumn(int32_t direction);
    void showHiddenColumn(int32_t hiddenIndex);

    Drag _drag;
    ZKRef<ZKTableColumn> _menuColumn; ///< the one whose menu is open, or was open last
};
