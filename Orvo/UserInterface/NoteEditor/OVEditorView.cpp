#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Orvo/Engine/OVInstrument.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <cmath>
#include <unordered_set>
#include <utility>

ZK_DESCRIBE(OVEditorView)
    .toOne<&OVEditorView::_toneScalePopUp>("_toneScalePopUp", "ZKControl")
    .toOne<&OVEditorView::_toneKeyField>("_toneKeyField", "ZKControl")
    .toOne<&OVEditorView::_cycleModeButton>("_cycleModeButton", "ZKControl")
    .toOne<&OVEditorView::_gridPopUp>("_gridPopUp", "ZKControl")
    .toOne<&OVEditorView::_quantPopUp>("_quantPopUp", "ZKControl")
    .toOne<&OVEditorView::_snapModePopUp>("_snapModePopUp", "ZKControl")
    .toOne<&OVEditorView::_undoButton>("_undoButton", "ZKControl")
    .toOne<&OVEditorView::_keyMapping>("_keyMapping", "OVKeyMapping")
    .toOne<&OVEditorView::_nameField>("_nameField", "ZKControl")
    .method<&OVEditorView::performPlay>("play")
    .method<&OVEditorView::performStop>("stop")
    .method<&OVEditorView::performTakeCycleMode>("takeCycleMode")
    .method<&OVEditorView::performTakeKey>("takeKey")
    .method<&OVEditorView::performTakeScale>("takeScale")
    .method<&OVEditorView::performTakeGrid>("takeGrid")
    .method<&OVEditorView::performTakeQuant>("takeQuant")
    .method<&OVEditorView::performTakeSnapMode>("takeSnapMode");

namespace {

/// Octaves of a tempo are matters of taste: one of them makes beats that are neither narrow nor wide.
double foldTempo(double tempo) {
    constexpr double lowest = 80;
    constexpr double highest = 160;
    if (!std::isfinite(tempo) || tempo <= 0)
        return 120;
    while (tempo < lowest)
        tempo *= 2;
    while (tempo > highest)
        tempo /= 2;
    return tempo;
}

} // namespace

// -- Life

void OVEditorView::initObject() {
    Inherited::initObject();
    _pixelsPerBeat = _pixelsPerSecond;
    _amplitudeScale = OVAppearance::getSharedAppearance()->getNoteHeightInCents();
    _quantizeQuanta = SXQuantaPerQuarterNote / 4;
    _originY = static_cast<float>(8 * getOctaveHeight()); // before the first phrase, the ruler has keys that there are
    getNotifications().observe(this);
}

void OVEditorView::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

void OVEditorView::breakResponderChain() {
    stopPlayPositionTimer();
    removeAllRepresentations();
    Inherited::breakResponderChain();
}

// Its window is all that the view needs to follow the play position.
void OVEditorView::viewDidMoveToRootView() {
    Inherited::viewDidMoveToRootView();
    activate();
}

void OVEditorView::viewWillLeaveRootView() {
    deactivate();
    Inherited::viewWillLeaveRootView();
}

const ZKNotificationTable<OVEditorView>& OVEditorView::getNotifications() {
    static const ZKNotificationTable<OVEditorView> notifications = {
        {"ZKAppearanceChangedNotification"_zk, &OVEditorView::discardDrawing},
        {"ZKUndoManagerStackFrameDidChangeNotification"_zk, &OVEditorView::updateUndoButton},
    };
    return notifications;
}

void OVEditorView::handleNotification(ZKNotification* notification) {
    getNotifications().answer(this, notification);
    Inherited::handleNotification(notification);
}

// What plays goes on behind the other tabs, whose controls change how it sounds.
void OVEditorView::setController(OVProcessorController* controller) {
    _controller = controller;
    if (!controller)
        releaseHeldKey();
}

// -- The phrase

void OVEditorView::setKeyMapping(OVKeyMapping* keyMapping) {
    if (keyMapping != _heldKeyMapping)
        releaseHeldKey();
    _keyMapping = keyMapping;
    setArrangement(keyMapping ? keyMapping->getPhrase() : nullptr);
    setNeedsDisplay();
}

SXMelody* OVEditorView::getFirstShownMelody() const { return getShownMelodies()->getFirstObject<SXMelody>(); }

SXArrangement* OVEditorView::getArrangement() {
    SXMelody* melody = getFirstShownMelody();
    SXMelodyTrack* track = melody ? melody->getTrack() : nullptr;
    return track ? ZKCast<SXArrangement>(track->getArrangementObject()) : nullptr;
}

// The one that is shown may have lost its last note, and can still get it back.
bool OVEditorView::isShowingPhrase(SXArrangement* phrase) {
    if (!phrase || phrase != getArrangement())
        return false;
    for (SXMelody* melody : ZKEach<SXMelody>(phrase->getMelodiesWithNotes()))
        if (!isShowingMelody(melody))
            return false;
    return true;
}

void OVEditorView::setArrangement(SXArrangement* arrangement) {
    if (!isShowingPhrase(arrangement)) {
        hidePhrase();
        if (arrangement && arrangement->getMelodiesWithNotes()->getCount() > 0)
            showPhrase(arrangement);
        discardDrawing();
        redrawWithRulers();
    }
    updateControls();
    SXArrangement* phrase = getArrangement();
    if (phrase) {
        updateAudibleTracks();
        phrase->createUndoManager();
    }
    if (ZKRootView* rootView = getPanelRootView())
        rootView->setUndoManager(phrase ? phrase->getUndoManager() : nullptr);
    updateUndoButton();
}

ZKRootView* OVEditorView::getPanelRootView() {
    ZKView* panel = _controller ? _controller->getView() : this;
    return panel ? panel->getRootView() : nullptr;
}

// What the user did to it can't be undone any more.
void OVEditorView::hidePhrase() {
    if (isMouseDown()) {
        mouseUp(_mouseDownLocation, 0);
        if (ZKRootView* rootView = getRootView())
            rootView->cancelTracking();
    }
    if (SXArrangement* phrase = getArrangement())
        phrase->removeUndoManager();
    const ZKRef<ZKList> melodies = getShownMelodies();
    setCurrentRepresentation(nullptr);
    if (melodies->getCount() > 0)
        removeRepresentationsOfMelodies(melodies);
}

void OVEditorView::showPhrase(SXArrangement* phrase) {
    constexpr float partOfWidth = 1.0F / 16;
    constexpr double secondsPerMinute = 60;
    constexpr float marginBeforePhrase = 30;
    for (SXMelody* melody : ZKEach<SXMelody>(phrase->getMelodiesWithNotes()))
        showMelody(melody);
    ZKView* superview = getSuperview();
    if (_needsInitialFit && superview) {
        _pixelsPerBeat = superview->getBounds().width * partOfWidth;
        alignPitchScale();
        _needsInitialFit = false;
    }
    toneScaleDidChange();
    const double tempo = foldTempo(phrase->getTimeTrack()->getTempoAtTime(0));
    _pixelsPerSecond = static_cast<float>(tempo / secondsPerMinute * _pixelsPerBeat);
    invalidateAllRepresentations();
    updateFrameToContent();
    if (superview)
        scrollToNewContent(
            {getLeadInWidth() - marginBeforePhrase,
             _representationBounds.y + (_representationBounds.height - superview->getBounds().height) / 2});
}

// -- Notes

ZKList* OVEditorView::getSelectedNotes() {
    const ZKRef<ZKList> notes = ZKNew<ZKList>();
    if (SXMelody* melody = getCurrentMelody()) {
        std::unordered_set<const ZKObject*> selected;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(_currentRepresentation->getSelectedItems())) {
            selected.insert(note);
            if (SXMelodyNote* next = note->getNextNote(); next && next->isNonTonal())
                selected.insert(next);
        }
        for (ZKObject* note : *melody->getMelodyNotes())
            if (selected.contains(note))
                notes->addObject(note);
    }
    return ZKRef<ZKList>(notes).autorelease();
}

// What sounds already follows with the next buffer, and the rest when the button is released.
void OVEditorView::notesDidChange() {
    if (!isMouseDown() || isKeyPlaying())
        SXWaveSegment::flushPendingTableUpdates();
    invalidateChangedRepresentations();
}

// -- Actions

void OVEditorView::performAction(ZKAction* action) {
    const std::string name = action->getName() ? action->getName()->getUTF8String() : std::string();
    if (name == "SXShowPlayPositionAction")
        return showPlayPosition(); // many times a second
    if (name == "ZKUndo")
        undo(&ZKUndoManager::undo);
    else if (name == "ZKRedo")
        undo(&ZKUndoManager::redo);
    else if (name == "play")
        play();
    else
        Inherited::performAction(action);
    notesDidChange();
    updateUndoButton();
}

void OVEditorView::undo(void (ZKUndoManager::*undoOrRedo)()) {
    SXArrangement* phrase = getArrangement();
    if (const ZKRef<ZKUndoManager> undoManager = phrase ? phrase->getUndoManager() : nullptr)
        (undoManager->*undoOrRedo)();
    if (_keyMapping)
        _keyMapping->followHostTempoAfterUndo();
    phraseDidChange();
    toneScaleDidChange();
    updateToneScaleControls();
}

void OVEditorView::handleEvent(ZKEvent* event) {
    const bool deletes =
        event->getType() == ZKEvent::KeyDown && event->getKeyFlags() & (ZKEvent::DeleteKey | ZKEvent::BackspaceKey);
    if (deletes && _keyMapping) {
        deleteSelectedNotes();
        phraseDidChange();
    } else
        Inherited::handleEvent(event);
    notesDidChange();
    updateUndoButton();
}

void OVEditorView::phraseDidChange() {
    if (_keyMapping)
        _keyMapping->resetPlayback();
    updateFrameToContent();
    setNeedsDisplay();
}

// -- Playing

bool OVEditorView::isKeyPlaying() const { return _keyMapping && _keyMapping->getPlayTime(); }

// Here or on a keyboard: what a song plays is not to be stopped here.
bool OVEditorView::isKeyPlayedByUser() const {
    const OVInstrument* instrument = _keyMapping ? _keyMapping->getInstrument() : nullptr;
    return isKeyPlaying() && (_keyMapping->isPlayedInEditor() || (instrument && !instrument->isSongPlaying()));
}

void OVEditorView::play() {
    if (isKeyPlayedByUser())
        return stop();
    SXWaveSegment::flushPendingTableUpdates();
    releaseHeldKey();
    OVInstrument* instrument = _keyMapping ? _keyMapping->getInstrument() : nullptr;
    if (!sendNote(instrument, _keyMapping, 127))
        return;
    _heldKeyMapping = _keyMapping;
    _playedInstrument = instrument;
}

void OVEditorView::stop() {
    if (_heldKeyMapping == _keyMapping)
        releaseHeldKey();
    else if (isKeyPlaying())
        sendNote(_keyMapping->getInstrument(), _keyMapping, 0);
}

int32_t OVEditorView::getHeldKey() const { return _heldKeyMapping ? _heldKeyMapping->getKey() : -1; }

// Once the view has gone, nobody else would let it go.
void OVEditorView::releaseHeldKey() {
    _heldKeyIsDown = false;
    const ZKRef<OVInstrument> instrument = std::exchange(_playedInstrument, nullptr);
    if (const ZKRef<OVKeyMapping> held = std::exchange(_heldKeyMapping, nullptr))
        sendNote(instrument, held, 0);
}

void OVEditorView::keysDidChange() {
    const bool wasDown = std::exchange(_heldKeyIsDown, _playedInstrument && _playedInstrument->isKeyDown(getHeldKey()));
    if (!wasDown || _heldKeyIsDown)
        return;
    _heldKeyMapping = nullptr;
    _playedInstrument = nullptr;
}

bool OVEditorView::sendNote(OVInstrument* instrument, const OVKeyMapping* keyMapping, int32_t velocity) {
    return instrument && keyMapping && instrument->sendEditorNote(keyMapping->getKey(), velocity);
}

void OVEditorView::showPlayPosition() {
    if (!getRootView())
        return;
    if (isKeyPlaying()) {
        SXWaveSegment::flushPendingTableUpdates(); // its notes may be dragged since before it began
        return updatePlayPosition();
    }
    // Once the key is let go the line goes back to the start, and what the user sees stays.
    const bool wasSuspended = isFollowingSuspended();
    suspendFollowing(true);
    updatePlayPosition();
    suspendFollowing(wasSuspended);
}

float OVEditorView::getPlayPositionX() {
    const std::optional<double> playTime = _keyMapping ? _keyMapping->getPlayTime() : std::nullopt;
    return std::floor(getXForTime(playTime ? *playTime : getCurrentPosition()) + 0.5F);
}
