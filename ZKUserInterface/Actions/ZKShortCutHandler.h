#pragma once

#include "ZKUserInterface/Application/ZKResponder.h"

class ZKActionPool;

/// Knows which key means which action, and sends the actions of keys that no view has taken.
///
/// The user's own keys are kept in the preferences under "ZKShortCuts". What the application registers at its launch
/// are the defaults, which fill the gaps.
class ZKShortCutHandler : public ZKResponder {
    ZK_OBJECT(ZKShortCutHandler, ZKResponder)
public:
    static ZKShortCutHandler* getSharedShortCutHandler();

    // -- Keys and actions. Keys are events that go down.

    /// An action has one key, and a key one action. Null takes the action's key away.
    void setKeyForAction(ZKEvent* key, ZKString* actionName);
    /// Null when it has none.
    ZKEvent* getKeyForAction(ZKString* actionName);
    ZKString* getActionForKey(ZKEvent* key);

    void addDefaultShortCut(ZKEvent* key, ZKString* actionName);
    void loadActionPoolShortCuts(ZKActionPool* pool);
    /// Those of the menu's items.
    void loadMenuShortCuts(ZKMenu* menu);
    /// Shows the user's keys in the menu. An item that has lost its key answers to none.
    void updateMenuKeyEquivalents(ZKMenu* menu);

    // -- All of them

    /// Both answer whether it could be done.
    virtual bool exportToFile(ZKFilePath* path);
    virtual bool importFromFile(ZKFilePath* path);
    virtual void resetToFactoryDefaults();

    // -- Events

    /// Whom the actions go to.
    virtual ZKResponder* getTargetResponder();
    void handleEvent(ZKEvent* event) override;
    void handleEventForResponder(ZKEvent* event, ZKResponder* responder);

    void initObject() override;

private:
    bool hasAction(ZKString* actionName) { return getKeyForAction(actionName); }
    bool canHaveKey(ZKString* actionName) const;
    void read();
    void fillGap(ZKEvent* defaultKey, ZKString* actionName);
    void store();
    ZKRef<ZKString> takeActionOfHeldKey(ZKEvent* release);

    ZKRef<ZKDictionary> _shortCuts; ///< from keys to the names of actions
    ZKRef<ZKDictionary> _defaults;
    ZKRef<ZKDictionary> _heldActions; ///< from keys that are down, without those held beside them
    ZKRef<ZKList> _actionsWithoutKey; ///< as the user wants it; they get no default either
};
