/*
 * Shows a hierarchy as columns side by side: the first lists the children of the null item, and a
 * further one those of the item selected to its left. A new selection reaches
 * updateColumnsAfterColumn, which closes what lies to the right and opens a column if the item can
 * be expanded; only then is the action sent. Lists of children from the data source are copied
 * into _cache and read from there until they are forgotten. tile places the columns in _docView,
 * which scrolls inside _scrollView.
 */
#include "ZKUserInterface/Tables/ZKBrowser.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Tables/ZKBrowserDataField.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

#include <cmath>

ZK_DESCRIBE(ZKBrowser)
    .toOne<&ZKBrowser::_dataSource>("_dataSource", "ZKObject")
    .notOwned()
    .toOne<&ZKBrowser::_scrollView>("_scrollView", "ZKScrollView")
    .toOne<&ZKBrowser::_docView>("_docView", "ZKView")
    .toMany<&ZKBrowser::_columns>("_columns", "ZKBrowserColumn")
    .toOne<&ZKBrowser::_cache>("_cache", "ZKDictionary")
    .toOne<&ZKBrowser::_responder>("_responder", "ZKResponder")
    .notOwned();

ZKString* ZKBrowserDataSource::browserTitleOfItem(ZKBrowser*, ZKObject*) { return "Item"_zk; }

bool ZKBrowserDataSource::browserIsItemExpandable(ZKBrowser* browser, ZKObject* item) {
    // Asking for the children also caches them, so the column that opens for a filled item needs
    // no second call. A data source for which that is costly can override this.
    ZKList* children = browser->getChildrenOfItem(item);
    return children && children->getCount() > 0;
}

// -- Life

void ZKBrowser::initObject() {
    Inherited::initObject();
    setAutoresizesSubviews(true);
    // getChildrenOfItem uses the cache unchecked, so there has to be one from the start.
    clearCache();
    _docView = ZKNew<ZKView>();
    _docView->setFrame({0, 0, 1, 200});
    _scrollView = ZKNew<ZKScrollView>();
    _scrollView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    _scrollView->getClipView()->setBackgroundColor(getBackgroundColor());
    addSubview(_scrollView);
    _scrollView->setHasHorizontalScroller(true);
    _scrollView->setDocumentView(_docView);
    // Comes after the scroll view and the document view are made, because setFrame tiles. Without
    // a scroll view, tile returns at once.
    setFrame({0, 0, 300, 200});
    _scrollView->setFrame(getBounds());
}

void ZKBrowser::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    // The decoded browser may have come without its subviews; one that has them must not get the
    // scroll view twice.
    if (getSubviews()->getCount() == 0)
        addSubview(_scrollView);
    _scrollView->setFrame(getBounds());
}

void ZKBrowser::releaseObjects() {
    for (ZKBrowserColumn* column : _columns)
        column->close();
    Inherited::releaseObjects();
}

// The columns go first: their cells belong to other browsers too.
void ZKBrowser::breakResponderChain() {
    closeColumnsAfter(0);
    _responder = nullptr;
    _doubleClickResponder = nullptr;
    _dataSource = nullptr;
    clearCache();
    Inherited::breakResponderChain();
}

// -- Items

void ZKBrowser::setDataSource(ZKObject* dataSource) {
    // An object that is not a ZKBrowserDataSource counts as none. What is shown and cached stays
    // until reloadData.
    _dataSource = dynamic_cast<ZKBrowserDataSource*>(dataSource) ? dataSource : nullptr;
}

ZKBrowserDataSource* ZKBrowser::getDataSource() const { return dynamic_cast<ZKBrowserDataSource*>(_dataSource.get()); }

void ZKBrowser::clearCache() {
    _cache = ZKNew<ZKDictionary>();
    _cache->setUsesHashIndex(true);
}

void ZKBrowser::reloadData() {
    // Calls to the data source and to other views could let go of the last reference to the
    // browser.
    const ZKRef<ZKBrowser> self = this;
    takeKeyboardFromColumns();
    closeColumnsAfter(0);
    clearCache();
    addColumnForItem(nullptr);
}

// The data source's own list may change: what is seen stays the same until the browser reloads.
ZKList* ZKBrowser::getChildrenOfItem(ZKObject* item) {
    // The top level has no item, so ZKNull serves as its key.
    ZKObject* key = item ? item : ZKNull::getNull();
    if (auto* children = _cache->getObjectForKey<ZKList>(key))
        return children;
    ZKBrowserDataSource* dataSource = getDataSource();
    ZKList* children = dataSource ? dataSource->browserChildrenOfItem(this, item) : nullptr;
    // Null is not cached, so the data source is asked again next time; an empty list is cached.
    if (!children)
        return nullptr;
    ZKList* copy = ZKList::createWithList(children);
    _cache->setObjectForKey(copy, key);
    return copy;
}

void ZKBrowser::forgetChildrenOfItem(ZKObject* item) { _cache->removeObjectForKey(item ? item : ZKNull::getNull()); }

/// What was empty may have been filled since the user last looked into it.
void ZKBrowser::forgetIfEmpty(ZKObject* item) {
    auto* children = _cache->getObjectForKey<ZKList>(item ? item : ZKNull::getNull());
    if (children && children->getCount() == 0)
        forgetChildrenOfItem(item);
}

ZKString* ZKBrowser::getTitleOfItem(ZKObject* item) {
    ZKBrowserDataSource* dataSource = getDataSource();
    return dataSource ? dataSource->browserTitleOfItem(this, item) : nullptr;
}

bool ZKBrowser::isItemExpandable(ZKObject* item) {
    auto* children = _cache->getObjectForKey<ZKList>(item ? item : ZKNull::getNull());
    ZKBrowserDataSource* dataSource = getDataSource();
    // Only a filled entry settles it; with an empty one or none the data source is asked.
    return (children && children->getCount() > 0) || (dataSource && dataSource->browserIsItemExpandable(this, item));
}

// -- Columns

void ZKBrowser::addColumnForItem(ZKObject* item) {
    forgetIfEmpty(item);
    const ZKRef<ZKBrowserColumn> column = ZKNew<ZKBrowserColumn>();
    column->setItem(item);
    column->setUpWithBrowser(this);
    column->updateMetrics();
    // The column is not in the list yet, so the index is one past the end: behind columns of 120
    // and 150 it starts at 270, with the default size until tile gives it its own width.
    column->getScrollView()->setFrame(getRectOfColumnAtIndex(_columns.getCount()));
    _columns.add(column);
    _docView->addSubview(column->getScrollView());
    columnsChanged();
    column->reloadData();
}

void ZKBrowser::removeLastColumn() {
    // Held, since it leaves the view and the list before the method ends.
    const ZKRef<ZKBrowserColumn> column = _columns.getLast();
    if (!column)
        return;
    column->getScrollView()->removeFromSuperview();
    column->close();
    _columns->removeLastObject();
    columnsChanged();
}

void ZKBrowser::columnsChanged() {
    if (!_tilesAutomatically)
        return;
    columnsDidChange();
    tile();
}

void ZKBrowser::closeColumnsAfter(int32_t count) {
    while (_columns.getCount() > count)
        removeLastColumn();
}

void ZKBrowser::updateColumnsAfterColumn(ZKBrowserColumn* column) {
    // A column that is not in the browser any more gives 0. For the first of three columns it
    // gives 1: the other two close, and a new one may take the second place.
    const int32_t count = _columns.indexOf(column) + 1;
    if (count == 0)
        return;
    const ZKRef<ZKBrowser> self = this;
    const ZKRef<ZKObject> item = column->getSelectedItem();
    const bool closes = _columns.getCount() > count;
    const bool opens = item && isItemExpandable(item);
    {
        // With tiling off, closing two columns and opening one leads to a single columnsChanged
        // below and not to three.
        _tilesAutomatically = false;
        const ZKScopeExit end([this] { _tilesAutomatically = true; });
        closeColumnsAfter(count);
        if (opens)
            addColumnForItem(item);
    }
    if (closes || opens)
        columnsChanged();
    // Follows the tiling, because the document view needs its new width before it can scroll to
    // the last column.
    scrollLastColumnToVisible();
}

void ZKBrowser::columnSelectionDidChange(ZKBrowserColumn* column) {
    updateColumnsAfterColumn(column);
    sendAction(_actionName, _responder);
}

void ZKBrowser::columnWasDoubleClicked(ZKBrowserColumn* column) {
    updateColumnsAfterColumn(column);
    sendAction(_doubleClickActionName, _doubleClickResponder);
}

void ZKBrowser::sendAction(ZKString* name, ZKResponder* responder) {
    if (!name)
        return;
    // Both are held while the action runs, as it may drop the last reference to either. Without a
    // responder the browser is the target.
    const ZKRef<ZKBrowser> self = this;
    const ZKRef<ZKResponder> target = responder ? responder : this;
    target->performAction(ZKAction::actionWithName(name));
}

// -- Places

ZKSize ZKBrowser::getDefaultColumnSize() const {
    const ZKRect bounds = _scrollView->getClipView()->getBounds();
    // A third of what is visible, in whole units: 200 gives 66.
    return {std::trunc(bounds.width / 3), bounds.height};
}

ZKSize ZKBrowser::getSizeOfColumnAtIndex(int32_t index) const {
    if (index < 0 || index >= _columns.getCount())
        return getDefaultColumnSize();
    return {_columns[index]->getWidth(), _scrollView->getClipView()->getBounds().height};
}

ZKRect ZKBrowser::getRectOfColumnAtIndex(int32_t index) const {
    if (index < 0)
        return {};
    float x = 0;
    for (int32_t before = 0; before < index; ++before)
        x += getSizeOfColumnAtIndex(before).width;
    const ZKSize size = getSizeOfColumnAtIndex(index);
    return {x, 0, size.width, size.height};
}

void ZKBrowser::tile() {
    if (!_scrollView)
        return;
    const float height = _scrollView->getClipView()->getBounds().height;
    float x = 0;
    for (ZKBrowserColumn* column : _columns) {
        column->getScrollView()->setFrame({x, 0, column->getWidth(), height});
        x += column->getWidth();
    }
    _docView->setFrameSize({x, height});
    _scrollView->getClipView()->reflectDocumentViewFrame();
}

void ZKBrowser::scrollLastColumnToVisible() {
    if (!_columns.isEmpty())
        _docView->scrollRectToVisible(getRectOfColumnAtIndex(_columns.getCount() - 1));
}

float ZKBrowser::getWidthOfColumn(ZKBrowserColumn* column) {
    ZKBrowserDataSource* dataSource = getDataSource();
    return dataSource ? dataSource->browserWidthOfColumnForItem(this, column->getItem()) : 120;
}

void ZKBrowser::columnWidthDidChange(float width, ZKBrowserColumn* column) {
    if (ZKBrowserDataSource* dataSource = getDataSource())
        dataSource->browserColumnWidthDidChange(this, width, column->getItem());
}

void ZKBrowser::setFrame(ZKRect frame) {
    Inherited::setFrame(frame);
    // The columns take their height from the clip view, which changes with the frame.
    tile();
}

void ZKBrowser::setFrameSize(ZKSize size) {
    Inherited::setFrameSize(size);
    tile();
}

// -- Looks

ZKControl* ZKBrowser::getDataFieldPrototype() {
    // One prototype for the whole program, never released; a change to it reaches whoever else was
    // given it.
    static ZKBrowserDataField* const prototype = ZKNew<ZKBrowserDataField>().detach();
    return prototype;
}

ZKColor* ZKBrowser::getBackgroundColor() {
    return getAppearance()->getControlBackgroundColor(ZKAppearance::DataField, true, false);
}

void ZKBrowser::setRowHeight(float height) {
    if (height == _rowHeight)
        return;
    _rowHeight = height;
    for (ZKBrowserColumn* column : _columns)
        column->updateRowHeight();
}

void ZKBrowser::setBordered(bool isBordered) {
    _scrollView->setBorderStyle(isBordered ? ZKAppearance::SunkenBorder : ZKAppearance::NoBorder);
}

void ZKBrowser::setColumnsResizable(bool areResizable) {
    // exchange returns the former setting, so the columns are placed again only if it changed.
    if (std::exchange(_areColumnsResizable, areResizable) != areResizable)
        tile();
}

void ZKBrowser::setDragEnabled(bool isEnabled) {
    _isDragEnabled = isEnabled;
    for (ZKBrowserColumn* column : _columns)
        column->getTableView()->setDragEnabled(isEnabled);
}
