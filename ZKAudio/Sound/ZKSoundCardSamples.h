#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

// The samples of sound cards (platform::SoundCardSample), byte by byte. What is no number becomes silence, and so do
// types that are not known here.

void ZKReadSoundCardSamples(int32_t sampleType, const std::byte* card, std::span<float> samples);
/// Limits them to what a card can play.
void ZKWriteSoundCardSamples(int32_t sampleType, std::span<const float> samples, std::byte* card);
/// Leaves the memory of unknown types alone, since nobody knows how much there is.
void ZKSilenceSoundCardSamples(int32_t sampleType, std::byte* card, size_t count);
