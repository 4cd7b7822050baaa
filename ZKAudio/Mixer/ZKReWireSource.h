#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>

/// A device of another application, whose channels sound in mixer tracks. It is a processor, too.
class ZKReWireSource {
public:
    static constexpr int32_t maxChannelCount = 256;

    virtual ~ZKReWireSource() = default;

    virtual bool isChannelInStereoPair(int32_t channel) = 0;
    virtual void setChannelEnabled(int32_t channel, bool isEnabled) = 0;
    /// Audio thread. A stereo format also reads the next channel.
    virtual void readChannels(float** out, int32_t channel, int32_t channelFormat, int32_t frames) = 0;

    /// The open device of that name, or null.
    static ZKReWireSource* getSourceWithName(ZKString* name);
    /// Whoever opens the devices tells here how they are found.
    using Finder = ZKReWireSource* (*)(ZKString* name);
    static void setFinder(Finder finder);
};
