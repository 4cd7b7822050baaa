#pragma once

#include "ZKAudio/Midi/ZKMidiComponent.h"

#include <array>
#include <atomic>

class ZKMidiEvent;

/// Follows another machine that leads by MIDI clock: it starts, stops and locates the transport as the machine does,
/// and tells where the machine is at any moment.
///
/// Clocks come with jitter. Their interval is a median that is smoothed, and the time of a clock a mean of nine.
class ZKMidiClockReceiver : public ZKMidiComponent {
    ZK_OBJECT(ZKMidiClockReceiver, ZKMidiComponent)
public:
    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

    /// The thread of the MIDI input.
    void receivePacket(ZKMidiEventPacket* packet) override;

    /// Whether the machine plays. It may send clocks all the time.
    bool isRunning() const noexcept { return _isRunning; }
    /// The machine's position in quarter notes, on the thread that fills the buffers.
    double getBeatForSystemTime(double systemTime) noexcept;

    // -- The machine's tempo, written down while the transport plays: a time stamp for each clock, with its system time
    // and its beat. The main thread.

    void setRecordsTimeStamps(bool recordsTimeStamps);
    /// Null when it does not record.
    ZKList* getRecordedTimeStamps();

private:
    /// Where the machine is, as far as is known. Clocks are counted from the last start or song position.
    struct Estimate {
        int32_t clock = -1; ///< the latest one
        double clockTime = 0;
        double interval = 0;
        double startBeat = 0;     ///< of clock 0
        uint32_t locateCount = 0; ///< how often the machine has gone elsewhere
    };
    struct RecordedClock {
        uint32_t recording;
        int32_t clock;
        double time;
        double beat;
    };

    bool isNewClock(int32_t waitingClockCount, double time);
    void receiveCommand(const ZKMidiEvent* event, double time);
    void locate(double beat);
    void start(double time);
    void stop();
    void receiveClocks(int32_t count, double time);
    /// The interval is that for the next clock, too.
    void receiveClock(double time, double& interval);
    double getMedianInterval() const;
    void publish();

    double wrapIntoCycle(double beat) noexcept;

    void recordClock(double time);
    void recordEarlierClocks();
    void record(int32_t clock, double time);
    void collectRecordedClocks();

    std::atomic<bool> _isRunning{false}; // written by the MIDI thread

    // Of the MIDI thread.
    Estimate _estimate;
    double _lastClockTime = 0;
    double _lastPacketTime = 0;
    std::array<double, 5> _intervals{}; ///< of the last clocks, each at the place of its number
    std::array<double, 9> _times{};
    double _timeSum = 0;
    double _firstStage = 0; ///< of the interval's smoothing
    double _secondStage = 0;
    uint32_t _begunRecording = 0;

    // Of the thread that fills the buffers.
    ZKRing<Estimate, 64> _estimates;
    Estimate _lastEstimate;
    double _cycleOffset = 0; ///< keeps the position in the cycle

    std::atomic<uint32_t> _recording{0}; ///< its number; 0 for none
    uint32_t _recordingCount = 0;
    ZKRing<RecordedClock, 4096> _recordedClocks;
    ZKRef<ZKList> _recordedTimeStamps;
};
