/*
 * Gives a column browser cells with a play button: all browsers share one prototype, and each cell
 * learns its file when it is about to be displayed.
 */
#include "ZKAudio/UserInterface/ZKSoundFileBrowser.h"

#include "ZKAudio/UserInterface/ZKSoundFileBrowserDataField.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKSoundFileBrowser);

ZKControl* ZKSoundFileBrowser::getDataFieldPrototype() {
    static ZKSoundFileBrowserDataField* const prototype = ZKNew<ZKSoundFileBrowserDataField>().detach();
    return prototype;
}

void ZKSoundFileBrowser::willDisplayCellForItem(ZKObject* item, ZKControl* cell, ZKBrowserColumn* column) {
    Inherited::willDisplayCellForItem(item, cell, column);
    // An item that is no file path leaves the cell without a button.
    if (auto* field = ZKCast<ZKSoundFileBrowserDataField>(cell))
        field->setFilePath(ZKCast<ZKFilePath>(item));
}
