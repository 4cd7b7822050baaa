// Markers, locators, and places in time that the view goes to.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeMarker.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Rulers/SXZoroHorizRulerView.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewActions.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKClipView.h"

namespace {

ZKString* getText(const char* key) { return ZKLocalizedString(key, "Melody"); }

void nameMarkerStep(SXTimeTrack* timeTrack, const char* title) {
    if (ZKUndoManager* undoManager = timeTrack->getUndoManager())
        undoManager->setActionName(getText(title));
}

/// Null where there is none.
SXTimeMarker* getMarker(SXZoroView& view, int32_t index) {
    SXArrangement* arrangement = view.getArrangement();
    return arrangement ? arrangement->getTimeTrack()->getTimeMarkerAtIndex(index) : nullptr;
}

void goToMarker(SXZoroView& view, SXTimeMarker* marker) {
    if (marker)
        view.scrollToMarker(marker);
}

// -- Making and removing markers

/// In the play range, and one only at its start.
bool canCreateMarker(SXZoroView& view) {
    const SXArrangement* arrangement = view.getArrangement();
    return arrangement && arrangement->getArrPlayRangeStartPos() < arrangement->getArrPlayRangeEndPos() &&
           arrangement->getTimeTrack()->hasNoTimeMarkerAtTime(arrangement->getArrPlayRangeStartPos());
}

void createMarker(SXZoroView& view) {
    if (!canCreateMarker(view))
        return;
    const SXArrangement* arrangement = view.getArrangement();
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    const auto getQuanta = [=](double time) { return timeTrack->getBarPositionForTime(time)->getQuantaForTime(time); };
    const ZKRef<SXTimeMarker> marker = ZKNew<SXTimeMarker>();
    marker->_setBase(SXTimeMarkerInQuanta);
    marker->setStartPositionQuanta(getQuanta(arrangement->getArrPlayRangeStartPos()));
    marker->setEndPositionQuanta(getQuanta(arrangement->getArrPlayRangeEndPos()));
    timeTrack->addTimeMarker(marker);
    marker->setUniqueTitle(getText("Marker"));
    nameMarkerStep(timeTrack, "Create Marker"); // which ends where the song stops to go there
    view.scrollToMarker(marker);
    if (SXZoroHorizRulerView* ruler = view.getTimeRuler())
        ruler->beginEditingMarkerTitle(marker);
}

void deleteMarker(SXZoroView& view, ZKAction* action) {
    SXTimeMarker* marker = getMarker(view, action->getTag());
    if (!marker)
        return;
    SXTimeTrack* timeTrack = view.getArrangement()->getTimeTrack();
    timeTrack->_removeTimeMarker(marker);
    if (SXZoroHorizRulerView* ruler = view.getTimeRuler())
        ruler->setNeedsDisplay();
    nameMarkerStep(timeTrack, "Delete Marker");
}

bool canLocate(SXZoroView&) { return SXTransportServices::get()->canLocate(); }

} // namespace

/// Between the prefix and "Action" stands the marker's number, from 1.
void SXZoroView::scrollToNumberedMarker(ZKAction* action) {
    ZKString* name = action->getName();
    const int32_t start = "SXScrollToMarker"_zk->getLength();
    const int32_t end = name->getLength() - "Action"_zk->getLength();
    if (end > start)
        goToMarker(*this, getMarker(*this, name->getSubstringWithRange(start, end - start)->getIntValue() - 1));
}

const ZKActionTable<SXZoroView>& SXZoroView::getMarkerActions() {
    static const Actions actions = {
        {"SXCreateMarkerAction", createMarker, canCreateMarker},
        {"SXDeleteMarkerAction", deleteMarker, ZKAlways},
        {"SXZoomToMarkerAction",
         [](SXZoroView& view, ZKAction* action) {
             if (SXTimeMarker* marker = getMarker(view, action->getTag()))
                 view.zoomToMarker(marker);
         },
         canLocate},
        {"SXScrollToMarkerAction",
         [](SXZoroView& view, ZKAction* action) { goToMarker(view, getMarker(view, action->getTag())); }, canLocate},
        {"SXScrollToNextMarkerAction",
         [](SXZoroView& view) {
             if (SXZoroHorizRulerView* ruler = view.getTimeRuler())
                 goToMarker(view, ruler->getNextMarker());
         },
         ZKAlways},
        {"SXScrollToPreviousMarkerAction",
         [](SXZoroView& view) {
             if (SXZoroHorizRulerView* ruler = view.getTimeRuler())
                 goToMarker(view, ruler->getPreviousMarker());
         },
         ZKAlways},
        {"SXScrollToMarker1Action", &SXZoroView::scrollToNumberedMarker, ZKAlways},
        {"SXScrollToMarker2Action", &SXZoroView::scrollToNumberedMarker, ZKAlways},
        {"SXScrollToMarker3Action", &SXZoroView::scrollToNumberedMarker, ZKAlways},
        {"SXScrollToMarker4Action", &SXZoroView::scrollToNumberedMarker, ZKAlways},
        {"SXScrollToMarker5Action", &SXZoroView::scrollToNumberedMarker, ZKAlways},
        {"SXScrollToMarker6Action", &SXZoroView::scrollToNumberedMarker, ZKAlways},
        {"SXScrollToMarker7Action", &SXZoroView::scrollToNumberedMarker, ZKAlways},
        {"SXScrollToMarker8Action", &SXZoroView::scrollToNumberedMarker, ZKAlways},
        {"SXScrollToMarker9Action", &SXZoroView::scrollToNumberedMarker, ZKAlways},
        {"SXScrollToMarker10Action", &SXZoroView::scrollToNumberedMarker, ZKAlways},
        {"SXScrollToMarker11Action", &SXZoroView::scrollToNumberedMarker, ZKAlways},
        {"SXScrollToMarker12Action", &SXZoroView::scrollToNumberedMarker, ZKAlways},
    };
    return actions;
}

// -- Locators and places

void SXZoroView::setPlayRangeStartToCurrentPosition() {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return;
    arrangement->setPlayRangeStartTime(getCurrentPosition());
    arrangement->snapPlayRangeStart(getQuantizeQuanta());
    redrawHorizontalRuler();
}

// A cycle that is playing would run beyond its new end.
void SXZoroView::setPlayRangeEndToCurrentPosition() {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return;
    arrangement->setPlayRangeEndTime(getCurrentPosition());
    arrangement->snapPlayRangeEnd(getQuantizeQuanta());
    SXTransportServices* transport = SXTransportServices::get();
    if (transport->isPlaying() && ZKAudioTimeManager::getDefaultTimeManager()->getCycleMode() == 1) {
        transport->stopPlaying();
        setCurrentPosition(arrangement->getArrPlayRangeStartPos());
        transport->goOnPlaying();
    }
    redrawHorizontalRuler();
}

void SXZoroView::zoomToAllNotes() {
    const ZKRect visibleRect = getVisibleRect();
    if (_representationBounds.width <= 0 || _representationBounds.height <= 0)
        return;
    zoomBy(visibleRect.width / _representationBounds.width, visibleRect.height / _representationBounds.height,
           ZoomsVertically | ZoomsHorizontally);
    scrollRectToVisible(_representationBounds);
}

const ZKActionTable<SXZoroView>& SXZoroView::getPlaceActions() {
    static const Actions actions = {
        {"SXScrollToRightLocatorAction",
         [](SXZoroView& view) {
             if (const SXArrangement* arrangement = view.getArrangement())
                 view.scrollToTime(AtRight, arrangement->getArrPlayRangeEndPos());
         },
         ZKAlways},
        {"SXScrollToLeftLocatorAction ", // with the blank, as everybody sends it
         [](SXZoroView& view) {
             if (const SXArrangement* arrangement = view.getArrangement())
                 view.scrollToTime(AtLeft, arrangement->getArrPlayRangeStartPos());
         },
         ZKAlways},
        {"SXSetPlayRangeStartToCurrentPositionAction", &SXZoroView::setPlayRangeStartToCurrentPosition, ZKAlways},
        {"SXSetPlayRangeEndToCurrentPositionAction", &SXZoroView::setPlayRangeEndToCurrentPosition, ZKAlways},
        {"SXSetLocatorsToEncloseSelectionQuantizedAction",
         [](SXZoroView& view) { view.setLocatorsToEncloseSelection(true); }, ZKAlways},
        {"SXSetLocatorsToEncloseSelectionExactAction",
         [](SXZoroView& view) { view.setLocatorsToEncloseSelection(false); }, ZKAlways},
        {"SXScrollToCurrentPositionAction", &SXZoroView::revealPlayPosition},
        {"ZKZoomToViewSize", &SXZoroView::zoomToAllNotes},
    };
    return actions;
}
