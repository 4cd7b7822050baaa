/*
 * Maps keys to actions, keeps the user's choices in the preferences and turns key events into
 * actions for a responder. _shortCuts holds what counts now, _defaults what the application has
 * registered, and _actionsWithoutKey the defaults that have lost their key and must not get it
 * back by themselves. A change by setKeyForAction reads the preferences first and stores them
 * afterwards. Events go from handleEvent to handleEventForResponder, which performs the action of
 * the key or leaves the event to the inherited handling.
 */
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Actions/ZKActionRegistration.h"
#include "ZKUserInterface/Application/ZKAccelerators.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKShortCutHandler);

namespace {

ZKString* preferencesKey() { return "ZKShortCuts"_zk; }
ZKString* withoutKeyPreferencesKey() { return "ZKActionsWithoutShortCut"_zk; }

// What is read may be anybody's file.
bool isShortCutTable(ZKDictionary* dictionary) {
    // identifyAll and the lookups use the keys as events without asking again, so one wrong entry
    // rejects the whole table. An empty table passes.
    if (!dictionary)
        return false;
    for (int32_t index = 0; index < dictionary->getCount(); ++index) {
        auto* key = dictionary->getKeys()->getObjectAtIndex<ZKEvent>(index);
        if (!key || key->getType() != ZKEvent::KeyDown || !dictionary->getObjects()->getObjectAtIndex<ZKString>(index))
            return false;
    }
    return true;
}

constexpr bool isLatinCapital(char16_t character) { return character >= u'A' && character <= u'Z'; }

bool isSign(ZKString* text) {
    // True for one visible ASCII character that is not a letter: "@" and "7" pass, "q" and a space
    // do not. Missing or longer text becomes zero and fails the first comparison.
    const char16_t character = text && text->getLength() == 1 ? text->getCharacterAtIndex(0) : u'\0';
    return character > u' ' && character < 0x7F && !isLatinCapital(ZKUppercaseCharacter(character));
}

// The key of a letter types something else with Caps Lock, and in another alphabet: it is known by its title. Signs are
// known by themselves, as many keyboards have "@" on the key "Q" and "[" on the "8".
ZKEvent* identify(ZKEvent* key) {
    // A key titled 'Q' that types "@" is known by the text "@" without a title. If it types "q" or
    // "Q", the text is dropped and the title 'Q' stays, so both are one key. Keys without a Latin
    // letter as title are returned as they are.
    const char16_t title = key->getKeyTitleCharacter();
    if (!isLatinCapital(title))
        return key;
    ZKString* text = key->getKeySequence();
    return isSign(text) ? ZKEvent::createKeyEvent(ZKEvent::KeyDown, text, key->getKeyFlags(), 0)
                        : ZKEvent::createKeyEvent(ZKEvent::KeyDown, nullptr, key->getKeyFlags(), title);
}

// Letters of earlier days have their text. Where it told two apart that are one key, the one that was given last stays.
ZKDictionary* identifyAll(ZKDictionary* shortCuts) {
    ZKDictionary* result = ZKNew<ZKDictionary>().autorelease();
    for (int32_t index = 0; index < shortCuts->getCount(); ++index)
        result->setObjectForKey(shortCuts->getObjects()->getObjectAtIndex(index),
                                identify(shortCuts->getKeys()->getObjectAtIndex<ZKEvent>(index)));
    return result;
}

} // namespace

ZKShortCutHandler* ZKShortCutHandler::getSharedShortCutHandler() {
    static ZKShortCutHandler* const handler = ZKNew<ZKShortCutHandler>().detach();
    return handler;
}

void ZKShortCutHandler::initObject() {
    Inherited::initObject();
    _defaults = ZKNew<ZKDictionary>();
    _shortCuts = ZKNew<ZKDictionary>();
    _heldActions = ZKNew<ZKDictionary>();
    // read() and store() replace this list and never change it in place, so a shared one will do.
    _actionsWithoutKey = ZKSharedList();
    // Comes last because it uses the fields above.
    read();
}

// What the user has chosen, maybe in another program meanwhile. Without that all stays as it is.
void ZKShortCutHandler::read() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    auto* kept = preferences ? ZKCast<ZKDictionary>(preferences->getStoredObjectForKey(preferencesKey())) : nullptr;
    // Also the way out when there are no preferences, so they are not null below.
    if (!isShortCutTable(kept))
        return;
    _shortCuts = identifyAll(kept);
    auto* withoutKey = ZKCast<ZKList>(preferences->getStoredObjectForKey(withoutKeyPreferencesKey()));
    _actionsWithoutKey = withoutKey ? withoutKey : ZKSharedList();
    // A default registered since the table was stored gets its key here, unless that key is taken
    // or the action is listed as being without one.
    for (int32_t index = 0; index < _defaults->getCount(); ++index)
        fillGap(_defaults->getKeys()->getObjectAtIndex<ZKEvent>(index),
                _defaults->getObjects()->getObjectAtIndex<ZKString>(index));
}

void ZKShortCutHandler::store() {
    // Worked out anew from the defaults. If "ZKCut" is a default and its key is removed, the name
    // gets into this list, and fillGap passes it over at the next launch.
    const ZKRef<ZKList> withoutKey = ZKNew<ZKList>();
    for (ZKString* actionName : ZKEach<ZKString>(_defaults->getObjects()))
        if (!hasAction(actionName))
            withoutKey->addObject(actionName);
    _actionsWithoutKey = withoutKey;
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences()) {
        // Stores a copy, because _shortCuts itself is changed in place later.
        preferences->setObjectForKey(ZKDictionary::createWithDictionary(_shortCuts), preferencesKey());
        preferences->setObjectForKey(withoutKey, withoutKeyPreferencesKey());
    }
}

// Most of the actions that the user can give a key to have none at first.
bool ZKShortCutHandler::canHaveKey(ZKString* actionName) const {
    return _defaults->getObjects()->containsObject(actionName) ||
           ZKActionPool::getSharedActionPool()->getRegistrationForAction(actionName);
}

// -- Keys and actions

void ZKShortCutHandler::setKeyForAction(ZKEvent* key, ZKString* actionName) {
    // Fetches what another program may have stored meanwhile, which store() would otherwise
    // overwrite.
    read();
    // An action can have several keys; each turn removes one until none is found.
    while (ZKEvent* formerKey = getKeyForAction(actionName))
        _shortCuts->removeObjectForKey(formerKey);
    // Without a key the action just loses those it had. A key that belonged to another action is
    // taken from it, and store() then lists that action if it is a default with no key left.
    if (key)
        _shortCuts->setObjectForKey(actionName, identify(key));
    store();
}

ZKEvent* ZKShortCutHandler::getKeyForAction(ZKString* actionName) {
    // Goes backwards, so of several keys the last in the table is the one that menus show.
    for (int32_t index = _shortCuts->getCount(); index-- > 0;)
        if (_shortCuts->getObjects()->getObjectAtIndex(index)->isEqual(actionName))
            return _shortCuts->getKeys()->getObjectAtIndex<ZKEvent>(index);
    return nullptr;
}

ZKString* ZKShortCutHandler::getActionForKey(ZKEvent* key) {
    // Stored choices have passed through identify, so the pressed key must take the same form to
    // be found.
    return _shortCuts->getObjectForKey<ZKString>(identify(key));
}

void ZKShortCutHandler::fillGap(ZKEvent* key, ZKString* actionName) {
    // A default never displaces a choice: the key must be free, and the action must neither have a
    // key nor have lost it.
    if (!_shortCuts->containsKey(key) && !hasAction(actionName) && !_actionsWithoutKey->containsObject(actionName))
        _shortCuts->setObjectForKey(actionName, key);
}

void ZKShortCutHandler::addDefaultShortCut(ZKEvent* key, ZKString* actionName) {
    fillGap(key, actionName);
    // Kept even when fillGap has passed the pair over, since store() and resetToFactoryDefaults()
    // work from the full set.
    _defaults->setObjectForKey(actionName, key);
}

void ZKShortCutHandler::loadActionPoolShortCuts(ZKActionPool* pool) {
    // Takes the pool as it is now; actions registered later need another call.
    for (ZKActionRegistration* registration : ZKEach<ZKActionRegistration>(pool->getRegistrations()))
        if (ZKEvent* key = registration->getKeyEvent(); key && registration->getActionName())
            addDefaultShortCut(key, registration->getActionName());
}

void ZKShortCutHandler::loadMenuShortCuts(ZKMenu* menu) {
    for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems())) {
        ZKString* key = item->getKeyEquivalent();
        if (item->hasSubmenu())
            loadMenuShortCuts(item->getSubmenu());
        else if (key && key->getLength() > 0 && item->getActionName())
            addDefaultShortCut(ZKEvent::createKeyEventWithKeyDescription(key), item->getActionName());
    }
}

void ZKShortCutHandler::updateMenuKeyEquivalents(ZKMenu* menu) {
    // An item shows the key its action has now, and is cleared if the action could have a key but
    // has none. An action known neither to the defaults nor to the pool leaves its item as it was.
    for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems())) {
        ZKString* actionName = item->getActionName();
        if (item->hasSubmenu())
            updateMenuKeyEquivalents(item->getSubmenu());
        else if (ZKEvent* key = actionName ? getKeyForAction(actionName) : nullptr)
            item->setKeyEquivalent(key->getStoredKeyDescription());
        else if (actionName && canHaveKey(actionName))
            item->setKeyEquivalent(nullptr);
    }
}

// -- All of them

bool ZKShortCutHandler::exportToFile(ZKFilePath* path) {
    ZKData* data = ZKNew<ZKArchiver>()->getDataForRootObject(_shortCuts);
    return data && data->writeToFileAtomically(path, true);
}

bool ZKShortCutHandler::importFromFile(ZKFilePath* path) {
    ZKData* data = ZKData::createWithContentsOfFile(path);
    if (!data)
        return false;
    ZKDictionary* shortCuts = nullptr;
    // Data that cannot be unarchived raises, which the caller sees as false.
    try {
        shortCuts = ZKCast<ZKDictionary>(ZKNew<ZKUnarchiver>()->getRootObjectForData(data));
    } catch (ZKException*) {
        return false;
    }
    if (!isShortCutTable(shortCuts))
        return false;
    // Replaces the table instead of merging, and only after the checks, so a failed import changes
    // nothing. Default actions that the file does not name count as being without a key from now
    // on.
    _shortCuts = identifyAll(shortCuts);
    store();
    return true;
}

void ZKShortCutHandler::resetToFactoryDefaults() {
    // A copy, so that later changes do not reach _defaults.
    _shortCuts = ZKDictionary::createWithDictionary(_defaults);
    store();
}

// -- Events

ZKResponder* ZKShortCutHandler::getTargetResponder() {
    // The first responder of the key window comes first, then that window, then the application,
    // which may be null.
    ZKApplication* application = ZKApplication::getApplication();
    ZKWindow* window = application ? application->getKeyWindow() : nullptr;
    if (!window)
        return application;
    ZKResponder* firstResponder = window->getFirstResponder();
    return firstResponder ? firstResponder : window;
}

void ZKShortCutHandler::handleEvent(ZKEvent* event) {
    ZKString* actionName = event->getType() == ZKEvent::KeyDown ? getActionForKey(event) : nullptr;
    if (actionName)
        ZKTakeTypedText(actionName);
    handleEventForResponder(event, getTargetResponder());
}

namespace {

void perform(ZKString* actionName, ZKResponder* responder, ZKObject* isKeyPressed) {
    if (!responder->validateAction(actionName))
        return;
    const ZKRef<ZKAction> action = ZKAction::actionWithName(actionName);
    // Present only for actions that ask for event types: true for the press, false for the
    // release. A repeat has no such entry.
    if (isKeyPressed)
        action->getUserInfo()->setObjectForKey(isKeyPressed, "keyPressed"_zk);
    responder->performAction(action);
}

ZKEvent* getKeyAlone(ZKEvent* key) {
    // Leaves what press and release have in common. If Ctrl+A goes down and Ctrl is let go first,
    // both still give the title 'A' without modifiers. The text is dropped where there is a title,
    // since Shift can change it.
    constexpr int32_t modifiers = ZKEvent::CommandKey | ZKEvent::ShiftKey | ZKEvent::AltKey | ZKEvent::ControlKey;
    const char16_t title = key->getKeyTitleCharacter();
    return ZKEvent::createKeyEvent(ZKEvent::KeyDown, title ? nullptr : key->getKeySequence(),
                                   key->getKeyFlags() & ~modifiers, title);
}

} // namespace

// Ctrl may be up before the key is, and a key that went down in a text has begun nothing here.
ZKRef<ZKString> ZKShortCutHandler::takeActionOfHeldKey(ZKEvent* release) {
    ZKEvent* key = getKeyAlone(release);
    // A reference, because removing the entry may release the name.
    ZKRef<ZKString> actionName = _heldActions->getObjectForKey<ZKString>(key);
    if (actionName)
        _heldActions->removeObjectForKey(key);
    return actionName;
}

// An action may ask to be told of other events than the press of its key, as one that runs while the key is held.
void ZKShortCutHandler::handleEventForResponder(ZKEvent* event, ZKResponder* target) {
    const int32_t type = event->getType();
    const bool isKey = type == ZKEvent::KeyDown || type == ZKEvent::KeyRepeat || type == ZKEvent::KeyUp;
    // Done for every release before anything else, so that no entry outlives its key, even if
    // there is no responder.
    const ZKRef<ZKString> heldAction = type == ZKEvent::KeyUp ? takeActionOfHeldKey(event) : nullptr;
    // The held action goes before the table, as the modifiers may have changed since the press.
    // Repeats and releases are looked up by their press, because the table holds KeyDown events.
    const ZKRef<ZKString> actionName = heldAction ? heldAction.get()
                                       : isKey    ? getActionForKey(event->getKeyDownEvent())
                                                  : nullptr;
    // Holds the responder while the action runs, which might otherwise release it.
    const ZKRef<ZKResponder> responder = target;
    if (!actionName || !responder)
        return Inherited::handleEvent(event);
    if (ZKApplication* application = ZKApplication::getApplication())
        application->clearKeyEventArrived();
    ZKActionRegistration* registration = ZKActionPool::getSharedActionPool()->getRegistrationForAction(actionName);
    ZKList* eventTypes = registration ? registration->getEventTypes() : nullptr;
    if (!eventTypes || eventTypes->getCount() == 0) {
        // Without event types the action runs at the press and at each repeat; the release is
        // swallowed.
        if (type != ZKEvent::KeyUp)
            perform(actionName, responder, nullptr);
    } else if (eventTypes->containsObject(ZKNumber::createWithInt(type)) && (type != ZKEvent::KeyUp || heldAction)) {
        // Entered before the action runs, so that a release during it is matched. Only a press
        // that the action lists gets here, so an action must list KeyDown to be told of KeyUp.
        if (type == ZKEvent::KeyDown)
            _heldActions->setObjectForKey(actionName, getKeyAlone(event));
        perform(actionName, responder,
                type == ZKEvent::KeyRepeat ? nullptr : ZKNumber::createWithBool(type == ZKEvent::KeyDown));
    } else {
        Inherited::handleEvent(event);
    }
}
