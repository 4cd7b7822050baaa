/*
 * Turns an action from a MIDI controller into a change on the mixer. The action's name is looked
 * up in a table, which gives the function to call, the range of its value and the name of the undo
 * step. The action's user info supplies "value", "channel" and "index"; the last two may be
 * missing. The functions answer whether their target is there, and that answer is passed back to
 * the caller.
 */
#include "ZKAudio/UserInterface/Midi/ZKMidiMixerActions.h"

#include "ZKAudio/Effects/ZKHiShelfEqualizer.h"
#include "ZKAudio/Effects/ZKLoShelfEqualizer.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerEqualizer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Processing/ZKAudioLevels.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"
#include "ZKUserInterface/Application/ZKAction.h"

#include <algorithm>
#include <iterator>

namespace {

/// What an action is about.
struct Target {
    // Never null here, as ZKPerformMidiMixerAction gives up before it builds a target without a
    // mixer.
    ZKAudioMixer* mixer;
    ZKAudioMixerTrack* track; ///< or null
    int32_t index;            ///< of one of the track's sends or equalizers; -1 for none
};

// Each answers whether its target is there.

bool setMasterVolume(const Target& target, float value) {
    // Sets the first two output channels to the same gain, or just one if the mixer has no more.
    // Further channels keep theirs.
    for (int32_t channel = 0; channel < std::min(2, target.mixer->getNumberOfOutputChannels()); ++channel)
        target.mixer->setGainForOutputChannelAtIndex(ZKAudioFaderPositionToGain(value), channel);
    return true;
}

bool setTrackGain(const Target& target, float value) {
    if (target.track)
        target.track->setGainFloatValue(ZKAudioFaderPositionToGain(value));
    return target.track;
}

bool setTrackPanorama(const Target& target, float value) {
    if (target.track)
        target.track->setPanFloatValue(value);
    return target.track;
}

bool setTrackAuxGain(const Target& target, float value) {
    // An action without an "index" arrives with -1 and is turned away here, as is one beyond the
    // last send.
    if (!target.track || target.index < 0 || target.index >= target.mixer->getNumberOfAuxs())
        return false;
    target.track->setAuxGainFloatValueAtIndex(ZKAudioFaderPositionToGain(value), target.index);
    return true;
}

// A slot may be free.
template <int32_t parameter>
bool setEqualizerParameter(const Target& target, float value) {
    if (!target.track || target.index < 0 || target.index >= target.mixer->getNumberOfEqualizers())
        return false;
    // Null when the slot's processor is not a parametric equalizer. The action then changes
    // nothing but still counts as done, because the slot itself is there.
    auto* equalizer = ZKCast<ZKParametricEqualizer>(target.track->getEqualizerAtIndex(target.index)->getProcessor());
    const bool isShelf = ZKCast<ZKHiShelfEqualizer>(equalizer) || ZKCast<ZKLoShelfEqualizer>(equalizer);
    // The table allows Q from -5 to 10, which becomes -1.3 to 0.2 for a shelf: -5 / 10 - 0.8 is
    // -1.3, and 10 / 10 - 0.8 is 0.2.
    if (isShelf && parameter == ZKParametricEqualizer::Q)
        value = value / 10 - 0.8f; // a shelf has a narrower range
    if (equalizer)
        equalizer->editParameterAtIndex(value, parameter);
    return true;
}

// A position of the fader, not a gain: the functions convert it with ZKAudioFaderPositionToGain
// after it has been limited.
constexpr float highestFader = 1.3F;

/// A row may ask for more than the mixer can do, and gains would be infinite.
constexpr struct {
    const char* name;
    // The functions share this signature so that they fit into one table. That is why the
    // equalizer's parameter is a template argument.
    bool (*perform)(const Target& target, float value);
    // The limits are in the units of the incoming value, before the function converts it.
    float minimum;
    float maximum;
    const char* stepName; ///< as where the mouse does the same
} mixerActions[] = {
    {"ZKMixerSetMasterVolumeAction", setMasterVolume, 0, highestFader, "Edit Master Level"},
    {"ZKMixerSetTrackGainAction", setTrackGain, 0, highestFader, "Edit Track Level"},
    {"ZKMixerSetTrackPanoramaAction", setTrackPanorama, -1, 1, "Edit Track Panorama"},
    {"ZKMixerSetTrackAuxGainAction", setTrackAuxGain, 0, highestFader, "Edit AUX Send Gain"},
    {"ZKMixerSetTrackEQGainAction", setEqualizerParameter<ZKParametricEqualizer::Gain>, -18, 18, "Edit Equalizer Gain"},
    {"ZKMixerSetTrackEQFreqAction", setEqualizerParameter<ZKParametricEqualizer::Frequency>, -5, 5,
     "Edit Equalizer Frequency"},
    {"ZKMixerSetTrackEQQAction", setEqualizerParameter<ZKParametricEqualizer::Q>, -5, 10, "Edit Equalizer Q"},
};

// A missing number gives -1, which the range checks then treat like any other index that does not
// exist.
int32_t getIndex(ZKDictionary* info, ZKString* key) {
    auto* number = info->getObjectForKey<ZKNumber>(key);
    return number ? number->getIntValue() : -1;
}

} // namespace

bool ZKPerformMidiMixerAction(ZKAction* action) {
    ZKDictionary* info = action->getUserInfo();
    const auto* value = info->getObjectForKey<ZKNumber>("value"_zk);
    ZKAudioMixerController* controller = ZKAudioMixerController::getSharedController();
    ZKAudioMixer* mixer = controller->getMixer();
    // Copied into a std::string so that the comparison with the table's names is one of
    // characters, not of pointers.
    const std::string name = action->getName()->getUTF8String();
    const auto* mixerAction = std::ranges::find_if(mixerActions, [&](const auto& each) { return name == each.name; });
    // An action that is not in the table ends here before anything has changed, so the caller can
    // offer it elsewhere.
    if (!mixer || !value || mixerAction == std::end(mixerActions))
        return false;
    // Counts only the visible tracks, from 0: channel 2 is the third visible one, and which track
    // that is changes when tracks are hidden or shown.
    const int32_t channel = getIndex(info, "channel"_zk);
    // A missing track is no reason to stop yet, because the master volume needs none. The
    // functions that do need one answer false.
    const bool hasTrack = channel >= 0 && channel < mixer->getNumberOfVisibleTracks();
    ZKAudioMixerTrack* track =
        hasTrack ? mixer->getVisibleTracks()->getObjectAtIndex<ZKAudioMixerTrack>(channel) : nullptr;
    // The value is limited to the range of the action first: a master volume of 2 becomes 1.3, and
    // a panorama of -3 becomes -1.
    const bool isThere =
        mixerAction->perform({mixer, track, getIndex(info, "index"_zk)},
                             std::clamp(value->getFloatValue(), mixerAction->minimum, mixerAction->maximum));
    // The undo step is named only when the target was there, so an action that fails leaves the
    // name alone.
    if (isThere)
        controller->setUndoActionName(ZKLocalizedString(mixerAction->stepName, "AudioMixer"));
    return isThere;
}
