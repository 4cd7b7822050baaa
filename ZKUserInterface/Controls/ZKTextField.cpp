/*
 * The text of a field lives in one of two places: in the control's title, or in the borrowed field
 * editor while the user types. Reading and setting go through getTitle and setTitle, which choose
 * between them, and numbers and objects pass through a formatter on the way. A new title is
 * validated, and refused text marks the field. Moving to another field first checks what was
 * typed, and leaving the root view ends the editing while that view can still be reached.
 */
#include "ZKUserInterface/Controls/ZKTextField.h"

#include "ZKFoundation/Runtime/ZKClassActions.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKTextFieldArrows.h"
#include "ZKUserInterface/Controls/ZKTextFieldOrder.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Text/ZKTextAutoCompleter.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Views/ZKRootView.h"

ZK_DESCRIBE(ZKTextField)
    .toOne<&ZKTextField::_formatter>("_formatter", "ZKFormatter")
    .toOne<&ZKTextField::_foregroundColor>("_foregroundColor", "ZKColor")
    .field<&ZKTextField::_dragAndEditEnabled>("_dragAndEditEnabled")
    .field<&ZKTextField::_isBordered>("_isBordered")
    .field<&ZKTextField::_isEditable>("_isEditable")
    .field<&ZKTextField::_isSendingActionsWhileTyping>("_isSendingActionsWhileTyping")
    .field<&ZKTextField::_isValidatingWhileTyping>("_isValidatingWhileTyping")
    .field<&ZKTextField::_isAccpectingInvalidValuesWhenFinishingEditing>(
        "_isAccpectingInvalidValuesWhenFinishingEditing")
    .field<&ZKTextField::_isRelativeEditingEnabled>("_isRelativeEditingEnabled")
    .toOne<&ZKTextField::_autoCompleter>("_autoCompleter", "ZKTextAutoCompleter")
    .toOne<&ZKTextField::_textViewDelegate>("_textViewDelegate", "ZKObject")
    .notOwned();
ZK_ACTIONS(ZKTextField, "ZKCut", "ZKCopy", "ZKPaste");

ZKTextField::ZKTextField() { setControlType(ZKAppearance::TextField); }

void ZKTextField::initObject() {
    Inherited::initObject();
    // Goes to the control's own method, so neither the validation nor the field editor takes part
    // while the field is being set up.
    Inherited::setTitle(""_zk);
}

void ZKTextField::releaseObjects() {
    // The arrows point back at their field. They are told before the references go, so that arrows
    // which live on do not keep a field that is gone.
    if (_arrows)
        _arrows->setTextField(nullptr);
    Inherited::releaseObjects();
}

void ZKTextField::breakResponderChain() {
    _textViewDelegate = nullptr;
    Inherited::breakResponderChain();
}

// -- Values

// Without a formatter of its own a field reads and writes plain numbers. The strings' own formatter would change how
// everybody reads them, from then on.
ZKFormatter* ZKTextField::getValueFormatter() {
    // One formatter serves all fields without their own, and it lives as long as the program.
    // Changing its settings would change all of them.
    static ZKNumberFormatter* const plainNumbers = ZKNew<ZKNumberFormatter>().detach();
    return _formatter ? _formatter.get() : plainNumbers;
}

// Numbers are kept as text and nowhere else. What the formatter leaves out is lost: 1.2345 shown
// as "1.2" is read back as 1.2. During editing these read what has been typed so far.
void ZKTextField::setIntValue(int32_t value) { setTitle(getValueFormatter()->getStringForIntValue(value)); }
int32_t ZKTextField::getIntValue() { return getValueFormatter()->getIntValueForString(getTitle()); }
void ZKTextField::setFloatValue(float value) { setTitle(getValueFormatter()->getStringForFloatValue(value)); }
float ZKTextField::getFloatValue() { return getValueFormatter()->getFloatValueForString(getTitle()); }

void ZKTextField::setTitle(ZKString* title) {
    // A value set from outside would pull the text from under the user's drag, so it is dropped
    // and not kept for later.
    if (isDraggingValue())
        return;
    // Who has put the caret somewhere goes on there where nothing has changed.
    if (_fieldEditor && !(title && title->isEqual(_fieldEditor->getString()))) {
        // Other text replaces what was typed, and is selected whole so that the next key
        // overwrites it.
        _fieldEditor->setString(title);
        _fieldEditor->setSelectedRange(0, _fieldEditor->getString()->getLength());
    }
    Inherited::setTitle(title);
    // Runs for unchanged text too, since the formatter may have been replaced since the last
    // check.
    validate();
}

// A copy, because the field editor's string goes on changing as the user types.
ZKString* ZKTextField::getTitle() { return _fieldEditor ? _fieldEditor->getStringCopy() : Inherited::getTitle(); }

// Null for a value that a field cannot show.
ZKString* ZKTextField::getTextForObjectValue(ZKObject* object) {
    if (!object)
        return ""_zk;
    // A formatter has the last word for every object but null, and it may return null itself.
    if (_formatter)
        return _formatter->getStringForObjectValue(object);
    if (object->isMemberOfClassWithName("ZKNumber"_zk))
        return getValueFormatter()->getStringForFloatValue(static_cast<ZKNumber*>(object)->getFloatValue());
    return object->isMemberOfClassWithName("ZKString"_zk) ? static_cast<ZKString*>(object) : nullptr;
}

void ZKTextField::setObjectValue(ZKObject* object) {
    ZKString* text = getTextForObjectValue(object);
    // With a formatter its answer is taken over even when it is null. Without one, a null text
    // means an object that cannot be shown, and the field keeps what it has. The object is not
    // null in that case, as null gives an empty text.
    if (text || _formatter)
        setStringValue(text);
    else
        ZKLog("TextField: Cannot set value '%s'", object->getObjectDescription());
}

bool ZKTextField::showsObjectValue(ZKObject* object) {
    // Compares texts, not values, so a field that shows "1.2" answers yes for 1.2345. An object
    // without a text is not shown by any field.
    ZKString* text = getTextForObjectValue(object);
    ZKString* title = getTitle();
    return text && title && text->isEqual(title);
}

ZKObject* ZKTextField::getObjectValue() {
    ZKString* string = getStringValue();
    // A formatter is asked about empty text too. Without one the value is a string, or null when
    // empty, so a field that was given the number 5 returns a string and not a number.
    if (_formatter)
        return _formatter->getObjectValueForString(string);
    return string && string->getLength() > 0 ? string->getImmutableString() : nullptr;
}

// -- Settings

void ZKTextField::setEditable(bool isEditable) {
    _isEditable = isEditable;
    if (_fieldEditor)
        _fieldEditor->setEditable(isEditable);
}

void ZKTextField::setBordered(bool isBordered) {
    _isBordered = isBordered;
    setNeedsDisplay();
}

void ZKTextField::setForegroundColor(ZKColor* color) {
    _foregroundColor = color;
    // An editor already at work has its own color, so it is told at once. Null goes to it as the
    // appearance's text color.
    if (_fieldEditor)
        _fieldEditor->setForegroundColor(getEditingColor());
    setNeedsDisplay();
}

ZKColor* ZKTextField::getEditingColor() {
    return _foregroundColor ? _foregroundColor.get()
                            : getAppearance()->getTextColor(ZKAppearance::TextField, true, false);
}

void ZKTextField::setAutoCompleter(ZKTextAutoCompleter* completer) { _autoCompleter = completer; }

void ZKTextField::setTextViewDelegate(ZKTextViewDelegate* delegate) {
    // The reference holds a ZKObject, so a delegate that is not one becomes null here and gets no
    // calls. The getter casts back to the delegate's interface.
    _textViewDelegate = dynamic_cast<ZKObject*>(delegate);
}

ZKTextViewDelegate* ZKTextField::getTextViewDelegate() {
    return dynamic_cast<ZKTextViewDelegate*>(_textViewDelegate.get());
}

void ZKTextField::setArrows(ZKTextFieldArrows* arrows) {
    // The old arrows let go before the new ones are told. The other way round, setting the same
    // arrows again would leave them without a field.
    if (_arrows)
        _arrows->setTextField(nullptr);
    _arrows = arrows;
    if (arrows)
        arrows->setTextField(this);
}

// The field takes the place that they had beside it.
void ZKTextField::removeArrows() {
    // Keeps the arrows alive while they leave their superview and the field drops its own
    // reference.
    const ZKRef<ZKTextFieldArrows> arrows = _arrows;
    if (!arrows)
        return;
    arrows->detachFromSuperview();
    setArrows(nullptr);
    const ZKRect frame = getFrame();
    // Without arrows the method has returned above, so a second call does not widen the field
    // again.
    setFrameSize({frame.width + ZKTextFieldArrows::width, frame.height});
}

void ZKTextField::validate() { validateText(getStringValue()); }

bool ZKTextField::validateText(ZKString* text) {
    ZKDictionary* errorInfo = nullptr;
    // No formatter means that any text is valid. A valid text also takes an earlier mark away, and
    // the error details are passed on for refused text only.
    const bool isValid = !_formatter || _formatter->isValidString(text, &errorInfo);
    setMarked(!isValid, isValid ? nullptr : errorInfo);
    return isValid;
}

// -- As a view

void ZKTextField::drawRect(ZKRect) {
    ZKAppearance* appearance = getAppearance();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    constexpr int32_t bezel = 8;
    if (_isBordered)
        appearance->drawControl(context, getControlType(), getBounds(), bezel, ZKAppearance::Off,
                                getIsEnabled() && _isEditable, false, isFocused());
    // While the user types, the field editor shows the text. Drawing the title as well would put a
    // second text beneath it.
    if (!_fieldEditor) {
        // The title color is a setting of the appearance, which others may draw with next, so it
        // is put back however this block is left.
        const ZKScopeExit restore([appearance] { appearance->setTitleColor(nullptr); });
        if (_foregroundColor)
            appearance->setTitleColor(_foregroundColor);
        ZKString* text = getStringValue();
        if (getTextCropping() != NoCropping) {
            const ZKRect content = appearance->getContentRect(getControlType(), getBounds());
            // The cropping works with the context, so the font has to be set there first.
            context->setFont(getDrawingFont());
            text = getCroppedString(text, context, {content.width, content.height});
        }
        appearance->drawTitle(context, getControlType(), getBounds(), text, getFont(), getTextAlignment(),
                              getIsEnabled(), false, 0);
    }
    if (isMarked())
        appearance->drawAlertBadge(context, getControlType(), getBounds());
}

void ZKTextField::makeKeyView() {
    Inherited::makeKeyView();
    // The field editor is borrowed from the root view, so without one there is nothing to edit
    // with.
    if (getRootView())
        beginEditing();
    display();
}

namespace {

/// Most windows have no chain. Where nobody follows, the typing ends.
void moveOn(ZKTextField* field, ZKView* chained, int direction) {
    // A view from the chain comes first. Otherwise the next field in reading order is taken,
    // forward for 1 and backward for -1.
    const ZKRef<ZKView> next = chained ? chained : ZKFindFieldInReadingOrder(field, direction);
    if (next)
        next->makeKeyView();
    else
        field->endEditing(false);
}

} // namespace

// A field that lies over another view for a while lets that one choose.

void ZKTextField::selectNextKeyView() {
    // Moving on or ending the editing may drop the last reference to the field, which is still
    // used afterwards.
    const ZKRef<ZKTextField> self = this;
    // Refused text keeps the user in the field, where it is marked for correction.
    if (!checkTypedText())
        return;
    // A guest resigns as soon as possible and has no target of its own. Without a superview to
    // ask, it moves on like any other field.
    const bool isGuest = getResignsFirstResponderASAP() && !getNextKeyboardNavigationTarget();
    const ZKRef<ZKView> host = isGuest ? getSuperview() : nullptr;
    if (!host)
        return moveOn(this, getNextValidKeyView(), 1);
    // The host chooses while the guest is still in place, and the typing ends after that without
    // an action.
    host->selectNextKeyView();
    endEditing(false);
}

void ZKTextField::selectPreviousKeyView() {
    // The mirror of selectNextKeyView. A change to one usually belongs in both.
    const ZKRef<ZKTextField> self = this;
    if (!checkTypedText())
        return;
    const bool isGuest = getResignsFirstResponderASAP() && !getPreviousKeyboardNavigationTarget();
    const ZKRef<ZKView> host = isGuest ? getSuperview() : nullptr;
    if (!host)
        return moveOn(this, getPreviousValidKeyView(), -1);
    host->selectPreviousKeyView();
    endEditing(false);
}

void ZKTextField::viewWillLeaveRootView() {
    const ZKRef<ZKTextField> self = this;
    // Must come before the inherited call, while the root view that lent the editor is still
    // there. The typing ends without an action.
    if (_fieldEditor)
        endEditing(false);
    // The arrows stand beside the field and not in it, so they would stay behind. The field comes
    // back without them, and wider.
    removeArrows();
    Inherited::viewWillLeaveRootView();
}

// The text is the user's, and is never translated.
void ZKTextField::applyToSubviews(ZKLocale* locale, ZKString* table) { ZKView::applyToSubviews(locale, table); }

// -- Archives

void ZKTextField::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    // Readers use this number to tell which values follow. Another value at the end needs version
    // 3 here and a matching check in initWithCoder.
    coder->setVersionForClassname("ZKTextField"_zk, 2);
    coder->encodeObject(_formatter);
    // Written back to their old places, because the values are read by order. Leaving them out
    // would shift all that follow.
    coder->encodeObject(_unusedObjects[0]);
    coder->encodeObject(_unusedObjects[1]);
    coder->encodeObject(_arrows);
    coder->encodeBool(_dragAndEditEnabled);
    coder->encodeBool(_isBordered);
    coder->encodeBool(_isEditable);
}

void ZKTextField::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    const int32_t version = coder->getVersionForClassname("ZKTextField"_zk);
    _formatter = coder->decodeObjectOfKind<ZKFormatter>();
    _unusedObjects[0] = coder->decodeObject();
    _unusedObjects[1] = coder->decodeObject();
    // Goes through the setter so that the arrows learn their field. Null is fine here.
    setArrows(coder->decodeObjectOfKind<ZKTextFieldArrows>());
    _dragAndEditEnabled = coder->decodeBool();
    // Older archives end sooner. Version 0 has neither of the last two values, and version 1 lacks
    // the editable one. What is missing keeps its default, which is true for both. Reading on
    // regardless would take values that belong to the next object.
    if (version >= 1)
        _isBordered = coder->decodeBool();
    if (version >= 2)
        _isEditable = coder->decodeBool();
}
