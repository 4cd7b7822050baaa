#pragma once

// What makes a plug-in of an audio processor.

#include "AudioPlugins/RTAS/CTemplateGroup.h"
#include "AudioPlugins/RTAS/CTemplateProcessRTAS.h"
#include "AudioPlugins/RTAS/PlugInInterface.h"
#include "AudioPlugins/RTAS/ZKAudioProcessorEventCache.h"
#include "AudioPlugins/RTAS/ZKEditingLock.h"
#include "AudioPlugins/RTAS/ZKPlugInProduct.h"
#include "AudioPlugins/RTAS/ZKRTASEditor.h"
#include "AudioPlugins/RTAS/ZKRTASWrapper.h"
