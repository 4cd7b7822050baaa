#pragma once

#include "Common/Application/Application/SXMainMenuItems.h"
#include "Common/Application/Application/SXTransportState.h"
#include "Common/Application/Transport/SXSongClock.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Time/ZKAudioTimeManagerDelegate.h"
#include "ZKFoundation/System/ZKSetting.h"
#include "ZKUserInterface/Application/ZKApplication.h"

#include <memory>
#include <optional>

class SXApplicationServices;
class SXArrangement;
class SXApplicationPanels;
class SXArrangementController;
class SXArrangementDocument;
class SXDefArrangementDocument;
class SXEditorController;
class SXMelody;
class SXMelodyNote;
class SXPictureViewer;
class SXProcessSoundfileParams;
class SXSourceWave;
class SXWaveSegment;
class SXZoroView;
class SXZoroViewController;
class ZKAudioMixer;
class ZKAudioTimeStamp;
class ZKMidiComponent;
class ZKMidiQueue;
template <class Object>
class ZKNotificationTable;

/// The editing application: what all its windows, panels and actions share. It knows the arrangement that the user
/// works on, and drives the transport for it.
///
/// One window controller is the current one; its document, the arrangement in that and the view follow from it. Where
/// there is none, getters answer null, false or 0 and the other operations do nothing.
class SXSonopticApplication : public ZKApplication, public ZKAudioTimeManagerDelegate, public SXTransportServices {
    ZK_OBJECT(SXSonopticApplication, ZKApplication)
public:
    /// Null where another kind of application runs.
    static SXSonopticApplication* getApplication();

    SXSonopticApplication();
    ~SXSonopticApplication() override;
    void initObject() override;
    void releaseObjects() override;

    // -- What the product says of itself

    void registerClasses() override;
    ZKString* getCreatorTypeString() override;
    ZKDictionary* getInfoDictionary() override;
    ZKDictionary* getDefaultLocaleDictionary() override;
    ZKString* getPreferencesRegistryPath() override;
    /// The names of the notes in the user's language.
    ZKList* getToneTitles();
    ZKNumber* getArrangementFormatVersion();
    ZKNumber* getMelodyDefinitionFormatVersion();
    // What reports say of the application.
    ZKString* getInfoDictionaryDescription() override;
    ZKString* getPreferencesDescription() override;

    bool hasMixer() const { return _hasMixer; }
    bool hasTransportBar() const { return _hasTransportBar; }
    bool hasFileBrowser() const { return _hasFileBrowser; }
    int32_t getDefaultTrackCount() const;
    int32_t getMaximumTrackCount() const;
    double getMaximumSampleRate() const;
    int32_t getMaximumBitsPerSample() const;
    /// Null removes the entry.
    static void storePreference(ZKString* key, ZKObject* value);

    // -- Launching, step by step

    void launch() override;
    /// Ends the sound, before anything that it needs goes.
    void shutDown();
    bool hasFinishedLaunching() const { return _hasFinishedLaunching; }
    virtual void showInfoPanelAtLaunch();
    virtual void registerFileTypes();
    virtual void setUpPreferences();
    virtual void attachToTimeManager();
    virtual void setUpTransport();
    virtual void checkHardware();
    virtual void loadAudioPlugIns();
    virtual void loadAudioMixer();
    virtual void setUpMidi();
    virtual void runSetupAssistant();
    virtual void setUpAudioHardware();
    virtual void registerAppearanceStyles();
    virtual void registerActions();
    virtual void setUpPreferencePanel();
    virtual void setUpMainMenu();
    virtual void addObservers();
    virtual void setUpMidiInputQueue();
    virtual void checkLastUsedVersion();
    virtual void createEmptyDocumentIfNeeded();
    virtual void showInitialOnlineHelp();

    // -- The menu bar

    const SXMainMenuItems& getMainMenuItems() const { return _menuItems; }
    ZKMenuItem* getOpenRecentMenuItem() override { return _menuItems.openRecent; }
    ZKMenuItem* getUndoMenuItem() override { return _menuItems.undo; }
    ZKMenuItem* getRedoMenuItem() override { return _menuItems.redo; }
    ZKMenuItem* getUndoHistoryMenuItem() override { return _menuItems.undoHistory; }
    ZKMenuItem* getWindowMenuItem() override { return _menuItems.windowSeparator; }
    /// When an inspector was shown or hidden.
    void updateInspectorMenuItems();
    void updateAutoscrollingMenuItem() override;
    void updateMarkerMenus();
    /// The check marks that speak of the window in front.
    void updateMenuItems();
    void processPendingUpdates() override;

    // -- Events, actions and notifications

    void handleEvent(ZKEvent* event) override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    void handleNotification(ZKNotification* notification) override;
    void afterEventProcessing() override;
    /// Brings what melodies and wave segments have put off up to date.
    void flushDeferredModelUpdates();
    void handleLowResources(int32_t level) override;
    void reportRunLoopError(ZKException* exception) override { handleRunLoopException(exception); }
    void handleRunLoopException(ZKException* exception);
    void reportFatalError(ZKString* message) override { handleFatalErrorMessage(message); }
    void handleFatalErrorMessage(ZKString* message);
    /// For the user's step that is under way in the current arrangement. The title is translated.
    void nameUndoStep(const char* title);

    // -- Files and documents

    static ZKFileType* getArrangementFileType();
    static ZKFileType* getMelodyDefinitionFileType();
    static ZKFileType* getShortCutFileType();
    ZKList* getDocumentFileTypes() override;
    ZKDocument* createNewDocument() override;
    void newDocument() override;
    /// Help pages open in a window of their own, and scripts run.
    bool openDocumentWithFilePath(ZKFilePath* path) override;
    void chooseAndOpenDocuments() override { openDocumentsWithPanel(); }
    void openDocumentsWithPanel();
    void openFiles(ZKList* paths);
    void closeUntouchedInitialDocument();
    /// Whether a host has started the application for its first document. True once.
    bool takeStartForBridge() { return std::exchange(_wasStartedForBridge, false); }
    /// Whether nothing but the empty document of the launch is open, and untouched.
    bool isOnlyStartupDocumentOpen();
    int32_t askSaveChanges(ZKDocument* document) override;
    int32_t askQuit() override;

    // -- What is open. New lists are autoreleased; each object stands in them once.

    ZKList* getArrangementDocuments();
    ZKList* getAllArrangements();
    ZKList* getAllMelodiesWithNotes();
    ZKList* getAllArrangementWindowControllers();
    ZKList* getAllZoroViews();
    ZKList* getAllEditorViews();
    ZKList* getCurrentDocumentZoroViews();
    SXArrangementDocument* getDocumentOfArrangement(SXArrangement* arrangement);
    SXArrangementDocument* getDocumentWithFilePath(ZKFilePath* path);
    void closeOtherArrangementDocuments(ZKDocument* document);

    // -- What the user works on

    /// Called by the controllers, when their window comes to the front or closes.
    virtual void setCurrentController(SXZoroViewController* controller);
    SXZoroViewController* getCurrentController() const { return _currentController; }
    void controllerWillGo(const SXZoroViewController* controller);
    SXArrangementDocument* getCurrentDocument();
    SXArrangement* getCurrentArrangement() const { return _currentArrangement; }
    /// For a while, as when a sound is detected. Answers the one before.
    SXArrangement* exchangeCurrentArrangement(SXArrangement* arrangement) {
        return std::exchange(_currentArrangement, arrangement);
    }
    SXZoroView* getCurrentZoroView();
    SXMelody* getCurrentMelody();
    /// That of the current arrangement, or the application's own.
    ZKAudioMixer* getCurrentAudioMixer();
    SXEditorController* getCurrentEditorController();
    bool isEditorControllerCurrent();
    SXEditorController* getEditorControllerShowingMelody(SXMelody* melody);
    SXArrangementController* showArrangementController();
    SXArrangementController* showArrangementControllerOfDocument(ZKDocument* document);
    void removeMelodyFromEditors(SXMelody* melody);
    void selectTrackInArrangementWindow(int32_t trackIndex);
    /// At a time in seconds, or at the current position where no text is given.
    void openEditorForTrack(int32_t trackIndex, ZKString* position);
    void scrollToMarkerAtIndex(int32_t index);
    void showToneScalePanel();
    void refreshToneScaleControls() override;
    /// Tells a host that leads which document is open.
    void updateDeviceDocument();
    /// Whether the current view edits notes, and not the analysis of a recording.
    bool canEditNotes();
    /// Whether notes may follow changes of the tempo map.
    bool canStretchNotes();
    /// The title of the group is translated.
    void showPreferences(const char* group);
    /// The mixer that is to be heard.
    void setMixerAudioDevice(ZKAudioMixer* mixer);

    // -- The current arrangement: position, play range, loop and click. Times are in seconds of the song.

    double getCurrentPosition() const;
    void setCurrentPosition(double time);
    void setCurrentPositionAndScroll(double time, bool scrolls);
    void moveCurrentPosition(double difference);
    void setPositionFromTimeTrackStart(double offset);
    double getPlayRangeStart();
    double getPlayRangeEnd();
    void setPlayRange(double start, double end, bool snaps);
    void setPlayRangeStart(double time);
    void setPlayRangeEnd(double time);
    bool getLoopMode();
    void setLoopMode(bool loops);
    bool isClickActive();
    void setClickActive(bool isActive);
    void updateCycleFromPlayRange();
    void resyncPlaybackIfPlaying();

    // -- The current arrangement: tempo, pitch and formant, as factors

    void setArrangementPitch(float pitch);
    void resetArrangementPitch();
    void setArrangementFormant(float formant);
    /// Answers the factor, 0 without an arrangement.
    double setPlayTempoFromBPM(double tempo);
    void resetPlayTempo();
    /// Writes them into the notes; the position stays at its beat.
    void resetTimeScaleKeepingPosition(bool inPlayRangeOnly);
    /// What a developer tries out, 20 numbers.
    void setTestParameter(int32_t index, float value);
    float getTestParameter(int32_t index);

    // -- The transport

    /// What it plays next, without asking a host whose turn it is. No end plays on and on.
    void setPlayRange(ZKAudioTimeStamp* start, ZKAudioTimeStamp* end);
    void setTransportPlayRangeInSeconds(double start, double end);
    void setTransportStartToCurrentPosition();
    void startPlaying() override;
    void startTransport();
    /// A sync mode of the time manager.
    void startPlayingWithMode(int32_t mode);
    void setPlaying(bool plays);
    /// Where it stands already, it goes to the beginning of the play range, and then of the notes.
    void stopPlaying() override;
    void playSingleNoteStep();
    void setFastForward(bool winds);
    void setFastRewind(bool winds);
    void goToNextBar();
    void goToPreviousBar();
    void setPlaysOriginal(bool playsOriginal) override;
    bool playsOriginal() const;
    void setPlaysDetectedPitch(bool playsDetectedPitch = true) override;
    bool playsDetectedPitch() const;
    void playSelection();
    bool playsSelection() const { return _playModes.playsSelection; }
    double getPlaybackSpeed();
    double getVarispeed() const { return _songClock.getVarispeed(); }
    void setVarispeed(double varispeed) { _songClock.setVarispeed(varispeed); }
    int32_t getTimeDisplayMode();
    bool isExporting() override;
    void syncPlaySegments(ZKAudioTimeStamp* timeStamp);
    /// Null while nothing plays.
    ZKAudioTimeStamp* getPlayingTimeStamp();
    double getPlayingSongTime();
    /// False, after telling the user, when nothing can be opened while this plays.
    bool prepareForOpening();
    void resumeAudioDevice();
    void enterHostSyncedPlayback();
    void leaveHostSyncedPlayback();

    // -- Scrubbing

    void setScrubbing(bool scrubs);
    bool isScrubbing() const;
    void setScrubTarget(double time) override;
    void moveScrubTarget(double difference);
    /// The wheel of a control surface has turned, by steps of either sign.
    void jogScrub(int32_t steps, double systemTime, double scale);
    void jogScrubTimeout();
    /// A control has been moved to that value, from 0 to 127.
    void scrubWithControlValue(int32_t value);
    /// Plays under the user's hand, or ends that.
    void toggleScrubPlayback();

    // -- What is left of the transport as note views use it

    bool isPlaying() override;
    double getTransportTime() override;
    void togglePlaying() override;
    void setPlayRange(double startTime, double endTime) override;
    bool canLocate() override;
    void locateToTime(double seconds) override;
    void startScrubbing() override;
    void startNotePreview() override;
    void setNotePreviewTime(double seconds) override;
    void closePendingEdits() override;
    void stopRecordingExternalTempo() override { stopExternalTempo(); }
    bool isRecordingExternalTempo() override { return isExternalTempoRecording(); }
    ZKList* getTimeMap() override;
    ZKList* getMidiOutputNames() override;
    ZKList* getMidiReWireDeviceNames() override;
    ZKMidiQueue* getMidiInputQueue() override { return _midiInputQueue; }

    // -- Recording and tracks

    void setRecording(bool records);
    bool isRecording();
    bool canRecord();
    void toggleRecording();
    void toggleSixTracksRecording();
    void setPunchIn(bool isPunchIn);
    bool isPunchIn() const { return _isPunchIn; }
    void setPunchOut(bool isPunchOut);
    bool isPunchOut() const { return _isPunchOut; }
    /// Whether the transport bar shows the level of what is recorded.
    void setRecordingLevelFlag(bool showsLevel) { _showsRecordingLevel = showsLevel; }
    bool getRecordingLevelFlag() const { return _showsRecordingLevel; }
    ZKFilePath* getRecordingFolderForDocument(ZKFilePath* documentPath);
    ZKFilePath* getRecordingFolder();
    void emptyAllTracks();
    void duplicateAllMelodies(int32_t octaveStart);
    void generateTransformationFilter();
    void generateTransformationFilterFromNote();
    void generateTransformationFilterUsingPhases();
    void openTransformationFilter();
    void openTransformationFilterForAll();
    void saveTransformationFilter();
    void takeDetectionParametersFromSourceWaves();

    // -- MIDI input, and what editors show

    void toggleMidiEditsPolyTracks();
    bool midiEditsPolyTracks() const { return _midiEditsPolyTracks; }
    void setMidiInMode(int32_t mode);
    int32_t getMidiInMode() const override { return _midiInMode; }
    void setMidiChannelMode(int32_t mode);
    int32_t getMidiChannelMode() const override { return _midiChannelMode; }
    ZKMidiComponent* getMidiInputComponent();
    void connectMidiInputPorts();
    void setAlwaysShowsPitchCurve(bool shows);
    bool alwaysShowsPitchCurve() const { return _alwaysShowsPitchCurve; }
    void setAlwaysShowsSeparations(bool shows);
    bool alwaysShowsSeparations() const { return _alwaysShowsSeparations; }

    // -- Other machines, and the tempo that comes from outside

    void setSyncMaster(bool isMaster);
    bool isSyncMaster() const { return _synchronisation.isMaster; }
    void setSyncSlave(bool isSlave);
    bool isSyncSlave() const { return _synchronisation.isSlave; }
    void updateSync();
    void setSmpteType(int32_t type);
    int32_t getSmpteType();
    void setSmpteIgnoresHours(bool ignoresHours);
    bool smpteIgnoresHours() const { return _synchronisation.ignoresHours; }
    bool isExternalTempoActive();
    bool isExternalTempoRecording();
    void stopExternalTempo();
    /// The menu item may be null.
    void toggleTempoRecording(ZKMenuItem* item, bool stretches);
    void toggleTempoTapping();
    void setTempoSource(int32_t source) { _tempoRecording.source = source; }
    int32_t getTempoSource() const { return _tempoRecording.source; }
    void setAutostretchRecording(bool stretches) { _tempoRecording.stretches = stretches; }
    void handleTempoTapping(int32_t quanta, double systemTime, int32_t kind);
    /// When the user did it, for taps.
    double getActionSystemTime(ZKAction* action);
    void setTempoEditingByMovingBackground(bool edits);
    bool isOtherTempoRecordingItemChecked(ZKMenuItem* item);
    void uncheckTempoRecordingItems();

    // -- What the transport asks and tells

    ZKFilePath* audioTimeManagerGetRecordingDirectory(ZKAudioTimeManager* timeManager) override;
    double audioTimeManagerGetTimeForBeat(ZKAudioTimeManager* timeManager, double beats) override;
    double audioTimeManagerGetBeatForTime(ZKAudioTimeManager* timeManager, double seconds) override;
    void audioTimeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) override;
    void audioTimeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) override;
    void audioTimeManagerDidStartPlaying(ZKAudioTimeManager* timeManager) override;
    void audioTimeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) override;
    void audioTimeManagerDidChangeCycleRange(ZKAudioTimeManager* timeManager) override;
    void audioTimeManagerDidChangeCycleMode(ZKAudioTimeManager* timeManager) override;
    void audioTimeManagerDidChangePlayRange(ZKAudioTimeManager* timeManager) override;
    double audioTimeManagerGetTempo();

    // -- Definition editors

    void openMelodyDefinitionFile();
    void openDefinitionEditor(ZKFilePath* soundFilePath);
    void openDefinitionEditorForNote(SXMelodyNote* note);
    /// Whether an editor is shown. Without a reference melody, the sound is heard as it is.
    bool openDefinitionEditorWithMelody(ZKFilePath* soundFilePath, SXMelody* referenceMelody);
    bool saveMelodyDefinition(SXSourceWave* sourceWave);
    int32_t askToOpenNewerSXDFile(ZKFilePath* path);

    // -- Scripts

    void setConfigurationParameters(ZKAction* action);
    void scriptDidEnd() override { _scripting = {}; }
    void checkIfAllSoundfilePathsAreValid(ZKAction* action);
    void checkIfAllSoundfilesAreReadyToProcess(ZKAction* action);
    void runDefinitionEditorForAllSoundfiles(ZKAction* action);
    void detectSoundfile(ZKAction* action);
    void processSoundfile(ZKAction* action);
    void newArrangementForProcessing(ZKAction* action);
    void addSoundfileForProcessing(ZKAction* action);
    void runArrangementForUserEditing(ZKAction* action);
    ZKList* getScriptSourceSoundfiles();
    void checkSoundfiles(ZKList* paths, ZKList* invalid, ZKList* undetected, ZKList* unchecked);
    void prepareDefinitionEditing(ZKList* paths);
    void editNextMelodyDefinition();
    /// Called when the window of a definition editor closes.
    void definitionEditorDidClose(ZKWindowController* controller);
    /// Called when the window of an arrangement's editor closes.
    void processingEditorDidClose(ZKWindowController* controller);
    bool isEditingProcessedSoundfile() const { return _scripting.processedDocument; }
    ZKFilePath* getSourceSoundfilePath(ZKAction* action);
    ZKFilePath* getDestinationSoundfilePath(ZKAction* action, SXProcessSoundfileParams* parameters,
                                            bool mustBeWritable);
    ZKFilePath* getDestinationFolderPath(ZKAction* action, bool mustBeWritable);
    void readSoundFormatParameters(ZKAction* action, SXProcessSoundfileParams* parameters, ZKFilePath* source);

    // -- Help, tutorials and slides: folders beside the program

    virtual ZKFilePath* getLocalizedIndexFile(ZKFilePath* folder);
    virtual ZKFilePath* getOnlineHelpIndexFile();
    virtual bool hasOnlineHelp();
    virtual void showOnlineHelp();
    virtual void showOnlineHelpInFrame(ZKRect frame);
    /// The actions that help pages may offer.
    ZKList* getOnlineHelpActionNames();
    ZKList* getTutorials();
    ZKFilePath* getTutorialWithTitle(ZKString* title);
    void openTutorial(ZKFilePath* folder);
    ZKFilePath* getSlidesFolder();
    void createSlideShow();
    bool hasSlideShowChapters();
    void showSlideShow();
    /// Chapter -1 stays where the show is.
    void showSlideShowAtChapter(int32_t chapterIndex, bool advances);
    void fillDocumentationMenu(ZKMenu* menu);
    void addDocumentationItems(ZKMenu* menu, ZKFilePath* folder);
    ZKString* getDocumentationTitle(ZKString* name);
    void openDocumentation(ZKAction* action);
    void showManual();

protected:
    // What kind of product it is. It stays so for the life of the application.
    bool _hasMixer = true;
    bool _hasTransportBar = true;
    bool _hasFileBrowser = true;

private:
    /// Without progress, the bar stays where it is.
    void tellLaunchProgress(ZKString* message, std::optional<float> progress = {});
    void restoreSwitches();
    void addHelpMenu();
    void updatePortamentoMenu();
    void updateMixerWindow(SXArrangement* previous);

    static const ZKNotificationTable<SXSonopticApplication>& getNotifications();
    static const ZKNotificationTable<SXSonopticApplication>& getDeviceNotifications();
    void observeAudioDevices();
    void restoreWindows();
    void rememberWindows();
    void closeReWireDevices();
    void tellOfUnderrun();
    void audioProcessingDidFail(ZKNotification* notification);
    void defaultAudioDeviceDidChange();

    // What was recorded while the song played: the tempo of another machine, taps, sounds.
    void finishPlaying();
    void finishRecordingFromClock();
    void finishTempoTapping();
    void takeRecordedFiles();
    bool canRecordingDetermineTempo();
    void applyRecordedBeats(ZKList* beats, int32_t source, bool stretches);
    void tempoMapDidChange();
    void postTempoRecordingDidChange();

    bool runScriptFile(ZKFilePath* path);
    void showHelpPage(ZKFilePath* path);
    void takeTempoFromHost(SXArrangementDocument* document);

    void changeCurrentController(SXZoroViewController* controller);
    void currentArrangementDidChange(SXArrangement* previous);
    void stopPlayback();
    // The application does not hear of these changes of the transport.
    void giveRangesToTransport();
    void giveCycleRangeToTransport();
    void giveCycleModeToTransport(bool loops);

    void storeErrorDescription(ZKString* message);
    void setDisplayOption(bool& option, bool value, ZKMenuItem* item, const ZKSetting<bool>& setting);
    void updateMidiMenu();
    bool confirm(const char* title, const char* question);
    void learnFilter(void (SXWaveSegment::*learn)(SXWaveSegment* reference));

    class Wait;
    ZKRef<SXDefArrangementDocument> readDefinitionDocument(ZKFilePath* soundFilePath);
    void showDefinitionDocument(SXDefArrangementDocument* document, ZKFilePath* definitionPath,
                                SXMelody* referenceMelody);
    void letUserEditProcessedSound(ZKDocument* document);

    void wind(bool winds, void (ZKAudioTimeManager::*setWinding)(bool), double direction);
    void stopAfterWinding(double direction);
    void moveByBars(int32_t count);
    void startPositionTimer();
    void stopPositionTimer();
    void followSongPosition();

    // -- Parts of a start and of a stop of the transport

    void updateSongClock();
    void pauseCycleForRecording(ZKAudioTimeManager* timeManager);
    void setPunchRange(ZKAudioTimeManager* timeManager);
    void startAtScrubTarget(ZKAudioTimeManager* timeManager);
    void endPlayRange(ZKAudioTimeManager* timeManager);
    void startTempoRecording(ZKAudioTimeManager* timeManager);
    void finishTempoRecording(ZKAudioTimeManager* timeManager);
    void beginTapping();
    ZKRef<ZKList> endTapping();
    void setPunchFlag(bool& flag, bool value);

    std::unique_ptr<SXApplicationServices> _services;
    std::unique_ptr<SXApplicationPanels> _panels;
    SXMainMenuItems _menuItems;

    SXZoroViewController* _currentController = nullptr; ///< not retained
    SXArrangement* _currentArrangement = nullptr;       ///< that of its document
    ZKRef<ZKAudioMixer> _audioMixer;                    ///< heard while no arrangement is open
    bool _isMixerVisible = false;

    bool _hasFinishedLaunching = false;
    bool _showsInfoPanelAtLaunch = false;
    bool _wasStartedForBridge = false;

    SXSongClock _songClock;
    SXPlayModes _playModes;
    SXScrubbing _scrubbing;
    SXTransportGuards _guards;
    SXSynchronisation _synchronisation;
    SXTempoRecording _tempoRecording;
    SXScriptingState _scripting;

    bool _isPunchIn = false;
    bool _isPunchOut = false;
    bool _showsRecordingLevel = false;

    ZKRef<ZKMidiQueue> _midiInputQueue;
    int32_t _midiInMode = 1;
    int32_t _midiChannelMode = 0;
    bool _midiEditsPolyTracks = false;
    bool _alwaysShowsPitchCurve = false;
    bool _alwaysShowsSeparations = false;

    float _helpWindowHeight = 768;
    ZKRef<ZKList> _tutorials; ///< folders; null until somebody asks for them
    ZKRef<ZKList> _tutorialWindows;
    ZKRef<SXPictureViewer> _slideShow;
};
