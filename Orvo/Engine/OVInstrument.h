#pragma once

#include "Common/Model/Playing/SXPlayParameters.h"
#include "Orvo/Engine/OVParameterMapping.h"
#include "ZKAudio/Instruments/ZKPolyMidiInstrument.h"

#include <array>
#include <optional>
#include <utility>

class OVAuxVoice;
class OVProgram;
class OVVoice;
struct OVHostTime;

/// The instrument: it plays phrases by MIDI, one a key, at the host's tempo and at the pitch that is asked for.
///
///     ZKRef<OVInstrument> instrument = ZKNew<OVInstrument>();
///     instrument->setOutputChannelFormat(ZKAudioStereo);
///     instrument->createVoices();
///     instrument->setSampleRate(48000);
///     instrument->setBufferSize(2048);
///     instrument->run();
///     instrument->getProgram()->setPhraseForKey(phrase, 60);
///
/// The editing side calls `updateWhileIdle` whenever it has time.
class OVInstrument : public ZKPolyMidiInstrument {
    ZK_OBJECT(OVInstrument, ZKPolyMidiInstrument)
public:
    /// What observers hear of, by the indices of its flags (see `addParameterObserver`). The first eight are the
    /// parameters.
    enum Change : int32_t {
        ProgramWasReplaced = 9,
        KeysDidChange = 10,
        HostTempoDidChange = 11, ///< and the phrases follow it
        AuditionDidChange = 12,  ///< it went on to the next phrase, or came to its end
        KeyWasReplaced = 13,     ///< another instrument has taken it, or its sounds were found
        ChangeCount,
    };

    void initObject() override;
    void releaseObjects() override;
    void prepare() override;
    void unprepare() override;
    /// It then renders at its best, and waits for the disk. Others, which may play live, don't. What the user
    /// auditions and the keys that he plays in an editor go into no file, nor does anything that sounds until then
    /// while the song stands.
    void setOffline(bool isOffline) override;

    bool supportsChannelFormats(int32_t input, int32_t output) override;
    ZKString* getName() override;
    ZKString* getEditorControllerClassName() override;
    ZKList* getOutputChannelGroups() override;

    int32_t getParameterCount() override;
    void setParameterValue(float value, int32_t index) override;
    float getParameterValue(int32_t index) override;
    ZKString* getParameterName(int32_t index) override;
    int32_t getObservedParameterCount() override { return ChangeCount; }
    /// The program with the values of the parameters: what a program file and a session hold. For a program that cannot
    /// be stored the last state that it had there; null when it never had one.
    ZKData* getParameterState() override;
    /// Data that hold no program change nothing. An instrument without a phrase gives them back as its state, until it
    /// has one or another program: so a session keeps what only a newer version can read.
    void setParameterState(ZKData* state) override;
    /// Whether it gives back such data, and nobody has asked since they came.
    bool takeUnreadableStateNote() { return std::exchange(_hasNewUnreadableState, false) && _unreadableState; }
    /// The same from a file: false when it holds no program, and then all stays as it is.
    bool loadProgram(ZKData* state);

    // -- Editing side

    /// Never null.
    OVProgram* getProgram() const { return _program.get(); }
    /// Notes that are held play the old program to their end.
    void setProgram(OVProgram* program);
    /// Takes over the program's voice mode.
    void applyVoiceMode();
    OVAuxVoice* getAuditionVoice() const { return _auditionVoice; }

    /// For a user who presses a key in an editor, or lets it go, with a velocity of 0. The host's song, while it plays,
    /// goes on as if nobody did. False while a file is rendered: then nothing happens, and whoever pressed the key does
    /// not hold it.
    bool sendEditorNote(int32_t key, int32_t velocity);
    /// For a user who chooses the tempo. While the program follows the host, the host's next change replaces it.
    void setHostTempo(double tempo);
    /// Gives up the tempo that the user has chosen, for a program that follows the host again.
    void returnToHostTempo() { _returnsToHostTempo = true; }
    /// Lets the melodies follow the host's tempo and keys play sounds that were found, and frees what nobody plays any
    /// more. Call it again and again, with an editor or without; it costs nothing while nothing has changed.
    void updateWhileIdle();
    /// Lets the melodies follow the host's tempo before the next buffer sounds, which is rendered into a file. On the
    /// thread that renders it, while nobody edits.
    void timeNotesForFile();
    /// Lets keys whose sounds were missing play, if these are there now.
    void reviveSilentKeys();

    // -- Any thread

    /// To which the phrases are timed.
    double getHostTempo() const { return _hostTempo; }
    /// Whether the host's song runs, whose notes may be among those that are heard.
    bool isSongPlaying() const { return _isSongPlaying; }
    /// Whether the tempo is the user's choice, and not what the host has.
    bool isTempoChosen() const noexcept;
    static constexpr int32_t noNote = 128;
    /// Sound up to here stays as it is; what is louder is bent towards 1.
    static constexpr float kneeLevel = 0.95f;
    /// The key that was pressed last, while it is held.
    int32_t getLastNote() const { return _lastNote; }
    bool isKeyDown(int32_t key) const;
    bool isAnyKeyDown() const;

    // -- Audio thread

    int32_t getVoiceCount() override { return 32; }
    ZKPolyMidiInstrumentVoice* createVoice() override;
    void noteOn(ZKMidiEvent* event, int32_t offset) override;
    void noteOff(ZKMidiEvent* event, int32_t offset) override;
    void allNotesOff(ZKMidiEvent* event, int32_t offset) override;
    void process(float** in, float** out, int32_t frames) override;

    // By how much the parameters move a key's sound.
    float computeGainFactor(int32_t key) const noexcept;
    float computePanOffset(int32_t key) const noexcept;
    float computePitchFactor(int32_t key) const noexcept;
    float computeFormantFactor(int32_t key) const noexcept;

    // For the voices.

    ZKPublished<ZKRef<OVProgram>>::Reader readProgram() const noexcept { return _program.read(); }
    /// Whether the note that began last, or begins just now, is the user's, who may record it.
    bool isLastNoteOfEditor() const noexcept { return _isLastNoteOfEditor; }

private:
    bool takeState(ZKData* state, bool isOfSession);
    void lookForMissingSounds();
    struct Tempo {
        double host;     ///< to which the phrases are timed
        double lastHost; ///< what the host had then
    };
    Tempo findTempoForProgram(OVProgram* program) const;
    void storeTempo(ZKDictionary* dictionary) const;
    ZKData* archiveProgram();
    void followHostTempo() noexcept;
    bool isNewHostTempo(double tempo) const noexcept;
    OVHostTime findHostTime() noexcept;
    bool isKeptOutOfFile(ZKMidiEvent* event) const noexcept;
    void startPhrase(ZKMidiEvent* event, int32_t offset);
    OVVoice* findVoiceFor(ZKMidiEvent* event) const noexcept;
    void releaseReplacedNotes(ZKMidiEvent* event, int32_t offset);
    void forgetLastNoteOnceItIsUp() noexcept;
    void limitOutputs(float** out, int32_t frames, float gain) noexcept;
    template <class Function>
    void forEachParameter(OVParameterMapping::Target target, int32_t key, Function&& function) const noexcept;
    float computeOctaveFactor(OVParameterMapping::Target target, int32_t key) const noexcept;

    ZKPublished<ZKRef<OVProgram>> _program;
    ZKRef<OVAuxVoice> _auditionVoice;
    ZKRef<ZKData> _unreadableState;
    bool _hasNewUnreadableState = false; ///< nobody has told the user
    ZKRef<ZKData> _storedState;          ///< the last one of this program
    int32_t _knownMountCount = 0;        ///< of soundbanks, when silent keys have looked for their sounds
    int32_t _searchedNote = noNote;      ///< the last one whose missing sounds were looked for
    SXMovingValue<int32_t> _lastNote = noNote;
    SXMovingValue<double> _hostTempo = 120;
    SXMovingValue<double> _lastHostTempo = 120;
    SXMovingValue<bool> _returnsToHostTempo = false;
    SXMovingValue<bool> _isSongPlaying = false;
    std::array<std::atomic<float>, 8> _parameterValues{};
    std::atomic<bool> _isRenderingOffline{false};
    enum Holder { Host, Editor };
    std::array<std::array<std::atomic<bool>, 2>, 128> _keyIsHeldBy{};

    bool _isLastNoteOfEditor = false; ///< the audio thread's own
};
