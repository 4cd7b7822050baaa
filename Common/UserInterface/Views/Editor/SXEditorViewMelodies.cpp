/*
 * Keeps one representation for each melody on show and decides which of them is current. Melodies
 * are added by showMelody, mostly through createRepresentationsForMelodies, which also fits zoom
 * and scroll position when the first notes appear. Every change of the current one goes through
 * setCurrentRepresentation, which passes the melody on to the secondary view and may change what
 * is heard. Adding and removing melodies also updates the audible tracks, as they can depend on
 * the current melody or on all that are shown.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXSecondaryView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKToolBox.h"

#include <algorithm>
#include <cmath>

// Which melodies the editor shows, and which of them is the current one.

namespace {

constexpr float filledPartOfWidth = 0.8F;
// Caps the zoom in fitTimeToView, also when no fitting was needed.
constexpr float mostPixelsPerSecond = 512; // however short the phrase is
constexpr double shortestSpan = 0.001;
constexpr float leftMargin = 50;
constexpr float scoreMargin = 32;

// Takes the notes to be in order of time: from the start of the first to the end of the last.
double getSpan(ZKList* notes) {
    if (notes->getCount() == 0)
        return 0;
    return notes->getLastObject<SXMelodyNote>()->getEndTime() - notes->getFirstObject<SXMelodyNote>()->getStartTime();
}

bool haveNotes(ZKList* melodies) {
    return std::ranges::any_of(ZKEach<SXMelody>(melodies), [](SXMelody* melody) { return melody->getFirstNote(); });
}

ZKRef<ZTDisplayRep> makeRepresentation(const char* classname) {
    const ZKClassTable* table = ZKClassTable::find(classname);
    // The class is found by name at run time, so this check is what justifies the static cast
    // below.
    ZKAssert(table && table->isSubclassOf(*ZKTableOfClass<ZTDisplayRep>));
    const ZKRef<ZKObject> object = ZKRef<ZKObject>::adopt(table->getFactory()());
    object->init();
    return static_cast<ZTDisplayRep*>(object.get());
}

} // namespace

// -- Showing them

void SXEditorView::showMelody(SXMelody* melody) {
    // Shows the melody and makes it current, but leaves the tool inspector to the callers, so that
    // it is updated once for a whole list.
    const ZKRef<ZTDisplayRep> representation = makeRepresentation(getMelodyRepresentationClassname());
    addRepresentation(representation);
    representation->setDisplayedItem(melody);
    setCurrentRepresentation(representation);
    representation->invalidate(ZTDisplayRep::Everything, ZTDisplayRep::All);
}

void SXEditorView::addRepresentationForMelody(SXMelody* melody) {
    showMelody(melody);
    updateAudibleTracks();
    updateToolInspector();
}

// An editor that was opened for an empty track shows the first notes as one that is opened for them.
void SXEditorView::createRepresentationsForMelodies(ZKList* melodies) {
    // Asked before the melodies are added, as their own notes would count otherwise.
    const bool isFirstTime = _needsInitialFit && !haveNotes(getShownMelodies());
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        showMelody(melody);
    invalidateRepresentations(ZTDisplayRep::Everything, ZTDisplayRep::All);
    updateAmplitudeScale();
    // If the new melodies are empty too, the fit is still due and happens when the first notes
    // come.
    _needsInitialFit = isFirstTime && !haveNotes(melodies);
    if (isFirstTime) {
        toneScaleDidChange();
        fitTimeToView(melodies);
        fitPitchRangeToView();
    }
    // The frame follows the zoom that was fitted above, and scrolling follows the frame, so this
    // order has to stay.
    updateFrameToContent();
    if (isFirstTime)
        scrollToNotes();
    updateAudibleTracks();
    updateToolInspector();
    redrawAllLater();
    if (SXSettings::showsScoreNotes.get()) {
        // Moves the view up a little from wherever it is now, to leave room above for the score
        // notes.
        ZKRect rect = getVisibleRect();
        rect.y -= scoreMargin;
        scrollRectToVisible(rect);
    }
}

void SXEditorView::fitTimeToView(ZKList* melodies) {
    // Only the first melody of the list sets the zoom.
    const auto* melody = melodies->getFirstObject<SXMelody>();
    const double span = melody ? getSpan(melody->getMelodyNotes()) : 0;
    const float width = filledPartOfWidth * getVisibleRect().width;
    // Only zooms in. In a view 1000 wide, a phrase of 4 seconds at 100 pixels per second takes 400
    // of the 800 wanted, so the zoom becomes 200. A longer phrase keeps the zoom it has, and a
    // span near zero is left out of the division.
    if (span > shortestSpan && span * _pixelsPerSecond < width)
        _pixelsPerSecond = static_cast<float>(width / span);
    _pixelsPerSecond = std::min(_pixelsPerSecond, mostPixelsPerSecond);
}

void SXEditorView::scrollToNotes() {
    ZKRect rect = getVisibleRect();
    // Bounds without width mean that there is nothing to scroll to, and the view goes to the
    // origin of time instead.
    if (_representationBounds.width >= 1) {
        rect.x = _representationBounds.x - leftMargin;
        rect.y = _representationBounds.y + (_representationBounds.height - rect.height) / 2;
    } else
        rect.x = _originX;
    scrollToNewContent({rect.x, rect.y});
}

void SXEditorView::removeRepresentationsOfMelodies(ZKList* melodies) {
    // Nothing is current while representations are removed, so the current one is never one that
    // is just going. Afterwards the first that remains takes over, if there is one.
    setCurrentRepresentation(nullptr);
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        if (ZTDisplayRep* representation = getRepresentationForItem(melody))
            representation->removeRepresentation();
    setCurrentRepresentation(_representations.getFirst());
    updateAudibleTracks();
    redrawAllLater();
}

void SXEditorView::removeAllRepresentations() {
    setCurrentRepresentation(nullptr);
    if (_secondaryView)
        _secondaryView->showMelody(nullptr);
    // Relies on removeRepresentation taking the entry out of _representations, as the loop would
    // not end otherwise.
    while (ZTDisplayRep* representation = _representations.getLast())
        representation->removeRepresentation();
    removeInspector();
    if (_toolBox)
        _toolBox->setResponder(nullptr);
    _toolBox = nullptr;
}

// -- Those of an arrangement

void SXEditorView::setArrangement(SXArrangement* arrangement) {
    // If exactly these melodies are shown already, zoom, scroll position and current melody are
    // left alone.
    if (arrangement && isShowingExactly(arrangement->getMelodies()))
        return;
    const ZKRef<ZKList> shownMelodies = getShownMelodies();
    setCurrentRepresentation(nullptr);
    if (shownMelodies->getCount() > 0)
        removeRepresentationsOfMelodies(shownMelodies);
    if (arrangement) {
        ZKRef<ZKList> melodies = arrangement->getMelodiesWithNotes();
        // An arrangement without any notes is shown with its first melody, so the editor has
        // something to work on. It must therefore have at least one melody, as the assertion
        // demands.
        if (melodies->getCount() == 0)
            if (auto* first = arrangement->getMelodies()->getFirstObject<SXMelody>())
                melodies = ZKList::createWithObjects(first);
        ZKAssert(melodies->getCount());
        createRepresentationsForMelodies(melodies);
    }
    setNeedsDisplay();
}

void SXEditorView::showMelodyOfTrack(int32_t index) {
    SXArrangement* arrangement = getArrangement();
    const SXTrack* track = arrangement ? arrangement->getTrackAtIndex(index) : nullptr;
    SXMelody* melody = track ? track->getMelody() : nullptr;
    if (!melody)
        return;
    const ZKRef<ZKList> emptyMelodies = ZKNew<ZKList>();
    // Empty melodies make way for the one that is asked for, which itself may be empty.
    for (SXMelody* shownMelody : ZKEach<SXMelody>(getShownMelodies()))
        if (shownMelody != melody && shownMelody->getMelodyNotes()->getCount() == 0)
            emptyMelodies->addObject(shownMelody);
    if (emptyMelodies->getCount() > 0)
        removeRepresentationsOfMelodies(emptyMelodies);

    // A melody that is not on show yet is added only if its sources are detected or it has no
    // notes. In other cases the current one stays.
    if (ZTDisplayRep* representation = getRepresentationForItem(melody))
        setCurrentRepresentation(representation);
    else if (melody->areAllSourceWavesDetected() || melody->getMelodyNotes()->getCount() == 0)
        createRepresentationsForMelodies(ZKList::createWithObjects(melody));
    selectionDidChange(true);
}

SXMelody* SXEditorView::getCurrentTrackMelody() {
    SXArrangement* arrangement = getArrangement();
    const SXTrack* track = arrangement ? arrangement->getCurrentTrack() : nullptr;
    return track ? track->getMelody() : nullptr;
}

ZKList* SXEditorView::getShownMelodies() const {
    ZKRef<ZKList> melodies = ZKNew<ZKList>();
    for (const ZTDisplayRep* representation : _representations)
        melodies->addObject(representation->getDisplayedItem());
    // A new list for each call, which the caller may change, as beginDefinitionCorrection does.
    return melodies.autorelease();
}

bool SXEditorView::isShowingMelody(SXMelody* melody) { return getRepresentationForItem(melody); }

bool SXEditorView::isShowingExactly(ZKList* melodies) {
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        if (!isShowingMelody(melody))
            return false;
    // All of them are shown at this point, so equal counts mean that there are no others. This
    // takes each melody to have one representation.
    return melodies->getCount() == _representations.getCount();
}

// -- The current one

bool SXEditorView::setCurrentRepresentation(ZTDisplayRep* representation) {
    if (!Inherited::setCurrentRepresentation(representation))
        return false;
    // With no current representation, the secondary view keeps the melody it had.
    // removeAllRepresentations clears it itself for that reason.
    if (_secondaryView && _currentRepresentation)
        _secondaryView->showMelody(getCurrentMelody());
    // The other modes don't depend on which melody is current.
    if (_audibleTracksMode == CurrentTrack)
        updateAudibleTracks();
    return true;
}

void SXEditorView::selectNextTrack() { selectShownMelody(1); }

void SXEditorView::selectPreviousTrack() { selectShownMelody(-1); }

/// By the order of the tracks, and round about. That of the representations changes with the current one.
void SXEditorView::selectShownMelody(int32_t distance) {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement || !getCurrentMelody())
        return;
    std::vector<ZTDisplayRep*> representations;
    // Collected in the order of the arrangement, leaving out melodies that are not shown.
    for (SXMelody* melody : ZKEach<SXMelody>(arrangement->getMelodies()))
        if (ZTDisplayRep* representation = getRepresentationForItem(melody))
            representations.push_back(representation);
    const auto count = static_cast<int32_t>(representations.size());
    const auto current = std::ranges::find(representations, _currentRepresentation);
    // Adding the count keeps the remainder from being negative: with three melodies, a step back
    // from index 0 gives (0 - 1 + 3) % 3 = 2, the last one.
    if (current != representations.end())
        setCurrentRepresentation(
            representations[static_cast<size_t>((current - representations.begin() + distance + count) % count)]);
}

void SXEditorView::setAudibleTracksMode(int32_t mode) {
    _audibleTracksMode = mode;
    updateAudibleTracks();
}

/// Only the view at which the user works decides what is heard.
void SXEditorView::updateAudibleTracks() {
    SXArrangement* arrangement = getArrangement();
    // Returning here leaves the audible tracks as they were last set. That includes the moment
    // between two current melodies.
    if (!isActive() || !arrangement || (_audibleTracksMode == CurrentTrack && !_currentRepresentation))
        return;
    if (_audibleTracksMode == AllTracks) {
        // Null stands for no restriction, unlike an empty list.
        arrangement->setAudibleTracks(nullptr);
        return;
    }
    const ZKRef<ZKList> tracks = ZKNew<ZKList>();
    // A melody may be null or belong to no track, and then adds nothing.
    const auto add = [&](SXMelody* melody) {
        if (SXMelodyTrack* track = melody ? melody->getTrack() : nullptr)
            tracks->addObject(track->getTrackObject());
    };
    // Any mode other than the two named here lets all melodies on show be heard.
    if (_audibleTracksMode == CurrentTrack)
        add(getCurrentMelody());
    else
        for (SXMelody* melody : ZKEach<SXMelody>(getShownMelodies()))
            add(melody);
    arrangement->setAudibleTracks(tracks);
}

void SXEditorView::updateAmplitudeScale() {
    constexpr float usualScale = 200;
    fitEnergyScale(_amplitudeScale, usualScale);
}
