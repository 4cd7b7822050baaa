#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class ZKProgressPanel;
class ZKString;

/// Analyses the sounds of a folder one after the other, while the user waits. What plays or is recorded ends before.
class SXFolderDetection {
public:
    explicit SXFolderDetection(bool includesSubfolders) : _includesSubfolders(includesSubfolders) {}

    void run(ZKFilePath* folder);
    /// In the order of the folder. Links to folders are not followed.
    ZKRef<ZKList> collectSoundFiles(ZKFilePath* folder) const;

private:
    void detectSounds(ZKFilePath* folder);
    void detect(ZKFilePath* path, ZKProgressPanel* progress);
    void ensureSaved(ZKFilePath* path);
    void tellOfUnsavedAnalyses() const;
    void collect(ZKFilePath* folder, ZKList* files) const;

    const bool _includesSubfolders;
    const ZKRef<ZKList> _unsavedSounds = ZKNew<ZKList>();
    ZKRef<ZKString> _reason; ///< why the first one is
};
