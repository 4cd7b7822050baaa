#pragma once

#include "ZKFoundation/ZKForward.h"

struct ZKSoundFileChunkHeader;

/// Puts what a chunk of an AIFF file tells beside the sound into the dictionary that sound files keep under "chunks".
/// Answers false for a chunk that it does not know. Positions count frames from the beginning of the sound.
bool ZKSoundFileReadAIFFChunk(const ZKSoundFileChunkHeader& header, ZKData* content, ZKDictionary* chunks);
