#pragma once

#include "Common/Model/Melody/Segments/SXSoundIdentity.h"

/// The sound for which notes were made, where another one has taken its place since. Without a checksum it is the
/// present one.
struct SXSoundOfNotes : SXSoundIdentity {
    int32_t sampleCount = 0;
    bool isNews = false; ///< as another document has wanted the notes of the present one
};
