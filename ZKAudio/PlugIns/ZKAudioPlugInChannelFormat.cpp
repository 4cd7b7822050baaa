/*
 * Creates a pair of input and output channel formats and stores it. Coders that are not of the
 * key-value kind get the two numbers by position, so encoding and decoding must keep the same
 * order.
 */
#include "ZKAudio/PlugIns/ZKAudioPlugInChannelFormat.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKAudioPlugInChannelFormat)
    .field<&ZKAudioPlugInChannelFormat::_outputChannelFormat>("_outputChannelFormat")
    .field<&ZKAudioPlugInChannelFormat::_inputChannelFormat>("_inputChannelFormat");

ZKAudioPlugInChannelFormat* ZKAudioPlugInChannelFormat::createWithInputAndOutputChannelFormat(int32_t input,
                                                                                              int32_t output) {
    ZKRef<ZKAudioPlugInChannelFormat> format = ZKNew<ZKAudioPlugInChannelFormat>();
    format->_inputChannelFormat = input;
    format->_outputChannelFormat = output;
    // The caller gets an autoreleased object and must hold a reference to keep it.
    return format.autorelease();
}

void ZKAudioPlugInChannelFormat::encodeWithCoder(ZKCoder* coder) {
    coder->setVersionForClassname("ZKAudioPlugInChannelFormat"_zk, 1);
    Inherited::encodeWithCoder(coder);
    if (coder->isKeyValueArchiver())
        return;
    // The input format goes first, though the fields are described and declared the other way
    // round. Both are plain integers: a swap on one side would exchange them without an error.
    coder->encodeInt(_inputChannelFormat);
    coder->encodeInt(_outputChannelFormat);
}

void ZKAudioPlugInChannelFormat::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    // A key-value unarchiver must not come to the reads by position below, as encodeWithCoder
    // writes nothing by position for its counterpart.
    if (coder->isKeyValueUnarchiver())
        return;
    _inputChannelFormat = coder->decodeInt();
    _outputChannelFormat = coder->decodeInt();
}
