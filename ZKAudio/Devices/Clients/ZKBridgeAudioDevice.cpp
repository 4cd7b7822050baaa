/*
 * Lends the mixer's tracks to a host that fetches them through a message port, channel by channel
 * and not as a mix. A render request first brings tempo, time signature and cycle in line with the
 * host, then renders a buffer and copies the audible tracks into a store, from which one or more
 * replies are filled. Recorded sound goes the other way, into armed tracks. A watchdog asks a
 * playing host for news when it falls silent. For local playback the device acts as the source of
 * a hardware device and folds its channels into two.
 */
#include "ZKAudio/Devices/Clients/ZKBridgeAudioDevice.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerPicture.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Time/ZKTransport.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

ZK_DESCRIBE(ZKBridgeAudioDevice);

namespace {

constexpr uint32_t protocolVersion = 0x30001;
// Eight times a header of 20 bytes and 2048 samples of 4 bytes: 8 * 8212 = 65696.
constexpr size_t longestMessage = 65696; // eight channels of the longest buffer, each with its header
constexpr int32_t channelCount = 32;
// Sixteen tracks of two channels fill the 32 channels above. The mixer's track 0 is not lent, so
// the loops run from 1 to 16.
constexpr int32_t lentTrackCount = 16;

// The numbers are those in the second field of a message, counted from 0, so the order must stay
// as it is.
enum HostMessageKind : uint32_t { Stop, Render, Continue, TrackConfiguration, RecordedSound, TrackNamesWanted };

std::atomic<float> extraLatency{0}; // in seconds
std::atomic<bool> isLocalPlaybackWanted{false};

ZKString* getHostPortName() { return "SonopticBridge2HostKey"_zk; }

// Track 1 has the lowest bit: a mask of 5 holds tracks 1 and 3. The index must lie between 1 and
// 32, as a shift outside the width is undefined.
bool isInMask(uint32_t mask, int32_t trackIndex) { return mask >> (trackIndex - 1) & 1; }

void post(ZKString* name, ZKObject* sender) {
    ZKNotificationCenter::getDistributedCenter()->postNotification(name, sender);
}

// Null for an object that is too large for a request.
ZKData* makeHostRequest(ZKObject* object) {
    constexpr size_t requestLength = 4096;
    constexpr size_t headerLength = 8;
    ZKData* archive =
        ZKNew<ZKKeyValueArchiver>()->getDataForRootObject(ZKDictionary::createWithObjectsAndKeys(object, "key"_zk));
    const ZKLockedBytes bytes(archive);
    // Version and length take 8 bytes, which leaves 4088 for the archive.
    if (bytes.size() > requestLength - headerLength) {
        ZKLog("The bridge takes no request of %i bytes.", static_cast<int32_t>(bytes.size()));
        return nullptr;
    }
    ZKHostMessageWriter request(requestLength);
    request.begin(0);
    request.addUInt32(protocolVersion);
    request.addUInt32(static_cast<uint32_t>(bytes.size()));
    request.addBytes({bytes.data(), bytes.size()});
    // A request has its full 4096 bytes however small the archive is. The length in front tells
    // how many of them count.
    ZKData* data = ZKData::createWithLength(requestLength);
    std::ranges::copy(request.getBytes(), ZKLockedBytes(data).data());
    return data;
}

// -- The first question

struct HostAnswer {
    bool isRunning = false;
    bool wantsClient = false;
    bool wantsDocument = false;
};

HostAnswer askForStartup() {
    constexpr double patience = 1;
    const ZKPoolScope pool;
    ZKMessagePort* host = ZKMessagePort::connectToPort(getHostPortName());
    if (!host)
        return {};
    // The port alone proves that the host runs, so this stays true when the reply is late, missing
    // or of another length.
    HostAnswer answer = {.isRunning = true};
    try {
        ZKData* reply = host->sendMessage(makeHostRequest("ZKBridge2ClientRequestStartup"_zk), patience);
        if (!reply || reply->getLength() != 4)
            return answer;
        const ZKLockedBytes bytes(reply);
        const uint32_t wish = ZKHostMessageReader({bytes.data(), bytes.size()}).getUInt32(0);
        // 1 asks for the client, 2 for the client and a document. Any other number asks for
        // neither.
        answer.wantsClient = wish == 1 || wish == 2;
        answer.wantsDocument = wish == 2;
    } catch (ZKException*) {
        // It is there, but has other things to do.
    }
    return answer;
}

const HostAnswer& getHostAnswer() {
    // The host is asked once, at the first call, which may take as long as the patience above. A
    // host that starts later does not change the answer.
    static const HostAnswer answer = askForStartup();
    return answer;
}

} // namespace

ZKBridgeAudioDevice::ZKBridgeAudioDevice() : ZKAudioPortClientDevice(channelCount), _reply(longestMessage) {
    _entries.reserve(channelCount);
    // Room for 32 * 2048 = 65536 samples, so that keepSound need not allocate on the port's thread
    // while tracks have at most two channels.
    _samples.reserve(channelCount * static_cast<size_t>(longestBuffer));
}

bool ZKBridgeAudioDevice::isHostRunning() { return getHostAnswer().isRunning; }
bool ZKBridgeAudioDevice::isClientRequestedByHost() { return getHostAnswer().wantsClient; }
bool ZKBridgeAudioDevice::isDocumentRequestedByHost() { return getHostAnswer().wantsDocument; }

// Kept in seconds, since getOutputLatency adds it to an average in seconds: 20 becomes 0.02.
void ZKBridgeAudioDevice::setExtraLatency(float milliseconds) { extraLatency = milliseconds / 1000; }
double ZKBridgeAudioDevice::getExtraLatency() { return extraLatency; }

// -- Opening and running

void ZKBridgeAudioDevice::open() {
    if (isOpen())
        return;
    // Remembered for the case that the port cannot be made. The transport then gets its former
    // mode back, and no watchdog runs.
    const int32_t clientMode = ZKGetTransport()->getClientMode();
    // Position, mode and flag are set before the port opens, because its thread may get a message
    // at once.
    placeBuffer(0, 0);
    ZKGetTransport()->setClientMode(ZKAudioTimeManager::BridgeClient);
    _isHostPlaying = false;
    if (openClientPort("SonopticBridge2ClientKey"_zk, longestMessage))
        _watchdog.start(0.5, [this] { checkHostState(); });
    else
        ZKGetTransport()->setClientMode(clientMode);
}

void ZKBridgeAudioDevice::close() {
    // Comes first, so that the hardware no longer draws sound from this device when the port is
    // taken down.
    stopLocalPlayback();
    _watchdog.stop();
    Inherited::close();
}

void ZKBridgeAudioDevice::run() {
    // Counts starts, not calls. followHost sees the new number and then passes on the host's
    // values again.
    if (!isRunning())
        ++_runNumber;
    Inherited::run();
}

// -- What the host shows

void ZKBridgeAudioDevice::sendHostRequest(ZKObject* object) {
    constexpr double patience = 1;
    const ZKPoolScope pool;
    // Nothing is sent while the port is closed or when the object is too large. The host's answer
    // is not used.
    if (ZKData* request = isOpen() ? makeHostRequest(object) : nullptr)
        askHost(getHostPortName(), request, patience);
}

// A host that plays and says nothing any more may have been told something else.
void ZKBridgeAudioDevice::checkHostState() {
    constexpr double longestSilence = 1.5;
    if (!_isHostPlaying || ZKGetTime() - _lastHostContact <= longestSilence)
        return;
    // Cleared before the request, so the question is asked once for each silence. The next render
    // message of a playing host sets it again.
    _isHostPlaying = false;
    sendHostRequest("ZKBridge2ClientRequestNewState"_zk);
}

void ZKBridgeAudioDevice::showDocument(ZKFilePath* path) {
    sendHostRequest(path ? path->getPosixPath() : "ZKBridge2ClientRequestNoPath"_zk);
}

void ZKBridgeAudioDevice::showNoDocument() { sendHostRequest("ZKBridge2ClientRequestNoDoc"_zk); }

void ZKBridgeAudioDevice::showTrackCount(ZKAudioMixer* mixer) {
    // The first track does not count: a mixer of 20 tracks has 19 to lend and reports 16, and an
    // empty one reports 0.
    sendHostRequest(ZKNumber::createWithInt(std::clamp(mixer->getNumberOfTracks() - 1, 0, lentTrackCount)));
}

void ZKBridgeAudioDevice::showTracks(ZKAudioMixer* mixer) {
    const ZKRef<ZKList> titles = ZKNew<ZKList>();
    for (int32_t index = 1; index < mixer->getNumberOfTracks() && index <= lentTrackCount; ++index)
        if (ZKString* title = mixer->getTrackAtIndex(index)->getTitle())
            titles->addObject(title);
    sendHostRequest(titles);
}

void ZKBridgeAudioDevice::applyTrackConfiguration(int32_t activeMask, int32_t stereoMask, int32_t recordMask) {
    changeTracks([=](ZKAudioMixer& mixer) {
        int32_t nextInput = 0;
        for (int32_t index = 1; index < mixer.getNumberOfTracks() && index <= lentTrackCount; ++index) {
            ZKAudioMixerTrack* track = mixer.getTrackAtIndex(index);
            const int32_t format = isInMask(static_cast<uint32_t>(stereoMask), index) ? ZKAudioStereo : ZKAudioMono;
            if (track->getChannelFormat() != format)
                track->setChannelFormat(format);
            // A track is armed only when it is both active and chosen for recording.
            const bool isArmed = isInMask(static_cast<uint32_t>(activeMask & recordMask), index);
            setArmed(track, isArmed);
            if (!isArmed)
                continue;
            // Armed tracks take the inputs one after another, and the format serves as the number
            // of channels. If track 1 is stereo, track 2 not armed and track 3 mono, track 1 gets
            // inputs 0 and 1, and track 3 gets input 2.
            track->setInChannels(nextInput, format);
            nextInput += format;
        }
    });
}

// -- Playing through the system's own hardware, whose thread then takes the sound

void ZKBridgeAudioDevice::setPlaysLocally(bool playsLocally) { isLocalPlaybackWanted = playsLocally; }
bool ZKBridgeAudioDevice::playsLocally() { return isLocalPlaybackWanted; }

void ZKBridgeAudioDevice::startLocalPlayback() {
    if (!isProcessingEnabled() || _isPlayingLocally)
        return;
    // Opened at the first use and kept, so a later start finds it ready.
    if (!_localDevice)
        _localDevice = openPreferredDevice();
    if (!_localDevice || _localDevice->getDeviceOutputChannelCount() < 2)
        return;
    {
        // Holding the lock keeps the flag from changing in the middle of a buffer. It is released
        // before the hardware starts to ask for sound.
        const BufferLock lock = waitForBufferEnd();
        _isPlayingLocally = true;
    }
    _localDevice->setSampleRate(getSampleRate());
    _localDevice->setBufferSize(getBufferSize());
    // From here on the hardware's thread gets its sound through process below. Rate and size have
    // been matched before.
    _localDevice->setSourceProcessor(this);
    _localDevice->run();
}

void ZKBridgeAudioDevice::stopLocalPlayback() {
    if (!isProcessingEnabled() || !_isPlayingLocally)
        return;
    _localDevice->setSourceProcessor(nullptr); // or the mixer would stop, too
    _localDevice->stop();
    ZKGetTransport()->setStartReferenceSource(nullptr);
    _isPlayingLocally = false;
}

// The hardware has two channels, and the mixer one for each of the host's.
void ZKBridgeAudioDevice::process(float**, float** out, int32_t frames) {
    // The channels are added up further down, so the output has to start from silence. It also
    // stays silent when one of the checks below fails.
    ZKAudioClearChannels(out, ZKAudioFloat32, frames, ZKAudioStereo);
    const Link::Reader source = readSourceProcessor();
    if (!*source || !(*source)->isRunning() || !isProcessingEnabled() || !_deviceOutputBuffers)
        return;
    // The mixer is asked for one buffer at most. If the hardware wants more frames, the rest
    // remains silent.
    frames = std::min(frames, getBufferSize());
    (*source)->process(_deviceOutputBuffers.get(), _deviceOutputBuffers.get(), frames);
    for (int32_t channel = 0; channel < channelCount; ++channel)
        ZKAudioAddMono(out[channel % 2], _deviceOutputBuffers[channel], 1, frames);
}

// -- The port's thread

bool ZKBridgeAudioDevice::isHostMessage(const ZKHostMessageReader& message) {
    static std::atomic<bool> isConflictTold{false};
    // Makes sure that version and kind can be read before anything looks at them.
    if (message.getLength() > longestMessage || !message.has(0, 8))
        return false;
    const bool isKnown = message.getUInt32(0) == protocolVersion;
    // The exchange lets only the first foreign message through, so the notification goes out once
    // however often the host calls, and for all devices together.
    if (!isKnown && !isConflictTold.exchange(true))
        post("ZKBridgeAudioDeviceVersionConflictNotification"_zk, this);
    return isKnown;
}

ZKData* ZKBridgeAudioDevice::handleHostMessage(const ZKHostMessageReader& message) {
    constexpr int32_t rendersAfterStop = 4;
    followSampleRate(message.getDouble(16));
    switch (message.getUInt32(4)) {
    case Stop:
        // The stop is only queued, and the transport may play on for a moment. Up to four render
        // requests of the stopped host therefore get no sound.
        _rendersToIgnore = rendersAfterStop;
        ZKGetTransport()->enqueueStop();
        return nullptr;
    case Render:
        // The field at 88 is the last one that rendering reads, so a shorter message is not
        // rendered.
        if (!message.has(88, 4))
            return nullptr;
        _lastHostContact = ZKGetTime();
        _isHostPlaying = message.getUInt32(44) != 0;
        return measureLoad([&] { return processHostBuffer(message); });
    // Renders nothing, but hands out what the last buffer left in the store.
    case Continue: return takeAudioReply();
    case TrackConfiguration:
        // The masks go through the transport's queue, so the tracks are not changed on the port's
        // thread.
        if (message.has(32, 4))
            ZKGetTransport()->enqueueSetBridgeTrackMasks(message.getInt32(32), message.getInt32(8),
                                                         message.getInt32(12));
        return nullptr;
    case RecordedSound:
        // Recorded sound counts as a sign of life for the watchdog, even when it is then dropped
        // because the transport stands still.
        _lastHostContact = ZKGetTime();
        if (ZKGetTransport()->isPlaying())
            receiveHostRecording(message);
        return nullptr;
    case TrackNamesWanted: post("ZKBridgeAudioDeviceNeedTrackNamesNotification"_zk, this); return nullptr;
    default: return nullptr;
    }
}

void ZKBridgeAudioDevice::followHost(const ZKHostMessageReader& message) {
    const Link::Reader source = readSourceProcessor();
    HostState state = {.runNumber = _runNumber,
                       .mixer = *source,
                       .tempo = message.getDouble(68),
                       .numerator = message.getInt32(88),
                       .denominator = message.getInt32(84),
                       .isCycling = message.getUInt32(48) != 0,
                       .cycleStart = message.getDouble(52),
                       .cycleEnd = message.getDouble(60)};
    HostState last = std::exchange(_hostState, state);
    // A new mixer or a new run has not heard the host's values yet. Comparing with an empty state
    // sends them again although the host has changed nothing.
    if (last.mixer != state.mixer || last.runNumber != state.runNumber)
        last = {};
    if (state.tempo != last.tempo && state.tempo > 0)
        ZKGetTransport()->enqueueSetTempo(state.tempo);
    if ((state.numerator != last.numerator || state.denominator != last.denominator) && state.numerator > 0 &&
        state.denominator > 0)
        ZKGetTransport()->enqueueSetTimeSignature(state.numerator, state.denominator);
    if (state.isCycling != last.isCycling || state.cycleStart != last.cycleStart || state.cycleEnd != last.cycleEnd)
        followHostCycle(state);
}

// A host without a range leaves the system's own one as it is.
void ZKBridgeAudioDevice::followHostCycle(const HostState& state) {
    // One value that is not zero is enough for a range, and then the host's cycle is taken over,
    // whether switched on or off.
    if (state.isCycling || state.cycleStart != 0 || state.cycleEnd != 0)
        return ZKAudioClientDeviceRequestCycle(ZKGetTransport(), state.cycleStart, state.cycleEnd, state.isCycling);
    const auto setup = ZKGetTransport()->readSetup();
    const auto getBeat = [](const ZKAudioTimeStamp* timeStamp) {
        return timeStamp && timeStamp->isBeatValid() ? timeStamp->getBeat() : 0;
    };
    // Only the switch goes off. The beats come from the present setup and are handed back, with 0
    // for a missing or invalid one.
    ZKAudioClientDeviceRequestCycle(ZKGetTransport(), getBeat(setup->cycleStart), getBeat(setup->cycleEnd), false);
}

ZKData* ZKBridgeAudioDevice::processHostBuffer(const ZKHostMessageReader& message) {
    const int32_t frames = message.getInt32(36);
    const double beat = message.getDouble(24);
    // A request may be shorter than the device's buffer but not longer, as renderFrames requires.
    if (frames < 0 || frames > getBufferSize())
        return nullptr;
    noteLatency(frames, message.getDouble(16));
    followHost(message);
    // Counts down only while the host stands still. One that plays again gets its sound at once,
    // however many requests were left to ignore.
    if (!_isHostPlaying && _rendersToIgnore > 0) {
        --_rendersToIgnore;
        return nullptr;
    }
    if (_isHostPlaying && !ZKGetTransport()->isPlaying()) {
        // Holds up this thread until the transport plays or the wait runs out. Counting then
        // starts anew at sample 0, on the host's beat.
        startTransport(beat);
        placeBuffer(0, beat);
    } else {
        // Advances by the length of this request, which may differ from the one before.
        placeBuffer(getSampleIndex() + frames, beat);
    }
    // The store's entries go before anything can fail, so a later Continue never gets sound of an
    // older buffer.
    _entries.clear();
    _nextEntry = 0;
    if (!ZKGetTransport()->isPlaying())
        return nullptr;
    // The lock stays until the tracks have been copied, so that no other buffer overwrites them
    // meanwhile.
    if (const BufferLock buffer = renderFrames(frames)) {
        const Link::Reader source = readSourceProcessor();
        if (auto* mixer = ZKCast<ZKAudioMixer>(*source))
            if (const auto picture = mixer->readPicture(); *picture)
                keepSound(**picture, message.getUInt32(32), frames);
    }
    return takeAudioReply();
}

// The host may fetch the sound in several messages, and the mixer goes on meanwhile.
void ZKBridgeAudioDevice::keepSound(const ZKAudioMixerPicture& mixer, uint32_t trackMask, int32_t frames) {
    _samples.clear();
    for (int32_t index = 1; index < static_cast<int32_t>(mixer.tracks.size()) && index <= lentTrackCount; ++index) {
        const ZKAudioMixerStrip& track = mixer.tracks[static_cast<size_t>(index)];
        if (!track.isAudible || !isInMask(trackMask, index))
            continue;
        // The host gets the tracks singly, so gain and pan have to be in the samples before they
        // are copied.
        track.applyGainAndPan(0, frames);
        // Silence at the end is left out: a track that sounds for 300 of 512 frames gives 300
        // samples, and a silent one gives no entry.
        const int32_t length = std::min(track.signal->soundingFrames, frames);
        for (int32_t channel = 0; length > 0 && channel < track.channelFormat; ++channel) {
            // Keeps the position in the store instead of an address, which would not survive the
            // store's growth. The host counts tracks from 0, so the mixer's track 1 becomes 0.
            _entries.push_back({static_cast<uint32_t>(index - 1), static_cast<uint32_t>(channel), _samples.size(),
                                static_cast<size_t>(length)});
            const float* samples = track.getChannels()[channel];
            _samples.insert(_samples.end(), samples, samples + length);
        }
    }
}

size_t ZKBridgeAudioDevice::countTracks() const {
    const Link::Reader source = readSourceProcessor();
    auto* mixer = ZKCast<ZKAudioMixer>(*source);
    if (!mixer)
        return 0;
    const auto picture = mixer->readPicture();
    // The first track is included, which is why the comparison in takeAudioReply adds one.
    return *picture ? (*picture)->tracks.size() : 0;
}

// What does not fit is fetched by the host.
ZKData* ZKBridgeAudioDevice::takeAudioReply() {
    constexpr size_t headerLength = 20;
    // Everything has been fetched, or nothing was kept.
    if (_nextEntry == _entries.size())
        return nullptr;
    const size_t trackCount = countTracks();
    _reply.begin(0);
    for (; _nextEntry < _entries.size(); ++_nextEntry) {
        const Entry& entry = _entries[_nextEntry];
        // An entry is never split. The one that finds no room stays next in line, and the
        // following message starts with it.
        if (!_reply.hasRoomFor(headerLength + entry.length * sizeof(float)))
            break;
        const bool isThere = entry.track + 1 < trackCount; // or it went after the buffer
        // Tells how many entries are still to come after this one. If eight out of ten fit, the
        // eighth says 2, and the host knows that it has to ask again; the very last says 0.
        _reply.addUInt32(static_cast<uint32_t>(_entries.size() - _nextEntry - 1));
        // A track that has gone still gets its header, with length 0 and no samples, so the
        // numbers left to come stay right.
        _reply.addUInt32(isThere ? entry.track : 0);
        _reply.addUInt32(isThere ? entry.channel : 0);
        _reply.addUInt32(0);
        _reply.addUInt32(isThere ? static_cast<uint32_t>(entry.length) : 0);
        if (isThere)
            _reply.addSamples(&_samples[entry.firstSample], entry.length);
    }
    return makeReply(_reply);
}

void ZKBridgeAudioDevice::receiveHostRecording(const ZKHostMessageReader& message) {
    constexpr size_t headerLength = 92;
    const size_t frames = message.getUInt32(36);
    const size_t count = message.getUInt32(40);
    // One or two channels are taken, and the message must really hold as many samples as it
    // announces before they are copied.
    if (count < 1 || count > 2 || frames == 0 || !message.has(headerLength, frames * count * sizeof(float)))
        return;
    std::vector<float> samples(frames * count);
    message.getSamples(headerLength, samples);
    // The channels lie one after the other: with two of 512 frames the second starts at sample
    // 512. With one channel the offset is 0, and both pointers lead to the same sound.
    float* channels[] = {samples.data(), samples.data() + (count - 1) * frames};

    const Link::Reader source = readSourceProcessor();
    auto* mixer = ZKCast<ZKAudioMixer>(*source);
    if (!mixer)
        return;
    // The picture is held through the loop, so its tracks stay while they are read.
    const auto picture = mixer->readPicture();
    if (!*picture)
        return;
    const ZKRef<ZKAudioTimeStamp> timeStamp = ZKAudioClientDeviceMakeTimeStamp(message.getDouble(24));
    const uint32_t trackMask = message.getUInt32(12);
    // Only lent tracks that are armed and in the host's mask record, each from its own first
    // input, and all get the same time stamp.
    for (int32_t index = 1; index < static_cast<int32_t>((*picture)->tracks.size()) && index <= lentTrackCount; ++index)
        if (const ZKAudioMixerStrip& track = (*picture)->tracks[static_cast<size_t>(index)];
            track.isArmed && isInMask(trackMask, index))
            receiveRecordingInput(channels, static_cast<int32_t>(frames), track.firstInput, track.channelFormat,
                                  timeStamp);
}
