/*
 * Draws the samples of the sound file behind the current melody's first note, one pixel column at
 * a time, and lets the user scroll, zoom and measure in them. A scale in pixels per second and a
 * fixed margin turn times into x and back, so scale, frame size and scrolling have to change in
 * that order. The middle of the visible part is the position: moveToPosition computes the
 * scrolling from it, while scrolling by hand reads it back. drawRect works out the columns,
 * drawMelody picks channels and colours, and drawChannel reduces the samples of each column to
 * their extremes.
 */
#include "Common/Application/Experiments/SXTestWaveView.h"

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/UserInterface/Appearances/SXSkinColor.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXTestWaveView);

namespace {

SXCurrentWork* getWork() { return SXCurrentWork::get(); }

SXSongTransport* getTransport() { return SXSongTransport::get(); }

// Null unless the current melody, the wave segment of its first note and that segment's source
// wave are all there, so callers may use getSourceWave() without a check.
SXWaveSegment* getCurrentSegment() {
    SXMelody* melody = getWork()->getCurrentMelody();
    SXWaveSegment* segment = melody ? melody->getWaveSegmentOfFirstNote() : nullptr;
    return segment && segment->getSourceWave() ? segment : nullptr;
}

ZKColor* gray(float brightness) { return ZKColor::colorWithRGB(brightness, brightness, brightness); }

} // namespace

// -- The arrangement

void SXTestWaveView::initObject() {
    Inherited::initObject();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "SXCurrentArrangmentChangedNotification"_zk);
}

void SXTestWaveView::releaseObjects() {
    // Stops listening before the base class lets go of its objects, so no notification arrives
    // halfway through.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

void SXTestWaveView::handleNotification(ZKNotification* notification) {
    // The name has to match the one given to addObserver letter for letter; otherwise a change of
    // arrangement goes to the base class and the view keeps the old pointer.
    if (!notification->getName()->isEqualToCString("SXCurrentArrangmentChangedNotification"))
        return Inherited::handleNotification(notification);
    if (getWork()->getCurrentArrangement() != _arrangement)
        attachArrangement();
    setNeedsDisplay();
}

void SXTestWaveView::attachArrangement() {
    _arrangement = getWork()->getCurrentArrangement();
    if (!_arrangement)
        return;
    // One second more than the last note, and at least 1, as the scale limit is divided by it. It
    // comes first because setPixelsPerSecond and resize both work with it.
    _duration = std::max(_arrangement->getLastNoteEndTime() + 1, 1.0);
    setPixelsPerSecond(_pixelsPerSecond);
    resize(getBounds().height);
    // Time 0 lies at x = margin, so this puts the beginning at the left edge.
    scrollToX(margin);
    setNeedsDisplay();
}

// Attaches late if there was no arrangement before, which also resizes and scrolls the view. False
// means that there is still none.
bool SXTestWaveView::hasArrangement() {
    if (!_arrangement)
        attachArrangement();
    return _arrangement;
}

// -- Position and scale

float SXTestWaveView::getXOfTime(double time) const { return static_cast<float>(time * _pixelsPerSecond) + margin; }

/// From a song in a few pixels to single samples, as long as the view can be as wide as that.
void SXTestWaveView::setPixelsPerSecond(double pixelsPerSecond) {
    constexpr double fewest = 1;
    constexpr double most = 1 << 20;
    constexpr double widestFrame = 1 << 24; // beyond, floats don't hold every pixel
    // The inner clamp keeps the upper limit from falling below the lower one, which std::clamp
    // does not allow. At a duration of 100 seconds the limit is 16777216 / 100, about 167772
    // pixels per second; at 10 seconds it is the value of most.
    _pixelsPerSecond = std::clamp(pixelsPerSecond, fewest, std::clamp(widestFrame / _duration, fewest, most));
}

void SXTestWaveView::resize(float height) {
    constexpr float lowest = 16;
    constexpr float highest = 1 << 14;
    height = std::clamp(height, lowest, highest);
    // With 1600 pixels per second and 10 seconds this is 16000 + 2000 = 18000 wide. The width
    // follows the scale, so a resize belongs after each setPixelsPerSecond, with the old height if
    // only the width is to change.
    setFrameSize({static_cast<float>(_pixelsPerSecond * _duration) + 2 * margin, height});
}

void SXTestWaveView::scrollToX(float x) {
    if (ZKScrollView* scrollView = getEnclosingScrollView())
        scrollView->getClipView()->scrollToPointAndUpdateScrollers({x, getVisibleRect().y});
}

void SXTestWaveView::followPlayStart() {
    const ZKAudioTimeStamp* start = ZKAudioTimeManager::getDefaultTimeManager()->getPlayRangeStart();
    followPosition(start ? start->getSongTime() : getTransport()->getCurrentPosition());
    // Even if the position stays, new options may have changed what is to be drawn.
    setNeedsDisplay();
    displayIfNeeded();
}

void SXTestWaveView::followPosition(double time) {
    // With synced phase, a distance shorter than one period is left alone, so the picture holds
    // still until then.
    if (!_options.syncsPhase || std::abs(_position - time) >= _periodLength)
        moveToPosition(time);
}

void SXTestWaveView::moveToPosition(double time) {
    if (!hasArrangement())
        return;
    double distance = time - _position;
    // Rounds to the nearest number of whole periods and keeps the direction. With a period of 0.01
    // and a distance of -0.026, 2.6 + 0.5 is cut to 3, and the distance becomes -0.03.
    if (_options.syncsPhase)
        distance = std::copysign(std::trunc(std::abs(distance) / _periodLength + 0.5) * _periodLength, distance);
    const double position = static_cast<float>(_position + distance);
    const ZKRect visible = getVisibleRect();
    const float x = getXOfTime(position) - visible.width / 2;
    constexpr float nothing = 0.5F;
    // Leaves _position as it was too, so small steps add up in the next distance instead of
    // getting lost.
    if (std::abs(x - visible.x) <= nothing)
        return;
    _position = position;
    updatePeriod();
    scrollToX(x);
}

/// Where there is no tone the last one counts.
void SXTestWaveView::updatePeriod() {
    SXWaveSegment* segment = getCurrentSegment();
    if (!segment)
        return;
    SXSourceWave* wave = segment->getSourceWave();
    const SXFrameTable periods = wave->getPeriodTable();
    const auto frame = static_cast<size_t>(wave->getFrameForTime(segment->getSourceTimeForPlayTime(_position)));
    // The table has period lengths in samples: 441 at 44100 samples per second gives 0.01 seconds.
    // A frame past the table or a length of 0 keeps the old value, so _periodLength stays above 0
    // and can be divided by.
    if (periods && frame < periods->size() && (*periods)[frame] > 0)
        _periodLength = (*periods)[frame] / wave->getSampleRate();
}

void SXTestWaveView::centreOnPosition() {
    if (hasArrangement())
        scrollToX(getXOfTime(_position) - getVisibleRect().width / 2);
}

void SXTestWaveView::takePositionFromScrolling() {
    const ZKRect visible = getVisibleRect();
    _position = getTimeAtX(visible.x + visible.width / 2);
}

// Only notes that the user scrolled; editorHookOne then takes the new middle as the position,
// once, and clears the note.
void SXTestWaveView::editorHookTwo(ZKScroller*) { _userScrolled = true; }

void SXTestWaveView::editorHookOne() {
    if (!_userScrolled || !hasArrangement())
        return;
    _userScrolled = false;
    takePositionFromScrolling();
}

void SXTestWaveView::zoomBy(float horizontalFactor, float verticalFactor) {
    setPixelsPerSecond(_pixelsPerSecond * horizontalFactor);
    resize(getBounds().height * verticalFactor);
    // A new scale moves each time to another x, so the position has to be brought back to the
    // middle.
    centreOnPosition();
    setNeedsDisplay();
}

// The factors are the square root of 2 and its inverse, so two steps double or halve, and one step
// in undoes one step out.
void SXTestWaveView::zoomInVertically() { zoomBy(1, 1.4142136F); }
void SXTestWaveView::zoomOutVertically() { zoomBy(1, 0.707107F); }
void SXTestWaveView::zoomInHorizontally() { zoomBy(1.4142136F, 1); }
void SXTestWaveView::zoomOutHorizontally() { zoomBy(0.707107F, 1); }

// -- The pointer

/// Tells in the log what lies there, and how far it is from the last place.
void SXTestWaveView::mouseDown(ZKPoint point, int32_t, int32_t) {
    const double time = getTimeAtX(point.x);
    // While the song plays a click only measures and does not move the transport.
    if (!getTransport()->isPlaying())
        getTransport()->setCurrentPosition(time);
    SXWaveSegment* segment = getCurrentSegment();
    if (!segment)
        return;
    SXSourceWave* wave = segment->getSourceWave();
    const double sourceTime = segment->getSourceTimeForPlayTime(time);
    // Puts in the new time and measures from the old one in one go. Two clicks 0.01 seconds apart
    // in the sound file log a frequency of 100; two on the same place log 0 instead of dividing by
    // it.
    const double distance = std::abs(std::exchange(_lastClickTime, sourceTime) - sourceTime);
    float left = 0;
    float right = 0;
    wave->getSampleValuesAtTime(sourceTime, &left, &right);
    ZKLog("  pos: %d  %f   dist: %d  %f   freq: %f   l: %f   r: %f", ZKTruncate(wave->getSampleRate() * sourceTime),
          sourceTime, ZKTruncate(distance * wave->getSampleRate()), distance, distance > 0 ? 1 / distance : 0.0, left,
          right);
}

/// Up and down zooms; all else, and everything with the Shift key, moves the sound with the pointer.
void SXTestWaveView::mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) {
    if (!hasArrangement())
        return;
    const float dx = previousPoint.x - point.x;
    const float dy = previousPoint.y - point.y;
    // Taken before the scale changes, as this time has to end up under the pointer. Without
    // zooming, a drag from x 1105 to 1110 with the visible part at 1000 has an offset of 110 and
    // scrolls to 995, so the sound goes 5 pixels to the right.
    const double time = getTimeAtX(previousPoint.x);
    const float offset = point.x - getVisibleRect().x;
    if (!(flags & ZKEvent::ShiftKey) && std::abs(dy) > std::abs(dx)) {
        // Ten pixels towards smaller y magnify by about 1.22, with the Alt key by about 1.01.
        setPixelsPerSecond(_pixelsPerSecond * std::pow(flags & ZKEvent::AltKey ? 1.001 : 1.02, dy));
        resize(getBounds().height);
        setNeedsDisplay();
    }
    scrollToX(getXOfTime(time) - offset);
    takePositionFromScrolling();
}

// -- Drawing

void SXTestWaveView::drawBackground(ZKGraphicsContext* context, ZKRect rect) {
    const ZKRect visible = getVisibleRect();
    const float middle = getBounds().height / 2;
    const float position = visible.x + visible.width / 2;
    context->setColor(SXGetSkinColor("ground"_zk, gray(1)));
    context->fillRect(rect);
    context->setColor(SXGetSkinColor("track"_zk, gray(0.5F)));
    context->drawLine(rect.x, middle, rect.x + rect.width, middle);
    context->drawLine(position, visible.y, position, visible.y + visible.height);
    if (rect.x >= margin)
        return;
    // Painted over the lines, so nothing is seen of them before the time 0.
    context->setColor(SXGetSkinColor("panel"_zk, gray(0.7F)));
    context->fillRect({rect.x, rect.y, margin - rect.x, rect.height});
}

/// That of the current track, and of those below it.
ZKList* SXTestWaveView::getMelodiesToDraw() const {
    SXMelody* current = getWork()->getCurrentMelody();
    ZKRef<ZKList> melodies = ZKNew<ZKList>();
    bool isBelow = false;
    for (SXTrack* track : ZKEach<SXTrack>(_arrangement->getTracks())) {
        // Turns true at the current track and stays so. If that is the third of five and
        // trackCount is 2, the third and fourth are taken, or later ones where one has no wave.
        isBelow = isBelow || track->getMelody() == current;
        SXWaveSegment* segment =
            isBelow && track->getMelody() ? track->getMelody()->getWaveSegmentOfFirstNote() : nullptr;
        if (segment && segment->getSourceWave() && melodies->getCount() < _options.trackCount)
            melodies->addObject(track->getMelody());
    }
    return melodies.autorelease();
}

void SXTestWaveView::drawRect(ZKRect rect) {
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    context->saveGraphicsState();
    // Restores the graphics state on the early returns as well.
    const ZKScopeExit end([&] { context->restoreGraphicsState(); });
    context->setLineWidth(1);
    drawBackground(context, rect);
    if (!_arrangement || !getCurrentSegment())
        return;
    ZKList* melodies = getMelodiesToDraw();
    if (melodies->getCount() == 0)
        return;
    SXWaveSegment* segment = melodies->getFirstObject<SXMelody>()->getWaveSegmentOfFirstNote();
    if (getTimeAtX(rect.x) > segment->getPlayEndTime())
        return;
    // Starts at the edge of the rect or at the start of the first segment, whichever is later. If
    // the segment starts well to the right of the rect, the count below is 0 or less and
    // drawMelody draws nothing.
    const double time = std::max(getTimeAtX(rect.x), segment->getPlayStartTime());
    const int32_t x = ZKTruncate(getXOfTime(time));
    // A rect from 1200 that is 300 wide gives 301 columns; the extra one carries the line across
    // the edge. The source time of the first melody serves the others too.
    const Columns columns{x, ZKTruncate(rect.x + rect.width) - x + 1, segment->getSourceTimeForPlayTime(time)};
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        drawMelody(context, melody->getWaveSegmentOfFirstNote()->getSourceWave(), columns,
                   melody == melodies->getFirstObject());
}

void SXTestWaveView::drawMelody(ZKGraphicsContext* context, SXSourceWave* wave, const Columns& columns, bool isFirst) {
    // drawChannel reads the extremes of the first column, so there has to be at least one.
    if (!wave->getSoundFile() || columns.count <= 0)
        return;
    const int32_t channelCount = _options.isStereo ? std::min(wave->getSoundFile()->getChannelCount(), 2) : 1;
    for (int32_t channel = 0; channel < channelCount; ++channel) {
        context->setColor(isFirst && channel == 0 ? SXGetSkinColor("wave"_zk, ZKColor::blackColor())
                                                  : SXGetSkinColor("accent"_zk, ZKColor::colorWithRGB(1, 0, 0)));
        drawChannel(context, wave, columns, channel);
    }
}

namespace {

struct Extremes {
    float lowest = 0;
    float highest = 0;
};

/// Of the samples from the first to the one before the end; the first one always counts.
Extremes measure(ZKSoundFile* file, ZKAudioSampleRing* ring, int32_t channel, int64_t first, int64_t end) {
    Extremes extremes;
    bool isFirst = true;
    // The inner loop moves first on, so this one has no step of its own. If a read fails, what was
    // measured so far counts, or 0 if there was nothing.
    for (end = std::max(end, first + 1); first < end;) {
        const auto count = static_cast<int32_t>(std::min<int64_t>(end - first, ring->capacity / 2));
        if (!file->fillSampleRing(ring, channel, first, count))
            break;
        for (const int64_t next = first + count; first < next; ++first) {
            const float sample = ring->storage[static_cast<size_t>(first & ring->mask)];
            // Begins with the first sample and not with 0, or the samples 0.2 and 0.5 would get 0
            // as their lowest.
            extremes = isFirst ? Extremes{sample, sample}
                               : Extremes{std::min(extremes.lowest, sample), std::max(extremes.highest, sample)};
            isFirst = false;
        }
    }
    return extremes;
}

} // namespace

/// The highest samples of all columns as one line, the lowest as another.
void SXTestWaveView::drawChannel(ZKGraphicsContext* context, SXSourceWave* wave, const Columns& columns,
                                 int32_t channel) {
    const double sampleRate = wave->getSampleRate();
    // This is -1 for an empty wave, which makes each first below negative and the line flat.
    const int64_t lastSample = wave->getSampleCount() - 1;
    ZKAudioSampleRing* ring = channel == 0 ? wave->getSampleRing() : wave->getSecondSampleRing();
    std::vector<Extremes> extremes;
    for (int32_t column = 0; column < columns.count; ++column) {
        // A column ends where the next one begins, as both ask for the same index, so no sample is
        // skipped. At 44100 samples per second and 1600 pixels, column 0 at source time 0 has the
        // samples 0 to 26, and column 1 starts at 27. Past the end the last sample repeats.
        const auto getSample = [&](int32_t index) {
            const double time = columns.sourceTime + index / _pixelsPerSecond;
            return std::min<int64_t>(ZKTruncate(time * sampleRate), lastSample);
        };
        const int64_t first = getSample(column);
        extremes.push_back(first < 0 ? Extremes{}
                                     : measure(wave->getSoundFile(), ring, channel, first, getSample(column + 1)));
    }
    const float middle = getBounds().height / 2;
    // With a middle of 285, a sample of 1 lies at 0, one of 0.5 at 142 and silence at 285.
    const auto getY = [middle](float sample) {
        return static_cast<float>(std::clamp(ZKTruncate(middle - sample * middle), -1000, 1000));
    };
    for (const auto side : {&Extremes::highest, &Extremes::lowest}) {
        auto x = static_cast<float>(columns.x);
        context->moveTo(x, getY(extremes.front().*side));
        for (const Extremes& column : extremes)
            context->lineTo(x++, getY(column.*side));
        context->strokePath();
    }
}
