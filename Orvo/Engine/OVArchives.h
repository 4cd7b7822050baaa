#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class SXArrangement;

/// The object that the instrument has stored, such as a program or a key mapping. Null when the data hold none or are
/// damaged, with a line in the log. Nobody is asked: what is no longer there is silent, and all else plays.
ZKRef<ZKObject> OVNewObjectWithData(ZKData* data);

/// Plays from the same analysed sounds. Null when one of them is not to be found any more.
ZKRef<SXArrangement> OVNewCopyOfPhrase(SXArrangement* phrase);
