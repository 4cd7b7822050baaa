#pragma once

#include "ZKUserInterface/Views/ZKSplitViewItem.h"
#include "ZKUserInterface/Views/ZKView.h"

#include <vector>

/// A row or a column of panes that fill it exactly, with dividers between them which the user drags.
///
/// Every change of the sizes is told with "ZKSplitViewDidResizeNotification", the end of a drag with
/// "ZKSplitViewDidFinishResizingSubviewsNotification".
class ZKSplitView : public ZKView {
    ZK_OBJECT(ZKSplitView, ZKView)
public:
    static constexpr float dividerThickness = 12;

    /// The caller says `adjustSubviews` when all are there.
    void addItem(ZKView* view, float minWidth, float minHeight, float maxWidth, float maxHeight, bool canCollapse,
                 bool preferesResizing, int32_t autoscrollingKind);
    ZKList* getItems() const { return _items; }
    ZKSplitViewItem* getItemForView(ZKView* view) const;
    /// Those that are not collapsed; null for none.
    ZKList* getVisibleItems() const;

    /// Whether the dividers stand upright and the panes side by side.
    void setIsVertical(bool isVertical);
    bool isVertical() const { return _isVertical; }
    /// The same, but the window changes its size so that the panes keep theirs.
    virtual void makeVertical();
    virtual void makeHorizontal();
    /// Makes the panes fill the view.
    virtual void adjustSubviews();
    virtual void drawDividerInRect(ZKRect rect, int32_t state);

    // -- Sizes that are kept in the preferences, when the owner says so

    void setGeometryPreferencesKey(ZKString* key) { _geometryPreferencesKey = key; }
    void saveGeometryToPreferences();
    void restoreGeometryFromPreferences();

    // -- For the designer: the same, but they can be undone

    void _editItemsByAddingView(ZKView* view);
    void _editIsVertical(bool isVertical);

    // -- As a view

    void awakeFromCoder(ZKCoder* coder) override;
    void performAction(ZKAction* action) override;
    void handleEvent(ZKEvent* event) override;
    void setFrame(ZKRect frame) override;
    void setFrameSize(ZKSize size) override;
    ZKRect getDrawingFrame() override;
    ZKRect getDrawingBounds() override;
    void sizeToFit() override;
    bool getAutoresizesSubviews() override { return false; }
    void resizeSubviewsWithOldSize(ZKSize oldSize, ZKSize newSize) override {}
    bool canResizeSubview(ZKView* subview, float dw, float dh, ZKView* originView) override;
    void resizeToFitSubview(ZKView* subview, float dw, float dh, ZKView* originView) override;
    void drawRect(ZKRect rect) override;
    ZKObject* getGeometryValue() override;
    void setGeometryValue(ZKObject* value) override;
    bool ownsDestinationOfRelationship(ZKRelationship* relationship) override;

private:
    using Items = std::vector<ZKRef<ZKSplitViewItem>>;

    Items findVisibleItems() const;
    // Along the row or column, and across it.
    float getLength(ZKSize size) const { return _isVertical ? size.width : size.height; }
    float getLength(ZKRect rect) const { return _isVertical ? rect.width : rect.height; }
    float getPlace(ZKPoint point) const { return _isVertical ? point.x : point.y; }
    ZKRect withLength(ZKRect rect, float length) const;
    ZKRect moveAlong(ZKRect rect, float distance) const;

    void updateSubviews();
    bool canResizeItem(const ZKSplitViewItem* item, float delta) const;
    /// Answers by how much it has changed.
    float resizeItem(ZKSplitViewItem* item, float delta);
    /// Answers what is left.
    float distributeSize(float delta, const Items& items);
    void fillAcross(const Items& items);
    void layoutItems(const Items& items);
    ZKSplitViewItem* findItemToResize(ZKView* subview, float dh) const;
    bool dragDividerAtPoint(ZKPoint point);
    void dragDivider(ZKSplitViewItem* before, ZKSplitViewItem* after, float start);
    void postNotification(const char* name);
    void turn(bool isVertical);

    bool _isVertical = false;
    ZKListOf<ZKSplitViewItem> _items;
    ZKRef<ZKString> _geometryPreferencesKey;
    bool _isTurning = false;
};
