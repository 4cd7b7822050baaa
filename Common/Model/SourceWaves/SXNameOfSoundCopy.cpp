/*
 * Makes the name for a copy of a sound file, and puts "Soundfile" in front where nothing or only
 * an ending is left.
 */
#include "Common/Model/SourceWaves/SXNameOfSoundCopy.h"

#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Text/ZKString.h"

// What begins with a dot would be hidden.
ZKString* SXGetNameOfSoundCopy(ZKString* soundFileName) {
    ZKString* name = ZKFilePath::createFileNameFromString(soundFileName);
    const bool isOnlyEnd = name->getLength() == 0 || (name->hasPrefix("."_zk) && !soundFileName->hasPrefix("."_zk));
    return isOnlyEnd ? ZKString::createWithFormat("Soundfile%@", name) : name;
}
