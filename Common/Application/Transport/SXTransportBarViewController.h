#pragma once

#include "ZKUserInterface/Windows/ZKViewController.h"

class SXArrangement;
class SXBarTimeDefinition;
class SXBeatPosFormatter;
class SXSecondsFormatter;
class SXSmpteFormatter;
class ZKAudioMeterView;
class ZKAudioMixer;
class ZKAudioMixerTrack;
class ZKButton;
class ZKControl;
class ZKFormatter;
class ZKMenuItem;
class ZKNumberFormatter;
class ZKPullDownButton;
class ZKSlider;
class ZKTextField;
class ZKTimer;
template <class Object>
class ZKNotificationTable;

/// What stands on the transport bar. It follows the transport and the current arrangement, and changes them only when
/// the user says so. A UI document may leave out any control but the play position.
class SXTransportBarViewController : public ZKViewController {
    ZK_OBJECT(SXTransportBarViewController, ZKViewController)
public:
    void loadView() override;
    void removeViewFromSuperview() override;
    void releaseObjects() override;
    void performAction(ZKAction* action) override;
    void handleNotification(ZKNotification* notification) override;

    /// Once, when its window opens.
    void startObserving();
    void setArrangement(SXArrangement* arrangement);
    virtual void update(ZKObject* sender = nullptr) { updateFromArrangement(); }
    void updateFromArrangement();
    void updatePlayRange();
    void updatePositionAndTempo();
    void updateButtonStates();
    void updateRecordButton();
    void updateMeter();
    void transportDidStartPlaying();
    void transportDidStopPlaying();

    /// Bars and beats, hours to milliseconds, or hours to frames of that kind. Does nothing when both are as before.
    void setTimeDisplay(int32_t mode, int32_t smpteType);
    void applyTimeDisplayMode();

private:
    static const ZKActionTable<SXTransportBarViewController>& getActions();
    static constexpr int32_t hostTransportItem = 3; ///< of the pull-down's menu
    static const ZKNotificationTable<SXTransportBarViewController>& getNotifications();

    // Setting up, group by group.
    void setUpTimeFields();
    void setUpTransportButtons();
    void setUpSynchronisation();
    void setUpTempo();
    void nameVolume();
    void setUpLevels();
    void setUp(ZKControl* control, const char* actionName, bool isTarget);
    void setUpTransportButton(ZKButton* button, int32_t imageNumber, int32_t type, const char* actionName,
                              bool isTarget);

    // What the user does.
    void changeVolume();
    void changeClickGain(float position);
    void startPlaying();
    void nameBarOfAction(ZKAction* action);

    ZKAudioMixer* getMixer();
    /// The first one that the user sees, or null.
    ZKAudioMixerTrack* getFirstTrack();
    bool isClickActive();
    void setTimeTrackOfFormatters();
    void showNoArrangement();
    void updatePunchButtons();
    void updateClick();
    void updateLevels();
    void updateInfo();
    void setMeterInterval(double seconds);
    void updateTempoField();
    static bool isLedByOthers();
    void updateSynchronisation();
    void updateHostTransportItem();
    void stopTimer(ZKRef<ZKTimer>& timer);

    ZKRef<ZKTextField> _playStartField;
    ZKRef<ZKTextField> _playEndField;
    ZKRef<ZKTextField> _playPositionField;
    ZKRef<ZKButton> _playButton;
    ZKRef<ZKButton> _stopButton;
    ZKRef<ZKButton> _cycleButton;
    ZKRef<ZKButton> _rewindButton;
    ZKRef<ZKButton> _forewindButton;
    ZKRef<ZKButton> _recordButton;
    ZKRef<ZKButton> _goToLeftLocatorButton;
    ZKRef<ZKButton> _goToRightLocatorButton;
    ZKRef<ZKButton> _punchInButton;
    ZKRef<ZKButton> _punchOutButton;
    ZKRef<ZKButton> _syncMasterButton;
    ZKRef<ZKButton> _syncSlaveButton;
    ZKRef<ZKButton> _clickButton;
    ZKRef<ZKControl> _clickSlider;
    ZKRef<ZKSlider> _volumeSlider;
    ZKRef<ZKTextField> _tempoField;
    ZKRef<ZKTextField> _numeratorField;
    ZKRef<ZKTextField> _denominatorField;
    ZKRef<ZKControl> _info1Field;
    ZKRef<ZKControl> _info2Field;
    ZKRef<ZKButton> _stretchButton;
    ZKRef<ZKPullDownButton> _syncPullDown;
    ZKRef<ZKAudioMeterView> _meterView;

    ZKRef<SXArrangement> _arrangement;
    ZKRef<ZKMenuItem> _syncMasterItem; ///< of the pull-down
    ZKRef<ZKMenuItem> _syncSlaveItem;
    ZKRef<SXBeatPosFormatter> _rangeFormatter;
    ZKRef<SXBeatPosFormatter> _positionFormatter;
    ZKRef<SXSmpteFormatter> _smpteFormatter;
    ZKRef<SXSecondsFormatter> _secondsFormatter;
    ZKRef<ZKNumberFormatter> _tempoFormatter;
    ZKRef<ZKTimer> _positionTimer; ///< while the transport plays
    ZKRef<ZKTimer> _meterTimer;
    double _meterInterval = 0;
    int32_t _displayMode = 0;
    int32_t _smpteType = 0;
    double _barLookupPosition = 0; ///< whose tempo and signature the fields show
};
