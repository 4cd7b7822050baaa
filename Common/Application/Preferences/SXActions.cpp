/*
 * Fills the shared action pool with the commands that keys and controllers can trigger, taken from
 * constant tables, one for each group. SXRegisterActions walks the list of groups, adds those
 * whose identifier the pool does not know yet, and after each group its actions; nameOf turns the
 * texts into strings and getParameters builds what is sent along. The short cut handler reads the
 * keys from the pool at the end, so that step has to stay behind the loop. A group that the pool
 * already holds is passed over with its actions, so changes to its table do not reach that pool.
 */
#include "Common/Application/Preferences/SXActions.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKEvent.h"

#include <span>

namespace {

/// What a controller sends along with an action, and who hears when a key is let go.
enum ActionTraits : int32_t { Value = 1, Channel = 2, Index = 4, HearsRelease = 8 };

// The rows below fill these fields by position, so a new field belongs at the end, with a default,
// or every table has to be changed. A row that needs traits must also write its key, even if that
// is only "".
struct Action {
    const char* name;
    // Goes through ZKLocalizedString on its way to the pool, so actions with equal titles also
    // share their translation. The name is what tells such actions apart.
    const char* title;
    const char* key = ""; ///< null for what only a controller can do
    // Bits of ActionTraits, joined with |. Value | Channel | Index is 1 + 2 + 4 = 7, and
    // HearsRelease adds 8 without touching them, so a new trait needs the next free bit, 16.
    int32_t traits = 0;
    // Of the value.
    float minimum = 0;
    // Both limits are read only if traits has Value; in other rows they stay 0 and are not passed
    // on.
    float maximum = 0;
};

// Ties a table of actions to its place in the pool. A table that no Group refers to is not
// registered.
struct Group {
    // Also the key by which SXRegisterActions finds out whether the pool has the group. Under a
    // new identifier the group is added once more, even to a pool that holds it under the old one.
    const char* identifier;
    const char* title;
    // The identifier of another group, or null for a group at the top level. It has to be spelled
    // exactly as in that group's own row, since nothing here compares the two.
    const char* parent;
    // Only a view of the table, not a copy. The tables are constants at namespace scope and so
    // outlive every use of it.
    std::span<const Action> actions;
};

// For controllers only, hence the null keys. The row for the equalizer gain, with all three
// traits, yields value 1, channel 0, index 0, minValue -18 and maxValue 18; the master gain has
// neither channel nor index.
constexpr Action mixerActions[] = {
    {"ZKMixerSetMasterVolumeAction", "Master Gain", nullptr, Value, 0, 1.3F},
    {"ZKMixerSetTrackEQGainAction", "Equalizer Gain", nullptr, Value | Channel | Index, -18, 18},
    {"ZKMixerSetTrackEQFreqAction", "Equalizer Freqency", nullptr, Value | Channel | Index, -5, 5},
    {"ZKMixerSetTrackEQQAction", "Equalizer Q", nullptr, Value | Channel | Index, -5, 5},
    {"ZKMixerSetTrackAuxGainAction", "Aux Gain", nullptr, Value | Channel | Index, 0, 1.3F},
    {"ZKMixerSetTrackPanoramaAction", "Panorama", nullptr, Value | Channel, -1, 1},
    {"ZKMixerSetTrackGainAction", "Track Gain", nullptr, Value | Channel, 0, 1.3F},
};

// Rows with two texts take the defaults for the rest: the key "", which is not null and so does
// not mark them as meant for controllers only, and no traits.
constexpr Action windowsActions[] = {
    {"SXShowArrangementWindowAction", "Show Arrangement"},
    {"SXShowEditorWindowAction", "Show Editor"},
    {"SXShowFileBrowserAction", "Tune Depot"},
    {"SXShowMixerAction", "Mixer"},
    {"SXShowTransportBarAction", "Transport Bar"},
    {"SXShowGlobalOffsetsPanelAction", "Realtime Play Offsets"},
    {"SXShowSourceWavePoolAction", "Audio Files"},
    {"SXShowToneScalePanelAction", "Tone Scale"},
    {"SXShowReWireDevicesAction", "ReWire Devices"},
    {"SXShowSystemLoadAction", "System Load"},
    {"ZKMiniaturizeWindow", "Minimize Window"},
    {"ZKCloseWindow", "Close"},
    {"ZKOpenPreferencesPanel", "Show Preferences", "Command-,"},
};

// Without traits, getParameters returns null for these actions, and they are added without event
// types of their own.
constexpr Action fileActions[] = {
    {"ZKNewDocument", "New Arrangement"},
    {"ZKOpenDocument", "Open"},
    {"SXAddMelodyAction", "Import Audio File"},
    {"SXAddTrackAction", "Insert Empty Tracks"},
    {"SXRemoveTrackAction", "Remove Selected Track"},
    {"ZKSaveDocument", "Save Arrangement"},
    {"ZKSaveDocumentAs", "Save Arrangement As"},
    {"SXExportAudioAction", "Save Audio"},
    {"SXExportMidiAction", "Save Audio to MIDI"},
    {"ZKCloseDocument", "Close Arrangement"},
    {"performRevert", "Revert to Saved"},
    {"ZKTerminateApplication", "Quit"},
};

// The names are handed to the pool as they stand and are not translated, unlike the titles, so a
// title can be reworded without changing which action is meant.
constexpr Action tuneDepotActions[] = {
    {"SXFileBrowserOpenSelectedFileAction", "Open Selected File"},
    {"SXFileBrowserAddSelectedFileToArrangementAction", "Add Selected File to Arrangement"},
    {"SXFileBrowserEditSelectedFileDefinitionAction", "Open SXD Editor for Selected File"},
    {"SXFileBrowserUpdateSxdAction", "Update SXD of Selected File"},
    {"SXFileBrowserRescanSelectedFolderAction", "Rescan Selected Folder"},
};

// Keys that print no character are written as words, such as Return, Esc and Delete.
constexpr Action editActions[] = {
    {"performOK", "OK", "Return"},
    {"performCancel", "Cancel", "Esc"},
    {"ZKUndo", "Undo"},
    {"ZKRedo", "Redo"},
    {"SXResetMelodyToDefinitionAction", "Revert"},
    {"SXResetMelodyToDefinitionAndOriginalPositionAction", "Revert and Reset Position"},
    {"ZKCut", "Cut"},
    {"ZKCopy", "Copy"},
    {"ZKDelete", "Delete", "Delete"},
    {"ZKPaste", "Paste"},
};

// These have a group of their own below the edit commands, which is set by the parent in the list
// of groups and not by anything in this table.
constexpr Action pasteSpecialActions[] = {
    {"SXPasteNotePitchesAction", "Paste Pitches"},
    {"SXPasteUsingReplacedPitchPositionsAction", "Replace Keeping Target Pitches"},
    {"SXCopyAndPasteSelectionToParallelTrackAction", "Copy and Paste Selection to Parallel Track"},
    {"SXCutAndPasteSelectionToParallelTrackAction", "Cut and Paste Selection to Parallel Track"},
};

// Only the two extending actions come with a key: the arrow keys together with Shift. The plain
// arrow keys belong to the arrow key defaults, so the modifier is what keeps the two apart.
constexpr Action noteSelectionActions[] = {
    {"ZKSelectAll", "Select All"},
    {"SXSelectFollowingNotesAction", "Select following Notes"},
    {"SXSelectSameNotesAction", "Select same Notes"},
    {"SXSelectEqualNotesAction", "Select same Notes in all Octaves"},
    {"SXSelectSameBeatAction", "Select same Beats"},
    {"SXSelectBetweenLocatorsAction", "Select Notes between Locators"},
    {"SXInvertSelectionAction", "Invert Note Selection"},
    {"SXSelectNextNoteAction", "Select next Note"},
    {"SXSelectPreviousNoteAction", "Select previous Note"},
    {"SXSelectNextNoteExtendingAction", "Select next Note (extending)", "Shift-Right"},
    {"SXSelectPreviousNoteExtendingAction", "Select previous Note (extending)", "Shift-Left"},
    {"SXSelectAndPlayNextNoteAction", "Select and play next Note"},
    {"SXSelectAndPlayPreviousNoteAction", "Select and play previous Note"},
};

// Actions for tracks are kept apart from those for notes, as a group is added or passed over as a
// whole.
constexpr Action trackSelectionActions[] = {
    {"SXSelectNextTrackAction", "Select next Track"},
    {"SXSelectPreviousTrackAction", "Select previous Track"},
};

// Modifiers are put before the key, each followed by a hyphen. The first two keys differ only by
// Alt, so dropping it would give both actions the same key.
constexpr Action defineMelodyActions[] = {
    {"SXToggleCorrectDefinitionToolAction", "Correct Detection", "Command-Shift-d"},
    {"SXEditAdvancedMelodyDefinitionAction", "Open SXD Editor", "Command-Shift-Alt-d"},
    {"SXResetDetectionToMelodicModeAction", "Reset Detection to Melodic Mode"},
    {"SXResetDetectionToPercussiveModeAction", "Reset Detection to Percussive Mode"},
    {"SXRedetectWithCustomParametersAction", "Redetect Audio File"},
    {"SXShowDetectionPreferencesAction", "Select Detection Parameter Set"},
    {"SXSetAllToArrangementPropertiesAction", "Apply Arrangement Tempo and Tone Scale to all SXDs"},
};

// Ten of these titles appear again in the next table, for actions whose names have AndStretch in
// them. Whoever looks for an action has to go by its name or its group, not by its title.
constexpr Action defineArrangementTempoActions[] = {
    {"SXEnableTempoEditingByMovingBackgroundAction", "Variable Tempo Editing Mode"},
    {"SXReAssignScoreNotesAction", "Re-Assign Notes to Beats"},
    {"SXArrTakeDoubleTempoAction", "Double Tempo"},
    {"SXArrTakeHalfTempoAction", "Half Tempo"},
    {"SXArrTakeEqualTempoAction", "Equal Tempo"},
    {"SXSetFollowingBarsToSameTempoAction", "Same Tempo for Following Bars"},
    {"SXSetFollowingBarsToSameSignatureAction", "Same Signature for Following Bars"},
    {"SXSetEqualBeatsInCurrentBarAction", "Equal Beats in Current Bar"},
    {"SXSetEqualBeatsInFollowingBarsAction", "Equal Beats in Following Bars"},
    {"SXSetSmoothTempoChangesAction", "Smooth Tempo Changes"},
    {"SXDeriveTempoFromFileDurationAction", "Derive Tempo From Audio File Duration"},
    {"SXDefineBarDurationFromSelectionAction", "Set Bar Duration to Current Selection"},
    {"SXSetStartToSoundZeroAction", "Set Tempo Zero to Audio File Start"},
    {"SXTakeTimeFromMelodyDefinitionAction", "Take Tempo from SXD"},
    {"SXTakeTimeFromMidiFileAction", "Take Tempo from Midi File"},
    {"SXTakeTimeFromMidiClockAction", "Enable Tempo Recording from Midi Clock"},
    {"SXTakeTimeFromTempoTappingAction", "Enable Tempo Recording from Tempo Tapping"},
};

// The counterparts that stretch as well. Every title here is also in the table above, so only the
// title of the group, with its "(Autostretch)", tells the user which of the two is meant.
constexpr Action changeArrangementTempoActions[] = {
    {"SXArrTakeDoubleTempoAndStretchAction", "Double Tempo"},
    {"SXArrTakeHalfTempoAndStretchAction", "Half Tempo"},
    {"SXArrTakeEqualTempoAndStretchAction", "Equal Tempo"},
    {"SXSetFollowingBarsToSameTempoAndStretchAction", "Same Tempo for Following Bars"},
    {"SXSetEqualBeatsInCurrentBarAndStretchAction", "Equal Beats in Current Bar"},
    {"SXSetEqualBeatsInFollowingBarsAndStretchAction", "Equal Beats in Following Bars"},
    {"SXSetSmoothTempoChangesAndStretchAction", "Smooth Tempo Changes"},
    {"SXTakeTimeFromMelodyDefinitionAndStretchAction", "Take Tempo from SXD"},
    {"SXTakeTimeFromMidiFileAndStretchAction", "Take Tempo from Midi File"},
    {"SXTakeTimeFromMidiClockAndStretchAction", "Enable Tempo Recording from Midi Clock"},
};

// Increasing and decreasing have no Value, so they are sent without an amount; how far the pitch
// moves is not settled by this table.
constexpr Action pitchActions[] = {
    {"SXResetNotesPitchAction", "Reset Pitch Center to Original"},
    {"SXResetNotesPitchAlignAction", "Reset Pitch Modulation to Original"},
    {"SXResetNotesPitchWideAlignAction", "Reset Pitch Drift to Original"},
    {"SXResetNotesPitchTransitionAction", "Reset Pitch Transition to Original"},
    {"SXResetNotesPitchRelatedChangesAction", "Reset All Pitch Related Changes to Original"},
    {"SXIncreasePitchAction", "Increase Pitch"},
    {"SXDecreasePitchAction", "Decrease Pitch"},
    {"SXRandomizeNotesPitchPositionsAction", "Add Random Offset To Pitch Center"},
};

// Formants and their transitions are reset by separate actions, as with pitch above and amplitude
// below, so that one can be reset without naming the other.
constexpr Action formantActions[] = {
    {"SXResetNotesFormantAction", "Reset Formants to Original"},
    {"SXResetNotesFormantTransitionAction", "Reset Formant Transition to Default"},
};

// Muting and its reset are two actions, not one that toggles, so neither needs a parameter to say
// which state is wanted.
constexpr Action editAmplitudeActions[] = {
    {"SXResetNotesAmpAction", "Reset Amplitudes to Original"},
    {"SXResetNotesAmpTransitionAction", "Reset Amplitude Transitions to Default"},
    {"SXMuteNotesAction", "Mute Notes"},
    {"SXResetNotesMuteAction", "Reset Mute State"},
};

// Stretching by two makes notes last twice as long, which is half the tempo: 120 beats a minute
// become 60. That is why the titles of the last two rows speak of half and double where the names
// speak of stretching and reducing.
constexpr Action editNotesTimeActions[] = {
    {"SXResetNotesTimeCurveKeepingLengthAction", "Reset relative Time Course to Original"},
    {"SXResetNotesTimeCurveToOriginalAction", "Reset Time and Duration to Original"},
    {"SXResetNotesSpeedAngleAction", "Reset Note Time Handles to Original"},
    {"SXRandomizeNotesTimeCourseAction", "Add Random Offset to Time Course"},
    {"SXTimeAdaptOriginalToScoreAction", "Adapt all Notes of Track to Arrangement Tempo"},
    {"SXStretchByTwoAction", "Set all Notes of Track to half Tempo"},
    {"SXReduceByTwoAction", "Set all Notes of Track to double Tempo"},
};

// Toggles such as the one for compound notes carry no Value, so the wanted state is not sent along
// and a sender can only ask for a change.
constexpr Action editSeparationsActions[] = {
    {"SXSeparateTrillAction", "Separate Note as Trill"},
    {"SXSeparateSlideAction", "Separate Note as Slide"},
    {"SXSeparateNotesAction", "Separate Notes"},
    {"SXCombineNotesAction", "Combine Notes"},
    {"SXToggleShouldSelectGroupAction", "Use Compound Notes"},
    {"SXToggleNoteGroupAction", "Compound/De-Compound Notes"},
    {"SXSetNoteToGroupMainNoteAction", "Set Compound Main Note"},
    {"SXSelectGroupMainNoteAction", "Show Compound Main Note"},
};

// Each correction comes in two forms, and only the one with Apply in its name has a key from the
// start.
constexpr Action correctionMacrosActions[] = {
    {"SXCorrectPitchAction", "Correct Pitch"},
    {"SXQuantizeTempoAction", "Quantize Time"},
    {"SXApplyCorrectPitchAction", "Apply Correct Pitch", "Command-Alt-Shift-P"},
    {"SXApplyQuantizeTempoAction", "Apply Quantize Time", "Command-Alt-Shift-T"},
};

// The bare arrow keys. Other tables use the same keys with Shift or Alt, so a further action for
// them needs a modifier that is still free.
constexpr Action arrowKeyDefaultActions[] = {
    {"ZKMoveLeft", "Default Left", "Left"},
    {"ZKMoveRight", "Default Right", "Right"},
    {"ZKMoveUp", "Default Up", "Up"},
    {"ZKMoveDown", "Default Down", "Down"},
};

// The function keys do not follow the rows one by one: tools without a key lie between those that
// have F1 to F6. A new tool can therefore be put in anywhere without shifting the keys.
constexpr Action toolsActions[] = {
    {"SXSetSelectToolAction", "Select Main Tool", "F1"},
    {"SXSetEditPitchToolAction", "Select Pitch Tool", "F2"},
    {"SXSetPitchAlignToolAction", "Select Pitch Modulation Tool"},
    {"SXSetPitchWideAlignToolAction", "Select Pitch Drift Tool"},
    {"SXSetEditFormantToolAction", "Select Formant Tool", "F3"},
    {"SXSetEditAmplitudeToolAction", "Select Amplitude Tool", "F4"},
    {"SXSetEditTimeToolAction", "Select Time Tool", "F5"},
    {"SXSetEditTimeHandleToolAction", "Select Time Handle Tool"},
    {"SXSetNoteSeparationToolAction", "Select Note Separation Tool", "F6"},
    {"SXSetSegmentSeparationToolAction", "Select Segment Separation Tool"},
    {"SXTogglePreviousToolAction", "Select Previous Tool", "<"},
};

// "(Num)" sets a key of the number pad apart from its namesake: "Return (Num)" plays, while
// "Return" alone is OK in the edit commands. A blank stands for the space bar, so the one at the
// end of "Alt- " is the key itself and must not be trimmed. Fast forward and rewind write out an
// empty key just to reach the traits, as they have to hear when the key is let go.
constexpr Action transportActions[] = {
    {"SXStartPlayingAction", "Play", "Return (Num)"},
    {"SXStopPlayingAction", "Stop", "0 (Num)"},
    {"SXTogglePlayingAction", "Play/Stop", " "},
    {"SXToggleRecordingAction", "Record on/off", "* (Num)"},
    {"SXPerformFastForewindAction", "Fast Forward", "", HearsRelease},
    {"SXPerformFastRewindAction", "Rewind", "", HearsRelease},
    {"SXTakeLoopModeAction", "Cycle on/off"},
    {"SXPlaySelectionAction", "Play Selection", "Alt- "},
    {"SXPlayOriginalAction", "Play Original", "o"},
    {"SXPlayDetectedPitchAction", "Play Detected Pitch", "p"},
    {"SXSetPlayedTracksToSelectedTrackAction", "Play Selected Track"},
    {"SXSetPlayedTracksToVisibleTracksAction", "Play Visible Tracks"},
    {"SXSetPlayedTracksToArrangementAction", "Play Arrangement"},
    {"SXActivateClickAction", "Click on/off"},
    {"SXToggleSyncMasterAction", "Send MIDI Sync on/off"},
    {"SXToggleSyncSlaveAction", "Receive MIDI Sync on/off"},
    {"SXToggleScrubStateAction", "Scrub on/off"},
    {"SXScrubByValueDifferenceAction", "Scrub by Value Difference", nullptr, Value, 0, 127},
    {"SXTempoTappingHalfBeatAction", "Tap Half Note"},
    {"SXTempoTappingQuarterBeatAction", "Tap Quarter Note"},
    {"SXTempoTappingEighthBeatAction", "Tap Eighth Note"},
    {"SXTempoTappingSixteenthBeatAction", "Tap Sixteenth Note"},
};

// None of these has a key at first, but theirs is "" and not null, so they do not count as actions
// for controllers only.
constexpr Action locatorsActions[] = {
    {"SXSetPlayRangeStartToCurrentPositionAction", "Set Left Locator to Current Position"},
    {"SXSetPlayRangeEndToCurrentPositionAction", "Set Right Locator to Current Position"},
    {"SXSetLocatorsToEncloseSelectionQuantizedAction", "Set Locators to Selection (quantized)"},
    {"SXSetLocatorsToEncloseSelectionExactAction", "Set Locators to Selection (exact)"},
    {"SXMoveLocatorRangeForwardAction", "Move Locators Forward"},
    {"SXMoveLocatorRangeBackwardAction", "Move Locators Backward"},
    {"SXGoToLeftLocatorAction", "Go to Left Locator"},
    {"SXGoToRightLocatorAction", "Go to Right Locator"},
    {"SXScrollToLeftLocatorAction ", "Scroll to Left Locator"},
    {"SXScrollToRightLocatorAction", "Scroll to Right Locator"},
};

// Each marker has an action of its own instead of an Index parameter, which lets each have its own
// key. The digits run from Alt-1 to Alt-9, then Alt-0 for marker 10; with the ten digits used up,
// 11 and 12 start without a key.
constexpr Action markersActions[] = {
    {"SXCreateMarkerAction", "Create Marker", "Alt-c"},
    {"SXScrollToNextMarkerAction", "Go to Next Marker", "Alt-n"},
    {"SXScrollToPreviousMarkerAction", "Go to Previous Marker", "Alt-p"},
    {"SXScrollToMarker1Action", "Go to Marker 1", "Alt-1"},
    {"SXScrollToMarker2Action", "Go to Marker 2", "Alt-2"},
    {"SXScrollToMarker3Action", "Go to Marker 3", "Alt-3"},
    {"SXScrollToMarker4Action", "Go to Marker 4", "Alt-4"},
    {"SXScrollToMarker5Action", "Go to Marker 5", "Alt-5"},
    {"SXScrollToMarker6Action", "Go to Marker 6", "Alt-6"},
    {"SXScrollToMarker7Action", "Go to Marker 7", "Alt-7"},
    {"SXScrollToMarker8Action", "Go to Marker 8", "Alt-8"},
    {"SXScrollToMarker9Action", "Go to Marker 9", "Alt-9"},
    {"SXScrollToMarker10Action", "Go to Marker 10", "Alt-0"},
    {"SXScrollToMarker11Action", "Go to Marker 11"},
    {"SXScrollToMarker12Action", "Go to Marker 12"},
};

// Title and name point in opposite directions in every row, and the key goes with the title: 6, on
// the right of the number pad, is shown as Scroll Right and sends ZKScrollLeft. Change the three
// together or not at all.
constexpr Action scrollActions[] = {
    {"ZKScrollLeft", "Scroll Right", "6 (Num)"},
    {"ZKScrollRight", "Scroll Left", "4 (Num)"},
    {"ZKScrollUp", "Scroll Down", "2 (Num)"},
    {"ZKScrollDown", "Scroll Up", "8 (Num)"},
};

// The corners of the number pad that scrolling leaves free: the lower two, 1 and 3, zoom
// vertically and the upper two, 7 and 9, horizontally. In both pairs the right key zooms in.
constexpr Action zoomActions[] = {
    {"ZKZoomIn", "Zoom In"},
    {"ZKZoomOut", "Zoom Out"},
    {"ZKZoomInVertically", "Zoom In (vertically)", "3 (Num)"},
    {"ZKZoomOutVertically", "Zoom Out (vertically)", "1 (Num)"},
    {"ZKZoomInHorizontally", "Zoom In (horizontally)", "9 (Num)"},
    {"ZKZoomOutHorizontally", "Zoom Out (horizontally)", "7 (Num)"},
    {"ZKZoomToViewSize", "Zoom to Window Size"},
};

// The last key shows that a modifier in front and "(Num)" behind can be combined.
constexpr Action goToActions[] = {
    {"SXGotoNextBarAction", "Go to Next Bar", "Alt-Right"},
    {"SXGotoPreviousBarAction", "Go to Previous Bar", "Alt-Left"},
    {"SXScrollToCurrentPositionAction", "Go to Current Position", "Shift-5 (Num)"},
};

// The changes need a value and so are for controllers only. The resets have none: those for a
// track still carry Channel, which gives them parameters with channel 0 and no limits, and have a
// null key too, while the global ones have no parameters and the key "".
constexpr Action temporaryPlayOffsetsActions[] = {
    {"SXChangeGlobalTempoAction", "Change Global Tempo", nullptr, Value, 0, 1.984375F},
    {"SXChangeGlobalPitchAction", "Change Global Pitch", nullptr, Value, -24, 23.625F},
    {"SXChangeGlobalFormantAction", "Change Global Formant", nullptr, Value, -24, 23.625F},
    {"SXChangeTrackPitchAction", "Change Track Pitch", nullptr, Value | Channel, -24, 23.625F},
    {"SXChangeTrackFormantAction", "Change Track Formant", nullptr, Value | Channel, -24, 23.625F},
    {"SXResetGlobalTempoAction", "Reset Global Tempo"},
    {"SXResetGlobalPitchAction", "Reset Global Pitch"},
    {"SXResetGlobalFormantAction", "Reset Global Formant"},
    {"SXResetTrackPitchAction", "Reset Track Pitch", nullptr, Channel},
    {"SXResetTrackFormantAction", "Reset Track Formant", nullptr, Channel},
};

// Switches that are sent without parameters, so what they lead to depends on the state they meet.
constexpr Action otherActions[] = {
    {"SXToggleAutoscrollingAction", "Autoscrolling"},
    {"SXToggleAlwaysShowPitchCurveAction", "Always Show Pitch Curve"},
    {"SXToggleAlwaysShowSeparationsAction", "Always Show Note Separations"},
    {"SXToggleShowScoreNotesAction", "Show Score Notes"},
    {"SXToggleMelodyNotesHaveTonalMeaningAction", "Show Pitched Notation on selected Track"},
    {"SXToggleIsNoteAdaptionToTempoActiveAction", "Autostretch on/off"},
    {"GMToggleQuantizeAction", "Quantize on/off"},
    {"SXToggleShowAlgorithmAction", "Show Play Algorithm Parameters"},
    {"SXToggleShowMidiIOAction", "Show Audio-to-MIDI Parameters"},
};

// Selecting by index sends only an index, without limits, whereas selecting by value sends a value
// along with its limits, 0 and 127. The next and previous bank need neither, so they are open to
// keys as well.
constexpr Action controllerActions[] = {
    {"ZKMidiControllerSelectBankByIndexAction", "Select Bank by Index", nullptr, Index},
    {"ZKMidiControllerSelectBankByValueAction", "Select Bank by Value", nullptr, Value, 0, 127},
    {"ZKMidiControllerSelectNextBankAction", "Select Next Bank"},
    {"ZKMidiControllerSelectPreviousBankAction", "Select Previous Bank"},
};

// Groups are added in this order, and every parent stands before its children, so it is already in
// the pool when a child names it. Keep that when adding or moving rows.
constexpr Group groups[] = {
    {"SXMixerActionGroup", "Mixer", nullptr, mixerActions},
    {"SXWindowsActionGroup", "Windows", nullptr, windowsActions},
    {"SXFileActionGroup", "File Commands", nullptr, fileActions},
    {"SXTuneDepotActionGroup", "Tune Depot Commands", nullptr, tuneDepotActions},
    {"SXEditActionGroup", "Edit Commands", nullptr, editActions},
    {"SXPasteSpecialActionGroup", "Paste Special", "SXEditActionGroup", pasteSpecialActions},
    {"SXNoteSelectionActionGroup", "Select (Notes)", "SXEditActionGroup", noteSelectionActions},
    {"SXTrackSelectionActionGroup", "Select (Tracks)", "SXEditActionGroup", trackSelectionActions},
    {"SXDefineMelodyActionGroup", "Define Melody", "SXEditActionGroup", defineMelodyActions},
    {"SXDefineArrangementTempoActionGroup", "Define Tempo", "SXEditActionGroup", defineArrangementTempoActions},
    {"SXChangeArrangementTempoActionGroup", "Change Tempo (Autostretch)", "SXEditActionGroup",
     changeArrangementTempoActions},
    {"SXPitchActionGroup", "Edit Pitch", "SXEditActionGroup", pitchActions},
    {"SXFormantActionGroup", "Edit Formant", "SXEditActionGroup", formantActions},
    {"SXEditAmplitudeGroup", "Edit Amplitude", "SXEditActionGroup", editAmplitudeActions},
    {"SXEditNotesTimeActionGroup", "Edit Notes Time", "SXEditActionGroup", editNotesTimeActions},
    {"SXEditSeparationsActionGroup", "Edit Note Separations", "SXEditActionGroup", editSeparationsActions},
    {"SXCorrectionMacrosActionGroup", "Correction Macros", "SXEditActionGroup", correctionMacrosActions},
    {"SXArrowKeyDefaultActionGroup", "Arrow Key Defaults", "SXEditActionGroup", arrowKeyDefaultActions},
    {"SXToolsActionGroup", "Tools Commands", nullptr, toolsActions},
    {"SXTransportActionGroup", "Transport and Navigation", nullptr, transportActions},
    {"SXLocatorsActionGroup", "Locators", "SXTransportActionGroup", locatorsActions},
    {"SXMarkersActionGroup", "Markers", "SXTransportActionGroup", markersActions},
    {"SXScrollActionGroup", "Scroll", "SXTransportActionGroup", scrollActions},
    {"SXZoomActionGroup", "Zoom", "SXTransportActionGroup", zoomActions},
    {"SXGoToActionGroup", "Go to...", "SXTransportActionGroup", goToActions},
    {"SXTemporaryPlayOffsetsActionGroup", "Realtime Play Offsets", nullptr, temporaryPlayOffsetsActions},
    {"SXOtherActionGroup", "Various Options", nullptr, otherActions},
    {"SXControllerActionGroup", "MIDI Remote Control", nullptr, controllerActions},
};

// Null has to stay null, since it means something other than "": no parent for a group, or no key
// at all for an action. The texts are literals and last as long as the program, as suits a static
// string.
ZKString* nameOf(const char* text) { return text ? ZKString::createStaticWithConstCString(text) : nullptr; }

// Builds the parameters an action is registered with, where value 1, channel 0 and index 0 are the
// same for all actions. For the panorama, Value | Channel, they are value 1, channel 0, minValue
// -1 and maxValue 1.
ZKDictionary* getParameters(const Action& action) {
    ZKRef<ZKDictionary> parameters = ZKNew<ZKDictionary>();
    if (action.traits & Value)
        parameters->setObjectForKey(ZKNumber::createWithFloat(1), "value"_zk);
    if (action.traits & Channel)
        parameters->setObjectForKey(ZKNumber::createWithInt(0), "channel"_zk);
    if (action.traits & Index)
        parameters->setObjectForKey(ZKNumber::createWithInt(0), "index"_zk);
    // Null, not an empty dictionary, stands for an action without parameters. HearsRelease alone
    // leads here too, as 8 shares no bit with the three tested above.
    if (parameters->getCount() == 0)
        return nullptr;
    // Limits belong to the value alone; a channel or an index is sent without any.
    if (action.traits & Value) {
        parameters->setObjectForKey(ZKNumber::createWithFloat(action.minimum), "minValue"_zk);
        parameters->setObjectForKey(ZKNumber::createWithFloat(action.maximum), "maxValue"_zk);
    }
    // The caller does not own the result and has to retain it to keep it beyond the current
    // autorelease pool.
    return parameters.autorelease();
}

} // namespace

// Can be called again: groups that are there by then are left alone, and only the short cuts are
// loaded anew.
void SXRegisterActions() {
    ZKActionPool* pool = ZKActionPool::getSharedActionPool();
    // Made once and shared by all actions with HearsRelease. The others pass null in its place and
    // so name no event types.
    ZKList* pressAndRelease =
        ZKList::createWithObjects(ZKNumber::createWithInt(ZKEvent::KeyDown), ZKNumber::createWithInt(ZKEvent::KeyUp));
    for (const Group& group : groups) {
        // The test is for the group as a whole. An action added to the table of a known group is
        // not noticed here, nor is a changed title, key or limit.
        if (pool->getGroupWithIdentifier(nameOf(group.identifier)))
            continue; // since an earlier launch
        // The calls for the actions do not say which group they are for, so they have to follow
        // directly after the addGroup of their own group.
        pool->addGroup(nameOf(group.identifier), ZKLocalizedString(group.title, "Preferences"), nameOf(group.parent));
        for (const Action& action : group.actions)
            pool->addActionWithInfoAndEventTypes(nameOf(action.name), ZKLocalizedString(action.title, "Preferences"),
                                                 nameOf(action.key), getParameters(action),
                                                 action.traits & HearsRelease ? pressAndRelease : nullptr);
    }
    // Outside the loop, so that it also runs when every group was known already, and sees the keys
    // of all groups when some were new.
    ZKShortCutHandler::getSharedShortCutHandler()->loadActionPoolShortCuts(pool);
}
