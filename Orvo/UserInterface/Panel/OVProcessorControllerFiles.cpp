// Programs and single keys in files, and programs made of a soundbank's folder.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Orvo/Engine/OVArchives.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVProgram.h"
#include "Orvo/UserInterface/Panel/OVPhraseFolder.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "ZKFoundation/Files/ZKVisibleFileName.h"
#include "ZKFoundation/Files/ZKWritingFailure.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Tables/ZKTableView.h"

namespace {

/// What the user chooses; null for nothing.
ZKRef<ZKFilePath> askForFile(ZKFileType* type) {
    // Without an application object no panel can be run, and the caller gets null, just as when
    // nothing is chosen.
    ZKApplication* application = ZKApplication::getApplication();
    return application ? application->runOpenPanel(nullptr, ZKList::createWithObjects(type), false, false)
                             ->getFirstObject<ZKFilePath>()
                       : nullptr;
}

} // namespace

// The file that was there stays until the new one is complete.
void OVProcessorController::saveFile(ZKData* data, ZKString* name, ZKFileType* type) {
    ZKApplication* application = ZKApplication::getApplication();
    // No data or no application ends this without a message; only a failed write is reported.
    if (!data || !application)
        return;
    ZKString* fileName = ZKGetVisibleFileName(ZKFilePath::createFileNameFromString(name ? name : ""_zk));
    // A missing name, or one of which nothing visible is left, would make a proposal of just a dot
    // and the extension. The type's description takes its place.
    if (fileName->getLength() == 0)
        fileName = type->getDescription();
    ZKFilePath* proposal = ZKFilePath::getHomeDirectory()->getPathToFileWithName(
        ZKString::createWithFormat("%@.%@", fileName, type->getExtension()));
    const ZKRef<ZKFilePath> path = application->runSavePanel(proposal, ZKList::createWithObjects(type));
    if (path && !data->writeToFileAtomically(path, true))
        tellThatFileWasNotSaved(path);
}

// The message names only the last part of the path, while ZKExplainWritingFailure gets the full
// path as well. The result goes through tellUser, which still logs it when there is no application
// to show an alert.
void OVProcessorController::tellThatFileWasNotSaved(ZKFilePath* path) {
    ZKString* message = ZKString::createWithFormatString(ZKLocalizedString("%@ could not be saved.", "Application"),
                                                         path->getLastPathComponent());
    tellUser(ZKExplainWritingFailure(message, path));
}

void OVProcessorController::tellThatFileWasNotRead(ZKFilePath* path) {
    tellUser(ZKString::createWithFormatString(
        ZKLocalizedString("%@ can't be read: it is damaged, or no file of this kind.", "Application"),
        path->getLastPathComponent()));
}

// -- Programs

void OVProcessorController::saveProgram(ZKAction*) {
    // What is written is the parameter state of the whole instrument, not an archive of the
    // program object. loadProgram hands such data back to the instrument.
    if (getProgram())
        saveFile(getInstrument()->getParameterState(), getProgram()->getName(), OVProgram::getProgramFileType());
}

void OVProcessorController::loadProgram(ZKAction*) {
    const ZKRef<ZKFilePath> path = askForFile(OVProgram::getProgramFileType());
    if (!path || !getInstrument())
        return;
    ZKData* data = ZKData::createWithContentsOfFile(path);
    // The selection is touched only after the instrument has accepted the data, so a damaged file
    // leaves the panel as it was.
    if (!data || !getInstrument()->loadProgram(data))
        return tellThatFileWasNotRead(path);
    clearSelectedKey();
    updateAllControls();
}

// The phrases of a folder, from the lowest key of the table upwards. Who tries one folder after the other goes on with
// the voice mode, the tempo and the automation that he has chosen.
void OVProcessorController::chooseDefaultProgram(ZKAction* action) {
    ZKMenuItem* item = action->getMenuItem();
    const ZKRef<ZKFilePath> folder = item ? item->getUserInfo()->getObjectForKey<ZKFilePath>("path"_zk) : nullptr;
    // Tested before anything is removed: a folder that is gone must not empty the program. A
    // folder that is not null also proves that there is an item, which is why its title is read
    // below without another test.
    if (!folder || !folder->isDirectory() || !getProgram())
        return;
    removeAllPhrases();
    getProgram()->setName(item->getTitle()); // that of the folder, or of a soundbank without folders
    // The files go on consecutive keys: five readable ones fill lowestKey to lowestKey + 4. A file
    // without a phrase leaves no gap.
    assignPhrases(OVGetPhraseFiles(folder), lowestKey);
    showDroppedKey(lowestKey);
    updateProgramControls();
}

// -- Keys

void OVProcessorController::saveKey(ZKAction*) {
    if (!_selectedKeyMapping || !_selectedArrangement)
        return;
    ZKString* name = _selectedKeyMapping->getName();
    // The mapping itself is the root object of the archive, and loadKey recognizes it by that
    // type. A key named "Verse.wav" is proposed as "Verse" with the extension of the key file
    // type.
    saveFile(ZKNew<ZKArchiver>()->getDataForRootObject(_selectedKeyMapping),
             name ? name->getStringByDeletingPathExtension() : nullptr, OVKeyMapping::getKeyMappingFileType());
}

void OVProcessorController::loadKey(ZKAction*) {
    const ZKRef<ZKFilePath> path = askForFile(OVKeyMapping::getKeyMappingFileType());
    // The row is read after the panel has closed, so the key is the one selected then. Without a
    // table it is -1.
    const int32_t row = _keyTableView ? _keyTableView->getSelectedRow() : -1;
    if (!path || !isRow(row) || !getProgram())
        return;
    ZKData* data = ZKData::createWithContentsOfFile(path);
    // Data that can't be read becomes a null object. Both casts below then fail, and it ends in
    // the same message as a file of another kind.
    const ZKRef<ZKObject> object = data ? OVNewObjectWithData(data) : nullptr;
    const int32_t key = getKeyOfRow(row);
    // A file may hold a bare phrase or a complete mapping. A phrase takes its key's name from the
    // file, while a mapping brings its own along.
    if (auto* phrase = ZKCast<SXArrangement>(object)) {
        getProgram()->setPhraseForKey(phrase, key);
        if (OVKeyMapping* mapping = getProgram()->getKeyMapping(key))
            mapping->setName(path->getLastPathComponentWithoutExtension());
    } else if (auto* mapping = ZKCast<OVKeyMapping>(object)) {
        getProgram()->setKeyMapping(mapping, key);
    } else {
        return tellThatFileWasNotRead(path);
    }
    showDroppedKey(key);
}
