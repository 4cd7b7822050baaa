/*
 * Lays a box where the score puts the note, with the master melody as the reference for time. Its
 * left edge stands for the note's time anchor, so both the stretch and the outline count from the
 * anchor and not from the note's start. Placing stores the stretch in _timeRatio for the next
 * painting.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNoteQuantRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>

ZK_DESCRIBE(SXEditorNoteQuantRep);

namespace {

/// The next note begins before its anchor.
double getWrittenEnd(SXMelodyNote* note, SXMelody* master) {
    if (SXMelodyNote* next = note->getNextNoteInSegment())
        return next->getScorePositionPlayTimeWithMaster(master) -
               (next->getTimeAnchorPlayTime() - next->getStartTime());
    return note->getScorePositionPlayTimeWithMaster(master) + note->getTimeSegmentPlaySpan();
}

} // namespace

void SXEditorNoteQuantRep::placeItem() {
    SXEditorView* view = getEditorView();
    SXMelodyNote* note = getNote();
    if (!note || !view->getArrangement())
        return;
    SXMelody* master = view->getCurrentTrackMelody();
    const double start = note->getScorePositionPlayTimeWithMaster(master);
    const double end = getWrittenEnd(note, master);
    SXWaveSegment* waveSegment = note->getWaveSegment();
    _timeRatio = getStretch(end - start, waveSegment->getPlayTimeForSourceFrame(note->getEndInSourceWave()) -
                                             waveSegment->getPlayTimeForSourceFrame(note->getTimeAnchorInSourceWave()));

    const float pixelsPerCent = view->getPixelsPerCent();
    if (_invalidFlags & Shape)
        setEnergyScale(0.4F * view->getAmplitudeScale() * pixelsPerCent);
    constexpr float centsAroundNote = 60;
    constexpr float centsPerStep = 100;
    // At 0.25 pixels per cent and an energy of 3.2 pixels this is 2 * 3 + 15 = 21. That is less
    // than the 25 pixels of a 100 cent step, so the next rule raises it.
    float height = static_cast<float>(2 * ZKTruncate(note->getScaledMaximumEnergy() * _energyScale + 0.5F) +
                                      ZKTruncate(centsAroundNote * pixelsPerCent));
    if (height < centsPerStep * pixelsPerCent)
        height = ZKWholePixels(centsPerStep * pixelsPerCent + 0.5F);
    height = std::max(height, 1.0F);
    const float x = getXAtPlayTime(start);
    // The last column belongs to the box, hence the 1 more; a box without length stays one pixel
    // wide.
    placeBox(
        {x, getYAtPitch(note->getDisplayPitch()) - height / 2, std::max(getXAtPlayTime(end) - x + 1, 1.0F), height});
}

void SXEditorNoteQuantRep::paintItem(ZKGraphicsContext* context) {
    followNote(getAnyNote()->getTimeAnchorInSourceWave(), _timeRatio, true);
    paintBox(context);
}
