#pragma once

#include <cstddef>
#include <cstring>

// Four numbers that are worked on at once. Compilers make vector instructions of them on each processor that has some.

using SXLanes = float __attribute__((vector_size(16)));
inline constexpr size_t SXLaneCount = 4;

/// From any place; a single number counts as one lane.
template <class Lanes>
Lanes loadLanes(const float* place) {
    Lanes lanes;
    std::memcpy(&lanes, place, sizeof lanes);
    return lanes;
}

template <class Lanes>
void storeLanes(float* place, Lanes lanes) {
    std::memcpy(place, &lanes, sizeof lanes);
}

inline SXLanes reverseLanes(SXLanes lanes) { return __builtin_shufflevector(lanes, lanes, 3, 2, 1, 0); }

inline float addLanes(SXLanes lanes) { return lanes[0] + lanes[1] + (lanes[2] + lanes[3]); }

/// Every second number, and the others.
struct SXLanePair {
    SXLanes even;
    SXLanes odd;
};

inline SXLanePair loadPairs(const float* place) {
    const auto first = loadLanes<SXLanes>(place);
    const auto second = loadLanes<SXLanes>(place + SXLaneCount);
    return {__builtin_shufflevector(first, second, 0, 2, 4, 6), __builtin_shufflevector(first, second, 1, 3, 5, 7)};
}

inline void storePairs(float* place, SXLanePair pair) {
    storeLanes(place, __builtin_shufflevector(pair.even, pair.odd, 0, 4, 1, 5));
    storeLanes(place + SXLaneCount, __builtin_shufflevector(pair.even, pair.odd, 2, 6, 3, 7));
}
