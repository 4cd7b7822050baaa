#pragma once

#include "Orvo/Engine/OVParameterMapping.h"
#include "ZKAudio/Processing/ZKHandOver.h"
#include "ZKFoundation/Collections/ZKListOf.h"

#include <array>

class OVInstrument;
class OVKeyMapping;
class OVPhrasePlayer;
class SXArrangement;

/// What the instrument plays: a phrase for each key that has one, and what the instrument's parameters move. A program
/// file holds it as the state of a session does.
class OVProgram : public ZKObject {
    ZK_OBJECT(OVProgram, ZKObject)
public:
    static constexpr int32_t keyCount = 128;
    static constexpr int32_t parameterCount = 8;
    enum VoiceMode : int32_t {
        Multi, ///< each note has a voice of its own
        Solo,  ///< a new note ends all others
    };

    static ZKFileType* getProgramFileType();

    void initObject() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;

    /// The one whose program it is just now, or null. Not retained; the instrument sets it.
    void setInstrument(OVInstrument* instrument) { _instrument = instrument; }
    OVInstrument* getInstrument() const { return _instrument; }
    /// When the instrument lets it go. Nobody takes it back after this.
    void releaseResources();

    void setName(ZKString* name) { _name = name; }
    ZKString* getName() const { return _name; }
    /// `OVInstrument::applyVoiceMode` lets the instrument follow.
    void setVoiceMode(int32_t voiceMode) { _voiceMode = voiceMode; }
    int32_t getVoiceMode() const { return _voiceMode; }
    /// OVParameterMapping, one for each parameter of the instrument.
    ZKList* getParameterMappings() const { return _parameterMappings; }
    /// Voice mode, tempo and what the parameters move are again those of a new program.
    void resetSettings();
    /// Whatever is to be kept with the program.
    ZKDictionary* getDictionary() const { return _dictionary; }

    // Any thread.

    /// Of all outputs, before they are limited. Not stored.
    void setGain(float gain) { _gain.store(gain, std::memory_order_relaxed); }
    float getGain() const { return _gain.load(std::memory_order_relaxed); }
    /// Whether the phrases follow the host's tempo.
    void setAutosyncTempo(bool isAutosync) { _autosyncTempo.store(isAutosync, std::memory_order_relaxed); }
    bool isAutosyncTempo() const { return _autosyncTempo.load(std::memory_order_relaxed); }

    // -- Keys: only for the program of an instrument. What is taken away sounds on until its key is released.

    /// Null for a key that is silent.
    OVKeyMapping* getKeyMapping(int32_t key) const;
    bool hasKeyMappings() const;
    /// Puts the phrase on the key, with the settings that the key had.
    void setPhraseForKey(SXArrangement* phrase, int32_t key);
    /// The same for a phrase whose play tempo was chosen for that tempo of the host, which may go on to change it.
    void setPhraseForKey(SXArrangement* phrase, int32_t key, double hostTempo);
    void setKeyMapping(OVKeyMapping* mapping, int32_t key);
    void removeKeyMapping(OVKeyMapping* mapping);
    void removeAllKeyMappings();
    /// Key mappings that were taken away stay until this call finds no key held.
    void purgeRetiredKeyMappings();

    /// Times the phrases and their notes.
    void setTempoForKeyMappings(double tempo);
    void prepareKeyMappingProcessors();
    void resetKeyMappingsAfterDecoding();
    void setMissingSoundsAside();
    /// Keys whose sounds were missing take them, once they are there, as they would when the session is opened again.
    /// False when none does.
    bool reviveSilentKeys();
    /// Lets the audio thread know what the key mappings play now. They call it themselves.
    void publishPlayers();

    // -- Audio thread

    /// One bit for each parameter that moves the target at that key.
    uint32_t getParameterMask(OVParameterMapping::Target target, int32_t key) const noexcept;

    struct KeyPlayers {
        std::shared_ptr<OVPhrasePlayer> ofHost;
        std::shared_ptr<OVPhrasePlayer> ofEditor; ///< once the key was pressed in one

        OVPhrasePlayer* get(bool isOfEditor) const noexcept { return (isOfEditor ? ofEditor : ofHost).get(); }
    };
    using Players = std::array<KeyPlayers, keyCount>;
    /// What sounds at each key. It stays as long as the answer lives.
    ZKPublished<Players>::Reader readPlayers() const noexcept { return _players.read(); }

private:
    template <class Change>
    void forEachKeyMapping(Change&& change);
    void putKeyMapping(OVKeyMapping* mapping, int32_t key);
    void retire(ZKRef<OVKeyMapping>& place);
    double getHostTempo() const;

    std::array<ZKRef<OVKeyMapping>, keyCount> _keyMappings;
    ZKPublished<Players> _players;
    std::atomic<float> _gain{0.7f};
    OVInstrument* _instrument = nullptr;
    ZKRef<ZKString> _name;
    int32_t _voiceMode = Multi;
    ZKListOf<OVParameterMapping> _parameterMappings;
    ZKRef<ZKDictionary> _dictionary;
    std::atomic<bool> _autosyncTempo{true};
    ZKListOf<OVKeyMapping> _retiredKeyMappings;
};
