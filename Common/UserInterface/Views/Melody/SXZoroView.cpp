/*
 * Gives a note view its life and its links to the rest of the program: settings, notifications,
 * transport, MIDI input, the current melody, the tool and the tone scale. The view observes
 * general events from initObject on, transport and MIDI only between activate and deactivate, and
 * its phrase once observePhrase is called. What arrives goes through handleNotification to static
 * tables that name the method to run. A change of representation or tool runs toolWillChange,
 * updateRepresentationTypes and toolDidChange in that order, so subclasses can rely on it.
 */
#include "Common/UserInterface/Views/Melody/SXZoroView.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Melody/SXMidiNoteInput.h"
#include "Common/UserInterface/Views/Melody/SXPlayPositionLine.h"
#include "Common/UserInterface/Views/Melody/SXSoundFileDrop.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "Common/UserInterface/Views/SXSecondaryView.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Midi/ZKMidiDevice.h"
#include "ZKAudio/Midi/ZKMidiPort.h"
#include "ZKAudio/Midi/ZKMidiQueue.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Controls/ZKToolBox.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXZoroView);

namespace {

ZKNotificationCenter* getCenter() { return ZKNotificationCenter::getDefaultCenter(); }

} // namespace

// -- Life

void SXZoroView::initObject() {
    Inherited::initObject();
    // Belongs to SXSelectTool, with which the tool members start; a different starting tool needs
    // a different name here.
    _toolActionName = _previousToolActionName = "SXSetSelectToolAction"_zk;
    _timeDisplayMode = SXSettings::timeBackground.get();
    _beatSnapActive = SXSettings::snapsToBeats.get();
    _pitchSnapMode = SXSettings::snapsToPitches.get() ? SXPitchModeRelativeNotes : SXPitchModeFree;
    _savedPitchSnapMode = _pitchSnapMode;
    _midiNoteInput = std::make_shared<SXMidiNoteInput>(this);
    // The drop keeps a plain pointer back to the view, so owning it here makes no cycle, but it
    // must not be used once the view is gone.
    _soundFileDrop = std::make_shared<SXSoundFileDrop>(this);
    _playPositionLine = std::make_shared<SXPlayPositionLine>(this);
    getNotifications().observe(this);
}

void SXZoroView::releaseObjects() {
    getCenter()->removeObserver(this);
    // MIDI and transport calls may still come after this, which is why the other methods test the
    // pointer before they use it.
    _midiNoteInput = nullptr;
    _soundFileDrop->forget();
    stopPlayPositionTimer();
    // The member is empty before the timer is invalidated, while the local reference keeps the
    // timer alive until that is done.
    if (const ZKRef<ZKTimer> timer = std::exchange(_selectionRectTimer, nullptr))
        timer->invalidate();
    // Assigned directly, because setCurrentRepresentation would run the tool hooks and post the
    // selection notification.
    _currentRepresentation = nullptr; // nobody is to hear of a view that goes
    Inherited::releaseObjects();
}

// -- On the screen

void SXZoroView::activate() {
    linkItemsToRepresentations();
    // A second activate without a deactivate between them finds the flag set and does not register
    // again.
    if (!std::exchange(_observesTransport, true))
        getTransportNotifications().observe(this);
    observeMidiInput(true);
    _isActive = true;
    updateAudibleTracks();
    setShowsPlayPosition(true);
    // When playback began before the view was activated, its start notification has passed
    // already, so the timer has to be started here.
    if (SXTransportServices::get()->isPlaying())
        startPlayPositionTimer();
}

void SXZoroView::deactivate() {
    if (std::exchange(_observesTransport, false))
        getTransportNotifications().ignore(this);
    observeMidiInput(false);
    if (_midiNoteInput)
        _midiNoteInput->transportDidStop(); // it may, and nobody will tell
    _isActive = false;
    stopPlayPositionTimer();
    setShowsPlayPosition(false);
}

void SXZoroView::observeMidiInput(bool observes) {
    // Ignoring first keeps it at one registration, however often this is called with true. When
    // observing ends, the keys are released, since the events that would let them go no longer
    // reach this view.
    getMidiNotifications().ignore(this);
    if (observes)
        getMidiNotifications().observe(this);
    else
        releaseMidiKeys();
}

void SXZoroView::releaseMidiKeys() {
    if (_midiNoteInput)
        _midiNoteInput->releaseAllKeys();
}

/// What a controller has no use for is for the notes.
void SXZoroView::takeMidiEvents() {
    // Ending the command and handling events run other code that may let go of the view; this
    // reference keeps it alive until the loop is done.
    const ZKRef<SXZoroView> self = this;
    ZKEndCommand(); // the keys may be quicker than the end of what the user does on the screen
    const ZKRef<ZKMidiQueue> queue = SXTransportServices::get()->getMidiInputQueue();
    double systemTime = 0;
    ZKMidiComponent* source = nullptr;
    // Empties the queue in one go, as one notification may stand for several events. Without a
    // queue the loop ends at once.
    while (ZKMidiEvent* event = queue ? queue->getNextEvent(&systemTime, &source) : nullptr)
        if (!ZKMidiDevice::dispatchEvent(event, ZKCast<ZKMidiPort>(source)))
            handleMidiEvent(event, systemTime);
}

void SXZoroView::handleMidiEvent(ZKMidiEvent* event, double systemTime) {
    if (_midiNoteInput)
        _midiNoteInput->handleEvent(event, systemTime);
}

void SXZoroView::transportDidStop() {
    if (_midiNoteInput)
        _midiNoteInput->transportDidStop();
    stopPlayPositionTimer();
    const ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    // As a ReWire client the program does not own the position, so the line is only refreshed.
    // Otherwise the place where the transport stopped becomes the current position.
    const bool isLedByHost = transport->getClientMode() == ZKAudioTimeManager::ReWire2Client;
    if (isLedByHost)
        refreshPlayPosition();
    else
        setCurrentPosition(SXTransportServices::get()->getTransportTime());
    updateAudibleTracks();
}

void SXZoroView::appearanceDidChange() {
    invalidateAllRepresentations();
    discardDrawing();
    redrawHorizontalRuler();
    redrawVerticalRuler();
    redrawSecondaryView();
}

// -- Notifications

const ZKNotificationTable<SXZoroView>& SXZoroView::getNotifications() {
    // Built once and shared by all views, so each entry gets its view as an argument. Lambdas
    // stand where a call needs an argument or more than one step.
    static const ZKNotificationTable<SXZoroView> notifications = {
        {"ZKAppearanceDidChangeNotification"_zk, &SXZoroView::appearanceDidChange},
        {"SXSyncSlaveChangedNotification"_zk, [](SXZoroView& view) { view.selectionDidChange(true); }},
        {"SXNotesDidFollowSoundNotification"_zk, [](SXZoroView& view) { view.selectionDidChange(true); }},
        {"SXWantsNoteGroupSelectionChangedNotification"_zk, &SXZoroView::updateNoteGroupDisplay},
        {"ZKUndoManagerDidPerformNotification"_zk, &SXZoroView::redrawSecondaryView},
        {"SXMelodyTimeRangeDidChangeNotification"_zk,
         [](SXZoroView& view) {
             view.updateFrameToContent();
             view.redrawHorizontalRuler();
         }},
        {"SXRecordingExternalTempoEnabledChangedNotification"_zk, &SXZoroView::redrawHorizontalRuler},
        {"SXNoteAdaptionToTempoActiveChangedNotification"_zk, &SXZoroView::redrawHorizontalRuler},
        {"SXTimeMakerDidChangeNotification"_zk, &SXZoroView::redrawHorizontalRuler},
        {SXSettings::tempoPrecision, &SXZoroView::redrawHorizontalRuler},
    };
    return notifications;
}

const ZKNotificationTable<SXZoroView>& SXZoroView::getTransportNotifications() {
    static const ZKNotificationTable<SXZoroView> notifications = {
        {"ZKAudioTimeManagerDidStartPlayingNotification"_zk, &SXZoroView::startPlayPositionTimer},
        {"ZKAudioTimeManagerDidStopPlayingNotification"_zk, &SXZoroView::transportDidStop},
    };
    return notifications;
}

const ZKNotificationTable<SXZoroView>& SXZoroView::getMidiNotifications() {
    // The table outlives a single registration, so it holds a function that finds the queue, not
    // the queue itself.
    constexpr auto getQueue = [](SXZoroView&) { return SXTransportServices::get()->getMidiInputQueue(); };
    static const ZKNotificationTable<SXZoroView> notifications = {
        {ZKMidiQueue::getDidReceiveEventsNotificationName(), getQueue, &SXZoroView::takeMidiEvents},
    };
    return notifications;
}

const ZKNotificationTable<SXZoroView>& SXZoroView::getPhraseNotifications() {
    static const ZKNotificationTable<SXZoroView> notifications = {
        {"ArrangementToneScaleDidChangeNotification"_zk, [](SXZoroView& view) { view.toneScaleDidChange(); }},
        {"ArrangementTimeScaleDidTempChangeNotification"_zk, [](SXZoroView& view) { view.timeScaleDidChange(false); }},
        {"ArrangementTimeScaleDidChangeNotification"_zk, [](SXZoroView& view) { view.timeScaleDidChange(true); }},
    };
    return notifications;
}

// The table names no sender, so handleNotification has to compare the sender with the arrangement
// that is shown at that moment.
void SXZoroView::observePhrase() { getPhraseNotifications().observe(this); }

void SXZoroView::handleNotification(ZKNotification* notification) {
    // Each table is asked, whether or not the view is active. For the phrase the sender is tested
    // for null first; otherwise a notification without a sender would match a view without an
    // arrangement.
    for (const auto* table : {&getNotifications(), &getTransportNotifications(), &getMidiNotifications()})
        table->answer(this, notification);
    // Its document may get another phrase while the window is open.
    if (notification->getSender() && notification->getSender() == getArrangement())
        getPhraseNotifications().answer(this, notification);
    Inherited::handleNotification(notification);
}

// -- What it shows

SXMelodyViewHost* SXZoroView::getWindowController() {
    ZKWindow* window = getWindow();
    // Null without a window, and also when its controller is of another kind; getArrangement
    // passes that null on to its callers.
    return window ? dynamic_cast<SXMelodyViewHost*>(window->getWindowController()) : nullptr;
}

SXArrangement* SXZoroView::getArrangement() {
    SXMelodyViewHost* host = getWindowController();
    return host ? host->getArrangement() : nullptr;
}

SXMelody* SXZoroView::getCurrentMelody() const {
    return _currentRepresentation ? ZKCast<SXMelody>(_currentRepresentation->getDisplayedItem()) : nullptr;
}

/// What is selected where the user works is what he edits, whatever another window makes current meanwhile.
bool SXZoroView::linksItemToCurrentRepresentation() {
    // Needs a current representation. The answer is false only if this view is inactive and the
    // item's current representation belongs to another note view that is active.
    ZTDisplayedItem* item = _currentRepresentation->getDisplayedItem();
    const auto* other = item ? ZKCast<ZTDisplayRep>(item->getCurrentRepresentation()) : nullptr;
    const auto* view = other ? ZKCast<SXZoroView>(other->getRepresentationView()) : nullptr;
    return isActive() || !view || !view->isActive();
}

bool SXZoroView::setCurrentRepresentation(ZTDisplayRep* representation) {
    // The inherited call replaces the member, but toolWillChange still needs the old
    // representation; the reference keeps it alive until then.
    const ZKRef<ZTDisplayRep> former = _currentRepresentation;
    if (!Inherited::setCurrentRepresentation(representation))
        return false;
    // The tool stays the same, so it is passed as both old and new; the hooks run because what the
    // tool works on has changed.
    toolWillChange(former, _tool, _tool);
    updateRepresentationTypes();
    toolDidChange(_tool, _tool);
    updateToolInspector();
    redrawScrollers(); // they may show the melody
    if (representation)
        SXTransportServices::get()->refreshToneScaleControls();
    // Comes last, so that observers find the tool state and the inspector already fitted to the
    // new representation.
    getCenter()->postNotification("CurrentMelodySelectionDidChangeNotification"_zk, this);
    return true;
}

// -- Tool

void SXZoroView::setTool(SXNoteTool tool, ZKString* actionName) {
    // With the same tool nothing happens, and a different action name is not taken over either.
    // Use refreshToolState to run the hooks again.
    if (tool == _tool)
        return;
    _previousTool = _tool;
    _previousToolActionName = _toolActionName;
    _tool = _activeTool = tool;
    _toolActionName = actionName;

    // A copy, because updateRepresentationTypes changes the member; the comparison below decides
    // whether everything must be redrawn.
    const ZTRepresentationTypes formerTypes = _displayedRepresentationTypes;
    // The tool member is new already, while the representation types are still the old ones.
    // Overrides should go by the arguments and not by getTool().
    toolWillChange(_currentRepresentation, _previousTool, _tool);
    updateRepresentationTypes();
    if (_displayedRepresentationTypes != formerTypes)
        redrawAllLater();

    setCursor(getCursorForTool(_tool));
    toolDidChange(_tool, _previousTool);
    updateTimeGridDisplay();
    updateToolInspector();
    // A tool that came through selectToolWithId has no action name, and then the tool box keeps
    // its selection.
    if (_toolBox && actionName)
        _toolBox->selectToolWithActionName(actionName);
    setNeedsDisplay();
}

// For changes in what the tool depends on, while the tool stays. setTool would return early in
// that case.
void SXZoroView::refreshToolState() {
    toolWillChange(_currentRepresentation, _tool, _tool);
    updateRepresentationTypes();
    toolDidChange(_tool, _tool);
    setNeedsDisplay();
}

// -- Tone scale

bool SXZoroView::keepsChromaticNotes() { return SXSettings::keepsChromaticNotes.get(); }

ZTToneScale* SXZoroView::getToneScale() {
    SXArrangement* arrangement = getArrangement();
    return arrangement ? arrangement->getToneScale() : nullptr;
}

void SXZoroView::toneScaleDidChange() { resnapNotesIfNeeded(); }

void SXZoroView::resnapNotesIfNeeded() {
    const SXArrangement* arrangement = getArrangement();
    // Detected notes are left alone, and so is a phrase that doesn't want its notes moved. The
    // test for null also protects applyToneScaleToMelodies, which uses the arrangement without
    // asking.
    if (arrangement && !_isDefinitionView && !isCorrectingDefinition() &&
        arrangement->toneScaleChangesWillChangeAllNotes())
        applyToneScaleToMelodies();
}

void SXZoroView::applyToneScaleToMelodies() {
    SXArrangement* arrangement = getArrangement();
    ZKUndoManager* undoManager = arrangement->getUndoManager();
    // The notes must be moved first in this condition: with the operands exchanged, a phrase
    // without an undo manager would keep its old pitches. The step is named only when the call
    // answers true.
    if (arrangement->bringNotesIntoKey(keepsChromaticNotes()) && undoManager)
        undoManager->setActionName(ZKLocalizedString("Changing Note Pitch", "Melody"));
}

// -- Actions

ZKList* SXZoroView::getIgnoredActionNames() {
    // One empty list serves all views, so a caller must not add to it; a subclass that ignores
    // actions answers a list of its own.
    static ZKList* names = ZKNew<ZKList>().detach();
    return names;
}

ZKRef<ZKList> SXZoroView::newListOfNames(std::span<const char* const> names) {
    // Keeps the order of the names; an empty span gives an empty list, not null.
    ZKRef<ZKList> list = ZKNew<ZKList>();
    for (const char* name : names)
        list->addObject(ZKString::createWithCString(name));
    return list;
}
