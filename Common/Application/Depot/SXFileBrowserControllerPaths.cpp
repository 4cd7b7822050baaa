// Where the user begins, and the way from there to a file.

#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Application/Depot/SXFileBrowserRootTableView.h"
#include "Common/Application/Depot/SXFolderContents.h"
#include "Common/Application/Depot/SXSoundFileBrowser.h"
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Application/SoundLibrary/SXSoundbankController.h"
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"

#include <algorithm>

namespace {

// canReach() comes first, so the disk is not asked about a path that can't be reached.
bool exists(ZKFilePath* path) {
    return path && SXFolderContents::canReach(path) && (path->isFile() || path->isDirectory());
}

} // namespace

// -- Places to begin

void SXFileBrowserController::removeCurrentUserRoot() {
    // Taken before the removal, while the row still belongs to the root that goes. The row above
    // follows it: 3 leads to 2, and 0 stays 0.
    const int32_t row = std::max(0, _rootTableView->getSelectedRow() - 1);
    _places->removeUserRoot(_rootPath);
    _rootTableView->reloadData();
    _rootTableView->selectRow(row);
    // _rootPath still names the removed place until this has run.
    showRootOfSelectedRow();
}

void SXFileBrowserController::refreshVolumes() {
    _places->refreshSystemRootPaths();
    _rootTableView->reloadData();
    // The rows may have moved, so the shown root is looked up again. If it is still listed, just
    // its row is selected and the browser keeps its content. If it is gone, or none was set, row 0
    // is selected and shown.
    const int32_t row = _rootPath ? _places->getAllRootPaths()->getIndexOfObject(_rootPath) : -1;
    _rootTableView->selectRow(std::max(0, row));
    if (row == -1)
        showRootOfSelectedRow();
}

void SXFileBrowserController::chooseInitialRoot() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKFilePath* root = SXDepotPlaces::getPath(preferences->getObjectForKey("SXFileBrowserRootPath"_zk));
    ZKList* roots = _places->getAllRootPaths();
    // A saved root that is missing, no folder any more or no longer in the list gives -1, and the
    // first root is taken instead.
    const int32_t index = exists(root) && root->isDirectory() ? roots->getIndexOfObject(root) : -1;
    ZKAssert(_places->getVolumeCount() > 0);
    const int32_t row = std::max(0, index);
    _rootPath = roots->getObjectAtIndex<ZKFilePath>(row);
    _rootTableView->selectRow(row);
    reloadBrowser();
    ZKFilePath* selected = SXDepotPlaces::getPath(preferences->getObjectForKey("SXFileBrowserSelectedPath"_zk));
    // After falling back to the first root, the saved selection may belong to another place, and
    // then it is not restored.
    if (exists(selected) && SXFolderContents::liesIn(selected, _rootPath))
        selectPath(selected);
}

void SXFileBrowserController::reloadBrowser() {
    // The flag is set while the browser reloads and goes back to its former value on return.
    const ZKScopedValue reloading(_isReloading, true);
    _browser->reloadData();
}

// -- Which root is shown

void SXFileBrowserController::showRootOfSelectedRow() {
    ZKList* roots = _places->getAllRootPaths();
    const int32_t row = _rootTableView->getSelectedRow();
    if (row < 0 || row >= roots->getCount())
        return;
    auto* root = roots->getObjectAtIndex<ZKFilePath>(row);
    if (!SXFolderContents::canReach(root)) { // what is shown stays, unless the user has just removed it
        // The row of the root still shown is selected again. If that root is no longer in the
        // list, the first one replaces it; there is one, because the range check above has passed.
        const int32_t shownRow = roots->getIndexOfObject(_rootPath);
        _rootTableView->selectRow(std::max(0, shownRow));
        if (shownRow >= 0)
            return;
        root = roots->getFirstObject<ZKFilePath>();
    }
    _rootPath = root;
    applyRootPath();
}

void SXFileBrowserController::selectRootPath(ZKFilePath* root) {
    ZKList* roots = _places->getAllRootPaths();
    const int32_t row = root ? roots->getIndexOfObject(root) : -1;
    if (row == -1)
        return;
    _rootPath = roots->getObjectAtIndex<ZKFilePath>(row);
    _rootTableView->selectRow(row);
    applyRootPath();
}

void SXFileBrowserController::applyRootPath() {
    // Stays set during selectPath() as well, so that changing the root counts as one reload.
    // Selecting the root itself clears the way in the browser.
    const ZKScopedValue reloading(_isReloading, true);
    _browser->reloadData();
    selectPath(_rootPath);
    updatePathPullDown();
}

// -- What is selected

ZKFilePath* SXFileBrowserController::getSingleSelectedPath() {
    return _selectedPaths && _selectedPaths->getCount() == 1 ? _selectedPaths->getObjectAtIndex<ZKFilePath>(0)
                                                             : nullptr;
}

/// The folders below the root, and the path itself. Empty for the root.
ZKList* SXFileBrowserController::getItemsOnWayTo(ZKFilePath* path) {
    // Walks upwards and inserts at the front, so the outermost folder comes first. With root /A,
    // the path /A/B/C gives /A/B and /A/B/C. A path outside the root is followed to its very top,
    // which is why showPath() asks liesIn() first.
    const ZKRef<ZKList> items = ZKNew<ZKList>();
    for (; path && !path->isEqual(_rootPath); path = SXFolderContents::getEnclosingItem(path))
        items->insertObjectAtIndex(path, 0);
    return ZKRef<ZKList>(items).autorelease();
}

// A folder on the way may be gone, or hidden: then what the browser could reach is selected.
void SXFileBrowserController::selectPath(ZKFilePath* path) {
    // The path may belong to _selectedPaths, which is replaced below, so it is held here.
    const ZKRef<ZKFilePath> wanted = path;
    const ZKScopedValue selecting(_isSelectingPath, true);
    const ZKRef<ZKList> items = getItemsOnWayTo(wanted);
    _browser->setPath(items);
    const ZKRef<ZKList> reached = _browser->getSelectedItems();
    // No items on the way means that the root itself was wanted, and that is always reached.
    const bool isReached = items->getCount() == 0 || reached->containsObject(wanted);
    // Three outcomes: the wanted path, the root if the browser selected nothing, or else what it
    // did select. If C in /A/B/C is hidden and the browser stops at B, B becomes the selection.
    _selectedPaths = isReached || reached->getCount() == 0
                         ? ZKList::createWithObjects(isReached ? wanted.get() : _rootPath.get())
                         : reached.get();
    updatePathPullDown();
}

void SXFileBrowserController::reselect(ZKFilePath* path) {
    reloadBrowser();
    if (path)
        selectPath(path);
}

void SXFileBrowserController::userDidSelect() {
    // Must come first, as getSingleSelectedPath() reads the list that is updated here.
    browserSelectionDidChange();
    ZKFilePath* path = getSingleSelectedPath();
    // A library is opened when the user picks it, not when the selection changes while code is
    // setting it.
    if (path && !isChangingSelection() && SXSoundbank::isSoundbankFile(path) && SXFolderContents::canReach(path))
        SXSoundbankController::getSharedController()->openSoundbankFile(path);
}

void SXFileBrowserController::browserSelectionDidChange() {
    ZKList* selected = _browser->getSelectedItems();
    // The same selection may be reported more than once. Going on would reset the selected range
    // without need.
    if (_selectedPaths && _selectedPaths->isEqual(selected))
        return;
    _selectedPaths = ZKList::createWithList(selected);
    _preview.resetSelectedRange();
    if (_preview.getPlayMode() == SXDepotPreview::PlaysFolder)
        _preview.setPlayMode(SXDepotPreview::PlaysFolder); // the folder may be another one
    updatePathPullDown();
    ZKFilePath* path = getSingleSelectedPath();
    if (path && path->isDirectory()) {
        SXSoundFileOverView::cancelImageRequests();
        _browser->setNeedsDisplay(); // a column that was scrolled to has asked for its own already
    }
}

// -- Enclosing folders

void SXFileBrowserController::updatePathPullDown() {
    // Stands before the test for the pull-down, so visits are remembered even without that
    // control.
    rememberVisit();
    if (!_pathPullDown)
        return;
    auto* selected = _selectedPaths ? _selectedPaths->getLastObject<ZKFilePath>() : nullptr;
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    const ZKRef<ZKFilePath> start = selected ? selected : _rootPath.get();
    // Begins with the folder around the selected item, not the item itself, and ends with the
    // volume, which still gets an entry.
    for (ZKFilePath* path = start ? SXFolderContents::getEnclosingItem(start) : nullptr; path;
         path = SXFolderContents::getEnclosingItem(path)) {
        ZKMenuItem* item =
            menu->addItemWithResponder(path->getDisplayName(), "SXFileBrowserChooseSuperpathAction"_zk, nullptr, this);
        // The item has been added already, so the count less one is its place, beginning with 0.
        // selectSuperpath() relies on that.
        item->setTag(menu->getNumberOfItems() - 1);
        if (_places->isVolume(path))
            break;
    }
    _pathPullDown->setMenu(menu);
    _pathPullDown->setIsEnabled(menu->getNumberOfItems() > 0);
}

void SXFileBrowserController::selectSuperpath(int32_t levels) {
    auto* path = _selectedPaths ? _selectedPaths->getLastObject<ZKFilePath>() : nullptr;
    // Because of <=, tag 0 goes up once and tag 1 twice: from /A/B/C, tag 1 leads to /A. If the
    // top is passed, path is null and nothing is shown.
    for (int32_t level = 0; path && level <= levels; ++level)
        path = SXFolderContents::getEnclosingItem(path);
    if (path)
        showPath(path);
}

void SXFileBrowserController::showPath(ZKFilePath* path) {
    if (!SXFolderContents::canReach(path))
        return;
    // The columns can show only what lies below the current root, so another volume has to become
    // the root first.
    if (!SXFolderContents::liesIn(path, _rootPath))
        return selectPathInVolume(path, true);
    selectPath(path);
    _browser->scrollLastColumnToVisible();
}

void SXFileBrowserController::selectFolderOfPath(ZKFilePath* path) {
    if (exists(path))
        selectPathInVolume(path, false);
}

void SXFileBrowserController::selectPathInVolume(ZKFilePath* path, bool prefersInnermost) {
    const ZKRef<ZKFilePath> wanted = path;
    ZKFilePath* volume = _places->getVolumeOfPath(wanted, prefersInnermost);
    if (!volume)
        return;
    // The root has to change before the path is selected, since selectPath() works out the way
    // from _rootPath. It also replaces the selected list, so the path is held above.
    selectRootPath(volume);
    selectPath(wanted);
    _browser->scrollLastColumnToVisible();
}

// -- Where the user has been

void SXFileBrowserController::rememberVisit() {
    ZKFilePath* path = getSingleSelectedPath();
    // The history consists of folders and libraries; for a plain file the folder around it counts.
    if (path && !SXFolderContents::isBranch(path))
        path = SXFolderContents::getEnclosingItem(path);
    // Going back or forward is no new visit. The buttons are updated in any case.
    if (path && !_isReturning)
        _visitedFolders.visit(path);
    if (_backwardButton)
        _backwardButton->setIsEnabled(_visitedFolders.canGo(-1));
    if (_forewardButton)
        _forewardButton->setIsEnabled(_visitedFolders.canGo(1));
}

void SXFileBrowserController::goToVisitedFolder(int32_t distance) {
    if (!_visitedFolders.canGo(distance))
        return;
    // The flag is cleared before rememberVisit() is called, so the place really reached goes to
    // the history, even if it is not the one that was asked for.
    const ZKScopeExit end([this] {
        _isReturning = false;
        rememberVisit();
    });
    // showPath() comes to rememberVisit() by way of updatePathPullDown(), so the flag must be set
    // before it.
    _isReturning = true;
    showPath(_visitedFolders.go(distance));
}

// -- Changes on the disk

namespace {

/// Other ones may lie at the same places now.
void forgetSounds() {
    SXMidiFileFromSxdReader::getSharedReader()->forgetAllSxdInfos();
    SXSoundFileOverView::purgeImageCache();
    SXSoundFileOverView::purgeFileInfoCaches();
}

} // namespace

void SXFileBrowserController::volumeDidComeOrGo(ZKFilePath* volume) {
    // The caches are emptied before refreshVolumes(), which may already fill the browser with
    // another root.
    SXFolderContents::forgetVolume(volume);
    forgetSounds();
    refreshVolumes();
    // Asked after refreshVolumes(), as that may have changed the selection.
    const ZKRef<ZKFilePath> path = getSingleSelectedPath();
    if (path && SXFolderContents::liesIn(path, volume))
        reselect(path);
}

namespace {

/// A folder may have been renamed or deleted since it was selected. Its path remembers what it was, and a new one
/// looks.
ZKFilePath* findWhatIsLeft(ZKFilePath* path) {
    // True if nothing is found at the path on a new look. Paths inside archives, and those that
    // can't be reached, are never taken for gone, because the disk has no answer for them.
    const auto isGone = [](ZKFilePath* selected) {
        ZKFilePath* present = ZKFilePath::createWithPosixPath(selected->getPosixPath());
        return SXSourceWavePool::isOutsideFileArchive(selected) && SXFolderContents::canReach(selected) &&
               !present->isDirectory() && !present->isFile();
    };
    // Goes up until something is there: with B deleted, /A/B/C leads to /A. A null path stays
    // null.
    while (path && isGone(path))
        path = path->getDirectory();
    return path;
}

} // namespace

void SXFileBrowserController::rescanSelectedFolder() {
    refreshVolumes();
    const ZKRef<ZKFilePath> path = findWhatIsLeft(getSingleSelectedPath());
    if (!path)
        return;
    // A changed file shows in the listing of its folder, so for a file it is the folder around it
    // that is forgotten.
    SXFolderContents::forgetDirectory(path->isDirectory() ? path.get() : path->getDirectory());
    SXFolderContents::forgetVolume(path); // a library's folders lie in it
    forgetSounds();
    reselect(path);
}

void SXFileBrowserController::forgetCachesAfterExport(ZKFilePath* folder) {
    // Held because reselect() replaces the selection. If it is null, the browser is still
    // reloaded, and the new files appear without a path being selected.
    const ZKRef<ZKFilePath> path = getSingleSelectedPath();
    SXFolderContents::forgetDirectory(folder);
    forgetSounds();
    reselect(path);
}
