/*
 * Turns a melody's events into a finished score and sends it as MIDI, buffer by buffer, with times
 * taken from the transport. The editing side builds each score in takeEvents and publishes it
 * through _score; the transport's thread reads it in timeManagerWillProcessBuffer. There goOn
 * decides whether the song goes on, has jumped or has a new score, with locate and takeOver
 * setting the place and the held notes, and only then are the messages due in the buffer sent.
 * _soundingCounts follows what is switched on for each channel and key, so that exactly this can
 * be switched off. Changes of ports reach that thread as atomic flags.
 */
#include "Common/Model/Arrangements/SXMelodyMidiSender.h"

#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Midi/ZKMidiConnection.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKAudio/Midi/ZKMidiPort.h"
#include "ZKAudio/Processing/ZKAudioTimeEnvironment.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/Time/ZKTransport.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <limits>
#include <map>

ZK_DESCRIBE(SXMelodyMidiSender);

namespace {

// This and keyCount must stay powers of two, as count - 1 serves as a bit mask. KeyCounts has the
// same sizes written out.
constexpr int32_t channelCount = 16;
constexpr int32_t keyCount = 128;
constexpr int32_t noteOffVelocity = 64;
// In quarter notes: a song that begins its buffer further away has jumped.
constexpr double smallestJump = 0.1;
// A musician plays a little before the beat. Who starts at the beat hears that note, too, if it still sounds there.
constexpr double longestLead = 0.125; // a thirty-second note

ZKString* getPlayRangeChangedName() { return "ZKAudioTimePlayRangeChangedNotification"_zk; }
ZKString* getPortsChangedName() { return "ZKMidiPortConfigurationDidChangeNotification"_zk; }

/// Where the transport is going to stop. The beat is that of the time stamp.
double getEndBeat(const ZKAudioTimeManager& timeManager, const ZKAudioTimeStamp& timeStamp, double tempo) {
    const ZKAudioTimeStamp* end = timeManager.getPlayRangeEnd();
    if (!end || !end->isSongTimeValid() || !timeStamp.isSongTimeValid())
        return std::numeric_limits<double>::infinity();
    // At beat 8 and a tempo of 120, an end 1.5 seconds away is at beat 8 + 1.5 * 120 / 60 = 11.
    // The infinity above means that no message lies beyond the end.
    return timeStamp.getBeat() + (end->getSongTime() - timeStamp.getSongTime()) * tempo / 60;
}

/// A machine that leads the song is some way on when the first buffer comes. One that goes on from where it was stopped
/// may be anywhere else than the user, who has moved the start.
double getFirstBeat(ZKAudioTimeManager* timeManager, double beatOfBuffer) {
    constexpr double longestWay = 4; // in quarter notes
    const double start = ZKFindBeat(timeManager->getPlayRangeStart(), timeManager).value_or(beatOfBuffer);
    // With a start at 8 and a buffer at 8.3, the song counts as started at 8. With a start at 2 it
    // is 6.3 away, and the buffer's own beat is taken.
    return start < beatOfBuffer && beatOfBuffer - start < longestWay ? start : beatOfBuffer;
}

// Melodies have one event in each packet.
const ZKMidiEvent* getEvent(ZKMidiEventPacket* packet) { return packet->getEvents()->getFirstObject<ZKMidiEvent>(); }

// Both forms of its content are made here, not by the thread that sends it.
ZKRef<ZKMidiEventPacket> makePacket(ZKList* events) {
    const ZKRef<ZKMidiEventPacket> packet = ZKMidiEventPacket::createWithEvents(events, 0);
    packet->getData();
    return packet;
}

ZKRef<ZKMidiEventPacket> makePacket(int32_t status, int32_t channel, int32_t data1, int32_t data2) {
    const ZKRef<ZKMidiEvent> event = ZKNew<ZKMidiEvent>();
    event->setMessage(status, channel, data1, data2);
    const ZKRef<ZKList> events = ZKNew<ZKList>();
    events->addObject(event);
    return makePacket(events);
}

} // namespace

void SXMelodyMidiSender::initObject() {
    Inherited::initObject();
    for (ZKString* name : {getPlayRangeChangedName(), getPortsChangedName()})
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, name);
}

void SXMelodyMidiSender::releaseObjects() {
    // Done before the inherited release, so that no notification arrives while the object is being
    // taken apart.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

void SXMelodyMidiSender::handleNotification(ZKNotification* notification) {
    // The place is not changed here, as it belongs to the transport's thread. The next buffer
    // finds the flag down, and goOn locates anew.
    if (notification->getName()->isEqual(getPlayRangeChangedName()))
        _isPositioned = false;
    else if (notification->getName()->isEqual(getPortsChangedName()))
        portsDidChange();
    Inherited::handleNotification(notification);
}

// -- Editing side

SXMelodyMidiSender::Score::Channel SXMelodyMidiSender::makeChannel(const Settings& settings, int32_t number) {
    // All that can silence the channel is made in advance, so the transport's thread need not
    // create packets.
    Score::Channel channel{.number = number, .allNotesOff = ZKMidiEventPacket::createAllNotesOffPacket(number)};
    // Pushed in the order of the keys, so that noteOffs[key] is the packet for that key.
    for (int32_t key = 0; key < keyCount; ++key)
        channel.noteOffs.push_back(makePacket(ZKMidiEvent::NoteOff, number, key, noteOffVelocity));
    // Data bytes 0 and 64 make 64 * 128 = 8192, the middle of the range, where nothing is bent.
    if (settings.usesPitchBend)
        channel.resets.push_back(makePacket(ZKMidiEvent::PitchBend, number, 0, 64));
    if (settings.usesEnvelope)
        channel.resets.push_back(
            makePacket(ZKMidiEvent::ControlChange, number, settings.envelopeController & 127, 127));
    return channel;
}

std::vector<SXMelodyMidiSender::Score::Note>
SXMelodyMidiSender::findNotes(const std::vector<Score::Message>& messages) {
    // Expects messages sorted by beat and with an event in each. The notes then come out sorted by
    // start, which findBegunNotes needs for its binary search.
    std::vector<Score::Note> notes;
    // Notes of the same key end in the order in which they began: on at 0 and 1, off at 2 and 3,
    // gives notes from 0 to 2 and from 1 to 3. An off without an open note is ignored.
    std::map<std::pair<int32_t, int32_t>, std::deque<size_t>> sounding; // by channel and key
    for (size_t index = 0; index < messages.size(); ++index) {
        const ZKMidiEvent* event = getEvent(messages[index].packet);
        if (!event->isNoteOn() && !event->isNoteOff())
            continue;
        std::deque<size_t>& sameKey = sounding[{event->getChannel(), event->getData1()}];
        if (event->isNoteOn()) {
            sameKey.push_back(notes.size());
            // The end stays infinite if no note off follows, so such a note counts as sounding
            // from its start on.
            notes.push_back({messages[index].beat, std::numeric_limits<double>::infinity(), index});
        } else if (!sameKey.empty()) {
            notes[sameKey.front()].end = messages[index].beat;
            sameKey.pop_front();
        }
    }
    return notes;
}

void SXMelodyMidiSender::takeMelody(SXMelody* melody) {
    const SXMelodyMidiOutput& output = *melody->getMidiOutput();
    _isForMachine = output.getMidiSendPortIdentifier() != nullptr;
    // Others may be for another channel, where nobody would switch off what they have switched on.
    takeEvents(output.areMidiSendEventsValid() ? output.getMidiSendEvents() : nullptr,
               {.channel = output.getMidiSendChannel(),
                .usesNextChannel = output.shouldUsePitchBend() &&
                                   output.getPitchBendMode() == SXMelodyMidiOutput::BendOnAlternateChannels,
                .usesPitchBend = output.shouldUsePitchBend(),
                .usesEnvelope = output.shouldUseEnvelope(),
                .envelopeController = output.getEnvelopeCtrlNum()});
}

void SXMelodyMidiSender::takeEvents(ZKList* events, const Settings& settings) {
    const Score& last = _score.get();
    Score score{.number = last.number + 1, .settings = settings};
    // Tells goOn how old a score may be for its notes to sound on. If scores 4 and 5 have the same
    // settings, both have 4 here; if score 6 has others, it has 6, and who still plays 5 must
    // begin anew.
    score.firstNumber = settings == last.settings ? last.firstNumber : score.number;
    // Packets without an event are left out, since later code uses getEvent() without a check. The
    // others get new packets, because sending writes over the time stamp, and the melody's own
    // must keep their beats.
    for (ZKMidiEventPacket* packet : ZKEach<ZKMidiEventPacket>(events))
        if (getEvent(packet))
            score.messages.push_back({packet->getTimeStamp(), makePacket(packet->getEvents())});
    // Stable, so events at the same beat keep their order, such as the note off before the next
    // note on of the same key.
    std::stable_sort(score.messages.begin(), score.messages.end(),
                     [](const auto& first, const auto& second) { return first.beat < second.beat; });
    score.notes = findNotes(score.messages);

    // The score's own channels come first, as the next score takes over at most the first two. The
    // mask turns the channel after 15 into 0.
    score.channels.push_back(makeChannel(settings, settings.channel & (channelCount - 1)));
    if (settings.usesNextChannel)
        score.channels.push_back(makeChannel(settings, (settings.channel + 1) & (channelCount - 1)));
    // What sounds on others is still to be switched off.
    for (size_t i = 0; i < last.channels.size() && i < 2; ++i)
        if (std::none_of(score.channels.begin(), score.channels.end(),
                         [&](const auto& other) { return other.number == last.channels[i].number; }))
            score.channels.push_back(last.channels[i]);
    _score.set(std::move(score));
}

void SXMelodyMidiSender::finish() {
    // No further buffers shall come to this sender before the wait below, or the notes could start
    // again after they were silenced.
    removeFromActiveSenders();
    // A buffer that has begun before may still switch notes on.
    ZKAudioTimeManager::getDefaultTimeManager()->waitForBufferEnd();
    // Must come before the connections are cut, as the messages still need their way out.
    stopSending(_score.get());
    disconnectAll();
}

// -- Synthesizers that are unplugged

bool SXMelodyMidiSender::isPortThere() {
    // Destinations that are no MIDI ports do not count, and without connections the answer is
    // true.
    for (const ZKMidiConnection* connection : ZKEach<ZKMidiConnection>(getOutgoingConnections()))
        if (auto* port = ZKCast<ZKMidiPort>(connection->getDestination());
            port && !ZKMidiPort::getOutputPorts()->containsObjectIdenticalTo(port))
            return false;
    return true;
}

// Who hears a note that is held goes on hearing it until its end, which may have come meanwhile.
void SXMelodyMidiSender::portsDidChange() {
    if (!ZKAudioTimeManager::getDefaultTimeManager()->isPlaying())
        return silence();
    // Here the song is playing, so the counts belong to the transport's thread and only flags are
    // set. The exchanges see to it that a flag goes up when the port goes or comes back, and not
    // at each change of other ports in between.
    if (!isPortThere())
        _hasPortGone = !std::exchange(_wasPortAway, true) || _hasPortGone;
    else if (std::exchange(_wasPortAway, false))
        _isPortBack = true;
}

/// A synthesizer that has kept its power still plays what was switched off while its cable was out.
void SXMelodyMidiSender::silence() {
    const bool isThere = isPortThere();
    // An earlier stop has cleared _hasSentNotes, though its messages could not arrive. Setting it
    // again makes stopSending repeat them, if notes may have been left.
    if (isThere && _wasPortAway)
        _hasSentNotes = _mayHaveLeftNotes;
    stopSending(*_score.read());
    // While the port is away, _mayHaveLeftNotes stays as it is, so that a later call can still
    // make up for it.
    _wasPortAway = !isThere;
    if (!isThere)
        return;
    _mayHaveLeftNotes = false;
    _leftKeys.reset();
}

// -- Transport

void SXMelodyMidiSender::timeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) {
    _isPositioned = false;
    _awaitsFirstBeat = true;
    _hasSentNotes = false;
}

void SXMelodyMidiSender::timeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) { silence(); }

void SXMelodyMidiSender::timeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) {
    // Read once and used for the whole buffer, so that an edit in the meantime cannot mix two
    // scores.
    const auto score = _score.read();
    ZKAudioDevice* device = timeManager->getDevice();
    const ZKAudioTimeEnvironment* environment = timeManager->getTimeEnvironment();
    const ZKAudioTimeStamp* timeStamp = timeManager->getTimeStamp();
    // Without tempo or beat no message can be given a time, so what sounds is ended.
    if (!device || !environment || !environment->isTempoValid() || !timeStamp || !timeStamp->isBeatValid())
        return stopSending(*score);
    // _awaitsFirstBeat stays set, so the first buffer after the wait still counts as the first.
    if (_awaitsFirstBeat && timeManager->awaitsClock())
        return;
    const double beat = timeStamp->getBeat();

    // At a tempo of 120, a reference time of 0.01 seconds makes 0.02 beats. If the buffer begins
    // at beat 4 and lasts 0.01 seconds, a message at 4.01 is sent 0.005 seconds after its time.
    // The exchange lets only the first buffer ask for the start.
    const Buffer buffer{
        .beat = beat,
        .firstBeat = _awaitsFirstBeat.exchange(false) ? getFirstBeat(timeManager, beat) : beat,
        .beats = environment->getTempo() * timeManager->getReferenceTime() / 60,
        .time = timeStamp->isSystemTimeValid() ? timeStamp->getSystemTime() : 0,
        .seconds = frames / device->getSampleRate(),
    };
    // Keeps the keys that are held now, along with those marked before, for silenceLeftNotes.
    if (_hasPortGone.exchange(false))
        for (size_t index = 0; index < _soundingCounts.size(); ++index)
            _leftKeys[index] = _leftKeys[index] || _soundingCounts[index] > 0;
    // Before silenceLeftNotes, which spares keys that sound and so needs counts that fit this
    // buffer.
    goOn(*score, buffer);
    if (_isPortBack.exchange(false))
        silenceLeftNotes(*score, buffer.time);
    // Nothing is played while the song stands still or is wound back.
    if (!(buffer.beats > 0))
        return;
    _expectedBeat = buffer.beat + buffer.beats;
    // What lies at the end itself is not sent: with an end at 8, the last beat is 7.999. Notes
    // still held then are switched off after the loop.
    constexpr double rounding = 0.001;
    const double endBeat = getEndBeat(*timeManager, *timeStamp, environment->getTempo());
    for (; _nextMessage < score->messages.size(); ++_nextMessage) {
        const Score::Message& message = score->messages[_nextMessage];
        // A message exactly at the end of the buffer still goes out with it. takeOver relies on
        // this when it skips what lies at _expectedBeat.
        if (message.beat > _expectedBeat || message.beat > endBeat - rounding)
            break;
        send(message, buffer.getTimeOfBeat(message.beat));
    }
    // The buffers go on until somebody has stopped the transport.
    if (endBeat <= _expectedBeat)
        silenceCountedNotes(*score, buffer.getTimeOfBeat(std::max(endBeat, buffer.beat)));
}

void SXMelodyMidiSender::goOn(const Score& score, const Buffer& buffer) noexcept {
    const bool isNew = _scoreNumber != score.number;
    // The thread must be playing a score with the same settings, and the song must run forwards.
    // Otherwise a new score is located like a jump.
    const bool canTakeOver = _scoreNumber >= score.firstNumber && buffer.beats > 0;
    // Smaller differences are let pass: if 4 was expected and the buffer begins at 4.05, a message
    // at 4.02 is still next and is not lost.
    const bool hasJumped = std::abs(buffer.beat - _expectedBeat) > smallestJump;
    // The exchange stands first, so the flag goes up even if the rest is false.
    const bool goesOn = _isPositioned.exchange(true) && !hasJumped && (!isNew || canTakeOver);
    if (!goesOn)
        locate(score, buffer);
    if ((isNew || !goesOn) && buffer.beats > 0)
        takeOver(score, buffer.time);
}

// The notes before may still be on their way, and end when this buffer sounds.
void SXMelodyMidiSender::locate(const Score& score, const Buffer& buffer) noexcept {
    // Before _scoreNumber and the beats change, what was played at the old place is ended.
    silenceCountedNotes(score, buffer.time);
    _scoreNumber = score.number;
    _expectedBeat = buffer.beat;
    _locatedBeat = buffer.firstBeat;
    // A message exactly at the buffer's beat is still to come. takeOver, if it follows, moves past
    // it and starts its note itself.
    const auto next = std::partition_point(score.messages.begin(), score.messages.end(),
                                           [&](const Score::Message& message) { return message.beat < buffer.beat; });
    _nextMessage = static_cast<size_t>(next - score.messages.begin());
}

// Nobody hears a note that began before the song was started.
std::span<const SXMelodyMidiSender::Score::Note> SXMelodyMidiSender::findBegunNotes(const Score& score) const noexcept {
    // For a song started at 8, a note from 7.9 is found and one from 7.5 is not, as the limit is
    // 7.875. Notes that have ended are still among them; takeOver sorts those out.
    const auto first = std::ranges::lower_bound(score.notes, _locatedBeat - longestLead, {}, &Score::Note::start);
    return {first, std::ranges::upper_bound(first, score.notes.end(), _expectedBeat, {}, &Score::Note::start)};
}

// What was due before this buffer has been sent. An edit elsewhere in the song is not to be heard.
void SXMelodyMidiSender::takeOver(const Score& score, double time) noexcept {
    // _expectedBeat is the end of the last buffer, or the beat of this one if locate has just run.
    const auto next = std::partition_point(score.messages.begin(), score.messages.end(),
                                           [=, this](const auto& message) { return message.beat <= _expectedBeat; });
    _nextMessage = static_cast<size_t>(next - score.messages.begin());
    _scoreNumber = score.number;
    const auto getKey = [&](const Score::Note& note) {
        const ZKMidiEvent* event = getEvent(score.messages[note.message].packet);
        return getKeyIndex(event->getChannel(), event->getData1());
    };
    // A note that ends exactly here no longer counts. Its note off is among the messages skipped
    // above, so it has to be silenced below.
    const auto isSounding = [this](const Score::Note& note) { return note.end > _expectedBeat; };
    const std::span<const Score::Note> begunNotes = findBegunNotes(score);
    // Two notes of the same key count as 2, because each of them has its own note off to come.
    KeyCounts wantedCounts{};
    double earliestStart = _expectedBeat;
    for (const Score::Note& note : begunNotes)
        if (isSounding(note)) {
            ++wantedCounts[getKey(note)];
            earliestStart = std::min(earliestStart, note.start);
        }
    // The order matters: first the notes that are no longer wanted end, then the controllers are
    // set, so that the notes started last begin with the right bend and envelope.
    silenceNotesBeyond(wantedCounts, score, time);
    sendControllersSince(earliestStart - longestLead, score, time);
    // A key that already sounds often enough is not struck again. With 2 wanted and 1 sounding,
    // the first note is sent and raises the count to 2, and the second is left out.
    for (const Score::Note& note : begunNotes)
        if (isSounding(note) && _soundingCounts[getKey(note)] < wantedCounts[getKey(note)])
            send(score.messages[note.message], time);
}

// The last value of each: they move while a note sounds, and begin a little before it.
void SXMelodyMidiSender::sendControllersSince(double beat, const Score& score, double time) noexcept {
    std::array<bool, 256> isSent{}; // by status byte
    // Runs backwards from _nextMessage, which must be set by then. The first message met of each
    // status byte is thus the latest, and older ones are passed over.
    for (size_t index = _nextMessage; index-- > 0 && score.messages[index].beat >= beat;) {
        const ZKMidiEvent* event = getEvent(score.messages[index].packet);
        const auto kind = static_cast<size_t>((event->getStatus() | event->getChannel()) & 255);
        if (!event->isNoteOn() && !event->isNoteOff() && !std::exchange(isSent[kind], true))
            send(score.messages[index], time);
    }
}

void SXMelodyMidiSender::send(const Score::Message& message, double time) noexcept {
    sendAt(message.packet, time);
    _hasSentNotes = true;
    _mayHaveLeftNotes = true;
    for (const ZKMidiEvent* event : ZKEach<ZKMidiEvent>(message.packet->getEvents())) {
        if (!event->isNoteOn() && !event->isNoteOff())
            continue;
        const size_t index = getKeyIndex(event->getChannel(), event->getData1());
        // Kept between 0 and 127. A note off without a counted note leaves it at 0, where it would
        // otherwise wrap round to 255.
        uint8_t& count = _soundingCounts[index];
        if (event->isNoteOn())
            count = std::min(count + 1, 127);
        else if (count > 0)
            --count;
    }
}

void SXMelodyMidiSender::sendAt(ZKMidiEventPacket* packet, double time) noexcept {
    // The packets of a score are used again and again, so each sending sets its own time.
    packet->setTimeStamp(putInOrder(time));
    sendPacket(packet);
}

size_t SXMelodyMidiSender::getKeyIndex(int32_t channel, int32_t key) noexcept {
    // Channel 2 and key 60 give 2 * 128 + 60 = 316. Only the key is masked, so the channel must be
    // from 0 to 15.
    return static_cast<size_t>(channel * keyCount + (key & (keyCount - 1)));
}

// Sends one note off for each note too many: 3 sounding and 1 wanted makes two. Empty counts
// silence everything, but only on the score's channels, which is why takeEvents carries old ones
// over.
void SXMelodyMidiSender::silenceNotesBeyond(const KeyCounts& counts, const Score& score, double time) noexcept {
    for (const Score::Channel& channel : score.channels)
        for (int32_t key = 0; key < keyCount; ++key) {
            const size_t index = getKeyIndex(channel.number, key);
            for (; _soundingCounts[index] > counts[index]; --_soundingCounts[index])
                sendAt(channel.noteOffs[static_cast<size_t>(key)], time);
        }
}

void SXMelodyMidiSender::silenceCountedNotes(const Score& score, double time) noexcept {
    // Lets repeated calls send nothing until send has been called again, as in the buffers that
    // come after the end of the play range.
    if (!std::exchange(_hasSentNotes, false))
        return;
    silenceNotesBeyond({}, score, time);
    for (const Score::Channel& channel : score.channels)
        for (ZKMidiEventPacket* reset : channel.resets)
            sendAt(reset, time);
}

void SXMelodyMidiSender::silenceLeftNotes(const Score& score, double time) noexcept {
    for (const Score::Channel& channel : score.channels)
        for (int32_t key = 0; key < keyCount; ++key) {
            const size_t index = getKeyIndex(channel.number, key);
            // A key that is held now is spared, since the note off would cut its new note short.
            if (_leftKeys[index] && _soundingCounts[index] == 0)
                sendAt(channel.noteOffs[static_cast<size_t>(key)], time);
        }
    _leftKeys.reset();
}

// With the last note that is on its way: before it, it would sound on and on.
void SXMelodyMidiSender::stopSending(const Score& score) noexcept {
    // Cleared even if nothing is sent. The packets for all notes off take the place of single note
    // offs, so no counts are needed for them.
    _soundingCounts = {};
    if (!std::exchange(_hasSentNotes, false))
        return;
    for (const Score::Channel& channel : score.channels) {
        sendAt(channel.allNotesOff, getLastTime());
        for (ZKMidiEventPacket* reset : channel.resets)
            sendAt(reset, getLastTime());
    }
}
