// A sound that is dragged over the tracks is seen on the one below the pointer.

#include "Common/Application/Arrangement/SXArrangementMelodyRep.h"
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/UserInterface/Views/Melody/SXDroppedSound.h"
#include "Common/UserInterface/Views/Melody/SXSoundFileDrop.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"

#include <algorithm>

namespace {

/// The whole height stands for two octaves, or for up to four where the notes need them.
void showKeys(SXDroppedSound& sound) {
    constexpr int32_t fewestKeys = 24;
    constexpr int32_t mostKeys = 48;
    constexpr float keysOfLoudestSound = 3;
    // Keys 60 to 67 are only 7 apart and get 24. The top key is then 63 + 12 = 75, which leaves
    // about the same room above and below the notes. If they span more than 48 keys, the outermost
    // lie beyond the rectangle.
    const int32_t count = std::clamp(sound.highestKey - sound.lowestKey, fewestKeys, mostKeys);
    const int32_t topKey = (sound.lowestKey + sound.highestKey) / 2 + count / 2;
    sound.keyHeight = sound.rect.height / static_cast<float>(count);
    // Key 0 is far below the rectangle: with 80 pixels for 24 keys and 75 on top, it is at 250,
    // and key 60 at 50.
    sound.zeroKeyY = static_cast<float>(topKey) * sound.keyHeight;
    sound.waveformHeight = keysOfLoudestSound * sound.keyHeight;
}

} // namespace

ZKRect SXArrangementView::createDropImage(ZKSoundFile* soundFile, ZKList* notes, ZKDraggingInfo* info) {
    constexpr float heightBelowTracks = 100;
    const ZKPoint point = convertPointFromRootView(info->getLocation());
    SXDroppedSound sound = _soundFileDrop->place(soundFile, notes, point.x);
    // Lasts only if the pointer is over no track, as getDropRectAtPoint then returns the rectangle
    // unchanged.
    sound.rect.height = heightBelowTracks;
    sound.rect = getDropRectAtPoint(sound.rect, point);
    // Both ways use the final height, so the rectangle must be settled before.
    if (notes)
        showKeys(sound);
    else
        sound.fillHeight();
    return _soundFileDrop->makeImage(sound, "ArrangementWindow", nullptr);
}

ZKRect SXArrangementView::getDropRectAtPoint(ZKRect rect, ZKPoint point) {
    const SXArrangementMelodyRep* track = getTrackRepresentationAt(point.y);
    if (!track)
        return rect;
    // Where the track rests, without the offset of a drag.
    const int32_t top = getTrackTop(track, false);
    return {_soundFileDrop->getDropXAtX(point.x), static_cast<float>(top), rect.width,
            static_cast<float>(getTrackBottom(track) - top)};
}

SXMelody* SXArrangementView::getMelodyForDrop(ZKPoint point) {
    // Looks up the track as getDropRectAtPoint does, so the sound goes to the one it was shown on.
    const SXArrangementMelodyRep* track = getTrackRepresentationAt(point.y);
    return track ? track->getMelody() : nullptr;
}
