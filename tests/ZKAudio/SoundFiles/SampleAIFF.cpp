/*
 * Builds AIFF files as byte strings, from the inside out: aiffChunk() frames any content with its
 * id and size, the other functions fill in particular chunks, and aiffBytes() wraps them all in a
 * FORM chunk.
 */
#include "SampleAIFF.h"

std::string aiffChunk(const std::string& id, const std::string& content) {
    // The size leaves out the padding byte that follows odd content: "odd" is stored with size 3
    // but takes 4 bytes.
    return id + bigEndian(static_cast<uint32_t>(content.size())) + content + std::string(content.size() % 2, '\0');
}

std::string aiffBytes(const std::string& chunks, const std::string& kind) { return aiffChunk("FORM", kind + chunks); }

std::string commonChunk(int16_t channelCount, uint32_t frameCount, int16_t bits, const std::string& coding,
                        const std::string& sampleRate) {
    return aiffChunk("COMM", bigEndian(channelCount) + bigEndian(frameCount) + bigEndian(bits) + sampleRate + coding);
}

// AIFF puts two 32-bit fields, offset and block size, before the samples; both are 0 here.
std::string soundChunk(const std::string& samples) { return aiffChunk("SSND", std::string(8, '\0') + samples); }

std::string makeRichAIFF() {
    const std::string region = std::string(16, 'm') + std::string(40, '\1') + '\5' + "Verse" + std::string(26, '\0');
    const std::string marker = std::string(6, '\2') + '\3' + "one";
    return aiffBytes(aiffChunk("FVER", "1234") + aiffChunk("NAME", "odd") + commonChunk(2, 8, 16) +
                     aiffChunk("MARK", bigEndian(int16_t{2}) + marker + marker) +
                     aiffChunk("COMT", bigEndian(int16_t{1}) + std::string(6, '\1') + bigEndian(int16_t{3}) + "odd ") +
                     soundChunk("The samples of eight frames ... ") + aiffChunk("APPL", "Orvodata") +
                     aiffChunk("MIDI", "note") + aiffChunk("INST", std::string(20, '\7')) +
                     aiffChunk("basc", std::string(84, '\1')) + aiffChunk("regn", bigEndian(2) + region + region));
}
