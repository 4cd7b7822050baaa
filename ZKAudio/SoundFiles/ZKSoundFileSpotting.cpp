/*
 * Offers the file of one channel to a sound editor over a message port. The exported function
 * takes path, name and length from the sound file, builds an XML request from them, logs it and
 * sends it. Without a path or a name it ends before that, and without a port nothing is sent. An
 * exception from sending goes to the log, so the caller does not learn whether the request has
 * arrived.
 */
#include "ZKAudio/SoundFiles/ZKSoundFileSpotting.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/System/ZKMessagePort.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <string>

// How an editor of sound that runs beside this program gets a file: it has a message port of its own.

namespace {

// The ampersand has to be replaced first. Were it the last, the "&lt;" made from "<" would itself
// become "&amp;lt;".
ZKString* escape(ZKString* text) {
    return text->getStringByReplacingOccurrencesOfString("&"_zk, "&amp;"_zk)
        ->getStringByReplacingOccurrencesOfString("<"_zk, "&lt;"_zk)
        ->getStringByReplacingOccurrencesOfString(">"_zk, "&gt;"_zk);
}

ZKString* createRequest(ZKString* path, ZKString* name, int32_t trackOffset, int32_t stream, int32_t sampleCount) {
    constexpr int32_t selectedTrack = -99;
    // The arguments follow the order of the placeholders. The three zeros are the frame format,
    // the sample location and the start of the region, which thus covers the file from its
    // beginning to its sample count.
    return ZKString::createWithFormat("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n"
                                      "<request>\r\n"
                                      "    <action>spotRegion</action>\r\n"
                                      "    <file>%@</file>\r\n"
                                      "    <trackNum>%d</trackNum>\r\n"
                                      "    <frameFormat>%d</frameFormat>\r\n"
                                      "    <trackOffset>%d</trackOffset>\r\n"
                                      "    <sampleLoc>%d</sampleLoc>\r\n"
                                      "    <stream>%d</stream>\r\n"
                                      "    <region>\r\n"
                                      "        <start>%d</start>\r\n"
                                      "        <stop>%d</stop>\r\n"
                                      "        <name>%@</name>\r\n"
                                      "    </region>\r\n"
                                      "</request>",
                                      escape(path), selectedTrack, 0, trackOffset, 0, stream, 0, sampleCount,
                                      escape(name));
}

// Nobody answers where no editor runs, and what one answers says nothing.
void sendToHostEditor(ZKString* request) {
    constexpr double longestTime = 5; // seconds
    const std::string message = "RLMX" + std::string(request->getUTF8String());
    const ZKRef<ZKMessagePort> port = ZKMessagePort::connectToPort("ptOpenWindow"_zk);
    if (!port)
        return;
    try {
        // One byte more than the text has, so that its closing zero travels along.
        port->sendMessage(ZKData::createWithBytes(message.c_str(), static_cast<int32_t>(message.size()) + 1),
                          longestTime);
    } catch (ZKException* exception) {
        exception->log();
    }
}

} // namespace

void ZKSoundFileSpotRegionInHostEditor(ZKSoundFile* soundFile, int32_t channel, int16_t trackOffset) {
    constexpr int32_t longestName = 30;
    ZKFilePath* path = soundFile->getFilePathOfChannel(channel);
    ZKString* posixPath = path ? path->getPosixPath() : nullptr;
    ZKString* name = path ? path->getLastPathComponent() : nullptr;
    if (!posixPath || !name)
        return;
    // Cut before `createRequest` escapes it: the limit counts the characters of the name itself,
    // and no "&amp;" can be split in the middle.
    if (name->getLength() > longestName)
        name = name->getSubstringToIndex(longestName);
    // Channel 0 becomes stream 1. The path goes out with backslashes, "/Takes/Bass.wav" as
    // "\Takes\Bass.wav".
    ZKString* request = createRequest(posixPath->getStringByReplacingOccurrencesOfString("/"_zk, "\\"_zk), name,
                                      trackOffset, channel + 1, soundFile->getSampleCount());
    ZKLog("%@", request);
    sendToHostEditor(request);
}
