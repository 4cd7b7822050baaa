/*
 * Runs a panel whose questions and answers are its own described fields. The caller sets them by
 * key, loadView binds them to the controls through a settings group that has the panel as its
 * object, and the buttons merely end the modal loop. A second group holds the list of files and
 * asks the panel back for the tempo of each. The file paths must be set before the view is loaded,
 * because the list is filled just once there.
 */
#include "Common/Application/Documents/SXImportPanel.h"

#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

// The strings are the keys by which fields are reached from outside, so a renamed field should
// keep its key unless those who use it change too.
ZK_DESCRIBE(SXImportPanel)
    .toOne<&SXImportPanel::_displayGroup>("_displayGroup", "ZKDisplayGroup")
    .toOne<&SXImportPanel::_cursorPositionButton>("_cursorPositionButton", "ZKControl")
    .toOne<&SXImportPanel::_filePathsScrollView>("_filePathsScrollView", "ZKScrollView")
    .toMany<&SXImportPanel::_filePaths>("_filePaths", "ZKFilePath")
    .toMany<&SXImportPanel::_referencePaths>("_referencePaths", "ZKFilePath")
    .toOne<&SXImportPanel::_selectedReferencePath>("_selectedReferencePath", "ZKFilePath")
    .field<&SXImportPanel::_shouldDetectTempo>("_shouldDetectTempo")
    .field<&SXImportPanel::_shouldAdaptTempo>("_shouldAdaptTempo")
    .field<&SXImportPanel::_insertMode>("_insertMode")
    .field<&SXImportPanel::_hasUndetectedFiles>("_hasUndetectedFiles")
    .field<&SXImportPanel::_hasTimeStamps>("_hasTimeStamps")
    .field<&SXImportPanel::_hasReferenceFiles>("_hasReferenceFiles");

void SXImportPanel::loadView() {
    const ZKRef<ZKDictionary> names = ZKNew<ZKDictionary>();
    loadViewFromUserInterface("ImportPanel"_zk, names);
    // Loading the interface is expected to have set this outlet; the next line uses it unchecked.
    ZKAssert(_displayGroup);
    _displayGroup->setObjects(_filePaths ? _filePaths.get() : ZKNew<ZKList>().get());
    // Found by its name in the interface and not through an outlet, so it may be missing. The
    // controls then have no object to show.
    _settings = names->getObjectForKey<ZKDisplayGroup>("settings"_zk);
    if (_settings)
        _settings->setObject(this);
}

// Both groups know the panel: one asks it for values, the other has it for its object.
void SXImportPanel::breakResponderChain() {
    // The field is emptied before the calls, so a second run finds nothing to undo, while the
    // local reference keeps the group alive through both.
    if (const ZKRef<ZKDisplayGroup> settings = std::exchange(_settings, nullptr)) {
        settings->setObject(nullptr);
        settings->breakResponderChain();
    }
    if (_displayGroup)
        _displayGroup->breakResponderChain();
    Inherited::breakResponderChain();
}

void SXImportPanel::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    // Neither button closes the window or resets a field here, so the answers can still be read by
    // key afterwards.
    if (name && name->isEqualToCString("performOK"))
        ZKApplication::getApplication()->stopModal(0);
    else if (name && name->isEqualToCString("performCancel"))
        ZKApplication::getApplication()->stopModal(1);
    else
        Inherited::performAction(action);
}

ZKObject* SXImportPanel::displayGroupValueForKeyPathOfObject(ZKDisplayGroup* group, ZKObject* object,
                                                             ZKString* keyPath) {
    // Objects that are no file paths, and keys other than "tempo", get null.
    auto* path = ZKCast<ZKFilePath>(object);
    return path && keyPath->isEqualToCString("tempo") ? getTempoText(path) : nullptr;
}

ZKString* SXImportPanel::getTempoText(ZKFilePath* path) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    ZKString* archiveIdentifier = pool->getFileArchiveIdentifierForPath(path);
    bool isDetected = false;
    // The flag starts as false, and the reader is only asked for files that turn out to be
    // detected.
    pool->readSXDInfo(archiveIdentifier, path, &isDetected, nullptr);
    ZKDictionary* information =
        isDetected ? SXMidiFileFromSxdReader::getSharedReader()->getSxdInfo(path, archiveIdentifier) : nullptr;
    // Covers both a file without a detected analysis and one whose information could not be had.
    if (!information)
        return ZKLocalizedString("Undetected", "ImportPanel");
    // The tempo at the very start, cut to a whole number: 119.9 is shown as 119 bpm.
    return ZKString::createWithFormat("%i bpm", ZKTruncate(SXMidiFileFromSxdReader::getTempoAtTime(information, 0)));
}
