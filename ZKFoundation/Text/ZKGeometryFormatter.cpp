/*
 * Shows part of a point, size or rectangle as text and puts edited text back into the same value.
 * Showing stores the value in _lastValue, and reading needs it: the text holds just the shown
 * components, and the rest comes from there. Both directions go through a ZKRect and take the
 * components from getShownComponents, so their order agrees.
 */
#include "ZKFoundation/Text/ZKGeometryFormatter.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKValue.h"

ZK_DESCRIBE(ZKGeometryFormatter)
    .field<&ZKGeometryFormatter::_showsX>("_showsX")
    .field<&ZKGeometryFormatter::_showsY>("_showsY")
    .field<&ZKGeometryFormatter::_showsWidth>("_showsWidth")
    .field<&ZKGeometryFormatter::_showsHeight>("_showsHeight");

namespace {

// A point or a size as the rectangle that lacks the rest.
ZKRect getRect(ZKValue* value) {
    if (value->getType() == 'R')
        return value->getRect();
    if (value->getType() == 'S')
        return {0, 0, value->getSize().width, value->getSize().height};
    // Only points are left here, since getGeometry lets no types but 'P', 'S' and 'R' into
    // _lastValue.
    return {value->getPoint().x, value->getPoint().y, 0, 0};
}

ZKValue* createValueOfType(char type, ZKRect rect) {
    if (type == 'R')
        return ZKValue::createWithRect(rect);
    if (type == 'S')
        return ZKValue::createWithSize(rect.width, rect.height);
    return ZKValue::createWithPoint(rect.x, rect.y);
}

} // namespace

// The flags are consulted anew at each conversion. A change between showing and reading shifts
// which part of the text goes to which component.
void ZKGeometryFormatter::setShowsX(bool showsX) { _showsX = showsX; }

bool ZKGeometryFormatter::getShowsX() { return _showsX; }

void ZKGeometryFormatter::setShowsY(bool showsY) { _showsY = showsY; }

bool ZKGeometryFormatter::getShowsY() { return _showsY; }

void ZKGeometryFormatter::setShowsWidth(bool showsWidth) { _showsWidth = showsWidth; }

bool ZKGeometryFormatter::getShowsWidth() { return _showsWidth; }

void ZKGeometryFormatter::setShowsHeight(bool showsHeight) { _showsHeight = showsHeight; }

bool ZKGeometryFormatter::getShowsHeight() { return _showsHeight; }

// The components of the last value that are shown, in their order.
std::vector<float ZKRect::*> ZKGeometryFormatter::getShownComponents() const {
    // Needs a _lastValue; both callers check that first.
    char type = _lastValue->getType();
    bool hasOrigin = type != 'S';
    bool hasSize = type != 'P';
    // Member pointers let one caller read and the other write the same components. A size with all
    // four flags set yields width and height.
    std::vector<float ZKRect::*> components;
    if (_showsX && hasOrigin)
        components.push_back(&ZKRect::x);
    if (_showsY && hasOrigin)
        components.push_back(&ZKRect::y);
    if (_showsWidth && hasSize)
        components.push_back(&ZKRect::width);
    if (_showsHeight && hasSize)
        components.push_back(&ZKRect::height);
    return components;
}

// The object as a point, a size or a rectangle, or null.
ZKValue* ZKGeometryFormatter::getGeometry(ZKObject* object) const {
    if (auto* value = ZKCast<ZKValue>(object))
        return value->getType() == 'P' || value->getType() == 'S' || value->getType() == 'R' ? value : nullptr;
    auto* string = ZKCast<ZKString>(object);
    if (!string)
        return nullptr;
    // Four parts make a rectangle. Two parts are ambiguous, and the flags decide: with x or y
    // shown they are a point, otherwise a size.
    switch (string->getComponentsSeparatedByString(","_zk)->getCount()) {
    case 4: return ZKValue::createWithRect(ZKRectFromString(string));
    case 2:
        return _showsX || _showsY ? ZKValue::createWithPoint(ZKPointFromString(string))
                                  : ZKValue::createWithSize(ZKSizeFromString(string));
    default: return nullptr;
    }
}

ZKString* ZKGeometryFormatter::getStringForObjectValue(ZKObject* value) {
    ZKRef<ZKString> string = ZKNew<ZKString>();
    // An object that cannot be read clears the value of the time before, so that later text is not
    // applied to it.
    _lastValue = getGeometry(value);
    if (_lastValue) {
        ZKRect rect = getRect(_lastValue);
        // For the rectangle 10, 20, 300, 40 with width and height shown, the text becomes "300,
        // 40". The format takes whole numbers, so fractions do not get into the text.
        for (float ZKRect::*component : getShownComponents())
            string->appendFormat(string->getLength() > 0 ? ", %i" : "%i", ZKTruncate(rect.*component));
    } else if (value) {
        ZKLog("ZKGeometryFormatter cannot format %s", value->getShortDescription());
    }
    string->makeImmutable();
    return string.autorelease();
}

ZKObject* ZKGeometryFormatter::getObjectValueForString(ZKString* string) {
    // Nothing has been shown yet, or the last object was no geometry, so there is no type to
    // build.
    if (!_lastValue)
        return nullptr;
    // Starts from the whole last value, so hidden components survive. With width and height of 10,
    // 20, 300, 40 shown, the text "500, 60" gives 10, 20, 500, 60.
    ZKRect rect = getRect(_lastValue);
    ZKList* parts = string->getComponentsSeparatedByString(","_zk);
    int32_t nextPart = 0;
    // Parts are handed out in the order of showing. Missing parts leave their components as they
    // were, and surplus parts are ignored. _lastValue itself does not change, so another reading
    // starts from the shown value again.
    for (float ZKRect::*component : getShownComponents())
        if (nextPart < parts->getCount())
            rect.*component = parts->getObjectAtIndex<ZKString>(nextPart++)->getFloatValue();
    return createValueOfType(_lastValue->getType(), rect);
}
