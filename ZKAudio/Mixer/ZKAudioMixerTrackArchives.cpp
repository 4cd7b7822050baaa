/*
 * Writes a mixer track to a coder and reads it back. The stream has no keys, so a value is known
 * by its position alone, and both directions must handle the same values in the same order.
 * Reading takes three steps: initWithCoder fetches the raw values, finishDecodingWithCoder forces
 * them into range, and awakeFromCoder derives the MIDI input and the audibility, which are not
 * stored. Solo, arming, the application's mute and the choice for export are not written either.
 */
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerEqualizer.h"
#include "ZKAudio/Mixer/ZKAudioMixerMembers.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// The record that stored phrases hold. What it says is only believed after a check.

namespace {

// The highest version that initWithCoder asks for. A new value belongs at the end, with a higher
// number here and a version test in the reader, or older records would be read past their end.
constexpr int32_t archiveVersion = 8;

} // namespace

void ZKAudioMixerTrack::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("ZKAudioMixerTrack"_zk, archiveVersion);
    _auxSends->setEncoding(2);
    coder->encodeInt(_inFirstChannel);
    coder->encodeInt(_outFirstChannel);
    coder->encodeInt(_outChannelCount);
    coder->encodeBool(_archivedFlags[0]);
    coder->encodeBool(_archivedFlags[1]);
    coder->encodeObject(_inserts);
    coder->encodeObject(_auxSends);
    coder->encodeFloat(_pan);
    coder->encodeFloat(_archivedValue);
    coder->encodeFloat(_gain);
    coder->encodeBool(_isInvisible);
    coder->encodeObjectReference(_mixer);
    coder->encodeBool(_isMuted);
    coder->encodeInt(_channelFormat);
    coder->encodeObject(_title);
    coder->encodeInt(_type);
    coder->encodeObject(_equalizers);
    coder->encodeObject(_outGroupTrack);
    coder->encodeObject(_reWireDeviceName);
    coder->encodeInt(_inChannelCount);
    coder->encodeInt(_reWireFirstChannel);
    coder->encodeBool(_isRoutedToMainOut);
    // The reader makes the same test on the type it has decoded before, so the type must stay
    // ahead of the processor in the stream.
    if (_type == ZKAudioMixerInstrumentTrack)
        ZKAudioProcessor::encodePlugInProcessor(_outProcessor, coder);
}

// Values that an older record lacks mostly keep what the object was made with. A record of version
// 4, for example, ends after the ReWire device name, so _inChannelCount stays as it was.
void ZKAudioMixerTrack::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    const int32_t version = coder->getVersionForClassname("ZKAudioMixerTrack"_zk);
    _inFirstChannel = coder->decodeInt();
    _outFirstChannel = coder->decodeInt();
    _outChannelCount = coder->decodeInt();
    _archivedFlags[0] = coder->decodeBool();
    _archivedFlags[1] = coder->decodeBool();
    _inserts = ZKCast<ZKList>(coder->decodeObject());
    ZKAudioDecodeMember(_auxSends, coder);
    _pan = coder->decodeFloat();
    _archivedValue = coder->decodeFloat();
    _gain = coder->decodeFloat();
    _isInvisible = coder->decodeBool();
    // The call is needed although its result is dropped: it moves the coder past the mixer
    // reference, and without it _isMuted would be read from the wrong place.
    coder->decodeObject(); // the mixer knows its tracks, and tells them
    _isMuted = coder->decodeBool();
    if (version >= 1)
        _channelFormat = coder->decodeInt();
    if (version >= 2)
        _title = ZKCast<ZKString>(coder->decodeObject());
    if (version >= 3) {
        _type = coder->decodeInt();
        _equalizers = ZKCast<ZKList>(coder->decodeObject());
        _outGroupTrack = ZKCast<ZKAudioMixerTrack>(coder->decodeObject());
    }
    if (version >= 4)
        _reWireDeviceName = ZKCast<ZKString>(coder->decodeObject());
    if (version >= 5)
        _inChannelCount = coder->decodeInt();
    // Records before version 6 have no ReWire channel of their own, so the input channel read
    // above stands in for it.
    _reWireFirstChannel = version >= 6 ? coder->decodeInt() : _inFirstChannel;
    // For versions below 7 nothing is read and the result is false, not the member's default of
    // true. Such a track goes to its group or to its own output channels.
    _isRoutedToMainOut = version >= 7 && coder->decodeBool();
    if (version >= 8 && _type == ZKAudioMixerInstrumentTrack)
        _outProcessor = ZKAudioProcessor::decodePlugInProcessor(coder);
}

// makeStrip uses _channelFormat - 1 as an index, so the format must be in range before a strip is
// made. A group track is dropped if this track is found on its way out. That covers a track stored
// as its own group, since a track reaches itself.
void ZKAudioMixerTrack::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    _channelFormat = std::clamp<int32_t>(_channelFormat, ZKAudioMono, ZKAudioStereo);
    _inChannelCount = std::clamp(_inChannelCount, 1, 2);
    // Leaves room for a pair: with n channels the highest first one is n - 2, and a stereo track
    // then uses n - 2 and n - 1.
    _reWireFirstChannel = std::clamp(_reWireFirstChannel, 0, ZKReWireSource::maxChannelCount - 2);
    if (_type < ZKAudioMixerAudioTrack || _type > ZKAudioMixerReWireTrack)
        _type = ZKAudioMixerAudioTrack;
    ZKAudioRemoveRepetitions(_inserts);
    ZKAudioRemoveRepetitions(_equalizers);
    for (const ZKList* slots : {_inserts.get(), _equalizers.get()})
        for (ZKAudioMixerInsert* slot : ZKEach<ZKAudioMixerInsert>(slots))
            slot->_setTrack(this);
    ZKAudioCheckGains(_auxSends);
    // Only groups take the sound of others, and sound that goes in a circle would never end.
    if (_outGroupTrack && (_outGroupTrack->_type != ZKAudioMixerGroupTrack || _outGroupTrack->reaches(this)))
        _outGroupTrack = nullptr;
}

void ZKAudioMixerTrack::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    // Both depend on the type and flags, so they come after the checks. If no mixer is set yet,
    // audibility follows from the track's own flags.
    updateMidiInput();
    updateIsAudible();
}
