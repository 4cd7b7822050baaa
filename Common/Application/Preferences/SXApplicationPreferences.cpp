/*
 * Turns changed preferences into effects on the running application, from MIDI ports and the audio
 * device to views and undo. A notification enters through handleNotification; the table of
 * getNotifications then calls a method directly or hands it to react, which looks the changed key
 * up in one of two lists. The methods that put a value into effect take no arguments and read it
 * afresh, so the code that builds the panel calls many of them as well, to begin with what is
 * stored.
 */
#include "Common/Application/Preferences/SXApplicationPreferences.h"

#include "Common/Application/Transport/SXSongRecorder.h"
#include "Common/Application/Windows/SXZoroViewController.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/Devices/Clients/ZKBridgeAudioDevice.h"
#include "ZKAudio/Devices/Clients/ZKReWire2AudioDevice.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Preferences/ZKPopUpPrefCtrl.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXApplicationPreferences);

namespace {

ZKPreferences* getPreferences() { return ZKPreferences::getDefaultPreferences(); }
ZKString* textOf(const char* text) { return ZKLocalizedString(text, "Preferences"); }

/// Without a title it has the application's.
void tell(ZKString* title, ZKString* message) {
    if (ZKApplication* application = ZKApplication::getApplication())
        application->runAlertPanel(title, message);
}

} // namespace

// -- What follows from single preferences

void SXApplicationPreferences::updateSampleFormatChoices() {
    constexpr int32_t mostBits = 32;
    // Formats above 32 bits per sample are left out: 2 bytes make 16 bits and stay, 4 make 32 and
    // just stay, 8 make 64 and go.
    const ZKRef<ZKList> choices = ZKNew<ZKList>();
    for (auto* format :
         ZKEach<ZKNumber>(ZKSoundFile::getSampleFormatsForFileFormat(ZKAudioMixer::getDefaultSoundFileFormat())))
        if (ZKAudioGetBytesPerSample(format->getIntValue()) * 8 <= mostBits)
            choices->addObject(format);
    // This number is new, so the list must find it by value, not by identity. If it is not among
    // the choices, the last of them replaces it. Storing that starts no second round, as the
    // reactions have no entry for this key.
    ZKNumber* chosen = ZKNumber::createWithInt(ZKAudioMixer::getDefaultSoundFileSampleFormat());
    if (!choices->containsObject(chosen))
        getPreferences()->setObjectForKey(choices->getLastObject(), "ZKAudioMixerDefaultSoundFileSampleFormat"_zk);
    // Null until the recording page is built.
    if (_sampleFormatController)
        _sampleFormatController->setValues(choices);
}

void SXApplicationPreferences::applyDefaultMidiInput() {
    ZKMidiPort::setDefaultInputPorts(getMidiInputPortsForKey("SXDefaultMidiIn"_zk));
}

void SXApplicationPreferences::applyDefaultMidiOutput() {
    ZKMidiPort::setDefaultOutputPorts(getMidiOutputPortsForKey("SXDefaultMidiOut"_zk));
}

void SXApplicationPreferences::applyToolTips() {
    ZKView::setShowsToolTips(SXSettings::showsToolTips.get());
    ZKControl::setValueToolTipsEnabled(SXSettings::showsValueToolTips.get());
}

void SXApplicationPreferences::applyFollowMode() {
    // Zero scrolls smoothly and every other number goes page by page. Whether the view follows at
    // all is a separate setting.
    const bool isSmooth = SXSettings::followMode.get() == 0;
    SXZoroView::setFollowsPlayPosition(SXSettings::followsPlayPosition.get(),
                                       isSmooth ? SXZoroView::FollowsContinuously : SXZoroView::FollowsByPages);
}

void SXApplicationPreferences::applyOctaveNames() {
    auto* name = ZKCast<ZKString>(getPreferences()->getObjectForKey("SXMidiOctaveToNamedOctaveDifference"_zk));
    // The preference holds the translated text, as the panel offers it, so both sides must pass
    // through textOf with the same words.
    const auto isChosen = [&](const char* text) { return name && name->isEqual(textOf(text)); };
    // Without an offset middle C is C5; one octave less makes it C4, two make it C3. A missing or
    // unknown name gives 0, as C5 does.
    ZTToneScale::setNamedOctaveOffset(isChosen("C3") ? 2 : isChosen("C4") ? 1 : 0);
    // The offset has to be set before this loop, or the windows would show the old names again.
    // Those with another controller, or with no such view yet, are only redrawn.
    for (ZKWindow* window : ZKEach<ZKWindow>(ZKWindow::getOpenWindows())) {
        auto* controller = ZKCast<SXZoroViewController>(window->getWindowController());
        if (controller && controller->getZoroView())
            controller->getZoroView()->selectionDidChange(true); // the inspectors name the selected note
        window->getRootView()->setNeedsDisplay();                // the names of keys stand in many places
    }
}

void SXApplicationPreferences::applyUndoLevels() {
    ZKUndoManager::setDefaultLevelsOfUndo(SXSettings::undoLevels.get());
}

void SXApplicationPreferences::updatePlaybackStartMode() {
    SXSongTransport* transport = SXSongTransport::get();
    // Serves as the present state: the mode is entered only while this is set and left only while
    // it is not, so a wish already fulfilled changes nothing.
    const bool startsMayWait = ZKAudioTimeManager::getDefaultTimeManager()->getPreferenceFlag();
    // The setting alone is not enough: if the default device is missing or of another kind, the
    // cast gives null and the mode is not wanted.
    const bool isWanted =
        SXSettings::startsFast.get() && ZKCast<ZKReWire2AudioDevice>(ZKAudioDevice::getDefaultDevice());
    if (transport && isWanted && startsMayWait)
        transport->enterHostSyncedPlayback();
    if (transport && !isWanted && !startsMayWait)
        transport->leaveHostSyncedPlayback();
}

void SXApplicationPreferences::applyHostLatency() {
    const float milliseconds = SXSettings::hostLatency.get();
    ZKReWire2AudioDevice::setExtraLatency(milliseconds);
    ZKBridgeAudioDevice::setExtraLatency(milliseconds);
}

// -- Reactions to changes

void SXApplicationPreferences::applyLocalPlayback() {
    // A transport that reports both playing and idle is stopped before the output is switched.
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    if (transport->isPlaying() && transport->isIdle())
        transport->stop();
    ZKBridgeAudioDevice::setPlaysLocally(SXSettings::playsThroughOwnHardware.get());
}

void SXApplicationPreferences::languageDidChange() {
    // A name without a locale leaves the present one alone. The message appears in any case.
    auto* name = ZKCast<ZKString>(getPreferences()->getObjectForKey("ZKPreferredLocaleLanguage"_zk));
    if (ZKLocale* locale = name ? ZKLocale::getLocaleWithName(name) : nullptr; locale != ZKLocale::getCurrentLocale())
        if (locale)
            ZKLocale::setCurrentLocale(locale);
    tell(nullptr, "Restart the application for the changes to take effect."_zk);
}

void SXApplicationPreferences::masterGainDidChange() {
    tell(textOf("Master Fader Default"),
         textOf("The master fader default position does effect new arrangements only. Use the mixer to change the gain "
                "of the current or saved arrangements."));
}

void SXApplicationPreferences::createRecordingDirectory() {
    // Only where nothing exists yet is a directory made, and only success is reported. An existing
    // folder, a file in its place or a failed attempt passes in silence.
    ZKFilePath* path = getRecordingDirectory();
    if (path && !path->isFile() && !path->isDirectory() && path->createDirectory())
        tell(textOf("Recording"), textOf("Default recording directory created."));
}

void SXApplicationPreferences::applyAppearanceStyle() {
    if (auto* style = ZKCast<ZKString>(getPreferences()->getObjectForKey("SXAppearanceStyle"_zk)))
        SXAppearance::selectAppearanceStyle(style);
}

void SXApplicationPreferences::applySampleRate() {
    if (ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice())
        device->setSampleRate(getPreferences()->getDoubleForKey("SXAudioDeviceSampleRate"_zk));
}

void SXApplicationPreferences::applyBufferSize() {
    if (ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice())
        device->setBufferSize(getPreferences()->getIntForKey("SXAudioDeviceBufferSize"_zk));
}

// Answers the keys ending in "Slave": they hold the output ports, to which the application gives
// the time. Those ending in "Master" hold the input ports it listens to and lead to
// updateFollowing.
void SXApplicationPreferences::updateLeading() {
    if (SXSongRecorder* transport = SXSongRecorder::get())
        transport->updateLeading();
}

void SXApplicationPreferences::updateFollowing() {
    if (SXSongRecorder* transport = SXSongRecorder::get())
        transport->updateFollowing();
}

// Once is enough, and only where the user has changed it himself.
void SXApplicationPreferences::tellToRestart() {
    ZKWindow* window = ZKPreferencesPanel::getSharedPreferencesPanel()->getWindow();
    // The exchange must come last: a change made while the panel is hidden then does not use up
    // the one message. The flag is not stored, so a new run may tell again.
    if (window && window->isVisible() && !std::exchange(_hasToldToRestart, true))
        tell(textOf("Expert"), textOf("Please restart Sonoptic to apply expert changes."));
}

struct SXApplicationPreferences::Reaction {
    const char* key;
    void (SXApplicationPreferences::*react)();
};

// Both methods bring up an alert, so they hang on the panel's notification and not on the general
// one, which values stored by the program raise, too.
const SXApplicationPreferences::Reaction SXApplicationPreferences::reactionsToUser[] = {
    {"ZKPreferredLocaleLanguage", &SXApplicationPreferences::languageDidChange},
    {"ZKAudioMixerDefaultMasterGain", &SXApplicationPreferences::masterGainDidChange},
};

// These answer a change from any source, also from this class. A method listed here must not store
// its own key each time it runs, or it could set itself off again.
const SXApplicationPreferences::Reaction SXApplicationPreferences::reactions[] = {
    {"ZKAudioMixerDefaultSoundFileFormat", &SXApplicationPreferences::updateSampleFormatChoices},
    {"SXDefaultRecordingDirectory", &SXApplicationPreferences::createRecordingDirectory},
    {"SXDefaultMidiOut", &SXApplicationPreferences::applyDefaultMidiOutput},
    {"SXDefaultMidiIn", &SXApplicationPreferences::applyDefaultMidiInput},
    {"SXMidiClockMaster", &SXApplicationPreferences::updateFollowing},
    {"SXMidiClockSlave", &SXApplicationPreferences::updateLeading},
    {"SXMTCMaster", &SXApplicationPreferences::updateFollowing},
    {"SXMTCSlave", &SXApplicationPreferences::updateLeading},
    {"ZKLoggingEnabled", &SXApplicationPreferences::tellToRestart},
    {"ZKDirectSoundBufferCount", &SXApplicationPreferences::tellToRestart},
    {"ZKDirectSoundUseNoficiations", &SXApplicationPreferences::tellToRestart},
    {"SXAudioCacheDuration", &SXApplicationPreferences::applyAudioCacheDuration},
    {"SXAppearanceStyle", &SXApplicationPreferences::applyAppearanceStyle},
    {"SXAudioDeviceSampleRate", &SXApplicationPreferences::applySampleRate},
    {"SXAudioDeviceBufferSize", &SXApplicationPreferences::applyBufferSize},
    {"SXMidiOctaveToNamedOctaveDifference", &SXApplicationPreferences::applyOctaveNames},
};

// The table is built on the first call and then shared. Turning the two lists into spans needs
// their lengths, which the header leaves open, so this function must stand below both definitions.
const ZKNotificationTable<SXApplicationPreferences>& SXApplicationPreferences::getNotifications() {
    using Self = SXApplicationPreferences;
    static const ZKNotificationTable<Self> notifications = {
        {SXSettings::alwaysUsesBestQuality, &Self::loadFlags},
        {SXSettings::processesChannelsSeparately, &Self::loadFlags},
        {SXSettings::startsFast, &Self::updatePlaybackStartMode},
        {SXSettings::showsToolTips, &Self::applyToolTips},
        {SXSettings::showsValueToolTips, &Self::applyToolTips},
        {SXSettings::followMode, &Self::applyFollowMode},
        {SXSettings::playsThroughOwnHardware, &Self::applyLocalPlayback},
        {SXSettings::hostLatency, &Self::applyHostLatency},
        {SXSettings::undoLevels, &Self::applyUndoLevels},
        {ZKPreferences::getDidChangeNotificationName(),
         [](Self& self, ZKNotification* notification) { self.react(reactions, notification); }},
        {"ZKPreferencesPanelDidChangeNotification"_zk,
         [](Self& self, ZKNotification* notification) { self.react(reactionsToUser, notification); }},
    };
    return notifications;
}

void SXApplicationPreferences::handleNotification(ZKNotification* notification) {
    getNotifications().answer(this, notification);
}

void SXApplicationPreferences::react(std::span<const Reaction> all, ZKNotification* notification) {
    auto* info = ZKCast<ZKDictionary>(notification->getUserInfo());
    // A notification without a dictionary, or without a string under "key", is ignored.
    auto* key = info ? ZKCast<ZKString>(info->getObjectForKey("key"_zk)) : nullptr;
    if (!key)
        return;
    // The search goes on after a match, so two entries with the same key would both run, in the
    // order of the list.
    for (const Reaction& reaction : all)
        if (key->isEqualToCString(reaction.key))
            (this->*reaction.react)();
}
