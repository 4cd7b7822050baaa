#pragma once

/// The transport as note views use it. The editing application installs its own; in the instrument and in tests, the
/// neutral one stands still.
class SXTransportServices {
public:
    virtual ~SXTransportServices() = default;

    /// Never null.
    static SXTransportServices* get();
    /// Null brings the neutral one back. The caller keeps what it installs alive.
    static void install(SXTransportServices* services);

    virtual bool isPlaying() { return false; }
    /// In seconds of the phrase, while it plays.
    virtual double getTransportTime() { return 0; }
    virtual void startPlaying() {}
    virtual void stopPlaying() {}
    virtual void setPlayRange(double startTime, double endTime) {}
    /// Until somebody plays otherwise: the sound as it was recorded, or the pitch that was detected in it.
    virtual void setPlaysOriginal(bool playsOriginal) {}
    virtual void setPlaysDetectedPitch(bool playsDetectedPitch) {}
    virtual bool isExporting() { return false; }
    /// The step that the user is at ends here, so that playing doesn't belong to it.
    virtual void closePendingEdits() {}
    virtual void stopRecordingExternalTempo() {}
    /// A view follows the play position, or no longer does.
    virtual void updateAutoscrollingMenuItem() {}
};
