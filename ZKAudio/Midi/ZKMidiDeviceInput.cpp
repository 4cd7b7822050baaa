/*
 * Takes the events that wait in a device's queue and hands them on one by one. Handling an event
 * may lead back into ZKTakeMidiDeviceInput, so the presses in hand stand in a static list that all
 * calls share, and a repetition of one of them is dropped. During a pause everything but system
 * exclusive events is dropped, too.
 */
#include "ZKAudio/Midi/ZKMidiDeviceInput.h"

#include "ZKAudio/Midi/ZKMidiDevice.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiQueue.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKEntry.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"

#include <algorithm>
#include <tuple>
#include <utility>
#include <vector>

namespace {

/// Of a note it is the same key however hard it is struck.
using Press = std::tuple<const ZKMidiQueue*, int32_t, int32_t, int32_t>;

Press getPress(const ZKMidiQueue* queue, const ZKMidiEvent* event) {
    const bool isNote = event->getStatus() == ZKMidiEvent::NoteOn;
    // Velocities 64 and 100 both become 1 and count as the same press; velocity 0, a release,
    // becomes 0 and differs from it.
    return {queue, event->getStatus() | event->getChannel(), event->getData1(),
            isNote ? event->getData2() > 0 : event->getData2()};
}

} // namespace

void ZKTakeMidiDeviceInput(const ZKRef<ZKMidiQueue>& queue,
                           const std::function<void(ZKMidiEvent* event, double time)>& handle) {
    static std::vector<Press> pressesInHand;
    // The handler may replace or clear the queue behind the reference. This keeps the old one
    // alive, and the loop then ends.
    const ZKRef<ZKMidiQueue> first = queue;
    double time = 0;
    while (first && queue == first) {
        const ZKRef<ZKMidiEvent> event = first->getNextEvent(&time);
        if (!event)
            return;
        if (ZKMidiDevicePause::isActive() && !event->isSystemExclusive())
            continue;
        const Press press = getPress(first, event);
        if (std::ranges::find(pressesInHand, press) != pressesInHand.end())
            continue;
        pressesInHand.push_back(press);
        // Runs when the handler throws, too. Nested calls have removed their own presses by then,
        // so the last one is this one.
        const ZKScopeExit end([] { pressesInHand.pop_back(); });
        handle(event, time);
    }
}

// -- Pauses

bool ZKMidiDevicePause::_isActive = false;

// The exchange answers the former state, so a pause within another is not the outermost and ends
// nothing.
ZKMidiDevicePause::ZKMidiDevicePause() : _isOutermost(!std::exchange(_isActive, true)) {}

ZKMidiDevicePause::~ZKMidiDevicePause() {
    if (!_isOutermost)
        return;
    for (ZKMidiDevice* device : ZKEach<ZKMidiDevice>(ZKMidiDevice::getLoadedDevices()))
        if (device->isRunning())
            ZKEnter([device] { device->pauseWillEnd(); });
    // Cleared last, so that input taken in pauseWillEnd is still dropped.
    _isActive = false;
}
