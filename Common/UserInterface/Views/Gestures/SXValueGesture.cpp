#include "Common/UserInterface/Views/Gestures/SXValueGesture.h"

#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyNote.h"
#include "Common/UserInterface/Views/Gestures/SXDetectionGesture.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

namespace {

constexpr float ratePerCent = 0.005F;
constexpr float secondsPerCent = 0.001F;

/// 100 cents upwards double the amplitude, and as many downwards halve it.
float getAmplitude(float cents) {
    const float change = 1 + std::abs(cents) * 0.01F;
    return cents < 0 ? 1 / change : change;
}

} // namespace

const SXValueGesture::Value* SXValueGesture::findValue(SXNoteTool tool) {
    static constexpr Value values[] = {
        {SXCorrectDetectedPitchTool, "Redetecting Note Pitch",
         [](SXMelody* melody, const Rise& rise) { melody->addToPitchDetectCorrection(rise.cents); }},
        {SXPitchAlignTool, "Changing Pitch Modulation",
         [](SXMelody* melody, const Rise& rise) { melody->shiftSelectedNotesModulation(rise.cents * ratePerCent); }},
        {SXPitchWideAlignTool, "Changing Pitch Drift",
         [](SXMelody* melody, const Rise& rise) { melody->shiftSelectedNotesDrift(rise.cents * ratePerCent); }},
        {SXEditFormantTool, "Changing Note Formant",
         [](SXMelody* melody, const Rise& rise) { melody->shiftSelectedNotesFormant(rise.cents); }},
        {SXEditAmplitudeTool, "Changing Note Amplitude",
         [](SXMelody* melody, const Rise& rise) {
             melody->scaleSelectedNotesAmplitude(getAmplitude(rise.formerCents + rise.cents) /
                                                 getAmplitude(rise.formerCents));
         }},
        {SXCorrectPitchCenterTool, "Changing Note Center",
         [](SXMelody* melody, const Rise& rise) { melody->moveSelectedPitchCenters(-rise.cents); }},
        {SXEditPitchTransitionTool, "Changing Pitch Transition",
         [](SXMelody* melody, const Rise& rise) { melody->scaleSelectedNotesPitchTransition(rise.pixels); }},
        {SXEditFormantTransitionTool, "Changing Formant Transition",
         [](SXMelody* melody, const Rise& rise) {
             melody->shiftSelectedNotesFormantTransition(rise.cents * secondsPerCent);
         }},
        {SXEditAmpTransitionTool, "Changing Amplitude Transition",
         [](SXMelody* melody, const Rise& rise) {
             melody->shiftSelectedNotesAmpTransition(rise.cents * secondsPerCent);
         }},
    };
    const auto* found = std::ranges::find(values, tool, &Value::tool);
    return found == std::end(values) ? nullptr : found;
}

std::shared_ptr<SXNoteGesture> SXValueGesture::createForTool(SXEditorView* view, SXNoteTool tool) {
    const Value* value = findValue(tool);
    if (!value)
        return nullptr;
    if (tool == SXCorrectDetectedPitchTool)
        return std::shared_ptr<SXNoteGesture>(new SXDetectionGesture(view, *value));
    return std::shared_ptr<SXNoteGesture>(new SXValueGesture(view, *value));
}

void SXValueGesture::drag(const Movement& movement) {
    if (std::abs(movement.getDy()) < shortestMove || !getGrabbedRep() || !canChange())
        return;
    const float cents = getCents(movement);
    edit(_value.undoTitle, [&](SXMelody* melody) { _value.change(melody, {cents, _formerCents, -movement.getDy()}); });
    _formerCents += cents;
}

bool SXValueGesture::canChange() {
    if (_value.tool == SXEditPitchTransitionTool)
        return _view->allowsPitchTransitionEditing();
    if (_value.tool != SXEditFormantTool)
        return true;
    SXMelodyNote* note = getGrabbedNote();
    const bool hasFormants = note && note->supportsFormantChanges();
    _lacksFormants = _lacksFormants || !hasFormants;
    return hasFormants;
}

void SXValueGesture::tellFailure() {
    if (_lacksFormants)
        tellUser("Edit Formants", "The selected Play Algorithm doesn't support Formant Changes!");
}
