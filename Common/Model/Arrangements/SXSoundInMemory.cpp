/*
 * Makes second copies of the play segments that have started in the arrangement's tracks, and
 * starts each of them at the song time given. The copies stay in _segments until the object is
 * destroyed.
 */
#include "Common/Model/Arrangements/SXSoundInMemory.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "ZKFoundation/Collections/ZKList.h"

// Twins of the segments that sound, which nobody hears, hold the same files.
SXSoundInMemory::SXSoundInMemory(SXArrangement* arrangement, double songTime) {
    for (SXTrack* track : ZKEach<SXTrack>(arrangement->getTracks()))
        for (const ZKRef<SXPlaySegStruct>& sounding : track->getProcessor()->getSegments()) {
            if (!sounding->isStarted())
                continue;
            const ZKRef<SXPlaySegStruct> twin = ZKNew<SXPlaySegStruct>();
            // Filled before the start, so that the twin starts with the settings of the segment
            // that sounds.
            twin->change([&](SXPlaySegment& segment) { segment = sounding->get(); });
            twin->start(songTime);
            _segments.push_back(twin);
        }
}

SXSoundInMemory::~SXSoundInMemory() = default;
