#pragma once

#include "Common/Application/Inspectors/SXNoteInspector.h"

class SXValueMapView;
class ZKPopUpButton;

/// Where the edited melody is sent as MIDI, and how its notes become velocities, pitch bend and a controller.
class SXInspectorMidiSend : public SXNoteInspector {
    ZK_OBJECT(SXInspectorMidiSend, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return MidiSendKind; }
    void initObject() override;
    void loadView() override;
    void updateFromSelection(bool forced) override;
    void handleNotification(ZKNotification* notification) override;

protected:
    bool sendValue(ZKAction* action) override;

private:
    void rebuildDestinationPopUp();
    void showDestination();

    ZKRef<ZKView> _shouldSendMidiLabel;
    ZKRef<ZKControl> _shouldSendMidiButton;
    ZKRef<ZKControl> _midiSendChannelField;
    ZKRef<ZKPopUpButton> _midiSendPortIdentifierPopup;
    ZKRef<SXValueMapView> _velocityMapView;
    ZKRef<ZKView> _shouldUsePitchBendLabel;
    ZKRef<ZKControl> _shouldUsePitchBendButton;
    ZKRef<ZKControl> _pitchBendRangeField;
    ZKRef<ZKControl> _pitchBendModePopup;
    ZKRef<ZKView> _shouldUseEnvelopeLabel;
    ZKRef<ZKControl> _shouldUseEnvelopeButton;
    ZKRef<ZKControl> _envelopeCtrlNumField;
    ZKRef<ZKControl> _startEnvelopeFactorSlider;
    ZKRef<SXValueMapView> _envelopeMapView;
    ZKRef<ZKString> _missingDestination; ///< the melody's own, which is not there now
};
