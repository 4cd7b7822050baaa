#pragma once

// What the user sees of the audio engine: editors of processors, the mixer's window, sound files in columns, and the
// pages of the preferences.

#include "ZKAudio/UserInterface/Mixer/ZKAudioMeterView.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKAudio/UserInterface/Mixer/ZKSystemLoadPanel.h"
#include "ZKAudio/UserInterface/ZKAudioProcessorController.h"
#include "ZKAudio/UserInterface/ZKAudioProcessorControllerDelegate.h"
#include "ZKAudio/UserInterface/ZKAudioProcessorPanel.h"
#include "ZKAudio/UserInterface/ZKAudioSampleFormatFormatter.h"
#include "ZKAudio/UserInterface/ZKGenericAudioProcessorCtrl.h"
#include "ZKAudio/UserInterface/ZKSoundFileBrowser.h"
#include "ZKAudio/UserInterface/ZKSoundFileBrowserDataField.h"
