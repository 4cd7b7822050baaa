#pragma once

#include <cstdint>
#include <vector>

/// A sixteenth note of a bar map that is being made anew. The same record serves for rows of beats and of clock ticks.
struct SubBeatEntry {
    double time = 0;
    double beat = 0; ///< its position in quarter notes
    double tempo = 120;
    int32_t signatureNum = 4;
    int32_t signatureDenom = 4;

    bool hasSignatureOf(const SubBeatEntry& other) const {
        return signatureNum == other.signatureNum && signatureDenom == other.signatureDenom;
    }
    void takeSignatureOf(const SubBeatEntry& other) {
        signatureNum = other.signatureNum;
        signatureDenom = other.signatureDenom;
    }
    int32_t getSixteenthsPerBar() const { return 16 * signatureNum / signatureDenom; }
};

using SubBeatEntries = std::vector<SubBeatEntry>;
