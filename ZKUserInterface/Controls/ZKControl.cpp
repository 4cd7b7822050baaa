/*
 * Keeps the value, title and state of a control, asks for a redraw when they change, and reports
 * to a responder. A click or the space key ends in sendActionWithPhase(), which wraps the control,
 * the event and the phase in an action and hands it to the target's performAction(). While an
 * autoenabling control is in a root view, a run loop observer keeps asking the target whether the
 * action is valid and sets the enabled state from the answer. Sizes for drawing and for the badge
 * of a mark come from the appearance, by control type.
 */
#include "ZKUserInterface/Controls/ZKControl.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Text/ZKTextCropping.h"
#include "ZKUserInterface/Views/ZKRootView.h"

ZK_DESCRIBE(ZKControl)
    .field<&ZKControl::_tag>("_tag")
    .field<&ZKControl::_actionName>("_actionName")
    .field<&ZKControl::_intValue>("_intValue")
    .field<&ZKControl::_minValue>("_minValue")
    .field<&ZKControl::_maxValue>("_maxValue")
    .field<&ZKControl::_title>("_title")
    .field<&ZKControl::_textAlignment>("_textAlignment")
    .field<&ZKControl::_textCropping>("_textCropping")
    .toOne<&ZKControl::_responder>("_responder", "ZKResponder")
    .notOwned()
    .field<&ZKControl::_isEnabled>("_isEnabled")
    .field<&ZKControl::_isContinuous>("_isContinuous")
    .field<&ZKControl::_toggleValueOnSendingAction>("_toggleValueOnSendingAction")
    .field<&ZKControl::_isSmall>("_isSmall")
    .field<&ZKControl::_localizesTitle>("_localizesTitle")
    .field<&ZKControl::_localizationHint>("_localizationHint")
    .field<&ZKControl::_floatValue>("_floatValue")
    .toOne<&ZKControl::_font>("_font", "ZKFont")
    .field<&ZKControl::_isAutoenabling>("_isAutoenabling")
    .field<&ZKControl::_controlType>("_controlType")
    .toOne<&ZKControl::_defaultObjectValue>("_defaultObjectValue", "ZKObject")
    .toOne<&ZKControl::_toolTipFormatter>("_toolTipFormatter", "ZKFormatter")
    .method<&ZKControl::getTag>("getTag")
    .method<&ZKControl::setTag>("setTag")
    .method<&ZKControl::_editTag>("_editTag")
    .method<&ZKControl::setIsAutoenabling>("setIsAutoenabling")
    .method<&ZKControl::setToolTipFormatter>("setToolTipFormatter")
    .method<&ZKControl::getFrame>("getFrame")
    .method<&ZKControl::setFrame>("setFrame");

void ZKControl::releaseObjects() {
    // The observer calls back into this control, so it is unregistered before the inherited part
    // lets go of its objects.
    observeAutoenabling(false);
    Inherited::releaseObjects();
}

// -- Value

void ZKControl::setIntValue(int32_t value) {
    if (value == _intValue)
        return;
    _intValue = value;
    // The float follows at once, so both getters agree after a change. Neither this nor
    // setFloatValue() holds the value between minimum and maximum.
    _floatValue = static_cast<float>(value);
    setNeedsDisplay();
}

void ZKControl::setFloatValue(float value) {
    // The floats are compared, not the whole numbers: going from 2.25 to 2.75 is a change that
    // needs a redraw, though the whole number stays 2.
    if (value == _floatValue)
        return;
    _intValue = ZKTruncate(value);
    _floatValue = value;
    setNeedsDisplay();
}

void ZKControl::setMinValue(int32_t value) {
    _minValue = value;
    setNeedsDisplay();
}

void ZKControl::setMaxValue(int32_t value) {
    _maxValue = value;
    setNeedsDisplay();
}

void ZKControl::setTitle(ZKString* title) {
    // The first test also covers two nulls; the second spares a redraw for another string with the
    // same text.
    if (title == _title || (title && _title && title->isEqual(_title)))
        return;
    _title = title;
    setNeedsDisplay();
}

void ZKControl::setObjectValue(ZKObject* object) {
    // Strings go through the virtual setStringValue(), so a subclass can give them its own
    // meaning, as a combo box does when it looks for its items. Null becomes the empty string, not
    // the number 0.
    if (!object)
        setStringValue(""_zk);
    else if (object->isMemberOfClassWithName("ZKNumber"_zk))
        setIntValue(static_cast<ZKNumber*>(object)->getIntValue());
    else if (object->isMemberOfClassWithName("ZKString"_zk))
        setStringValue(static_cast<ZKString*>(object));
    else if (object->isMemberOfClassWithName("ZKValue"_zk))
        setStringValue(static_cast<ZKValue*>(object)->getStringValue());
    else
        setStringValue(object->getObjectDescription());
}

ZKObject* ZKControl::getObjectValue() {
    // A title hides the number: with the title "Volume" and the value 5 the result is "Volume". An
    // empty title still counts as one; the number is returned only when the title is null.
    if (ZKString* string = getStringValue())
        return string;
    return ZKNumber::createWithInt(getIntValue());
}

// -- Action

ZKResponder* ZKControl::getTargetResponder() {
    ZKResponder* responder = getResponder();
    return responder ? responder : this;
}

void ZKControl::sendActionWithPhase(ZKActionPhase phase) {
    if (!getActionName())
        return;
    const ZKRef<ZKControl> self = this; // the action may remove it
    // The target is held as well, since the action may change the responder and drop the last
    // reference to it.
    const ZKRef<ZKResponder> target = getTargetResponder();
    const ZKRef<ZKAction> action = ZKNew<ZKAction>();
    action->setControl(this);
    action->setEvent(ZKEvent::getCurrentEvent());
    action->setPhase(phase);
    target->performAction(action);
}

void ZKControl::_editTag(int32_t tag) {
    // The edit is recorded while the old tag is still in place.
    recordValueEdit(ZKNumber::createWithInt(tag), "tag"_zk);
    setTag(tag);
}

void ZKControl::performAction(ZKAction* action) {
    if (action->getName() && action->getName()->isEqual("ZKPerformClickAction"_zk))
        sendAction();
    else
        Inherited::performAction(action);
}

void ZKControl::handleEvent(ZKEvent* event) {
    const bool isSpace =
        event->getType() == ZKEvent::KeyDown && event->getKeySequence() && event->getKeySequence()->isEqual(" "_zk);
    // The space key works as a click only where the control may have the keyboard, which a
    // disabled one may not. Otherwise the key is passed on.
    if (isSpace && canBecomeKeyView())
        sendAction();
    else
        Inherited::handleEvent(event);
}

// -- State

void ZKControl::setIsEnabled(bool isEnabled) {
    // Compares the stored flag, not getIsEnabled(), which a subclass may override to take other
    // things into account.
    if (isEnabled == _isEnabled)
        return;
    _isEnabled = isEnabled;
    setNeedsDisplay();
}

void ZKControl::setIsPressed(bool isPressed) {
    if (isPressed == _isPressed)
        return;
    _isPressed = isPressed;
    setNeedsDisplay();
}

void ZKControl::setMarked(bool isMarked, ZKDictionary* info) {
    // Marking a marked control again changes nothing, its information included; to replace that,
    // take the mark off first.
    if (isMarked == _isMarked)
        return;
    // The drawn area is larger with a mark than without, so a redraw is asked for on both sides of
    // the change.
    setNeedsDisplay(); // with the mark that it had
    _isMarked = isMarked;
    _markInfo = isMarked ? info : nullptr;
    setNeedsDisplay();
}

void ZKControl::setIsAutoenabling(bool isAutoenabling) {
    if (isAutoenabling == _isAutoenabling)
        return;
    _isAutoenabling = isAutoenabling;
    // Outside a root view nothing is observed yet; viewDidMoveToRootView() starts it later from
    // the stored flag.
    observeAutoenabling(isAutoenabling && getRootView());
}

void ZKControl::observeAutoenabling(bool observes) {
    // The observer's presence is the state, so callers may ask for the same thing twice without
    // registering a second one.
    if (observes == (_autoenablingObserver != nullptr))
        return;
    // The field is emptied first, and the reference that std::exchange returns keeps the observer
    // alive until unregister() is done.
    if (!observes)
        return std::exchange(_autoenablingObserver, nullptr)->unregister();
    _autoenablingObserver = ZKNew<ZKRunLoopObserver>();
    // The delegate is set before registering, so that the first call already finds it.
    _autoenablingObserver->setDelegate(this);
    _autoenablingObserver->registerObserver();
}

void ZKControl::updateAutoenabling() {
    ZKString* name = getActionName();
    // Without an action name the control is disabled. This runs each time the observer fires, but
    // setIsEnabled() asks for a redraw only when the answer has changed.
    setIsEnabled(name && getTargetResponder()->validateAction(name));
}

void ZKControl::viewDidMoveToRootView() {
    Inherited::viewDidMoveToRootView();
    observeAutoenabling(_isAutoenabling);
}

void ZKControl::viewWillLeaveRootView() {
    observeAutoenabling(false);
    Inherited::viewWillLeaveRootView();
}

void ZKControl::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    // Covers a control that is already in a root view when it wakes; if it is being observed by
    // then, the call does nothing.
    if (getRootView())
        observeAutoenabling(_isAutoenabling);
}

void ZKControl::breakResponderChain() {
    observeAutoenabling(false);
    // The responder is held by a counted reference, so a responder that owns this control would
    // form a cycle with it. Letting go here breaks it.
    setResponder(nullptr);
    Inherited::breakResponderChain();
}

// -- Text

void ZKControl::setTextAlignment(int32_t alignment) {
    _textAlignment = alignment;
    setNeedsDisplay();
}

void ZKControl::setTextCropping(int32_t cropping) {
    _textCropping = cropping;
    setNeedsDisplay();
}

void ZKControl::setFont(ZKFont* font) {
    _font = font;
    setNeedsDisplay();
}

ZKFont* ZKControl::getDrawingFont() {
    ZKFont* font = getFont();
    return font ? font : getAppearance()->getSystemFont();
}

ZKString* ZKControl::getCroppedTitle(int32_t kind) {
    // Without cropping no context is needed. With it, this has to be called while drawing, as the
    // text is measured in the current context.
    if (_textCropping == NoCropping)
        return getTitle();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRect content = getAppearance()->getContentRect(kind, getBounds());
    // getCroppedString() measures with the context's font and asserts that there is one. The font
    // stays set in the context afterwards.
    context->setFont(getDrawingFont());
    return getCroppedString(getTitle(), context, {content.width, content.height});
}

ZKString* ZKControl::getCroppedString(ZKString* string, ZKGraphicsContext* context, ZKSize available) {
    ZKAssert(context);
    if (!string || string->getLength() == 0)
        return string;
    ZKAssert(context->getFont());
    // Any other cropping value returns the text whole. Only the width counts; the available height
    // is not used.
    const bool isCropped = _textCropping >= CropsStart && _textCropping <= CropsEnd;
    return isCropped ? ZKCropText(string, context->getFont(), available.width, _textCropping) : string;
}

void ZKControl::applyToSubviews(ZKLocale* locale, ZKString* table) {
    // The present title is the key for the lookup, and it stays if no translation comes back.
    if (_title && _localizesTitle && locale)
        if (ZKString* title = locale->getLocalizedString(_title, getLocalizationTable(table)))
            setTitle(title);
    Inherited::applyToSubviews(locale, table);
}

// -- Tool tips

namespace {

// One switch for all controls. It stops only showValueToolTip(); getToolTip() does not ask it.
bool areValueToolTipsEnabled = true;

} // namespace

void ZKControl::setValueToolTipsEnabled(bool isEnabled) { areValueToolTipsEnabled = isEnabled; }

void ZKControl::showValueToolTip() {
    if (ZKFormatter* formatter = areValueToolTipsEnabled ? getToolTipFormatter() : nullptr)
        showToolTip(formatter->getStringForFloatValue(getFloatValue()), AtPointer, getBounds());
}

ZKString* ZKControl::getToolTip() {
    // A tool tip set for the view comes before the formatted value, which is offered only while
    // the control is enabled.
    if (ZKString* toolTip = Inherited::getToolTip())
        return toolTip;
    return _toolTipFormatter && getIsEnabled() ? _toolTipFormatter->getStringForFloatValue(getFloatValue()) : nullptr;
}

ZKString* ZKControl::getToolTipAtPoint(ZKPoint point) {
    auto* description = _markInfo ? _markInfo->getObjectForKey<ZKString>("description"_zk) : nullptr;
    // The description of a mark shows only over its badge; elsewhere the usual tool tip applies.
    if (description && ZKPointInRect(point, getAppearance()->getAlertBadgeRect(getControlType(), getBounds())))
        return description;
    return Inherited::getToolTipAtPoint(point);
}

ZKRect ZKControl::getToolTipRectAtPoint(ZKPoint point) {
    return _markInfo && _markInfo->containsKey("description"_zk) ? getBounds()
                                                                 : Inherited::getToolTipRectAtPoint(point);
}

// -- As a view

// A mark sticks out of the control.
ZKRect ZKControl::getDrawingRect(ZKRect rect) {
    // Takes the rectangle as a parameter so that it serves both the frame and the bounds, each in
    // its own coordinates.
    const ZKRect drawn = getAppearance()->getDrawingRect(getControlType(), rect);
    return _isMarked ? ZKUnionRect(drawn, getAppearance()->getAlertBadgeRect(getControlType(), rect)) : drawn;
}

ZKRect ZKControl::getDrawingFrame() {
    const ZKRect frame = getFrame();
    const ZKRect drawn = getDrawingRect(frame);
    // The extra area for the focus is added to the frame only; getDrawingBounds() leaves it out.
    return isFocused() ? ZKUnionRect(drawn, getAppearance()->getRedrawRect(getControlType(), frame)) : drawn;
}

ZKRect ZKControl::getDrawingBounds() { return getDrawingRect(getBounds()); }

// -- Every object's

ZKString* ZKControl::getObjectDescription() {
    ZKString* classname = getClassDescription()->getClassname();
    // The title is preferred, then a value other than 0: "ZKControl (OK)", or "ZKControl (5)"
    // without a title.
    if (getTitle())
        return ZKString::createWithFormat("%s (%s)", classname, getTitle());
    if (_intValue != 0)
        return ZKString::createWithFormat("%s (%i)", classname, _intValue);
    return Inherited::getObjectDescription();
}

void ZKControl::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    // Order is all that identifies these values, so one added or moved here must be added or moved
    // in initWithCoder() too. Fields not written, such as the font, the cropping and the
    // formatter, are not restored from the archive.
    coder->encodeInt(_tag);
    coder->encodeObject(_actionName);
    coder->encodeInt(_intValue);
    coder->encodeInt(_minValue);
    coder->encodeInt(_maxValue);
    coder->encodeObject(_title);
    coder->encodeObject(_responder);
    coder->encodeBool(_isEnabled);
    coder->encodeBool(_isContinuous);
    coder->encodeFloat(_floatValue);
    coder->encodeInt(_textAlignment);
    coder->encodeBool(_isSmall);
}

void ZKControl::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _tag = coder->decodeInt();
    _actionName = coder->decodeObjectOfKind<ZKString>();
    // The fields are filled directly, so no overridden setter runs on a half-read object. The
    // float has its own entry further down, which keeps a value such as 2.5 from coming back as 2.
    _intValue = coder->decodeInt();
    _minValue = coder->decodeInt();
    _maxValue = coder->decodeInt();
    _title = coder->decodeObjectOfKind<ZKString>();
    _responder = coder->decodeObjectOfKind<ZKResponder>();
    _isEnabled = coder->decodeBool();
    _isContinuous = coder->decodeBool();
    _floatValue = coder->decodeFloat();
    _textAlignment = coder->decodeInt();
    _isSmall = coder->decodeBool();
}
