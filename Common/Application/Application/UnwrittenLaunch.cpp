#include "Common/Application/Application/SXSonopticApplication.h"

#include "ZKFoundation/ZKFoundation.h"

void SXSonopticApplication::registerClasses() {}
ZKString* SXSonopticApplication::getCreatorTypeString() { return "SLDY"_zk; }
ZKDictionary* SXSonopticApplication::getInfoDictionary() { return ZKNew<ZKDictionary>().autorelease(); }
ZKDictionary* SXSonopticApplication::getDefaultLocaleDictionary() {
    return ZKApplication::getDefaultLocaleDictionary();
}
ZKList* SXSonopticApplication::getToneTitles() { return nullptr; }
ZKNumber* SXSonopticApplication::getArrangementFormatVersion() { return nullptr; }
ZKNumber* SXSonopticApplication::getMelodyDefinitionFormatVersion() { return nullptr; }
void SXSonopticApplication::launch() {}
void SXSonopticApplication::showInfoPanelAtLaunch() {}
void SXSonopticApplication::registerFileTypes() {}
void SXSonopticApplication::setUpPreferences() {}
void SXSonopticApplication::attachToTimeManager() {}
void SXSonopticApplication::setUpTransport() {}
void SXSonopticApplication::checkHardware() {}
void SXSonopticApplication::loadAudioPlugIns() {}
void SXSonopticApplication::loadAudioMixer() {}
void SXSonopticApplication::setUpMidi() {}
void SXSonopticApplication::runSetupAssistant() {}
void SXSonopticApplication::setUpAudioHardware() {}
void SXSonopticApplication::registerAppearanceStyles() {}
void SXSonopticApplication::registerActions() {}
void SXSonopticApplication::setUpPreferencePanel() {}
void SXSonopticApplication::setUpMainMenu() {}
void SXSonopticApplication::registerRepresentationTypes() {}
void SXSonopticApplication::addObservers() {}
void SXSonopticApplication::setUpMidiInputQueue() {}
void SXSonopticApplication::checkLastUsedVersion() {}
void SXSonopticApplication::createEmptyDocumentIfNeeded() {}
void SXSonopticApplication::showInitialOnlineHelp() {}
void SXSonopticApplication::updateInspectorMenuItems() {}
void SXSonopticApplication::updateAutoscrollingMenuItem() {}
void SXSonopticApplication::updateMarkerMenus() {}
void SXSonopticApplication::handleEvent(ZKEvent* event) { ZKApplication::handleEvent(event); }
void SXSonopticApplication::handleNotification(ZKNotification* notification) {
    ZKApplication::handleNotification(notification);
}
ZKFileType* SXSonopticApplication::getArrangementFileType() { return nullptr; }
ZKFileType* SXSonopticApplication::getMelodyDefinitionFileType() { return nullptr; }
ZKFileType* SXSonopticApplication::getShortCutFileType() { return nullptr; }
ZKList* SXSonopticApplication::getDocumentFileTypes() { return nullptr; }
ZKDocument* SXSonopticApplication::createNewDocument() { return nullptr; }
void SXSonopticApplication::newDocument() {}
bool SXSonopticApplication::openDocumentWithFilePath(ZKFilePath* path) { return false; }
bool SXSonopticApplication::isOnlyStartupDocumentOpen() { return false; }
ZKList* SXSonopticApplication::getArrangementDocuments() { return ZKNew<ZKList>().autorelease(); }
ZKList* SXSonopticApplication::getAllArrangements() { return ZKNew<ZKList>().autorelease(); }
ZKList* SXSonopticApplication::getAllMelodiesWithNotes() { return ZKNew<ZKList>().autorelease(); }
ZKList* SXSonopticApplication::getAllArrangementWindowControllers() { return ZKNew<ZKList>().autorelease(); }
ZKList* SXSonopticApplication::getAllZoroViews() { return ZKNew<ZKList>().autorelease(); }
ZKList* SXSonopticApplication::getAllEditorViews() { return ZKNew<ZKList>().autorelease(); }
ZKList* SXSonopticApplication::getCurrentDocumentZoroViews() { return ZKNew<ZKList>().autorelease(); }
SXArrangementDocument* SXSonopticApplication::getDocumentOfArrangement(SXArrangement* arrangement) { return nullptr; }
SXArrangementDocument* SXSonopticApplication::getDocumentWithFilePath(ZKFilePath* path) { return nullptr; }
void SXSonopticApplication::closeOtherArrangementDocuments(ZKDocument* document) {}
void SXSonopticApplication::setCurrentController(SXZoroViewController* controller) {}
SXArrangementDocument* SXSonopticApplication::getCurrentDocument() { return nullptr; }
SXZoroView* SXSonopticApplication::getCurrentZoroView() { return nullptr; }
SXMelody* SXSonopticApplication::getCurrentMelody() { return nullptr; }
ZKAudioMixer* SXSonopticApplication::getCurrentAudioMixer() { return nullptr; }
SXEditorController* SXSonopticApplication::getCurrentEditorController() { return nullptr; }
SXEditorController* SXSonopticApplication::getEditorControllerShowingMelody(SXMelody* melody) { return nullptr; }
SXArrangementController* SXSonopticApplication::showArrangementController() { return nullptr; }
SXArrangementController* SXSonopticApplication::showArrangementControllerOfDocument(ZKDocument* document) {
    return nullptr;
}
void SXSonopticApplication::removeMelodyFromEditors(SXMelody* melody) {}
void SXSonopticApplication::selectTrackInArrangementWindow(int32_t trackIndex) {}
void SXSonopticApplication::openEditorForTrack(int32_t trackIndex, ZKString* position) {}
void SXSonopticApplication::scrollToMarkerAtIndex(int32_t index) {}
void SXSonopticApplication::showToneScalePanel() {}
void SXSonopticApplication::updateDeviceDocument() {}
void SXSonopticApplication::setMixerAudioDevice(ZKAudioMixer* mixer) {}
double SXSonopticApplication::getCurrentPosition() const { return 0; }
void SXSonopticApplication::setCurrentPosition(double time) {}
void SXSonopticApplication::setCurrentPositionAndScroll(double time, bool scrolls) {}
void SXSonopticApplication::moveCurrentPosition(double difference) {}
void SXSonopticApplication::setPositionFromTimeTrackStart(double offset) {}
double SXSonopticApplication::getPlayRangeStart() { return 0; }
double SXSonopticApplication::getPlayRangeEnd() { return 0; }
void SXSonopticApplication::setPlayRange(double start, double end, bool snaps) {}
void SXSonopticApplication::setPlayRangeStart(double time) {}
void SXSonopticApplication::setPlayRangeEnd(double time) {}
bool SXSonopticApplication::getLoopMode() { return false; }
void SXSonopticApplication::setLoopMode(bool loops) {}
bool SXSonopticApplication::isClickActive() { return false; }
void SXSonopticApplication::setClickActive(bool isActive) {}
void SXSonopticApplication::updateCycleFromPlayRange() {}
void SXSonopticApplication::resyncPlaybackIfPlaying() {}
void SXSonopticApplication::setArrangementPitch(float pitch) {}
void SXSonopticApplication::resetArrangementPitch() {}
void SXSonopticApplication::setArrangementFormant(float formant) {}
double SXSonopticApplication::setPlayTempoFromBPM(double tempo) { return 0; }
void SXSonopticApplication::resetPlayTempo() {}
void SXSonopticApplication::resetTimeScaleKeepingPosition(bool keepsPlayRange) {}
void SXSonopticApplication::setTestParameter(int32_t index, float value) {}
float SXSonopticApplication::getTestParameter(int32_t index) { return 0; }
void SXSonopticApplication::setTransportPlayRangeInSeconds(double start, double end) {}
void SXSonopticApplication::setTransportStartToCurrentPosition() {}
bool SXSonopticApplication::isPlaying() { return false; }
double SXSonopticApplication::getTransportTime() { return 0; }
void SXSonopticApplication::togglePlaying() {}
void SXSonopticApplication::setPlayRange(double startTime, double endTime) {}
bool SXSonopticApplication::canLocate() { return true; }
void SXSonopticApplication::locateToTime(double seconds) {}
void SXSonopticApplication::startScrubbing() {}
void SXSonopticApplication::startNotePreview() {}
void SXSonopticApplication::setNotePreviewTime(double seconds) {}
void SXSonopticApplication::closePendingEdits() {}
ZKList* SXSonopticApplication::getTimeMap() { return nullptr; }
ZKList* SXSonopticApplication::getMidiOutputNames() { return SXTransportServices::getMidiOutputNames(); }
ZKList* SXSonopticApplication::getMidiReWireDeviceNames() { return SXTransportServices::getMidiReWireDeviceNames(); }
