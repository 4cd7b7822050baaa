/*
 * Builds the main menu from constant tables, one row for each item or line. Starting at menuBar,
 * fillMenu walks a table and addItem adds one row, calling fillMenu again where the row has a
 * submenu. Titles are translated on the way, and keys come from the commands. Rows whose items are
 * needed later name a member of SXMainMenuItems, in which the walk stores the item or its submenu.
 * SXFillMainMenu starts the walk, gives three marker items empty submenus and returns what was
 * collected.
 */
#include "Common/Application/Application/SXMainMenu.h"

#include "Common/Application/Actions/SXCommand.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"

#include <span>

namespace {

using Items = SXMainMenuItems;

/// One with neither a command nor a title is a line.
struct MenuEntry {
    // Goes to the item by name. It is also looked up in SXCommand for title and key, unless the
    // row has a title of its own.
    const char* command = nullptr;
    // Names the member that receives the finished item. A line can be held in the same way.
    ZKRef<ZKMenuItem> Items::*held = nullptr;
    const char* title = nullptr; ///< where it is not that of the command; then no key is shown
    // Refers to another table, which has to be defined above the one that names it. Where it is
    // empty, the item gets no submenu from the walk.
    std::span<const MenuEntry> submenu{};
    // Receives the submenu itself, where held receives the item that opens it. It has an effect
    // only in rows with a submenu.
    ZKRef<ZKMenu> Items::*heldSubmenu = nullptr;
    const char* table = nullptr; ///< of the translations, where it is another one; for the submenu too
    // Tells rows apart that share a command.
    int32_t tag = 0;
};

// Rows give just the fields they need, and the rest keep their defaults. An empty pair of braces
// thus has neither command nor title and becomes a line; a second value without a name is the
// holder of the item.
constexpr MenuEntry fileMenu[] = {
    {"ZKNewDocument"},
    {"ZKOpenDocument"},
    {"ZKOpenRecentDocument", &Items::openRecent},
    {},
    {"SXShowFileBrowserAction"},
    {},
    {"SXAddMelodyAction"},
    {"SXAddTrackAction"},
    {"SXRemoveTrackAction"},
    {},
    {"ZKSaveDocument"},
    {"ZKSaveDocumentAs"},
    {"SXExportAudioAction"},
    {"SXExportMidiAction"},
    {"performRevert"},
    {},
    {"ZKTerminateApplication"},
};

// Its titles are translated from RevertToAudioFileMenu, the table named by the row of editMenu
// that opens this menu.
constexpr MenuEntry revertMenu[] = {
    {"SXResetMelodyToDefinitionAction"},
    {"SXResetMelodyToDefinitionAndOriginalPositionAction"},
};

constexpr MenuEntry pasteSpecialMenu[] = {
    {"SXPasteNotePitchesAction"},
    {"SXPasteUsingReplacedPitchPositionsAction"},
    {},
    {"SXCopyAndPasteSelectionToParallelTrackAction"},
    {"SXCutAndPasteSelectionToParallelTrackAction"},
};

constexpr MenuEntry selectMenu[] = {
    {"ZKSelectAll"},
    {"SXSelectFollowingNotesAction"},
    {"SXSelectSameNotesAction"},
    {"SXSelectEqualNotesAction"},
    {"SXSelectSameBeatAction"},
    {"SXSelectBetweenLocatorsAction"},
    {"SXInvertSelectionAction"},
};

constexpr MenuEntry editPitchMenu[] = {
    {"SXResetNotesPitchAction"},
    {"SXResetNotesPitchAlignAction"},
    {"SXResetNotesPitchWideAlignAction"},
    {"SXResetNotesPitchTransitionAction"},
    {"SXResetNotesPitchRelatedChangesAction"},
    {"SXRandomizeNotesPitchPositionsAction"},
};

constexpr MenuEntry editFormantMenu[] = {
    {"SXResetNotesFormantAction"},
    {"SXResetNotesFormantTransitionAction"},
};

constexpr MenuEntry editAmplitudeMenu[] = {
    {"SXResetNotesAmpAction"},
    {"SXResetNotesAmpTransitionAction"},
    {"SXMuteNotesAction"},
    {"SXResetNotesMuteAction"},
};

constexpr MenuEntry editNotesTimeMenu[] = {
    {"SXResetNotesTimeCurveKeepingLengthAction"},
    {"SXResetNotesTimeCurveToOriginalAction"},
    {"SXResetNotesSpeedAngleAction"},
    {"SXRandomizeNotesTimeCourseAction"},
    {},
    {"SXTimeAdaptOriginalToScoreAction"},
    {"SXStretchByTwoAction"},
    {"SXReduceByTwoAction"},
};

constexpr MenuEntry separationsMenu[] = {
    {"SXSeparateTrillAction"},
    {"SXSeparateSlideAction"},
    {"SXSeparateNotesToBeatsAction"},
    {},
    {"SXToggleShouldSelectGroupAction", &Items::compoundNotes},
    {"SXToggleNoteGroupAction"},
    {"SXSetNoteToGroupMainNoteAction"},
    {"SXSelectGroupMainNoteAction"},
};

// The commands here have counterparts without AndStretch in defineTempoMenu, so a command added to
// one menu may need its partner in the other. The two rows for the MIDI clock are separate items
// and have separate holders.
constexpr MenuEntry changeTempoMenu[] = {
    {"SXArrTakeDoubleTempoAndStretchAction"},
    {"SXArrTakeHalfTempoAndStretchAction"},
    {"SXArrTakeEqualTempoAndStretchAction"},
    {"SXSetFollowingBarsToSameTempoAndStretchAction"},
    {"SXSetEqualBeatsInCurrentBarAndStretchAction"},
    {"SXSetEqualBeatsInFollowingBarsAndStretchAction"},
    {"SXSetSmoothTempoChangesAndStretchAction"},
    {},
    {"SXTakeTimeFromMelodyDefinitionAndStretchAction"},
    {"SXTakeTimeFromMidiFileAndStretchAction"},
    {"SXTakeTimeFromMidiClockAndStretchAction", &Items::tempoFromClockWithStretch},
};

constexpr MenuEntry defineTempoMenu[] = {
    {"SXReAssignScoreNotesAction"},
    {},
    {"SXArrTakeDoubleTempoAction"},
    {"SXArrTakeHalfTempoAction"},
    {"SXArrTakeEqualTempoAction"},
    {"SXSetFollowingBarsToSameTempoAction"},
    {"SXSetFollowingBarsToSameSignatureAction"},
    {"SXSetEqualBeatsInCurrentBarAction"},
    {"SXSetEqualBeatsInFollowingBarsAction"},
    {"SXSetSmoothTempoChangesAction"},
    {"SXSetStartToSoundZeroAction"},
    {"SXDeriveTempoFromFileDurationAction"},
    {"SXDefineBarDurationFromSelectionAction"},
    {},
    {"SXTakeTimeFromMelodyDefinitionAction"},
    {"SXTakeTimeFromMidiFileAction"},
    {"SXTakeTimeFromMidiClockAction", &Items::tempoFromClock},
    {"SXTakeTimeFromTempoTappingAction", &Items::tempoFromTapping},
};

// A row with a title but neither command nor submenu, such as Undo History, gives a bare item. It
// is held so that it can be filled later.
constexpr MenuEntry editMenu[] = {
    {"ZKUndo", &Items::undo},
    {"ZKRedo", &Items::redo},
    {.held = &Items::undoHistory, .title = "Undo History"},
    {.title = "Revert to Audio File", .submenu = revertMenu, .table = "RevertToAudioFileMenu"},
    {},
    {"ZKCut"},
    {"ZKCopy"},
    {"ZKPaste"},
    {"ZKDelete"},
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
    {"SXEnableTempoEditingByMovingBackgroundAction", &Items::variableTempoEditing},
    {},
    {"SXCorrectPitchAction"},
    {"SXQuantizeTempoAction"},
    {},
    {"ZKOpenPreferencesPanel"},
};

constexpr MenuEntry definitionMenu[] = {
    {"SXToggleCorrectDefinitionToolAction", &Items::correctDetection},
    {"SXResetBaseSourceWaveToCurrentMelodyStateAction"},
    {},
    {"SXResetDetectionToMelodicModeAction"},
    {"SXResetDetectionToPercussiveModeAction"},
    {},
    {"SXRedetectWithCustomParametersAction"},
    {"SXShowDetectionPreferencesAction"},
    {},
    {"SXSetAllToArrangementPropertiesAction"},
    {},
    {"SXEditAdvancedMelodyDefinitionAction"},
};

// Four rows share one command, so the tag from 0 to 3 tells which was chosen. It must stay with
// its title when rows are moved. The titles stand here because the command's own title would be
// the same for all four.
constexpr MenuEntry smpteMenu[] = {
    {.command = "SXSelectSmpteTypeAction", .title = "24", .tag = 0},
    {.command = "SXSelectSmpteTypeAction", .title = "25", .tag = 1},
    {.command = "SXSelectSmpteTypeAction", .title = "29.97 drop", .tag = 2},
    {.command = "SXSelectSmpteTypeAction", .title = "30", .tag = 3},
    {},
    {"SXSetSmpteIgnoreHoursAction", &Items::ignoreHours},
};

constexpr MenuEntry viewMenu[] = {
    {"SXToggleAutoscrollingAction", &Items::autoscrolling},
    {"SXToggleAlwaysShowPitchCurveAction", &Items::alwaysShowPitchCurve},
    {"SXToggleAlwaysShowSeparationsAction", &Items::alwaysShowSeparations},
    {},
    {"SXToggleShowAlgorithmAction", &Items::playAlgorithmParameters},
    {"SXToggleShowMidiIOAction", &Items::midiParameters},
    {},
    {"SXToggleMelodyNotesHaveTonalMeaningAction", &Items::pitchedNotation},
    {"SXToggleShowScoreNotesAction", &Items::scoreNotes},
    {},
    {.title = "SMPTE Type", .submenu = smpteMenu, .heldSubmenu = &Items::smpteTypes},
};

/// With the markers of the arrangement below them.
constexpr MenuEntry navigationMenu[] = {
    {"SXCreateMarkerAction"},
    {.held = &Items::scrollToMarker, .title = "Scroll to"},
    {.held = &Items::zoomToMarker, .title = "Zoom to"},
    {.held = &Items::deleteMarker, .title = "Delete Marker"},
};

// As in smpteMenu, the tag tells the rows of one command apart, here from 0 to 2.
constexpr MenuEntry portamentoMenu[] = {
    {.command = "SXTakeArrangementPortamentoAction", .title = "Fast", .tag = 0},
    {.command = "SXTakeArrangementPortamentoAction", .title = "Medium", .tag = 1},
    {.command = "SXTakeArrangementPortamentoAction", .title = "Slow", .tag = 2},
};

// SXToggleShowMidiIOAction stands in viewMenu as well. Here it has a title of its own, so no key
// is shown beside it, and a second holder, because the two rows make two items that both have to
// be reached.
constexpr MenuEntry midiMenu[] = {
    {"SXSetMidiMode0Action"},
    {"SXSetMidiMode1Action"},
    {"SXSetMidiMode2Action"},
    {"SXSetMidiMode3Action"},
    {"SXSetMidiMode4Action"},
    {},
    {"SXSetMidiChannelMode0Action"},
    {"SXSetMidiChannelMode1Action"},
    {},
    {.title = "MIDI Portamento Time", .submenu = portamentoMenu, .heldSubmenu = &Items::portamentoTimes},
    {},
    {"SXToggleShowMidiIOAction", &Items::midiParametersInMidiMenu, "Show Audio-to-MIDI Parameters"},
    {"SXShowMidiPortsPreferencesAction"},
    {"SXShowMidiRemoteControlPreferencesAction"},
};

// The row that holds windowSeparator has neither command nor title. It becomes a line like the
// empty row after it, but can be found again through its holder.
constexpr MenuEntry windowMenu[] = {
    {"SXShowTransportBarAction"},
    {"SXShowGlobalOffsetsPanelAction"},
    {"SXShowMixerAction"},
    {"SXShowSourceWavePoolAction"},
    {"SXShowToneScalePanelAction"},
    {"SXShowReWireDevicesAction"},
    {"SXShowSystemLoadAction"},
    {"SXShowSounbanksAction"},
    {},
    {"SXShowArrangementWindowAction"},
    {"SXShowEditorWindowAction"},
    {.held = &Items::windowSeparator},
    {},
    {"ZKCloseWindow"},
};

// The order of the rows is that of the menu bar. The whole MIDI submenu is held, not the item that
// opens it.
constexpr MenuEntry menuBar[] = {
    {.title = "File", .submenu = fileMenu},
    {.title = "Edit", .submenu = editMenu},
    {.title = "Definition", .submenu = definitionMenu},
    {.title = "View", .submenu = viewMenu},
    {.title = "Navigation", .submenu = navigationMenu},
    {.title = "MIDI", .submenu = midiMenu, .heldSubmenu = &Items::midi},
    {.title = "Window", .submenu = windowMenu},
};

// Null stays null, so a row without a command or a key passes none on to its item.
ZKString* nameOf(const char* text) { return text ? ZKString::createStaticWithConstCString(text) : nullptr; }

SXCommandInMenu getShown(const MenuEntry& entry) {
    // A title in the row ends the search: the key stays null even if the command has one. Rows
    // with a title and no command depend on this, since there is nothing to look up for them.
    if (entry.title)
        return {.title = entry.title};
    const SXCommand& command = SXCommand::get(entry.command);
    // A title meant for menus goes before the general title of the command.
    return {.key = command.inMenu.key, .title = command.inMenu.title ? command.inMenu.title : command.title};
}

// Declared ahead because addItem and fillMenu call each other.
void fillMenu(ZKMenu* menu, std::span<const MenuEntry> entries, const char* table, Items& items);

void addItem(ZKMenu* menu, const MenuEntry& entry, const char* table, Items& items) {
    // Lines are dealt with before getShown, which would otherwise look up a command with a null
    // name.
    if (!entry.command && !entry.title) {
        menu->addSeparatorItem();
        return;
    }
    const SXCommandInMenu shown = getShown(entry);
    ZKMenuItem* item =
        menu->addItemWithKeyEquivalent(ZKLocalizedString(shown.title, table), nameOf(entry.command), nameOf(shown.key));
    item->setTag(entry.tag);
    if (entry.submenu.empty())
        return;
    const ZKRef<ZKMenu> submenu = ZKNew<ZKMenu>();
    // The depth of the calls follows the nesting of the tables: from menuBar to editMenu to
    // selectMenu, fillMenu runs three levels deep. A table that led back to itself would never
    // end.
    fillMenu(submenu, entry.submenu, table, items);
    item->setSubmenu(submenu);
    if (entry.heldSubmenu)
        items.*entry.heldSubmenu = submenu;
}

void fillMenu(ZKMenu* menu, std::span<const MenuEntry> entries, const char* table, Items& items) {
    for (const MenuEntry& entry : entries) {
        // A table in the row goes before the inherited one, for the row's title and its submenu.
        // The walk begins with Application; Revert to Audio File and its two rows use
        // RevertToAudioFileMenu, and the next row of editMenu is back to Application, because the
        // parameter itself isn't changed.
        addItem(menu, entry, entry.table ? entry.table : table, items);
        if (entry.held)
            items.*entry.held = menu->getLastItem();
    }
}

} // namespace

SXMainMenuItems SXFillMainMenu(ZKMenu* mainMenu) {
    Items items;
    fillMenu(mainMenu, menuBar, "Application", items);
    // An empty submenu can't be expressed in the tables, where an empty span means none, so these
    // three get theirs here. The walk must have filled their holders before: a row of
    // navigationMenu that lost its holder would leave a null item in this list.
    for (ZKMenuItem* item : {items.scrollToMarker.get(), items.zoomToMarker.get(), items.deleteMarker.get()})
        item->setSubmenu(ZKNew<ZKMenu>());
    return items;
}
