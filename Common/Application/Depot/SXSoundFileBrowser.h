#pragma once

#include "ZKAudio/UserInterface/ZKSoundFileBrowser.h"

class SXFileBrowserController;
class SXFileBrowserDataField;

/// The columns of the Tune Depot. The last one takes all the room there is, for its rows show sounds at a glance; it
/// scrolls with the scroller at the edge of the window.
class SXSoundFileBrowser : public ZKSoundFileBrowser {
    ZK_OBJECT(SXSoundFileBrowser, ZKSoundFileBrowser)
public:
    /// Not retained.
    void setController(SXFileBrowserController* controller) { _controller = controller; }

    ZKColor* getBackgroundColor() override;
    void drawRect(ZKRect rect) override;
    ZKControl* getDataFieldPrototype() override;
    void willDisplayCellForItem(ZKObject* item, ZKControl* cell, ZKBrowserColumn* column) override;
    void columnWidthDidChange(float width, ZKBrowserColumn* column) override;
    void removeLastColumn() override;
    void tile() override;
    void scrollLastColumnToVisible() override;
    /// As many as were drawn in a fifth of a second, from 4 to 25.
    static int32_t getAnimationStepCount(int32_t drawnSteps, double seconds);

private:
    void showSelection(SXFileBrowserDataField& cell, ZKFilePath* path);
    void showPlayState(SXFileBrowserDataField& cell, ZKFilePath* path);
    void setRowHeightOfColumn(ZKBrowserColumn* column, float height);
    void animateRowHeight(ZKBrowserColumn* column, float height);
    void giveScroller(ZKBrowserColumn* column, bool isLast);
    ZKView* getDocument() const;

    SXFileBrowserController* _controller = nullptr;
    bool _isAnimatingRows = false;
};
