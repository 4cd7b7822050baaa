#include "ZKUserInterface/Preferences/ZKObjectListPrefCtrl.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"
#include "ZKUserInterface/Tables/ZKTableColumn.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKObjectListPrefCtrl);

// -- The controls

void ZKObjectListPrefCtrl::createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) {
    Inherited::createControls(panel, x, y, width, height);
    createTable({x, y, width, height});
    createOptionsButton();
    updateControls();
}

void ZKObjectListPrefCtrl::createTable(ZKRect frame) {
    const char* texts = getWording().table;
    _tableView = ZKNew<ZKTableView>();
    _tableView->setFrame({0, 0, frame.width, frame.height});
    ZKFitRowsToText(_tableView);
    _tableView->setFillsScrollView(true);
    const float markWidth = _tableView->getRowHeight();

    const ZKRef<ZKButton> mark = createMark();
    mark->setTitle(""_zk);
    mark->setActionName(getMarkActionName());
    mark->setResponder(this);
    _markColumn = ZKNew<ZKTableColumn>();
    _markColumn->setTitle("X"_zk);
    _markColumn->setDataPrototype(mark);
    _markColumn->setDataPrototypeTracksMouseDown(true);
    _markColumn->setMaxWidth(markWidth);
    _markColumn->setWidth(markWidth);
    _tableView->addColumn(_markColumn);
    _titleColumn = ZKNew<ZKTableColumn>();
    _titleColumn->setTitle(ZKLocalizedString("Title", texts));
    _titleColumn->setWidth(frame.width - markWidth);
    _tableView->addColumn(_titleColumn);

    _tableView->setDataSource(this);
    _tableView->setDoubleClickActionName("ZKEditAction"_zk);
    _tableView->setDoubleClickResponder(this);

    _scrollView = ZKNew<ZKScrollView>();
    _scrollView->setFrame(frame);
    _scrollView->setAutoresizingMask(ZKViewWidthSizable);
    _scrollView->setHasHorizontalScroller(false);
    _scrollView->setHasVerticalScroller(true);
    _scrollView->setHasBorder(true);
    _scrollView->setBorderStyle(2);
    _scrollView->setDocumentView(_tableView);
    getPreferencesPanel()->getWindow()->addSubview(_scrollView);
}

void ZKObjectListPrefCtrl::createOptionsButton() {
    constexpr float width = 80;
    const char* texts = getWording().table;
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    menu->setAutoenablesItems(false);
    const auto add = [&](ZKMenu* place, ZKString* title, ZKString* actionName) {
        ZKMenuItem* item = place->addItemWithTitle(title, actionName);
        item->setResponder(this);
        return item;
    };
    ZKMenuItem* addItem = add(menu, ZKLocalizedString("Add", texts), "ZKAdd"_zk);
    if (ZKList* kinds = getTitlesOfKinds()) {
        const ZKRef<ZKMenu> submenu = ZKNew<ZKMenu>();
        submenu->setAutoenablesItems(false);
        int32_t kind = 0;
        for (ZKString* title : ZKEach<ZKString>(kinds))
            add(submenu, title, "ZKAdd"_zk)->setTag(kind++);
        addItem->setSubmenu(submenu);
    }
    add(menu, ZKLocalizedString("Remove", texts), "ZKRemove"_zk);
    add(menu, ZKLocalizedString("Edit", texts), "ZKEditAction"_zk);
    menu->addSeparatorItem();
    add(menu, ZKLocalizedString("Import", texts), "ZKImportAction"_zk);
    add(menu, ZKLocalizedString("Export", texts), "ZKExportAction"_zk);

    const ZKRect place = getPreferencesPanel()->getAccessoryRect();
    _optionsButton = ZKNew<ZKPullDownButton>();
    _optionsButton->setTitle(ZKLocalizedString("Options", texts));
    _optionsButton->setMenu(menu);
    addControl(_optionsButton, {place.x + place.width - width, place.y, width, place.height},
               ZKViewMinXMargin | ZKViewMaxYMargin);
}

void ZKObjectListPrefCtrl::removeControls() {
    if (const ZKRef<ZKScrollView> scrollView = std::exchange(_scrollView, nullptr)) {
        _tableView->setDataSource(nullptr);
        scrollView->removeFromSuperview();
    }
    _tableView = nullptr;
    _titleColumn = nullptr;
    _markColumn = nullptr;
    _optionsButton = nullptr;
    Inherited::removeControls();
}

void ZKObjectListPrefCtrl::updateControls() {
    if (_tableView)
        _tableView->reloadData();
}

// -- The table

int32_t ZKObjectListPrefCtrl::getNumberOfRows(ZKTableView*) {
    ZKList* objects = getObjects();
    return objects ? objects->getCount() : 0;
}

ZKObject* ZKObjectListPrefCtrl::getObjectValue(ZKTableView*, int32_t row, ZKTableColumn* column) {
    ZKObject* object = getObjects()->getObjectAtIndex(row);
    if (column == _markColumn)
        return ZKNumber::createWithBool(isObjectMarked(object));
    return column == _titleColumn ? getTitleOfObject(object) : ""_zk;
}

ZKObject* ZKObjectListPrefCtrl::getSelectedObject() {
    const int32_t row = _tableView ? _tableView->getSelectedRow() : -1;
    return row >= 0 && row < getNumberOfRows(nullptr) ? getObjects()->getObjectAtIndex(row) : nullptr;
}

// -- Actions

void ZKObjectListPrefCtrl::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    const auto is = [&](ZKString* other) { return name && other && name->isEqual(other); };
    const ZKRef<ZKObject> selected = getSelectedObject();
    if (is("ZKAdd"_zk)) {
        createObject(action->getMenuItem() ? action->getMenuItem()->getTag() : 0);
    } else if (is("ZKImportAction"_zk)) {
        importObject();
    } else if (is("ZKRemove"_zk)) {
        if (selected)
            removeObject(selected);
    } else if (is("ZKEditAction"_zk)) {
        if (selected)
            editObject(selected);
    } else if (is("ZKExportAction"_zk)) {
        if (selected)
            exportObject(selected);
    } else if (is(getMarkActionName())) {
        if (selected)
            markObject(selected);
    } else {
        Inherited::performAction(action);
    }
}

// The file is anybody's: only what belongs into the list is made of it.
void ZKObjectListPrefCtrl::importObject() {
    ZKApplication* application = ZKApplication::getApplication();
    ZKList* paths = application->runOpenPanel(
        nullptr, ZKList::createWithObjects(ZKApplication::getXMLFileType(), ZKApplication::getTextFileType()), false,
        false);
    if (!paths || paths->getCount() != 1)
        return;
    ZKObject* object = nullptr;
    try {
        const ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
        unarchiver->setAllowedClassnames(getFileClassnames());
        object = unarchiver->decodeRootObjectFromFile(paths->getObjectAtIndex<ZKFilePath>(0));
    } catch (ZKException*) {
    }
    if (object && object->isKindOfClassWithName(getFileClassnames()->getFirstObject<ZKString>()))
        addObject(object);
    else
        application->runAlertPanel(nullptr, ZKLocalizedString(getWording().importFailure, getWording().table));
}

void ZKObjectListPrefCtrl::exportObject(ZKObject* object) {
    ZKApplication* application = ZKApplication::getApplication();
    const ZKRef<ZKFilePath> path =
        application->runSavePanel(nullptr, ZKList::createWithObjects(ZKApplication::getXMLFileType()));
    if (!path)
        return;
    ZKString* reason = nullptr;
    try {
        if (ZKNew<ZKKeyValueArchiver>()->writeRootObjectToFile(object, path))
            return;
    } catch (ZKException* exception) {
        reason = exception->getReason();
    }
    const Wording wording = getWording();
    application->runAlertPanel(
        nullptr, ZKString::createWithFormatString(ZKLocalizedString(wording.exportFailure, wording.table),
                                                  reason ? reason : ZKLocalizedString("Unknown error", wording.table)));
}
