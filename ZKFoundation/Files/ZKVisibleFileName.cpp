/*
 * Counts the full stops at the front and cuts them off: "..a.txt" becomes "a.txt", and "..."
 * becomes empty.
 */
#include "ZKFoundation/Files/ZKVisibleFileName.h"

#include "ZKFoundation/Text/ZKString.h"

ZKString* ZKGetVisibleFileName(ZKString* name) {
    int32_t dotCount = 0;
    while (dotCount < name->getLength() && name->getCharacterAtIndex(dotCount) == '.')
        ++dotCount;
    return name->getSubstringFromIndex(dotCount);
}
