#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

/// A window for experiments: twenty numbers of the current arrangement that a sound engine under test may read. It can
/// call them by what some engine takes them for.
class SXTestParamController : public ZKWindowController {
    ZK_OBJECT(SXTestParamController, ZKWindowController)
public:
    /// With its window, which is there from the first time on.
    static SXTestParamController* getSharedController();

    void initObject() override;
    void releaseObjects() override;
    void openWindow() override;
    /// Brings it to the front, with the numbers of the arrangement that is the current one now.
    void showPanel();
    /// Does nothing while nobody sees it.
    void refreshValues();
    void updateLabels();

    void handleNotification(ZKNotification* notification) override;
    void performAction(ZKAction* action) override;

private:
    void showValues();

    ZKListOf<ZKTextField> _valueFields;
    ZKListOf<ZKLabel> _valueLabels;
    ZKRef<ZKPopUpButton> _algorithmPopUp;
    ZKRef<ZKPopUpButton> _secondPopUp; ///< for what comes next
};
