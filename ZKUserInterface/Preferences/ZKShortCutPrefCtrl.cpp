/*
 * Fills a preferences page with an outline of actions and their keys, and a menu to import,
 * export, clear and reset them. The keys themselves live in the shared ZKShortCutHandler; the page
 * asks it and changes it. A key pressed in the table passes handleEvent, then mayTakeKey, which
 * may ask the user, then assignKeyToSelectedAction. Changes end in keysDidChange, which redraws
 * the table and brings the menus up to date. The views are added to the window directly rather
 * than by addControl, so removeControls here takes them out itself.
 */
#include "ZKUserInterface/Preferences/ZKShortCutPrefCtrl.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKActionGroup.h"
#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Actions/ZKActionRegistration.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Tables/ZKShortCutTableView.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKShortCutPrefCtrl);

namespace {

ZKString* importActionName() { return "ZKShortCutCtrlImportAction"_zk; }
ZKString* exportActionName() { return "ZKShortCutCtrlExportAction"_zk; }
ZKString* resetActionName() { return "ZKShortCutCtrlResetAction"_zk; }

ZKString* localized(const char* text) { return ZKLocalizedString(text, "Preferences"); }

ZKRef<ZKFileType>& sharedFileType() {
    // The reference lives on the heap and is not destroyed, so it can still be used while other
    // statics are torn down at exit. Returning it by reference lets setFileType assign through it.
    static ZKRef<ZKFileType>& fileType = *new ZKRef<ZKFileType>();
    return fileType;
}

ZKShortCutHandler* getHandler() { return ZKShortCutHandler::getSharedShortCutHandler(); }

ZKRef<ZKTableColumn> createColumn(ZKString* title, float width, ZKString* identifier) {
    ZKRef<ZKTableColumn> column = ZKNew<ZKTableColumn>();
    column->setTitle(title);
    column->setWidth(width);
    column->setIdentifier(identifier);
    return column;
}

bool clearsKey(ZKString* actionName) { return actionName->isEqual("ZKDelete"_zk) || actionName->isEqual("ZKCut"_zk); }

} // namespace

void ZKShortCutPrefCtrl::setFileType(ZKFileType* fileType) { sharedFileType() = fileType; }

// -- Controls

void ZKShortCutPrefCtrl::createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) {
    Inherited::createControls(panel, x, y, width, height);
    ZKWindow* window = panel->getWindow();
    createTable(window, {x, y, width, height});
    createOptionsButton(window, panel->getAccessoryRect());
    window->makeFirstResponder(_tableView);
    reloadData();
}

void ZKShortCutPrefCtrl::createTable(ZKWindow* window, ZKRect frame) {
    _scrollView = ZKNew<ZKScrollView>();
    _scrollView->setFrame(frame);
    _scrollView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    _scrollView->setHasVerticalScroller(true);
    _scrollView->setHasHorizontalScroller(false);
    _scrollView->setHasBorder(true);
    _scrollView->setBorderStyle(2);
    _tableView = ZKNew<ZKShortCutTableView>();
    _tableView->setFrame({0, 0, 400, 200});
    ZKFitRowsToText(_tableView);
    _tableView->setFillsScrollView(true);
    // Puts this controller behind the table in the responder chain, so that events the table
    // passes on reach handleEvent.
    _tableView->setNextResponder(this);
    _tableView->setOutlineViewDataSource(this);
    // In a scroll view, the first column would take all the room before the second one is there.
    _tableView->addColumn(createColumn(localized("Action"), 140, "title"_zk));
    _tableView->addColumn(createColumn(localized("Key"), 60, "key"_zk));
    _scrollView->setDocumentView(_tableView);
    _tableView->setShowsHeaderView(true);
    window->addSubview(_scrollView);
    _tableView->sizeColumnsToFit();
}

void ZKShortCutPrefCtrl::createOptionsButton(ZKWindow* window, ZKRect place) {
    constexpr float width = 80;
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    // The items stay enabled, so one can be chosen with no action selected;
    // assignKeyToSelectedAction then changes no key.
    menu->setAutoenablesItems(false);
    const auto add = [&](const char* title, ZKString* actionName) {
        menu->addItemWithTitle(localized(title), actionName)->setResponder(this);
    };
    // Both items need the type: importKeys filters by it and exportKeys takes the extension from
    // it.
    if (sharedFileType()) {
        add("Import ...", importActionName());
        add("Export ...", exportActionName());
    }
    add("Clear Selected Short Cut", "ZKDelete"_zk);
    add("Reset to Factory Defaults", resetActionName());
    _optionsButton = ZKNew<ZKPullDownButton>();
    _optionsButton->setTitle(localized("Options"));
    _optionsButton->setMenu(menu);
    // Aligned right: a place at 180 that is 246 wide puts the button at 346, ending at 426.
    _optionsButton->setFrame({place.x + place.width - width, place.y, width, place.height});
    _optionsButton->setAutoresizingMask(ZKViewMinXMargin | ZKViewMaxYMargin);
    window->addSubview(_optionsButton);
}

void ZKShortCutPrefCtrl::removeControls() {
    // Emptying _scrollView first makes a second call skip this block, also one that comes while
    // the views are being removed.
    if (const ZKRef<ZKScrollView> scrollView = std::exchange(_scrollView, nullptr)) {
        if (ZKWindow* window = scrollView->getWindow())
            window->makeFirstResponder(window);
        // The table may outlive the page if others still hold it, so its links back are cut.
        _tableView->setNextResponder(nullptr);
        _tableView->setOutlineViewDataSource(nullptr);
        scrollView->removeFromSuperview();
        _optionsButton->removeFromSuperview();
    }
    _tableView = nullptr;
    _optionsButton = nullptr;
    Inherited::removeControls();
}

// -- The table: groups, with their actions and further groups

void ZKShortCutPrefCtrl::reloadData() {
    if (_tableView)
        _tableView->reloadData();
}

ZKList* ZKShortCutPrefCtrl::getChildrenOfItem(ZKOutlineView*, ZKObject* item) {
    // No item stands for the top level, where the pool's groups are the children. An item that is
    // not a group, such as an action, has none.
    auto* group = ZKCast<ZKActionGroup>(item);
    if (item && !group)
        return nullptr;
    ZKRef<ZKList> children = ZKNew<ZKList>();
    // Actions without a key equivalent are left out, and groups that report none are too, which
    // keeps empty branches out.
    for (auto* registration : ZKEach<ZKActionRegistration>(group ? group->getRegistrations() : nullptr))
        if (registration->getKeyEquivalent())
            children->addObject(registration);
    ZKList* subgroups = group ? group->getSubgroups() : ZKActionPool::getSharedActionPool()->getGroups();
    for (auto* subgroup : ZKEach<ZKActionGroup>(subgroups))
        if (subgroup->hasKeyEquivalents())
            children->addObject(subgroup);
    return children.autorelease();
}

ZKObject* ZKShortCutPrefCtrl::getObjectValueOfItem(ZKOutlineView*, ZKObject* item, ZKTableColumn* column) {
    const bool isTitle = column->getIdentifier()->isEqual("title"_zk);
    if (auto* group = ZKCast<ZKActionGroup>(item))
        return isTitle ? group->getTitle() : nullptr;
    auto* registration = ZKCast<ZKActionRegistration>(item);
    if (!registration || isTitle)
        return registration ? registration->getTitle() : nullptr;
    // Asks the handler and not the registration, so the column shows the key now in force.
    ZKEvent* key = getHandler()->getKeyForAction(registration->getActionName());
    return key ? key->getDisplayKeyDescription() : nullptr;
}

// -- Keys

void ZKShortCutPrefCtrl::handleEvent(ZKEvent* event) {
    // The release belongs to a press already dealt with here, so it ends here instead of going up
    // the chain.
    if (event->getType() == ZKEvent::KeyUp)
        return;
    if (event->getType() != ZKEvent::KeyDown)
        return Inherited::handleEvent(event);
    // Held because mayTakeKey can run an alert, with events of its own, before the key is
    // assigned.
    const ZKRef<ZKEvent> key = event;
    if (mayTakeKey(key))
        assignKeyToSelectedAction(key);
}

ZKString* ZKShortCutPrefCtrl::getSelectedActionName() {
    // Null when the page is closed, nothing is selected or the selection is a group.
    auto* registration = ZKCast<ZKActionRegistration>(_tableView ? _tableView->getSelectedItem() : nullptr);
    return registration ? registration->getActionName() : nullptr;
}

// False also when the selected action has it already.
bool ZKShortCutPrefCtrl::mayTakeKey(ZKEvent* key) {
    ZKString* owner = getHandler()->getActionForKey(key);
    ZKString* selectedAction = getSelectedActionName();
    // A free key may be taken if an action is selected; without one there is nothing to give it
    // to, whoever owns it.
    if (!owner || !selectedAction)
        return selectedAction;
    if (owner->isEqual(selectedAction))
        return false;
    // The answer is the place of the button: Yes comes first here, so it is 0.
    constexpr int32_t yes = 0;
    ZKString* message = ZKString::createWithFormatString(
        localized("The '%@' key is already used for '%@'. Change anyway?"), key->getDisplayKeyDescription(),
        ZKActionPool::getSharedActionPool()->getTitleForAction(owner));
    const int32_t answer = ZKApplication::getApplication()->runAlertPanel(localized("Short Cut"), message,
                                                                          localized("Yes"), localized("No"));
    // The page may have closed during the alert.
    if (_tableView)
        _tableView->getWindow()->makeFirstResponder(_tableView); // for the next key
    return answer == yes;
}

void ZKShortCutPrefCtrl::assignKeyToSelectedAction(ZKEvent* key) {
    // The selection is read afresh, since it may have changed during the alert.
    if (ZKString* actionName = getSelectedActionName())
        getHandler()->setKeyForAction(key, actionName);
    keysDidChange();
}

void ZKShortCutPrefCtrl::keysDidChange() {
    reloadData();
    ZKApplication* application = ZKApplication::getApplication();
    // Menus keep their own key equivalents, so they would go on answering to the old keys without
    // this.
    getHandler()->updateMenuKeyEquivalents(application->getMainMenu());
    application->updateWindowMenu(); // from here on, the keys of menus are the new ones
}

// -- Actions

bool ZKShortCutPrefCtrl::validateAction(ZKString* actionName) {
    return clearsKey(actionName) || Inherited::validateAction(actionName);
}

void ZKShortCutPrefCtrl::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    if (!name)
        return Inherited::performAction(action);
    if (clearsKey(name))
        return assignKeyToSelectedAction(nullptr);
    if (name->isEqual(importActionName()))
        return importKeys();
    if (name->isEqual(exportActionName()))
        return exportKeys();
    if (name->isEqual(resetActionName()))
        return resetKeys();
    Inherited::performAction(action);
}

void ZKShortCutPrefCtrl::importKeys() {
    ZKApplication* application = ZKApplication::getApplication();
    ZKList* paths = application->runOpenPanel(ZKFilePath::getHomeDirectory(),
                                              ZKList::createWithObjects(sharedFileType()), false, false);
    if (paths->getCount() > 0 && !getHandler()->importFromFile(ZKCast<ZKFilePath>(paths->getLastObject())))
        application->runAlertPanel(localized("Import"), localized("Loading short cuts failed."));
    // Runs also after a cancelled or failed import, so that table and menus match the handler
    // whatever happened.
    keysDidChange();
}

void ZKShortCutPrefCtrl::exportKeys() {
    ZKApplication* application = ZKApplication::getApplication();
    ZKString* name = ZKString::createWithFormat("%@.%@", localized("MySetting"), sharedFileType()->getExtension());
    const ZKRef<ZKFilePath> path = application->runSavePanel(
        ZKFilePath::getHomeDirectory()->getPathToFileWithName(name), ZKList::createWithObjects(sharedFileType()));
    // No path means that the user cancelled. Exporting changes no key, so keysDidChange is not
    // needed.
    if (path && !getHandler()->exportToFile(path))
        application->runAlertPanel(localized("Export"), localized("Saving short cuts failed."));
}

void ZKShortCutPrefCtrl::resetKeys() {
    // Yes is the second button here, so it is 1, and No comes first.
    constexpr int32_t yes = 1;
    if (ZKApplication::getApplication()->runAlertPanel(localized("Short Cuts"), localized("Reset to factory defaults?"),
                                                       localized("No"), localized("Yes")) != yes)
        return;
    getHandler()->resetToFactoryDefaults();
    keysDidChange();
}
