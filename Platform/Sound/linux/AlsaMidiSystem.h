#pragma once

#include "Platform/MidiSystem.h"
#include "Platform/Sound/linux/DeviceNames.h"

#include <alsa/asoundlib.h>
#include <map>
#include <mutex>

namespace platform {

/// What a device is called in songs and settings. Programs that play may put the number of their process into their
/// names, as in "Synth (4711) Input (4711:0)": it is left out, as they have another one when they are started again.
std::string nameMidiDevice(const std::string& client, const std::string& port, int process);

/// The sequencer to which all MIDI devices and programs of the machine are connected. For each device that is opened
/// here we have a port of our own. One thread hears them all.
class AlsaMidiSystem final : public MidiSystem {
public:
    /// Null on a machine without a sequencer. It stays until the process ends.
    static AlsaMidiSystem* connect();

    std::vector<std::string> inputNames() override;
    std::vector<std::string> outputNames() override;
    std::unique_ptr<MidiInput> openInput(const std::string& name, MidiReceiver& receiver) override;
    std::unique_ptr<MidiOutput> openOutput(const std::string& name) override;
    std::string errorText(int error) override;

private:
    class Link;
    class Input;
    class Output;

    explicit AlsaMidiSystem(snd_seq_t* sequencer);

    [[noreturn]] void hearDevices();
    bool hasReceivers();
    void processEvent(const snd_seq_event_t& event);

    snd_seq_t* _sequencer;
    DeviceNames _inputNames;
    DeviceNames _outputNames;
    std::mutex _sending;                     ///< the library has one buffer for all that it sends
    std::mutex _receiving;                   ///< held while receivers are called
    std::map<int, MidiReceiver*> _receivers; ///< by the numbers of our ports
    snd_midi_event_t* _decoder = nullptr;
};

} // namespace platform
