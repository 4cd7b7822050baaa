#pragma once

#include "Platform/FileVersion.h"
#include "ZKFoundation/Files/ZKFilePath.h"

#include <optional>
#include <vector>

class SXSourceWave;

/// The copies of sounds that lie beside a song, and to which its file refers, while it plays the sounds from elsewhere:
/// another open song plays them, too.
class SXSoundCopies {
public:
    /// The one in that folder, or null.
    ZKFilePath* find(SXSourceWave* sound, ZKFilePath* folder) const;
    /// Whether the analysis lies beside it as it is now.
    bool hasPresentAnalysis(SXSourceWave* sound, ZKFilePath* folder) const;
    /// In any folder.
    bool contains(SXSourceWave* sound) const;
    /// Answers the copy that is there, or a new one, with the present analysis. Null when that can't be written.
    ZKFilePath* lay(SXSourceWave* sound, ZKFilePath* folder);
    void forget(SXSourceWave* sound);
    void forgetAll() { _copies.clear(); }

private:
    struct Copy {
        ZKRef<SXSourceWave> sound;
        ZKRef<ZKFilePath> path;
        int32_t saveCount = 0; ///< of the analysis
        std::optional<platform::FileVersion> analysisVersion;

        bool isAsLeft() const;
        bool hasPresentAnalysis() const;
        bool writeAnalysis();
    };
    const Copy* findCopy(SXSourceWave* sound, ZKFilePath* folder) const;

    std::vector<Copy> _copies;
};
