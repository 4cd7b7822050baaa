#pragma once

#include "ZKFoundation/Runtime/ZKInstallable.h"
#include "ZKFoundation/ZKForward.h"

#include <cstdint>

class ZKAction;
class ZKMidiQueue;

/// The transport as note views use it. The editing application installs its own; in the instrument and in tests, the
/// neutral one stands still.
class SXTransportServices : public ZKInstallable<SXTransportServices> {
public:
    virtual bool isPlaying() { return false; }
    /// In seconds of the phrase, while it plays.
    virtual double getTransportTime() { return 0; }
    /// Where the next sound comes from: what is before it will be heard even if the phrase is stopped now.
    virtual double getNextSongTime() { return getTransportTime(); }
    virtual void startPlaying() {}
    /// As the user commands it. Where he sits at the screen, and not at a device, he may be asked something first.
    virtual void startPlayingFor(ZKAction* command) { startPlaying(); }
    /// After a stop for a moment: beside the machine, where one has led.
    virtual void goOnPlaying() { startPlaying(); }
    virtual void stopPlaying() {}
    virtual void togglePlaying() {}
    virtual void setPlayRange(double startTime, double endTime) {}
    /// Whether it may be sent to another place just now.
    virtual bool canLocate() { return true; }
    virtual void locateToTime(double seconds) {}
    /// Plays towards the target, wherever the pointer takes that, until somebody stops it or a machine starts.
    virtual void startScrubbing() {}
    /// Leaves a song alone that a machine has started meanwhile.
    virtual void stopScrubbing() {}
    virtual void setScrubTarget(double seconds) {}
    /// Until somebody plays otherwise: the sound as it was recorded, or the pitch that was detected in it.
    virtual void setPlaysOriginal(bool playsOriginal) {}
    virtual void setPlaysDetectedPitch(bool playsDetectedPitch) {}
    /// Lets what sounds at one moment be heard, until the scrubbing is stopped.
    virtual void startNotePreview() {}
    virtual void setNotePreviewTime(double seconds) {}
    virtual bool isExporting() { return false; }
    /// While it plays. Nothing moves the song meanwhile, as that would end the recording.
    virtual bool isRecordingSound() { return false; }
    /// Whether a take comes into the song when that stops: one that is being recorded, or is over while the song plays
    /// on. Nothing stretches the song meanwhile or takes steps back, as the take would fit no more.
    virtual bool awaitsTake() { return isRecordingSound(); }
    /// The step that the user is at ends here, so that playing doesn't belong to it.
    virtual void closePendingEdits() {}
    virtual void stopRecordingExternalTempo() {}
    virtual bool isRecordingExternalTempo() { return false; }
    /// The beats that were recorded, as time stamps with song time and beat; null when there are none.
    virtual ZKList* getTimeMap() { return nullptr; }
    /// A note view has changed the tone scale: for the panel that shows it.
    virtual void refreshToneScaleControls() {}
    /// A view follows the play position, or no longer does.
    virtual void updateAutoscrollingMenuItem() {}

    // -- A keyboard for the notes that are shown

    /// What it plays, for the view that is active; null without one.
    virtual ZKMidiQueue* getMidiInputQueue() { return nullptr; }
    /// As SXMidiNoteInput counts them.
    virtual int32_t getMidiInMode() const { return 0; }
    virtual int32_t getMidiChannelMode() const { return 0; }

    // -- Where melodies may be sent as MIDI: names, in the order in which the user chooses them

    virtual ZKList* getMidiOutputNames();
    /// Of devices in other applications.
    virtual ZKList* getMidiReWireDeviceNames();
};
