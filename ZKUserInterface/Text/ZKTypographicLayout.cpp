/*
 * Keeps a text and the containers that it fills, and leaves the laying out to subclasses. A new
 * layout starts with one unlimited container. assignString() only stores a text, while setString()
 * also invalidates the layout over its new length.
 */
#include "ZKUserInterface/Text/ZKTypographicLayout.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Text/ZKLayoutContainer.h"

ZK_DESCRIBE(ZKTypographicLayout)
    .field<&ZKTypographicLayout::_string>("_string")
    .toMany<&ZKTypographicLayout::_containers>("_containers", "ZKLayoutContainer")
    .field<&ZKTypographicLayout::_isEditable>("_isEditable");

void ZKTypographicLayout::initObject() {
    Inherited::initObject();
    const ZKRef<ZKLayoutContainer> container = ZKNew<ZKLayoutContainer>();
    container->setSize({ZKLayoutContainer::unlimited, ZKLayoutContainer::unlimited});
    container->setLayout(this);
    _containers.add(container);
}

void ZKTypographicLayout::assignString(ZKString* string) {
    ZKString* text = string ? string : ZKString::getEmptyString();
    if (!_isEditable) {
        _string = text;
        return;
    }
    // A missing or immutable string gives way to a new one, which can then be changed in place.
    if (!_string || !_string->isMutable())
        _string = ZKNew<ZKString>();
    // The caller may hand back the layout's own string, which needs no copying onto itself.
    if (text != _string)
        _string->setString(text);
}

void ZKTypographicLayout::setString(ZKString* string) {
    assignString(string);
    invalidateLayoutInRange(0, _string->getLength());
}

ZKLayoutContainer* ZKTypographicLayout::getContainer() const {
    return _containers.getCount() == 1 ? _containers.getFirst() : nullptr;
}

ZKGraphicsContext* ZKTypographicLayout::getGraphicsContext() {
    return _graphicsContext ? _graphicsContext.get() : ZKGraphicsContext::getCurrentContext();
}
