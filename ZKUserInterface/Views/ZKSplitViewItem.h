#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// One pane of a split view, and how small and large it may become.
class ZKSplitViewItem : public ZKObject {
    ZK_OBJECT(ZKSplitViewItem, ZKObject)
public:
    void setView(ZKView* view) { _view = view; }
    ZKView* getView() const { return _view; }
    void setMinSize(ZKSize size) { _minSize = size; }
    ZKSize getMinSize() const { return _minSize; }
    void setMaxSize(ZKSize size) { _maxSize = size; }
    ZKSize getMaxSize() const { return _maxSize; }
    void setCanCollapse(bool canCollapse) { _canCollapse = canCollapse; }
    /// A collapsed pane takes no room. Its split view goes by it the next time that it lays its panes out.
    void setIsCollapsed(bool isCollapsed) { _isCollapsed = isCollapsed; }
    bool isCollapsed() const { return _isCollapsed; }
    /// Whether it changes its size before the others do.
    void setPreferesResizing(bool prefers) { _preferesResizing = prefers; }
    bool preferesResizing() const { return _preferesResizing; }
    /// 2 keeps the far edge of a scroll view's document where it is when the pane changes its size.
    void setAutoscrollingKind(int32_t kind) { _autoscrollingKind = kind; }
    int32_t getAutoscrollingKind() const { return _autoscrollingKind; }
    /// The divider behind the pane.
    void setDividerRect(ZKRect rect) { _deviderRect = rect; }
    ZKRect getDividerRect() const { return _deviderRect; }

private:
    bool _canCollapse = false;
    bool _isCollapsed = false;
    ZKSize _minSize{1, 1};
    ZKSize _maxSize{16000, 16000};
    ZKRef<ZKView> _view;
    ZKRect _deviderRect;
    int32_t _autoscrollingKind = 0;
    bool _preferesResizing = true;
};
