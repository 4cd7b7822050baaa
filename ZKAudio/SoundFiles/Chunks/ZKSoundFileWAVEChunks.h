#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>

struct ZKSoundFileChunkHeader;

// What a WAVE file tells beside its sound, as the dictionary that sound files keep under "chunks". Positions count
// frames from the beginning of the sound.

/// Reads the content of a chunk that the file stands before, and leaves the file behind it. Answers false, and reads
/// nothing, for a chunk that it does not know.
bool ZKSoundFileReadWAVEChunk(const ZKSoundFileChunkHeader& header, ZKFile* file, ZKDictionary* chunks);

/// Appends all that the dictionary holds, and answers its length in the file.
int64_t ZKSoundFileWriteWAVEChunks(ZKDictionary* chunks, int32_t sampleCount, ZKFile* file);
