/*
 * Connects the tree of a checklist document with an outline of titles and verdicts. The outline
 * asks for children, values and cell settings, and each answer is worked out from the document at
 * that moment, so a reload is enough to show a change. A selection comes in as an action and puts
 * the line into the display group; a verdict chosen in a combo box comes back through
 * setObjectValueOfItem(). All of this needs openWindow() first, which loads the views and makes
 * this object their delegate and data source.
 */
#include "Common/Application/Reports/Checklists/ZKBetaChecklistController.h"

#include "Common/Application/Reports/Checklists/ZKBetaChecklist.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistChapter.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistDocument.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistLine.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistState.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Tables/ZKComboBoxDataField.h"
#include "ZKUserInterface/Tables/ZKOutlineView.h"
#include "ZKUserInterface/Views/ZKModuleView.h"

ZK_DESCRIBE(ZKBetaChecklistController)
    .toOne<&ZKBetaChecklistController::_outlineView>("_outlineView", "ZKOutlineView")
    .toOne<&ZKBetaChecklistController::_displayGroup>("_displayGroup", "ZKDisplayGroup")
    .toOne<&ZKBetaChecklistController::_moduleView>("_moduleView", "ZKModuleView");

namespace {

// A column without an identifier counts as one that shows titles.
bool isStateColumn(ZKTableColumn* column) {
    return column->getIdentifier() && column->getIdentifier()->isEqualToCString("state");
}

// Null for the row of a chapter, by which the callers tell chapters from lines. The cast to an
// outline view is unchecked, so only the outline of this window may be passed.
ZKBetaChecklistLine* getLineAtRow(ZKTableView* tableView, int32_t row) {
    return ZKCast<ZKBetaChecklistLine>(static_cast<ZKOutlineView*>(tableView)->getItemAtRow(row));
}

} // namespace

// -- The window

void ZKBetaChecklistController::openWindow() {
    // Has to come first: the outlets used below are set only once the user interface is loaded,
    // which the assertions check.
    openWindowFromUserInterface("ZKBetaChecklistController"_zk, ZKNew<ZKDictionary>());
    ZKAssert(_outlineView);
    ZKAssert(_displayGroup);
    ZKAssert(_moduleView);
    // Any identifier but "state" would do, since every other column shows the title.
    _outlineView->getColumnAtIndex(0)->setIdentifier("name"_zk);
    addStateColumn();
    _outlineView->setShowsHeaderView(true);
    _outlineView->setOutlineViewDataSource(this);
    _outlineView->setDelegate(this);
    _outlineView->reloadData();
    _outlineView->setActionName("selectionDidChange"_zk);
    _outlineView->setResponder(this);
    _displayGroup->setDelegate(this);
    // No line is shown until the selection changes and showSelectedLine() puts one in.
    _displayGroup->setObject(nullptr);
    // The module view loads display groups of its own. They get the same delegate, so that titles
    // are locked there too.
    for (ZKDisplayGroup* group : ZKEach<ZKDisplayGroup>(_moduleView->getLoadedObjectsOfClass("ZKDisplayGroup"_zk)))
        group->setDelegate(this);
}

void ZKBetaChecklistController::addStateColumn() {
    const ZKRef<ZKTableColumn> column = ZKNew<ZKTableColumn>();
    column->setTitle(ZKLocalizedString("State", "BetaForm"));
    column->setIdentifier("state"_zk);
    column->setMinWidth(80);
    column->setEditable(true);
    column->setDataPrototype(ZKNew<ZKComboBoxDataField>());
    column->setDataPrototypeTracksMouseDown(true);
    _outlineView->addColumn(column);
}

void ZKBetaChecklistController::windowDidResignKey() {
    Inherited::windowDidResignKey();
    ZKDocument* document = getDocument();
    const bool hasFile = document && document->getFilePath(); // nobody wants to be asked for one now
    if (hasFile && SXSettings::savesReports.get() && document->isDocumentEdited())
        document->save();
}

void ZKBetaChecklistController::breakResponderChain() {
    // Null when the user interface was never loaded.
    if (_displayGroup)
        _displayGroup->breakResponderChain();
    Inherited::breakResponderChain();
}

// -- Actions

void ZKBetaChecklistController::showSelectedLine() {
    // Null for a chapter or for no selection. The group is then emptied, so that it doesn't go on
    // showing the line selected before.
    auto* line = ZKCast<ZKBetaChecklistLine>(_outlineView->getSelectedItem());
    _displayGroup->setObject(line);
    _displayGroup->selectObject(line);
}

void ZKBetaChecklistController::performAction(ZKAction* action) {
    // An action without a name becomes an empty string, matches nothing here and goes on to the
    // base class.
    const std::string name = action->getName() ? action->getName()->getUTF8String() : "";
    if (name == "selectionDidChange")
        showSelectedLine();
    else if (name == "ZKSaveDocument")
        getDocument()->save();
    else if (name == "ZKSaveDocumentAs")
        getDocument()->saveAs();
    else
        Inherited::performAction(action);
}

bool ZKBetaChecklistController::validateAction(ZKString* actionName) {
    // A document without a file counts as edited, so a new checklist can be saved before anything
    // is changed in it.
    if (actionName->isEqualToCString("ZKSaveDocument"))
        return getDocument() && getDocument()->isDocumentEdited();
    if (actionName->isEqualToCString("ZKSaveDocumentAs"))
        return getDocument();
    return Inherited::validateAction(actionName);
}

// -- The outline

ZKList* ZKBetaChecklistController::getChildrenOfItem(ZKOutlineView*, ZKObject* item) {
    // The outline asks with null for its top rows. They are what stands in the root chapter, which
    // has no row itself. Without a document or a checklist there are no rows.
    if (!item) {
        auto* document = ZKCast<ZKBetaChecklistDocument>(getDocument());
        ZKBetaChecklist* checklist = document ? document->getChecklist() : nullptr;
        item = checklist ? checklist->getRootChapter() : nullptr;
    }
    // A line is an item with a list of subitems as well, but gives null here, so only chapters can
    // be opened.
    auto* chapter = ZKCast<ZKBetaChecklistChapter>(item);
    return chapter ? chapter->getSubitems() : nullptr;
}

ZKObject* ZKBetaChecklistController::getObjectValueOfItem(ZKOutlineView*, ZKObject* item, ZKTableColumn* column) {
    ZKString* text = nullptr;
    if (!isStateColumn(column)) {
        text = static_cast<ZKBetaChecklistItem*>(item)->getTitle();
    } else if (auto* line = ZKCast<ZKBetaChecklistLine>(item)) {
        // A line without a verdict, like any chapter in this column, ends up with the empty string
        // below.
        text = line->getState() ? line->getState()->getTitle() : nullptr;
    }
    return text ? text : ZKString::getEmptyString();
}

void ZKBetaChecklistController::setObjectValueOfItem(ZKOutlineView* outlineView, ZKObject* value, ZKObject* item,
                                                     ZKTableColumn* column) {
    auto* line = ZKCast<ZKBetaChecklistLine>(item);
    if (!line || !isStateColumn(column))
        return;
    // The value is the title picked in the combo box, which is the key of the verdict in the state
    // table. Null takes the verdict away.
    line->setValueForKey(value ? ZKBetaChecklistState::getStateTable()->getObjectForKey(value) : nullptr, "state"_zk);
    // The cell must show the title of the verdict, which can differ from the text picked: after
    // "not set" it is empty.
    outlineView->reloadData();
}

void ZKBetaChecklistController::willDisplayCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column,
                                                ZKControl* cell) {
    auto* comboBox = ZKCast<ZKComboBoxDataField>(cell);
    if (!comboBox || !isStateColumn(column))
        return;
    const bool isLine = getLineAtRow(tableView, row);
    // Set for chapters too, so that a cell which served a line before doesn't keep its arrow.
    comboBox->setShowsArrow(isLine);
    if (isLine)
        comboBox->setItemTitles(ZKBetaChecklistState::getStateTable()->getKeys());
}

bool ZKBetaChecklistController::shouldEditCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column) {
    // Chapters have no verdict, and titles can't be changed in the outline.
    return isStateColumn(column) && getLineAtRow(tableView, row);
}

bool ZKBetaChecklistController::displayGroupShouldEditKeyPathOfObject(ZKDisplayGroup*, ZKObject*, ZKString* keyPath) {
    // A title names what is to be tested, so it stays fixed while the other key paths of a line
    // can be edited.
    return !keyPath->isEqualToCString("title");
}
