/*
 * Holds what a table knows about one column and passes changes on to the table and its header. The
 * setters for title and sorting redraw the header, while a new width redraws the table. Changes in
 * sorting also go to the table through one common step, which runs even when the value stays the
 * same. A column works without a table too: it then only stores its values. The width and the
 * sorting can be written to a dictionary and read back from one.
 */
#include "ZKUserInterface/Tables/ZKTableColumn.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Tables/ZKTableDataField.h"
#include "ZKUserInterface/Tables/ZKTableHeaderField.h"
#include "ZKUserInterface/Tables/ZKTableHeaderView.h"
#include "ZKUserInterface/Tables/ZKTableView.h"

#include <cmath>

ZK_DESCRIBE(ZKTableColumn)
    .toOne<&ZKTableColumn::_headerPrototype>("_headerPrototype", "ZKControl")
    .toOne<&ZKTableColumn::_dataPrototype>("_dataPrototype", "ZKControl")
    .toOne<&ZKTableColumn::_tableView>("_tableView", "ZKTableView")
    .toOne<&ZKTableColumn::_identifier>("_identifier", "ZKControl")
    .field<&ZKTableColumn::_dataPrototypeTracksMouseDown>("_dataPrototypeTracksMouseDown")
    .field<&ZKTableColumn::_isEditable>("_isEditable")
    .field<&ZKTableColumn::_title>("_title")
    .field<&ZKTableColumn::_width>("_width")
    .field<&ZKTableColumn::_minWidth>("_minWidth")
    .field<&ZKTableColumn::_maxWidth>("_maxWidth")
    .field<&ZKTableColumn::_sortingAllowed>("_sortingAllowed")
    .field<&ZKTableColumn::_isSorting>("_isSorting")
    .field<&ZKTableColumn::_shouldUseFormatterToSort>("_shouldUseFormatterToSort")
    .field<&ZKTableColumn::_sortOrderDirection>("_sortOrderDirection")
    .field<&ZKTableColumn::_localizationHint>("_localizationHint");

void ZKTableColumn::initObject() {
    Inherited::initObject();
    // These are the controls of a new column; either may be replaced later, also by null, which is
    // why the other methods test them.
    _headerPrototype = ZKNew<ZKTableHeaderField>();
    _dataPrototype = ZKNew<ZKTableDataField>();
    _title = "Column"_zk;
}

void ZKTableColumn::disconnect() {
    if (_headerPrototype)
        _headerPrototype->breakResponderChain();
    if (_dataPrototype)
        _dataPrototype->breakResponderChain();
}

void ZKTableColumn::redrawHeader() {
    // Despite its name showsHeaderView answers the header itself, or null when there is none to
    // redraw.
    if (ZKTableHeaderView* header = _tableView ? _tableView->showsHeaderView() : nullptr)
        header->setNeedsDisplay();
}

void ZKTableColumn::setWidth(float width) {
    // The width is taken as it is, without regard to the limits. The table's frame does not follow
    // here either: ZKTableHeaderView::resizeColumn sets it after its changes.
    _width = width;
    if (_tableView)
        _tableView->setNeedsDisplay();
}

// -- Title and identifier

void ZKTableColumn::setTitle(ZKString* title) {
    if (title == _title || (title && _title && _title->isEqual(title)))
        return;
    _title = title;
    redrawHeader();
}

void ZKTableColumn::localize(ZKLocale* locale, ZKString* table) {
    if (!_title || !locale)
        return;
    // The present title is the key of the lookup, so a second call looks up the text that the
    // first one has set. A localization hint takes the place of the table that the caller names.
    if (ZKString* title = locale->getLocalizedString(_title, _localizationHint ? _localizationHint.get() : table))
        setTitle(title);
}

ZKString* ZKTableColumn::getIdentifier() {
    if (!_identifier)
        return nullptr;
    if (auto* name = ZKCast<ZKString>(_identifier))
        return name;
    // ZKTableColumnIdentifier is not derived from ZKObject, hence the dynamic_cast across to it.
    // An object of another kind, or one that answers null, leaves the title as the name.
    auto* identifier = dynamic_cast<ZKTableColumnIdentifier*>(_identifier.get());
    ZKString* name = identifier ? identifier->getColumnIdentifier() : nullptr;
    return name ? name : _title.get();
}

ZKFormatter* ZKTableColumn::getFormatter() {
    // Asking by key lets any control with a formatter serve as prototype, not just
    // ZKTableDataField.
    return _dataPrototype ? ZKCast<ZKFormatter>(_dataPrototype->getValueForKey("formatter"_zk)) : nullptr;
}

// -- Sorting

void ZKTableColumn::sortingDidChange() {
    if (_tableView)
        _tableView->notifySortingDidChange();
    redrawHeader();
}

void ZKTableColumn::setSortingAllowed(bool isAllowed) {
    _sortingAllowed = isAllowed;
    redrawHeader();
}

void ZKTableColumn::setIsSorting(bool isSorting) {
    _isSorting = isSorting;
    sortingDidChange();
}

void ZKTableColumn::setSortOrderDirection(int32_t direction) {
    _sortOrderDirection = direction;
    sortingDidChange();
}

// -- State

ZKDictionary* ZKTableColumn::getState() {
    ZKRef<ZKDictionary> state = ZKNew<ZKDictionary>();
    // A column without an identifier leaves the key out. setState does not read it: it is there
    // for whoever has to find the column that a state belongs to.
    if (ZKString* identifier = getIdentifier())
        state->setObjectForKey(identifier, "identifier"_zk);
    state->setObjectForKey(ZKNumber::createWithFloat(_width), "width"_zk);
    state->setObjectForKey(ZKNumber::createWithInt(_sortOrderDirection), "sortOrderDirection"_zk);
    state->setObjectForKey(ZKNumber::createWithInt(_isSorting), "isSorting"_zk);
    return state.autorelease();
}

// Preferences may hold anything.
void ZKTableColumn::setState(ZKObject* object) {
    // The class has to be checked before the static_cast below, which checks nothing itself.
    if (!object || !object->isMemberOfClassWithName("ZKDictionary"_zk))
        return;
    auto* state = static_cast<ZKDictionary*>(object);
    if (auto* number = state->getObjectForKey<ZKNumber>("width"_zk))
        if (const float width = number->getFloatValue(); std::isfinite(width) && width >= 0)
            setWidth(width);
    // The direction goes first, so that the table already finds the stored order when sorting is
    // switched on. A key that is missing leaves its value as it was.
    if (auto* direction = state->getObjectForKey<ZKNumber>("sortOrderDirection"_zk))
        setSortOrderDirection(direction->getIntValue());
    if (auto* isSorting = state->getObjectForKey<ZKNumber>("isSorting"_zk))
        setIsSorting(isSorting->getIntValue() != 0);
}
