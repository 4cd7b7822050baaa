#pragma once

#include "AudioPlugins/RTAS/PlugInInterface.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <vector>

class ZKAudioProcessorEvent;
class ZKList;

/// The events of one buffer, made beforehand, so that the audio thread only fills them in.
class ZKAudioProcessorEventCache {
public:
    explicit ZKAudioProcessorEventCache(int32_t capacity);
    ~ZKAudioProcessorEventCache();

    /// Takes a message for the next buffer. One that a processor cannot read is left out, and so are those beyond the
    /// capacity, of which the last quarter is for the ends of notes.
    void put(const PlugInMidiPacket& packet, int32_t frameOffset) noexcept;
    /// Those that came since the last call, in their order. The list stays here, and is good until the next call.
    ZKList* takeEvents();

private:
    std::vector<ZKRef<ZKAudioProcessorEvent>> _events;
    ZKRef<ZKList> _list;
    int32_t _count = 0;
};
