#pragma once

#include "ZKFoundation/ZKForward.h"

struct ZKSoundFileChunkHeader;

/// Puts what a chunk of an AIFF file tells beside the sound into the dictionary that sound files keep under "chunks".
/// Answers false for a chunk that it does not know, and raises ZKSoundFileCannotReadFileException for a damaged one of
/// the file at that path. Positions count frames from the beginning of the sound.
bool ZKSoundFileReadAIFFChunk(const ZKSoundFileChunkHeader& header, ZKData* content, ZKFilePath* path,
                              ZKDictionary* chunks);
