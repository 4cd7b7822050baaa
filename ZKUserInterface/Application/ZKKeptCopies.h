#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

// Unsaved documents whose user can't be asked any more, nor told where their copies are. The next start tells him.

/// Keeps copies of what is unsaved while the process goes on to its end. The other sentences tell of what else is kept.
void ZKKeepCopiesForNextStart(ZKApplication* application, ZKList* otherSentences);
/// The sentence goes among the temporary files where the settings can't be stored. One about a copy is only told as
/// long as that is there.
void ZKTellNextStart(ZKString* sentence, ZKFilePath* copy = nullptr);
/// What the next start tells where the process has no time to say anything, as in a power failure. Takes the place of
/// what was said here before.
void ZKTellNextStartIfKilled(ZKList* sentences);
/// Makes a sentence for that one which is only told as long as the copy is there.
ZKString* ZKTieToCopy(ZKString* sentence, ZKFilePath* copy);
/// False where the disk is away on which the copy lies, also if that leaves an empty folder.
bool ZKIsFolderOfCopyThere(ZKFilePath* copy);
void ZKTellOfKeptCopies(ZKApplication* application);
