/*
 * Hands out the change kinds of the mixer and its tracks, each from a getter that keeps one
 * pointer in a function-local static. Whoever changes an object names the kind, and receivers
 * compare pointers, as ZKAudioMixer::audioDeviceDidChange does with the kinds of a device. That
 * comparison works because a getter gives the same pointer at each call.
 */
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Text/ZKString.h"

// By these observers tell the changes apart. Each is made once and stays until the process ends.

ZKModelObjectChangeKind* ZKAudioMixer::getAudioDeviceChangeKind() {
    // The language runs this initialisation once, even when several threads make the first call
    // together.
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("audioDeviceChangeKind"_zk);
    return kind;
}

// Sent from audioDeviceDidChange when the device reports another number of inputs, after the
// channel names have been made anew, so observers can read the new names at once.
ZKModelObjectChangeKind* ZKAudioMixer::getInputChannelCountChangeKind() {
    static ZKModelObjectChangeKind* const kind =
        ZKModelObjectChangeKind::createWithName("inputChannelCountChangeKind"_zk);
    return kind;
}

// The counterpart for outputs: by the time it is sent, gains, meters and names already fit the new
// number.
ZKModelObjectChangeKind* ZKAudioMixer::getOutputChannelCountChangeKind() {
    static ZKModelObjectChangeKind* const kind =
        ZKModelObjectChangeKind::createWithName("outputChannelCountChangeKind"_zk);
    return kind;
}

// Covers the gain of a single output as well as the master gain, which is nothing but the gains of
// the main pair. Observers therefore have to read both again.
ZKModelObjectChangeKind* ZKAudioMixer::getGainChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("gainChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixer::getTracksChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("tracksChangeKind"_zk);
    return kind;
}

// An aux reports a new effect or gain with the kinds of ZKAudioMixerAux, not with this one.
ZKModelObjectChangeKind* ZKAudioMixer::getAuxsChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("auxsChangeKind"_zk);
    return kind;
}

// A slot reports a new effect with ZKAudioMixerInsert::getProcessorChangeKind instead.
ZKModelObjectChangeKind* ZKAudioMixer::getInsertsChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("insertsChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixer::getEqualizersChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("equalizersChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixer::getRecordingModeChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("recordingModeChangeKind"_zk);
    return kind;
}

// Used by setMainOutChannel. The main pair can also fall back to the first one when the device has
// fewer outputs; then the device or output count kind is sent, not this one.
ZKModelObjectChangeKind* ZKAudioMixer::getMainOutChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("mainOutChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixerTrack::getTitleChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("titleChangeKind"_zk);
    return kind;
}

// The mixer and the aux have getters of this name too, and all use the same string. Compare with
// the getter of the class that sent the change, and don't tell kinds apart by their name.
ZKModelObjectChangeKind* ZKAudioMixerTrack::getGainChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("gainChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixerTrack::getSoloChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("soloChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixerTrack::getMuteChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("muteChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixerTrack::getRecordingChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("recordingChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixerTrack::getInChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("inChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixerTrack::getOutChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("outChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixerTrack::getAuxGainChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("auxGainChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixerTrack::getAuxBypassChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("auxBypassChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixerTrack::getChannelFormatChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("channelFormatChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixerTrack::getPanoramaChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("panoramaChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixerTrack::getConfigurationChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("configurationChangeKind"_zk);
    return kind;
}

// Shares its string with the mixer's kind for inserts, but has a static of its own.
ZKModelObjectChangeKind* ZKAudioMixerTrack::getInsertsChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("insertsChangeKind"_zk);
    return kind;
}

// A new equalizer in a slot is reported with the processor kind of ZKAudioMixerInsert, since
// equalizer slots exchange their processor through that class.
ZKModelObjectChangeKind* ZKAudioMixerTrack::getEqualizersChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("equalizersChangeKind"_zk);
    return kind;
}
