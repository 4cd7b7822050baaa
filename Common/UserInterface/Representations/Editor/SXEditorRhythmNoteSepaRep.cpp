/*
 * Puts the separator of a rhythm note at its time anchor rather than its start, and colours it by
 * the selection alone, whatever the tool. The inherited paintItem draws it and calls this
 * getColor.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorRhythmNoteSepaRep.h"

#include "Common/Model/Melody/Notes/SXNote.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"

ZK_DESCRIBE(SXEditorRhythmNoteSepaRep);

void SXEditorRhythmNoteSepaRep::placeItem() {
    const float pitch = getAnyNote()->getDisplayPitch();
    placeStrip(getXAtSourceTime(getAnyNote()->getTimeAnchorInSourceWave()) - middleOfStrip, pitch, pitch);
}

ZKColor* SXEditorRhythmNoteSepaRep::getColor() {
    SXAppearance* appearance = SXAppearance::getSharedAppearance();
    return isSelected() ? appearance->getHighlightColor() : appearance->getPencilColor(0.5F);
}
