/*
 * Turns presses and drags on the view into a selected part of the sound, held as two ranges that
 * are set together: seconds from the file's beginning and pixels from the first note's bar.
 * handleEvent() keeps control from the press to the release and fetches the events between them
 * itself, while a Drag on its stack remembers the end that stays. Moves that select go through
 * selectRange() and setSelectedPixelRange() to setSelection(), which stores both ranges; snapping
 * to notes waits for the release. A move that takes the sound away ends the loop early, without
 * the closing notification.
 */
#include "Common/Model/Melody/Notes/SXLiesMostlyIn.h"
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXRawNote.h"
#include "Common/UserInterface/SoundFiles/SXSoundFileOverView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"

#include <algorithm>
#include <cmath>

// -- Ranges of pixels and of seconds

namespace {

// In a score a note is a block of that many pixels, a little beside its place.
constexpr float noteBlockOffset = 3;
constexpr float noteBlockWidth = 7;

bool liesMostlyIn(SXSoundFileOverView::Range note, SXSoundFileOverView::Range range) {
    return SXLiesMostlyIn(note.location, note.location + note.length, range.location, range.location + range.length);
}

} // namespace

SXSoundFileOverView::Range SXSoundFileOverView::getShownRange(const SXRawNote* note) const {
    if (_displayMode == WaveformOfNotes)
        return {static_cast<float>(note->getSourceStartTime()), static_cast<float>(note->getSourceTimeLength())};
    // A block is fixed in pixels, so it covers fewer seconds as the scale grows. At 50 pixels per
    // second it begins 3 / 50 = 0.06 s after the note and lasts 7 / 50 = 0.14 s, however long the
    // note is.
    return {static_cast<float>(note->getStartTime()) + noteBlockOffset / _pixelsPerSecond,
            noteBlockWidth / _pixelsPerSecond};
}

// Needs an analysis that isn't null; the caller asks hasNotes() first. The first and the last hit
// in the order of the list set the ends.
SXSoundFileOverView::Selection SXSoundFileOverView::selectNotesInRange(Range time, ZKDictionary* analysis) {
    const SXRawNote* first = nullptr;
    const SXRawNote* last = nullptr;
    for (const SXRawNote* note : ZKEach<SXRawNote>(analysis->getObjectForKey<ZKList>("notes"_zk)))
        if (liesMostlyIn(getShownRange(note), time)) {
            first = first ? first : note;
            last = note;
        }
    // Without a hit the selection is empty and stays where the range began.
    if (!first)
        return {{time.location, 0}, {time.location * _pixelsPerSecond, 0}};

    const auto getRange = [](double start, double end) {
        return Range{static_cast<float>(start), static_cast<float>(end - start)};
    };
    const Range sound = getRange(first->getSourceStartTime(), last->getSourceStartTime() + last->getSourceTimeLength());
    if (_displayMode == WaveformOfNotes)
        return {sound, {sound.location * _pixelsPerSecond, sound.length * _pixelsPerSecond}};
    // The pixels follow the score while the times follow the source, so their lengths may differ.
    // At 50 pixels per second, notes from 1 s to 2.5 s of the score give pixel 53 and a length of
    // 75.
    const Range score = getRange(first->getStartTime(), last->getStartTime() + last->getTimeLength());
    return {sound, {score.location * _pixelsPerSecond + noteBlockOffset, score.length * _pixelsPerSecond}};
}

void SXSoundFileOverView::setSelectedPixelRange(bool snapsToNotes, bool updatesPixelRange, float pixelLocation,
                                                float pixelLength) {
    Selection selection{{pixelLocation / _pixelsPerSecond, pixelLength / _pixelsPerSecond},
                        {pixelLocation, pixelLength}};
    // A plain click has no length and isn't snapped, so it stays where it was made.
    if (snapsToNotes && selection.time.length > 0 && hasNotes())
        selection = selectNotesInRange(selection.time, getAnalysis(_filePath));

    // The sound's own time, within the sound.
    const auto offset = static_cast<float>(getTimeOffset());
    const auto duration = static_cast<float>(getDuration());
    Range& time = selection.time;
    time.location += offset;
    // What lies before the beginning is taken off the length too. With 50 pixels per second and an
    // offset of 0.5 s, pixel -50 with length 100 is -0.5 s with 2 s, which becomes 0 s with 1.5 s;
    // the limited pixels are then -25 and 75.
    if (time.location < 0)
        time = {0, std::max(time.length + time.location, 0.0F)};
    // A start past the end gives the empty range at the file's beginning, not at its end. This
    // also keeps the length below from becoming negative.
    if (time.location > duration)
        time = {};
    time.length = std::min(time.length, duration - time.location);

    // Snapped pixels stay where the notes are shown, unless nothing is left of the time.
    if (updatesPixelRange && !snapsToNotes)
        selection.pixels = {(time.location - offset) * _pixelsPerSecond, time.length * _pixelsPerSecond};
    else if (updatesPixelRange && time == Range())
        selection.pixels = {-offset * _pixelsPerSecond, 0};
    setSelection(time.location, time.length, selection.pixels.location, selection.pixels.length);
}

void SXSoundFileOverView::setSelection(float timeLocation, float timeLength, float pixelLocation, float pixelLength) {
    const Range pixels{pixelLocation, pixelLength};
    // A change of the times alone doesn't draw the view again.
    if (pixels != _selectedPixelRange)
        setNeedsDisplay();
    _selectedTimeRange = {timeLocation, timeLength};
    _selectedPixelRange = pixels;
}

void SXSoundFileOverView::setPlayCursorSample(int32_t sample) {
    if (!_filePath) {
        hidePlayCursor();
        return;
    }
    // Sample 88200 at 44100 per second, with an offset of 0.5 s and 50 pixels per second, gives (2
    // - 0.5) * 50 = 75.
    _playCursorLocation = static_cast<float>((sample / getSampleRate() - getTimeOffset()) * _pixelsPerSecond);
    setNeedsDisplay();
}

// -- The pointer

/// From the place that stays to that of the pointer.
struct SXSoundFileOverView::Drag {
    ZKPoint start;
    float anchor = 0;
    float width = 0;
    bool isInSelection = false; ///< moves the selected part, and selects nothing

    void moveTo(float x, float viewWidth) {
        // Keeps the moving end between 0 and the view's width: with the anchor at 80, a pointer at
        // -10 gives width -80, thus the range from 0 to 80. The inner maximum is there because
        // std::clamp needs an upper limit that isn't below the lower one.
        width = std::clamp(x - anchor, -anchor, std::max(viewWidth - anchor, -anchor));
    }
    Range getRange() const { return {std::min(anchor, anchor + width), std::abs(width)}; }
};

void SXSoundFileOverView::post(ZKString* notificationName, ZKObject* userInfo) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(notificationName, this, userInfo);
}

void SXSoundFileOverView::handleEvent(ZKEvent* event) {
    const bool isClick = event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton;
    if (!isClick || !_filePath) {
        Inherited::handleEvent(event);
        return;
    }
    post("ZKSoundFileOverviewDidClickNotification"_zk);
    if (event->getClickCount() == 2) {
        post("ZKSoundFileBrowserRequestsPlayNotification"_zk,
             ZKDictionary::createWithObjectsAndKeys(_filePath, "path"_zk, nullptr));
        return;
    }
    Drag drag = beginDrag(event);
    ZKRef<ZKEvent> last = event;
    while (last && last->getType() != ZKEvent::MouseUp) {
        post("SXSoundFileOverViewIsSelectingNotification"_zk);
        // The view may have left its window by now; then the loop ends instead of waiting for a
        // release.
        last = getRootView() ? waitForNextEvent() : nullptr;
        if (last && last->getType() == ZKEvent::MouseMoved && !continueDrag(last, drag))
            return;
    }
    // A press inside the selection that never became a drag leaves it alone. Otherwise the range
    // is set once more, now snapped to notes and with its pixels limited.
    if (!drag.isInSelection) {
        const Range range = drag.getRange();
        setSelectedPixelRange(hasNotes(), true, range.location, range.length);
    }
    post("SXSoundFileOverViewDidSelectNotification"_zk);
    Inherited::handleEvent(last);
}

SXSoundFileOverView::Drag SXSoundFileOverView::beginDrag(ZKEvent* event) {
    const auto [location, length] = _selectedPixelRange;
    const float end = location + length;
    const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
    Drag drag{point, point.x, 0, location < point.x && point.x < end};
    if (event->getKeyFlags() & ZKEvent::ShiftKey) {
        // The end that is nearer moves to the pointer.
        const bool movesStart = drag.isInSelection ? point.x - location < end - point.x : point.x <= location;
        // With 100 to 200 selected, a press at 130 is nearer to the start, so 200 stays and the
        // range becomes 130 to 200. Clearing the flag makes the following moves select instead of
        // dragging the sound away.
        drag.anchor = movesStart ? end : location;
        drag.isInSelection = false;
        drag.moveTo(point.x, getBounds().width);
    }
    if (!drag.isInSelection)
        selectRange(drag.getRange());
    return drag;
}

// Neither snaps nor limits the pixels, so that they follow the pointer during a drag; the times
// are limited to the sound all the same.
void SXSoundFileOverView::selectRange(Range range) {
    setSelectedPixelRange(false, false, range.location, range.length);
}

bool SXSoundFileOverView::continueDrag(ZKEvent* event, Drag& drag) {
    constexpr float shortestMove = 4;     // which takes the sound away
    constexpr float longestSelection = 5; // that is none yet
    const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
    const float dx = std::abs(point.x - drag.start.x);
    const float dy = std::abs(point.y - drag.start.y);
    const bool leavesSideways = drag.isInSelection && (dx > shortestMove || dy > shortestMove);
    // Outside the selection a mostly vertical move takes the sound away, but only while hardly
    // anything is selected. Once the range is longer than 5 pixels, the pointer may stray up or
    // down and still selects.
    const bool leavesUpOrDown =
        !drag.isInSelection && _selectedPixelRange.length <= longestSelection && dx < dy && dy > shortestMove;
    if (leavesSideways || leavesUpOrDown) {
        // Drops the few pixels selected on the way, before the dragging starts.
        if (leavesUpOrDown)
            selectRange({drag.anchor, 0});
        startDraggingFile(event);
        return false;
    }
    drag.moveTo(point.x, getBounds().width);
    if (!drag.isInSelection)
        selectRange(drag.getRange());
    return true;
}
