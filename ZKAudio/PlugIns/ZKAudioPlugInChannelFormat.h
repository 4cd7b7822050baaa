/*
 * Holds one input and one output channel format, which are set on creation or decoding and can
 * otherwise only be read.
 */
#pragma once

#include "ZKFoundation/Runtime/ZKObject.h"

/// Channel formats in which a plug-in can be used together.
class ZKAudioPlugInChannelFormat : public ZKObject {
    ZK_OBJECT(ZKAudioPlugInChannelFormat, ZKObject)
public:
    static ZKAudioPlugInChannelFormat* createWithInputAndOutputChannelFormat(int32_t input, int32_t output);

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    int32_t getInputChannelFormat() const { return _inputChannelFormat; }
    int32_t getOutputChannelFormat() const { return _outputChannelFormat; }

private:
    // Both stay 0 until the create method or a decoder sets them.
    int32_t _outputChannelFormat = 0;
    int32_t _inputChannelFormat = 0;
};
