/*
 * Edits a processor from one thread while another renders it, to check that both can go on at
 * once. Driver runs the audio side: it applies events, drains the notes and renders until it is
 * destroyed, and reports whether that touched memory. The test plays the editor, changing sources,
 * observers and parameters, and waits in each turn for the audio thread to apply its change.
 */
#include "SampleProcessors.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

// Renders a processor without pause, as a driver does, until it goes.
class Driver {
public:
    explicit Driver(SampleProcessor* processor) : _thread([this, processor] { ZKEnter([&] { render(processor); }); }) {
        // Returns only after a first buffer, so edits meet a thread that is already rendering. The
        // processor is not retained and must outlive the driver.
        while (_bufferCount == 0)
            std::this_thread::yield();
    }
    ~Driver() {
        _isDone = true;
        // The count is a plain integer that the thread writes at its end, so it may be read only
        // after the join.
        _thread.join();
        EXPECT_EQ(_memoryOperationCount, 0);
    }

private:
    void render(SampleProcessor* processor) {
        const ZKRef<ZKList> events = ZKNew<ZKList>();
        const ZKAudioChannels buffers = ZKAudioMakeChannels(processor->getBufferSize(), ZKAudioStereo);
        // The same list stays with the processor, and so does its first reference.
        processor->setCurrentEventList(events);
        const SampleAllocations allocations;
        while (!_isDone) {
            processor->setCurrentEventList(events);
            processor->applyQueuedEvents();
            while (processor->getNextEvent()) {
            }
            processor->renderOutput(buffers.get(), processor->getBufferSize());
            ++_bufferCount;
        }
        // Taken before the list and the buffers are released, since freeing them would count as
        // well.
        _memoryOperationCount = allocations.getCount();
    }

    std::atomic<bool> _isDone{false};
    std::atomic<int32_t> _bufferCount{0};
    int64_t _memoryOperationCount = 0;
    // Must stay the last member: the thread starts in the initializer list and uses the others at
    // once.
    std::thread _thread;
};

TEST(ZKAudioProcessorThreads, AreEditedWhileTheyRender) {
    ZKPoolScope pool;
    const ZKRef<SampleProcessor> processor = SampleProcessor::newWithFormats(ZKAudioStereo, ZKAudioStereo);
    const ZKRef<SampleProcessor> otherProcessor = ZKNew<SampleProcessor>();
    const ZKRef<ZKStorage> flags = ZKNew<ZKStorage>();
    processor->run();
    {
        const Driver driver(processor);
        for (int32_t turn = 1; turn <= 2000; ++turn) {
            // Ends with each turn, so the audio thread may be left with the last reference to an
            // event.
            ZKPoolScope editing;
            const ZKRef<SampleProcessor> source = SampleProcessor::newWithFormats(ZKAudioNoChannels, ZKAudioStereo);
            processor->setSourceProcessor(source);
            processor->addParameterObserver(flags);
            processor->enqueueEvent(ZKAudioProcessorEvent::createWithMidiEvent(ZKMidiEvent::createNoteOn(0, 60, 1), 0));
            processor->enqueueEvent(ZKAudioProcessorEvent::createWithParameter(turn % 3, static_cast<float>(turn), 0));
            // The flag shows that the queued change has arrived. The value is the number of the
            // turn, so it is always new to its parameter; a lost event would keep this loop
            // waiting for good.
            while (!ZKAudioProcessor::takeParameterChange(flags, turn % 3))
                std::this_thread::yield();
            EXPECT_EQ(processor->getParameterValue(turn % 3), static_cast<float>(turn));
            otherProcessor->addParameterObserver(flags); // at once, while the audio thread may still set one
            otherProcessor->removeParameterObserver(flags);
            processor->removeParameterObserver(flags);
            processor->setSourceProcessor(nullptr);
        }
    }
    // The driver has left its scope and joined its thread, so nobody renders any more.
    processor->stop();
}

} // namespace
