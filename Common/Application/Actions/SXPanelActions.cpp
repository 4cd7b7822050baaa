// Windows and panels that menus open, pages of help and of the maker, and documents and scripts.

#include "Common/Application/Actions/SXApplicationAction.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/AudioFolder/SXAudioFolderPanel.h"
#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Experiments/SXFormantMappingController.h"
#include "Common/Application/Experiments/SXTestParamController.h"
#include "Common/Application/Experiments/SXTestWaveViewController.h"
#include "Common/Application/ReWire/SXReWireDevicesController.h"
#include "Common/Application/SoundLibrary/SXSoundbankController.h"
#include "Common/Application/ToolWindows/SXBezierViewController.h"
#include "Common/Application/ToolWindows/SXGlobalEffectsController.h"
#include "Common/Application/Transport/SXTransportBarController.h"
#include "ZKAudio/UserInterface/ZKAudioUserInterface.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Application/ZKWorkspace.h"

namespace {

using App = SXSonopticApplication;
using Action = SXApplicationAction;

void showMixer(App& app, ZKAction&) {
    if (app.hasMixer() && app.getCurrentController())
        ZKAudioMixerController::getSharedController()->showMixer();
}

/// Where a host has the transport, there is no bar for it.
void showTransportBar(App& app, ZKAction& action) {
    if (app.hasTransportBar())
        SXTransportBarController::getSharedController()->showWindow();
    else
        app.ZKApplication::performAction(&action);
}

void showTuneDepot(App&, ZKAction&) { SXFileBrowserController::getSharedController()->showWindow(); }

/// Sounds that come with the program.
void showTourFolder(App& app, ZKAction& action) {
    showTuneDepot(app, action);
    ZKFilePath* folder = app.getApplicationDirectory();
    if (ZKFilePath* tour = folder ? folder->getPathToFileWithName("Tour"_zk) : nullptr)
        SXFileBrowserController::getSharedController()->selectFolderOfPath(tour);
}

} // namespace

// -- Panels

SXApplicationActions SXGetPanelActions() {
    static constexpr Action actions[] = {
        {"SXShowToneScalePanelAction", Action::call<&App::showToneScalePanel>, Action::always},
        {"SXShowMixerAction", showMixer, [](App& app) { return app.getCurrentController() != nullptr; }},
        {"SXShowSystemLoadAction", [](App&, ZKAction&) { ZKSystemLoadPanel::getSharedPanel()->showPanel(); },
         Action::always},
        {"SXShowMidiPortsPreferencesAction", [](App& app, ZKAction&) { app.showPreferences("MIDI Ports"); },
         Action::always},
        {"SXShowMidiRemoteControlPreferencesAction",
         [](App& app, ZKAction&) { app.showPreferences("MIDI Remote Control"); }, Action::always},
        {"SXShowDetectionPreferencesAction", [](App& app, ZKAction&) { app.showPreferences("Detection"); },
         Action::always},
        {"SXShowTestViewAction", Action::doNothing, Action::always},
        {"SXShowTestView2Action", Action::doNothing, Action::always},
        {"SXShowTestView3Action", Action::doNothing, Action::always},
        {"SXShowTransportBarAction", showTransportBar, Action::always},
        {"SXShowFileBrowserAction", showTuneDepot, Action::always},
        {"SXShowFileBrowserAndSelectTourFolderAction", showTourFolder, Action::always},
        {"SXShowGlobalOffsetsPanelAction",
         [](App&, ZKAction&) { SXGlobalEffectsController::getSharedController()->showPanel(); }, Action::always},
        {"SXShowSourceWavePoolAction", [](App&, ZKAction&) { SXAudioFolderPanel::getSharedPanel()->showWindow(); },
         Action::always},
        {"SXShowSounbanksAction", [](App&, ZKAction&) { SXSoundbankController::getSharedController()->showWindow(); },
         Action::always},
        {"SXShowReWireDevicesAction",
         [](App&, ZKAction&) { SXReWireDevicesController::getSharedController()->showWindow(); }, Action::always},
        {"SXShowBezierViewAction", [](App&, ZKAction&) { SXBezierViewController::getSharedController()->openWindow(); },
         Action::always},
        {"SXShowTestParamPanelAction",
         [](App&, ZKAction&) { SXTestParamController::getSharedController()->showPanel(); }, Action::always},
        {"SXShowFormantMappingAction",
         [](App&, ZKAction&) { SXFormantMappingController::getSharedController()->showWindow(); }, Action::always},
        {"SXShowWaveViewAction", [](App&, ZKAction&) { SXTestWaveViewController::getSharedController()->showWindow(); },
         Action::always},
    };
    return actions;
}

// -- Help. A translation may name another address for a page.

namespace {

constexpr char homePage[] = "https://tarvinox.example/cms/index.php?L=0";
constexpr char productPage[] = "https://tarvinox.example/cms/index.php?id=46&L=0";
constexpr char supportPage[] = "https://tarvinox.example/cms/index.php?id=support&L=0";
constexpr char questionsPage[] = "https://tarvinox.example/cms/index.php?id=faq&L=0";

void openPage(ZKString* address) { ZKWorkspace::getSharedWorkspace()->openURL(ZKURL::createWithString(address)); }

template <auto address>
void openMakersPage(App&, ZKAction&) {
    openPage(ZKLocalizedString(address, "Application"));
}

/// There is one for each version of the program.
void openUpdatePage(App& app, ZKAction&) {
    ZKString* address = ZKString::createWithFormat("https://tarvinox.example/support/updateCheck/%@%i.html",
                                                   app.getTitle(), app.getArrangementFormatVersion()->getIntValue());
    openPage(address->getStringByReplacingOccurrencesOfString(" "_zk, ZKString::getEmptyString()));
}

void openTutorial(App& app, ZKAction& action) {
    if (ZKMenuItem* item = action.getMenuItem())
        app.openTutorial(app.getTutorialWithTitle(item->getTitle()));
}

} // namespace

SXApplicationActions SXGetHelpActions() {
    static constexpr Action actions[] = {
        {"SXOpenTarvinoxWebSiteAction", openMakersPage<homePage>, Action::always},
        {"SXBuySonopticAction", openMakersPage<productPage>, Action::always},
        {"SXOpenSupportWebSiteAction", openMakersPage<supportPage>, Action::always},
        {"SXOpenFAQWebSiteAction", openMakersPage<questionsPage>, Action::always},
        {"SXOpenUpdatesWebSiteAction", openUpdatePage, Action::always},
        {"SXShowExperienceTourAction", Action::call<&App::showOnlineHelp>, Action::always},
        {"SXShowSlideShowAction", Action::call<&App::showSlideShow>, Action::always},
        {"SXOpenTutorialAction", openTutorial, Action::always},
        {"openDocumentation", Action::callWithAction<&App::openDocumentation>, Action::always},
        {"SXShowManualAction", Action::call<&App::showManual>, Action::always},
    };
    return actions;
}

// -- Documents and scripts

namespace {

void closeDocument(App& app, ZKAction&) {
    const ZKRef<SXArrangementDocument> document = app.getCurrentDocument();
    if (document && document->shouldCloseDocument(nullptr))
        document->closeWindows();
}

} // namespace

SXApplicationActions SXGetDocumentActions() {
    static constexpr Action actions[] = {
        {"ZKCloseDocument", closeDocument, [](App& app) { return app.getCurrentDocument() != nullptr; }},
        {"SXOpenMelodyDefinitionAction", Action::call<&App::openMelodyDefinitionFile>, Action::always},
        {"SetConfigurationParameters", Action::callWithAction<&App::setConfigurationParameters>},
        {"CheckIfAllSoundfilePathsAreValid", Action::callWithAction<&App::checkIfAllSoundfilePathsAreValid>},
        {"CheckIfAllSoundfilesAreReadyToProcess", Action::callWithAction<&App::checkIfAllSoundfilesAreReadyToProcess>},
        {"RunDefinitionEditorForAllSoundfiles", Action::callWithAction<&App::runDefinitionEditorForAllSoundfiles>},
        {"DetectSoundfile", Action::callWithAction<&App::detectSoundfile>},
        {"ProcessSoundfile", Action::callWithAction<&App::processSoundfile>},
        {"NewArrangementForProcessing", Action::callWithAction<&App::newArrangementForProcessing>},
        {"AddSoundfileForProcessing", Action::callWithAction<&App::addSoundfileForProcessing>},
        {"RunArrangementForUserEditing", Action::callWithAction<&App::runArrangementForUserEditing>},
    };
    return actions;
}
