/*
 * Draws a browser row in one of two ways, chosen by isPlayable(): a phrase with an overview
 * picture and a play button, or a plain title, which gets an arrowhead unless it is a leaf.
 * setFilePath() settles whether the row is a section, hands the path to the overview and picks the
 * row's colours, so it comes before drawing. Answers about section folders lie in one dictionary
 * that all instances share, and a notification about soundbanks empties it. A second notification,
 * about the appearance, has the colours taken anew.
 */
#include "Orvo/UserInterface/Browser/OVBrowserDataField.h"

#include "Common/UserInterface/SoundFiles/SXSoundFileOverView.h"
#include "Orvo/UserInterface/Browser/OVBrowser.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(OVBrowserDataField).toOne<&OVBrowserDataField::_overView>("_overView", "SXSoundFileOverView");

namespace {

constexpr int32_t kind = ZKAppearance::DataField;

/// Left of the overview, for the phrase's number.
constexpr float leastTitleWidth = 20;

/// A colour of the instrument's skins; others draw it as they draw text.
ZKColor* getSkinColor(ZKAppearance* appearance, ZKString* key) {
    ZKColor* color = appearance->getColorForKey(key);
    return color ? color : appearance->getTextColor(kind, true, false);
}

ZKColor* getWaveColor(ZKAppearance* appearance) { return getSkinColor(appearance, "waveFillColor"_zk); }

ZKDictionary* getSectionAnswers() {
    // Made at the first call; the static pointer then keeps the same dictionary for the rest of
    // the process.
    static ZKDictionary* const answers = [] {
        ZKRef<ZKDictionary> dictionary = ZKNew<ZKDictionary>();
        dictionary->setUsesHashIndex(true);
        return dictionary.detach();
    }();
    return answers;
}

/// Null when the folder itself doesn't say.
ZKNumber* readSectionInfo(ZKFilePath* folder) {
    ZKFilePath* path = folder->isDirectory() ? folder->getPathToFileWithName("Info.plist"_zk) : nullptr;
    ZKDictionary* info = path && path->isFile() ? ZKDictionary::createWithContentsOfFile(path) : nullptr;
    ZKObject* section = info ? info->getObjectForKey("section"_zk) : nullptr;
    // Null differs from a false number: isSectionFolder() goes on to the parent for null, while
    // false ends the search.
    if (!section)
        return nullptr;
    if (auto* number = ZKCast<ZKNumber>(section))
        return ZKNumber::createWithBool(number->getBoolValue());
    // A text counts by how it begins, so "YES" and "1" are true and "true" is false. An object of
    // another kind leaves text null and gives false, not null, so the parent is not asked.
    auto* text = ZKCast<ZKString>(section);
    return ZKNumber::createWithBool(text && (text->hasPrefix("Y"_zk) || text->hasPrefix("1"_zk)));
}

// One subfolder is enough for a no, even after sounds were found, so the loop runs on after the
// first sound. Files of other kinds do no harm, and an empty folder gives false.
bool holdsOnlySounds(ZKFilePath* folder) {
    bool hasSound = false;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(folder->getDirectoryContent())) {
        if (path->isDirectory())
            return false;
        hasSound = hasSound || ZKSoundFile::isReadableFile(path);
    }
    return hasSound;
}

} // namespace

// -- Life

void OVBrowserDataField::initObject() {
    Inherited::initObject();
    // Has to agree with the overview's mode set below, because setDisplayMode() returns early when
    // the mode is the same.
    _displayMode = OVBrowser::Notes;
    setTextCropping(CropsEnd);
    _overView = ZKNew<SXSoundFileOverView>();
    _overView->setFrame({0, 0, 100, 15});
    _overView->setDisplayMode(SXSoundFileOverView::WaveformOfNotes);
    // Needs _overView, so it comes after its creation.
    takeAppearance();
    addSubview(_overView);
    getNotifications().observe(this);
}

void OVBrowserDataField::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_overView);
}

void OVBrowserDataField::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    // An archive without an overview leaves the present one in place.
    if (auto* overView = coder->decodeObjectOfKind<SXSoundFileOverView>())
        _overView = overView;
}

// Archives hold few of the overview's colours.
void OVBrowserDataField::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    takeAppearance();
}

// What was known of a soundbank's folders may have changed with the file.
void OVBrowserDataField::soundbanksDidChange() {
    // All answers go, not just one folder's, since a folder without its own entry has taken its
    // answer from a parent.
    getSectionAnswers()->removeAllObjects();
    forgetPlayableFiles();
}

void OVBrowserDataField::appearanceDidChange() {
    SXSoundFileOverView::purgeImageCache();
    takeAppearance();
}

// One table serves both registering and answering, so a further notification needs only a row
// here.
const ZKNotificationTable<OVBrowserDataField>& OVBrowserDataField::getNotifications() {
    static const ZKNotificationTable<OVBrowserDataField> notifications = {
        {"ZKAppearanceChangedNotification"_zk, &OVBrowserDataField::appearanceDidChange},
        {"OVSoundbankConfigurationChangedNotification"_zk, &OVBrowserDataField::soundbanksDidChange},
    };
    return notifications;
}

void OVBrowserDataField::handleNotification(ZKNotification* notification) {
    getNotifications().answer(this, notification);
    Inherited::handleNotification(notification);
}

// -- How phrases are shown

void OVBrowserDataField::takeAppearance() {
    const ZKRef<ZKAppearance> appearance = getAppearance();
    ZKColor* waveColor = getWaveColor(appearance);
    _overView->setDrawsBackground(false);
    _overView->setCursorColor(appearance->getSelectedTextBackgroundColor(kind, true));
    _overView->setLoadsImagesAsynchronously(false); // a picture that came later would find another row
    _overView->setForegroundColor(waveColor);
    useRowColors();
    _overView->setPixelsPerThird(2);
    _overView->setNeedsDisplay();
}

// Lines are quieter than the sound, on whatever ground.
void OVBrowserDataField::useRowColors() {
    // setSelected() only stores its flag; the colours follow when setFilePath() comes here. A flag
    // set after the path would leave the row in the colours of the one before.
    const ZKRef<ZKAppearance> appearance = getAppearance();
    ZKColor* waveColor = _isSelected ? appearance->getSelectedTextColor(kind, true) : getWaveColor(appearance);
    ZKColor* lineColor = _isSelected ? appearance->getInactiveSelectedTextBackgroundColor(kind, true)
                                     : getSkinColor(appearance, "browserGidColor"_zk);
    _overView->setWaveformOverViewColor(waveColor);
    _overView->setWaveformSplitFrontColor(waveColor);
    _overView->setWaveformSplitBackColor(lineColor);
    _overView->setStaffColor(lineColor);
    _overView->setBarlineColor(lineColor);
}

void OVBrowserDataField::setDisplayMode(int32_t mode) {
    if (std::exchange(_displayMode, mode) == mode)
        return;
    // Detaching only takes the overview out of the view. _overView still holds it, and another
    // mode adds it again.
    if (mode == OVBrowser::Titles)
        return _overView->detachFromSuperview();
    if (!_overView->getSuperview())
        addSubview(_overView);
    _overView->setDisplayMode(mode == OVBrowser::Waveforms ? SXSoundFileOverView::Waveform
                                                           : SXSoundFileOverView::WaveformOfNotes);
}

void OVBrowserDataField::setFilePath(ZKFilePath* path) {
    Inherited::setFilePath(path);
    // The folder's content is read last, and only for a section folder, because that is the costly
    // test.
    _isSection = path && path->isDirectory() && isSectionFolder(path) && holdsOnlySounds(path);
    // The inherited answer is asked on purpose: the override is also true for a section, whose
    // path is a folder. A section thus leaves the overview without a file.
    _overView->setFilePath(Inherited::isPlayable() ? path : nullptr);
    _overView->setSelectedPixelRange(false, false, -1, 0);
    useRowColors();
}

// The cell whose button is pressed is a view of its own.
void OVBrowserDataField::setAuditioned(bool isAuditioned) {
    if (std::exchange(_isAuditioned, isAuditioned) != isAuditioned && getSuperview())
        setNeedsDisplay();
}

// -- What can be played

bool OVBrowserDataField::isPlayable() { return _isSection || Inherited::isPlayable(); }

// Climbs until a folder is known, speaks for itself, or the path is null, which gives false. If
// only "Bank/Piano" says yes, a query for "Bank/Piano/Riff" stores yes for both, and a sibling of
// "Riff" stops at the entry of "Piano". A no is stored as well, as a number object, so it is not
// looked up again.
bool OVBrowserDataField::isSectionFolder(ZKFilePath* path) {
    if (!path)
        return false;
    if (auto* answer = getSectionAnswers()->getObjectForKey<ZKNumber>(path))
        return answer->getBoolValue();
    ZKNumber* own = readSectionInfo(path);
    const bool isSection = own ? own->getBoolValue() : isSectionFolder(path->getDirectory());
    getSectionAnswers()->setObjectForKey(ZKNumber::createWithBool(isSection), path);
    return isSection;
}

// -- Drawing. Rows that are not selected have quieter signs than texts.

namespace {

// Replaces only the ordinary text colour. A row drawn in another colour, such as a selected one,
// keeps it.
void useSignColor(ZKGraphicsContext* context, ZKAppearance* appearance, ZKColor* quietColor) {
    if (context->getColor() && context->getColor()->isEqual(appearance->getTextColor(kind, true, false)))
        context->setColor(quietColor);
}

} // namespace

bool OVBrowserDataField::showsOverview() { return _displayMode != OVBrowser::Titles && isPlayable(); }

/// Numbers stand beside a picture, names alone.
ZKFont* OVBrowserDataField::getDrawingFont() {
    return showsOverview() ? getAppearance()->getSystemFont() : Inherited::getDrawingFont();
}

// A square at the right end, as wide as the row is high: a row of 200 by 16 has it from 184 to
// 200. drawPhrase() keeps the same width free of title and picture.
ZKRect OVBrowserDataField::getPlayButtonRect() {
    const ZKRect bounds = getBounds();
    return {bounds.x + bounds.width - bounds.height, bounds.y, bounds.height, bounds.height};
}

void OVBrowserDataField::drawRect(ZKRect rect) {
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    // Both ways of drawing change the context's colour, so it is kept here and put back at the
    // end.
    const ZKRef<ZKColor> color = context->getColor();
    if (isPlayable())
        drawPhrase(rect);
    else
        drawFolder(rect);
    context->setColor(color);
}

void OVBrowserDataField::drawPhrase(ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    ZKColor* quietColor = appearance->getTextColor(ZKAppearance::Label, true, false);
    const ZKRect bounds = getBounds();
    const float width = bounds.width - bounds.height;
    if (showsOverview()) {
        constexpr float step = 4; // numbers with as many digits get the same room
        const float textWidth = getDrawingFont()->getStringWidth(getStringValue()).width;
        // A text 13 wide with insets of 4 needs 21, which is rounded up to 24. One 9 wide needs
        // 17, becomes 20, and so meets the least width.
        const float titleWidth = std::max(leastTitleWidth, std::ceil((textWidth + 2 * getTextInset()) / step) * step);
        _overView->setFrame({bounds.x + titleWidth, bounds.y, width - titleWidth, bounds.height});
        useSignColor(context, appearance, quietColor);
    }
    context->saveGraphicsState();
    // Keeps a long title out of the button's square. The clip has to be lifted again before the
    // button is drawn, as that lies outside it.
    context->clipToRect({bounds.x, bounds.y, width, bounds.height});
    ZKTableDataField::drawRect(rect);
    context->restoreGraphicsState();
    useSignColor(context, appearance, quietColor);
    drawPlayButton();
}

void OVBrowserDataField::drawFolder(ZKRect rect) {
    if (isLeaf())
        return ZKTableDataField::drawRect(rect);
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    const ZKRect bounds = getBounds();
    // With a row of 200 by 16, 30 of it hidden and an inset of 4, the title gets 150. When nothing
    // is left the title is dropped, but the arrowhead is still drawn.
    const float width = bounds.width - _hiddenWidth - getTextInset() - bounds.height;
    if (width > 0) {
        context->setFont(getDrawingFont());
        context->translate(_hiddenWidth, 0);
        ZKDrawTableCellTitle(this, getCroppedString(getStringValue(), context, {width, bounds.height}), getTextInset());
        // Undone before the arrowhead, which belongs at the row's right end however far the title
        // has moved.
        context->translate(-_hiddenWidth, 0);
    }

    constexpr float size = 4;
    // A row of 200 by 16 at 0 has its tip at 195, 8 and its ends at 191, 12 and 191, 4.
    const float x = std::round(bounds.x + bounds.width - 1 - bounds.height / 2);
    const float y = std::round(bounds.height / 2);
    useSignColor(context, appearance, appearance->getTextColor(kind, false, false));
    context->setLineWidth(2);
    context->moveTo(x, y + size);
    context->lineTo(x + size, y);
    context->lineTo(x, y - size);
    context->strokePath();
}

void OVBrowserDataField::drawPlayButton() {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    const ZKRect rect = getPlayButtonRect();
    const float x = rect.x + rect.width / 2 - 1;
    const float y = rect.height / 2;
    // The disc takes the colour already set, and only then is the colour changed, so that the
    // triangle stands out on it. The disc is centred in the square; the triangle's x is 1 to the
    // left of that.
    if (_isAuditioned) {
        context->fillCircle({x + 1, y}, 6);
        context->setColor(_isSelected ? getWaveColor(appearance) : appearance->getSelectedTextColor(kind, true));
    }
    appearance->drawDirectionTriangle(context, ZKAppearance::Right, x, y, 5);
}
