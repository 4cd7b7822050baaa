#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <functional>
#include <vector>

/// How a menu is shown.
struct ZKPopUpOptions {
    /// The item that stands at the place that was asked for, highlighted.
    int32_t selectedIndex = -1;
    ZKSize minimumSize{1, 1};
    /// Null is the appearance's.
    ZKFont* font = nullptr;
    int32_t textAlignment = 255;
    /// On whose behalf it is shown: what is chosen acts for it.
    ZKControl* control = nullptr;
    /// Where it was asked for, if not by a control. The menu closes with the window of either.
    ZKView* view = nullptr;
    /// The way to the present choice, from menu to submenu.
    std::vector<int32_t> markedPath{};
    /// Beside the titles, as in the menus of a window.
    bool showsKeys = false;
    /// Of the title that the menu hangs from. Without room below, it stands above it.
    float titleHeight = 0;
    /// Asked about what means nothing to the menu: true closes it.
    std::function<bool(ZKEvent* event)> closesWith{};
};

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
    /// Shows the menu at a place on the screen until the user has chosen something or nothing, and carries the choice
    /// out. Answers the chosen item, or null.
    ZKMenuItem* popUp(ZKPoint place, const ZKPopUpOptions& options = {});
    bool isOpen() const { return _isOpen; }
    /// Closes every menu that is shown, or those that were asked for in a window. Nothing is chosen.
    static void cancelTracking(const ZKRootView* rootView = nullptr);
    virtual void localize(ZKLocale* locale, ZKString* table);

    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKListOf<ZKMenuItem> _items;
    bool _autoenablesItems = true;
    bool _isMenuBar = false;
    bool _sendsActionsAsynchronously = false;
    bool _isOpen = false;
    ZKRef<ZKString> _localizationHint;
    bool _localizesTitle = true;
};
