/*
 * Builds a tree of action groups in which a new group enters its parent's list and points back
 * with a plain pointer that keeps nothing alive.
 */
#include "ZKUserInterface/Actions/ZKActionGroup.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKActionRegistration.h"

ZK_DESCRIBE(ZKActionGroup);

void ZKActionGroup::initWithIdentifier(ZKString* identifier, ZKString* title, ZKActionGroup* parent) {
    _identifier = identifier;
    _title = title;
    _parent = parent;
    if (parent)
        parent->_subgroups.add(this);
}

bool ZKActionGroup::hasKeyEquivalents() {
    for (ZKActionGroup* group : _subgroups)
        if (group->hasKeyEquivalents())
            return true;
    // An empty key text counts too; only null does not.
    for (ZKActionRegistration* registration : _registrations)
        if (registration->getKeyEquivalent())
            return true;
    return false;
}
