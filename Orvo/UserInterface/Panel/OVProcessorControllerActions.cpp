// What the controls of the panel send.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVParameterMapping.h"
#include "Orvo/Engine/OVProgram.h"
#include "Orvo/UserInterface/Browser/OVBrowser.h"
#include "Orvo/UserInterface/OVSettings.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "ZKAudio/Processing/ZKAudioLevels.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>

// Ties the names sent by controls to the methods that carry them out. performAction and
// validateAction look a name up in one table and turn to the inherited class when the table does
// not know it. The methods take the value from the action and write it to the program, the
// selected key mapping, the instrument or the settings, and mostly do nothing while the object
// they need is null. Pressed keys are marked in _heldKeys, so that a release sends its note only
// for a key that was really pressed here.
const ZKActionTable<OVProcessorController>& OVProcessorController::getActions() {
    using Self = OVProcessorController;
    // A condition gets the controller as its argument, because the table is static and shared
    // between controllers and so cannot capture one of them.
    constexpr auto hasPhrase = [](Self& self) { return self._selectedArrangement != nullptr; };
    static const ZKActionTable<Self> actions = {
        {"OVKeyboardTableViewNoteOnAction", &Self::pressKeyOfRow},
        {"OVKeyboardTableViewNoteOffAction", &Self::releaseKeyOfRow},
        {"OVSelectKeyAction", &Self::selectClickedKey},
        {"OVBrowserSelectAction", [](Self&) {}},
        {"OVToggleTransportBarAction", nullptr, ZKAlways},
        {"takeProgramName", &Self::takeProgramName},
        {"takeVoiceMode", &Self::takeVoiceMode},
        {"takeTempo", &Self::takeTempo},
        {"increaseTempo", &Self::increaseTempo},
        {"decreaseTempo", &Self::decreaseTempo},
        {"makeHalfTempo", &Self::makeHalfTempo, hasPhrase},
        {"makeDoubleTempo", &Self::makeDoubleTempo, hasPhrase},
        {"takePitch", &Self::takePitch},
        {"takeFormant", &Self::takeFormant},
        {"takeVolume", &Self::takeVolume},
        {"takePanorama", &Self::takePanorama},
        {"takeQuantizeAction", &Self::takeQuantize},
        {"takeAutoselect", &Self::takeAutoselect},
        {"takeAuditionGain", &Self::takeAuditionGain},
        {"OVTakeParameterValueAction", &Self::takeParameterValue},
        {"OVTakeParameterTargetAction", &Self::takeParameterTarget},
        {"OVTakeParameterKeyZoneAction", &Self::takeParameterKeyZone},
        {"save", &Self::saveProgram, ZKAlways},
        {"load", &Self::loadProgram, ZKAlways},
        {"saveKey", &Self::saveKey, hasPhrase},
        {"loadKey", &Self::loadKey, ZKAlways},
        {"init", &Self::newProgram, ZKAlways},
        {"chooseDefaultProgram", &Self::chooseDefaultProgram, ZKAlways},
        {"setup", &Self::showSetup},
        {"showInfoPanel", &Self::showInfo},
        {"exportSound", &Self::exportSelectedKeyAsSound, ZKAlways},
        {"exportMidi", &Self::exportMidi, ZKAlways},
    };
    return actions;
}

void OVProcessorController::performAction(ZKAction* action) {
    // perform returns false for an action that is not in the table, which then goes up to the
    // inherited class.
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}

bool OVProcessorController::validateAction(ZKString* actionName) {
    // An empty optional means that the table does not know the name. A false is an answer of its
    // own and must not reach the inherited class, so the two are kept apart.
    const std::optional<bool> isEnabled = getActions().isEnabled(this, actionName);
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}

// -- Keys

bool OVProcessorController::pressKey(int32_t key) {
    constexpr int32_t loudest = 127;
    // Without an instrument, or when the instrument refuses the note, the key does not count as
    // held. The sound export relies on this result to notice that nothing will play.
    const bool isHeld = getInstrument() && getInstrument()->sendEditorNote(key, loudest);
    // The mark is written for a refused press too, which clears one left by an earlier press. The
    // key becomes an unsigned index here, so it must not be negative.
    _heldKeys.set(static_cast<size_t>(key), isHeld);
    return isHeld;
}

// The song may play it by now where it could not be pressed.
void OVProcessorController::releaseKey(int32_t key) {
    // A velocity of 0 ends the note that pressKey began with 127.
    if (_heldKeys.test(static_cast<size_t>(key)) && getInstrument())
        getInstrument()->sendEditorNote(key, 0);
    // The mark goes even when there is no instrument to tell, so that no key stays held for good.
    _heldKeys.reset(static_cast<size_t>(key));
}

namespace {

// Gives -1 when the action carries no row, the same value selectClickedKey uses when there is no
// table.
int32_t getRow(ZKAction* action) {
    auto* row = action->getUserInfo()->getObjectForKey<ZKNumber>("row"_zk);
    return row ? row->getIntValue() : -1;
}

} // namespace

void OVProcessorController::pressKeyOfRow(ZKAction* action) {
    if (const OVKeyMapping* mapping = getKeyMappingOfRow(getRow(action)))
        pressKey(mapping->getKey());
}

// The key may have lost its phrase meanwhile, which still sounds.
void OVProcessorController::releaseKeyOfRow(ZKAction* action) {
    if (const int32_t row = getRow(action); isRow(row))
        releaseKey(getKeyOfRow(row));
}

void OVProcessorController::selectClickedKey(ZKAction*) {
    // The row comes from the selection of the table here, not from the action as it does for
    // pressing and releasing.
    const int32_t row = _keyTableView ? _keyTableView->getSelectedRow() : -1;
    if (!isRow(row))
        return;
    // Must come before the check of _selectedArrangement below, which is about the newly selected
    // key.
    selectKey(getKeyOfRow(row));
    const ZKEvent* event = ZKEvent::getCurrentEvent();
    // With Shift held, the click also shows the phrase in the browser. Without it, selecting the
    // key is enough.
    if (!_selectedArrangement || !_browser || !event || !(event->getKeyFlags() & ZKEvent::ShiftKey))
        return;
    // A phrase with several source waves is looked up by the last of them, and one without any
    // reveals nothing.
    if (auto* sourceWave = _selectedArrangement->getSourceWaves()->getLastObject<SXSourceWave>()) {
        ZKFilePath* path = sourceWave->getSoundFilePath();
        _browser->revealPhrase(path, SXSourceWavePool::getSharedPool()->getFileArchiveIdentifierForPath(path));
    }
}

// -- The program

void OVProcessorController::takeProgramName(ZKAction* action) {
    if (getProgram())
        getProgram()->setName(ZKString::createWithString(action->getTitle()));
}

void OVProcessorController::takeVoiceMode(ZKAction* action) {
    if (!getProgram())
        return;
    // The mode has to be in the program first, as applyVoiceMode takes no argument.
    getProgram()->setVoiceMode(action->getIntValue());
    getInstrument()->applyVoiceMode();
}

void OVProcessorController::newProgram(ZKAction*) {
    if (!getProgram())
        return;
    // Asked before resetSettings, so that the answer still belongs to the settings being given up.
    if (!getProgram()->isAutosyncTempo())
        getInstrument()->returnToHostTempo();
    getProgram()->resetSettings();
    // Follows the reset, so that the instrument takes over the voice mode the program has
    // afterwards.
    getInstrument()->applyVoiceMode();
    removeAllPhrases();
}

// Expects a program and does not check for one; newProgram has done so before it calls.
void OVProcessorController::removeAllPhrases() {
    getProgram()->removeAllKeyMappings();
    // Follows the removal, since the selected key has lost its mapping by then.
    selectedKeyWasEmptied();
    getProgram()->setName("New Program"_zk);
    if (_tabView)
        _tabView->selectItemAtIndex(SoundsTab);
    // Comes last, so that the controls show the new name and the empty keys.
    updateAllControls();
}

// -- Tempo

namespace {

constexpr double lowestTempo = 10;
constexpr double highestTempo = 360;

} // namespace

void OVProcessorController::setTempo(double tempo) {
    if (!getInstrument())
        return;
    // Typed values and single steps both pass this clamp: 500 becomes 360, and a step down from 10
    // asks for 9 and stays at 10.
    getInstrument()->setHostTempo(std::clamp(tempo, lowestTempo, highestTempo));
    hostTempoDidChange();
}

void OVProcessorController::takeTempo(ZKAction* action) { setTempo(action->getFloatValue()); }

void OVProcessorController::increaseTempo(ZKAction*) {
    // Steps from the tempo the instrument has now, not from what a control shows.
    if (getInstrument())
        setTempo(getInstrument()->getHostTempo() + 1);
}

void OVProcessorController::decreaseTempo(ZKAction*) {
    if (getInstrument())
        setTempo(getInstrument()->getHostTempo() - 1);
}

void OVProcessorController::scaleTempoFactor(double factor) {
    if (!_selectedKeyMapping)
        return;
    // The factor is multiplied, so clicks add up: from 1, halving twice gives 0.25, and doubling
    // once then gives 0.5.
    _selectedKeyMapping->setTempoFactor(_selectedKeyMapping->getTempoFactor() * factor);
    // Needs the new factor in place, and the audition is refreshed after it for the same reason.
    _selectedKeyMapping->updatePlayTempo();
    if (_browser)
        _browser->refreshAudition();
}

void OVProcessorController::makeHalfTempo(ZKAction*) { scaleTempoFactor(0.5); }
void OVProcessorController::makeDoubleTempo(ZKAction*) { scaleTempoFactor(2); }

// -- The selected key

void OVProcessorController::takePitch(ZKAction* action) {
    if (_selectedKeyMapping)
        _selectedKeyMapping->setPitchOffset(action->getFloatValue());
}

void OVProcessorController::takeFormant(ZKAction* action) {
    if (_selectedKeyMapping)
        _selectedKeyMapping->setFormantOffset(action->getFloatValue());
}

void OVProcessorController::takeVolume(ZKAction* action) {
    // The slider gives a fader position, which has to be converted, while pitch, formant and pan
    // are stored as they come.
    if (_selectedKeyMapping)
        _selectedKeyMapping->setGain(ZKAudioFaderPositionToGain(action->getFloatValue()));
}

void OVProcessorController::takePanorama(ZKAction* action) {
    if (_selectedKeyMapping)
        _selectedKeyMapping->setPan(action->getFloatValue());
}

void OVProcessorController::takeQuantize(ZKAction* action) {
    if (!_selectedKeyMapping)
        return;
    // Stored first, because applyQuantizeRatio takes no argument and works from the mapping.
    _selectedKeyMapping->setQuantizeRatio(action->getFloatValue());
    _selectedKeyMapping->applyQuantizeRatio();
}

// -- The user's preferences

void OVProcessorController::takeAutoselect(ZKAction* action) {
    OVSettings::selectsPlayedPhrase.set(action->getIntValue() != 0);
}

void OVProcessorController::takeAuditionGain(ZKAction* action) {
    OVSettings::auditionGain.set(action->getIntValue());
    // The setting alone is the stored preference; this call puts the same value to use at once.
    applyAuditionGain(action->getIntValue());
}

// -- Automation: each control has the index of its parameter

void OVProcessorController::takeParameterValue(ZKAction* action) {
    setProcessorParameterAtIndex(action->getFloatValue(), action->getTag(), action->getPhase());
}

OVParameterMapping* OVProcessorController::getParameterMapping(ZKAction* action) {
    ZKList* mappings = getProgram() ? getProgram()->getParameterMappings() : nullptr;
    const int32_t index = action->getTag();
    // The tag is checked against both ends of the list. With 8 mappings, tags 0 to 7 find one,
    // while -1 and 8 give null, as does a missing program.
    return mappings && index >= 0 && index < mappings->getCount()
               ? mappings->getObjectAtIndex<OVParameterMapping>(index)
               : nullptr;
}

void OVProcessorController::takeParameterTarget(ZKAction* action) {
    OVParameterMapping* mapping = getParameterMapping(action);
    if (!mapping)
        return;
    mapping->setTarget(action->getIntValue());
    updateProgramControls();
}

namespace {

/// -1 for a text that is no number.
int32_t readKey(ZKString* text) {
    const std::string characters = text->getUTF8String();
    // Demands at least one digit and allows spaces besides: " 36 " is a key, but "", " " and "C3"
    // are not.
    const bool isNumber = characters.find_first_of("0123456789") != std::string::npos &&
                          characters.find_first_not_of("0123456789 ") == std::string::npos;
    // A number that is too high becomes the last key instead of being refused.
    return isNumber ? std::clamp(text->getIntValue(), 0, OVProgram::keyCount - 1) : -1;
}

} // namespace

// Any text but "36-72" leaves the zone as it was. The field shows it as it is now.
void OVProcessorController::takeParameterKeyZone(ZKAction* action) {
    OVParameterMapping* mapping = getParameterMapping(action);
    ZKString* text = action->getControl() ? action->getControl()->getStringValue() : nullptr;
    if (!mapping || !text)
        return;
    // "36" gives one part and "1-2-3" three, and both are ignored. "-5" does give two parts, but
    // the first is empty and reads as -1.
    ZKList* keys = text->getComponentsSeparatedByString("-"_zk);
    if (keys->getCount() == 2) {
        // Puts the keys in order, so that "72-36" sets 36 as the lowest and 72 as the highest.
        const auto [lowest, highest] =
            std::minmax({readKey(keys->getObjectAtIndex<ZKString>(0)), readKey(keys->getObjectAtIndex<ZKString>(1))});
        // An unreadable part is -1 and therefore sorts to the front, so this one test covers both
        // parts.
        if (lowest >= 0) {
            mapping->setMinKey(lowest);
            mapping->setMaxKey(highest);
        }
    }
    showParameterMappings();
}

// -- Sheets

void OVProcessorController::showInfo(ZKAction*) {
    // Does nothing while another sheet is open in the root view.
    if (ZKRootView* rootView = getView()->getRootView(); rootView && !rootView->getSheetController())
        runInfoSheet();
}
