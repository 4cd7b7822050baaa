#include "Common/UserInterface/Representations/Editor/SXEditorRhythmNoteSepaRep.h"

#include "Common/Model/Melody/SXNote.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"

ZK_DESCRIBE(SXEditorRhythmNoteSepaRep);

void SXEditorRhythmNoteSepaRep::placeItem() {
    const float pitch = getAnyNote()->getDisplayPitch();
    placeStrip(getXAtSourceTime(getAnyNote()->getTimeAnchorInSourceWave()) - middleOfStrip, pitch, pitch);
}

ZKColor* SXEditorRhythmNoteSepaRep::getColor() {
    return isSelected() ? ZKColor::colorWithRGB(1, 0, 0) : ZKColor::colorWithRGB(0.5F, 0.5F, 0.5F);
}
