#pragma once

#include "ZKUserInterface/Tables/ZKBrowser.h"

/// A column browser whose items are file paths, and whose rows have a play button (see ZKSoundFileBrowserDataField).
class ZKSoundFileBrowser : public ZKBrowser {
    ZK_OBJECT(ZKSoundFileBrowser, ZKBrowser)
public:
    ZKControl* getDataFieldPrototype() override;
    bool prototypeTracksMouseDown() override { return true; }
    void willDisplayCellForItem(ZKObject* item, ZKControl* cell, ZKBrowserColumn* column) override;
};
