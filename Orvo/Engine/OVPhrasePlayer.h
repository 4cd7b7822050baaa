#pragma once

#include "Common/Model/Playing/SXPlayParameters.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <atomic>
#include <memory>
#include <optional>
#include <vector>

class SXArrangement;
class SXSonopticProcessor;
class ZKAudioTimeManager;
class ZKAudioTimeStamp;
struct OVKeySettings;

/// A phrase as a voice plays it: with a position and a transport of its own.
///
/// The editing side makes it when a key mapping gets the phrase, and shares it with those who may start it. When none
/// of them has it any more, a voice still plays it to the end of its note. Then the editing side frees it, with the
/// phrase's resources.
class OVPhrasePlayer {
public:
    static std::shared_ptr<OVPhrasePlayer> create(SXArrangement* phrase, std::shared_ptr<OVKeySettings> settings);
    /// Plays the same phrase beside the other one, at a position of its own, and follows its edits.
    static std::shared_ptr<OVPhrasePlayer> createBeside(std::shared_ptr<OVPhrasePlayer> original);
    /// Frees those that have come to their end since the last call.
    static void collect();
    /// Whether somebody plays the phrase already: it has only one pitch and one tempo.
    static bool isPlayed(SXArrangement* phrase);

    // -- Editing side

    ZKAudioTimeManager* getTimeManager() const { return _timeManager; }
    /// While no voice plays it, or with the settings that it has.
    void prepare(double sampleRate, int32_t channelFormat, int32_t bufferSize);
    /// Takes over the phrase's loop and has the sound around the start in memory.
    void follow(ZKAudioTimeStamp* startTime);
    bool isPlaying() const noexcept { return _voiceCount > 0; }
    /// Where a voice is just now; nothing while none plays it.
    std::optional<double> getPlayTime() const;

    // -- Audio thread. Times are seconds of the phrase.

    OVKeySettings& getSettings() const noexcept { return *_settings; }
    const SXPlayParameters& getParameters() const noexcept { return *_parameters; }
    /// In the place of the phrase's own, which the editing side may set at any time.
    void setPlayTempo(double playTempo) noexcept { _playTempo = playTempo; }

    enum Tracks { FirstTrack, AllTracks };
    /// The parameters take the place of the phrase's own until the next start; null leaves those.
    void start(double time, Tracks tracks, const SXPlayParameters* parameters) noexcept;
    void stop() noexcept;
    /// Adds the next frames to one buffer or two, and goes on.
    void render(float** out, int32_t frames) noexcept;
    /// Adds them and stays where it is.
    void renderAhead(float** out, int32_t frames) noexcept;

    /// The part of the phrase that is repeated, or played once and then left.
    struct Cycle {
        double start;
        double end;
        bool loops;
    };
    Cycle getCycle() const noexcept;
    /// One that is too short is no loop any more but a tone.
    bool canRepeat(const Cycle& cycle) const noexcept;
    /// How many frames come before the end of the cycle. A cycle that is too short to be repeated has none.
    int32_t countFramesToEnd(const Cycle& cycle) const noexcept;
    /// Goes back by the length of the cycle.
    void goRound() noexcept;
    /// How far it has come since its start, with all rounds.
    double getProgress() const noexcept { return _progress; }
    /// Goes where a loop is that has come so far.
    void setProgress(double progress) noexcept;

private:
    OVPhrasePlayer(SXArrangement* phrase, std::shared_ptr<OVKeySettings> settings);
    explicit OVPhrasePlayer(std::shared_ptr<OVPhrasePlayer> original);
    ~OVPhrasePlayer();
    static void letGo(OVPhrasePlayer* player);

    void followLoop();
    double getStep() const noexcept;
    void resetProcessors() noexcept;

    const std::shared_ptr<OVPhrasePlayer> _original; ///< beside which it plays; null for the phrase's own player
    const ZKRef<SXArrangement> _phrase;
    const std::shared_ptr<SXPlayParameters> _parameters;
    const std::shared_ptr<OVKeySettings> _settings;
    const ZKRef<ZKAudioTimeManager> _timeManager;
    const ZKRef<ZKAudioTimeStamp> _timeStamp;
    std::vector<ZKRef<SXSonopticProcessor>> _processors; ///< one a track
    SXMovingValue<double> _sampleRate = 0;

    std::atomic<int32_t> _voiceCount{0}; ///< a mapping that moves to another key may have two for a while
    std::atomic<double> _songTime{0};
    double _startTime = 0;
    double _progress = 0;
    std::optional<double> _playTempo;
    size_t _playedTrackCount = 0;
};
