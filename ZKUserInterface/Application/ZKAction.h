#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Where an action stands in a drag. Hosts record a movement of a control from its beginning to its end.
enum class ZKActionPhase : int8_t { None, Began, Continues, Ended };

/// A command on its way through the responder chain, with whoever sent it.
///
/// It copies nothing: what it answers is what the sender says at that moment. Senders are not retained, since an action
/// lives only as long as it is handled.
class ZKAction : public ZKObject {
    ZK_OBJECT(ZKAction, ZKObject)
public:
    static ZKAction* actionWithName(ZKString* name);

    /// Its own name, or else that of the matrix, the menu item or the control that sent it.
    ZKString* getName();
    void setName(ZKString* name);
    int32_t getTag();
    /// The index of the chosen control in a matrix, or the control's value.
    int32_t getIntValue();
    float getFloatValue();
    ZKString* getTitle();

    void setControl(ZKControl* control) { _control = control; }
    ZKControl* getControl() const { return _control; }
    void setMenuItem(ZKMenuItem* menuItem) { _menuItem = menuItem; }
    ZKMenuItem* getMenuItem() const { return _menuItem; }
    void setMatrixController(ZKMatrixController* matrixController) { _matrixController = matrixController; }
    void setEvent(ZKEvent* event) { _event = event; }
    ZKEvent* getEvent() const { return _event; }
    void setPhase(ZKActionPhase phase) { _phase = phase; }
    ZKActionPhase getPhase() const { return _phase; }

    /// What else the sender says; never null.
    ZKDictionary* getUserInfo();

private:
    ZKMenuItem* _menuItem = nullptr;
    ZKControl* _control = nullptr;
    ZKMatrixController* _matrixController = nullptr;
    ZKEvent* _event = nullptr;
    ZKActionPhase _phase = ZKActionPhase::None;
    ZKRef<ZKString> _name;
    ZKRef<ZKDictionary> _userInfo;
};
