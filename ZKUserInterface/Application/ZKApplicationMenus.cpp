// The items of the main menu that follow what the user does: undo, windows, recent documents.

#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKAccelerators.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Views/ZKMenuBar.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

namespace {

constexpr int32_t mostRecentDocuments = 20;
constexpr int32_t mostUndoTitles = 20;

// Holds a list of strings. The former key below holds a list of path objects instead, which is why
// loadRecentDocuments() reads the two in different ways.
ZKString* recentPathsKey() { return "RecentlyOpenedPosixPaths"_zk; }
ZKString* formerRecentPathsKey() { return "RecentlyOpenedFiles"_zk; }

// An existing submenu is emptied and used again, so the item keeps the same menu object from one
// update to the next.
ZKMenu* getEmptySubmenu(ZKMenuItem* item) {
    if (!item->hasSubmenu())
        item->setSubmenu(ZKNew<ZKMenu>());
    item->getSubmenu()->removeAllItems();
    return item->getSubmenu();
}

} // namespace

ZKMenu* ZKApplication::getMainMenu() const {
    ZKAssertNamed(_mainMenu, "_mainMenu != 0");
    return _mainMenu;
}

void ZKApplication::processPendingUpdates() {
    // The open undo frame is closed before the menu items are updated, so that their titles
    // already include what the user has just done.
    if (ZKUndoManager* undoManager = ZKUndoManager::getCurrentUndoManager())
        undoManager->closeCurrentFrame();
    updateUndoMenuItems(); // also after the last document: they would keep its objects
    for (int32_t index = 0; index < _documents->getCount(); ++index) {
        // Held while its undo frame is closed and its edited state is brought up to date.
        const ZKRef<ZKDocument> document = getDocumentAtIndex(index);
        ZKUndoManager* undoManager = document->getUndoManager();
        if (undoManager && (undoManager->isUndoRegistrationDisabled() || undoManager->hasUncommittedChanges()))
            undoManager->closeCurrentFrame(); // the wheel, or a drop, also changes what lies behind the window in front
        // Comes after the frame has been closed, so the step just finished counts towards the
        // edited state.
        document->updateEditedState();
    }
}

// -- Undo

namespace {

// The tag carries the number of steps: positive for undoing, negative for doing again.
void addUndoItem(ZKMenu* menu, ZKList* titles, int32_t index, int32_t steps) {
    menu->addItemWithTitle(titles->getObjectAtIndex<ZKString>(index), "ZKUndoHistory"_zk)->setTag(steps);
}

// What comes next stands beside the line: above it what can be done again, below it what can be undone.
void fillUndoHistory(ZKMenu* menu, ZKList* undoTitles, ZKList* redoTitles) {
    // Runs backwards, so that the nearest step ends up lowest, next to the line. Three titles are
    // added as 2, 1, 0 with the tags -3, -2, -1.
    for (int32_t index = std::min(redoTitles->getCount(), mostUndoTitles); index-- > 0;)
        addUndoItem(menu, redoTitles, index, -index - 1);
    // The line appears only when there is something on both sides of it.
    if (undoTitles->getCount() > 0 && redoTitles->getCount() > 0)
        menu->addSeparatorItem();
    // Runs forwards, with the nearest step at the top. Of 25 titles the first 20 are shown, with
    // the tags 1 to 20.
    for (int32_t index = 0; index < std::min(undoTitles->getCount(), mostUndoTitles); ++index)
        addUndoItem(menu, undoTitles, index, index + 1);
}

} // namespace

void ZKApplication::updateUndoMenuItems() {
    ZKUndoManager* undoManager = ZKUndoManager::getCurrentUndoManager();
    ZKObject* frame = undoManager ? undoManager->getLastUndoFrame() : nullptr;
    // The last undo frame stands for the whole state: as long as it is the same object, titles and
    // history are left alone. This keeps the call in processPendingUpdates() cheap.
    if (frame == _lastUndoFrame)
        return;
    // Also set to null when there is no undo manager, so that the former frame isn't held any
    // longer.
    _lastUndoFrame = frame;
    ZKString* undoTitle = undoManager ? undoManager->getUndoMenuItemTitle() : nullptr;
    ZKString* redoTitle = undoManager ? undoManager->getRedoMenuItemTitle() : nullptr;
    if (ZKMenuItem* item = getUndoMenuItem())
        item->setTitle(undoTitle ? undoTitle : ZKLocalizedString("Undo", "Application"));
    if (ZKMenuItem* item = getRedoMenuItem())
        item->setTitle(redoTitle ? redoTitle : ZKLocalizedString("Redo", "Application"));
    // The old items go in any case. Those of another document's undo manager would otherwise
    // remain and count steps that no longer apply.
    if (ZKMenuItem* item = getUndoHistoryMenuItem())
        fillUndoHistory(getEmptySubmenu(item), undoManager ? undoManager->getUndoMenuItemTitles() : ZKSharedList(),
                        undoManager ? undoManager->getRedoMenuItemTitles() : ZKSharedList());
}

// -- Windows

namespace {

/// Null for those after the eighth, and where the user has given the key to a command.
ZKString* getKeyOfWindow(int32_t number) {
    if (number > 8)
        return nullptr;
    // The third window, for example, gets "Command-3".
    ZKString* key = ZKString::createWithFormat("Command-%i", number);
    ZKShortCutHandler* shortCuts = ZKShortCutHandler::getSharedShortCutHandler();
    // The key is turned into an event just as if it had been pressed, and the shortcuts are asked
    // whether an action belongs to it.
    return shortCuts->getActionForKey(ZKEvent::createKeyEventWithKeyDescription(key)) ? nullptr : key;
}

} // namespace

void ZKApplication::updateWindowMenu() {
    ZKMenuItem* line = getWindowMenuItem();
    if (!line)
        return;
    if (!line->isSeparatorItem())
        ZKNotImplemented();
    ZKMenu* menu = line->getMenu();
    // The items of the windows stand directly below the line. If the line is at index 5, they
    // begin at 6.
    const int32_t first = menu->getIndexOfItem(line) + 1;
    const auto isWindowItem = [](ZKMenuItem* item) {
        return item->getActionName() && item->getActionName()->isEqualToCString("ZKChooseWindowAction");
    };
    // The index stays the same, as the next item moves up when one is removed. The loop ends at
    // the first item with another action, so what stands further below is kept.
    while (first < menu->getNumberOfItems() && isWindowItem(menu->getItemAtIndex(first)))
        menu->removeItem(menu->getItemAtIndex(first));
    int32_t number = 0;
    for (ZKWindow* window : ZKEach<ZKWindow>(getWindows())) {
        // Only windows that belong to a document are listed. Others are passed over before the
        // number rises, so the keys have no gaps because of them.
        if (!window->getWindowController() || !window->getWindowController()->getDocument())
            continue;
        const ZKRef<ZKMenuItem> item = ZKNew<ZKMenuItem>();
        item->setTitle(window->getTitle() ? window->getTitle() : ""_zk);
        item->setActionName("ZKChooseWindowAction"_zk);
        // chooseWindow in the table of actions reads the window back from here.
        item->setTagObject(window);
        item->setKeyEquivalent(getKeyOfWindow(++number));
        // The number has already been raised above, hence the minus one: with first at 6, the
        // windows 1, 2 and 3 go to 6, 7 and 8.
        menu->insertItemAtIndex(item, first + number - 1);
    }
    // The window items have come and gone with their keys, so the accelerators have to be built
    // anew from the whole menu.
    ZKBuildAcceleratorTable(_mainMenu);
}

// -- Recent documents

void ZKApplication::loadRecentDocuments() {
    // Null means not loaded yet, whereas an empty list means loaded with nothing in it.
    // noteRecentDocument() sets null to have the list read again.
    if (_recentDocuments)
        return;
    // Made before the preferences are asked for, so callers can rely on a list even where there
    // are no preferences.
    _recentDocuments = ZKNew<ZKList>();
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!preferences)
        return;
    auto* paths = ZKCast<ZKList>(preferences->getObjectForKey(recentPathsKey()));
    auto* formerPaths = ZKCast<ZKList>(preferences->getObjectForKey(formerRecentPathsKey()));
    // The former entry is given up only when the new one exists. Until then it is the only record
    // of the recent documents.
    if (paths && formerPaths)
        preferences->setObjectForKey(nullptr, formerRecentPathsKey());
    // A string from which no path can be made is left out, and the others are still loaded.
    for (ZKString* path : ZKEach<ZKString>(paths))
        if (ZKFilePath* filePath = ZKFilePath::createWithPosixPath(path))
            _recentDocuments->addObject(filePath);
    // The former list counts only when there is no new one. The two are never mixed.
    for (ZKFilePath* path : ZKEach<ZKFilePath>(paths ? nullptr : formerPaths))
        _recentDocuments->addObject(path);
}

ZKList* ZKApplication::getRecentDocuments() {
    loadRecentDocuments();
    return _recentDocuments;
}

namespace {

/// On a lost server's disk it may be back by the time that the user wants it, and asking for it would hold him up.
bool mayBeThere(ZKFilePath* path) {
    // The order matters: if the directory can't be looked into within the short wait, the
    // condition is already true and the path itself isn't asked. Only in a directory that answers
    // does a missing file make the result false.
    return !ZKCanLookInto(path->getDirectory(), platform::shortWait) || path->isFile() || path->isDirectory();
}

} // namespace

void ZKApplication::updateOpenRecentMenu() {
    loadRecentDocuments();
    ZKMenuItem* recentItem = getOpenRecentMenuItem();
    if (!recentItem)
        return;
    ZKMenu* menu = getEmptySubmenu(recentItem);
    // The items are enabled by hand below. Automatic enabling would put its own answer in place of
    // what mayBeThere() has found.
    menu->setAutoenablesItems(false);
    for (ZKFilePath* path : ZKEach<ZKFilePath>(_recentDocuments)) {
        ZKString* name = path->getLastPathComponent();
        if (!name || name->getLength() == 0)
            continue;
        ZKMenuItem* item = menu->addItemWithTitle(name, "ZKOpenRecentDocument"_zk);
        item->setTagObject(path);
        item->setEnabled(mayBeThere(path));
    }
    if (_recentDocuments->getCount() == 0)
        return;
    menu->addSeparatorItem();
    menu->addItemWithTitle(ZKLocalizedString("Clear", "Application"), "ZKClearOpenRecentMenu"_zk);
}

// Another program may have stored others since. What lies in an archive can't be found again by its path.
void ZKApplication::noteRecentDocument(ZKFilePath* path) {
    if (ZKCast<ZKFileArchiveFilePath>(path))
        return;
    // The path may come from the very list that is given up below, or from a menu item that
    // updateOpenRecentMenu() removes at the end, so it needs a reference of its own.
    const ZKRef<ZKFilePath> kept = path;
    // The list in memory is dropped only if there is a stored one to read in its place. Otherwise
    // the entries of this run would be lost.
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
        preferences && preferences->getStoredObjectForKey(recentPathsKey()))
        _recentDocuments = nullptr;
    loadRecentDocuments();
    // Takes out each occurrence before the path goes to the front, so opening a document again
    // only moves it: A, B, C becomes C, A, B when C is opened.
    while (_recentDocuments->removeObjectIfPresent(path)) {
    }
    _recentDocuments->insertObjectAtIndex(path, 0);
    // The last one is the one opened longest ago. With 20 entries already there, a new path makes
    // 21, and the oldest goes.
    while (_recentDocuments->getCount() > mostRecentDocuments)
        _recentDocuments->removeLastObject();
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences()) {
        const ZKRef<ZKList> paths = ZKNew<ZKList>();
        // A path without a POSIX form can't be stored. It stays in the list in memory until that
        // is read again.
        for (ZKFilePath* recentPath : ZKEach<ZKFilePath>(_recentDocuments))
            if (ZKString* posixPath = recentPath->getPosixPath())
                paths->addObject(posixPath);
        preferences->setObjectForKey(paths, recentPathsKey());
    }
    updateOpenRecentMenu();
}

void ZKApplication::clearRecentDocuments() {
    if (!_recentDocuments || _recentDocuments->getCount() == 0)
        return;
    // Emptied rather than set to null, as null would mean that the list has yet to be loaded.
    _recentDocuments->removeAllObjects();
    // Empty lists are stored under both keys, so that neither the new entry nor the former one can
    // bring the old documents back at the next start.
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        for (ZKString* key : {recentPathsKey(), formerRecentPathsKey()})
            preferences->setObjectForKey(ZKNew<ZKList>(), key);
    updateOpenRecentMenu();
}

void ZKApplication::popUpOpenRecentMenu() {
    ZKMenuItem* item = getOpenRecentMenuItem();
    // The menu pops up only when it has items. Before the first update there may be no submenu at
    // all.
    if (item && item->hasSubmenu() && item->getSubmenu()->getNumberOfItems() > 0)
        item->getSubmenu()->popUp({100, 100});
}

// -- Scripting

namespace {

// Adding or removing an item changes the menu but not the bars already drawn, so those directly
// below each root view are marked for drawing.
void redrawMenuBars(ZKApplication* application) {
    for (ZKRootView* rootView : ZKEach<ZKRootView>(application->getRootViews()))
        for (ZKMenuBar* bar : ZKEach<ZKMenuBar>(rootView->getSubviews()))
            bar->setNeedsDisplay();
}

} // namespace

void ZKApplication::addScriptingMenu() {
    // The item also serves as the sign that the menu is there, so a second call doesn't add it
    // twice.
    if (_scriptingMenuItem)
        return;
    _scriptingMenuItem = getMainMenu()->addItemWithTitle(ZKLocalizedString("Scripting", "Application"), nullptr);
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    menu->addItemWithTitle(ZKLocalizedString("Open Script", "Application"), "ZKOpenScript"_zk);
    _scriptingMenuItem->setSubmenu(menu);
    redrawMenuBars(this);
}

void ZKApplication::removeScriptingMenu() {
    // Clears the member and holds the item in one step: it stays alive until the main menu has let
    // go of it, and a further call finds null and does nothing.
    const ZKRef<ZKMenuItem> item = std::exchange(_scriptingMenuItem, nullptr);
    if (!item)
        return;
    getMainMenu()->removeItem(item);
    redrawMenuBars(this);
}
