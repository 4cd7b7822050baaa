// What the user does with the selected file, and what the controller hears of others.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Application/Depot/SXFileBrowserOverView.h"
#include "Common/Application/Depot/SXFolderContents.h"
#include "Common/Application/Depot/SXFolderDetection.h"
#include "Common/Application/Depot/SXSoundFileBrowser.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Model/Arrangements/SXArrangementPlayer.h"
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/UserInterface/SoundFiles/SXSaveMelodyDefinition.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKWritingFailure.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Views/ZKSplitView.h"

namespace {

using Controller = SXFileBrowserController;

SXSonopticApplication* getApplication() { return SXSonopticApplication::getApplication(); }

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "TuneDepot"); }

// A null path gives false, so callers can hand over getSingleSelectedPath() directly, which is
// null unless exactly one item is selected.
bool isSoundFile(ZKFilePath* path) { return path && ZKSoundFile::isReadableFile(path); }

/// Not asked for playing, whose buttons look all the time.
bool canOpen(ZKFilePath* path) { return isSoundFile(path) && SXFolderContents::canReach(path); }

} // namespace

// -- Actions

const ZKActionTable<SXFileBrowserController>& SXFileBrowserController::getActions() {
    // Does not play by itself. It posts a request with the controller as sender, and the entry for
    // that name in getNotifications() passes the path on to _preview.playRequested(). Without a
    // single selected item the "path" key is left out, and the request still goes out.
    constexpr auto requestPlay = [](Controller& controller) {
        const ZKRef<ZKDictionary> userInfo = ZKNew<ZKDictionary>();
        if (ZKFilePath* path = controller.getSingleSelectedPath())
            userInfo->setObjectForKey(path, "path"_zk);
        ZKNotificationCenter::getDefaultCenter()->postNotification("ZKSoundFileBrowserRequestsPlayNotification"_zk,
                                                                   &controller, userInfo);
    };
    // Serves validateAction() alone: performAction() lets the two play actions through even when
    // this says false.
    constexpr auto hasSoundFile = [](Controller& controller) {
        return isSoundFile(controller.getSingleSelectedPath());
    };
    // Built on the first call and then shared by all controllers. The entries therefore capture
    // nothing and get their controller as an argument. An entry holds the action's name, what it
    // does, and the test that both validateAction() and performAction() ask, so a menu item and
    // the action behind it follow the same condition.
    static const ZKActionTable<Controller> actions = {
        {"SXPlaySelectionAction", requestPlay, hasSoundFile},
        {"SXTogglePlayingAction", requestPlay, hasSoundFile},
        {"SXFileBrowserOpenSelectedFileAction", &Controller::openSelectedFile,
         [](Controller& controller) { return canOpen(controller.getSingleSelectedPath()); }},
        {"SXFileBrowserAddSelectedFileToArrangementAction", &Controller::addSelectedFileToArrangement,
         [](Controller& controller) {
             // Without a current view, or with a definition view in front, there is nothing to add
             // to, and the selected file is not looked at.
             SXZoroView* view = getApplication()->getCurrentZoroView();
             return view && !view->isDefinitionView() && canOpen(controller.getSingleSelectedPath());
         }},
        {"SXFileBrowserEditSelectedFileDefinitionAction", &Controller::editSelectedFileDefinition,
         &Controller::canEditDefinition},
        {"SXFileBrowserUpdateSxdAction", &Controller::updateSelectedSXDFile,
         [](Controller& controller) {
             // Asks more than editing does: the definition must be a file outside an archive, and
             // the sound must have notes as well.
             return controller.canEditDefinition() && SXFolderContents::hasNotes(controller.getSingleSelectedPath());
         }},
        {"SXFileBrowserBatchDetectAction", &Controller::detectSelectedFolder,
         [](Controller& controller) {
             // Folders inside a file archive are refused, just as canEditDefinition() refuses a
             // definition that lies in one.
             ZKFilePath* path = controller.getSingleSelectedPath();
             return path && path->isDirectory() && SXSourceWavePool::isOutsideFileArchive(path) &&
                    SXFolderContents::canReach(path);
         }},
        {"SXFileBrowserRescanSelectedFolderAction", &Controller::rescanSelectedFolder, ZKAlways},
        {"SXFileBrowserDidSelectEntryAction", &Controller::userDidSelect, ZKAlways},
        {"SXFileBrowserSelectRootPathAction", &Controller::showRootOfSelectedRow, ZKAlways},
        {"SXFileBrowserChooseSuperpathAction",
         [](Controller& controller, ZKAction* action) {
             // The tag is the entry's place in the menu that updatePathPullDown() builds, 0 being
             // the folder directly around the selected item. An action that comes from no menu
             // item is ignored.
             if (ZKMenuItem* item = action->getMenuItem())
                 controller.selectSuperpath(item->getTag());
         },
         ZKAlways},
        {"SXFileBrowserGoBackwardAction", [](Controller& controller) { controller.goToVisitedFolder(-1); }, ZKAlways},
        {"SXFileBrowserGoForwardAction", [](Controller& controller) { controller.goToVisitedFolder(1); }, ZKAlways},
        {"SXFileBrowserSetVolumeAction", [](Controller& controller) { controller._preview.updateVolume(); }, ZKAlways},
        {"SXFileBrowserChoosePlayModeAction",
         [](Controller& controller, ZKAction* action) { controller._preview.setPlayMode(action->getIntValue()); },
         ZKAlways},
        {"SXFileBrowserChooseDisplayModeAction",
         [](Controller& controller, ZKAction* action) { controller.changeDisplayMode(action->getIntValue()); },
         ZKAlways},
        {"SXFileBrowserHideOverviewAction",
         [](Controller& controller) {
             // The overview is switched off here without a pop-up having been used, so the pop-ups
             // are brought in line afterwards.
             controller.setShowsOverview(false);
             controller.syncPopUps();
         },
         ZKAlways},
        {"SXFileBrowserCreateFolderAction",
         [](Controller&) {
             getApplication()->runAlertPanel(nullptr,
                                             textOf("The computer would not suggest to create a folder today."));
         },
         ZKAlways},
    };
    return actions;
}

// What is not possible does nothing, whoever asks for it. Playing without a sound ends what is heard.
void SXFileBrowserController::performAction(ZKAction* action) {
    // An action may come without a name, so this is tested before the prefixes are compared.
    ZKString* name = action->getName();
    const bool isPlaying = name && (name->hasPrefix("SXPlay"_zk) || name->hasPrefix("SXToggle"_zk));
    // The table has no answer for a name it doesn't know, and value_or(true) lets that pass, so
    // that the base class gets its turn below. A known action whose test fails ends here: opening
    // with nothing selected never reaches openSelectedFile(). The two play actions skip the test,
    // because a request without a sound has an effect of its own.
    if (!isPlaying && !getActions().isEnabled(this, name).value_or(true))
        return;
    // False means that the table has no such action.
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}

// Three steps in this order: the table's own test if it knows the name, then yes for other names
// that begin with "SXFileBrowser", then the base class. A null name can't match the prefix and is
// left to the base class.
bool SXFileBrowserController::validateAction(ZKString* actionName) {
    if (const std::optional<bool> isEnabled = getActions().isEnabled(this, actionName))
        return *isEnabled;
    return (actionName && actionName->hasPrefix("SXFileBrowser"_zk)) || Inherited::validateAction(actionName);
}

// True for a single reachable sound file whose definition exists on disk outside a file archive.
// Both editing and updating depend on it, and updating writes to that definition.
bool SXFileBrowserController::canEditDefinition() {
    ZKFilePath* path = getSingleSelectedPath();
    // canOpen() also catches the null path of an empty or multiple selection, so the pool is asked
    // about real sound files only.
    ZKFilePath* definition = canOpen(path) ? SXSourceWavePool::getSharedPool()->getSXDFilePath(path) : nullptr;
    return definition && definition->isFile() && SXSourceWavePool::isOutsideFileArchive(definition);
}

// -- The selected file

void SXFileBrowserController::openSelectedFile() {
    // The path is not tested again here. performAction() has already run canOpen() on it, so a new
    // caller that goes round the table has to do the same.
    getApplication()->openDocumentWithFilePath(getSingleSelectedPath());
}

void SXFileBrowserController::addSelectedFileToArrangement() {
    // With no current document nothing happens. The reference holds the document until the import
    // returns.
    if (const ZKRef<SXArrangementDocument> document = getApplication()->getCurrentDocument())
        document->importSoundFiles(ZKList::createWithObjects(getSingleSelectedPath()));
}

void SXFileBrowserController::editSelectedFileDefinition() {
    getApplication()->openDefinitionEditor(getSingleSelectedPath());
}

void SXFileBrowserController::updateSelectedSXDFile() {
    // Held for the whole method, because alert panels run in between and the selected list that
    // owns the path may be replaced meanwhile. The file that was asked about is also the one that
    // is written.
    const ZKRef<ZKFilePath> path = getSingleSelectedPath();
    // Null when the file is not open as a source wave; then there can be no unsaved attempts to
    // protect, and the question follows at once.
    SXSourceWave* sourceWave = SXSourceWavePool::getSharedPool()->findOpenSourceWave(path);
    if (sourceWave && SXTellIfDefinitionIsOpenElsewhere(sourceWave, nullptr))
        return; // what the user has only tried there would be written
    ZKString* question = ZKString::createWithFormatString(
        textOf("Do you really want to Re-Write the SXD File for %@ to Update it to the latest File Format?"),
        path->getLastPathComponent());
    // runAlertPanel() answers with the place of the button, counted from 0 in the order in which
    // the titles are passed. Any other answer leaves the file as it is.
    constexpr int32_t update = 0;
    if (getApplication()->runAlertPanel(textOf("Update SXD File"), question, textOf("Update SXD File"),
                                        textOf("Cancel")) != update)
        return;
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    pool->rewriteSXDFile(path);
    // The rewrite is judged by its result: if the pool still has an unwritten analysis for the
    // path, saving has failed, and the user is told why.
    if (pool->hasUnwrittenAnalysis(path))
        getApplication()->runAlertPanel(
            textOf("Update SXD File"),
            ZKExplainWritingFailure(ZKString::createWithFormatString(textOf("Saving melody definition of %s failed."),
                                                                     path->getLastPathComponent()),
                                    pool->getSXDFilePath(path)));
    // Runs after a failure too, so that nothing remembered from before the attempt stays on the
    // screen.
    analysisDidChange(path);
}

void SXFileBrowserController::detectSelectedFolder() {
    // The values follow the order of the buttons below: 0 for the selected directory, 1 for all
    // sub-directories. "Cancel" would be 2, matches neither, and so starts nothing.
    enum Answer : int32_t { OnlyFolder, AllFolders };
    const ZKRef<ZKFilePath> folder = getSingleSelectedPath();
    const int32_t answer = getApplication()->runAlertPanel(
        textOf("Detect Sound Files"),
        textOf("Do you want to Detect the Sound Files in all Sub-Directories, or in the Selected Directory only?"),
        textOf("Selected Directory only"), textOf("All Sub-Directories"), textOf("Cancel"));
    if (answer == OnlyFolder || answer == AllFolders)
        SXFolderDetection(answer == AllFolders).run(folder);
}

// Comes from updateSelectedSXDFile() and from the two notifications about finished detection and
// saved definitions. What was read from the one definition is forgotten, while the overview images
// are purged as a whole.
void SXFileBrowserController::analysisDidChange(ZKFilePath* path) {
    SXMidiFileFromSxdReader::getSharedReader()->forgetSxdInfo(path);
    SXSoundFileOverView::purgeImageCache();
    // A range that was selected as plain time, or in another file, stays as it is.
    if (path && path->isEqual(getSingleSelectedPath()) && _preview.getSelectedRange().showsNotes)
        _preview.resetSelectedRange(); // other notes may be there now
    _browser->setNeedsDisplay();
}

// -- What the rows show

void SXFileBrowserController::changeDisplayMode(int32_t value) {
    // Value 0 hides the overviews, and higher values are display modes counted from 1. Value 3,
    // for example, shows them in mode 2. When hiding, the mode of the prototype is left alone.
    setShowsOverview(value > 0);
    if (value > 0) {
        _prototypeOverView->setDisplayMode(value - 1);
        _browser->setNeedsDisplay();
    }
    _preview.resetSelectedRange();
}

// One that the user has just added could not be opened before.
void SXFileBrowserController::soundbankWasRegistered(ZKObject* sender) {
    // A sender that is no soundbank, or a soundbank without a file, changes nothing.
    auto* soundbank = ZKCast<SXSoundbank>(sender);
    const ZKRef<ZKFilePath> path = soundbank ? soundbank->getFilePath() : nullptr;
    if (!path)
        return;
    _libraries.forget(path);
    // The columns are reloaded just when the new library is the selected item; otherwise dropping
    // what _libraries knew of it is enough here.
    if (path->isEqual(getSingleSelectedPath()))
        reselect(path);
}

// -- What others tell

namespace {

// Gives null when the notification carries no dictionary, so callers test the result before they
// use it.
template <class T>
T* getDetail(ZKNotification* notification, ZKString* key) {
    auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
    return userInfo ? userInfo->getObjectForKey<T>(key) : nullptr;
}

} // namespace

// The counterpart of getActions(): one table for all controllers, which startObserving() registers
// and handleNotification() looks up. An entry may name a sender, as the last one does with the
// controller's own split view; the others are heard from any sender and check it themselves where
// it matters.
const ZKNotificationTable<SXFileBrowserController>& SXFileBrowserController::getNotifications() {
    // Mounting and unmounting are treated alike. The sender is expected to be the path of the
    // volume.
    const auto volumeDidComeOrGo = [](Controller& controller, ZKNotification* told) {
        controller.volumeDidComeOrGo(ZKCast<ZKFilePath>(told->getSender()));
    };
    const auto analysisDidChange = [](Controller& controller, ZKNotification* told) {
        if (auto* sourceWave = ZKCast<SXSourceWave>(told->getSender()))
            controller.analysisDidChange(sourceWave->getSoundFilePath());
    };
    static const ZKNotificationTable<SXFileBrowserController> notifications = {
        {"ZKSoundFileBrowserRequestsPlayNotification"_zk,
         [](Controller& controller, ZKNotification* told) {
             // Requests come from requestPlay above, but may have another sender, so the preview
             // is told who asked.
             controller._preview.playRequested(getDetail<ZKFilePath>(told, "path"_zk), told->getSender());
         }},
        {"ZKSoundFileBrowserRequestsStopNotification"_zk, [](Controller&) {}},
        {"SXSoundFileOverViewDidSelectNotification"_zk,
         [](Controller& controller, ZKNotification* told) {
             controller._preview.overviewDidSelect(ZKCast<SXSoundFileOverView>(told->getSender()));
         }},
        {"ZKSoundFileOverviewDidClickNotification"_zk,
         [](Controller& controller) {
             // A click ends the preview only if there is a player that has a sound file.
             SXArrangementPlayer* player = controller._preview.getPreviewPlayer();
             if (player && player->getSoundFile())
                 controller._preview.stopPlayer();
         }},
        {"SXSoundFileOverViewDidLoadImageNotification"_zk,
         [](Controller& controller, ZKNotification* told) {
             // Images arrive later than the rows that asked for them. Just the item's row in the
             // last column is drawn again, not the whole browser.
             auto* path = getDetail<ZKFilePath>(told, "path"_zk);
             ZKBrowserColumn* column = controller._browser->getLastColumn();
             if (path && column)
                 column->setNeedsDisplayForItem(path);
         }},
        {"ZKSourceWaveDidFinishDetectionNotification"_zk, analysisDidChange},
        {"SXMelodyDefinitionWasSavedNotification"_zk, analysisDidChange},
        {"SXSoundbankRegisteredArchiveNotification"_zk,
         [](Controller& controller, ZKNotification* told) { controller.soundbankWasRegistered(told->getSender()); }},
        {"ZKAppearanceChangedNotification"_zk,
         [](Controller& controller) {
             // The cached images were drawn in the former appearance and would be shown again
             // otherwise.
             SXSoundFileOverView::purgeImageCache();
             controller._prototypeOverView->takeAppearance();
             controller.drawDirections();
         }},
        {"ZKApplicationVolumeMountedNotification"_zk, volumeDidComeOrGo},
        {"ZKApplicationVolumeUnmountedNotification"_zk, volumeDidComeOrGo},
        {"ZKAudioFilePlayerDidChooseNextSoundOfSequenceNotification"_zk,
         [](Controller& controller, ZKNotification* told) {
             // Other players may post this too, so the sender is compared with the preview's own.
             if (told->getSender() == controller._preview.getPreviewPlayer())
                 controller._preview.playerDidChooseNextSound();
         }},
        {"ZKAudioFilePlayerDidPlayRangeNotification"_zk,
         [](Controller& controller, ZKNotification* told) {
             // The same test as above: the end of a range in another player must not stop the
             // preview.
             if (told->getSender() == controller._preview.getPreviewPlayer())
                 controller._preview.stopPlayer();
         }},
        {"SXDidExportAudioNotification"_zk,
         [](Controller& controller, ZKNotification* told) {
             if (auto* folder = getDetail<ZKFilePath>(told, "directory"_zk))
                 controller.forgetCachesAfterExport(folder);
         }},
        {"ZKApplicationWillTerminateNotification"_zk, &Controller::writePreferences},
        {"ZKSplitViewDidResizeNotification"_zk, &Controller::_splitView, &Controller::panesDidResize},
    };
    return notifications;
}

void SXFileBrowserController::startObserving() {
    getNotifications().observe(this);
    _volumeWatch.start();
}

void SXFileBrowserController::handleNotification(ZKNotification* notification) {
    // Keeps the controller alive until the method returns, even if an answer lets go of the last
    // other reference to it.
    const ZKRef<SXFileBrowserController> self = this;
    if (!getNotifications().answer(this, notification))
        Inherited::handleNotification(notification);
}
