// Where the tracks lie, which is the current one, and what their headers do with them.

#include "Common/Application/Arrangement/SXArrangementMelodyRep.h"
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <cmath>

// -- Places

int32_t SXArrangementView::getTrackTop(const SXArrangementMelodyRep* track, bool withDragOffset) const {
    // Exact heights are added and the sum is rounded once, so errors don't pile up. Two tracks of
    // 30.4 pixels put the third at 60.8, rounded to 61, where rounding each would give 60.
    float top = 0;
    for (const SXArrangementMelodyRep* other : _trackReps) {
        // The offset applies only to the track dragged by its header, and only for callers that
        // ask for it; the places of the others don't depend on it.
        if (other == track)
            return ZKTruncate(top + (withDragOffset && track == _dragTargetRep ? _dragOffset : 0) + 0.5F);
        top += getExactHeight(other);
    }
    // A track that isn't in the list gets the top of the view.
    return 0;
}

int32_t SXArrangementView::getTrackBottom(const SXArrangementMelodyRep* track) const {
    return getTrackTop(track, false) + ZKTruncate(getExactHeight(track));
}

// The common height times the track's own factor: 80 with a factor of 1.5 gives 120. Zooming
// changes only the common height and so keeps the proportions.
float SXArrangementView::getExactHeight(const SXArrangementMelodyRep* track) const {
    return static_cast<float>(_trackHeight) * track->getHeightFactor();
}

bool SXArrangementView::isPointInTrack(ZKPoint point, const SXArrangementMelodyRep* track) const {
    // The top belongs to the track and the bottom doesn't, so a point on a border is never in two
    // tracks. A null track contains no point.
    return track && point.y >= static_cast<float>(getTrackTop(track, false)) &&
           point.y < static_cast<float>(getTrackBottom(track));
}

SXArrangementMelodyRep* SXArrangementView::getTrackRepresentationAt(float y) const {
    for (SXArrangementMelodyRep* track : _trackReps)
        if (isPointInTrack({0, y}, track))
            return track;
    return nullptr;
}

// -- The current track

void SXArrangementView::selectTrackAtIndex(int32_t index) {
    // Any index may be passed; one outside the list changes nothing.
    if (index < 0 || index >= _trackReps.getCount())
        return;
    if (setCurrentRepresentation(_trackReps[index]))
        redrawVerticalRuler();
    selectionDidChange(true);
}

void SXArrangementView::selectNextTrack() { selectTrackBeside(1); }

void SXArrangementView::selectPreviousTrack() { selectTrackBeside(-1); }

/// Round about.
void SXArrangementView::selectTrackBeside(int32_t distance) {
    const int32_t index = _trackReps->getIndexOfObjectIdenticalTo(_currentRepresentation);
    // Without a current track there is nothing to start from.
    if (index < 0)
        return;
    // Adding the count keeps the dividend from becoming negative. With three tracks, going back
    // from the first gives (0 - 1 + 3) % 3 = 2, the last one.
    const int32_t next = (index + distance + _trackReps.getCount()) % _trackReps.getCount();
    selectTrackAtIndex(next);
    const SXArrangementMelodyRep* track = _trackReps[next];
    // One pixel wide at the present left edge, so that this scrolls up or down but never sideways.
    scrollRectToVisible({getVisibleRect().x, static_cast<float>(getTrackTop(track, false)), 1, getExactHeight(track)});
}

void SXArrangementView::updateAudibleTracks() {
    if (_arrangement)
        _arrangement->setAudibleTracks(nullptr);
}

// -- For the headers

bool SXArrangementView::findTrackBorderAt(float y) {
    constexpr float reach = 5;
    // The result is kept for resizeTrackAtBorder, which therefore needs this call first. A border
    // belongs to the track above it, and the first one within reach wins.
    _borderTrackRep = nullptr;
    for (SXArrangementMelodyRep* track : _trackReps)
        if (!_borderTrackRep && std::abs(static_cast<float>(getTrackBottom(track)) - y) < reach)
            _borderTrackRep = track;
    return _borderTrackRep;
}

void SXArrangementView::resizeTrackAtBorder(float distance) {
    // A move that would make the track too low is refused as a whole and not shortened to the
    // smallest height.
    if (!_borderTrackRep ||
        static_cast<float>(_borderTrackRep->getTrackHeight()) + distance < static_cast<float>(smallestTrackHeight))
        return;
    resizeTrack(_borderTrackRep, distance);
}

/// What lies below moves along.
void SXArrangementView::resizeTrack(SXArrangementMelodyRep* resizedTrack, float distance) {
    resizedTrack->resizeTrackBy(distance);
    resizedTrack->invalidate(ZTDisplayRep::Everything, ZTDisplayRep::SilentlyAll);
    // The tracks below keep their size and only shift, so their geometry is all that becomes
    // invalid.
    for (int32_t index = _trackReps.indexOf(resizedTrack) + 1; index < _trackReps.getCount(); ++index)
        _trackReps[index]->invalidate(ZTDisplayRep::Geometry, ZTDisplayRep::SilentlyAll);
    // updateFrame does its own redrawing when the view's size or origin changes. If it returns
    // false, for example because all tracks still fit in the space around the view, that has to be
    // done here.
    if (!updateFrame())
        redrawAllLater();
    setNeedsDisplay();
}

SXArrangementMelodyRep* SXArrangementView::selectTrackAt(float y) {
    // Remembered for the comparison below, since setCurrentRepresentation changes it.
    const ZTDisplayRep* formerTrack = _currentRepresentation;
    // Near a border there is no track to drag, because the press is meant for resizing. The
    // current track then stays the current one.
    _dragTargetRep = findTrackBorderAt(y) ? nullptr : getTrackRepresentationAt(y);
    if (_dragTargetRep)
        setCurrentRepresentation(_dragTargetRep);
    if (_dragTargetRep != formerTrack)
        selectionDidChange(true);
    return _dragTargetRep;
}

float SXArrangementView::getNeighbourTrackHeight(float direction) const {
    const int32_t index = _trackReps->getIndexOfObjectIdenticalTo(_dragTargetRep);
    const int32_t neighbour = direction < 0 ? index - 1 : index + 1;
    // Zero stands for no neighbour: nothing is dragged, there is no direction, or the track is
    // already at that end.
    if (index < 0 || direction == 0 || neighbour < 0 || neighbour >= _trackReps.getCount())
        return 0;
    return std::trunc(getExactHeight(_trackReps[neighbour]));
}

void SXArrangementView::setDragOffset(float offset) {
    if (!_dragTargetRep || offset == _dragOffset)
        return;
    // Only shifts where the dragged track is drawn. The order stays the same until
    // moveDraggedTrackBy.
    _dragOffset = offset;
    _dragTargetRep->invalidate(ZTDisplayRep::Geometry, ZTDisplayRep::SilentlyAll);
    redrawAllLater();
    setNeedsDisplay();
}

// Tracks without a melody have no place here, but one in the phrase.
void SXArrangementView::moveDraggedTrackBy(int32_t steps) {
    const int32_t index = _trackReps->getIndexOfObjectIdenticalTo(_dragTargetRep);
    SXTrack* track = _dragTargetRep ? _dragTargetRep->getTrack() : nullptr;
    if (!_arrangement || !track || index + steps < 0 || index + steps >= _trackReps.getCount())
        return;
    // Holds the representation while it is out of the list, between its removal and its insertion.
    const ZKRef<SXArrangementMelodyRep> movedTrack = _dragTargetRep;
    _arrangement->setupAudioMixer();
    // Takes the phrase's index of the track at the target place, as places here and there can
    // differ. If the phrase's second track has no melody, moving the first one down by one aims at
    // index 2, not 1. It must be read before the list changes.
    _arrangement->_resortTrackToIndex(track, _trackReps[index + steps]->getTrack()->getIndex());
    _arrangement->updateMixerTrackOrder();
    _trackReps.removeAtIndex(index);
    // After the removal the same number is right in both directions: moving A in A, B, C by two
    // leaves B, C, and inserting at 2 gives B, C, A.
    _trackReps.insert(movedTrack, index + steps);
    invalidateRepresentations(ZTDisplayRep::Geometry, ZTDisplayRep::SilentlyAll);
    redrawAllLater();
    setNeedsDisplay();
}
