/*
 * Holds the fixed list of commands that the user can give, sorted into groups, with their titles,
 * default keys, traits and ranges. The groups only point at the tables above them, and everything
 * is constant, so references and spans handed out stay valid for the whole run. SXRegisterActions
 * reads the groups to fill the action pool, while SXCommand::get finds a single command by its
 * name. Names tie a command to the tables that perform or enable it and are compared to the
 * letter, so a new name has to be changed everywhere at once.
 */
#include "Common/Application/Actions/SXCommand.h"

#include "ZKFoundation/Runtime/ZKException.h"

#include <algorithm>

namespace {

using enum SXCommand::Trait;

// The columns are name, title, key, a second key and title in braces, traits, minimum and maximum.
// The traits tell which parameters an action carries: the master volume has a value alone, track
// gain and panorama add the channel, and the equalizer and aux rows also need an index.
constexpr SXCommand mixerCommands[] = {
    {"ZKMixerSetMasterVolumeAction", "Master Gain", nullptr, {}, Value, 0, 1.3F},
    {"ZKMixerSetTrackEQGainAction", "Equalizer Gain", nullptr, {}, Value | Channel | Index, -18, 18},
    {"ZKMixerSetTrackEQFreqAction", "Equalizer Freqency", nullptr, {}, Value | Channel | Index, -5, 5},
    {"ZKMixerSetTrackEQQAction", "Equalizer Q", nullptr, {}, Value | Channel | Index, -5, 5},
    {"ZKMixerSetTrackAuxGainAction", "Aux Gain", nullptr, {}, Value | Channel | Index, 0, 1.3F},
    {"ZKMixerSetTrackPanoramaAction", "Panorama", nullptr, {}, Value | Channel, -1, 1},
    {"ZKMixerSetTrackGainAction", "Track Gain", nullptr, {}, Value | Channel, 0, 1.3F},
};

// The key in the third column and the one in braces are independent, and registration passes only
// the third to the pool. The preferences have their key there and just a longer title in braces;
// most others with a key have it in braces. Closing a window takes the first press alone, since a
// held key would go on to close the next window.
constexpr SXCommand windowsCommands[] = {
    {"SXShowArrangementWindowAction", "Show Arrangement", "", {"Command-Shift-a"}},
    {"SXShowEditorWindowAction", "Show Editor", "", {"Command-Shift-e"}},
    {"SXShowFileBrowserAction", "Tune Depot", "", {.key = "Command-Shift-b", .title = "Tune Depot..."}},
    {"SXShowMixerAction", "Mixer", "", {"Command-Shift-m"}},
    {"SXShowTransportBarAction", "Transport Bar", "", {"Command-Shift-t"}},
    {"SXShowGlobalOffsetsPanelAction", "Realtime Play Offsets", "", {"Command-Shift-g"}},
    {"SXShowSourceWavePoolAction", "Audio Files"},
    {"SXShowToneScalePanelAction", "Tone Scale"},
    {"SXShowReWireDevicesAction", "ReWire Devices"},
    {"SXShowSystemLoadAction", "System Load"},
    {"ZKMiniaturizeWindow", "Minimize Window"},
    {"ZKCloseWindow", "Close", "", {"Command-w"}, DoesNotRepeat},
    {"ZKOpenPreferencesPanel", "Show Preferences", "Command-,", {.title = "Preferences..."}},
};

// The names for new, open, save, save as, close, revert and quit also stand in
// SXSonopticApplication::getUseOfDocuments. Renamed only here, they would be taken for work on the
// current song. In "Command--" the first dash separates and the second is the key itself. The
// titles in braces end in dots where the plain one has none, so both have to be changed together.
constexpr SXCommand fileCommands[] = {
    {"ZKNewDocument", "New Arrangement", "", {"Command-n"}, DoesNotRepeat},
    {"ZKOpenDocument", "Open", "", {.key = "Command-o", .title = "Open..."}},
    {"SXAddMelodyAction", "Import Audio File", "", {.key = "Command-Shift-o", .title = "Import Audio File..."}},
    {"SXAddTrackAction", "Insert Empty Tracks", "", {.key = "Command-+", .title = "Insert Empty Tracks..."}},
    {"SXRemoveTrackAction", "Remove Selected Track", "", {"Command--"}},
    {"ZKSaveDocument", "Save Arrangement", "", {"Command-s"}},
    {"ZKSaveDocumentAs", "Save Arrangement As", "", {.key = "Command-Shift-s", .title = "Save Arrangement As..."}},
    {"SXExportAudioAction", "Save Audio", "", {.key = "Command-e", .title = "Save Audio..."}},
    {"SXExportMidiAction", "Save Audio to MIDI", "", {.title = "Save Audio to MIDI..."}},
    {"ZKCloseDocument", "Close Arrangement"},
    {"performRevert", "Revert to Saved"},
    {"ZKTerminateApplication", "Quit", "", {"Command-q"}}, // desktops close the window in front with Alt-F4
};

// Rows with just a name and a title leave everything else to the defaults of SXCommand.
constexpr SXCommand tuneDepotCommands[] = {
    {"SXFileBrowserOpenSelectedFileAction", "Open Selected File"},
    {"SXFileBrowserAddSelectedFileToArrangementAction", "Add Selected File to Arrangement"},
    {"SXFileBrowserEditSelectedFileDefinitionAction", "Open SXD Editor for Selected File"},
    {"SXFileBrowserUpdateSxdAction", "Update SXD of Selected File"},
    {"SXFileBrowserRescanSelectedFolderAction", "Rescan Selected Folder"},
};

// OK takes the first press alone: a Return that is held down could otherwise confirm the next
// question as well. Delete has its key in both columns, so the pool and the braces each know it.
// Several groups name this one as their parent, so its identifier can't be changed alone.
constexpr SXCommand editCommands[] = {
    {"performOK", "OK", "Return", {}, DoesNotRepeat},
    {"performCancel", "Cancel", "Esc"},
    {"ZKUndo", "Undo", "", {"Command-z"}},
    {"ZKRedo", "Redo", "", {"Command-Shift-z"}},
    {"SXResetMelodyToDefinitionAction", "Revert"},
    {"SXResetMelodyToDefinitionAndOriginalPositionAction", "Revert and Reset Position"},
    {"ZKCut", "Cut", "", {"Command-x"}},
    {"ZKCopy", "Copy", "", {"Command-c"}},
    {"ZKDelete", "Delete", "Delete", {"Delete"}},
    {"ZKPaste", "Paste", "", {"Command-v"}},
};

// The keys build on those of plain copy, cut and paste: Command-Shift-c, Command-Shift-x and
// Command-Shift-v, with Command-Alt-v for the second way of pasting.
constexpr SXCommand pasteSpecialCommands[] = {
    {"SXPasteNotePitchesAction", "Paste Pitches", "", {"Command-Shift-v"}},
    {"SXPasteUsingReplacedPitchPositionsAction", "Replace Keeping Target Pitches", "", {"Command-Alt-v"}},
    {"SXCopyAndPasteSelectionToParallelTrackAction",
     "Copy and Paste Selection to Parallel Track",
     "",
     {"Command-Shift-c"}},
    {"SXCutAndPasteSelectionToParallelTrackAction",
     "Cut and Paste Selection to Parallel Track",
     "",
     {"Command-Shift-x"}},
};

// The extending forms have Shift with an arrow. The plain forms have no key here because Left and
// Right belong to ZKMoveLeft and ZKMoveRight. The commands for the next and previous note also
// stand in SXGetViewActions, which enables them under the same names.
constexpr SXCommand noteSelectionCommands[] = {
    {"ZKSelectAll", "Select All", "", {"Command-a"}},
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

constexpr SXCommand trackSelectionCommands[] = {
    {"SXSelectNextTrackAction", "Select next Track"},
    {"SXSelectPreviousTrackAction", "Select previous Track"},
};

// Correct Detection switches a tool on and off, so it takes no repetitions: a held key would flip
// it back and forth. It and the SXD Editor have the same key in both columns, and a new key has to
// go into both.
constexpr SXCommand defineMelodyCommands[] = {
    {"SXToggleCorrectDefinitionToolAction", "Correct Detection", "Command-Shift-d", {"Command-Shift-d"}, DoesNotRepeat},
    {"SXEditAdvancedMelodyDefinitionAction",
     "Open SXD Editor",
     "Command-Shift-Alt-d",
     {.key = "Command-Shift-Alt-d", .title = "Open SXD Editor..."}},
    {"SXResetDetectionToMelodicModeAction", "Reset Detection to Melodic Mode"},
    {"SXResetDetectionToPercussiveModeAction", "Reset Detection to Percussive Mode"},
    {"SXRedetectWithCustomParametersAction", "Redetect Audio File"},
    {"SXShowDetectionPreferencesAction",
     "Select Detection Parameter Set",
     "",
     {.title = "Select Detection Parameter Set..."}},
    {"SXSetAllToArrangementPropertiesAction", "Apply Arrangement Tempo and Tone Scale to all SXDs"},
};

// Ten of these have a twin in the next table under the same title. Whoever looks for a command
// therefore has to go by its name, as a title such as "Double Tempo" fits two.
constexpr SXCommand defineArrangementTempoCommands[] = {
    {"SXEnableTempoEditingByMovingBackgroundAction", "Variable Tempo Editing Mode", "", {"Command-Alt-j"}},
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
    {"SXTakeTimeFromMidiFileAction", "Take Tempo from Midi File", "", {.title = "Take Tempo from Midi File..."}},
    {"SXTakeTimeFromMidiClockAction", "Enable Tempo Recording from Midi Clock"},
    {"SXTakeTimeFromTempoTappingAction", "Enable Tempo Recording from Tempo Tapping"},
};

// Each name is one from the table before with AndStretch put in front of Action, and the titles
// are the same. To the user only the title of the group tells them apart: "Define Tempo" there,
// "Change Tempo (Autostretch)" here.
constexpr SXCommand changeArrangementTempoCommands[] = {
    {"SXArrTakeDoubleTempoAndStretchAction", "Double Tempo"},
    {"SXArrTakeHalfTempoAndStretchAction", "Half Tempo"},
    {"SXArrTakeEqualTempoAndStretchAction", "Equal Tempo"},
    {"SXSetFollowingBarsToSameTempoAndStretchAction", "Same Tempo for Following Bars"},
    {"SXSetEqualBeatsInCurrentBarAndStretchAction", "Equal Beats in Current Bar"},
    {"SXSetEqualBeatsInFollowingBarsAndStretchAction", "Equal Beats in Following Bars"},
    {"SXSetSmoothTempoChangesAndStretchAction", "Smooth Tempo Changes"},
    {"SXTakeTimeFromMelodyDefinitionAndStretchAction", "Take Tempo from SXD"},
    {"SXTakeTimeFromMidiFileAndStretchAction",
     "Take Tempo from Midi File",
     "",
     {.title = "Take Tempo from Midi File..."}},
    {"SXTakeTimeFromMidiClockAndStretchAction", "Enable Tempo Recording from Midi Clock"},
};

// Increase and Decrease are without DoesNotRepeat, so getEventTypes returns null for them and a
// key that the user gives them goes on working while it is held.
constexpr SXCommand pitchCommands[] = {
    {"SXResetNotesPitchAction", "Reset Pitch Center to Original"},
    {"SXResetNotesPitchAlignAction", "Reset Pitch Modulation to Original"},
    {"SXResetNotesPitchWideAlignAction", "Reset Pitch Drift to Original"},
    {"SXResetNotesPitchTransitionAction", "Reset Pitch Transition to Original"},
    {"SXResetNotesPitchRelatedChangesAction", "Reset All Pitch Related Changes to Original"},
    {"SXIncreasePitchAction", "Increase Pitch"},
    {"SXDecreasePitchAction", "Decrease Pitch"},
    {"SXRandomizeNotesPitchPositionsAction", "Add Random Offset To Pitch Center"},
};

constexpr SXCommand formantCommands[] = {
    {"SXResetNotesFormantAction", "Reset Formants to Original"},
    {"SXResetNotesFormantTransitionAction", "Reset Formant Transition to Default"},
};

// Muting and its reset are two commands and not one switch, so a repeated press asks for the same
// state again and DoesNotRepeat isn't needed.
constexpr SXCommand editAmplitudeCommands[] = {
    {"SXResetNotesAmpAction", "Reset Amplitudes to Original"},
    {"SXResetNotesAmpTransitionAction", "Reset Amplitude Transitions to Default"},
    {"SXMuteNotesAction", "Mute Notes"},
    {"SXResetNotesMuteAction", "Reset Mute State"},
};

// The last two names and titles only seem to contradict each other. Stretching by two turns a note
// of one second into one of two seconds, which is half the tempo; reducing by two gives double
// tempo.
constexpr SXCommand editNotesTimeCommands[] = {
    {"SXResetNotesTimeCurveKeepingLengthAction", "Reset relative Time Course to Original"},
    {"SXResetNotesTimeCurveToOriginalAction", "Reset Time and Duration to Original"},
    {"SXResetNotesSpeedAngleAction", "Reset Note Time Handles to Original"},
    {"SXRandomizeNotesTimeCourseAction", "Add Random Offset to Time Course"},
    {"SXTimeAdaptOriginalToScoreAction", "Adapt all Notes of Track to Arrangement Tempo"},
    {"SXStretchByTwoAction", "Set all Notes of Track to half Tempo"},
    {"SXReduceByTwoAction", "Set all Notes of Track to double Tempo"},
};

// Only the two switches for compound notes refuse repetitions. Holding their key would otherwise
// join and part the same notes in turn.
constexpr SXCommand editSeparationsCommands[] = {
    {"SXSeparateTrillAction", "Separate Note as Trill"},
    {"SXSeparateSlideAction", "Separate Note as Slide"},
    {"SXSeparateNotesAction", "Separate Notes"},
    {"SXCombineNotesAction", "Combine Notes"},
    {"SXToggleShouldSelectGroupAction", "Use Compound Notes", "", {"Command-Alt-g"}, DoesNotRepeat},
    {"SXToggleNoteGroupAction", "Compound/De-Compound Notes", "", {"Command-g"}, DoesNotRepeat},
    {"SXSetNoteToGroupMainNoteAction", "Set Compound Main Note"},
    {"SXSelectGroupMainNoteAction", "Show Compound Main Note"},
};

// SXGetViewActions enables all four by the same condition, that the note view has notes to edit.
// The Apply commands have their keys in the third column and so bring them to the pool; the other
// two have theirs in braces.
constexpr SXCommand correctionMacrosCommands[] = {
    {"SXCorrectPitchAction", "Correct Pitch", "", {"Command-Alt-p"}},
    {"SXQuantizeTempoAction", "Quantize Time", "", {"Command-Alt-t"}},
    {"SXApplyCorrectPitchAction", "Apply Correct Pitch", "Command-Alt-Shift-P"},
    {"SXApplyQuantizeTempoAction", "Apply Quantize Time", "Command-Alt-Shift-T"},
};

// The arrows without a modifier. With Shift they extend the note selection and with Alt they go
// from bar to bar, as other tables say, so a change here should keep clear of those.
constexpr SXCommand arrowKeyDefaultCommands[] = {
    {"ZKMoveLeft", "Default Left", "Left"},
    {"ZKMoveRight", "Default Right", "Right"},
    {"ZKMoveUp", "Default Up", "Up"},
    {"ZKMoveDown", "Default Down", "Down"},
};

// F1 to F6 go to the main tool of each kind, and the finer variants have no key. Going back to the
// previous tool refuses repetitions, as a held key would swap the same two tools over and over.
constexpr SXCommand toolsCommands[] = {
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
    {"SXTogglePreviousToolAction", "Select Previous Tool", "<", {}, DoesNotRepeat},
};

// Fast forward and rewind hear the release as well, so that winding can end when the key goes up.
// Switches such as Play/Stop refuse repetitions, whereas Play and Stop each ask for one state and
// may repeat. The key " " is the space bar, and "Alt- " is the same with Alt. SXIsPlayCommand
// repeats four of these names and has to follow when one of them changes.
constexpr SXCommand transportCommands[] = {
    {"SXStartPlayingAction", "Play", "Return (Num)"},
    {"SXStopPlayingAction", "Stop", "0 (Num)"},
    {"SXTogglePlayingAction", "Play/Stop", " ", {}, DoesNotRepeat},
    {"SXToggleRecordingAction", "Record on/off", "* (Num)", {}, DoesNotRepeat},
    {"SXPerformFastForewindAction", "Fast Forward", "", {}, HearsRelease},
    {"SXPerformFastRewindAction", "Rewind", "", {}, HearsRelease},
    {"SXTakeLoopModeAction", "Cycle on/off", "", {}, DoesNotRepeat},
    {"SXPlaySelectionAction", "Play Selection", "Alt- ", {}, DoesNotRepeat},
    {"SXPlayOriginalAction", "Play Original", "o", {}, DoesNotRepeat},
    {"SXPlayDetectedPitchAction", "Play Detected Pitch", "p", {}, DoesNotRepeat},
    {"SXSetPlayedTracksToSelectedTrackAction", "Play Selected Track"},
    {"SXSetPlayedTracksToVisibleTracksAction", "Play Visible Tracks"},
    {"SXSetPlayedTracksToArrangementAction", "Play Arrangement"},
    {"SXActivateClickAction", "Click on/off", "", {}, DoesNotRepeat},
    {"SXToggleSyncMasterAction", "Send MIDI Sync on/off", "", {}, DoesNotRepeat},
    {"SXToggleSyncSlaveAction", "Receive MIDI Sync on/off", "", {}, DoesNotRepeat},
    {"SXToggleScrubStateAction", "Scrub on/off", "", {}, DoesNotRepeat},
    {"SXScrubByValueDifferenceAction", "Scrub by Value Difference", nullptr, {}, Value, 0, 127},
    {"SXTempoTappingHalfBeatAction", "Tap Half Note", "", {}, DoesNotRepeat},
    {"SXTempoTappingQuarterBeatAction", "Tap Quarter Note", "", {}, DoesNotRepeat},
    {"SXTempoTappingEighthBeatAction", "Tap Eighth Note", "", {}, DoesNotRepeat},
    {"SXTempoTappingSixteenthBeatAction", "Tap Sixteenth Note", "", {}, DoesNotRepeat},
};

constexpr SXCommand locatorsCommands[] = {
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

// Alt with a digit goes to the marker of that number, and Alt-0 to the tenth, since the digits end
// at 9. Markers 11 and 12 are left without a key. Alt-p has to keep its modifier, as plain p plays
// the detected pitch.
constexpr SXCommand markersCommands[] = {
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

// Names and titles are opposite in all four rows, while title and key agree: 6, on the right of
// the number pad, is "Scroll Right" and sends ZKScrollLeft. It reads as if the name told where the
// content moves and the title where the view goes. Turning just one of the two round would reverse
// the key.
constexpr SXCommand scrollCommands[] = {
    {"ZKScrollLeft", "Scroll Right", "6 (Num)"},
    {"ZKScrollRight", "Scroll Left", "4 (Num)"},
    {"ZKScrollUp", "Scroll Down", "2 (Num)"},
    {"ZKScrollDown", "Scroll Up", "8 (Num)"},
};

// These take the corners of the number pad, as scrolling has 2, 4, 6 and 8. The right column zooms
// in and the left one out, with 9 and 7 for the horizontal and 3 and 1 for the vertical direction.
constexpr SXCommand zoomCommands[] = {
    {"ZKZoomIn", "Zoom In"},
    {"ZKZoomOut", "Zoom Out"},
    {"ZKZoomInVertically", "Zoom In (vertically)", "3 (Num)"},
    {"ZKZoomOutVertically", "Zoom Out (vertically)", "1 (Num)"},
    {"ZKZoomInHorizontally", "Zoom In (horizontally)", "9 (Num)"},
    {"ZKZoomOutHorizontally", "Zoom Out (horizontally)", "7 (Num)"},
    {"ZKZoomToViewSize", "Zoom to Window Size"},
};

// ZKMoveLeft and ZKMoveRight have the same arrows without Alt. Shift-5 is the middle of the number
// pad, which scrolling and zooming leave free.
constexpr SXCommand goToCommands[] = {
    {"SXGotoNextBarAction", "Go to Next Bar", "Alt-Right"},
    {"SXGotoPreviousBarAction", "Go to Previous Bar", "Alt-Left"},
    {"SXScrollToCurrentPositionAction", "Go to Current Position", "Shift-5 (Num)"},
};

// The last number is the wheel's own maximum. The ordinary maximum lies a 128th of the span below
// it: pitch spans 48 from -24 to 24, 48 / 128 is 0.375, and 24 - 0.375 gives 23.625. With 128
// values from 0 to 127, value 64 thus falls exactly on 0, and for the tempo, in steps of 2 / 128,
// on 1. A changed range needs all three numbers changed together. The resets for a track carry a
// channel but no value, so getParameters gives them no range.
constexpr SXCommand temporaryPlayOffsetsCommands[] = {
    {"SXChangeGlobalTempoAction", "Change Global Tempo", nullptr, {}, Value, 0, 1.984375F, 2},
    {"SXChangeGlobalPitchAction", "Change Global Pitch", nullptr, {}, Value, -24, 23.625F, 24},
    {"SXChangeGlobalFormantAction", "Change Global Formant", nullptr, {}, Value, -24, 23.625F, 24},
    {"SXChangeTrackPitchAction", "Change Track Pitch", nullptr, {}, Value | Channel, -24, 23.625F, 24},
    {"SXChangeTrackFormantAction", "Change Track Formant", nullptr, {}, Value | Channel, -24, 23.625F, 24},
    {"SXResetGlobalTempoAction", "Reset Global Tempo"},
    {"SXResetGlobalPitchAction", "Reset Global Pitch"},
    {"SXResetGlobalFormantAction", "Reset Global Formant"},
    {"SXResetTrackPitchAction", "Reset Track Pitch", nullptr, {}, Channel},
    {"SXResetTrackFormantAction", "Reset Track Formant", nullptr, {}, Channel},
};

// Every row is a switch and refuses repetitions, or a held key would flip the option until it is
// let go and leave it in either state.
constexpr SXCommand otherCommands[] = {
    {"SXToggleAutoscrollingAction", "Autoscrolling", "", {"Command-Alt-f"}, DoesNotRepeat},
    {"SXToggleAlwaysShowPitchCurveAction", "Always Show Pitch Curve", "", {"Command-Alt-c"}, DoesNotRepeat},
    {"SXToggleAlwaysShowSeparationsAction", "Always Show Note Separations", "", {"Command-Alt-e"}, DoesNotRepeat},
    {"SXToggleShowScoreNotesAction", "Show Score Notes", "", {"Command-Alt-n"}, DoesNotRepeat},
    {"SXToggleMelodyNotesHaveTonalMeaningAction", "Show Pitched Notation on selected Track", "", {}, DoesNotRepeat},
    {"SXToggleIsNoteAdaptionToTempoActiveAction", "Autostretch on/off", "", {}, DoesNotRepeat},
    {"GMToggleQuantizeAction", "Quantize on/off", "", {}, DoesNotRepeat},
    {"SXToggleShowAlgorithmAction", "Show Play Algorithm Parameters", "", {"Command-Alt-l"}, DoesNotRepeat},
    {"SXToggleShowMidiIOAction", "Show Audio-to-MIDI Parameters", "", {"Command-Alt-m"}, DoesNotRepeat},
};

// By index, the action carries just an index and no range. By value, it carries a value with
// minValue 0 and maxValue 127. The next and previous bank need no parameter at all.
constexpr SXCommand controllerCommands[] = {
    {"ZKMidiControllerSelectBankByIndexAction", "Select Bank by Index", nullptr, {}, Index},
    {"ZKMidiControllerSelectBankByValueAction", "Select Bank by Value", nullptr, {}, Value, 0, 127},
    {"ZKMidiControllerSelectNextBankAction", "Select Next Bank"},
    {"ZKMidiControllerSelectPreviousBankAction", "Select Previous Bank"},
};

// The group of these has no identifier, so SXRegisterActions passes it over and the pool never
// gets them from there. SXCommand::get still finds them, because it looks through all groups.
constexpr SXCommand menuBarCommands[] = {
    {"ZKOpenRecentDocument", "Open Recent"},
    {"SXSeparateNotesToBeatsAction", "Separate Selected Notes to Beats"},
    {"SXResetBaseSourceWaveToCurrentMelodyStateAction", "Save SXD from Current Edit State", "", {"Command-Alt-s"}},
    {"SXSetSmpteIgnoreHoursAction", "Ignore Hours"},
    {"SXSetMidiMode0Action", "No MIDI In to Tracks"},
    {"SXSetMidiMode1Action", "MIDI In Plays Notes"},
    {"SXSetMidiMode2Action", "MIDI In Edits Notes"},
    {"SXSetMidiMode3Action", "MIDI In Transposes Globally from C3 = 0"},
    {"SXSetMidiMode4Action", "MIDI In Transposes Track from C3 = 0"},
    {"SXSetMidiChannelMode0Action", "All MIDI Channels to Selected Track"},
    {"SXSetMidiChannelMode1Action", "MIDI Channels to Track Numbers"},
    {"SXShowMidiPortsPreferencesAction", "Show MIDI Ports Preferences"},
    {"SXShowMidiRemoteControlPreferencesAction", "Show MIDI Remote Control Preferences"},
    {"SXShowSounbanksAction", "Sound Libraries"},
};

// Registration goes from top to bottom, so a parent has to stand before the groups that name it,
// as SXEditActionGroup and SXTransportActionGroup do. A new table takes effect only with a row
// here; without one, neither the pool nor SXCommand::get would know its commands.
constexpr SXCommandGroup groups[] = {
    {"SXMixerActionGroup", "Mixer", nullptr, mixerCommands},
    {"SXWindowsActionGroup", "Windows", nullptr, windowsCommands},
    {"SXFileActionGroup", "File Commands", nullptr, fileCommands},
    {"SXTuneDepotActionGroup", "Tune Depot Commands", nullptr, tuneDepotCommands},
    {"SXEditActionGroup", "Edit Commands", nullptr, editCommands},
    {"SXPasteSpecialActionGroup", "Paste Special", "SXEditActionGroup", pasteSpecialCommands},
    {"SXNoteSelectionActionGroup", "Select (Notes)", "SXEditActionGroup", noteSelectionCommands},
    {"SXTrackSelectionActionGroup", "Select (Tracks)", "SXEditActionGroup", trackSelectionCommands},
    {"SXDefineMelodyActionGroup", "Define Melody", "SXEditActionGroup", defineMelodyCommands},
    {"SXDefineArrangementTempoActionGroup", "Define Tempo", "SXEditActionGroup", defineArrangementTempoCommands},
    {"SXChangeArrangementTempoActionGroup", "Change Tempo (Autostretch)", "SXEditActionGroup",
     changeArrangementTempoCommands},
    {"SXPitchActionGroup", "Edit Pitch", "SXEditActionGroup", pitchCommands},
    {"SXFormantActionGroup", "Edit Formant", "SXEditActionGroup", formantCommands},
    {"SXEditAmplitudeGroup", "Edit Amplitude", "SXEditActionGroup", editAmplitudeCommands},
    {"SXEditNotesTimeActionGroup", "Edit Notes Time", "SXEditActionGroup", editNotesTimeCommands},
    {"SXEditSeparationsActionGroup", "Edit Note Separations", "SXEditActionGroup", editSeparationsCommands},
    {"SXCorrectionMacrosActionGroup", "Correction Macros", "SXEditActionGroup", correctionMacrosCommands},
    {"SXArrowKeyDefaultActionGroup", "Arrow Key Defaults", "SXEditActionGroup", arrowKeyDefaultCommands},
    {"SXToolsActionGroup", "Tools Commands", nullptr, toolsCommands},
    {"SXTransportActionGroup", "Transport and Navigation", nullptr, transportCommands},
    {"SXLocatorsActionGroup", "Locators", "SXTransportActionGroup", locatorsCommands},
    {"SXMarkersActionGroup", "Markers", "SXTransportActionGroup", markersCommands},
    {"SXScrollActionGroup", "Scroll", "SXTransportActionGroup", scrollCommands},
    {"SXZoomActionGroup", "Zoom", "SXTransportActionGroup", zoomCommands},
    {"SXGoToActionGroup", "Go to...", "SXTransportActionGroup", goToCommands},
    {"SXTemporaryPlayOffsetsActionGroup", "Realtime Play Offsets", nullptr, temporaryPlayOffsetsCommands},
    {"SXOtherActionGroup", "Various Options", nullptr, otherCommands},
    {"SXControllerActionGroup", "MIDI Remote Control", nullptr, controllerCommands},
    {nullptr, nullptr, nullptr, menuBarCommands},
};

// Goes through the groups in order and returns the first match, so a second command of the same
// name would never be found. The address is that of the table's own entry and stays valid. Null
// means that no group has the name.
const SXCommand* findCommand(std::string_view name) {
    for (const SXCommandGroup& group : groups)
        for (const SXCommand& command : group.commands)
            if (command.name == name)
                return &command;
    return nullptr;
}

} // namespace

// For names that have to be in the tables. It returns a reference, so there is no way to report a
// missing one to the caller.
const SXCommand& SXCommand::get(std::string_view name) {
    const SXCommand* command = findCommand(name);
    // Has to come before the dereference, since findCommand returns null for an unknown name.
    ZKAssert(command);
    return *command;
}

// The span includes the group for the menu bar, whose identifier, title and parent are null.
// Whoever goes through it has to expect that, as SXRegisterActions does.
std::span<const SXCommandGroup> SXGetCommandGroups() { return groups; }

// SXSonopticApplication::sendAction lets these through while the user is being asked something. A
// name added here can therefore act on the song in the middle of a question.
bool SXIsPlayCommand(std::string_view name) {
    constexpr std::string_view names[] = {"SXTogglePlayingAction", "SXStartPlayingAction", "SXStopPlayingAction",
                                          "SXPlaySelectionAction"};
    // Only whole names match. SXPlayOriginalAction and SXToggleRecordingAction are not in the
    // list, so they give false although they belong to the transport too.
    return std::ranges::find(names, name) != std::end(names);
}
