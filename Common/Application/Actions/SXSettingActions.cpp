// How notes and times are shown, and what MIDI keyboards do.

#include "Common/Application/Actions/SXApplicationActions.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"

namespace {

using App = SXSonopticApplication;

/// The menu item changes to the other side and the setting with it. Nothing without a menu.
template <class Apply>
void toggleSetting(ZKMenuItem* item, const ZKSetting<bool>& setting, Apply apply) {
    if (!item)
        return;
    // The new state is the opposite of the check mark, not of the stored setting. Should the two
    // ever differ, both end up on the same side: with a checked item and a stored false, one call
    // unchecks the item and stores false.
    const bool isOn = !item->isChecked();
    item->setChecked(isOn);
    setting.set(isOn);
    // This comes last, so that code run from here already finds the new mark and the new stored
    // value.
    apply(isOn);
}

// The stored setting, the value shared by the views and the state of the current view all have to
// agree, and they are brought in line in that order.
void toggleAutoscrolling(App& app) {
    toggleSetting(app.getMainMenuItems().autoscrolling, SXSettings::followsPlayPosition, [&](bool follows) {
        // The mode of following is read and handed straight back, so only the switch changes.
        SXZoroView::setFollowsPlayPosition(follows, SXZoroView::getFollowMode());
        if (!follows || !app.getCurrentZoroView())
            return;
        // A view may have suspended following for itself. Switching it on lifts that as well, and
        // only then is the menu item brought up to date.
        app.getCurrentZoroView()->suspendFollowing(false);
        app.updateAutoscrollingMenuItem();
    });
}

// The views' shared value is set before the notification goes out, so an observer that reads it on
// being told gets the new choice.
void toggleNoteGroupSelection(App& app) {
    toggleSetting(app.getMainMenuItems().compoundNotes, SXSettings::selectsNoteGroups, [&](bool wantsGroups) {
        SXZoroView::setWantsNoteGroupSelection(wantsGroups);
        ZKNotificationCenter::getDefaultCenter()->postNotification("SXWantsNoteGroupSelectionChangedNotification"_zk,
                                                                   &app, nullptr, ZKPostNow);
    });
}

// This choice belongs to the arrangement and not to the program's settings, so it is read from
// there and turned round, and toggleSetting with its menu item has no part in it.
void toggleToneScaleChangesWillChangeAllNotes(App& app) {
    SXArrangement* arrangement = app.getCurrentArrangement();
    if (!arrangement)
        return;
    arrangement->setToneScaleChangesWillChangeAllNotes(!arrangement->toneScaleChangesWillChangeAllNotes());
}

// The melody changes first, then the undo step gets its name, and the view is redrawn last so that
// it shows the new notation.
void toggleMelodyNotesHaveTonalMeaning(App& app) {
    SXMelody* melody = app.getCurrentMelody();
    if (!melody)
        return;
    melody->_setNotesHaveTonalMeaning(!melody->notesHaveTonalMeaning());
    app.nameUndoStep("Changing Notation");
    app.getCurrentZoroView()->invalidateAllRepresentations();
    app.getCurrentZoroView()->refreshToolState();
}

} // namespace

// Entries that depend on what is open bring their own test, while the display switches carry
// ZKAlways. Where a handler can meet a missing view or melody, it looks for it again itself.
const SXApplicationActions& SXGetSettingActions() {
    static const SXApplicationActions actions = {
        {"SXToggleAutoscrollingAction", toggleAutoscrolling, ZKAlways},
        {"SXToggleShouldSelectGroupAction", toggleNoteGroupSelection, ZKAlways},
        {"SXToggleAlwaysShowPitchCurveAction",
         [](App& app) { app.setAlwaysShowsPitchCurve(!app.alwaysShowsPitchCurve()); }, ZKAlways},
        {"SXToggleAlwaysShowSeparationsAction",
         [](App& app) { app.setAlwaysShowsSeparations(!app.alwaysShowsSeparations()); }, ZKAlways},
        {"SXEnableTempoEditingByMovingBackgroundAction",
         [](App& app) {
             // The view says whether the time track is being edited, and the application is told
             // the opposite. Without a view there is no state to turn round.
             if (const SXZoroView* view = app.getCurrentZoroView())
                 app.setTempoEditingByMovingBackground(!view->editsTimeTrack());
         },
         [](App& app) {
             SXZoroView* view = app.getCurrentZoroView();
             return view && !view->isCorrectingDefinition();
         }},
        {"SXToggleToneScaleChangesWillChangeAllNotesAction", toggleToneScaleChangesWillChangeAllNotes,
         [](App& app) { return app.getCurrentArrangement() && app.canEditNotes(); }},
        {"SXToggleTimeDisplayModeAction", [](App&) {}},
        {"SXSelectSmpteTypeAction", [](App& app, ZKAction* action) { app.setSmpteType(action->getTag()); }, ZKAlways},
        {"SXSetSmpteIgnoreHoursAction", [](App& app) { app.setSmpteIgnoresHours(!app.smpteIgnoresHours()); }, ZKAlways},
        {"SXToggleMelodyNotesHaveTonalMeaningAction", toggleMelodyNotesHaveTonalMeaning,
         [](App& app) {
             // Undetected source waves keep the entry unavailable. This condition stands only
             // here; the handler itself asks for no more than a melody.
             SXMelody* melody = app.getCurrentMelody();
             return melody && melody->areAllSourceWavesDetected();
         }},
    };
    return actions;
}

// -- MIDI input

namespace {

// The mode is part of the function's type, so the table can list modes 0 to 4 as five plain
// handlers that need no tag from a menu item.
template <int32_t mode>
void setMidiInMode(App& app) {
    app.setMidiInMode(mode);
}

// Only 0 and 1 are listed, and both are available only in input modes 1 and 4, as
// hasMidiChannelMode decides.
template <int32_t mode>
void setMidiChannelMode(App& app) {
    app.setMidiChannelMode(mode);
}

/// Only notes that are played, or transpose a track, ask for their channel.
bool hasMidiChannelMode(App& app) { return app.getMidiInMode() == 1 || app.getMidiInMode() == 4; }

// The action's tag is the position in the menu and also the index into the times, so the menu's
// order and this table must change together.
void takePortamentoTime(App& app, ZKAction* action) {
    constexpr float times[] = {0.001F, 0.03F, 0.1F};
    constexpr int32_t usual = 1;
    const int32_t choice = action->getTag();
    const ZKMenu* menu = app.getMainMenuItems().portamentoTimes;
    // The items act as a group: the chosen one is checked and the others are cleared. Without a
    // menu the loop doesn't run.
    for (int32_t index = 0; menu && index < menu->getNumberOfItems(); ++index)
        menu->getItemAtIndex(index)->setChecked(index == choice);
    SXArrangement* arrangement = app.getCurrentArrangement();
    // A tag counts only if there is a menu and the table has that index. Tag 2 then gives 0.1,
    // while tag 7, a negative tag or a missing menu falls back to index 1, which is 0.03.
    const bool isChosen = menu && choice >= 0 && choice < std::ssize(times);
    const float time = times[isChosen ? choice : usual];
    // Choosing the time the arrangement already has changes nothing and leaves no undo step
    // behind. The menu's marks have been set by then in either case.
    if (!arrangement || arrangement->getArrPortamentoTime() == time)
        return;
    arrangement->_setArrPortamentoTime(time);
    app.nameUndoStep("Portamento Change");
}

} // namespace

// The input modes can be chosen at any time, since they belong to the application. The portamento
// time is kept in the arrangement and so needs one.
const SXApplicationActions& SXGetMidiInputActions() {
    static const SXApplicationActions actions = {
        {"SXSetMidiMode0Action", setMidiInMode<0>, ZKAlways},
        {"SXSetMidiMode1Action", setMidiInMode<1>, ZKAlways},
        {"SXSetMidiMode2Action", setMidiInMode<2>, ZKAlways},
        {"SXSetMidiMode3Action", setMidiInMode<3>, ZKAlways},
        {"SXSetMidiMode4Action", setMidiInMode<4>, ZKAlways},
        {"SXSetMidiChannelMode0Action", setMidiChannelMode<0>, hasMidiChannelMode},
        {"SXSetMidiChannelMode1Action", setMidiChannelMode<1>, hasMidiChannelMode},
        {"SXToggleMidiEditsPolyTracksAction", [](App& app) { app.toggleMidiEditsPolyTracks(); }, ZKAlways},
        {"SXTakeArrangementPortamentoAction", takePortamentoTime,
         [](App& app) { return app.getCurrentArrangement() != nullptr; }},
    };
    return actions;
}
