// What the columns ask: what there is, how high and wide it is, and what is dragged away.

#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Application/Depot/SXFileBrowserOverView.h"
#include "Common/Application/Depot/SXFolderContents.h"
#include "Common/Application/Depot/SXSoundFileBrowser.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKBusyCursor.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

#include <algorithm>

// -- Items of the browser

ZKList* SXFileBrowserController::browserChildrenOfItem(ZKBrowser*, ZKObject* item) {
    // A null item stands for the first column, whose content is that of the root. Before a root
    // has been chosen there is nothing to list.
    auto* path = item ? ZKCast<ZKFilePath>(item) : _rootPath.get();
    if (!path)
        return nullptr;
    const ZKBusyCursor cursor; // thousands of files take their time
    // The folder that is listed need not be the item itself: _libraries decides which one stands
    // for it, and null means that the item has no children.
    ZKFilePath* folder = _libraries.getListedFolder(path);
    return folder ? SXFolderContents::filterBrowserItems(SXFolderContents::getContentsOfDirectory(folder)) : nullptr;
}

ZKString* SXFileBrowserController::browserTitleOfItem(ZKBrowser*, ZKObject* item) {
    // Unlike in the methods around it, the item must be a file path here; null does not stand for
    // the root.
    auto* path = static_cast<ZKFilePath*>(item);
    ZKString* name = path->getLastPathComponent();
    if (path->isDirectory() || !ZKSoundFile::isReadableFile(path))
        return name;
    // A sound that is spread over two files shows both names in its row, as in "A + B". Folders
    // and files that can't be read have returned before.
    ZKFilePath* partner = ZKSoundFile::findPartnerFilePath(path);
    return partner ? ZKString::createWithFormat("%@ + %@", name, partner->getLastPathComponent()) : name;
}

bool SXFileBrowserController::browserIsItemExpandable(ZKBrowser*, ZKObject* item) {
    return SXFolderContents::isBranch(ZKCast<ZKFilePath>(item));
}

// -- Their size

bool SXFileBrowserController::columnShowsOverviews(ZKObject* item) {
    auto* path = item ? ZKCast<ZKFilePath>(item) : _rootPath.get();
    // The setting is tested first, so with overviews off neither the library nor the folder's
    // content is looked up.
    ZKFilePath* folder = _showsOverview && path ? _libraries.getListedFolder(path) : nullptr;
    return folder && SXFolderContents::folderContainsSoundFiles(folder);
}

// The item is the folder whose content fills the column, not a single row. All rows of a column
// therefore get the same height, with room for an overview as soon as the folder contains sound
// files.
float SXFileBrowserController::browserRowHeightForItem(ZKBrowser*, ZKObject* item) {
    return _browserRowHeight + (columnShowsOverviews(item) ? SXFileBrowserOverView::heightInRow : 0);
}

float SXFileBrowserController::browserWidthOfColumnForItem(ZKBrowser*, ZKObject*) { return 150; }

void SXFileBrowserController::browserColumnWidthDidChange(ZKBrowser*, float width, ZKObject* item) {
    auto* path = ZKCast<ZKFilePath>(item);
    // Widths are kept by the path of the column's folder. The first column has no item and uses
    // "/", so all roots share one width there.
    _columnWidths->setObjectForKey(ZKNumber::createWithFloat(width), path ? path->getPosixPath() : "/"_zk);
    ZKPreferences::getDefaultPreferences()->setObjectForKey(_columnWidths, "SXFileBrowserColumnWidths"_zk);
}

// -- Dragging rows away

bool SXFileBrowserController::browserWriteItemsToPasteboard(ZKBrowser*, ZKList* items, ZKPasteboard* pasteboard) {
    if (items->getCount() > 1)
        ZKNotImplemented();
    // Returns before the pasteboard is touched, so what it held before stays there.
    if (items->getCount() == 0)
        return false;
    auto* path = items->getObjectAtIndex<ZKFilePath>(0);
    if (path->isDirectory()) {
        // A folder can be dragged if it has something to show and no folder among it. This is
        // settled before clearContents(), so that a refused drag leaves the pasteboard alone.
        ZKList* files = SXFolderContents::filterBrowserItems(SXFolderContents::getContentsOfDirectory(path));
        if (!files || files->getCount() == 0 ||
            std::ranges::any_of(ZKEach<ZKFilePath>(files), &ZKFilePath::isDirectory))
            return false;
        pasteboard->clearContents();
        pasteboard->setObjectForType(ZKNumber::createWithInt(files->getCount()), "count"_zk);
        pasteboard->setObjectForType(path, "ZKPosixPathPboardType"_zk);
        return true;
    }
    // For a file the range selected in the preview goes along as text, location first and then
    // length: 1.5 and 2 become "1.500000,2.000000". A second entry tells with 1 or 0 whether the
    // range was selected among notes.
    const auto [location, length] = _preview.getSelectedRange().time;
    pasteboard->clearContents();
    pasteboard->setObjectForType(ZKString::createWithFormat("%f,%f", location, length), "SXTimeRangePBoardType"_zk);
    pasteboard->setObjectForType(ZKString::createWithFormat("%d", _preview.getSelectedRange().showsNotes ? 1 : 0),
                                 "SXSelectionTypePBoardType"_zk);
    pasteboard->setObjectForType(path, "ZKPosixPathPboardType"_zk);
    return true;
}
