/*
 * Lends the mixer's tracks to a host over a pair of message ports and takes recorded sound back.
 * handleMessage sorts what arrives: a track configuration is packed into bit masks and queued at
 * the transport, and applyTrackConfiguration turns such masks into channels, mutes and armed
 * states. For output, sendOutput reads a picture of the mixer and sends the audible tracks on the
 * channels they were given, while receiveRecording uses the same picture to find a track's input.
 * The document path is the one text shared under a lock of its own.
 */
#include "ZKAudio/Devices/Clients/ZKVstPipeAudioDevice.h"

#include "Platform/Processes.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerPicture.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Time/ZKTransport.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

ZK_DESCRIBE(ZKVstPipeAudioDevice);

namespace {

constexpr int32_t channelCount = 32;
constexpr int32_t lentTrackCount = 32; // the mixer's first one is not among them, and so there is one less

// A song time that the host does not know.
constexpr double noSongTime = -8765;

enum HostMessageKind : uint32_t { HostStopped = 1, Render = 2, RecordedSound = 3, TrackConfiguration = 4 };

void setSongTime(ZKAudioTimeStamp* timeStamp, double songTime) {
    // An exact comparison works here, since -8765 has an exact form as a double. Otherwise the
    // stamp keeps the song time it had.
    if (songTime != noSongTime)
        timeStamp->setSongTime(songTime);
}

} // namespace

ZKVstPipeAudioDevice::ZKVstPipeAudioDevice()
    : ZKAudioStreamClientDevice({.receiving = keyOf("vprx"), .sending = keyOf("vptx")}, channelCount,
                                ZKAudioTimeManager::BridgeClient) {
    _inputChannelCount = channelCount;
}

bool ZKVstPipeAudioDevice::isHostRunning() { return ZKProcessBridge::isHostRunning(keyOf("vptx")); }

ZKString* ZKVstPipeAudioDevice::getDeviceName() { return ZKLocalizedString("VST Bridge", "Audio"); }

// -- What the host shows

void ZKVstPipeAudioDevice::showDocument(ZKFilePath* path) {
    setDocumentPath(path ? path->getPosixPath() : nullptr);
    Inherited::showDocument(path);
}

void ZKVstPipeAudioDevice::showNoDocument() {
    setDocumentPath(nullptr);
    Inherited::showNoDocument();
}

void ZKVstPipeAudioDevice::setDocumentPath(ZKString* path) {
    const std::lock_guard guard(_pathLock);
    // The characters are copied into a string of the device's own, so addTexts needs only the lock
    // and not the caller's object. Null leaves an empty text.
    _documentPath = path ? path->getUniCharsView() : std::u16string_view();
}

void ZKVstPipeAudioDevice::addTexts(ZKAudioClientDevicePresentation& presentation) {
    presentation.secondText = ZKString::createWithUTF8String(platform::modulePath())->getUniCharsView();
    const std::lock_guard guard(_pathLock);
    presentation.firstText = _documentPath;
}

// -- The host's tracks

// Stereo tracks come first, so that they have even channels.
void ZKVstPipeAudioDevice::applyTrackConfiguration(int32_t activeMask, int32_t stereoMask, int32_t recordMask) {
    // Placed tracks use channels 0 to 30 at most, so the next free channel is a valid one even
    // when everything is full. Fifteen stereo tracks take 0 to 29; another would need 30 and 31
    // and is left out, but a mono track still gets 30.
    constexpr int32_t lastChannel = channelCount - 1; // stays free
    changeTracks([=](ZKAudioMixer& mixer) {
        const int32_t trackCount = std::min(mixer.getNumberOfTracks(), lentTrackCount + 1);
        std::vector<bool> isPlaced(static_cast<size_t>(trackCount));
        // The format also serves as the number of channels to move on by. With track 1 mono, 2
        // stereo and 3 mono, track 2 gets channels 0 and 1, then track 1 gets 2 and track 3 gets
        // 3.
        int32_t next = 0;
        for (const int32_t format : {ZKAudioStereo, ZKAudioMono})
            for (int32_t index = 1; index < trackCount && next + format <= lastChannel; ++index) {
                // Bit 0 stands for track 1 and bit 31 for track 32. A mask with bit 31 set is
                // negative as a signed number, hence the cast before the shift.
                const auto isIn = [=](int32_t mask) { return static_cast<uint32_t>(mask) >> (index - 1) & 1; };
                if (!isIn(activeMask) || (format == ZKAudioStereo) != static_cast<bool>(isIn(stereoMask)))
                    continue;
                ZKAudioMixerTrack* track = mixer.getTrackAtIndex(index);
                if (track->isMuted())
                    track->setIsMuted(false);
                track->setOutChannels(next, format);
                track->setInChannels(next, format);
                if (track->getChannelFormat() != format)
                    track->setChannelFormat(format);
                setArmed(track, isIn(recordMask));
                isPlaced[static_cast<size_t>(index)] = true;
                next += format;
            }
        // Tracks that the host does not use, or that found no room, all share the first channel
        // left over and are muted.
        for (int32_t index = 1; index < trackCount; ++index) {
            if (isPlaced[static_cast<size_t>(index)])
                continue;
            ZKAudioMixerTrack* track = mixer.getTrackAtIndex(index);
            track->setOutChannels(next, 1);
            // A track that was muted before keeps its armed state; only those muted here are
            // disarmed.
            if (track->isMuted())
                continue;
            track->setIsMuted(true);
            setArmed(track, false);
        }
    });
}

// -- Messages

// A host that has stopped wants no more of the sound that it has asked for.
void ZKVstPipeAudioDevice::makeRoomForMessage(uint32_t kind, std::deque<Message>& waitingMessages) {
    constexpr size_t mostMessages = 10;
    // Up to ten waiting messages are left alone. Beyond that only render requests go, so a track
    // configuration or recorded sound in the queue is still handled, in its old order.
    if (kind == HostStopped && waitingMessages.size() > mostMessages)
        std::erase_if(waitingMessages,
                      [](const Message& message) { return ZKHostMessageReader(message).getUInt32(0) == Render; });
}

void ZKVstPipeAudioDevice::handleMessage(uint32_t kind, const ZKHostMessageReader& message) {
    switch (kind) {
    case HostStopped:
        ZKGetTransport()->setBusy(true);
        // receiveRecording tests this flag, so recorded sound that comes in after the stop is
        // dropped.
        _hostState.isPlaying = false;
        ZKGetTransport()->enqueueStop();
        return;
    // Unlike the other kinds named here, this one goes on to the base class after the flag is
    // cleared.
    case Render: ZKGetTransport()->setBusy(false); break;
    case RecordedSound: ZKGetTransport()->setBusy(false); return receiveRecording(message);
    case TrackConfiguration: return configureTracks(message);
    default: break;
    }
    Inherited::handleMessage(kind, message);
}

void ZKVstPipeAudioDevice::configureTracks(const ZKHostMessageReader& message) {
    // The field at 80 is the last one read, so this test covers the track bytes at 16 to 47 too.
    if (!message.has(80, 4))
        return;
    uint32_t activeMask = 0;
    uint32_t stereoMask = 0;
    for (uint32_t index = 0; index < lentTrackCount; ++index) {
        // One byte per track holds its channel count: 0 sets no bit, 1 the active bit, 2 or more
        // both bits. Bytes 2, 1, 0 give an active mask of 3 and a stereo mask of 1.
        const uint8_t channels = message.getUInt8(16 + index);
        activeMask |= static_cast<uint32_t>(channels > 0) << index;
        stereoMask |= static_cast<uint32_t>(channels > 1) << index;
    }
    ZKGetTransport()->enqueueSetBridgeTrackMasks(static_cast<int32_t>(activeMask), static_cast<int32_t>(stereoMask),
                                                 message.getInt32(80));
}

// The host wants to know when the system plays without it.
bool ZKVstPipeAudioDevice::sendNextRequest() {
    const bool playsByItself =
        ZKGetTransport()->isPlaying() && ZKGetTransport()->getSyncMode() != ZKAudioTimeManager::Synchronous;
    // Only a change is told. The flag moves on after a successful send, so a failed one is tried
    // again at the next call.
    if (playsByItself == _hasToldOwnPlayback)
        return false;
    ZKAudioClientDeviceMakeRequest(_message, ZKAudioClientDeviceRequest::Transport);
    _message.setUInt32(20, playsByItself);
    if (!sendMessage())
        return false;
    _hasToldOwnPlayback = playsByItself;
    return true;
}

void ZKVstPipeAudioDevice::takeTimeMap(ZKList* timeMap) { ZKGetTransport()->enqueueSetExclusiveProcessor(timeMap); }

ZKRef<ZKAudioTimeStamp> ZKVstPipeAudioDevice::makeTimeMapStamp(const ZKHostMessageReader& message, size_t offset) {
    ZKRef<ZKAudioTimeStamp> timeStamp = Inherited::makeTimeMapStamp(message, offset);
    // Two doubles lie side by side in the message: the system time, and the song time 8 bytes
    // further on.
    timeStamp->setSystemTime(message.getDouble(offset));
    setSongTime(timeStamp, message.getDouble(offset + 8));
    return timeStamp;
}

// -- Sound for the host

void ZKVstPipeAudioDevice::sendOutput() {
    const Link::Reader source = readSourceProcessor();
    // Both readers stay alive until sendTracks returns, since it works on a reference into the
    // picture.
    if (auto* mixer = ZKCast<ZKAudioMixer>(*source))
        if (const auto picture = mixer->readPicture(); *picture)
            return sendTracks(**picture);
    // Without a mixer or a picture the host still gets an answer, to which no chunks are added.
    beginAudioMessage();
    sendMessage();
}

// Tells which channels each track has.
void ZKVstPipeAudioDevice::beginTrackMessage(const ZKAudioMixerPicture& mixer) {
    constexpr size_t countsOffset = 32;
    constexpr size_t firstChannelsOffset = 64;
    beginAudioMessage();
    // Track 1 has its bytes at 32 and 64, and track 31, the last, at 62 and 94. The limit keeps
    // the counts from running into the first channels.
    for (size_t index = 1; index < mixer.tracks.size() && index < lentTrackCount; ++index) {
        const ZKAudioMixerStrip& track = mixer.tracks[index];
        if (!track.isAudible)
            continue;
        _message.setUInt8(countsOffset + index - 1, static_cast<uint8_t>(track.outputCount));
        _message.setUInt8(firstChannelsOffset + index - 1, static_cast<uint8_t>(track.firstOutput));
    }
}

void ZKVstPipeAudioDevice::sendTracks(const ZKAudioMixerPicture& mixer) {
    beginTrackMessage(mixer);
    for (size_t index = 1; index < mixer.tracks.size() && index < lentTrackCount; ++index) {
        const ZKAudioMixerStrip& track = mixer.tracks[index];
        // A track that reaches past the last channel is cut: first output 31 with two channels
        // sends channel 31 alone.
        const int32_t end = std::min(track.firstOutput + track.outputCount, channelCount);
        const int32_t length = std::min(track.signal->soundingFrames, getBufferSize());
        for (int32_t channel = track.firstOutput; track.isAudible && channel < end; ++channel) {
            // Each further message repeats the track table, so the host can read it without the
            // one before. When a send fails, the rest of the buffer is given up.
            if (!hasRoomForChunk(length)) {
                if (!sendMessage())
                    return;
                beginTrackMessage(mixer);
            }
            addChunk(channel, 0, length);
        }
    }
    sendMessage();
}

// -- Sound from the host

void ZKVstPipeAudioDevice::receiveRecording(const ZKHostMessageReader& message) {
    constexpr size_t headerLength = 56;
    constexpr size_t chunkHeaderLength = 16;
    const size_t count = message.getUInt32(48);
    // The host counts lent tracks from 0, and the mixer's first track is not lent, so the host's 0
    // is index 1 here.
    const size_t trackIndex = static_cast<size_t>(message.getUInt32(52)) + 1;
    if (!message.has(0, headerLength) || count < 1 || count > channelCount || !_hostState.isPlaying ||
        !ZKGetTransport()->isPlaying())
        return;

    std::vector<std::vector<float>> channels(count);
    size_t frames = SIZE_MAX;
    size_t offset = headerLength;
    for (std::vector<float>& samples : channels) {
        const size_t length = message.getUInt32(offset);
        const size_t sampleCount = message.getUInt32(offset + 12);
        // The length is compared with the header before the subtraction, which therefore cannot
        // wrap, and the division avoids an overflowing product. A length of 4112 allows (4112 -
        // 16) / 4 = 1024 samples.
        if (!message.has(offset, length) || length < chunkHeaderLength ||
            sampleCount > (length - chunkHeaderLength) / sizeof(float))
            return;
        samples.resize(sampleCount);
        message.getSamples(offset + chunkHeaderLength, samples);
        // The shortest channel decides: with 512 and 480 samples, 480 frames are passed on, and no
        // channel is read past its end.
        frames = std::min(frames, sampleCount);
        offset += length;
    }

    const Link::Reader source = readSourceProcessor();
    auto* mixer = ZKCast<ZKAudioMixer>(*source);
    if (!mixer || frames == 0)
        return;
    const auto picture = mixer->readPicture();
    if (!*picture || trackIndex >= (*picture)->tracks.size())
        return;
    ZKAudioClientDeviceSyncSampleRate(ZKGetTransport(), this, message.getDouble(40));
    const ZKRef<ZKAudioTimeStamp> timeStamp = ZKAudioClientDeviceMakeTimeStamp(message.getDouble(16));
    setSongTime(timeStamp, message.getDouble(32));
    // A track may have become stereo since the host was told.
    float* pair[] = {channels.front().data(), channels[std::min<size_t>(count - 1, 1)].data()};
    // With one channel both pointers lead to the same samples, as min(0, 1) is 0. The samples
    // belong to this call and are gone when it returns.
    receiveRecordingInput(pair, static_cast<int32_t>(frames), (*picture)->tracks[trackIndex].firstInput,
                          static_cast<int32_t>(count), timeStamp);
}
