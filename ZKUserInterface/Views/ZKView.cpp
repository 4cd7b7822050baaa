/*
 * Keeps a view's frame and carries its changes through the tree. A new size runs down from
 * `setFrame` or `setFrameSize` to the subviews, whose masks turn it into frames of their own, and
 * `frameDidChange` follows once the frames are set. While the designer resizes, a counter shared
 * by all views makes `changeFrame` take the undoable way, so that subviews which follow along are
 * recorded too. Archiving and the saving of layouts by name also walk the tree from here.
 */
#include "ZKUserInterface/Views/ZKView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Graphics/ZKCursor.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <cmath>

ZK_DESCRIBE(ZKView)
    .toOne<&ZKView::_window>("_window", "ZKWindow")
    .toOne<&ZKView::_superview>("_superview", "ZKView")
    .toMany<&ZKView::_subviews>("_subviews", "ZKView")
    .toOne<&ZKView::_cursor>("_cursor", "ZKCursor")
    .field<&ZKView::_toolTip>("_toolTip")
    .field<&ZKView::_acceptsFirstMouse>("_acceptsFirstMouse")
    .field<&ZKView::_autoresizesSubviews>("_autoresizesSubviews")
    .field<&ZKView::_autoresizesSuperview>("_autoresizesSuperview")
    .field<&ZKView::_autoresizingMask>("_autoresizingMask")
    .field<&ZKView::_toolTipLocation>("_toolTipLocation")
    .toOne<&ZKView::_nextResponder>("_nextResponder", "ZKResponder")
    .notOwned()
    .field<&ZKView::_frame>("_frame")
    .toOne<&ZKView::_previousKeyboardNavigationTarget>("_previousKeyboardNavigationTarget", "ZKView")
    .notOwned()
    .toOne<&ZKView::_nextKeyboardNavigationTarget>("_nextKeyboardNavigationTarget", "ZKView")
    .notOwned()
    .field<&ZKView::_geometryName>("_geometryName")
    .toOne<&ZKView::_contextMenu>("_contextMenu", "ZKMenu")
    .toMany<&ZKView::_additionalPreviousResponders>("_additionalPreviousResponders", "ZKResponder")
    .toMany<&ZKView::_viewLayers>("_viewLayers", "ZKView")
    .field<&ZKView::_definesViewGrid>("_definesViewGrid")
    .field<&ZKView::_viewLayersEnabled>("_viewLayersEnabled")
    .field<&ZKView::_gridViewSize>("_gridViewSize")
    .field<&ZKView::_gridViewOrigin>("_gridViewOrigin")
    .method<&ZKView::_editSubviewsByAddingView>("_editSubviewsByAddingView")
    .method<&ZKView::_editSubviewsByRemovingView>("_editSubviewsByRemovingView")
    .method<&ZKView::_editFrame>("_editFrame")
    .method<&ZKView::_editFrameSize>("_editFrameSize")
    .method<&ZKView::_editAutoresizesSubviews>("_editAutoresizesSubviews");

void ZKView::initObject() { Inherited::initObject(); }

void ZKView::releaseObjects() {
    // The link upwards is a plain pointer, so a subview that somebody else still holds would keep
    // pointing at a view that is gone.
    for (ZKView* view : _subviews)
        view->_superview = nullptr;
    Inherited::releaseObjects();
}

// The order is the format: `initWithCoder` reads the same ten values in the same sequence, so a
// change here needs the same change there.
void ZKView::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObjectReference(reinterpret_cast<ZKObject*>(_window));
    coder->encodeRect(_frame);
    coder->encodeInt(_autoresizingMask);
    coder->encodeObjectReference(_superview);
    coder->encodeObject(_cursor);
    coder->encodeBool(_acceptsFirstMouse);
    coder->encodeObject(_toolTip);
    coder->encodeInt(_toolTipLocation);
    coder->encodeObjectReference(_nextResponder);
    coder->encodeObject(_subviews);
}

void ZKView::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _window = coder->decodeObjectOfKind<ZKWindow>();
    _frame = coder->decodeRect();
    _autoresizingMask = coder->decodeInt();
    _superview = coder->decodeObjectOfKind<ZKView>();
    _cursor = coder->decodeObjectOfKind<ZKCursor>();
    _acceptsFirstMouse = coder->decodeBool();
    _toolTip = coder->decodeObjectOfKind<ZKString>();
    _toolTipLocation = coder->decodeInt();
    _nextResponder = coder->decodeObjectOfKind<ZKResponder>();
    _subviews = coder->decodeObjectOfKind<ZKList>();
}

// -- Place and size

void ZKView::setFrame(ZKRect frame) {
    if (frame == _frame)
        return;
    // Holds the view, since the calls below may reach code that drops the last other reference to
    // it.
    const ZKRef<ZKView> self = this;
    // The old area is reported while `_frame` still has it; `setNeedsDisplay` covers the new one.
    if (_superview)
        _superview->childNeedsDisplayInRect(this, getDrawingBounds());
    const ZKSize oldSize{_frame.width, _frame.height};
    _frame = frame;
    setNeedsDisplay();
    resizeSubviewsWithOldSize(oldSize, {frame.width, frame.height});
    frameDidChange();
}

void ZKView::setFrameSize(ZKSize size) {
    const ZKSize oldSize{_frame.width, _frame.height};
    if (size == oldSize)
        return;
    const ZKRef<ZKView> self = this;
    // Making room comes before this method touches the frame, because it may raise an exception
    // when other subviews are in the way. It is given the difference: from 100 to 120 wide passes
    // 20.
    if (getAutoresizesSuperview() && _superview)
        _superview->resizeToFitSubview(this, size.width - oldSize.width, size.height - oldSize.height, this);
    if (_superview)
        _superview->childNeedsDisplayInRect(this, getDrawingBounds());
    // The superview may have set this very size while it made room, and then nothing is left to
    // do. Otherwise the old size is read again below, as it may no longer be `oldSize`.
    if (_frame.width == size.width && _frame.height == size.height)
        return;
    const ZKSize sizeBefore{_frame.width, _frame.height};
    _frame.width = size.width;
    _frame.height = size.height;
    setNeedsDisplay();
    resizeSubviewsWithOldSize(sizeBefore, size);
    if (ZKClipView* clipView = getEnclosingClipView(); clipView && clipView == _superview)
        clipView->documentViewFrameDidChange();
    frameDidChange();
}

void ZKView::placeSubview(ZKView* view, ZKPoint origin) {
    view->_frame.x = origin.x;
    view->_frame.y = origin.y;
}

void ZKView::moveFrameBy(float dx, float dy) { setFrame({_frame.x + dx, _frame.y + dy, _frame.width, _frame.height}); }

// Depends on the view's own size: one of 100 by 50 goes to (-200, -100), so its lower right corner
// lies at (-100, -50), outside the superview.
void ZKView::moveOutOfSight() { setFrame({-2 * _frame.width, -2 * _frame.height, _frame.width, _frame.height}); }

void ZKView::frameDidChange() {
    // An override may remove subviews, so the count is checked again before each access; going
    // backwards keeps the remaining indexes usable.
    for (int32_t index = _subviews.getCount(); index-- > 0;)
        if (index < _subviews.getCount())
            _subviews[index]->frameDidChange();
}

void ZKView::sizeToFit() {
    const ZKSize size = getFittingSize();
    if (size != ZKSize{_frame.width, _frame.height})
        setFrameSize(size);
}

void ZKView::resizeSubviewsWithOldSize(ZKSize oldSize, ZKSize newSize) {
    if (!_autoresizesSubviews)
        return;
    for (ZKView* view : _subviews)
        view->resizeWithOldSuperviewSize(oldSize, newSize);
}

// Gives the whole difference to one value per axis, and growing wins over moving. If the superview
// goes from 100 to 130 wide, a frame at x 10 with width 80 becomes 110 wide with
// `ZKViewWidthSizable`, or moves to x 40 with `ZKViewMinXMargin`. The two Max margins are not
// consulted, since staying put is what happens without any bit.
ZKRect ZKView::getResizedFrame(ZKRect frame, ZKSize oldSize, ZKSize newSize) const {
    const float dw = newSize.width - oldSize.width;
    const float dh = newSize.height - oldSize.height;
    if (_autoresizingMask & ZKViewWidthSizable)
        frame.width += dw;
    else if (_autoresizingMask & ZKViewMinXMargin)
        frame.x += dw;
    if (_autoresizingMask & ZKViewHeightSizable)
        frame.height += dh;
    else if (_autoresizingMask & ZKViewMinYMargin)
        frame.y += dh;
    return frame;
}

void ZKView::resizeWithOldSuperviewSize(ZKSize oldSize, ZKSize newSize) {
    // `_editFrame` records an edit even for an equal frame, so unchanged ones are held back here.
    if (const ZKRect frame = getResizedFrame(_frame, oldSize, newSize); frame != _frame)
        changeFrame(frame);
}

// -- Layouts that are kept in the preferences

void ZKView::setGeometryName(ZKString* name) { _geometryName = name; }

ZKString* ZKView::getGeometryPreferencesKey() {
    if (!_geometryName)
        return nullptr;
    ZKView* module = getSuperviewOfClass("ZKModuleView"_zk);
    ZKObject* moduleName = module ? module->getValueForKey("uiName"_zk) : nullptr;
    // A view named "split" in a module whose uiName is "Editor" gets "Editor.split"; without a
    // module or a uiName the key is plain "split".
    return moduleName ? ZKString::createWithFormat("%s.%s", moduleName, _geometryName) : _geometryName.get();
}

void ZKView::saveGeometry(ZKDictionary* dict) {
    for (ZKView* view : _subviews)
        view->saveGeometry(dict);
    ZKString* n = getGeometryPreferencesKey();
    ZKObject* value = n ? getGeometryValue() : nullptr;
    if (!value)
        return;
    // Two views with the same key would overwrite each other's layout, so names must be unique
    // within a module, and among the views outside one.
    ZKAssert(!dict->containsKey(n));
    dict->setObjectForKey(value, n);
}

void ZKView::restoreGeometry(ZKDictionary* dictionary) {
    // Works from the top down, unlike saving: a subview's own value is applied after whatever its
    // superview's value did to it.
    ZKString* key = getGeometryPreferencesKey();
    if (ZKObject* value = key ? dictionary->getObjectForKey(key) : nullptr)
        setGeometryValue(value);
    for (ZKView* view : _subviews)
        view->restoreGeometry(dictionary);
}

// -- For the designer

namespace {

// A count rather than a flag, so that the end of a nested `_editFrameSize` does not switch off
// recording for the outer one.
int32_t designerResizeDepth = 0;

} // namespace

bool ZKView::isDesignerResizing() { return designerResizeDepth > 0; }

void ZKView::changeFrame(ZKRect frame) {
    if (isDesignerResizing())
        _editFrame(frame);
    else
        setFrame(frame);
}

void ZKView::_editSubviewsByAddingView(ZKView* view) {
    // Both records are made before `addSubview`, while the tree is still in its old state.
    recordAddition(view, "subviews"_zk);
    view->recordValueEdit(this, "superview"_zk);
    addSubview(view);
}

void ZKView::_editSubviewsByRemovingView(ZKView* view) {
    view->recordValueEdit(nullptr, "superview"_zk);
    if (ZKUndoManager* undoManager = ZKUndoManager::getCurrentUndoManager())
        undoManager->setActionName(nullptr);
    recordRemoval(view, "subviews"_zk);
    removeSubview(view);
}

void ZKView::_editFrame(ZKRect frame) {
    recordValueEdit(ZKValue::createWithRect(frame), "frame"_zk);
    setFrame(frame);
}

void ZKView::_editFrameSize(ZKSize size) {
    ++designerResizeDepth;
    // Lowers the count even when `setFrameSize` is left by an exception; otherwise later resizes
    // would go on being recorded as designer edits.
    const ZKScopeExit end([] { --designerResizeDepth; });
    // Only the size is new, but the record is of the whole frame, so the present origin goes with
    // it.
    recordValueEdit(ZKValue::createWithRect({_frame.x, _frame.y, size.width, size.height}), "frame"_zk);
    setFrameSize(size);
}

void ZKView::_editAutoresizesSubviews(bool autoresizes) {
    recordValueEdit(ZKNumber::createWithBool(autoresizes), "autoresizesSubviews"_zk);
    setAutoresizesSubviews(autoresizes);
}
