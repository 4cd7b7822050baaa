#pragma once

#include "Orvo/Engine/OVInstrument.h"
#include "ZKAudio/UserInterface/ZKAudioProcessorController.h"
#include "ZKUserInterface/Tables/ZKBrowserDataSource.h"
#include "ZKUserInterface/Tables/ZKTableViewDataSource.h"
#include "ZKUserInterface/Tables/ZKTableViewDelegate.h"
#include "ZKUserInterface/Views/ZKTabView.h"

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

    // -- The selected key

    /// From 0 to 127.
    void selectKey(int32_t key);
    void clearSelectedKey();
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

    void runSetupSheet();
    void runInfoSheet();
    virtual OVAgreementController* getAgreementController();
    /// Asks for the agreement to one more soundbank, or to those that wait already when it is null.
    virtual void showAgreementForSoundbank(OVSoundbank* soundbank);

    // -- Exports of the selected key

    /// Plays the key into a sound file that the user names.
    void exportSelectedKeyAsSound();
    void finishSoundExport();
    bool isExportingSound() const { return _exportedKeyMapping; }
    OVExportMidiSettings* getMidiExportSettings();
    void exportSelectedKeyAsMidi();

    // -- The key table shows and changes the program

    int32_t getNumberOfRows(ZKTableView* tableView) override;
    ZKObject* getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    void setObjectValue(ZKTableView* tableView, ZKObject* value, int32_t row, ZKTableColumn* column) override;
    bool writeRowsToPasteboard(ZKTableView* tableView, ZKPasteboard* pasteboard) override;
    int32_t validateDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) override;
    bool acceptDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) override;
    using ZKResponder::selectionDidChange;
    using ZKTableViewDelegate::selectionDidChange;

    // -- The phrase browser shows soundbanks, their folders and phrases

    ZKList* browserChildrenOfItem(ZKBrowser* browser, ZKObject* item) override;
    ZKString* browserTitleOfItem(ZKBrowser* browser, ZKObject* item) override;
    bool browserIsItemExpandable(ZKBrowser* browser, ZKObject* item) override;
    bool browserWriteItemsToPasteboard(ZKBrowser* browser, ZKList* items, ZKPasteboard* pasteboard) override;

    void tabViewDidSelectItem(ZKTabView* tabView, ZKTabViewItem* item) override;

private:
    enum Tab : int32_t { SoundsTab = 0, EditorTab = 1, AutomationTab = 2 };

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
    ZKRef<ZKControl> _auditionGainControl;
    ZKRef<ZKPopUpButton> _auditionGainPopUp;

    ZKRef<OVKeyMapping> _selectedKeyMapping;
    ZKRef<SXArrangement> _selectedArrangement;
    ZKRef<ZKList> _soundbanks;

    ZKRef<OVSetupController> _setupController;
    ZKRef<OVInfoPanelController> _infoPanelController;
    ZKRef<OVAgreementController> _agreementController;
    ZKRef<OVExportMidiSettings> _midiExportSettings;
    ZKRef<OVKeyMapping> _exportedKeyMapping;
    ZKRef<ZKTimer> _exportTimer;
};
