// The pages of the preferences panel.

#include "Common/Application/Preferences/SXApplicationPreferences.h"
#include "Common/Application/Preferences/SXDetectParametersPrefCtrl.h"
#include "Common/Application/Preferences/SXPreferencePage.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "ZKAudio/Devices/Clients/ZKBridgeAudioDevice.h"
#include "ZKAudio/Devices/Clients/ZKReWire2AudioDevice.h"
#include "ZKAudio/Devices/Clients/ZKReWireAudioDevice.h"
#include "ZKAudio/Devices/Clients/ZKVstPipeAudioDevice.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiDevicesPrefCtrl.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiPortPrefCtrl.h"
#include "ZKAudio/UserInterface/ZKAudioClientDevicePrefCtrl.h"
#include "ZKAudio/UserInterface/ZKAudioDevicePrefCtrl.h"
#include "ZKAudio/UserInterface/ZKAudioPlugInPrefCtrl.h"
#include "ZKAudio/UserInterface/ZKAudioSampleFormatFormatter.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Preferences/ZKFloatPrefCtrl.h"
#include "ZKUserInterface/Preferences/ZKPopUpPrefCtrl.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Preferences/ZKShortCutPrefCtrl.h"

namespace {

ZKNumber* no() { return ZKNumber::createWithBool(false); }
ZKString* textOf(const char* text) { return ZKLocalizedString(text, "Preferences"); }

// The list is autoreleased: whoever needs it beyond the current pool must retain it. The same
// holds for the two functions below.
ZKList* listOfInts(std::initializer_list<int32_t> values) {
    ZKRef<ZKList> list = ZKNew<ZKList>();
    for (const int32_t value : values)
        list->addObject(ZKNumber::createWithInt(value));
    return list.autorelease();
}

ZKList* listOfFloats(std::initializer_list<float> values) {
    ZKRef<ZKList> list = ZKNew<ZKList>();
    for (const float value : values)
        list->addObject(ZKNumber::createWithFloat(value));
    return list.autorelease();
}

// The texts are translated here, so a list that serves as values, not just as titles, puts
// translated text into the preferences.
ZKList* listOfTexts(std::initializer_list<const char*> texts) {
    ZKRef<ZKList> list = ZKNew<ZKList>();
    for (const char* text : texts)
        list->addObject(textOf(text));
    return list.autorelease();
}

ZKRef<ZKNumberFormatter> createFormatter(const char* unit, int32_t precision) {
    ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
    formatter->setUnit(unit);
    formatter->setPrecision(precision);
    return formatter;
}

} // namespace

// Pages are added in the order of these calls. Those whose values matter at once also apply them,
// because nothing is observed yet while they are built.
void SXApplicationPreferences::buildPreferencePanel() {
    ZKPreferencesPanel* panel = ZKPreferencesPanel::getSharedPreferencesPanel();
    panel->setLabelWidth(170);
    panel->setPanelWidth(450);
    addSoundPages(panel);
    addAppearancePage(panel);
    addNewArrangementsPage(panel);
    SXPreferencePage plugIns(panel, "Plug Ins");
    plugIns.add(ZKNew<ZKAudioPlugInPrefCtrl>());
    plugIns.setResizable();
    addMidiPages(panel);
    // A page without further settings needs no name; the temporary object ends with the line,
    // while the panel keeps what was added.
    SXPreferencePage(panel, "Detection").add(ZKNew<SXDetectParametersPrefCtrl>());
    SXPreferencePage shortCuts(panel, "Short Cuts");
    shortCuts.add(ZKNew<ZKShortCutPrefCtrl>());
    shortCuts.setResizable();
    addOtherPage(panel);
    resetHiddenPreferences();
    // No page has a switch for this one, so its first value is stored here.
    SXSettings::reportsCrashes.storeFirstValue();

    // Observing starts only after the pages and the resets. Before that, values stored while
    // building would already set off reactions, such as the message about a new recording
    // directory.
    getNotifications().observe(this);
    applyAudioCacheDuration();
}

// A host that leads has its own page.
void SXApplicationPreferences::addHostPage(ZKPreferencesPanel* panel, ZKAudioDevice* device) {
    // The caller passes only a bridge or a ReWire2 device, so whatever is not a bridge is treated
    // as ReWire.
    const bool isBridge = ZKCast<ZKBridgeAudioDevice>(device);
    SXPreferencePage page(panel, isBridge ? "Bridge" : "ReWire");
    page.addSwitch("Fast Playback Start (loads audio file into RAM)", SXSettings::startsFast);
    if (isBridge) {
        page.addSwitch("Use hardware when playing back asynchronously.", SXSettings::playsThroughOwnHardware);
        applyLocalPlayback();
    } else {
        page.addSwitch("Opening files takes tempo from ReWire host.", SXSettings::takesTempoFromHost);
    }
    addHostLatencyController(page);
    // Needs the default device as well as the switch, so it decides anew here whether the
    // transport enters or leaves the host's mode.
    updatePlaybackStartMode();
}

void SXApplicationPreferences::addHostLatencyController(SXPreferencePage& page) {
    // Whole milliseconds from 0 to 2000, so two seconds are the most that can be set.
    const ZKRef<ZKNumberFormatter> milliseconds = createFormatter(textOf("ms")->getCString(), 0);
    milliseconds->setMinValue(0);
    milliseconds->setMaxValue(2000);
    const ZKRef<ZKFloatPrefCtrl> latency = ZKNew<ZKFloatPrefCtrl>();
    latency->setFormatter(milliseconds);
    latency->setShowsTextField(true);
    latency->setShowsSlider(true);
    // The row below gets only the key and no default, so the first value must be stored before it
    // is added.
    SXSettings::hostLatency.storeFirstValue();
    page.addRow(latency, "Host latency:", SXSettings::hostLatency.getKey());
    applyHostLatency();
}

void SXApplicationPreferences::addSoundPages(ZKPreferencesPanel* panel) {
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    // A null device fails every cast here and below, and so ends with the ordinary device control
    // and no host page.
    const bool isLedByPort = ZKCast<ZKReWire2AudioDevice>(device) || ZKCast<ZKBridgeAudioDevice>(device);
    if (isLedByPort)
        addHostPage(panel, device);
    SXPreferencePage hardware(panel, "Hardware");
    // The kind of device decides the control: a client of ReWire or of the VST pipe gets the
    // client control, one led by a host has its settings on the host page, and the rest choose
    // their hardware here.
    if (ZKCast<ZKReWireAudioDevice>(device) || ZKCast<ZKVstPipeAudioDevice>(device))
        hardware.add(ZKNew<ZKAudioClientDevicePrefCtrl>());
    else if (!isLedByPort)
        hardware.add(ZKNew<ZKAudioDevicePrefCtrl>());
    // The helper takes whole numbers only, so 2.5 is put in front afterwards, which keeps the list
    // in rising order.
    ZKList* durations = listOfInts({5, 10, 15, 20});
    durations->insertObjectAtIndex(ZKNumber::createWithFloat(2.5F), 0);
    // One decimal is needed for 2.5; with trailing zeros removed, 10 reads "10 sec" and not "10.0
    // sec".
    const ZKRef<ZKNumberFormatter> seconds = createFormatter("sec", 1);
    seconds->setShouldRemoveTrailingZeros(true);
    hardware.addChoice("File Cache:", "SXAudioCacheDuration"_zk, ZKNumber::createWithInt(10), durations, seconds);

    SXPreferencePage recording(panel, "Recording");
    // The preference holds the description of a format, not its code. The default below therefore
    // comes from the same function, so that it equals one of the entries.
    const ZKRef<ZKList> fileFormats = ZKNew<ZKList>();
    for (auto* code : ZKEach<ZKNumber>(ZKSoundFile::getFileFormatCodes()))
        fileFormats->addObject(ZKSoundFile::getFileFormatDescription(code->getIntValue()));
    recording.addChoice("File Format:", "ZKAudioMixerDefaultSoundFileFormat"_zk,
                        ZKSoundFile::getFileFormatDescription(ZKSoundFileWAVE), fileFormats);
    // Added without values, because these depend on the file format. The controller must be kept
    // before the next call, which fills it and would otherwise correct only the preference.
    _sampleFormatController =
        recording.addChoice("Resolution:", "ZKAudioMixerDefaultSoundFileSampleFormat"_zk,
                            ZKNumber::createWithInt(ZKAudioInt16), nullptr, ZKNew<ZKAudioSampleFormatFormatter>());
    updateSampleFormatChoices();
    recording.addFolder("Audio Folder for unsaved Arrangements:", "SXDefaultRecordingDirectory"_zk);
}

void SXApplicationPreferences::addAppearancePage(ZKPreferencesPanel* panel) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    SXPreferencePage page(panel, "Appearance");
    // A style of earlier versions.
    if ("Classic"_zk->isEqual(preferences->getObjectForKey("SXAppearanceStyle"_zk)))
        preferences->setObjectForKey("Gray"_zk, "SXAppearanceStyle"_zk);
    // By now "Classic" has become "Gray", so the control does not meet the old name.
    page.addChoice("Style:", "SXAppearanceStyle"_zk, SXAppearance::getDefaultStyleName(),
                   SXAppearance::getAppearanceStyleNames());
    page.addColor("Background:", "SXBackgroundColor"_zk);
    page.addColor("Note:", "SXNoteColor"_zk);
    page.addColor("Note Border:", "SXNoteBorderColor"_zk);
    const ZKRef<ZKNumberFormatter> oneDecimal = createFormatter("", 1);
    // With the default, looking at the page leaves the notes as they are.
    page.addChoice("Brightness:", "SXNoteBrightness"_zk, ZKNumber::createWithFloat(1),
                   listOfFloats({0.25F, 0.5F, 1, 1.5F, 2, 2.5F}), oneDecimal);
    page.addChoice("Unselected:", "SXUnselectedNoteLightness"_zk, ZKNumber::createWithFloat(0.8F),
                   listOfFloats({0.5F, 0.6F, 0.7F, 0.8F, 0.9F, 1}), oneDecimal);

    // The page has no control for this setting, yet applyFollowMode reads it below.
    SXSettings::followsPlayPosition.storeFirstValue();
    // The control knows only 0 and 1, so any other stored number becomes 1: a 2, for instance,
    // shows as "Page per Page". That is also how applyFollowMode takes it, so the scrolling itself
    // does not change.
    if (SXSettings::followMode.get() != 0)
        preferences->setObjectForKeyIfChanged(ZKNumber::createWithInt(1), SXSettings::followMode.getKey());
    page.addChoice("Autoscrolling:", SXSettings::followMode, listOfInts({0, 1}), nullptr,
                   listOfTexts({"Smooth", "Page per Page"}));
    applyFollowMode();
    // The names are values and titles in one. applyOctaveNames compares the stored text with "C3"
    // and "C4" and takes everything else as "C5", so a further name here needs a case there.
    page.addChoice("Mid C (262) Name:", "SXMidiOctaveToNamedOctaveDifference"_zk, textOf("C4"),
                   listOfTexts({"C3", "C4", "C5"}));
    applyOctaveNames();
    // The value is the number of decimals, as the titles show: 2 stands for "123.45".
    page.addChoice("Tempo Display Format:", SXSettings::tempoPrecision, listOfInts({0, 1, 2, 3}), nullptr,
                   listOfTexts({"123", "123.4", "123.45", "123.456"}));
    page.addSwitch("Show Tool Tips", SXSettings::showsToolTips);
    page.addSwitch("Show Slider Values while Editing", SXSettings::showsValueToolTips);
    applyToolTips();
}

void SXApplicationPreferences::addNewArrangementsPage(ZKPreferencesPanel* panel) {
    SXPreferencePage page(panel, "New Arrangements");
    const ZKRef<ZKDecibelFormatter> decibels = ZKNew<ZKDecibelFormatter>();
    decibels->setPrecision(0);
    // The gain is stored as a factor, not in decibels. By the usual rule of 10 to the power of
    // dB/20, -6 dB is about 0.5 and -12 dB about 0.25, while the 1 in the list is 0 dB.
    const float quieter = decibels->getFloatValueForString("-6 db"_zk);
    const float quietest = decibels->getFloatValueForString("-12 db"_zk);
    // The default and the list use the same variable, so they are equal to the last bit; a rounded
    // 0.5 would match no entry.
    page.addChoice("Master Fader Default:", "ZKAudioMixerDefaultMasterGain"_zk, ZKNumber::createWithFloat(quieter),
                   listOfFloats({1, quieter, quietest}), decibels);
    page.addChoice("Time Background:", SXSettings::timeBackground, listOfInts({0, 1, 2}), nullptr,
                   listOfTexts({"Bars & Beats", "Seconds", "SMPTE"}));
    page.addSwitch("Beat Snap active", SXSettings::snapsToBeats);
    page.addSwitch("Pitch Snap active", SXSettings::snapsToPitches);
    page.addSwitch("Cycle active", SXSettings::cycles);
    page.addSwitch("First Recording determines Tempo", SXSettings::takesTempoOfFirstRecording);
}

void SXApplicationPreferences::addMidiPages(ZKPreferencesPanel* panel) {
    // The stored ports are put to use here, since the change notifications are not observed until
    // the panel is complete.
    applyDefaultMidiInput();
    applyDefaultMidiOutput();
    SXPreferencePage ports(panel, "MIDI Ports");
    // "Master" and "Slave" in the keys describe the other side: the application listens to a
    // master, hence an input, and sends to a slave, hence an output. Exchanging the flags would
    // offer ports of the wrong direction.
    const struct {
        const char* title;
        ZKString* key;
        bool isInput;
    } choices[] = {{"Default Input:", "SXDefaultMidiIn"_zk, true},   {"Default Output:", "SXDefaultMidiOut"_zk, false},
                   {"MIDI Time Code In:", "SXMTCMaster"_zk, true},   {"MIDI Time Code Out:", "SXMTCSlave"_zk, false},
                   {"MIDI Clock In:", "SXMidiClockMaster"_zk, true}, {"MIDI Clock Out:", "SXMidiClockSlave"_zk, false}};
    for (const auto& [title, key, isInput] : choices) {
        const ZKRef<ZKMidiPortPrefCtrl> port = ZKNew<ZKMidiPortPrefCtrl>();
        ports.addRow(port, title, key);
        isInput ? port->showInputPorts() : port->showOutputPorts();
    }

    const ZKRef<ZKMidiDevicesPrefCtrl> devices = ZKNew<ZKMidiDevicesPrefCtrl>();
    // The first of each pair is a class name given as text and must stay as it is; only the second
    // is translated for display.
    const std::pair<ZKString*, const char*> kinds[] = {{"ZKMidiControllerDevice"_zk, "Generic Controller"},
                                                       {"SXRemoteMixerMackie"_zk, "Mackie Control"},
                                                       {"SXRemoteMixerLogic"_zk, "Logic Control"},
                                                       {"SXRemoteMixerSAC"_zk, "Radikal SAC Control"}};
    for (const auto& [classname, title] : kinds)
        devices->addDeviceClass(classname, textOf(title));
    SXPreferencePage(panel, "MIDI Remote Control").add(devices);
    // The devices are switched on before they are asked for. The list returned is dropped, so the
    // call is made for its effect alone.
    ZKMidiDevice::setDevicesActive(true);
    ZKMidiDevice::getLoadedDevices();
}

void SXApplicationPreferences::addOtherPage(ZKPreferencesPanel* panel) {
    SXPreferencePage page(panel, "Other");
    const ZKLocale* language = ZKLocale::getDefaultLocale(); // null without resources
    // With no default locale the choice simply gets no default.
    page.addChoice("Language:", "ZKPreferredLocaleLanguage"_zk, language ? language->getName() : nullptr,
                   ZKLocale::getLocaleNames());
    page.addChoice("Undo:", SXSettings::undoLevels, listOfInts({1, 10, 25, 50, 100, 500}),
                   createFormatter("Levels", 0));
    applyUndoLevels();
    page.addSwitch("Monitor Note Pitch on Editing", SXSettings::playsEditedNotes);
    page.addSwitch("Always use maximum processing quality", SXSettings::alwaysUsesBestQuality);
    page.addSwitch("Process Stereo Channels Separately", SXSettings::processesChannelsSeparately);
    page.addSwitch("Consider Original Scale Notes on Scale Snap", SXSettings::keepsChromaticNotes);
    // Changes of the quality and channel switches lead to the same method, so the start and later
    // changes take one path.
    loadFlags();
    page.addSwitch("Make Group on Trill or Slide Separation", SXSettings::groupsSeparatedTrills);
    page.addSwitch("Double Click in Tune Depot opens File in SXD Editor", SXSettings::opensDefinitionsFromDepot);
    page.addSwitch("Update SXDs on Saving Arrangement", SXSettings::updatesAnalysesOnSaving);
    page.addSwitch("Auto-Update SXDs in Tune Depot", SXSettings::updatesAnalysesInDepot);
    page.addSwitch("Enable Spot to ProTools", SXSettings::showsProToolsMenu);
}

// Only tests change them; nobody shall be left with what one has set.
void SXApplicationPreferences::resetHiddenPreferences() {
    // Runs on each build of the panel, so a value set by a test lasts until the next start at
    // most. Equal values are not stored again.
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    for (ZKString* key : {"SXTestAlternativeAlgorithm"_zk, "SXAlwaysRedetectOpenedSourceWavesForTest"_zk,
                          "SXFastArchiveAccessEnabled"_zk, "SXWritePeriodsToSXD"_zk, "ZKSoundFileReadsAllFileTypes"_zk,
                          "SXResetFromOriginalMelodyOnScaleChanges"_zk})
        preferences->setObjectForKeyIfChanged(no(), key);
    // Set apart from the loop because it is a number and not a switch.
    preferences->setObjectForKeyIfChanged(ZKNumber::createWithFloat(0), "SXFormantFollowRatio"_zk);
}
