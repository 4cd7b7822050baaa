/*
 * Sets a mixer up, takes it down, and lets it react to what happens around it. Changes of tracks
 * and auxes arrive through observedObjectDidChange and are passed on as changes of the mixer.
 * Notifications arrive through handleNotification, which looks up their handler in one table.
 * Preferences are read at the start and again when a notification names their key; a value that is
 * missing or no number leaves the present setting alone.
 */
#include "ZKAudio/Mixer/ZKAudioMixer.h"

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Mixer/ZKAudioMixerAux.h"
#include "ZKAudio/Mixer/ZKAudioMixerMembers.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Mixer/ZKAudioProcessorEditor.h"
#include "ZKAudio/Processing/ZKAudioFilePlayer.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/System/ZKSetting.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

ZK_DESCRIBE(ZKAudioMixer)
    .method<&ZKAudioMixer::_addTrack>("_addTrack")
    .method<&ZKAudioMixer::_insertTrackAtIndex>("_insertTrackAtIndex")
    .method<&ZKAudioMixer::_removeTrack>("_removeTrack")
    .method<&ZKAudioMixer::_setTrackOrder>("_setTrackOrder")
    .method<&ZKAudioMixer::_addAux>("_addAux")
    .method<&ZKAudioMixer::_insertAuxAtIndex>("_insertAuxAtIndex")
    .method<&ZKAudioMixer::_removeAux>("_removeAux")
    .method<&ZKAudioMixer::_setGainForOutputChannelAtIndex>("_setGainForOutputChannelAtIndex")
    .method<&ZKAudioMixer::setMasterGainFloatValue>("setMasterGainFloatValue")
    .method<&ZKAudioMixer::setMainOutChannel>("setMainOutChannel")
    .method<&ZKAudioMixer::setPermanentlyProcessedTrack>("setPermanentlyProcessedTrack")
    .method<&ZKAudioMixer::_setNumberofInserts>("_setNumberofInserts")
    .method<&ZKAudioMixer::_setNumberOfEqualizers>("_setNumberOfEqualizers");

void ZKAudioMixer::initObject() {
    Inherited::initObject();
    _outputGains = ZKAudioMakeGains();
    _filePlayer = ZKNew<ZKAudioFilePlayer>();

    getNotifications().observe(this);

    // Goes the same way as a later change of this preference, so that both are handled alike.
    preferenceDidChange("ZKAudioMixerDefaultMainOut"_zk);
    if (ZKNumber* isPlayingThrough = getNumberPreference("ZKAudioMixerIsPlayingThrough"_zk))
        _isPlayingThrough = isPlayingThrough->getBoolValue();
    // The audio thread needs the manager, too: it is made here at the latest.
    const int32_t clientMode = ZKAudioTimeManager::getDefaultTimeManager()->getClientMode();
    // Without a stored value the gain is 1, and a stored one is held between 0 and 1. A bridge
    // client skips this and keeps the 1 with which the member begins.
    constexpr auto masterGain = ZKSetting<float>{"ZKAudioMixerDefaultMasterGain", 1}.within(0, 1);
    if (clientMode != ZKAudioTimeManager::BridgeClient) // its host has a fader
        _defaultOutputGain = masterGain.get();
}

// Stops the notifications first, then closes the mixdown while tracks and auxes still know their
// mixer, and only then cuts those links.
void ZKAudioMixer::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    closeMixdown();
    // Others may hold them longer.
    for (ZKAudioMixerTrack* track : _tracks)
        track->forgetMixer();
    for (ZKAudioMixerAux* aux : _auxs)
        aux->forgetMixer();
    Inherited::releaseObjects();
}

ZKNumber* ZKAudioMixer::getNumberPreference(ZKString* key) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    return preferences ? ZKCast<ZKNumber>(preferences->getObjectForKey(key)) : nullptr;
}

ZKList* ZKAudioMixer::getSubobjects() {
    ZKList* subobjects = ZKList::createWithList(_tracks);
    subobjects->addObjectsFromList(_auxs);
    return subobjects;
}

// -- What the mixer hears of

void ZKAudioMixer::observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) {
    // Whoever observes the mixer alone thus hears of its members, under the same kind of change. A
    // sender that is neither aux nor track goes to the base class only.
    if (_auxs->containsObjectIdenticalTo(sender)) {
        didChangeWithKind(kind);
    } else if (_tracks->containsObjectIdenticalTo(sender)) {
        // Titles of group tracks are among the names of the output channels, so these are renewed
        // before the observers are told and may ask for them.
        if (kind == ZKAudioMixerTrack::getTitleChangeKind())
            updateChannelStringValues();
        didChangeWithKind(kind);
    }
    Inherited::observedObjectDidChange(sender, kind);
}

// The one table serves both initObject, which observes what it lists, and handleNotification,
// which finds the handler in it: an entry added here needs no second place. It is made at the
// first call and shared by all mixers. Handlers may leave out the notification, as the first two
// do.
const ZKNotificationTable<ZKAudioMixer>& ZKAudioMixer::getNotifications() {
    static const ZKNotificationTable<ZKAudioMixer> notifications = {
        {"ZKAudioTimeManagerWillStartPlayingNotification"_zk, &ZKAudioMixer::updateRecordingOfTracks},
        {"ZKAudioTimeManagerDidStopPlayingNotification"_zk, &ZKAudioMixer::transportDidStop},
        {ZKPreferences::getDidChangeNotificationName(), &ZKAudioMixer::preferencesDidChange},
        {"ZKAudioProcessorPanelDidBecomeKeyNotification"_zk, &ZKAudioMixer::processorEditorDidBecomeKey},
    };
    return notifications;
}

void ZKAudioMixer::handleNotification(ZKNotification* notification) {
    // For this one an owner that wants it registers the mixer.
    if (notification->getName()->isEqual("ZKDefaultAudioDeviceDidChangeNotification"_zk))
        defaultDeviceDidChange();
    else if (!getNotifications().answer(this, notification))
        Inherited::handleNotification(notification);
}

// The first track that uses the editor's effect becomes the permanently processed one. If no track
// does, the earlier choice stays.
void ZKAudioMixer::processorEditorDidBecomeKey(ZKNotification* notification) {
    auto* editor = dynamic_cast<ZKAudioProcessorEditor*>(notification->getSender());
    ZKAudioProcessor* processor = editor ? editor->getProcessor() : nullptr;
    for (ZKAudioMixerTrack* track : _tracks)
        if (track->usesProcessor(processor))
            return setPermanentlyProcessedTrack(track);
}

// The notification only has to name the key, since the value itself is read from the preferences;
// without user info or a key nothing happens.
void ZKAudioMixer::preferencesDidChange(ZKNotification* notification) {
    auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
    if (ZKString* key = userInfo ? userInfo->getObjectForKey<ZKString>("key"_zk) : nullptr)
        preferenceDidChange(key);
}

void ZKAudioMixer::preferenceDidChange(ZKString* key) {
    ZKNumber* number = getNumberPreference(key);
    if (!number)
        return;
    if (key->isEqual("ZKAudioMixerDefaultMainOut"_zk)) {
        // Needs its name: an unnamed edit would end at once, before the main output has changed,
        // and not at the end of this branch.
        const Edit edit(this);
        rememberMainOut(number->getIntValue());
    } else if (key->isEqual("ZKAudioMixerDefaultInput"_zk)) {
        // Reaches the tracks that are there now; the mixer itself keeps nothing of this value for
        // later ones.
        for (ZKAudioMixerTrack* track : _tracks)
            track->setDefaultInput(number->getIntValue());
    }
}

// -- Names of notifications

ZKString* ZKAudioMixer::getDidPauseProcessingNotificationName() {
    return "ZKAudioMixerDidPauseProcessingNotification"_zk;
}

ZKString* ZKAudioMixer::getWillResumeProcessingNotificationName() {
    return "ZKAudioMixerWillResumeProcessingNotification"_zk;
}
