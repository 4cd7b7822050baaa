#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// Analyses the sounds of a folder one after the other, while the user waits.
class SXFolderDetection {
public:
    explicit SXFolderDetection(bool includesSubfolders) : _includesSubfolders(includesSubfolders) {}

    void run(ZKFilePath* folder);
    /// In the order of the folder. Links to folders are not followed.
    ZKRef<ZKList> collectSoundFiles(ZKFilePath* folder) const;

private:
    void collect(ZKFilePath* folder, ZKList* files) const;

    const bool _includesSubfolders;
};
