/*
 * Draws a play button at the right end of a browser row and, while the mouse holds it, asks for
 * the file to be played. Whether a file is playable is looked up once and kept in a dictionary
 * shared by all cells; drawing and clicking both depend on that answer. A click in the play area
 * starts an event loop of its own, which posts the play request first and the stop request at its
 * end.
 */
#include "ZKAudio/UserInterface/ZKSoundFileBrowserDataField.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>

ZK_DESCRIBE(ZKSoundFileBrowserDataField)
    .toOne<&ZKSoundFileBrowserDataField::_filePath>("_filePath", "ZKFilePath")
    .transient(); // each row has its own

namespace {

/// By file path.
ZKRef<ZKDictionary>& playableFiles() {
    // Allocated once and never freed, so no destructor takes it away while the program exits.
    static auto& files = *new ZKRef<ZKDictionary>;
    return files;
}

} // namespace

// Affects all cells at once. The next isPlayable starts a new dictionary; until then a file that
// has changed on disk keeps its old answer.
void ZKSoundFileBrowserDataField::forgetPlayableFiles() { playableFiles() = nullptr; }

bool ZKSoundFileBrowserDataField::isPlayable() {
    if (!_filePath)
        return false;
    ZKRef<ZKDictionary>& answers = playableFiles();
    if (!answers) {
        answers = ZKNew<ZKDictionary>();
        answers->setUsesHashIndex(true);
    }
    // The test is for a stored number, not for its value, so a remembered "no" also spares another
    // look at the file.
    if (auto* answer = answers->getObjectForKey<ZKNumber>(_filePath))
        return answer->getBoolValue();
    const bool isPlayable = !_filePath->isDirectory() && ZKSoundFile::isReadableFile(_filePath);
    answers->setObjectForKey(ZKNumber::createWithBool(isPlayable), _filePath);
    return isPlayable;
}

// -- Drawing

ZKRect ZKSoundFileBrowserDataField::getPlayButtonRect() {
    constexpr ZKSize size{27, 18};
    const ZKRect bounds = getBounds();
    const float height = std::min(bounds.height, size.height);
    // In a low row the button loses as much width as height: a row 14 high gives 23 by 14 instead
    // of 27 by 18.
    const float width = size.width - (size.height - height);
    return {bounds.x + bounds.width - 1 - width, bounds.y + 1, width, height};
}

void ZKSoundFileBrowserDataField::drawPlayButton() {
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    const ZKRect rect = getPlayButtonRect();
    constexpr int32_t kind = ZKAppearance::PushButton;
    constexpr float triangleSize = 3;
    appearance->drawControl(context, kind, rect, 0, 0, true, _isPlayButtonPressed, false);
    context->setColor(appearance->getTextColor(kind, true, _isPlayButtonPressed));
    appearance->drawDirectionTriangle(context, ZKAppearance::Right, rect.x + (rect.width - triangleSize) / 2,
                                      rect.y + rect.height / 2, triangleSize);
}

void ZKSoundFileBrowserDataField::drawRect(ZKRect rect) {
    if (!isPlayable())
        return Inherited::drawRect(rect);
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    context->saveGraphicsState();
    context->clipToRect(getBounds());
    Inherited::drawRect(rect);
    // The clip ends before the button is drawn. In a row up to 18 high the button reaches one unit
    // below the bounds, where the clip would cut it.
    context->restoreGraphicsState();
    drawPlayButton();
}

// -- The play button

bool ZKSoundFileBrowserDataField::isInPlayArea(ZKEvent* event) {
    const ZKRect bounds = getBounds();
    // Reckoned from the row's height and not from the button's rect: 27 wide in a row 18 high, and
    // over the full height.
    const float width = 1.5f * bounds.height;
    return ZKPointInRect(convertPointFromScreen(event->getMouseLocation()),
                         {bounds.x + bounds.width - width, bounds.y, width, bounds.height});
}

void ZKSoundFileBrowserDataField::handleEvent(ZKEvent* event) {
    const bool isClick = event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton;
    // isPlayable comes last, so that clicks elsewhere in the row never cause a file to be
    // examined.
    if (isClick && isInPlayArea(event) && isPlayable())
        playWhilePressed();
    else
        Inherited::handleEvent(event);
}

// Whatever happens meanwhile, somebody hears that the button is up again.
void ZKSoundFileBrowserDataField::playWhilePressed() {
    // Keeps the cell alive while notifications and events run other code that may let go of it.
    const ZKRef<ZKSoundFileBrowserDataField> self = this;
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // Runs on every way out, exceptions included. Being declared after self, it is destroyed first
    // and still finds the cell alive.
    const ZKScopeExit end([&] {
        showPlayButtonPressed(false);
        center->postNotification("ZKSoundFileBrowserRequestsStopNotification"_zk, this);
    });
    showPlayButtonPressed(true);
    center->postNotification("ZKSoundFileBrowserRequestsPlayNotification"_zk, this,
                             ZKDictionary::createWithObjectsAndKeys(_filePath.get(), "path"_zk));
    while (const ZKRef<ZKEvent> next = waitForNextEvent()) {
        // A cell that has lost its root view stops as well. Dragging off the button only changes
        // how it looks; the playing goes on until the mouse is released.
        if (next->getType() == ZKEvent::MouseUp || !getRootView())
            break;
        showPlayButtonPressed(isInPlayArea(next));
    }
}

void ZKSoundFileBrowserDataField::showPlayButtonPressed(bool isPressed) {
    // Called for each event during the press, hence a redraw only when the state really changes.
    if (std::exchange(_isPlayButtonPressed, isPressed) != isPressed)
        setNeedsDisplay();
}
