#pragma once

#include "Common/Model/Melody/Segments/SXSoundOfNotes.h"

class ZKFilePath;
class SXSourceWave;
class ZKSoundFile;

// The sound that a document was saved with, where another one has its name now. Programs that keep folders alike rename
// one of two files, or folders, that two people have written.

/// The first edition counted the samples of some files in a way of its own.
bool SXHasSampleCount(ZKSoundFile* soundFile, int32_t sampleCount);

/// Also where a single note of it is new. A count of 0 stands for any. Otherwise it spares reading what is longer or
/// shorter: a folder on a network may have many takes.
bool SXIsSound(ZKFilePath* file, SXSoundOfNotes sound);

/// Looks beside the present one, and in the folders that documents have there or beside that folder. Null when it isn't
/// there.
ZKFilePath* SXFindFormerSound(ZKFilePath* present, SXSoundOfNotes sound);

/// Its analysis may have got another name than the sound. It is copied to where it is looked for, unless one is there.
void SXBringAnalysisOfFormerSound(ZKFilePath* place, const SXSoundIdentity& sound);

/// Before an analysis is written to this place. One of another take may lie there, with what somebody has corrected: it
/// gets a copy beside it, which the above finds, unless the folder has the same already. False where that fails.
bool SXKeepAnalysisOfOtherSound(ZKFilePath* place, SXSourceWave* sourceWave);

/// Whether an analysis can go, as its sound was written anew. What somebody may have corrected stays where that is the
/// same once more, and gets such a copy otherwise.
bool SXMayLoseAnalysis(ZKFilePath* analysis, ZKFilePath* soundFilePath);
