#include "ZKUserInterface/Controls/ZKButton.h"

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKHeldRepeats.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKRootView.h"

ZK_DESCRIBE(ZKButton)
    .field<&ZKButton::_isBordered>("_isBordered")
    .field<&ZKButton::_isDefaultButton>("_isDefaultButton")
    .field<&ZKButton::_type>("_type")
    .field<&ZKButton::_borderStyle>("_borderStyle")
    .toOne<&ZKButton::_image>("_image", "ZKImage")
    .toOne<&ZKButton::_alternateImage>("_alternateImage", "ZKImage")
    .toOne<&ZKButton::_disabledImage>("_disabledImage", "ZKImage")
    .toOne<&ZKButton::_foregroundColor>("_foregroundColor", "ZKColor")
    .method<&ZKButton::setImageName>("setImageName")
    .method<&ZKButton::getImageName>("getImageName")
    .method<&ZKButton::setAlternateImageName>("setAlternateImageName")
    .method<&ZKButton::getAlternateImageName>("getAlternateImageName")
    .method<&ZKButton::setDisabledImageName>("setDisabledImageName")
    .method<&ZKButton::getDisabledImageName>("getDisabledImageName")
    .method<&ZKButton::_editButtonType>("_editButtonType")
    .method<&ZKButton::getButtonType>("getButtonType");

ZK_DESCRIBE(ZKSwitchButton);
ZK_DESCRIBE(ZKRadioButton);

namespace {

ZKString* getName(ZKImage* image) { return image ? image->getResourceName() : nullptr; }

ZKImage* findImage(ZKString* name) { return name && name->getLength() > 0 ? ZKImage::imageNamed(name) : nullptr; }

/// Steps on while a button is held that is to act continuously.
class HeldButton {
public:
    explicit HeldButton(ZKButton* button) : _button(button) {}

    ZKRef<ZKEvent> waitForNextEvent();
    /// Letting go is nothing more then.
    bool hasRepeated() const { return _hasRepeated; }

private:
    ZKButton* _button;
    bool _hasRepeated = false;
};

ZKRef<ZKEvent> HeldButton::waitForNextEvent() {
    while (const ZKRef<ZKRootView> rootView = _button->getRootView()) {
        const bool repeats =
            _button->getIsContinuous() && _button->getButtonType() == ZKButton::Momentary && _button->getIsPressed();
        const double delay = _hasRepeated ? ZKHeldRepeats::next : ZKHeldRepeats::first;
        ZKRef<ZKEvent> next = rootView->getNextEvent(repeats ? delay : -1);
        const platform::Window* window = rootView->getPlatformWindow();
        if (next || !repeats || !window || !window->holdsPointer())
            return next;
        _hasRepeated = true;
        _button->sendAction();
    }
    return nullptr;
}

} // namespace

ZKButton::ZKButton() {
    setControlType(ZKAppearance::PushButton);
    setTextAlignment(ZKGraphicsContext::AlignCenter);
}

// -- Type and value

void ZKButton::setButtonType(int32_t type) {
    _type = type;
    setToggleValueOnSendingAction(type == Toggle);
    setNeedsDisplay();
}

void ZKButton::_editButtonType(int32_t type) {
    registerUndo<&ZKButton::_editButtonType>(_type);
    setButtonType(type);
}

void ZKButton::setObjectValue(ZKObject* object) {
    if (!object)
        setIntValue(0);
    else if (object->isMemberOfClassWithName("ZKNumber"_zk))
        setIntValue(static_cast<ZKNumber*>(object)->getIntValue());
    else if (object->isMemberOfClassWithName("ZKString"_zk))
        setIntValue(static_cast<ZKString*>(object)->getUppercaseString()->isEqual("YES"_zk));
    else
        setIntValue(1);
}

ZKObject* ZKButton::getObjectValue() { return ZKNumber::createWithInt(getIntValue()); }

// -- Images

void ZKButton::setImage(ZKImage* image) {
    _image = image;
    observeAppearance();
    setNeedsDisplay();
}

void ZKButton::setAlternateImage(ZKImage* image) {
    _alternateImage = image;
    setNeedsDisplay();
}

void ZKButton::setDisabledImage(ZKImage* image) {
    _disabledImage = image;
    setNeedsDisplay();
}

void ZKButton::setImageName(ZKString* name) { setImage(findImage(name)); }
void ZKButton::setAlternateImageName(ZKString* name) { setAlternateImage(findImage(name)); }
void ZKButton::setDisabledImageName(ZKString* name) { setDisabledImage(findImage(name)); }
ZKString* ZKButton::getImageName() const { return getName(_image); }
ZKString* ZKButton::getAlternateImageName() const { return getName(_alternateImage); }
ZKString* ZKButton::getDisabledImageName() const { return getName(_disabledImage); }

void ZKButton::observeAppearance() {
    const bool observes = getName(_image) != nullptr;
    if (std::exchange(_isObservingAppearance, observes) == observes)
        return;
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    if (observes)
        center->addObserver(this, "ZKAppearanceChangedNotification"_zk);
    else
        center->removeObserver(this, "ZKAppearanceChangedNotification"_zk);
}

void ZKButton::handleNotification(ZKNotification* notification) {
    if (!notification->getName()->isEqual("ZKAppearanceChangedNotification"_zk))
        return;
    if (const ZKRef<ZKString> name = getImageName())
        setImageName(name);
    if (const ZKRef<ZKString> name = getAlternateImageName())
        setAlternateImageName(name);
    if (const ZKRef<ZKString> name = getDisabledImageName())
        setDisabledImageName(name);
}

void ZKButton::setIsBordered(bool isBordered) {
    _isBordered = isBordered;
    setNeedsDisplay();
}

void ZKButton::setBorderStyle(int32_t style) {
    _borderStyle = style;
    setNeedsDisplay();
}

void ZKButton::setForegroundColor(ZKColor* color) {
    _foregroundColor = color;
    setNeedsDisplay();
}

// -- The click

void ZKButton::handleEvent(ZKEvent* event) {
    if (event->getType() != ZKEvent::MouseDown || event->getMouseButton() != ZKEvent::LeftButton)
        return Inherited::handleEvent(event);
    if (!getIsEnabled())
        return;
    if (canBecomeKeyView() && !isFirstResponder())
        requestFirstResponder();
    trackPointer(event);
}

// While the pointer is over it, the button shows what letting go will do.
void ZKButton::trackPointer(ZKEvent* event) {
    if (_type == PressAndRelease) {
        storePressed(true);
        sendAction();
    }
    bool wasPressed = false;
    bool isLetGo = _type == PressAndRelease; // who has heard of its press hears of its end
    HeldButton held(this);
    for (ZKRef<ZKEvent> next = event; next && getRootView(); next = held.waitForNextEvent()) {
        const ZKPoint point = convertPointFromScreen(next->getMouseLocation());
        const bool isPressed = _type == PressAndRelease || ZKPointInRect(point, getBounds());
        storePressed(isPressed);
        if (std::exchange(wasPressed, isPressed) != isPressed) {
            if (getToggleValueOnSendingAction())
                storeIntValue(getIntValue() == 0);
            setNeedsDisplay();
        }
        if (next->getType() == ZKEvent::MouseUp) {
            isLetGo = true;
            break;
        }
    }
    if (!isLetGo && wasPressed && getToggleValueOnSendingAction()) // the window has gone out of sight, say
        storeIntValue(getIntValue() == 0);
    if (isLetGo && getIsPressed() && !held.hasRepeated())
        sendAction();
    setIsPressed(false);
}

// -- Drawing

ZKImage* ZKButton::getShownImage() {
    if (!getIsEnabled() && _disabledImage)
        return _disabledImage;
    // A switch is on once it is let go: until then its body is that of a pressed one.
    const bool isAlternate = _type == Toggle ? getIntValue() != 0 && !getIsPressed() : getIsPressed();
    return isAlternate && _alternateImage ? _alternateImage : _image;
}

void ZKButton::drawImage() {
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    const ZKRect bounds = getBounds();
    ZKImage* image = getShownImage();
    const ZKSize size = image->getSize();
    context->saveGraphicsState();
    context->clipToRect(bounds);
    image->drawAtPoint({(bounds.width - size.width) * 0.5f, (bounds.height - size.height) * 0.5f});
    context->restoreGraphicsState();
}

void ZKButton::drawRect(ZKRect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    const bool isDefault = _type == Momentary && getActionName() && getActionName()->isEqual("performOK"_zk);
    const int32_t kind = isDefault ? ZKAppearance::DefaultButton : getControlType();
    if (_isBordered)
        appearance->drawControl(context, kind, getBounds(), _borderStyle, getIntValue(), getIsEnabled(), getIsPressed(),
                                isFocused());
    if (_image)
        return drawImage();
    appearance->setTitleColor(_foregroundColor);
    const ZKScopeExit end([&] { appearance->setTitleColor(nullptr); });
    appearance->drawTitle(context, kind, getBounds(), getTitle(), getFont(), getTextAlignment(), getIsEnabled(),
                          getIsPressed(), isFocused());
}

void ZKButton::drawAsKind(int32_t kind, bool isFocused) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    appearance->drawControl(context, kind, getBounds(), 0, getIntValue(), getIsEnabled(), getIsPressed(), isFocused);
    appearance->drawTitle(context, kind, getBounds(), getTitle(), getFont(), ZKGraphicsContext::AlignLeft,
                          getIsEnabled(), getIsPressed(), false);
}

ZKSwitchButton::ZKSwitchButton() { setButtonType(Toggle); }

void ZKSwitchButton::drawRect(ZKRect) { drawAsKind(ZKAppearance::SwitchButton, isFocused()); }

ZKRadioButton::ZKRadioButton() { setToggleValueOnSendingAction(true); }

void ZKRadioButton::drawRect(ZKRect) { drawAsKind(ZKAppearance::RadioButton, false); }

// -- Archives

void ZKButton::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_image);
    coder->encodeObject(_alternateImage);
    coder->encodeObject(_disabledImage);
    coder->encodeObject(nullptr);
    coder->encodeBool(_isBordered);
    coder->encodeInt(_type);
    coder->encodeBool(_isDefaultButton);
    coder->encodeInt(_borderStyle);
}

void ZKButton::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _image = coder->decodeObjectOfKind<ZKImage>();
    _alternateImage = coder->decodeObjectOfKind<ZKImage>();
    _disabledImage = coder->decodeObjectOfKind<ZKImage>();
    coder->decodeObject();
    _isBordered = coder->decodeBool();
    _type = coder->decodeInt();
    _isDefaultButton = coder->decodeBool();
    _borderStyle = coder->decodeInt();
}

void ZKButton::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    observeAppearance();
    if (getControlType() == ZKAppearance::Generic)
        setControlType(ZKAppearance::PushButton);
}
