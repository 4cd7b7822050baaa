/*
 * Draws a row of the Tune Depot and turns a press of the left button on it into playing, opening
 * or dragging the file. The kind of the file, asked anew from the path each time, decides both how
 * drawRect paints the row and how handleEvent answers. The field makes no sound itself: it posts
 * requests with itself as sender, while the playing and loading flags come from outside and only
 * change the picture. Presses are followed in event loops inside requestPlay and waitForDrag, so
 * handleEvent stays busy until such a loop ends. The sound's overview is a subview whose path
 * follows that of the row.
 */
#include "Common/Application/Depot/SXFileBrowserDataField.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Depot/SXFileBrowserOverView.h"
#include "Common/Application/Depot/SXFolderContents.h"
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Application/SoundLibrary/SXSoundbankController.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/UserInterface/Views/SXViewPasteboard.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXFileBrowserDataField).toOne<&SXFileBrowserDataField::_overView>("_overView", "SXFileBrowserOverView");

namespace {

constexpr ZKSize playButtonSize{23, 16};
constexpr float lineHeight = 18; // of a row without a picture

/// Where the line's text stands, in the middle.
float getBaseline(ZKFont* font, float inset) {
    // The sum is a baseline, not a top edge: with a text top of 3 and an ascender of 11 the text
    // stands at 14.
    return ZKGetTableCellTextTop(font, lineHeight, inset) + font->getAscender();
}

void post(ZKString* name, ZKObject* sender, ZKObject* userInfo = nullptr) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(name, sender, userInfo);
}

} // namespace

// -- Life

void SXFileBrowserDataField::initObject() {
    Inherited::initObject();
    setAutoresizesSubviews(true);
    setTextCropping(CropsEnd);
}

void SXFileBrowserDataField::encodeWithCoder(ZKCoder* coder) {
    // The same order as in initWithCoder: first what is inherited, then the overview. The flags
    // are not written, so a decoded row starts with all of them false.
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_overView);
}

void SXFileBrowserDataField::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _overView = coder->decodeObjectOfKind<SXFileBrowserOverView>();
}

// -- What it shows

void SXFileBrowserDataField::setFilePath(ZKFilePath* path) {
    // The new path must be in place first, since isSoundFileCell asks getFilePath. For a row that
    // is no sound the overview gets null, or it would keep the sound of the row before.
    Inherited::setFilePath(path);
    if (_overView)
        _overView->setFilePath(isSoundFileCell() ? path : nullptr);
}

void SXFileBrowserDataField::setOverView(SXFileBrowserOverView* overView) {
    // The old overview is still held by _overView while it leaves its superview, and is let go
    // only by the assignment.
    if (_overView)
        _overView->removeFromSuperview();
    _overView = overView;
    if (!overView)
        return;
    // The path may have been set before the overview came, so it is handed on here as well as in
    // setFilePath.
    overView->setFilePath(isSoundFileCell() ? getFilePath() : nullptr);
    const ZKRect frame = getFrame();
    const float height = overView->getFrame().height;
    overView->setFrame({1, frame.height - height + 1, frame.width - 2, height - 2});
    // The width follows the row, and the free margin is the one above, so the overview stays at
    // the lower edge when the row grows.
    overView->setAutoresizingMask(ZKViewWidthSizable | ZKViewMinYMargin);
    addSubview(overView);
}

void SXFileBrowserDataField::setLoading(bool isLoading) {
    // This asks for a redraw itself; setPlaying and setShowsOverview only store their flags, so
    // whoever calls those sees to the drawing.
    _isLoading = isLoading;
    setNeedsDisplay();
}

bool SXFileBrowserDataField::isSoundFileCell() { return getFilePath() && ZKSoundFile::isReadableFile(getFilePath()); }
bool SXFileBrowserDataField::isArrangementCell() { return SXFolderContents::isArrangementFile(getFilePath()); }
bool SXFileBrowserDataField::isSoundbankCell() { return SXSoundbank::isSoundbankFile(getFilePath()); }

// -- Drawing, in the colour that the table has for the row

void SXFileBrowserDataField::drawRect(ZKRect rect) {
    // The order counts: what can be played gets its button first, then whatever opens a column
    // gets a triangle, and the rest is drawn as plain text by the inherited method.
    if (hasPlayButton())
        drawFile();
    else if (!isLeaf())
        drawBranch();
    else
        Inherited::drawRect(rect);
}

ZKRect SXFileBrowserDataField::getPlayButtonRect() {
    const ZKRect bounds = getBounds();
    // Both the drawing and the hit test use this rectangle. With bounds at 0, 0 and the inset of 3
    // it begins at 4, 1 and ends at 27, 17, within the line of 18.
    return {bounds.x + 1 + getTextInset(), bounds.y + 1, playButtonSize.width, playButtonSize.height};
}

void SXFileBrowserDataField::drawFile() {
    const ZKRect bounds = getBounds();
    constexpr float gap = 4;
    // With bounds at 0 the button begins at 4, is 23 wide and is followed by a gap of 4, so the
    // title starts at 31.
    const float indent = getPlayButtonRect().x + playButtonSize.width + gap;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    ZKString* title = getStringValue();
    // The note is added before the title is cropped, so that both together fit the width that is
    // left.
    if (_isLoading)
        title = ZKString::createWithFormatString(ZKLocalizedString("%@ ... loading.", "TuneDepot"), title);
    context->setFont(getDrawingFont());
    context->drawString(getCroppedString(title, context, {bounds.width - indent, bounds.height}), indent,
                        bounds.y + getBaseline(getDrawingFont(), getTextInset()));
    drawPlayButton();
    // The picture belongs below the line of 18, hence 19 from the top, and only in rows that have
    // room for it.
    if (isArrangementCell() && _showsOverview)
        if (ZKImage* image = ZKImage::imageNamed("FileBrowserArrangement"_zk))
            image->drawAtPoint({5, 19});
}

void SXFileBrowserDataField::drawPlayButton() {
    constexpr float triangleSize = 3;
    constexpr ZKSize stopSign{5, 4};
    constexpr int32_t kind = ZKAppearance::PushButton;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // The button sets a colour of its own in the shared context. The row's colour is held by a
    // reference meanwhile and put back at the end, so that later drawing still has it.
    const ZKRef<ZKColor> rowColor = context->getColor();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    const ZKRect rect = getPlayButtonRect();
    appearance->drawControl(context, kind, rect, 0, 0, true, _isButtonPressed, false);
    context->setColor(appearance->getTextColor(kind, true, _isButtonPressed));
    const float x = rect.x + rect.width / 2 - 2;
    // The stop sign is cut to whole units to keep its edges sharp. With the button at 4, 1 the x
    // is 4 + 11.5 - 2 = 13.5, cut to 13, and the y is 1 + 6 = 7.
    if (_isPlaying)
        context->fillRect({std::trunc(x), rect.y + std::trunc(rect.height / 2 - 2), stopSign.width, stopSign.height});
    else
        appearance->drawDirectionTriangle(context, ZKAppearance::Right, x, rect.y + rect.height / 2, triangleSize);
    context->setColor(rowColor);
}

// The triangles of short names stand in a line.
void SXFileBrowserDataField::drawBranch() {
    constexpr float usualTriangleX = 125;
    constexpr float triangleDistance = 6;
    const ZKRect bounds = getBounds();
    // A square as wide as the row is high stays free at the right end for the triangle; the title
    // is cropped and clipped before it.
    const float right = bounds.x + bounds.width - bounds.height;
    const float left = bounds.x + getTextInset();
    const float middle = bounds.y + bounds.height / 2;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setFont(getDrawingFont());
    ZKString* title = getCroppedString(getStringValue(), context, {right - left, bounds.height});
    context->saveGraphicsState();
    context->clipToRect({bounds.x, bounds.y, right - bounds.x, bounds.height});
    context->drawString(title, left, middle - lineHeight / 2 + getBaseline(getDrawingFont(), getTextInset()));
    context->restoreGraphicsState();
    // The cropped title is measured, not the full one. In a row of 200 by 18 with the inset of 3,
    // right is 182: a title 60 wide ends at 63, so the triangle stands at 125; one 150 wide ends
    // at 153 and moves it to 159; one of the full 179 would give 188 and is held at 181.
    const float end = left + getDrawingFont()->getStringWidth(title).width;
    getAppearance()->drawDirectionTriangle(
        context, ZKAppearance::Right, std::max(usualTriangleX, std::min(right - 1, end + triangleDistance)), middle, 5);
}

// -- The pointer

void SXFileBrowserDataField::handleEvent(ZKEvent* event) {
    if (event->getType() != ZKEvent::MouseDown || event->getMouseButton() != ZKEvent::LeftButton)
        return Inherited::handleEvent(event);
    // Asked before the file itself is looked at, since the tests below may wait on a disk that
    // doesn't answer. The press is then swallowed.
    if (!SXFolderContents::canReach(getFilePath()))
        return;
    const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
    // The overview can be set while the row has no room for it, so _showsOverview is asked too.
    // The frame is in this field's coordinates, as is the point.
    if (_overView && _showsOverview && isSoundFileCell() && ZKPointInRect(point, _overView->getFrame())) {
        // The extra reference keeps the overview alive while it handles the event, even if
        // setOverView replaces it meanwhile.
        ZKRef<SXFileBrowserOverView>(_overView)->handleEvent(event);
        setNeedsDisplay();
    } else if (hasPlayButton() && ZKPointInRect(point, getPlayButtonRect())) {
        // Tested before the double click, so that two quick clicks on the button play twice
        // instead of opening the file.
        requestPlay(event);
    } else if (event->getClickCount() == 2 && (hasPlayButton() || isSoundbankCell())) {
        openFile();
    } else {
        waitForDrag(event);
    }
}

// It goes on when the button is up again, until somebody asks once more.
void SXFileBrowserDataField::requestPlay(ZKEvent* event) {
    const auto showPressed = [this](bool isPressed) {
        if (std::exchange(_isButtonPressed, isPressed) != isPressed)
            setNeedsDisplay();
    };
    // Set up before the play request, so the stop request and the released look follow on every
    // way out: button up, row taken out of its window, no event, or an exception.
    const ZKScopeExit end([&] {
        post("ZKSoundFileBrowserRequestsStopNotification"_zk, this);
        showPressed(false);
    });
    showPressed(true);
    post("ZKSoundFileBrowserRequestsPlayNotification"_zk, this,
         ZKDictionary::createWithObjectsAndKeys(getFilePath(), "path"_zk));
    // The root view is asked again in every round, because the row may have left its window while
    // the last event was awaited.
    while (const ZKRef<ZKEvent> next = getRootView() ? waitForNextEvent() : nullptr) {
        if (next->getType() == ZKEvent::MouseUp)
            break;
        // Moving off the button shows it released, moving back shows it pressed; showPressed
        // redraws only when that changes.
        showPressed(ZKPointInRect(convertPointFromScreen(next->getMouseLocation()), getPlayButtonRect()));
    }
}

void SXFileBrowserDataField::openFile() {
    // Held by a reference, since the field may be given another row's path while the file is being
    // opened.
    const ZKRef<ZKFilePath> path = getFilePath();
    SXSonopticApplication* application = SXSonopticApplication::getApplication();
    // A sound library is shown whatever the setting says; the setting decides only for the other
    // files.
    if (isSoundbankCell())
        SXSoundbankController::getSharedController()->showSoundbankAtPath(path);
    else if (SXSettings::opensDefinitionsFromDepot.get())
        application->openDefinitionEditor(path);
    else
        application->openDocumentWithFilePath(path);
}

void SXFileBrowserDataField::waitForDrag(ZKEvent* event) {
    constexpr float shortestMove = 4;
    const ZKPoint start = event->getMouseLocation();
    while (const ZKRef<ZKEvent> next = getRootView() ? waitForNextEvent() : nullptr) {
        const ZKPoint point = next->getMouseLocation();
        // No drag came of it, so it was a click, and the inherited method gets the event of the
        // button going up.
        if (next->getType() == ZKEvent::MouseUp)
            return Inherited::handleEvent(next);
        // Measured from where the press began, so slow moves add up, and on each axis alone. From
        // 100, 50 the pointer may reach 104, 54 and it is still a click; at 105, 50 the drag
        // starts.
        if (next->getType() == ZKEvent::MouseMoved &&
            (std::abs(point.x - start.x) > shortestMove || std::abs(point.y - start.y) > shortestMove))
            return startDrag(next);
    }
}

void SXFileBrowserDataField::startDrag(ZKEvent* event) {
    if (!getFilePath())
        return;
    // Without an overview there is no selection, and a default range is written in its place.
    const auto time = _overView ? _overView->getSelectedTimeRange() : SXSoundFileOverView::Range();
    SXViewPasteboard pasteboard(ZKPasteboard::getDragPasteboard());
    pasteboard.clearContents();
    // Location and length, not start and end: a selection of 2 from 0.5 on becomes
    // "0.500000,2.000000". All types are on the pasteboard before dragImage runs, for whoever
    // takes the drop.
    pasteboard.setObjectForType(ZKString::createWithFormat("%f,%f", time.location, time.length),
                                "SXTimeRangePBoardType"_zk);
    pasteboard.setObjectForType(ZKString::createWithFormat("%d", _overView && _overView->hasNotes() ? 1 : 0),
                                "SXSelectionTypePBoardType"_zk);
    SXSourceWavePool::getSharedPool()->writeSoundFileToPasteboard(&pasteboard, getFilePath());

    ZKImage* icon = ZKImage::imageNamed(getFilePath()->isDirectory() ? "SoundFolderIcon"_zk : "SoundFileIcon"_zk);
    if (!getRootView() || !icon)
        return;
    const ZKSize size = icon->getSize();
    const ZKPoint place = convertPointToRootView(convertPointFromScreen(event->getMouseLocation()));
    // The icon is centred under the pointer: one of 32 by 32 grabbed at 200, 100 has its origin at
    // 184, 84.
    getRootView()->dragImage(icon, {place.x - size.width / 2, place.y - size.height / 2},
                             ZKPasteboard::getDragPasteboard(), ZKDraggingInfo::Generic);
}
