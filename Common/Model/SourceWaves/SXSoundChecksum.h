#pragma once

#include <cstdint>
#include <vector>

class ZKFilePath;
class ZKSoundFile;

/// Tells a sound from others of the same length. Of a long one it reads some stretches only, from the first sample to
/// the last. 0 when it can't be read.
uint32_t SXCalcSoundChecksum(ZKSoundFile* soundFile);

/// That of the sound for which an analysis file was written, though it may not fit the present one. 0 where it has
/// none.
uint32_t SXReadSoundChecksum(ZKFilePath* sxdFilePath);

/// Those of the sounds that it was before another program worked it over. 0 among them stands for any: earlier versions
/// kept none.
std::vector<uint32_t> SXReadFormerSoundChecksums(ZKFilePath* sxdFilePath);

/// How long they were at other sample rates, with the same notes.
std::vector<uint32_t> SXReadFormerSampleCounts(ZKFilePath* sxdFilePath);
