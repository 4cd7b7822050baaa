/*
 * Draws one header for each track and turns clicks, drags and typed names into changes of the
 * arrangement view, the mixer's tracks and the track objects. A press sets _drag, each move acts
 * according to it, and the release clears it; _dragStart ties the pointer to the place of a
 * dragged header. The width is loaded from the preferences when getRuleThickness is first asked,
 * so geometry goes through that method. The name field and _renamedMelody are set together and
 * cleared together by removeNameField.
 */
#include "Common/Application/Arrangement/SXArrangeVertiRulerView.h"

#include "Common/Application/Arrangement/SXArrangementMelodyRep.h"
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKCursor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXArrangeVertiRulerView);

namespace {

// Has to stay above 0, since getRuleThickness takes a width below it for one that has not been
// loaded yet.
constexpr float smallestWidth = 80;
constexpr float greatestWidth = 360; // half of the smallest window: the rest is for the tracks

ZKString* getWidthKey() { return "SXArrangementVerticalRulerWidth"_zk; }

ZKRef<ZKCursor> makeCursor(int32_t imageNumber) {
    return ZKCursor::cursorWithImage(ZKImage::imageWithLegacyResourceId(imageNumber), {7, 7});
}

} // namespace

// May be null. The handlers called from outside test it, and the helpers below them rely on that
// test.
SXArrangementView* SXArrangeVertiRulerView::getArrangementView() { return ZKCast<SXArrangementView>(getClientView()); }

// -- News from the mixer

void SXArrangeVertiRulerView::handleNotification(ZKNotification* notification) {
    if (!notification->getName()->isEqual(ZKModelObject::getDidChangeNotificationName()))
        return;
    auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
    ZKAssertNamed(userInfo, "notification->getUserInfo()");
    const ZKObject* kind = userInfo->getObjectForKey(ZKModelObject::getChangeKindKey());
    // The kinds are compared by address, so the sender has to pass these very objects. Changes of
    // another kind do not show in a header and cause no drawing.
    if (kind == ZKAudioMixerTrack::getSoloChangeKind() || kind == ZKAudioMixerTrack::getMuteChangeKind() ||
        kind == ZKAudioMixerTrack::getRecordingChangeKind() || kind == ZKAudioMixerTrack::getChannelFormatChangeKind())
        setNeedsDisplay();
}

// -- Width

float SXArrangeVertiRulerView::getRuleThickness() {
    // Asked for at each drawing and each move of the pointer, so the preferences are read just
    // once.
    if (_headerWidth >= smallestWidth)
        return _headerWidth;
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    const auto* stored = preferences ? ZKCast<ZKNumber>(preferences->getObjectForKey(getWidthKey())) : nullptr;
    const float width = stored ? stored->getFloatValue() : 0;
    // A stored 200 is taken as it is. A missing value counts as 0 and becomes 80, and 400 becomes
    // 360; both are written back. NaN fails both comparisons and would pass through std::clamp, so
    // whatever is not finite is replaced by the smallest width first.
    if (width >= smallestWidth && width <= greatestWidth)
        _headerWidth = width;
    else
        setHeaderWidth(std::isfinite(width) ? width : smallestWidth);
    return _headerWidth;
}

void SXArrangeVertiRulerView::setHeaderWidth(float width) {
    _headerWidth = std::clamp(width, smallestWidth, greatestWidth);
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(ZKNumber::createWithFloat(_headerWidth), getWidthKey());
}

/// The tracks give way.
void SXArrangeVertiRulerView::layoutHeaders() {
    // Only the widths change: the ruler and the clip view around it both get the new one before
    // the scroll view arranges its parts, so that it finds them agreeing.
    ZKClipView* clipView = getEnclosingClipView();
    setFrameSize({_headerWidth, getBounds().height});
    if (clipView)
        clipView->setFrameSize({_headerWidth, clipView->getBounds().height});
    if (ZKScrollView* scrollView = getEnclosingScrollView())
        scrollView->tile();
}

bool SXArrangeVertiRulerView::isOnRightEdge(float x) {
    constexpr float widthOfEdge = 5;
    // With a width of 200 the edge begins beyond 195. There is no upper limit, so points further
    // right count too.
    return x > getRuleThickness() - widthOfEdge;
}

// -- Drawing

SXTrackHeader SXArrangeVertiRulerView::getHeader(const SXArrangementMelodyRep* lane) {
    const SXArrangementView* view = getArrangementView();
    // The height is taken from the place without the drag offset, but the position with it. A lane
    // from 100 to 160 that is dragged by 20 thus gets y 120 and height 60; mixing the two would
    // change its height. The width leaves one unit free for the separator.
    const int32_t top = view->getTrackTop(lane, false);
    return {lane,
            {0, static_cast<float>(view->getTrackTop(lane, true)), getRuleThickness() - 1,
             static_cast<float>(view->getTrackBottom(lane) - top)}};
}

// A dragged header lies over the others, and leaves its own place empty.
void SXArrangeVertiRulerView::drawRect(ZKRect rect) {
    const SXArrangementView* view = getArrangementView();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // The view calls itself opaque, so it has to fill the whole rectangle, even when there is no
    // arrangement to show.
    context->setColor(getAppearance()->getWhiteColor());
    context->fillRect(rect);
    if (!view)
        return;
    for (const SXArrangementMelodyRep* lane : view->getTrackReps()) {
        const auto top = static_cast<float>(view->getTrackTop(lane, false));
        const auto bottom = static_cast<float>(view->getTrackBottom(lane));
        const bool isSeen = top < ZKGetEndY(rect) && bottom > rect.y;
        // While a name is being typed, no header is drawn as the current one.
        const bool isCurrent = lane == view->getCurrentRepresentation() && !_renamedMelody;
        if (isSeen && lane != _draggedLane)
            getHeader(lane).draw(context, isCurrent ? SXTrackHeader::Current : SXTrackHeader::Plain);
    }
    if (_draggedLane)
        getHeader(_draggedLane).draw(context, SXTrackHeader::Dragged);
    getAppearance()->drawControl(context, ZKAppearance::Separator, {getRuleThickness() - 1, rect.y, 1, rect.height}, 0,
                                 ZKAppearance::Off, true, 0, false);
}

// -- The button is pressed

void SXArrangeVertiRulerView::mouseMovedAt(ZKPoint point, int32_t) {
    static const ZKRef<ZKCursor> widthCursor = makeCursor(1129);
    static const ZKRef<ZKCursor> borderCursor = makeCursor(1130);
    SXArrangementView* view = getArrangementView();
    // The right edge is asked first, as in mouseDown, so that in a corner the cursor announces
    // what a press will do.
    if (view)
        setCursor(isOnRightEdge(point.x)             ? widthCursor.get()
                  : view->findTrackBorderAt(point.y) ? borderCursor.get()
                                                     : SXZoroView::getCursorForTool(SXSelectTool));
}

// Where a host leads, it also knows the order of the tracks.
void SXArrangeVertiRulerView::mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) {
    const ZKRef<SXArrangementView> view = getArrangementView();
    _drag = Drag::None;
    if (!view)
        return;
    _dragStart = point.y;
    if (isOnRightEdge(point.x)) {
        _drag = Drag::Width;
        return;
    }
    // Has to be read before selectTrackAt changes it: pressHeader needs to know whether the click
    // hit the track that was current already.
    const ZTDisplayRep* formerLane = view->getCurrentRepresentation();
    const ZKRef<SXArrangementMelodyRep> lane = view->selectTrackAt(point.y);
    if (!lane)
        _drag = view->findTrackBorderAt(point.y) ? Drag::Height : Drag::None;
    else if (ZKAudioTimeManager::getDefaultTimeManager()->getClientMode() != ZKAudioTimeManager::BridgeClient)
        _drag = Drag::Header;
    setNeedsDisplay();
    // Comes after _drag is set, because beginTypingName takes a header drag back again.
    if (lane)
        pressHeader(lane, point, flags, clickCount, lane == formerLane);
}

void SXArrangeVertiRulerView::pressHeader(SXArrangementMelodyRep* lane, ZKPoint point, int32_t flags,
                                          int32_t clickCount, bool wasCurrent) {
    SXArrangementView* view = getArrangementView();
    const SXTrackHeader header = getHeader(lane);
    const SXTrackHeader::Button button = header.getButtonAtPoint(point);
    // The order decides: a double click on the name wins, but only while no other name is being
    // typed; then come the buttons, and last the area below them.
    if (clickCount == 2 && header.isNameAt(point.y) && !_nameField)
        beginTypingName(lane);
    else if (button != SXTrackHeader::NoButton)
        pressButton(button, lane->getTrack(), flags & ZKEvent::ShiftKey);
    else if (header.isBelowButtonsAt(point.y) && clickCount == 2) {
        // If the track was current, the first of the two clicks has selected all its notes, which
        // is undone here before the editor opens.
        view->deselectAllNotes();
        view->openMelodyInEditor(lane->getMelody(), nullptr);
    } else if (header.isBelowButtonsAt(point.y) && wasCurrent)
        view->selectAllNotes();
}

void SXArrangeVertiRulerView::pressButton(SXTrackHeader::Button button, SXTrack* track, bool keepsOtherSolos) {
    ZKAudioMixerTrack* mixerTrack = track->getMixerTrack();
    const char* undoTitle = nullptr;
    if (button == SXTrackHeader::SoloButton) {
        // Read before clearSolo, which may switch off this track as well. Asking afterwards would
        // turn a solo that was to end on again.
        const bool wasSolo = mixerTrack->isSolo();
        undoTitle = wasSolo ? "Switch Solo Off" : "Switch Solo On";
        if (!keepsOtherSolos && mixerTrack->getMixer())
            mixerTrack->getMixer()->clearSolo();
        mixerTrack->changeIsSolo(!wasSolo);
    } else if (button == SXTrackHeader::MuteButton) {
        undoTitle = "Mute";
        mixerTrack->changeIsMuted(!mixerTrack->isMuted());
    } else {
        // Reached for whatever button is left; pressHeader has already kept NoButton away.
        undoTitle = "Activate Recording";
        mixerTrack->setIsRecording(!mixerTrack->isRecording());
    }
    getArrangementView()->setUndoActionName(ZKLocalizedString(undoTitle, "ArrangementWindow"), false);
}

// -- The pointer moves

void SXArrangeVertiRulerView::mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t) {
    SXArrangementView* view = getArrangementView();
    if (!view)
        return;
    if (_drag == Drag::Width) {
        // The width is known by now, as isOnRightEdge had it loaded when the button was pressed.
        setHeaderWidth(_headerWidth + point.x - previousPoint.x);
        layoutHeaders();
    } else if (_drag == Drag::Height) {
        view->resizeTrackAtBorder(point.y - previousPoint.y);
    } else if (_drag == Drag::Header) {
        dragHeader(point.y);
    }
    setNeedsDisplay();
}

/// The track changes its place whenever the pointer has gone over half of the next one.
void SXArrangeVertiRulerView::dragHeader(float y) {
    constexpr float threshold = 3;
    const ZKRef<SXArrangementView> view = getArrangementView();
    if (!_draggedLane) {
        // A small tremble of up to 3 units remains a click. Once the lane is taken the test is
        // skipped, so the header also follows the pointer back to its start.
        if (std::abs(y - _dragStart) <= threshold)
            return;
        _draggedLane = ZKCast<SXArrangementMelodyRep>(view->getCurrentRepresentation());
        view->deselectAllNotes();
    }
    // One move may pass several tracks. With _dragStart 100, the pointer at 190 and neighbours 60
    // high, the distance 90 is more than 30: the track moves one place and _dragStart becomes 160.
    // The distance is then 30, which is not more than half, so it becomes the offset. A height of
    // 0 means no neighbour in that direction, and the header stays in its place.
    for (;;) {
        const float distance = y - _dragStart;
        const float neighbourHeight = view->getNeighbourTrackHeight(distance);
        if (neighbourHeight == 0 || std::abs(distance) <= neighbourHeight / 2) {
            view->setDragOffset(neighbourHeight == 0 ? 0 : distance);
            return;
        }
        const int32_t direction = distance < 0 ? -1 : 1;
        view->moveDraggedTrackBy(direction);
        view->setUndoActionName(ZKLocalizedString("Moving Track", "Arrangement"), false);
        // Moves by the height of the track just passed, so the header does not jump: a distance of
        // 35 over a track of 60 becomes -25 from the new place.
        _dragStart += static_cast<float>(direction) * neighbourHeight;
    }
}

void SXArrangeVertiRulerView::mouseUp(ZKPoint, int32_t) {
    SXArrangementView* view = getArrangementView();
    if (view && _draggedLane)
        view->clearDragOffset();
    _draggedLane = nullptr;
    _drag = Drag::None;
    setNeedsDisplay();
}

// -- Typing a name

void SXArrangeVertiRulerView::beginTypingName(SXArrangementMelodyRep* lane) {
    // The press that leads here has already prepared a header drag, which would otherwise start
    // while the user types.
    _drag = Drag::None;
    // The melody is held, not the lane, so that takeName can still ask whether it is shown.
    _renamedMelody = lane->getMelody();
    _nameField = ZKNew<ZKTextField>();
    _nameField->setResignsFirstResponderASAP(true);
    _nameField->setFont(getAppearance()->getUserFont());
    _nameField->setFrame(getHeader(lane).getNameFieldFrame());
    // The field reports to performAction under the name set next, which has to match the one
    // tested there.
    _nameField->setResponder(this);
    _nameField->setActionName("EditTrackTitle"_zk);
    _nameField->setTitle(_renamedMelody->getMelodyName());
    addSubview(_nameField);
    _nameField->beginEditing();
}

void SXArrangeVertiRulerView::performAction(ZKAction* action) {
    if (action->getName()->isEqual("EditTrackTitle"_zk))
        takeName();
    else
        Inherited::performAction(action);
}

void SXArrangeVertiRulerView::removeNameField() {
    _renamedMelody = nullptr;
    // The member is emptied before the field is removed, so a call that comes back here meanwhile
    // finds nothing left to do. The local reference keeps the field alive until then.
    if (const ZKRef<ZKTextField> field = std::exchange(_nameField, nullptr); field && field->getSuperview())
        field->removeFromSuperview();
    setNeedsDisplay();
}

/// The track may have gone meanwhile.
void SXArrangeVertiRulerView::takeName() {
    // Both are taken into references of their own, as removeNameField clears the members. Without
    // a field the name is null and nothing is changed.
    const ZKRef<ZKString> name = _nameField ? _nameField->getTitle() : nullptr;
    const ZKRef<SXMelody> melody = _renamedMelody;
    removeNameField();
    SXArrangementView* view = getArrangementView();
    // Whether the melody is still shown is asked before its name is used. An unchanged name leaves
    // the track and the undo title alone.
    if (!name || !view || !view->isShowingMelody(melody) || name->isEqual(melody->getMelodyName()))
        return;
    if (auto* track = ZKCast<SXTrack>(melody->getTrack()->getTrackObject()))
        track->setName(name);
    view->setUndoActionName(ZKLocalizedString("Editing Track Name", "ArrangementWindow"), false);
}

void SXArrangeVertiRulerView::viewWillLeaveRootView() {
    // What has been typed so far is dropped, not taken over; the field goes while the view is
    // still in its window.
    removeNameField();
    Inherited::viewWillLeaveRootView();
}
