/*
 * Draws the fixed start of the staff beside the score. It asks the score view in its client view
 * whether there are five lines, draws the same staff through SXScoreNoteView::drawStaff(), and
 * then puts clef and key signature on it.
 */
#include "Common/Application/Score/SXScoreVertiRulerView.h"

#include "Common/Application/Score/SXScoreNoteView.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Score/SXScoreNoteImages.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <cmath>

ZK_DESCRIBE(SXScoreVertiRulerView);

void SXScoreVertiRulerView::drawRect(ZKRect rect) {
    auto* score = ZKCast<SXScoreNoteView>(getClientView());
    if (!score)
        return;
    const ZKRect size = getFrame();
    SXScoreNoteView::drawStaff(rect, size.height, score->hasFiveLines());
    SXArrangement* arrangement = score->getEditorView() ? score->getEditorView()->getArrangement() : nullptr;
    // A staff of one line has no key, which is written as 0 accidentals.
    const int32_t keySignature =
        arrangement && score->hasFiveLines() ? arrangement->getToneScale()->getKeyAccidentals() : 0;

    constexpr float stepsLeft = 4; // the more accidentals there are, the more room they need
    constexpr int32_t roomyAccidentals = 2;
    // Flats count below 0, hence the absolute value. Five accidentals give 5 - 2 = 3 steps, so in
    // a width of 40 the clef stands at 20 - 12 = 8; up to two leave it at 20.
    const int32_t steps = std::clamp(std::abs(keySignature) - roomyAccidentals, 0, 3);
    const float clefX = size.width / 2 - stepsLeft * static_cast<float>(steps);
    // The same height for middle C as in SXScoreNoteRep::writeNote(); the two have to be changed
    // together.
    const float middleC = std::trunc(size.height / 2) + 3 * SXScoreNoteImages::largeStaffSize;
    ZKGraphicsContext::getCurrentContext()->setColor(SXAppearance::getSharedAppearance()->getPencilColor(0));
    SXScoreNoteImages* images = SXScoreNoteImages::getSharedImages();
    images->drawClef(clefX, middleC);
    images->drawKeySignature(keySignature, clefX + 5, middleC);
}
