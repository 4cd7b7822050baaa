#pragma once

#include "ZKFoundation/ZKForward.h"

class ZKSoundFile;

// A sound that can't be read, as when its disk has gone, is silence where it is played. Whoever makes something lasting
// of it must know.

/// Of a compressed sound that is damaged, a part is silence wherever it is played. Others have all that their file
/// tells.
bool SXIsOnlyDamaged(ZKSoundFile* soundFile);

/// Names the file to the user.
[[noreturn]] void SXRaiseUnreadableSound(ZKFilePath* soundFilePath);
bool SXIsUnreadableSound(ZKException* exception);
