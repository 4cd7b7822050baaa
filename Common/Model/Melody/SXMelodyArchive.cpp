/*
 * Writes a melody as a bare sequence of values and reads the sequences of earlier versions as
 * well. Reading has two stages: initWithCoder fills the fields in stream order, leaving the
 * stretch after the notes to decodePlaySettings, and finishDecodingWithCoder then rebuilds the
 * note and segment lists, replaces unusable numbers and adds the segments to the track's play
 * chain. The lists have to be rebuilt first, because the later steps walk them.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

// The record that documents, phrases and the pasteboard hold. Sequences have no names in them: the version tells which
// values there are.

namespace {

// A value added to or removed from encodeWithCoder needs a higher number here and a matching
// version test at the same place in the reading code; otherwise every value behind it is misread.
constexpr int32_t archiveVersion = 23;

/// Reads values that only old melodies had.
class OldValues {
public:
    // Each skip decodes with the type that was stored and drops the result, which leaves the coder
    // at the next value.
    explicit OldValues(ZKCoder* coder) : _coder(coder) {}
    void skipObject() { _coder->decodeObject(); }
    void skipBool() { _coder->decodeBool(); }
    void skipDouble() { _coder->decodeDouble(); }
    void skipFloats(int32_t count) {
        while (count-- > 0)
            _coder->decodeFloat();
    }

private:
    ZKCoder* _coder;
};

/// How the melody was to be played, in the numbers of old versions.
SXPlayAlgorithmParams* createOldPlayAlgorithmParams(int32_t algorithmIndex, int32_t playMode) {
    // Index 2 survives only together with play mode 2. A version 5 record with index 1 and a false
    // flag arrives here as index 2 and mode 0, and so gets algorithm 4.
    if (algorithmIndex == 2 && playMode != 2)
        algorithmIndex = 4;
    SXPlayAlgorithmParams* params = SXPlayAlgorithmParams::createWithAlgorithmIndex(algorithmIndex);
    params->_setByUser = playMode;
    return params;
}

} // namespace

void SXMelody::encodeWithCoder(ZKCoder* coder) {
    coder->setVersionForClassname("SXMelody"_zk, archiveVersion);
    coder->encodeObject(_allWaveSegments);
    coder->encodeObjectReference(getSuperobject());
    coder->encodeObject(_melodyName);
    coder->encodeObject(_melodyNotes);
    coder->encodeDouble(_playTempoAdaption);
    coder->encodeObject(_detectSoundfileParameters);
    coder->encodeFloat(getPitchRatio());
    coder->encodeFloat(getFormantRatio());
    coder->encodeBool(takesGlobalOffsets());
    _midiOutput->encodeWithCoder(coder);
    coder->encodeBool(_notesHaveTonalMeaning);
    coder->encodeFloat(_referencePitch);
    coder->encodeBool(_melodyNameIsInital);
}

void SXMelody::initWithCoder(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("SXMelody"_zk);
    OldValues old(coder);
    // Makes the next checkDecodedNotes do its work; the lists read below are raw until then.
    _hasUncheckedNotes = true;
    if (version >= 9)
        _allWaveSegments = coder->decodeObjectOfKind<ZKList>();
    // Becomes null if the stored superobject is not a melody track; finishDecodingWithCoder then
    // leaves the play chain alone.
    _track = dynamic_cast<SXMelodyTrack*>(coder->decodeObject());
    if (version < 12)
        old.skipObject();
    _melodyName = coder->decodeObjectOfKind<ZKString>();
    if (version < 6)
        old.skipObject();
    _melodyNotes = coder->decodeObjectOfKind<ZKList>();
    if (version >= 5 && version <= 11)
        old.skipObject();
    decodePlaySettings(coder, version);
    if (version >= 15)
        _detectSoundfileParameters = coder->decodeObjectOfKind<SXDetectSoundfileParameters>();
    if (version >= 16) {
        _playValues->melodyPitchRatio = coder->decodeFloat();
        _playValues->melodyFormantRatio = coder->decodeFloat();
    }
    if (version >= 19)
        _playValues->melodyTakesGlobalOffsets = coder->decodeBool();
    if (version >= 17)
        _midiOutput->initWithCoder(coder, version);
    if (version >= 21)
        _notesHaveTonalMeaning = coder->decodeBool();
    if (version >= 22)
        _referencePitch = coder->decodeFloat();
    // The version test must come first, since && then keeps decodeBool from reading a value that
    // older records do not have.
    _melodyNameIsInital = version >= 23 && coder->decodeBool();
}

// Reads the stretch between the notes and the detection parameters. For version 23 that is a
// single double, the tempo adaption; the other branches serve older records, and their order is
// the order of the stream.
void SXMelody::decodePlaySettings(ZKCoder* coder, int32_t version) {
    OldValues old(coder);
    if (version < 8)
        old.skipBool();
    int32_t algorithmIndex = version < 13 ? coder->decodeInt() : 0;
    // Before version 7 the stored index was one lower, so a stored 1 means 2 here.
    if (version < 7)
        ++algorithmIndex;
    if (version < 11)
        old.skipFloats(3);
    // The stored number counts 44100 to the unit: 22050 becomes 0.5.
    if (version < 3)
        _legacyStartTime = coder->decodeFloat() / 44100.0;
    if (version < 8) {
        old.skipFloats(2);
        old.skipBool();
    }
    if (version < 6)
        old.skipBool();
    // Stored as a double from version 12 on and as a float in versions 2 to 11; version 1 has none
    // and leaves the field as it was.
    if (version >= 12)
        _playTempoAdaption = coder->decodeDouble();
    else if (version >= 2)
        _playTempoAdaption = coder->decodeFloat();
    if (version >= 7 && version <= 11)
        old.skipFloats(1);
    if (version == 12 || version == 13)
        old.skipDouble();
    // Mode 2 stands for versions below 4, which stored none. Versions 4 to 9 stored a flag that
    // maps to 2 or 0, versions 10 to 12 the number itself.
    int32_t playMode = 2;
    if (version >= 10 && version <= 12)
        playMode = coder->decodeInt();
    else if (version >= 4 && version <= 9)
        playMode = coder->decodeBool() ? 2 : 0;
    if (version < 13)
        _playAlgorithmParams = createOldPlayAlgorithmParams(algorithmIndex, playMode);
}

void SXMelody::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    const int32_t version = coder->getVersionForClassname("SXMelody"_zk);
    checkDecodedNotes();
    checkDecodedSettings();
    _midiOutput->finishDecoding();
    // Comes after the check of the notes, so segments dropped there do not enter the play chain.
    if (_track)
        for (SXWaveSegment* waveSegment : _allWaveSegments)
            _track->_addWaveSegmentToPlayChain(waveSegment);
    _tookDetectedNotes = areAllSourceWavesDetected();
    _isPitchSummaryValid = !_tookDetectedNotes;
    SXWaveSegment* firstWaveSegment = getWaveSegmentOfFirstNote();
    // Older records lack this flag, so it is taken from the first note's source wave, and is false
    // if that segment has no wave.
    if (version < 21 && firstWaveSegment)
        _notesHaveTonalMeaning =
            firstWaveSegment->getSourceWave() && firstWaveSegment->getSourceWave()->hasTonalNotes();
}

/// The melody's list says which notes there are. Each stands there once and belongs to a wave segment that plays it,
/// and the notes of one wave segment stand in the order of their sound.
void SXMelody::checkDecodedNotes() {
    // Clears the flag while testing it, so a further call returns at once until another decode
    // sets it.
    if (!std::exchange(_hasUncheckedNotes, false))
        return;
    std::unordered_set<SXMelodyNote*> knownNotes;
    std::unordered_map<SXWaveSegment*, std::vector<SXMelodyNote*>> notesOfWaveSegments;
    // Remembers which segment held each position of the list, so that sorting the notes of one
    // segment leaves the positions of the others alone.
    std::vector<SXWaveSegment*> places;
    for (SXMelodyNote* note : _melodyNotes) {
        SXWaveSegment* waveSegment = note->getWaveSegment();
        if (!waveSegment || waveSegment->getMelody() != this) {
            // A note that names another melody keeps that link; only a link to this melody is
            // cleared.
            if (note->getMelody() == this)
                note->setMelody(nullptr);
        } else if (knownNotes.insert(note).second) {
            note->setMelody(this);
            notesOfWaveSegments[waveSegment].push_back(note);
            places.push_back(waveSegment);
        }
    }
    const auto startsEarlier = [](SXMelodyNote* a, SXMelodyNote* b) {
        return a->getStartInSourceWave() < b->getStartInSourceWave();
    };
    for (auto& [waveSegment, notes] : notesOfWaveSegments) {
        // Stable, so notes with equal starts keep their order from the list.
        std::stable_sort(notes.begin(), notes.end(), startsEarlier);
        waveSegment->takeDecodedNotes(notes);
    }

    const ZKRef<ZKList> sortedNotes = ZKNew<ZKList>();
    std::unordered_map<SXWaveSegment*, size_t> takenNotes;
    // Deals the sorted notes back to the remembered positions. A list a2, b1, a1 has the places A,
    // B, A and becomes a1, b1, a2. The count for a segment starts at zero on its first access.
    for (SXWaveSegment* waveSegment : places)
        sortedNotes->addObject(notesOfWaveSegments[waveSegment][takenNotes[waveSegment]++]);
    _melodyNotes = sortedNotes;
    checkDecodedWaveSegments(notesOfWaveSegments);
}

/// Those that play notes, each once. Early versions did not store them.
void SXMelody::checkDecodedWaveSegments(
    const std::unordered_map<SXWaveSegment*, std::vector<SXMelodyNote*>>& notesOfWaveSegments) {
    const ZKRef<ZKList> waveSegments = ZKNew<ZKList>();
    std::unordered_set<SXWaveSegment*> knownWaveSegments;
    const auto add = [&](SXWaveSegment* waveSegment) {
        if (notesOfWaveSegments.contains(waveSegment) && knownWaveSegments.insert(waveSegment).second)
            waveSegments->addObject(waveSegment);
    };
    // Stored segments keep their order; those the stored list lacks follow in the order of their
    // first notes.
    for (SXWaveSegment* waveSegment : _allWaveSegments)
        add(waveSegment);
    for (SXMelodyNote* note : _melodyNotes)
        add(note->getWaveSegment());
    _allWaveSegments = waveSegments;
}

void SXMelody::checkDecodedSettings() {
    // NaN, infinity, zero and negative ratios all become the neutral 1. The tempo adaption and
    // start time below are only tested for being finite, so zero passes there.
    auto checkRatio = [](SXMovingValue<float>& ratio) {
        if (!std::isfinite(ratio) || ratio <= 0)
            ratio = 1;
    };
    checkRatio(_playValues->melodyPitchRatio);
    checkRatio(_playValues->melodyFormantRatio);
    if (!std::isfinite(_playTempoAdaption))
        _playTempoAdaption = 1;
    if (!std::isfinite(_legacyStartTime))
        _legacyStartTime = 0;
    if (!std::isfinite(_referencePitch) || _referencePitch <= 0)
        _referencePitch = defaultReferencePitch;
}
