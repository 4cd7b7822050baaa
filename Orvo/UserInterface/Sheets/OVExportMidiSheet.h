#pragma once

#include "ZKUserInterface/Windows/ZKViewController.h"

class OVExportMidiSettings;
class OVProcessorController;

/// Asks how the notes of a key are to be written before the panel writes them.
///
///     OVExportMidiSheet* sheet = OVExportMidiSheet::createSheet();
///     sheet->setProcessorController(panel);
///     sheet->setSettings(panel->getMidiExportSettings());
///     rootView->beginSheet(sheet);
class OVExportMidiSheet : public ZKViewController {
    ZK_OBJECT(OVExportMidiSheet, ZKViewController)
public:
    static OVExportMidiSheet* createSheet();

    void setProcessorController(OVProcessorController* controller);
    /// The user changes the object itself.
    void setSettings(OVExportMidiSettings* settings);

    // -- Sent by its buttons

    void performCancel(ZKAction* action);
    void performExport(ZKAction* action);

private:
    ZKRef<ZKDisplayGroup> _displayGroup;
    ZKRef<OVProcessorController> _processorController;
};
