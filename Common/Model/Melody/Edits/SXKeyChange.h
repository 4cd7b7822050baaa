#pragma once

#include <cstdint>
#include <vector>

class SXMelodyNote;
class ZKList;
class ZTToneScale;

/// A note that goes from one note of a tone scale to another.
struct SXScaleMove {
    SXMelodyNote* note;
    int32_t from;
    int32_t to;
};

/// Says where notes go that leave a key for another one: to what has their place there, so that a melody keeps its
/// course. The moves are in the order of the notes, and begin without going anywhere. Notes that are outside of the key
/// can stay so.
void SXMoveIntoKey(std::vector<SXScaleMove>& moves, ZTToneScale* previousKey, ZTToneScale* key,
                   bool keepsChromaticNotes);

/// The key of the recording that the first of these notes comes from.
ZTToneScale* SXGetRecordedKey(const ZKList* notes);
/// The key that notes are in which may have been moved into this one: where they lie better in that of their recording,
/// they were not.
ZTToneScale* SXFindKeyOfNotes(const ZKList* notes, ZTToneScale* movedInto);
