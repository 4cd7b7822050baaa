// The soundbanks of the setup sheet: added, taken away, found again and put into order.

#include "Orvo/Engine/OVSoundbank.h"
#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "Orvo/UserInterface/Sheets/OVAgreementController.h"
#include "Orvo/UserInterface/Sheets/OVSetupController.h"
#include "ZKFoundation/Files/ZKFindFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

namespace {

OVSoundbankRegistry* getRegistry() { return OVSoundbankRegistry::getSharedRegistry(); }

// A soundbank without a path yields an empty name, so sorting and comparing have a string to work
// with.
ZKString* getFileName(OVSoundbank* soundbank) {
    ZKString* path = soundbank->getSourceFilePosixPath();
    return path ? path->getLastPathComponent() : ""_zk;
}

// The casts are unchecked: this may sort only lists that hold nothing but OVSoundbank.
int32_t compareFileNames(ZKObject* a, ZKObject* b, void*) {
    return getFileName(static_cast<OVSoundbank*>(a))->compare(getFileName(static_cast<OVSoundbank*>(b)));
}

// Opening the archive is the test, and the first failure ends the search. validateAction runs this
// whenever it is asked about reassigning, so with nothing missing each soundbank is tried.
bool isSoundbankMissing() {
    for (OVSoundbank* soundbank : ZKEach<OVSoundbank>(getRegistry()->getSoundbanks()))
        if (!soundbank->openFileArchive())
            return true;
    return false;
}

bool containsIdentifier(ZKList* soundbanks, ZKString* identifier) {
    // A soundbank without an identifier matches nothing.
    for (OVSoundbank* soundbank : ZKEach<OVSoundbank>(soundbanks))
        if (soundbank->getIdentifier() && soundbank->getIdentifier()->isEqual(identifier))
            return true;
    return false;
}

/// A file with another form of the name counts only where none is called quite so.
bool isNamesake(ZKFilePath* file, ZKString* name) {
    // The exact name counts at once. Another form that ZKIsSameName accepts counts only if the
    // same folder has no file with the exact name. If both are there, the exact one wins, in
    // whatever order the folder lists them.
    ZKString* fileName = file->getLastPathComponent();
    return fileName->isEqual(name) ||
           (ZKIsSameName(fileName, name) && !file->getDirectory()->getPathToFileWithName(name)->isFile());
}

// The result is the index of the button. Without an application it is -1, which is no button, so a
// question that could not be asked is not taken for a yes.
int32_t ask(ZKString* message, ZKString* firstButton, ZKString* secondButton = nullptr) {
    ZKApplication* application = ZKApplication::getApplication();
    return application ? application->runAlertPanel(nullptr, message, firstButton, secondButton) : -1;
}

/// ZKFilePath; empty when the user chooses none.
ZKRef<ZKList> chooseSoundbankFiles() {
    ZKApplication* application = ZKApplication::getApplication();
    ZKList* types = ZKList::createWithObjects(OVSoundbank::getSoundbankFileType());
    // The copy turns a null result into an empty list, so callers can ask for the count at once.
    return ZKList::createWithList(application ? application->runOpenPanel(nullptr, types, false, true) : nullptr);
}

} // namespace

bool OVSetupController::validateAction(ZKString* actionName) {
    if (actionName->isEqual("performAddSoundbanks"_zk) || actionName->isEqual("performSortSoundbanks"_zk))
        return true;
    if (actionName->isEqual("performDeleteSoundbanks"_zk))
        return _soundBanks && _soundBanks->getSelectedObjects() && _soundBanks->getSelectedObjects()->getCount() > 0;
    if (actionName->isEqual("performReassignSoundbanks"_zk))
        return isSoundbankMissing();
    return Inherited::validateAction(actionName);
}

// Selects what was added last, or the first soundbank if nothing is new. The list of new ones
// belongs to the shared registry and is used up here, so the same soundbanks are not selected
// again next time.
void OVSetupController::selectNewSoundbanks() {
    if (!_soundBanks)
        return;
    ZKList* newSoundbanks = getRegistry()->getNewSoundbanks();
    if (newSoundbanks->getCount() > 0)
        _soundBanks->setSelectedObjects(newSoundbanks);
    else
        _soundBanks->selectObject(getRegistry()->getSoundbanks()->getFirstObject());
    newSoundbanks->removeAllObjects();
}

// -- Adding

void OVSetupController::performAddSoundbanks(ZKAction*) {
    // The user may take any time in the open panel, and the sheet can be closed meanwhile; the
    // reference keeps this controller alive until the files are added.
    const ZKRef<OVSetupController> self = this;
    if (const ZKRef<ZKList> files = chooseSoundbankFiles(); files->getCount() > 0)
        addSoundbankFiles(files);
}

// Each file is registered, queued for its agreement or refused before the display changes. Of
// three files, one known, one with an agreement and one without, the first brings an alert, the
// second waits and the third is registered at once. If the queue is not empty afterwards, this
// sheet gives way to the agreement sheet, which has the panel run the setup sheet again once the
// last soundbank is accepted.
void OVSetupController::addSoundbankFiles(ZKList* filePaths) {
    const ZKRef<OVProcessorController> panel = getProcessorController();
    if (!panel)
        return;
    // Otherwise those left from an earlier addition would be selected together with the ones added
    // now.
    getRegistry()->getNewSoundbanks()->removeAllObjects();
    for (ZKFilePath* path : ZKEach<ZKFilePath>(filePaths))
        addSoundbankFile(path);
    getRegistry()->readStoredSoundbanks(); // also where none of the files was added
    getRegistry()->soundbanksDidChange(this);
    if (!getProcessorController())
        return; // a panel that is closed gets no new sheets: they would keep it
    showSoundbanks(nullptr);
    if (panel->getAgreementController()->getPendingSoundbanks()->getCount() > 0) {
        endSheet();
        panel->showAgreementForSoundbank(nullptr);
    }
    selectNewSoundbanks();
}

void OVSetupController::addSoundbankFile(ZKFilePath* filePath) {
    const ZKRef<OVSoundbank> soundbank = OVSoundbank::createSoundbankWithPath(filePath);
    OVProcessorController* panel = getProcessorController(); // it may have closed while the user was told
    if (!soundbank || !panel)
        return;
    // Read again for each file, so that the test below sees what was registered elsewhere while an
    // alert was open.
    getRegistry()->readStoredSoundbanks();
    ZKList* pendingSoundbanks = panel->getAgreementController()->getPendingSoundbanks();
    // Both lists have to be searched. A soundbank that waits for its agreement is not registered
    // yet, so the same file chosen twice would otherwise wait twice.
    if (getRegistry()->isRegistered(soundbank->getIdentifier()) ||
        containsIdentifier(pendingSoundbanks, soundbank->getIdentifier()))
        ask(ZKString::createWithFormatString(
                ZKLocalizedString("The soundbank '%@' is already registered !", "Preferences"),
                filePath->getPosixPath()),
            ZKLocalizedString("OK", "Preferences"));
    else if (soundbank->getAgreementText())
        pendingSoundbanks->addObject(soundbank);
    else
        getRegistry()->addSoundbank(soundbank);
}

int32_t OVSetupController::displayGroupValidateDrop(ZKDisplayGroup*, ZKPasteboard* pasteboard, int32_t, ZKTableView*) {
    // Files of any kind are accepted here. Those from which no soundbank can be made drop out in
    // addSoundbankFile.
    return pasteboard->getFilePaths() ? ZKDraggingInfo::Copy : ZKDraggingInfo::None;
}

// What has to be asked is asked when the drag is over: the other program waits until then.
bool OVSetupController::displayGroupAcceptDrop(ZKDisplayGroup*, ZKPasteboard* pasteboard, int32_t, ZKTableView*) {
    _droppedFiles = pasteboard->getFilePaths();
    if (!_droppedFiles)
        return false;
    // A delay of 0 without repetition: the action comes once, after this method has returned and
    // accepted the drop.
    ZKTimer::scheduledTimerWithActionName("addDroppedSoundbanks"_zk, this, 0, false);
    return true;
}

void OVSetupController::addDroppedSoundbanks(ZKAction*) {
    // The field is emptied before the files are added. A drop that comes during an alert then
    // keeps its own list, and a timer that finds null does nothing.
    if (const ZKRef<ZKList> files = std::exchange(_droppedFiles, nullptr))
        addSoundbankFiles(files);
}

// -- Taking away

void OVSetupController::performDeleteSoundbanks(ZKAction*) {
    // The registry is not touched here. The group first asks displayGroupShouldRemoveObjects, and
    // displayGroupDidRemoveObjects then takes the removed soundbanks out of the registry.
    if (const ZKRef<ZKDisplayGroup> soundbanks = _soundBanks)
        soundbanks->removeSelectedObjects();
}

bool OVSetupController::displayGroupShouldRemoveObjects(ZKDisplayGroup*, ZKList*) {
    // Buttons count from 0, so Cancel is 0 and Delete is 1. The -1 of an alert that could not run
    // deletes nothing either.
    constexpr int32_t deleteButton = 1;
    return ask(ZKLocalizedString("Do you want really delete the selected soundbanks ?", "Preferences"),
               ZKLocalizedString("Cancel", "Preferences"), ZKLocalizedString("Delete", "Preferences")) == deleteButton;
}

void OVSetupController::displayGroupDidRemoveObjects(ZKDisplayGroup*, ZKList* objects) {
    // The stored list is read before the removal, so that what was registered elsewhere is not
    // lost when the change is announced.
    getRegistry()->readStoredSoundbanks();
    for (ZKObject* soundbank : ZKEach<ZKObject>(objects))
        getRegistry()->getSoundbanks()->removeObjectIfPresent(soundbank);
    getRegistry()->soundbanksDidChange(this);
}

// -- Finding them again

void OVSetupController::performReassignSoundbanks(ZKAction*) {
    const ZKRef<OVSetupController> self = this;
    // Tested again, as the missing files may have come back since the button was enabled; then the
    // user is not asked at all.
    const ZKRef<ZKList> chosenFiles = isSoundbankMissing() ? chooseSoundbankFiles() : nullptr;
    if (!chosenFiles || chosenFiles->getCount() == 0)
        return;
    getRegistry()->readStoredSoundbanks();
    // The first chosen file stands for its folder, and each file in there is tried. One choice can
    // thus find several soundbanks that were moved together.
    ZKFilePath* folder = chosenFiles->getFirstObject<ZKFilePath>()->getDirectory();
    for (ZKFilePath* file : ZKEach<ZKFilePath>(folder->getDirectoryContent())) {
        const ZKRef<OVSoundbank> found = OVSoundbank::createSoundbankWithPath(file);
        if (!found)
            continue;
        // The loop goes on after a match, so two missing entries with the same file name both get
        // the new path.
        for (OVSoundbank* soundbank : ZKEach<OVSoundbank>(getRegistry()->getSoundbanks()))
            if (!soundbank->openFileArchive() && isNamesake(file, getFileName(soundbank))) {
                soundbank->setSourceFilePosixPath(found->getSourceFilePosixPath());
                // Opened at once, so that it no longer counts as missing and a later file in the
                // folder does not replace the path. If opening fails, a later namesake may still
                // take its place.
                soundbank->openFileArchive();
            }
    }
    getRegistry()->soundbanksDidChange(this);
    if (_soundBanks)
        _soundBanks->redisplay();
}

// -- Order

// What another program has added meanwhile comes last.
void OVSetupController::displayGroupDidMoveObjects(ZKDisplayGroup* group, ZKList*, int32_t) {
    // The group's order comes first, then what the registry has beyond it. If the group shows B, A
    // and the stored list is now A, B, C, the result is B, A, C.
    getRegistry()->readStoredSoundbanks();
    // A copy, so that appending does not change the group's own list.
    const ZKRef<ZKList> soundbanks = ZKList::createWithList(group->getAllObjects());
    soundbanks->addObjectsIfAbsentFromList(getRegistry()->getSoundbanks());
    getRegistry()->getSoundbanks()->setList(soundbanks);
    getRegistry()->soundbanksDidChange(this);
}

void OVSetupController::performSortSoundbanks(ZKAction*) {
    getRegistry()->readStoredSoundbanks();
    getRegistry()->getSoundbanks()->sortUsingFunction(compareFileNames);
    // The order is stored at once, because the next change begins by reading the stored list
    // again.
    getRegistry()->writeSoundbankRegistry();
    showSoundbanks(nullptr);
    if (_soundBanks)
        _soundBanks->redisplay();
}
