#pragma once

#include "Common/Model/SourceWaves/SXSourceWave.h"

// Frame tables as archives and undo steps keep them: data of floats.

/// Null for no table.
ZKData* SXCreateDataOfTable(const SXFrameTable& table);
/// The floats of the data; null for no data.
std::shared_ptr<std::vector<float>> SXCreateTableOfData(ZKData* data);

/// The tables of an archive, whose bytes are there only when all of it is decoded. Some early versions told in tables
/// of their own which frames have a pitch.
struct SXSourceWave::StoredTables {
    ZKRef<ZKData> periods;
    ZKRef<ZKData> periodChecks;
    ZKRef<ZKData> pitchWeights;
    ZKRef<ZKData> energies;
    ZKRef<ZKData> voicing;
    ZKRef<ZKData> voicedFlags; ///< a byte a frame
};
