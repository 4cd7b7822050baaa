/*
 * Turns levels into bars and peak marks. setLevels is where the state moves: each call lets a
 * channel's level rise or fall, derives the bar's length in pixels from it, then lets the mark
 * follow the bar, and asks for a redraw if either has moved. drawRect reads the same channels and
 * changes nothing. The overload light is separate: setOverloaded switches it, and a click puts it
 * out.
 */
#include "ZKAudio/UserInterface/Mixer/ZKAudioMeterView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>

ZK_DESCRIBE(ZKAudioMeterView);

namespace {

// The level that fills the view. In a view 130 high, level 1 gives a bar of 100.
constexpr float levelAtFullLength = 1.3f;
// Levels are cut here, above what the bar can show. A bar that starts from 2 therefore stays full
// for about 14 calls before it begins to shrink.
constexpr float highestLevel = 2;
// Taken off at each call, so a bar needs about 20 calls to fall from 1 to silence.
constexpr float levelFall = 0.05f;
constexpr int32_t peakHold = 20;

} // namespace

void ZKAudioMeterView::setNumberOfChannels(int32_t count) {
    // At least one channel, or getChannelRect would divide by a negative number of parts.
    _channelCount = std::clamp(count, 1, mostChannels);
    setNeedsDisplay();
}

void ZKAudioMeterView::setSingleChannel(int32_t channel) {
    _singleChannel = std::clamp(channel, -1, mostChannels - 1);
    setNeedsDisplay();
}

// -- Levels

void ZKAudioMeterView::Channel::follow(float newLevel) {
    // Not a number counts as silence.
    const float fallen = level > newLevel ? level - levelFall : std::min(newLevel, highestLevel);
    // Comparing with not a number is false, so it ends up as 0 here, like a fall below zero.
    level = fallen > 0 ? fallen : 0;
}

void ZKAudioMeterView::Channel::followPeak() {
    // A longer bar takes the mark along at once and restarts its age. After peakHold calls,
    // counting this one, the mark sinks by one pixel a call.
    if (length > peak) {
        peak = length;
        peakAge = 0;
    }
    if (peakAge < peakHold)
        ++peakAge;
    else if (peak > 0)
        --peak;
}

void ZKAudioMeterView::setLevels(const float* levels, int32_t firstChannel, int32_t count) {
    const float height = getBounds().height;
    // Added in 64 bits, so that a large count cannot overflow before it is cut to the number of
    // channels.
    const int32_t end = static_cast<int32_t>(std::min<int64_t>(int64_t{firstChannel} + count, mostChannels));
    bool isChanged = false;
    // Channels below zero are skipped along with their levels: with firstChannel -1 and a count of
    // 3, levels[1] goes to channel 0 and levels[2] to channel 1.
    for (int32_t index = std::max(firstChannel, 0); index < end; ++index) {
        Channel& channel = _channels[index];
        const Channel shown = channel;
        channel.follow(levels[index - firstChannel]);
        channel.length =
            std::clamp(ZKTruncate(channel.level * height / levelAtFullLength), 0, std::max(ZKTruncate(height), 0));
        channel.followPeak();
        // Compares pixels, not levels, so a change too small to be seen costs no redraw.
        isChanged |= !channel.showsTheSameAs(shown);
    }
    if (isChanged)
        setNeedsDisplay();
}

void ZKAudioMeterView::setOverloaded(bool isOverloaded) {
    if (_isOverloaded == isOverloaded)
        return;
    _isOverloaded = isOverloaded;
    setNeedsDisplay();
}

bool ZKAudioMeterView::isAtRest() const {
    // Looks at all channels that can be stored, also those beyond the number shown.
    return std::ranges::all_of(_channels, [](const Channel& channel) { return channel.isAtRest(); });
}

// -- Drawing

// The gaps between bars are as wide as the bars.
ZKRect ZKAudioMeterView::getChannelRect(int32_t channel) {
    const ZKRect bounds = getBounds();
    if (_singleChannel != -1)
        return bounds;
    // Bars and gaps alternate, with no gap after the last bar. Two channels make three parts: at a
    // width of 30 the bars cover 0 to 10 and 20 to 30. A view that is not taller than wide stacks
    // them from top to bottom instead.
    const auto parts = static_cast<float>(2 * _channelCount - 1);
    const auto position = static_cast<float>(2 * channel);
    if (bounds.height > bounds.width)
        return {bounds.x + position * bounds.width / parts, bounds.y, bounds.width / parts, bounds.height};
    return {bounds.x, bounds.y + position * bounds.height / parts, bounds.width, bounds.height / parts};
}

void ZKAudioMeterView::drawChannel(int32_t channel) {
    constexpr int32_t kind = ZKAppearance::LevelMeter;
    constexpr int32_t style = 2;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    const ZKRect rect = getChannelRect(channel);
    // Lengths are stored in pixels but drawn as fractions of the height; the lower limit avoids a
    // division by zero.
    const float height = std::max(getBounds().height, 1.0f);
    const Channel& shown = _channels[channel];
    appearance->drawControl(context, kind, rect, style, _isOverloaded, true, false, false);
    appearance->drawPart(context, kind, rect, static_cast<float>(shown.length) / height,
                         static_cast<float>(shown.peak) / height, true, _isOverloaded, false);
}

void ZKAudioMeterView::drawRect(ZKRect rect) {
    Inherited::drawRect(rect);
    if (_singleChannel != -1)
        return drawChannel(_singleChannel);
    for (int32_t channel = 0; channel < _channelCount; ++channel)
        drawChannel(channel);
}

// -- The pointer

void ZKAudioMeterView::handleEvent(ZKEvent* event) {
    // Null events, other buttons and clicks outside the view are left to the base class.
    const bool isClick = event && event->getType() == ZKEvent::MouseDown &&
                         event->getMouseButton() == ZKEvent::LeftButton &&
                         ZKPointInRect(convertPointFromScreen(event->getMouseLocation()), getBounds());
    if (isClick)
        setOverloaded(false);
    else
        Inherited::handleEvent(event);
}
