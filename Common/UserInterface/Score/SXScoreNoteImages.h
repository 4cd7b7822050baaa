#pragma once

#include "Common/UserInterface/Score/SXNoteEngraving.h"
#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <array>

/// Writes music with images: notes, rests and ties, the clef and the key signature of a treble staff.
///
/// Everything goes to the current graphics context, in its colour. There are images for staff sizes of 6, and of 3
/// and 2 pixels.
class SXScoreNoteImages : public ZKObject {
    ZK_OBJECT(SXScoreNoteImages, ZKObject)
public:
    static constexpr int32_t largeStaffSize = 6;

    static SXScoreNoteImages* getSharedImages();

    /// What no note value can express may follow as a rest.
    void drawScoreNote(const SXScoreNote& note, int32_t staffSize, bool marksTriplets, bool writesRemainder);
    /// All that is drawn for it on a large staff.
    static ZKRect getScoreNoteBounds(const SXScoreNote& note);
    /// An arc below the heads.
    static void drawTie(int32_t staffSize, ZKPoint from, ZKPoint to);

    // These two are for a large staff.
    void drawClef(float x, float middleCHeight);
    void drawKeySignature(int32_t keySignature, float x, float middleCHeight);

    void initObject() override;

private:
    void drawImage(int32_t glyph, int32_t staffSize, ZKPoint corner);

    // The large ones from 1 on, the small ones from 25 on, and those for notes between the lines of a small staff.
    static constexpr size_t firstSmallImage = 24;
    std::array<ZKRef<ZKImage>, 62> _images; ///< null where there is none
};
