/*
 * Keeps the root places of the file browser and serves them as rows of a table, the volumes first
 * and then the folders that the user has added. The user's folders are stored in the preferences,
 * and each change reads them again, alters the list and writes it back.
 */
#include "Common/Application/Depot/SXDepotPlaces.h"

#include "Common/Application/Depot/SXFolderContents.h"
#include "Common/Application/Depot/SXVolumeWatch.h"
#include "ZKFoundation/System/ZKRegistry.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

ZK_DESCRIBE(SXDepotPlaces);

namespace {

ZKString* getUserPathsKey() { return "SXFileBrowserUserPaths"_zk; }

} // namespace

void SXDepotPlaces::initObject() {
    Inherited::initObject();
    refreshSystemRootPaths();
    loadUserRootPaths();
}

ZKList* SXDepotPlaces::getAllRootPaths() const {
    ZKList* paths = ZKList::createWithList(_systemRootPaths);
    paths->addObjectsFromList(_userRootPaths);
    return paths;
}

// A value that is no text, or an empty one, gives null, which addUserRoot() passes over.
ZKFilePath* SXDepotPlaces::getPath(ZKObject* posixPath) {
    auto* text = ZKCast<ZKString>(posixPath);
    return text && text->getLength() > 0 ? ZKFilePath::createWithPosixPath(text) : nullptr;
}

// -- Volumes

int32_t SXDepotPlaces::getVolumeCount() const { return _systemRootPaths->getCount(); }

void SXDepotPlaces::refreshSystemRootPaths() { _systemRootPaths = SXVolumeWatch::getVolumes(); }

bool SXDepotPlaces::isVolume(ZKFilePath* path) const { return _systemRootPaths->containsObject(path); }

ZKFilePath* SXDepotPlaces::getVolumeOfPath(ZKFilePath* path, bool prefersInnermost) const {
    ZKFilePath* volume = nullptr;
    for (ZKFilePath* candidate : ZKEach<ZKFilePath>(_systemRootPaths))
        if (SXFolderContents::liesIn(path, candidate) &&
            (!volume || SXFolderContents::liesIn(candidate, volume) == prefersInnermost))
            volume = candidate;
    return volume;
}

// -- The user's folders

// Another program may have changed them since.
void SXDepotPlaces::readUserRootPaths() {
    ZKObject* paths = ZKPreferences::getDefaultPreferences()->getStoredObjectForKey(getUserPathsKey());
    // Starts from an empty list, so folders that are no longer stored disappear.
    _userRootPaths = ZKNew<ZKList>();
    for (ZKString* path : ZKEach<ZKString>(ZKCast<ZKList>(paths)))
        addUserRoot(getPath(path));
}

// An installer tells of a library's folder once. It is forgotten there only when it is kept here.
void SXDepotPlaces::loadUserRootPaths() {
    readUserRootPaths();
    ZKString* title = ZKApplication::getApplication()->getTitle();
    ZKString* key =
        ZKString::createWithFormat("SOFTWARE\\Tarvinox Software GmbH\\%s\\InstalledLibraries", title ? title : ""_zk);
    const ZKRef<ZKList> names = ZKRegistryGetSubkeyNames(key);
    if (names->getCount() == 0)
        return;
    for (ZKString* name : ZKEach<ZKString>(names))
        addUserRoot(
            getPath(ZKRegistryGetStringFromLocalMachine(ZKString::createWithFormat("%@\\%@", key, name), "path"_zk)));
    saveUserRootPaths();
    // If saving fails, the registry keys stay and are read again at the next start. Folders
    // already in the list are not added twice.
    if (!ZKPreferences::getDefaultPreferences()->save())
        return;
    for (ZKString* name : ZKEach<ZKString>(names))
        ZKRegistryDeleteKey(key, name);
}

void SXDepotPlaces::saveUserRootPaths() const {
    const ZKRef<ZKList> paths = ZKNew<ZKList>();
    for (ZKFilePath* path : ZKEach<ZKFilePath>(_userRootPaths))
        paths->addObject(path->getPosixPath());
    ZKPreferences::getDefaultPreferences()->setObjectForKey(paths, getUserPathsKey());
}

bool SXDepotPlaces::isUserRoot(ZKFilePath* path) const { return _userRootPaths->containsObject(path); }

// Keeps the list free of null and of duplicates, so callers need not test for either.
void SXDepotPlaces::addUserRoot(ZKFilePath* path) {
    if (path && !isUserRoot(path))
        _userRootPaths->addObject(path);
}

void SXDepotPlaces::removeUserRoot(ZKFilePath* path) {
    // The list may hold the only reference to the path, and reading the list again replaces it.
    // This reference keeps the path alive until it is removed.
    const ZKRef<ZKFilePath> removed = path;
    readUserRootPaths();
    _userRootPaths->removeObject(removed);
    saveUserRootPaths();
}

// -- Their table

int32_t SXDepotPlaces::getNumberOfRows(ZKTableView*) { return getVolumeCount() + _userRootPaths->getCount(); }

ZKObject* SXDepotPlaces::getObjectValue(ZKTableView*, int32_t row, ZKTableColumn*) {
    // The order has to match getNumberOfRows(): with 2 volumes, row 2 is the user's first folder.
    // A row past the end gives null.
    ZKList* roots = getAllRootPaths();
    return row < roots->getCount() ? roots->getObjectAtIndex<ZKFilePath>(row)->getDisplayName() : nullptr;
}

int32_t SXDepotPlaces::validateDrop(ZKTableView*, ZKPasteboard*, int32_t) { return ZKDraggingInfo::Generic; }

bool SXDepotPlaces::acceptDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t) {
    // Folders are picked out first, so a drop of files alone is refused before the stored list is
    // read or written. In a mixed drop the files are left out.
    const ZKRef<ZKList> folders = ZKNew<ZKList>();
    for (ZKFilePath* path : ZKEach<ZKFilePath>(pasteboard->getFilePaths()))
        if (path->isDirectory())
            folders->addObject(path);
    if (folders->getCount() == 0)
        return false;
    // Read again before adding, as saving would otherwise overwrite what another program has
    // stored since.
    readUserRootPaths();
    for (ZKFilePath* folder : ZKEach<ZKFilePath>(folders))
        addUserRoot(folder);
    saveUserRootPaths();
    tableView->reloadData();
    return true;
}
