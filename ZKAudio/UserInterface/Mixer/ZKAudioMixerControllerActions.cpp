// What the mixer's window hears: commands of its menu, changes of the mixer and of the plug-ins.

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioEqualizerGraphCtrl.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"

namespace {

// Formats such as "G%i" are looked up here too, so a translation must keep their one integer.
ZKString* localized(const char* text) { return ZKLocalizedString(text, "AudioMixer"); }

// Shared by updateStripsWhenIdle, which posts it, and getNotifications, which answers it, so the
// two cannot drift apart.
ZKString* getOldStripsNotificationName() { return "ZKAudioMixerStripsAreOldNotification"_zk; }

} // namespace

// The first three items must stay at positions 0, 1 and 2, because the toggle methods find them by
// index to change their titles. An item added before them would be renamed in their place.
ZKRef<ZKMenu> ZKAudioMixerController::createConfigurationMenu() {
    // The controller itself is the responder, so each action name used below needs an entry in
    // getActions.
    const auto addItem = [this](ZKMenu* menu, const char* title, const char* actionName) {
        return menu->addItemWithResponder(localized(title), ZKString::createStaticWithConstCString(actionName), nullptr,
                                          this);
    };
    const auto createSubmenu = [&](const char* addTitle, const char* addAction, const char* deleteTitle,
                                   const char* deleteAction) {
        ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
        addItem(menu, addTitle, addAction);
        addItem(menu, deleteTitle, deleteAction);
        return menu;
    };
    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    // This applies to the outer menu alone. The two submenus keep the default, and their add and
    // delete commands have conditions in getActions.
    menu->setAutoenablesItems(false);
    addItem(menu, "Hide EQs", "ZKAudioMixerToggleEQs");
    addItem(menu, "Hide Inserts", "ZKAudioMixerToggleInserts");
    addItem(menu, "Hide Aux Sends", "ZKAudioMixerToggleAuxs");
    menu->addSeparatorItem();
    // The item has no action of its own, as it merely opens the submenu.
    menu->addItemWithTitle(localized("Group Tracks"), nullptr)
        ->setSubmenu(createSubmenu("Add Group Track", "ZKAudioMixerAddGroupTrackAction", "Delete Last Group Track",
                                   "ZKAudioMixerDeleteGroupTrackAction"));
    menu->addItemWithTitle(localized("Instrument Tracks"), nullptr)
        ->setSubmenu(createSubmenu("Add Instrument Track", "ZKAudioMixerAddInstrumentTrack",
                                   "Delete Last Instrument Track", "ZKAudioMixerDeleteInstrumentTrack"));
    menu->addSeparatorItem();
    addItem(menu, "Show EQ Graph", "ZKAudioMixerShowEQGraphAction");
    return menu;
}

// -- Actions

const ZKActionTable<ZKAudioMixerController>& ZKAudioMixerController::getActions() {
    using Self = ZKAudioMixerController;
    // Decides whether the last group track can be deleted. Having no mixer counts as having no
    // tracks.
    constexpr auto hasGroupTracks = [](Self& self) { return self._mixer && self._mixer->getNumberOfGroupTracks() > 0; };
    constexpr auto hasInstrumentTracks = [](Self& self) {
        return self._mixer && self._mixer->getNumberOfInstrumentTracks() > 0;
    };
    // Built on the first call and then shared. performAction finds the method here, and
    // validateAction the condition in the third column. The add commands are enabled even without
    // a mixer, and their methods then return without doing anything. Both kinds of plug-in choice
    // go to one method, since the slot sorts out what was chosen.
    static const ZKActionTable<Self> actions = {
        {"ZKAudioMixerToggleEQs", &Self::toggleEqualizers},
        {"ZKAudioMixerToggleInserts", &Self::toggleInserts},
        {"ZKAudioMixerToggleAuxs", &Self::toggleAuxs},
        {"ZKAudioMixerAddGroupTrackAction", &Self::addGroupTrack, ZKAlways},
        {"ZKAudioMixerDeleteGroupTrackAction", &Self::deleteGroupTrack, hasGroupTracks},
        {"ZKAudioMixerAddInstrumentTrack", &Self::addInstrumentTrack, ZKAlways},
        {"ZKAudioMixerDeleteInstrumentTrack", &Self::deleteInstrumentTrack, hasInstrumentTracks},
        {"ZKAudioMixerShowEQGraphAction", &Self::showEqualizerGraph},
        {"ZKAudioMixerChoosePlugIn", &Self::forwardPlugInChoice},
        {"ZKAudioMixerChooseInstrumentPlugIn", &Self::forwardPlugInChoice},
    };
    return actions;
}

void ZKAudioMixerController::performAction(ZKAction* action) {
    // Actions that the table doesn't know go on to the base class.
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}

bool ZKAudioMixerController::validateAction(ZKString* actionName) {
    // Three results are possible: enabled, disabled, or not decided by the table. The test below
    // asks whether there is an answer, not whether it is true, so a disabled command isn't handed
    // to the base class.
    const std::optional<bool> isEnabled = getActions().isEnabled(this, actionName);
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}

// The menus belong to all strips. The button that shows one knows which slot it is for.
void ZKAudioMixerController::forwardPlugInChoice(ZKAction* action) {
    static bool isForwarding = false; // what the slot doesn't take comes back here
    const ZKPullDownButton* button = ZKPullDownButton::getCurrentPullDownButton();
    // Holding a reference keeps the slot alive while it performs the action, even if the strips
    // change meanwhile.
    const ZKRef<ZKResponder> slot = button ? const_cast<ZKPullDownButton*>(button)->getResponder() : nullptr;
    // A choice that returns from the slot ends here. Without this test the slot and the controller
    // would pass it to each other endlessly.
    if (isForwarding || !slot)
        return;
    isForwarding = true;
    // Resets the flag however the method is left, also by an exception. Otherwise later choices
    // would be ignored.
    const ZKScopeExit end([] { isForwarding = false; });
    slot->performAction(action);
}

// The flag is passed by reference and flipped before the title is chosen, so the title names what
// the next click will do. Hiding the equalizers turns true into false and "Hide EQs" into "Show
// EQs". The flag changes even when there is no button to rename.
void ZKAudioMixerController::toggleRows(bool& areShown, int32_t itemIndex, const char* titleWhenShown,
                                        const char* titleWhenHidden) {
    areShown = !areShown;
    if (_configurePullDown)
        _configurePullDown->getMenu()->getItemAtIndex(itemIndex)->setTitle(
            localized(areShown ? titleWhenShown : titleWhenHidden));
    // The strips ask for the flags through showsEqualizers, showsInserts and showsAuxs. Their
    // height may change with the rows, so the window is fitted again as well.
    updateStrips();
}

void ZKAudioMixerController::toggleEqualizers() { toggleRows(_showsEqualizers, 0, "Hide EQs", "Show EQs"); }
void ZKAudioMixerController::toggleInserts() { toggleRows(_showsInserts, 1, "Hide Inserts", "Show Inserts"); }
void ZKAudioMixerController::toggleAuxs() { toggleRows(_showsAuxs, 2, "Hide Auxs", "Show Auxs"); }

void ZKAudioMixerController::showEqualizerGraph() { ZKAudioEqualizerGraphCtrl::getSharedController()->showWindow(); }

// -- Tracks that the user adds

void ZKAudioMixerController::addTrack(int32_t type, const char* titleFormat, int32_t number) {
    // Type, format and title are set before the track enters the mixer, so whoever hears of the
    // new track finds it complete. The callers have made sure that there is a mixer.
    const ZKRef<ZKAudioMixerTrack> track = ZKNew<ZKAudioMixerTrack>();
    track->setType(type);
    track->setChannelFormat(ZKAudioStereo);
    track->setTitle(ZKString::createWithFormatString(localized(titleFormat), number));
    _mixer->_addTrack(track);
    // The strips are updated at once, without waiting for a notification, because scrollToTrack
    // finds nothing until a controller holds the new track.
    updateStrips();
    scrollToTrack(track);
}

bool ZKAudioMixerController::removeLastTrack(ZKList* tracks) {
    // The reference keeps the track alive once the mixer has let go of it. Without a last track
    // the result is false, and the callers then set no name for undo.
    const ZKRef<ZKAudioMixerTrack> track = tracks->getLastObject<ZKAudioMixerTrack>();
    if (track)
        _mixer->_removeTrack(track);
    return track;
}

void ZKAudioMixerController::addGroupTrack() {
    if (!_mixer)
        return;
    // Counting starts after the number of existing tracks. With G1 and G3 there are two, so G3 is
    // tried, found taken, and the new one becomes G4. The gap at G2 isn't filled.
    int32_t number = _mixer->getNumberOfGroupTracks() + 1;
    while (_mixer->getGroupTrackWithTitle(ZKString::createWithFormatString(localized("G%i"), number)))
        ++number; // the user has called another one so
    addTrack(ZKAudioMixerGroupTrack, "G%i", number);
    // Set after addTrack, since setUndoActionName needs the change to be there already.
    setUndoActionName(localized("Add Group Track"));
}

void ZKAudioMixerController::deleteGroupTrack() {
    if (_mixer && removeLastTrack(_mixer->getGroupTracks()))
        setUndoActionName(localized("Delete Last Group Track"));
}

void ZKAudioMixerController::addInstrumentTrack() {
    if (!_mixer)
        return;
    // With two instrument tracks present, the new one is called "Inst 3".
    addTrack(ZKAudioMixerInstrumentTrack, "Inst %d", _mixer->getNumberOfInstrumentTracks() + 1);
    setUndoActionName(localized("Add Instrument Track"));
    // Posted after the track has been added, so that listeners who ask the mixer will find it.
    postInstrumentsDidChange();
}

void ZKAudioMixerController::deleteInstrumentTrack() {
    if (_mixer && removeLastTrack(_mixer->getInstrumentTracks()))
        setUndoActionName(localized("Delete Last Instrument Track"));
    postInstrumentsDidChange();
}

void ZKAudioMixerController::postInstrumentsDidChange() {
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKAudioMixerInstrumentTracksDidChangedNotification"_zk,
                                                               this);
}

// -- Notifications

const ZKNotificationTable<ZKAudioMixerController>& ZKAudioMixerController::getNotifications() {
    // initObject observes the names listed here, and handleNotification uses the same table to
    // find the method, so a new entry needs no other change than its method. The change
    // notification of the mixer is left out because setMixer starts and stops observing it for one
    // mixer at a time.
    static const ZKNotificationTable<ZKAudioMixerController> notifications = {
        {"ZKAudioPlugInEnabledNotification"_zk, &ZKAudioMixerController::plugInsDidChange},
        {"ZKAudioPlugInFailureDidChangeNotification"_zk, &ZKAudioMixerController::updateStrips},
        {getOldStripsNotificationName(), &ZKAudioMixerController::updateStrips},
        {ZKPreferences::getDidChangeNotificationName(), &ZKAudioMixerController::preferenceDidChange},
    };
    return notifications;
}

void ZKAudioMixerController::handleNotification(ZKNotification* notification) {
    // Sent by the mixer that setMixer observes. Its user info says what kind of change it was, and
    // the assertion demands that there is one.
    if (notification->getName()->isEqual(ZKModelObject::getDidChangeNotificationName())) {
        auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
        ZKAssertNamed(userInfo, "noti->getUserInfo()");
        mixerDidChange(userInfo->getObjectForKey<ZKModelObjectChangeKind>(ZKModelObject::getChangeKindKey()));
    } else {
        getNotifications().answer(this, notification);
    }
    // The base class hears of each notification, including those answered here.
    Inherited::handleNotification(notification);
}

void ZKAudioMixerController::preferenceDidChange(ZKNotification* notification) {
    // Other settings don't affect the menus, and rebuilding them for each would be wasteful.
    if (ZKIsChangeOfSetting(notification, "ZKAudioKnownPlugIns2"))
        plugInsDidChange();
}

void ZKAudioMixerController::mixerDidChange(ZKModelObjectChangeKind* kind) {
    // Kinds are compared by address, so each kind has to be one shared object. A new device
    // affects both input and output menus, a new channel count just those of its own direction.
    const bool isDevice = kind == ZKAudioMixer::getAudioDeviceChangeKind();
    if (isDevice || kind == ZKAudioMixer::getInputChannelCountChangeKind())
        updateInputMenu();
    // Output titles are also fetched again when tracks come, go or are renamed, so the menus don't
    // keep old names.
    if (isDevice || kind == ZKAudioMixer::getOutputChannelCountChangeKind() ||
        kind == ZKAudioMixer::getTracksChangeKind() || kind == ZKAudioMixerTrack::getTitleChangeKind())
        updateOutputMenus();
    // Done for each kind of change, as a processor can drop out of use in more ways than by
    // removing its track.
    closePanelsOfRemovedProcessors();
    updateStripsWhenIdle();
}

// One step of the user may change hundreds of tracks, one after the other. Whoever shows the window has them updated.
void ZKAudioMixerController::updateStripsWhenIdle() {
    // The timer exists from showMixer until windowDidClose. Changes made while it is absent are
    // caught up when showMixer updates the strips.
    if (_meterTimer)
        ZKNotificationCenter::getDefaultCenter()->postNotification(getOldStripsNotificationName(), this);
}

void ZKAudioMixerController::plugInsDidChange() {
    // Nothing is lost by returning, because openWindow builds these menus when the window is
    // loaded.
    if (!getWindow())
        return;
    // The menus are replaced before the strips are updated, so strips that ask for one get the new
    // object.
    updateEffectMenus();
    updateInstrumentMenus();
    updateStrips();
}
