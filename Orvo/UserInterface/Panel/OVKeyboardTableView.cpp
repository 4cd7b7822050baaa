/*
 * Draws a keyboard over the first column of a table, lights its keys and turns presses on it into
 * note actions. Held keys come in through setKeyStates, which keeps them twice: _highlights is
 * what gets drawn and may be overwritten during a drag, _pressedRows is what dragExited puts back.
 * A press runs in playKey until the button goes up, and _player remembers who is to get the note
 * off that endNote sends. Row 0 is the highest key throughout, while key states begin with the
 * lowest.
 */
#include "Orvo/UserInterface/Panel/OVKeyboardTableView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>

ZK_DESCRIBE(OVKeyboardTableView);

namespace {

// The pictures are made for these.
constexpr int32_t keyCount = 37;
constexpr int32_t highestOctave = 4;
constexpr float rowPitch = 16;
constexpr float keyboardWidth = 26;
constexpr float keyboardTop = -65; ///< of the first octave's picture, which is seen in part

} // namespace

void OVKeyboardTableView::initObject() {
    Inherited::initObject();
    setDropFeedback(0); // the keys show where it would come
}

// -- Lit keys

void OVKeyboardTableView::setKeyStates(std::span<const uint8_t> keys) {
    _highlights = {};
    // No more rows than the array has, so that the reversed index below stays inside it. With 37
    // rows keys[0] lands in row 36 and keys[36] in row 0; rows without a byte stay dark.
    const auto rowCount =
        static_cast<size_t>(std::clamp(getNumberOfRows(), 0, static_cast<int32_t>(_highlights.size())));
    for (size_t index = 0; index < std::min(rowCount, keys.size()); ++index)
        _highlights[rowCount - 1 - index] = keys[index];
    _pressedRows = _highlights;
    redrawKeyboard();
}

// The sum is made in 64 bits, so it can't overflow, and both ends are cut to the array: first = -2
// with count = 5 lights rows 0 to 2, a negative count lights none. _pressedRows is left alone, so
// the held keys can come back.
void OVKeyboardTableView::highlightRows(int32_t first, int32_t count) {
    const auto limit = [this](int64_t row) { return std::clamp<int64_t>(row, 0, std::ssize(_highlights)); };
    const auto begin = limit(first);
    const auto end = limit(int64_t(first) + count);
    _highlights = {};
    for (auto row = begin; row < end; ++row)
        _highlights[static_cast<size_t>(row)] = 1;
    redrawKeyboard();
}

bool OVKeyboardTableView::isRowHighlighted(int32_t row) {
    return row >= 0 && row < std::ssize(_highlights) && _highlights[static_cast<size_t>(row)] != 0;
}

void OVKeyboardTableView::redrawKeyboard() { setNeedsDisplayInRect({0, 0, keyboardWidth, getBounds().height}); }

// -- Drags. They select the row that they are over, which is none of the user's doing until something is dropped.

int32_t OVKeyboardTableView::dragEntered(ZKDraggingInfo* info) {
    // Read before the inherited method, which may already select the row under the pointer.
    _rowBeforeDrag = getSelectedRow();
    return Inherited::dragEntered(info);
}

void OVKeyboardTableView::dragExited(ZKDraggingInfo* info) {
    _highlights = _pressedRows;
    redrawKeyboard();
    selectRow(_rowBeforeDrag);
    Inherited::dragExited(info);
}

bool OVKeyboardTableView::performDrop(ZKDraggingInfo* info) {
    // Keeps the view alive through the drop, since the selection has to be put back after it if
    // the drop is refused.
    const ZKRef<OVKeyboardTableView> self = this;
    const bool isTaken = Inherited::performDrop(info);
    if (!isTaken)
        selectRow(_rowBeforeDrag);
    return isTaken;
}

// -- Drawing

// Keys reach into the rows around theirs.
void OVKeyboardTableView::setNeedsDisplayInRect(ZKRect rect) {
    constexpr float reach = 12;
    Inherited::setNeedsDisplayInRect({rect.x, rect.y - reach, rect.width, rect.height + 2 * reach});
}

// The keyboard takes the place of the first column.
int32_t OVKeyboardTableView::getDropRowAtPoint(ZKPoint point) const {
    const int32_t row = getRowAtY(point.y);
    return row >= 0 ? row : Inherited::getDropRowAtPoint(point);
}

void OVKeyboardTableView::drawCell(ZKControl* cell, ZKRect rect, int32_t columnIndex, int32_t row) {
    // The first column is skipped because drawRect paints the keyboard there once the inherited
    // drawing is done.
    if (columnIndex != 0)
        Inherited::drawCell(cell, rect, columnIndex, row);
}

void OVKeyboardTableView::drawRect(ZKRect rect) {
    Inherited::drawRect(rect);
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    const int32_t stateCount = context->getGraphicsStateCount();
    context->saveGraphicsState();
    const ZKScopeExit end([&] { context->restoreGraphicsStateToCount(stateCount); });
    context->clipToRect(ZKIntersectionRect(rect, {0, 0, getBounds().width, rowPitch * keyCount - 1}));
    drawKeyboard(context);
}

void OVKeyboardTableView::drawKeyboard(ZKGraphicsContext* context) {
    const ZKRef<ZKImage> octave = ZKImage::imageNamed("keyboard_plain"_zk);
    const ZKRef<ZKImage> light = ZKImage::imageNamed("keyboard_plain_light"_zk);
    const ZKRect bounds = getBounds();
    const ZKRef<ZKColor> gridColor = getAppearance()->getColorForKey("browserGidColor"_zk);
    context->setFont(getAppearance()->getSystemFont());
    context->setLineWidth(1);
    for (float y = keyboardTop; octave && y + 1 < bounds.height; y += octave->getSize().height)
        octave->drawAtPoint({0, y});
    for (int32_t row = 0; row < keyCount; ++row) {
        const float y = rowPitch * static_cast<float>(row);
        if (light && isRowHighlighted(row))
            light->drawAtPoint({0, y});
        if (row % 12 == 0)
            drawOctaveName(context, row);
        // Set anew for each row, because drawOctaveName leaves its own colour in the context.
        context->setColor(gridColor);
        context->drawLine(keyboardWidth + 3, y - 1, bounds.width - 8, y - 1);
    }
}

void OVKeyboardTableView::drawOctaveName(ZKGraphicsContext* context, int32_t row) {
    constexpr float baseline = 13;
    context->setColor(getAppearance()->getTextColor(ZKAppearance::DataField, true, false));
    // Rows 0, 12, 24 and 36 become C4, C3, C2 and C1.
    context->drawString(ZKString::createWithFormat("C%i", highestOctave - row / 12), 2,
                        rowPitch * static_cast<float>(row) + baseline);
}

// -- The pointer

void OVKeyboardTableView::handleEvent(ZKEvent* event) {
    const bool isClick = event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton;
    const ZKPoint point = isClick ? convertPointFromScreen(event->getMouseLocation()) : ZKPoint();
    // Everything but a left press gets column -1 and goes to the inherited method, as does a
    // single click on a phrase.
    const int32_t column = isClick ? getColumnIndexAtX(point.x) : -1;
    if (column == 0)
        playKey(getRowAtY(point.y));
    else if (column == 1 && event->getClickCount() == 2)
        ZKNotificationCenter::getDefaultCenter()->postNotification(
            "OVKeyboardTableViewInitsEdit"_zk, this, nullptr, ZKPostWhenIdle,
            ZKNotificationCoalescingOnName | ZKNotificationCoalescingOnSender);
    else
        Inherited::handleEvent(event);
}

namespace {

/// Whoever has the views that lead there from this one, or the view itself.
ZKResponder* findOwnerOfViews(ZKView* view) {
    ZKResponder* responder = view;
    while (responder && dynamic_cast<ZKView*>(responder))
        responder = responder->getNextResponder();
    return responder ? responder : view;
}

void sendNoteAction(ZKResponder* receiver, ZKString* name, int32_t row) {
    ZKAction* action = ZKAction::actionWithName(name);
    action->getUserInfo()->setObjectForKey(ZKNumber::createWithInt(row), "row"_zk);
    ZKRef<ZKResponder>(receiver)->performAction(action);
}

} // namespace

// The note is that of the key on which the button went down, wherever the pointer goes.
void OVKeyboardTableView::playKey(int32_t row) {
    // A note that is still held ends before _player and _playedRow are overwritten, or its note
    // off would be lost.
    endNote();
    const ZKRef<OVKeyboardTableView> self = this;
    _player = findOwnerOfViews(this);
    _playedRow = row;
    // Ends the note on every way out, an exception included, and lets none escape from the
    // cleanup. It is declared after self and so runs while self still holds the view.
    const ZKScopeExit end([this] { ZKCallWithoutRaising([this] { endNote(); }); });
    sendNoteAction(this, "OVKeyboardTableViewNoteOnAction"_zk, row);
    // The press has a loop of its own: other events are dropped until the button goes up or no
    // further event comes.
    while (const ZKRef<ZKEvent> next = waitForNextEvent())
        if (next->getType() == ZKEvent::MouseUp)
            break;
}

// A table that is taken out of its panel has no way to it any more.
void OVKeyboardTableView::endNote() {
    // The player is taken out before the action is sent, so a second call, as when the view leaves
    // while playKey still waits, sends no second note off.
    if (const ZKRef<ZKResponder> player = std::exchange(_player, nullptr))
        sendNoteAction(player, "OVKeyboardTableViewNoteOffAction"_zk, _playedRow);
}

void OVKeyboardTableView::viewWillLeaveRootView() {
    endNote();
    Inherited::viewWillLeaveRootView();
}
