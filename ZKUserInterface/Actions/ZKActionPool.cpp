/*
 * Keeps the actions of the application in a flat list and in a tree of groups, and builds menus
 * from that tree. Filling depends on order: addGroup makes its group the current one, and the
 * actions that follow join it until the next addGroup. Questions walk the lists and take the first
 * match. Menus are made when asked for, by getMenuForGroup and addGroupItems calling each other,
 * and are then kept.
 */
#include "ZKUserInterface/Actions/ZKActionPool.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKActionGroup.h"
#include "ZKUserInterface/Actions/ZKActionRegistration.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"

ZK_DESCRIBE(ZKActionPool);

ZKActionPool* ZKActionPool::getSharedActionPool() {
    // Made at the first call. detach() gives the reference away, so the pool is never released.
    static ZKActionPool* const pool = ZKNew<ZKActionPool>().detach();
    return pool;
}

void ZKActionPool::initObject() {
    Inherited::initObject();
    _keyReleaseSensitiveActions = ZKNew<ZKList>();
    _keyActionMenus = ZKNew<ZKDictionary>();
    _actionMenus = ZKNew<ZKDictionary>();
}

// -- Filling it

void ZKActionPool::addGroup(ZKString* identifier, ZKString* title, ZKString* parentIdentifier) {
    // A parent must be added before its groups. Identifiers should differ, because menus look
    // groups up by them again and the first match wins.
    ZKActionGroup* otherGroup = parentIdentifier ? getGroupWithIdentifier(parentIdentifier) : nullptr;
    if (parentIdentifier)
        ZKAssert(otherGroup);
    const ZKRef<ZKActionGroup> group = ZKNew<ZKActionGroup>();
    group->initWithIdentifier(identifier, title, otherGroup);
    _allGroups.add(group);
    // Nested groups stay out of this list, as they are reached through their parents; otherwise
    // they would appear twice in the menu of all groups.
    if (!otherGroup)
        _topGroups.add(group);
    // A plain pointer, which relies on _allGroups to keep the group.
    _currentGroup = group;
}

void ZKActionPool::addAction(ZKString* actionName, ZKString* title, ZKString* keyEquivalent) {
    addActionWithInfoAndEventTypes(actionName, title, keyEquivalent, nullptr, nullptr);
}

void ZKActionPool::addActionWithInfo(ZKString* actionName, ZKString* title, ZKString* keyEquivalent,
                                     ZKDictionary* info) {
    addActionWithInfoAndEventTypes(actionName, title, keyEquivalent, info, nullptr);
}

void ZKActionPool::addActionWithInfoAndEventTypes(ZKString* actionName, ZKString* title, ZKString* keyEquivalent,
                                                  ZKDictionary* info, ZKList* eventTypes) {
    const ZKRef<ZKActionRegistration> registration = ZKNew<ZKActionRegistration>();
    registration->initWithActionName(actionName, title, keyEquivalent, info, eventTypes);
    _registrations.add(registration);
    // An action added before the first group is found by its name but appears in no menu.
    if (_currentGroup)
        _currentGroup->addRegistration(registration);
    // Gathers the names here, so that isKeyReleaseSensitive needs no search through the
    // registrations.
    if (eventTypes && eventTypes->containsObject(ZKNumber::createWithInt(ZKEvent::KeyUp)))
        _keyReleaseSensitiveActions->addObject(actionName);
}

// -- Questions

ZKActionGroup* ZKActionPool::getGroupWithIdentifier(ZKString* identifier) {
    for (ZKActionGroup* group : _allGroups)
        if (group->getIdentifier()->isEqual(identifier))
            return group;
    return nullptr;
}

ZKActionRegistration* ZKActionPool::getRegistrationForAction(ZKString* actionName) {
    // A registration may lack a name, and is then passed over.
    for (ZKActionRegistration* registration : _registrations)
        if (registration->getActionName() && registration->getActionName()->isEqual(actionName))
            return registration;
    return nullptr;
}

ZKString* ZKActionPool::getTitleForAction(ZKString* actionName) {
    ZKActionRegistration* registration = getRegistrationForAction(actionName);
    return registration ? registration->getTitle() : nullptr;
}

bool ZKActionPool::actionHasInfoForKey(ZKString* actionName, ZKString* key) {
    ZKActionRegistration* registration = getRegistrationForAction(actionName);
    return registration && registration->getInfo() && registration->getInfo()->containsKey(key);
}

bool ZKActionPool::isKeyReleaseSensitive(ZKString* actionName) {
    return _keyReleaseSensitiveActions->containsObject(actionName);
}

// -- Menus

namespace {

void addActionItem(ZKMenu* menu, ZKString* title, ZKString* actionName) {
    menu->addItemWithTitle(title, "ZKActionPoolMenuAction"_zk)->setTagObject(actionName);
}

} // namespace

void ZKActionPool::addGroupItems(ZKMenu* menu, ZKList* groups, bool onlyWithKeyEquivalents) {
    // A group without keys is left out with all that lies below it, which hasKeyEquivalents has
    // searched too. The items only open submenus, so they have no action.
    for (ZKActionGroup* group : ZKEach<ZKActionGroup>(groups))
        if (!onlyWithKeyEquivalents || group->hasKeyEquivalents())
            menu->addItemWithTitle(group->getTitle(), nullptr)
                ->setSubmenu(getMenuForGroup(group->getIdentifier(), onlyWithKeyEquivalents));
}

// They are made once: what is registered later does not appear in them.
ZKMenu* ZKActionPool::getMenuForGroup(ZKString* identifier, bool onlyWithKeyEquivalents) {
    // Null asks for the menu of all groups, while an unknown identifier gives null.
    ZKActionGroup* group = identifier ? getGroupWithIdentifier(identifier) : nullptr;
    if (identifier && !group)
        return nullptr;
    // The same group can have two different menus, so each kind has its own dictionary.
    ZKDictionary* menus = onlyWithKeyEquivalents ? _keyActionMenus : _actionMenus;
    // Null needs a key of its own here, so no group may be called "_MAIN".
    ZKString* key = identifier ? identifier : "_MAIN"_zk;
    if (auto* menu = menus->getObjectForKey<ZKMenu>(key))
        return menu;
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    menu->setAutoenablesItems(false);
    if (group) {
        for (ZKActionRegistration* registration : ZKEach<ZKActionRegistration>(group->getRegistrations()))
            if (!onlyWithKeyEquivalents || registration->getKeyEquivalent())
                addActionItem(menu, registration->getTitle(), registration->getActionName());
        if (group->getSubgroups()->getCount() > 0 && group->getRegistrations()->getCount() > 0)
            menu->addSeparatorItem();
    } else {
        // The blank item carries a null tag object, by which the user chooses no action.
        addActionItem(menu, " "_zk, nullptr);
    }
    // Makes and keeps the menus of all groups below on the way, so a later request for one of them
    // gets the very menu that hangs here as a submenu.
    addGroupItems(menu, group ? group->getSubgroups() : getGroups(), onlyWithKeyEquivalents);
    menus->setObjectForKey(menu, key);
    return menu;
}
