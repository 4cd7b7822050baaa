/*
 * Holds what is known of one action and turns its key text into the event that ZKShortCutHandler
 * registers as a default.
 */
#include "ZKUserInterface/Actions/ZKActionRegistration.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"

ZK_DESCRIBE(ZKActionRegistration);

void ZKActionRegistration::initWithActionName(ZKString* actionName, ZKString* title, ZKString* keyEquivalent,
                                              ZKDictionary* info, ZKList* eventTypes) {
    _actionName = actionName;
    _title = title;
    _keyEquivalent = keyEquivalent;
    _info = info;
    _eventTypes = eventTypes;
}

ZKEvent* ZKActionRegistration::getKeyEvent() {
    // Null and empty texts both give no event, though only the empty one lets the action be
    // offered for keys.
    const bool hasKey = _keyEquivalent && _keyEquivalent->getLength() > 0;
    return hasKey ? ZKEvent::createKeyEventWithKeyDescription(_keyEquivalent) : nullptr;
}
