/*
 * Provides the partners that the transport tests put around a time manager: an application with a
 * tempo change, a notification observer, a MIDI sender and a device that is its own host
 * transport. They write what they are told into one static list, which keeps the order across
 * partners. A test acts on the time manager and then takes the list, which empties it for the next
 * step. The application also supplies the conversion between beats and seconds from which expected
 * song times follow.
 */
#pragma once

#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

/// An application with a song: it begins at 120 beats a minute and goes on at 60 from beat 4 on, which is second 2.
/// Each buffer begins where the last one has ended, or at the beginning of the cycle.
class SampleApplication : public ZKAudioTimeManagerDelegate {
public:
    ZKFilePath* audioTimeManagerGetRecordingDirectory(ZKAudioTimeManager*) override { return _recordingDirectory; }
    // Both branches meet at beat 4, which is second 2. Beat 2 gives 2 / 2 = 1 and beat 6 gives 6 -
    // 2 = 4. Negative beats take the first branch, so -4 gives -2.
    double audioTimeManagerGetTimeForBeat(ZKAudioTimeManager*, double beats) override {
        return beats < 4 ? beats / 2 : beats - 2;
    }
    // The inverse of the method above, so its limit is in seconds: 1 gives beat 2, and 3 gives
    // beat 5. A change to one of the two needs the matching change in the other.
    double audioTimeManagerGetBeatForTime(ZKAudioTimeManager*, double seconds) override {
        return seconds < 2 ? seconds * 2 : seconds + 2;
    }
    void audioTimeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) override;

    void audioTimeManagerWillStartPlaying(ZKAudioTimeManager*) override { hear("application will start"); }
    void audioTimeManagerDidStartPlaying(ZKAudioTimeManager*) override { hear("application did start"); }
    void audioTimeManagerWillStopPlaying(ZKAudioTimeManager*) override { hear("application will stop"); }
    void audioTimeManagerDidStopPlaying(ZKAudioTimeManager*) override { hear("application did stop"); }
    void audioTimeManagerDidChangeCycleRange(ZKAudioTimeManager*) override { hear("application cycle range"); }
    void audioTimeManagerDidChangeCycleMode(ZKAudioTimeManager*) override { hear("application cycle mode"); }
    void audioTimeManagerDidChangePlayRange(ZKAudioTimeManager*) override { hear("application play range"); }

    // Static, so that the other partners can report without a pointer to the application. The list
    // has no lock and is meant for one thread.
    static void hear(const std::string& event) { _heard.push_back(event); }
    // Leaves an empty list behind, so the next expectation sees only what came after this call.
    static std::vector<std::string> takeHeard() { return std::exchange(_heard, {}); }

    const ZKRef<ZKFilePath> _recordingDirectory = ZKFilePath::createWithPosixPath("/recordings"_zk);

private:
    // Shared by all instances and outlives them, so events stay from one test to the next until
    // somebody takes them.
    inline static std::vector<std::string> _heard;
};

/// Writes down the transport's notifications, for those who have a SampleApplication.
class SampleObserver : public ZKObject {
    ZK_OBJECT(SampleObserver, ZKObject)
public:
    void initObject() override;
    void handleNotification(ZKNotification* notification) override;
};

/// Writes down what the transport tells MIDI senders.
class SampleSender : public ZKMidiSender {
    ZK_OBJECT(SampleSender, ZKMidiSender)
public:
    void timeManagerWillStartPlaying(ZKAudioTimeManager*) override { SampleApplication::hear("sender will start"); }
    void timeManagerDidStartPlaying(ZKAudioTimeManager*) override { SampleApplication::hear("sender did start"); }
    void timeManagerWillStopPlaying(ZKAudioTimeManager*) override { SampleApplication::hear("sender will stop"); }
    void timeManagerDidStopPlaying(ZKAudioTimeManager*) override { SampleApplication::hear("sender did stop"); }
};

/// Connects to a host, which does nothing by itself.
class SampleClientDevice : public ZKAudioNullDevice, public ZKAudioHostTransport {
    ZK_OBJECT(SampleClientDevice, ZKAudioNullDevice)
public:
    // The device implements the host interface itself, so requests to the host arrive at the
    // methods below.
    ZKAudioHostTransport* getHostTransport() override { return this; }
    bool requestsTransportStop() override { return _isLate; }

    // Only noted. A test that wants the host to start enqueues a synchronous play itself.
    void requestHostPlay() override { SampleApplication::hear("host play"); }
    void requestHostStop() override;
    void requestHostLocate(double beat) override;
    void requestHostCycle(double startBeat, double endBeat, bool isOn) override;
    void requestHostTempo(double tempo) override;
    bool playsLocally() override { return _playsLocally; }
    bool isPlayingLocally() override { return _isPlayingLocally; }
    void startLocalPlayback() override { _isPlayingLocally = true; }
    void stopLocalPlayback() override { _isPlayingLocally = false; }
    void applyTrackConfiguration(int32_t activeMask, int32_t stereoMask, int32_t recordMask) override;

    // The tests set these flags directly. A late device asks the transport to stop at its next
    // buffer.
    bool _isLate = false;
    bool _playsLocally = false;
    bool _isPlayingLocally = false;
};

ZKAudioTimeStamp* sampleBeat(double beat);
