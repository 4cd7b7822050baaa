/*
 * Stores a marker's title and its range twice, in seconds and in quanta; _base says which pair
 * counts. Positions in quanta are turned into seconds by the time track at each call, so they
 * follow its bar map. The setters go through change, which registers the undo and tells of the
 * change, while decoding writes the fields directly.
 */
#include "Common/Model/Time/SXTimeMarker.h"

#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <cmath>

ZK_DESCRIBE(SXTimeMarker)
    .method<&SXTimeMarker::_setTitle>("_setTitle")
    .method<&SXTimeMarker::_setStartTime>("_setStartTime")
    .method<&SXTimeMarker::_setEndTime>("_setEndTime")
    .method<&SXTimeMarker::_setStartQuanta>("_setStartQuanta")
    .method<&SXTimeMarker::_setEndQuanta>("_setEndQuanta")
    .method<&SXTimeMarker::_setBase>("_setBase");

ZKModelObjectChangeKind* SXTimeMarker::timeMarkerDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("timeMarkerDidChangeKind"_zk);
    return kind;
}

ZKModelObject* SXTimeMarker::getSuperobject() { return _timeTrack; }

// -- Stored values

template <auto Setter, class Member, class Value>
void SXTimeMarker::change(Member& member, const Value& value) {
    // The old value has to be registered before it is overwritten. Undoing calls the same setter,
    // which in turn registers the value it replaces.
    registerUndo<Setter>(member);
    member = value;
    didChangeWithKind(timeMarkerDidChangeKind());
}

void SXTimeMarker::_setTitle(ZKString* title) {
    change<&SXTimeMarker::_setTitle>(_title, title);
    // Here the marker itself is the object; the time track posts the same name with itself when
    // markers come or go.
    ZKNotificationCenter::getDefaultCenter()->postNotification("SXTimeMakerDidChangeNotification"_zk, this);
}

void SXTimeMarker::_setStartTime(double time) { change<&SXTimeMarker::_setStartTime>(_startTime, time); }

void SXTimeMarker::_setEndTime(double time) { change<&SXTimeMarker::_setEndTime>(_endTime, time); }

void SXTimeMarker::_setStartQuanta(int32_t quanta) { change<&SXTimeMarker::_setStartQuanta>(_startQuanta, quanta); }

void SXTimeMarker::_setEndQuanta(int32_t quanta) { change<&SXTimeMarker::_setEndQuanta>(_endQuanta, quanta); }

// Converts nothing: from here on the other pair of fields counts, with whatever was stored there
// last.
void SXTimeMarker::_setBase(SXTimeMarkerBase base) { change<&SXTimeMarker::_setBase>(_base, base); }

void SXTimeMarker::setUniqueTitle(ZKString* title) {
    if (!title || title->getLength() == 0)
        title = "Marker"_zk;
    ZKString* uniqueTitle = title;
    // Reads uniqueTitle by reference, so each round tests the newest one. The marker's own title
    // doesn't count as taken, and without a time track none does.
    const auto isTaken = [&] {
        const SXTimeMarker* other = _timeTrack ? _timeTrack->getTimeMarkerWithName(uniqueTitle) : nullptr;
        return other && other != this;
    };
    // The number goes behind the title asked for, not behind the last attempt: if others have
    // "Verse" and "Verse 1", this one becomes "Verse 2".
    for (int32_t number = 1; isTaken(); ++number)
        uniqueTitle = ZKString::createWithFormat("%@ %i", title, number);
    _setTitle(uniqueTitle);
}

// -- Positions

double SXTimeMarker::getTimeForQuanta(int32_t quanta) const {
    ZKAssert(_timeTrack);
    return _timeTrack->getTimeForQuanta(quanta);
}

double SXTimeMarker::getStartTime() const {
    return _base == SXTimeMarkerInQuanta ? getTimeForQuanta(_startQuanta) : _startTime;
}

double SXTimeMarker::getEndTime() const {
    return _base == SXTimeMarkerInQuanta ? getTimeForQuanta(_endQuanta) : _endTime;
}

void SXTimeMarker::setStartPositionQuanta(int32_t quanta) {
    // Only a marker in seconds needs the time track here; quanta are stored as they come, even
    // before the marker has one.
    if (_base == SXTimeMarkerInSeconds)
        _setStartTime(getTimeForQuanta(quanta));
    else
        _setStartQuanta(quanta);
}

void SXTimeMarker::setEndPositionQuanta(int32_t quanta) {
    if (_base == SXTimeMarkerInSeconds)
        _setEndTime(getTimeForQuanta(quanta));
    else
        _setEndQuanta(quanta);
}

// -- Archives

void SXTimeMarker::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("SXTimeMarker"_zk, 1);
    coder->encodeObject(_title);
    coder->encodeDouble(_startTime);
    coder->encodeDouble(_endTime);
    coder->encodeInt(_startQuanta);
    coder->encodeInt(_endQuanta);
    coder->encodeInt(_base);
    // Belongs to version 1 and comes last; initWithCoder doesn't look for it in older archives.
    coder->encodeObjectReference(_timeTrack);
}

void SXTimeMarker::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _title = coder->decodeObjectOfKind<ZKString>();
    _startTime = coder->decodeDouble();
    _endTime = coder->decodeDouble();
    _startQuanta = coder->decodeInt();
    _endQuanta = coder->decodeInt();
    // Any number but that of seconds is read as quanta, so that damaged data gives no base outside
    // the enum.
    _base = coder->decodeInt() == SXTimeMarkerInSeconds ? SXTimeMarkerInSeconds : SXTimeMarkerInQuanta;
    if (coder->getVersionForClassname("SXTimeMarker"_zk) >= 1)
        coder->decodeObject(); // the time track knows its markers, and tells them
    if (!std::isfinite(_startTime) || !std::isfinite(_endTime))
        coder->setFailureReason("Damaged data: a marker's time is no number."_zk);
}
