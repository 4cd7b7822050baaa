#pragma once

#include "ZKAudio/Processing/ZKHandOver.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <optional>

class SXArrangement;
class SXTimeTrack;
class ZKAudioDevice;
class ZKAudioTimeManager;
struct SXPlayParameters;

/// Moves the song while the transport plays: says for each buffer where in the song it begins, and how much of the song
/// it plays. The song goes on from the last buffer and round the cycle, follows the user's hand, or another machine.
class SXSongClock {
public:
    SXSongClock();
    ~SXSongClock();

    // -- Editing side

    /// Whose song it is; null for none. To be called again after edits: it costs nothing where none concerns the clock.
    void follow(SXArrangement* arrangement);
    /// Whether the calling thread is the editing side's.
    bool isEditingThread() const;
    /// Where the user's hand is, in seconds of the song.
    void setScrubTarget(double time) { _scrubTarget = time; }
    double getScrubTarget() const { return _scrubTarget; }
    /// A factor of speed.
    void setVarispeed(double varispeed) { _varispeed = varispeed; }
    double getVarispeed() const { return _varispeed; }

    // -- Any thread

    // Nothing without a song.
    std::optional<double> getTimeForBeat(double beats) const;
    std::optional<double> getBeatForTime(double seconds) const;
    /// Where clocks show 0.
    double getClockOrigin() const;
    /// Seconds of the song in one second: less than 0 while it is wound backwards.
    double getPlaybackSpeed(const ZKAudioTimeManager& timeManager) const;
    /// Where the last buffer has begun, and what was heard at that moment.
    double getSongTime() const { return _songTime; }
    double getHeardTime() const { return _heardTime; }
    /// Where the last buffer has ended.
    double getNextSongTime() const { return _nextSongTime; }
    /// Where the song was at that moment, or will be; nothing before a buffer has told its time.
    std::optional<double> getSongTimeForSystemTime(double systemTime) const;
    /// Before the first buffer.
    void restartAt(double songTime);
    /// After the last one. Who has played to the end stands there, though not all of it has been heard yet.
    void stopAt(double end) { _heardTime = _songTime >= end ? end : std::min<double>(_heardTime, end); }

    // -- Audio thread

    void placeBuffer(ZKAudioTimeManager& timeManager, int32_t frames) noexcept;

private:
    /// What the audio thread knows of an arrangement. The time track is a copy that nobody changes.
    struct Song {
        ZKRef<SXTimeTrack> timeTrack;
        std::shared_ptr<const SXPlayParameters> parameters;
        ZKRef<ZKAudioDevice> device;
        uint32_t mapVersion = 0; ///< of the arrangement's own time track
    };
    struct Buffer;

    static double getPlaybackSpeed(const Song& song, const ZKAudioTimeManager& timeManager, double varispeed);
    // These answer how far the song has gone on until it is heard.
    double playOn(const Buffer& buffer) noexcept;
    double followHand(const Buffer& buffer) noexcept;
    static double followMachine(const Buffer& buffer) noexcept;
    static double followHost(const Buffer& buffer) noexcept;

    ZKPublished<Song> _song;
    const uint32_t _editingThreadId;
    std::atomic<double> _scrubTarget{0};
    std::atomic<double> _varispeed{1};
    std::atomic<double> _songTime{0};
    std::atomic<double> _heardTime{0};
    std::atomic<double> _nextSongTime{0};
    // The song as a line over the system's clock, which stays the same from buffer to buffer.
    std::atomic<double> _lineStart{0};
    std::atomic<double> _lineSlope{0};
    std::atomic<bool> _hasLine{false};

    /// The audio thread's own: the hand's movement, smoothed.
    struct Hand {
        bool isMoving = false;
        double position = 0;
        double speed = 0; ///< seconds of the song in a buffer
        double rate = 1;
        double lastRate = 1;
    };
    Hand _hand;
    bool _isInLaterRound = false; ///< the audio thread's own, too: of the cycle
    double _playedDuration = 0;   ///< and that: in seconds of real time, since the song has begun to play
};
