/*
 * Holds the Bezier segment of a note's time together with the chosen speed angle and the tempo
 * compensation, and takes care of their undo, change notices, copies and archives. The setters
 * register the old value before they overwrite it, and all but the one for the superobject then
 * announce the change. Changes inside the segment are announced as changes of the handle. Decoding
 * goes in stages: the object starts without a segment, reads or creates one, and at the end limits
 * its points and becomes its superobject.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"

#include "Common/Model/Time/SXMusicalTime.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXBezierTimeHandle)
    .method<&SXBezierTimeHandle::_setBezierSegment>("_setBezierSegment")
    .method<&SXBezierTimeHandle::_setManualEditedSpeedAngle>("_setManualEditedSpeedAngle")
    .method<&SXBezierTimeHandle::_setTempoCompensation>("_setTempoCompensation")
    .method<&SXBezierTimeHandle::_setSuperobject>("_setSuperobject");

ZKModelObjectChangeKind* SXBezierTimeHandle::getTimeHandleDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("timeHandleDidChangeKind"_zk);
    return kind;
}

void SXBezierTimeHandle::initObject() {
    Inherited::initObject();
    _bezierSegment = ZKNew<ZTBezierSegment>();
    _bezierSegment->_setSuperobject(this);
}

// The segment comes from the archive.
void SXBezierTimeHandle::initForDecoding(ZKCoder* coder) { Inherited::initObject(); }

// The segment's link is cut just while it still names this handle: another handle may have taken
// the segment over, and that link must stay.
void SXBezierTimeHandle::releaseObjects() {
    // The curve may hold the segment longer.
    if (_bezierSegment && _bezierSegment->getSuperobject() == this)
        _bezierSegment->forgetSuperobject();
    Inherited::releaseObjects();
}

// The values go into the segment that the new handle already has, so the two handles share no
// points. The result is autoreleased: a caller that keeps it must retain it.
SXBezierTimeHandle* SXBezierTimeHandle::copy() {
    ZKRef<SXBezierTimeHandle> handle = ZKNew<SXBezierTimeHandle>();
    handle->_bezierSegment->copyValuesFrom(_bezierSegment);
    handle->_manualEditedSpeedAngle = _manualEditedSpeedAngle;
    handle->_tempoCompensation = _tempoCompensation;
    return handle.autorelease();
}

// -- Undoable setters. No handle could be read again with a value that is no number.

void SXBezierTimeHandle::_setBezierSegment(ZTBezierSegment* segment) {
    // The segment must not be null. The old one is registered and loses its superobject before it
    // is replaced, or it would go on naming a handle that no longer uses it.
    registerUndo<&SXBezierTimeHandle::_setBezierSegment>(_bezierSegment);
    _bezierSegment->_setSuperobject(nullptr);
    _bezierSegment = segment;
    _bezierSegment->_setSuperobject(this);
    didChangeWithKind(getTimeHandleDidChangeKind());
}

void SXBezierTimeHandle::_setManualEditedSpeedAngle(double angle) {
    // A refused angle leaves no undo step and sends no notice. Finite angles are stored as they
    // come; limiting them is left to the edits.
    if (!std::isfinite(angle))
        return;
    registerUndoOnce<&SXBezierTimeHandle::_setManualEditedSpeedAngle>(_manualEditedSpeedAngle);
    _manualEditedSpeedAngle = angle;
    didChangeWithKind(getTimeHandleDidChangeKind());
}

void SXBezierTimeHandle::_setTempoCompensation(double compensation) {
    if (!std::isfinite(compensation))
        return;
    registerUndoOnce<&SXBezierTimeHandle::_setTempoCompensation>(_tempoCompensation);
    _tempoCompensation = compensation;
    didChangeWithKind(getTimeHandleDidChangeKind());
}

void SXBezierTimeHandle::_setSuperobject(ZKModelObject* superobject) {
    registerUndo<&SXBezierTimeHandle::_setSuperobject>(_superobject);
    _superobject = superobject;
}

// -- The segment below

ZKList* SXBezierTimeHandle::getSubobjects() { return ZKList::createWithObjects(_bezierSegment); }

// Who observes the handle thus needs one kind of change for both the points and the speed.
void SXBezierTimeHandle::observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) {
    if (sender == _bezierSegment && kind == ZTBezierSegment::getSegmentDidChangeKind())
        didChangeWithKind(getTimeHandleDidChangeKind());
    Inherited::observedObjectDidChange(sender, kind);
}

// -- Archives

void SXBezierTimeHandle::encodeWithCoder(ZKCoder* coder) {
    // The order of the values below is the order in which initWithCoder reads them. A further
    // value needs a higher version and a branch there.
    coder->setVersionForClassname("SXBezierTimeHandle"_zk, 4);
    coder->encodeObject(_bezierSegment);
    coder->encodeDouble(_manualEditedSpeedAngle);
    coder->encodeDouble(_tempoCompensation);
    coder->encodeObject(_superobject);
}

void SXBezierTimeHandle::initWithCoder(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("SXBezierTimeHandle"_zk);
    auto* const segment = coder->decodeObjectOfKind<ZTBezierSegment>();
    _bezierSegment = segment ? ZKRef<ZTBezierSegment>(segment) : ZKNew<ZTBezierSegment>();
    // Version 2 kept both values as floats. Older archives have neither, so the defaults of pi / 4
    // and 1 stay.
    if (version >= 3) {
        _manualEditedSpeedAngle = coder->decodeDouble();
        _tempoCompensation = coder->decodeDouble();
    } else if (version == 2) {
        _manualEditedSpeedAngle = coder->decodeFloat();
        _tempoCompensation = coder->decodeFloat();
    }
    // The failure is noted and reading goes on, so that the superobject's entry is still consumed.
    if (!std::isfinite(_manualEditedSpeedAngle) || !std::isfinite(_tempoCompensation))
        coder->setFailureReason("Damaged data: a time handle has no speed."_zk);
    // The note makes itself known when all is read.
    if (version >= 4)
        coder->decodeObject();
}

namespace {

/// No phrase lasts longer, and who draws or plays such a note would never come to an end.
void limitTimes(ZTBezierSegment* segment) {
    const auto limit = [](ZTBezierPoint point) {
        return ZTBezierPoint{std::clamp(point.x, -SXFarthestTime, SXFarthestTime),
                             std::clamp(point.y, -SXFarthestTime, SXFarthestTime)};
    };
    // All four points are read before one is written, so each limit applies to the decoded point,
    // whatever a setter may do to the others.
    const ZTBezierPoint points[] = {segment->getStartPoint(), segment->getStartControlPoint(),
                                    segment->getEndControlPoint(), segment->getEndPoint()};
    if (std::ranges::all_of(points, [&](ZTBezierPoint point) { return limit(point) == point; }))
        return;
    segment->setStartPoint(limit(points[0]));
    segment->setStartControlPoint(limit(points[1]));
    segment->setEndControlPoint(limit(points[2]));
    segment->setEndPoint(limit(points[3]));
}

} // namespace

void SXBezierTimeHandle::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    limitTimes(_bezierSegment);
    // The decoding steps before this one leave the segment without a link to the handle.
    _bezierSegment->_setSuperobject(this);
}
