#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

class ZKActionRegistration;

/// Actions that belong together, and groups within the group.
class ZKActionGroup : public ZKObject {
    ZK_OBJECT(ZKActionGroup, ZKObject)
public:
    void initWithIdentifier(ZKString* identifier, ZKString* title, ZKActionGroup* parent);
    void addRegistration(ZKActionRegistration* registration) { _registrations.add(registration); }

    ZKString* getIdentifier() const { return _identifier; }
    ZKString* getTitle() const { return _title; }
    /// Null at the top.
    ZKActionGroup* getParent() const { return _parent; }
    ZKList* getSubgroups() const { return _subgroups; }
    ZKList* getRegistrations() const { return _registrations; }
    /// Whether some action here or below may have a key.
    bool hasKeyEquivalents();

private:
    ZKRef<ZKString> _title;
    ZKRef<ZKString> _identifier;
    ZKListOf<ZKActionGroup> _subgroups;
    ZKActionGroup* _parent = nullptr;
    ZKListOf<ZKActionRegistration> _registrations;
};
