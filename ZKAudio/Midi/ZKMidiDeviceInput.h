#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <functional>

class ZKMidiEvent;
class ZKMidiQueue;

/// Takes what a device has sent out of its queue, one event after the other, until the device has no more or another
/// queue.
///
/// An event may open a question, and meanwhile the device goes on: only the key that has opened it does nothing until
/// it is answered.
void ZKTakeMidiDeviceInput(const ZKRef<ZKMidiQueue>& queue,
                           const std::function<void(ZKMidiEvent* event, double time)>& handle);

/// While one lives, whatever is done on devices is dropped, as nothing may change then. They are heard only when they
/// tell of themselves.
class ZKMidiDevicePause {
public:
    ZKMidiDevicePause();
    ~ZKMidiDevicePause();
    ZKMidiDevicePause(const ZKMidiDevicePause&) = delete;
    ZKMidiDevicePause& operator=(const ZKMidiDevicePause&) = delete;

    static bool isActive() { return _isActive; }

private:
    static bool _isActive;

    const bool _isOutermost;
};
