#pragma once

#include "ZKAudio/Midi/ZKMidiComponent.h"
#include "ZKAudio/Processing/ZKSmpteTime.h"

#include <array>

class ZKMidiEvent;

/// Follows another machine that leads by MIDI time code: it locates and starts the transport when the code runs, tells
/// where in the song the machine is at any moment, and stops the transport when the code stops or jumps.
///
/// Eight quarter frames, which take as long as two frames, tell one time: that of the first of them.
class ZKMTCReceiver : public ZKMidiComponent {
    ZK_OBJECT(ZKMTCReceiver, ZKMidiComponent)
public:
    /// The thread of the MIDI input.
    void receivePacket(ZKMidiEventPacket* packet) override;

    /// In seconds of the song, on the thread that fills the buffers.
    double getSongTimeForSystemTime(double systemTime) noexcept;
    /// Whether it has asked for the playback whose first buffer comes now, on that thread.
    bool hasRequestedPlay() const noexcept { return _hasRequestedPlay; }
    /// With the first buffer of a playback that follows this receiver, on that thread.
    void startFollowing() noexcept;
    bool isFollowing() const noexcept { return _isFollowing; }
    /// When that playback has stopped.
    void stopFollowing();

    /// Many machines begin a song at an hour of their own, and lead up to it. On at first.
    void setIgnoresHours(bool ignoresHours) { _ignoresHours = ignoresHours; }

private:
    /// A time that was told whole, and when it was so late.
    struct TimeCode {
        double seconds = 0;
        double systemTime = 0;
    };

    void receiveQuarterFrame(const ZKMidiEvent* event, double time);
    bool areManyLost(double time) const;
    bool wasHeldUp(double time);
    void beginLockUp(double time);
    void beginMeanTime(double time);
    void updateMeanTime(double time);
    void receivePiece(int32_t piece, int32_t value);
    double getSeconds(ZKSmpteTime time) const;
    double getLostTime() const;
    void receiveTimeCode();
    void receiveFullFrame(ZKSmpteTime fullFrame);
    void locate(double timeCode);
    void requestStop();

    // Of the MIDI thread.
    ZKSmpteTime _time{.rateCode = ZKSmpte25}; ///< as far as it was told
    TimeCode _timeCode;
    double _firstPieceTime = 0;
    std::array<double, 17> _times{}; ///< when the last quarter frames came
    double _timeSum = 0;
    size_t _quarterFrameCount = 0; ///< since their mean time was begun
    int32_t _lastPiece = 0;
    int32_t _pieceCount = 0;     ///< since one was lost
    bool _isCatchingUp = false;  ///< with quarter frames that were held up
    double _lastGapTime = -1;    ///< after which they came
    bool _hasFirstPiece = false; ///< since the lock-up began
    bool _hasLocated = false;

    // What several threads know.
    std::atomic<bool> _ignoresHours{true};
    std::atomic<bool> _isFollowing{false};
    std::atomic<bool> _isSyncing{false}; ///< a lock-up is in progress
    std::atomic<bool> _hasRequestedPlay{false};
    std::atomic<bool> _hasRequestedStop{false};
    std::atomic<double> _lastQuarterFrameTime{0};
    std::atomic<double> _lastStopTime{0};
    std::atomic<double> _lastFullFrameTime{0};
    std::atomic<double> _fullFrame{0}; ///< the last one, in seconds

    // Of the thread that fills the buffers.
    ZKRing<TimeCode, 64> _timeCodes;
    TimeCode _lastTimeCode;
};
