#pragma once

#include <cstdint>

class SXTimeTrack;
class ZKList;

// How far it is, in quanta, from a place in the score to the same place in the next bar or, with a direction of -1, in
// the bar before: then it is less than 0. Bars may differ in their length.

int32_t SXGetBarStep(const SXTimeTrack* timeTrack, int32_t quanta, int32_t direction);
/// From where the notes begin.
int32_t SXGetBarStep(const SXTimeTrack* timeTrack, const ZKList* notes, int32_t direction);

/// How long it is from there, in seconds: less than 0 for a step back.
double SXGetStepDuration(const SXTimeTrack* timeTrack, int32_t quanta, int32_t step);

/// Where the notes begin, in quanta. Their place in the score tells it: played notes start beside the beat, and some
/// with a breath.
int32_t SXGetScoreStart(const ZKList* notes);
