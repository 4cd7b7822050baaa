#pragma once

#include <cstddef>
#include <cstdint>

// What a library with effects and its host know of each other: a record for each effect, and calls by number in both
// directions. Numbers that may be addresses are as wide as one.

struct AEffect;

/// One call for all that has no member of its own in the record. What the arguments mean depends on the opcode.
using VstDispatcher = intptr_t (*)(AEffect* effect, int32_t opcode, int32_t index, intptr_t value, void* pointer,
                                   float opt);
using VstProcess = void (*)(AEffect* effect, float** inputs, float** outputs, int32_t frames);

struct AEffect {
    static constexpr int32_t expectedMagic = 0x56737450; ///< "VstP"

    int32_t magic;
    VstDispatcher dispatcher;
    VstProcess process; ///< adds to the outputs
    void (*setParameter)(AEffect* effect, int32_t index, float value);
    float (*getParameter)(AEffect* effect, int32_t index);
    int32_t numPrograms;
    int32_t numParams;
    int32_t numInputs;
    int32_t numOutputs;
    int32_t flags;
    intptr_t resvd1;      ///< the host's
    intptr_t resvd2;      ///< the host's
    int32_t initialDelay; ///< in samples
    int32_t qualities[2]; ///< effects of today leave these three alone
    float ioRatio;
    void* object; ///< the effect's
    void* user;   ///< the effect's
    int32_t uniqueID;
    int32_t version;
    VstProcess processReplacing; ///< sets the outputs
    void* processDoubleReplacing;
    char future[56];
};

enum VstEffectFlags : int32_t {
    effFlagsHasEditor = 1,
    effFlagsCanMono = 8,
    effFlagsCanReplacing = 16,
    effFlagsProgramChunks = 32,
    effFlagsIsSynth = 256,
};

/// The library's function that makes an effect, or null. The host tries these names in their order.
using VstEntryPoint = AEffect* (*)(VstDispatcher host);
inline constexpr const char* vstEntryPointNames[] = {"main", "MAIN", "VSTPluginMain"};

/// What the host asks of an effect.
enum VstEffectOpcode : int32_t {
    effOpen = 0,
    effClose = 1,
    effSetProgram = 2,
    effGetProgram = 3,
    effSetProgramName = 4,
    effGetProgramName = 5,
    effGetParamLabel = 6,
    effGetParamDisplay = 7,
    effGetParamName = 8,
    effSetSampleRate = 10,
    effSetBlockSize = 11,
    effMainsChanged = 12,
    effEditGetRect = 13, ///< the pointer receives the address of an ERect
    effEditOpen = 14,    ///< the pointer is the parent window's handle
    effEditClose = 15,
    effEditIdle = 19,
    effGetChunk = 23, ///< the pointer receives the address of the bytes, which stay the effect's
    effSetChunk = 24,
    effProcessEvents = 25, ///< the pointer is a VstEvents
    effCanBeAutomated = 26,
    effGetPlugCategory = 35,
    effSetBypass = 44,
    effGetEffectName = 45,
    effGetVendorString = 47,
    effGetTailSize = 52,
    effGetVstVersion = 58,
    effEditKeyDown = 59,
    effEditKeyUp = 60,
    effShellGetNextPlugin = 70, ///< answers the number of the next effect in the library, 0 after the last
    effStartProcess = 71,
    effStopProcess = 72,
};

/// What `effGetPlugCategory` answers for a library's shell, which is no effect itself.
constexpr int32_t kPlugCategShell = 10;

/// What an effect asks of its host. While the library still makes the effect, it comes without a record.
enum VstHostOpcode : int32_t {
    audioMasterAutomate = 0, ///< a parameter has another value, which is in the float
    audioMasterVersion = 1,
    audioMasterCurrentId = 2,
    audioMasterIdle = 3,
    audioMasterPinConnected = 4,
    audioMasterGetTime = 7, ///< answers the address of a VstTimeInfo
    audioMasterProcessEvents = 8,
    audioMasterNeedIdle = 14,
    audioMasterSizeWindow = 15,
    audioMasterGetSampleRate = 16,
    audioMasterGetBlockSize = 17,
    audioMasterGetCurrentProcessLevel = 23,
    audioMasterGetVendorString = 32,
    audioMasterGetProductString = 33,
    audioMasterGetVendorVersion = 34,
    audioMasterCanDo = 37,
    audioMasterGetLanguage = 38,
    audioMasterGetDirectory = 41,
    audioMasterUpdateDisplay = 42,
    audioMasterBeginEdit = 43, ///< the user has taken hold of a parameter
    audioMasterEndEdit = 44,   ///< the user has let go of a parameter
};

/// A MIDI message of the next buffer.
struct VstMidiEvent {
    int32_t type;     ///< kVstMidiType
    int32_t byteSize; ///< of what follows
    int32_t deltaFrames;
    int32_t flags;
    int32_t noteLength;
    int32_t noteOffset;
    uint8_t midiData[4];
    int8_t detune;
    uint8_t noteOffVelocity;
    uint8_t reserved[2];
};
static_assert(sizeof(VstMidiEvent) == 32);

constexpr int32_t kVstMidiType = 1;

struct VstEvents {
    static constexpr size_t capacity = 514;

    int32_t numEvents;
    intptr_t reserved;
    VstMidiEvent* events[capacity];
};

/// Where the song is. The flags tell which values count.
struct VstTimeInfo {
    double samplePos;
    double sampleRate;
    double nanoSeconds;
    double ppqPos; ///< in quarter notes, as the cycle
    double tempo;
    double barStartPos;
    double cycleStartPos;
    double cycleEndPos;
    int32_t timeSigNumerator;
    int32_t timeSigDenominator;
    int32_t smpteOffset;
    int32_t smpteFrameRate;
    int32_t samplesToNextClock;
    int32_t flags;
};
static_assert(sizeof(VstTimeInfo) == 88);

enum VstTimeInfoFlags : int32_t {
    kVstTransportPlaying = 2,
    kVstTransportCycleActive = 4,
    kVstNanosValid = 256,
    kVstPpqPosValid = 512,
    kVstTempoValid = 1024,
    kVstCyclePosValid = 4096,
    kVstTimeSigValid = 8192,
};

/// An editor's place in its window, in pixels.
struct ERect {
    int16_t top;
    int16_t left;
    int16_t bottom;
    int16_t right;
};
