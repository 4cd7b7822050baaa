#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/Application/ZKActionSender.h"

/// One line of a menu: a title, and the action that choosing it sends.
class ZKMenuItem : public ZKObject, public ZKActionSender {
    ZK_OBJECT(ZKMenuItem, ZKObject)
public:
    void setTitle(ZKString* title);
    ZKString* getTitle() override { return _title; }
    /// Looks know a line between items by its title, "-". Somebody may have given that name to what can be chosen.
    ZKString* getShownTitle();
    void setActionName(ZKString* name);
    ZKString* getActionName() override { return _actionName; }
    /// In words, such as "Command-o".
    void setKeyEquivalent(ZKString* keyEquivalent) { _keyEquivalent = keyEquivalent; }
    ZKString* getKeyEquivalent() const { return _keyEquivalent; }
    /// The same for the user, such as "Ctrl+O". Null when it has none.
    ZKString* getKeyText();
    void setTag(int32_t tag) { _tag = tag; }
    int32_t getTag() override { return _tag; }
    /// An object in place of the number; it is not archived.
    void setTagObject(ZKObject* object) { _tagObject = object; }
    ZKObject* getTagObject() const { return _tagObject; }
    void setEnabled(bool isEnabled) { _isEnabled = isEnabled; }
    bool isEnabled() const { return _isEnabled; }
    void setChecked(bool isChecked) { _isChecked = isChecked; }
    bool isChecked() const { return _isChecked; }
    void setIsSeparator(bool isSeparator);
    bool isSeparatorItem() const;
    void setSubmenu(ZKMenu* submenu) { _submenu = submenu; }
    ZKMenu* getSubmenu() const { return _submenu; }
    bool hasSubmenu() const { return _submenu; }
    /// The menu that it stands in.
    void setMenu(ZKMenu* menu) { _menu = menu; }
    ZKMenu* getMenu() const { return _menu; }
    ZKDictionary* getUserInfo();

    /// Whom the action goes to; without one it is the first responder.
    void setResponder(ZKResponder* responder) { _responder = responder; }
    ZKResponder* getResponder() const { return _responder; }
    /// On whose behalf the menu is shown, for the next choice alone.
    void setControl(ZKControl* control) { _control = control; }

    /// Null when nobody can be asked.
    ZKResponder* getValidationTarget();
    /// Enables the item when its target can perform the action.
    void update();
    void performAction();
    /// The same, after what is being done now.
    void performActionAsynchronously();
    virtual void localize(ZKLocale* locale, ZKString* table);

    ZKString* getObjectDescription() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    bool _isEnabled = true;
    bool _isChecked = false;
    int32_t _tag = 0;
    ZKRef<ZKString> _actionName;
    ZKRef<ZKString> _title;
    ZKRef<ZKString> _keyEquivalent;
    ZKRef<ZKResponder> _responder;
    ZKRef<ZKMenu> _submenu;
    ZKMenu* _menu = nullptr;
    ZKRef<ZKString> _localizationHint;
    bool _localizesTitle = true;
    ZKRef<ZKControl> _control;
    ZKRef<ZKObject> _tagObject;
    ZKRef<ZKDictionary> _userInfo;
};
