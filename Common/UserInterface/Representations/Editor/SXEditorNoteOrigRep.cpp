/*
 * Finds the place of a note by way of the bars: the saved time track turns its source time into
 * quanta, and the current one turns these into a play time. Placing needs a view that also keeps a
 * saved time track, and leaves the bounds alone without one. Painting draws the note's blob into
 * the box, with the outline stretched by the ratio that placing has stored.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNoteOrigRep.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXSavedTimeTrack.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>

ZK_DESCRIBE(SXEditorNoteOrigRep);

void SXEditorNoteOrigRep::placeItem() {
    SXEditorView* view = getEditorView();
    SXMelodyNote* note = getNote();
    auto* saved = dynamic_cast<SXSavedTimeTrack*>(view);
    const SXTimeTrack* savedTimeTrack = saved ? saved->getSavedTimeTrack() : nullptr;
    if (!note || !view->getArrangement() || !savedTimeTrack)
        return;
    const SXTimeTrack* timeTrack = view->getArrangement()->getTimeTrack();
    // If the saved track has two beats in its first second and the current one has one, a source
    // time of 1 second comes out at 2 seconds.
    const auto getTimeOfPlace = [&](double sourceTime) {
        return timeTrack->getTimeForQuanta(savedTimeTrack->getQuantaForTime(static_cast<float>(sourceTime)));
    };
    const double start = getTimeOfPlace(note->getStartInSourceWave());
    const double end = getTimeOfPlace(note->getEndInSourceWave());
    SXMelodyNote* next = note->getNextNoteInSegment();
    // The played length runs up to the next note of the segment, or to the note's own end if none
    // follows.
    _timeRatio = getStretch(end - start, (next ? next->getStartTime() : note->getEndTime()) - note->getStartTime());

    float height = _bounds.height;
    if (_invalidFlags & Shape) {
        setEnergyScale(0.4F * std::max(view->getAmplitudeScale() * view->getPixelsPerCent(), 1.0F));
        // Rounded to whole pixels on each side of the middle: an energy of 10.2 pixels gives 2 *
        // 10 + 2 = 22.
        height = static_cast<float>(2 * ZKTruncate(note->getScaledMaximumEnergy() * _energyScale + 0.5F) + 2);
    }
    height = std::max(height, 1.0F);
    const float x = getXAtPlayTime(start);
    placeBox(
        {x, getYAtPitch(note->getDisplayPitch()) - height / 2, std::max(getXAtPlayTime(end) - x + 1, 1.0F), height});
}

void SXEditorNoteOrigRep::paintItem(ZKGraphicsContext* context) {
    SXNote* note = getAnyNote();
    // Nothing shows for a note without a pitch until it is selected.
    if (note->isNonTonal() && !isSelected())
        return;
    followNote(note->getStartInSourceWave(), _timeRatio, true);
    context->saveGraphicsState();
    context->clipToRect({_bounds.x, _bounds.y, _bounds.width - 1, _bounds.height});
    context->translate(_bounds.x, _bounds.y);
    SXAppearance::getSharedAppearance()->drawNoteBlob(
        {_bounds.width, _bounds.height}, _outline, isSelected() ? SXAppearance::PlainNote : SXAppearance::QuantizedNote,
        note->isMuted(), true, getEditorView()->getAmplitudeScale(), getEditorView()->getPixelsPerCent());
    context->translate(-_bounds.x, -_bounds.y);
    context->restoreGraphicsState();
}
