#pragma once

#include "Common/Model/Melody/Segments/SXSoundIdentity.h"

#include <cstdint>
#include <vector>

class ZKFilePath;
class ZKSoundFile;

/// Tells a sound from others of the same length. Of a long one it reads some stretches only, from the first sample to
/// the last. 0 when it can't be read.
uint32_t SXCalcSoundChecksum(ZKSoundFile* soundFile);

/// In nanoseconds, of the later one where a stereo sound is two files. 0 for one in an archive.
int64_t SXGetTimeOfWriting(ZKSoundFile* soundFile);

/// All samples of a sound: where only a single note was sung anew the checksum above tells nothing.
struct SXSoundContent {
    uint32_t checksum = 0; ///< 0 when it isn't known
    int64_t written = 0;   ///< when the files were that have it, in nanoseconds

    static SXSoundContent read(ZKSoundFile* soundFile);
    /// The sound is only read if it was written at another time. True for any when nothing is known.
    bool isThatOf(ZKSoundFile* soundFile);

    // As an analysis file keeps it.
    std::vector<uint32_t> getNumbersForAnalysis() const;
    static SXSoundContent readFromAnalysis(ZKFilePath* sxdFilePath, ZKSoundFile* soundFile);
};

/// That of the sound for which an analysis file was written, though it may not fit the present one. 0 where it has
/// none.
uint32_t SXReadSoundChecksum(ZKFilePath* sxdFilePath);

/// The same, with what it tells of all samples.
SXSoundIdentity SXReadSoundIdentity(ZKFilePath* sxdFilePath);

/// Whether another sound lies there now.
bool SXIsAnalysisOfOtherSound(ZKFilePath* sxdFilePath, ZKFilePath* soundFilePath);

/// Those of the sounds that it was before another program worked it over. 0 among them stands for any: earlier versions
/// kept none.
std::vector<uint32_t> SXReadFormerSoundChecksums(ZKFilePath* sxdFilePath);

/// Those of them that had the same notes.
std::vector<SXSoundIdentity> SXReadFormerSoundsOfNotes(ZKFilePath* sxdFilePath);

/// How long they were at other sample rates, with the same notes.
std::vector<uint32_t> SXReadFormerSampleCounts(ZKFilePath* sxdFilePath);
