/*
 * Sets the instrument up inside a process that belongs to a host. launch() runs in a fixed order:
 * preferences, language, resources and controls come first, then the engine's own launch object,
 * which gets window services to ask the user with, and at last the preferences panel. Progress
 * goes out as notifications along the way. A host may launch again after shutDown(), so steps that
 * touch shared objects check whether they were done before. Errors end in an alert, and the
 * process goes on.
 */
#include "Orvo/UserInterface/Application/OVApplication.h"

#include "Orvo/Engine/OVLaunch.h"
#include "Orvo/UserInterface/Application/OVWindowServices.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "ZKAudio/UserInterface/ZKAudioDevicePrefCtrl.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "ZKUserInterface/Views/ZKTabView.h"

ZK_DESCRIBE(OVApplication);

OVApplication::OVApplication() = default;
OVApplication::~OVApplication() = default;

ZKString* OVApplication::getCreatorTypeString() { return "????"_zk; }

ZKDictionary* OVApplication::getInfoDictionary() {
    // Made at the first call and kept, so that later callers get the same dictionary.
    if (!_infoDictionary)
        _infoDictionary = ZKDictionary::createWithObjectsAndKeys(
            "VaspenInstrument"_zk, "ZKTitleInfo"_zk, "1.5.1.2"_zk, "ZKVersionInfo"_zk, "Kestrelhorn"_zk,
            "ZKVendorInfo"_zk, "com.kestrelhorn.vaspeninstrument.prefs"_zk, "ZKPreferencesNameInfo"_zk,
            "HKEY_CURRENT_USER\\SOFTWARE\\Kestrelhorn\\vaspeninstrument\\prefs"_zk, "ZKPreferencesRegistryPath"_zk);
    return _infoDictionary;
}

// -- Launching

// The look comes first: what follows may have something to tell the user.
void OVApplication::launch() {
    // Collects the temporary objects of the whole launch and lets them go at its end.
    const ZKPoolScope pool;
    Inherited::launch();
    ZKPreferences::setRegistryPath(getPreferencesRegistryPath());
    // Ahead of the edit actions and the preferences panel, whose titles are looked up in the
    // locale when they are made.
    setUpLocale();
    ZKUIDLoader::addResourceSearchPath(getResourceArchive());
    setUpControls();
    registerEditActions();
    OVProcessorController::setColor(nullptr);
    tellProgress(ZKDictionary::createWithObjectsAndKeys("Setting up application"_zk, "message"_zk,
                                                        ZKNumber::createWithFloat(0.9f), "progress"_zk));
    // Only now, with the controls set up, may the engine ask something in a window.
    _launch = std::make_unique<OVLaunch>(std::make_unique<OVWindowServices>());
    buildPreferencePanel();
    // An empty dictionary, with neither message nor progress, is the last report before the launch
    // is announced as finished.
    tellProgress(ZKNew<ZKDictionary>());
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKApplicationFinishedLaunchingNotification"_zk, this,
                                                               nullptr, ZKPostNow);
}

void OVApplication::tellProgress(ZKDictionary* progress) {
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKApplicationLaunchingNotification"_zk, this, progress,
                                                               ZKPostNow);
}

// Destroys the launch object at a moment that the caller chooses, and not whenever the last
// reference to the application goes. Without a launch, or when called twice, it finds null and
// does nothing.
void OVApplication::shutDown() { _launch = nullptr; }

void OVApplication::setUpLocale() {
    // The built-in English is only for when no locale is there at all. After an earlier launch, or
    // with locales from elsewhere, nothing is added.
    if (ZKLocale::getAllLocales()->getCount() == 0)
        ZKNew<ZKLocale>()->initWithNameAndDictionary("English"_zk, getDefaultLocaleDictionary());
}

void OVApplication::setUpControls() {
    ZKSlider::setFineDragModifierMask(ZKEvent::CommandKey);
    ZKSlider::setResetModifierMask(ZKEvent::ShiftKey);
    ZKControl::setValueToolTipsEnabled(true);
    ZKTextView::setShowsDefaultContextMenu(true);
    ZKTableView::setDefaultRowHeight(12);
    ZKTabView::setDefaultTabHeight(16);
}

void OVApplication::registerEditActions() {
    ZKActionPool* actions = ZKActionPool::getSharedActionPool();
    // The pool is shared and outlives this object. Without this check a second launch would add
    // the group and its short cuts once more.
    if (actions->getGroupWithIdentifier("EditActionGroup"_zk))
        return; // since an earlier launch
    actions->addGroup("EditActionGroup"_zk, ZKLocalizedString("Edit", "Vaspen"), nullptr);
    actions->addAction("ZKCut"_zk, ZKLocalizedString("Cut", "Vaspen"), "Command-x"_zk);
    actions->addAction("ZKCopy"_zk, ZKLocalizedString("Copy", "Vaspen"), "Command-c"_zk);
    actions->addAction("ZKPaste"_zk, ZKLocalizedString("Paste", "Vaspen"), "Command-v"_zk);
    actions->addAction("ZKSelectAll"_zk, ZKLocalizedString("Select All", "Vaspen"), "Command-a"_zk);
    actions->addAction("ZKDelete"_zk, ZKLocalizedString("Delete", "Vaspen"), "Delete"_zk);
    ZKShortCutHandler::getSharedShortCutHandler()->loadActionPoolShortCuts(actions);
}

// It stays there until the process ends.
void OVApplication::buildPreferencePanel() {
    static bool isBuilt = false;
    // The exchange gives back the old value: false the first time, when the panel is built, and
    // true ever after. The panel is shared, so a second launch would otherwise add the audio page
    // twice.
    if (std::exchange(isBuilt, true))
        return;
    ZKPreferencesPanel* panel = ZKPreferencesPanel::getSharedPreferencesPanel();
    panel->addControllerToGroup(ZKLocalizedString("Hardware", "Preferences"), ZKNew<ZKAudioDevicePrefCtrl>());
    panel->setLabelWidth(120);
}

// -- Errors

void OVApplication::reportRunLoopError(ZKException* exception) {
    // The name and the reason become one line, as "name: reason", which the user sees only on
    // asking for details.
    showInternalError(ZKString::createWithFormat("%@: %@", exception->getName(), exception->getReason()));
}

void OVApplication::showInternalError(ZKString* details) {
    constexpr int32_t showDetails = 1;
    ZKString* message =
        ZKString::createWithFormat("%@ detected an internal error. It's recommended to restart the host "
                                   "application to avoid data loss.",
                                   getTitle());
    // The answer is the button's index: 0 is OK, 1 asks for the details, which then come in a
    // second alert of their own.
    if (runAlertPanel(getTitle(), message, "OK"_zk, "Show details"_zk) == showDetails)
        runAlertPanel(getTitle(), details);
}
