/*
 * Lets the user edit a settings object in a sheet and then starts the export. setSettings hands
 * the object to the display group that the controls are bound to. Both buttons leave through
 * performCancel, which ends the sheet and breaks the responder chain; performExport stores the
 * settings before that and calls the panel after it.
 */
#include "Orvo/UserInterface/Sheets/OVExportMidiSheet.h"

#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "Orvo/UserInterface/Sheets/OVExportMidiSettings.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"

ZK_DESCRIBE(OVExportMidiSheet)
    .toOne<&OVExportMidiSheet::_displayGroup>("_displayGroup", "ZKDisplayGroup")
    .method<&OVExportMidiSheet::performCancel>("performCancel")
    .method<&OVExportMidiSheet::performExport>("performExport");

OVExportMidiSheet* OVExportMidiSheet::createSheet() { return ZKNew<OVExportMidiSheet>().autorelease(); }

void OVExportMidiSheet::loadView() { loadViewFromUserInterface("ExportMidi"_zk); }

// Controls and what binds them hold each other.
void OVExportMidiSheet::breakResponderChain() {
    // The local reference keeps the group alive during the call, even if the field is cleared
    // meanwhile.
    if (const ZKRef<ZKDisplayGroup> group = _displayGroup)
        group->breakResponderChain();
    Inherited::breakResponderChain();
}

void OVExportMidiSheet::setSettings(OVExportMidiSettings* settings) {
    // Called for its effect: the view has to be loaded before _displayGroup is connected and can
    // take the object.
    getView();
    if (_displayGroup)
        _displayGroup->setObject(settings);
}

void OVExportMidiSheet::performCancel(ZKAction*) {
    const ZKRef<OVExportMidiSheet> self = this;
    endSheet();
    breakResponderChain();
}

void OVExportMidiSheet::performExport(ZKAction*) {
    const ZKRef<OVExportMidiSheet> self = this;
    // The settings are fetched while the group is still intact, as performCancel breaks its chain.
    if (auto* settings = _displayGroup ? ZKCast<OVExportMidiSettings>(_displayGroup->getObject()) : nullptr)
        settings->writeToPreferences();
    // This undoes nothing: the user's changes are already in the settings object and stored.
    performCancel(nullptr);
    if (getProcessorController())
        getProcessorController()->exportSelectedKeyAsMidi();
}
