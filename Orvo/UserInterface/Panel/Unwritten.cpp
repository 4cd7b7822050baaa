// Bodies that are still to be written. Each leaves this file when it gets its own.
#include "Orvo/UserInterface/Panel/OVProcessorController.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

void OVProcessorController::initObject() {}
void OVProcessorController::releaseObjects() {}
void OVProcessorController::loadView() {}
void OVProcessorController::closeAndDetach() {}
void OVProcessorController::willRemoveView() {}
void OVProcessorController::handleNotification(ZKNotification*) {}
void OVProcessorController::handleEvent(ZKEvent*) {}
// The setup sheet forwards its parameter value, target and key zone actions to this method, so one
// entry receives three kinds of action.
void OVProcessorController::performAction(ZKAction*) {}
// Empty braces value-initialize the result: false for a bool, 0 for an int32_t and null for a
// pointer.
bool OVProcessorController::validateAction(ZKString*) { return {}; }
// On null, takeAutosyncTempo and showParameterValue of the setup sheet leave everything as it is.
OVInstrument* OVProcessorController::getInstrument() { return {}; }
// On null, refresh of the setup sheet does not touch the tempo switch.
OVProgram* OVProcessorController::getProgram() { return {}; }
void OVProcessorController::processorDidChange(int32_t) {}
void OVProcessorController::updateAllControls() {}
void OVProcessorController::updateProgramControls() {}
void OVProcessorController::updateKeyMappingControls() {}
void OVProcessorController::selectKey(int32_t) {}
void OVProcessorController::clearSelectedKey() {}
void OVProcessorController::showSelectedPhraseInEditor() {}
void OVProcessorController::reloadSoundbanks() {}
// The agreement sheet calls this when the last soundbank that waited was accepted.
void OVProcessorController::runSetupSheet() {}
void OVProcessorController::runInfoSheet() {}
OVAgreementController* OVProcessorController::getAgreementController() { return {}; }
// The setup and agreement sheets pass null. The soundbank whose text appears is the first of the
// agreement controller's pending list, which its viewWasInstalled reads.
void OVProcessorController::showAgreementForSoundbank(OVSoundbank*) {}
void OVProcessorController::exportSelectedKeyAsSound() {}
void OVProcessorController::finishSoundExport() {}
OVExportMidiSettings* OVProcessorController::getMidiExportSettings() { return {}; }
// The MIDI export sheet calls this after it has stored the settings and ended itself.
void OVProcessorController::exportSelectedKeyAsMidi() {}
int32_t OVProcessorController::getNumberOfRows(ZKTableView*) { return {}; }
ZKObject* OVProcessorController::getObjectValue(ZKTableView*, int32_t, ZKTableColumn*) { return {}; }
void OVProcessorController::setObjectValue(ZKTableView*, ZKObject*, int32_t, ZKTableColumn*) {}
bool OVProcessorController::writeRowsToPasteboard(ZKTableView*, ZKPasteboard*) { return {}; }
int32_t OVProcessorController::validateDrop(ZKTableView*, ZKPasteboard*, int32_t) { return {}; }
bool OVProcessorController::acceptDrop(ZKTableView*, ZKPasteboard*, int32_t) { return {}; }
ZKList* OVProcessorController::browserChildrenOfItem(ZKBrowser*, ZKObject*) { return {}; }
ZKString* OVProcessorController::browserTitleOfItem(ZKBrowser*, ZKObject*) { return {}; }
bool OVProcessorController::browserIsItemExpandable(ZKBrowser*, ZKObject*) { return {}; }
bool OVProcessorController::browserWriteItemsToPasteboard(ZKBrowser*, ZKList*, ZKPasteboard*) { return {}; }
void OVProcessorController::tabViewDidSelectItem(ZKTabView*, ZKTabViewItem*) {}

ZK_DESCRIBE(OVProcessorController);
