/*
 * Places a note in the lane of its track and draws it as a blob whose height follows its loudness.
 * Layout asks the parent track for the view and the lane, takes the horizontal place from the
 * view's time scale and the vertical one from a pitch axis that it builds anew each time. The
 * height is worked out only when the shape is invalid and otherwise kept from the last layout.
 * Drawing then uses the bounds and the energy scale that layout left behind, so layout has to come
 * first.
 */
#include "Common/Application/Arrangement/SXArrangementNoteRep.h"

#include "Common/Application/Arrangement/SXArrangementMelodyRep.h"
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXArrangementNoteRep);

namespace {

constexpr float margin = 3; // above and below the notes of a lane
// Bounds the loudest blob: in a lane of 80 pixels it gets at most 80 - 2 * 6 = 68.
constexpr float marginOfLoudNotes = 6;

/// The pitches of a melody in the lane of its track. Drums have none to show, nor has it any before all its sounds are
/// detected.
class PitchAxis {
public:
    PitchAxis(SXMelody* melody, float top, float height) : _top(top), _height(height) {
        if (!melody->areAllSourceWavesDetected() || !melody->notesHaveTonalMeaning())
            return;
        melody->updatePitchSummary();
        _lowestPitch = static_cast<float>(melody->getLowestPitch());
        // At least 1 cent, even if all notes have the same pitch. That keeps the division in
        // getTopOfNote valid and sets a known range apart from 0, which stands for unknown
        // pitches.
        _range = std::max(static_cast<float>(melody->getHighestPitch()) - _lowestPitch, 1.0F);
    }

    /// Of a note of average loudness. The more semitones there are, the lower it is.
    float getNoteHeight() const {
        if (_range == 0)
            return std::max(_height - 2 * marginOfLoudNotes, 1.0F);
        constexpr float centsPerSemitone = 100;
        // The power lets the height shrink slowly. In a lane of 80, a range of 1200 cents gives 74
        // / 13^0.3, about 34 pixels, while a single pitch gets nearly all 74.
        return std::max(ZKWholePixels((_height - 2 * margin) / std::pow(1 + _range / centsPerSemitone, 0.3F)), 1.0F);
    }
    float getTopOfNote(float pitch, float height) const {
        // Without known pitches all notes are centred in the lane.
        if (_range == 0)
            return _top + ZKWholePixels(_height / 2) - height / 2;
        const float noteHeight = getNoteHeight();
        const float bottom = _top + _height;
        // What is left for the middles of the notes to move in, once half a usual note is kept
        // free at either end. The lowest pitch lies at the bottom of it, the highest at the top.
        const float room = std::max(_height - 2 * margin - noteHeight, 0.0F);
        const float middle = ZKWholePixels(bottom - margin - noteHeight / 2) -
                             ZKWholePixels((pitch - _lowestPitch) / _range * room + 0.5F);
        // A loud blob may be higher than a usual note, so it is pushed back into the lane. The
        // upper border is applied last and wins if both cannot be kept.
        return std::max(std::min(middle - height / 2, bottom - height - 1), _top + 1);
    }

private:
    float _top;
    float _height;
    float _lowestPitch = 0;
    float _range = 0; ///< in cents; 0 while the pitches aren't known
};

} // namespace

// Null if the parent is no such track. Layout and drawItem check for that; the other methods count
// on having one.
SXArrangementMelodyRep* SXArrangementNoteRep::getMelodyRep() const {
    return ZKCast<SXArrangementMelodyRep>(getParentRep());
}

// -- Its place

void SXArrangementNoteRep::layout() {
    SXMelodyNote* note = getNote();
    const SXArrangementMelodyRep* melodyRep = getMelodyRep();
    const SXArrangementView* view = melodyRep ? melodyRep->getArrangementView() : nullptr;
    if (!view || !note || !note->getWaveSegment() || !note->getMelody())
        return;
    const auto trackHeight = static_cast<float>(melodyRep->getTrackHeight());
    const PitchAxis pitches(note->getMelody(), static_cast<float>(melodyRep->getTrackTop()), trackHeight);
    // Has to come before the height is read below, since it writes to the bounds.
    if (_invalidFlags & Shape)
        updateHeight(pitches.getNoteHeight(), trackHeight - 2 * marginOfLoudNotes);

    const auto getX = [&](double sourceTime) {
        return std::round(view->getXForTime(note->getWaveSegment()->getPlayTimeForSourceFrame(sourceTime)));
    };
    const float x = getX(note->getStartInSourceWave());
    // The column of the end belongs to the note too: from 10.4 to 20.6 the edges round to 10 and
    // 21, which makes 12 columns.
    const float width = std::max(getX(note->getEndInSourceWave()) - x + 1, 1.0F);
    const float height = _bounds.height;
    _bounds = _hitRect = {x, pitches.getTopOfNote(note->getDisplayPitch(), height), width, height};
    _extendedBounds = ZKGrowRect(_bounds, 1);
}

void SXArrangementNoteRep::updateHeight(float usualHeight, float greatestHeight) {
    constexpr float partOfNoteHeight = 0.4F;
    _pixelsPerEnergy = usualHeight * partOfNoteHeight * getMelodyRep()->getArrangementView()->getEnergyScale();
    // The energy reaches equally far up and down from the middle, hence the factor of 2, and the 2
    // pixels added keep a silent note visible.
    const float height = 2 * ZKWholePixels(getNote()->getScaledMaximumEnergy() * _pixelsPerEnergy + 0.5F) + 2;
    _bounds.height = std::max(std::min(height, greatestHeight), 1.0F);
    // The old outline was made for another energy scale; drawBlob has it made again with the new
    // one.
    _outline.clear();
}

// -- Drawing

/// Where the notes are also written on a staff, the blobs lie behind it, and only selected ones stand out.
SXAppearance::NoteState SXArrangementNoteRep::getState() {
    if (getMelodyRep()->showsScoreNotes())
        return isSelected() ? SXAppearance::PlainNote : SXAppearance::NoteOfOtherMelody;
    if (isSelected())
        return SXAppearance::SelectedNote;
    return getMelodyRep()->isSelected() ? SXAppearance::PlainNote : SXAppearance::NoteOfOtherMelody;
}

void SXArrangementNoteRep::drawItem(ZKGraphicsContext* context, ZKRect) {
    // A height that updateHeight has set is at least 1.
    if (getMelodyRep() && _bounds.height > 0)
        drawBlob(_bounds.x, _bounds.y, getState(), true);
}

void SXArrangementNoteRep::drawDragOutline(float x, float y) { drawBlob(x, y, SXAppearance::SelectedNote, false); }

void SXArrangementNoteRep::drawBlob(float x, float y, SXAppearance::NoteState state, bool isActive) {
    SXMelodyNote* note = getNote();
    if (!note || !note->getWaveSegment())
        return;
    // One column of the outline is one pixel wide: at 50 pixels per second it covers 0.02 seconds.
    _outline.follow({.note = note,
                     .startTime = note->getWaveSegment()->getPlayTimeForSourceFrame(note->getStartInSourceWave()),
                     .secondsPerColumn = 1.0 / getMelodyRep()->getArrangementView()->getPixelsPerSecond(),
                     .pixelsPerEnergy = _pixelsPerEnergy},
                    _bounds.width);
    constexpr float fineness = 0.5F;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // The blob is drawn from the origin, so that the same code serves the note's own place and
    // that of the drag outline. The shift is taken back afterwards, as the context is shared with
    // whatever is drawn next.
    context->translate(x, y);
    SXAppearance::getSharedAppearance()->drawNoteBlob({_bounds.width, _bounds.height}, _outline, state, note->isMuted(),
                                                      isActive, static_cast<float>(getMelodyRep()->getTrackHeight()),
                                                      fineness);
    context->translate(-x, -y);
}
