#pragma once

#include "Orvo/UserInterface/Sheets/OVSheetController.h"

/// Says what the instrument is, which version and by whom.
class OVInfoPanelController : public OVSheetController {
    ZK_OBJECT(OVInfoPanelController, OVSheetController)
public:
    void loadView() override;

    // -- Sent by its buttons

    void openKestrelhornWebSite(ZKAction* action);
    void openTarvinoxWebSite(ZKAction* action);

private:
    const char* getPlugInFormat() const;

    ZKRef<ZKLabel> _label; ///< for the version
};
