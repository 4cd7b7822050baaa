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
    /// False while its disk doesn't answer. Whoever looks there all the same may wait for good.
    static bool canReach(ZKFilePath* path);
    /// Directly, not in folders below it.
    static bool folderContainsSoundFiles(ZKFilePath* folder);
    static void forgetDirectory(ZKFilePath* folder);
    /// With all folders in it.
    static void forgetVolume(ZKFilePath* volume);
    /// All that it holds now, sorted by name. Null for what is no folder.
    static ZKRef<ZKList> readFolder(ZKFilePath* folder);

    /// The folder in which the browser shows it. What is in a library lies in the library's file.
    static ZKFilePath* getEnclosingItem(ZKFilePath* path);
    /// Or is the folder itself.
    static bool liesIn(ZKFilePath* path, ZKFilePath* folder);
    /// Whether a sound has been analysed, and notes were found.
    static bool hasNotes(ZKFilePath* path);

    /// Whether the browser opens a column for it: a folder or a sound library.
    static bool isBranch(ZKFilePath* path);
    static bool isArrangementFile(ZKFilePath* path);
    /// Of a stereo pair only the file that stands for both.
    static bool isListedSoundFile(ZKFilePath* path);
};
