/*
 * Holds what a line of a menu shows and sends its action when it is chosen. Both update() and
 * performAction() ask getValidationTarget() for the receiver, so that an item is enabled by the
 * same rule by which its action is later sent. A separator is an ordinary item with a reserved
 * action name. The control on whose behalf the menu is shown has to be set before performAction(),
 * which forgets it afterwards.
 */
#include "ZKUserInterface/Application/ZKMenuItem.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKTimer.h"

ZK_DESCRIBE(ZKMenuItem)
    .field<&ZKMenuItem::_isEnabled>("_isEnabled")
    .field<&ZKMenuItem::_isChecked>("_isChecked")
    .field<&ZKMenuItem::_tag>("_tag")
    .field<&ZKMenuItem::_actionName>("_actionName")
    .field<&ZKMenuItem::_title>("_title")
    .field<&ZKMenuItem::_keyEquivalent>("_keyEquivalent")
    .toOne<&ZKMenuItem::_responder>("_responder", "ZKResponder")
    .toOne<&ZKMenuItem::_submenu>("_submenu", "ZKMenu")
    .toOne<&ZKMenuItem::_menu>("_menu", "ZKMenu")
    .field<&ZKMenuItem::_localizationHint>("_localizationHint")
    .field<&ZKMenuItem::_localizesTitle>("_localizesTitle");

namespace {

// This name alone makes an item a separator. As the action name is archived, separators are still
// known as such after decoding.
constexpr const char* separatorName = "ZKSeparatorItemActionName";

} // namespace

void ZKMenuItem::setTitle(ZKString* newTitle) {
    ZKAssert(newTitle != 0);
    _title = newTitle;
}

// A title "-" of an item that can be chosen becomes "- ", with a space, and so no longer equals
// that of a separator.
ZKString* ZKMenuItem::getShownTitle() {
    const bool looksLikeLine = _title && _title->isEqual("-"_zk) && !isSeparatorItem();
    return looksLikeLine ? "- "_zk : _title.get();
}

void ZKMenuItem::setActionName(ZKString* name) {
    // Another name would turn the separator into an item that can be chosen.
    if (isSeparatorItem())
        return ZKLog("ZKMenuItem::setActionName() is not allowed to be called for separator items.");
    _actionName = name;
}

void ZKMenuItem::setIsSeparator(bool isSeparator) {
    // Set directly, as setActionName() refuses separators. With false any action name is cleared,
    // while title and enabling stay as they are.
    _actionName = isSeparator ? ZKString::createStaticWithConstCString(separatorName) : nullptr;
    if (!isSeparator)
        return;
    _isEnabled = false;
    setTitle("-"_zk);
}

bool ZKMenuItem::isSeparatorItem() const { return _actionName && _actionName->isEqualToCString(separatorName); }

ZKDictionary* ZKMenuItem::getUserInfo() {
    if (!_userInfo)
        _userInfo = ZKNew<ZKDictionary>();
    return _userInfo;
}

// Command is shown as Control, the other flags stay.
ZKString* ZKMenuItem::getKeyText() {
    ZKEvent::KeyDescription key = ZKEvent::parseKeyDescription(_keyEquivalent);
    if (!key.isValid)
        return nullptr;
    if (key.flags & ZKEvent::CommandKey)
        key.flags = (key.flags & ~ZKEvent::CommandKey) | ZKEvent::ControlKey;
    std::string text = ZKEvent::getKeyDescription(key.character, nullptr, key.flags, true)->getUTF8String();
    // "Ctrl-O" becomes "Ctrl+O", and "Ctrl--" becomes "Ctrl+-". The check also keeps end() - 1
    // from being formed for an empty text.
    if (text.size() > 1)
        std::replace(text.begin(), text.end() - 1, '-', '+'); // the last one may be the key itself
    return ZKString::createWithUTF8String(text);
}

// -- Its action

ZKResponder* ZKMenuItem::getValidationTarget() {
    if (!_actionName)
        return nullptr;
    // A responder that was set is answered without being asked whether it can perform the action;
    // update() asks it.
    if (_responder)
        return _responder;
    auto* control = ZKCast<ZKResponder>(reinterpret_cast<ZKObject*>(_control.get()));
    // A control that declines the action does not end the search: the application's target comes
    // next, unless an alert is showing.
    if (control && control->validateAction(_actionName))
        return control;
    ZKApplication* application = ZKApplication::getApplication();
    return application && !application->isShowingAlert() ? application->getActionTarget() : nullptr;
}

void ZKMenuItem::update() {
    // An item with a submenu keeps its own enabling; only the items below are updated.
    if (_submenu)
        return _submenu->update();
    // Without an action there is nobody to ask, so what setEnabled() has said stays.
    if (!_actionName)
        return;
    ZKResponder* target = getValidationTarget();
    setEnabled(target && target->validateAction(_actionName));
}

void ZKMenuItem::performAction() {
    if (!_actionName)
        return;
    // The action may remove the item from its menu or let go of the menu, and _control is still
    // written afterwards.
    const ZKRef<ZKMenuItem> self = this;
    const ZKRef<ZKAction> action = ZKAction::actionWithName(_actionName);
    action->setControl(_control);
    action->setMenuItem(this);
    if (const ZKRef<ZKResponder> target = getValidationTarget())
        target->performAction(action);
    // Otherwise the next choice would act for the control of this one.
    _control = nullptr;
}

void ZKMenuItem::performActionAsynchronously() {
    // The timer gets a plain pointer, so this reference keeps the item until then. adopt() takes
    // it over without adding another, and it is released when the function returns: one retain for
    // one call.
    retain();
    ZKTimer::scheduledTimerWithFunction(
        [](void* argument) {
            const ZKRef<ZKMenuItem> item = ZKRef<ZKMenuItem>::adopt(static_cast<ZKMenuItem*>(argument));
            item->performAction();
        },
        this, 0, false);
}

// The title itself is the key for the lookup, so after a translation a second call looks up the
// translated title.
void ZKMenuItem::localize(ZKLocale* locale, ZKString* table) {
    if (!_title || !locale)
        return;
    ZKString* title = locale->getLocalizedString(_title, _localizationHint ? _localizationHint.get() : table);
    if (title && !title->isEqual(_title))
        setTitle(title);
}

// -- Every object's

ZKString* ZKMenuItem::getObjectDescription() { return ZKString::createWithFormat("MenuItem: %s", _title); }

void ZKMenuItem::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeBool(_isEnabled);
    coder->encodeInt(_tag);
    coder->encodeObject(_actionName);
    coder->encodeObject(_title);
    coder->encodeObject(_submenu);
    // Only a reference, as the item does not own its menu. The control, the tag object and the
    // user info are not archived.
    coder->encodeObjectReference(_menu);
    coder->encodeObject(_keyEquivalent);
    coder->encodeBool(_isChecked);
    coder->encodeObject(_responder);
}

// The order has to be that of encodeWithCoder(), as the values are read one after another.
void ZKMenuItem::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _isEnabled = coder->decodeBool();
    _tag = coder->decodeInt();
    _actionName = coder->decodeObjectOfKind<ZKString>();
    _title = coder->decodeObjectOfKind<ZKString>();
    _submenu = coder->decodeObjectOfKind<ZKMenu>();
    _menu = coder->decodeObjectOfKind<ZKMenu>();
    _keyEquivalent = coder->decodeObjectOfKind<ZKString>();
    _isChecked = coder->decodeBool();
    _responder = coder->decodeObjectOfKind<ZKResponder>();
}
