#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

class ZKActionGroup;
class ZKActionRegistration;

/// All actions that the user can invoke by keys, menus and controllers, in groups. The application fills it at its
/// launch:
///
///     pool->addGroup("EditActionGroup"_zk, ZKLocalizedString("Edit", "Application"), nullptr);
///     pool->addAction("ZKCut"_zk, ZKLocalizedString("Cut", "Application"), "Command-x"_zk);
class ZKActionPool : public ZKObject {
    ZK_OBJECT(ZKActionPool, ZKObject)
public:
    static ZKActionPool* getSharedActionPool();

    // -- Filling it. For titles, key equivalents and the rest see ZKActionRegistration.

    /// The actions that follow go into it.
    void addGroup(ZKString* identifier, ZKString* title, ZKString* parentIdentifier);
    void addAction(ZKString* actionName, ZKString* title, ZKString* keyEquivalent);
    void addActionWithInfo(ZKString* actionName, ZKString* title, ZKString* keyEquivalent, ZKDictionary* info);
    void addActionWithInfoAndEventTypes(ZKString* actionName, ZKString* title, ZKString* keyEquivalent,
                                        ZKDictionary* info, ZKList* eventTypes);

    // -- Questions

    /// Those at the top.
    ZKList* getGroups() const { return _topGroups; }
    ZKList* getRegistrations() const { return _registrations; }
    ZKActionGroup* getGroupWithIdentifier(ZKString* identifier);
    ZKActionRegistration* getRegistrationForAction(ZKString* actionName);
    ZKString* getTitleForAction(ZKString* actionName);
    bool actionHasInfoForKey(ZKString* actionName, ZKString* key);
    bool isKeyReleaseSensitive(ZKString* actionName);

    // -- Menus to choose an action from. Their items send "ZKActionPoolMenuAction"; the name of the chosen action is
    // the tag object of the item, null for none.

    /// Null stands for all groups.
    ZKMenu* getMenuForGroup(ZKString* identifier, bool onlyWithKeyEquivalents);
    ZKMenu* getKeyActionMenuForGroup(ZKString* identifier) { return getMenuForGroup(identifier, true); }
    ZKMenu* getActionMenuForGroup(ZKString* identifier) { return getMenuForGroup(identifier, false); }

    void initObject() override;

private:
    void addGroupItems(ZKMenu* menu, ZKList* groups, bool onlyWithKeyEquivalents);

    ZKListOf<ZKActionGroup> _allGroups;
    ZKListOf<ZKActionGroup> _topGroups;
    ZKListOf<ZKActionRegistration> _registrations;
    ZKRef<ZKList> _keyReleaseSensitiveActions;
    ZKRef<ZKDictionary> _keyActionMenus; ///< by the identifiers of their groups
    ZKRef<ZKDictionary> _actionMenus;
    ZKActionGroup* _currentGroup = nullptr;
};
