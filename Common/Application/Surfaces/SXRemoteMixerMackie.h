#pragma once

#include "Common/Application/Surfaces/SXRemoteMixerCtrl.h"

/// A Mackie Control: eight strips, a master fader, keys for banks and the cursor, a display of two lines.
class SXRemoteMixerMackie : public SXRemoteMixerCtrl {
    ZK_OBJECT(SXRemoteMixerMackie, SXRemoteMixerCtrl)
public:
    using SXRemoteMixerCtrl::handleMidiEvent;
    ZKString* getConfigurationControllerClassName() override;

protected:
    void setDefaults() override;
    void sendConnectionQuery() override;
    void handleMidiEvent(ZKMidiEvent* event, double time) override;
    virtual void handleSystemExclusive(std::span<const uint8_t> message);
    /// Whether the message comes from this kind of surface, and has a command.
    bool isFromSurface(std::span<const uint8_t> message) const;
    static int32_t getCommand(std::span<const uint8_t> message) { return message[5]; }

    int32_t ringValueForPan(int32_t pan) override;

    void refreshSurface() override;
    void updateMuteSoloLeds() override;
    void updateMuteSoloLed(int32_t strip) override;
    void updateTimeDisplay() override;
    void timeDisplayModeChanged() override;
    void sendLed(int32_t led, int32_t value) override;
    void sendFaderPosition(int32_t fader, int32_t position) override;
    void sendRing(int32_t encoder, int32_t value) override;
    void sendDisplayCell(int32_t column, int32_t row, bool isTemporary) override;

    uint8_t _deviceId = 0x14; ///< in its system-exclusive messages

private:
    void handleControlChange(int32_t controller, int32_t value, double time);
    void handleButton(int32_t button, int32_t value);
    void handleKey(int32_t key);
    void changeBank(int32_t key);
    void handleCursorButton(int32_t key);
    void updateTimeModeLeds();
};
