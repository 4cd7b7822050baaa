#pragma once

#include "SampleSounds.h"
#include "tests/ZKFoundation/Files/ArchiveBytes.h"

// AIFF files written by hand.

std::string aiffChunk(const std::string& id, const std::string& content);
/// An AIFF file of these chunks, or an AIFC file.
std::string aiffBytes(const std::string& chunks, const std::string& kind = "AIFF");

const std::string extended44100 = fromHex("40 0E AC 44 00 00 00 00 00 00");
/// The coding is for AIFC files.
std::string commonChunk(int16_t channelCount, uint32_t frameCount, int16_t bits, const std::string& coding = "",
                        const std::string& sampleRate = extended44100);
std::string soundChunk(const std::string& samples);

/// With every kind of chunk that we understand.
std::string makeRichAIFF();
