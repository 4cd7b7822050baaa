#pragma once

#include "ZKFoundation/ZKForward.h"

#include <string>

/// Names a sound to whoever keeps something of it. The posix path of one that lies in an archive begins there, so that
/// two libraries may have the same.
std::string SXGetSoundKey(ZKFilePath* soundFilePath);
