#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class ZKFileArchive;

/// The sound libraries that the Tune Depot opens like folders. One that can't be opened is not read again and again
/// while the user looks at its folder.
class SXDepotLibraries {
public:
    /// What is in it. Null for any other file, for one that can't be opened, and for a copy that is not in use.
    ZKFileArchive* getArchiveForSoundbankFile(ZKFilePath* path);
    /// Where the browser finds what to list for the item: in a folder itself, or in a library. Null for any other file.
    ZKFilePath* getListedFolder(ZKFilePath* item);
    /// To be called when the library's sounds can be opened since.
    void forget(ZKFilePath* path);

private:
    ZKRef<ZKList> _failedSoundbankFiles = ZKNew<ZKList>();
    ZKRef<ZKDictionary> _soundbankArchives = ZKNew<ZKDictionary>(); ///< by the library's path
};
