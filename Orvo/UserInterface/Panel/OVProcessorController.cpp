/*
 * Keeps one key of the program selected and its phrase shown in the note editor, and sees to the
 * panel's views, sheets and soundbank list. selectKey stores the mapping and its phrase, then
 * brings the key table, the editor and the controls in line. Edits of the selected mapping are
 * handed over by playEdits, from idle and also before the selection changes or the panel closes.
 * The editor takes a new phrase only while it is in a root view, so tabViewDidSelectItem shows the
 * selection again when its tab opens.
 */
#include "Orvo/UserInterface/Panel/OVProcessorController.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVProgram.h"
#include "Orvo/Engine/OVSoundbank.h"
#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "Orvo/UserInterface/Browser/OVBrowser.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"
#include "Orvo/UserInterface/Panel/OVKeyboardTableView.h"
#include "Orvo/UserInterface/Sheets/OVAgreementController.h"
#include "Orvo/UserInterface/Sheets/OVExportMidiSettings.h"
#include "Orvo/UserInterface/Sheets/OVInfoPanelController.h"
#include "Orvo/UserInterface/Sheets/OVSetupController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Views/ZKRootView.h"

// The panel's life, the selected key and soundbanks. Each other thing that it does has a source of its own.

ZK_DESCRIBE(OVProcessorController)
    .toOne<&OVProcessorController::_pitchSlider>("_pitchSlider", "ZKSlider")
    .toOne<&OVProcessorController::_formantSlider>("_formantSlider", "ZKSlider")
    .toOne<&OVProcessorController::_volumeSlider>("_volumeSlider", "ZKSlider")
    .toOne<&OVProcessorController::_panoramaSlider>("_panoramaSlider", "ZKSlider")
    .toOne<&OVProcessorController::_quantizeSlider>("_quantizeSlider", "ZKSlider")
    .toOne<&OVProcessorController::_programNameField>("_programNameField", "ZKTextField")
    .toOne<&OVProcessorController::_tempoField>("_tempoField", "ZKTextField")
    .toOne<&OVProcessorController::_autoselectSwitch>("_autoselectSwitch", "ZKSwitchButton")
    .toOne<&OVProcessorController::_programPullDown>("_programPullDown", "ZKPullDownButton")
    .toOne<&OVProcessorController::_voiceModePopUp>("_voiceModePopUp", "ZKPopUpButton")
    .toOne<&OVProcessorController::_browser>("_browser", "OVBrowser")
    .toOne<&OVProcessorController::_keyTableView>("_keyTableView", "ZKTableView")
    .toOne<&OVProcessorController::_zoroView>("_zoroView", "OVEditorView")
    .toOne<&OVProcessorController::_tabView>("_tabView", "ZKTabView")
    .toOne<&OVProcessorController::_valueMatrix>("_valueMatrix", "ZKControlMatrix")
    .toOne<&OVProcessorController::_targetMatrix>("_targetMatrix", "ZKControlMatrix")
    .toOne<&OVProcessorController::_keyZoneMatrix>("_keyZoneMatrix", "ZKControlMatrix")
    .toOne<&OVProcessorController::_auditionGainControl>("_auditionGainControl", "ZKControl")
    .toOne<&OVProcessorController::_auditionGainPopUp>("_auditionGainPopUp", "ZKPopUpButton")
    .method<&OVProcessorController::showSetup>("setup");

void OVProcessorController::initObject() {
    Inherited::initObject();
    _soundbanks = ZKNew<ZKList>();
}

// A panel that nobody has closed may leave its views behind, which know it.
void OVProcessorController::releaseObjects() {
    finishSoundExport();
    if (_browser)
        _browser->setProcessorController(nullptr);
    if (_zoroView)
        _zoroView->setController(nullptr);
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

OVInstrument* OVProcessorController::getInstrument() { return ZKCast<OVInstrument>(getProcessor()); }

OVProgram* OVProcessorController::getProgram() { return getInstrument() ? getInstrument()->getProgram() : nullptr; }

// -- Closing it

void OVProcessorController::closeAndDetach() {
    finishSoundExport();
    // Edits that still wait are handed over now, without relying on another call of idle.
    if (_selectedKeyMapping)
        _selectedKeyMapping->playEdits();
    Inherited::closeAndDetach();
}

// Sheets keep the panel as it keeps them.
void OVProcessorController::willRemoveView() {
    const ZKRef<OVProcessorController> self = this;
    finishSoundExport();
    const auto dismiss = [](auto& place) {
        // The member is empty before the sheet is told anything, so calls that come back here find
        // no sheet. The local reference keeps the controller alive until both links are cut.
        const auto controller = std::exchange(place, nullptr);
        if (!controller)
            return;
        controller->breakResponderChain();
        controller->setProcessorController(nullptr);
    };
    if (_setupController) {
        // Held a second time because dismiss drops the member's reference, and refresh is called
        // only after the setup sheet has lost its panel.
        const ZKRef<OVSetupController> setup = _setupController;
        dismiss(_setupController);
        setup->refresh();
    }
    dismiss(_infoPanelController);
    dismiss(_agreementController);
    if (_keyTableView) {
        _keyTableView->setDataSource(nullptr);
        _keyTableView->setDelegate(nullptr);
    }
    if (_tabView)
        _tabView->setDelegate(nullptr);
    if (_browser)
        _browser->setProcessorController(nullptr);
    if (_zoroView)
        _zoroView->setController(nullptr);
    Inherited::willRemoveView();
}

// -- The selected key

OVKeyMapping* OVProcessorController::getKeyMappingOfRow(int32_t row) {
    return isRow(row) && getProgram() ? getProgram()->getKeyMapping(getKeyOfRow(row)) : nullptr;
}

// What the user has edited is heard with the next note, and while a note is dragged, when it is let go.
void OVProcessorController::idle() {
    const ZKRef<OVProcessorController> self = this;
    Inherited::idle();
    if (_selectedKeyMapping && !(_zoroView && _zoroView->isMouseDown()))
        _selectedKeyMapping->playEdits();
    if (getInstrument() && getInstrument()->takeUnreadableStateNote())
        tellUser(ZKLocalizedString("What was saved of this instrument can't be read: it is damaged, or of a newer "
                                   "version. It is kept until you put a phrase on a key and save again.",
                                   "Application"));
}

void OVProcessorController::selectKey(int32_t key) {
    // The former mapping hands over its edits before it is replaced, as idle only looks after the
    // selected one.
    if (_selectedKeyMapping)
        _selectedKeyMapping->playEdits();
    // Anything out of range, such as the -1 of clearSelectedKey, means no key: mapping and phrase
    // become null.
    const bool isKey = key >= 0 && key < OVProgram::keyCount;
    _selectedKeyMapping = isKey && getProgram() ? getProgram()->getKeyMapping(key) : nullptr;
    _selectedArrangement = _selectedKeyMapping ? _selectedKeyMapping->getPhrase() : nullptr;
    // Key 60 is row 12. A key outside 36 to 72, such as 20, which would be row 52, deselects the
    // rows although its mapping may well be selected.
    if (const int32_t row = highestKey - key; _keyTableView)
        _keyTableView->selectRow(isRow(row) ? row : -1);
    showSelectedPhraseInEditor();
    updateKeyMappingControls();
}

void OVProcessorController::clearSelectedKey() { selectKey(-1); }

// Its row stays selected, for another phrase.
void OVProcessorController::selectedKeyWasEmptied() {
    const int32_t row = _keyTableView ? _keyTableView->getSelectedRow() : -1;
    // Selecting the same key again makes selectKey look its mapping up anew and drop the old one.
    selectKey(isRow(row) ? getKeyOfRow(row) : -1);
}

// The editor gives the phrase its undo manager, which only a view that is seen can use.
void OVProcessorController::showSelectedPhraseInEditor() {
    if (!_zoroView)
        return;
    // Outside a root view the editor keeps what it has, even if another phrase is selected, and is
    // emptied only when no phrase is selected. tabViewDidSelectItem calls this again when the
    // editor's tab is opened.
    if (_zoroView->getRootView()) {
        _zoroView->setKeyMapping(_selectedKeyMapping);
        _zoroView->setNeedsDisplay();
    } else if (!_selectedArrangement && _zoroView->getKeyMapping()) {
        _zoroView->setKeyMapping(nullptr);
    }
}

bool OVProcessorController::removeSelectedKey() {
    const ZKRef<OVKeyMapping> mapping = _selectedKeyMapping;
    // Nothing is removed while the key is down in the instrument. getProgram is checked first,
    // which also proves that there is an instrument for the call after it.
    if (!mapping || !getProgram() || getInstrument()->isKeyDown(mapping->getKey()))
        return false;
    // The program gives up the mapping before the key is selected again; the other way round
    // selectKey would find it still there.
    getProgram()->removeKeyMapping(mapping);
    selectedKeyWasEmptied();
    if (_keyTableView)
        _keyTableView->reloadData();
    return true;
}

void OVProcessorController::handleEvent(ZKEvent* event) {
    const bool isKeyDown = event->getType() == ZKEvent::KeyDown;
    // Zero for other events, so the test for the delete keys fails for them. Escape counts only
    // during a sound export, the delete keys only on the sounds tab, where they go no further even
    // if nothing could be removed.
    const int32_t keys = isKeyDown ? event->getKeyFlags() : 0;
    if (isKeyDown && isExportingSound() && event->getKeySequence() && event->getKeySequence()->isEqual("\x1b"_zk))
        finishSoundExport();
    else if (keys & (ZKEvent::DeleteKey | ZKEvent::BackspaceKey) && _tabView &&
             _tabView->getSelectedItemIndex() == SoundsTab)
        removeSelectedKey();
    else
        Inherited::handleEvent(event);
}

// The play position moves only while it is seen.
void OVProcessorController::tabViewDidSelectItem(ZKTabView* tabView, ZKTabViewItem*) {
    if (!_zoroView)
        return;
    if (tabView->getSelectedItemIndex() == SoundsTab)
        _zoroView->releaseHeldKey(); // so that its phrase can be taken away there
    if (tabView->getSelectedItemIndex() != EditorTab) {
        _zoroView->stopPlayPositionTimer();
        return;
    }
    // The phrase comes first, as the editor may have missed a selection while its tab was hidden.
    showSelectedPhraseInEditor();
    followLastNote();
    _zoroView->startPlayPositionTimer();
}

// -- Soundbanks

void OVProcessorController::reloadSoundbanks() {
    OVSoundbankRegistry* registry = OVSoundbankRegistry::getSharedRegistry();
    registry->mountSoundbanks();
    _soundbanks->removeAllObjects();
    // A soundbank whose archive doesn't open is left out of the panel's list.
    for (OVSoundbank* soundbank : ZKEach<OVSoundbank>(registry->getSoundbanks()))
        if (soundbank->openFileArchive())
            _soundbanks->addObject(soundbank);
    if (_browser) {
        // Held across reloadData and set again, so that the user stays at the place that was open.
        const ZKRef<ZKList> path = _browser->getPath();
        _browser->reloadData();
        _browser->setPath(path);
    }
    // Comes after mounting, so that keys can find sounds in soundbanks that were just added.
    if (getInstrument())
        getInstrument()->reviveSilentKeys(); // also those whose sounds are in no soundbank
}
