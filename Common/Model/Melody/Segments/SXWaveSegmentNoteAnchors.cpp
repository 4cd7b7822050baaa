/*
 * Builds what the player needs to know about the notes: a table of numbers with a row for each
 * placed note and a closing row, and for the phase vocoder a table of bytes that says which bins
 * start anew at each onset. Both are made from the same list of notes, so their rows match by
 * index. A table is validated when it is filled.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlaySegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <cmath>
#include <vector>

namespace {

constexpr int32_t onsetBinCount = SXPlaySegment::onsetBinCount;

// What the vocoder does where a note starts: byte 0 says it for the note, the others mark the bins that start anew.
constexpr uint8_t plainRestart = 3;
constexpr uint8_t startingBin = 1;

/// The notes that the player places: those with a tone, and the first one in any case.
std::vector<SXMelodyNote*> getAnchoredNotes(ZKList* notes) {
    std::vector<SXMelodyNote*> anchored;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (anchored.empty() || !note->isNonTonal())
            anchored.push_back(note);
    return anchored;
}

// As a frequency ratio: 1200 cents give 2, 700 give about 1.498, and an unchanged note gives 1.
double getTransposition(SXMelodyNote* note) {
    return std::exp2((note->getPitchOffset() + note->getPitchCorrection()) / 1200.0);
}

} // namespace

// As SXPlaySegment::timeList has it.
void SXWaveSegment::calcNoteAnchorTables() {
    const std::vector<SXMelodyNote*> notes = getAnchoredNotes(_notes);
    if (notes.empty())
        return;
    const auto count = static_cast<int32_t>(notes.size());
    // One row more than there are notes, for the end. The writes below are not checked against the
    // size: they put down two numbers for the head and six a row, 26 for three notes, and the two
    // constants have to agree with that.
    _noteAnchorTable =
        SXData::createTable<double>(SXPlaySegment::noteListHead + SXPlaySegment::numbersPerNote * (count + 1));
    const SXElements<double> table(_noteAnchorTable);
    double* place = table.data();
    const auto write = [&](std::initializer_list<double> values) {
        place = std::copy(values.begin(), values.end(), place);
    };

    // Cutting off the fraction gives the number of notes without the closing row: three notes
    // write 3.5.
    write({count + 0.5, count + 0.5});
    for (SXMelodyNote* note : notes) {
        const double anchor = note->getTimeAnchorInSourceWave();
        // Source times count from where the segment begins in the sound, and the third number from
        // the anchor. The first row starts with the segment's play range, not with its note.
        write({note->getTimeAnchorPlayTime(), anchor - _timeOffsetToSourceWave, note->getStartInSourceWave() - anchor,
               getTransposition(note), ZTToneScale::centsToHertz(note->getPitch()),
               note == notes.front() ? _playStartTime : note->getStartTime()});
    }
    // Taken from all notes, so a last note without a tone, which has no row of its own, still sets
    // the end.
    SXMelodyNote* last = getLastNote();
    write({_playEndTime, last->getEndInSourceWave() - _timeOffsetToSourceWave, 0, getTransposition(last),
           ZTToneScale::centsToHertz(last->getPitch()), _playEndTime});
    _noteAnchorTable->validate();

    if (_playAlgorithm->getPlayMode() == SXPlaySegment::PhaseVocoder)
        calcOnsetBinTable(notes);
}

// The first tone starts only the low bins anew. Near the end of the sound there are too few samples left for a restart.
void SXWaveSegment::calcOnsetBinTable(const std::vector<SXMelodyNote*>& notes) {
    const int32_t fourierSize = _playAlgorithm->_fourierSize == 4096 ? 4096 : 2048;
    // The same band for both sizes, as half the size has bins twice as wide: 400 bins of 4096 or
    // 200 of 2048.
    const int32_t lowBinCount = 400 / (4096 / fourierSize);
    // 44100 Hz gives 1 and 96000 Hz gives 2. A rate below 44000 gives 0 and takes half the Fourier
    // size as its window.
    const int32_t decimation = ZKTruncate(_sourceWave->getSampleRate() / 44000.0);
    const int32_t windowLength = decimation >= 1 ? decimation * fourierSize : fourierSize / 2;
    const int32_t lastOnset = _sourceWave->getSampleCount() - 2 * windowLength;

    _onsetBinTable = SXData::createTable<uint8_t>(static_cast<int32_t>(notes.size()) * onsetBinCount);
    const SXElements<uint8_t> table(_onsetBinTable);
    uint8_t* row = table.data();
    bool isAfterFirstTone = false;
    for (SXMelodyNote* note : notes) {
        const int32_t onset = ZKTruncate(note->getTimeAnchorInSourceWave() * _sourceWave->getSampleRate());
        if (!isAfterFirstTone) {
            std::fill_n(row, lowBinCount, plainRestart);
        } else if (onset <= lastOnset) {
            std::fill_n(row, onsetBinCount, startingBin);
            row[0] = plainRestart;
        }
        // Set after the row is written, so a first note without a tone and the first tone behind
        // it both get the low bins. The row moves on even if nothing was written, which keeps it
        // in step with the note.
        isAfterFirstTone = isAfterFirstTone || !note->isNonTonal();
        row += onsetBinCount;
    }
    _onsetBinTable->validate();
}
