/*
 * Tells analyses of a sound apart by a checksum over every eighth period value, and keeps a list
 * of source waves in the user info of a coder. The first wave remembered creates that list.
 */
#include "Common/Model/SourceWaves/SXOtherAnalysis.h"

#include "Common/Model/SourceWaves/SXChecksum.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Text/ZKString.h"

#include <bit>

/// Whenever a song is opened: some of the frames are enough, as no note fits between them.
uint32_t SXCalcPitchChecksum(const SXSourceWave* sourceWave) {
    constexpr size_t step = 8; // 18 ms
    // Without a period table the loop does not run, and the result is the value of an empty
    // checksum.
    const SXFrameTable periods = sourceWave->getPeriodTable();
    SXChecksum checksum;
    for (size_t frame = 0; periods && frame < periods->size(); frame += step)
        checksum.add(std::bit_cast<uint32_t>((*periods)[frame]));
    return checksum.getValue();
}

namespace {

/// Null until there is one.
ZKList* getOtherAnalyses(ZKCoder* coder) { return coder->getUserInfo()->getObjectForKey<ZKList>("OtherAnalyses"_zk); }

} // namespace

void SXRememberOtherAnalysis(ZKCoder* coder, SXSourceWave* sourceWave) {
    if (!getOtherAnalyses(coder))
        coder->getUserInfo()->setObjectForKey(ZKNew<ZKList>(), "OtherAnalyses"_zk);
    getOtherAnalyses(coder)->addObject(sourceWave);
}

// Compares by identity, so an equal copy does not count.
bool SXHasOtherAnalysis(ZKCoder* coder, SXSourceWave* sourceWave) {
    const ZKList* others = getOtherAnalyses(coder);
    return others && others->containsObjectIdenticalTo(sourceWave);
}
