#pragma once

#include "Platform/Libraries.h"

#include <cstddef>
#include <cstdint>
#include <memory>

/// What the library offers through which other applications, each with a panel of its own, play into a mixer here:
/// plain records and functions, which answer `success` or the number of an error.
///
/// `driveAudio` comes from the audio thread, also while another function is at work; a device is driven once at a time.
/// All other calls come from the main thread.
struct ZKReWireLibrary {
    static constexpr int32_t success = 1;
    static constexpr int32_t heldByAnotherMixer = 7;
    static constexpr int32_t maxChannelCount = 256;
    static constexpr int32_t busCount = 255;
    /// Positions are counted in such parts of a quarter note.
    static constexpr int32_t quarterNote = 15360;

    using Device = int32_t;
    using ChannelBits = uint32_t[maxChannelCount / 32];

    struct AudioInfo {
        int32_t sampleRate;
        int32_t bufferSize;
        bool operator==(const AudioInfo&) const = default;
    };

    struct DeviceInfo {
        char name[64];
        int32_t channelCount;
        int32_t requestCapacity; ///< the most requests that it makes in one buffer
        char channelNames[maxChannelCount][32];
        uint8_t isStereoPair[maxChannelCount / 2];
    };

    struct Event {
        enum Type : int32_t {
            Midi = 10, ///< for the device; the others are what it asks for
            Locate = 11,
            TimeSignature = 12,
            Tempo = 13,
            Loop = 14,
            Play = 15,
            Stop = 16,
            BusesDidChange = 101,
        };

        int32_t type;
        uint16_t bus; ///< and channel: whom a MIDI event is for
        uint16_t channel;
        uint8_t bytes[4];  ///< status without channel and two data bytes, or numerator and denominator
        int32_t values[3]; ///< a position, a tempo in thousandths, or the start, the end and whether the loop is on
    };
    static_assert(sizeof(Event) == 24);

    struct Input {
        enum PlayMode : int32_t { Stopped, Playing, StartsAtPosition };

        ChannelBits requestedChannels;
        float* channels[maxChannelCount];
        int32_t eventCount;
        int32_t eventCapacity;
        Event* events;
        int32_t position;
        int32_t frames;
        int32_t playMode;
        int32_t tempo; ///< in thousandths
        int32_t numerator;
        int32_t denominator;
        int32_t loopStart;
        int32_t loopEnd;
        int32_t isLoopOn;
    };

    struct Output {
        ChannelBits renderedChannels;
        int32_t eventCount;
        int32_t eventCapacity;
        Event* events;
    };

    struct EventInfo {
        uint8_t isBusUsed[busCount];
    };
    /// Without a name where there is none.
    struct NameInfo {
        char name[64];
    };

    int32_t (*open)(const AudioInfo* info);
    int32_t (*isCloseOK)();
    int32_t (*close)();
    int32_t (*getDeviceCount)(int32_t* count);
    int32_t (*getDeviceInfo)(int32_t index, DeviceInfo* info);
    int32_t (*openDevice)(int32_t index, Device* device);
    int32_t (*isCloseDeviceOK)(Device device);
    int32_t (*closeDevice)(Device device);
    int32_t (*driveAudio)(Device device, const Input* input, Output* output);
    int32_t (*idle)();
    int32_t (*launchPanelApp)(Device device);
    int32_t (*isPanelAppLaunched)(Device device, uint8_t* isLaunched);
    int32_t (*quitPanelApp)(Device device);
    int32_t (*getEventInfo)(Device device, EventInfo* info);
    int32_t (*getEventBusInfo)(Device device, int32_t bus, NameInfo* info);
    int32_t (*getEventChannelInfo)(Device device, int32_t bus, int32_t channel, NameInfo* info);
    int32_t (*setAudioInfo)(const AudioInfo* info);

    /// The one that is installed on this machine, loaded at the first call; null without one.
    static const ZKReWireLibrary* getInstalledLibrary();
    /// Takes the place of the installed one; null brings that back.
    static void install(const ZKReWireLibrary* library);
};
