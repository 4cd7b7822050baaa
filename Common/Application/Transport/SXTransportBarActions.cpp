/*
 * Turns what the user does on the transport bar into calls on the song transport, the mixer and
 * the click. Every action passes through performAction(), which first attaches the bar (of music)
 * that the user sees, then offers the action to the song's controller, to the table of handlers
 * and at last to the base class. Handlers read typed times through the formatter of their field,
 * so the text is understood in the form in which it is shown. Buttons that toggle themselves are
 * set afterwards to what was really reached.
 */
#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Application/Transport/SXTransportBarViewController.h"
#include "Common/Application/Windows/SXZoroViewController.h"
#include "Common/Model/CommonModel.h"
#include "Common/UserInterface/Formatters/SXSongTimeFormatter.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

#include <algorithm>
#include <string_view>

// What the user does on the transport bar. Tempo and signature, locators, recording and synchronisation go on to the
// editor and the application.

namespace {

// The field must have a SXSongTimeFormatter at this moment. The same text can mean another time
// under another formatter, so it is read with the one that the field shows it with.
double getTypedTime(ZKTextField* field) {
    return ZKCast<SXSongTimeFormatter>(field->getFormatter())->getTimeForString(field->getTitle());
}

} // namespace

const ZKActionTable<SXTransportBarViewController>& SXTransportBarViewController::getActions() {
    using Bar = SXTransportBarViewController;
    using Transport = SXSongTransport;
    // The table is built once and shared by all bars, which is why each handler is handed its bar
    // and captures nothing. Names that are missing here, such as that of recording, fall through
    // to the base class in performAction().
    static const ZKActionTable<Bar> actions = {
        {"SXTransportBarVolumeAction", &Bar::changeVolume},
        {"SXClickGainAction", [](Bar& bar, ZKAction* action) { bar.changeClickGain(action->getFloatValue()); }},
        {"SXStopPlayingAction", [](Bar&) { Transport::get()->stopPlaying(); }},
        {"SXStartPlayingAction", &Bar::startPlaying},
        {"SXPausePlayingAction", [](Bar&) { ZKLog("SXPausePlayingAction not supported anymore."); }},
        {"SXTakeLoopModeAction", [](Bar&) { Transport::get()->setLoopMode(!Transport::get()->getLoopMode()); }},
        {"SXTakeSetPlayStartPosAction",
         [](Bar& bar) { Transport::get()->setCurrentPositionAndScroll(getTypedTime(bar._playPositionField), true); }},
        {"SXTakeSetPlayRangeStartAction",
         [](Bar& bar) { Transport::get()->setPlayRangeStart(getTypedTime(bar._playStartField)); }},
        {"SXTakeSetPlayRangeEndAction",
         [](Bar& bar) { Transport::get()->setPlayRangeEnd(getTypedTime(bar._playEndField)); }},
    };
    return actions;
}

namespace {

/// They work on it also where a crash report lies in front.
bool isForSong(ZKAction* action) {
    const std::string_view names[] = {"SXTransportBarSetTempoAction", "SXTransportBarSetNumeratorAction",
                                      "SXTransportBarSetDenominatorAction",
                                      "SXToggleIsNoteAdaptionToTempoActiveAction"};
    // An action may have no name, so that is checked before its text is read. The views compare
    // the characters, not the addresses.
    return action->getName() && std::ranges::find(names, action->getName()->getCStringView()) != std::end(names);
}

} // namespace

void SXTransportBarViewController::performAction(ZKAction* action) {
    // This has to come before the action is passed on, so that whoever takes it finds the bar in
    // its user info.
    nameBarOfAction(action);
    // Only the four named actions look for the song's controller. If there is none, they go the
    // common way, through the table and then to the base class.
    SXZoroViewController* song = isForSong(action) ? SXCurrentWork::get()->getCurrentController() : nullptr;
    if (song)
        song->performAction(action);
    else if (!getActions().perform(this, action))
        Inherited::performAction(action);
    // The record button toggles by itself when pressed, so it is set right once the action has
    // been handled.
    if (action->getName() && action->getName()->isEqualToCString("SXToggleRecordingAction"))
        updateRecordButton(); // there may be nothing to record from
}

// The song may have gone on since the user began to edit what he saw.
void SXTransportBarViewController::nameBarOfAction(ZKAction* action) {
    if (!_arrangement)
        return;
    // If no bar is found, the action goes on without this entry.
    if (SXBarTimeDefinition* bar = _arrangement->getTimeTrack()->getShownBarPositionForTime(_barLookupPosition))
        action->getUserInfo()->setObjectForKey(bar, "barTimeDefinition"_zk);
}

void SXTransportBarViewController::changeVolume() {
    ZKAudioMixerTrack* track = getFirstTrack();
    if (!track)
        return;
    // The slider gives a fader position, which is converted to a gain before it reaches the track;
    // changeClickGain() does the same. The undo step is named once the change is made.
    track->setGainFloatValue(ZKAudioFaderPositionToGain(_volumeSlider->getFloatValue()));
    if (ZKUndoManager* undoManager = _arrangement->getUndoManager())
        undoManager->setActionName(ZKLocalizedString("Edit Volume", "TransportBar"));
}

// How loud the click is belongs to the user's room, not to his song: there is nothing to undo.
void SXTransportBarViewController::changeClickGain(float position) {
    if (!_arrangement)
        return;
    // The click may have no mixer track yet; then there is no gain to set, but the switch below
    // still works.
    if (_arrangement->getTimeTrack()->hasMixerTrack())
        ZKWorkWithoutUndo(_arrangement->getUndoManager(), [&] {
            _arrangement->getTimeTrack()->getMixerTrack()->setGainFloatValue(ZKAudioFaderPositionToGain(position));
        });
    // On a bar without a click button the slider is also the switch: 0 turns the click off, and
    // 0.3 turns it on. Where there is a button, the slider leaves that choice to it.
    if (!_clickButton)
        _arrangement->setClickActive(position != 0);
}

void SXTransportBarViewController::startPlaying() {
    SXSongTransport* transport = SXSongTransport::get();
    const ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    if (timeManager->getClientMode() == ZKAudioTimeManager::ReWireClient) {
        // A bar without the master button counts as leading the host, and so starts synchronously.
        const bool leadsHost = !_syncMasterButton || _syncMasterButton->getIntValue() != 0;
        transport->startPlayingWithMode(leadsHost ? ZKAudioTimeManager::Synchronous : ZKAudioTimeManager::Asynchronous);
    } else {
        transport->startPlayingOnScreen();
    }
    // The play button toggles when pressed, even if the start fails. It is set to what the time
    // manager says, so it doesn't stay lit over a silent song.
    if (_playButton)
        _playButton->setIntValue(timeManager->isPlaying());
}
