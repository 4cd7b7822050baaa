/*
 * Gives the application object its plain answers: each body is empty, returns a constant, or hands
 * the call on to ZKApplication or ZKAudioTimeManagerDelegate. No member is read or written here,
 * so these bodies need no order of calls, and a setter leaves nothing behind for a getter to find.
 * Objects, lists and paths are answered with nullptr instead of an empty object, so a caller has
 * to test the pointer before it uses it. Arguments that are not passed on are not touched either,
 * and may be null.
 */
#include "Common/Application/Application/SXSonopticApplication.h"

// What is still to be written of the actions, the transport, scripts and help.

#include "ZKFoundation/ZKFoundation.h"

// The base class has to be named in the call: without it the function would call itself without
// end. The same holds for the other bodies that pass a call on.
ZKString* SXSonopticApplication::getInfoDictionaryDescription() {
    return ZKApplication::getInfoDictionaryDescription();
}
ZKString* SXSonopticApplication::getPreferencesDescription() { return ZKApplication::getPreferencesDescription(); }
// This and the greatest count below are independent constants; nothing here clamps one to the
// other, so whoever changes them must keep 8 within the limit.
int32_t SXSonopticApplication::getDefaultTrackCount() const { return 8; }
int32_t SXSonopticApplication::getMaximumTrackCount() const { return 999999; }
// Zero cannot serve as an upper bound as it stands: std::min of 48000 and 0 is 0. A caller has to
// treat it apart, and likewise the bits per sample below.
double SXSonopticApplication::getMaximumSampleRate() const { return 0; }
int32_t SXSonopticApplication::getMaximumBitsPerSample() const { return 0; }
// No action name is tested here. One that belongs to this class would have to be picked out before
// the call to the base class, as SXArrangeVertiRulerView::performAction does with its own.
void SXSonopticApplication::performAction(ZKAction* action) { ZKApplication::performAction(action); }
// Goes to the same class as performAction, so that what is offered and what is carried out agree.
// A name handled in one of them needs its answer in the other too.
bool SXSonopticApplication::validateAction(ZKString* actionName) { return ZKApplication::validateAction(actionName); }
void SXSonopticApplication::afterEventProcessing() {}
void SXSonopticApplication::flushDeferredModelUpdates() {}
void SXSonopticApplication::handleLowResources(int32_t level) {}
// Returns normally whatever the exception was, so control goes back to the caller.
void SXSonopticApplication::handleRunLoopException(ZKException* exception) {}
void SXSonopticApplication::handleFatalErrorMessage(ZKString* message) {}
void SXSonopticApplication::openDocumentsWithPanel() {}
// The list is neither read nor kept, so its ownership stays as the caller had it.
void SXSonopticApplication::openFiles(ZKList* paths) {}
void SXSonopticApplication::closeUntouchedInitialDocument() {}
// The number comes from the base class unchanged, and its meaning is defined there; the same goes
// for askQuit.
int32_t SXSonopticApplication::askSaveChanges(ZKDocument* document) { return ZKApplication::askSaveChanges(document); }
int32_t SXSonopticApplication::askQuit() { return ZKApplication::askQuit(); }
bool SXSonopticApplication::isEditorControllerCurrent() { return false; }
void SXSonopticApplication::setPlayRange(ZKAudioTimeStamp* start, ZKAudioTimeStamp* end) {}
void SXSonopticApplication::startPlaying() {}
void SXSonopticApplication::startTransport() {}
void SXSonopticApplication::startPlayingWithMode(int32_t mode) {}
// True and false have the same effect, as the flag is not stored.
void SXSonopticApplication::setPlaying(bool plays) {}
void SXSonopticApplication::stopPlaying() {}
void SXSonopticApplication::playSingleNoteStep() {}
void SXSonopticApplication::setFastForward(bool winds) {}
void SXSonopticApplication::setFastRewind(bool winds) {}
void SXSonopticApplication::goToNextBar() {}
void SXSonopticApplication::goToPreviousBar() {}
void SXSonopticApplication::setPlaysOriginal(bool playsOriginal) {}
void SXSonopticApplication::setPlaysDetectedPitch(bool playsDetectedPitch) {}
void SXSonopticApplication::playSelection() {}
// One is the neutral factor: a span of 4 seconds stays 4 whether it is multiplied or divided by
// it. Zero would make the division useless.
double SXSonopticApplication::getPlaybackSpeed() { return 1; }
int32_t SXSonopticApplication::getTimeDisplayMode() { return 0; }
bool SXSonopticApplication::isExporting() { return false; }
void SXSonopticApplication::syncPlaySegments(ZKAudioTimeStamp* timeStamp) {}
// Null can be told from a position, whereas the 0 of getPlayingSongTime below looks the same as
// the very beginning. Code that needs to know the difference has to ask for the time stamp.
ZKAudioTimeStamp* SXSonopticApplication::getPlayingTimeStamp() { return nullptr; }
double SXSonopticApplication::getPlayingSongTime() { return 0; }
// The only constant truth value here that is true; the others are false. Turning it round would
// refuse whatever a caller makes depend on it.
bool SXSonopticApplication::prepareForOpening() { return true; }
void SXSonopticApplication::resumeAudioDevice() {}
void SXSonopticApplication::enterHostSyncedPlayback() {}
void SXSonopticApplication::leaveHostSyncedPlayback() {}
void SXSonopticApplication::setScrubbing(bool scrubs) {}
void SXSonopticApplication::setScrubTarget(double time) {}
void SXSonopticApplication::moveScrubTarget(double difference) {}
void SXSonopticApplication::jogScrub(int32_t steps, double systemTime, double scale) {}
void SXSonopticApplication::jogScrubTimeout() {}
void SXSonopticApplication::setRecording(bool records) {}
// Does not depend on setRecording above: the answer is false after setRecording(true) as well. It
// fits canRecord, which is false too.
bool SXSonopticApplication::isRecording() { return false; }
bool SXSonopticApplication::canRecord() { return false; }
void SXSonopticApplication::toggleSixTracksRecording() {}
void SXSonopticApplication::setPunchIn(bool isPunchIn) {}
void SXSonopticApplication::setPunchOut(bool isPunchOut) {}
// The result is null for each document path, so a caller must test it before it appends a file
// name. The folder without a document, below, follows the same rule.
ZKFilePath* SXSonopticApplication::getRecordingFolderForDocument(ZKFilePath* documentPath) { return nullptr; }
ZKFilePath* SXSonopticApplication::getRecordingFolder() { return nullptr; }
void SXSonopticApplication::emptyAllTracks() {}
void SXSonopticApplication::duplicateAllMelodies(int32_t octaveStart) {}
void SXSonopticApplication::generateTransformationFilter() {}
void SXSonopticApplication::generateTransformationFilterFromNote() {}
void SXSonopticApplication::generateTransformationFilterUsingPhases() {}
void SXSonopticApplication::openTransformationFilter() {}
void SXSonopticApplication::openTransformationFilterForAll() {}
void SXSonopticApplication::saveTransformationFilter() {}
void SXSonopticApplication::takeDetectionParametersFromSourceWaves() {}
void SXSonopticApplication::toggleMidiEditsPolyTracks() {}
void SXSonopticApplication::setMidiInMode(int32_t mode) {}
void SXSonopticApplication::setMidiChannelMode(int32_t mode) {}
ZKMidiComponent* SXSonopticApplication::getMidiInputComponent() { return nullptr; }
void SXSonopticApplication::connectMidiInputPorts() {}
void SXSonopticApplication::setSyncMaster(bool isMaster) {}
void SXSonopticApplication::setSyncSlave(bool isSlave) {}
void SXSonopticApplication::updateSync() {}
int32_t SXSonopticApplication::getSmpteType() { return 0; }
bool SXSonopticApplication::isExternalTempoActive() { return false; }
bool SXSonopticApplication::isExternalTempoRecording() { return false; }
void SXSonopticApplication::stopExternalTempo() {}
void SXSonopticApplication::handleTempoTapping(int32_t quanta, double systemTime, int32_t kind) {}
// The same for each action, so the difference of two such times is 0. Whoever divides by that
// interval has to guard against it.
double SXSonopticApplication::getActionSystemTime(ZKAction* action) { return 0; }
void SXSonopticApplication::setTempoEditingByMovingBackground(bool edits) {}
bool SXSonopticApplication::isOtherTempoRecordingItemChecked(ZKMenuItem* item) { return false; }
void SXSonopticApplication::uncheckTempoRecordingItems() {}
// Answered here with null, unlike the two conversions below, which leave their answer to the
// delegate's own code.
ZKFilePath* SXSonopticApplication::audioTimeManagerGetRecordingDirectory(ZKAudioTimeManager* timeManager) {
    return nullptr;
}
// This conversion and the next are meant to undo each other, so both come from the same class.
// Replacing just one of them could break the way from beats to seconds and back.
double SXSonopticApplication::audioTimeManagerGetTimeForBeat(ZKAudioTimeManager* timeManager, double beats) {
    return ZKAudioTimeManagerDelegate::audioTimeManagerGetTimeForBeat(timeManager, beats);
}
double SXSonopticApplication::audioTimeManagerGetBeatForTime(ZKAudioTimeManager* timeManager, double seconds) {
    return ZKAudioTimeManagerDelegate::audioTimeManagerGetBeatForTime(timeManager, seconds);
}
void SXSonopticApplication::audioTimeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) {}
void SXSonopticApplication::audioTimeManagerDidStartPlaying(ZKAudioTimeManager* timeManager) {}
void SXSonopticApplication::audioTimeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) {}
void SXSonopticApplication::audioTimeManagerDidChangeCycleRange(ZKAudioTimeManager* timeManager) {}
void SXSonopticApplication::audioTimeManagerDidChangeCycleMode(ZKAudioTimeManager* timeManager) {}
void SXSonopticApplication::audioTimeManagerDidChangePlayRange(ZKAudioTimeManager* timeManager) {}
// No length of a beat follows from a tempo of 0, as 60 / 0 is infinite. A caller has to test for
// it before dividing.
double SXSonopticApplication::audioTimeManagerGetTempo() { return 0; }
void SXSonopticApplication::openMelodyDefinitionFile() {}
void SXSonopticApplication::openDefinitionEditor(ZKFilePath* soundFilePath) {}
void SXSonopticApplication::openDefinitionEditorForNote(SXMelodyNote* note) {}
// Neither the path nor the melody is kept, so the caller's references are not prolonged by this
// call.
bool SXSonopticApplication::openDefinitionEditorWithMelody(ZKFilePath* soundFilePath, SXMelody* referenceMelody) {
    return false;
}
bool SXSonopticApplication::saveMelodyDefinition(SXSourceWave* sourceWave) { return false; }
int32_t SXSonopticApplication::askToOpenNewerSXDFile(ZKFilePath* path) { return 0; }
void SXSonopticApplication::setConfigurationParameters(ZKAction* action) {}
void SXSonopticApplication::checkIfAllSoundfilePathsAreValid(ZKAction* action) {}
void SXSonopticApplication::checkIfAllSoundfilesAreReadyToProcess(ZKAction* action) {}
void SXSonopticApplication::runDefinitionEditorForAllSoundfiles(ZKAction* action) {}
void SXSonopticApplication::detectSoundfile(ZKAction* action) {}
void SXSonopticApplication::processSoundfile(ZKAction* action) {}
void SXSonopticApplication::newArrangementForProcessing(ZKAction* action) {}
void SXSonopticApplication::addSoundfileForProcessing(ZKAction* action) {}
void SXSonopticApplication::runArrangementForUserEditing(ZKAction* action) {}
ZKList* SXSonopticApplication::getScriptSourceSoundfiles() { return nullptr; }
// The three result lists are neither filled nor cleared, so the caller finds in them just what it
// put there itself.
void SXSonopticApplication::checkSoundfiles(ZKList* paths, ZKList* invalid, ZKList* undetected, ZKList* unchecked) {}
void SXSonopticApplication::prepareDefinitionEditing(ZKList* paths) {}
void SXSonopticApplication::editNextMelodyDefinition() {}
void SXSonopticApplication::definitionEditorDidClose(ZKWindowController* controller) {}
void SXSonopticApplication::processingEditorDidClose(ZKWindowController* controller) {}
ZKFilePath* SXSonopticApplication::getSourceSoundfilePath(ZKAction* action) { return nullptr; }
// The parameters stay as they are, and mustBeWritable makes no difference to the result.
ZKFilePath* SXSonopticApplication::getDestinationSoundfilePath(ZKAction* action, SXProcessSoundfileParams* parameters,
                                                               bool mustBeWritable) {
    return nullptr;
}
ZKFilePath* SXSonopticApplication::getDestinationFolderPath(ZKAction* action, bool mustBeWritable) { return nullptr; }
// The parameters keep the values they had on entry, so a caller has to set its defaults
// beforehand.
void SXSonopticApplication::readSoundFormatParameters(ZKAction* action, SXProcessSoundfileParams* parameters,
                                                      ZKFilePath* source) {}
ZKFilePath* SXSonopticApplication::getLocalizedIndexFile(ZKFilePath* folder) { return nullptr; }
ZKFilePath* SXSonopticApplication::getOnlineHelpIndexFile() { return nullptr; }
// Fits the null path of getOnlineHelpIndexFile. The two have to change together, or a caller that
// trusts a true answer would go on with a null path.
bool SXSonopticApplication::hasOnlineHelp() { return false; }
void SXSonopticApplication::showOnlineHelp() {}
void SXSonopticApplication::showOnlineHelpInFrame(ZKRect frame) {}
ZKList* SXSonopticApplication::getOnlineHelpActionNames() { return nullptr; }
ZKList* SXSonopticApplication::getTutorials() { return nullptr; }
ZKFilePath* SXSonopticApplication::getTutorialWithTitle(ZKString* title) { return nullptr; }
void SXSonopticApplication::openTutorial(ZKFilePath* folder) {}
ZKFilePath* SXSonopticApplication::getSlidesFolder() { return nullptr; }
void SXSonopticApplication::createSlideShow() {}
// Consistent with the empty bodies around it: no slide show is made, so there is no chapter to
// show.
bool SXSonopticApplication::hasSlideShowChapters() { return false; }
void SXSonopticApplication::showSlideShow() {}
void SXSonopticApplication::showSlideShowAtChapter(int32_t chapterIndex, bool advances) {}
// The menu keeps the items it had; none are added or removed.
void SXSonopticApplication::fillDocumentationMenu(ZKMenu* menu) {}
void SXSonopticApplication::addDocumentationItems(ZKMenu* menu, ZKFilePath* folder) {}
// Null for each name, so it must be tested before it becomes the title of a menu item.
ZKString* SXSonopticApplication::getDocumentationTitle(ZKString* name) { return nullptr; }
void SXSonopticApplication::openDocumentation(ZKAction* action) {}
