#include "Common/UserInterface/Representations/Editor/SXEditorNoteFormantRep.h"

#include "Common/Model/Melody/SXMelodyNote.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Appearances/SXFrame.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <cmath>

ZK_DESCRIBE(SXEditorNoteFormantRep);

namespace {

constexpr float barHeight = 8;

} // namespace

float SXEditorNoteFormantRep::getFormantPitch(SXMelodyNote* note) {
    constexpr float centsPerOctave = 1200;
    const float formant = note->getFormant();
    return note->getDisplayPitch() + (formant > 0 ? centsPerOctave * std::log2(formant) : 0);
}

void SXEditorNoteFormantRep::placeItem() {
    SXMelodyNote* note = getNote();
    if (!note)
        return;
    constexpr float margin = 2;
    const float x = getXAtSourceTime(note->getStartInSourceWave()) + margin;
    const float width = getXAtSourceTime(note->getEndInSourceWave()) - margin - x;
    const float pitch = note->supportsFormantChanges() ? getFormantPitch(note) : note->getDisplayPitch();
    const float y = getYAtPitch(pitch) - barHeight / 2;
    _bounds = _extendedBounds = {x, y, width, barHeight};
    _hitRect = {x, y - barHeight / 2, width, 2 * barHeight};
}

void SXEditorNoteFormantRep::paintItem(ZKGraphicsContext* context) {
    if (getAnyNote()->isNonTonal())
        return;
    if (isSelected() && getNote()->supportsFormantChanges())
        drawSelectionMark(context);
    drawFrameInRect(_bounds.x, _bounds.y, _bounds.width - 1, _bounds.height - 1, SXRaisedFrame);
}

void SXEditorNoteFormantRep::drawSelectionMark(ZKGraphicsContext* context) {
    const bool isGray = SXAppearance::getSharedAppearance()->isGray();
    ZKColor* highlight = SXAppearance::getSharedAppearance()->getHighlightColor();
    const auto drawLine = [&](float lineWidth, ZKColor* color) {
        constexpr float margin = 2;
        const float y = _bounds.y + barHeight / 2;
        context->setColor(color);
        context->setLineWidth(lineWidth);
        context->drawLine(_bounds.x + margin, y, _bounds.x + _bounds.width - 1 - margin, y);
    };
    drawLine(3, isGray ? highlight : ZKColor::colorWithRGB(1, 0.4F, 0.4F));
    drawLine(1, highlight);
}
