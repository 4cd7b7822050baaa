// Windows and panels that menus open, pages of help and of the maker, and documents and scripts.

#include "Common/Application/Actions/SXApplicationActions.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/AudioFolder/SXAudioFolderPanel.h"
#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Documents/SXRunningRecording.h"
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
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Application/ZKWorkspace.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"

namespace {

using App = SXSonopticApplication;

// The table offers this entry as soon as there is a current controller and does not ask for a
// mixer. That second condition is therefore tested here, and without a mixer the call does
// nothing.
void showMixer(App& app) {
    if (app.hasMixer() && app.getCurrentController())
        ZKAudioMixerController::getSharedController()->showMixer();
}

/// Where a host has the transport, there is no bar for it.
void showTransportBar(App& app, ZKAction* action) {
    // Without a bar of its own, the program passes the unchanged action to its base class. The
    // qualified name calls the ZKApplication version directly, so an override of performAction in
    // SXSonopticApplication is not entered by this call.
    if (app.hasTransportBar())
        SXTransportBarController::getSharedController()->showWindow();
    else
        app.ZKApplication::performAction(action);
}

// The application is not needed, but the parameter stays so that the function fits the table like
// the other handlers. showTourFolder calls it as well.
void showTuneDepot(App&) { SXFileBrowserController::getSharedController()->showWindow(); }

/// Sounds that come with the program.
void showTourFolder(App& app) {
    // The browser opens before the folder is looked for. If the application directory or the
    // folder in it can't be found, the user still gets the window, only without a new selection.
    showTuneDepot(app);
    ZKFilePath* folder = app.getApplicationDirectory();
    if (ZKFilePath* tour = folder ? folder->getPathToFileWithName("Tour"_zk) : nullptr)
        SXFileBrowserController::getSharedController()->selectFolderOfPath(tour);
}

} // namespace

// -- Panels

const SXApplicationActions& SXGetPanelActions() {
    // The table is built on the first call and the same object is returned from then on, so
    // callers may keep the reference. An entry holds the action's name, its handler and a test for
    // whether it is available. A handler may be a member function of the application, a function
    // taking the application, or one that takes the action too. The names are the keys by which
    // actions are known, so even odd spellings must stay as they are.
    static const SXApplicationActions actions = {
        {"SXShowToneScalePanelAction", &App::showToneScalePanel, ZKAlways},
        {"SXShowMixerAction", showMixer, [](App& app) { return app.getCurrentController() != nullptr; }},
        {"SXShowSystemLoadAction", [](App&) { ZKSystemLoadPanel::getSharedPanel()->showPanel(); }, ZKAlways},
        {"SXShowMidiPortsPreferencesAction", [](App& app) { app.showPreferences("MIDI Ports"); }, ZKAlways},
        {"SXShowMidiRemoteControlPreferencesAction", [](App& app) { app.showPreferences("MIDI Remote Control"); },
         ZKAlways},
        {"SXShowDetectionPreferencesAction", [](App& app) { app.showPreferences("Detection"); }, ZKAlways},
        {"SXShowTestViewAction", [](App&) {}, ZKAlways},
        {"SXShowTestView2Action", [](App&) {}, ZKAlways},
        {"SXShowTestView3Action", [](App&) {}, ZKAlways},
        {"SXShowTransportBarAction", showTransportBar, ZKAlways},
        {"SXShowFileBrowserAction", showTuneDepot, ZKAlways},
        {"SXShowFileBrowserAndSelectTourFolderAction", showTourFolder, ZKAlways},
        {"SXShowGlobalOffsetsPanelAction", [](App&) { SXGlobalEffectsController::getSharedController()->showPanel(); },
         ZKAlways},
        {"SXShowSourceWavePoolAction", [](App&) { SXAudioFolderPanel::getSharedPanel()->showWindow(); }, ZKAlways},
        {"SXShowSounbanksAction", [](App&) { SXSoundbankController::getSharedController()->showWindow(); }, ZKAlways},
        {"SXShowReWireDevicesAction", [](App&) { SXReWireDevicesController::getSharedController()->showWindow(); },
         ZKAlways},
        {"SXShowBezierViewAction", [](App&) { SXBezierViewController::getSharedController()->openWindow(); }, ZKAlways},
        {"SXShowTestParamPanelAction", [](App&) { SXTestParamController::getSharedController()->showPanel(); },
         ZKAlways},
        {"SXShowFormantMappingAction", [](App&) { SXFormantMappingController::getSharedController()->showWindow(); },
         ZKAlways},
        {"SXShowWaveViewAction", [](App&) { SXTestWaveViewController::getSharedController()->showWindow(); }, ZKAlways},
    };
    return actions;
}

// -- Help. A translation may name another address for a page.

namespace {

// These are named arrays and not plain literals because openMakersPage takes them as template
// arguments. Such an argument must point to an object with static storage, and a string literal is
// not allowed there.
constexpr char homePage[] = "https://tarvinox.example/cms/index.php?L=0";
constexpr char productPage[] = "https://tarvinox.example/cms/index.php?id=46&L=0";
constexpr char supportPage[] = "https://tarvinox.example/cms/index.php?id=support&L=0";
constexpr char questionsPage[] = "https://tarvinox.example/cms/index.php?id=faq&L=0";

// Both ways of finding an address end here: openMakersPage looks one up, openUpdatePage puts one
// together.
void openPage(ZKString* address) { ZKWorkspace::getSharedWorkspace()->openURL(ZKURL::createWithString(address)); }

// Each address makes a function of its own with the plain form the table accepts, so a new page
// needs only another constant and another entry.
template <auto address>
void openMakersPage(App&) {
    // The address is itself the key of the lookup. If a constant is changed, a translation filed
    // under the old address is no longer found.
    openPage(ZKLocalizedString(address, "Application"));
}

/// There is one for each version of the program.
void openUpdatePage(App& app) {
    // The title and the whole number of the arrangement format are joined without anything between
    // them. It is the format's version that counts here, so the page changes when that number
    // does.
    ZKString* address = ZKString::createWithFormat("https://tarvinox.example/support/updateCheck/%@%i.html",
                                                   app.getTitle(), app.getArrangementFormatVersion()->getIntValue());
    // Spaces go only after formatting, since they come in with the title. A title "Big Song" with
    // format version 3 first gives "Big Song3.html" and then "BigSong3.html".
    openPage(address->getStringByReplacingOccurrencesOfString(" "_zk, ZKString::getEmptyString()));
}

// One handler serves every tutorial in the menu: the title of the chosen item is the key to the
// tutorial, so both must have the same wording. An action that doesn't come from a menu item has
// no title to offer and opens nothing.
void openTutorial(App& app, ZKAction* action) {
    if (ZKMenuItem* item = action->getMenuItem())
        app.openTutorial(app.getTutorialWithTitle(item->getTitle()));
}

} // namespace

// No entry here depends on an open document, so all of them carry ZKAlways. openTutorial is the
// one handler that takes the action, because it needs the menu item behind it.
const SXApplicationActions& SXGetHelpActions() {
    static const SXApplicationActions actions = {
        {"SXOpenTarvinoxWebSiteAction", openMakersPage<homePage>, ZKAlways},
        {"SXBuySonopticAction", openMakersPage<productPage>, ZKAlways},
        {"SXOpenSupportWebSiteAction", openMakersPage<supportPage>, ZKAlways},
        {"SXOpenFAQWebSiteAction", openMakersPage<questionsPage>, ZKAlways},
        {"SXOpenUpdatesWebSiteAction", openUpdatePage, ZKAlways},
        {"SXShowExperienceTourAction", &App::showOnlineHelp, ZKAlways},
        {"SXShowSlideShowAction", &App::showSlideShow, ZKAlways},
        {"SXOpenTutorialAction", openTutorial, ZKAlways},
        {"openDocumentation", &App::openDocumentation, ZKAlways},
        {"SXShowManualAction", &App::showManual, ZKAlways},
    };
    return actions;
}

// -- Documents and scripts

namespace {

void closeDocument(App& app) {
    // The reference holds the document while it is asked and while its windows close, even if the
    // application lets go of it meanwhile.
    const ZKRef<SXArrangementDocument> document = app.getCurrentDocument();
    if (!document)
        return;
    // A refusal leaves the windows open and ends the running script with a message. Otherwise the
    // script's next steps would go on as if the document were gone.
    if (document->shouldCloseDocument(nullptr))
        document->closeWindows();
    else
        ZKActionQueue::endScriptOfAction(ZKLocalizedString("The document has not been closed.", "Application"));
}

/// The song before it ends, and the new one would go on with the machine.
void openNewDocument(App& app) {
    // The recording has to end before newDocument is called, and if it can't, the current song
    // stays. The script then ends too, since its next steps would work on the old arrangement.
    if (SXEndRecordingAlongMachine())
        app.newDocument();
    else
        ZKActionQueue::endScriptOfAction(ZKLocalizedString("No new arrangement has been opened.", "Application"));
}

} // namespace

// ZKCloseDocument is tied to a current document, and closeDocument looks for one again before it
// acts. The entries from SetConfigurationParameters on name no test of their own.
const SXApplicationActions& SXGetDocumentActions() {
    static const SXApplicationActions actions = {
        {"ZKNewDocument", openNewDocument, ZKAlways},
        {"ZKCloseDocument", closeDocument, [](App& app) { return app.getCurrentDocument() != nullptr; }},
        {"SXOpenMelodyDefinitionAction", &App::openMelodyDefinitionFile, ZKAlways},
        {"SetConfigurationParameters", &App::setConfigurationParameters},
        {"CheckIfAllSoundfilePathsAreValid", &App::checkIfAllSoundfilePathsAreValid},
        {"CheckIfAllSoundfilesAreReadyToProcess", &App::checkIfAllSoundfilesAreReadyToProcess},
        {"RunDefinitionEditorForAllSoundfiles", &App::runDefinitionEditorForAllSoundfiles},
        {"DetectSoundfile", &App::detectSoundfile},
        {"ProcessSoundfile", &App::processSoundfile},
        {"NewArrangementForProcessing", &App::newArrangementForProcessing},
        {"AddSoundfileForProcessing", &App::addSoundfileForProcessing},
        {"RunArrangementForUserEditing", &App::runArrangementForUserEditing},
    };
    return actions;
}
