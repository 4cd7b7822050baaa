/*
 * Holds the signature, tempo, start and individual beats of a bar position, and edits and archives
 * them. A change made through a setter registers its undo, stores the value, works out the lengths
 * anew and then tells the listeners; only the link to the time track is set plainly. Edits are
 * built from these setters, so one edit causes several undo registrations and notifications.
 * Decoding writes the fields directly and leaves the derived values to its finishing step.
 */
#include "Common/Model/Time/SXBarTimeDefinition.h"

#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKStorage.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>
#include <cstring>

// Stored values, archives and edits. The conversions stand in a source of their own.

ZK_DESCRIBE(SXBarTimeDefinition)
    .method<&SXBarTimeDefinition::_setTimeTrack>("_setTimeTrack")
    .method<&SXBarTimeDefinition::_setSignatureNum>("_setSignatureNum")
    .method<&SXBarTimeDefinition::_setSignatureDenom>("_setSignatureDenom")
    .method<&SXBarTimeDefinition::_setTriplets>("_setTriplets")
    .method<&SXBarTimeDefinition::_setTempo>("_setTempo")
    .method<&SXBarTimeDefinition::_setExternalTime>("_setExternalTime")
    .method<&SXBarTimeDefinition::_setExternalTimeAnchor>("_setExternalTimeAnchor")
    .method<&SXBarTimeDefinition::_setIsNewDefinitionSequenceStart>("_setIsNewDefinitionSequenceStart")
    .method<&SXBarTimeDefinition::_setPrevExternalTime>("_setPrevExternalTime")
    .method<&SXBarTimeDefinition::_setPrevExternalTimeAnchor>("_setPrevExternalTimeAnchor")
    .method<&SXBarTimeDefinition::_setIndividualBeats>("_setIndividualBeats");

namespace {

// A further stored field needs a higher number here and a version check in initWithCoder, or older
// archives are read out of step.
constexpr int32_t archiveVersion = 6;

/// So that a beat still has quanta.
constexpr int32_t highestSignatureDenom = 4096;

int32_t getNearestPowerOfTwo(int32_t denominator) {
    // Rounds the exponent, not the number: 5 gives 2.32 + 0.5 and so 4, while 6 gives 2.58 + 0.5
    // and so 8. Zero and negative values count as 1.
    const int32_t exponent = ZKTruncate<int32_t>(std::log2(std::max(denominator, 1)) + 0.5);
    // The exponent of the largest integers rounds to 31, too far for shifting a signed 1, hence
    // the limit of 30.
    return std::min(1 << std::min(exponent, 30), highestSignatureDenom);
}

double limitTempo(double tempo) {
    // The comparisons are arranged so that a tempo that is no number fails both and ends as the
    // lowest tempo.
    return tempo > SXHighestTempo ? SXHighestTempo : tempo >= SXLowestTempo ? tempo : SXLowestTempo;
}

} // namespace

// The lengths have no initial values of their own, so they must be worked out before any getter is
// used.
SXBarTimeDefinition::SXBarTimeDefinition() { updateLengths(); }

ZKModelObjectChangeKind* SXBarTimeDefinition::barTimeDefinitionDidChangeKind() {
    static ZKModelObjectChangeKind* const kind =
        ZKModelObjectChangeKind::createWithName("barTimeDefinitionDidChangeKind"_zk);
    return kind;
}

ZKModelObject* SXBarTimeDefinition::getSuperobject() { return _timeTrack; }

// -- Stored values

void SXBarTimeDefinition::_setTimeTrack(SXTimeTrack* timeTrack) { _timeTrack = timeTrack; }

template <auto Setter, class Member, class Value>
void SXBarTimeDefinition::change(Member& member, const Value& value) {
    // Must come before the assignment, as it takes the value that undo will bring back.
    registerUndo<Setter>(member);
    member = value;
    updateLengths();
    // Comes last, so that listeners asking for lengths get those of the new value.
    didChangeWithKind(barTimeDefinitionDidChangeKind());
}

void SXBarTimeDefinition::_setSignatureNum(int32_t signatureNum) {
    change<&SXBarTimeDefinition::_setSignatureNum>(_signatureNum, std::max(signatureNum, 1));
}

void SXBarTimeDefinition::_setSignatureDenom(int32_t signatureDenom) {
    change<&SXBarTimeDefinition::_setSignatureDenom>(_signatureDenom, getNearestPowerOfTwo(signatureDenom));
}

void SXBarTimeDefinition::_setTriplets(bool triplets) {
    change<&SXBarTimeDefinition::_setTriplets>(_triplets, triplets);
}

void SXBarTimeDefinition::_setTempo(double tempo) { change<&SXBarTimeDefinition::_setTempo>(_tempo, tempo); }

void SXBarTimeDefinition::_setExternalTime(double time) {
    change<&SXBarTimeDefinition::_setExternalTime>(_externalTime, time);
}

void SXBarTimeDefinition::_setExternalTimeAnchor(double time) {
    change<&SXBarTimeDefinition::_setExternalTimeAnchor>(_externalTimeAnchor, time);
}

void SXBarTimeDefinition::_setIsNewDefinitionSequenceStart(bool isNewDefinitionSequenceStart) {
    change<&SXBarTimeDefinition::_setIsNewDefinitionSequenceStart>(_isNewDefinitionSequenceStart,
                                                                   isNewDefinitionSequenceStart);
}

void SXBarTimeDefinition::_setPrevExternalTime(double time) {
    change<&SXBarTimeDefinition::_setPrevExternalTime>(_prevExternalTime, time);
}

void SXBarTimeDefinition::_setPrevExternalTimeAnchor(double time) {
    change<&SXBarTimeDefinition::_setPrevExternalTimeAnchor>(_prevExternalTimeAnchor, time);
}

// Does not use the shared template, because the sixteenths must be read from the new storage
// before the time track and the listeners hear of the change.
void SXBarTimeDefinition::_setIndividualBeats(ZKStorage* individualBeats) {
    registerUndo<&SXBarTimeDefinition::_setIndividualBeats>(_individualBeats);
    _individualBeats = individualBeats;
    // For a list that breaks the rules the sixteenths are left empty, so conversions would go on
    // with regular beats.
    const bool isUsable = readIndividualBeats();
    ZKAssertNamed(isUsable, "individualBeats");
    updateLengths();
    didChangeWithKind(barTimeDefinitionDidChangeKind());
}

ZKRef<ZKStorage> SXBarTimeDefinition::newIndividualBeats(const std::vector<double>& beats) {
    ZKRef<ZKStorage> storage = ZKNew<ZKStorage>();
    storage->setRefersToElements(false);
    storage->setElementSize(sizeof(double));
    storage->setEncoding(ZKSwapDouble);
    storage->setCount(static_cast<int32_t>(beats.size()));
    // The count is set first so that there is room to copy into: 17 beats take 136 bytes. The
    // storage then no longer depends on the vector.
    std::memcpy(storage->getBytes(), beats.data(), beats.size() * sizeof(double));
    return storage;
}

// False, and there are none, where a walk over them would not get on.
bool SXBarTimeDefinition::readIndividualBeats() {
    // Cleared before any check, so that each early return leaves no beats of the former list
    // behind.
    _sixteenths.clear();
    const int32_t count = _individualBeats ? _individualBeats->getCount() : 0;
    // No storage and an empty one are both valid and mean regular beats.
    if (count == 0)
        return true;
    // Must be checked before the elements are read as doubles.
    if (_individualBeats->getElementSize() != sizeof(double))
        return false;
    const auto* beats = _individualBeats->getElementAtIndex<const double>(0);
    // Negated on purpose: a value that is no number makes the comparison false and is then found
    // as not rising.
    const auto doesNotRise = [](double beat, double next) { return !(beat < next); };
    // As the values rise from 0 to a finite last one, those between are finite, too. The list 0,
    // 0.12, 0.12 fails because of its equal pair; a list of just 0 passes, but does not count as
    // individual beats.
    if (beats[0] != 0 || !std::isfinite(beats[count - 1]) ||
        std::adjacent_find(beats, beats + count, doesNotRise) != beats + count)
        return false;
    _sixteenths.assign(beats, beats + count);
    return true;
}

// Asked for much more often than changed: conversions find all of this ready.
void SXBarTimeDefinition::updateLengths() {
    // In 6/8 at 120 a beat lasts 60 / 120 / 8 * 4 = 0.25 seconds, a bar 1.5 and a quarter note
    // 0.5.
    const double secondsPerBeat = 60 / _tempo / _signatureDenom * 4;
    const double secondsPerQuarterNote = secondsPerBeat * 0.25 * _signatureDenom;
    const double quantaPerSecond = _tempo * SXQuantaPerQuarterNote / 60;
    const int32_t quantaPerBeat = SXQuantaPerWholeNote / _signatureDenom;
    // The quanta of a bar are multiplied in 64 bits and then limited, since the numerator has no
    // upper bound. Sub-beats and ticks stay at 1 or more where the integer division would give 0.
    _lengths = {
        .secondsPerBeat = secondsPerBeat,
        .secondsPerBar = secondsPerBeat * _signatureNum,
        .secondsPerQuarterNote = secondsPerQuarterNote,
        .quarterNotesPerSecond = 1 / secondsPerQuarterNote,
        .quantaPerSecond = quantaPerSecond,
        .secondsPerQuantum = 1 / quantaPerSecond,
        .quantaPerBeat = quantaPerBeat,
        .quantaPerBar = ZKSaturate<int32_t>(int64_t{quantaPerBeat} * _signatureNum),
        .quantaPerSubBeat = std::max(quantaPerBeat / 4, 1),
        .quantaPerTick = std::max(quantaPerBeat / 96, 1),
    };
    // The places of later bar positions follow from these lengths, so the time track must learn of
    // them. A bar position outside a time track has nobody to tell.
    if (_timeTrack)
        _timeTrack->barPositionDidChange(this);
}

// -- Archives

void SXBarTimeDefinition::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("SXBarTimeDefinition"_zk, archiveVersion);
    // The values carry no names, so their order and types must match initWithCoder. Neither the
    // previous times nor the lengths are stored, as decoding derives them.
    coder->encodeObjectReference(_timeTrack);
    coder->encodeInt(_signatureNum);
    coder->encodeInt(_signatureDenom);
    coder->encodeBool(_triplets);
    coder->encodeDouble(_tempo);
    coder->encodeDouble(_externalTime);
    coder->encodeDouble(_externalTimeAnchor);
    coder->encodeBool(_isNewDefinitionSequenceStart);
    coder->encodeObject(_individualBeats);
}

void SXBarTimeDefinition::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    const int32_t version = coder->getVersionForClassname("SXBarTimeDefinition"_zk);
    // Archives below version 4 hold these numbers as floats; reading them as doubles would shift
    // all that follows.
    const auto decodeNumber = [&] { return version < 4 ? double{coder->decodeFloat()} : coder->decodeDouble(); };
    // The result is dropped, but the object must be read to reach the next value.
    if (version >= 3)
        coder->decodeObject(); // the time track knows its bar positions, and tells them
    // The fields are set without their setters, so the same limits are applied here by hand and no
    // undo is registered.
    _signatureNum = std::max(coder->decodeInt(), 1);
    _signatureDenom = getNearestPowerOfTwo(coder->decodeInt());
    // Fields that an older archive lacks keep the values they were constructed with.
    if (version >= 5)
        _triplets = coder->decodeBool();
    const double tempo = decodeNumber();
    _externalTime = decodeNumber();
    if (version >= 2)
        _externalTimeAnchor = decodeNumber();
    if (version >= 3)
        _isNewDefinitionSequenceStart = coder->decodeBool();
    if (version >= 6)
        _individualBeats = coder->decodeObjectOfKind<ZKStorage>();
    // The tempo is tested before it is limited, because limitTempo would turn a value that is no
    // number into a valid tempo and hide the damage.
    if (!std::isfinite(tempo) || !std::isfinite(_externalTime) || !std::isfinite(_externalTimeAnchor))
        coder->setFailureReason("Damaged data: a time or a tempo is no number."_zk);
    _tempo = limitTempo(tempo);
    // A decoded bar position counts as not yet edited, so the previous times equal the present
    // ones.
    _prevExternalTime = _externalTime;
    _prevExternalTimeAnchor = _externalTimeAnchor;
}

void SXBarTimeDefinition::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    // The archive has only the storage, so the sixteenths are taken from it and checked here.
    if (!readIndividualBeats())
        coder->setFailureReason("Damaged data: the beats of a bar do not follow each other."_zk);
    updateLengths();
}

// -- Edits

void SXBarTimeDefinition::setStartAndAnchor(double start, double anchor) {
    // The previous values are set alike, so that no movement of this edit is left to be seen
    // between old and new.
    _setExternalTime(start);
    _setPrevExternalTime(start);
    _setExternalTimeAnchor(anchor);
    _setPrevExternalTimeAnchor(anchor);
}

void SXBarTimeDefinition::setSignatureTempoAndTime(int32_t signatureNum, int32_t signatureDenom, double tempo,
                                                   double time) {
    _setSignatureNum(signatureNum);
    _setSignatureDenom(signatureDenom);
    // Limited here, since the setter stores any tempo it gets.
    _setTempo(limitTempo(tempo));
    setStartTime(time);
}

void SXBarTimeDefinition::takeValuesFrom(SXBarTimeDefinition* other) {
    _setSignatureNum(other->_signatureNum);
    _setSignatureDenom(other->_signatureDenom);
    _setTriplets(other->_triplets);
    _setTempo(other->_tempo);
    setStartAndAnchor(other->_externalTime, other->_externalTimeAnchor);
    // Makes a storage of its own, so that the two bar positions do not share one.
    if (other->_individualBeats)
        _setIndividualBeats(newIndividualBeats(other->_sixteenths));
}

void SXBarTimeDefinition::setTempoKeepingAnchor(double tempo) {
    // Kept because the setter overwrites it, while both the start and the beats are scaled by the
    // ratio of old to new.
    const double oldTempo = _tempo;
    _setTempo(limitTempo(tempo));
    if (isOnlyBarPosition()) {
        // With the anchor at 10, the start at 2 and the tempo going from 60 to 120, the start
        // becomes 10 - 8 * 60 / 120 = 6. The anchor is 8 quarter notes after the start both before
        // and after. Beside other bar positions the start stays put.
        _setExternalTime(_externalTimeAnchor - (_externalTimeAnchor - _externalTime) * oldTempo / _tempo);
        _setPrevExternalTime(_externalTime);
    }
    scaleIndividualBeats(oldTempo);
}

void SXBarTimeDefinition::moveStartBy(bool moveAnchorToo, double seconds) {
    _setExternalTime(_externalTime + seconds);
    // Takes the start as already moved; adding the seconds again would move it twice.
    _setPrevExternalTime(_externalTime);
    if (!moveAnchorToo)
        return;
    _setExternalTimeAnchor(_externalTimeAnchor + seconds);
    _setPrevExternalTimeAnchor(_externalTimeAnchor);
}

void SXBarTimeDefinition::setStartTime(double time) { setStartAndAnchor(time, time); }

bool SXBarTimeDefinition::fitTempoToNextBarPosition(int32_t barCount) {
    const SXBarTimeDefinition* next = getNextBarPosition();
    // Nothing to reach up to, so the tempo stays and counts as fitting.
    if (!next)
        return true;
    const double seconds = next->_externalTime - _externalTime;
    // Rounds to the nearest count: with bars of 2 seconds, a gap of 7 seconds gives (7 + 1) / 2 =
    // 4 bars, one of 6.9 gives 3.
    if (barCount == 0)
        barCount = ZKTruncate<int32_t>((seconds + 0.5 * getSecondsPerBar()) / getSecondsPerBar());
    // Four bars of 4/4 in 7 seconds need 240 * 4 * 4 / (4 * 7), about 137.1. A gap shorter than
    // half a bar is filled with one bar.
    const double tempo = 240.0 * std::max(barCount, 1) * _signatureNum / (_signatureDenom * seconds);
    const double oldTempo = _tempo;
    _setTempo(limitTempo(tempo));
    scaleIndividualBeats(oldTempo);
    // Comparing exactly works, because limitTempo hands back a tempo within its range unchanged.
    return _tempo == tempo;
}

SXBarTimeDefinition* SXBarTimeDefinition::splitAtTime(double time) {
    // A time up to half a beat before a bar line counts as on it. With bars of 2 seconds and beats
    // of 0.5, 3.8 seconds give bar 2, but 3.7 give bar 1.
    const int32_t bar = ZKTruncate<int32_t>((time - _externalTime + 0.5 * getSecondsPerBeat()) / getSecondsPerBar());
    // Both parts must keep a bar. The last bar position has no end, so there just the first test
    // applies.
    if (bar < 1 || (hasNextBarPosition() && getBarCount() - bar < 1))
        return nullptr;
    // The old anchor may lie in the bars that now go to the new bar position.
    _setExternalTimeAnchor(_externalTime);
    ZKRef<SXBarTimeDefinition> rest = ZKNew<SXBarTimeDefinition>();
    rest->takeValuesFrom(this);
    rest->removeIndividualBeats(); // they are those of the first bar, which stays
    // Must follow takeValuesFrom, which has copied the old start and anchor.
    rest->setStartTime(_externalTime + bar * getSecondsPerBar());
    // The local reference ends here, so a caller that wants to keep the result must hold it.
    return rest.autorelease();
}

void SXBarTimeDefinition::removeIndividualBeats() { _setIndividualBeats(nullptr); }

void SXBarTimeDefinition::scaleIndividualBeats(double oldTempo) {
    if (!hasIndividualBeats())
        return;
    // Beats are in seconds, so they shrink as the tempo grows: from 60 to 120 a beat at 1.0 moves
    // to 0.5. The first stays 0, as the rules for the list demand. A copy is scaled because the
    // setter refills the member.
    std::vector<double> scaled = _sixteenths;
    for (double& beat : scaled)
        beat *= oldTempo / _tempo;
    _setIndividualBeats(newIndividualBeats(scaled));
}
