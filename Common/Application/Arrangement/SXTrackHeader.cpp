/*
 * Draws the strip beside a track's lane and tells which of its three buttons lies under a point. A
 * header keeps no more than the lane's track and a frame, and both drawing and hit testing take
 * the button places from getButtonRect, so a button is found where it was painted. draw works from
 * back to front: background, mark, separator, border, name, and then, for a lane with a track, the
 * buttons and the mono or stereo picture.
 */
#include "Common/Application/Arrangement/SXTrackHeader.h"

#include "Common/Application/Arrangement/SXArrangementMelodyRep.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/UserInterface/Mixer/Controls/ZKAudioMuteButton.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Text/ZKTextCropping.h"

#include <algorithm>
#include <cmath>

namespace {

// One row for each button, found by using the Button value as an index. The rows must therefore
// stay in the order of that enum (0 solo, 1 mute, 2 record), and NoButton, which is -1, must not
// be used to look one up.
struct ButtonKind {
    const char* imageName;
    const char* imageNameWhenOn;
    bool (ZKAudioMixerTrack::*isOn)() const;
};

/// From left to right.
constexpr ButtonKind buttonKinds[] = {
    {"TrackSolo", "TrackSoloOn", &ZKAudioMixerTrack::isSolo},
    {"TrackMute", "TrackMuteOn", &ZKAudioMixerTrack::isMuted},
    {"TrackRecord", "TrackRecordOn", &ZKAudioMixerTrack::isRecording},
};

// Rounds down to whole coordinates, so that the image is not drawn between pixels: 9 wide in a
// place 12 wide at x 34 gives 35.5, which becomes 35. An image larger than the place sticks out on
// both sides. Without an image of that name nothing is drawn.
void drawImageInMiddle(const char* name, ZKRect rect) {
    ZKImage* image = ZKImage::imageNamed(ZKString::createStaticWithConstCString(name));
    if (!image)
        return;
    const ZKSize size = image->getSize();
    image->drawAtPoint(
        {std::floor(rect.x + (rect.width - size.width) / 2), std::floor(rect.y + (rect.height - size.height) / 2)});
}

} // namespace

// The lane is read here and not kept. The track is a plain pointer, so a header must not be used
// longer than its track lives.
SXTrackHeader::SXTrackHeader(const SXArrangementMelodyRep* lane, ZKRect frame)
    : _track(lane->getTrack()), _frame(frame) {}

// -- Buttons

ZKRect SXTrackHeader::getButtonRect(Button button) const {
    // For a width of 121, trunc(35.5) gives 35, and the three buttons begin at 35, 55 and 75.
    constexpr float distance = 20;
    constexpr float widthOfAll = 50;
    return {std::trunc((_frame.width - widthOfAll) / 2) + distance * static_cast<float>(button), _frame.y + buttonsTop,
            buttonSize, buttonSize};
}

// The area that answers is 2 larger than the button to the right and below, 14 by 14. With 20 from
// one button to the next these areas do not overlap, so the order of the tests does not matter.
SXTrackHeader::Button SXTrackHeader::getButtonAtPoint(ZKPoint point) const {
    for (const Button button : {SoloButton, MuteButton, RecordButton}) {
        const ZKRect rect = getButtonRect(button);
        if (_track && ZKPointInRect(point, {rect.x, rect.y, rect.width + 2, rect.height + 2}))
            return button;
    }
    return NoButton;
}

// -- Drawing

void SXTrackHeader::draw(ZKGraphicsContext* context, State state) const {
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    // A plain header paints no background; what lies beneath it shows through.
    if (state != Plain) {
        context->setColor(appearance->getWindowBackgroundColor());
        context->fillRect(_frame);
    }
    // The mark ends 1 above the bottom, because the last row belongs to the separator.
    if (state == Current) {
        constexpr float markWidth = 2;
        context->setColor(appearance->getFocusRingColor());
        context->fillRect({_frame.x, _frame.y, markWidth, _frame.height - 1});
    }
    appearance->drawControl(context, ZKAppearance::Separator, {_frame.x, _frame.y + _frame.height - 1, _frame.width, 1},
                            0, ZKAppearance::Off, true, 0, false);
    if (state == Dragged)
        appearance->drawBorder(context, ZKAppearance::BlackBorder,
                               {_frame.x, _frame.y, _frame.width - 1, _frame.height - 1});
    drawName(context, state);
    // The name comes before this test because a lane without a track has one, too. What follows
    // dereferences the track.
    if (!_track)
        return;
    for (const Button button : {SoloButton, MuteButton, RecordButton})
        drawButton(context, button);
    drawChannelFormat();
}

/// In the middle, or from its beginning with dots at the end where there is no room for all of it.
void SXTrackHeader::drawName(ZKGraphicsContext* context, State state) const {
    constexpr float margin = 6;
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    ZKString* name = _track ? _track->getName() : "Track 0"_zk;
    ZKFont* font = appearance->getUserFont();
    const ZKRect place{_frame.x + margin, _frame.y, _frame.width - 2 * margin, buttonsTop};
    // Has to be measured before the name is cropped, as the cropped one would fit and be centred.
    const bool fits = font->getStringWidth(name).width <= place.width;
    name = ZKCropText(name, font, place.width, ZKControl::CropsEnd);
    // The clipping must end with the name, or the buttons below it would be cut off.
    context->saveGraphicsState();
    context->clipToRect(place);
    context->setFont(font);
    const SXMelody* melody = _track ? _track->getMelody() : nullptr;
    const bool hasNotes = melody && melody->getMelodyNotes()->getCount() > 0;
    context->setColor(appearance->getTextColor(ZKAppearance::Label, hasNotes || state != Plain, state != Plain));
    context->drawStringInRect(name, place, fits ? ZKGraphicsContext::AlignCenter : ZKGraphicsContext::AlignLeft);
    context->restoreGraphicsState();
}

void SXTrackHeader::drawButton(ZKGraphicsContext* context, Button button) const {
    constexpr int32_t flatStyle = 4;
    const ButtonKind& kind = buttonKinds[button];
    const bool isOn = (_track->getMixerTrack()->*kind.isOn)();
    const ZKRect rect = getButtonRect(button);
    // Mute is the one button with a drawing of its own while it is on. In both cases the image
    // comes last, on top of the button.
    if (button == MuteButton && isOn)
        ZKAudioMuteButton::drawMutedButton(context, rect, flatStyle, false);
    else
        ZKAppearance::getCurrentAppearance()->drawControl(context, ZKAppearance::PushButton, rect, flatStyle,
                                                          isOn ? ZKAppearance::On : ZKAppearance::Off, true, 0, false);
    drawImageInMiddle(isOn ? kind.imageNameWhenOn : kind.imageName, rect);
}

void SXTrackHeader::drawChannelFormat() const {
    constexpr float top = 36;
    constexpr float height = 12;
    // 36 + 12 is 48, so a header needs a height of at least 50 to show the picture; at 49 it is
    // left out.
    if (top + height > _frame.height - 2)
        return;
    // hasMixerTrack is asked first, and a track without one counts as mono.
    const bool isStereo = _track->hasMixerTrack() && _track->getMixerTrack()->getChannelFormat() == ZKAudioStereo;
    drawImageInMiddle(isStereo ? "Stereo" : "Mono", {_frame.x, _frame.y + top, _frame.width, height});
}
