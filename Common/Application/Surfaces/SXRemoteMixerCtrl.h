#pragma once

#include "Common/Application/Surfaces/SXSurfaceDisplay.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "ZKAudio/Midi/ZKMidiDevice.h"
#include "ZKAudio/Processing/ZKSmpteTime.h"

#include <span>

class SXArrangement;
class ZKAudioMixer;
class ZKAudioMixerTrack;
class ZKTimer;
template <class Object>
class ZKNotificationTable;

/// A control surface: a mixing desk without sound, which talks MIDI. It has strips with motor faders, encoders and
/// buttons with lights, keys for the transport, and displays.
///
/// While it runs, it works at the mixer of the arrangement that the user has in front, and shows how that and the
/// transport stand. It remembers what the surface shows, and sends what is different.
///
/// Each kind of surface is a subclass, which knows its messages and by which numbers it calls its parts.
class SXRemoteMixerCtrl : public ZKMidiDevice {
    ZK_OBJECT(SXRemoteMixerCtrl, ZKMidiDevice)
public:
    void initObject() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;

    // -- As a device

    /// Does nothing until both ports are chosen. Two that are set up for the same desk, by somebody who doesn't know
    /// its kind, would do everything twice: the one that was there before rests until this one stops.
    void start() override;
    void stop() override;
    bool handleMidiEvent(ZKMidiEvent* event) override { return true; }
    void pauseWillEnd() override;
    void handleNotification(ZKNotification* notification) override;
    void observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) override;

    // -- What the user sets up

    /// Null takes the action of that key away.
    void setUserAction(ZKString* name, int32_t index);
    /// Null for a key without one.
    ZKString* getUserAction(int32_t index) const;
    virtual void setMidiChannel(int32_t channel);
    int32_t getMidiChannel() const { return _midiChannel; }

protected:
    // -- What it is connected with

    /// Null for none.
    void setArrangement(SXArrangement* arrangement);
    ZKAudioMixer* getMixer() const;
    /// Null for a strip without a track.
    ZKAudioMixerTrack* getTrackForStrip(int32_t strip) const;
    /// The one that the user has chosen here, or null.
    ZKAudioMixerTrack* getSelectedTrack();
    bool isMixerRecording() const;

    // -- What each kind of surface does in its own way

    /// Says what the surface has, before anything else happens.
    virtual void setDefaults() {}
    /// Asks the surface whether it is there.
    virtual void sendConnectionQuery() {}
    /// Forgets what the surface shows, so that the next refresh sends everything.
    virtual void resetSurfaceState();
    virtual void handleMidiEvent(ZKMidiEvent* event, double time) {}
    /// The pan lies between 0 and 1000.
    virtual int32_t ringValueForPan(int32_t pan) { return 0; }
    virtual void sendLed(int32_t led, int32_t value) {}
    virtual void sendFaderPosition(int32_t fader, int32_t position) {}
    virtual void sendRing(int32_t encoder, int32_t value) {}
    /// Of the characters only the changed ones.
    virtual void sendDisplayCell(int32_t column, int32_t row, bool isTemporary) {}

    // -- What the user does on the surface

    /// False when the button is none of the transport's. The value tells whether it goes down or up.
    bool handleTransportButton(int32_t button, int32_t value);
    // These are pressed.
    void selectButton(int32_t button);
    void muteButton(int32_t button);
    void soloButton(int32_t button);
    void recordArmButton(int32_t button);
    void centerPan(int32_t button);
    void performUserAction(int32_t index);
    void sendAction(ZKString* name);
    void setGainFromFader(int32_t fader, int32_t position);
    /// The same for a surface that sends many positions on the way: only some are applied, and the last one always.
    void moveFader(int32_t fader, int32_t position, double time);
    void panTrackByDelta(int32_t strip, int32_t steps);
    void jog(int32_t steps, double time);
    /// Shows other tracks, as far as there are some.
    void setBankOffset(int32_t offset);

    // -- What it shows

    /// Everything, whatever was sent before.
    void sendWholeState();
    /// The mixer, the transport and the time.
    virtual void refreshSurface();
    virtual void refreshStrips();
    virtual void updateMuteSoloLeds();
    virtual void updateMuteSoloLed(int32_t strip) {}
    virtual void updateSelectLed(int32_t strip);
    virtual void updateRecordArmLed(int32_t strip);
    /// Whether the strips say so below their names.
    virtual bool areEncodersForPan() const { return true; }
    virtual void updateTimeDisplay() {}
    virtual void timeDisplayModeChanged();
    void setLed(int32_t led, int32_t value);
    void showLed(int32_t led, bool isOn) { setLed(led, isOn ? _ledOnValue : _ledOffValue); }

    struct SongPosition {
        SXDisplayPosition bars;
        ZKSmpteTime clock;             ///< since the first bar
        bool isBeforeFirstBar = false; ///< then the clock tells how long it takes until there
    };
    SongPosition getSongPosition() const;
    /// With leading zeros. Of a number that is too long, the last digits.
    static std::string formatDigits(int32_t number, int32_t count);
    static bool isWithin(int32_t number, int32_t first, int32_t count) {
        return number >= first && number < first + count;
    }

    // -- Messages. Nobody gets them while the device has no output port.

    void sendControlChange(int32_t controller, int32_t value);
    void sendMidiMessage(int32_t status, int32_t data1, int32_t data2);
    void sendSystemExclusive(std::span<const uint8_t> bytes);

    // -- What the surface has, and how it calls it

    int32_t _midiChannel = 0;
    int32_t _stripCount = 8;
    int32_t _ledCount = 128;
    int32_t _faderCount = 9;
    int32_t _masterFaderIndex = 8;
    int32_t _highestFaderPosition = 127; ///< the lowest one is 0
    int32_t _encoderCount = 12;
    int32_t _displayRowCount = 2;
    int32_t _displayColumnCount = 12;
    int32_t _displayCellWidth = 10;
    int32_t _timeDigitCount = 10;
    // The buttons of the first strip, encoder or fader. Their lights have the same numbers.
    int32_t _soloButtonBase = 8;
    int32_t _muteButtonBase = 1;
    int32_t _selectButtonBase = 9;
    int32_t _recordArmButtonBase = 0;
    int32_t _encoderPushButtonBase = 67;
    int32_t _scrubButton = 48;
    int32_t _rewindButton = 49;
    int32_t _fastForwardButton = 50;
    int32_t _stopButton = 51;
    int32_t _playButton = 52;
    int32_t _recordButton = 53;
    int32_t _buttonPressedValue = 1;
    int32_t _ledOnValue = 1;
    int32_t _ledOffValue = 0;
    int32_t _userActionCount = 10;
    int32_t _panStepCount = 24; ///< that turn an encoder from the middle half way to one side
    int32_t _jogStepCount = 24; ///< the more, the less one of them moves the song

    // -- How it stands

    int32_t _bankOffset = 0; ///< the index of the track on the first strip
    int32_t _timeDisplayMode = 0;
    int32_t _smpteType = 0;
    std::vector<int32_t> _ledStates; ///< -1 where nothing was sent
    SXSurfaceDisplay _display;
    std::string _sentTimeText;

private:
    enum DisplayRow : int32_t { NameRow, ValueRow };
    struct Fader {
        int32_t sentPosition = -1;
        int32_t receivedPosition = 0;
        double appliedTime = 0;        ///< of the last position that was not deferred
        std::optional<double> dueTime; ///< of the one that was
    };
    struct Encoder {
        int32_t sentRing = -1;
        int32_t shownPan = -1;
    };

    /// What it hears of while it runs.
    static const ZKNotificationTable<SXRemoteMixerCtrl>& getNotifications();

    void completeUserActions();
    bool isForSameDesk(const SXRemoteMixerCtrl* other) const;
    /// That the user has enabled.
    std::vector<SXRemoteMixerCtrl*> findOthersForDesk() const;
    void connect();
    void disconnect();
    bool arePortsThere() const;
    void portsDidChange();
    void processQueuedEvents();
    void followApplication();
    void applicationWillTerminate();
    void readTimeDisplayMode();

    void mixerChanged(ZKModelObjectChangeKind* kind);
    void recordingModeChanged();
    void updateTransportLeds();
    void playingStarted();
    void playingStopped();
    void pressTransportButton(int32_t button);
    void releaseTransportButtons();

    void updateFaders();
    void updateFader(int32_t fader);
    void setFaderPosition(int32_t fader, float gain, bool showsText);
    void updatePans();
    void updatePan(int32_t encoder, float pan);
    void updateSelectLeds();
    void updateRecordArmLeds();
    void updateNames();
    void updateName(int32_t column);
    float gainForFaderPosition(int32_t position) const;
    int32_t faderPositionForGain(float gain) const;
    void beginButtonStep();
    void nameStep(const char* name);
    void applyFaderPosition(int32_t fader, int32_t position);
    void deferFaderValue(int32_t fader);
    void applyDeferredFaderValues();
    void applyFaderValuesDueBy(double time);
    int32_t getCell(int32_t column, int32_t row) const { return column + _displayColumnCount * row; }
    void writeCellText(ZKString* text, int32_t column, int32_t row);
    void showTemporaryText(int32_t column, ZKString* text);
    void expireTemporaryTexts();

    template <void (SXRemoteMixerCtrl::*Operation)()>
    static void call(void* surface) {
        (static_cast<SXRemoteMixerCtrl*>(surface)->*Operation)();
    }
    void startTimer(ZKRef<ZKTimer>& timer, void (*function)(void* surface), double interval);
    static void stopTimer(ZKRef<ZKTimer>& timer);
    void send(ZKMidiEvent* event);

    ZKRef<ZKList> _userActions; ///< names
    ZKRef<SXArrangement> _arrangement;
    ZKAudioMixerTrack* _selectedTrack = nullptr; ///< not retained
    bool _werePortsThere = false;

    std::vector<Fader> _faders;
    std::vector<Encoder> _encoders;
    // Each runs while it has something to do.
    ZKRef<ZKTimer> _temporaryTextTimer;
    ZKRef<ZKTimer> _faderTimer;
    ZKRef<ZKTimer> _timeDisplayTimer;
};
