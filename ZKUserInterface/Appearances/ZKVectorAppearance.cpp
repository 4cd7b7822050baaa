/*
 * Holds the default colours of the vector appearance, lets them be changed by key, loaded from a
 * folder or written to one, and paints the window background. initObject sets the defaults, and
 * loadDescription then decodes an archive over them in the same object. The window texture and
 * fill are shared by all vector appearances, so a flag tells when the fill no longer fits the
 * colours of the one in use. The fill is painted again only when a window next needs it.
 */
#include "ZKUserInterface/Appearances/ZKVectorAppearance.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKVectorAppearanceEditor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>

// Each data member is listed under its own name. A new colour or length needs a line here, and a
// length also needs its place in the list that loadDescription limits.
ZK_DESCRIBE(ZKVectorAppearance)
    .field<&ZKVectorAppearance::_title>("_title")
    .field<&ZKVectorAppearance::_blackColor>("_blackColor")
    .field<&ZKVectorAppearance::_whiteColor>("_whiteColor")
    .field<&ZKVectorAppearance::_lightGrayColor>("_lightGrayColor")
    .field<&ZKVectorAppearance::_darkGrayColor>("_darkGrayColor")
    .field<&ZKVectorAppearance::_shadowColor>("_shadowColor")
    .field<&ZKVectorAppearance::_controlGraveColor>("_controlGraveColor")
    .field<&ZKVectorAppearance::_controlBorderColor>("_controlBorderColor")
    .field<&ZKVectorAppearance::_disabledControlBorderColor>("_disabledControlBorderColor")
    .field<&ZKVectorAppearance::_controlWidgetColor>("_controlWidgetColor")
    .field<&ZKVectorAppearance::_disabledControlWidgetColor>("_disabledControlWidgetColor")
    .field<&ZKVectorAppearance::_textFieldBackgroundColor>("_textFieldBackgroundColor")
    .field<&ZKVectorAppearance::_selectedTextBackgroundColor>("_selectedTextBackgroundColor")
    .field<&ZKVectorAppearance::_selectedTextColor>("_selectedTextColor")
    .field<&ZKVectorAppearance::_scrollerBackgroundColor>("_scrollerBackgroundColor")
    .field<&ZKVectorAppearance::_menuSelectedTextBackgroundColor>("_menuSelectedTextBackgroundColor")
    .field<&ZKVectorAppearance::_separatorBorderFillColor>("_separatorBorderFillColor")
    .field<&ZKVectorAppearance::_graveBorderColor>("_graveBorderColor")
    .field<&ZKVectorAppearance::_graveTopBorderColor>("_graveTopBorderColor")
    .field<&ZKVectorAppearance::_windowFillBorderColor>("_windowFillBorderColor")
    .field<&ZKVectorAppearance::_windowFillCenterColor>("_windowFillCenterColor")
    .field<&ZKVectorAppearance::_buttonBackgroundColor>("_buttonBackgroundColor")
    .field<&ZKVectorAppearance::_pressedButtonBackgroundColor>("_pressedButtonBackgroundColor")
    .field<&ZKVectorAppearance::_selectedButtonBackgroundColor>("_selectedButtonBackgroundColor")
    .field<&ZKVectorAppearance::_scrollerKnobBackgroundColor>("_scrollerKnobBackgroundColor")
    .field<&ZKVectorAppearance::_menuBackgroundColor>("_menuBackgroundColor")
    .field<&ZKVectorAppearance::_ballFillColor>("_ballFillColor")
    .field<&ZKVectorAppearance::_disabledBallFillColor>("_disabledBallFillColor")
    .field<&ZKVectorAppearance::_ballWidgetFillColor>("_ballWidgetFillColor")
    .field<&ZKVectorAppearance::_disabledBallWidgetFillColor>("_disabledBallWidgetFillColor")
    .field<&ZKVectorAppearance::_radioButtonBackgroundColor>("_radioButtonBackgroundColor")
    .field<&ZKVectorAppearance::_scrollerMargin>("_scrollerMargin")
    .field<&ZKVectorAppearance::_scrollerKnobMargin>("_scrollerKnobMargin")
    .field<&ZKVectorAppearance::_innerShadowDepth>("_innerShadowDepth")
    .field<&ZKVectorAppearance::_sliderLineThickness>("_sliderLineThickness")
    .field<&ZKVectorAppearance::_separatorBorderRadius>("_separatorBorderRadius")
    .field<&ZKVectorAppearance::_roundedButtonBorderRadius>("_roundedButtonBorderRadius")
    .field<&ZKVectorAppearance::_squareButtonBorderRadius>("_squareButtonBorderRadius")
    .field<&ZKVectorAppearance::_panelButtonBorderRadius>("_panelButtonBorderRadius")
    .field<&ZKVectorAppearance::_textFieldBorderRadius>("_textFieldBorderRadius");

namespace {

/// What all vector appearances draw windows with, made when it is needed.
struct WindowPictures {
    // Tiled under the fill; null when the image is not found.
    ZKRef<ZKImage> texture;
    ZKRef<ZKImage> fill;
    // Set by the first search, whatever its result, so a missing image is not sought at each
    // drawing.
    bool isTextureSought = false;
    // Cleared when the colours may have changed. The old picture stays until getWindowFill
    // replaces it.
    bool isFillValid = false;
    // Set once releaseWindowPictures is registered, so that many appearances add a single exit
    // handler.
    bool isReleasedAtExit = false;
};

WindowPictures& getWindowPictures() {
    // Allocated once and never deleted, so references to it stay good to the end of the program.
    // The images inside are let go by the exit handler instead.
    static auto& pictures = *new WindowPictures;
    return pictures;
}

// Assigning an empty struct drops both images and also clears the flags: a later drawing would
// look for the texture again, and a later appearance would register the handler again.
void releaseWindowPictures(void*) { getWindowPictures() = {}; }

ZKColor* gray(float brightness) { return ZKColor::colorWithRGB(brightness, brightness, brightness); }

template <class Gradient = ZKColorGradient>
ZKRef<Gradient> makeGradient(std::initializer_list<ZKColor*> colors) {
    // Each colour is added with position 0, so the order of the list is all that places one before
    // another. The template parameter chooses a linear or a radial gradient.
    ZKRef<Gradient> gradient = ZKNew<Gradient>();
    for (ZKColor* color : colors)
        gradient->addColorsAndPositions({{color, 0}});
    return gradient;
}

template <class Gradient = ZKColorGradient>
ZKRef<Gradient> makeGrayGradient(std::initializer_list<float> grays) {
    ZKRef<Gradient> gradient = ZKNew<Gradient>();
    for (const float brightness : grays)
        gradient->addColorsAndPositions({{gray(brightness), 0}});
    return gradient;
}

} // namespace

// -- Values

ZKVectorAppearance::ZKVectorAppearance() {
    // exchange returns the old flag and sets it in one step, so only the first appearance
    // constructed gets past the test.
    if (!std::exchange(getWindowPictures().isReleasedAtExit, true))
        ZKTask::getCurrentTask()->addExitHandler(releaseWindowPictures, nullptr);
}

void ZKVectorAppearance::initObject() {
    // Comes first, so the values below replace whatever the inherited set-up leaves in these
    // members.
    Inherited::initObject();
    using Radial = ZKRadialColorGradient;
    _title = "Vector Default"_zk;
    _blackColor = gray(0);
    _whiteColor = gray(1);
    _lightGrayColor = gray(0.9f);
    _darkGrayColor = gray(0.8f);
    _shadowColor = gray(0.9f);
    _controlGraveColor = gray(1);
    _controlBorderColor = gray(0.6f);
    _disabledControlBorderColor = gray(0.8f);
    _controlWidgetColor = gray(0.2f);
    _disabledControlWidgetColor = gray(0.8f);
    _textFieldBackgroundColor = gray(1);
    _selectedTextBackgroundColor = gray(0.666f);
    _selectedTextColor = gray(0);
    _scrollerBackgroundColor = gray(0.6f);
    _menuSelectedTextBackgroundColor = gray(0.6f);
    // The only default with transparency: white at a fifth of full strength.
    _separatorBorderFillColor = ZKColor::colorWithRGBA(1, 1, 1, 0.2f);
    _graveBorderColor = gray(0.7f);
    _graveTopBorderColor = gray(0.65f);
    _windowFillBorderColor = ZKColor::colorWithRGB(0.9f, 0.9f, 0.925f);
    _windowFillCenterColor = gray(1);
    // The three button gradients share one pattern, a bright second stop and a darker third.
    // Pressed is lighter than normal and selected is darker: their third stops are 0.95, 0.9 and
    // 0.7.
    _buttonBackgroundColor = makeGrayGradient({0.95f, 1, 0.9f, 0.95f});
    _pressedButtonBackgroundColor = makeGrayGradient({1, 1, 0.95f, 1});
    _selectedButtonBackgroundColor = makeGrayGradient({0.8f, 0.9f, 0.7f, 0.8f});
    _scrollerKnobBackgroundColor = makeGrayGradient({0.9f, 1, 0.9f, 0.95f});
    _menuBackgroundColor = makeGrayGradient({0.92f, 1});
    _ballFillColor = makeGrayGradient<Radial>({1, 0.9f, 0.85f, 1});
    _disabledBallFillColor = makeGrayGradient<Radial>({1, 0.9f, 0.9f, 1});
    // Needs _whiteColor and the widget colours set above. The gradient takes the colours as they
    // are now; giving _controlWidgetColor another value later does not rebuild it.
    _ballWidgetFillColor = makeGradient<Radial>({_whiteColor, _controlWidgetColor, _controlWidgetColor, _whiteColor});
    _disabledBallWidgetFillColor =
        makeGradient<Radial>({_whiteColor, _disabledControlWidgetColor, _disabledControlWidgetColor, _whiteColor});
    _radioButtonBackgroundColor = makeGrayGradient<Radial>({0.8f, 1, 1, 0.9f});
}

void ZKVectorAppearance::_setValueForKeyDirectly(ZKObject* value, ZKString* key, bool updateInverse) {
    // The value is stored before the fill is marked and the notification posted, so whoever reacts
    // finds the new one.
    Inherited::_setValueForKeyDirectly(value, key, updateInverse);
    // Only keys with this prefix cost a new fill; a change of a button colour keeps the picture.
    if (key->hasPrefix("window"_zk))
        getWindowPictures().isFillValid = false;
    // Coalescing goes by name alone, so changes to two appearances before the next idle moment
    // also end in one notification.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKAppearanceChangedNotification"_zk, this, nullptr,
                                                               ZKPostWhenIdle, ZKNotificationCoalescingOnName);
}

// The shared fill may have been painted with the colours of another vector appearance.
void ZKVectorAppearance::becomeCurrent() { getWindowPictures().isFillValid = false; }

// -- Folders

// The archived appearance is decoded into this one.
ZKObject* ZKVectorAppearance::createObjectForEntry(ZKKeyValueUnarchiver*, ZKDictionary* entry) {
    auto* classname = entry->getObjectForKey<ZKString>("@isa"_zk);
    // Answers with this object only for an entry of exactly its own class. An entry without a
    // class name, or of another class such as a colour, gets null.
    return classname && classname->isEqual(getClassDescription()->getClassname()) ? this : nullptr;
}

void ZKVectorAppearance::loadDescription(ZKFilePath* path) {
    ZKDictionary* info = ZKDictionary::createWithContentsOfFile(path);
    ZKData* data = info ? info->getObjectForKey<ZKData>("data"_zk) : nullptr;
    // An unreadable file or one without data leaves the values as they were.
    if (!data)
        return;
    const ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
    unarchiver->setDelegate(this);
    // The result is not needed: through the delegate the root object is this one, and its members
    // are filled in place.
    unarchiver->getRootObjectForData(data);
    // Each length is a number of lines or pixels to draw.
    constexpr float longest = 256;
    for (float* length :
         {&_scrollerMargin, &_scrollerKnobMargin, &_innerShadowDepth, &_sliderLineThickness, &_separatorBorderRadius,
          &_roundedButtonBorderRadius, &_squareButtonBorderRadius, &_panelButtonBorderRadius, &_textFieldBorderRadius})
        *length = *length > 0 ? std::min(*length, longest) : 0;
}

bool ZKVectorAppearance::writeToFolder(ZKFilePath* path) {
    // A directory can't be made where a file of that name stands, so the file goes first.
    if (path->isFile())
        path->deleteFile();
    path->createDirectoryPath();
    const ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
    // The list runs value first, then key, up to the closing nullptr. The title also serves as
    // identifier, as getIdentifier does, and "data" is the entry that loadDescription reads back.
    ZKDictionary* info = ZKDictionary::createWithObjectsAndKeys(
        getClassDescription()->getClassname(), "classname"_zk, _title, "identifier"_zk, _title, "title"_zk,
        archiver->getDataForRootObject(this), "data"_zk, nullptr);
    const bool isWritten = info->getXMLPropertyListData()->writeToFile(path->getPathToFileWithName("Info.plist"_zk));
    if (!isWritten)
        ZKLog("The appearance %s can't be written to '%s'", _title, path->getPosixPath());
    return isWritten;
}

void ZKVectorAppearance::runAppearanceEditor() { ZKNew<ZKVectorAppearanceEditor>()->editAppearance(this); }

// -- Fonts

ZKFont* ZKVectorAppearance::getSystemFont() { return ZKFont::fontWithNameStyleHeight("Tahoma"_zk, ZKFont::Plain, 11); }
ZKFont* ZKVectorAppearance::getUserFont() { return ZKFont::fontWithNameStyleHeight("Helvetica"_zk, ZKFont::Plain, 11); }

// Asks the current appearance and not this object, so the small font, like the title font, follows
// the system font in use even when another appearance supplies it.
ZKFont* ZKVectorAppearance::getSmallSystemFont() { return getCurrentAppearance()->getSystemFont()->fontWithHeight(10); }

ZKFont* ZKVectorAppearance::getTitleFont() {
    return getCurrentAppearance()->getSystemFont()->fontWithHeight(18)->fontWithStyle(ZKFont::Bold);
}

// -- Colours

ZKColor* ZKVectorAppearance::getControlBackgroundColor(int32_t kind, bool isEnabled, bool isHighlighted) {
    // The progress bar has the menu gradient whether it is enabled or not.
    return kind == ProgressBar ? _menuBackgroundColor
                               : Inherited::getControlBackgroundColor(kind, isEnabled, isHighlighted);
}

ZKColor* ZKVectorAppearance::getControlWidgetColor(int32_t kind, bool isEnabled, bool isHighlighted) {
    // These two kinds get the normal button gradient in every state; the flags count only for the
    // inherited answer.
    return kind == ProgressBar || kind == VolumeSlider
               ? _buttonBackgroundColor
               : Inherited::getControlWidgetColor(kind, isEnabled, isHighlighted);
}

ZKColor* ZKVectorAppearance::getBorderColor(bool isEnabled) const {
    return isEnabled ? _controlBorderColor : _disabledControlBorderColor;
}

ZKColor* ZKVectorAppearance::getWidgetColor(bool isEnabled) const {
    return isEnabled ? _controlWidgetColor : _disabledControlWidgetColor;
}

// -- Windows

// Brighter towards the middle.
ZKImage* ZKVectorAppearance::getWindowFill() {
    WindowPictures& pictures = getWindowPictures();
    // Both tests are needed: there is no picture at first, and later there may be one in outdated
    // colours.
    if (pictures.fill && pictures.isFillValid)
        return pictures.fill;
    constexpr float width = 512;
    constexpr float height = 128;
    pictures.fill = ZKNew<ZKImage>();
    pictures.fill->initWithSize(width, height);
    pictures.fill->lockFocus();
    ZKGraphicsContext* context = pictures.fill->getGraphicsContext();
    // Works inwards from both edges: x = 0 paints columns 0 and 511, x = 255 paints 255 and 256,
    // and x = 256 paints those two once more. The share ends at 256 / 259, about 0.99 of the
    // centre colour.
    for (float x = 0; x <= width / 2; ++x) {
        context->setColor(ZKColor::colorByInterpolating(_windowFillBorderColor, _windowFillCenterColor, x / 259));
        context->fillRect({x, 0, 1, height});
        context->fillRect({width - 1 - x, 0, 1, height});
    }
    pictures.fill->unlockFocus();
    // Set only after painting, so from here on calls return the finished picture.
    pictures.isFillValid = true;
    return pictures.fill;
}

void ZKVectorAppearance::drawWindowBackground(ZKGraphicsContext*, ZKRect rect, ZKRect updateRect) {
    // A reference to the shared member, so the image found below is kept for all vector
    // appearances.
    ZKRef<ZKImage>& texture = getWindowPictures().texture;
    if (!std::exchange(getWindowPictures().isTextureSought, true))
        texture = ZKImage::imageNamed("MetalBG"_zk);
    if (texture)
        texture->drawTiles({rect.width, rect.height}, updateRect);
    ZKImage* fill = getWindowFill();
    // The picture is always 512 by 128 and is stretched to the window, so the size is set for each
    // drawing.
    fill->setDrawingSize({rect.width, rect.height});
    if (!texture)
        return fill->drawAtPoint({});
    // Two passes let less texture through than one: if each covers half, a quarter of it remains
    // visible.
    fill->compositeToPoint({}, ZKImage::HalfTransparent);
    fill->compositeToPoint({}, ZKImage::HalfTransparent);
}
