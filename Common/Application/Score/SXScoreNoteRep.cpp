/*
 * Works out how one note is written on a staff and draws it. The work is split in two: layout()
 * takes the axis from the view and its editor, and writeNote() turns the note's musical position
 * into an SXScoreNote with whole pixels. drawItem() uses that stored result without calculating
 * again, so a change of zoom, bars or key needs a new layout before it can be seen.
 */
#include "Common/Application/Score/SXScoreNoteRep.h"

#include "Common/Application/Score/SXScoreNoteView.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <cmath>

ZK_DESCRIBE(SXScoreNoteRep);

void SXScoreNoteRep::layout() {
    auto* view = ZKCast<SXScoreNoteView>(getRepresentationView());
    if (!view)
        return;
    SXEditorView* editor = view->getEditorView();
    const ZKPoint origin = view->getStaffOrigin();
    // The bounds are replaced after a note has been written; without a melody or time track they
    // stay as they were.
    if (writeNote({.originX = origin.x,
                   .pixelsPerSecond = editor ? editor->getPixelsPerSecond() : 0,
                   .groupsNotes = editor && editor->shouldSelectNoteGroups()},
                  std::trunc(origin.y)))
        _bounds = _hitRect = _extendedBounds = SXScoreNoteImages::getScoreNoteBounds(_scoreNote);
}

bool SXScoreNoteRep::writeNote(const TimeAxis& axis, float middleLineY) {
    constexpr int32_t notesPerOctave = 12;
    // The outer line of five is two distances below the middle one, so middle C is one further
    // down, on a ledger line.
    constexpr float middleCBelowMiddleLine = 3 * SXScoreNoteImages::largeStaffSize;
    constexpr float distanceFromBarLine = 14; // for an accidental
    SXMelodyNote* note = getNote();
    SXMelody* melody = note ? note->getMelody() : nullptr;
    const SXTimeTrack* timeTrack = melody ? melody->getTimeTrack() : nullptr;
    if (!timeTrack)
        return false;
    // Done before the melody is asked about tones and its centre octave below.
    melody->updatePitchSummary();
    const bool isRest = note->isNonTonal();
    const bool hasPitches = melody->notesHaveTonalMeaning();
    const ZTToneScale* toneScale = melody->getToneScale();
    const int32_t position = note->getGroupScorePosition(axis.groupsNotes);
    const double time = timeTrack->getTimeForQuanta(position);
    const double endOfQuarterNote = timeTrack->getTimeForQuanta(position + SXQuantaPerQuarterNote);
    // Goes in as the note's own position, by address, and is read again for the score note after
    // the call.
    int32_t nextBarLine = position;
    const double timeOfNextBar = timeTrack->getTimeOfBarAtOrAfterQuanta(&nextBarLine);
    const auto getX = [&](double seconds) {
        // Adding 0.5 before the cut rounds to the nearest pixel: 10 + 2 s * 50.3 = 110.6 becomes
        // 111, and 125 with the distance.
        return static_cast<float>(std::trunc(axis.originX + seconds * axis.pixelsPerSecond + 0.5)) +
               distanceFromBarLine;
    };
    // The pitch counts from the melody's centre octave: note 64 with centre octave 5 gives 64 - 60
    // = 4. A rest has 0.
    _scoreNote = {
        .position = position,
        .duration = note->getQuantaToNextNoteForGroup(axis.groupsNotes),
        .isRest = isRest,
        .pitch = isRest ? 0 : note->getAssignedNoteNumber(-1, nullptr) - notesPerOctave * melody->getCenterOctave(),
        .keySignature = toneScale ? toneScale->getKeyAccidentals() : 0,
        .nextBarLine = nextBarLine,
        .nextBarX = getX(timeOfNextBar),
        .pixelsPerQuarterNote = static_cast<float>((endOfQuarterNote - time) * axis.pixelsPerSecond),
        .isOnStaff = hasPitches,
        .x = getX(time),
        .y = middleLineY + (hasPitches ? middleCBelowMiddleLine : 0)};
    return true;
}

void SXScoreNoteRep::drawItem(ZKGraphicsContext* context, ZKRect) {
    context->setColor(SXAppearance::getSharedAppearance()->getPencilColor(0));
    context->setLineWidth(1);
    SXScoreNoteImages::getSharedImages()->drawScoreNote(_scoreNote, SXScoreNoteImages::largeStaffSize, true, true);
}
