/*
 * Connects the program to the MIDI devices and programs that the ALSA sequencer knows, all through
 * one sequencer client. An opened input or output has a port of its own, which a Link subscribes
 * to the device's port. One thread reads what arrives for the client: news of devices goes to the
 * watcher, the rest to the receiver that is registered for the port it came to. Sending happens on
 * the caller's thread. The lock _receiving guards the receivers and the calls to them, _sending
 * the output of events.
 */
#include "Platform/Sound/linux/AlsaMidiSystem.h"

#include "Platform/Sound/MachineMidi.h"
#include "Platform/Sound/linux/AlsaMessages.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <poll.h>

namespace platform {

namespace {

constexpr int millisecondsBetweenTicks = 100; // while somebody listens
// A change of a non-registered parameter, for instance, becomes four control changes of three
// bytes each, 12 in all.
constexpr size_t longestShortMessage = 12;    // some events stand for several messages

// A long message goes as fast as a cable carries it, but for the beginning, which the device's buffer takes.
constexpr size_t exclusiveBlockLength = 256;
constexpr size_t bufferedBlockCount = 4;
// A cable carries 31250 bits a second, ten for each byte, and so 3125 bytes: 256 of them take
// 81.92 ms.
constexpr Milliseconds timeOfExclusiveBlock{82};

constexpr int throughClient = 14; // what one sends to it comes back

using Capabilities = unsigned;
// Seen from outside the port: one reads from a port that sends. The SUBS bits are asked for as
// well because a Link connects by subscription.
constexpr Capabilities sends = SND_SEQ_PORT_CAP_READ | SND_SEQ_PORT_CAP_SUBS_READ;
constexpr Capabilities receives = SND_SEQ_PORT_CAP_WRITE | SND_SEQ_PORT_CAP_SUBS_WRITE;

struct Device {
    std::string name;
    snd_seq_addr_t address;
};

// Both queries look for the next number above the one that is set, so -1 makes them begin with the
// first client and the first port.
std::vector<Device> devicesThat(Capabilities capabilities, snd_seq_t* sequencer, DeviceNames& names) {
    std::vector<Device> devices;
    snd_seq_client_info_t* client;
    snd_seq_client_info_alloca(&client);
    snd_seq_client_info_set_client(client, -1);
    while (snd_seq_query_next_client(sequencer, client) >= 0) {
        const int number = snd_seq_client_info_get_client(client);
        if (number == SND_SEQ_CLIENT_SYSTEM || number == throughClient || number == snd_seq_client_id(sequencer))
            continue;
        snd_seq_port_info_t* port;
        snd_seq_port_info_alloca(&port);
        snd_seq_port_info_set_client(port, number);
        snd_seq_port_info_set_port(port, -1);
        // The mask leaves the wanted bits and NO_EXPORT, so a port counts only if it has all of
        // the wanted ones and isn't marked as private.
        while (snd_seq_query_next_port(sequencer, port) >= 0)
            if ((snd_seq_port_info_get_capability(port) & (capabilities | SND_SEQ_PORT_CAP_NO_EXPORT)) == capabilities)
                devices.push_back(
                    {nameMidiDevice(snd_seq_client_info_get_name(client), snd_seq_port_info_get_name(port),
                                    snd_seq_client_info_get_pid(client)),
                     *snd_seq_port_info_get_addr(port)});
    }
    // Client and port number together belong to one port only, so devices that are called the same
    // still differ here: port 0 of client 20 gives 20:0.
    names.giveTo(devices, [](const Device& device) {
        return std::to_string(device.address.client) + ':' + std::to_string(device.address.port);
    });
    return devices;
}

std::vector<std::string> namesOf(const std::vector<Device>& devices) {
    std::vector<std::string> names;
    for (const Device& device : devices)
        names.push_back(device.name);
    return names;
}

// The start of a client is not among them: it has no ports yet, and each one is announced when it
// comes.
bool tellsOfDevices(const snd_seq_event_t& event) {
    switch (event.type) {
    case SND_SEQ_EVENT_CLIENT_EXIT:
    case SND_SEQ_EVENT_CLIENT_CHANGE:
    case SND_SEQ_EVENT_PORT_START:
    case SND_SEQ_EVENT_PORT_EXIT:
    case SND_SEQ_EVENT_PORT_CHANGE: return true;
    default: return false;
    }
}

} // namespace

// The client's name is put in front unless the port's begins with it: "Synth" and "MIDI 1" give
// "Synth MIDI 1", and so do "Synth" and "Synth MIDI 1".
std::string nameMidiDevice(const std::string& client, const std::string& port, int process) {
    std::string name = port.starts_with(client) ? port : client + ' ' + port;
    for (const char end : {')', ':'}) {
        // Takes out the process number, which is another one at the program's next start. For
        // process 1234, "Player (1234) out" becomes "Player out", and "Player (1234:0)" becomes
        // "Player".
        const std::string number = " (" + std::to_string(process) + end;
        for (size_t start = name.find(number); start != std::string::npos; start = name.find(number))
            name.erase(start, name.find(')', start) + 1 - start);
    }
    return name;
}

void useMachineMidi() {
    // Connected once, however often this is called, and never deleted, since its thread runs on to
    // the end of the process. Null when the sequencer can't be opened.
    static AlsaMidiSystem* const system = AlsaMidiSystem::connect();
    MidiSystem::setMachineSystem(system);
}

// -- A port of ours that is connected to a device

class AlsaMidiSystem::Link {
public:
    Link(snd_seq_t* sequencer, const Device& device, Capabilities capabilities) : _sequencer(sequencer) {
        const bool isInput = capabilities == SND_SEQ_PORT_CAP_WRITE;
        _port = snd_seq_create_simple_port(sequencer, device.name.c_str(), capabilities | SND_SEQ_PORT_CAP_NO_EXPORT,
                                           SND_SEQ_PORT_TYPE_APPLICATION);
        const snd_seq_addr_t own{static_cast<unsigned char>(snd_seq_client_id(sequencer)),
                                 static_cast<unsigned char>(_port)};
        // The direction follows from our port's capability: a device writes into the port of an
        // input, and reads from that of an output.
        _sender = isInput ? device.address : own;
        _destination = isInput ? own : device.address;
    }
    ~Link() { snd_seq_delete_simple_port(_sequencer, _port); }
    Link(const Link&) = delete;
    Link& operator=(const Link&) = delete;

    int port() const { return _port; }
    bool connect() { return call(snd_seq_subscribe_port); }
    /// A device that goes takes its connections along.
    bool isConnected() const { return call(snd_seq_get_port_subscription); }

private:
    // The two addresses describe the connection. With them one function makes it and the other
    // asks whether it is still there; both answer 0 for yes.
    bool call(int (*function)(snd_seq_t*, snd_seq_port_subscribe_t*)) const {
        snd_seq_port_subscribe_t* subscription;
        snd_seq_port_subscribe_alloca(&subscription);
        snd_seq_port_subscribe_set_sender(subscription, &_sender);
        snd_seq_port_subscribe_set_dest(subscription, &_destination);
        return function(_sequencer, subscription) == 0;
    }

    snd_seq_t* _sequencer;
    int _port;
    snd_seq_addr_t _sender;
    snd_seq_addr_t _destination;
};

class AlsaMidiSystem::Input final : public MidiInput {
public:
    // The receiver is registered before `connect` is called, so that it misses nothing that comes
    // right after the subscription.
    Input(AlsaMidiSystem& system, const Device& device, MidiReceiver& receiver)
        : _system(system), _link(system._sequencer, device, SND_SEQ_PORT_CAP_WRITE) {
        const std::lock_guard receiving(_system._receiving);
        _system._receivers[_link.port()] = &receiver;
    }
    // The lock waits for a call to the receiver that is under way; after that none begins. The
    // port goes only after this body, with _link, so its number can't pass to a new input while
    // the old entry is still in the map.
    ~Input() override {
        const std::lock_guard receiving(_system._receiving);
        _system._receivers.erase(_link.port());
    }

    bool connect() { return _link.connect(); }
    bool isConnected() const override { return _link.isConnected(); }

private:
    AlsaMidiSystem& _system;
    Link _link;
};

class AlsaMidiSystem::Output final : public MidiOutput {
public:
    Output(AlsaMidiSystem& system, const Device& device)
        : _system(system), _link(system._sequencer, device, SND_SEQ_PORT_CAP_READ) {
        snd_midi_event_new(longestShortMessage, &_encoder);
    }
    ~Output() override { snd_midi_event_free(_encoder); }

    bool connect() { return _link.connect(); }
    bool isConnected() const override { return _link.isConnected(); }

    int send(std::span<const uint8_t> message) override {
        if (!isConnected())
            return -ENODEV; // the sequencer takes everything, also for nobody
        return !message.empty() && message.front() == 0xF0 ? sendExclusive(message) : sendShort(message);
    }

private:
    // The reset drops what an incomplete message before may have left in the encoder. Bytes that
    // make no whole message, or none at all, leave the type at NONE.
    int sendShort(std::span<const uint8_t> message) {
        snd_seq_event_t event;
        snd_seq_ev_clear(&event);
        snd_midi_event_reset_encode(_encoder);
        snd_midi_event_encode(_encoder, message.data(), static_cast<long>(message.size()), &event);
        return event.type == SND_SEQ_EVENT_NONE ? -EINVAL : sendEvent(event);
    }

    // The first 1024 bytes go at once, then each block waits for its time on the cable. A message
    // of 2000 bytes has 8 blocks, and the last four wait 4 * 82 = 328 ms together. An error ends
    // it, and the rest is not sent.
    int sendExclusive(std::span<const uint8_t> message) {
        for (size_t block = 0; !message.empty(); ++block) {
            if (block >= bufferedBlockCount)
                sleepFor(timeOfExclusiveBlock);
            const size_t length = std::min(exclusiveBlockLength, message.size());
            snd_seq_event_t event;
            snd_seq_ev_clear(&event);
            // The event only points at the caller's bytes, which is enough because `sendEvent`
            // hands it over before it returns.
            snd_seq_ev_set_sysex(&event, static_cast<unsigned>(length), const_cast<uint8_t*>(message.data()));
            if (const int error = sendEvent(event))
                return error;
            message = message.subspan(length);
        }
        return 0;
    }

    int sendEvent(snd_seq_event_t& event) {
        snd_seq_ev_set_source(&event, static_cast<unsigned char>(_link.port()));
        // Addressed to whoever is subscribed to our port, which is the device, and delivered at
        // once instead of through a queue.
        snd_seq_ev_set_subs(&event);
        snd_seq_ev_set_direct(&event);
        // Taken for each event, so that other outputs can send while a long message sleeps between
        // its blocks.
        const std::lock_guard sending(_system._sending);
        // Success is a count of bytes above zero, which becomes 0; an error is negative and stays.
        return std::min(0, snd_seq_event_output_direct(_system._sequencer, &event));
    }

    AlsaMidiSystem& _system;
    Link _link;
    snd_midi_event_t* _encoder = nullptr;
};

// -- The sequencer

AlsaMidiSystem* AlsaMidiSystem::connect() {
    snd_seq_t* sequencer = nullptr;
    silenceAlsaMessages();
    if (snd_seq_open(&sequencer, "default", SND_SEQ_OPEN_DUPLEX, 0) < 0)
        return nullptr;
    snd_seq_set_client_name(sequencer, program_invocation_short_name);
    return new AlsaMidiSystem(sequencer);
}

AlsaMidiSystem::AlsaMidiSystem(snd_seq_t* sequencer) : _sequencer(sequencer) {
    snd_midi_event_new(longestShortMessage, &_decoder);
    // Every decoded message keeps its status byte. Otherwise a second note would come as 40 64
    // instead of 90 40 64, and since all inputs share this decoder, its status could have gone to
    // another receiver.
    snd_midi_event_no_status(_decoder, 1);
    const int port = snd_seq_create_simple_port(
        sequencer, "Devices", SND_SEQ_PORT_CAP_WRITE | SND_SEQ_PORT_CAP_NO_EXPORT, SND_SEQ_PORT_TYPE_APPLICATION);
    snd_seq_connect_from(sequencer, port, SND_SEQ_CLIENT_SYSTEM, SND_SEQ_PORT_SYSTEM_ANNOUNCE);
    // Comes last, as the thread uses the decoder and waits for the announcements.
    Thread::start([this] { hearDevices(); });
}

std::vector<std::string> AlsaMidiSystem::inputNames() { return namesOf(devicesThat(sends, _sequencer, _inputNames)); }

std::vector<std::string> AlsaMidiSystem::outputNames() {
    return namesOf(devicesThat(receives, _sequencer, _outputNames));
}

std::string AlsaMidiSystem::errorText(int error) { return snd_strerror(error); }

// The devices are listed anew, so one that has gone meanwhile gives null. When connecting fails,
// the input is destroyed here, which takes the receiver off the map again.
std::unique_ptr<MidiInput> AlsaMidiSystem::openInput(const std::string& name, MidiReceiver& receiver) {
    for (const Device& device : devicesThat(sends, _sequencer, _inputNames))
        if (device.name == name)
            if (auto input = std::make_unique<Input>(*this, device, receiver); input->connect())
                return input;
    return nullptr;
}

std::unique_ptr<MidiOutput> AlsaMidiSystem::openOutput(const std::string& name) {
    for (const Device& device : devicesThat(receives, _sequencer, _outputNames))
        if (device.name == name)
            if (auto output = std::make_unique<Output>(*this, device); output->connect())
                return output;
    return nullptr;
}

// -- The thread that hears them all

void AlsaMidiSystem::hearDevices() {
    setCurrentThreadPriority(ThreadPriority::timeCritical);
    std::array<pollfd, 4> files;
    const int fileCount = snd_seq_poll_descriptors(_sequencer, files.data(), files.size(), POLLIN);
    while (true) {
        // An input that is opened meanwhile is announced here, too, and ends the waiting.
        poll(files.data(), static_cast<nfds_t>(fileCount), hasReceivers() ? millisecondsBetweenTicks : -1);
        // Reads until nothing is left, as one wake-up may stand for many events. A failed read, as
        // after an overrun, is passed over.
        while (snd_seq_event_input_pending(_sequencer, 1) > 0) {
            snd_seq_event_t* event = nullptr;
            if (snd_seq_event_input(_sequencer, &event) >= 0 && event)
                processEvent(*event);
        }
        // Held during the calls, so no input can vanish in the middle of them. They follow every
        // wake-up, and so come more often than the ticks while events arrive.
        const std::lock_guard receiving(_receiving);
        for (const auto& [port, receiver] : _receivers)
            receiver->timePasses(now());
    }
}

bool AlsaMidiSystem::hasReceivers() {
    const std::lock_guard receiving(_receiving);
    return !_receivers.empty();
}

void AlsaMidiSystem::processEvent(const snd_seq_event_t& event) {
    if (tellsOfDevices(event)) {
        // Ports that we open and close ourselves are announced, too, but are no news of devices.
        if (event.data.addr.client != snd_seq_client_id(_sequencer))
            devicesDidChange();
        return;
    }
    // Taken before the lock, so that waiting for it doesn't make the message seem later.
    const double time = now();
    const std::lock_guard receiving(_receiving);
    // Announcements of other kinds end here, as the port that they come to has no receiver.
    const auto receiver = _receivers.find(event.dest.port);
    if (receiver == _receivers.end())
        return;
    // Passed on as it lies in the library's buffer, in the pieces in which it came; it may be
    // longer than the array below. The bytes last only until the next event is read.
    if (event.type == SND_SEQ_EVENT_SYSEX)
        return receiver->second->receiveBytes({static_cast<const uint8_t*>(event.data.ext.ptr), event.data.ext.len},
                                              time);
    std::array<uint8_t, longestShortMessage> bytes;
    // Negative for an event that has no form in MIDI bytes, which is then dropped.
    const long length = snd_midi_event_decode(_decoder, bytes.data(), bytes.size(), &event);
    if (length > 0)
        receiver->second->receiveBytes({bytes.data(), static_cast<size_t>(length)}, time);
}

} // namespace platform
