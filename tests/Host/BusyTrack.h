/*
 * Keeps a plug-in instance busy on a thread of its own with random notes, control changes and
 * jumps in a song, while a test does something else to its instrument. The product has to exist
 * before the track, since it notes the instrument that the track then picks up. start() renders
 * until stop() joins the thread, after which plays() can check the instrument on the caller's
 * thread.
 */
#pragma once

#include "AudioPlugins/AudioPlugins.h"
#include "Orvo/PlugIn/OVPlugInProduct.h"
#include "SampleNotes.h"
#include "SampleSession.h"

#include <algorithm>
#include <random>
#include <thread>

/// The plug-in as a part of this program, so that the sanitizers see all of it, and with a hand on its instruments.
class EditableProduct : public OVPlugInProduct {
public:
    EditableProduct() { install(this); }
    ~EditableProduct() override { install(nullptr); }

    ZKRef<ZKAudioProcessor> createProcessor() override {
        ZKRef<ZKAudioProcessor> processor = OVPlugInProduct::createProcessor();
        // The cast checks nothing, so the base product has to create an OVInstrument. The pointer
        // owns nothing and names just the latest one.
        lastInstrument = static_cast<OVInstrument*>(processor.get());
        return processor;
    }

    OVInstrument* lastInstrument = nullptr;
};

/// A track of that product whose audio thread never rests.
class BusyTrack {
public:
    // The instance is declared before the instrument and so is made first, which lets
    // lastInstrument already point to its processor.
    BusyTrack(EditableProduct& product, uint32_t seed)
        : instance(CTemplateGroup::getGroup()->types[1], 44100), instrument(product.lastInstrument), _random(seed) {}
    ~BusyTrack() { stop(); }

    void start() {
        _thread = std::thread([this] {
            while (!_isDone)
                render();
        });
    }
    // The flag is not cleared again, so a stopped track renders nothing if it is started anew.
    // Calling this twice does no harm.
    void stop() {
        _isDone = true;
        if (_thread.joinable())
            _thread.join();
    }
    /// Whether the instrument still plays as it should.
    bool plays(const std::vector<std::byte>& state) {
        instance.setBypassed(false);
        instance.setState(state);
        const std::vector<float> sound = playNotes(instance);
        return std::ranges::max(sound) > 0.1f;
    }

    HostInstance instance;
    OVInstrument* const instrument;
    // A plain integer that the audio thread writes, so read it after stop().
    int64_t soundingBufferCount = 0;

private:
    void render() {
        constexpr int32_t bufferSize = 256;
        const auto data = [&](uint32_t count) { return static_cast<uint8_t>(_random() % count); };
        std::vector<PlugInMidiPacket> packets;
        // One buffer in four gets a note message, a third of them note-offs, on keys 60 to 63. The
        // offset is at most 254, within the 256 frames.
        if (data(4) == 0)
            packets.push_back(
                {data(255), 3, {data(3) == 0 ? uint8_t{0x80} : uint8_t{0x90}, uint8_t(60 + data(4)), 99}});
        // One time in eight, a control from 2 to 9 gets a value from 0 to 1.
        if (data(8) == 0)
            instance.getProcess().setControlValue(2 + data(8), data(100) / 99.0);
        float left[bufferSize], right[bufferSize];
        float* const channels[] = {left, right};
        // Half of the buffers play the packets; the others jump to one of 200 buffer positions in
        // the song, up to frame 50,944, and leave the packets out.
        if (data(2) == 0)
            instance.play(packets, channels, bufferSize);
        else
            instance.play(_song, data(200) * bufferSize, channels, bufferSize);
        soundingBufferCount += std::ranges::any_of(left, [](float sample) { return sample != 0; });
    }

    std::mt19937 _random;
    const HostSong _song = [] {
        SampleSong song;
        for (int32_t quarterNote = 0; quarterNote < 40; ++quarterNote) {
            // The tempo changes at each quarter note, between 70 and 174.
            song.addTempo(quarterNote, 70 + 13 * (quarterNote % 9));
            song.addNote(quarterNote, 1.5, 60 + quarterNote % 4);
        }
        return song.read();
    }();
    std::atomic<bool> _isDone{false};
    std::thread _thread;
};
