/*
 * Stores the single values of a note so that a change can be undone and observers hear of it.
 * Nearly all setters are one call of the same template, which registers the old value for undo,
 * writes the new one and reports a change kind. The kind is what differs: pitch, amplitude,
 * formant, transition, curve, mute and score position have their own, and the rest share the dummy
 * kind. Values are taken as they come, without limits or snapping, so callers must prepare them
 * first.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"

#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

// Each entry pairs a setter with its own name as text, so renaming a setter means changing both.
ZK_DESCRIBE(SXMelodyNote)
    .method<&SXMelodyNote::_setNoteType>("_setNoteType")
    .method<&SXMelodyNote::_setStartInSourceWave>("_setStartInSourceWave")
    .method<&SXMelodyNote::_setEndInSourceWave>("_setEndInSourceWave")
    .method<&SXMelodyNote::_setNoteAssignedManually>("_setNoteAssignedManually")
    .method<&SXMelodyNote::_setMaximumEnergy>("_setMaximumEnergy")
    .method<&SXMelodyNote::_setMaximumEnergyTime>("_setMaximumEnergyTime")
    .method<&SXMelodyNote::_setAverageEnergy>("_setAverageEnergy")
    .method<&SXMelodyNote::_setAverageQuality>("_setAverageQuality")
    .method<&SXMelodyNote::_setAverageTonality>("_setAverageTonality")
    .method<&SXMelodyNote::_setPitchHoldQuality>("_setPitchHoldQuality")
    .method<&SXMelodyNote::_setPitchQuality>("_setPitchQuality")
    .method<&SXMelodyNote::_setAssignCorrection>("_setAssignCorrection")
    .method<&SXMelodyNote::_setPitchDetectCorrection>("_setPitchDetectCorrection")
    .method<&SXMelodyNote::_setOrigPitchCenterWasEditedManually>("_setOrigPitchCenterWasEditedManually")
    .method<&SXMelodyNote::_setBeatAssignmentWasEditedManually>("_setBeatAssignmentWasEditedManually")
    .method<&SXMelodyNote::_setOrigPitchCenter>("_setOrigPitchCenter")
    .method<&SXMelodyNote::_setOrigDisplayPitchCenter>("_setOrigDisplayPitchCenter")
    .method<&SXMelodyNote::_setPitchOffset>("_setPitchOffset")
    .method<&SXMelodyNote::_setPitchCorrection>("_setPitchCorrection")
    .method<&SXMelodyNote::_setAmplitude>("_setAmplitude")
    .method<&SXMelodyNote::_setFormant>("_setFormant")
    .method<&SXMelodyNote::_setPitchTransition>("_setPitchTransition")
    .method<&SXMelodyNote::_setAmpTransition>("_setAmpTransition")
    .method<&SXMelodyNote::_setFormantTransition>("_setFormantTransition")
    .method<&SXMelodyNote::_setNoteCurveAlignRate>("_setNoteCurveAlignRate")
    .method<&SXMelodyNote::_setNoteCurveWideAlignRate>("_setNoteCurveWideAlignRate")
    .method<&SXMelodyNote::_setWantsPitchTransition>("_setWantsPitchTransition")
    .method<&SXMelodyNote::_setBestPitchPosition>("_setBestPitchPosition")
    .method<&SXMelodyNote::_setTransitionIntegralScale>("_setTransitionIntegralScale")
    .method<&SXMelodyNote::_setRhythmSeparationState>("_setRhythmSeparationState")
    .method<&SXMelodyNote::_setIsMuted>("_setIsMuted")
    .method<&SXMelodyNote::_setOrigScorePositionQuanta>("_setOrigScorePositionQuanta")
    .method<&SXMelodyNote::_setOrigScoreQuantaSourceWaveAnchor>("_setOrigScoreQuantaSourceWaveAnchor")
    .method<&SXMelodyNote::_setOrigQuantaPositionInBar>("_setOrigQuantaPositionInBar")
    .method<&SXMelodyNote::_setOrigSignatureNum>("_setOrigSignatureNum")
    .method<&SXMelodyNote::_setOrigSignatureDenom>("_setOrigSignatureDenom")
    .method<&SXMelodyNote::_setOrigTempo>("_setOrigTempo")
    .method<&SXMelodyNote::_setCurrentScorePositionQuanta>("_setCurrentScorePositionQuanta")
    .method<&SXMelodyNote::_setCurrentScoreQuantaSourceWaveAnchor>("_setCurrentScoreQuantaSourceWaveAnchor")
    .method<&SXMelodyNote::_setCurrentQuantaPositionInBar>("_setCurrentQuantaPositionInBar")
    .method<&SXMelodyNote::_setCurrentSignatureNum>("_setCurrentSignatureNum")
    .method<&SXMelodyNote::_setCurrentSignatureDenom>("_setCurrentSignatureDenom")
    .method<&SXMelodyNote::_setCurrentTempo>("_setCurrentTempo")
    .method<&SXMelodyNote::_setQuantizeRatio>("_setQuantizeRatio")
    .method<&SXMelodyNote::_setOffsetSetByQuantizeMaster>("_setOffsetSetByQuantizeMaster")
    .method<&SXMelodyNote::_setUnquantizedDistToQuantizedPosInQuarters>("_setUnquantizedDistToQuantizedPosInQuarters")
    .method<&SXMelodyNote::_setWantedTempoCompensation>("_setWantedTempoCompensation")
    .method<&SXMelodyNote::_setIsGroupedWithNextNote>("_setIsGroupedWithNextNote")
    .method<&SXMelodyNote::_setIsNoteGroupMainNote>("_setIsNoteGroupMainNote")
    .method<&SXMelodyNote::_setCurrentPitchDiffToAssignedPitch>("_setCurrentPitchDiffToAssignedPitch");

// -- What changes in a note. By these observers tell the changes apart; each is made once.

ZKModelObjectChangeKind* SXMelodyNote::getDummyChangeKind() {
    // A static local is made on the first call and kept, so the same pointer comes back each time
    // and kinds can be compared by address. This kind serves the setters whose change has no kind
    // of its own, such as the measured energies and qualities.
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("dummyChangeKind"_zk);
    return kind;
}

// Shared by the assign correction, the offset, the pitch correction and the displayed original
// centre; it does not tell which of them changed.
ZKModelObjectChangeKind* SXMelodyNote::getPitchDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("pitchDidChangeKind"_zk);
    return kind;
}

// Reported for the original pitch centre itself; its displayed counterpart reports the ordinary
// pitch kind.
ZKModelObjectChangeKind* SXMelodyNote::getOriginalPitchDidChangeKind() {
    static ZKModelObjectChangeKind* const kind =
        ZKModelObjectChangeKind::createWithName("originalPitchDidChangeKind"_zk);
    return kind;
}

// Covers the amplitude as well as its transition.
ZKModelObjectChangeKind* SXMelodyNote::getAmpDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("ampDidChangeKind"_zk);
    return kind;
}

// Kept apart from the amplitude kind, as muting does not touch the amplitude.
ZKModelObjectChangeKind* SXMelodyNote::getMuteStateDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("muteStateDidChangeKind"_zk);
    return kind;
}

// Covers the formant as well as its transition.
ZKModelObjectChangeKind* SXMelodyNote::getFormantDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("formantDidChangeKind"_zk);
    return kind;
}

// Stands for the transition's value; whether a transition is wanted at all has a kind of its own.
ZKModelObjectChangeKind* SXMelodyNote::getPitchTransitionDidChangeKind() {
    static ZKModelObjectChangeKind* const kind =
        ZKModelObjectChangeKind::createWithName("pitchTransitionDidChangeKind"_zk);
    return kind;
}

// Covers both the narrow and the wide align rate.
ZKModelObjectChangeKind* SXMelodyNote::getNoteCurveAlignDidChangeKind() {
    static ZKModelObjectChangeKind* const kind =
        ZKModelObjectChangeKind::createWithName("noteCurveAlignDidChangeKind"_zk);
    return kind;
}

// Reported at each write of the flag, even if the flag keeps its value.
ZKModelObjectChangeKind* SXMelodyNote::getWantsTransitionDidChangeKind() {
    static ZKModelObjectChangeKind* const kind =
        ZKModelObjectChangeKind::createWithName("wantsTransitionDidChangeKind"_zk);
    return kind;
}

// Reported for the original and the current score position; the anchors, bars, signatures and
// tempos beside them go by the dummy kind.
ZKModelObjectChangeKind* SXMelodyNote::getNoteTimeDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("noteTimeDidChangeKind"_zk);
    return kind;
}

// -- Undoable setters

template <auto Setter, class Value>
void SXMelodyNote::change(Value& member, Value value, ZKModelObjectChangeKind* kind) {
    // The old value must be registered before it is overwritten, and the change is reported last
    // so that the member already holds the new value. There is no comparison with the old value,
    // so setting an equal one registers and reports as well.
    registerUndoOnce<Setter>(member); // a drag sets it at each step
    member = value;
    didChangeWithKind(kind);
}

// updateNoteType() comes here on every run with frames, whether or not the type differs.
void SXMelodyNote::_setNoteType(int32_t noteType) {
    change<&SXMelodyNote::_setNoteType>(_noteType, noteType, getDummyChangeKind());
}

// Takes the time as it is; setStartInSourceWave() snaps it to a zero crossing first. The previous
// note in the segment reads its end from this member, so it becomes longer or shorter as well.
void SXMelodyNote::_setStartInSourceWave(double start) {
    change<&SXMelodyNote::_setStartInSourceWave>(_startInSourceWave, start, getDummyChangeKind());
}

// This end counts for getEndInSourceWave() only while no note follows in the segment; otherwise
// the start of the next note does.
void SXMelodyNote::_setEndInSourceWave(double end) {
    change<&SXMelodyNote::_setEndInSourceWave>(_endInSourceWave, end, getDummyChangeKind());
}

void SXMelodyNote::_setNoteAssignedManually(bool assignedManually) {
    change<&SXMelodyNote::_setNoteAssignedManually>(_noteAssignedManually, assignedManually, getDummyChangeKind());
}

// The greatest energy and its time are two changes with an undo each; setting one leaves the other
// as it was, so a new peak needs both calls.
void SXMelodyNote::_setMaximumEnergy(float energy) {
    change<&SXMelodyNote::_setMaximumEnergy>(_maximumEnergy, energy, getDummyChangeKind());
}

void SXMelodyNote::_setMaximumEnergyTime(double time) {
    change<&SXMelodyNote::_setMaximumEnergyTime>(_maximumEnergyTime, time, getDummyChangeKind());
}

// isSeparatedAt() takes a fifth of this as the bound for faint sound, so a new average can change
// whether the note hangs together with its neighbours.
void SXMelodyNote::_setAverageEnergy(float energy) {
    change<&SXMelodyNote::_setAverageEnergy>(_averageEnergy, energy, getDummyChangeKind());
}

void SXMelodyNote::_setAverageQuality(float quality) {
    change<&SXMelodyNote::_setAverageQuality>(_averageQuality, quality, getDummyChangeKind());
}

void SXMelodyNote::_setAverageTonality(float tonality) {
    change<&SXMelodyNote::_setAverageTonality>(_averageTonality, tonality, getDummyChangeKind());
}

// Like the other measured qualities this is reported by the dummy kind, so observers of pitch hear
// nothing.
void SXMelodyNote::_setPitchHoldQuality(float quality) {
    change<&SXMelodyNote::_setPitchHoldQuality>(_pitchHoldQuality, quality, getDummyChangeKind());
}

void SXMelodyNote::_setPitchQuality(float quality) {
    change<&SXMelodyNote::_setPitchQuality>(_pitchQuality, quality, getDummyChangeKind());
}

// Reported as a pitch change, unlike the correction of the detection below, although both are in
// cents.
void SXMelodyNote::_setAssignCorrection(float cents) {
    change<&SXMelodyNote::_setAssignCorrection>(_assignCorrection, cents, getPitchDidChangeKind());
}

void SXMelodyNote::_setPitchDetectCorrection(float cents) {
    change<&SXMelodyNote::_setPitchDetectCorrection>(_pitchDetectCorrection, cents, getDummyChangeKind());
}

// Only the mark is set here; the centre itself stays as it is.
void SXMelodyNote::_setOrigPitchCenterWasEditedManually(bool editedManually) {
    change<&SXMelodyNote::_setOrigPitchCenterWasEditedManually>(_origPitchCenterWasEditedManually, editedManually,
                                                                getDummyChangeKind());
}

void SXMelodyNote::_setBeatAssignmentWasEditedManually(bool editedManually) {
    change<&SXMelodyNote::_setBeatAssignmentWasEditedManually>(_beatAssignmentWasEditedManually, editedManually,
                                                               getDummyChangeKind());
}

// A new original centre discards the displayed one. A caller who wants a particular displayed
// centre must therefore set it after this call, not before. Two changes are reported, first the
// pitch kind and then the original pitch kind.
void SXMelodyNote::_setOrigPitchCenter(float cents) {
    _setOrigDisplayPitchCenter(noDisplayPitchCenter);
    _setOrigPitchCenterAlone(cents);
}

// The undo is registered for this setter and not for _setOrigPitchCenter(), which would reset the
// displayed centre again. The displayed centre has its own undo.
void SXMelodyNote::_setOrigPitchCenterAlone(float cents) {
    change<&SXMelodyNote::_setOrigPitchCenterAlone>(_origPitchCenter, cents, getOriginalPitchDidChangeKind());
}

// The value noDisplayPitchCenter, which _setOrigPitchCenter() passes, stands for having none.
void SXMelodyNote::_setOrigDisplayPitchCenter(float cents) {
    change<&SXMelodyNote::_setOrigDisplayPitchCenter>(_origDisplayPitchCenter, cents, getPitchDidChangeKind());
}

// Offset and correction are separate members, so setting one does not fold it into the other.
void SXMelodyNote::_setPitchOffset(float cents) {
    change<&SXMelodyNote::_setPitchOffset>(_pitchOffset, cents, getPitchDidChangeKind());
}

void SXMelodyNote::_setPitchCorrection(float cents) {
    change<&SXMelodyNote::_setPitchCorrection>(_pitchCorrection, cents, getPitchDidChangeKind());
}

// The factor or level is stored unchecked; any range must be kept by the caller.
void SXMelodyNote::_setAmplitude(float amplitude) {
    change<&SXMelodyNote::_setAmplitude>(_amplitude, amplitude, getAmpDidChangeKind());
}

void SXMelodyNote::_setFormant(float formant) {
    change<&SXMelodyNote::_setFormant>(_formant, formant, getFormantDidChangeKind());
}

void SXMelodyNote::_setPitchTransition(float transition) {
    change<&SXMelodyNote::_setPitchTransition>(_pitchTransition, transition, getPitchTransitionDidChangeKind());
}

// Given in seconds and reported as an amplitude change, so whoever follows the amplitude also
// hears of its transition.
void SXMelodyNote::_setAmpTransition(float seconds) {
    change<&SXMelodyNote::_setAmpTransition>(_ampTransition, seconds, getAmpDidChangeKind());
}

// Given in seconds too, and reported together with the formant.
void SXMelodyNote::_setFormantTransition(float seconds) {
    change<&SXMelodyNote::_setFormantTransition>(_formantTransition, seconds, getFormantDidChangeKind());
}

void SXMelodyNote::_setNoteCurveAlignRate(float rate) {
    change<&SXMelodyNote::_setNoteCurveAlignRate>(_noteCurveAlignRate, rate, getNoteCurveAlignDidChangeKind());
}

// Independent of the other rate; a caller who wants both to agree must set both.
void SXMelodyNote::_setNoteCurveWideAlignRate(float rate) {
    change<&SXMelodyNote::_setNoteCurveWideAlignRate>(_noteCurveWideAlignRate, rate, getNoteCurveAlignDidChangeKind());
}

// updateWantsPitchTransition() puts the answer of canGlideToNextNote() here, and it does so even
// if the answer has not changed.
void SXMelodyNote::_setWantsPitchTransition(bool wantsTransition) {
    change<&SXMelodyNote::_setWantsPitchTransition>(_wantsPitchTransition, wantsTransition,
                                                    getWantsTransitionDidChangeKind());
}

void SXMelodyNote::_setRhythmSeparationState(int32_t state) {
    change<&SXMelodyNote::_setRhythmSeparationState>(_rhythmSeparationState, state, getDummyChangeKind());
}

// The amplitude stays stored while the note is muted, so unmuting brings back the same level.
void SXMelodyNote::_setIsMuted(bool muted) {
    change<&SXMelodyNote::_setIsMuted>(_isMuted, muted, getMuteStateDidChangeKind());
}

// Of the original score values this is the one that reports a change of the note's time.
void SXMelodyNote::_setOrigScorePositionQuanta(int32_t quanta) {
    change<&SXMelodyNote::_setOrigScorePositionQuanta>(_origScorePositionQuanta, quanta, getNoteTimeDidChangeKind());
}

// Setting the anchor does not move the score position. The two are separate members, and a caller
// who changes the pair has to make both calls.
void SXMelodyNote::_setOrigScoreQuantaSourceWaveAnchor(double time) {
    change<&SXMelodyNote::_setOrigScoreQuantaSourceWaveAnchor>(_origScoreQuantaSourceWaveAnchor, time,
                                                               getDummyChangeKind());
}

void SXMelodyNote::_setOrigQuantaPositionInBar(int32_t quanta) {
    change<&SXMelodyNote::_setOrigQuantaPositionInBar>(_origQuantaPositionInBar, quanta, getDummyChangeKind());
}

// Numerator and denominator are separate changes. Going from 4/4 to 6/8 in this order leaves the
// note at 6/4 between the two calls, so the signature should be read only after both.
void SXMelodyNote::_setOrigSignatureNum(int32_t numerator) {
    change<&SXMelodyNote::_setOrigSignatureNum>(_origSignatureNum, numerator, getDummyChangeKind());
}

void SXMelodyNote::_setOrigSignatureDenom(int32_t denominator) {
    change<&SXMelodyNote::_setOrigSignatureDenom>(_origSignatureDenom, denominator, getDummyChangeKind());
}

// The tempo is kept for itself; no position is converted when it changes.
void SXMelodyNote::_setOrigTempo(double tempo) {
    change<&SXMelodyNote::_setOrigTempo>(_origTempo, tempo, getDummyChangeKind());
}

// Reports the same kind as the original position, so an observer has to read both members to learn
// which one moved.
void SXMelodyNote::_setCurrentScorePositionQuanta(int32_t quanta) {
    change<&SXMelodyNote::_setCurrentScorePositionQuanta>(_currentScorePositionQuanta, quanta,
                                                          getNoteTimeDidChangeKind());
}

void SXMelodyNote::_setCurrentScoreQuantaSourceWaveAnchor(double time) {
    change<&SXMelodyNote::_setCurrentScoreQuantaSourceWaveAnchor>(_currentScoreQuantaSourceWaveAnchor, time,
                                                                  getDummyChangeKind());
}

// The place in the bar is not derived from the score position here, so both must be set to stay in
// step.
void SXMelodyNote::_setCurrentQuantaPositionInBar(int32_t quanta) {
    change<&SXMelodyNote::_setCurrentQuantaPositionInBar>(_currentQuantaPositionInBar, quanta, getDummyChangeKind());
}

// As with the original signature, the note holds a mixed signature until the denominator has been
// set too.
void SXMelodyNote::_setCurrentSignatureNum(int32_t numerator) {
    change<&SXMelodyNote::_setCurrentSignatureNum>(_currentSignatureNum, numerator, getDummyChangeKind());
}

void SXMelodyNote::_setCurrentSignatureDenom(int32_t denominator) {
    change<&SXMelodyNote::_setCurrentSignatureDenom>(_currentSignatureDenom, denominator, getDummyChangeKind());
}

// Leaves the original tempo alone, so the two can be compared later.
void SXMelodyNote::_setCurrentTempo(double tempo) {
    change<&SXMelodyNote::_setCurrentTempo>(_currentTempo, tempo, getDummyChangeKind());
}

void SXMelodyNote::_setQuantizeRatio(double ratio) {
    change<&SXMelodyNote::_setQuantizeRatio>(_quantizeRatio, ratio, getDummyChangeKind());
}

// In quarter notes, not in seconds or quanta.
void SXMelodyNote::_setOffsetSetByQuantizeMaster(double quarterNotes) {
    change<&SXMelodyNote::_setOffsetSetByQuantizeMaster>(_offsetSetByQuantizeMaster, quarterNotes,
                                                         getDummyChangeKind());
}

// shiftTimeAnchor() renews this distance after it has moved the anchor. It is in quarter notes as
// well.
void SXMelodyNote::_setUnquantizedDistToQuantizedPosInQuarters(double quarterNotes) {
    change<&SXMelodyNote::_setUnquantizedDistToQuantizedPosInQuarters>(_unquantizedDistToQuantizedPosInQuarters,
                                                                       quarterNotes, getDummyChangeKind());
}

void SXMelodyNote::_setWantedTempoCompensation(double compensation) {
    change<&SXMelodyNote::_setWantedTempoCompensation>(_wantedTempoCompensation, compensation, getDummyChangeKind());
}

// The mark sits on the earlier note of a pair; the note that follows is not written to.
void SXMelodyNote::_setIsGroupedWithNextNote(bool grouped) {
    change<&SXMelodyNote::_setIsGroupedWithNextNote>(_isGroupedWithNextNote, grouped, getDummyChangeKind());
}

// Marks this note alone. Another note that was the main one keeps its mark until it is cleared by
// a call of its own.
void SXMelodyNote::_setIsNoteGroupMainNote(bool mainNote) {
    change<&SXMelodyNote::_setIsNoteGroupMainNote>(_isNoteGroupMainNote, mainNote, getDummyChangeKind());
}

// Although in cents, this difference is reported by the dummy kind and not as a pitch change.
void SXMelodyNote::_setCurrentPitchDiffToAssignedPitch(float cents) {
    change<&SXMelodyNote::_setCurrentPitchDiffToAssignedPitch>(_currentPitchDiffToAssignedPitch, cents,
                                                               getDummyChangeKind());
}
