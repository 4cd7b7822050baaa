#pragma once

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"

/// Offers a plug-in, or none, in the menus of the mixer's window.
class ZKMixerControllerEffectMenuItem : public ZKMenuItem {
    ZK_OBJECT(ZKMixerControllerEffectMenuItem, ZKMenuItem)
public:
    void setPlugInDescription(ZKAudioPlugInDescription* description) { _plugInDescription = description; }
    /// Null where the slot is to be freed.
    ZKAudioPlugInDescription* getPlugInDescription() const { return _plugInDescription; }

private:
    ZKRef<ZKAudioPlugInDescription> _plugInDescription;
};
