/*
 * Gathers the notes and kinds of change that arrive during an undo or redo, and handles them in
 * one go before the replay ends. The start notification creates the collection, the observer
 * methods fill it, and the finish notification processes and discards it; outside a replay it is
 * null and changes merely pass through. Processing first brings the tables up to date for all
 * changes and then the display. Since notes and kinds are collected separately, each kind is
 * applied to all collected notes.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelodyChangedNotes.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// Undo and redo replay an edit setter by setter. The melody collects what they change, and brings all that depends on
// it up to date once, when the replay is about to end.

const ZKNotificationTable<SXMelody>& SXMelody::getNotifications() {
    // Made once and shared by all melodies, which is why the handlers take the melody as an
    // argument.
    static const ZKNotificationTable<SXMelody> notifications = {
        {"ZKUndoManagerWillPerformNotification"_zk,
         [](SXMelody& melody, ZKNotification* notification) {
             melody.beginCollectingChanges(notification->getSender());
         }},
        {"ZKUndoManagerWillFinishPerformingNotification"_zk, &SXMelody::endCollectingChanges},
        {"ZKAudioTimeManagerDidStopPlayingNotification"_zk,
         [](SXMelody& melody) { melody._playValues->melodyTargetPitch = -1; }},
    };
    return notifications;
}

void SXMelody::handleNotification(ZKNotification* notification) {
    getNotifications().answer(this, notification);
    Inherited::handleNotification(notification);
}

void SXMelody::beginCollectingChanges(ZKObject* undoManager) {
    // Replays must not overlap: a second start would throw away what the first has collected.
    ZKAssert(_changedNotes == 0);
    _changedNotes = std::make_unique<ChangedNotes>();
    _changedNotes->undoManager = undoManager;
}

// Collection starts for any undo manager that sends the notification; this tells whether it is the
// melody's own.
bool SXMelody::isBeingBroughtBack() { return _changedNotes && _changedNotes->undoManager == getUndoManager(); }

namespace {

/// Another program may have shortened a sound since the step, which knows its former end.
void followEndsOfSounds(SXMelody* melody) {
    const auto follow = [melody] {
        for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(melody->getAllWaveSegments()))
            if (segment->getSourceWave())
                segment->followEndOfSourceWave();
    };
    // The adjustment belongs to the replay and must not become an undo step of its own.
    ZKWorkWithoutUndo(melody->getUndoManager(), follow);
}

} // namespace

void SXMelody::endCollectingChanges() {
    // A finish without a start has nothing to process.
    if (!_changedNotes)
        return;
    // Discards the collection however the method is left. It must outlast the processing, which
    // reads its lists and its flag.
    const ZKScopeExit endOfCollection([this] { _changedNotes = nullptr; });
    // Runs while the collection still exists, so changes caused by shortened sounds are handled
    // together with the others.
    if (isBeingBroughtBack())
        followEndsOfSounds(this);
    processCollectedChanges(_changedNotes->notes, _changedNotes->kinds);
}

void SXMelody::observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) {
    if (_changedNotes) {
        _changedNotes->add(ZKCast<SXMelodyNote>(sender));
        // A kind is kept once, however many notes report it; the processing asks only whether it
        // occurred.
        _changedNotes->kinds->addObjectIfAbsent(kind);
    }
    Inherited::observedObjectDidChange(sender, kind);
}

void SXMelody::didChangeWithKind(ZKModelObjectChangeKind* kind) {
    // A change of the lists is kept as a flag, apart from the kinds that the notes report.
    if (_changedNotes && (kind == getNoteListDidChangeKind() || kind == getWaveSegmentListDidChangeKind()))
        _changedNotes->noteListDidChange = true;
    Inherited::didChangeWithKind(kind);
}

/// In the order of the melody, and without those that are gone.
ZKList* SXMelody::getRemainingNotes(ZKList* notes) {
    // A replay may have removed notes that changed earlier in it. They are recognised by another
    // melody, or none, or by a negative index: 4, -1, 2 becomes 2, 4.
    std::vector<std::pair<int32_t, SXMelodyNote*>> places;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (note->getMelody() == this)
            places.emplace_back(note->getIndexInContext(false), note);
    std::sort(places.begin(), places.end());
    ZKRef<ZKList> remainingNotes = ZKNew<ZKList>();
    for (auto [index, note] : places)
        if (index >= 0)
            remainingNotes->addObject(note);
    return remainingNotes.autorelease();
}

void SXMelody::processCollectedChanges(ZKList* changedNotes, ZKList* changeKinds) {
    struct Reaction {
        ZKModelObjectChangeKind* kind;
        SXNoteChange change;
    };
    // The order of this table is the order in which the changes are handled. A changed wish for a
    // transition is treated as a change of the note list.
    const Reaction reactions[] = {
        {SXMelodyNote::getPitchDidChangeKind(), SXPitchChange},
        {SXMelodyNote::getOriginalPitchDidChangeKind(), SXDetectedPitchChange},
        {SXMelodyNote::getAmpDidChangeKind(), SXAmplitudeChange},
        {SXMelodyNote::getMuteStateDidChangeKind(), SXMuteChange},
        {SXMelodyNote::getFormantDidChangeKind(), SXFormantChange},
        {SXMelodyNote::getPitchTransitionDidChangeKind(), SXPitchTransitionChange},
        {SXMelodyNote::getNoteCurveAlignDidChangeKind(), SXPitchCurveChange},
        {SXMelodyNote::getWantsTransitionDidChangeKind(), SXNoteListChange},
        {SXMelodyNote::getNoteTimeDidChangeKind(), SXTimingChange},
    };

    const ZKRef<ZKList> notes = getRemainingNotes(changedNotes);
    std::vector<std::pair<SXNoteChange, ZKRef<ZKList>>> changes;
    const bool noteListDidChange = _changedNotes && _changedNotes->noteListDidChange;
    // Stands before all other changes, so both passes below deal with the list first. The copy
    // matters because `notes` may grow in the loop.
    if (noteListDidChange)
        changes.emplace_back(SXNoteListChange, ZKList::createWithList(notes));
    for (auto [kind, change] : reactions) {
        if (!changeKinds->containsObjectIdenticalTo(kind))
            continue;
        // A transition leads into the next note.
        if (kind == SXMelodyNote::getWantsTransitionDidChangeKind() && notes->getCount() > 0)
            if (SXMelodyNote* next = notes->getLastObject<SXMelodyNote>()->getNextNoteInSegment())
                notes->addObject(next);
        // Each change keeps the notes as they are now; a note added in a later round does not get
        // into it.
        changes.emplace_back(change, ZKList::createWithList(notes));
    }

    // What is shown asks the tables for times: it comes when they know of everything.
    for (const auto& [change, concernedNotes] : changes)
        notesDidChange(concernedNotes, change, SXUpdateTables);
    // Between the two passes, so that the representations are renewed with finished tables and
    // before single notes are displayed again.
    if (noteListDidChange) {
        if (areAllSourceWavesDetected())
            _isPitchSummaryValid = false;
        updateRepresentations();
    }
    for (const auto& [change, concernedNotes] : changes)
        notesDidChange(concernedNotes, change, SXUpdateDisplay);
    // If the note list changed, the pass above has already displayed these notes for that reason.
    if (!noteListDidChange && changeKinds->containsObjectIdenticalTo(SXMelodyNote::getDummyChangeKind()))
        notesDidChange(notes, SXNoteListChange, SXUpdateDisplay); // groups are only seen
    if (noteListDidChange)
        logNotesOutOfOrder();
}

// A diagnosis after list changes, which alters nothing. It logs each place where a note's anchor
// lies before that of its predecessor, and then the whole sequence if there was one.
void SXMelody::logNotesOutOfOrder() {
    bool isInOrder = true;
    SXMelodyNote* previous = nullptr;
    int32_t index = 0;
    for (SXMelodyNote* note : _melodyNotes) {
        // Equal times are in order. Anchors at 1, 1.5 and 1.2 report index 2.
        if (previous && note->getTimeAnchorPlayTime() < previous->getTimeAnchorPlayTime()) {
            ZKLog("    Note sequence inconsistency at note  %d", index);
            isInOrder = false;
        }
        previous = note;
        ++index;
    }
    if (isInOrder)
        return;
    index = 0;
    for (SXMelodyNote* note : _melodyNotes)
        ZKLog("%d  %f  %f      %d", index++, note->getTimeAnchorPlayTime(), note->getTimeAnchorInSourceWave(),
              static_cast<int32_t>(reinterpret_cast<uintptr_t>(note)));
}
