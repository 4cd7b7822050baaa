#pragma once

#include "Common/Application/Surfaces/SXRemoteMixerCtrl.h"

/// A Radikal SAC: eight strips with twelve encoders, keys for modes and banks, a wide display. It talks on one MIDI
/// channel, which the user chooses.
class SXRemoteMixerSAC : public SXRemoteMixerCtrl {
    ZK_OBJECT(SXRemoteMixerSAC, SXRemoteMixerCtrl)
public:
    ZKString* getConfigurationControllerClassName() override;
    bool handleMidiEvent(ZKMidiEvent* event) override;
    /// Takes the surface along.
    void setMidiChannel(int32_t channel) override;

protected:
    void setDefaults() override;
    void sendConnectionQuery() override;
    void resetSurfaceState() override;
    void handleMidiEvent(ZKMidiEvent* event, double time) override;
    int32_t ringValueForPan(int32_t pan) override;

    void refreshStrips() override;
    void updateMuteSoloLeds() override;
    void updateMuteSoloLed(int32_t strip) override;
    void updateSelectLed(int32_t strip) override;
    void updateRecordArmLed(int32_t strip) override { updateSelectLed(strip); }
    bool areEncodersForPan() const override;
    void updateTimeDisplay() override;
    void sendLed(int32_t led, int32_t value) override;
    void sendFaderPosition(int32_t fader, int32_t position) override;
    void sendRing(int32_t encoder, int32_t value) override;
    void sendDisplayCell(int32_t column, int32_t row, bool isTemporary) override;

private:
    void handleControlChange(int32_t controller, int32_t value, double time);
    void handleSystemExclusive(std::span<const uint8_t> message);
    void handleButton(int32_t button, int32_t value);
    void handleKey(int32_t key);
    void setMode(int32_t encoderModeButton, int32_t secondModeButton);
    void updateModeLeds();
    std::string getTimeText() const;
    void sendChannelChange(int32_t oldChannel);

    std::vector<int32_t> _ringModes; ///< that were sent, -1 for none
    // What the encoders are for: the one or the other is 0.
    int32_t _encoderModeButton = 0;
    int32_t _secondModeButton = 0;
    bool _soloMode = false; ///< whether the mute buttons are for solo
};
