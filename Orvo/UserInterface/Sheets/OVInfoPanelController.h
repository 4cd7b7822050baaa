#pragma once

#include "ZKUserInterface/Windows/ZKViewController.h"

class OVProcessorController;

/// Says what the instrument is, which version and by whom, as a sheet over the panel.
class OVInfoPanelController : public ZKViewController {
    ZK_OBJECT(OVInfoPanelController, ZKViewController)
public:
    /// Retained: the panel takes itself away here when its view goes.
    void setProcessorController(OVProcessorController* controller);

    void loadView() override;

    // -- Sent by its buttons

    void closeSheet(ZKAction* action);
    void openKestrelhornWebSite(ZKAction* action);
    void openTarvinoxWebSite(ZKAction* action);

private:
    ZKRef<ZKLabel> _label; ///< for the version
    ZKRef<OVProcessorController> _processorController;
};
