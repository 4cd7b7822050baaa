#pragma once

#include "ZKUserInterface/Bindings/ZKDisplayGroupDelegate.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

class SXArrangementDocument;
class ZKLabel;
class ZKSoundFile;
template <class Object>
class ZKNotificationTable;

/// Shows the sound files in the current arrangement's audio folder, and those that it uses from elsewhere. The user can
/// bring the latter into the folder, and delete from it what the arrangement does not use.
class SXAudioFolderPanel : public ZKWindowController, public ZKDisplayGroupDelegate {
    ZK_OBJECT(SXAudioFolderPanel, ZKWindowController)
public:
    static SXAudioFolderPanel* getSharedPanel();

    void updateLists();
    /// The selected files from elsewhere. What is moved goes into the trash at its old place, once the arrangement is
    /// saved with the new one.
    void copyExternalFiles(bool moves);
    /// Puts those of the folder that are selected into the trash, once the arrangement is saved without them.
    void deleteUnusedFiles();

    void openWindow() override;
    void windowDidBecomeKey() override;
    void breakResponderChain() override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    void handleNotification(ZKNotification* notification) override;
    ZKObject* displayGroupValueForKeyPathOfObject(ZKDisplayGroup* group, ZKObject* object, ZKString* keyPath) override;

private:
    static const ZKNotificationTable<SXAudioFolderPanel>& getNotifications();
    void filesDidChange();
    bool isUsed(ZKFilePath* path) const;
    /// Those that are selected, and not used.
    ZKRef<ZKList> getDeletableFiles();
    static void showFiles(ZKDisplayGroup* group, ZKList* paths);
    void groupSelectionDidChange(ZKDisplayGroup* group, ZKDisplayGroup* otherGroup);
    ZKRef<ZKSoundFile> openSoundFile(ZKFilePath* path) const;

    void copyExternalFiles(ZKList* files, SXArrangementDocument* document, bool moves);
    struct CopiedFiles;
    CopiedFiles copyFiles(ZKList* paths, SXArrangementDocument* document, ZKFilePath* folder);
    /// False when some of them stay where they were, too.
    static bool deleteMovedSounds(const CopiedFiles& copied);

    ZKRef<ZKList> _usedFiles;
    ZKRef<ZKDisplayGroup> _audioFolderDisplayGroup;
    ZKRef<ZKDisplayGroup> _externalFilesDisplayGroup;
    ZKRef<ZKDisplayGroup> _selectedFileDisplayGroup;
    ZKRef<ZKLabel> _arrangementFolderLabel;
};
