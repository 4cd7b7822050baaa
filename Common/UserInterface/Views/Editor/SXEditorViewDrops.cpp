// A sound that is dragged over the editor is seen where its notes would come: at their times and pitches.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/Melody/SXDroppedSound.h"
#include "Common/UserInterface/Views/Melody/SXSoundFileDrop.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"

#include <algorithm>

namespace {

constexpr float centsPerKey = 100;

/// As "A", or as "Am" for a scale with a minor third.
ZKString* getKeyName(ZTToneScale* toneScale) {
    constexpr int32_t minorThird = 3;
    ZKString* name = toneScale->getNoteName(toneScale->getKeyBaseNote(), false);
    // Judged only for scales of 12 notes. If both thirds are in use, the name stays plain "A".
    const bool isMinor = toneScale->getNotesPerOctave() == 12 && toneScale->isScaleNoteUsedAtIndex(minorThird) &&
                         !toneScale->isScaleNoteUsedAtIndex(minorThird + 1);
    return isMinor ? ZKString::createWithFormat("%@m", name) : name;
}

} // namespace

ZKRect SXEditorView::createDropImage(ZKSoundFile* soundFile, ZKList* notes, ZKDraggingInfo* info) {
    const float x = convertPointFromRootView(info->getLocation()).x;
    SXDroppedSound sound = _soundFileDrop->place(soundFile, notes, x);
    if (notes) {
        placeDroppedNotes(sound);
        if (!ZKRectContainsRect(getVisibleRect(), sound.rect)) {
            // A new frame makes the placement out of date, so the horizontal position and the
            // vertical layout are worked out again.
            if (updateFrameForContent(sound.rect)) {
                sound.rect.x = _soundFileDrop->getDropXAtX(x);
                placeDroppedNotes(sound);
            }
            const ZKRect visibleRect = getVisibleRect();
            // Centres the sound in the view: in a view 600 high, a sound of 200 leaves 400, and
            // the rectangle scrolled to starts 200 above it. A sound higher than the view gets no
            // space.
            const float space = std::max(visibleRect.height - sound.rect.height, 0.0F);
            scrollRectToVisible(
                {visibleRect.x, sound.rect.y - space / 2, visibleRect.width, sound.rect.height + space});
        }
    } else {
        // Without notes there is no pitch to place it at, so it becomes a band in the middle of
        // the visible part, 200 pixels high at 0.5 pixels per cent.
        constexpr float centsHigh = 400;
        const ZKRect visibleRect = getVisibleRect();
        sound.rect.height = centsHigh * _pixelsPerCent;
        sound.rect.y = visibleRect.y + (visibleRect.height - sound.rect.height) / 2;
        sound.fillHeight();
    }
    const bool isAdapted = _soundFileDrop->hasNotes() && isScaleSnapActive();
    return _soundFileDrop->makeImage(
        sound, "EditorWindow",
        isAdapted ? ZKString::createWithFormatString(ZKLocalizedString("Adapting to Tone Scale %@", "EditorWindow"),
                                                     getKeyName(_toneScale))
                  : nullptr);
}

void SXEditorView::placeDroppedNotes(SXDroppedSound& sound) {
    constexpr float leastHeight = 300; // in cents
    constexpr float amplitudePart = 0.25F;
    const float keyHeight = centsPerKey * _pixelsPerCent;
    // Both outer keys count, hence the 1.
    const float notesHeight = static_cast<float>(sound.highestKey - sound.lowestKey + 1) * keyHeight;
    sound.rect.height = std::max(notesHeight, leastHeight * _pixelsPerCent);
    // A key's centre lies at _originY minus key times height, and its upper edge half a key above
    // that. With keys 60 and 61 at 0.5 pixels per cent, the notes take 100 pixels, the least
    // height is 150, and the top is _originY - 3075 - 25.
    sound.rect.y =
        _originY - (static_cast<float>(sound.highestKey) + 0.5F) * keyHeight - (sound.rect.height - notesHeight) / 2;
    // With one key there are no differences in pitch to show, so the sound fills the height and
    // the values below are not set.
    if (sound.lowestKey == sound.highestKey)
        return sound.fillHeight();
    sound.keyHeight = keyHeight;
    // Where key 0 would lie, measured from the top of the sound's own rectangle.
    sound.zeroKeyY = _originY - sound.rect.y;
    sound.waveformHeight = _pixelsPerCent * _amplitudeScale * amplitudePart;
}

// -- Where it goes

ZKRect SXEditorView::getDropRectAtPoint(ZKRect rect, ZKPoint point) {
    // Only the horizontal position is adjusted, the rest is taken over.
    return {_soundFileDrop->getDropXAtX(point.x), rect.y, rect.width, rect.height};
}

// The point doesn't matter: a drop goes to the current melody even where another one is drawn.
SXMelody* SXEditorView::getMelodyForDrop(ZKPoint) { return getCurrentMelody(); }

void SXEditorView::adaptNotesToToneScale(ZKList* notes, SXMelody* melody) {
    // Unlike didPasteNotes, this has no copied scale to compare with, so the notes are adapted
    // whenever pitch snaps to the scale.
    if (notes && notes->getCount() > 0 && melody && _soundFileDrop->hasNotes() && snapsPitchToScale())
        melody->applyToneScaleToNotes(getSnapToneScale(), notes, SXPitchModeRelativeScale, false, 0, true, nullptr, 0);
}

void SXEditorView::concludeDrop(ZKDraggingInfo* info) {
    redrawSecondaryView();
    Inherited::concludeDrop(info);
}
