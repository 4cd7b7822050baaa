/*
 * Answers questions about an action by asking whoever sent it, through the shared sender
 * interface. Several senders can be set at once, so each getter has its own order of asking, and
 * without a sender it falls back to null or 0.
 */
#include "ZKUserInterface/Application/ZKAction.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionSender.h"

ZK_DESCRIBE(ZKAction);

namespace {

template <class Sender>
ZKActionSender* asSender(Sender* sender) {
    // A null sender stays null, which the loops below rely on.
    return dynamic_cast<ZKActionSender*>(reinterpret_cast<ZKObject*>(sender)); // see ZKRef: both have one address
}

} // namespace

ZKAction* ZKAction::actionWithName(ZKString* name) {
    ZKRef<ZKAction> action = ZKNew<ZKAction>();
    action->setName(name);
    return action.autorelease();
}

void ZKAction::setName(ZKString* name) {
    ZKAssert(name);
    _name = name;
}

ZKString* ZKAction::getName() {
    if (_name)
        return _name;
    // A sender without a name is passed over and the next one asked. The other getters stop at the
    // first sender there is, whatever it answers.
    for (ZKActionSender* sender : {asSender(_matrixController), asSender(_menuItem), asSender(_control)})
        if (ZKString* name = sender ? sender->getActionName() : nullptr)
            return name;
    return nullptr;
}

int32_t ZKAction::getTag() {
    for (ZKActionSender* sender : {asSender(_control), asSender(_menuItem)})
        if (sender)
            return sender->getTag();
    return 0;
}

int32_t ZKAction::getIntValue() {
    // The matrix comes first, so its index hides the value of the single control.
    for (ZKActionSender* sender : {asSender(_matrixController), asSender(_control)})
        if (sender)
            return sender->getIntValue();
    return 0;
}

float ZKAction::getFloatValue() {
    ZKActionSender* control = asSender(_control);
    return control ? control->getFloatValue() : 0;
}

ZKString* ZKAction::getTitle() {
    for (ZKActionSender* sender : {asSender(_control), asSender(_menuItem)})
        if (sender)
            return sender->getTitle();
    return nullptr;
}

ZKDictionary* ZKAction::getUserInfo() {
    if (!_userInfo)
        _userInfo = ZKNew<ZKDictionary>();
    return _userInfo;
}
