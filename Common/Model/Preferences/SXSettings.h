/*
 * Declares each setting once, as a constant that ties a stored key to its type and its first
 * values. Other code reads and writes through these constants, as in alwaysUsesBestQuality.get()
 * or hasCrashed.set(false), and so never spells a key itself. The constants may be renamed freely,
 * but a changed key loses what users have stored under the old one. Being inline, each is one
 * object for the whole program.
 */
#pragma once

#include "ZKFoundation/System/ZKSetting.h"

/// The user's settings for phrases and their editors. Where two values stand, the first one is what the editing
/// application begins with, and the second one holds in programs that don't ask for it, such as the instrument.
namespace SXSettings {

// -- How notes are shown

inline constexpr ZKSetting<bool> showsToolTips{"SXEnableToolTips", true};
inline constexpr ZKSetting<bool> showsValueToolTips{"SXEnableRealtimeToolTips", true};
inline constexpr ZKSetting<bool> alwaysShowsPitchCurve{"SXAlwaysShowPitchCurve", true, false};
inline constexpr ZKSetting<bool> alwaysShowsSeparations{"SXAlwaysShowSeparations", false};
inline constexpr ZKSetting<bool> showsScoreNotes{"SXZoroViewShowsScoreNotes", false};
// From whole numbers up to three decimals, with one at first.
inline constexpr auto tempoPrecision = ZKSetting<int32_t>{"SXTempoFieldPrecision", 1}.within(0, 3); ///< decimals
inline constexpr ZKSetting<bool> followsPlayPosition{"ZKFollowCursor", true, false};
// The editing application begins page by page, other programs smoothly.
inline constexpr ZKSetting<int32_t> followMode{"SXFollowModeNumber", 1, 0}; ///< 0: smoothly, 1: page by page

// -- How notes are edited

inline constexpr ZKSetting<bool> selectsNoteGroups{"ZKShouldSelectNoteGroups", false};
inline constexpr ZKSetting<bool> playsEditedNotes{"SXShouldPlayNotesOnPitchChanges", true, false};
inline constexpr ZKSetting<bool> keepsChromaticNotes{"SXConsiderOriginalScaleNotesOnScaleSnap", true, false};
inline constexpr ZKSetting<bool> groupsSeparatedTrills{"SXShouldMakeGroupOnTrillOrSlideSeparation", true, false};
// The lower limit is 1, so undo can't be switched off here. Upwards only the type sets a limit.
inline constexpr auto undoLevels = ZKSetting<int32_t>{"SXMaximumUndoLevels", 50}.within(1, INT32_MAX);

// -- New arrangements

inline constexpr auto timeBackground = ZKSetting<int32_t>{"NewArrangementBackgroundShowsBarsAndBeats", 0}.within(0, 2);
inline constexpr ZKSetting<bool> snapsToBeats{"NewArrangementBeatSnapActive", true};
inline constexpr ZKSetting<bool> snapsToPitches{"NewArrangementPitchSnapActive", true};
inline constexpr ZKSetting<bool> cycles{"NewArrangementCycleActive", true};
inline constexpr ZKSetting<bool> takesTempoOfFirstRecording{"NewArrangementFirstRecordingDeterminesTempo", false};

// -- Sound

inline constexpr ZKSetting<bool> alwaysUsesBestQuality{"SXAlwaysUseBestQuality", false};
inline constexpr ZKSetting<bool> processesChannelsSeparately{"SXProcessStereoChannelsSeparately", false};

// -- What is open when the editing application starts

inline constexpr ZKSetting<bool> opensEmptyArrangement{"SXCreateEmptyDocumentOnStartup", false};
// SXPreferences::registerDefaults() has the first value of this one stored.
inline constexpr ZKSetting<bool> showsHelp{"SXShowInitialOnlineHelp", true, false};
inline constexpr ZKSetting<bool> showsMixer{"SXMixerShouldBeVisible", false};
inline constexpr ZKSetting<bool> showsTuneDepot{"SXFileBrowserShouldBeVisible", false};

// -- Other programs

inline constexpr ZKSetting<bool> startsFast{"SXEnableToStartPlaybackInRenderThread", true, false};
inline constexpr ZKSetting<bool> playsThroughOwnHardware{"SXAutoswitchHardwareDeviceEnabled", false};
inline constexpr ZKSetting<bool> takesTempoFromHost{"SXOpeningFilesTakesTempoFromReWireHost", true, false};
// Up to two seconds; 0 at first, which adds nothing.
inline constexpr auto hostLatency = ZKSetting<float>{"SXHostLatencyOption", 0}.within(0, 2000); ///< milliseconds
inline constexpr ZKSetting<bool> showsProToolsMenu{"SXShowsProToolsMenu", false};
inline constexpr ZKSetting<int32_t> timeCodeType{"SXSmpteType", 0};
inline constexpr ZKSetting<bool> ignoresHoursOfTimeCode{"SXSmpteIgnoreHours", true};
// Five modes, 0 to 4. It begins with 1, not with the lowest.
inline constexpr auto midiInMode = ZKSetting<int32_t>{"SXMidiInMode", 1}.within(0, 4);

// -- Analysis files

inline constexpr ZKSetting<bool> updatesAnalysesOnSaving{"SXUpdateSXDsToLatestFormat", false};
inline constexpr ZKSetting<bool> updatesAnalysesInDepot{"SXUpdateSXDsInTuneDepot", false};
inline constexpr ZKSetting<bool> opensDefinitionsFromDepot{"SXOpenDefineEditorOnDoubleClickInTuneDepot", false};
// Set to false by SXPreferences::selectDetectionParameterSet() as soon as the user chooses a set,
// or none.
inline constexpr ZKSetting<bool> asksForCustomDetection{"SXAskIfCustomDetectionParametersAreActive", false};

// -- Reports

inline constexpr ZKSetting<bool> reportsCrashes{"autoCreateBugReportAfterCrash", true, false};
inline constexpr ZKSetting<bool> savesReports{"autoSaveBugReport", false};
// SXCheckLastUsedVersion() sets this to false and saves it before it ends the process, so that a
// wanted end doesn't pass for a crash.
inline constexpr ZKSetting<bool> hasCrashed{"applicationCrashed", false};

} // namespace SXSettings
