// The menu bar, and what its check marks and submenus say.

#include "Common/Application/Application/SXMainMenu.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Preferences/SXPreferencePage.h"
#include "Common/Application/Reports/ZKBugReport.h"
#include "Common/Application/Reports/ZKBugReportWindowController.h"
#include "Common/Application/Windows/SXZoroViewController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/Time/SXTimeMarker.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"

#include <algorithm>
#include <array>

namespace {

/// What the user has chosen. Where he has not, the first value is stored.
template <class Value>
Value restore(const ZKSetting<Value>& setting) {
    setting.storeFirstValue();
    return setting.get();
}

// A null item is passed over, so callers can hand in a field of _menuItems without asking first
// whether the menu bar has that item.
void check(ZKMenuItem* item, bool isChecked) {
    if (item)
        item->setChecked(isChecked);
}

} // namespace

// _menuItems has to be filled first, because the later steps reach check marks and submenus
// through its pointers. The short cuts come last, when the items of the help menu are there to be
// given their keys as well.
void SXSonopticApplication::setUpMainMenu() {
    _menuItems = SXFillMainMenu(getMainMenu());
    addHelpMenu();
    updateScriptingMenu();
    updateOpenRecentMenu();
    restoreSwitches();
    updateMarkerMenus();
    // Whoever turns this off does so only until the menu bar is next set up, since it is put back
    // to true here.
    if (!SXSettings::asksForCustomDetection.get())
        SXSettings::asksForCustomDetection.set(true);
    ZKShortCutHandler* shortCuts = ZKShortCutHandler::getSharedShortCutHandler();
    shortCuts->loadMenuShortCuts(getMainMenu());
    shortCuts->updateMenuKeyEquivalents(getMainMenu());
}

// Each value goes from the settings to a check mark and to whoever acts on it: SXZoroView for the
// first two, fields of the application for the next two. Time code and MIDI mode have functions of
// their own that set their marks.
void SXSonopticApplication::restoreSwitches() {
    check(_menuItems.compoundNotes, restore(SXSettings::selectsNoteGroups));
    SXZoroView::setWantsNoteGroupSelection(_menuItems.compoundNotes->isChecked());
    check(_menuItems.autoscrolling, restore(SXSettings::followsPlayPosition));
    // The setter takes the switch and the follow mode together. Only the switch is restored here,
    // so the present mode is read and handed back unchanged.
    SXZoroView::setFollowsPlayPosition(_menuItems.autoscrolling->isChecked(), SXZoroView::getFollowMode());
    _alwaysShowsPitchCurve = restore(SXSettings::alwaysShowsPitchCurve);
    check(_menuItems.alwaysShowPitchCurve, _alwaysShowsPitchCurve);
    _alwaysShowsSeparations = restore(SXSettings::alwaysShowsSeparations);
    check(_menuItems.alwaysShowSeparations, _alwaysShowsSeparations);

    // The values themselves are not needed here, so they are stored without being read. The marks
    // follow in synchronisationDidChange, from getSmpteType() and smpteIgnoresHours().
    SXSettings::timeCodeType.storeFirstValue();
    SXSettings::ignoresHoursOfTimeCode.storeFirstValue();
    synchronisationDidChange();
    // This also ticks the mode in the MIDI menu. It writes the mode to the settings again, which
    // changes nothing, as it has just been read from there.
    setMidiInMode(restore(SXSettings::midiInMode));
}

// The marks are worked out afresh from the present state on each pass, so code that changes this
// state need not touch the menu itself.
void SXSonopticApplication::processPendingUpdates() {
    Inherited::processPendingUpdates();
    updateUnsavedDocuments();
    updateMenuItems();
}

// Whatever has changed it: a menu, a tool, or an undo.
void SXSonopticApplication::updateMenuItems() {
    // Any of these may be null when no song is in front. Each condition below is then false, so
    // the marks go out and do not keep the state of the song before.
    SXArrangement* arrangement = getCurrentArrangement();
    SXZoroView* view = getCurrentZoroView();
    const SXMelody* melody = getCurrentMelody();
    check(_menuItems.correctDetection, view && view->isCorrectingDefinition());
    check(_menuItems.variableTempoEditing, view && view->editsTimeTrack());
    check(_menuItems.scoreNotes, getCurrentController() && getCurrentController()->isShowingScoreNotes());
    check(_menuItems.pitchedNotation, melody && melody->notesHaveTonalMeaning());
    check(_menuItems.toneScaleChangesAllNotes, arrangement && arrangement->toneScaleChangesWillChangeAllNotes());
}

// -- Help: folders beside the program say what there is

namespace {

// The action name stays null for items that only carry a submenu, such as "?" and "Tutorials".
ZKMenuItem* addItem(ZKMenu* menu, const char* title, ZKString* actionName = nullptr, ZKString* key = nullptr) {
    return menu->addItemWithKeyEquivalent(ZKLocalizedString(title, "Application"), actionName, key);
}

// A null directory counts as having no such folder, and so does a plain file of that name.
bool hasFolder(ZKFilePath* directory, ZKString* name) {
    return directory && directory->getPathToFileWithName(name)->isDirectory();
}

/// What a report of a problem should answer.
ZKString* getReportQuestions() {
    // Unlike the menu titles, this text does not go through ZKLocalizedString and is the same in
    // every language. The pieces are joined with nothing between them, so each line break has to
    // be written out.
    return "ENTER DETAILS HERE..."
           "\n\n... this can help a lot in chasing and fixing the bug:"
           "\n- what did you do before the crash ?"
           "\n\t- did you run in Rewire- or SonopticBridge-mode ?"
           "\n\t- what kind of file did you use (16 bit, 24 bit, 44. 1 kHz, 96 kHz, ..., mono / stereo, short / long, "
           "etc...) ?"
           "\n\t- can you reproduce the crash or not ?"
           "\n\nThanks for your help!"_zk;
}

} // namespace

// Items appear in the order of these calls. Those that depend on a folder, on manuals or on the
// online help are left out when these are absent; the others are added regardless.
void SXSonopticApplication::addHelpMenu() {
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    addItem(getMainMenu(), "?")->setSubmenu(menu);
    addItem(menu, "Info", "ZKShowInfoPanel"_zk);
    // The submenu is filled before anything is attached, so that an empty one leaves no
    // "Documentation" item behind.
    const ZKRef<ZKMenu> manuals = ZKNew<ZKMenu>();
    fillDocumentationMenu(manuals);
    if (manuals->getNumberOfItems() > 0)
        addItem(menu, "Documentation")->setSubmenu(manuals);
    if (hasOnlineHelp())
        addItem(menu, "Show Experience Tour", "SXShowExperienceTourAction"_zk);
    if (hasFolder(getApplicationDirectory(), "Tutorials"_zk)) {
        // The folder alone decides whether this item is there. If getTutorials() gives none, its
        // submenu is empty.
        _menuItems.tutorials = addItem(menu, "Tutorials");
        const ZKRef<ZKMenu> tutorials = ZKNew<ZKMenu>();
        for (ZKFilePath* tutorial : ZKEach<ZKFilePath>(getTutorials()))
            tutorials->addItemWithTitle(tutorial->getLastPathComponent(), "SXOpenTutorialAction"_zk);
        _menuItems.tutorials->setSubmenu(tutorials);
    }
    addItem(menu, "FAQ", "SXOpenFAQWebSiteAction"_zk);
    addItem(menu, "Support", "SXOpenSupportWebSiteAction"_zk);
    addItem(menu, "Tarvinox Web Site", "SXOpenTarvinoxWebSiteAction"_zk);
    addItem(menu, "Check for Updates", "SXOpenUpdatesWebSiteAction"_zk);
    if (hasFolder(getApplicationDirectory(), "Slides"_zk)) {
        // The separator belongs to the slide show item and is added only with it, so that no line
        // stands there without reason.
        menu->addSeparatorItem();
        addItem(menu, "Show Slide Show", "SXShowSlideShowAction"_zk, "Control-Left"_zk);
    }
    menu->addItem(ZKBugReportWindowController::createReportMenuItem());
    ZKBugReport::setDefaultBugReportText(getReportQuestions());
}

// -- What changes

void SXSonopticApplication::updateInspectorMenuItems() {
    const auto isShown = [this](ZKString* inspector) {
        return getCurrentController() && getCurrentController()->isShowingViewController(inspector);
    };
    // Two items in different menus stand for the same inspector. Both have to be set from the same
    // answer, or they would contradict each other.
    check(_menuItems.midiParameters, isShown("SXInspectorMidiSend"_zk));
    check(_menuItems.midiParametersInMidiMenu, isShown("SXInspectorMidiSend"_zk));
    check(_menuItems.playAlgorithmParameters, isShown("SXInspectorPlayAlgo"_zk));
}

// The types work like radio buttons: with type 2, item 2 is ticked and items 0, 1 and 3 are
// cleared. This needs the four types to be the first items of the submenu, in the order of their
// numbers.
void SXSonopticApplication::synchronisationDidChange() {
    constexpr int32_t smpteTypeCount = 4;
    if (ZKMenu* menu = _menuItems.smpteTypes)
        for (int32_t type = 0; type < smpteTypeCount; ++type)
            menu->getItemAtIndex(type)->setChecked(type == getSmpteType());
    check(_menuItems.ignoreHours, smpteIgnoresHours());
    check(_menuItems.tempoFromTapping, isTempoTapping());
}

namespace {

// The query and the clearing below both go through this list, so a further tempo item has to be
// added here to be noticed by either. Entries may be null, and both callers test for that.
std::array<ZKMenuItem*, 5> getTempoItems(const SXMainMenuItems& items) {
    return {items.tempoFromClock, items.tempoFromClockWithStretch, items.tempoFromHost, items.tempoFromHostWithStretch,
            items.tempoFromTapping};
}

} // namespace

// The given item does not count, even if it is ticked itself. With null, any ticked item makes the
// answer true.
bool SXSonopticApplication::isOtherTempoRecordingItemChecked(ZKMenuItem* item) {
    return std::ranges::any_of(getTempoItems(_menuItems),
                               [item](ZKMenuItem* other) { return other && other != item && other->isChecked(); });
}

// This clears marks only and stops nothing. The mark for tapping is set again from
// isTempoTapping() when synchronisationDidChange() next runs.
void SXSonopticApplication::uncheckTempoRecordingItems() {
    for (ZKMenuItem* item : getTempoItems(_menuItems))
        if (item)
            item->setChecked(false);
}

// A view that the user has scrolled away from the play position follows it again after the next stop.
void SXSonopticApplication::updateAutoscrollingMenuItem() {
    // The setting itself stays as it is. If it is on and the view is suspended while playing, the
    // mark goes out; once playing has stopped, the next call brings it back.
    const SXZoroView* view = getCurrentZoroView();
    const bool hasLeftPosition = isPlaying() && view && view->isFollowingSuspended();
    check(_menuItems.autoscrolling, SXSettings::followsPlayPosition.get() && !hasLeftPosition);
}

// The three submenus are rebuilt from nothing each time. Without an arrangement an empty list
// takes the place of the markers, so the same steps empty the submenus and disable their items.
void SXSonopticApplication::updateMarkerMenus() {
    SXArrangement* arrangement = getCurrentArrangement();
    const ZKRef<ZKList> markers =
        arrangement ? arrangement->getTimeTrack()->getTimeMarkers() : ZKList::createWithObjects();
    const struct {
        ZKMenuItem* item;
        ZKString* actionName;
    } markerMenus[] = {
        {_menuItems.zoomToMarker, "SXZoomToMarkerAction"_zk},
        {_menuItems.scrollToMarker, "SXScrollToMarkerAction"_zk},
        {_menuItems.deleteMarker, "SXDeleteMarkerAction"_zk},
    };
    for (const auto& [item, actionName] : markerMenus) {
        if (!item)
            continue;
        // The item may be missing, but one that is there must have a submenu.
        ZKMenu* menu = item->getSubmenu();
        ZKAssertNamed(menu, "menu");
        menu->removeAllItems();
        for (SXTimeMarker* marker : ZKEach<SXTimeMarker>(markers)) {
            // The count is taken before the item is added, so it is the place of the marker in the
            // list: 0 for the first, 1 for the second. As a tag it tells markers of the same title
            // apart. It holds only until the list changes, and then the menus must be rebuilt.
            const int32_t index = menu->getNumberOfItems();
            menu->addItemWithTitle(marker->getTitle(), actionName)->setTag(index);
        }
        item->setEnabled(markers->getCount() > 0);
    }
}
