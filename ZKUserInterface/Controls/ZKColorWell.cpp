#include "ZKUserInterface/Controls/ZKColorWell.h"

#include "ZKFoundation/Runtime/ZKClassActions.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Graphics/ZKColorGradient.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Panels/ZKColorPanel.h"
#include "ZKUserInterface/Views/ZKRootView.h"

ZK_DESCRIBE(ZKColorWell)
    .toOne<&ZKColorWell::_color>("_color", "ZKColor")
    .toOne<&ZKColorWell::_nullValueIndicatorButton>("_nullValueIndicatorButton", "ZKSwitchButton");
ZK_ACTIONS(ZKColorWell, "ZKColorWellNullValueIndicatorAction");

namespace {

/// What the wells of a gradient's colours send. It goes up to the well that they stand in.
ZKString* getSubwellActionName() { return "ZKChooseSubColorAction"_zk; }

// The user chooses among colours with 255 steps a channel.
bool looksLike(ZKColor* color, ZKColor* other) {
    const auto isSame = [](float a, float b) { return ZKTruncate(a * 255.0) == ZKTruncate(b * 255.0); };
    return isSame(color->getRed(), other->getRed()) && isSame(color->getGreen(), other->getGreen()) &&
           isSame(color->getBlue(), other->getBlue());
}

// The switch in that tree which turns the well on and off, or null.
ZKSwitchButton* findSwitchOfWell(ZKView* top, const ZKColorWell* well) {
    auto* button = ZKCast<ZKSwitchButton>(top);
    if (button && button->getResponder() == well)
        return button;
    for (ZKView* subview : ZKEach<ZKView>(top->getSubviews()))
        if (ZKSwitchButton* found = findSwitchOfWell(subview, well))
            return found;
    return nullptr;
}

} // namespace

// -- Colour

// The button may have gone, and something else may stand at its address: it is never used, but found anew.
ZKSwitchButton* ZKColorWell::findNullValueIndicatorButton() {
    if (!_nullValueIndicatorButton)
        return nullptr;
    ZKView* top = this;
    while (top->getSuperview())
        top = top->getSuperview();
    _nullValueIndicatorButton = findSwitchOfWell(top, this);
    return _nullValueIndicatorButton;
}

void ZKColorWell::setColor(ZKColor* color) {
    _color = color;
    setNeedsDisplay();
    if (ZKSwitchButton* button = findNullValueIndicatorButton())
        button->setIntValue(color != nullptr);
    updateSubwells();
}

void ZKColorWell::updateSubwells() {
    auto* gradient = ZKCast<ZKColorGradient>(_color);
    if (_color && !gradient && !_color->isSolid())
        return;
    const int32_t count = gradient ? gradient->getColorCount() : 0;
    const ZKRect bounds = getBounds();
    const float width = bounds.width / static_cast<float>(count);
    for (int32_t index = 0; index < count; ++index) {
        if (index == getSubviews()->getCount())
            addSubview(ZKNew<ZKColorWell>());
        auto* subwell = static_cast<ZKColorWell*>(getSubviews()->getObjectAtIndex(index));
        subwell->setColor(gradient->getColorAtIndex(index));
        subwell->setFrame({static_cast<float>(index) * width, 0, width, bounds.height});
        subwell->setActionName(getSubwellActionName());
    }
    while (getSubviews()->getCount() > count)
        static_cast<ZKView*>(getSubviews()->getLastObject())->removeFromSuperview();
}

bool ZKColorWell::getIsEnabled() {
    auto* well = ZKCast<ZKColorWell>(getSuperview());
    return Inherited::getIsEnabled() && (!well || well->getIsEnabled());
}

void ZKColorWell::setObjectValue(ZKObject* object) { setColor(ZKCast<ZKColor>(object)); }
ZKObject* ZKColorWell::getObjectValue() { return _color; }

void ZKColorWell::drawRect(ZKRect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    if (_color) {
        context->setColor(_color);
        context->fillRect(getBounds());
    }
    getAppearance()->drawBorder(context, ZKAppearance::SunkenBorder, getBounds());
}

// -- The user's choice

void ZKColorWell::handleEvent(ZKEvent* event) {
    if (event->getType() != ZKEvent::MouseDown)
        return Inherited::handleEvent(event);
    if (!getIsEnabled())
        return;
    if (canBecomeKeyView() && !isFirstResponder())
        requestFirstResponder();
    if (ZKPointInRect(convertPointFromScreen(event->getMouseLocation()), getBounds()))
        letUserChoose();
}

void ZKColorWell::letUserChoose() {
    const ZKRef<ZKColor> chosen = ZKNew<ZKColorPanel>()->run(_color);
    if (!chosen || (_color && looksLike(chosen, _color)))
        return;
    setColor(chosen);
    sendAction();
}

bool ZKColorWell::handleKeySequence(ZKString* keySequence, int32_t keyFlags) {
    if (!(keyFlags & ZKEvent::BackspaceKey) || !getIsEnabled())
        return Inherited::handleKeySequence(keySequence, keyFlags);
    setColor(nullptr);
    sendAction();
    return true;
}

void ZKColorWell::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    if (name && name->isEqual(getSubwellActionName()) && action->getControl() != this) {
        ZKAssert(action->getControl());
        takeColorOfSubwell(ZKCast<ZKColorWell>(action->getControl()));
    } else if (name && name->isEqual("ZKColorWellNullValueIndicatorAction"_zk)) {
        setColor(action->getIntValue() != 0 ? ZKColor::colorWithRGB(0, 0, 0) : nullptr);
        sendAction();
    } else {
        Inherited::performAction(action);
    }
}

// The old gradient stays as it is: others may show it too.
void ZKColorWell::takeColorOfSubwell(ZKColorWell* subwell) {
    auto* gradient = ZKCast<ZKColorGradient>(_color);
    const int32_t index = getSubviews()->getIndexOfObjectIdenticalTo(subwell);
    if (!gradient || index == -1)
        return;
    if (!subwell->getColor()) // a gradient has no gaps
        return updateSubwells();
    const ZKRef<ZKObject> copy = ZKRef<ZKObject>::adopt(gradient->createNewInstance());
    auto* changed = static_cast<ZKColorGradient*>(copy.get());
    changed->addColorsFromGradient(gradient);
    changed->setColorAtIndex(subwell->getColor(), index);
    setColor(changed);
    sendAction();
}

// -- Every object's

void ZKColorWell::breakResponderChain() {
    _nullValueIndicatorButton = nullptr;
    Inherited::breakResponderChain();
}

void ZKColorWell::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_color);
}

void ZKColorWell::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _color = coder->decodeObjectOfKind<ZKColor>();
}
