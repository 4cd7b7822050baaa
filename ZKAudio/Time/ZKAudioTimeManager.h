#pragma once

#include "ZKAudio/Processing/ZKAudioProcessor.h"
#include "ZKAudio/Processing/ZKAudioTimeEnvironment.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"

#include <deque>
#include <mutex>
#include <optional>

class ZKAudioDevice;
class ZKAudioHostTransport;
class ZKAudioTimeManagerDelegate;
class ZKAudioTimeManagerRequest;
class ZKMidiClockReceiver;
class ZKMidiClockSender;
class ZKMTCReceiver;
class ZKMTCSender;

/// The transport: whether the system plays, from where to where, which part of the song it repeats, and at which tempo.
/// Beats are quarter notes, times are seconds of the song.
///
/// The main thread changes it, through `play`, `stop` and the setters; other threads send requests. The device tells of
/// each buffer. Between `beginBuffer` and `endBuffer` the device's thread sees the transport as it was at the buffer's
/// beginning, and what the getters answer there stays until its end.
///
/// All share one manager. Who plays a piece of his own beside the song makes one more and drives it by hand: for each
/// buffer he sets the time stamp, the reference time and whether it plays, and keeps `readSetup`.
class ZKAudioTimeManager : public ZKAudioProcessor {
    ZK_OBJECT(ZKAudioTimeManager, ZKAudioProcessor)
public:
    /// Whose transport leads.
    enum ClientMode : int32_t { StandAlone, ReWireClient, BridgeClient, ReWire2Client, Exporting };
    enum SyncMode : int32_t {
        Asynchronous, ///< the system runs by itself
        Scrubbing,    ///< the user moves the position
        Synchronous,  ///< it follows a host or another machine
    };

    /// What is replaced while buffers are processed. The time stamps are copies that nobody changes any more.
    struct Setup {
        ZKRef<ZKAudioTimeStamp> playRangeStart;
        ZKRef<ZKAudioTimeStamp> playRangeEnd;
        ZKRef<ZKAudioTimeStamp> cycleStart;
        ZKRef<ZKAudioTimeStamp> cycleEnd;
        int32_t cycleMode = 0;
        ZKRef<ZKAudioTimeEnvironment> timeEnvironment;
        ZKRef<ZKAudioDevice> device;
        ZKRef<ZKMidiClockSender> midiClockSender;
        ZKRef<ZKMidiClockReceiver> midiClockReceiver;
        ZKRef<ZKMTCSender> mtcSender;
        ZKRef<ZKMTCReceiver> mtcReceiver;
    };
    /// Any thread: all of it stays in place for as long as the answer lives.
    ZKPublished<Setup>::Reader readSetup() const noexcept { return _setup.read(); }

    /// The shared one. Made at the first call, on the main thread; it stays until the process ends.
    static ZKAudioTimeManager* getDefaultTimeManager();
    /// The clock of all time stamps.
    static double getCurrentSystemTime();

    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

    /// Not retained.
    void setDelegate(ZKAudioTimeManagerDelegate* delegate) { _delegate = delegate; }
    void setDevice(ZKAudioDevice* device);
    ZKAudioDevice* getDevice() const { return getObject(&Setup::device); }
    void setClientMode(int32_t clientMode) { _clientMode = clientMode; }
    int32_t getClientMode() const { return _clientMode; }
    int32_t getSyncMode() const { return _syncMode; }
    /// As in "Stand alone application is asynchronously playing."
    ZKString* getStateDescription();

    // -- Playing

    /// Starts, unless it plays already. Where a host leads, it is asked to start, and the transport follows it.
    void play(int32_t syncMode);
    /// Starts in the mode in which this kind of client plays.
    void updateSyncMode();
    /// Starts again what was stopped for a moment: beside the machine that has led it, unless that has stopped, too.
    void goOnPlaying();
    /// Stops, or lets the host stop. When it returns, no buffer of this playback is in progress any more.
    void stop() override;
    /// For what can't be done while it plays. Answers whether to go on afterwards: where that has ended a recording,
    /// the musician is to hear that nobody listens any more.
    bool stopForChange();
    /// The same without asking a host.
    void stopPlaying();

    bool isPlaying() const;
    bool isScrubbing() const { return isPlaying() && _syncMode == Scrubbing; }
    bool isGoingToPlay() const { return _isGoingToPlay; }
    bool isGoingToStop() const { return _isGoingToStop; }
    /// Only for managers that are driven by hand.
    void setIsPlaying(bool isPlaying) { _isPlaying = isPlaying; }

    /// Whether the end of the play range is reached, or the device wants to stop. The application then calls `stop`.
    bool isStopNeeded() const { return _isStopNeeded; }
    /// For the audio thread, which cannot send a request.
    void setStopNeeded() noexcept { _isStopNeeded = true; }
    /// Whether it was the device, which cannot keep up.
    bool isUnderrun() const { return _isUnderrun; }

    /// For a host that has stopped by itself, until its next buffer.
    void setBusy(bool isBusy) { _isBusy = isBusy; }
    bool isIdle() const;
    bool applicationCanSetPlayRange() const;
    bool applicationCanControlTransport() const;

    // The application winds; this is only remembered here.
    void setWindingBackward(bool isWinding) { _isWindingBackward = isWinding; }
    bool isWindingBackward() const { return _isWindingBackward; }
    void setWindingForward(bool isWinding) { _isWindingForward = isWinding; }
    bool isWindingForward() const { return _isWindingForward; }

    // The steps of a start and of a stop, for devices that follow a host.
    void _willStartPlaying(int32_t syncMode);
    void _didStartPlaying();
    void _willStopPlaying();
    void _didStopPlaying();

    // -- Ranges. Where only the beat of a time stamp is known, the delegate finds the song time. The time stamps are
    // copied, and what the getters answer is to be read only: it goes with the next change.

    /// Sets the play range. A host that leads is asked to go there.
    void locate(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end);
    /// The same without asking a host. Without an end it plays on and on.
    void setPlayRange(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end);
    void setPlayRangeStart(const ZKAudioTimeStamp* start);
    void setPlayRangeEnd(const ZKAudioTimeStamp* end);
    ZKAudioTimeStamp* getPlayRangeStart() const { return getObject(&Setup::playRangeStart); }
    ZKAudioTimeStamp* getPlayRangeEnd() const { return getObject(&Setup::playRangeEnd); }

    void setCycleRange(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end);
    ZKAudioTimeStamp* getCycleStart() const { return getObject(&Setup::cycleStart); }
    ZKAudioTimeStamp* getCycleEnd() const { return getObject(&Setup::cycleEnd); }
    /// 1 repeats the cycle range, 0 does not.
    void setCycleMode(int32_t cycleMode);
    int32_t getCycleMode() const;
    // The same without asking a host.
    void _setCycleRange(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end);
    void _setCycleMode(int32_t cycleMode);

    // -- Tempo

    void setTempo(double tempo);
    /// The same without asking a host. Any thread.
    void _setTempo(double tempo) { _tempo = tempo; }
    double getTempo() const { return _tempo; }
    void setTimeSignature(int32_t numerator, int32_t denominator);
    /// Takes the rate over to the device.
    void applySampleRate(double sampleRate);

    /// Retained. What it says is the audio thread's from now on.
    void setTimeEnvironment(ZKAudioTimeEnvironment* timeEnvironment);
    ZKAudioTimeEnvironment* getTimeEnvironment() override { return getObject(&Setup::timeEnvironment); }

    // Any thread.
    double getTimeForBeat(double beats);
    double getBeatForTime(double seconds);
    /// In seconds: song time = time code + offset.
    double getTimeCodeOffset();

    // -- Buffers: the device's thread

    /// When the next buffer sounds. Not retained: it stays the device's, who calls `forgetTimeStamp` before it goes.
    void setCurrentTimeStamp(ZKAudioTimeStamp* timeStamp) { _currentTimeStamp = timeStamp; }
    void forgetTimeStamp(ZKAudioTimeStamp* timeStamp) { _currentTimeStamp.compare_exchange_strong(timeStamp, nullptr); }
    ZKAudioTimeStamp* getTimeStamp() override { return _currentTimeStamp; }
    /// A time stamp that a device keeps beside the current one, or null. Recordings begin at it.
    void setStartReferenceSource(ZKAudioTimeStamp* timeStamp) { _startReferenceSource = timeStamp; }
    ZKAudioTimeStamp* getStartReferenceSource() const { return _startReferenceSource; }

    void beginBuffer(int32_t frames);
    void endBuffer();

    /// How much of the song the buffer plays, in seconds: less than 0 where it runs backwards.
    void setReferenceTime(double seconds) { _referenceTime = seconds; }
    double getReferenceTime() const { return _referenceTime; }
    /// Whether the song stands still until another machine sends its first clock.
    bool awaitsClock() const {
        return _syncMode == Synchronous && _referenceTime == 0 && getMidiClockReceiver() != nullptr;
    }

    // Both are the device's thread's while the transport plays. They begin anew with each playback.

    /// System time and song time of the last buffer.
    ZKAudioTimeStamp* getLastBufferTimeStamp() const { return _lastBufferTimeStamp; }
    /// The system time of the start reference source at the first buffer.
    ZKAudioTimeStamp* getStartReferenceTimeStamp() const { return _startReferenceTimeStamp; }

    /// Any thread: whether a buffer is in progress.
    bool isProcessingBuffer() const { return _bufferCount & 1; }
    /// Returns when the buffer that is in progress has ended, at once on the buffer's own thread.
    void waitForBufferEnd() const;

    // -- Requests: changes for the main thread to make. Any thread but the audio thread. Time stamps are copied.

    void enqueuePlay(int32_t syncMode);
    void enqueueStop();
    void enqueueSetCycle(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end, int32_t cycleMode);
    void enqueueSetPlayRange(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end);
    void enqueueSetTempo(double tempo);
    void enqueueSetTimeSignature(int32_t numerator, int32_t denominator);
    void enqueueSetBridgeTrackMasks(int32_t activeMask, int32_t stereoMask, int32_t recordMask);
    void enqueueSetExclusiveProcessor(ZKList* tempoMap);
    void enqueueSetSampleRate(double sampleRate);
    /// Main thread: makes the changes, in the order in which they were asked for. An export makes them wait.
    void executeRequests();

    // -- Other machines

    void setMidiClockSender(ZKMidiClockSender* sender);
    ZKMidiClockSender* getMidiClockSender() const { return getObject(&Setup::midiClockSender); }
    void setMidiClockReceiver(ZKMidiClockReceiver* receiver);
    ZKMidiClockReceiver* getMidiClockReceiver() const { return getObject(&Setup::midiClockReceiver); }
    void setMTCSender(ZKMTCSender* sender);
    ZKMTCSender* getMTCSender() const { return getObject(&Setup::mtcSender); }
    void setMTCReceiver(ZKMTCReceiver* receiver);
    ZKMTCReceiver* getMTCReceiver() const { return getObject(&Setup::mtcReceiver); }

    /// Whether the tempo of another machine is written down while it plays, as a list of time stamps, each followed by
    /// its time environment. Off forgets the list.
    void setExclusiveProcessing(bool isExclusive);
    bool isExclusiveProcessing() const { return _isExclusiveProcessing; }
    void setExclusiveProcessor(ZKList* tempoMap) { _tempoMap = tempoMap; }
    ZKList* getExclusiveProcessor() const { return _tempoMap; }

    /// Whether a host's start may wait until sounds are read. Otherwise all are in memory, wherever the host begins.
    void setPreferenceFlag(bool startsMayWait) { _hostStartsMayWait = startsMayWait; }
    bool getPreferenceFlag() const { return _hostStartsMayWait; }
    /// Whether a ReWire2 client and its host start together and go to the same place.
    void setSyncsHostTransport(bool syncsHostTransport) { _syncsHostTransport = syncsHostTransport; }
    bool syncsHostTransport() const { return _syncsHostTransport; }

    /// What its device says, or the default audio device where it has none.
    bool isOffline() override;

private:
    /// The buffer in progress, and the transport as it was at its beginning.
    struct Buffer {
        Buffer(const ZKPublished<Setup>& current, bool plays) : setup(current.read()), isPlaying(plays) {}
        ZKPublished<Setup>::Reader setup;
        bool isPlaying;
    };

    /// True on the thread of the buffer in progress.
    bool isInBuffer() const;
    template <class T>
    T* getObject(ZKRef<T> Setup::*member) const {
        return isInBuffer() ? (*_buffer->setup).*member : (*readSetup()).*member;
    }

    void beginPlayedBuffer(int32_t frames);
    void endPlayedBuffer();
    bool isAtEndOfPlayRange(const ZKAudioTimeStamp* timeStamp) const;

    /// Without an application, one that converts times by the tempo and hears nothing.
    ZKAudioTimeManagerDelegate& getDelegate() const;
    bool followsReWireHost() const { return _clientMode == ReWireClient && _syncMode == Synchronous; }
    bool isReWire2Client() const { return _clientMode == ReWire2Client; }
    /// Without a host, one that does nothing.
    ZKAudioHostTransport& getHostTransport() const;
    void waitForHostStop();

    /// A copy with a song time, if it can be found.
    ZKRef<ZKAudioTimeStamp> makeComplete(const ZKAudioTimeStamp* timeStamp);
    std::optional<double> findBeat(const ZKAudioTimeStamp* timeStamp);
    void changePlayRange(const ZKRef<ZKAudioTimeStamp>& start, const ZKRef<ZKAudioTimeStamp>& end);
    void storeCycleMode(int32_t cycleMode);
    void requestHostCycle(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end, int32_t cycleMode);

    static ZKString* getDidEnqueueRequestNotificationName();
    void enqueue(ZKAudioTimeManagerRequest* request);
    bool isExporting() const;
    ZKRef<ZKAudioTimeManagerRequest> takeRequest();
    void execute(const ZKAudioTimeManagerRequest& request);
    /// The user's hand gives way to a machine that starts.
    void endScrubbing();
    void followHostStart(int32_t syncMode);
    void applyTrackMasks(const ZKAudioTimeManagerRequest& request);

    void post(const char* notificationName);

    ZKPublished<Setup> _setup;
    std::atomic<ZKAudioTimeManagerDelegate*> _delegate{nullptr};
    std::atomic<int32_t> _clientMode{StandAlone};
    std::atomic<int32_t> _syncMode{Asynchronous};
    bool _wasLedByTimeCode = false; ///< what has stopped last
    std::atomic<double> _tempo{0};
    std::atomic<double> _referenceTime{0};
    int32_t _numerator = 0;
    int32_t _denominator = 0;
    int32_t _playRangeNestingCount = 0; ///< changes of the play range that are on their way

    std::atomic<bool> _isPlaying{false};
    std::atomic<bool> _isGoingToPlay{false};
    std::atomic<bool> _isGoingToStop{false};
    std::atomic<bool> _isStopNeeded{false};
    std::atomic<bool> _isUnderrun{false};
    std::atomic<bool> _isBusy{false};
    std::atomic<bool> _isWindingBackward{false};
    std::atomic<bool> _isWindingForward{false};

    std::atomic<uint32_t> _bufferCount{0}; ///< of beginnings and ends: odd in a buffer
    std::optional<Buffer> _buffer;
    bool _isFirstBuffer = false; ///< of a playback
    std::atomic<ZKAudioTimeStamp*> _currentTimeStamp{nullptr};
    ZKAudioTimeStamp* _startReferenceSource = nullptr;
    ZKRef<ZKAudioTimeStamp> _startReferenceTimeStamp;
    ZKRef<ZKAudioTimeStamp> _lastBufferTimeStamp;

    std::mutex _requestLock;
    std::deque<ZKRef<ZKAudioTimeManagerRequest>> _requests;

    std::atomic<bool> _isExclusiveProcessing{false};
    ZKRef<ZKList> _tempoMap;

    std::atomic<bool> _hostStartsMayWait{true};
    std::atomic<bool> _syncsHostTransport{true};
};
