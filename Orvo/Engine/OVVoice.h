#pragma once

#include "Common/Model/Playing/SXPlayParameters.h"
#include "Orvo/Engine/OVBeatFollower.h"
#include "Orvo/Engine/OVGainRamp.h"
#include "Orvo/Engine/OVReleaseLimiter.h"
#include "ZKAudio/Instruments/ZKPolyMidiInstrumentVoice.h"

#include <array>

class OVInstrument;
class OVPhrasePlayer;
class OVProgram;

/// Plays the phrase of one key for as long as the key is held.
class OVVoice : public ZKPolyMidiInstrumentVoice {
    ZK_OBJECT(OVVoice, ZKPolyMidiInstrumentVoice)
public:
    void unprepare() override;

    // -- Audio thread

    /// Stays free when the key has no phrase.
    void startNote(int32_t key, int32_t velocity, int32_t offset) override;
    void kill() override;
    /// Adds the phrase to the outputs.
    void process(float** in, float** out, int32_t frames) override;
    /// For a note that is held although the instrument has another program by now. A tempo that the user had chosen
    /// stays.
    void followHostTempo(double tempo) noexcept;
    /// Before each buffer.
    void setHostTime(const OVHostTime& time) noexcept { _hostTime = time; }
    /// Whether it plays a key that the user presses in an editor, and not one of the host.
    bool isOfEditor() const noexcept { return _isOfEditor; }
    /// Whether a file gets its note, which then goes on as it began, whatever else the key is to play.
    bool isBeingRecorded() const noexcept;

protected:
    OVInstrument* getOwner() const;

    OVPhrasePlayer* getPlayer() const noexcept { return _player; }
    /// Lets another phrase follow, or silence for null. What sounds fades under it.
    void changePlayer(OVPhrasePlayer* player) noexcept;
    /// Begins at the gains that the key has now.
    void resetGains() noexcept;
    /// Lets the parameters move the sound as the instrument's present program says.
    void followProgram() noexcept;
    /// What the user has chosen only for his own ears.
    virtual float getListeningGain() const noexcept { return 1; }
    bool isSilent() const noexcept { return !_player && _rest.next == Rest::length; }
    /// Adds the sound to its pair of outputs, from the first frame up to the end. A released key fades from `fadeStart`
    /// on.
    void render(float** out, int32_t first, int32_t end, int32_t fadeStart) noexcept;

    /// Whether the phrase is left at the end of its cycle although it does not loop.
    virtual bool endsWithCycle() const noexcept { return false; }
    /// At the end of the cycle: it begins anew.
    virtual void phraseDidWrap() noexcept;

private:
    /// What is left of a sound that another one follows.
    struct Rest {
        static constexpr int32_t length = 100;
        float left[length];
        float right[length];
        int32_t next = length;

        void take(OVPhrasePlayer& player) noexcept;
        void add(float** out, int32_t frames) noexcept;
    };

    /// What the instrument makes of the sound: by how much its parameters move it, and at which tempo.
    struct Movement {
        double hostTempo = 120;
        bool isTempoChosen = false;
        float gainFactor = 1;
        float panOffset = 0;
        float pitchFactor = 1;
        float formantFactor = 1;
    };

    Movement findMovement() const noexcept;
    void updateMovement() noexcept;
    OVGainRamp::Gains findGains() const noexcept;
    void followBeat(int32_t first, int32_t end) noexcept;
    void followTempoFactor() noexcept;
    void moveLoop(double progress) noexcept;
    void updateParameters() noexcept;
    double findPlayTempo() const noexcept;
    void renderPhrase(float** out, int32_t frames, int32_t lastStart) noexcept;
    void fadeLastSamples(float** out, int32_t first, int32_t end) noexcept;

    OVPhrasePlayer* _player = nullptr;
    bool _isOfEditor = false;
    int32_t _outputChannel = 0;
    SXPlayParameters _parameters;
    float _velocityFactor = 1;
    const OVProgram* _program = nullptr; ///< only to be compared; null once the instrument has another one
    Movement _movement;
    double _tempoFactor = 1; ///< of the key, as it is played
    OVHostTime _hostTime;
    OVBeatFollower _beatFollower; ///< of the present note
    OVGainRamp _gains;
    Rest _rest;
    bool _isRecorded = false;            ///< only the note that the user begins for the recording is
    double _recordedTempo = 1;           ///< the play tempo with which that note began
    int32_t _fadeFramesLeft = 0;         ///< until a released key is silent
    std::array<float, 2> _lastSamples{}; ///< of the phrase, for a loop that is let go at its end
    OVReleaseLimiter _releaseLimiter;
};
