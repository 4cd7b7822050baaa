/*
 * Describes a notification as text and moves it to and from an archive. Decoding must read name,
 * sender and details in the order in which encoding writes them.
 */
#include "ZKFoundation/System/ZKNotification.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKNotification);

namespace {

ZKString* orEmpty(ZKString* text) { return text ? text : ""_zk; }

// A missing object gives the substitute text, an object without a description an empty one. With
// neither sender nor details, "Saved" reads "Saved from anyone with no special information".
ZKString* descriptionOf(ZKObject* object, ZKString* textForNone) {
    return object ? orEmpty(object->getObjectDescription()) : textForNone;
}

} // namespace

ZKString* ZKNotification::getObjectDescription() {
    return ZKString::createWithFormat("%s from %s with %s", orEmpty(_name), descriptionOf(_sender, "anyone"_zk),
                                      descriptionOf(_userInfo, "no special information"_zk));
}

ZKString* ZKNotification::getShortDescription() {
    return ZKString::createWithFormat("0x%x %s", static_cast<const void*>(this), orEmpty(_name));
}

void ZKNotification::initWithCoder(ZKCoder* coder) {
    _name = coder->decodeObjectOfKind<ZKString>();
    _sender = coder->decodeObject();
    _userInfo = coder->decodeObject();
}

void ZKNotification::encodeWithCoder(ZKCoder* coder) {
    coder->encodeObject(_name);
    // Written as a reference, unlike the name and the details.
    coder->encodeObjectReference(_sender);
    coder->encodeObject(_userInfo);
}
