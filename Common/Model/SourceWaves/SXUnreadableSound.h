#pragma once

#include "ZKFoundation/ZKForward.h"

class SXSourceWave;
class ZKSoundFile;

// A sound that can't be read, as when its disk has gone, is silence where it is played. Whoever makes something lasting
// of it must know.

/// Of a compressed sound that is damaged, a part is silence wherever it is played. Others have all that their file
/// tells.
bool SXIsOnlyDamaged(ZKSoundFile* soundFile);
/// Its file was made shorter since it was opened, and yet all notes that songs play of it are there.
bool SXIsCutBehindNotes(SXSourceWave* sourceWave);
/// A song has kept them from a time when the sound was longer.
bool SXHasNotesBehindEnd(SXSourceWave* sourceWave);

/// Names the file to the user.
[[noreturn]] void SXRaiseUnreadableSound(ZKFilePath* soundFilePath);
bool SXIsUnreadableSound(ZKException* exception);

/// Of the file beside a sound. One that this user may not read is as good as missing.
bool SXIsAnalysisThere(ZKFilePath* sxdFilePath);
