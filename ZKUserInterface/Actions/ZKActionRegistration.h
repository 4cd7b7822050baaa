#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// One action that the user can invoke: its name for responders and its title for him.
class ZKActionRegistration : public ZKObject {
    ZK_OBJECT(ZKActionRegistration, ZKObject)
public:
    void initWithActionName(ZKString* actionName, ZKString* title, ZKString* keyEquivalent, ZKDictionary* info,
                            ZKList* eventTypes);

    ZKString* getActionName() const { return _actionName; }
    ZKString* getTitle() const { return _title; }
    /// An empty text is for an action without a key that may get one. Null is for one that is not offered for keys.
    ZKString* getKeyEquivalent() const { return _keyEquivalent; }
    ZKDictionary* getInfo() const { return _info; }
    /// Numbers of event types, for an action that hears when its key is let go. Null for most.
    ZKList* getEventTypes() const { return _eventTypes; }
    /// The press of its key, or null.
    ZKEvent* getKeyEvent();

private:
    ZKRef<ZKString> _title;
    ZKRef<ZKString> _actionName;
    ZKRef<ZKString> _keyEquivalent;
    ZKRef<ZKDictionary> _info;
    ZKRef<ZKList> _eventTypes;
};
