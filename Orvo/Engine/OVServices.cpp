/*
 * Answers without a dialog by logging the message and choosing the last button, 2 for three titles
 * and 0 for none, and leaves soundbank matters to the shared registry.
 */
#include "Orvo/Engine/OVServices.h"

#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

int32_t OVServices::ask(ZKString*, ZKString* message, ZKList* buttonTitles) {
    ZKLog("%@", message);
    return std::max(buttonTitles->getCount() - 1, 0);
}

int32_t OVServices::askToOpenNewerSXDFile(ZKFilePath* path) {
    OVSoundbankRegistry::getSharedRegistry()->reportNewerSoundbank(path);
    return 0;
}

void OVServices::lookForFileArchives() { OVSoundbankRegistry::getSharedRegistry()->lookForSoundbanks(); }
