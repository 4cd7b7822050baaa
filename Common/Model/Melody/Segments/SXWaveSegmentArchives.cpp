/*
 * Writes a segment to an archive and reads it and its older versions back. Values have no names
 * there, so they must be read in exactly the order in which they were written. initWithCoder takes
 * the stored values, finishDecodingWithCoder then settles the notes and the source wave and
 * derives the extent from them, and awakeFromCoder adapts play parameters, pitches and times
 * before the tables are asked for.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXTransformationFilter.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXOtherAnalysis.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"

#include <cmath>

/// A sound that is missing now may be there again when the archive is read.
void SXWaveSegment::encodeSourceWaveReference(ZKCoder* coder) {
    ZKAssert(_sourceWave || _missingSoundFilePath); // without it nobody could read the archive
    if (_sourceWave) {
        // Fetched before encodeWithCoder writes the count as its last value; the other way round,
        // the archive would hold an outdated one.
        _sourceWaveSaveCount = _sourceWave->getSaveCountForDocuments();
        return _sourceWave->encodeReference(coder);
    }
    coder->encodeObject(_missingSoundFilePath);
    coder->encodeObject(_missingSoundArchiveIdentifier);
}

void SXWaveSegment::encodeWithCoder(ZKCoder* coder) {
    // A value added here needs a higher version and a check for it in initWithCoder, at the same
    // place in the order.
    coder->setVersionForClassname("SXWaveSegment"_zk, 13);
    encodeSourceWaveReference(coder);
    coder->encodeObject(_notes);
    coder->encodeObjectReference(_melody);
    coder->encodeDouble(_startMargin);
    coder->encodeDouble(_endMargin);
    coder->encodeObject(_playAlgorithm);
    coder->encodeObject(_transformationFilter);
    coder->encodeInt(_sourceWaveSaveCount);
}

namespace {

void skipIntegers(ZKCoder* coder, int32_t count) {
    for (; count > 0; --count)
        coder->decodeInt();
}

void skipFloats(ZKCoder* coder, int32_t count) {
    for (; count > 0; --count)
        coder->decodeFloat();
}

// The extent of the segment, which follows from its notes.
void skipOldTimeRange(ZKCoder* coder, int32_t version) {
    // Before version 2 these were four integers, in version 2 a double and an integer for each
    // end. They are read only to get past them.
    if (version < 2) {
        skipIntegers(coder, 4);
        return;
    }
    for (int32_t end = 0; end < 2; ++end) {
        coder->decodeDouble();
        coder->decodeInt();
    }
}

} // namespace

double SXWaveSegment::checkMargin(double margin) {
    // Infinity would pass the comparison alone, hence the test for finite values. 0 is a valid
    // margin; -0.5 becomes 0.002.
    return std::isfinite(margin) && margin >= 0 ? margin : defaultMargin;
}

void SXWaveSegment::initWithCoder(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("SXWaveSegment"_zk);
    const SXSourceWaveReference reference = SXSourceWavePool::getSharedPool()->decodeSourceWaveReference(coder);
    // Nothing after the reference is read then, and the other members keep the values they had.
    if (!reference.isRead())
        return;
    _sourceWave = reference.sourceWave;
    _oldSoundFilePath = reference.oldPath;
    _sourceWaveMissing = reference.isDropped;
    if (_sourceWaveMissing) {
        _missingSoundFilePath = reference.storedPath->getImmutableString(); // these are decoded first
        _missingSoundArchiveIdentifier = reference.fileArchiveIdentifier;
    }

    const ZKRef<ZKList> notes = coder->decodeObjectOfKind<ZKList>();
    _melody = coder->decodeObjectOfKind<SXMelody>();
    // Without a melody the list is kept as decoded until finishDecodingWithCoder replaces it by
    // one that has no duplicates and doesn't retain its notes.
    if (notes && !_melody) // a melody gives the segment its notes
        _notes = notes;
    if (version < 3)
        skipOldTimeRange(coder, version);
    // Versions 3 to 5 stored floats, later ones doubles. Older archives have no margins, so the
    // defaults stay.
    for (double* margin : {&_startMargin, &_endMargin})
        if (version >= 3)
            *margin = checkMargin(version >= 6 ? coder->decodeDouble() : coder->decodeFloat());
    if (version < 3)
        skipFloats(coder, 1);
    // A version 2 archive passes through all the skips: its old extent, one float, then one
    // integer and three floats.
    if (version < 4) {
        skipIntegers(coder, 1);
        skipFloats(coder, 3);
    }

    // Null must not replace the parameters that are there, as awakeFromCoder uses them without a
    // check.
    if (version >= 8) {
        if (auto* params = coder->decodeObjectOfKind<SXPlayAlgorithmParams>())
            _playAlgorithm = params;
    }
    if (version >= 9)
        _transformationFilter = coder->decodeObjectOfKind<SXTransformationFilter>();
    if (version >= 12) {
        _sourceWaveSaveCount = coder->decodeInt();
        if (_sourceWave)
            SXSourceWavePool::getSharedPool()->checkSaveCountOfReference(coder, _sourceWave, _sourceWaveSaveCount);
    }
}

void SXWaveSegment::takeDecodedNotes(const std::vector<SXMelodyNote*>& notes) {
    _notes = makeNoteList(nullptr);
    for (SXMelodyNote* note : notes)
        _notes->addObject(note);
}

void SXWaveSegment::finishDecodingWithCoder(ZKCoder* coder) {
    if (_melody)
        _melody->checkDecodedNotes();
    else
        _notes = makeNoteList(_notes);
    // The path is only needed up to here, and the exchange clears it.
    if (const ZKRef<ZKFilePath> path = std::exchange(_oldSoundFilePath, nullptr))
        _sourceWave = SXSourceWavePool::getSharedPool()->findSourceWaveOfOldReference(coder, path, _sourceWave);
    if (!_sourceWave)
        return;
    _sourceWave->completeDecoding(coder);
    _sourceWave->addWaveSegment(this);
    takeFrameRate();
    // The extent is no longer stored; it follows from the notes and the margins.
    updateTimeRange(_notes, _startMargin, _endMargin);
}

void SXWaveSegment::awakeFromCoder(ZKCoder* coder) {
    // Changed on a copy, since other objects may hold the decoded parameters too. This precedes
    // the merge below, so the 0 is what fills a gap in the melody's parameters.
    if (coder->getVersionForClassname("SXWaveSegment"_zk) < 13) {
        _playAlgorithm = _playAlgorithm->copy();
        _playAlgorithm->_formantResolution = 0;
    }

    if (SXPlayAlgorithmParams* params = _melody ? _melody->getPlayAlgorithmParams() : nullptr)
        _playAlgorithm = params->copyFilledFrom(_playAlgorithm);
    if (!_sourceWave)
        return;
    // Notes keep their stored pitches unless the sound may have been analysed differently since
    // the segment was saved.
    if (_sourceWave->mayHaveChangedSince(_sourceWaveSaveCount) || SXHasOtherAnalysis(coder, _sourceWave))
        for (SXMelodyNote* note : _notes)
            note->followAnalysedPitch();
    // Differences up to 0.00001 seconds count as none. The shift is in seconds alone, with 0
    // quanta.
    if (_melody && std::abs(_melody->getLegacyStartTime()) > 1e-5)
        shiftInPlayTime(0, _melody->getLegacyStartTime());
    // The archive holds no tables, so they have to be computed.
    awaitTableUpdate();
}
