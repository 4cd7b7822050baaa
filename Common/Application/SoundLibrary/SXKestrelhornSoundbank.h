#pragma once

#include "Common/Application/SoundLibrary/SXSoundbank.h"

/// A library that was made for the Kestrelhorn instrument.
class SXKestrelhornSoundbank : public SXSoundbank {
    ZK_OBJECT(SXKestrelhornSoundbank, SXSoundbank)
public:
    static ZKFileType* getSoundbankFileType();
    ZKString* getVendorTitle() override;
};
