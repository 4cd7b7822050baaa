// How notes and times are shown, and what MIDI keyboards do.

#include "Common/Application/Actions/SXApplicationAction.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"

namespace {

using App = SXSonopticApplication;
using Action = SXApplicationAction;

/// The menu item changes to the other side and the setting with it. Nothing without a menu.
template <class Apply>
void toggleSetting(ZKMenuItem* item, const ZKSetting<bool>& setting, Apply apply) {
    if (!item)
        return;
    const bool isOn = !item->isChecked();
    item->setChecked(isOn);
    setting.set(isOn);
    apply(isOn);
}

void toggleAutoscrolling(App& app, ZKAction&) {
    toggleSetting(app.getMainMenuItems().autoscrolling, SXSettings::followsPlayPosition, [&](bool follows) {
        SXZoroView::setFollowsPlayPosition(follows, SXZoroView::getFollowMode());
        if (!follows || !app.getCurrentZoroView())
            return;
        app.getCurrentZoroView()->suspendFollowing(false);
        app.updateAutoscrollingMenuItem();
    });
}

void toggleNoteGroupSelection(App& app, ZKAction&) {
    toggleSetting(app.getMainMenuItems().compoundNotes, SXSettings::selectsNoteGroups, [&](bool wantsGroups) {
        SXZoroView::setWantsNoteGroupSelection(wantsGroups);
        ZKNotificationCenter::getDefaultCenter()->postNotification("SXWantsNoteGroupSelectionChangedNotification"_zk,
                                                                   &app, nullptr, ZKPostNow);
    });
}

void toggleToneScaleChangesWillChangeAllNotes(App& app, ZKAction&) {
    SXArrangement* arrangement = app.getCurrentArrangement();
    if (!arrangement)
        return;
    arrangement->setToneScaleChangesWillChangeAllNotes(!arrangement->toneScaleChangesWillChangeAllNotes());
}

void toggleMelodyNotesHaveTonalMeaning(App& app, ZKAction&) {
    SXMelody* melody = app.getCurrentMelody();
    if (!melody)
        return;
    melody->_setNotesHaveTonalMeaning(!melody->notesHaveTonalMeaning());
    app.getCurrentZoroView()->invalidateAllRepresentations();
    app.getCurrentZoroView()->refreshToolState();
}

} // namespace

SXApplicationActions SXGetSettingActions() {
    static constexpr Action actions[] = {
        {"SXToggleAutoscrollingAction", toggleAutoscrolling, Action::always},
        {"SXToggleShouldSelectGroupAction", toggleNoteGroupSelection, Action::always},
        {"SXToggleAlwaysShowPitchCurveAction",
         [](App& app, ZKAction&) { app.setAlwaysShowsPitchCurve(!app.alwaysShowsPitchCurve()); }, Action::always},
        {"SXToggleAlwaysShowSeparationsAction",
         [](App& app, ZKAction&) { app.setAlwaysShowsSeparations(!app.alwaysShowsSeparations()); }, Action::always},
        {"SXEnableTempoEditingByMovingBackgroundAction",
         [](App& app, ZKAction&) {
             if (const SXZoroView* view = app.getCurrentZoroView())
                 app.setTempoEditingByMovingBackground(!view->editsTimeTrack());
         },
         [](App& app) {
             SXZoroView* view = app.getCurrentZoroView();
             return view && !view->isCorrectingDefinition();
         }},
        {"SXToggleToneScaleChangesWillChangeAllNotesAction", toggleToneScaleChangesWillChangeAllNotes,
         [](App& app) { return app.getCurrentArrangement() && app.canEditNotes(); }},
        {"SXToggleTimeDisplayModeAction", Action::doNothing},
        {"SXSelectSmpteTypeAction", [](App& app, ZKAction& action) { app.setSmpteType(action.getTag()); },
         Action::always},
        {"SXSetSmpteIgnoreHoursAction", [](App& app, ZKAction&) { app.setSmpteIgnoresHours(!app.smpteIgnoresHours()); },
         Action::always},
        {"SXToggleMelodyNotesHaveTonalMeaningAction", toggleMelodyNotesHaveTonalMeaning,
         [](App& app) {
             SXMelody* melody = app.getCurrentMelody();
             return melody && melody->areAllSourceWavesDetected();
         }},
    };
    return actions;
}

// -- MIDI input

namespace {

template <int32_t mode>
void setMidiInMode(App& app, ZKAction&) {
    app.setMidiInMode(mode);
}

template <int32_t mode>
void setMidiChannelMode(App& app, ZKAction&) {
    app.setMidiChannelMode(mode);
}

/// Only notes that are played, or transpose a track, ask for their channel.
bool hasMidiChannelMode(App& app) { return app.getMidiInMode() == 1 || app.getMidiInMode() == 4; }

void takePortamentoTime(App& app, ZKAction& action) {
    constexpr float times[] = {0.001F, 0.03F, 0.1F};
    constexpr int32_t usual = 1;
    const int32_t choice = action.getTag();
    const ZKMenu* menu = app.getMainMenuItems().portamentoTimes;
    for (int32_t index = 0; menu && index < menu->getNumberOfItems(); ++index)
        menu->getItemAtIndex(index)->setChecked(index == choice);
    if (!app.getCurrentArrangement())
        return;
    const bool isChosen = menu && choice >= 0 && choice < std::ssize(times);
    app.getCurrentArrangement()->_setArrPortamentoTime(times[isChosen ? choice : usual]);
    app.nameUndoStep("Portamento Change");
}

} // namespace

SXApplicationActions SXGetMidiInputActions() {
    static constexpr Action actions[] = {
        {"SXSetMidiMode0Action", setMidiInMode<0>, Action::always},
        {"SXSetMidiMode1Action", setMidiInMode<1>, Action::always},
        {"SXSetMidiMode2Action", setMidiInMode<2>, Action::always},
        {"SXSetMidiMode3Action", setMidiInMode<3>, Action::always},
        {"SXSetMidiMode4Action", setMidiInMode<4>, Action::always},
        {"SXSetMidiChannelMode0Action", setMidiChannelMode<0>, hasMidiChannelMode},
        {"SXSetMidiChannelMode1Action", setMidiChannelMode<1>, hasMidiChannelMode},
        {"SXToggleMidiEditsPolyTracksAction", [](App& app, ZKAction&) { app.toggleMidiEditsPolyTracks(); },
         Action::always},
        {"SXTakeArrangementPortamentoAction", takePortamentoTime,
         [](App& app) { return app.getCurrentArrangement() != nullptr; }},
    };
    return actions;
}
