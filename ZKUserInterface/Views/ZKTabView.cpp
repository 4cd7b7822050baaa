/*
 * Shows one of several pages at a time, chosen by a pop-up button, a row of radio buttons or tabs
 * that it draws itself. Clicks, keys, the control's action and restored geometry all end in
 * selectItem, which swaps the page's view, tells the delegate before and after, and updates the
 * control. The control mode settles both what is created or drawn and how much height the page
 * gives up at the top. Keyboard navigation passes through the selected page before it leaves the
 * view, and the methods for the designer wrap the same changes in undo.
 */
#include "ZKUserInterface/Views/ZKTabView.h"

#include "ZKFoundation/Runtime/ZKClassActions.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKModuleView.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKTabView)
    .toMany<&ZKTabView::_items>("_items", "ZKTabViewItem")
    .toOne<&ZKTabView::_selectedItem>("_selectedItem", "ZKTabViewItem")
    .toOne<&ZKTabView::_delegate>("_delegate", "ZKObject")
    .toOne<&ZKTabView::_control>("_control", "ZKControl")
    .field<&ZKTabView::_controlMode>("_controlMode")
    .field<&ZKTabView::_tabHeight>("_tabHeight")
    .method<&ZKTabView::_editItemIndex>("_editItemIndex")
    .method<&ZKTabView::_editByInsertingItemAtIndex>("_editByInsertingItemAtIndex")
    .method<&ZKTabView::_editByRemoveItem>("_editByRemoveItem")
    .method<&ZKTabView::_editShowsTabs>("_editShowsTabs")
    .method<&ZKTabView::_editControlMode>("_editControlMode");
// Must be the same name that getActionName returns, as performAction compares against that one.
ZK_ACTIONS(ZKTabView, "selectTabViewItem");

namespace {

constexpr float controlHeight = 18;
constexpr int32_t contentBorder = 11;

// Shared by all tab views but read only in the constructor, so a new default reaches only views
// made later.
float defaultTabHeight = 28;

ZKString* getActionName() { return "selectTabViewItem"_zk; }

} // namespace

ZKTabView::ZKTabView() : _tabHeight(defaultTabHeight) {}

// A height of 0 brings back the initial 28.
void ZKTabView::setDefaultTabHeight(float height) { defaultTabHeight = height == 0 ? 28 : height; }

// Casts across from the delegate interface to the object behind it. A delegate that is not also a
// ZKObject ends up as null.
void ZKTabView::setDelegate(ZKTabViewDelegate* delegate) { _delegate = dynamic_cast<ZKObject*>(delegate); }
ZKTabViewDelegate* ZKTabView::getDelegate() { return dynamic_cast<ZKTabViewDelegate*>(_delegate); }

// -- Pages

int32_t ZKTabView::getSelectedItemIndex() const {
    // Without a selection the answer is -1, which the controls, the drawing and the kept geometry
    // all work with.
    return _selectedItem ? _items->getIndexOfObjectIdenticalTo(_selectedItem) : -1;
}

void ZKTabView::selectItem(ZKTabViewItem* item) {
    if (item == _selectedItem)
        return;
    // Null is allowed and clears the selection; anything else must already be in the list.
    ZKAssertNamed(!item || _items->containsObject(item), "_items->containsObject(item)");
    // Both are held to the end, because the delegate and the detaching of the old page run other
    // code that may let go of them.
    const ZKRef<ZKTabView> self = this;
    const ZKRef<ZKTabViewItem> kept = item;
    if (ZKTabViewDelegate* delegate = getDelegate())
        delegate->tabViewWillSelectItem(this, item);
    if (ZKView* view = _selectedItem ? _selectedItem->getView() : nullptr)
        view->detachFromSuperview();
    _selectedItem = item;
    if (ZKView* view = item ? item->getView() : nullptr) {
        // A page out of sight is no subview, so its frame is set here to catch up with any change
        // of size or mode since it was last shown.
        view->setFrame(getContentRect());
        addSubview(view);
        // Only possible after addSubview, and only when the tab view itself hangs in a root view.
        if (item->getInitialFirstResponder() && getRootView())
            getRootView()->makeFirstResponder(item->getInitialFirstResponder());
    }
    showSelectionInControl();
    // Asked for again, since the first call may have changed the delegate.
    if (ZKTabViewDelegate* delegate = getDelegate())
        delegate->tabViewDidSelectItem(this, item);
    setNeedsDisplay();
}

// Expects an index within the list; selectItemIfPresent is the one that checks.
void ZKTabView::selectItemAtIndex(int32_t index) { selectItem(_items[index]); }

void ZKTabView::selectItemIfPresent(int32_t index) {
    if (index >= 0 && index < _items.getCount())
        selectItemAtIndex(index);
}

void ZKTabView::insertItemAtIndex(ZKTabViewItem* item, int32_t index) {
    _items.insert(item, index);
    item->setTabView(this);
    // The first page is shown at once, so a tab view that gets its pages this way does not stay
    // empty.
    if (_items.getCount() == 1)
        selectItem(item);
    reloadControl();
    if (ZKTabViewDelegate* delegate = getDelegate())
        delegate->tabViewDidChangeNumberOfItems(this);
}

void ZKTabView::removeItem(ZKTabViewItem* item) {
    // Keeps the item alive after the list has dropped it.
    const ZKRef<ZKTabViewItem> kept = item;
    const int32_t index = getIndexOfItem(item);
    if (item == _selectedItem) {
        const int32_t last = _items.getCount() - 1;
        // Chosen while the item is still listed: the next page, or the one before if it was the
        // last. Of four pages, removing index 1 selects the page at 2, removing index 3 selects
        // the one at 2, and removing a sole page selects none.
        selectItem(last == 0 ? nullptr : _items[index < last ? index + 1 : index - 1]);
    }
    item->setTabView(nullptr);
    _items.remove(item);
    // Only now do the indices in the control match the list again.
    reloadControl();
    if (ZKTabViewDelegate* delegate = getDelegate())
        delegate->tabViewDidChangeNumberOfItems(this);
}

void ZKTabView::moveItemToIndex(ZKTabViewItem* item, int32_t index) {
    ZKAssertNamed(_items->containsObject(item), "_items->containsObject(item)");
    _items->moveObjectToIndex(item, index);
}

// -- The control that chooses

void ZKTabView::setControlMode(int32_t mode) {
    if (mode == _controlMode)
        return;
    // The field is emptied first, so that nothing called during the detaching can reach the old
    // control through it.
    if (const ZKRef<ZKControl> former = std::exchange(_control, nullptr)) {
        former->breakResponderChain();
        former->detachFromSuperview();
    }
    _controlMode = mode;
    // Creates nothing for tabs, which are drawn, nor for the mode without a control.
    createControl();
    setNeedsDisplay();
}

void ZKTabView::createControl() {
    const ZKRect bounds = getBounds();
    if (_controlMode == PopUpMenu) {
        // The height left beside the control serves as the margin on both sides: a tab height of
        // 28 gives 10, so a view 200 wide gets a button of 180.
        const float inset = _tabHeight - controlHeight;
        _control = ZKNew<ZKPopUpButton>();
        _control->setFrame({inset, bounds.y, bounds.width - 2 * inset, controlHeight});
    } else if (_controlMode == Buttons) {
        const ZKRef<ZKControlMatrix> matrix = ZKNew<ZKControlMatrix>();
        matrix->setPrototype(ZKNew<ZKButton>());
        matrix->takeAttributesFromPrototype();
        matrix->setMatrixMode(ZKControlMatrix::Radio);
        matrix->setFrame({bounds.x, bounds.y, bounds.width, controlHeight});
        _control = matrix;
    } else {
        return;
    }
    addSubview(_control);
    _control->setAutoresizingMask(ZKViewWidthSizable | ZKViewMaxYMargin);
    _control->setActionName(getActionName()); // which comes here, to its superview
    // Fills in titles and selection, which a new control does not have yet.
    reloadControl();
}

void ZKTabView::attachPopUpButton(ZKPopUpButton* popUpButton) {
    ZKAssert(popUpButton);
    // The button belongs elsewhere and is not kept in _control, so reloadControl and
    // showSelectionInControl do not reach it. It has to be attached again when the pages change.
    popUpButton->removeAllItems();
    for (ZKTabViewItem* item : _items)
        popUpButton->addItemWithTitle(item->getTitle());
    if (_selectedItem)
        popUpButton->setIntValue(getSelectedItemIndex());
    popUpButton->setActionName(getActionName());
    // Set by hand, as the button need not be a subview and its action might not come here by
    // itself.
    popUpButton->setResponder(this);
}

void ZKTabView::reloadControl() {
    if (auto* popUpButton = ZKCast<ZKPopUpButton>(_control)) {
        popUpButton->removeAllItems();
        for (ZKTabViewItem* item : _items)
            popUpButton->addItemWithTitle(item->getTitle());
    } else if (auto* matrix = ZKCast<ZKControlMatrix>(_control); matrix && !_items.isEmpty()) {
        // Sized before the loop, which takes one item for each cell and so needs as many cells as
        // there are pages.
        matrix->setMatrixSize(static_cast<float>(_items.getCount()), 1);
        int32_t index = 0;
        for (ZKControl* cell : ZKEach<ZKControl>(matrix->getSubviews()))
            cell->setTitle(_items[index++]->getTitle());
    }
    // Comes after the refilling, since the index only means something once the entries are there.
    showSelectionInControl();
    setNeedsDisplay();
}

void ZKTabView::showSelectionInControl() {
    if (_control)
        _control->setIntValue(getSelectedItemIndex());
}

void ZKTabView::performAction(ZKAction* action) {
    // Actions with another name or none go on to the superclass. One with this name but without a
    // control is taken and changes nothing.
    if (!action->getName() || !action->getName()->isEqual(getActionName()))
        return Inherited::performAction(action);
    if (action->getControl())
        selectItemIfPresent(action->getIntValue());
}

// -- Places and drawing

ZKRect ZKTabView::getContentRect() const {
    const ZKRect bounds = getBounds();
    // The strip at the top is kept free for a control as well as for tabs. With bounds of 300 x
    // 200 and a tab height of 28 the page gets 172 in height.
    const float height = _controlMode == NoControl ? 0 : _tabHeight;
    return {bounds.x, bounds.y + height, bounds.width, bounds.height - height};
}

ZKRect ZKTabView::getTabRect(int32_t index) {
    constexpr float margin = 5;
    const ZKRect bounds = getBounds();
    // Rounded down so that tabs start on whole pixels apart from each other. For 4 pages in a
    // width of 300, 290 / 4 = 72.5 becomes 72, and the tabs start at 5, 77, 149 and 221. The max
    // avoids a division by zero without pages.
    const float width = std::floor((bounds.width - 2 * margin) / static_cast<float>(std::max(1, _items.getCount())));
    return {bounds.x + margin + static_cast<float>(index) * width, bounds.y, width, _tabHeight};
}

void ZKTabView::drawRect(ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    const ZKRect content = getContentRect();
    if (_controlMode == PopUpMenu) {
        constexpr int32_t style = ZKAppearance::GrayBorder;
        // The rectangle is only as high as the top side of the border, so a line above the page is
        // what shows.
        appearance->drawBorder(
            context, style,
            {content.x, content.y, content.width, appearance->getBorderWidth(style, ZKAppearance::TopSide)});
    }
    if (_controlMode != Tabs)
        return;
    appearance->drawBorder(context, contentBorder, content);
    const int32_t selected = getSelectedItemIndex();
    for (int32_t index = 0; index < _items.getCount(); ++index)
        if (index != selected)
            drawTab(index, rect);
    if (selected != -1)
        drawTab(selected, rect); // lies on top of its neighbours
}

void ZKTabView::drawTab(int32_t index, ZKRect rect) {
    constexpr int32_t borderStyle = 5;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    const ZKRect tab = getTabRect(index);
    // Goes by the area that the appearance draws in, which need not be the same as the tab's own
    // rectangle.
    if (!ZKRectsIntersect(appearance->getDrawingRect(ZKAppearance::Tab, tab), rect))
        return;
    ZKTabViewItem* item = _items[index];
    ZKString* title = item->getTitle();
    // A title "Mail" with the additional title "3" is drawn as "Mail(3)".
    if (item->getAdditionalTitle())
        title = ZKString::createWithFormat("%@(%@)", title ? title : ""_zk, item->getAdditionalTitle());
    const bool isSelected = item == _selectedItem;
    appearance->drawControl(context, ZKAppearance::Tab, tab, borderStyle, isSelected, true, false,
                            isSelected && isFirstResponder() && canBecomeKeyView());
    appearance->drawTitle(context, ZKAppearance::Tab, tab, title, appearance->getSystemFont(),
                          ZKGraphicsContext::AlignCenter, true, false, false);
}

// As large as the largest page.
void ZKTabView::sizeToFit() {
    // Width and height are found separately: pages of 200 x 100 and 150 x 180 give 200 x 180, and
    // each page is then brought to that size, hidden ones too.
    ZKSize size;
    for (ZKTabViewItem* item : _items)
        if (ZKView* view = item->getView())
            size = {std::max(size.width, view->getFrame().width), std::max(size.height, view->getFrame().height)};
    if (_items.isEmpty())
        return;
    for (ZKTabViewItem* item : _items)
        if (ZKView* view = item->getView())
            view->setFrameSize(size);
    setFrameSize(size);
}

// -- Pointer and keys

void ZKTabView::handleEvent(ZKEvent* event) {
    // Only a press of the left button counts as a click. Whatever neither a tab nor a key takes
    // goes on to the superclass.
    const bool isClick = event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton;
    const bool isTaken = isClick ? selectTabAtPoint(convertPointFromScreen(event->getMouseLocation()))
                                 : event->isKeyEvent() && selectWithKey(event);
    if (!isTaken)
        Inherited::handleEvent(event);
}

bool ZKTabView::selectTabAtPoint(ZKPoint point) {
    // The mode stands in the loop's condition, so without drawn tabs no point hits one.
    for (int32_t index = 0; _controlMode == Tabs && index < _items.getCount(); ++index)
        if (ZKPointInRect(point, getTabRect(index))) {
            selectItemAtIndex(index);
            return true;
        }
    return false;
}

bool ZKTabView::selectWithKey(ZKEvent* event) {
    const int32_t count = _items.getCount();
    // Keys count only while the tab view itself has the keyboard, not a view on its page. The
    // remainder and the clamp below also need a count above 0.
    if (count == 0 || !canBecomeKeyView() || !isFirstResponder())
        return false;
    const bool movesLeft = event->getKeyFlags() & ZKEvent::LeftKey;
    if (event->getType() == ZKEvent::KeyUp && _controlMode == Tabs &&
        (movesLeft || event->getKeyFlags() & ZKEvent::RightKey)) {
        const int32_t selected = getSelectedItemIndex();
        // Wraps at both ends: of four pages, left from 0 goes to 3 and right from 3 to 0. With no
        // selection, at -1, left goes to 3 and right to 0.
        selectItemAtIndex(movesLeft ? (selected <= 0 ? count : selected) - 1 : (selected + 1) % count);
        return true;
    }
    const int32_t number =
        event->getType() == ZKEvent::KeyDown && event->getKeySequence() ? event->getKeySequence()->getIntValue() : 0;
    // Numbers count from 1 and stop at the last page: 2 selects index 1, and 7 with four pages
    // selects index 3. A value of 0 leaves the event to others.
    if (number != 0)
        selectItemAtIndex(std::clamp(number, 1, count) - 1);
    return number != 0;
}

// From view to view through the selected page.

namespace {

// A text field has the keyboard in its editor, a scroll view in its document.
bool hasKeyboard(ZKView* view) {
    ZKRootView* rootView = view ? view->getRootView() : nullptr;
    return rootView && view->isAncestorOf(ZKCast<ZKView>(rootView->getFirstResponder()));
}

bool isLastWithKeyboard(ZKView* view) {
    auto* module = ZKCast<ZKModuleView>(view);
    if (!module)
        return hasKeyboard(view);
    ZKView* last = module->getLastKeyboardNavigationTarget();
    // A module without a target counts as already passed, so that getNextKeyView does not try to
    // enter it.
    return !last || hasKeyboard(last);
}

bool isFirstWithKeyboard(ZKView* view) {
    auto* module = ZKCast<ZKModuleView>(view);
    return hasKeyboard(module ? module->getFirstKeyboardNavigationTarget() : view);
}

} // namespace

ZKView* ZKTabView::askPage(ZKView* (ZKTabViewItem::*getTarget)()) {
    // If the page's search comes back to getNextKeyView or getPreviousKeyView, the flag sends it
    // to the superclass; without it the two would ask each other without end. A selected item is
    // required, which both callers check.
    _isAskingPage = true;
    const ZKScopeExit end([this] { _isAskingPage = false; });
    return (_selectedItem->*getTarget)();
}

ZKView* ZKTabView::getNextKeyView() {
    // Goes into the page unless the keyboard is already at its last target. When the page offers
    // nothing, the superclass finds the next view outside.
    const bool entersPage =
        _selectedItem && !_isAskingPage && !isLastWithKeyboard(_selectedItem->getLastKeyboardNavigationTarget());
    ZKView* first = entersPage ? askPage(&ZKTabViewItem::getFirstValidKeyboardNavigationTarget) : nullptr;
    return first ? first : Inherited::getNextKeyView();
}

ZKView* ZKTabView::getPreviousKeyView() {
    // The mirror of getNextKeyView: going backwards, the page is entered at its last target and
    // left from its first.
    const bool entersPage =
        _selectedItem && !_isAskingPage && !isFirstWithKeyboard(_selectedItem->getFirstKeyboardNavigationTarget());
    ZKView* last = entersPage ? askPage(&ZKTabViewItem::getLastValidKeyboardNavigationTarget) : nullptr;
    return last ? last : Inherited::getPreviousKeyView();
}

// -- Layouts that are kept in the preferences

ZKObject* ZKTabView::getGeometryValue() {
    ZKRef<ZKDictionary> geometry = ZKNew<ZKDictionary>();
    geometry->setObjectForKey(ZKNumber::createWithInt(getSelectedItemIndex()), "selectedItemIndex"_zk);
    return geometry.autorelease();
}

void ZKTabView::setGeometryValue(ZKObject* value) {
    auto* geometry = ZKCast<ZKDictionary>(value);
    auto* index = geometry ? geometry->getObjectForKey<ZKNumber>("selectedItemIndex"_zk) : nullptr;
    // An index beyond the end falls back to the last page: 5 with three pages becomes 2. A kept
    // -1, or an empty list, gives -1, and the selection stays as it is.
    if (index)
        selectItemIfPresent(std::min(index->getIntValue(), _items.getCount() - 1));
}

// -- For the designer

void ZKTabView::_editItemIndex(ZKTabViewItem* item, int32_t index) {
    recordChange();
    // Registered before the move, while getIndexOfItem still gives the old place.
    registerUndo<&ZKTabView::_editItemIndex>(item, getIndexOfItem(item));
    moveItemToIndex(item, index);
}

void ZKTabView::_editByInsertingItemAtIndex(ZKTabViewItem* item, int32_t index) {
    // Undoing runs _editByRemoveItem, which registers the insertion in its turn, and that gives
    // the redo.
    registerUndo<&ZKTabView::_editByRemoveItem>(item);
    if (ZKEditingContext* context = getEditingContext())
        context->insertObjectIfNeeded(item);
    insertItemAtIndex(item, index);
}

void ZKTabView::_editByRemoveItem(ZKTabViewItem* item) {
    // The index has to be read before the removal, or the page could not return to its place.
    registerUndo<&ZKTabView::_editByInsertingItemAtIndex>(item, getIndexOfItem(item));
    if (ZKEditingContext* context = getEditingContext())
        context->deleteObjectIfRegistered(item);
    removeItem(item);
}

void ZKTabView::_editShowsTabs(bool showsTabs) { _editControlMode(showsTabs ? Tabs : NoControl); }

void ZKTabView::_editControlMode(int32_t mode) {
    // Takes down the old mode before setControlMode overwrites it.
    registerUndo<&ZKTabView::_editControlMode>(_controlMode);
    setControlMode(mode);
}

// -- Every object's

// The page that is shown is a subview too, and must not be archived twice.
bool ZKTabView::ownsDestinationOfRelationship(ZKRelationship* relationship) {
    return !relationship->getKey()->isEqual("subviews"_zk) && Inherited::ownsDestinationOfRelationship(relationship);
}

// Documents may name the pages alone: the first one is shown then.
void ZKTabView::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    // Links the pages to this view before one of them is selected, as insertItemAtIndex does for
    // pages added later.
    for (ZKTabViewItem* item : _items)
        item->setTabView(this);
    if (!_selectedItem)
        selectItemIfPresent(0);
}

void ZKTabView::breakResponderChain() {
    // Pages out of sight are not in the view tree, so they are handled here; the shown one is a
    // subview and is left to the superclass.
    for (ZKTabViewItem* item : _items)
        if (item != _selectedItem && item->getView())
            item->getView()->breakResponderChain();
    Inherited::breakResponderChain();
}

void ZKTabView::releaseObjects() {
    for (ZKTabViewItem* item : _items)
        if (item->getTabView() == this)
            item->setTabView(nullptr);
    Inherited::releaseObjects();
}
