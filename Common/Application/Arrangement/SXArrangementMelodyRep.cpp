/*
 * Represents a melody as a lane of the arrangement: it keeps the lane's height and pitch range,
 * and supplies the notes to be shown in it. The height is stored as a factor of the view's usual
 * track height, so lanes keep their proportions when that changes. getItemsForRepType and
 * createRepresentationOfType work as a pair: one names the notes for a type, the other makes the
 * object that shows them.
 */
#include "Common/Application/Arrangement/SXArrangementMelodyRep.h"

#include "Common/Application/Arrangement/SXArrangementNoteRep.h"
#include "Common/Application/Arrangement/SXArrangementScoreNoteRep.h"
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

ZK_DESCRIBE(SXArrangementMelodyRep);

SXArrangementView* SXArrangementMelodyRep::getArrangementView() const {
    return ZKCast<SXArrangementView>(getRepresentationView());
}

// Null without a melody, without its track, or when the track object is of another class.
SXTrack* SXArrangementMelodyRep::getTrack() const {
    SXMelodyTrack* track = getMelody() ? getMelody()->getTrack() : nullptr;
    return track ? ZKCast<SXTrack>(track->getTrackObject()) : nullptr;
}

// -- Its lane

int32_t SXArrangementMelodyRep::getTrackHeight() const {
    const SXArrangementView* view = getArrangementView();
    // Adding a half before truncating rounds to the nearest: 45 * 1.5 is 67.5 and gives 68.
    return view ? ZKTruncate(static_cast<float>(view->getTrackHeight()) * _heightFactor + 0.5F) : 0;
}

int32_t SXArrangementMelodyRep::getTrackTop() const {
    const SXArrangementView* view = getArrangementView();
    return view ? view->getTrackTop(this, true) : 0;
}

void SXArrangementMelodyRep::resizeTrackBy(float distance) {
    const auto usualHeight = static_cast<float>(getArrangementView()->getTrackHeight());
    constexpr auto smallestHeight = static_cast<float>(SXArrangementView::smallestTrackHeight);
    // With a usual height of 60 and a factor of 1, a distance of 30 gives 90 / 60 = 1.5. The limit
    // applies to the height, not to the factor.
    _heightFactor = std::max(usualHeight * _heightFactor + distance, smallestHeight) / usualHeight;
}

void SXArrangementMelodyRep::followPitchRange() {
    SXMelody* melody = getMelody();
    if (!melody)
        return;
    // Has to come first, as the range below is read from this summary.
    melody->updatePitchSummary();
    const PitchRange range = {melody->getLowestPitch(), melody->getHighestPitch(), melody->areAllSourceWavesDetected()};
    // Stores the new range and compares the former one in a single step, so the notes are laid out
    // again only when something differs.
    if (std::exchange(_pitchRange, range) != range)
        invalidateRepresentationsOfType(Geometry | Shape, SXArrangementNoteRepType);
}

// -- What it shows

ZKList* SXArrangementMelodyRep::getItemsForRepType(ZTRepresentationType type) {
    SXMelody* melody = getMelody();
    // This is the melody's own list, whereas the score notes below are gathered in a new one.
    if (melody && type == SXArrangementNoteRepType)
        return melody->getMelodyNotes();
    // Stays empty without a melody or for another type, so the caller gets a list and not null.
    const ZKRef<ZKList> notes = ZKNew<ZKList>();
    if (melody && type == SXArrangementScoreNoteRepType)
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
            if (!note->isNonTonal() && !note->isMuted())
                notes->addObject(note);
    return ZKRef<ZKList>(notes).autorelease();
}

ZKRef<ZTDisplayRep> SXArrangementMelodyRep::createRepresentationOfType(ZTRepresentationType type) {
    switch (type) {
    case SXArrangementNoteRepType: return ZKNew<SXArrangementNoteRep>();
    case SXArrangementScoreNoteRepType: return ZKNew<SXArrangementScoreNoteRep>();
    default: return nullptr;
    }
}

void SXArrangementMelodyRep::didAddRepresentations() {
    // The notes shown have just changed, so the view's scale has to follow.
    if (SXArrangementView* view = getArrangementView())
        view->updateEnergyScale();
}
