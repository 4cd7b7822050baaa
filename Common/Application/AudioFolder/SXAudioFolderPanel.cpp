/*
 * Shows the sound files of the current song in two lists, those in its sound folder and those that
 * it uses from elsewhere, and offers to copy, move or delete them. updateLists builds both lists
 * and _usedFiles together; it runs when the window opens or becomes key, and on changes of the
 * song or the pool while the window is visible. isUsed reads _usedFiles for the status column, for
 * the choice of files that may be deleted, and for the way the selected file is opened.
 * Notifications from the two groups keep the selection in one list at a time.
 */
#include "Common/Application/AudioFolder/SXAudioFolderPanel.h"

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Help/SXFolderOrder.h"
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Platform/Files.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Controls/ZKLabel.h"

#include <algorithm>
#include <map>

// What the panel shows.

ZK_DESCRIBE(SXAudioFolderPanel)
    .toOne<&SXAudioFolderPanel::_audioFolderDisplayGroup>("_audioFolderDisplayGroup", "ZKDisplayGroup")
    .toOne<&SXAudioFolderPanel::_externalFilesDisplayGroup>("_externalFilesDisplayGroup", "ZKDisplayGroup")
    .toOne<&SXAudioFolderPanel::_selectedFileDisplayGroup>("_selectedFileDisplayGroup", "ZKDisplayGroup")
    .toOne<&SXAudioFolderPanel::_arrangementFolderLabel>("_arrangementFolderLabel", "ZKLabel");

SXAudioFolderPanel* SXAudioFolderPanel::getSharedPanel() {
    static SXAudioFolderPanel* const panel = ZKNew<SXAudioFolderPanel>().detach();
    return panel;
}

// -- The window

void SXAudioFolderPanel::openWindow() {
    openWindowFromUserInterface("AudioFolderPanel"_zk);
    // Opening the window again would otherwise register the panel twice. The groups have to be
    // loaded before observe, because the table of notifications refers to them.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    getNotifications().observe(this);
    // The file selected at an earlier showing must not remain on display.
    _selectedFileDisplayGroup->setObject(nullptr);
    updateLists();
}

void SXAudioFolderPanel::windowDidBecomeKey() {
    Inherited::windowDidBecomeKey();
    // Files may have come or gone on disk while another window was in front.
    updateLists();
}

// The groups know the panel, and the other way round.
void SXAudioFolderPanel::breakResponderChain() {
    // Observing ends first, so that no notification arrives while the groups are being taken
    // apart. Each field is emptied before its group is told, and the local reference keeps the
    // group alive until it has finished.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    for (ZKRef<ZKDisplayGroup>* place :
         {&_audioFolderDisplayGroup, &_externalFilesDisplayGroup, &_selectedFileDisplayGroup})
        if (const ZKRef<ZKDisplayGroup> group = std::exchange(*place, nullptr))
            group->breakResponderChain();
    Inherited::breakResponderChain();
}

// -- The lists

namespace {

/// Of two mono files that are one stereo sound, the left one stands for both.
bool isSoundFile(ZKFilePath* path) {
    // For the right one of two such files findSoundFilePath gives the left one, which is not equal
    // to the path, so the right one is left out.
    return path->isFile() && ZKSoundFile::isReadableFile(path) && path->isEqual(ZKSoundFile::findSoundFilePath(path));
}

ZKRef<ZKList> findSoundFiles(ZKFilePath* folder) {
    ZKRef<ZKList> soundFiles = ZKNew<ZKList>();
    // A disk that does not answer may hold up the panel for no more than a short wait. A missing
    // folder, such as that of a song not yet saved, gives an empty list.
    const bool canLook = folder && ZKCanLookInto(folder->getDirectory(), platform::shortWait);
    for (ZKFilePath* path : ZKEach<ZKFilePath>(canLook ? SXGetSortedFolderContent(folder) : nullptr))
        if (isSoundFile(path))
            soundFiles->addObject(path);
    return soundFiles;
}

/// Files of a folder. The song may have been opened through a linked one, so that its sounds have other paths.
class Folder {
public:
    // A path without an identity is left out. If two paths lead to the same file, emplace keeps
    // the first.
    explicit Folder(ZKList* paths) {
        for (ZKFilePath* path : ZKEach<ZKFilePath>(paths))
            if (const auto identity = getIdentity(path))
                _paths.emplace(*identity, path);
    }
    // Gives the folder's own path for the file, which may differ from the one asked for, or null
    // if the folder does not have it.
    ZKFilePath* find(ZKFilePath* file) const {
        const auto identity = getIdentity(file);
        const auto found = identity ? _paths.find(*identity) : _paths.end();
        return found == _paths.end() ? nullptr : found->second;
    }

private:
    static std::optional<platform::FileIdentity> getIdentity(ZKFilePath* path) {
        // What lies in an archive is no file of its own on disk and has no identity here. The disk
        // is tried before the file is asked about, since that question could block.
        return SXSourceWavePool::isOutsideFileArchive(path) && ZKCanLookInto(path->getDirectory(), platform::shortWait)
                   ? platform::fileIdentity(path->getPosixPath()->getUTF8String())
                   : std::nullopt;
    }

    // The paths are not retained: the list given to the constructor must keep them alive.
    std::map<platform::FileIdentity, ZKFilePath*> _paths;
};

} // namespace

void SXAudioFolderPanel::updateLists() {
    // Notifications and key changes may come when the groups are not loaded or have been released.
    if (!_audioFolderDisplayGroup || !_externalFilesDisplayGroup)
        return;
    const SXCurrentWork* work = SXCurrentWork::get();
    SXArrangement* arrangement = work->getCurrentArrangement();
    SXArrangementDocument* document = work->getCurrentDocument();
    _usedFiles = arrangement && document ? document->getSoundFilePaths() : ZKNew<ZKList>().get();
    const ZKRef<ZKList> audioFolderFiles = findSoundFiles(
        SXArrangementDocument::getSoundFolder(arrangement && document ? document->getFilePath() : nullptr));
    const Folder folder(audioFolderFiles);
    const ZKRef<ZKList> externalFiles = ZKNew<ZKList>();
    // Walks through a copy, because the loop adds to _usedFiles. If the song names Link/kick.wav
    // and the folder lists the same file as Sounds/kick.wav, the second path is added as used, and
    // the first is not shown as external.
    for (ZKFilePath* path : ZKEach<ZKFilePath>(ZKList::createWithList(_usedFiles))) {
        if (ZKFilePath* shownPath = folder.find(path))
            _usedFiles->addObjectIfAbsent(shownPath);
        else
            externalFiles->addObject(path);
    }
    // Must come after the last call of folder.find: showFiles exchanges objects within
    // audioFolderFiles, which may release paths that folder still points to.
    showFiles(_audioFolderDisplayGroup, audioFolderFiles);
    showFiles(_externalFilesDisplayGroup, externalFiles);
    _audioFolderDisplayGroup->redisplay(); // the same files may be used or not
}

// A path that is there already stays the same object, and selected.
void SXAudioFolderPanel::showFiles(ZKDisplayGroup* group, ZKList* paths) {
    const ZKRef<ZKList> shownPaths = group->getAllObjects();
    for (int32_t index = 0; index < paths->getCount(); ++index) {
        // There is no list to look in before the group has been filled; then each path stays as it
        // is.
        const int32_t place = shownPaths ? shownPaths->getIndexOfObject(paths->getObjectAtIndex(index)) : -1;
        if (place >= 0)
            paths->setObjectAtIndex(shownPaths->getObjectAtIndex(place), index);
    }
    group->setObjects(paths);
}

namespace {

/// It is in no song before the transport stops.
bool isBeingRecorded(ZKFilePath* path) {
    // Asks the mixer tracks at the moment of the call, so the answer does not depend on the last
    // updateLists.
    SXArrangement* arrangement = SXCurrentWork::get()->getCurrentArrangement();
    return arrangement && std::ranges::any_of(ZKEach<ZKAudioMixerTrack>(arrangement->getAudioMixer()->getTracks()),
                                              [path](auto* track) { return track->keepsRecording(path); });
}

} // namespace

// Without the second test a recording that is still running would be shown as not used, and could
// be deleted.
bool SXAudioFolderPanel::isUsed(ZKFilePath* path) const {
    return (_usedFiles && _usedFiles->containsObject(path)) || isBeingRecorded(path);
}

namespace {

/// Who was sent a song may have been sent a link to his own music with it.
bool liesInLinkedFolder(ZKFilePath* path) {
    // Looks at the directory that holds the file, and not at those further up.
    const auto folder = platform::fileInfo(path->getDirectory()->getPosixPath()->getUTF8String());
    return folder && folder->isLink;
}

} // namespace

// Takes just what is selected in the list of the sound folder; external files are not considered.
// validateAction asks here as well, so the command is enabled exactly when this list has something
// in it.
ZKRef<ZKList> SXAudioFolderPanel::getDeletableFiles() {
    ZKRef<ZKList> files = ZKNew<ZKList>();
    for (ZKFilePath* path :
         ZKEach<ZKFilePath>(_audioFolderDisplayGroup ? _audioFolderDisplayGroup->getSelectedObjects() : nullptr))
        if (!isUsed(path) && !liesInLinkedFolder(path))
            files->addObject(path);
    return files;
}

namespace {

/// The pool knows most libraries by name, so that each drawing of the list need not read them.
SXSoundbank* findSoundbank(ZKFilePath* path) {
    // The path must be one inside a file archive, since the result of the cast below is used
    // without a test. displayGroupValueForKeyPathOfObject checks this before it calls.
    ZKString* identifier = SXSourceWavePool::getSharedPool()->getFileArchiveIdentifierForPath(path);
    if (SXSoundbank* soundbank = SXSoundbank::getSoundbankWithIdentifier(identifier))
        return soundbank;
    return SXSoundbank::getSoundbankForFilePath(ZKCast<ZKFileArchiveFilePath>(path)->getFileArchive()->getFilePath());
}

} // namespace

// Answers for two columns: whether a file is used, and, for files in a library, the library's
// title in place of a path on disk. For everything else it returns null.
ZKObject* SXAudioFolderPanel::displayGroupValueForKeyPathOfObject(ZKDisplayGroup* group, ZKObject* object,
                                                                  ZKString* keyPath) {
    auto* path = ZKCast<ZKFilePath>(object);
    if (path && keyPath->isEqualToCString("isUsed"))
        return ZKLocalizedString(isUsed(path) ? "used" : "not used", "AudioFolder");
    if (!ZKCast<ZKFileArchiveFilePath>(object) || !keyPath->isEqualToCString("directory.posixPath"))
        return nullptr;
    SXSoundbank* soundbank = findSoundbank(path);
    if (!soundbank || !soundbank->getTitle())
        return nullptr;
    ZKFilePath* folder = path->getDirectory();
    // A file in the folder /Kicks of a library called Drums is shown as "Drums: /Kicks", and one
    // at the top as "Drums".
    const bool hasFolder = folder && !folder->getPosixPath()->isEqualToCString("/");
    return hasFolder ? ZKString::createWithFormat("%@: %@", soundbank->getTitle(), folder->getPosixPath())
                     : soundbank->getTitle();
}

// -- The selected file, of one list or the other

void SXAudioFolderPanel::groupSelectionDidChange(ZKDisplayGroup* group, ZKDisplayGroup* otherGroup) {
    const auto hasSelection = [](ZKDisplayGroup* shown) {
        ZKList* selected = shown->getSelectedObjects();
        return selected && selected->getCount() > 0;
    };
    // Selecting in one list clears the other, whose own notification then arrives with nothing
    // selected there. The second branch ignores it, or it would replace the file just chosen with
    // none. If both lists are without a selection, the display is emptied.
    if (hasSelection(group))
        otherGroup->setSelectedObjects(nullptr);
    else if (hasSelection(otherGroup))
        return;
    _selectedFileDisplayGroup->setObject(openSoundFile(ZKCast<ZKFilePath>(group->getSelectedObject())));
}

// It stays open while the panel shows what it is.
ZKRef<ZKSoundFile> SXAudioFolderPanel::openSoundFile(ZKFilePath* path) const {
    // For a file of the song, the sound file that its source wave already has is shared. Files
    // that are not used, or not known to the pool, are opened by their path.
    const SXSourceWave* sourceWave =
        path && isUsed(path) ? SXSourceWavePool::getSharedPool()->findSourceWaveOfFile(path) : nullptr;
    return sourceWave ? sourceWave->getSoundFile() : ZKSoundFile::soundFileWithPath(path);
}

const ZKNotificationTable<SXAudioFolderPanel>& SXAudioFolderPanel::getNotifications() {
    using Self = SXAudioFolderPanel;
    // Built once for the class. The two selection entries have the same name and differ in the
    // group from which they come, so each handler knows which list has changed and which is the
    // other one.
    static const ZKNotificationTable<Self> notifications = {
        {"SXSourceWavePoolDidChangeNotification"_zk, &Self::filesDidChange},
        {"SXCurrentArrangmentChangedNotification"_zk, &Self::filesDidChange},
        {"ZKDisplayGroupDidChangeSelectionNotification"_zk, &Self::_audioFolderDisplayGroup,
         [](Self& self) {
             self.groupSelectionDidChange(self._audioFolderDisplayGroup, self._externalFilesDisplayGroup);
         }},
        {"ZKDisplayGroupDidChangeSelectionNotification"_zk, &Self::_externalFilesDisplayGroup,
         [](Self& self) {
             self.groupSelectionDidChange(self._externalFilesDisplayGroup, self._audioFolderDisplayGroup);
         }},
    };
    return notifications;
}

void SXAudioFolderPanel::handleNotification(ZKNotification* notification) {
    // What the table does not know is left to the base class.
    if (!getNotifications().answer(this, notification))
        Inherited::handleNotification(notification);
}

void SXAudioFolderPanel::filesDidChange() {
    // A hidden window need not search the disk, as openWindow updates the lists anyway.
    if (isWindowVisible())
        updateLists();
}

// -- Actions

void SXAudioFolderPanel::performAction(ZKAction* action) {
    const auto is = [name = action->getName()](const char* other) { return name && name->isEqualToCString(other); };
    if (is("SXCopyExternalFilesToAudioFolderAction"))
        copyExternalFiles(false);
    else if (is("SXMoveExternalFilesToAudioFolderAction"))
        copyExternalFiles(true);
    else if (is("SXDeleteUnusedFilesFromAudioFolderAction"))
        deleteUnusedFiles();
    else
        Inherited::performAction(action);
}

bool SXAudioFolderPanel::validateAction(ZKString* actionName) {
    if (actionName->isEqualToCString("SXCopyExternalFilesToAudioFolderAction") ||
        actionName->isEqualToCString("SXMoveExternalFilesToAudioFolderAction")) {
        // Copying and moving need a selection and a song that has been saved, because the sound
        // folder is found from the document's path.
        SXArrangementDocument* document = SXCurrentWork::get()->getCurrentDocument();
        ZKList* selected = _externalFilesDisplayGroup ? _externalFilesDisplayGroup->getSelectedObjects() : nullptr;
        return selected && selected->getCount() > 0 && document && document->getFilePath();
    }
    if (actionName->isEqualToCString("SXDeleteUnusedFilesFromAudioFolderAction"))
        return getDeletableFiles()->getCount() > 0;
    return Inherited::validateAction(actionName);
}
