#pragma once

#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "Platform/memory/MemoryClock.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "tests/Common/Application/Transport/SampleClockDevice.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"

#include <cmath>

/// The program's sound device, MIDI devices and clock go by the time of its desktop, so that whoever uses it finds the
/// same on every machine. There before the program is launched, and until it has ended.
class DesktopTime {
public:
    DesktopTime(platform::MemoryWindowSystem& desktop, SampleMidiDevices& midiDevices)
        : _desktop(desktop), _midiDevices(midiDevices) {
        ZKAudioDevice::registerDevice(_device);
        _midiDevices.setTime(_device->now);
        constexpr double interval = 0.01;
        _timer = ZKEventLoop::getMainLoop().startTimer(interval, [this] { follow(); });
    }
    ~DesktopTime() { ZKEventLoop::getMainLoop().stopTimer(_timer); }

    /// When the program has found its devices: those that go by the machine's time are gone.
    void removeOtherDevices() {
        ZKAudioDevice::getRegisteredDevices()->removeAllObjects();
        ZKAudioDevice::registerDevice(_device);
    }

private:
    /// Somebody sings into it, another note each half second.
    class SoundCard : public SampleClockDevice {
        bool isOffline() override { return false; }
        int32_t getMaximumOutputChannelCount() override { return 2; }
        void processDeviceBuffer() override {
            for (int32_t channel = 0; _deviceInputBuffers && channel < getDeviceInputChannelCount(); ++channel)
                for (int32_t frame = 0; frame < getBufferSize(); ++frame)
                    _deviceInputBuffers[channel][frame] = sing(now + frame / getSampleRate());
            SampleClockDevice::processDeviceBuffer();
        }
        static float sing(double time) {
            constexpr double frequencies[] = {220, 247, 262, 294, 330};
            const double beat = time * 2;
            const double frequency = frequencies[static_cast<size_t>(beat) % std::size(frequencies)];
            const double level = std::exp(-4 * (beat - std::floor(beat)));
            return static_cast<float>(level * (time * frequency - std::floor(time * frequency) - 0.5));
        }
    };

    void follow() {
        const double now = _start + _desktop.now();
        _clock.setTime(now);
        _midiDevices.setTime(now);
        if (_device->isRunning())
            _device->render(now - _device->now);
        else
            _device->now = now;
    }

    platform::MemoryWindowSystem& _desktop;
    SampleMidiDevices& _midiDevices;
    const ZKRef<SoundCard> _device = ZKNew<SoundCard>();
    const double _start = _device->now;
    platform::MemoryClock _clock{_start};
    int32_t _timer;
};
