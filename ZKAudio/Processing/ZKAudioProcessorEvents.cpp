/*
 * Hands a processor its events for one buffer, first those from the queue and then those of the
 * driver's list. setCurrentEventList() starts a buffer, applyQueuedEvents() may then take the
 * queue and set all parameters at once, and getNextEvent() walks through both. Without the second
 * call only the list is walked.
 */
#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include "ZKAudio/Processing/ZKAudioProcessorEvent.h"
#include "ZKFoundation/Collections/ZKList.h"

// Queued events stay in their letters and listed ones in the driver's list: the audio thread only reads them. So
// neither must grow there, and no event's last reference goes there.

void ZKAudioProcessor::enqueueEvent(ZKAudioProcessorEvent* event) {
    if (event)
        _eventQueue.send(event);
}

void ZKAudioProcessor::setCurrentEventList(ZKList* events) {
    if (events != _eventList)
        _eventList = events;
    // Reset even for the same list, which a driver may have filled anew.
    _nextEventIndex = 0;
    _queuedEvents = {};
    _nextQueuedEvent = {};
    _areParametersApplied = false;
}

void ZKAudioProcessor::applyQueuedEvents() {
    const auto apply = [this](ZKAudioProcessorEvent* event) {
        if (event->isParameterEvent())
            setParameterValue(event->getParameterValue(), event->getParameterIndex());
    };
    _queuedEvents = _eventQueue.take();
    for (ZKAudioProcessorEvent* event : _queuedEvents)
        apply(event);
    // Comes second, so a listed value wins over a queued one for the same parameter.
    for (ZKAudioProcessorEvent* event : ZKEach<ZKAudioProcessorEvent>(_eventList))
        apply(event);
    _nextQueuedEvent = _queuedEvents.begin();
    _areParametersApplied = true;
}

ZKAudioProcessorEvent* ZKAudioProcessor::getNextEvent() {
    if (!_eventList)
        return nullptr;
    while (ZKAudioProcessorEvent* event = peekNextEvent()) {
        // With 512 frames, offset 511 is handed out, while 512 ends the walk and is not skipped.
        if (event->getSampleOffset() >= _bufferSize)
            return nullptr;
        skipNextEvent();
        // Parameters already applied are passed over here.
        if (event->isMidiEvent() || !_areParametersApplied)
            return event;
    }
    return nullptr;
}

ZKAudioProcessorEvent* ZKAudioProcessor::peekNextEvent() const {
    if (_nextQueuedEvent != _queuedEvents.end())
        return *_nextQueuedEvent;
    return _nextEventIndex < _eventList->getCount()
               ? _eventList->getObjectAtIndex<ZKAudioProcessorEvent>(_nextEventIndex)
               : nullptr;
}

void ZKAudioProcessor::skipNextEvent() {
    if (_nextQueuedEvent != _queuedEvents.end())
        ++_nextQueuedEvent;
    else
        ++_nextEventIndex;
}
