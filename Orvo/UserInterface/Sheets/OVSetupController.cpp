/*
 * Shows the state of the panel in the setup sheet and carries the user's choices back. refresh and
 * showSoundbanks read from the registry, the program and the browser into the controls; the
 * methods that begin with "take" change the running objects and, for colour and display mode, the
 * preferences too. While the view is installed, a notification about changed soundbanks fills the
 * table and the colour menu anew. Actions of the parameter controls are passed on to the panel.
 */
#include "Orvo/UserInterface/Sheets/OVSetupController.h"

#include "Orvo/Engine/OVInstrument.h"
#include "Orvo/Engine/OVProgram.h"
#include "Orvo/Engine/OVSoundbank.h"
#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "Orvo/UserInterface/Browser/OVBrowser.h"
#include "Orvo/UserInterface/OVSettings.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKBitmapAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Tables/ZKTableView.h"

#include <set>

// What the sheet shows, and all but its soundbanks, which OVSetupControllerSoundbanks.cpp is about.

ZK_DESCRIBE(OVSetupController)
    .toOne<&OVSetupController::_valueMatrix>("_valueMatrix", "ZKControlMatrix")
    .toOne<&OVSetupController::_targetMatrix>("_targetMatrix", "ZKControlMatrix")
    .toOne<&OVSetupController::_keyZoneMatrix>("_keyZoneMatrix", "ZKControlMatrix")
    .toOne<&OVSetupController::_autosyncTempoButton>("_autosyncTempoButton", "ZKSwitchButton")
    .toOne<&OVSetupController::_colorPopUpButton>("_colorPopUpButton", "ZKPopUpButton")
    .toOne<&OVSetupController::_displayModePopUpButton>("_displayModePopUpButton", "ZKPopUpButton")
    .toOne<&OVSetupController::_soundBanks>("_soundBanks", "ZKDisplayGroup")
    .toOne<&OVSetupController::_soundBanksTableView>("_soundBanksTableView", "ZKTableView")
    .method<&OVSetupController::performAddSoundbanks>("performAddSoundbanks")
    .method<&OVSetupController::performDeleteSoundbanks>("performDeleteSoundbanks")
    .method<&OVSetupController::performReassignSoundbanks>("performReassignSoundbanks")
    .method<&OVSetupController::performSortSoundbanks>("performSortSoundbanks")
    .method<&OVSetupController::addDroppedSoundbanks>("addDroppedSoundbanks")
    .method<&OVSetupController::showSoundbanks>("OVUpdateSoundbankAction")
    .method<&OVSetupController::takeAutosyncTempo>("OVTakeAutosyncTempoAction")
    .method<&OVSetupController::takeColor>("OVTakeColor")
    .method<&OVSetupController::takeDisplayMode>("OVTakeDisplayModeAction")
    .method<&OVSetupController::passToPanel>("OVTakeParameterValueAction")
    .method<&OVSetupController::passToPanel>("OVTakeParameterTargetAction")
    .method<&OVSetupController::passToPanel>("OVTakeParameterKeyZoneAction");

namespace {

// getChosenColor and takeColor share this key, so that what one writes the other finds.
ZKString* getColorKey() { return "OVDefaultColorName"_zk; }

std::string getChosenColor() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // Missing preferences, a missing entry and an entry that is no string all end in "green".
    auto* name = preferences ? ZKCast<ZKString>(preferences->getObjectForKey(getColorKey())) : nullptr;
    return name ? name->getUTF8String() : "green";
}

/// Those that the soundbanks have; the instrument's own is always there.
std::set<std::string> getColorsOfSoundbanks() {
    // Starting with "green" keeps that colour on offer even if no soundbank can be opened. Several
    // soundbanks of one colour make a single entry.
    std::set<std::string> colors{"green"};
    for (OVSoundbank* soundbank : ZKEach<OVSoundbank>(OVSoundbankRegistry::getSharedRegistry()->getSoundbanks()))
        if (soundbank->openFileArchive() && soundbank->getColor())
            colors.insert(soundbank->getColor()->getUTF8String());
    return colors;
}

} // namespace

void OVSetupController::loadView() {
    loadViewFromUserInterface("OVSetup"_zk);
    // As the delegate, this controller is asked about removals and drops in the table and told
    // about moves; the displayGroup methods answer.
    if (_soundBanks)
        _soundBanks->setDelegate(this);
    refresh();
}

// Controls and what binds them hold each other.
void OVSetupController::breakResponderChain() {
    if (const ZKRef<ZKDisplayGroup> group = _soundBanks)
        group->breakResponderChain();
    Inherited::breakResponderChain();
}

void OVSetupController::installViewInView(ZKView* superview, ZKRect rect) {
    Inherited::installViewInView(superview, rect);
    // This empties the registry's list of new soundbanks, so a second installation selects the
    // first soundbank unless others have been added in between.
    selectNewSoundbanks();
}

// Other panels have setup sheets, too.
void OVSetupController::viewWasInstalled() {
    // Observing starts before the search, so that a notification sent during the search reaches
    // this sheet.
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "OVSoundbankConfigurationChangedNotification"_zk);
    OVSoundbankRegistry::getSharedRegistry()->lookForSoundbanks();
}

// A soundbank that has come meanwhile is shown as one that is there.
void OVSetupController::viewWillBeRemoved() {
    // Observing stops before the search, so that a notification sent during it does not refill a
    // sheet that is going away.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    OVSoundbankRegistry::getSharedRegistry()->lookForSoundbanks();
}

void OVSetupController::handleNotification(ZKNotification*) { showSoundbanks(nullptr); }

void OVSetupController::refresh() {
    OVProcessorController* panel = getProcessorController();
    // Without a panel not even the soundbanks are shown. loadView comes through here, so the panel
    // must be set before the view is loaded, or refresh called again afterwards.
    if (!panel)
        return;
    showSoundbanks(nullptr);
    if (_autosyncTempoButton && panel->getProgram())
        _autosyncTempoButton->setIntValue(panel->getProgram()->isAutosyncTempo());
    if (_displayModePopUpButton && panel->getBrowser())
        _displayModePopUpButton->selectItemAtIndex(panel->getBrowser()->getDisplayMode());
}

void OVSetupController::showSoundbanks(ZKAction*) {
    if (_soundBanks)
        _soundBanks->setObjects(OVSoundbankRegistry::getSharedRegistry()->getSoundbanks());
    fillColorPopUp();
}

// A colour is offered when it is drawn, and a soundbank has it.
void OVSetupController::fillColorPopUp() {
    if (!_colorPopUpButton)
        return;
    // The menu holds what two sources have in common: the registered appearances give the order,
    // and the colours of the soundbanks decide which of them stay.
    const std::set<std::string> colors = getColorsOfSoundbanks();
    _colorPopUpButton->removeAllItems();
    for (ZKBitmapAppearance* appearance : ZKEach<ZKBitmapAppearance>(ZKAppearance::getRegisteredAppearances())) {
        const std::string identifier = appearance->getIdentifier()->getUTF8String();
        // The colour is the last part of the identifier: "a.b.green" gives "green". Without a dot,
        // rfind returns npos, npos + 1 wraps round to 0, and the whole identifier is taken.
        const std::string color = identifier.substr(identifier.rfind('.') + 1);
        if (colors.contains(color))
            _colorPopUpButton->addItemWithTitle(ZKString::createWithUTF8String(color));
    }
    // The stored name is set even if the loop added no such item, as when the soundbank with that
    // colour is gone.
    _colorPopUpButton->setStringValue(ZKString::createWithUTF8String(getChosenColor()));
}

// -- What the user chooses

void OVSetupController::takeAutosyncTempo(ZKAction* action) {
    OVInstrument* instrument = getProcessorController() ? getProcessorController()->getInstrument() : nullptr;
    if (!instrument)
        return;
    instrument->getProgram()->setAutosyncTempo(action->getIntValue());
    // The program is asked again instead of the action, so the state it really has counts.
    // Switching autosync off leaves the tempo alone.
    if (instrument->getProgram()->isAutosyncTempo())
        instrument->returnToHostTempo();
}

void OVSetupController::takeColor(ZKAction*) {
    // Without a chosen item there is no name to apply, and none may get into the preferences.
    if (!_colorPopUpButton || _colorPopUpButton->getIntValue() < 0)
        return;
    ZKString* name = _colorPopUpButton->getTitle();
    // A static method: the colour is not set on one panel, and a sheet without a panel can set it,
    // too.
    OVProcessorController::setColor(name);
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(name, getColorKey());
}

void OVSetupController::takeDisplayMode(ZKAction* action) {
    const int32_t mode = action->getIntValue();
    // The mode is stored below even if there is no browser to change now.
    if (OVBrowser* browser = getProcessorController() ? getProcessorController()->getBrowser() : nullptr)
        browser->setDisplayMode(mode);
    OVSettings::browserDisplayMode.set(mode);
}

// -- The instrument's parameters

void OVSetupController::showParameterValue(int32_t index) {
    OVInstrument* instrument = getProcessorController() ? getProcessorController()->getInstrument() : nullptr;
    // The tag of a cell is the index of its parameter. A parameter without a cell gives null and
    // is passed over, as is a sheet without a matrix.
    if (ZKControl* cell = instrument && _valueMatrix ? _valueMatrix->getCellWithTag(index) : nullptr)
        cell->setFloatValue(instrument->getParameterValue(index));
}

void OVSetupController::learnKeyZone() {
    if (getProcessorController())
        getProcessorController()->learnKeyZone(_keyZoneMatrix);
}

void OVSetupController::passToPanel(ZKAction* action) {
    // Three action names lead here, and the action goes on unchanged, so the panel has to tell
    // them apart. The reference keeps the panel alive while it performs the action.
    if (const ZKRef<OVProcessorController> panel = getProcessorController())
        panel->performAction(action);
}
