/*
 * Checks how a processor merges two streams of events: those queued with enqueueEvent and those
 * the driver hands over for one buffer with setCurrentEventList. The order of calls for a buffer
 * is setCurrentEventList, then applyQueuedEvents, which puts parameter changes into effect, then
 * getNextEvent until it returns null, which yields the notes. The last test demands that this
 * whole path neither allocates nor frees memory.
 */
#include "SampleProcessors.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKAudioProcessorEventsTest : public Test {
protected:
    // With 64 frames, offsets 0 to 63 lie within the buffer.
    ZKAudioProcessorEventsTest() { processor->setBufferSize(64); }
    static ZKAudioProcessorEvent* note(int32_t note, int32_t offset = 0) {
        return ZKAudioProcessorEvent::createWithMidiEvent(ZKMidiEvent::createNoteOn(0, note, 100), offset);
    }
    static ZKAudioProcessorEvent* change(int32_t index, float value, int32_t offset = 0) {
        return ZKAudioProcessorEvent::createWithParameter(index, value, offset);
    }

    // The notes that the processor still gets in this buffer.
    std::vector<int32_t> getNotes() {
        std::vector<int32_t> notes;
        // Expects a MIDI event in each event it gets. Where the list holds parameter changes,
        // applyQueuedEvents must come first, or getNextEvent hands those out too.
        while (ZKAudioProcessorEvent* event = processor->getNextEvent())
            notes.push_back(event->getMidiEvent()->getData1());
        return notes;
    }

    ZKPoolScope pool;
    ZKRef<SampleProcessor> processor = ZKNew<SampleProcessor>();
};

TEST_F(ZKAudioProcessorEventsTest, GivesQueuedNotesBeforeThoseOfTheDriver) {
    ZKList* events = ZKList::createWithObjects(note(60), change(0, 1, 5), note(61, 63));
    processor->enqueueEvent(note(50));
    processor->enqueueEvent(change(1, 2));
    processor->enqueueEvent(note(51));
    processor->setCurrentEventList(events);
    processor->applyQueuedEvents();
    EXPECT_THAT(processor->getValues(), ElementsAre(1, 2, 0));
    EXPECT_THAT(getNotes(), ElementsAre(50, 51, 60, 61));

    // The same list can be set again and is read from its start, while the queued notes 50 and 51
    // were used up by the first buffer.
    processor->setCurrentEventList(events);
    processor->applyQueuedEvents();
    EXPECT_THAT(getNotes(), ElementsAre(60, 61));
}

TEST_F(ZKAudioProcessorEventsTest, LetsTheLastValueOfAParameterHold) {
    processor->enqueueEvent(change(0, 1));
    processor->enqueueEvent(change(0, 2));
    processor->applyQueuedEvents();
    EXPECT_EQ(processor->getParameterValue(0), 2);
    processor->enqueueEvent(change(0, 3));
    // The queued 3 is applied first, then the driver's 4 and 5. The offset 9 does not delay the 5:
    // it holds as soon as applyQueuedEvents returns.
    processor->setCurrentEventList(ZKList::createWithObjects(change(0, 4), change(0, 5, 9)));
    processor->applyQueuedEvents();
    EXPECT_EQ(processor->getParameterValue(0), 5);
}

TEST_F(ZKAudioProcessorEventsTest, DropsQueuedNotesWhereNobodyListensForNotes) {
    // No event list is set, which means that nobody will ask for notes. The note must not wait in
    // the queue and sound once a list is there.
    processor->enqueueEvent(note(60));
    processor->applyQueuedEvents();
    EXPECT_THAT(getNotes(), IsEmpty());
    processor->setCurrentEventList(ZKNew<ZKList>());
    processor->applyQueuedEvents();
    EXPECT_THAT(getNotes(), IsEmpty());
}

TEST_F(ZKAudioProcessorEventsTest, LeavesWhatLiesBeyondTheBuffer) {
    // Offset 63 is the last frame of the buffer, and 64 is the first one beyond it.
    processor->setCurrentEventList(ZKList::createWithObjects(note(60, 63), note(61, 64)));
    EXPECT_THAT(getNotes(), ElementsAre(60));
    EXPECT_EQ(processor->getNextEvent(), nullptr);
}

TEST_F(ZKAudioProcessorEventsTest, HandsOnParametersThatNobodyHasApplied) {
    processor->setCurrentEventList(ZKList::createWithObjects(change(1, 3)));
    ASSERT_NE(processor->getNextEvent(), nullptr);
    EXPECT_EQ(processor->getNextEvent(), nullptr);
    EXPECT_EQ(processor->getParameterValue(1), 0);
}

TEST_F(ZKAudioProcessorEventsTest, TouchesNoMemoryOnTheAudioThread) {
    const ZKRef<ZKList> events = ZKNew<ZKList>();
    events->addObject(change(0, 1));
    events->addObject(note(60));
    const ZKRef<ZKStorage> flags = ZKNew<ZKStorage>();
    processor->addParameterObserver(flags);
    {
        // Nobody but the queue has these when the audio thread lets go of them.
        ZKPoolScope editing;
        for (int32_t i = 0; i < 100; ++i) {
            processor->enqueueEvent(change(1, 0.5f));
            processor->enqueueEvent(note(i));
        }
    }
    // Counting starts after the setup, which may allocate. The lists and flags are referenced from
    // outside the loop, so only the queued events could be freed within it.
    const SampleAllocations allocations;
    int32_t noteCount = 0;
    for (int32_t buffer = 0; buffer < 3; ++buffer) {
        processor->setCurrentEventList(events);
        processor->applyQueuedEvents();
        while (processor->getNextEvent())
            ++noteCount;
    }
    EXPECT_EQ(allocations.getCount(), 0);
    // The first buffer brings the 100 queued notes, and each of the three buffers brings the one
    // note of the list.
    EXPECT_EQ(noteCount, 103);
}

} // namespace
