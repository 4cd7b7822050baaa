/*
 * Writes a mixer into a coder and restores it in three steps. initWithCoder takes the values as
 * the record has them, for each version that it knows. finishDecodingWithCoder then puts lists and
 * gains in order and ties the members to this mixer, and awakeFromCoder at last limits the slot
 * counts, for which it asks the tracks.
 */
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerAux.h"
#include "ZKAudio/Mixer/ZKAudioMixerMembers.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// The record that stored phrases hold. What it says is only believed after a check.

namespace {

constexpr int32_t archiveVersion = 4;

// So many slots a mixer may have without a track that shows them.
constexpr int32_t greatestSlotCount = 64;

} // namespace

// The order of these calls is the format: initWithCoder has to read the same values in the same
// order.
void ZKAudioMixer::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("ZKAudioMixer"_zk, archiveVersion);
    _outputGains->setEncoding(2);
    coder->encodeInt(_numberOfInserts);
    coder->encodeObject(_tracks);
    coder->encodeObject(_auxs);
    coder->encodeObject(_outputGains);
    coder->encodeInt(_numberOfEqualizers);
    coder->encodeInt(_mainOutFirstChannel);
    coder->encodeInt(mainOutChannelCount);
}

void ZKAudioMixer::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    const int32_t version = coder->getVersionForClassname("ZKAudioMixer"_zk);
    _numberOfInserts = coder->decodeInt();
    _tracks = ZKCast<ZKList>(coder->decodeObject());
    _auxs = ZKCast<ZKList>(coder->decodeObject());
    ZKAudioDecodeMember(_outputGains, coder);
    // Versions 1 and 2 hold a superobject at this place. Version 2 has the number of equalizers
    // after it, version 3 has that number alone, and version 4 adds the main output.
    if (version == 1 || version == 2)
        setSuperobject(ZKCast<ZKModelObject>(coder->decodeObject()));
    if (version >= 2)
        _numberOfEqualizers = coder->decodeInt();
    if (version >= 4) {
        _mainOutFirstChannel = coder->decodeInt();
        // Read although it is dropped, so that the coder moves past it.
        coder->decodeInt(); // always 2 channels
    }
}

void ZKAudioMixer::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    // Comes before the loops below, so that a member listed twice is tied to the mixer only once.
    ZKAudioRemoveRepetitions(_tracks);
    ZKAudioRemoveRepetitions(_auxs);
    ZKAudioCheckGains(_outputGains);
    _outputCount = _outputGains->getCount();
    rememberMainOut(_mainOutFirstChannel);
    for (ZKAudioMixerTrack* track : _tracks)
        track->_setMixer(this);
    for (ZKAudioMixerAux* aux : _auxs)
        aux->_setMixer(this);
}

void ZKAudioMixer::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    // The limit is 64, or more if a track has more: with a track of 70 inserts, a stored 1000
    // becomes 70, and a stored -5 becomes 0.
    int32_t greatestInsertCount = greatestSlotCount;
    int32_t greatestEqualizerCount = greatestSlotCount;
    for (ZKAudioMixerTrack* track : _tracks) {
        greatestInsertCount = std::max(greatestInsertCount, track->getNumberOfInserts());
        greatestEqualizerCount = std::max(greatestEqualizerCount, track->getNumberOfEqualizers());
    }
    _numberOfInserts = std::clamp(_numberOfInserts, 0, greatestInsertCount);
    _numberOfEqualizers = std::clamp(_numberOfEqualizers, 0, greatestEqualizerCount);
    // Follows the clamping, so that tracks which ask the mixer for its slot counts get checked
    // ones.
    for (ZKAudioMixerTrack* track : _tracks) {
        track->updateAuxSendCount();
        track->updateInsertSlotCount();
        track->updateEqualizerSlotCount();
    }
    updateVisibleTracks();
}
