#pragma once

#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackControllerComponent.h"

class ZKAudioMixerInsert;

/// A place for an effect in a track's strip: a button with the effect's name, and a switch.
class ZKAudioMixerTrackInsertController : public ZKAudioMixerTrackControllerComponent {
    ZK_OBJECT(ZKAudioMixerTrackInsertController, ZKAudioMixerTrackControllerComponent)
public:
    ZKString* getUIDocumentName() override;
    void showSlotAtIndex(int32_t index) override;
    void update() override;
    void performAction(ZKAction* action) override;

private:
    void switchEffect(bool isOn);

    ZKRef<ZKPullDownButton> _popUp;
    ZKRef<ZKControl> _bypassButton;
    ZKRef<ZKControl> _editButton; ///< documents may have one; it does what they say
    ZKRef<ZKAudioMixerInsert> _insert;
};
