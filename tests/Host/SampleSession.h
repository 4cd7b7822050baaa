#pragma once

#include "Host/HostInstance.h"
#include "Host/HostPlugIn.h"
#include "Host/HostSong.h"
#include "tests/Orvo/Engine/SampleInstrument.h"

/// A song that is written note by note.
class SampleSong {
public:
    void addTempo(double quarterNote, double quarterNotesPerMinute);
    void addNote(double quarterNote, double length, int32_t key);
    /// As a host gets it: from a MIDI file.
    HostSong read() const;

private:
    std::multimap<int32_t, std::string> _events; ///< by their ticks
};

/// The plug-in's library as it is in a host.
struct SamplePlugIn : HostPlugIn {
    SamplePlugIn() : HostPlugIn(PLUG_IN) {}
};

/// A track of the plug-in.
class SampleTrack {
public:
    explicit SampleTrack(const HostPlugIn& plugIn, double sampleRate = SampleRecordings::sampleRate,
                         int32_t channelCount = 2)
        : _instance(*plugIn.findType(channelCount), sampleRate) {}

    HostInstance* operator->() { return &_instance; }
    PlugInProcess& getProcess() { return _instance.getProcess(); }

    /// The host is idle between the buffers.
    SampleSound play(const HostSong& song, int64_t startFrame, int32_t frameCount, int32_t bufferSize = 512);
    SampleSound play(std::span<const PlugInMidiPacket> packets, int32_t frameCount, int32_t bufferSize = 512);

private:
    template <class Render>
    SampleSound render(int32_t frameCount, int32_t bufferSize, Render&& render);

    HostInstance _instance;
};

/// What a session stores of an instrument.
std::vector<std::byte> makeSessionState(const SampleInstrument& instrument);
