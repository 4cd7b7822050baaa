#pragma once

#include "Platform/memory/MemoryMidiSystem.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

/// The machine's MIDI devices, for as long as a test lasts.
struct SampleMidiDevices : platform::MemoryMidiSystem {
    SampleMidiDevices() { install(this); }
    ~SampleMidiDevices() override {
        for (const std::string& name : inputNames())
            unplug(name);
        for (const std::string& name : outputNames())
            unplug(name);
        ZKMidiPort::getInputPorts(); // which let go of them
        ZKMidiPort::getOutputPorts();
        install(nullptr);
    }
};

/// Writes down what reaches it, as in "1.5: 90 3c 64", one line an event.
class SampleListener : public ZKMidiComponent {
    ZK_OBJECT(SampleListener, ZKMidiComponent)
public:
    void receivePacket(ZKMidiEventPacket* packet) override;
    std::string takeHeard() { return std::exchange(_heard, {}); }

    ZKMidiComponent* _lastSource = nullptr;

private:
    std::string _heard;
};
