#pragma once

#include "ZKFoundation/ZKForward.h"

/// Makes the folder for an arrangement's sounds where it is missing. False after telling the user why it can't be; the
/// table has the translations of that. The title may be null.
bool SXMakeAudioFolder(ZKFilePath* folder, ZKString* title, const char* table);
