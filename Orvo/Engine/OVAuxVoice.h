#pragma once

#include "Orvo/Engine/OVVoice.h"

class OVKeyMapping;
class SXArrangement;

/// Lets the user hear phrases that are on no key: one, or two by turns.
class OVAuxVoice : public OVVoice {
    ZK_OBJECT(OVAuxVoice, OVVoice)
public:
    void initObject() override;
    void releaseObjects() override;
    void prepare() override;

    // -- Editing side

    /// How loud phrases are auditioned in all instruments.
    static void setAuditionLevel(float gain);
    static float getAuditionLevel();

    /// Whether the next audition goes over to the other phrase at the end of each, even if that one loops by itself.
    /// With a single phrase it then ends there.
    void setLoopsPhrase(bool loopsPhrase) { _loopsPhrase = loopsPhrase; }

    void startAudition(SXArrangement* phrase) { playPhrases(phrase, nullptr); }
    /// The second one may be null.
    void playPhrases(SXArrangement* phraseForA, SXArrangement* phraseForB);
    void stopAudition();
    bool isSounding() override;
    /// What sounds just now; null when nothing does.
    OVKeyMapping* getCurrentKeyMapping();
    SXArrangement* getAuditionPhrase();

    // These may get another phrase while the other one plays.
    OVKeyMapping* getPhraseA() const { return _phraseA; }
    OVKeyMapping* getPhraseB() const { return _phraseB; }

    /// The key mappings call it when they have another phrase.
    void publishPlayers();

    // -- Audio thread

    void process(float** in, float** out, int32_t frames) override;
    /// Whether there was any sound in the buffer that was rendered last.
    bool hasSound() const noexcept { return _hasSound; }

protected:
    float getListeningGain() const noexcept override { return getAuditionLevel(); }
    bool endsWithCycle() const noexcept override { return (*_playedAudition)->takesTurns; }
    void phraseDidWrap() noexcept override;

private:
    struct Audition {
        int32_t number = 0; ///< each has another one; 0 for none
        std::array<std::shared_ptr<OVPhrasePlayer>, 2> players;
        double startTime = 0;
        bool takesTurns = false;
    };
    /// How far the audio thread has come with an audition.
    struct Progress {
        int32_t number = 0;
        int16_t index = 0;
        bool isAtEnd = false;
    };

    Progress findProgress(const Audition& audition) const noexcept;
    void startPlayer(OVPhrasePlayer* player, double time) noexcept;

    ZKRef<OVKeyMapping> _phraseA;
    ZKRef<OVKeyMapping> _phraseB;
    bool _loopsPhrase = true;
    int32_t _lastNumber = 0;

    ZKPublished<Audition> _audition;
    SXMovingValue<Progress> _progress = Progress();
    const ZKPublished<Audition>::Reader* _playedAudition = nullptr; ///< within a buffer
    bool _hasSound = false;
};
