#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Application/ZKActionSender.h"
#include "ZKUserInterface/Application/ZKResponder.h"

/// Makes one choice of controls that may stand anywhere: the one that was clicked last is on, all others are off. Then
/// it sends an action of its own, with the index of that control as the value.
///
/// The controls and their controller retain each other until `breakResponderChain`.
class ZKMatrixController : public ZKResponder, public ZKActionSender {
    ZK_OBJECT(ZKMatrixController, ZKResponder)
public:
    void addControl(ZKControl* control);
    void insertControlAtIndex(ZKControl* control, int32_t index);
    ZKList* getControls() const { return _controls; }
    /// Takes them over from wherever they are.
    void installControlsInView(ZKView* view);
    void removeControlsFromSuperview();

    void selectControl(ZKControl* control);
    /// Null for none.
    ZKControl* getSelectedControl() const;
    /// -1 for none: then the controls are neither on nor off.
    void setSelectedIndex(int32_t selectedRow);
    int32_t getSelectedIndex() const;
    void setObjectValue(ZKObject* object);

    void setActionName(ZKString* name) { _actionName = name; }
    ZKString* getActionName() override { return _actionName; }
    int32_t getIntValue() override { return getSelectedIndex(); }
    void setResponder(ZKResponder* responder);

    ZKResponder* getNextResponder() override { return _responder; }
    void performAction(ZKAction* action) override;
    void breakResponderChain() override;

private:
    void setValueOfControls(int32_t value);

    ZKRef<ZKString> _actionName;
    ZKListOf<ZKControl> _controls;
    ZKRef<ZKResponder> _responder;
};
