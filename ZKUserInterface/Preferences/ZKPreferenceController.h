#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Application/ZKResponder.h"

/// Lets the user change one entry of the preferences: a row of the preferences panel.
///
/// The panel asks for the size, has the controls made in its window, and has them removed when it shows another page.
class ZKPreferenceController : public ZKResponder {
    ZK_OBJECT(ZKPreferenceController, ZKResponder)
public:
    void setKey(ZKString* key);
    ZKString* getKey() const { return _key; }
    void setTitle(ZKString* title);
    ZKString* getTitle() const { return _title; }

    /// What the preferences hold, or null.
    ZKObject* getValue() const;
    /// Null removes it. Observers of "ZKPreferencesPanelDidChangeNotification" are told the key.
    void setValue(ZKObject* value);

    /// Shows the value in the controls.
    virtual void updateControls() {}
    virtual ZKSize getSizeForWidth(float width, float height) { return {width, 30}; }
    /// Subclasses call the inherited one first.
    virtual void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height);
    /// Takes away what was added. Subclasses call the inherited one last.
    virtual void removeControls();

protected:
    /// Null while the controls are not shown.
    ZKPreferencesPanel* getPreferencesPanel() const { return _preferencesController; }
    /// Puts a control into the panel. Its action, if it has one, comes to this controller.
    void addControl(ZKControl* control, ZKRect frame, int32_t autoresizingMask = 0, ZKString* actionName = nullptr);
    /// For one that is not always there.
    void removeControl(ZKControl* control);

private:
    ZKRef<ZKString> _key;
    ZKRef<ZKString> _title;
    ZKRef<ZKPreferencesPanel> _preferencesController;
    ZKListOf<ZKControl> _controls;
};
