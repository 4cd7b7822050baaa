#pragma once

#include <cstdint>
#include <numeric>
#include <vector>

/// A sixteenth note of a bar map that is being made anew. The same record serves for rows of beats and of clock ticks.
struct SubBeatEntry {
    double time = 0;
    double beat = 0; ///< its position in quarter notes
    double tempo = 120;
    int32_t signatureNum = 4;
    int32_t signatureDenom = 4;

    /// Where bars end between two sixteenth notes, those of so many bars as end on one.
    int32_t getSixteenthsPerBar() const { return 16 * signatureNum / std::gcd(16 * signatureNum, signatureDenom); }
    bool hasSignatureOf(const SubBeatEntry& other) const {
        return signatureNum == other.signatureNum && signatureDenom == other.signatureDenom;
    }
    void takeSignatureOf(const SubBeatEntry& other) {
        signatureNum = other.signatureNum;
        signatureDenom = other.signatureDenom;
    }
    /// The same, so many sixteenth notes later, or earlier for a negative number.
    SubBeatEntry movedBy(int32_t sixteenths, double secondsPerSixteenth) const;
};

using SubBeatEntries = std::vector<SubBeatEntry>;

/// The time between the last two, or the length of a sixteenth note at the tempo of the only one.
double getLastInterval(const SubBeatEntries& entries);

/// The target gets the source's signatures; where that is longer it grows, and where it is shorter the last one stays.
void copySubBeatSignatures(const SubBeatEntries& source, SubBeatEntries& target);

/// Sixteenth notes from beats or ticks that lie anywhere. Empty when these do not reach the first sixteenth.
SubBeatEntries resampleToSubBeats(const SubBeatEntries& beats);

/// Brings a single late or early sixteenth back between its regular neighbours, and computes all tempos.
void smoothSubBeatEntries(SubBeatEntries& entries);

/// Puts a change of signature at the bar line before it, or at the next one when most of the bar has passed. The
/// changes are those of the source; the first signature holds until then.
void moveSignaturesToBarLines(const SubBeatEntries& source, SubBeatEntries& entries);
