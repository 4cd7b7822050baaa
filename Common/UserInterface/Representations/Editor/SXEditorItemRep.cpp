/*
 * Lets an item be placed and painted only while it has an editor view, a note and a wave segment.
 * layout and drawItem test this and then call placeItem and paintItem, so subclasses can use all
 * three there without asking again. The coordinate helpers rely on the same test. mayTouchRect is
 * a rough check that would rather say yes too often.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorItemRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXEditorItemRep);

SXEditorView* SXEditorItemRep::getEditorView() const { return ZKCast<SXEditorView>(getRepresentationView()); }

SXNote* SXEditorItemRep::getAnyNote() const { return ZKCast<SXNote>(getDisplayedItem()); }

bool SXEditorItemRep::canBePlaced() const { return getEditorView() && getAnyNote() && getAnyNote()->getWaveSegment(); }

// A note sounds between the anchor of the one before it and that of the next one, whatever tables will say.
bool SXEditorItemRep::mayTouchRect(ZKRect rect) {
    constexpr float margin = 100; // of what is drawn around it
    constexpr double slowestAttack = 10;
    SXMelodyNote* note = getNote();
    // Where the neighbours cannot tell the extent, the answer is yes, so that nothing is left
    // undrawn.
    if (!note || !note->getWaveSegment() || note->isInNoteGroup() || !getEditorView())
        return true;
    SXMelodyNote* previous = note->getPreviousNoteInSegment();
    SXMelodyNote* next = note->getNextNoteInSegment();
    const double attack = note->getTimeAnchorInSourceWave() - note->getStartInSourceWave();
    // With no note before it, the attack is taken as stretched tenfold: an anchor at 5 s with 0.2
    // s of attack counts from 3 s. A negative attack counts as zero, or the start would move
    // behind the anchor.
    const double start = previous ? previous->getTimeAnchorPlayTime()
                                  : note->getTimeAnchorPlayTime() - slowestAttack * std::max(attack, 0.0);
    // Only the horizontal extent is compared. The end is that of the next note, which covers the
    // way there.
    return getXAtPlayTime(start) - margin <= rect.x + rect.width &&
           getXAtPlayTime((next ? next : note)->getTimeSegmentEndPlayTime()) + margin >= rect.x;
}

void SXEditorItemRep::layout() {
    if (canBePlaced())
        placeItem();
}

void SXEditorItemRep::drawItem(ZKGraphicsContext* context, ZKRect) {
    if (canBePlaced())
        paintItem(context);
}

float SXEditorItemRep::getXAtPlayTime(double seconds) const {
    const SXEditorView* view = getEditorView();
    return static_cast<float>(std::round(seconds * view->getPixelsPerSecond() + view->getOriginX()));
}

float SXEditorItemRep::getXAtSourceTime(double seconds) const {
    // Goes through the wave segment, so the place follows the timing of the note and not that of
    // the recording.
    return getXAtPlayTime(getAnyNote()->getWaveSegment()->getPlayTimeForSourceFrame(seconds));
}

float SXEditorItemRep::getYAtPitch(float cents) const {
    // Higher pitches have a smaller y: with the origin at 400 and 0.2 pixels per cent, 600 cents
    // lie near 280.
    const SXEditorView* view = getEditorView();
    return ZKWholePixels(view->getOriginY() - cents * view->getPixelsPerCent() + 0.5F);
}
