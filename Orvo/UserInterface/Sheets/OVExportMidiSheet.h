#pragma once

#include "Orvo/UserInterface/Sheets/OVSheetController.h"

class OVExportMidiSettings;

/// Asks how the notes of a key are to be written before the panel writes them.
///
///     OVExportMidiSheet* sheet = OVExportMidiSheet::createSheet();
///     sheet->setProcessorController(panel);
///     sheet->setSettings(panel->getMidiExportSettings());
///     rootView->beginSheet(sheet);
class OVExportMidiSheet : public OVSheetController {
    ZK_OBJECT(OVExportMidiSheet, OVSheetController)
public:
    static OVExportMidiSheet* createSheet();

    /// The user changes the object itself.
    void setSettings(OVExportMidiSettings* settings);
    void loadView() override;
    void breakResponderChain() override;

    // -- Sent by its buttons

    void performCancel(ZKAction* action);
    void performExport(ZKAction* action);

protected:
    void confirm() override { performExport(nullptr); }
    void dismiss() override { performCancel(nullptr); }

private:
    ZKRef<ZKDisplayGroup> _displayGroup;
};
