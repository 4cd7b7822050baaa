#pragma once

#include <cstdint>
#include <vector>

/// The stretch of one channel of a sound file that its player needs: sample i of the file lies at `storage[i & mask]`.
struct ZKAudioSampleRing {
    /// The capacity is a power of two.
    explicit ZKAudioSampleRing(int32_t capacity);

    int64_t start = -1; ///< the first sample that the ring holds; -1 for an empty ring
    int32_t capacity;
    int32_t mask;
    std::vector<float> storage;
};

ZKAudioSampleRing* ZKAudioCreateSampleRing(int32_t capacity);
void ZKAudioFreeSampleRing(ZKAudioSampleRing* ring);
