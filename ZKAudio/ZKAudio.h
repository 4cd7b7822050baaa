#pragma once

// The whole audio engine: processors, MIDI, instruments, the transport, the mixer, sound files and devices.

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Devices/ZKAudioDeviceDialogs.h"
#include "ZKAudio/Devices/ZKAudioNullDevice.h"

#include "ZKAudio/Effects/ZKHiShelfEqualizer.h"
#include "ZKAudio/Effects/ZKLoShelfEqualizer.h"
#include "ZKAudio/Effects/ZKParametricEqualizer.h"
#include "ZKAudio/Effects/ZKPeakingEqualizer.h"
#include "ZKAudio/Effects/ZKSimpleLimiter.h"
#include "ZKAudio/Effects/ZKSimpleReverb.h"

#include "ZKAudio/Instruments/ZKMidiInstrument.h"
#include "ZKAudio/Instruments/ZKPolyMidiInstrument.h"
#include "ZKAudio/Instruments/ZKPolyMidiInstrumentVoice.h"

#include "ZKAudio/Midi/ZKMidiComponent.h"
#include "ZKAudio/Midi/ZKMidiConnection.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKAudio/Midi/ZKMidiFileReader.h"
#include "ZKAudio/Midi/ZKMidiQueue.h"
#include "ZKAudio/Midi/ZKMidiSender.h"
#include "ZKAudio/Midi/ZKMidiSystemExclusiveEvent.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerAux.h"
#include "ZKAudio/Mixer/ZKAudioMixerDelegate.h"
#include "ZKAudio/Mixer/ZKAudioMixerEqualizer.h"
#include "ZKAudio/Mixer/ZKAudioMixerInsert.h"
#include "ZKAudio/Mixer/ZKAudioMixerPicture.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Mixer/ZKReWireSource.h"

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"

#include "ZKAudio/Processing/ZKAudioFilePlayer.h"
#include "ZKAudio/Processing/ZKAudioLevels.h"
#include "ZKAudio/Processing/ZKAudioProcessor.h"
#include "ZKAudio/Processing/ZKAudioProcessorEvent.h"
#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKAudio/Processing/ZKAudioSampleRing.h"
#include "ZKAudio/Processing/ZKAudioTimeEnvironment.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/Processing/ZKHandOver.h"
#include "ZKAudio/Processing/ZKSmpteTime.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileChunk.h"
#include "ZKAudio/SoundFiles/ZKSoundFileClient.h"
#include "ZKAudio/SoundFiles/ZKSoundFileInstrumentChunk.h"
#include "ZKAudio/SoundFiles/ZKSoundFileReader.h"
#include "ZKAudio/SoundFiles/ZKSoundFileRecorder.h"
#include "ZKAudio/SoundFiles/ZKSoundFileTimeAndScaleChunk.h"
#include "ZKAudio/SoundFiles/ZKSoundFileWriter.h"

#include "ZKAudio/Time/ZKAudioHostTransport.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKAudio/Time/ZKAudioTimeManagerDelegate.h"
#include "ZKAudio/Time/ZKAudioTimeManagerRequest.h"
