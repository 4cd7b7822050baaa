#pragma once

#include "ZKAudio/Processing/ZKAudioSampleRing.h"

#include <algorithm>

/// Lets the ring hold the frames from the start on, and reads only those that it lacks, by
/// `bool read(float* samples, int64_t start, int32_t count)`. The ring is empty when that fails.
template <class Read>
bool ZKSoundFileFillRing(ZKAudioSampleRing& ring, int64_t start, int64_t count, Read&& read) {
    if (start < 0) {
        count += start;
        start = 0;
    }
    if (count <= 0)
        return true;

    // What is read, and where the ring begins afterwards.
    const int64_t end = start + count;
    int64_t firstRead = start;
    int64_t readCount = ring.capacity;
    int64_t newStart = start;
    if (ring.start >= 0 && ring.start + ring.capacity < end) {
        readCount = std::min<int64_t>(end - ring.start - ring.capacity, ring.capacity);
        firstRead = end - readCount;
        newStart = end - ring.capacity;
    } else if (ring.start >= 0) {
        if (ring.start <= start)
            return true;
        readCount = std::min<int64_t>(ring.start - start, ring.capacity);
    }

    // The storage may end within the frames.
    const auto index = static_cast<int32_t>(firstRead & ring.mask);
    const auto countBeforeEnd = static_cast<int32_t>(std::min<int64_t>(readCount, ring.capacity - index));
    const auto countAfterEnd = static_cast<int32_t>(readCount) - countBeforeEnd;
    const bool isFilled = read(&ring.storage[static_cast<size_t>(index)], firstRead, countBeforeEnd) &&
                          (countAfterEnd == 0 || read(ring.storage.data(), firstRead + countBeforeEnd, countAfterEnd));
    ring.start = isFilled ? newStart : -1;
    return isFilled;
}
