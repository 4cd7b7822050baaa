#pragma once

#include "Orvo/Engine/OVVoice.h"

class OVKeyMapping;
class SXArrangement;

/// Lets the user hear phrases that are on no key: one, or two by turns.
///
/// All of it but `process` is for the editing side.
class OVAuxVoice : public OVVoice {
    ZK_OBJECT(OVAuxVoice, OVVoice)
public:
    /// The level of what is played while phrases are auditioned, for all instruments.
    static void setAuditionLevel(float gain);
    static float getAuditionLevel();

    /// Whether a phrase goes over to the other one at its end, even if it does not loop. With a single phrase the
    /// audition then ends there.
    void setLoopsPhrase(bool loopsPhrase);

    void startAudition(SXArrangement* phrase);
    /// The second one may be null.
    void playPhrases(SXArrangement* phraseForA, SXArrangement* phraseForB);
    void stopAudition();
    bool isSounding() override;
    /// The one that sounds just now, or null.
    SXArrangement* getAuditionPhrase();
    OVKeyMapping* getCurrentKeyMapping();

    /// These may get another phrase while the other one plays.
    OVKeyMapping* getPhraseA() const { return _phraseA; }
    OVKeyMapping* getPhraseB() const { return _phraseB; }

private:
    ZKRef<OVKeyMapping> _phraseA;
    ZKRef<OVKeyMapping> _phraseB;
};
