/*
 * Asks the current appearance at each call and keeps no colour of its own.
 */
#include "Common/UserInterface/Appearances/SXSkinColor.h"

#include "ZKUserInterface/Appearances/ZKAppearance.h"

ZKColor* SXGetSkinColor(ZKString* name, ZKColor* otherwise) {
    ZKColor* color = ZKAppearance::getCurrentAppearance()->getColorForKey(name);
    return color ? color : otherwise;
}
