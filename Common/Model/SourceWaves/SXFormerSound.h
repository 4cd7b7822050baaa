#pragma once

#include <cstdint>

class ZKFilePath;

// The sound that a document was saved with, where another one has its name now. Programs that keep folders alike rename
// one of two files, or folders, that two people have written.

bool SXIsSoundWithChecksum(ZKFilePath* file, uint32_t checksum);

/// Looks beside the present one, and in the folders that documents have beside that of the present one. Null when it
/// isn't there.
ZKFilePath* SXFindFormerSound(ZKFilePath* present, uint32_t checksum);

/// Its analysis may have got another name than the sound. It is copied to where it is looked for, unless one is there.
void SXBringAnalysisOfFormerSound(ZKFilePath* place, uint32_t checksum);
