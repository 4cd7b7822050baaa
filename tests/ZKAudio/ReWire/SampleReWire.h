/*
 * Plays the part of a ReWire library through a table of functions, many of which share one global
 * synthesizer. A test sets its fields to choose how the library answers, lets the processor call
 * in, and then reads what the device has noted. Sound, events and requests all pass through
 * driveAudio, once per buffer.
 */
#pragma once

#include "ZKAudio/ReWire/ZKReWireLibrary.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <utility>
#include <vector>

/// A library with two devices: the application's own, and a synthesizer that plays the numbers of its channels, the
/// last one excepted.
namespace SampleReWire {

using Library = ZKReWireLibrary;
using Event = Library::Event;

struct Synthesizer {
    int32_t openResult = Library::success;
    // Set by launchPanelApp and cleared by quitPanelApp, so a test can see whether the panel was
    // told to quit.
    bool isPanelOpen = false;
    bool lastsOn = false; ///< does not let itself be closed
    bool isMidiNamed = true;
    int32_t driveCount = 0;
    Library::Input input{}; ///< of the last buffer
    std::vector<Event> received;
    std::vector<Event> requests; ///< for the next buffer
};
// One object for all who include this header. It outlives a test, so it has to be reset before the
// next one.
inline Synthesizer synthesizer;

inline int32_t getDeviceInfo(int32_t index, Library::DeviceInfo* info) {
    std::strcpy(info->name, index == 0 ? "Sonoptic Bridge" : "Synth");
    info->channelCount = 4;
    info->requestCapacity = 8;
    for (int32_t channel = 0; channel < 4; ++channel)
        std::strcpy(info->channelNames[channel], ("Out " + std::to_string(channel + 1)).c_str());
    // Pair 0 stands for channels 0 and 1; channels 2 and 3 are not marked as a pair.
    info->isStereoPair[0] = 1;
    return Library::success;
}

inline int32_t driveAudio(Library::Device, const Library::Input* input, Library::Output* output) {
    ++synthesizer.driveCount;
    synthesizer.input = *input;
    // The events are copied, so that a test can look at them after the call.
    synthesizer.received.assign(input->events, input->events + input->eventCount);
    for (int32_t channel = 0; channel < 3; ++channel) {
        std::fill_n(input->channels[channel], input->frames, channel + 1.f);
        // Each rendered channel sets its own bit, which makes 0b111 for channels 0 to 2.
        output->renderedChannels[0] |= 1U << channel;
    }
    // The last channel is filled but its bit stays clear. A host that ignored the bits would play
    // 99 instead of silence.
    std::fill_n(input->channels[3], input->frames, 99.f);
    // Taking the list out leaves it empty, so each request is handed over once and not again with
    // the next buffer.
    for (const Event& request : std::exchange(synthesizer.requests, {}))
        output->events[output->eventCount++] = request;
    return Library::success;
}

inline int32_t getEventChannelInfo(Library::Device, int32_t bus, int32_t channel, Library::NameInfo* info) {
    // Channels from 2 on succeed too but leave the name as the caller has set it.
    if (channel < 2)
        std::strcpy(info->name, channel ? "Lead" : "Bass");
    return Library::success;
}

// The lambdas capture nothing and so turn into plain function pointers. Where one has a result to
// deliver, the comma operator stores it first and then returns success.
inline constexpr Library library = {
    .open = [](const Library::AudioInfo*) { return synthesizer.openResult; },
    .isCloseOK = [] { return Library::success; },
    .close = [] { return Library::success; },
    .getDeviceCount = [](int32_t* count) { return *count = 2, Library::success; },
    .getDeviceInfo = getDeviceInfo,
    .openDevice = [](int32_t index, Library::Device* device) { return *device = index, Library::success; },
    .isCloseDeviceOK = [](Library::Device) { return synthesizer.lastsOn ? 0 : Library::success; },
    .closeDevice = [](Library::Device) { return Library::success; },
    .driveAudio = driveAudio,
    .idle = [] { return Library::success; },
    .launchPanelApp = [](Library::Device) { return synthesizer.isPanelOpen = true, Library::success; },
    .isPanelAppLaunched = [](Library::Device,
                             uint8_t* isLaunched) { return *isLaunched = synthesizer.isPanelOpen, Library::success; },
    .quitPanelApp = [](Library::Device) { return synthesizer.isPanelOpen = false, Library::success; },
    .getEventInfo =
        [](Library::Device, Library::EventInfo* info) {
            // Bus 2 is the only one ever marked as used, which is why received events carry bus 2.
            info->isBusUsed[2] = synthesizer.isMidiNamed;
            return Library::success;
        },
    .getEventBusInfo = [](Library::Device, int32_t,
                          Library::NameInfo* info) { return std::strcpy(info->name, "Keys"), Library::success; },
    .getEventChannelInfo = getEventChannelInfo,
    .setAudioInfo = [](const Library::AudioInfo*) { return Library::success; },
};

} // namespace SampleReWire
