/*
 * Draws the notes of a melody as level bars, placed by pitch, for the scroller beside a note
 * editor. getExtent takes the range of pitch and the visible span of x from the editor; drawMelody
 * places the notes by the first and picks their colour by the second. It divides by the length, so
 * it needs an extent whose length is not zero.
 */
#include "Common/Application/Overviews/SXVertiScrollerOverview.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <cmath>

ZK_DESCRIBE(SXVertiScrollerOverview);

SXScrollerOverview::Extent SXVertiScrollerOverview::getExtent(SXZoroView* view) {
    const auto* editor = ZKCast<SXEditorView>(view);
    if (!editor)
        return {};
    const ZKRect visibleRect = view->getVisibleRect();
    const float height = editor->getBounds().height;
    // The top edge stands for originY / pixelsPerCent. With origin 600, height 400 and 0.1 pixels
    // per cent, the range starts at 2000 and is 4000 long.
    return {.start = (editor->getOriginY() - height) / editor->getPixelsPerCent(),
            .length = height / editor->getPixelsPerCent(),
            .firstVisible = visibleRect.x,
            .lastVisible = visibleRect.x + visibleRect.width - 1};
}

// Notes that are seen lie over the others.
void SXVertiScrollerOverview::drawMelody(ZKGraphicsContext* context, SXZoroView* view, SXMelody* melody,
                                         const Extent& extent) {
    constexpr float margin = 3;
    constexpr float thickness = 2;
    const double firstTime = view->getTimeAtX(extent.firstVisible);
    const double lastTime = view->getTimeAtX(extent.lastVisible);
    const auto drawNotes = [&](bool areSeen, ZKColor* color) {
        context->setColor(color);
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes())) {
            if (!note->getWaveSegment() ||
                areSeen != (note->getStartTime() < lastTime && note->getEndTime() > firstTime))
                continue;
            // In that range, pitch 5000 lies (6000 - 5000) / 4000 = 0.25 from the top: y 49 to 51
            // in a picture 200 high.
            const double fromTop = (extent.start + extent.length - note->getDisplayPitch()) / extent.length;
            context->fillRect({margin, std::round(static_cast<float>(fromTop) * extent.size.height) - thickness / 2,
                               extent.size.width - 2 * margin, thickness});
        }
    };
    drawNotes(false, SXAppearance::getSharedAppearance()->getOverviewColor(false));
    drawNotes(true, SXAppearance::getSharedAppearance()->getOverviewColor(true));
}
