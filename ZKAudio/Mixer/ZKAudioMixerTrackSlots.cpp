/*
 * Keeps a track's two lists of effect slots, inserts and equalizers. Both kinds run through the
 * same insertSlot and removeSlot, which keep a slot's track in step with its place in the list.
 * Adding and removing single slots wraps these in an edit with an undo step, whereas
 * updateSlotCount fits a whole list to the mixer's number without one. When a slot has to go, a
 * free one is preferred to one that holds a processor.
 */
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerEqualizer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// A track's slots for effects. The mixer says how many there are.

namespace {

// An index outside the list gives null.
template <class Slot>
Slot* getSlotAtIndex(ZKList* slots, int32_t index) {
    return index >= 0 && index < slots->getCount() ? slots->getObjectAtIndex<Slot>(index) : nullptr;
}

} // namespace

ZKAudioMixerInsert* ZKAudioMixerTrack::getInsertAtIndex(int32_t index) const {
    return getSlotAtIndex<ZKAudioMixerInsert>(_inserts, index);
}

void ZKAudioMixerTrack::_insertInsertAtIndex(ZKAudioMixerInsert* insert, int32_t index) {
    ZKAudioMixer::edit(_mixer, this, getInsertsChangeKind(), [&] {
        // Insertion and removal undo each other with the same slot object, so an effect in it
        // comes back with its slot.
        registerUndo<&ZKAudioMixerTrack::_removeInsert>(insert);
        insertSlot(_inserts, insert, index);
    });
}

void ZKAudioMixerTrack::_removeInsert(ZKAudioMixerInsert* insert) {
    ZKAudioMixer::edit(_mixer, this, getInsertsChangeKind(), [&] {
        // The index has to be read while the slot is still in the list.
        registerUndo<&ZKAudioMixerTrack::_insertInsertAtIndex>(insert, _inserts.indexOf(insert));
        removeSlot(_inserts, insert);
    });
}

void ZKAudioMixerTrack::addInsertSlot() { _insertInsertAtIndex(ZKNew<ZKAudioMixerInsert>(), _inserts.getCount()); }

void ZKAudioMixerTrack::removeInsertSlot() {
    if (ZKAudioMixerInsert* insert = findSlotToRemove(_inserts))
        _removeInsert(insert);
}

int32_t ZKAudioMixerTrack::getNumberOfInserts() const { return _inserts.getCount(); }

void ZKAudioMixerTrack::updateInsertSlotCount() {
    updateSlotCount<ZKAudioMixerInsert>(_inserts, _mixer->getNumberOfInserts());
}

ZKAudioMixerEqualizer* ZKAudioMixerTrack::getEqualizerAtIndex(int32_t index) const {
    return getSlotAtIndex<ZKAudioMixerEqualizer>(_equalizers, index);
}

void ZKAudioMixerTrack::_insertEqualizerAtIndex(ZKAudioMixerEqualizer* equalizer, int32_t index) {
    ZKAudioMixer::edit(_mixer, this, getEqualizersChangeKind(), [&] {
        registerUndo<&ZKAudioMixerTrack::_removeEqualizer>(equalizer);
        insertSlot(_equalizers, equalizer, index);
    });
}

void ZKAudioMixerTrack::_removeEqualizer(ZKAudioMixerEqualizer* equalizer) {
    ZKAudioMixer::edit(_mixer, this, getEqualizersChangeKind(), [&] {
        registerUndo<&ZKAudioMixerTrack::_insertEqualizerAtIndex>(equalizer, _equalizers.indexOf(equalizer));
        removeSlot(_equalizers, equalizer);
    });
}

void ZKAudioMixerTrack::addEqualizerSlot() {
    _insertEqualizerAtIndex(ZKNew<ZKAudioMixerEqualizer>(), _equalizers.getCount());
}

void ZKAudioMixerTrack::removeEqualizerSlot() {
    // The search serves both lists and answers the common base type, hence the cast.
    if (ZKAudioMixerInsert* equalizer = findSlotToRemove(_equalizers))
        _removeEqualizer(ZKCast<ZKAudioMixerEqualizer>(equalizer));
}

int32_t ZKAudioMixerTrack::getNumberOfEqualizers() const { return _equalizers.getCount(); }

void ZKAudioMixerTrack::updateEqualizerSlotCount() {
    updateSlotCount<ZKAudioMixerEqualizer>(_equalizers, _mixer->getNumberOfEqualizers());
}

// -- Both kinds

// Belongs to the step by which the track joins a mixer. With steps of its own, a redo would add the slots twice.
template <class Slot>
void ZKAudioMixerTrack::updateSlotCount(ZKList* slots, int32_t count) {
    // In a mixer with 4 slots, a track with 2 gets two new ones at its end, while a track with 6
    // loses two, the free ones first.
    while (slots->getCount() < count)
        insertSlot(slots, ZKNew<Slot>(), slots->getCount());
    while (slots->getCount() > count)
        removeSlot(slots, findSlotToRemove(slots));
}

void ZKAudioMixerTrack::insertSlot(ZKList* slots, ZKAudioMixerInsert* slot, int32_t index) {
    // The slot must know its track before its processor is checked below.
    slot->_setTrack(this);
    slots->insertObjectAtIndex(slot, index);
    // On a track that is not processing, the check is left out here; checkSlots can do it for all
    // slots later.
    if (isProcessing())
        slot->checkProcessor();
}

void ZKAudioMixerTrack::removeSlot(ZKList* slots, ZKAudioMixerInsert* slot) {
    // Callers may go on using it for a while.
    ZKRef<ZKAudioMixerInsert>(slot).autorelease();
    slots->removeObject(slot);
    // The list may have been the last owner, so without the autorelease above this would touch a
    // slot that is gone.
    slot->_setTrack(nullptr);
}

// The last free one or, when all hold processors, the last one.
ZKAudioMixerInsert* ZKAudioMixerTrack::findSlotToRemove(ZKList* slots) {
    // With a processor, a free slot and a processor, index 2 is passed over and the slot at index
    // 1 is answered.
    for (int32_t index = slots->getCount() - 1; index >= 0; --index)
        if (auto* slot = slots->getObjectAtIndex<ZKAudioMixerInsert>(index); !slot->getProcessor())
            return slot;
    return slots->getLastObject<ZKAudioMixerInsert>();
}

// Counts the slots in use, not how far they reach: a processor, a free slot and a processor make
// 2, not 3.
int32_t ZKAudioMixerTrack::countUsedSlots(ZKList* slots) {
    const ZKEach<ZKAudioMixerInsert> all(slots);
    return static_cast<int32_t>(
        std::ranges::count_if(all, [](ZKAudioMixerInsert* slot) { return slot->getProcessor() != nullptr; }));
}

void ZKAudioMixerTrack::checkSlots() const {
    for (ZKList* slots : {_inserts.get(), _equalizers.get()})
        for (ZKAudioMixerInsert* slot : ZKEach<ZKAudioMixerInsert>(slots))
            slot->checkProcessor();
}
