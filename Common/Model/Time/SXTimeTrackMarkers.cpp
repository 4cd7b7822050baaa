/*
 * Inserts markers into a track in order of start time, and looks them up by time, title or index.
 */
#include "Common/Model/Time/SXTimeMarker.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Text/ZKString.h"

void SXTimeTrack::addTimeMarker(SXTimeMarker* marker) {
    marker->setTimeTrack(this); // it may need the map to know its start
    const double startTime = marker->getStartTime();
    // Markers with the same start time keep their order of arrival: a new one at 2.0 among 1.0,
    // 2.0 and 3.0 gets index 2.
    int32_t index = 0;
    while (index < _timeMarkers.getCount() && _timeMarkers[index]->getStartTime() <= startTime)
        ++index;
    // The track was set only for reading the start time, and the insertion gets a marker without
    // one.
    marker->setTimeTrack(nullptr);
    _insertTimeMarkerAtIndex(marker, index);
}

bool SXTimeTrack::hasNoTimeMarkerAtTime(double time) const {
    for (const SXTimeMarker* marker : _timeMarkers)
        if (marker->getStartTime() == time)
            return false;
    return true;
}

SXTimeMarker* SXTimeTrack::getTimeMarkerWithName(ZKString* name) const {
    for (SXTimeMarker* marker : _timeMarkers)
        if (marker->getTitle() && marker->getTitle()->isEqual(name))
            return marker;
    return nullptr;
}

SXTimeMarker* SXTimeTrack::getTimeMarkerAtIndex(int32_t index) const {
    return index >= 0 && index < _timeMarkers.getCount() ? _timeMarkers[index] : nullptr;
}
