#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <functional>
#include <string>
#include <vector>

/// Makes a soundbank of a folder with sound files: analyses those that are not analysed yet, and packs them all into
/// one file.
class OVSoundbankWriter {
public:
    /// Told of each sound before it is analysed; the numbers begin with 1.
    using Progress = std::function<void(int32_t number, int32_t count, ZKString* name)>;

    OVSoundbankWriter(ZKString* identifier, ZKString* title, ZKString* agreement);
    ~OVSoundbankWriter();

    void setProgress(Progress progress) { _progress = std::move(progress); }
    /// Replaces the file whole. False when it cannot be written, or an analysis beside its sound; a sound without notes
    /// is left out.
    bool write(ZKFilePath* folder, ZKFilePath* soundbank);

private:
    struct Sound {
        ZKRef<ZKFilePath> path;
        ZKRef<ZKString> place; ///< in the soundbank
    };

    void collect(ZKFilePath* folder, ZKString* place);
    bool analyse(const Sound& sound) const;
    ZKData* makeInfo() const;

    ZKRef<ZKString> _identifier;
    ZKRef<ZKString> _title;
    ZKRef<ZKString> _agreement;
    Progress _progress;
    std::vector<Sound> _sounds;
};
