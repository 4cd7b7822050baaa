/*
 * Works out a note's pitch in cents and the scale note it stands for, and edits both. The pitch is
 * the detected centre plus an offset, which records how far the note was moved, and a correction,
 * which pulls it from there to where it sounds. A separate assign correction changes which scale
 * note the detected pitch counts as, without moving the pitch. The distance from pitch to scale
 * note is stored too: relative modes preserve it, and the other edits have to refresh it.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/ZTToneScale.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float lowestPitch = 0;
constexpr float highestPitch = 13200;

/// How far a pitch may leave the detected one, away from its scale note, and still stand for that note.
constexpr float assignmentTolerance = 10;

float limitPitch(float cents) { return std::clamp(cents, lowestPitch, highestPitch); }

bool isRelative(int32_t pitchMode) {
    return pitchMode == SXPitchModeRelativeNotes || pitchMode == SXPitchModeRelativeScale;
}

} // namespace

// -- The scale

ZTToneScale* SXMelodyNote::getToneScale() {
    // The melody's scale goes before that of the source wave, and the default scale ends the
    // chain, so orOwn can fill in for a null argument.
    ZTToneScale* toneScale = _melody ? _melody->getToneScale() : nullptr;
    if (!toneScale && _sourceWave)
        toneScale = _sourceWave->getToneScale();
    return toneScale ? toneScale : ZTToneScale::getDefaultToneScale();
}

ZTToneScale* SXMelodyNote::orOwn(ZTToneScale* toneScale) { return toneScale ? toneScale : getToneScale(); }

bool SXMelodyNote::hasTonalMeaning() {
    if (_melody)
        return _melody->notesHaveTonalMeaning();
    SXSourceWave* const sourceWave = getSourceWave(); // copied notes lie in a wave segment alone
    return sourceWave && sourceWave->hasTonalNotes();
}

bool SXMelodyNote::isAssignedNoteInScale() {
    // The melody's scale is passed over here. The answer rests on the detected pitch and its
    // assign correction, so moving the note does not change it.
    SXSourceWave* const sourceWave = getSourceWave();
    ZTToneScale* toneScale = sourceWave ? sourceWave->getToneScale() : nullptr;
    if (!toneScale)
        toneScale = ZTToneScale::getDefaultToneScale();
    return toneScale->isNoteInKey(toneScale->getNearestKeyNote(_origPitchCenter + _assignCorrection));
}

// -- What the note answers

float SXMelodyNote::getDisplayPitch() {
    if (hasTonalMeaning())
        return getPitchOfNearestTonalNote();
    constexpr float anyDisplayPitchCenter = noDisplayPitchCenter + 0.1f;
    if (_origDisplayPitchCenter > anyDisplayPitchCenter)
        return _pitchOffset + _origDisplayPitchCenter + _pitchCorrection;
    const float mainFrequency = _melody       ? _melody->getReferencePitch()
                                : _sourceWave ? _sourceWave->getMainPitch()
                                              : 100;
    // The reference is cut down to a whole semitone: 6930 cents become 69 and then 6900, to which
    // the offset and the correction are added.
    const double mainSemitone = std::trunc(ZTToneScale::hertzToCents(mainFrequency) / 100);
    return static_cast<float>(100 * mainSemitone) + _pitchOffset + _pitchCorrection;
}

float SXMelodyNote::getPitchOfNearestTonalNote() {
    if (!isNonTonal())
        return getPitch();
    // The preceding tonal note is preferred even if the following one is closer in time; that one
    // is used only when none precedes.
    SXMelodyNote* const previous = getPreviousTonalNoteInSegment();
    SXMelodyNote* const nearest = previous ? previous : getNextTonalNoteInSegment();
    return nearest ? nearest->getPitch() : getPitch();
}

float SXMelodyNote::getAssignedPitch(int32_t pitchMode, ZTToneScale* toneScale) {
    toneScale = orOwn(toneScale);
    return toneScale->getCentsForNote(getAssignedNoteNumber(pitchMode, toneScale));
}

int32_t SXMelodyNote::getAssignedNoteNumber(int32_t pitchMode, ZTToneScale* toneScale) {
    toneScale = orOwn(toneScale);
    // Relative modes start from the pitch with its correction. The two scale modes then choose
    // among the used notes of the key, the others among all its notes.
    const bool withCorrection = pitchMode == SXPitchModeWithCorrection || isRelative(pitchMode);
    const float pitch = hasTonalMeaning() ? getPitchForAssignment(withCorrection) : getDisplayPitch();
    return pitchMode == SXPitchModeScale || pitchMode == SXPitchModeRelativeScale
               ? toneScale->getNearestUsedKeyNote(pitch)
               : toneScale->getNearestKeyNote(pitch);
}

float SXMelodyNote::getPitchForAssignment(bool withCorrection) const {
    // While the pitch stays between the detected and the assigned one, with some tolerance at the
    // detected end, the assigned pitch answers for it. Detected at 6040 with an assign correction
    // of 20, a pitch of 6045 lies between 6030 and 6060 and counts as 6060; one of 6025 has left
    // that range and counts as itself.
    const float pitch = _origPitchCenter + _pitchOffset + (withCorrection ? _pitchCorrection : 0);
    const float assigned = _origPitchCenter + _assignCorrection;
    const bool standsForHigherPitch =
        _assignCorrection > 0 && _origPitchCenter - assignmentTolerance < pitch && pitch < assigned;
    const bool standsForLowerPitch =
        _assignCorrection < 0 && assigned < pitch && pitch < _origPitchCenter + assignmentTolerance;
    return standsForHigherPitch || standsForLowerPitch ? assigned : pitch;
}

void SXMelodyNote::updateCurrentPitchDiff(ZTToneScale* toneScale) {
    _setCurrentPitchDiffToAssignedPitch(getPitch() - getAssignedPitch(SXPitchModeFree, toneScale));
}

// -- Assignment to a scale note

void SXMelodyNote::resetEdits() {
    _pitchOffset = 0;
    _pitchCorrection = 0;
    _pitchDetectCorrection = 0;
    _isMuted = false;
    _amplitude = 1;
    _formant = 1;
    _pitchTransition = 1;
    _ampTransition = 0.05f;
    _formantTransition = 0.05f;
    _noteCurveAlignRate = 1;
    _noteCurveWideAlignRate = 0;
    _wantedTempoCompensation = 1;
    // Comes last, because the difference is worked out from the offset and correction cleared
    // above. The assignment to a scale note is not reset.
    updateCurrentPitchDiff(nullptr);
}

void SXMelodyNote::assignToToneScale(ZTToneScale* toneScale, ZTToneScale* previousToneScale, bool keep,
                                     float threshold) {
    toneScale = orOwn(toneScale);
    if (keep || _noteAssignedManually) {
        // What is kept is the note number: it is read in the previous scale and assigned again in
        // the new one. Without a previous scale the assignment stays as it is.
        if (previousToneScale)
            setAssignedNoteNumber(toneScale, previousToneScale->getNearestKeyNote(_origPitchCenter + _assignCorrection),
                                  _noteAssignedManually);
        return;
    }

    // The old assignment has to be gone before the difference is worked out below, since that
    // takes it into account.
    _setAssignCorrection(0);
    const int32_t nearest = toneScale->getNearestKeyNote(_origPitchCenter);
    const int32_t nearestInKey = toneScale->getNearestUsedKeyNote(_origPitchCenter);
    if (nearest == nearestInKey)
        return;
    // Only a note close to the border is drawn into the key. Between 6100, outside the key, and
    // 6000 in it, the border is 6050: with a threshold of 20 a note detected at 6060 goes to the
    // lower note, while one at 6090 stays where it is.
    const float border = (toneScale->getCentsForNote(nearest) + toneScale->getCentsForNote(nearestInKey)) * 0.5f;
    if (std::abs(_origPitchCenter - border) < threshold)
        setAssignedNoteNumber(toneScale, nearestInKey, false);
    else
        updateCurrentPitchDiff(toneScale);
}

void SXMelodyNote::setAssignedNoteNumber(ZTToneScale* toneScale, int32_t noteNumber, bool manually) {
    toneScale = orOwn(toneScale);
    const int32_t present = toneScale->getNearestKeyNote(getPitch());
    float correction = 0;
    if (noteNumber != present) {
        // Just beyond the border to the neighbour on this side.
        const int32_t side = noteNumber > present ? 1 : -1;
        const float border =
            (toneScale->getCentsForNote(noteNumber - side) + toneScale->getCentsForNote(noteNumber)) * 0.5f;
        // With scale notes a hundred cents apart, a pitch of 6020 assigned to note 61 gets 6050 -
        // 6020 + 10 = 40, which brings it to 6060 and so nearest to 61. A note already nearest to
        // the wanted one needs no correction.
        correction = border - getPitch() + static_cast<float>(side) * assignmentTolerance;
    }
    _setAssignCorrection(correction);
    _setNoteAssignedManually(manually);
    updateCurrentPitchDiff(toneScale);
}

// -- Edits

/// A note that lies outside the key has no place in it to snap to.
int32_t SXMelodyNote::getPitchModeForNote(int32_t pitchMode, bool checkScale) {
    const bool needsKey = pitchMode == SXPitchModeScale || pitchMode == SXPitchModeRelativeScale;
    if (!needsKey || !checkScale || isAssignedNoteInScale())
        return pitchMode;
    return pitchMode == SXPitchModeScale ? SXPitchModeNotes : SXPitchModeRelativeNotes;
}

bool SXMelodyNote::changePitchBy(float delta, int32_t pitchMode, bool checkScale, ZTToneScale* toneScale) {
    const float oldPitch = getPitch();
    // The delta is cut to what the pitch range allows: at 13150 a delta of 100 becomes 50.
    delta = limitPitch(oldPitch + delta) - oldPitch;
    toneScale = orOwn(toneScale);
    pitchMode = getPitchModeForNote(pitchMode, checkScale);

    if (pitchMode == SXPitchModeFree) {
        // The correction is folded into the offset, so the note moves by delta from where it
        // sounds and is no longer held to a scale note.
        _setPitchOffset(_pitchCorrection + delta + _pitchOffset);
        _setPitchCorrection(0);
    } else if (isRelative(pitchMode)) {
        _setPitchOffset(delta + _pitchOffset);
        // The correction takes back what the offset gains, so the pitch has not moved yet. Small
        // deltas add up in the offset in this way until they are enough for a step.
        _setPitchCorrection(_pitchCorrection - delta);
        followPitchOffsetInSteps(pitchMode, toneScale);
    } else {
        _setPitchOffset(delta + _pitchOffset);
        // The offset must be set first, because the assigned pitch is found from it. A centre of
        // 6020 with an offset of 50 makes 6070; if the assigned pitch is 6100, the correction
        // becomes 30.
        _setPitchCorrection(getAssignedPitch(pitchMode, toneScale) - (_origPitchCenter + _pitchOffset));
    }

    constexpr float audibleChange = 0.5f;
    // False means that the pitch stayed, although the offset may have grown. The negated
    // comparison also turns away a pitch that is not a number.
    if (!(std::abs(oldPitch - getPitch()) > audibleChange))
        return false;
    updateTempoCompensation();
    // A relative edit keeps the old difference, which later steps rely on.
    if (!isRelative(pitchMode))
        updateCurrentPitchDiff(toneScale);
    return true;
}

/// Moves the pitch from scale note to scale note as long as that brings it nearer to the offset, and keeps its distance
/// from them.
void SXMelodyNote::followPitchOffsetInSteps(int32_t pitchMode, ZTToneScale* toneScale) {
    constexpr int32_t maximumSteps = 100;
    constexpr float standsStill = 0.1f;
    for (int32_t count = 0; count < maximumSteps; ++count) {
        const float pitch = getPitch();
        // The correction is the pitch's lead over the offset, so a positive one calls for a step
        // down.
        const int32_t direction = _pitchCorrection >= 0 ? -1 : 1;
        // The difference is taken off first to find the note that the distance is measured from:
        // 6060 with a difference of 60 belongs to 6000, not to 6100.
        const int32_t note = toneScale->getNearestKeyNote(pitch - _currentPitchDiffToAssignedPitch);
        const int32_t nextNote = pitchMode == SXPitchModeRelativeNotes
                                     ? note + direction
                                     : toneScale->getNextUsedKeyNoteInDirection(note, direction);
        const float step = toneScale->getCentsForNote(nextNote) + _currentPitchDiffToAssignedPitch - pitch;
        const float rest = _origPitchCenter + _pitchOffset - pitch;
        // A step is taken when more than half of it is still to go. At 6000 with the offset asking
        // for 6070, the step is 100 and the rest 70, so the pitch goes to 6100 and the correction
        // from -70 to 30. The next pass would step down by 100 with a rest of -30, so it stops.
        if ((step > 0 && rest > step * 0.5f) || (step < 0 && rest < step * 0.5f))
            _setPitchCorrection(step + _pitchCorrection);
        if (!(std::abs(getPitch() - pitch) > standsStill))
            return;
    }
}

void SXMelodyNote::transposeBySteps(int32_t steps, int32_t pitchMode, bool checkScale, ZTToneScale* toneScale) {
    if (steps == 0)
        return;
    toneScale = orOwn(toneScale);
    // Folding the correction into the offset leaves the pitch as it is, so the steps count from
    // where the note sounds.
    _setPitchOffset(_pitchCorrection + _pitchOffset);
    _setPitchCorrection(0);

    const bool isUp = steps > 0;
    const float target = getPitch() + 100.0f * static_cast<float>(steps);
    const int32_t note = toneScale->getNearestKeyNote(getPitch() - _currentPitchDiffToAssignedPitch) + steps;
    const auto keepDistance = [&](int32_t newNote) {
        // The stored difference is not updated, because it is the distance being kept.
        setPitch(toneScale->getCentsForNote(newNote) + _currentPitchDiffToAssignedPitch, false, nullptr);
    };
    switch (getPitchModeForNote(pitchMode, checkScale)) {
    case SXPitchModeScale:
        // The search starts half a semitone short of the target, so a used note just before it can
        // still be reached: from 6020 one step up aims at 6120, and searching from 6070 takes in
        // 6100.
        return setPitch(toneScale->getCentsForNote(isUp ? toneScale->getNearestUsedKeyNoteAbove(target - 50)
                                                        : toneScale->getNearestUsedKeyNoteBelow(target + 50)),
                        true, toneScale);
    case SXPitchModeRelativeNotes: return keepDistance(note);
    case SXPitchModeRelativeScale:
        // Starting one note short lets the target note itself be chosen when the key uses it.
        return keepDistance(isUp ? toneScale->nextUsedKeyNoteAbove(note - 1)
                                 : toneScale->nextUsedKeyNoteBelow(note + 1));
    default: return setPitch(toneScale->getCentsForNote(toneScale->getNearestKeyNote(target)), true, toneScale);
    }
}

void SXMelodyNote::setPitch(float cents, bool updateDifference, ZTToneScale* toneScale) {
    _setPitchOffset(limitPitch(cents) - _origPitchCenter);
    _setPitchCorrection(0);
    // A null scale is not replaced by the note's own here; the difference then stays as it was.
    if (updateDifference && toneScale)
        updateCurrentPitchDiff(toneScale);
    // Has to follow the new offset and correction, which it reads.
    updateTempoCompensation();
}
