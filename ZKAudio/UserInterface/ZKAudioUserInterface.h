#pragma once

// What the user sees of the audio engine: editors of processors, the mixer's window, MIDI controllers, sound files in
// columns, and the pages of the preferences.

#include "ZKAudio/UserInterface/Midi/ZKMidiControllerDevice.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiDeviceConfigCtrl.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiDeviceConfigCtrlPupUpButton.h"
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
