#include "Common/Application/Application/SXMainMenu.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"

#include <span>

namespace {

using Items = SXMainMenuItems;

/// One without a title is a line.
struct MenuEntry {
    const char* title = nullptr;
    const char* actionName = nullptr;
    const char* key = nullptr;
    ZKRef<ZKMenuItem> Items::*held = nullptr;
    std::span<const MenuEntry> submenu{};
    ZKRef<ZKMenu> Items::*heldSubmenu = nullptr;
    const char* table = nullptr; ///< of the translations, where it is another one; for the submenu too
    int32_t tag = 0;
};

constexpr MenuEntry fileMenu[] = {
    {"New Arrangement", "ZKNewDocument", "Command-n"},
    {"Open...", "ZKOpenDocument", "Command-o"},
    {"Open Recent", "ZKOpenRecentDocument", nullptr, &Items::openRecent},
    {},
    {"Tune Depot...", "SXShowFileBrowserAction", "Command-Shift-b"},
    {},
    {"Import Audio File...", "SXAddMelodyAction", "Command-Shift-o"},
    {"Insert Empty Tracks...", "SXAddTrackAction", "Command-+"},
    {"Remove Selected Track", "SXRemoveTrackAction", "Command--"},
    {},
    {"Save Arrangement", "ZKSaveDocument", "Command-s"},
    {"Save Arrangement As...", "ZKSaveDocumentAs", "Command-Shift-s"},
    {"Save Audio...", "SXExportAudioAction", "Command-e"},
    {"Save Audio to MIDI...", "SXExportMidiAction"},
    {"Revert to Saved", "performRevert"},
    {},
    {"Quit", "ZKTerminateApplication", "Alt-F4"},
};

constexpr MenuEntry revertMenu[] = {
    {"Revert", "SXResetMelodyToDefinitionAction"},
    {"Revert and Reset Position", "SXResetMelodyToDefinitionAndOriginalPositionAction"},
};

constexpr MenuEntry pasteSpecialMenu[] = {
    {"Paste Pitches", "SXPasteNotePitchesAction", "Command-Shift-v"},
    {"Replace Keeping Target Pitches", "SXPasteUsingReplacedPitchPositionsAction", "Command-Alt-v"},
    {},
    {"Copy and Paste Selection to Parallel Track", "SXCopyAndPasteSelectionToParallelTrackAction", "Command-Shift-c"},
    {"Cut and Paste Selection to Parallel Track", "SXCutAndPasteSelectionToParallelTrackAction", "Command-Shift-x"},
};

constexpr MenuEntry selectMenu[] = {
    {"Select All", "ZKSelectAll", "Command-a"},
    {"Select following Notes", "SXSelectFollowingNotesAction"},
    {"Select same Notes", "SXSelectSameNotesAction"},
    {"Select same Notes in all Octaves", "SXSelectEqualNotesAction"},
    {"Select same Beats", "SXSelectSameBeatAction"},
    {"Select Notes between Locators", "SXSelectBetweenLocatorsAction"},
    {"Invert Note Selection", "SXInvertSelectionAction"},
};

constexpr MenuEntry editPitchMenu[] = {
    {"Reset Pitch Center to Original", "SXResetNotesPitchAction"},
    {"Reset Pitch Modulation to Original", "SXResetNotesPitchAlignAction"},
    {"Reset Pitch Drift to Original", "SXResetNotesPitchWideAlignAction"},
    {"Reset Pitch Transition to Original", "SXResetNotesPitchTransitionAction"},
    {"Reset All Pitch Related Changes to Original", "SXResetNotesPitchRelatedChangesAction"},
    {"Add Random Offset To Pitch Center", "SXRandomizeNotesPitchPositionsAction"},
};

constexpr MenuEntry editFormantMenu[] = {
    {"Reset Formants to Original", "SXResetNotesFormantAction"},
    {"Reset Formant Transition to Default", "SXResetNotesFormantTransitionAction"},
};

constexpr MenuEntry editAmplitudeMenu[] = {
    {"Reset Amplitudes to Original", "SXResetNotesAmpAction"},
    {"Reset Amplitude Transitions to Default", "SXResetNotesAmpTransitionAction"},
    {"Mute Notes", "SXMuteNotesAction"},
    {"Reset Mute State", "SXResetNotesMuteAction"},
};

constexpr MenuEntry editNotesTimeMenu[] = {
    {"Reset relative Time Course to Original", "SXResetNotesTimeCurveKeepingLengthAction"},
    {"Reset Time and Duration to Original", "SXResetNotesTimeCurveToOriginalAction"},
    {"Reset Note Time Handles to Original", "SXResetNotesSpeedAngleAction"},
    {"Add Random Offset to Time Course", "SXRandomizeNotesTimeCourseAction"},
    {},
    {"Adapt all Notes of Track to Arrangement Tempo", "SXTimeAdaptOriginalToScoreAction"},
    {"Set all Notes of Track to half Tempo", "SXStretchByTwoAction"},
    {"Set all Notes of Track to double Tempo", "SXReduceByTwoAction"},
};

constexpr MenuEntry separationsMenu[] = {
    {"Separate Note as Trill", "SXSeparateTrillAction"},
    {"Separate Note as Slide", "SXSeparateSlideAction"},
    {"Separate Selected Notes to Beats", "SXSeparateNotesToBeatsAction"},
    {},
    {"Use Compound Notes", "SXToggleShouldSelectGroupAction", "Command-Alt-g", &Items::compoundNotes},
    {"Compound/De-Compound Notes", "SXToggleNoteGroupAction", "Command-g"},
    {"Set Compound Main Note", "SXSetNoteToGroupMainNoteAction"},
    {"Show Compound Main Note", "SXSelectGroupMainNoteAction"},
};

constexpr MenuEntry changeTempoMenu[] = {
    {"Double Tempo", "SXArrTakeDoubleTempoAndStretchAction"},
    {"Half Tempo", "SXArrTakeHalfTempoAndStretchAction"},
    {"Equal Tempo", "SXArrTakeEqualTempoAndStretchAction"},
    {"Same Tempo for Following Bars", "SXSetFollowingBarsToSameTempoAndStretchAction"},
    {"Equal Beats in Current Bar", "SXSetEqualBeatsInCurrentBarAndStretchAction"},
    {"Equal Beats in Following Bars", "SXSetEqualBeatsInFollowingBarsAndStretchAction"},
    {"Smooth Tempo Changes", "SXSetSmoothTempoChangesAndStretchAction"},
    {},
    {"Take Tempo from SXD", "SXTakeTimeFromMelodyDefinitionAndStretchAction"},
    {"Take Tempo from Midi File...", "SXTakeTimeFromMidiFileAndStretchAction"},
    {"Enable Tempo Recording from Midi Clock", "SXTakeTimeFromMidiClockAndStretchAction", nullptr,
     &Items::tempoFromClockWithStretch},
};

constexpr MenuEntry defineTempoMenu[] = {
    {"Re-Assign Notes to Beats", "SXReAssignScoreNotesAction"},
    {},
    {"Double Tempo", "SXArrTakeDoubleTempoAction"},
    {"Half Tempo", "SXArrTakeHalfTempoAction"},
    {"Equal Tempo", "SXArrTakeEqualTempoAction"},
    {"Same Tempo for Following Bars", "SXSetFollowingBarsToSameTempoAction"},
    {"Same Signature for Following Bars", "SXSetFollowingBarsToSameSignatureAction"},
    {"Equal Beats in Current Bar", "SXSetEqualBeatsInCurrentBarAction"},
    {"Equal Beats in Following Bars", "SXSetEqualBeatsInFollowingBarsAction"},
    {"Smooth Tempo Changes", "SXSetSmoothTempoChangesAction"},
    {"Set Tempo Zero to Audio File Start", "SXSetStartToSoundZeroAction"},
    {"Derive Tempo From Audio File Duration", "SXDeriveTempoFromFileDurationAction"},
    {"Set Bar Duration to Current Selection", "SXDefineBarDurationFromSelectionAction"},
    {},
    {"Take Tempo from SXD", "SXTakeTimeFromMelodyDefinitionAction"},
    {"Take Tempo from Midi File...", "SXTakeTimeFromMidiFileAction"},
    {"Enable Tempo Recording from Midi Clock", "SXTakeTimeFromMidiClockAction", nullptr, &Items::tempoFromClock},
    {"Enable Tempo Recording from Tempo Tapping", "SXTakeTimeFromTempoTappingAction", nullptr,
     &Items::tempoFromTapping},
};

constexpr MenuEntry editMenu[] = {
    {"Undo", "ZKUndo", "Command-z", &Items::undo},
    {"Redo", "ZKRedo", "Command-Shift-z", &Items::redo},
    {"Undo History", nullptr, nullptr, &Items::undoHistory},
    {.title = "Revert to Audio File", .submenu = revertMenu, .table = "RevertToAudioFileMenu"},
    {},
    {"Cut", "ZKCut", "Command-x"},
    {"Copy", "ZKCopy", "Command-c"},
    {"Paste", "ZKPaste", "Command-v"},
    {"Delete", "ZKDelete", "Delete"},
    {.title = "Paste Special", .submenu = pasteSpecialMenu},
    {.title = "Select", .submenu = selectMenu},
    {},
    {.title = "Edit Pitch", .submenu = editPitchMenu},
    {.title = "Edit Formant", .submenu = editFormantMenu},
    {.title = "Edit Amplitude", .submenu = editAmplitudeMenu},
    {.title = "Edit Notes Time", .submenu = editNotesTimeMenu},
    {.title = "Edit Note Separations", .submenu = separationsMenu},
    {},
    {.title = "Change Tempo (Autostretch)", .submenu = changeTempoMenu},
    {.title = "Define Tempo", .submenu = defineTempoMenu},
    {"Variable Tempo Editing Mode", "SXEnableTempoEditingByMovingBackgroundAction", "Command-Alt-j",
     &Items::variableTempoEditing},
    {},
    {"Correct Pitch", "SXCorrectPitchAction", "Command-Alt-p"},
    {"Quantize Time", "SXQuantizeTempoAction", "Command-Alt-t"},
    {},
    {"Preferences...", "ZKOpenPreferencesPanel"},
};

constexpr MenuEntry definitionMenu[] = {
    {"Correct Detection", "SXToggleCorrectDefinitionToolAction", "Command-Shift-d", &Items::correctDetection},
    {"Save SXD from Current Edit State", "SXResetBaseSourceWaveToCurrentMelodyStateAction", "Command-Alt-s"},
    {},
    {"Reset Detection to Melodic Mode", "SXResetDetectionToMelodicModeAction"},
    {"Reset Detection to Percussive Mode", "SXResetDetectionToPercussiveModeAction"},
    {},
    {"Redetect Audio File", "SXRedetectWithCustomParametersAction"},
    {"Select Detection Parameter Set...", "SXShowDetectionPreferencesAction"},
    {},
    {"Apply Arrangement Tempo and Tone Scale to all SXDs", "SXSetAllToArrangementPropertiesAction"},
    {},
    {"Open SXD Editor...", "SXEditAdvancedMelodyDefinitionAction", "Command-Shift-Alt-d"},
};

constexpr MenuEntry smpteMenu[] = {
    {.title = "24", .actionName = "SXSelectSmpteTypeAction", .tag = 0},
    {.title = "25", .actionName = "SXSelectSmpteTypeAction", .tag = 1},
    {.title = "29.97 drop", .actionName = "SXSelectSmpteTypeAction", .tag = 2},
    {.title = "30", .actionName = "SXSelectSmpteTypeAction", .tag = 3},
    {},
    {"Ignore Hours", "SXSetSmpteIgnoreHoursAction", nullptr, &Items::ignoreHours},
};

constexpr MenuEntry viewMenu[] = {
    {"Autoscrolling", "SXToggleAutoscrollingAction", "Command-Alt-f", &Items::autoscrolling},
    {"Always Show Pitch Curve", "SXToggleAlwaysShowPitchCurveAction", "Command-Alt-c", &Items::alwaysShowPitchCurve},
    {"Always Show Note Separations", "SXToggleAlwaysShowSeparationsAction", "Command-Alt-e",
     &Items::alwaysShowSeparations},
    {},
    {"Show Play Algorithm Parameters", "SXToggleShowAlgorithmAction", "Command-Alt-l", &Items::playAlgorithmParameters},
    {"Show Audio-to-MIDI Parameters", "SXToggleShowMidiIOAction", "Command-Alt-m", &Items::midiParameters},
    {},
    {"Show Pitched Notation on selected Track", "SXToggleMelodyNotesHaveTonalMeaningAction", nullptr,
     &Items::pitchedNotation},
    {"Show Score Notes", "SXToggleShowScoreNotesAction", "Command-Alt-n", &Items::scoreNotes},
    {},
    {.title = "SMPTE Type", .submenu = smpteMenu, .heldSubmenu = &Items::smpteTypes},
};

/// With the markers of the arrangement below them.
constexpr MenuEntry navigationMenu[] = {
    {"Create Marker", "SXCreateMarkerAction"},
    {"Scroll to", nullptr, nullptr, &Items::scrollToMarker},
    {"Zoom to", nullptr, nullptr, &Items::zoomToMarker},
    {"Delete Marker", nullptr, nullptr, &Items::deleteMarker},
};

constexpr MenuEntry portamentoMenu[] = {
    {.title = "Fast", .actionName = "SXTakeArrangementPortamentoAction", .tag = 0},
    {.title = "Medium", .actionName = "SXTakeArrangementPortamentoAction", .tag = 1},
    {.title = "Slow", .actionName = "SXTakeArrangementPortamentoAction", .tag = 2},
};

constexpr MenuEntry midiMenu[] = {
    {"No MIDI In to Tracks", "SXSetMidiMode0Action"},
    {"MIDI In Plays Notes", "SXSetMidiMode1Action"},
    {"MIDI In Edits Notes", "SXSetMidiMode2Action"},
    {"MIDI In Transposes Globally from C3 = 0", "SXSetMidiMode3Action"},
    {"MIDI In Transposes Track from C3 = 0", "SXSetMidiMode4Action"},
    {},
    {"All MIDI Channels to Selected Track", "SXSetMidiChannelMode0Action"},
    {"MIDI Channels to Track Numbers", "SXSetMidiChannelMode1Action"},
    {},
    {.title = "MIDI Portamento Time", .submenu = portamentoMenu, .heldSubmenu = &Items::portamentoTimes},
    {},
    {"Show Audio-to-MIDI Parameters", "SXToggleShowMidiIOAction", nullptr, &Items::midiParametersInMidiMenu},
    {"Show MIDI Ports Preferences", "SXShowMidiPortsPreferencesAction"},
    {"Show MIDI Remote Control Preferences", "SXShowMidiRemoteControlPreferencesAction"},
};

constexpr MenuEntry windowMenu[] = {
    {"Transport Bar", "SXShowTransportBarAction", "Command-Shift-t"},
    {"Realtime Play Offsets", "SXShowGlobalOffsetsPanelAction", "Command-Shift-g"},
    {"Mixer", "SXShowMixerAction", "Command-Shift-m"},
    {"Audio Files", "SXShowSourceWavePoolAction"},
    {"Tone Scale", "SXShowToneScalePanelAction"},
    {"ReWire Devices", "SXShowReWireDevicesAction"},
    {"System Load", "SXShowSystemLoadAction"},
    {"Sound Libraries", "SXShowSounbanksAction"},
    {},
    {"Show Arrangement", "SXShowArrangementWindowAction", "Command-Shift-a"},
    {"Show Editor", "SXShowEditorWindowAction", "Command-Shift-e"},
    {.held = &Items::windowSeparator},
    {},
    {"Close", "ZKCloseWindow", "Command-w"},
};

constexpr MenuEntry menuBar[] = {
    {.title = "File", .submenu = fileMenu},
    {.title = "Edit", .submenu = editMenu},
    {.title = "Definition", .submenu = definitionMenu},
    {.title = "View", .submenu = viewMenu},
    {.title = "Navigation", .submenu = navigationMenu},
    {.title = "MIDI", .submenu = midiMenu, .heldSubmenu = &Items::midi},
    {.title = "Window", .submenu = windowMenu},
};

ZKString* nameOf(const char* text) { return text ? ZKString::createStaticWithConstCString(text) : nullptr; }

void fillMenu(ZKMenu* menu, std::span<const MenuEntry> entries, const char* table, Items& items);

void addItem(ZKMenu* menu, const MenuEntry& entry, const char* table, Items& items) {
    if (!entry.title) {
        menu->addSeparatorItem();
        return;
    }
    ZKMenuItem* item = menu->addItemWithKeyEquivalent(ZKLocalizedString(entry.title, table), nameOf(entry.actionName),
                                                      nameOf(entry.key));
    item->setTag(entry.tag);
    if (entry.submenu.empty())
        return;
    const ZKRef<ZKMenu> submenu = ZKNew<ZKMenu>();
    fillMenu(submenu, entry.submenu, table, items);
    item->setSubmenu(submenu);
    if (entry.heldSubmenu)
        items.*entry.heldSubmenu = submenu;
}

void fillMenu(ZKMenu* menu, std::span<const MenuEntry> entries, const char* table, Items& items) {
    for (const MenuEntry& entry : entries) {
        addItem(menu, entry, entry.table ? entry.table : table, items);
        if (entry.held)
            items.*entry.held = menu->getLastItem();
    }
}

} // namespace

SXMainMenuItems SXFillMainMenu(ZKMenu* mainMenu) {
    Items items;
    fillMenu(mainMenu, menuBar, "Application", items);
    for (ZKMenuItem* item : {items.scrollToMarker.get(), items.zoomToMarker.get(), items.deleteMarker.get()})
        item->setSubmenu(ZKNew<ZKMenu>());
    return items;
}
