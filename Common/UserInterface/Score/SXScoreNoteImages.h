#pragma once

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <array>

/// A note or a rest of a melody as it is written. Positions and lengths are in quanta: a quarter note has 3072.
struct SXScoreNote {
    int32_t position = 0;
    int32_t duration = 0;
    bool isRest = false;
    int32_t pitch = 0;        ///< in semitones from middle C
    int32_t keySignature = 0; ///< how many sharps; flats are negative
    /// A note that lasts longer than its bar is written twice, with a tie.
    int32_t nextBarLine = 0;
    float nextBarX = 0;
    float pixelsPerQuarterNote = 0;
    bool isOnStaff = true; ///< or on a single line, whatever its pitch
    float x = 0;           ///< of the head's middle
    float y = 0;           ///< of middle C, or of the single line
};

/// Writes music with images: notes, rests, ties, the clef and the key signature of a treble staff.
///
/// The staff size is the distance between two lines: 6 pixels with the large images, 3 or 2 with the small ones.
class SXScoreNoteImages : public ZKObject {
    ZK_OBJECT(SXScoreNoteImages, ZKObject)
public:
    static constexpr int32_t largeStaffSize = 6;

    static SXScoreNoteImages* getSharedImages();

    /// Into the current graphics context. What no note value can express may follow as a rest.
    void drawScoreNote(const SXScoreNote& note, int32_t staffSize, bool marksTriplets, bool writesRemainder);
    /// What that covers on a large staff.
    static ZKRect getScoreNoteBounds(const SXScoreNote& note);

    void drawKeySignature(int32_t keySignature, float x, float middleCHeight);
    /// The one that a staff begins with.
    void drawClef(float x, float middleCHeight);
    static void drawTie(int32_t staffSize, ZKPoint from, ZKPoint to);

    void initObject() override;
};
