/*
 * Registers the menu item's class with the runtime.
 */
#include "ZKAudio/UserInterface/Mixer/ZKMixerControllerEffectMenuItem.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKMixerControllerEffectMenuItem);
