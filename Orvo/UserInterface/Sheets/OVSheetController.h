#pragma once

#include "ZKUserInterface/Windows/ZKViewController.h"

class OVProcessorController;

/// A sheet over the panel.
class OVSheetController : public ZKViewController {
    ZK_OBJECT(OVSheetController, ZKViewController)
public:
    /// Retained: the panel takes itself away here when its view goes.
    void setProcessorController(OVProcessorController* controller);
    OVProcessorController* getProcessorController() const { return _processorController; }

    /// Sent by buttons. What the sheet has covered goes on.
    void closeSheet(ZKAction* action);
    void handleEvent(ZKEvent* event) override;

protected:
    /// Return, and Escape, when nothing in the sheet wants them.
    virtual void confirm() { closeSheet(nullptr); }
    virtual void dismiss() { closeSheet(nullptr); }
    void endSheet();

private:
    ZKRef<OVProcessorController> _processorController;
};
