// What the application does when others tell of something.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Application/SXSoundProblems.h"
#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Help/SXOnlineHelp.h"
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Application/ToolWindows/SXGlobalEffectsController.h"
#include "Common/Application/Transport/SXTransportBarController.h"
#include "Common/Application/Windows/SXWindowInFront.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/Sound/ZKSoundFileOutput.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKAudio/UserInterface/Mixer/ZKSystemLoadPanel.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

namespace {

ZKAudioTimeManager* getTimeManager() { return ZKAudioTimeManager::getDefaultTimeManager(); }

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "Application"); }

void updatePlayOffsets(SXSonopticApplication& application) {
    if (SXArrangement* arrangement = application.getCurrentArrangement())
        SXGlobalEffectsController::getSharedController()->updateFromArrangement(arrangement);
}

// The time scale notifications lead here, the temporary one included, so only the tempo field is
// refreshed and not the whole panel.
void updateTempoOffset(SXSonopticApplication& application) {
    if (SXArrangement* arrangement = application.getCurrentArrangement())
        SXGlobalEffectsController::getSharedController()->updateTempoField(arrangement);
}

// On a machine without loudspeakers.
void tellOfSilence(SXSonopticApplication& application, ZKNotification* notification) {
    // The sender is the path of the file that could not be written, and the reason comes in the
    // user info. They fill the two places in the text in this order.
    auto* file = ZKCast<ZKFilePath>(notification->getSender());
    auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
    application.runUnexpectedAlertPanel(
        textOf("Audio Device"),
        ZKString::createWithFormatString(
            textOf("This machine has no loudspeakers, and what you play cannot be written to \"%@\", either. "
                   "Songs play in silence.\n\n%@"),
            file->getLastPathComponent(), userInfo->getObjectForKey<ZKString>("reason"_zk)));
}

// The application posts this to itself. The name is kept in one function so that the posting and
// the table cannot come to differ.
ZKString* getPlayingIsOverName() { return "SXPlayingIsOverNotification"_zk; }

/// A machine or a host that leads goes on with the same song, however long it has stopped.
bool isTransportOfUser() {
    // All three must hold: the time manager stands alone, and there is neither a MIDI clock
    // receiver nor an MTC receiver. If one fails, goToSongInFront leaves the current song alone.
    const ZKAudioTimeManager* timeManager = getTimeManager();
    return timeManager->getClientMode() == ZKAudioTimeManager::StandAlone && !timeManager->getMidiClockReceiver() &&
           !timeManager->getMTCReceiver();
}

// Who goes elsewhere in the song stops it for a moment, too.
void postPlayingIsOver(SXSonopticApplication* application) {
    // Posting when idle leaves time for a jump to start the song again. goToSongInFront then finds
    // it playing and does nothing; only a stop that lasts lets it change songs.
    ZKNotificationCenter::getDefaultCenter()->postNotification(getPlayingIsOverName(), application, nullptr,
                                                               ZKPostWhenIdle);
}

// Whoever has passed to another song while one played, and goes on from a device, means the one in front.
void goToSongInFront(SXSonopticApplication& application) {
    // These are asked when the notification arrives, not when it was posted, as playing may have
    // begun again or a dialog may have opened in between.
    if (!isTransportOfUser() || getTimeManager()->isPlaying() || application.isRunningModally())
        return;
    if (ZKWindow* window = SXFindWindowInFront())
        application.userDidGoTo(window);
}

} // namespace

// The table is built at the first call and kept. addObservers() registers from it and
// handleNotification() looks up the answer in it, so one row is enough for both. A row may name a
// method, a function or a lambda that takes the application.
const ZKNotificationTable<SXSonopticApplication>& SXSonopticApplication::getNotifications() {
    using Self = SXSonopticApplication;
    static const ZKNotificationTable<Self> notifications = {
        {"ZKApplicationFinishedLaunchingNotification"_zk, &Self::restoreWindows},
        {"ZKAudioTimeManagerDidStopPlayingNotification"_zk,
         [](Self& self) {
             // A stop during an export is not the end of playing for the user, so finishPlaying()
             // is left out. The notification that playing is over goes out in either case.
             if (!self.isExporting())
                 self.finishPlaying();
             postPlayingIsOver(&self);
         }},
        {getPlayingIsOverName(), goToSongInFront},
        {"CurrentMelodySelectionDidChangeNotification"_zk, updatePlayOffsets},
        {"ZKApplicationWillTerminateNotification"_zk,
         [](Self& self) {
             // What was open is stored before the ReWire devices are closed, because that step may
             // keep asking the user for as long as a device stays open.
             self.giveUpScripts();
             self.rememberWindows();
             self.closeReWireDevices();
         }},
        {"SXChangesMadeByRemoteControlNotification"_zk, updatePlayOffsets},
        {"ArrangementTimeScaleDidTempChangeNotification"_zk, updateTempoOffset},
        {"ArrangementTimeScaleDidChangeNotification"_zk, updateTempoOffset},
        {"SXTimeMakerDidChangeNotification"_zk, &Self::updateMarkerMenus},
        {"ZKUndoManagerDidPerformNotification"_zk, &Self::updatePortamentoMenu},
        {"ZKMidiPortDefaultConfigurationChangedNotification"_zk, &Self::connectMidiInputPorts},
        {"ZKMidiPortConfigurationDidChangeNotification"_zk, &Self::midiPortsDidChange},
        {"ZKReWireHasBusChangesNotification"_zk, &Self::connectMidiSenders},
        {"ArrangementDidChangeNotification"_zk, &Self::connectMidiSenders}, // a track that comes back plays on
    };
    return notifications;
}

// The devices have a table of their own so that observeAudioDevices() can begin to listen to them
// at another time than addObservers() does to the rest.
const ZKNotificationTable<SXSonopticApplication>& SXSonopticApplication::getDeviceNotifications() {
    using Self = SXSonopticApplication;
    static const ZKNotificationTable<Self> notifications = {
        {"ZKAudioDeviceProcessingExceptionNotification"_zk, &Self::audioProcessingDidFail},
        {"ZKDefaultAudioDeviceDidChangeNotification"_zk, &Self::defaultAudioDeviceDidChange},
        {"ZKBridgeAudioDeviceVersionConflictNotification"_zk,
         [](Self& self) { self.runUnexpectedAlertPanel(textOf("Audio"), textOf("SonoptcBridge version conflict")); }},
        {"ZKReWire2AudioDeviceVersionConflictNotification"_zk,
         [](Self& self) {
             self.runUnexpectedAlertPanel(textOf("Audio"), textOf("SonoptcReWireDevice version conflict"));
         }},
        {"ZKBridgeAudioDeviceNeedTrackNamesNotification"_zk, &Self::updateDeviceDocument},
        {ZKSoundFileOutput::getFailureNotificationName(), tellOfSilence},
    };
    return notifications;
}

void SXSonopticApplication::addObservers() {
    _soundProblems = ZKNew<SXSoundProblems>(); // hears after us that the song has stopped: takes come into it first
    getNotifications().observe(this);
}

void SXSonopticApplication::observeAudioDevices() { getDeviceNotifications().observe(this); }

// The tables are asked in turn, and the first that answers ends the search. A name that stood in
// both would reach only the handler in getNotifications(). What neither knows goes to the
// inherited method.
void SXSonopticApplication::handleNotification(ZKNotification* notification) {
    if (!getNotifications().answer(this, notification) && !getDeviceNotifications().answer(this, notification))
        Inherited::handleNotification(notification);
}

// -- Windows come back where the user has left them open

namespace {

// The controller is given as a function and not as a pointer, so these constants can be constexpr
// and no controller is fetched before restore() or remember() asks for it.
struct RememberedWindow {
    ZKSetting<bool> isShown;
    ZKWindowController* (*getController)();
};

// The second value counts as long as nothing is stored: the transport bar begins open, while the
// two windows below begin closed.
constexpr RememberedWindow transportBar = {{"SXTransportIsVisible", true}, []() -> ZKWindowController* {
                                               return SXTransportBarController::getSharedController();
                                           }};

constexpr RememberedWindow systemLoad = {{"SXSystemLoadPanelIsVisible", false},
                                         []() -> ZKWindowController* { return ZKSystemLoadPanel::getSharedPanel(); }};

constexpr RememberedWindow playOffsets = {{"SXGlobalEffectsIsVisible", false}, []() -> ZKWindowController* {
                                              return SXGlobalEffectsController::getSharedController();
                                          }};

// The controller is fetched even for a window that is to stay closed, since fetching it may be
// what opens the window.
void restore(const RememberedWindow& window) {
    ZKWindowController* controller = window.getController();
    if (window.isShown.get())
        controller->showWindow();
    else if (controller->isWindowVisible())
        controller->closeWindow(); // one that opens with its controller
}

// A controller that has no window counts as closed.
bool isLeftOpen(ZKWindowController* controller) {
    return controller->getWindow() && controller->getWindow()->isLeftOpen();
}

void remember(const RememberedWindow& window) { window.isShown.set(isLeftOpen(window.getController())); }

} // namespace

void SXSonopticApplication::restoreWindows() {
    if (_hasTransportBar)
        restore(transportBar);
    restore(playOffsets);
    restore(systemLoad);
    // The controller of the file browser is fetched only if it is to be shown. Therefore
    // rememberWindows() has to reckon with there being none.
    if (_hasFileBrowser && SXSettings::showsTuneDepot.get())
        SXFileBrowserController::getSharedController()->showWindow();
}

void SXSonopticApplication::rememberWindows() {
    // If the help has no window, the stored value stays as it was and does not turn to false.
    if (SXOnlineHelp* help = SXOnlineHelp::getSharedOnlineHelp(); help->getWindow())
        SXSettings::showsHelp.set(help->isWindowVisible());
    // With no document open, a closed mixer says nothing about what the user wants, so an earlier
    // true is kept. With one document open and the mixer closed, the result is false.
    if (_hasMixer)
        _isMixerVisible = isLeftOpen(ZKAudioMixerController::getSharedController()) ||
                          (_isMixerVisible && getArrangementDocuments()->getCount() == 0);
    SXSettings::showsMixer.set(_isMixerVisible);
    if (_hasTransportBar)
        remember(transportBar);
    remember(playOffsets);
    remember(systemLoad);
    // This asks for an existing controller, so that none is created just to learn that it is not
    // open. No controller is stored as not shown.
    SXFileBrowserController* tuneDepot = SXFileBrowserController::getExistingController();
    SXSettings::showsTuneDepot.set(tuneDepot && isLeftOpen(tuneDepot));
    SXSoundbank::storeChangedSoundbanks();
}

// Closing is tried again after each "Retry". The loop ends when all devices are closed or the user
// chooses "Ignore", and in both cases quitting goes on.
void SXSonopticApplication::closeReWireDevices() {
    // The alert answers with the place of the button, counted from 0: "Retry" is 0 and "Ignore" is
    // 1.
    constexpr int32_t retry = 0;
    while (!ZKReWireAudioProcessor::closeAllDevices()) {
        if (runAlertPanel(textOf("ReWire Devices"),
                          textOf("Before quitting Sonoptic you should close all ReWire panel applications."),
                          textOf("Retry"), textOf("Ignore")) != retry)
            return;
    }
}

// -- Audio devices

void SXSonopticApplication::audioProcessingDidFail(ZKNotification* notification) {
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    // The song is stopped first and then the device, both before the alert opens, so that they are
    // at rest while the user decides.
    if (getTimeManager()->isPlaying())
        getTimeManager()->stop();
    if (device->isRunning())
        device->stop();
    auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
    // The user info or the exception in it may be missing. The message is then shown without a
    // reason.
    auto* exception = userInfo ? userInfo->getObjectForKey<ZKException>("exception"_zk) : nullptr;
    // "Reload device driver" is button 0 and "Save As & Quit" is button 1, so changing the order
    // of the buttons means changing this number.
    constexpr int32_t saveAndQuit = 1;
    if (runUnexpectedAlertPanel(textOf("Audio"),
                                ZKString::createWithFormatString(textOf("Processing audio caused a fatal error. %@"),
                                                                 exception ? exception->getReason() : ""_zk),
                                textOf("Reload device driver"), textOf("Save As & Quit")) == saveAndQuit) {
        if (SXArrangementDocument* document = getCurrentDocument())
            document->saveAs();
        terminate();
    }
    // Reloading means closing the device, opening it and running it again. Success is read from
    // the state of the device after each step, so the last test catches both a device that did not
    // open and one that did not run.
    if (device->isOpen())
        device->close();
    device->open();
    if (device->isOpen())
        device->run();
    if (!device->isRunning())
        runUnexpectedAlertPanel(textOf("Audio"), textOf("Cannot reload audio device driver."));
}

// The time manager and the mixer of the current arrangement each hold a device and have to be
// given the same one. Without an arrangement only the time manager is told.
void SXSonopticApplication::defaultAudioDeviceDidChange() {
    SXArrangement* arrangement = getCurrentArrangement();
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    getTimeManager()->setDevice(device);
    if (arrangement)
        arrangement->getAudioMixer()->setDevice(device);
}
