// How the panel follows the instrument and the selected key.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Orvo/Engine/OVAuxVoice.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVParameterMapping.h"
#include "Orvo/Engine/OVProgram.h"
#include "Orvo/UserInterface/Browser/OVBrowser.h"
#include "Orvo/UserInterface/Formatters/OVCentFormatter.h"
#include "Orvo/UserInterface/Formatters/OVDecibelFormatter.h"
#include "Orvo/UserInterface/Formatters/OVScaledFormatter.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"
#include "Orvo/UserInterface/OVSettings.h"
#include "Orvo/UserInterface/Panel/OVKeyboardTableView.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "Orvo/UserInterface/Sheets/OVSetupController.h"
#include "ZKAudio/Processing/ZKAudioLevels.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Text/ZKTextView.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

// Brings the instrument's state to the controls. processorDidChange receives every change as one
// number and passes it on, either to the control of a parameter or to the method for a larger
// event. A new program clears the selection and refreshes everything, whereas a replaced key or a
// new tempo refreshes only what depends on it. Changes of the played keys also drive two
// conveniences, the learning of key zones and the selection of the last note. Controls are looked
// up anew each time and may be missing.
void OVProcessorController::processorDidChange(int32_t change) {
    // Numbers from 0 to parameterCount - 1 are parameter indexes. The named changes must lie
    // outside that range, or they would never reach the switch.
    if (change >= 0 && change < OVProgram::parameterCount)
        return showParameterValue(change);
    switch (change) {
    case OVInstrument::ProgramWasReplaced: return programWasReplaced();
    case OVInstrument::KeysDidChange: return keysDidChange();
    case OVInstrument::HostTempoDidChange: return hostTempoDidChange();
    case OVInstrument::KeyWasReplaced: return keyWasReplaced();
    case OVInstrument::AuditionDidChange:
        if (_browser)
            _browser->auditionDidEnd();
    }
}

void OVProcessorController::showParameterValue(int32_t index) {
    // The set-up sheet keeps its own controls, so it is told even if the panel has no matrix.
    if (_setupController)
        _setupController->showParameterValue(index);
    // The tag of a cell is the index of its parameter.
    ZKControl* cell = _valueMatrix && getInstrument() ? _valueMatrix->getCellWithTag(index) : nullptr;
    if (cell)
        cell->setFloatValue(getInstrument()->getParameterValue(index));
}

// -- The program

// The selected key was one of the former program.
void OVProcessorController::programWasReplaced() {
    clearSelectedKey();
    updateAllControls();
    // Comes last, because the rows to scroll to are those of the reloaded table.
    scrollToKeyMappings();
}

void OVProcessorController::keyWasReplaced() {
    if (_keyTableView)
        _keyTableView->reloadData();
    // Compares the objects, not their contents: if the program now has another mapping or none on
    // this key, the selected one is outdated, and the key is selected again. This happens, for
    // example, when a key was dragged to another panel.
    if (_selectedKeyMapping && getProgram()->getKeyMapping(_selectedKeyMapping->getKey()) != _selectedKeyMapping)
        selectKey(_selectedKeyMapping->getKey());
}

void OVProcessorController::scrollToKeyMappings() {
    if (!_keyTableView || !getProgram())
        return;
    int32_t first = -1;
    int32_t last = -1;
    for (int32_t row = 0; isRow(row); ++row)
        if (getKeyMappingOfRow(row)) {
            // Set only once, while last moves on with every key found. Mappings in rows 40, 43 and
            // 47 give first 40 and a count of 8.
            first = first == -1 ? row : first;
            last = row;
        }
    // A program without mappings leaves the table where it is.
    if (first != -1)
        _keyTableView->scrollRowsToVisible(first, last - first + 1);
}

void OVProcessorController::updateAllControls() {
    if (_keyTableView)
        _keyTableView->reloadData();
    showParameterMappings();
    if (_auditionGainControl && _auditionGainControl->getSuperview())
        _auditionGainControl->removeFromSuperview(); // the pop-up button has taken its place
    showAuditionGain();
    showPressedKeys();
    updateProgramControls();
}

void OVProcessorController::showParameterMappings() {
    if (!_targetMatrix || !_keyZoneMatrix || !getProgram())
        return;
    // The index is the place in the program's list and at the same time the cell's tag in both
    // matrices. It advances even when a cell is missing, so that later mappings keep their own
    // cells.
    int32_t index = 0;
    for (OVParameterMapping* mapping : ZKEach<OVParameterMapping>(getProgram()->getParameterMappings())) {
        if (ZKControl* cell = _targetMatrix->getCellWithTag(index))
            cell->setIntValue(mapping->getTarget());
        if (ZKControl* cell = _keyZoneMatrix->getCellWithTag(index))
            cell->setStringValue(ZKString::createWithFormat("%i-%i", mapping->getMinKey(), mapping->getMaxKey()));
        ++index;
    }
}

namespace {

/// What the values of a parameter mean depends on what it moves.
struct ParameterFormatters {
    ParameterFormatters() {
        // The formatters declared below exist already, since member initializers run before the
        // body of the constructor.
        gain->setPositivePrefix("+"_zk);
        const ZKRef<ZKPerCentFormatter> perCent = ZKNew<ZKPerCentFormatter>();
        perCent->setMinValue(-1);
        perCent->setMaxValue(1);
        pan->setTargetFormatter(perCent);
        octaves->setTargetFormatter(ZKNew<OVCentFormatter>());
        for (OVScaledFormatter* formatter : {pan.get(), octaves.get()})
            formatter->setOutput(-1, 2);
    }

    static const ParameterFormatters& getShared() {
        // Created on first use and never deleted, so no destructor touches the formatters when the
        // process ends.
        static const ParameterFormatters& formatters = *new ParameterFormatters;
        return formatters;
    }

    const ZKRef<OVDecibelFormatter> gain = ZKNew<OVDecibelFormatter>();
    const ZKRef<OVScaledFormatter> pan = ZKNew<OVScaledFormatter>();
    const ZKRef<OVScaledFormatter> octaves = ZKNew<OVScaledFormatter>();
};

void setFormatterForTarget(ZKControl* cell, int32_t target) {
    const ParameterFormatters& formatters = ParameterFormatters::getShared();
    switch (target) {
    // Without a target the value means nothing, and the cell gets no formatter. Pitch and formant
    // share one, and a target not listed here leaves the cell with the one it had.
    case OVParameterMapping::NoTarget: return cell->setToolTipFormatter(nullptr);
    case OVParameterMapping::Gain: return cell->setToolTipFormatter(formatters.gain);
    case OVParameterMapping::Pan: return cell->setToolTipFormatter(formatters.pan);
    case OVParameterMapping::Pitch:
    case OVParameterMapping::Formant: return cell->setToolTipFormatter(formatters.octaves);
    }
}

} // namespace

void OVProcessorController::updateProgramControls() {
    OVProgram* program = getProgram();
    if (_programNameField) {
        // A missing program and a missing name both leave the field empty, but only a missing
        // program disables it.
        _programNameField->setStringValue(program && program->getName() ? program->getName() : ""_zk);
        _programNameField->setIsEnabled(program);
    }
    if (_tempoField) {
        if (program)
            _tempoField->setFloatValue(static_cast<float>(getInstrument()->getHostTempo()));
        else
            _tempoField->setStringValue(""_zk);
        _tempoField->setIsEnabled(program);
    }
    // The two fields above had to be emptied and disabled first. The controls below keep their
    // last values when there is no program.
    if (!program)
        return;
    if (_voiceModePopUp)
        _voiceModePopUp->setIntValue(program->getVoiceMode());
    int32_t index = 0;
    for (OVParameterMapping* mapping : ZKEach<OVParameterMapping>(program->getParameterMappings())) {
        if (ZKControl* cell = _valueMatrix ? _valueMatrix->getCellWithTag(index) : nullptr) {
            cell->setFloatValue(getInstrument()->getParameterValue(index));
            // Value and formatter are set together, because the same number reads differently once
            // the mapping has another target.
            setFormatterForTarget(cell, mapping->getTarget());
        }
        ++index;
    }
}

// -- The selected key

void OVProcessorController::updateKeyMappingControls() {
    // A mapping counts as selected only together with its arrangement. Without both, the sliders
    // are disabled and keep their last positions.
    const OVKeyMapping* mapping = _selectedArrangement ? _selectedKeyMapping.get() : nullptr;
    for (ZKSlider* slider :
         {_pitchSlider.get(), _formantSlider.get(), _volumeSlider.get(), _panoramaSlider.get(), _quantizeSlider.get()})
        if (slider)
            slider->setIsEnabled(mapping);
    if (!mapping)
        return;
    const auto show = [](ZKSlider* slider, float value) {
        if (slider)
            slider->setFloatValue(value);
    };
    show(_pitchSlider, mapping->getPitchOffset());
    show(_formantSlider, mapping->getFormantOffset());
    // The mapping stores a gain, the slider a fader position.
    show(_volumeSlider, ZKAudioGainToFaderPosition(mapping->getGain()));
    show(_panoramaSlider, mapping->getPan());
    show(_quantizeSlider, mapping->getQuantizeRatio());
}

// -- Tempo

void OVProcessorController::hostTempoDidChange() {
    if (!getInstrument())
        return;
    if (_tempoField)
        _tempoField->setFloatValue(static_cast<float>(getInstrument()->getHostTempo()));
    if (_browser)
        _browser->refreshAudition();
    if (_zoroView)
        _zoroView->setNeedsDisplay(); // notes look a little different in another tempo
}

// -- Keys that are played

void OVProcessorController::showPressedKeys() {
    // The cast gives null for a missing table as well as for one of another class.
    auto* keyTable = ZKCast<OVKeyboardTableView>(_keyTableView);
    if (!keyTable || !getInstrument())
        return;
    std::vector<uint8_t> keys;
    // The states are in the order of the keys, not of the rows: the first belongs to lowestKey,
    // and there is one for every key of the table.
    for (int32_t key = lowestKey; key <= highestKey; ++key)
        keys.push_back(getInstrument()->isKeyDown(key));
    keyTable->setKeyStates(keys);
}

void OVProcessorController::keysDidChange() {
    if (!getInstrument())
        return;
    showPressedKeys();
    if (_zoroView)
        _zoroView->keysDidChange();
    if (_setupController)
        _setupController->learnKeyZone();
    learnKeyZone(_keyZoneMatrix);
    followLastNote();
    // Retired mappings are purged last, after the views have taken in the new key states and the
    // selection may have moved on.
    getProgram()->purgeRetiredKeyMappings();
}

/// Once the keys are released, the field has its zone: what is played afterwards is music. While a song plays, nobody
/// can tell its keys from the user's.
void OVProcessorController::learnKeyZone(ZKControlMatrix* keyZones) {
    if (!keyZones)
        return;
    if (getInstrument()->isSongPlaying()) {
        // Forgetting the field keeps a later release of keys from ending an edit that the user
        // goes on with by hand.
        _fieldOfLearnedKeyZone = nullptr;
        return;
    }
    const int32_t keyOfEditor = _zoroView ? _zoroView->getHeldKey() : -1; // which no finger holds
    std::vector<int32_t> keys;
    // Going upwards leaves the keys sorted, so front is the lowest and back the highest. The -1 of
    // a missing editor equals none of them.
    for (int32_t key = 0; key < OVProgram::keyCount; ++key)
        if (getInstrument()->isKeyDown(key) && key != keyOfEditor)
            keys.push_back(key);
    if (keys.empty())
        if (const ZKRef<ZKTextField> field = std::exchange(_fieldOfLearnedKeyZone, nullptr))
            field->endEditing(true);
    // Only exactly two keys make a zone. One key says too little, and a third one leaves the zone
    // as learned before.
    if (keys.size() != 2)
        return;
    for (ZKTextField* field : ZKEach<ZKTextField>(keyZones->getSubviews())) {
        const ZKRef<ZKTextView> editor = field->getFieldEditor();
        // Only a field that is being edited has an editor, so the user picks the field to learn by
        // clicking into it.
        if (!editor)
            continue;
        // The zone can't begin below the table. If lowestKey were 24, keys 20 and 30 would give
        // "24-30", and keys 12 and 20 would give "24-24", since the upper end never falls below
        // the lower.
        const int32_t lower = std::max(keys.front(), lowestKey);
        // Selecting everything yields the range to replace. Doing so again afterwards leaves the
        // new text selected, so that typing replaces it.
        editor->selectAll();
        const ZKRange all = editor->getSelectedRange();
        editor->replaceCharactersInRange(all.location, all.length,
                                         ZKString::createWithFormat("%i-%i", lower, std::max(keys.back(), lower)));
        editor->selectAll();
        _fieldOfLearnedKeyZone = field;
    }
}

void OVProcessorController::followLastNote() {
    // The selection moves only while the editor is in a window, and not while its mouse button is
    // down, as the notes would change under the user's hand. The instrument is tested here because
    // the next line needs it.
    const bool follows = _autoselectSwitch && _autoselectSwitch->getIntValue() != 0 && _zoroView &&
                         _zoroView->getRootView() && !_zoroView->isMouseDown() && getInstrument();
    const int32_t key = follows ? getInstrument()->getLastNote() : OVInstrument::noNote;
    // A note on a key without a mapping leaves the selection alone.
    if (key != OVInstrument::noNote && getProgram()->getKeyMapping(key))
        selectKey(key);
}

// -- Audition

void OVProcessorController::showAuditionGain() {
    if (!_auditionGainPopUp)
        return;
    _auditionGainPopUp->setIntValue(OVSettings::auditionGain.get());
    // The index is read back from the pop-up button, so the level applied is the one it shows.
    applyAuditionGain(_auditionGainPopUp->getIntValue());
}

void OVProcessorController::applyAuditionGain(int32_t index) {
    // The order must match the items of the pop-up button, whose value is the index here.
    constexpr std::array decibels = {-12.0f, -6.0f, -3.0f, 0.0f, 3.0f, 6.0f};
    if (index >= 0 && index < static_cast<int32_t>(decibels.size()))
        OVAuxVoice::setAuditionLevel(std::pow(10.0f, decibels[static_cast<size_t>(index)] / 20));
}
