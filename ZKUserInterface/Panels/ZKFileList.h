#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <string>
#include <vector>

/// What a folder holds, as a person looks for it: folders first, then files, each by name. Hidden ones are left out.
class ZKFileList {
public:
    struct Entry {
        ZKRef<ZKFilePath> path;
        ZKRef<ZKString> name;
        bool isFolder = false;
    };

    /// Without extensions every file is shown.
    void read(ZKFilePath* folder, const std::vector<std::string>& extensions, bool showsFiles);
    ZKFilePath* getFolder() const { return _folder; }
    int32_t getCount() const { return static_cast<int32_t>(_entries.size()); }
    const Entry& operator[](int32_t index) const { return _entries[static_cast<size_t>(index)]; }

private:
    ZKRef<ZKFilePath> _folder;
    std::vector<Entry> _entries;
};
