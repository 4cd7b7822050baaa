#pragma once

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Application/SXMainMenuItems.h"
#include "Common/Application/Transport/SXSongRecorder.h"
#include "ZKFoundation/System/ZKSetting.h"
#include "ZKUserInterface/Application/ZKApplication.h"

#include <memory>
#include <optional>

class SXApplicationServices;
class SXArrangement;
class SXApplicationPanels;
class SXArrangementDocument;
class SXDefArrangementDocument;
class SXMelody;
class SXMelodyNote;
class SXPictureViewer;
class SXProcessSoundfileParams;
class SXSoundProblems;
class SXSourceWave;
class SXWaveSegment;
class SXZoroViewController;
class ZKAudioMixer;
class ZKMidiComponent;
class ZKMidiQueue;
template <class Object>
class ZKNotificationTable;

/// The editing application: it launches, and does what concerns more than one window. It knows what the user works on,
/// and plays and records that. Whoever asks it for no more than these includes their headers instead.
class SXSonopticApplication : public ZKApplication, public SXCurrentWork, public SXSongRecorder {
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
    /// Of the five by which the user chooses where the tempo map comes from.
    bool isOtherTempoRecordingItemChecked(ZKMenuItem* item);
    void uncheckTempoRecordingItems() override;
    /// The check marks that speak of the window in front.
    void updateMenuItems();
    void processPendingUpdates() override;

    // -- Events, actions and notifications

    void handleEvent(ZKEvent* event) override;
    void sendAction(ZKAction* action) override;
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

    // -- Files and documents

    static ZKFileType* getArrangementFileType();
    static ZKFileType* getMelodyDefinitionFileType();
    static ZKFileType* getShortCutFileType();
    ZKList* getDocumentFileTypes() override;
    ZKDocument* createNewDocument() override;
    void newDocument() override;
    /// One that goes when the user opens another, unless he has begun to work in it.
    void beginWithEmptyDocument();
    bool hasFinishedLaunching() const { return _hasFinishedLaunching; }
    /// Of devices that could not be used meanwhile.
    void tellOfLaunch();
    /// However its path is spelled: a song that was opened twice could only be saved once.
    ZKDocument* getDocumentForFilePath(ZKFilePath* path) override;
    /// Help pages open in a window of their own, and scripts run.
    bool openDocumentWithFilePath(ZKFilePath* path) override;
    /// Not of the many sounds that a script opens: they would leave no room for the user's songs.
    void noteRecentDocument(ZKFilePath* path) override;
    void chooseAndOpenDocuments() override { openDocumentsWithPanel(); }
    void openDocumentsWithPanel();
    /// A script behind a song that can't be opened would work on another one: it doesn't run, and counts as failed.
    void openFiles(ZKList* paths);
    /// Where another program has written a sound anew that an open song plays, asks for its notes. The song in front
    /// takes the step of undo, if it is one that plays the sound.
    void followChangedSound(SXSourceWave* sound);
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

    void setCurrentController(SXZoroViewController* controller) override;
    /// What plays or is recorded ends when another song comes.
    bool keepsMainWindow(ZKWindow* other) override;
    /// By going on in another song: a key that stops what plays, or begins where nothing does, has done its work then.
    bool hasCurrentEventEndedPlaying() const;
    /// That of the current arrangement, or the application's own.
    ZKAudioMixer* getCurrentAudioMixer();
    void showToneScalePanel();
    void refreshToneScaleControls() override;
    /// Tells a host that leads which document is open.
    void updateDeviceDocument();
    /// The title of the group is translated.
    void showPreferences(const char* group);
    /// The mixer that is to be heard.
    void setMixerAudioDevice(ZKAudioMixer* mixer);

    // -- The current arrangement: tempo, pitch and formant, as factors

    void setArrangementPitch(float pitch);
    void resetArrangementPitch();
    void setArrangementFormant(float formant);
    /// Answers the factor, 0 without an arrangement.
    double setPlayTempoFromBPM(double tempo);
    void resetPlayTempo();
    /// Writes these play offsets into the notes, and so makes them neutral. The position stays at its beat.
    void resetTimeScaleKeepingPosition(bool inPlayRangeOnly);
    /// What a developer tries out, 20 numbers.
    void setTestParameter(int32_t index, float value);
    float getTestParameter(int32_t index);

    // -- What note views ask beside the transport

    void closePendingEdits() override { processPendingUpdates(); }
    ZKList* getMidiOutputNames() override;
    ZKList* getMidiReWireDeviceNames() override;
    ZKMidiQueue* getMidiInputQueue() override { return _midiInputQueue; }

    // -- Tracks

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

    // -- Definition editors

    void openMelodyDefinitionFile();
    void openDefinitionEditor(ZKFilePath* soundFilePath);
    void openDefinitionEditorForNote(SXMelodyNote* note);
    /// Whether an editor is shown. Without a reference melody, the sound is heard as it is.
    bool openDefinitionEditorWithMelody(ZKFilePath* soundFilePath, SXMelody* referenceMelody);
    int32_t askToOpenNewerSXDFile(ZKFilePath* path);

    // -- Scripts

    void setConfigurationParameters(ZKAction* action);
    void scriptWillBegin() override;
    void scriptDidEnd() override;
    bool isLeftToUserByScript(const ZKDocument* document) override;
    ZKUseOfDocuments getUseOfDocuments(ZKAction* action) override;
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
    /// Called when an analysis has closed with its window.
    void definitionEditorDidClose();
    /// Called when an arrangement has closed with its last window: the user is done with it.
    void processingEditorDidClose(ZKDocument* document);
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
    /// Who follows the tour or another page reads on: windows that have opened since the former ones don't cover it.
    void keepHelpReadable(ZKList* formerWindows);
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
    void synchronisationDidChange() override;
    void updatePortamentoMenu();
    void updateMixerWindow(SXArrangement* previous);
    /// The one that the script has begun, wherever the user is meanwhile, or else the current one.
    SXArrangementDocument* getArrangementOfScript() const;

    static const ZKNotificationTable<SXSonopticApplication>& getNotifications();
    static const ZKNotificationTable<SXSonopticApplication>& getDeviceNotifications();
    void observeAudioDevices();
    void restoreWindows();
    void rememberWindows();
    void closeReWireDevices();
    void midiPortsDidChange();
    void connectMidiSenders();
    void audioProcessingDidFail(ZKNotification* notification);
    void defaultAudioDeviceDidChange();

    void giveUpScripts();
    void showHelpPage(ZKFilePath* path);
    void takeTempoFromHost(SXArrangementDocument* document);

    void changeCurrentController(SXZoroViewController* controller);
    void currentArrangementDidChange(SXArrangement* previous);
    void storeErrorDescription(ZKString* message);
    void setDisplayOption(bool& option, bool value, ZKMenuItem* item, const ZKSetting<bool>& setting);
    void updateMidiMenu();
    bool confirm(const char* title, const char* question);
    void learnFilter(void (SXWaveSegment::*learn)(SXWaveSegment* reference));

    ZKRef<SXDefArrangementDocument> readDefinitionDocument(ZKFilePath* soundFilePath);
    void showDefinitionDocument(SXDefArrangementDocument* document, ZKFilePath* definitionPath,
                                SXMelody* referenceMelody);
    bool openSourceOfScript(ZKFilePath* path);
    void letUserEditProcessedSound(ZKDocument* document);
    bool isToBeSavedByScript(const ZKDocument* document);
    bool asksForChanges() const;
    void noteUnsavedDocuments();
    void updateUnsavedDocuments();

    std::unique_ptr<SXApplicationServices> _services;
    std::unique_ptr<SXApplicationPanels> _panels;
    ZKRef<SXSoundProblems> _soundProblems;
    SXMainMenuItems _menuItems;

    ZKRef<ZKAudioMixer> _audioMixer; ///< heard while no arrangement is open
    bool _isMixerVisible = false;
    ZKRef<ZKEvent> _endingEvent; ///< by which the user went on in another song while one played

    bool _hasFinishedLaunching = false;
    bool _showsInfoPanelAtLaunch = false;
    bool _wasStartedForBridge = false;

    /// What scripts have set, and where they wait for the user.
    struct Scripting {
        bool checksChangedDocuments = true;
        bool isCheckInherited = false;                    ///< as the script has set it that has run this one
        ZKRef<ZKList> unsavedDocuments = ZKNew<ZKList>(); ///< the user's work, which no script throws away
        ZKRef<ZKList> definitionsToCheck;
        int32_t definitionIndex = -1;
        ZKRef<ZKDocument> processedDocument; ///< which the user edits, or null
        bool soundsAdaptTempo = false;
        bool opensSource = false; ///< and not the user
    };
    Scripting _scripting;
    ZKRef<ZKList> _filesToOpen = ZKNew<ZKList>(); ///< by openFiles, one after the other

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
