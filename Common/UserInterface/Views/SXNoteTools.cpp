/*
 * Describes the note tools in one constant table: cursor, traits, what a tool shows and lets the
 * user select in the editor and in the definition view, the inspector that goes with it and the
 * function that begins its gesture. Other code walks the table through getAll or asks get for the
 * row of one tool. The rows hold no state of a view. What belongs to a single use of the pointer
 * lives in the gesture object, which begin creates anew for the view it is given.
 */
#include "Common/UserInterface/Views/SXNoteTools.h"

#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "Common/UserInterface/Views/Gestures/SXAssignmentGesture.h"
#include "Common/UserInterface/Views/Gestures/SXBeatGesture.h"
#include "Common/UserInterface/Views/Gestures/SXHandleGesture.h"
#include "Common/UserInterface/Views/Gestures/SXNoteAnchorGesture.h"
#include "Common/UserInterface/Views/Gestures/SXPitchGesture.h"
#include "Common/UserInterface/Views/Gestures/SXSeparationGesture.h"
#include "Common/UserInterface/Views/Gestures/SXStretchGesture.h"
#include "Common/UserInterface/Views/Gestures/SXTimeGesture.h"
#include "Common/UserInterface/Views/Gestures/SXTransitionGesture.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

namespace {

// Gives gestures with different constructors one common signature, so that a row can hold any of
// them as createGesture. The options are compile-time constants that tell apart two uses of one
// class: SXBeatGesture is begun with true for quantizing and with false for assigning notes to the
// score.
template <class Gesture, auto... options>
std::shared_ptr<SXNoteGesture> begin(SXEditorView* view, ZKPoint point) {
    // The choice is made while compiling, and the branch that doesn't fit the class is dropped, so
    // a gesture needs just one of the two constructors. The one with the point wins: if a class
    // has it, options given in the table are ignored. In the other branch the point is not passed
    // on.
    if constexpr (std::is_constructible_v<Gesture, SXEditorView*, ZKPoint>)
        return std::make_shared<Gesture>(view, point);
    else
        return std::make_shared<Gesture>(view, options...);
}

// Short names for what tools show and select.

constexpr ZTRepresentationType note = SXEditorNoteRepType;
// Shown by the time tool for comparison while only the notes can be selected; the tool that
// assigns notes to the score selects it too.
constexpr ZTRepresentationType quantize = SXEditorNoteQuantRepType;
// Used only in the definition view, by the tool that assigns notes to the score, and there
// together with quantize.
constexpr ZTRepresentationType recordedTime = SXEditorNoteOrigRepType;
// The formant tool shows and selects it. The formant transition tool only shows it.
constexpr ZTRepresentationType formant = SXEditorNoteFormantRepType;
// In the editor the pitch tools that show it also select it. In the definition view it is shown
// but the selection stays with the notes.
constexpr ZTRepresentationType pitchTransition = SXEditorNotePitchTransRepType;
constexpr ZTRepresentationType formantTransition = SXEditorNoteFormTransRepType;
constexpr ZTRepresentationType ampTransition = SXEditorNoteAmpTransRepType;
// The pitch assignment tool selects it in both views, while the tool for pitch centers shows it
// and selects the notes.
constexpr ZTRepresentationType assignment = SXEditorNoteAssignmentRepType;
// Goes together with backHandle in every list, as one tool edits both ends.
constexpr ZTRepresentationType timeHandle = SXEditorNoteTimeHandleRepType;
constexpr ZTRepresentationType backHandle = SXEditorNoteBackHandleRepType;
// This and the two segment borders can be selected only in the definition view, next to the notes.
// They stand in no list of shown types; the tools that select them have the trait
// ShowsSeparations.
constexpr ZTRepresentationType separator = SXEditorNoteSeparatorRepType;
constexpr ZTRepresentationType segmentStart = SXEditorSegmStartSepaRepType;
constexpr ZTRepresentationType segmentEnd = SXEditorSegmEndSepaRepType;
// Takes the place of note in the rhythm tool, which selects these and shows their separators in
// both views.
constexpr ZTRepresentationType rhythmNote = SXEditorRhythmNoteRepType;
constexpr ZTRepresentationType rhythmSeparator = SXEditorRhythmNoteSeparatorRepType;

} // namespace

// The table is built on the first call and lives until the program ends, so the span and
// references to its rows stay valid. Callers must expect rows without an action name: the scroll
// and zoom tools have none, as they are held by keys and not set by an action.
std::span<const SXNoteTools::Tool> SXNoteTools::getAll() {
    using Inspector = SXInspector;
    // In inEditor and inDefinition the first list is what the tool shows, the second what can be
    // selected, and then comes the inspector. The pitch transition tool, for one, selects
    // transitions and notes in the editor but only notes in the definition view. Fields that a row
    // leaves out keep the defaults of Tool. Those that are written must follow the order of its
    // declaration, as designated initializers require.
    static const Tool tools[] = {
        {.tool = SXSelectTool,
         .actionName = "SXSetSelectToolAction",
         .cursor = {1101, {2, 2}},
         .traits = ShowsSeparations | ChangesOverNotes,
         .inDefinition = {{}, {note, separator, segmentStart, segmentEnd}, Inspector::DefinitionKind}},
        {.tool = SXScrollTool, .actionName = nullptr, .cursor = {1120, {6, 6}}},
        {.tool = SXZoomTool, .actionName = nullptr, .cursor = {1117, {6, 6}}},

        // -- Notes and segments

        {.tool = SXNoteSeparationTool,
         .actionName = "SXSetNoteSeparationToolAction",
         .cursor = {1102, {7, 7}},
         .traits = SeparatesNotes | ShowsPitchCurves | ShowsSeparations | SelectsSingleNotes | ChangesOverNotes,
         .inEditor = {{}, {note}, Inspector::SeparationKind},
         .inDefinition = {{}, {note, separator, segmentStart, segmentEnd}, Inspector::DefinitionKind},
         .createGesture = begin<SXSeparationGesture>},
        {.tool = SXSegmentSeparationTool,
         .actionName = "SXSetSegmentSeparationToolAction",
         .cursor = {1115, {7, 7}},
         .traits = SeparatesNotes | ShowsPitchCurves | ShowsSeparations | SelectsSingleNotes,
         .inEditor = {{}, {note}, Inspector::SeparationKind},
         .inDefinition = {{}, {note, separator, segmentStart, segmentEnd}},
         .createGesture = begin<SXSeparationGesture>},
        {.tool = SXRhythmNoteSeparationTool,
         .actionName = "SXSetRhythmNoteSeparationToolAction",
         .cursor = {1102, {7, 7}},
         .traits = ShowsPitchCurves | ShowsPlainNotes,
         .inEditor = {{rhythmSeparator}, {rhythmNote}},
         .inDefinition = {{rhythmSeparator}, {rhythmNote}}},

        // -- Pitch

        {.tool = SXEditPitchTool,
         .actionName = "SXSetEditPitchToolAction",
         .cursor = {1103, {7, 7}},
         .traits = ShowsPitchCurves | SelectsWholeNotes | ChangesOverNotes,
         .inEditor = {{pitchTransition}, {pitchTransition, note}, Inspector::PitchKind},
         .createGesture = begin<SXPitchGesture>},
        {.tool = SXCorrectDetectedPitchTool,
         .actionName = "SXSetCorrectDetectedPitchToolAction",
         .cursor = {1103, {7, 7}},
         .traits = ShowsPitchCurves | SelectsSingleNotes,
         .inEditor = {{}, {note}, Inspector::RedetectionKind},
         .inDefinition = {{}, {note}, Inspector::DefinitionKind}},
        {.tool = SXPitchAlignTool,
         .actionName = "SXSetPitchAlignToolAction",
         .cursor = {1104, {7, 7}},
         .traits = ShowsPitchCurves | KeepsWholeNotes | ChangesOverNotes,
         .inEditor = {{pitchTransition}, {pitchTransition, note}}},
        {.tool = SXPitchWideAlignTool,
         .actionName = "SXSetPitchWideAlignToolAction",
         .cursor = {1123, {7, 7}},
         .traits = ShowsPitchCurves | KeepsWholeNotes | ChangesOverNotes,
         .inEditor = {{pitchTransition}, {pitchTransition, note}}},
        {.tool = SXEditPitchAssignmentTool,
         .actionName = "SXSetEditPitchAssignmentToolAction",
         .cursor = {1111, {7, 7}},
         .traits = SelectsSingleNotes,
         .inEditor = {{}, {assignment}},
         .inDefinition = {{assignment}, {assignment}, Inspector::DefinitionAssignmentKind},
         .createGesture = begin<SXAssignmentGesture>},
        {.tool = SXCorrectPitchCenterTool,
         .actionName = "SXSetCorrectPitchCenterToolAction",
         .cursor = {1114, {7, 7}},
         .traits = SelectsSingleNotes,
         .inDefinition = {{assignment}, {note}}},
        {.tool = SXEditPitchTransitionTool,
         .actionName = "SXSetEditPitchTransitionToolAction",
         .cursor = {1109, {7, 7}},
         .traits = ShowsPitchCurves | SelectsWholeNotes,
         .inEditor = {{pitchTransition}, {pitchTransition, note}, Inspector::PitchTransitionKind},
         .inDefinition = {{pitchTransition}, {note}, Inspector::DefinitionTransitionKind},
         .createGesture = begin<SXTransitionGesture>},

        // -- Time

        {.tool = SXEditTimeTool,
         .actionName = "SXSetEditTimeToolAction",
         .cursor = {1108, {8, 8}},
         .traits = ChangesOverNotes,
         .inEditor = {{quantize}, {note}, Inspector::TimeKind},
         .createGesture = begin<SXTimeGesture>},
        {.tool = SXEditTimeStretchTool,
         .actionName = "SXSetEditTimeStretchToolAction",
         .cursor = {1113, {7, 7}},
         .inEditor = {{}, {note}, Inspector::TimeKind},
         .createGesture = begin<SXStretchGesture>},
        {.tool = SXEditQuantizeTool,
         .actionName = "SXSetEditQuantizeToolAction",
         .cursor = {1119, {7, 7}},
         .traits = SelectsWholeNotes | SelectsSingleNotes | NeedsMusicalTime,
         .inEditor = {{}, {note}, Inspector::QuantizeKind},
         .createGesture = begin<SXBeatGesture, true>},
        {.tool = SXEditTimeHandleTool,
         .actionName = "SXSetEditTimeHandleToolAction",
         .cursor = {1112, {7, 7}},
         .traits = ShowsPitchCurves | SelectsWholeNotes,
         .inEditor = {{timeHandle, backHandle}, {note, timeHandle, backHandle}},
         .inDefinition = {{timeHandle, backHandle}, {note, timeHandle, backHandle}},
         .createGesture = begin<SXHandleGesture>},

        // -- Sound

        {.tool = SXEditFormantTool,
         .actionName = "SXSetEditFormantToolAction",
         .cursor = {1110, {7, 7}},
         .traits = ShowsPitchCurves | SelectsWholeNotes | ChangesOverNotes,
         .inEditor = {{formant, formantTransition}, {formantTransition, note, formant}}},
        {.tool = SXEditFormantTransitionTool,
         .actionName = "SXSetEditFormantTransitionToolAction",
         .cursor = {1109, {7, 7}},
         .traits = SelectsWholeNotes,
         .inEditor = {{formant, formantTransition}, {formantTransition, note}, Inspector::FormantKind}},
        {.tool = SXEditAmplitudeTool,
         .actionName = "SXSetEditAmplitudeToolAction",
         .cursor = {1105, {7, 7}},
         .traits = SelectsWholeNotes | ChangesOverNotes,
         .inEditor = {{ampTransition}, {ampTransition, note}}},
        {.tool = SXEditAmpTransitionTool,
         .actionName = "SXSetEditAmpTransitionToolAction",
         .cursor = {1109, {7, 7}},
         .traits = SelectsWholeNotes,
         .inEditor = {{ampTransition}, {ampTransition, note}, Inspector::AmplitudeKind}},
        {.tool = SXEditMuteTool,
         .actionName = "SXSetEditMuteToolAction",
         .cursor = {1100, {7, 7}},
         .inEditor = {{}, {note}, Inspector::AmplitudeKind}},
        {.tool = SXPlayAlgoTool, .actionName = "SXSetPlayAlgoToolAction", .cursor = {1122, {2, 2}}},
        {.tool = SXMidiSendTool, .actionName = "SXSetMidiSendToolAction", .cursor = {1128, {2, 2}}},

        // -- Bars and beats, and what was detected

        {.tool = SXEditScoreTimeTool,
         .actionName = "SXSetEditScoreTimeToolAction",
         .cursor = {1127, {7, 2}},
         .traits = NeedsMusicalTime | ChangesTempo},
        {.tool = SXDefineScoreTimeTool,
         .actionName = "SXSetDefineScoreTimeToolAction",
         .cursor = {1126, {7, 2}},
         .traits = NeedsMusicalTime | ChangesTempo,
         .inDefinition = {{}, {note}, Inspector::DefinitionTimeKind}},
        {.tool = SXAssignScoreNoteTool,
         .actionName = "SXSetAssignScoreNoteToolAction",
         .cursor = {1119, {7, 7}},
         .traits = ShowsPlainNotes | NeedsMusicalTime,
         .inDefinition = {{recordedTime, quantize}, {recordedTime, quantize}},
         .createGesture = begin<SXBeatGesture, false>},
        {.tool = SXMoveNoteAnchorTool,
         .actionName = "SXSetMoveNoteAnchorToolAction",
         .cursor = {1125, {3, 7}},
         .traits = ShowsPlainNotes | NeedsMusicalTime,
         .createGesture = begin<SXNoteAnchorGesture>},
        {.tool = SXCorrectDefinitionTool,
         .actionName = "SXSetCorrectDefinitionToolAction",
         .cursor = {1101, {2, 2}},
         .traits = ShowsSeparations | ChangesOverNotes,
         .inEditor = {{}, {note}, Inspector::DefinitionKind}},
    };
    return tools;
}

// Finds the row by its tool field and not by position, since the numbers of the tools have gaps:
// 14 is followed by 16, and 19 by 31. The order of the rows is therefore free here, but a new
// value of SXNoteTool needs a row before it is asked for. If two rows had the same tool, the first
// would win.
const SXNoteTools::Tool& SXNoteTools::get(SXNoteTool tool) {
    const std::span<const Tool> tools = getAll();
    const auto found = std::ranges::find(tools, tool, &Tool::tool);
    // Without a row the search gives the end of the table, which must not be dereferenced below.
    ZKAssert(found != tools.end());
    return *found;
}
