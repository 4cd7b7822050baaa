/*
 * Edits and draws a text that a ZKParagraphLayout holds and breaks into lines. An edit goes
 * through replaceCharactersInRange: the delegate is asked, the change is recorded for undo, the
 * layout is changed, the view is resized and the delegate is told. setString goes round the
 * delegate and empties the undo history. Editing starts with beginEditing, which takes the
 * keyboard, and lasts until resignFirstResponder gets the delegate's consent. The field editor
 * hands questions about key views, and the end of its editing, to the text field that hosts it.
 */
#include "ZKUserInterface/Text/ZKTextView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Text/ZKCharacterFormat.h"
#include "ZKUserInterface/Text/ZKLayoutContainer.h"
#include "ZKUserInterface/Text/ZKParagraphFormat.h"
#include "ZKUserInterface/Text/ZKParagraphLayout.h"
#include "ZKUserInterface/Text/ZKTextAutoCompleter.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

ZK_DESCRIBE(ZKTextView)
    .toOne<&ZKTextView::_backgroundColor>("_backgroundColor", "ZKColor")
    .toOne<&ZKTextView::_foregroundColor>("_foregroundColor", "ZKColor")
    .toOne<&ZKTextView::_textLayout>("_textLayout", "ZKParagraphLayout")
    .field<&ZKTextView::_editable>("_editable")
    .field<&ZKTextView::_isSelectable>("_isSelectable")
    .field<&ZKTextView::_drawsBackground>("_drawsBackground")
    .field<&ZKTextView::_isHorizontallyResizable>("_isHorizontallyResizable")
    .field<&ZKTextView::_isVerticallyResizable>("_isVerticallyResizable")
    .field<&ZKTextView::_smartInsertDeleteEnabled>("_smartInsertDeleteEnabled")
    .field<&ZKTextView::_textAlignment>("_textAlignment")
    .field<&ZKTextView::_margins>("_margins")
    .field<&ZKTextView::_interpretTabAsKeyboardNavigation>("_interpretTabAsKeyboardNavigation")
    .method<&ZKTextView::setFont>("setFont")
    .method<&ZKTextView::setTextAlignment>("setTextAlignment")
    .method<&ZKTextView::setEditable>("setEditable");

namespace {

constexpr double blinkInterval = 0.5;

// Shared by all text views. Null means that nobody is called.
ZKTextView::Hook beginEditingHook = nullptr;
ZKTextView::Hook endEditingHook = nullptr;

// Observed only while a text that is not the field editor is being edited.
constexpr const char* documentNotifications[] = {"ZKDocumentWillSaveNotification", "ZKDocumentWillRevertNotification"};

} // namespace

void ZKTextView::setBeginEditingHook(Hook hook) { beginEditingHook = hook; }
void ZKTextView::setEndEditingHook(Hook hook) { endEditingHook = hook; }

void ZKTextView::initObject() {
    Inherited::initObject();
    _textLayout = ZKNew<ZKParagraphLayout>();
    // Has to come before setForegroundColor, which writes into the default character format
    // without checking that there is one.
    _textLayout->setUpDefaultFormats();
    _backgroundColor = ZKColor::colorWithRGB(1, 1, 1);
    setForegroundColor(ZKColor::blackColor());
}

void ZKTextView::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    ZKParagraphFormat* format = _textLayout ? _textLayout->getParagraphFormat() : nullptr;
    // The setters and the sizing use the formats and the container unchecked. A decoded layout
    // that lacks one of them is therefore replaced by a new one, which takes over nothing but the
    // string.
    if (!format || !format->getDefaultCharacterFormat() || !_textLayout->getContainer()) {
        const ZKRef<ZKString> text = _textLayout ? _textLayout->getString() : nullptr;
        _textLayout = ZKNew<ZKParagraphLayout>();
        _textLayout->setUpDefaultFormats();
        _textLayout->setString(text);
    }
    if (_editable)
        makeTextMutable();
}

void ZKTextView::releaseObjects() {
    // The timer holds a bare pointer to this view and would go on calling it.
    stopBlinking();
    observeDocuments(false);
    Inherited::releaseObjects();
}

void ZKTextView::breakResponderChain() {
    stopBlinking();
    observeDocuments(false);
    _delegate = nullptr;
    Inherited::breakResponderChain();
}

// -- Text

int32_t ZKTextView::getLength() { return _textLayout->getCharacterRange().length; }
ZKString* ZKTextView::getString() { return _textLayout->getString(); }

ZKString* ZKTextView::getStringCopy() {
    ZKString* string = getString();
    return string ? string->getImmutableString() : nullptr;
}

void ZKTextView::makeTextMutable() {
    if (getString() && getString()->isMutable())
        return;
    // The string is set again only after the layout has been made editable. One that is mutable
    // already does not get here.
    _textLayout->setEditable(true);
    _textLayout->setString(getString());
}

void ZKTextView::setString(ZKString* string) {
    // An equal string leaves the undo history and the selection as they are.
    if (string && getString() && string->isEqual(getString()))
        return;
    _textLayout->setString(string);
    // The recorded locations belong to the old text.
    _changes.removeAll();
    if (_editable)
        makeTextMutable();
    // A selection collapses to the start of the text. A bare insertion point keeps its index, cut
    // to the new length.
    setSelectedRange(_selectedRange.length > 0 ? 0 : _selectedRange.location, 0);
    setNeedsDisplay();
    sizeToFit();
}

void ZKTextView::setObjectValue(ZKObject* object) {
    auto* string = ZKCast<ZKString>(object);
    setString(string ? string : object ? object->getObjectDescription() : ""_zk);
    sizeToFit();
}

ZKRange ZKTextView::replaceCharactersInRange(int32_t location, int32_t length, ZKString* string) {
    ZKAssert(_textLayout);
    ZKAssert(string);
    const ZKRef<ZKTextView> self = this; // whoever is told may remove it
    // The delegate may answer another string, which is then the one recorded and inserted. Null
    // refuses the edit, and the caller gets an empty range at its own location.
    const ZKRef<ZKString> inserted = _delegate ? _delegate->textShouldChange(this, location, length, string) : string;
    if (!inserted)
        return {location, 0};
    // In a text of 10 characters, location 8 with length 5 becomes 8 and 2, and location 15
    // becomes 10 and 0.
    const int32_t start = std::clamp(location, 0, getLength());
    const int32_t count = std::clamp(length, 0, getLength() - start);
    setEdited(true);
    // Recorded before the layout changes, because the removed characters are read from the old
    // text. An undo or redo edits through here too and must not record itself, as that would cut
    // off the changes that can be made again.
    if (!_isUndoing)
        _changes.record({start, getString()->getSubstringWithRange(start, count), inserted, _selectedRange});
    _textLayout->replaceCharactersInRange(start, count, inserted);
    // The selection does not follow the edit, it is only cut: when 3 characters are left, location
    // 5 with length 2 becomes 3 and 0.
    const int32_t selectionStart = std::min(_selectedRange.location, getLength());
    _selectedRange = {selectionStart, std::min(_selectedRange.length, getLength() - selectionStart)};
    sizeToFit();
    setNeedsDisplay();
    if (_delegate)
        _delegate->textDidChange(this);
    return {start, inserted->getLength()};
}

void ZKTextView::replaceRangeAndSelectEnd(ZKString* string, int32_t location, int32_t length) {
    const ZKRange inserted = replaceCharactersInRange(location, length, string);
    // Goes by the range that was answered, so the insertion point stands behind what the delegate
    // made of the string, or at the location when it refused.
    setSelectedRange(inserted.location + inserted.length, 0);
}

// -- Looks

void ZKTextView::relayout() {
    _textLayout->invalidateLayoutInRange(0, getLength());
    setNeedsDisplay();
}

void ZKTextView::setFont(ZKFont* font) {
    _font = font;
    _textLayout->getParagraphFormat()->getDefaultCharacterFormat()->setFont(font);
    relayout();
}

void ZKTextView::setTextAlignment(int32_t alignment) {
    _textAlignment = alignment;
    _textLayout->getParagraphFormat()->setTextAlignment(alignment);
    _textLayout->ensureDefaultFormatRun();
    relayout();
}

void ZKTextView::setForegroundColor(ZKColor* color) {
    _foregroundColor = color;
    _textLayout->getParagraphFormat()->getDefaultCharacterFormat()->setTextColor(color);
}

void ZKTextView::setDrawsBackground(bool draws) {
    _drawsBackground = draws;
    setNeedsDisplay();
}

void ZKTextView::setHorizontalMargin(float margin) {
    _margins.width = margin;
    relayout();
}

void ZKTextView::setVerticalMargin(float margin) {
    _margins.height = margin;
    relayout();
}

void ZKTextView::setIsFieldEditor(bool isFieldEditor) {
    _isFieldEditor = isFieldEditor;
    _textLayout->getParagraphFormat()->setLineSpacing(2);
}

void ZKTextView::setEditable(bool isEditable) {
    if (isEditable)
        makeTextMutable();
    _editable = isEditable;
}

void ZKTextView::setMarked(bool isMarked, ZKDictionary* info) {
    // Two levels up, past the clip view. The scroll view then shows the mark, and _isMarked is not
    // touched.
    if (auto* scrollView = isEmbedded() ? ZKCast<ZKScrollView>(getSuperview()->getSuperview()) : nullptr)
        return scrollView->setMarksInvalidValue(isMarked);
    if (isMarked == _isMarked)
        return;
    _isMarked = isMarked;
    setNeedsDisplay();
}

// -- Places

ZKRect ZKTextView::getTextRect() const {
    const ZKRect bounds = getBounds();
    return {_margins.width, _margins.height, bounds.width - 2 * _margins.width, bounds.height - 2 * _margins.height};
}

// The insertion point behind the last character needs a place too.
void ZKTextView::updateLayoutWidth() { _textLayout->getContainer()->setWidth(std::max(0.0f, getTextRect().width - 1)); }

ZKRect ZKTextView::convertFromLayout(ZKRect rect) const {
    return {rect.x + _margins.width, rect.y + _margins.height, rect.width, rect.height};
}

// Where a line was broken, its end and the start of the next one are the same index. It stands where the user clicked.
ZKRect ZKTextView::getInsertionPointRect(int32_t index) {
    const int32_t line = _textLayout->getLineIndexForCharacterIndex(index);
    const bool isAtClickedEnd =
        line > 0 && _lastClickedLine == line - 1 && _textLayout->getLineRange(line).location == index;
    if (!isAtClickedEnd)
        return convertFromLayout(_textLayout->getCaretRectForCharacterIndex(index));
    ZKRect rect = _textLayout->getPixelRectForCharacterAtIndex(index - 1);
    rect.x += rect.width;
    rect.width = 1;
    return convertFromLayout(rect);
}

void ZKTextView::setFrameSize(ZKSize size) {
    Inherited::setFrameSize(size);
    // The lines are broken anew for each width, so the container has to follow the frame.
    updateLayoutWidth();
}

// A direction in which it does not grow keeps its size, or that of its clip view.
void ZKTextView::sizeToFit() {
    if (!_isHorizontallyResizable && !_isVerticallyResizable)
        return;
    ZKClipView* clipView = getEnclosingClipView();
    const ZKRect frame = getFrame();
    const ZKRect room = clipView ? clipView->getBounds() : frame;
    // Without a limit the used rect is as wide as the longest line. setFrameSize below then
    // narrows the container to the width that came out.
    if (_isHorizontallyResizable)
        _textLayout->getContainer()->setWidth(ZKLayoutContainer::unlimited);
    else if (clipView && !clipView->hasHorizontalScroller())
        Inherited::setFrameSize({room.width, frame.height});
    if (!_isHorizontallyResizable)
        updateLayoutWidth();
    const ZKRect used = _textLayout->getUsedRect();
    const ZKRect end = _textLayout->getCaretRectForCharacterIndex(getLength());
    // Allows for what updateLayoutWidth takes off again: a used width of 80 with margins of 1
    // gives 83, of which the container gets 83 - 2 - 1 = 80. Anything less would break the longest
    // line.
    const float textWidth = used.width + 1 + 2 * _margins.width;
    // The insertion point at the end may stand lower than the used rect, and has to fit too.
    const float textHeight = std::max(used.height, end.y + end.height) + 2 * _margins.height;
    // In a clip view 200 high, a text of 50 gives 200, so that the view fills it, and a text of
    // 300 gives 300 and scrolls. Without a clip view the text alone decides.
    const auto fit = [clipView](bool isResizable, float text, float own, float available) {
        return !isResizable ? own : clipView ? std::max(text, available) : text;
    };
    setFrameSize({fit(_isHorizontallyResizable, textWidth, getFrame().width, room.width),
                  fit(_isVerticallyResizable, textHeight, clipView ? room.height : frame.height, room.height)});
}

void ZKTextView::updateLayout() {
    ZKClipView* clipView = getEnclosingClipView();
    if (!clipView || !_isVerticallyResizable)
        return;
    // The width comes first, because the height that sizeToFit measures depends on where the lines
    // break.
    setFrameSize({clipView->getBounds().width, getBounds().height});
    sizeToFit();
}

void ZKTextView::viewDidMoveToRootView() {
    Inherited::viewDidMoveToRootView();
    updateLayout();
}

// -- Drawing

void ZKTextView::drawRect(ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->saveGraphicsState();
    const ZKScopeExit restore([context] { context->restoreGraphicsState(); });
    context->clipToRect(rect);
    drawBackground(rect);
    context->translate(_margins.width, _margins.height);
    // The context has moved by the margins, so the rect moves the other way: with a margin of 4,
    // an x of 10 becomes 6.
    const ZKRect layoutRect{rect.x - _margins.width, rect.y - _margins.height, rect.width, rect.height};
    _textLayout->drawInRect(layoutRect);
    if (_isSelectable && _selectedRange.length > 0 && isFirstResponder())
        drawSelection(context, layoutRect);
    // Moved back, because getInsertionPointRect answers view coordinates. The margins would
    // otherwise count twice.
    context->translate(-_margins.width, -_margins.height);
    if (_editable && _selectedRange.length == 0 && isFirstResponder() && _insertionPointOn)
        drawInsertionPoint(getInsertionPointRect(_selectedRange.location));
    if (_isMarked)
        getAppearance()->drawAlertBadge(context, ZKAppearance::TextField, getVisibleRect());
}

void ZKTextView::drawBackground(ZKRect) {
    if (!_drawsBackground)
        return;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(_backgroundColor);
    // Fills the whole bounds, and the clip set in drawRect keeps that to the part being drawn.
    context->fillRect(getBounds());
}

// The selected text is drawn anew over its background.
void ZKTextView::drawSelection(ZKGraphicsContext* context, ZKRect rect) {
    ZKColor* background = getAppearance()->getSelectedTextBackgroundColor(ZKAppearance::TextField, true);
    ZKColor* color = getAppearance()->getSelectedTextColor(ZKAppearance::TextField, true);
    // These rects and the one passed in are both in layout coordinates, so this has to run while
    // the context is still moved by the margins.
    for (const ZKRect& line : _textLayout->getRectsForCharacterRange(_selectedRange.location, _selectedRange.length)) {
        if (!ZKRectsIntersect(line, rect))
            continue;
        context->setColor(background);
        context->fillRect(line);
        _textLayout->drawInRectWithColor(line, color);
    }
}

void ZKTextView::drawInsertionPoint(ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(_foregroundColor);
    context->fillRect(rect);
}

// -- The insertion point blinks while the text can be edited

void ZKTextView::startBlinking() {
    // Also when the timer is running already, so that the insertion point is seen at once.
    _insertionPointOn = true;
    if (!_blinkTimer)
        _blinkTimer = ZKTimer::scheduledTimerWithFunction(&ZKTextView::toggleInsertionPoint, this, blinkInterval, true);
}

void ZKTextView::stopBlinking() {
    // The member is emptied before the timer is invalidated. It is also the sign by which
    // becomeFirstResponder and resignFirstResponder know whether editing has begun.
    if (const ZKRef<ZKTimer> timer = std::exchange(_blinkTimer, nullptr))
        timer->invalidate();
}

void ZKTextView::toggleInsertionPoint(void* textView) {
    auto* view = static_cast<ZKTextView*>(textView);
    view->_insertionPointOn = !view->_insertionPointOn;
    // With a selection there is no insertion point to redraw.
    if (view->_selectedRange.length == 0)
        view->setNeedsDisplayInRect(view->getInsertionPointRect(view->_selectedRange.location));
}

// -- The first responder

ZKTextField* ZKTextView::getHostingTextField() {
    // The field editor stands in a view within the text field, hence two levels up. Null for any
    // other text view, which then looks after itself.
    return _isFieldEditor && isEmbedded() ? ZKCast<ZKTextField>(getSuperview()->getSuperview()) : nullptr;
}

bool ZKTextView::isEmbedded() { return getSuperview() && getSuperview()->getSuperview(); }

void ZKTextView::observeDocuments(bool observes) {
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    for (const char* name : documentNotifications) {
        ZKString* notification = ZKString::createStaticWithConstCString(name);
        if (observes)
            center->addObserver(this, notification);
        else
            center->removeObserver(this, notification);
    }
}

// A document takes what is still being typed with it.
void ZKTextView::handleNotification(ZKNotification* notification) {
    const bool isOfDocument = std::ranges::any_of(documentNotifications, [notification](const char* name) {
        return notification->getName()->isEqualToCString(name);
    });
    if (!isOfDocument)
        return Inherited::handleNotification(notification);
    if (!isEmbedded() || _isFieldEditor)
        return;
    // The answer is not used and the keyboard stays here: the delegate only gets its chance to
    // take over the text.
    if (_delegate)
        _delegate->textShouldEndEditing(this, nullptr);
    setEdited(false);
}

void ZKTextView::becomeFirstResponder() {
    // A running timer means that editing has begun, so a second call neither observes again nor
    // calls the hook again.
    if (_editable && !_blinkTimer) {
        if (!_isFieldEditor)
            observeDocuments(true);
        startBlinking();
        setNeedsDisplay();
        if (beginEditingHook)
            beginEditingHook(this);
    }
    if (_autoCompleter)
        _autoCompleter->hideList();
}

bool ZKTextView::resignFirstResponder() {
    const ZKRef<ZKTextView> self = this;
    // Looked up and held before the delegate is asked, who may change where this view stands.
    const ZKRef<ZKTextField> field = getHostingTextField();
    if (_delegate) {
        ZKDictionary* errorInfo = nullptr;
        const bool canEnd = _delegate->textShouldEndEditing(this, &errorInfo);
        // A refusal marks the field with the delegate's error, and consent takes the mark away
        // again.
        if (field)
            field->setMarked(!canEnd, canEnd ? nullptr : errorInfo);
        if (!canEnd)
            return false;
        // In a field the flag stays set for now, and endEditing() clears it further down.
        if (!field)
            setEdited(false);
    }
    if (!_isFieldEditor)
        observeDocuments(false);
    // Has to come before stopBlinking(), which clears the timer that tells whether editing had
    // begun.
    if (_blinkTimer && endEditingHook)
        endEditingHook(this);
    stopBlinking();
    setSelectedRange(_selectedRange.length > 0 ? 0 : _selectedRange.location, 0);
    setNeedsDisplay();
    if (_autoCompleter)
        _autoCompleter->hideList();
    // Comes last, when the timer, the selection and the completion list have been put in order,
    // because the field ends its own editing in this call.
    if (_isFieldEditor)
        endEditing();
    return true;
}

void ZKTextView::beginEditing(ZKEvent* event) {
    const ZKRef<ZKTextView> self = this;
    // Without the keyboard nothing begins: the delegate is not told, and the undo history stays.
    if (!requestFirstResponder())
        return;
    if (_delegate)
        _delegate->textDidBeginEditing(this);
    // After the delegate was told, so that a text it puts in at the start counts neither as an
    // edit nor as something to take back.
    setEdited(false);
    _changes.removeAll();
    // A click places the insertion point itself. Without one, a field has its whole text selected,
    // so that typing replaces it, and any other text is continued at its end.
    if (event)
        handleEvent(event);
    else if (_isFieldEditor)
        setSelectedRange(0, getLength());
    else
        setSelectedRange(getLength(), 0);
}

void ZKTextView::endEditing() {
    const ZKRef<ZKTextView> self = this;
    setEdited(false);
    if (const ZKRef<ZKTextField> field = getHostingTextField())
        field->endEditing(false);
}

bool ZKTextView::resignsWhenWindowResignsKey() {
    ZKTextField* field = getHostingTextField();
    // A text view outside a text field keeps the keyboard when its window loses the key.
    return field && field->resignsWhenWindowResignsKey();
}

bool ZKTextView::canBecomeKeyView() {
    // The field decides for its editor, whatever _editable says here.
    if (ZKTextField* field = getHostingTextField())
        return field->canBecomeKeyView();
    return Inherited::canBecomeKeyView() && _editable;
}

void ZKTextView::selectNextKeyView() {
    if (const ZKRef<ZKTextField> field = getHostingTextField())
        field->selectNextKeyView();
}

void ZKTextView::selectPreviousKeyView() {
    if (const ZKRef<ZKTextField> field = getHostingTextField())
        field->selectPreviousKeyView();
}

void ZKTextView::setAutoCompleter(ZKTextAutoCompleter* completer) {
    // The old completer's list is closed while the completer is still held. To set the same one
    // again leaves its list open.
    if (_autoCompleter && completer != _autoCompleter)
        _autoCompleter->hideList();
    _autoCompleter = completer;
}
