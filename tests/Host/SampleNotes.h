/*
 * Plays a fixed series of 200 buffers of 500 frames and answers the samples, so that what one
 * instance plays can be compared with what another one does.
 */
#pragma once

#include "Host/HostInstance.h"

/// What an instance plays of a few notes on keys 60 and 62, its left channel first.
inline std::vector<float> playNotes(HostInstance& instance) {
    constexpr int32_t bufferSize = 500;
    constexpr int32_t bufferCount = 200;
    const PlugInMidiPacket chord[] = {{77, 3, {0x90, 60, 100}}, {300, 3, {0x91, 62, 80}}};
    // Lifts key 60 in buffer 100. Key 62 is never released and is held to the end.
    const PlugInMidiPacket release = {10, 3, {0x80, 60, 0}};
    std::vector<float> sound;
    for (int32_t buffer = 0; buffer < bufferCount; ++buffer) {
        std::vector<float> left(bufferSize), right(bufferSize);
        float* const channels[] = {left.data(), right.data()};
        std::span<const PlugInMidiPacket> packets;
        if (buffer == 0)
            packets = chord;
        else if (buffer == bufferCount / 2)
            packets = {&release, 1};
        instance.play(packets, channels, bufferSize);
        // The channels take turns buffer by buffer: 500 samples of the left, then 500 of the
        // right, 200000 in all.
        sound.insert(sound.end(), left.begin(), left.end());
        sound.insert(sound.end(), right.begin(), right.end());
    }
    return sound;
}
