#pragma once

#include "Common/Model/SourceWaves/SXSoundChecksum.h"
#include "Platform/FileVersion.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"

#include <array>
#include <optional>
#include <vector>

class SXSourceWave;

/// The copies of sounds that lie beside a song, and to which its file refers, while it plays the sounds from elsewhere:
/// another open song plays them, too.
class SXSoundCopies {
public:
    bool isEmpty() const { return _copies.empty(); }
    /// The one in that folder. Null when there is none, or when somebody has deleted it or put another one in its
    /// place.
    ZKFilePath* find(SXSourceWave* sound, ZKFilePath* folder) const;
    /// Whether the analysis lies beside it as it is now.
    bool hasPresentAnalysis(SXSourceWave* sound, ZKFilePath* folder) const;
    /// In any folder, or once it is asked for.
    bool contains(SXSourceWave* sound) const;
    /// Somebody has deleted the sound, and until a copy is laid it is played from beside another song.
    void askFor(SXSourceWave* sound) { _missingCopies.emplace_back(sound); }
    /// Those in that folder whose analyses have been saved elsewhere since.
    std::vector<SXSourceWave*> findCorrectedSounds(ZKFilePath* folder) const;
    /// Answers the copy that is there, or a new one, with the present analysis. Null when that can't be written.
    ZKFilePath* lay(SXSourceWave* sound, ZKFilePath* folder);
    void forget(SXSourceWave* sound);
    void forgetAll();

private:
    using FileVersion = std::optional<platform::FileVersion>; ///< nothing for no file

    struct Copy {
        ZKRef<SXSourceWave> sound;
        /// Closed, as its disk may be taken out. While it is held, no new take gets its name.
        ZKRef<ZKSoundFile> file;
        SXSoundIdentity identity;            ///< of the sound
        int32_t saveCount = 0;               ///< of the analysis
        std::array<FileVersion, 2> versions; ///< of both files, where the sound is two
        FileVersion analysisVersion;

        bool liesIn(ZKFilePath* folder) const;
        bool hasAnalysisAsLeft() const;
        bool canBeOpened() const;
        bool isThere() const;
        bool isAsLeft() const;
        bool hasPresentAnalysis() const;
        bool writeAnalysis();
    };
    static std::optional<Copy> makeCopy(SXSourceWave* sound, ZKFilePath* folder);
    const Copy* findCopy(SXSourceWave* sound, ZKFilePath* folder) const;

    std::vector<Copy> _copies;
    std::vector<ZKRef<SXSourceWave>> _missingCopies;
};
