#pragma once

// What the user sees of the audio engine: editors of processors, and the pages of the preferences.

#include "ZKAudio/UserInterface/ZKAudioProcessorController.h"
#include "ZKAudio/UserInterface/ZKAudioProcessorControllerDelegate.h"
