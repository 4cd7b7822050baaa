#include "Common/Application/Inspectors/SXInspectorEditValue.h"

#include "Common/Application/Inspectors/SXNoteInspectorControls.h"
#include "Common/Model/Melody/SXBezierTimeHandle.h"
#include "Common/Model/Melody/SXMelodyNote.h"
#include "Common/UserInterface/Formatters/SXCentFormatter.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXNoteTool.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

#include <cmath>
#include <numbers>

ZK_DESCRIBE(SXInspectorEditValue);
ZK_DESCRIBE(SXInspectorEditPitchAlign);
ZK_DESCRIBE(SXInspectorEditFormant);
ZK_DESCRIBE(SXInspectorEditAmp);
ZK_DESCRIBE(SXInspectorEditTimeHandle);
ZK_DESCRIBE(SXInspectorEditSeparation);

namespace {

template <class Formatter>
ZKRef<ZKNumberFormatter> newFormatterWithRange(float minimum, float maximum) {
    ZKRef<Formatter> formatter = ZKNew<Formatter>();
    formatter->setPrecision(1);
    formatter->setMinValue(minimum);
    formatter->setMaxValue(maximum);
    formatter->setPositivePrefix("+"_zk);
    return formatter;
}

} // namespace

void SXInspectorEditValue::loadView() {
    Inherited::loadView();
    if (!getOwnerView())
        return;
    _formatter = newFormatter();
    _field = addField({0, 0, 90, 18}, ZKLocalizedString(getTexts().toolTip, "EditorWindow"), getTexts().actionName,
                      _formatter);
}

void SXInspectorEditValue::releaseObjects() {
    _field = nullptr;
    Inherited::releaseObjects();
}

void SXInspectorEditValue::updateFromSelection(bool forced) {
    if (!_field || (forced && !getArrangement()))
        return;
    _field->setIsEnabled(hasSelectedNotes() && isForTool(getTool()));
    _formatter->removeAllDefaultStringValues();
    if (SXMelodyNote* note = getOnlySelectedNote())
        return _field->setFloatValue(getValueOfNote(note));
    if (hidesNeutralValue())
        _formatter->setDefaultStringValue("---"_zk, ZKNumber::createWithFloat(getNeutralValue()));
    const std::optional<float> cents =
        hasSelectedNotes() && getEditor() ? getEditor()->getDraggedCents() : std::nullopt;
    _field->setFloatValue(cents ? getDraggedValue(*cents) : getNeutralValue());
}

bool SXInspectorEditValue::sendValue(ZKAction* action) {
    if (!isNamed(action, getTexts().actionName))
        return false;
    send(action, _field->getFloatValue());
    return true;
}

// -- Vibrato and drift

ZKRef<ZKNumberFormatter> SXInspectorEditPitchAlign::newFormatter() {
    return newFormatterWithRange<ZKPerCentFormatter>(-10, 10);
}

// The value of one note is a part of the whole; that of several is a change.
void SXInspectorEditPitchAlign::updateFromSelection(bool forced) {
    if (getFormatter())
        getFormatter()->setPositivePrefix(getOnlySelectedNote() || !hasSelectedNotes() ? nullptr : "+"_zk);
    Inherited::updateFromSelection(forced);
}

float SXInspectorEditPitchAlign::getValueOfNote(SXMelodyNote* note) {
    return getTool() == SXPitchAlignTool ? note->getNoteCurveAlignRate() : 1 - note->getNoteCurveWideAlignRate();
}

// -- Formant

ZKRef<ZKNumberFormatter> SXInspectorEditFormant::newFormatter() {
    return newFormatterWithRange<SXCentFormatter>(-6000, 6000);
}

bool SXInspectorEditFormant::isForTool(int32_t tool) { return tool == SXEditFormantTool; }
float SXInspectorEditFormant::getValueOfNote(SXMelodyNote* note) { return note->getFormant(); }
float SXInspectorEditFormant::getDraggedValue(float cents) { return std::exp2(cents / 1200); }

// -- Loudness

ZKRef<ZKNumberFormatter> SXInspectorEditAmp::newFormatter() {
    constexpr float greatestDecibels = 24;
    const ZKRef<ZKDecibelFormatter> formatter = ZKNew<ZKDecibelFormatter>();
    formatter->setPrecision(1);
    formatter->setPositivePrefix("+"_zk);
    formatter->setMaxValue(greatestDecibels);
    formatter->setDecibelStep(0.1f);
    return ZKRef<ZKNumberFormatter>(formatter.get());
}

bool SXInspectorEditAmp::isForTool(int32_t tool) { return tool == SXEditAmplitudeTool; }
float SXInspectorEditAmp::getValueOfNote(SXMelodyNote* note) { return note->getAmplitude(); }

float SXInspectorEditAmp::getDraggedValue(float cents) {
    const float change = 1 + std::abs(cents) * 0.01f;
    return cents < 0 ? 1 / change : change;
}

// -- Attack

ZKRef<ZKNumberFormatter> SXInspectorEditTimeHandle::newFormatter() {
    return newFormatterWithRange<ZKPerCentFormatter>(-1, 1);
}

float SXInspectorEditTimeHandle::getValueOfNote(SXMelodyNote* note) {
    constexpr double neutralAngle = std::numbers::pi / 4;
    const SXBezierTimeHandle* handle = note->getTimeHandle();
    return handle ? static_cast<float>((handle->getManualEditedSpeedAngle() - neutralAngle) / neutralAngle) : 0;
}
