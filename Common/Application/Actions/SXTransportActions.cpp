// Playing and recording, other machines, and where the tempo map comes from.

#include "Common/Application/Actions/SXApplicationActions.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Midi/SXMidiFileTimeMapReader.h"
#include "Common/Model/Preferences/SXPreferences.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"

namespace {

using App = SXSonopticApplication;

// The manager is fetched anew for each question, so nothing in this file holds on to an earlier
// one or to its state.
ZKAudioTimeManager* getTimeManager() { return ZKAudioTimeManager::getDefaultTimeManager(); }

// The English text is the key of the lookup, so changing the wording of an alert also means
// changing its translations.
ZKString* textOf(const char* text) { return ZKLocalizedString(text, "Application"); }

// Besides guarding the handlers, this is the test for taking the tempo from a MIDI file, both
// directly and as the argument of withStretch.
bool hasArrangement(App& app) { return app.getCurrentArrangement(); }

// -- Playing

/// Where nobody else has the transport.
template <auto command>
void commandWhenIdle(App& app) {
    // Idle does not mean silent: togglePlaying comes through here to stop while the manager is
    // playing. The command is dropped without a message if either condition fails.
    if (hasArrangement(app) && getTimeManager()->isIdle())
        (app.*command)();
}

// The same conditions hold as in commandWhenIdle, but the action has to be passed on, which a
// command without parameters can't do.
void startPlaying(App& app, ZKAction* action) {
    if (hasArrangement(app) && getTimeManager()->isIdle())
        app.startPlayingFor(action);
}

// Three cases are told apart: what plays is stopped, whoever leads; otherwise a ReWire client
// starts in synchronous mode, and anyone else starts as the start action does. Each way checks for
// an arrangement and an idle manager before acting.
void togglePlaying(App& app, ZKAction* action) {
    // If the event being handled has already ended playing, toggling now would start it again with
    // the same key or click.
    if (app.hasCurrentEventEndedPlaying())
        return;
    const bool isLedByHost = getTimeManager()->getClientMode() == ZKAudioTimeManager::ReWireClient;
    if (getTimeManager()->isPlaying())
        commandWhenIdle<&App::stopPlaying>(app);
    else if (!isLedByHost)
        startPlaying(app, action);
    else if (hasArrangement(app) && getTimeManager()->isIdle())
        app.startPlayingWithMode(ZKAudioTimeManager::Synchronous);
}

void toggleRecording(App& app) {
    // As with playing, an event that has just ended playback must not go on to switch recording.
    if (!app.hasCurrentEventEndedPlaying())
        app.toggleRecording();
}

/// A key is held down; a menu or a button only says that something is to change.
template <auto wind, auto isWinding>
void windTransport(App& app, ZKAction* action) {
    // With "keyPressed" the action says outright whether to wind, so letting go of the key stops
    // it. Without it the current state is turned round: a button pressed while the transport winds
    // back passes false and ends the winding.
    auto* isPressed = action->getUserInfo()->getObjectForKey<ZKNumber>("keyPressed"_zk);
    (app.*wind)(isPressed ? isPressed->getBoolValue() : !(getTimeManager()->*isWinding)());
}

// The table uses this to offer the locator actions, and goToLocator asks again before it moves
// anything.
bool canLocate(App& app) {
    return hasArrangement(app) && getTimeManager()->applicationCanControlTransport() && !app.isRecordingSound();
}

/// Who is at the locator already goes on to the end of the notes.
template <auto getLocator, auto getEndOfNotes>
void goToLocator(App& app) {
    if (!canLocate(app))
        return;
    // For the left locator the other target is the start of the first note, for the right one the
    // end of the last. With the left locator at 8 and the first note at 2, a position of 5 goes to
    // 8, the next call goes to 2, and further calls stay there.
    const double locator = (app.*getLocator)();
    const double endOfNotes = (app.getCurrentArrangement()->*getEndOfNotes)();
    const double position = app.getCurrentArrangement()->getArrCurrentPos();
    // The comparison is exact, so a position that is only close to the locator goes to the locator
    // first.
    const double target = position == locator || position == endOfNotes ? endOfNotes : locator;
    // While nothing plays, moving the position is all there is to do.
    if (!getTimeManager()->isPlaying())
        return app.setCurrentPosition(target);
    // Playback that the manager does not report as idle is left alone, and the position stays
    // where it is.
    if (!getTimeManager()->isIdle())
        return;
    // The order matters: playback stops, the position moves while nothing runs, and only then is
    // the sync mode brought up to date for the new place.
    getTimeManager()->stop();
    app.setCurrentPositionAndScroll(target, true);
    getTimeManager()->updateSyncMode();
}

// 1 moves the range forward and -1 backward; the arrangement itself decides how far one step goes.
template <int32_t direction>
void movePlayRange(App& app) {
    if (hasArrangement(app))
        app.getCurrentArrangement()->shiftPlayRange(direction);
}

} // namespace

// Only the two locator entries have a test of their own. The others carry ZKAlways, so starting
// and stopping check the transport in their handlers and quietly do nothing when it isn't free.
const SXApplicationActions& SXGetPlayActions() {
    static const SXApplicationActions actions = {
        {"SXStartPlayingAction", startPlaying, ZKAlways},
        {"SXStopPlayingAction", commandWhenIdle<&App::stopPlaying>, ZKAlways},
        {"SXTogglePlayingAction", togglePlaying, ZKAlways},
        {"SXPausePlayingAction", [](App&) {}, ZKAlways},
        {"SXPlaySingleNoteStepAction", &App::playSingleNoteStep, ZKAlways},
        {"SXToggleRecordingAction", toggleRecording, ZKAlways},
        {"SXToggleSixTracksRecordingStateAction", &App::toggleSixTracksRecording, ZKAlways},
        {"SXTogglePunchInAction", [](App& app) { app.setPunchIn(!app.isPunchIn()); }, ZKAlways},
        {"SXTogglePunchOutAction", [](App& app) { app.setPunchOut(!app.isPunchOut()); }, ZKAlways},
        {"SXActivateClickAction", [](App& app) { app.setClickActive(!app.isClickActive()); }, ZKAlways},
        {"SXTakeLoopModeAction", [](App& app) { app.setLoopMode(!app.getLoopMode()); }, ZKAlways},
        {"SXPerformFastRewindAction", windTransport<&App::setFastRewind, &ZKAudioTimeManager::isWindingBackward>,
         ZKAlways},
        {"SXPerformFastForewindAction", windTransport<&App::setFastForward, &ZKAudioTimeManager::isWindingForward>,
         ZKAlways},
        {"SXGoToLeftLocatorAction", goToLocator<&App::getPlayRangeStart, &SXArrangement::getFirstNoteStartTime>,
         canLocate},
        {"SXGoToRightLocatorAction", goToLocator<&App::getPlayRangeEnd, &SXArrangement::getLastNoteEndTime>, canLocate},
        {"SXMoveLocatorRangeForwardAction", movePlayRange<1>, ZKAlways},
        {"SXMoveLocatorRangeBackwardAction", movePlayRange<-1>, ZKAlways},
        {"SXGotoNextBarAction", &App::goToNextBar, ZKAlways},
        {"SXGotoPreviousBarAction", &App::goToPreviousBar, ZKAlways},
        {"SXScrubByValueDifferenceAction",
         [](App& app, ZKAction* action) {
             // Adding a half before cutting off the fraction rounds positive values to the nearest
             // whole number: 2.3 gives 2 and 2.6 gives 3. An action without a value scrubs by 0.
             auto* value = action->getUserInfo()->getObjectForKey<ZKNumber>("value"_zk);
             app.scrubWithControlValue(value ? ZKTruncate(value->getDoubleValue() + 0.5) : 0);
         },
         ZKAlways},
        {"SXToggleScrubStateAction", &App::toggleScrubPlayback, ZKAlways},
    };
    return actions;
}

// -- Other machines

namespace {

// One list of ports, for clock or for time code, is enough to skip the question. The answer 0
// stands for the first button and opens the settings. Nothing is returned, so the caller goes on
// the same way whatever the user chose.
void askForMidiPorts(App& app, const char* title, const char* message, ZKList* clockPorts, ZKList* timeCodePorts) {
    if (!clockPorts && !timeCodePorts &&
        app.runAlertPanel(textOf(title), textOf(message), textOf("Open Port Settings"), textOf("Cancel")) == 0)
        app.showPreferences("MIDI Ports");
}

} // namespace

const SXApplicationActions& SXGetSynchronisationActions() {
    static const SXApplicationActions actions = {
        {"SXToggleSyncHostTransportAction",
         [](App&, ZKAction* action) {
             ZKMenuItem* item = action->getMenuItem();
             // A menu item's mark decides if there is one; otherwise the manager's own state is
             // turned round. Setting the mark afterwards keeps the item in step with the manager.
             const bool follows = item ? !item->isChecked() : !getTimeManager()->syncsHostTransport();
             getTimeManager()->setSyncsHostTransport(follows);
             if (item)
                 item->setChecked(follows);
         }},
        {"SXToggleSyncMasterAction",
         [](App& app) {
             // Ports matter only when sync is being switched on. The keys name the receiving side:
             // as master the program sends to the ports listed for slaves.
             if (!app.isSyncMaster())
                 askForMidiPorts(app, "Send MIDI Sync", "Please Select a MIDI Port for Sync Output",
                                 SXPreferences::getMidiOutputPortsForKey("SXMidiClockSlave"_zk),
                                 SXPreferences::getMidiOutputPortsForKey("SXMTCSlave"_zk));
             // The switch happens even if the user cancelled the question about ports.
             app.setSyncMaster(!app.isSyncMaster());
         },
         ZKAlways},
        {"SXToggleSyncSlaveAction",
         [](App& app) {
             // Here the roles are reversed: as slave the program listens on input ports, listed
             // under the keys for masters.
             if (!app.isSyncSlave())
                 askForMidiPorts(app, "Receive MIDI Sync", "Please Select a MIDI Port for Sync Input",
                                 SXPreferences::getMidiInputPortsForKey("SXMidiClockMaster"_zk),
                                 SXPreferences::getMidiInputPortsForKey("SXMTCMaster"_zk));
             app.setSyncSlave(!app.isSyncSlave());
         },
         ZKAlways},
    };
    return actions;
}

// -- The tempo map from outside

namespace {

using Items = SXMainMenuItems;

// Without a clock receiver there is nothing to record from. The entries with and without
// stretching both rest on this test.
bool canRecordClock(App& app) {
    return getTimeManager()->getMidiClockReceiver() &&
           !app.isOtherTempoRecordingItemChecked(app.getMainMenuItems().tempoFromClockWithStretch);
}

// A program running on its own has no host whose tempo it could take.
bool canRecordHost(App& app) {
    return getTimeManager()->getClientMode() != ZKAudioTimeManager::StandAlone &&
           !app.isOtherTempoRecordingItemChecked(app.getMainMenuItems().tempoFromHostWithStretch);
}

// Tapping needs a view, and not one in which the definition is being corrected.
bool canRecordTaps(App& app) {
    SXZoroView* view = app.getCurrentZoroView();
    return view && !view->isCorrectingDefinition() &&
           !app.isOtherTempoRecordingItemChecked(app.getMainMenuItems().tempoFromTapping);
}

// Wrapping one test in another at compile time gives a plain function for the table again. The
// inner test is asked first, so the stretching entry is never available where the plain one isn't.
template <bool (*test)(App& app)>
bool withStretch(App& app) {
    return test(app) && app.canStretchNotes() && !app.awaitsTake(); // that can't be stretched yet
}

// The table names a member of the menu items and not an item. Which item that is gets settled on
// each call, so the table never holds one itself.
template <ZKRef<ZKMenuItem> Items::*item, bool stretches>
void toggleTempoRecording(App& app) {
    app.toggleTempoRecording(app.getMainMenuItems().*item, stretches);
}

/// Null, after telling the user, for a file that can't be read.
ZKRef<SXMidiFileTimeMapReader> readTimeMap(App& app, ZKFilePath* path) {
    // The reference releases the reader if reading fails and the function leaves through the
    // handler.
    ZKRef<SXMidiFileTimeMapReader> reader = ZKNew<SXMidiFileTimeMapReader>();
    try {
        reader->readFile(path);
        return reader;
    } catch (ZKException* exception) {
        // An exception may come without a reason; the empty string then fills the place in the
        // message.
        ZKString* reason = exception->getReason();
        app.runAlertPanel(nullptr, ZKString::createWithFormatString(textOf("Cannot read midi file. %@"),
                                                                    reason ? reason : ZKString::getEmptyString()));
        return nullptr;
    }
}

/// False where the song keeps its tempo.
bool takeTempoFromChosenFile(App& app, bool stretches) {
    // The song is held while the panel is open. That keeps the later comparison sound, since a new
    // arrangement can't take the address of one that is still alive.
    const ZKRef<SXArrangement> arrangement = app.getCurrentArrangement();
    ZKList* types = ZKList::createWithObjects(ZKMidiFileReader::getFileType());
    const ZKList* paths = arrangement ? app.runOpenPanel(nullptr, types, false, false) : nullptr;
    // No arrangement, no choice and more than one file all end here, before anything is read.
    if (!paths || paths->getCount() != 1)
        return false;
    const ZKRef<SXMidiFileTimeMapReader> reader = readTimeMap(app, paths->getFirstObject<ZKFilePath>());
    // The table's test was made before the panel opened, and a take may have become pending since.
    // It matters only for stretching.
    const bool isLocked = stretches && app.awaitsTake(); // since the user was asked
    // The user may have changed songs as well, and the tempo must not land in another one. An
    // unreadable file has already been reported by readTimeMap.
    if (!reader || arrangement != app.getCurrentArrangement() || isLocked)
        return false;
    // An empty map is caught before the song is touched, and the user is told why nothing changed.
    if (reader->getTimeMap()->getCount() == 0) {
        app.runAlertPanel(nullptr, textOf("The song keeps its tempo: this midi file has no tempo in its first track."));
        return false;
    }
    return app.takeTempoFromBeats(reader->getTimeMap(), SXTimingFromMidiFile, stretches);
}

template <bool stretches>
void takeTempoFromMidiFile(App& app) {
    // Every way of keeping the tempo ends a running script, a cancelled panel as much as a file
    // that can't be read, so later steps don't count on a new tempo.
    if (!takeTempoFromChosenFile(app, stretches))
        ZKActionQueue::endScriptOfAction(textOf("The song has kept its tempo."));
}

template <int32_t noteValue>
void tapBeat(App& app, ZKAction* action) {
    // The length of the beat is a fraction of the whole note: 4 gives a quarter of its quanta, 8
    // half of that. The time is taken from the action, so the tempo depends on when the tap was
    // made and not on when it is handled.
    app.handleTempoTapping(SXQuantaPerWholeNote / noteValue, app.getActionSystemTime(action), 1);
}

} // namespace

// Each source that can stretch has two entries with the same basic test, the stretching one
// wrapped in withStretch. Recording from clock, host or taps is switched on and off, whereas a
// MIDI file is read once.
const SXApplicationActions& SXGetTempoRecordingActions() {
    static const SXApplicationActions actions = {
        {"SXTakeTimeFromMidiClockAction", toggleTempoRecording<&Items::tempoFromClock, false>, canRecordClock},
        {"SXTakeTimeFromMidiClockAndStretchAction", toggleTempoRecording<&Items::tempoFromClockWithStretch, true>,
         withStretch<canRecordClock>},
        {"SXTakeTimeFromHostApplicationAction", toggleTempoRecording<&Items::tempoFromHost, false>, canRecordHost},
        {"SXTakeTimeFromHostApplicationAndStretchAction", toggleTempoRecording<&Items::tempoFromHostWithStretch, true>,
         withStretch<canRecordHost>},
        {"SXTakeTimeFromTempoTappingAction", &App::toggleTempoTapping, canRecordTaps},
        {"SXTakeTimeFromMidiFileAction", takeTempoFromMidiFile<false>, hasArrangement},
        {"SXTakeTimeFromMidiFileAndStretchAction", takeTempoFromMidiFile<true>, withStretch<hasArrangement>},
        {"SXTempoTappingHalfBeatAction", tapBeat<2>, ZKAlways},
        {"SXTempoTappingQuarterBeatAction", tapBeat<4>, ZKAlways},
        {"SXTempoTappingEighthBeatAction", tapBeat<8>, ZKAlways},
        {"SXTempoTappingSixteenthBeatAction", tapBeat<16>, ZKAlways},
        {"SXTempoTappingNextNoteAction", [](App&) {}, ZKAlways},
    };
    return actions;
}
