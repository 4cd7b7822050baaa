/*
 * Makes and frees rings in which a mask wraps the index: with a capacity of 8, sample 13 lies at
 * 13 & 7 = 5.
 */
#include "ZKAudio/Processing/ZKAudioSampleRing.h"

#include "ZKFoundation/Runtime/ZKException.h"

ZKAudioSampleRing::ZKAudioSampleRing(int32_t capacity) : capacity(capacity), mask(capacity - 1) {
    // Zero needs its own test, as it passes the one for powers of two.
    ZKAssert(capacity > 0 && (capacity & mask) == 0);
    storage.resize(static_cast<size_t>(capacity));
}

ZKAudioSampleRing* ZKAudioCreateSampleRing(int32_t capacity) { return new ZKAudioSampleRing(capacity); }

void ZKAudioFreeSampleRing(ZKAudioSampleRing* ring) { delete ring; }
