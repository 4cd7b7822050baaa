#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

/// A note in a line of music, which is written with a word for each step:
///
///     A1 - . E2+A2    a note that lasts two steps, a rest, two notes at once
struct WrittenNote {
    int32_t step;
    int32_t length; ///< in steps
    int32_t key;

    /// In the order of their steps. Raises std::invalid_argument for a word that is none of these.
    static std::vector<WrittenNote> parse(std::string_view line);
    static int32_t countSteps(std::string_view line);
    /// "A1" is 33.
    static int32_t parseKey(std::string_view name);
};
