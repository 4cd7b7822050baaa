#pragma once

#include <cstdint>

/// Tells a sound from others, as analyses and documents know it.
struct SXSoundIdentity {
    uint32_t checksum = 0;        ///< of some stretches; 0 where nothing is known
    uint32_t contentChecksum = 0; ///< of all samples, as a single note may be new; 0 where an earlier version kept none

    bool mayBe(const SXSoundIdentity& other) const {
        return checksum == other.checksum &&
               (contentChecksum == 0 || other.contentChecksum == 0 || contentChecksum == other.contentChecksum);
    }
    bool operator==(const SXSoundIdentity& other) const = default;
};
