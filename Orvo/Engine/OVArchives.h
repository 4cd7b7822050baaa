#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class OVKeyMapping;
class SXArrangement;

/// The object that the instrument has stored, such as a program or a key mapping. Null when the data hold none or are
/// damaged, with a line in the log. Nobody is asked: what is no longer there is silent, and all else plays.
ZKRef<ZKObject> OVNewObjectWithData(ZKData* data);

// Copies play from the same analysed sounds, and sound the same.

ZKRef<SXArrangement> OVNewCopyOfPhrase(SXArrangement* phrase);
/// With all settings, and with the notes whose sounds are missing.
ZKRef<OVKeyMapping> OVNewCopyOfKeyMapping(OVKeyMapping* mapping);
