/*
 * Gives separators their strip and tells them whether the view's tool separates notes. The strip
 * reaches from the higher to the lower of two pitches, with a margin beyond each.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorSeparatorRep.h"

#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXEditorSeparatorRep);

void SXEditorSeparatorRep::placeStrip(float x, float pitch, float otherPitch) {
    constexpr float centsBeyond = 200;
    const float pixelsPerCent = getEditorView()->getPixelsPerCent();
    const float y = getYAtPitch(pitch);
    const float otherY = getYAtPitch(otherPitch);
    // At 0.1 pixels per cent, pitches 40 pixels apart give 40 + 40 = 80, beginning 20 pixels above
    // the upper one.
    const float height = std::abs(otherY - y) + ZKWholePixels(2 * centsBeyond * pixelsPerCent);
    setPlace({x, std::min(y, otherY) - ZKWholePixels(centsBeyond * pixelsPerCent), stripWidth, std::max(height, 1.0F)});
}

bool SXEditorSeparatorRep::isSeparationToolActive() const {
    return SXNoteTools::has(getEditorView()->getTool(), SXNoteTools::SeparatesNotes);
}
