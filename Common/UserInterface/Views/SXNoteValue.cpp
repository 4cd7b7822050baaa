/*
 * Ties each value that a tool changes to functions in one constant table, and finds the row for a
 * tool, an inspector or an action name. In a drag, the row's drag function turns the pointer's
 * rise in cents into an amount, and change applies that to the selected notes. For a field, read
 * yields the present value, newFormatter the way to show it, and getAmount turns what was entered
 * into the same kind of amount. Drag, change and isFactor of a row must therefore agree on whether
 * the amount is added or multiplied. The finders return pointers into the table, so nobody owns or
 * frees them.
 */
#include "Common/UserInterface/Views/SXNoteValue.h"

#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Formatters/SXCentFormatter.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Used in both directions: getFormant divides by it and the formant row multiplies by it again, so
// a drag of 1200 cents becomes the factor 2 and reaches the melody as 1200 cents. Both places need
// the same number.
constexpr float centsPerOctave = 1200;

// -- What the pointer does

float getCents(float cents) { return cents; }
// An amount to add: 100 cents upwards give 0.5, and 200 give 1.
float getRate(float cents) { return cents * 0.005F; }
// 100 cents are a tenth of a second.
float getSeconds(float cents) { return cents * 0.001F; }
// Gives a factor, as the formant row is marked with isFactor: 1 for no movement, 2 for an octave
// up, 0.5 for an octave down.
float getFormant(float cents) { return std::exp2(cents / centsPerOctave); }

/// 100 cents upwards double the amplitude, and as many downwards halve it.
float getAmplitude(float cents) {
    // Grows in a straight line and not by powers: 200 cents give 3, and -200 give 1/3. Equal ways
    // up and down cancel each other, no movement gives the neutral 1, and the factor stays above 0
    // however far the pointer goes down.
    const float change = 1 + std::abs(cents) * 0.01F;
    return cents < 0 ? 1 / change : change;
}

// -- Formatters

template <class Formatter, int32_t greatest>
ZKRef<ZKNumberFormatter> newFormatter() {
    // The limits lie evenly around 0 and are whole numbers, because greatest is a template
    // argument. The plus sign lets an entry be told apart as an offset.
    const ZKRef<Formatter> formatter = ZKNew<Formatter>();
    formatter->setPrecision(1);
    formatter->setMinValue(-greatest);
    formatter->setMaxValue(greatest);
    formatter->setPositivePrefix("+"_zk);
    // The new reference takes hold of the formatter before the local one lets go of it.
    return ZKRef<ZKNumberFormatter>(formatter.get());
}

// Has its own function because it also needs a step of 0.1 and sets only an upper limit, where
// newFormatter sets both. The table needs a plain function without arguments, which both provide.
ZKRef<ZKNumberFormatter> newDecibelFormatter() {
    constexpr float greatestDecibels = 24;
    const ZKRef<ZKDecibelFormatter> formatter = ZKNew<ZKDecibelFormatter>();
    formatter->setPrecision(1);
    formatter->setPositivePrefix("+"_zk);
    formatter->setMaxValue(greatestDecibels);
    formatter->setDecibelStep(0.1F);
    return ZKRef<ZKNumberFormatter>(formatter.get());
}

// -- The attack

/// 0 leaves it as it was recorded; -1 and 1 are its limits.
float getAttack(SXMelodyNote* note) {
    // A handle at this angle reads as 0. An angle of 0 gives -1, and pi / 2 gives 1.
    constexpr double angleOfRecording = std::numbers::pi / 4;
    const SXBezierTimeHandle* handle = note->getTimeHandle();
    // A note without a handle reads as unchanged, so callers need no check of their own.
    return handle ? static_cast<float>(handle->getManualEditedSpeedAngle() / angleOfRecording - 1) : 0;
}

// -- All values. Where several fit, the first one does.

constexpr SXNoteValue values[] = {
    {.tool = SXPitchWideAlignTool,
     .undoTitle = "Changing Pitch Drift",
     .change = [](SXMelody* melody, float difference) { melody->shiftSelectedNotesDrift(difference); },
     .drag = getRate,
     .read = [](SXMelodyNote* note) { return 1 - note->getNoteCurveWideAlignRate(); },
     .actionName = "SXTakePitchAlignmentAction",
     .toolTip = "Selected Notes Pitch Alignment",
     .newFormatter = newFormatter<ZKPerCentFormatter, 10>,
     .inspectorKind = SXInspector::PitchAlignKind},
    {.tool = SXPitchAlignTool,
     .undoTitle = "Changing Pitch Modulation",
     .change = [](SXMelody* melody, float difference) { melody->shiftSelectedNotesModulation(difference); },
     .drag = getRate,
     .read = [](SXMelodyNote* note) { return note->getNoteCurveAlignRate(); },
     .actionName = "SXTakePitchAlignmentAction",
     .toolTip = "Selected Notes Pitch Alignment",
     .newFormatter = newFormatter<ZKPerCentFormatter, 10>,
     .inspectorKind = SXInspector::PitchAlignKind},
    {.tool = SXEditFormantTool,
     .undoTitle = "Changing Note Formant",
     .change = [](SXMelody* melody,
                  float factor) { melody->shiftSelectedNotesFormant(centsPerOctave * std::log2(factor)); },
     .isFactor = true,
     .drag = getFormant,
     .isChangeable = [](SXMelodyNote* note) { return note->supportsFormantChanges(); },
     .refusal = {"Edit Formants", "The selected Play Algorithm doesn't support Formant Changes!"},
     .read = [](SXMelodyNote* note) { return note->getFormant(); },
     .actionName = "SXTakeFormantOffsetAction",
     .toolTip = "Selected Notes Formant Offset",
     .newFormatter = newFormatter<SXCentFormatter, 6000>,
     .inspectorKind = SXInspector::FormantKind},
    {.tool = SXEditAmplitudeTool,
     .undoTitle = "Changing Note Amplitude",
     .change = [](SXMelody* melody, float factor) { melody->scaleSelectedNotesAmplitude(factor); },
     .isFactor = true,
     .drag = getAmplitude,
     .read = [](SXMelodyNote* note) { return note->getAmplitude(); },
     .actionName = "SXTakeAmpOffsetAction",
     .toolTip = "Selected Notes Amplitude Offset",
     .newFormatter = newDecibelFormatter,
     .inspectorKind = SXInspector::AmplitudeKind},
    {.tool = SXEditTimeHandleTool,
     .undoTitle = "Changing Note Attack",
     .change =
         [](SXMelody* melody, float difference) {
             // The call gets a list made from the selection, not the one that the melody hands
             // out.
             melody->offsetSpeedAngles(ZKList::createWithList(melody->getSelectedNotes(true)), difference);
         },
     .read = getAttack,
     .actionName = "SXTakeSpeedAngleOffsetAction",
     .toolTip = "Selected Notes Attack Modification",
     .newFormatter = newFormatter<ZKPerCentFormatter, 1>,
     .inspectorKind = SXInspector::TimeHandleKind,
     .finish = [](SXMelody* melody) { melody->finishSpeedCurveEdit(); }},
    {.tool = SXCorrectDetectedPitchTool,
     .undoTitle = "Redetecting Note Pitch",
     .change = [](SXMelody* melody, float cents) { melody->addToPitchDetectCorrection(cents); },
     .drag = getCents},
    {.tool = SXCorrectPitchCenterTool,
     .undoTitle = "Changing Note Center",
     .change = [](SXMelody* melody, float cents) { melody->moveSelectedPitchCenters(-cents); },
     .drag = getCents},
    {.tool = SXEditFormantTransitionTool,
     .undoTitle = "Changing Formant Transition",
     .change = [](SXMelody* melody, float seconds) { melody->shiftSelectedNotesFormantTransition(seconds); },
     .drag = getSeconds},
    {.tool = SXEditAmpTransitionTool,
     .undoTitle = "Changing Amplitude Transition",
     .change = [](SXMelody* melody, float seconds) { melody->shiftSelectedNotesAmpTransition(seconds); },
     .drag = getSeconds},
};

/// That of the tool, if it fits, or else the first that does.
template <class Fits>
const SXNoteValue* find(SXNoteTool tool, Fits fits) {
    // The first fitting row is the fallback, so the order of the table matters. With
    // SXTakePitchAlignmentAction, SXPitchAlignTool gets its own row, while SXEditFormantTool gets
    // that of SXPitchWideAlignTool, which stands first.
    const auto* first = std::ranges::find_if(values, fits);
    // Rows before the first fitting one can't fit either, so the search goes on from there. Where
    // nothing fits, it starts at the end and finds nothing.
    const auto* own = std::find_if(first, std::end(values),
                                   [&](const SXNoteValue& value) { return value.tool == tool && fits(value); });
    // Without a fitting row, both are at the end and the result is null.
    return own != std::end(values) ? own : first != std::end(values) ? first : nullptr;
}

} // namespace

// For a factor, going from 2 to 3 gives 1.5, and formerValue must not be 0. For a difference,
// going from 0.25 to 0.75 gives 0.5. An unchanged value gives getNeutralAmount().
float SXNoteValue::getAmount(float formerValue, float value) const {
    return isFactor ? value / formerValue : value - formerValue;
}

// Also finds rows without a field, which can only be dragged; callers must check read before they
// use it. Each tool has at most one row.
const SXNoteValue* SXNoteValue::findForTool(SXNoteTool tool) {
    const auto* found = std::ranges::find(values, tool, &SXNoteValue::tool);
    return found != std::end(values) ? found : nullptr;
}

const SXNoteValue* SXNoteValue::findForInspector(int32_t kind, SXNoteTool tool) {
    // Rows without a field keep the default inspectorKind, so the kind alone would let them
    // through. Asking for read means that the row found can fill a field.
    return find(tool, [=](const SXNoteValue& value) { return value.read && value.inspectorKind == kind; });
}

const SXNoteValue* SXNoteValue::findForAction(std::string_view name, SXNoteTool tool) {
    // Compares the characters and not the pointers, so the name may come from anywhere.
    return find(tool, [=](const SXNoteValue& value) { return value.read && value.actionName == name; });
}
