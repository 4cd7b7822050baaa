#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

class ZKLocale;

/// Items in order, shown when the user asks for them. Before that each item is enabled or not, as its target can
/// perform its action.
class ZKMenu : public ZKObject {
    ZK_OBJECT(ZKMenu, ZKObject)
public:
    // -- Items

    void addItem(ZKMenuItem* item);
    void insertItemAtIndex(ZKMenuItem* item, int32_t index);
    ZKMenuItem* addItemWithTitle(ZKString* title, ZKString* actionName);
    ZKMenuItem* addItemWithKeyEquivalent(ZKString* title, ZKString* actionName, ZKString* keyEquivalent);
    ZKMenuItem* addItemWithResponder(ZKString* title, ZKString* actionName, ZKString* keyEquivalent,
                                     ZKResponder* responder);
    void addSeparatorItem();
    void removeItem(ZKMenuItem* item);
    void removeAllItems();
    ZKList* getItems() const { return _items; }
    int32_t getNumberOfItems() const { return _items.getCount(); }
    ZKMenuItem* getItemAtIndex(int32_t index) const;
    ZKMenuItem* getLastItem() const { return _items.getLast(); }
    int32_t getIndexOfItem(ZKMenuItem* item) const { return _items.indexOf(item); }
    ZKMenuItem* getItemWithTitle(ZKString* title) const;
    /// Submenus are searched too.
    ZKMenuItem* getItemWithActionName(ZKString* name) const;
    bool hasSubmenus() const;

    // -- Settings

    void setAutoenablesItems(bool autoenables) { _autoenablesItems = autoenables; }
    bool getAutoenablesItems() const { return _autoenablesItems; }
    /// Whether a choice is carried out only after the menu has gone.
    void setSendsActionsAsynchronously(bool isAsynchronous) { _sendsActionsAsynchronously = isAsynchronous; }
    bool getSendsActionsAsynchronously() const { return _sendsActionsAsynchronously; }
    bool isMenuBar() const { return _isMenuBar; }
    void update();
    virtual void localize(ZKLocale* locale, ZKString* table);

    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKListOf<ZKMenuItem> _items;
    bool _autoenablesItems = true;
    bool _isMenuBar = false;
    bool _sendsActionsAsynchronously = false;
    ZKRef<ZKString> _localizationHint;
    bool _localizesTitle = true;
};
