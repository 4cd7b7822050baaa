#pragma once

#include "Orvo/Engine/OVInstrument.h"
#include "ZKAudio/UserInterface/ZKAudioProcessorController.h"
#include "ZKUserInterface/Tables/ZKBrowserDataSource.h"
#include "ZKUserInterface/Tables/ZKTableViewDataSource.h"
#include "ZKUserInterface/Tables/ZKTableViewDelegate.h"
#include "ZKUserInterface/Views/ZKTabView.h"

#include <bitset>

class OVAgreementController;
class OVBrowser;
class OVEditorView;
class OVExportMidiSettings;
class OVInfoPanelController;
class OVKeyMapping;
class OVKeyboardTableView;
class OVProgram;
class OVSetupController;
class OVSoundbank;
class SXArrangement;
class ZKControlMatrix;
class ZKFilePath;
class ZKPopUpButton;
class ZKPullDownButton;
class ZKScroller;
class ZKSlider;
class ZKSwitchButton;
class ZKTextField;
class ZKTimer;
template <class Object>
class ZKNotificationTable;

/// The instrument's panel, as a host shows it: phrases and keys, the notes of the selected key's phrase, and the
/// parameters that the host automates.
///
/// One key is the selected one. The sliders, the note editor and the exports are about its mapping.
class OVProcessorController : public ZKAudioProcessorController,
                              public ZKBrowserDataSource,
                              public ZKTableViewDelegate,
                              public ZKTableViewDataSource,
                              public ZKTabViewDelegate {
    ZK_OBJECT(OVProcessorController, ZKAudioProcessorController)
public:
    void initObject() override;
    void releaseObjects() override;
    void loadView() override;
    void closeAndDetach() override;
    void willRemoveView() override;
    void idle() override;
    void handleNotification(ZKNotification* notification) override;
    void handleEvent(ZKEvent* event) override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;

    /// Null without a processor.
    OVInstrument* getInstrument();
    /// Null without a processor.
    OVProgram* getProgram();

    // -- What has changed in the instrument (see OVInstrument::Change)

    void parameterDidChange(int32_t index) override { processorDidChange(index); }
    void updateFromProcessor() override { updateAllControls(); }
    virtual void processorDidChange(int32_t change);
    virtual void updateAllControls();
    void updateProgramControls();
    void updateKeyMappingControls();
    /// Two keys that are held make the zone whose field is being edited.
    void learnKeyZone(ZKControlMatrix* keyZones);

    // -- The selected key

    /// From 0 to 127.
    void selectKey(int32_t key);
    void clearSelectedKey();
    void selectedKeyWasEmptied();
    /// Null for none.
    OVKeyMapping* getSelectedKeyMapping() const { return _selectedKeyMapping; }
    SXArrangement* getSelectedArrangement() const { return _selectedArrangement; }
    void showSelectedPhraseInEditor();

    /// The key table has a row for each key, from 72 at the top to 36.
    static constexpr int32_t highestKey = 72;
    static constexpr int32_t lowestKey = 36;

    // -- Soundbanks

    /// The registered ones that can be opened.
    ZKList* getSoundbanks() const { return _soundbanks; }
    void reloadSoundbanks();
    OVBrowser* getBrowser() const { return _browser; }

    // -- Sheets over the panel

    /// The look of the whole instrument: "green", "blue", "red" or "yellow". Null is green.
    static void setColor(ZKString* name);
    void runSetupSheet();
    void runInfoSheet();
    virtual OVAgreementController* getAgreementController();
    /// Asks for the agreement to one more soundbank, or to those that wait already when it is null.
    virtual void showAgreementForSoundbank(OVSoundbank* soundbank);
    /// The play position moves again.
    void sheetDidEnd();

    // -- Exports of the selected key

    /// Plays the key into a sound file that the user names.
    void exportSelectedKeyAsSound();
    /// False when the file could not be completed.
    bool finishSoundExport();
    bool isExportingSound() const { return _exportedKeyMapping; }
    OVExportMidiSettings* getMidiExportSettings();
    void exportSelectedKeyAsMidi();

    // -- The key table shows and changes the program

    int32_t getNumberOfRows(ZKTableView* tableView) override;
    ZKObject* getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    void setObjectValue(ZKTableView* tableView, ZKObject* value, int32_t row, ZKTableColumn* column) override;
    void willDisplayCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column, ZKControl* cell) override;
    bool shouldEditCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    bool shouldTrackCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    bool writeRowsToPasteboard(ZKTableView* tableView, ZKPasteboard* pasteboard) override;
    int32_t validateDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) override;
    bool acceptDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) override;

    // -- The phrase browser shows soundbanks, their folders and phrases

    ZKList* browserChildrenOfItem(ZKBrowser* browser, ZKObject* item) override;
    ZKString* browserTitleOfItem(ZKBrowser* browser, ZKObject* item) override;
    bool browserIsItemExpandable(ZKBrowser* browser, ZKObject* item) override;
    bool browserWriteItemsToPasteboard(ZKBrowser* browser, ZKList* items, ZKPasteboard* pasteboard) override;

    void tabViewDidSelectItem(ZKTabView* tabView, ZKTabViewItem* item) override;

private:
    enum Tab : int32_t { SoundsTab = 0, EditorTab = 1, AutomationTab = 2 };

    // Opening it. A document may lack any outlet.
    void setUpKeyTable();
    void setUpBrowser();
    void setUpEditor();
    void setUpSliders();
    void setUpAutoselect();
    static const ZKNotificationTable<OVProcessorController>& getNotifications();
    void showEditor();
    void layoutBrowserScroller();

    // Following the instrument.
    void programWasReplaced();
    void keyWasReplaced();
    void showPressedKeys();
    void keysDidChange();
    void hostTempoDidChange();
    void showParameterValue(int32_t index);
    void showParameterMappings();
    void showAuditionGain();
    static void applyAuditionGain(int32_t index);
    void followLastNote();
    void scrollToKeyMappings();

    // The selected key, and rows of the key table.
    OVKeyMapping* getKeyMappingOfRow(int32_t row);
    static int32_t getKeyOfRow(int32_t row) { return highestKey - row; }
    static bool isRow(int32_t row) { return row >= 0 && row <= highestKey - lowestKey; }
    bool removeSelectedKey();
    /// False where the instrument doesn't take it, as while a file is rendered.
    bool pressKey(int32_t key);
    void releaseKey(int32_t key);

    // What the controls send.
    static const ZKActionTable<OVProcessorController>& getActions();
    void pressKeyOfRow(ZKAction* action);
    void releaseKeyOfRow(ZKAction* action);
    void selectClickedKey(ZKAction* action);
    void takeProgramName(ZKAction* action);
    void takeVoiceMode(ZKAction* action);
    void takeTempo(ZKAction* action);
    void increaseTempo(ZKAction* action);
    void decreaseTempo(ZKAction* action);
    void makeHalfTempo(ZKAction* action);
    void makeDoubleTempo(ZKAction* action);
    void takePitch(ZKAction* action);
    void takeFormant(ZKAction* action);
    void takeVolume(ZKAction* action);
    void takePanorama(ZKAction* action);
    void takeQuantize(ZKAction* action);
    void takeAutoselect(ZKAction* action);
    void takeAuditionGain(ZKAction* action);
    void takeParameterValue(ZKAction* action);
    void takeParameterTarget(ZKAction* action);
    void takeParameterKeyZone(ZKAction* action);
    OVParameterMapping* getParameterMapping(ZKAction* action);
    void saveProgram(ZKAction* action);
    void loadProgram(ZKAction* action);
    void saveKey(ZKAction* action);
    void loadKey(ZKAction* action);
    void newProgram(ZKAction* action);
    void removeAllPhrases();
    void chooseDefaultProgram(ZKAction* action);
    void showSetup(ZKAction* action) { runSetupSheet(); }
    void showInfo(ZKAction* action);
    void exportMidi(ZKAction* action);
    void setTempo(double tempo);
    void scaleTempoFactor(double factor);
    void saveFile(ZKData* data, ZKString* name, ZKFileType* type);
    std::pair<ZKRef<OVKeyMapping>, ZKRef<ZKFilePath>> askWhereToExport(ZKFileType* type);

    // What is dropped on keys.
    bool dropPhrase(ZKPasteboard* pasteboard, int32_t key);
    bool dropFolder(ZKFilePath* folder, int32_t key);
    bool dropFile(ZKFilePath* file, int32_t key);
    void assignPhrases(ZKList* files, int32_t key);
    void putPhrase(SXArrangement* phrase, int32_t key);
    void showDroppedKey(int32_t key);
    void showSheet(ZKViewController* controller);
    void endSheet(ZKViewController* controller);
    static void tellUser(ZKString* message);
    static void tellThatFileWasNotSaved(ZKFilePath* path);
    static void tellThatFileWasNotRead(ZKFilePath* path);
    static void pollSoundExport(void* controller);

    // Outlets.
    ZKRef<ZKSlider> _pitchSlider;
    ZKRef<ZKSlider> _formantSlider;
    ZKRef<ZKSlider> _volumeSlider;
    ZKRef<ZKSlider> _panoramaSlider;
    ZKRef<ZKSlider> _quantizeSlider;
    ZKRef<ZKTextField> _programNameField;
    ZKRef<ZKTextField> _tempoField;
    ZKRef<ZKSwitchButton> _autoselectSwitch;
    ZKRef<ZKPullDownButton> _programPullDown;
    ZKRef<ZKPopUpButton> _voiceModePopUp;
    ZKRef<OVBrowser> _browser;
    ZKRef<ZKTableView> _keyTableView;
    ZKRef<OVEditorView> _zoroView;
    ZKRef<ZKTabView> _tabView;
    ZKRef<ZKControlMatrix> _valueMatrix;
    ZKRef<ZKControlMatrix> _targetMatrix;
    ZKRef<ZKControlMatrix> _keyZoneMatrix;
    ZKRef<ZKTextField> _fieldOfLearnedKeyZone; ///< while its keys are down
    ZKRef<ZKControl> _auditionGainControl;
    ZKRef<ZKPopUpButton> _auditionGainPopUp;

    ZKRef<ZKScroller> _browserScroller;
    std::bitset<128> _heldKeys; ///< which this has pressed
    ZKRef<OVKeyMapping> _selectedKeyMapping;
    ZKRef<SXArrangement> _selectedArrangement;
    ZKRef<ZKList> _soundbanks;

    ZKRef<OVSetupController> _setupController;
    ZKRef<OVInfoPanelController> _infoPanelController;
    ZKRef<OVAgreementController> _agreementController;
    ZKRef<OVExportMidiSettings> _midiExportSettings;
    ZKRef<OVKeyMapping> _exportedKeyMapping;
    int32_t _exportedFrameCount = 0;
    ZKRef<ZKTimer> _exportTimer;
    ZKRef<ZKViewController> _exportSheet;
};
