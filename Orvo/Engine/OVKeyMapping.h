#pragma once

#include "Orvo/Engine/OVKeySettings.h"
#include "ZKAudio/Processing/ZKHandOver.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <optional>

class OVAuxVoice;
class OVInstrument;
class OVPhrasePlayer;
class OVProgram;
class SXArrangement;
class ZKAudioTimeManager;
class ZKAudioTimeStamp;
class ZKSoundFile;

/// A phrase on a key, and how the key plays it. The phrase is the mapping's own: it has one pitch, one tempo and one
/// position. Whoever wants it on another key, too, gets a copy, which plays from the same analysed sounds.
///
/// All of it is for the editing side. What sounds already follows every change with its next buffer, and a phrase that
/// is replaced sounds on until its key is released.
class OVKeyMapping : public ZKObject {
    ZK_OBJECT(OVKeyMapping, ZKObject)
public:
    static ZKFileType* getKeyMappingFileType();

    OVKeyMapping();
    void initObject() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    // -- Where it belongs: to a program or, without a key, to the audition voice. Neither is retained.

    void setProgram(OVProgram* program) { _program = program; }
    OVProgram* getProgram() const { return _program; }
    void setAuditionVoice(OVAuxVoice* voice) { _auditionVoice = voice; }
    /// Null when it has no owner, or one without an instrument.
    OVInstrument* getInstrument() const;
    void setKey(int32_t key) { _settings->key = key; }
    int32_t getKey() const { return _settings->key; }

    // -- The phrase

    /// Null for none. The mapping lets go of the old one's resources: nobody else can play it after that.
    void setPhrase(SXArrangement* phrase);
    SXArrangement* getPhrase() const { return _phrase; }
    /// That of the phrase's sound file, at first.
    void setName(ZKString* name) { _name = name; }
    ZKString* getName() const { return _name; }

    // -- How it sounds

    void setGain(float gain) { _settings->gain = gain; }
    float getGain() const { return _settings->gain; }
    /// -1 left ... 1 right.
    void setPan(float pan) { _settings->pan = pan; }
    float getPan() const { return _settings->pan; }
    /// In octaves. The phrase keeps the pitch itself.
    void setPitchOffset(float octaves);
    float getPitchOffset() const;
    /// In octaves, beside what the formants follow the pitch.
    void setFormantOffset(float octaves);
    float getFormantOffset() const { return _formantOffset; }
    void updateFormant();
    /// By how many semitones the phrase was transposed before it came here.
    int32_t getTransposeOffset() const { return _transposeOffset; }
    /// How far the notes are moved to their beats, from 0 to 1. Call `applyQuantizeRatio` after it.
    void setQuantizeRatio(float ratio) { _quantizeRatio = ratio; }
    float getQuantizeRatio() const { return _quantizeRatio; }
    void applyQuantizeRatio();

    /// The left one of a pair of outputs, from 0.
    void setOutputChannel(int32_t channel) { _settings->outputChannel = channel; }
    int32_t getOutputChannel() const { return _settings->outputChannel; }
    /// As in "3-4".
    void setOutputChannelFromName(ZKString* name);

    // -- Tempo

    void setHostTempo(double tempo) { _settings->hostTempo = tempo; }
    double getHostTempo() const { return _settings->hostTempo; }
    /// 0.5 plays at half the host's tempo, 2 at the double one. Call `updatePlayTempo` after both.
    void setTempoFactor(double factor) { _settings->tempoFactor = factor; }
    double getTempoFactor() const { return _settings->tempoFactor; }
    /// Times the phrase to the host's tempo.
    void updatePlayTempo();

    // -- Playback

    /// Where in the phrase a voice begins. Call `resetPlayback` after a change.
    ZKAudioTimeStamp* getTimeStamp() const { return _timeStamp; }
    /// The phrase's own transport: its cycle is the play range, on while the phrase loops.
    ZKAudioTimeManager* getTimeManager() const { return _timeManager; }
    /// Where in the phrase a voice is just now, in seconds; nothing while none plays it.
    std::optional<double> getPlayTime() const;
    void setLoopStartTime(double seconds);
    void setLoopEndTime(double seconds);
    /// Takes over the phrase's loop, the play position and edits of the notes.
    void resetPlayback();
    /// For the sample rate and the outputs of the instrument.
    void prepareProcessors();

    /// All but the phrase and its name.
    void copySettingsFrom(OVKeyMapping* source);

    // -- Recording: what the key plays goes into the file, too, as long as there are samples left to record

    /// A file whose write buffers are open, or null.
    void setRecordingFile(ZKSoundFile* soundFile);
    ZKSoundFile* getRecordingFile() const;
    void setSamplesToRecord(int32_t count) { _settings->samplesToRecord = count; }
    int32_t getSamplesToRecord() const { return _settings->samplesToRecord; }

    /// What a voice has of it; null without a phrase.
    const std::shared_ptr<OVPhrasePlayer>& getPlayer() const { return _player; }

private:
    std::shared_ptr<OVKeySettings> _settings;
    ZKRef<SXArrangement> _phrase;
    ZKRef<ZKString> _name;
    OVProgram* _program = nullptr;
    OVAuxVoice* _auditionVoice = nullptr;
    float _formantOffset = 0;
    float _formantFollowUp = 0;
    float _formantFollowDown = 0;
    float _quantizeRatio = 0;
    int32_t _transposeOffset = 0;
    ZKRef<ZKAudioTimeStamp> _timeStamp;
    ZKRef<ZKAudioTimeManager> _timeManager;
    std::shared_ptr<OVPhrasePlayer> _player;
};
