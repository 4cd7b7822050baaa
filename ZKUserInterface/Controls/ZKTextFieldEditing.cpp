// How a text field is edited: with the field editor of its root view, or by dragging its value up and down.

#include "ZKFoundation/Collections/ZKEquality.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <cmath>

namespace {

constexpr std::u16string_view escapeKey = u"\x1B";
constexpr int32_t shortestDrag = 3; // pixels: a hand is never quite still

ZKString* getWillSaveName() { return "ZKDocumentWillSaveNotification"_zk; }
ZKString* getWillRevertName() { return "ZKDocumentWillRevertNotification"_zk; }

// Asks the current event instead of taking an argument, so endEditing() can tell a cancellation
// whichever way it was reached. Escape counts anywhere in the key sequence.
bool wasEscapePressed() {
    ZKEvent* event = ZKEvent::getCurrentEvent();
    return event && event->getType() == ZKEvent::KeyDown && event->getKeySequence() &&
           event->getKeySequence()->getUniCharsView().find(escapeKey) != escapeKey.npos;
}

} // namespace

// -- Beginning

void ZKTextField::beginEditingWithEvent(ZKEvent* event) {
    ZKRootView* rootView = getRootView();
    if (!rootView || _fieldEditor)
        return;
    const ZKRef<ZKTextField> self = this;
    // The root view lends out its field editor, so a field that still has it must give it back
    // first.
    const ZKRef<ZKTextView> editor = rootView->getFieldEditor();
    if (editor->isEmbedded())
        editor->endEditing(); // in another field
    // Ending the other field runs its delegate and action. These may leave the editor embedded or
    // take this field out of its root view, so both are tested again.
    if (editor->isEmbedded() || !getRootView())
        return;
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // Observed only during editing: endEditing() removes both observers, and handleNotification()
    // answers them.
    center->addObserver(this, getWillSaveName());
    center->addObserver(this, getWillRevertName());

    // The field's own alignment wins. The default value stands for whatever the appearance
    // prescribes for this type of control.
    const int32_t ownAlignment = getTextAlignment();
    const int32_t alignment = ownAlignment == ZKAppearance::defaultAlignment
                                  ? getAppearance()->getTitleAlignment(getControlType())
                                  : ownAlignment;
    ZKFont* font = getDrawingFont();
    editor->setFont(font);
    editor->setForegroundColor(getEditingColor());
    editor->setDrawsBackground(false);
    // The editor gets only the low four bits, while getEditingRect() below needs the whole value
    // to find the vertical place.
    editor->setTextAlignment(alignment & 0xF);
    editor->setHorizontalMargin(0);
    editor->setVerticalMargin(0);
    editor->setEditable(_isEditable);
    editor->setString(getTitle());
    editor->setDelegate(this);
    // Cleared after the title has been put in, so that only changes reported later through
    // textDidChange() count as typing.
    _hasBeenTypedIn = false;

    const ZKRef<ZKClipView> clipView = ZKNew<ZKClipView>();
    clipView->setDrawsBackground(false);
    clipView->setEnclosingFrame(getEditingRect(getBounds(), font, alignment));
    clipView->setDocumentView(editor);
    addSubview(clipView);
    // From here on the field counts as being edited, which blocks a second start and lets
    // endEditing() do its work.
    _fieldEditor = editor;
    editor->sizeToFit();
    editor->setResignsFirstResponderASAP(true);
    editor->setAutoCompleter(getAutoCompleter());
    editor->beginEditing(event);
    // _fieldEditor is tested again because beginEditing() can call back into this field and end
    // the editing before it returns.
    if (_fieldEditor && !_fieldEditor->isFirstResponder())
        endEditing(false); // another view keeps the keyboard
    setNeedsDisplay();
}

// One line of text high plus 2, placed vertically by the font according to the alignment. With a
// border the text keeps within the content's width, without one it uses the full width of the
// bounds.
ZKRect ZKTextField::getEditingRect(ZKRect bounds, ZKFont* font, int32_t alignment) {
    const ZKRect content = getAppearance()->getContentRect(getControlType(), bounds);
    const float height = font->getLineHeight() + 2;
    const float y = font->getTopInRect(content, alignment);
    return _isBordered ? ZKRect{content.x, y, content.width, height} : ZKRect{bounds.x, y, bounds.width, height};
}

// -- Ending

void ZKTextField::finishEditing() {
    if (_fieldEditor)
        _fieldEditor->setAutoCompleter(nullptr);
    endEditing(false);
}

// The asking counterpart of finishEditing(): if the text is refused, the editor stays open and the
// field is marked.
void ZKTextField::finishTyping() {
    if (checkTypedText())
        endEditing(false);
}

// Marks the field on refusal and clears the mark otherwise. Without an editor there is nothing to
// refuse. errorInfo is filled by the formatter or the delegate, and handed on only with a refusal.
bool ZKTextField::checkTypedText() {
    ZKDictionary* errorInfo = nullptr;
    const bool canEnd = !_fieldEditor || textShouldEndEditing(_fieldEditor, &errorInfo);
    setMarked(!canEnd, canEnd ? nullptr : errorInfo);
    return canEnd;
}

void ZKTextField::endEditing(bool sendsAction) {
    // Taking the editor out, or a delegate called on the way, may lead back here. The flag makes
    // such a nested call return at once.
    if (_isEndingEditing || !_fieldEditor)
        return;
    const ZKRef<ZKTextField> self = this;
    _isEndingEditing = true;
    const ZKScopeExit end([this] { _isEndingEditing = false; });
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this, getWillSaveName());
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this, getWillRevertName());
    sendsAction = sendsAction || getResignsFirstResponderASAP();
    const bool isCancelled = wasEscapePressed();
    // Has to be read before removeFieldEditor(): the same call gives the typed text now and the
    // former title afterwards, and the two are compared below.
    const ZKRef<ZKString> typed = getTitle();
    removeFieldEditor();
    if (isCancelled) {
        validate(); // the text that was there before
        if (ZKTextViewDelegate* delegate = getTextViewDelegate())
            delegate->textDidCancelEditing();
    }
    // A text that was only looked at is not read anew. A value that was typed counts also where it looks as before:
    // what is shown as 120.0 may have been 120.04.
    const bool isTyped = _formatter ? _hasBeenTypedIn : !ZKObjectsAreEqual(typed, getTitle());
    // A cancelled text is never validated. It leaves text null, so the former title stays, though
    // an action that was asked for is still sent.
    const bool isAccepted = !isCancelled && isAcceptable(typed);
    // Null means that nothing is taken over. Typed text goes through the formatter, while text
    // that was only looked at is passed on as it stands.
    ZKString* text = !isAccepted ? nullptr : isTyped ? getFormattedText(typed) : typed.get();
    if (isAccepted && !text)
        validate(); // nothing could be read: what was there before stays
    // With a formatter, typing alone is enough to send the action. If 120.0 is shown and 120.0 is
    // typed again, takeOver() finds equal titles and would otherwise stay silent.
    if (text)
        takeOver(text, sendsAction || (isTyped && _formatter));
    else if (sendsAction)
        sendAction();
    ZKEndCommand(); // the click that ended the typing begins another action
    setNeedsDisplay();
}

void ZKTextField::removeFieldEditor() {
    // The member is emptied first, so that calls arriving while the views are taken apart find no
    // editing under way. The local reference keeps the editor alive until the end.
    const ZKRef<ZKTextView> editor = std::exchange(_fieldEditor, nullptr);
    editor->setDelegate(nullptr);
    editor->setAutoCompleter(nullptr);
    // Held here because the superview may have the last reference, and the clip view is still
    // needed to let go of the editor, which the next field will embed elsewhere.
    const ZKRef<ZKClipView> clipView = editor->getEnclosingClipView();
    clipView->removeFromSuperview();
    clipView->setDocumentView(nullptr);
    setNeedsDisplay();
}

bool ZKTextField::isRelative(ZKString* text) { return _isRelativeEditingEnabled && text->hasSuffix("%"_zk); }

bool ZKTextField::isAcceptable(ZKString* text) {
    if (_isAccpectingInvalidValuesWhenFinishingEditing)
        return true;
    if (!isRelative(text))
        return validateText(text);
    ZKLog("isAccpectingInvalidValuesWhenFinishingEditing() == NO and isRelativeEditingEnabled() == YES is not "
          "implemented");
    return true;
}

// "50%" stands for half of the value that was there.
ZKString* ZKTextField::getFormattedText(ZKString* text) {
    if (!_formatter)
        return text;
    if (!isRelative(text))
        return _formatter->getNormalizedString(text);
    // The editor is already gone, so getTitle() is the former value: with 80 there before, "50%"
    // gives 80 * (50 / 100) = 40.
    return _formatter->getStringForFloatValue(_formatter->getFloatValueForString(getTitle()) *
                                              (text->getFloatValue() / 100));
}

// A changed text always sends the action. An unchanged one sends it only if sendsAction is set,
// and the title is then not set again.
void ZKTextField::takeOver(ZKString* text, bool sendsAction) {
    willTakeOverText(text);
    setMarked(false, nullptr);
    if (text && getTitle() && text->isEqual(getTitle())) {
        if (sendsAction)
            sendAction();
        return;
    }
    // The immutable form keeps the title from changing along with a string that is still being
    // altered.
    Inherited::setTitle(text ? text->getImmutableString() : nullptr);
    sendAction();
}

// A document that is saved takes what is still being typed with it, and the typing goes on.
void ZKTextField::handleNotification(ZKNotification* notification) {
    ZKString* name = notification->getName();
    const bool isOfDocument = name->isEqual(getWillSaveName()) || name->isEqual(getWillRevertName());
    const bool isOfWindow = name->isEqual("ZKWindowDidResignKeyNotification"_zk);
    if (!isOfDocument && !isOfWindow)
        return Inherited::handleNotification(notification);
    if (!_fieldEditor)
        return;
    const ZKRef<ZKTextField> self = this; // who takes the text may let the field go
    finishEditing();
    // Editing resumes only after a notification of the document, not when the window has lost the
    // keyboard. The action sent meanwhile may have removed the field, hence the look at the
    // superview.
    if (isOfDocument && getSuperview())
        beginEditing();
}

// -- As the field editor's delegate

ZKString* ZKTextField::textShouldChange(ZKTextView* view, int32_t location, int32_t length, ZKString* string) {
    ZKTextViewDelegate* delegate = getTextViewDelegate();
    return delegate ? delegate->textShouldChange(view, location, length, string) : string;
}

// What the program has put there, such as "<multiple selection>", need not be valid.
bool ZKTextField::textShouldEndEditing(ZKTextView* view, ZKDictionary** errorInfo) {
    // Compares the value being edited with the stored title. Equal texts skip the formatter, but
    // the delegate is asked in either case. After a refusal by the formatter it is not asked at
    // all.
    const bool isTyped = !ZKObjectsAreEqual(getStringValue(), Inherited::getTitle());
    if (isTyped && _formatter && !_formatter->isValidString(getStringValue(), errorInfo))
        return false;
    ZKTextViewDelegate* delegate = getTextViewDelegate();
    return !delegate || delegate->textShouldEndEditing(view, errorInfo);
}

void ZKTextField::textDidChange(ZKTextView* view) {
    // The delegate, the observers and the target of the action are all called below, and one of
    // them may let the field go.
    const ZKRef<ZKTextField> self = this;
    _hasBeenTypedIn = true;
    if (ZKTextViewDelegate* delegate = getTextViewDelegate())
        delegate->textDidChange(view);
    if (_isValidatingWhileTyping && _formatter)
        validate();
    const ZKRef<ZKDictionary> userInfo = ZKNew<ZKDictionary>();
    userInfo->setObjectForKey(view, "fieldEditor"_zk);
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKTextFieldFieldEditorDidReplaceStringNotification"_zk,
                                                               this, userInfo);
    if (_isSendingActionsWhileTyping)
        sendAction();
}

void ZKTextField::textDidBeginEditing(ZKTextView* view) {
    if (ZKTextViewDelegate* delegate = getTextViewDelegate())
        delegate->textDidBeginEditing(view);
}

// -- Pointer

void ZKTextField::handleEvent(ZKEvent* event) {
    if (event->getType() != ZKEvent::MouseDown || event->getMouseButton() != ZKEvent::LeftButton)
        return Inherited::handleEvent(event);
    if (!getIsEnabled())
        return;
    const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
    // Only a single click can start a drag. A second click in the content goes on to editing, and
    // a disabled field has swallowed the click before this point.
    if (_isEditable && _dragAndEditEnabled && event->getClickCount() == 1) {
        dragValue(point);
    } else if (ZKPointInRect(point, getAppearance()->getContentRect(getControlType(), getBounds()))) {
        editAfterClick();
    } else {
        Inherited::handleEvent(event);
    }
}

void ZKTextField::editAfterClick() {
    // Editing starts only if the field obtains the keyboard, and a click into a field already
    // being edited does not start it again.
    if (getRootView() && !_fieldEditor && requestFirstResponder())
        beginEditingWithEvent(nullptr);
}

bool ZKTextField::isDraggingValue() { return _isDraggingValue && getRootView() && getRootView()->canFollowPointer(); }

// Each step begins with the text that was there at first, so that the way back leads to it. Who only clicks wants to
// type, and his keys would else go to the song.
void ZKTextField::dragValue(ZKPoint start) {
    const ZKRef<ZKString> startText = getTitle();
    _isDraggingValue = true;
    const ZKScopeExit end([this] { _isDraggingValue = false; });
    bool isDragged = false;
    bool isLetGo = false; // not so where the window goes out of sight
    // Ends on release, when no further event comes, or when an action sent from the loop has taken
    // the field out of its root view.
    while (const ZKRef<ZKEvent> event = getRootView() ? waitForNextEvent() : nullptr) {
        isLetGo = event->getType() == ZKEvent::MouseUp;
        if (isLetGo || !getRootView())
            break;
        // Upwards is positive: pressed at y = 50 and moved to y = 40, the distance is 10.
        const int32_t distance = ZKTruncate(start.y - convertPointFromScreen(event->getMouseLocation()).y);
        // The threshold applies only until the drag has begun. After that small distances count
        // too, so the pointer can return to 0 and restore the first text.
        if (event->getType() != ZKEvent::MouseMoved || (std::abs(distance) < shortestDrag && !isDragged))
            continue;
        isDragged = true;
        setTitleByDragging(startText, distance);
        setNeedsDisplay();
        if (getIsContinuous())
            sendAction();
    }
    // Lowered before the last action and not just at the end of the scope, so that whoever
    // receives it no longer finds a drag in progress.
    _isDraggingValue = false;
    // On release a dragged value is sent once more, even if the field is continuous. If the drag
    // breaks off, only a field that is not continuous sends, as it has reported nothing so far.
    const bool isSent = getIsContinuous() && !isLetGo; // and the song may have been reverted since
    if (isDragged && !isSent)
        sendAction();
    else if (isLetGo)
        editAfterClick();
}

// Shared by the drag and by ZKTextFieldArrows. The flag is lowered for the duration of the call,
// so that setTitle() does not see a drag, and then gets its former value back. If the formatter
// returns null, the title stays.
void ZKTextField::setTitleByDragging(ZKString* start, int32_t distance) {
    const ZKScopedValue dragging(_isDraggingValue, false);
    if (ZKString* text = getValueFormatter()->getSteppedString(start, distance))
        setTitle(text);
}
