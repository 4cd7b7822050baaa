#pragma once

#include <optional>

class ZKAudioTimeManager;

/// A stretch of the song. Infinite where nothing limits it.
struct SXPlayRange {
    double start;
    double end;

    /// What the time manager repeats; none while it repeats nothing.
    static std::optional<SXPlayRange> findCycle(const ZKAudioTimeManager& timeManager) noexcept;
    /// Outside of which nothing is to be heard.
    static SXPlayRange findPlayRange(const ZKAudioTimeManager& timeManager) noexcept;
};
