#pragma once

#include "Orvo/Engine/OVKeySettings.h"

#include <optional>

class OVAuxVoice;
class OVInstrument;
class OVPhrasePlayer;
class OVProgram;
class SXArrangement;
class SXSourceWave;
class ZKAudioTimeStamp;

/// A phrase on a key, and how the key plays it. The phrase is the mapping's own, since it has one pitch, one tempo and
/// one position: of a phrase that is played elsewhere the mapping takes a copy, which shares the analysed sounds.
///
/// All of it is for the editing side. What sounds already follows each change with its next buffer, and a phrase that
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

    /// Null for none. Nobody can play the old one after that.
    void setPhrase(SXArrangement* phrase);
    SXArrangement* getPhrase() const { return _phrase; }
    /// Once all is read: notes whose sounds are missing leave the phrase. They are stored with it all the same, until
    /// another phrase takes its place.
    void setMissingSoundsAside();
    bool hasMissingSounds() const { return _phraseWithMissingSounds; }
    /// At first that of the phrase's last sound file.
    void setName(ZKString* name) { _name = name; }
    ZKString* getName() const { return _name; }

    // -- How it sounds. An undo of what a setting has changed in the phrase takes the setting back, too.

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
    float getFormantOffset() const { return _settings->formantOffset; }
    void updateFormant();
    /// By how many semitones the notes of the phrase were transposed before it came here.
    int32_t getTransposeOffset() const { return _transposeOffset; }
    /// How far the notes are moved to their beats, from 0 to 1. `applyQuantizeRatio` moves them.
    void setQuantizeRatio(float ratio);
    float getQuantizeRatio() const { return _settings->quantizeRatio; }
    void applyQuantizeRatio();

    /// The left one of a pair of outputs, from 0.
    static constexpr int32_t lastOutputChannel = 14; ///< of the eighth pair
    void setOutputChannel(int32_t channel) { _settings->outputChannel = channel; }
    int32_t getOutputChannel() const { return _settings->outputChannel; }
    /// As in "3-4".
    void setOutputChannelFromName(ZKString* name);

    // -- Tempo

    double getHostTempo() const { return _hostTempo; }
    /// 0.5 plays at half the host's tempo, 2 at the double one. `updatePlayTempo` times the phrase by it.
    void setTempoFactor(double factor);
    double getTempoFactor() const { return _settings->tempoFactor; }
    void updatePlayTempo();
    /// Times the phrase and its notes to the tempo, which nobody undoes. Does nothing when they are so already.
    void followHostTempo(double tempo);
    /// The same once a step was undone or redone, which brings notes back as an earlier tempo had them.
    void followHostTempoAfterUndo();

    // -- Playback

    /// Where in the phrase a voice begins. `resetPlayback` takes a change over.
    ZKAudioTimeStamp* getTimeStamp() const { return _timeStamp; }
    /// Where in the phrase a voice is just now, in seconds; nothing while none plays it. That of an editor goes before
    /// that of the host.
    std::optional<double> getPlayTime() const;
    bool isPlayedInEditor() const;
    void setLoopStartTime(double seconds);
    void setLoopEndTime(double seconds);
    /// Takes over the play position, the phrase's loop and the edits of its notes.
    void resetPlayback();
    /// Lets notes be heard that an edit has put into other segments. It costs nothing while there are none.
    void playEdits();
    /// For the sample rate and the outputs of the instrument.
    void prepareProcessors();

    // -- Recording: while samples are left to record, the file gets what the key plays

    /// A file whose write buffers are open, or null.
    void setRecordingFile(ZKSoundFile* soundFile) { _settings->recordingFile.set(soundFile); }
    ZKSoundFile* getRecordingFile() const { return _settings->recordingFile.get(); }
    void setSamplesToRecord(int32_t count) { _settings->samplesToRecord = count; }
    int32_t getSamplesToRecord() const { return _settings->samplesToRecord; }

    /// What voices have of it; null without a phrase.
    const std::shared_ptr<OVPhrasePlayer>& getPlayer() const { return _player; }
    /// The same for a key that is pressed in an editor, which leaves the host's note where it is. Null until
    /// `prepareForEditor`.
    const std::shared_ptr<OVPhrasePlayer>& getEditorPlayer() const { return _editorPlayer; }
    void prepareForEditor();

private:
    void dropPhrase();
    SXArrangement* getPhraseToStore();
    void takePropertiesOfPhrase();
    const SXSourceWave* getLastSourceWave() const;
    /// Of the phrase's first bar.
    double getBaseTempo() const;
    double findPlayTempo() const;
    void publishPlayer();

    const std::shared_ptr<OVKeySettings> _settings;
    ZKRef<SXArrangement> _phrase;
    ZKRef<SXArrangement> _phraseWithMissingSounds; ///< as it was stored last; nobody plays or edits it
    static constexpr float unknownQuantizeRatio = -1;
    float _quantizeRatioOfMissingSounds = 0; ///< that of the key when they were there last
    std::shared_ptr<OVPhrasePlayer> _player;
    std::shared_ptr<OVPhrasePlayer> _editorPlayer;
    ZKRef<ZKString> _name;
    ZKRef<ZKAudioTimeStamp> _timeStamp;
    OVProgram* _program = nullptr;
    OVAuxVoice* _auditionVoice = nullptr;
    int32_t _transposeOffset = 0;
    double _hostTempo = 120;            ///< to which the phrase is timed
    double _followedPlayTempo = 0;      ///< for which the notes are timed
    bool _hasStepsOfOtherTempo = false; ///< that the user may undo or redo
};
