/*
 * Turns a note's formant factor into a pitch and lays a thin bar there, between the note's start
 * and end.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNoteFormantRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

ZK_DESCRIBE(SXEditorNoteFormantRep);

namespace {

constexpr float barHeight = 8;

} // namespace

float SXEditorNoteFormantRep::getFormantPitch(SXMelodyNote* note) {
    constexpr float centsPerOctave = 1200;
    const float formant = note->getFormant();
    // A factor of 2 lies 1200 cents higher, one of 0.5 as much lower. Zero and less have no
    // logarithm and count as no shift.
    return note->getDisplayPitch() + (formant > 0 ? centsPerOctave * std::log2(formant) : 0);
}

void SXEditorNoteFormantRep::placeItem() {
    SXMelodyNote* note = getNote();
    if (!note)
        return;
    constexpr float margin = 2;
    const float x = getXAtSourceTime(note->getStartInSourceWave()) + margin;
    // The margin comes off both ends: from 100 to 150 the bar begins at 102 and is 46 wide.
    const float width = getXAtSourceTime(note->getEndInSourceWave()) - margin - x;
    const float pitch = note->supportsFormantChanges() ? getFormantPitch(note) : note->getDisplayPitch();
    const float y = getYAtPitch(pitch) - barHeight / 2;
    _bounds = _extendedBounds = {x, y, width, barHeight};
    // Reaches 4 pixels beyond the bar above and below, which makes it easier to hit.
    _hitRect = {x, y - barHeight / 2, width, 2 * barHeight};
}

void SXEditorNoteFormantRep::paintItem(ZKGraphicsContext*) {
    if (!getAnyNote()->isNonTonal())
        SXAppearance::getSharedAppearance()->drawFormantBar(_bounds,
                                                            isSelected() && getNote()->supportsFormantChanges());
}
