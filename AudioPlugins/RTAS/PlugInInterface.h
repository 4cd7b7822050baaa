#pragma once

#include <cstddef>
#include <cstdint>

// What a host and a plug-in know of each other. The plug-in is a library that the host loads at run time; only what
// stands here passes between the two: plain values, and calls through these classes. Neither side frees what belongs to
// the other, and no exception passes.
//
// The library has four entry procedures:
//
//     WinPlugInOpen (73)          makes the group; 0 when that worked
//     WinPlugInClose ()           takes it away, after as many calls as there were openings
//     NewPlugIn (0)               what `WinPlugInOpen` calls
//     _PI_GetRoutineDescriptor () the group, as a PlugInGroup; null before it is made
//
// A host that has a procedure "SetPlugInOpenAndCloseProcs" is given the two ways in and out when it loads the library
// for the first time, and calls them when it likes; in any other the library opens itself.

/// The first number changes when something here does.
inline constexpr int32_t plugInInterfaceVersion = 3;

/// Four letters that name something for good, the first in the highest byte.
constexpr uint32_t plugInCode(const char (&letters)[5]) {
    uint32_t code = 0;
    for (int i = 0; i < 4; ++i)
        code = code << 8 | static_cast<uint8_t>(letters[i]);
    return code;
}

/// A MIDI message within a buffer.
struct PlugInMidiPacket {
    int32_t frameOffset;
    int32_t length;
    uint8_t bytes[6];
};

/// Where the host stands when a buffer begins. Positions are ticks of the host, of which a quarter note has so many.
struct PlugInTransport {
    double tempo = 120;
    int32_t meterNumerator = 4;
    int32_t meterDenominator = 4;
    bool isPlaying = false;
    /// The host renders into a file, as fast or as slowly as that goes.
    bool isOffline = false;
    uint32_t ticksPerQuarterNote = 960000;
    int64_t tickPosition = 0;
    bool isCycling = false;
    int64_t cycleStartTick = 0;
    int64_t cycleEndTick = 0;
    /// Ordered by their offsets.
    const PlugInMidiPacket* packets = nullptr;
    int32_t packetCount = 0;
};

/// What a plug-in asks of its host. All of it is called on the thread of the user interface, but for `getTransport`.
class PlugInHost {
public:
    /// On the audio thread, within `render`.
    virtual const PlugInTransport& getTransport() = 0;
    virtual bool isBypassed() = 0;
    virtual double getSampleRate() = 0;

    /// The user has taken hold of a control in the editor, moves it, and lets it go. Values are from 0 to 1.
    virtual void controlTouched(int32_t control) = 0;
    virtual void controlChanged(int32_t control, double value) = 0;
    virtual void controlReleased(int32_t control) = 0;

    /// Lets the host's own windows live while the plug-in waits for the user, as in a menu.
    virtual void runLoopOnce() = 0;

protected:
    ~PlugInHost() = default;
};

/// One insertion of the plug-in. The host makes no two calls at once, except that it renders on a thread of its own,
/// which may also move controls.
class PlugInProcess {
public:
    /// Once, before anything else. 0 when the plug-in can play; it needs a sample rate above 0 for that.
    virtual int32_t initialize() = 0;
    /// Stops it for good, and deletes it.
    virtual void destroy() = 0;

    // -- The audio thread

    virtual void render(const float* const* inputs, float* const* outputs, int32_t frameCount) = 0;

    // -- Controls. The first, number 1, is the master bypass.

    virtual int32_t getControlCount() = 0;
    virtual uint32_t getControlId(int32_t control) = 0;
    /// Names of falling lengths, a line each.
    virtual const char* getControlNames(int32_t control) = 0;
    virtual bool isControlAutomatable(int32_t control) = 0;
    virtual double getControlValue(int32_t control) = 0;
    virtual void setControlValue(int32_t control, double value) = 0;
    /// Always ends the text; it is cut where it is longer.
    virtual void getControlText(int32_t control, double value, char* text, int32_t size) = 0;

    // -- The state, as a session keeps it

    static constexpr int32_t chunkHeaderSize = 56;

    // Each answers something else than 0 when the plug-in has no such chunk.

    /// The size with its header. Not 0 either when the state cannot be stored.
    virtual int32_t getChunkSize(uint32_t id, int32_t* size) = 0;
    /// The present state, as often as the host asks. When it has outgrown the host's room, the state of the last
    /// question for its size comes; not 0 when that does not fit, either.
    virtual int32_t getChunk(uint32_t id, void* chunk, int32_t size) = 0;
    virtual int32_t setChunk(uint32_t id, const void* chunk, int32_t size) = 0;

    // -- The editor. Its places and sizes are counted in the dots of the screen.

    /// Called again and again while the host has nothing else to do.
    virtual void idle() = 0;
    virtual void getEditorSize(int32_t* width, int32_t* height) = 0;
    /// In a window of the host. False, and nothing happens, when this plug-in has no editor.
    virtual bool openEditor(uintptr_t window) = 0;
    virtual void closeEditor() = 0;
    /// At once, because the host has drawn over this part of it.
    virtual void redrawEditor(int32_t left, int32_t top, int32_t right, int32_t bottom) = 0;

protected:
    ~PlugInProcess() = default;
};

/// One way to insert the plug-in.
struct PlugInType {
    uint32_t id;
    uint32_t productId;
    const char* names; ///< of falling lengths, a line each
    int32_t stemFormat;
    int32_t channelCount; ///< in and out
    const int32_t* capabilities;
    int32_t capabilityCount;
    /// Null when memory runs out.
    PlugInProcess* (*create)(PlugInHost* host);
};

/// All that the library offers.
struct PlugInGroup {
    int32_t interfaceVersion;
    const char* names;
    int32_t version;
    const char* makerNames;
    uint32_t makerId;
    const int32_t* capabilities;
    int32_t capabilityCount;
    const PlugInType* types;
    int32_t typeCount;
};
