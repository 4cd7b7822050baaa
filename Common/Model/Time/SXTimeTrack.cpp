/*
 * Holds what a time track stores: bar positions, markers, the detection state and the mixer track,
 * along with the click that is derived from them. The edits register their inverse first, then
 * change the value, then tell of it; those of bar positions also invalidate places before they
 * tell. Reading an archive takes three steps: initWithCoder fetches the values,
 * finishDecodingWithCoder sorts and connects them, and awakeFromCoder sets up the click again.
 */
#include "Common/Model/Time/SXTimeTrack.h"

#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeMarker.h"
#include "Common/Model/Time/SXTimeTrackClient.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>

// Stored values and archives.

ZK_DESCRIBE(SXTimeTrack)
    .method<&SXTimeTrack::_addBarPosition>("_addBarPosition")
    .method<&SXTimeTrack::_insertBarPositionAtIndex>("_insertBarPositionAtIndex")
    .method<&SXTimeTrack::_resortBarPositionToIndex>("_resortBarPositionToIndex")
    .method<&SXTimeTrack::_removeBarPosition>("_removeBarPosition")
    .method<&SXTimeTrack::_setBarPositions>("_setBarPositions")
    .method<&SXTimeTrack::_setArrangement>("_setArrangement")
    .method<&SXTimeTrack::_setDetectionState>("_setDetectionState")
    .method<&SXTimeTrack::_setMixerTrack>("_setMixerTrack")
    .method<&SXTimeTrack::_setClickTable>("_setClickTable")
    .method<&SXTimeTrack::_insertTimeMarkerAtIndex>("_insertTimeMarkerAtIndex")
    .method<&SXTimeTrack::_removeTimeMarker>("_removeTimeMarker");

namespace {

// initWithCoder chooses what to read by this number. When encodeWithCoder writes other values, it
// has to rise, and the reading needs a case for it.
constexpr int32_t archiveVersion = 7;

/// The click has no limits: it sounds wherever somebody plays.
constexpr double clickRange = 10000;

int32_t compareStartTimes(ZKObject* a, ZKObject* b, void*) {
    const double first = static_cast<SXBarTimeDefinition*>(a)->getExternalTime();
    const double second = static_cast<SXBarTimeDefinition*>(b)->getExternalTime();
    return first < second ? -1 : first > second ? 1 : 0;
}

} // namespace

// One for all callers, made at the first call. The static is a plain pointer, so nothing is
// destroyed when the program ends.
SXTimeTrack* SXTimeTrack::getDefaultTimeTrack() {
    static SXTimeTrack* const timeTrack = ZKNew<SXTimeTrack>().detach();
    return timeTrack;
}

ZKModelObjectChangeKind* SXTimeTrack::timeTrackDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("timeTrackDidChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* SXTimeTrack::mixerTrackWasExchangedKind() {
    static ZKModelObjectChangeKind* const kind =
        ZKModelObjectChangeKind::createWithName("mixerTrackWasExchangedKind"_zk);
    return kind;
}

void SXTimeTrack::initObject() {
    Inherited::initObject();
    _clickPlaySegment = ZKNew<SXPlaySegStruct>();
    _clickPlaySegment->change([](SXPlaySegment& segment) {
        segment.activeStart = -clickRange;
        segment.activeEnd = clickRange;
        segment.playMode = SXPlaySegment::Click;
    });
    _clickProcessor = ZKNew<SXSonopticProcessor>();
    _clickProcessor->addSegment(_clickPlaySegment);
    // A new map gets one bar position at once, because getFirstBarPosition and getLastBarPosition
    // rely on there being one. initWithCoder counts on it too.
    const ZKRef<SXBarTimeDefinition> barPosition = ZKNew<SXBarTimeDefinition>();
    _addBarPosition(barPosition);
    barPosition->_setIsNewDefinitionSequenceStart(true);
    rebuildClickTable();
}

// Others may keep a bar position, a marker or a client longer than the time track.
void SXTimeTrack::releaseObjects() {
    for (SXBarTimeDefinition* barPosition : _barPositions)
        barPosition->_setTimeTrack(nullptr);
    for (SXTimeMarker* marker : _timeMarkers)
        marker->setTimeTrack(nullptr);
    for (SXTimeTrackClient* client : _clients)
        client->_timeTrack = nullptr;
    Inherited::releaseObjects();
}

// Markers are not among them; they reach their time track by their own pointer.
ZKList* SXTimeTrack::getSubobjects() { return _barPositions; }

// Only bar positions tell of such changes.
void SXTimeTrack::observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) {
    // The second test passes over bar positions that belong to another time track or to none. The
    // inherited method hears of every change either way.
    if (kind == SXBarTimeDefinition::barTimeDefinitionDidChangeKind() && sender->getSuperobject() == this)
        didChangeWithKind(timeTrackDidChangeKind());
    Inherited::observedObjectDidChange(sender, kind);
}

// -- Bar positions

SXBarTimeDefinition* SXTimeTrack::getFirstBarPosition() const { return _barPositions[0]; }

// Needs at least one bar position; in an empty map the index would be -1.
SXBarTimeDefinition* SXTimeTrack::getLastBarPosition() const { return _barPositions[_barPositions.getCount() - 1]; }

void SXTimeTrack::_addBarPosition(SXBarTimeDefinition* barPosition) {
    _insertBarPositionAtIndex(barPosition, _barPositions.getCount());
}

// Puts the bar position where it is told and doesn't look at its start time, so the caller has to
// keep the order.
void SXTimeTrack::_insertBarPositionAtIndex(SXBarTimeDefinition* barPosition, int32_t index) {
    registerUndo<&SXTimeTrack::_removeBarPosition>(barPosition);
    _barPositions->insertObjectAtIndex(barPosition, index);
    barPosition->_setTimeTrack(this);
    // Those before the index keep their places. This comes before the change is told, so that
    // whoever asks for times in response doesn't get old ones.
    invalidatePlacesFrom(index);
    didChangeWithKind(timeTrackDidChangeKind());
}

void SXTimeTrack::_resortBarPositionToIndex(SXBarTimeDefinition* barPosition, int32_t index) {
    const int32_t oldIndex = getIndexOfBarPosition(barPosition);
    registerUndo<&SXTimeTrack::_resortBarPositionToIndex>(barPosition, oldIndex);
    _barPositions->moveObjectToIndex(barPosition, index);
    // A move shifts everything between both indexes: from 5 to 2 as well as from 2 to 5, all from
    // 2 on is out of date.
    invalidatePlacesFrom(std::min(index, oldIndex));
    didChangeWithKind(timeTrackDidChangeKind());
}

void SXTimeTrack::_removeBarPosition(SXBarTimeDefinition* barPosition) {
    const int32_t index = getIndexOfBarPosition(barPosition);
    // Keeps the bar position alive to the end of the method, even if the list held the last
    // reference. The index is taken before the removal because the undo needs it.
    const ZKRef<SXBarTimeDefinition> removed = barPosition;
    registerUndo<&SXTimeTrack::_insertBarPositionAtIndex>(barPosition, index);
    barPosition->_setTimeTrack(nullptr);
    _barPositions->removeObjectAtIndex(index);
    invalidatePlacesFrom(index);
    didChangeWithKind(timeTrackDidChangeKind());
}

void SXTimeTrack::_setBarPositions(ZKList* barPositions) {
    // The undo gets a list of its own, since inserting, moving and removing edit _barPositions in
    // place and would change a shared one.
    registerUndo<&SXTimeTrack::_setBarPositions>(ZKList::createWithList(_barPositions));
    // The old ones are let go before the new ones are taken: a bar position in both lists ends up
    // with this time track, while the other order would leave it with none.
    for (SXBarTimeDefinition* barPosition : _barPositions)
        barPosition->_setTimeTrack(nullptr);
    _barPositions = barPositions;
    for (SXBarTimeDefinition* barPosition : _barPositions)
        barPosition->_setTimeTrack(this);
    invalidatePlacesFrom(0);
    didChangeWithKind(timeTrackDidChangeKind());
}

// -- Other values

void SXTimeTrack::_setDetectionState(int32_t detectionState) {
    registerUndo<&SXTimeTrack::_setDetectionState>(_detectionState);
    _detectionState = detectionState;
    didChangeWithKind(timeTrackDidChangeKind());
}

void SXTimeTrack::_setMixerTrack(ZKAudioMixerTrack* mixerTrack) {
    registerUndo<&SXTimeTrack::_setMixerTrack>(_mixerTrack);
    _mixerTrack = mixerTrack;
    // Has a kind of its own, so that observers can tell an exchanged mixer track from a change of
    // the map.
    didChangeWithKind(mixerTrackWasExchangedKind());
}

void SXTimeTrack::_insertTimeMarkerAtIndex(SXTimeMarker* marker, int32_t index) {
    registerUndo<&SXTimeTrack::_removeTimeMarker>(marker);
    _timeMarkers->insertObjectAtIndex(marker, index);
    marker->setTimeTrack(this);
    timeMarkersDidChange();
}

void SXTimeTrack::_removeTimeMarker(SXTimeMarker* marker) {
    // Looks for this very object, so that another marker with equal values isn't taken for it.
    const int32_t index = _timeMarkers->getIndexOfObjectIdenticalTo(marker);
    const ZKRef<SXTimeMarker> removed = marker;
    registerUndo<&SXTimeTrack::_insertTimeMarkerAtIndex>(marker, index);
    marker->setTimeTrack(nullptr);
    _timeMarkers->removeObjectAtIndex(index);
    timeMarkersDidChange();
}

// Markers don't shape the bar map, so no places are invalidated here.
void SXTimeTrack::timeMarkersDidChange() {
    didChangeWithKind(timeTrackDidChangeKind());
    ZKNotificationCenter::getDefaultCenter()->postNotification("SXTimeMakerDidChangeNotification"_zk, this);
}

// -- Archives

void SXTimeTrack::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("SXTimeTrack"_zk, archiveVersion);
    // Written as a reference only. The order of these values is the order in which initWithCoder
    // reads them.
    coder->encodeObjectReference(_arrangement);
    coder->encodeObject(_barPositions);
    coder->encodeInt(_detectionState);
    coder->encodeObject(_mixerTrack);
    coder->encodeObject(_timeMarkers);
}

void SXTimeTrack::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    const int32_t version = coder->getVersionForClassname("SXTimeTrack"_zk);
    // Values that are no longer wanted still have to be read, or all that follow would be taken
    // from the wrong position. Version 3, for example, has only the bar positions and the bool;
    // version 5 has everything but the markers. What an archive lacks keeps its initial value.
    if (version >= 4)
        coder->decodeObject(); // the arrangement tells its time track
    // The bar position from initObject is about to be replaced, and mustn't go on pointing to this
    // time track.
    getFirstBarPosition()->_setTimeTrack(nullptr);
    _barPositions = coder->decodeObjectOfKind<ZKList>();
    if (version >= 2 && version <= 6)
        coder->decodeBool();
    if (version >= 4)
        _detectionState = coder->decodeInt();
    if (version >= 5)
        _mixerTrack = coder->decodeObjectOfKind<ZKAudioMixerTrack>();
    if (version >= 6)
        _timeMarkers = coder->decodeObjectOfKind<ZKList>();
}

void SXTimeTrack::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    if (!adoptDecodedBarPositions())
        coder->setFailureReason("Damaged data: a time track lacks its bar positions."_zk);
    // Markers drop the reference in their own archive, so this is where they get their time track.
    for (SXTimeMarker* marker : _timeMarkers)
        marker->setTimeTrack(this);
}

// False for a map without bar positions, and for one that shares them with itself or others.
bool SXTimeTrack::adoptDecodedBarPositions() {
    // The rest of the time track works by index, so the order in the archive isn't relied on.
    _barPositions->sortUsingFunction(compareStartTimes);
    invalidatePlacesFrom(0);
    for (SXBarTimeDefinition* barPosition : _barPositions) {
        // Finds a bar position that is listed twice as well: at its second turn it already has
        // this time track from the first.
        if (barPosition->getTimeTrack())
            return false;
        barPosition->_setTimeTrack(this);
    }
    // An empty list passes the loop untouched and is turned down here.
    return _barPositions.getCount() > 0;
}

void SXTimeTrack::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    // The click table isn't archived, so it is made anew from the decoded map.
    rebuildClickTable();
    // The mixer track may come from the archive, but the click processor was made in initObject
    // and isn't stored, so the two have to be joined again. Archives before version 5 bring no
    // mixer track.
    if (_mixerTrack)
        _mixerTrack->setOutProcessor(_clickProcessor);
}
