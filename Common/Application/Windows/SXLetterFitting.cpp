/*
 * Shrinks a control's letters by one size at a time until a text fits its content area, and
 * answers the width still missing.
 */
#include "Common/Application/Windows/SXLetterFitting.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Graphics/ZKFont.h"

float SXFitLetters(ZKControl* control, ZKString* text, float smallest) {
    const float room = control->getAppearance()->getContentRect(control->getControlType(), control->getBounds()).width;
    ZKFont* font = control->getDrawingFont();
    // With a font of 12 and a smallest of 10 it tries 12, 11 and 10. A result below zero is room
    // to spare.
    while (font->getSize() > smallest && font->getStringWidth(text).width > room)
        font = font->fontWithHeight(font->getSize() - 1);
    if (font != control->getDrawingFont())
        control->setFont(font);
    return font->getStringWidth(text).width - room;
}
