/*
 * Sets a segment up and takes it down, announces when only its source wave still holds it, and
 * keeps the list of segments whose tables wait for an update. That list is shared and retains
 * nothing, so a flag in each segment tells whether it is listed, and a segment has to leave the
 * list before it goes.
 */
#include "Common/Model/Melody/Segments/SXWaveSegment.h"

#include "Common/Model/Melody/Notes/SXBezierTimeModifier.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXTransformationFilter.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <unordered_set>

// Called by name, _markAsChanged reaches changeNothing, which has an empty body, and not the
// method of that name.
ZK_DESCRIBE(SXWaveSegment)
    .method<&SXWaveSegment::_addNote>("_addNote")
    .method<&SXWaveSegment::_insertNoteAtIndex>("_insertNoteAtIndex")
    .method<&SXWaveSegment::_removeNote>("_removeNote")
    .method<&SXWaveSegment::_setNotes>("_setNotes")
    .method<&SXWaveSegment::_setSourceWave>("_setSourceWave")
    .method<&SXWaveSegment::_setMelody>("_setMelody")
    .method<&SXWaveSegment::_setPlayAlgorithm>("_setPlayAlgorithm")
    .method<&SXWaveSegment::changeNothing>("_markAsChanged")
    .method<&SXWaveSegment::_setTimeOffsetToSourceWaveAndDuration>("_setTimeOffsetToSourceWaveAndDuration");

ZKString* SXWaveSegment::getDidBecomeUnusedNotificationName() { return "SXWaveSegmentDidBecomeUnusedNotification"_zk; }

// -- Life

void SXWaveSegment::initObject() {
    Inherited::initObject();
    _notes = makeNoteList(nullptr);
    _timeModifier = ZKNew<SXBezierTimeModifier>();
    _playSegment = ZKNew<SXPlaySegStruct>();
    _playAlgorithm = SXPlayAlgorithmParams::createPlain();
}

void SXWaveSegment::releaseObjects() {
    // The waiting list doesn't retain the segment, so a flush would otherwise reach one that is
    // gone.
    stopAwaitingTableUpdate();
    _timeModifier->removeAllSegments();
    Inherited::releaseObjects();
}

// The source wave holds its segments. When nobody else does, it may let this one go. The notification holds the
// segment, too, and lets go of it in turn.
void SXWaveSegment::release() {
    // Posting retains the segment and releases it again: the count goes from 1 to 2 and back,
    // which looks like the last but one release once more. Remembering the segment keeps that
    // inner release from posting again.
    static thread_local const SXWaveSegment* announcedSegment = nullptr;
    // Read before the release, since the segment may no longer exist after it.
    const bool isLastButOne = getRetainCount() == 2 && announcedSegment != this;
    Inherited::release();
    // The first test must stay first: where the count was not 2, the release may have destroyed
    // the segment, and no member may be read. The last one makes sure that the reference which is
    // left can be the source wave's.
    if (!isLastButOne || !_sourceWave || !_sourceWave->getWaveSegments()->containsObjectIdenticalTo(this))
        return;
    announcedSegment = this;
    const ZKScopeExit forget([] { announcedSegment = nullptr; });
    ZKNotificationCenter::getDefaultCenter()->postNotification(getDidBecomeUnusedNotificationName(), this, nullptr,
                                                               ZKPostNow);
}

ZKUndoManager* SXWaveSegment::getUndoManager() {
    ZKUndoManager* undoManager = _melody ? _melody->getUndoManager() : nullptr;
    return undoManager ? undoManager : Inherited::getUndoManager();
}

bool SXWaveSegment::isDetected() const { return _sourceWave && _sourceWave->isDetected(); }

// Each note holds its segment, so the segment does not hold its notes.
ZKRef<ZKList> SXWaveSegment::makeNoteList(ZKList* notes) {
    ZKRef<ZKList> result = ZKNew<ZKList>();
    result->setDoesNotRetainObjects();
    std::unordered_set<SXMelodyNote*> present; // damaged archives may hold a note twice
    // The first occurrence keeps its place: A, B, A becomes A, B.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (present.insert(note).second)
            result->addObject(note);
    return result;
}

// -- Waiting for an update

ZKList* SXWaveSegment::getSegmentsAwaitingTableUpdate() {
    static ZKList* segments = [] {
        ZKList* list = ZKNew<ZKList>().detach();
        list->setDoesNotRetainObjects();
        return list;
    }();
    return segments;
}

void SXWaveSegment::awaitTableUpdate() {
    // The exchange answers the former flag, so a segment that already waits isn't added twice. One
    // whose sound is missing is never listed, and its flag stays as it was.
    if (!_sourceWaveMissing && !std::exchange(_isAwaitingTableUpdate, true))
        getSegmentsAwaitingTableUpdate()->addObject(this);
}

void SXWaveSegment::stopAwaitingTableUpdate() {
    if (std::exchange(_isAwaitingTableUpdate, false))
        getSegmentsAwaitingTableUpdate()->removeObjectIdenticalTo(this);
}

void SXWaveSegment::flushPendingTableUpdates() {
    // Asks for the last segment anew each time, so the list may change during an update. The loop
    // relies on updateTables taking its segment off the list; one that stayed would come up again
    // without end.
    while (auto* segment = static_cast<SXWaveSegment*>(getSegmentsAwaitingTableUpdate()->getLastObject()))
        segment->updateTables();
}
