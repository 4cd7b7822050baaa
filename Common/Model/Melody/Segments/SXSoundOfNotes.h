#pragma once

#include <cstdint>

/// The sound for which notes were made, where another one has taken its place since.
struct SXSoundOfNotes {
    uint32_t checksum = 0; ///< 0 where it is the present one
    int32_t sampleCount = 0;
    bool isNews = false; ///< as another document has wanted the notes of the present one
};
