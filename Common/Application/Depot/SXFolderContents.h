#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// What the Tune Depot shows of folders. A folder is read once, however many files it holds, until it is forgotten.
class SXFolderContents {
public:
    /// Sorted by name, without what is hidden. Null for what is no folder.
    static ZKList* getContentsOfDirectory(ZKFilePath* folder);
    /// Folders, sounds, arrangements and sound libraries. Of a stereo pair there is one file.
    static ZKList* filterBrowserItems(ZKList* paths);
    static bool isShownInBrowser(ZKFilePath* path);
    /// Directly, not in folders below it.
    static bool folderContainsSoundFiles(ZKFilePath* folder);
    static void forgetDirectory(ZKFilePath* folder);
    /// All that it holds now, sorted by name. Null for what is no folder.
    static ZKRef<ZKList> readFolder(ZKFilePath* folder);

    /// Whether the browser opens a column for it: a folder or a sound library.
    static bool isBranch(ZKFilePath* path);
    static bool isArrangementFile(ZKFilePath* path);
    /// Of a stereo pair only the file that stands for both.
    static bool isListedSoundFile(ZKFilePath* path);
};
