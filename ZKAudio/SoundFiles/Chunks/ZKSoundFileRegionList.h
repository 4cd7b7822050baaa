#pragma once

#include "ZKFoundation/ZKForward.h"

#include <bit>
#include <cstdint>

class ZKSoundFileFields;

// The "regn" chunk of WAVE and AIFF files: the host editor's regions, in the byte order of the file. The dictionary is
// the "regionList" of a sound file's chunks.

/// Reads the content of a chunk of that length.
ZKDictionary* ZKSoundFileReadRegionList(ZKSoundFileFields& fields, int64_t length);
/// The content of the chunk. A region without an end reaches to the end of the sound.
ZKData* ZKSoundFileGetRegionListData(ZKDictionary* regionList, int32_t sampleCount, std::endian byteOrder);
