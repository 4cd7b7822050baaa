#pragma once

#include "Platform/Libraries.h"
#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct AEffect;
struct VstTimeInfo;

/// An effect or instrument from a library of somebody else's, which works like any other processor of ours.
///
/// The library runs in this process: it is tested in another one before anybody makes an effect of it here.
class ZKAudioVSTPlugIn : public ZKAudioProcessor {
    ZK_OBJECT(ZKAudioVSTPlugIn, ZKAudioProcessor)
public:
    /// While it lives, the caller gets what effects throw on this thread. Elsewhere one that throws has no answer, and
    /// everybody else goes on.
    class ExpectedFailures {
    public:
        ExpectedFailures() { ++_depth; }
        ~ExpectedFailures() { --_depth; }
        ExpectedFailures(const ExpectedFailures&) = delete;
        static bool areExpected() { return _depth > 0; }

    private:
        static constinit thread_local int32_t _depth;
    };

    /// Loads the description's library. Null when that cannot be done, or when it has no such effect, or one that
    /// throws.
    static ZKAudioVSTPlugIn* createWithPlugInDescription(ZKAudioPlugInDescription* description);

    ZKAudioVSTPlugIn();
    ~ZKAudioVSTPlugIn() override;
    void initObject() override;
    void releaseObjects() override;

    ZKString* getName() override;
    /// Null when the effect does not tell.
    virtual ZKString* getVendorString();
    ZKString* getEditorControllerClassName() override;
    /// Of the library.
    ZKFilePath* getBinaryFilePath();

    /// Descriptions of all that the library holds: this one, or what stands in its place when it is only their shell.
    ZKList* describePlugIns();

    // -- The search for libraries

    /// The posix path of the first folder where effects lie, or null.
    static ZKString* getVSTPlugInFolder();
    static void setVSTPlugInFolder(ZKString* path);
    /// File paths: the one that was chosen, or else all in which this machine keeps effects.
    static ZKList* getVSTPlugInFolders();
    /// The libraries with effects, as ZKAudioPlugInBinary, of a folder and those in it. A file answers for itself.
    static ZKList* findPlugInBinaries(ZKFilePath* folder);
    static bool hasVSTEntryPoint(ZKFilePath* file);

    // -- Running

    bool supportsChannelFormats(int32_t input, int32_t output) override;
    bool needsWorkBuffers() override { return getInputChannelCount() > getOutputChannelCount(); }
    void prepare() override;
    void unprepare() override;
    bool hasFailed() override { return _hasFailed; }
    void reset() override;
    double getTailTime() override;
    double getLatency() override;
    void setBypass(bool isBypassed) override;

    bool canProcessInPlace() override { return true; }
    void process(float** in, float** out, int32_t frames) override;

    /// After a crash, once all is saved: finds out whether a thread is held in an effect that has only begun to play.
    /// The next start does without that one, or its song would never open again.
    static void findCrashedEffect();

    /// Whether the effect sets its output, instead of adding to it. The user chooses where both work.
    bool usesProcessReplacing() const;
    void setUsesProcessReplacing(bool usesProcessReplacing);

    // -- Parameters: the effect's, from 0 to 1

    int32_t getParameterCount() override;
    void setParameterValue(float value, int32_t index) override;
    float getParameterValue(int32_t index) override;
    ZKString* getParameterName(int32_t index) override;
    ZKString* getParameterUnit(int32_t index) override;
    ZKString* getParameterCurrentValueText(int32_t index) override;
    bool isParameterAutomatable(int32_t index) override;
    /// The last flag tells of the programs.
    int32_t getObservedParameterCount() override { return getParameterCount() + 1; }

    // -- Programs: sets of parameter values with a name, of which one is current. Editing side. To read or write one
    // that is not current, the effect is switched to it for a moment.

    int32_t getProgamCount();
    int32_t getProgram();
    void setProgram(int32_t index);
    ZKString* getProgramName();
    /// The effect may shorten the name.
    void setProgramName(ZKString* name);
    /// All names as they were at the first call, or the first since they were forgotten or their number has changed.
    ZKList* getProgramNames();
    void forgetProgramNames() { _programNames = nullptr; }
    /// Keeps the list right after a program got another name.
    void setCachedProgramName(ZKString* name, int32_t index);

    /// The current program as the content of an "fxp" file; null when the effect fails to tell it. Data that is damaged
    /// or another effect's changes nothing, and is answered with false.
    ZKData* getProgramData();
    bool setProgramData(ZKData* data);
    /// All programs as the content of an "fxb" file. Only one of this version of the effect is taken.
    ZKData* getBankData();
    bool setBankData(ZKData* data);
    /// The bank, and after it which program is current and how the effect processes. That of another version is taken,
    /// too: it is what the user has set in his song. An effect that fails to tell its state has the one that it told
    /// last, and so has each after a crash, when nobody knows what it would do. One that only fails to tell its block
    /// of bytes has the last one, and the values of now. One that fails to take a state raises.
    ZKData* getParameterState() override;
    void setParameterState(ZKData* state) override;
    /// The same, but null for an effect that would have to switch through its programs, as that can be heard.
    ZKData* getStateWithoutSwitching();

    // -- The effect's own editor. Main thread.

    bool hasEditor();
    /// In pixels. An editor that opens may change its size.
    ZKRect getEditorFrame();
    void openEditor(uintptr_t parentWindow);
    void closeEditor();
    /// Keys for the open editor, numbered as the interface does. True when the effect has used them.
    bool editorKeyDown(int32_t character, int32_t virtualKey, float modifiers);
    bool editorKeyUp(int32_t character, int32_t virtualKey, float modifiers);
    // What the user does there, as the effect reports it. What it does by itself while it gets its settings does not
    // count.

    enum class Movement : uint8_t {
        None,
        Rendered, ///< told while it made sound: by a meter, or by a knob that waits for the next buffer
        Along,    ///< the same, though the effect says which one is in the user's hand, and not this one
        Reported, ///< perhaps by a meter, too
        Touched   ///< the effect was in the user's hand
    };
    /// Since the last call.
    Movement takeMovementOfParameter(int32_t index);
    /// Whether the effect has said since the last call that it looks different: perhaps by a setting that is no
    /// parameter.
    bool takeChangeOfDisplay() { return _hasDisplayChanged.exchange(false); }
    /// Whether the user has let go of one since the last call.
    bool takeEndOfMovement() { return _hasMovementEnded.exchange(false); }

    /// Lets the open editors draw what has changed, and tells of effects that have failed while they played. Called
    /// again and again while there are effects.
    static void idleEditors();

    /// What the effects ask of us. Any thread.
    static intptr_t hostCallback(AEffect* effect, int32_t opcode, int32_t index, intptr_t value, void* pointer,
                                 float opt) noexcept;

private:
    struct Buffers;
    struct WantedSize {
        int32_t width = 0;
        int32_t height = 0;
    };
    /// The song around the last buffer, for an effect that asks on any thread. What is 0 is unknown.
    struct Song {
        std::atomic<double> tempo{0};
        std::atomic<double> beat{0};
        std::atomic<double> systemTime{0};
        std::atomic<int32_t> numerator{0};
        std::atomic<int32_t> denominator{0};
    };

    /// While it lives, this thread lets an effect do something.
    class OwnCall {
    public:
        OwnCall() { ++_depth; }
        ~OwnCall() { --_depth; }
        OwnCall(const OwnCall&) = delete;
        static bool isRunning() { return _depth > 0; }

    private:
        static constinit thread_local int32_t _depth;
    };

    /// While it lives, this thread lets an effect make sound.
    class Rendering {
    public:
        Rendering() { _isRunning = true; }
        ~Rendering() { _isRunning = false; }
        Rendering(const Rendering&) = delete;
        static bool isRunning() { return _isRunning; }

    private:
        static constinit thread_local bool _isRunning;
    };

    static ZKRef<ZKAudioVSTPlugIn> openPlugIn(ZKAudioPlugInDescription* description);
    void openEffect(AEffect* effect);
    ZKList* describePlugInsOfShell();
    void describe(ZKAudioPlugInDescription* description);

    /// Everything that an effect is asked, but for its sound, goes through this.
    template <class Ask>
    auto ask(Ask&& ask) const;
    void handleFailure() const;
    intptr_t send(int32_t opcode, int32_t index = 0, intptr_t value = 0, void* pointer = nullptr, float opt = 0) const;
    ZKString* askForText(int32_t opcode, int32_t index) const;
    ZKString* askForParameterText(int32_t opcode, int32_t index) const;
    /// UTF-8, or else code page 1252: effects write either.
    static ZKString* createText(const char* bytes);
    bool hasFlag(int32_t flag) const;
    void setEffectParameter(float value, int32_t index);

    void switchOn();
    void tellWhetherItFails(ZKString* reason = nullptr);
    void processWithEffect(float** in, float** out, int32_t frames);
    void sendEvents();
    void connectChannels(float** in, float** out, int32_t frames);
    size_t getUsedOutputCount() const;
    void followSong();

    std::string askForProgramName() const;
    void sendProgramName(std::string_view name);
    /// Switches from one to the next, and back in the end. What was set since the current one was chosen stays.
    template <class Function>
    void forEachProgram(Function&& function);
    void correctValues(std::span<const float> values);
    void takeProgram(std::span<const uint8_t> record);
    int32_t getRecordCount() const;
    bool takeBank(std::span<const uint8_t> content, int32_t program);
    bool takePrograms(std::span<const uint8_t> records, int32_t count, bool areOfOtherVersion, int32_t program);
    void takeChunk(std::span<const uint8_t> bytes);
    void chooseProgram(int32_t index);
    std::span<const uint8_t> askForChunk() const;
    ZKData* askForBank();
    bool keepState(ZKData* (ZKAudioVSTPlugIn::*askForItsBank)());
    ZKData* askForValuesAfterLastChunk();
    void takeState(ZKData* state);

    /// Guards the list of all plug-ins, and keeps an effect from being closed while its editor works.
    static ZKLock& ZKAudioVSTPlugInLock();
    void joinIdling();
    void leaveIdling();
    void idle();
    bool askForEditorFrame();
    bool sendKey(int32_t opcode, int32_t character, int32_t virtualKey, float modifiers);
    bool resizeEditor(int32_t width, int32_t height);

    intptr_t answer(int32_t opcode, int32_t index, intptr_t value);
    void noteMovement(int32_t index);
    intptr_t answerForEditor(int32_t opcode, int32_t index, intptr_t value);
    const char* tellDirectory();
    static VstTimeInfo* getTimeInfo(ZKAudioVSTPlugIn* plugIn);

    /// While a library that holds several effects makes one of them, the number of that one, else 0.
    static std::atomic<uint32_t> _wantedEffect;

    platform::Library _library;
    AEffect* _effect = nullptr;
    int32_t _vstVersion = 0;
    bool _alwaysReplaces = false;
    std::atomic<bool> _usesReplacing{false};
    bool _isResumed = false;
    std::atomic<bool> _hasFailed{false};   ///< since it was switched on; it then lets all through
    bool _isFailureTold = false;           ///< to the log and the mixer
    mutable bool _isFailureLogged = false; ///< of an answer
    std::atomic<bool> _isProcessing{false};
    std::atomic<int64_t> _processedFrames{0}; ///< since it was made
    std::unique_ptr<Buffers> _buffers;        ///< while it is prepared
    Song _song;
    ZKRef<ZKList> _programNames;
    ZKRef<ZKData> _lastState;       ///< that the effect has told, or was given
    std::optional<bool> _hasEditor; ///< nothing until somebody asks
    ZKRect _editorFrame;
    bool _isEditorOpen = false;
    bool _isResizingEditor = false;
    std::atomic<WantedSize> _wantedSize{WantedSize{}}; ///< of the editor, as it has asked for on a thread of its own
    std::atomic<bool> _isRedrawWanted{false};          ///< the same
    std::string _directory;                            ///< of the library, as the effect was told
    std::vector<std::atomic<Movement>> _movements;     ///< of the parameters
    std::atomic<bool> _hasMovementEnded{false};
    std::atomic<bool> _hasDisplayChanged{false};
    std::atomic<int32_t> _touchedParameter{-1}; ///< that is in the user's hand, as the effect says; -1 for none
    std::atomic<bool> _tellsTouch{false};       ///< whether it has ever said so
    std::atomic<bool> _isTakingKey{false};
};
