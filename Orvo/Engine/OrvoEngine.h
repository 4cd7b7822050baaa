#pragma once

// The instrument without its windows: soundbanks, programs that map phrases to keys, and the voices that play them.

#include "Orvo/Engine/OVAuxVoice.h"
#include "Orvo/Engine/OVInstrument.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVLaunch.h"
#include "Orvo/Engine/OVParameterMapping.h"
#include "Orvo/Engine/OVProgram.h"
#include "Orvo/Engine/OVSoundbank.h"
#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "Orvo/Engine/OVVoice.h"
