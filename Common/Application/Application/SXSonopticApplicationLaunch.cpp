// What happens from the start of the program until the user can work.

#include "Common/Application/Actions/SXActions.h"
#include "Common/Application/Application/SXApplicationPanels.h"
#include "Common/Application/Application/SXApplicationServices.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Help/SXOnlineHelp.h"
#include "Common/Application/Preferences/SXApplicationPreferences.h"
#include "Common/Application/Preferences/SXRecordingDirectory.h"
#include "Common/Application/Preferences/SXSetupAssistant.h"
#include "Common/Application/Reports/ZKReportCommands.h"
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Application/Transport/SXTransportBarController.h"
#include "Common/Model/Arrangements/SXArrangementPlayer.h"
#include "Common/Model/Preferences/SXLastUsedVersion.h"
#include "Common/Model/Preferences/SXPreferences.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "ZKAudio/Devices/Clients/ZKReWire2AudioDevice.h"
#include "ZKAudio/Sound/ZKAudioRegisterClasses.h"
#include "ZKAudio/UserInterface/PlugIns/ZKAudioPlugInTestPanel.h"
#include "ZKAudio/UserInterface/PlugIns/ZKVstPlugInView.h"
#include "ZKAudio/UserInterface/ZKSoundFileRegionPanel.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Graphics/ZKImageFileTypes.h"
#include "ZKUserInterface/Preferences/ZKShortCutPrefCtrl.h"

namespace {

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "Application"); }

// A host may record into tracks at any moment, and asks nobody.
void requireRecordingDirectory(ZKApplication* application) {
    // The question is asked only if no directory is set yet. Whoever declines is told why it is
    // needed and asked once more, and a second refusal ends the program.
    if (SXHasRecordingDirectory() || SXChooseRecordingDirectory())
        return;
    application->runAlertPanel(application->getTitle(),
                               textOf("To use the SonopticBridge you have to set the this folder."));
    if (!SXChooseRecordingDirectory())
        application->terminate();
}

ZKNotificationCenter* getNotificationCenter() { return ZKNotificationCenter::getDefaultCenter(); }

} // namespace

// Runs the steps of the launch in an order they depend on. Preferences are installed before
// settings are read, services exist before the transport is set up, and audio classes are
// registered before a device is opened. The first document and the help come near the end, when
// sound, menus and observers are in place. The progress values rise from 0.1 to 0.9 along the way,
// so a step that moves needs a new value.
void SXSonopticApplication::launch() {
    Inherited::launch();
    // Registered before the other steps, so shutDown also runs if the user ends the program during
    // the launch. The handler gets a bare pointer, so the application must still exist when the
    // task ends.
    ZKTask::getCurrentTask()->addExitHandler(
        [](void* application) { static_cast<SXSonopticApplication*>(application)->shutDown(); }, this);
    registerFileTypes();
    showInfoPanelAtLaunch();
    setUpPreferences();
    SXSoundbank::loadSoundbanks();
    attachToTimeManager();
    setUpTransport();
    checkHardware();
    registerActions();
    runSetupAssistant();
    loadAudioPlugIns();
    loadAudioMixer();
    setUpMidi();
    setUpAudioHardware();

    tellLaunchProgress("Setting up application"_zk, 0.9F);
    registerAppearanceStyles();
    setUpPreferencePanel();
    setUpMainMenu();
    addObservers();
    setUpMidiInputQueue();
    checkLastUsedVersion();
    createEmptyDocumentIfNeeded();
    showInitialOnlineHelp();

    ZKSlider::setFineDragModifierMask(ZKEvent::AltKey);
    ZKSlider::setResetModifierMask(ZKEvent::CommandKey);
    ZKSoundFileRegionPanel::setCopySuffix(".sono"_zk);
    // Reads and clears the flag in one step, so the panel is put away once. The timer fires a
    // single time, 0.1 seconds later.
    if (std::exchange(_showsInfoPanelAtLaunch, false))
        ZKTimer::scheduledTimerWithActionName("ZKHideInfoPanel"_zk, this, 0.1, false);
    // Unlike those from tellLaunchProgress, this notification carries an empty dictionary, so
    // observers must cope with a missing message.
    getNotificationCenter()->postNotification("ZKApplicationLaunchingNotification"_zk, this, ZKNew<ZKDictionary>(),
                                              ZKPostNow);
    // From here on openDocumentWithFilePath accepts files, so this has to stay the last step.
    _hasFinishedLaunching = true;
}

// Uses _services without a test, so it may be called only between attachToTimeManager and
// shutDown.
void SXSonopticApplication::tellOfLaunch() { _services->tellOfLaunch(); }

// Takes down what launch has built. Playback and the device stop first, so no sound is being made
// while the objects behind it go. The time manager and the transport services let go of the
// application before _panels and _services are destroyed, or they could still call into it.
void SXSonopticApplication::shutDown() {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    if (timeManager->isPlaying())
        timeManager->stopPlaying();
    if (ZKAudioDevice* device = ZKAudioDevice::getCurrentDefaultDevice()) {
        device->stop();
        device->close(); // a host gets no answer any more
    }
    _soundProblems = nullptr;
    timeManager->setDelegate(nullptr);
    SXTransportServices::install(nullptr);
    _panels = nullptr;
    _services = nullptr;
    for (SXOnlineHelp* tutorial : ZKEach<SXOnlineHelp>(_tutorialWindows)) // they hold the application
        tutorial->closeAndDetach();
    // An empty list rather than null, because showHelpPage adds to it without a test.
    _tutorialWindows = ZKNew<ZKList>();
}

void SXSonopticApplication::tellLaunchProgress(ZKString* message, std::optional<float> progress) {
    const ZKRef<ZKDictionary> info = ZKNew<ZKDictionary>();
    info->setObjectForKey(message, "message"_zk);
    // Without a progress value the key is left out altogether, so an observer can tell "no change"
    // from a progress of 0.
    if (progress)
        info->setObjectForKey(ZKNumber::createWithFloat(*progress), "progress"_zk);
    getNotificationCenter()->postNotification("ZKApplicationLaunchingNotification"_zk, this, info, ZKPostNow);
}

// -- Steps

void SXSonopticApplication::showInfoPanelAtLaunch() {
    showInfoPanel();
    // launch looks at this flag at its end to decide whether the panel has to be hidden again.
    _showsInfoPanelAtLaunch = true;
}

void SXSonopticApplication::registerFileTypes() {
    ZKFileType::registerFileTypes(getDocumentFileTypes());
    ZKFileType::registerFileType(getMelodyDefinitionFileType());
    ZKFileType::registerFileType(getTextFileType());
    ZKMidiFileReader::registerFileType();
    ZKFileType::registerFileTypes(ZKImageFileTypes());
    ZKFileType::registerFileType(getShortCutFileType());
    // The shortcut control gets the very object registered one line above, as getShortCutFileType
    // returns the same one at each call.
    ZKShortCutPrefCtrl::setFileType(getShortCutFileType());
    ZKFileType::registerFileType(SXSoundbank::getSoundbankFileType());
    ZKFileType::registerFileTypes(ZTToneScale::getToneScaleFileTypes());
    ZKRegisterReportFileTypes();
}

void SXSonopticApplication::setUpPreferences() {
    // Installed first, since the two calls below reach it through getSharedPreferences.
    SXPreferences::install(ZKNew<SXApplicationPreferences>());
    SXPreferences::getSharedPreferences()->registerDefaults();
    SXPreferences::getSharedPreferences()->registerDetectionDefaults();
}

void SXSonopticApplication::attachToTimeManager() {
    // Both members are built before the application is installed as transport services and
    // delegate. From then on calls may come in that need them.
    _services = std::make_unique<SXApplicationServices>(*this);
    _panels = std::make_unique<SXApplicationPanels>();
    SXTransportServices::install(this);
    ZKAudioTimeManager::getDefaultTimeManager()->setDelegate(this);
}

void SXSonopticApplication::setUpTransport() {
    tellLaunchProgress(textOf("Setup Transport"));
    // The result isn't needed; the call is there to have the shared controller from this step on.
    SXTransportBarController::getSharedController();
}

void SXSonopticApplication::checkHardware() {
    // The channel count and the permitted clients are settled before ZKAudioRegisterClasses runs
    // below.
    ZKReWire2AudioDevice::setChannelCount(8);
    ZKAudioClientChoice::setAllowsReWireClient(true);
    ZKAudioClientChoice::setAllowsBridgeClient(true);
    tellLaunchProgress(textOf("Checking Hardware"), 0.1F);
    tellLaunchProgress(textOf("Searching for ASIO Hardware"));
    ZKAudioRegisterClasses();
}

void SXSonopticApplication::loadAudioPlugIns() {
    tellLaunchProgress(textOf("Loading Audio Plugins"), 0.2F);
    ZKVstPlugInView::forgiveMistakes(); // also of effects that are seen nowhere
    // Never used by name: it lives until the end of the method and so spans the whole scan.
    // Without a name it would be destroyed before the scan began.
    const ZKAudioPlugInTestPanel progress;
    ZKAudioPlugInDescription::rescanPlugIns();
}

// It plays what is chosen in browsers while no arrangement is open.
void SXSonopticApplication::loadAudioMixer() {
    // A count for this mixer alone; a change to getDefaultTrackCount doesn't reach it.
    constexpr int32_t trackCount = 8;
    tellLaunchProgress(textOf("Loading Audio Mixer"), 0.5F);
    _audioMixer = ZKNew<ZKAudioMixer>();
    _audioMixer->setFilePlayer(ZKNew<SXArrangementPlayer>());
    for (int32_t index = 0; index < trackCount; ++index)
        _audioMixer->_addTrack(ZKNew<ZKAudioMixerTrack>());
    _audioMixer->addInsertSlot();
    _audioMixer->addEqualizerSlot();
    _audioMixer->_addAux(ZKNew<ZKAudioMixerAux>());
    // The device comes last, when tracks, slots and aux are in place, so it is given a finished
    // mixer.
    setMixerAudioDevice(_audioMixer);
}

void SXSonopticApplication::setUpMidi() {
    tellLaunchProgress("Setting up MIDI"_zk, 0.7F);
    // The ports are asked for only to bring out a failure now. An exception is shown to the user
    // and goes no further, so the launch continues without MIDI.
    try {
        ZKMidiPort::getInputPorts();
        ZKMidiPort::getOutputPorts();
    } catch (ZKException* exception) {
        runAlertPanel(getTitle(),
                      ZKString::createWithFormatString(textOf("Midi disabled: %@"), exception->getReason()));
    }
}

// A host brings its own device.
void SXSonopticApplication::runSetupAssistant() {
    if (ZKAudioClientChoice::isAnyHostRunning())
        return;
    const ZKRef<SXSetupAssistant> assistant = ZKNew<SXSetupAssistant>();
    assistant->run();
    // Done while the reference still holds the assistant, which is released at the end of this
    // method.
    assistant->breakResponderChain();
}

// Observers come first, so changes to a device during this step aren't missed. The default device
// is given to the time manager, then opened and run unless it already is. Only after that is the
// client mode asked for, and as bridge client the program insists on a recording directory.
void SXSonopticApplication::setUpAudioHardware() {
    tellLaunchProgress("Setting up Audio Hardware"_zk, 0.85F);
    observeAudioDevices();
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    ZKAudioTimeManager::getDefaultTimeManager()->setDevice(device);
    if (!device->isOpen())
        device->open();
    if (!device->isRunning())
        device->run();
    if (ZKAudioTimeManager::getDefaultTimeManager()->getClientMode() == ZKAudioTimeManager::BridgeClient)
        requireRecordingDirectory(this);
    updateFollowing();
    updateLeading();
}

void SXSonopticApplication::registerAppearanceStyles() {
    SXAppearance::registerAppearanceStyle("SXAppearance"_zk, "Gray"_zk);
    SXAppearance::registerAppearanceStyle("SXAppearanceBlue"_zk, "Blue"_zk);
    SXAppearance::registerAppearanceStyle("SXAppearanceX"_zk, "Custom"_zk);
}

void SXSonopticApplication::registerActions() {
    SXRegisterActions();
    ZKRegisterReportActions();
}

// It stays there until the process ends.
void SXSonopticApplication::setUpPreferencePanel() {
    static bool isBuilt = false;
    // The flag is set by the same call that tests it, so a second call returns here, even if the
    // first found no preferences of the right class.
    if (std::exchange(isBuilt, true))
        return;
    if (auto* preferences = ZKCast<SXApplicationPreferences>(SXPreferences::getSharedPreferences()))
        preferences->buildPreferencePanel();
}

void SXSonopticApplication::setUpMidiInputQueue() {
    _midiInputQueue = ZKNew<ZKMidiQueue>();
    // Set before the ports are connected, so the first notes to arrive are already announced.
    _midiInputQueue->setPostsNotification(true);
    connectMidiInputPorts();
}

void SXSonopticApplication::checkLastUsedVersion() { SXCheckLastUsedVersion(getTitle(), "1.5"_zk); }

// Makes a first document if the setting asks for it or the program runs as bridge client, but not
// if an arrangement is already open. With the setting off, a bridge client still gets one. It is
// flagged as startup document, so the first file opened can replace it while it is unedited.
void SXSonopticApplication::createEmptyDocumentIfNeeded() {
    const bool isWanted = SXSettings::opensEmptyArrangement.get();
    const bool isBridgeClient =
        ZKAudioTimeManager::getDefaultTimeManager()->getClientMode() == ZKAudioTimeManager::BridgeClient;
    if ((!isWanted && !isBridgeClient) || getArrangementDocuments()->getCount() > 0)
        return;
    // Set only when a document is really made here; the early return above leaves it as it was.
    _wasStartedForBridge = isBridgeClient;
    newDocument();
    if (auto* document = getArrangementDocuments()->getLastObject<SXArrangementDocument>())
        document->setStartupDocument(true);
}

// Help is shown only if the tour has an index page and the setting allows it, so a missing folder
// doesn't lead to an empty window.
void SXSonopticApplication::showInitialOnlineHelp() {
    if (hasOnlineHelp() && SXSettings::showsHelp.get())
        showOnlineHelp();
}
