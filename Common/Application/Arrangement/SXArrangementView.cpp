/*
 * Keeps one representation for each melody of the arrangement and brings them up to date when the
 * arrangement, its tone scale or the time scale changes. Setting an arrangement and each notice of
 * a change in it lead to syncTrackRepresentations, which removes what is gone, adds what is new
 * and rebuilds the ordered list of tracks. The other methods go by that list, so it must be
 * refreshed before anything that depends on order or membership. Whether staves are shown is kept
 * here and copied to each track, where the notes look it up.
 */
#include "Common/Application/Arrangement/SXArrangementView.h"

#include "Common/Application/Arrangement/SXArrangementMelodyRep.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKToolBox.h"

#include <algorithm>

ZK_DESCRIBE(SXArrangementView);

namespace {

bool containsNotes(const SXMelody* melody) { return melody->getMelodyNotes()->getCount() > 0; }

} // namespace

void SXArrangementView::initObject() {
    Inherited::initObject();
    _storedPixelsPerSecond = _pixelsPerSecond;
    normalizeTrackHeight();
}

void SXArrangementView::releaseObjects() {
    // Comes first, so that no notification reaches a view whose tracks are already gone. The
    // arrangement is let go last, and getArrangement still answers while the base class releases
    // its own objects.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    forgetTracks();
    Inherited::releaseObjects();
    _arrangement = nullptr;
}

// -- The phrase

void SXArrangementView::setArrangement(SXArrangement* arrangement) {
    // The table finds the sender through this field, so it must hold the new arrangement before
    // observe is called. With null nothing is observed, and the sync below removes all tracks.
    _arrangement = arrangement;
    getNotifications().ignore(this);
    if (arrangement)
        getNotifications().observe(this);
    syncTrackRepresentations();
    discardDrawing();
    scrollToTime(AtLeft, 0); // there is room for notes before the first bar
}

const ZKNotificationTable<SXArrangementView>& SXArrangementView::getNotifications() {
    using Self = SXArrangementView;
    // One table serves all views, which is why its functions are handed the view instead of
    // capturing it. Entries with a field listen to the object in that field; those for the tone
    // scale have none and compare the sender when the notification arrives.
    static const ZKNotificationTable<Self> notifications = {
        {"ArrangementDidChangeNotification"_zk, &Self::_arrangement, &Self::arrangementDidChange},
        {"MelodyNameDidChangeNotification"_zk, &Self::_arrangement, &Self::redrawVerticalRuler},
        {"ToneScaleTuningDidChangeNotification"_zk,
         [](Self& self, ZKNotification* told) {
             if (self.isToneScale(told->getSender()))
                 self.toneScaleTuningDidChange();
         }},
        {"ToneScaleKeyStepsDidChangeNotification"_zk,
         [](Self& self, ZKNotification* told) {
             if (self.isToneScale(told->getSender()))
                 self.toneScaleKeyStepsDidChange();
         }},
    };
    return notifications;
}

void SXArrangementView::handleNotification(ZKNotification* notification) {
    // What the table answers is not passed on to the base class.
    if (!getNotifications().answer(this, notification))
        Inherited::handleNotification(notification);
}

void SXArrangementView::arrangementDidChange() {
    syncTrackRepresentations();
    invalidateAllRepresentations();
    setNeedsDisplay();
}

/// The arrangement may get another one at any time.
bool SXArrangementView::isToneScale(ZKObject* sender) const {
    return _arrangement && sender == _arrangement->getToneScale();
}

void SXArrangementView::timeScaleDidChange(bool) {
    redrawHorizontalRuler();
    discardDrawing();
}

/// What is written on staves may have other accidentals now.
void SXArrangementView::toneScaleKeyStepsDidChange() {
    if (!_showsScoreNotes)
        return;
    for (ZTDisplayRep* representation : _representations)
        representation->invalidateRepresentationsOfType(ZTDisplayRep::Everything, SXArrangementScoreNoteRepType);
    invalidateAllRepresentations();
    setNeedsDisplay();
}

// -- A representation for each melody

bool SXArrangementView::isShowingMelody(SXMelody* melody) { return getRepresentationForItem(melody); }

// Matches the tracks to the melodies. Representations of melodies that stay are kept, and with
// them their height factors.
void SXArrangementView::syncTrackRepresentations() {
    const ZKRef<ZKList> melodies = _arrangement ? _arrangement->getMelodies() : ZKList::createWithObjects();
    // Goes backwards, because removing a representation shortens the list and moves those behind
    // it.
    for (int32_t index = _representations.getCount(); index-- > 0;)
        if (!melodies->containsObjectIdenticalTo(_representations[index]->getDisplayedItem()))
            _representations[index]->removeRepresentation();

    bool hasNewTrack = false;
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        if (!isShowingMelody(melody)) {
            addTrackForMelody(melody);
            hasNewTrack = true;
        }
    // The representations are in no promised order, so the tracks are listed again in that of the
    // melodies. By now each melody has a representation, and the lookup finds one.
    _trackReps.removeAll();
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        _trackReps.add(static_cast<SXArrangementMelodyRep*>(getRepresentationForItem(melody)));
    invalidateRepresentations(ZTDisplayRep::Geometry, ZTDisplayRep::SilentlyAll); // new ones had no place until now
    // Compares with the list of tracks and so has to wait until that is rebuilt.
    forgetRemovedTracks();

    const bool isEmpty = std::ranges::none_of(ZKEach<SXMelody>(melodies), containsNotes);
    // In a phrase without notes a new track makes the first one current. Otherwise the current
    // track is kept, and only if there is none does the first take its place, or null if there are
    // no tracks.
    if ((hasNewTrack && isEmpty) || !_currentRepresentation)
        setCurrentRepresentation(_trackReps.getFirst());
    updateRepresentationTypes();
    updateEnergyScale();
    updateFrameToContent();
    redrawAllLater();
    redrawVerticalRuler();
    selectionDidChange(true);
}

/// The user goes on with a track that he has just filled in this window.
void SXArrangementView::addTrackForMelody(SXMelody* melody) {
    // Has to be counted before the new track itself takes the melody.
    const bool isShownNowhere = melody->getItemRepresentations()->getCount() == 0;
    const ZKRef<SXArrangementMelodyRep> track = ZKNew<SXArrangementMelodyRep>();
    track->setShowsScoreNotes(_showsScoreNotes);
    addRepresentation(track);
    track->setDisplayedItem(melody);
    // A melody without notes never becomes current here; syncTrackRepresentations decides about
    // that case.
    if (containsNotes(melody) && (isInActiveWindow() || isShownNowhere))
        setCurrentRepresentation(track);
    track->invalidate(ZTDisplayRep::Everything, ZTDisplayRep::All);
}

// Clears both references when the list of tracks is empty, which is how forgetTracks uses it.
void SXArrangementView::forgetRemovedTracks() {
    for (ZKRef<SXArrangementMelodyRep>* track : {&_borderTrackRep, &_dragTargetRep})
        if (!_trackReps.contains(*track))
            *track = nullptr;
}

void SXArrangementView::forgetTracks() {
    _trackReps.removeAll();
    forgetRemovedTracks();
}

void SXArrangementView::removeAllRepresentations() {
    // The references to tracks and the current representation are dropped before the
    // representations go, so that none is left pointing to a removed one.
    forgetTracks();
    setCurrentRepresentation(nullptr);
    // Ends only because each removal takes the representation out of this list.
    while (ZTDisplayRep* representation = _representations.getLast())
        representation->removeRepresentation();
    // The tool box may outlive this reference and must not keep the view as its responder.
    if (_toolBox)
        _toolBox->setResponder(nullptr);
    _toolBox = nullptr;
}

// -- What is shown of the notes

// Score notes lie over the blobs, but only these can be clicked.
void SXArrangementView::updateRepresentationTypes() {
    // Off until this method returns, while the types of all tracks are being changed; then the
    // former value is back.
    const ZKScopedValue tracking(_tracksRepresentationBounds, false);
    // Both lists start with the blobs alone. Score notes are added only to the displayed types,
    // which keeps them from being selected.
    _displayedRepresentationTypes = _selectableRepresentationTypes = {SXArrangementNoteRepType};
    if (_showsScoreNotes)
        _displayedRepresentationTypes.push_back(SXArrangementScoreNoteRepType);
    for (ZTDisplayRep* representation : _representations) {
        representation->setRepTypes(_displayedRepresentationTypes);
        representation->bringRepTypeToFront(SXArrangementScoreNoteRepType);
    }
}

void SXArrangementView::toggleScoreDisplay() {
    _showsScoreNotes = !_showsScoreNotes;
    // The blobs ask their track for this when they choose their colours, so it is set before they
    // are drawn again. Tracks added later get it in addTrackForMelody.
    for (SXArrangementMelodyRep* track : _trackReps)
        track->setShowsScoreNotes(_showsScoreNotes);
    updateRepresentationTypes();
    invalidateAllRepresentations();
    setNeedsDisplay();
}

// Before a melody is detected, there is nothing to edit.
void SXArrangementView::openMelodyInEditor(SXMelody* melody, SXMelodyNote* note) {
    SXMelodyViewHost* host = getWindowController();
    // A melody without notes may be opened at once, to be filled in the editor. One with notes has
    // to wait until all its sounds are detected.
    if (host && melody && (!containsNotes(melody) || melody->areAllSourceWavesDetected()))
        host->openMelodyInEditor(melody, note);
}

void SXArrangementView::toolDidChange(SXNoteTool newTool, SXNoteTool) {
    if (_arrangement)
        _arrangement->setPlayRangeIsMusical(newTool != SXDefineScoreTimeTool);
}

void SXArrangementView::invalidateChangedRepresentations() {
    // Comes before the base class deals with what is invalid: a changed range moves all notes of a
    // track, and these have to be included.
    for (SXArrangementMelodyRep* track : _trackReps)
        track->followPitchRange();
    Inherited::invalidateChangedRepresentations();
}

void SXArrangementView::updateEnergyScale() { fitEnergyScale(_energyScale, 1); }
