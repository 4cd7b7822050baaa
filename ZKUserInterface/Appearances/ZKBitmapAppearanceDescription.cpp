/*
 * Turns the property list of an appearance into a Description. readInfo makes one dictionary of
 * the file, its platform variant and its bases, and lists the files of their folders in _files.
 * The readers for fonts, colours and controls then fill a local copy, which becomes _description
 * once they have all succeeded. Images are looked for in _files, so readInfo has to run before
 * them. Errors are raised as ZKAppearanceException through fail and require.
 */
#include "Platform/UserInterface/Font.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKBitmapAppearance.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Views/ZKView.h"

#include <charconv>
#include <cmath>
#include <set>

namespace {

template <class... Arguments>
[[noreturn]] void fail(const char* reason, const Arguments&... arguments) {
    ZKRaiseException("ZKAppearanceException", reason, arguments...);
}

// A missing entry is null and raises just like one of the wrong type. Entries that may be left out
// are therefore tested for null before they come here.
template <class T>
T* require(ZKObject* object, const char* reason) {
    if (auto* found = ZKCast<T>(object))
        return found;
    fail(reason);
}

// A name's place is its kind number: "PushButton" is 1 and "FontWell" is 42. The order must follow
// the kind constants, and the table must not outgrow kindCount, since readControls uses the place
// as an index without a further check. The spelling is what a description must write.
constexpr const char* kindNames[] = {
    "Generic",
    "PushButton",
    "SwitchButton",
    "RadioButton",
    "PopUpButton",
    "PullDownButton",
    "ColorWell",
    "Label",
    "ProgressBar",
    "Scroller",
    "ScrollerLeftButton",
    "ScrollerRightButton",
    "ScrollerUpButton",
    "ScrollerDownButton",
    "Slider",
    "CircularSlider",
    "VolumeSlider",
    "TextField",
    "TextFieldArrowUp",
    "TextFieldArrowDown",
    "Triangle",
    "Separator",
    "HeaderField",
    "DataField",
    "ComboBox",
    "ComboBoxButton",
    "HorizontalScrollerButton",
    "VerticalScrollerButton",
    "HorizontalSliderButton",
    "VerticalSliderButton",
    "HorizontalProgressBar",
    "VerticalProgressBar",
    "SquareButton",
    "HorizontalSlider",
    "VerticalSlider",
    "HorizontalScroller",
    "VerticalScroller",
    "HorizontalVolumeSlider",
    "VerticalVolumeSlider",
    "LevelMeter",
    "SplitViewDevider",
    "Tab",
    "FontWell",
};

int32_t findKind(std::string_view name) {
    const auto place = std::ranges::find(kindNames, name);
    return place == std::end(kindNames) ? -1 : static_cast<int32_t>(place - kindNames);
}

struct StretchingWord {
    const char* word;
    const char* otherWord;
    int32_t flag;
};

constexpr StretchingWord stretchingWords[] = {
    {"stretchLeft", "ZKViewMinXMargin", ZKViewMinXMargin},
    {"stretchWidth", "ZKViewWidthSizable", ZKViewWidthSizable},
    {"stretchRight", "ZKViewMaxXMargin", ZKViewMaxXMargin},
    {"stretchTop", "ZKViewMinYMargin", ZKViewMinYMargin},
    {"stretchHeight", "ZKViewHeightSizable", ZKViewHeightSizable},
    {"stretchBottom", "ZKViewMaxYMargin", ZKViewMaxYMargin},
};

// Words are found anywhere in the text, so any separator will do and repeats do no harm.
// "stretchWidth, stretchTop" gives ZKViewWidthSizable | ZKViewMinYMargin; no known word gives 0.
int32_t readStretching(ZKString* text) {
    int32_t mask = 0;
    for (const StretchingWord& stretching : stretchingWords)
        for (const char* word : {stretching.word, stretching.otherWord})
            if (text->containsString(ZKString::createStaticWithConstCString(word)))
                mask |= stretching.flag;
    return mask;
}

ZKRect readBounds(ZKString* text) {
    // "2,1,20,18" becomes x 2, y 1, width 20, height 18. Any other count of parts gives an empty
    // rect and raises nothing.
    ZKList* parts = text->splitByString(","_zk, true);
    if (parts->getCount() != 4)
        return {};
    const auto number = [&](int32_t index) { return parts->getObjectAtIndex<ZKString>(index)->getFloatValue(); };
    return {number(0), number(1), number(2), number(3)};
}

// As far as the digits go.
int32_t readHexadecimal(std::string_view digits) {
    int32_t value = 0;
    // from_chars stops at the first character that is no digit and leaves value alone if there was
    // none: "1g" gives 1, "zz" gives 0.
    std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
    return value;
}

// A number, or its text; null is 0.
float readNumber(ZKObject* object) {
    if (auto* text = ZKCast<ZKString>(object))
        return text->getFloatValue();
    auto* number = ZKCast<ZKNumber>(object);
    return number ? number->getFloatValue() : 0;
}

void reportMissingFont(ZKString* name, ZKFont* substitute) {
    // Never destroyed, so it outlasts the static objects that are torn down at exit.
    static auto& reported = *new std::set<std::string>;
    if (reported.insert(name->getUTF8String() + "->" + substitute->getName()->getUTF8String()).second)
        ZKAppearance::showAlert(nullptr,
                                ZKString::createWithFormatString(
                                    ZKLocalizedString("Font '%s' not found. It's highly recommended to have "
                                                      "this font installed. For now we are using '%s' instead.",
                                                      "Application"),
                                    name, substitute->getName()));
}

} // namespace

// -- The description as a whole

void ZKBitmapAppearance::loadDescription(ZKFilePath* path) {
    _path = path;
    readDescription();
}

void ZKBitmapAppearance::becomeCurrent() {
    if (!_path)
        return;
    // The readers raise before _description is assigned, so after a failed reading the former
    // description stays in use and getTitle names it.
    try {
        readDescription();
    } catch (ZKException* exception) {
        showAlert("Appearance"_zk,
                  ZKString::createWithFormatString(ZKLocalizedString("Cannot update %s: %s (%s)", "Application"),
                                                   getTitle(), exception->getReason(), exception->getName()));
    }
}

// An appearance may say "basedOn" another one, whose folder lies beside its own, and tell only what is different.
ZKDictionary* ZKBitmapAppearance::readInfo(ZKFilePath* path, int32_t baseCount) {
    // Ends a circle of appearances based on each other. baseCount may run from 0 to 8, the
    // appearance and eight bases; a ninth base raises.
    constexpr int32_t mostBases = 8;
    ZKDictionary* info = baseCount <= mostBases ? ZKDictionary::createWithContentsOfFile(path) : nullptr;
    if (!info)
        fail("Info dictionary cannot be read.");
    ZKApplication* application = ZKApplication::getApplication();
    ZKFilePath* variantPath = application ? application->getPlatformVariantPath(path) : nullptr;
    // Merged before "basedOn" is read, so the variant can name a base too. One that is absent or
    // unreadable changes nothing.
    if (variantPath && variantPath->isFile())
        if (ZKDictionary* variant = ZKDictionary::createWithContentsOfFile(variantPath))
            info->mergeEntriesFromDictionary(variant);
    ZKFilePath* folder = path->getDirectory();
    _files->addObjectsFromList(folder->getDirectoryContent());
    auto* baseName = info->getObjectForKey<ZKString>("basedOn"_zk);
    if (!baseName)
        return info;
    ZKFilePath* baseFolder = folder->getDirectory()->getPathToFileWithNameAndType(baseName, "appearance"_zk);
    // The base comes back with its own bases already merged. Laying info over it lets the nearest
    // appearance win: for A based on B based on C, C takes B's entries and then A's.
    ZKDictionary* whole = readInfo(baseFolder->getPathToFileWithName("Info.plist"_zk), baseCount + 1);
    whole->mergeEntriesFromDictionary(info);
    return whole;
}

// Into a copy, which takes the place of the present one when all of it could be read.
void ZKBitmapAppearance::readDescription() {
    // findImage searches _files, so the new list must be in place while the readers run. If one of
    // them raises, end puts the old list back.
    ZKRef<ZKList> filesBefore = std::exchange(_files, ZKNew<ZKList>());
    const ZKScopeExit end([&] {
        if (filesBefore)
            _files = filesBefore;
    });
    ZKDictionary* info = readInfo(_path, 0);
    // Because it starts as a copy, a missing "fonts", "colors" or "window" keeps the former
    // values. Pictures do not: readControls empties both arrays first.
    Description description = _description;
    description.title = require<ZKString>(info->getObjectForKey("title"_zk), "'title' is required.");
    description.identifier = require<ZKString>(info->getObjectForKey("identifier"_zk), "'identifier' is required.");
    if (ZKObject* fonts = info->getObjectForKey("fonts"_zk))
        readFonts(require<ZKDictionary>(fonts, "type mismatch: 'fonts' should be a dictionary"), description);
    if (ZKObject* colors = info->getObjectForKey("colors"_zk))
        description.colors =
            readColors(require<ZKDictionary>(colors, "type mismatch: 'colors' should be a dictionary"));
    if (ZKObject* window = info->getObjectForKey("window"_zk))
        description.windowImage =
            findImage(require<ZKDictionary>(window, "type mismatch: 'window' should be a dictionary")
                          ->getObjectForKey("image"_zk));
    readControls(info->getObjectForKey("controls"_zk), description);
    _description = std::move(description);
    // Disarms end. This must come before descriptionDidChange, or an exception from a subclass
    // would bring back the old files beside the new description.
    filesBefore = nullptr;
    descriptionDidChange();
}

// -- Fonts

// Files that lie beside the appearance's folder. Which ones are missing is asked before any is added: one family may
// have several.
void ZKBitmapAppearance::bringMissingFonts(ZKDictionary* fonts) {
    std::vector<ZKFilePath*> files;
    for (ZKDictionary* entry : ZKEach<ZKDictionary>(fonts->getObjects())) {
        auto* name = entry->getObjectForKey<ZKString>("name"_zk);
        auto* file = entry->getObjectForKey<ZKString>("file"_zk);
        // _path is the file inside the folder, so the first getDirectory gives the folder and the
        // second the place where it lies.
        if (name && file && !platform::Font::isInstalled(name->getUTF8String()))
            files.push_back(_path->getDirectory()->getDirectory()->getPathToFileWithName(file));
    }
    for (ZKFilePath* file : files)
        if (ZKData* data = file->isFile() ? ZKData::createWithContentsOfFile(file) : nullptr) {
            const ZKLockedBytes bytes(data);
            platform::Font::add({reinterpret_cast<const std::byte*>(bytes.begin()), bytes.size()});
        }
}

void ZKBitmapAppearance::readFonts(ZKDictionary* fonts, Description& description) {
    // Must come first, since readFont asks whether each font is installed.
    bringMissingFonts(fonts);
    constexpr std::pair<const char*, FontRole> roles[] = {
        {"system", SystemFont},
        {"smallSystem", SmallSystemFont},
        {"user", UserFont},
        {"fixedWidth", FixedWidthFont},
    };
    for (const auto& [name, role] : roles)
        if (ZKObject* entry = fonts->getObjectForKey(ZKString::createStaticWithConstCString(name)))
            description.fonts[role] = readFont(
                require<ZKDictionary>(entry, "type mismatch: entries in 'fonts' should be dictionaries"), role);
}

ZKFont* ZKBitmapAppearance::readFont(ZKDictionary* entry, FontRole role) {
    ZKObject* nameEntry = entry->getObjectForKey("name"_zk);
    ZKObject* heightEntry = entry->getObjectForKey("height"_zk);
    if (!nameEntry)
        fail("fonts require a 'name'");
    if (!heightEntry)
        fail("fonts require a 'height'");
    auto* name = require<ZKString>(nameEntry, "type mismatch: a font name should be a string");
    if (!ZKCast<ZKNumber>(heightEntry) && !ZKCast<ZKString>(heightEntry))
        fail("type mismatch: a font height should be a number or a string");
    // The height is kept between 1 and 1000: 0 becomes 1, and 5000 becomes 1000.
    const float height = std::clamp(readNumber(heightEntry), 1.0f, 1000.0f);
    if (platform::Font::isInstalled(name->getUTF8String()))
        return ZKFont::fontWithNameStyleHeight(name, ZKFont::Plain, height);
    // getFont reads _description, not the copy being filled, so the substitute comes from the
    // description still in use or from the inherited appearance. A font that is not installed is
    // reported and does not stop the reading.
    ZKFont* substitute = getFont(role)->fontWithHeight(height);
    reportMissingFont(name, substitute);
    return substitute;
}

// -- Colours

// In the place of a colour may stand the name of another one.
ZKDictionary* ZKBitmapAppearance::readColors(ZKDictionary* colors) {
    const ZKRef<ZKDictionary> read = ZKNew<ZKDictionary>();
    for (ZKString* name : ZKEach<ZKString>(colors->getKeys())) {
        auto* text = colors->getObjectForKey<ZKString>(name);
        // One step and no chain: with "text" as "ink" and "ink" as "1C2220", both get the same
        // colour. What stands under "ink" is read as a colour, not as a further name.
        auto* other = text ? colors->getObjectForKey<ZKString>(text) : nullptr;
        read->setObjectForKey(colorFromString(other ? other : text), name);
    }
    // The local reference ends with the method; the second, autoreleased one keeps the dictionary
    // alive for the caller.
    return ZKRef<ZKDictionary>(read).autorelease();
}

ZKColor* ZKBitmapAppearance::colorFromString(ZKString* string) {
    if (!string)
        fail("color format mistmatch");
    constexpr size_t channelCount = 4;
    std::array<int32_t, channelCount> channels = {0, 0, 0, 255};
    const std::string text = string->getUTF8String();
    // Length alone decides: six bytes are three hexadecimal pairs, so "1C2220" gives 28, 34 and
    // 32.
    if (text.size() == 6) {
        for (size_t channel = 0; channel < 3; ++channel)
            channels[channel] = readHexadecimal(std::string_view(text).substr(2 * channel, 2));
    } else {
        ZKList* parts = string->splitByString(","_zk, true);
        if (parts->getCount() < 3)
            fail("color format mistmatch %s", string);
        // Alpha is read when there are exactly four parts; with more, just the first three count
        // and alpha stays 255.
        for (int32_t channel = 0; channel < (parts->getCount() == channelCount ? 4 : 3); ++channel) {
            const float value = parts->getObjectAtIndex<ZKString>(channel)->getFloatValue() * 255;
            // The limits leave room for the fraction that is cut off below: 1.003 gives 255.765
            // and becomes 255, while 1.004 gives 256.02 and raises. Written as a negation, the
            // test also refuses a value that is not a number.
            if (!(value > -1 && value < 256))
                fail("color range mistmatch %s", string);
            channels[channel] = ZKTruncate(value);
        }
    }
    const auto share = [&](size_t channel) { return static_cast<float>(channels[channel]) / 255; };
    return ZKColor::colorWithRGBA(share(0), share(1), share(2), share(3));
}

// -- Images of controls

void ZKBitmapAppearance::readControls(ZKObject* controls, Description& description) {
    description.controls = {};
    description.knobs = {};
    if (!controls)
        return;
    constexpr const char* mismatch = "type mismatch: 'control' should be a list of dictionaries";
    for (ZKObject* object : ZKEach<ZKObject>(require<ZKList>(controls, mismatch))) {
        auto* entry = require<ZKDictionary>(object, mismatch);
        auto* type = entry->getObjectForKey<ZKString>("type"_zk);
        const std::string name = type ? type->getUTF8String() : "";
        constexpr std::string_view knob = "Knob";
        // The whole name is tried first, then the name without its ending: "HorizontalSliderKnob"
        // leads to "HorizontalSlider", 33, among the knobs. A later entry of the same type
        // replaces an earlier one. A missing type, or "Knob" alone, raises.
        if (const int32_t kind = findKind(name); kind >= 0)
            description.controls[kind] = readPicture(entry);
        else if (const int32_t knobKind =
                     name.ends_with(knob) ? findKind(name.substr(0, name.size() - knob.size())) : -1;
                 knobKind >= 0)
            description.knobs[knobKind] = readPicture(entry);
        else
            fail("type '%s' undefined.", type ? type : ""_zk);
    }
}

// Calls itself for "sub", so nested entries become the chain that drawControl follows, each with
// its own images, bounds and stretching.
std::shared_ptr<const ZKControlPicture> ZKBitmapAppearance::readPicture(ZKDictionary* entry) {
    const auto picture = std::make_shared<ZKControlPicture>();
    picture->image = findImage(entry->getObjectForKey("image"_zk));
    picture->alternateImage = findImage(entry->getObjectForKey("alternateImage"_zk));
    picture->pressedImage = findImage(entry->getObjectForKey("pressedImage"_zk));
    picture->disabledImage = findImage(entry->getObjectForKey("disabledImage"_zk));
    // bounds is the part of the image that covers the control's rect; what lies outside it
    // overhangs.
    if (auto* bounds = entry->getObjectForKey<ZKString>("bounds"_zk))
        picture->bounds = readBounds(bounds);
    else if (picture->image)
        picture->bounds = picture->image->getBounds();
    auto* stretching = entry->getObjectForKey<ZKString>("stretching"_zk);
    // Without an entry the image stretches both ways; an entry with no known word stretches
    // neither.
    picture->stretching.mask = stretching ? readStretching(stretching) : ZKViewWidthSizable | ZKViewHeightSizable;
    if (ZKObject* margins = entry->getObjectForKey("margins"_zk)) {
        auto* sides = require<ZKDictionary>(margins, "type mismatch: 'margins' should a dictionaries");
        picture->stretching.leftMargin = std::trunc(readNumber(sides->getObjectForKey("left"_zk)));
        picture->stretching.rightMargin = std::trunc(readNumber(sides->getObjectForKey("right"_zk)));
    }
    if (ZKObject* next = entry->getObjectForKey("sub"_zk))
        picture->next = readPicture(require<ZKDictionary>(next, "type mismatch: 'sub' should be a dictionary"));
    return picture;
}

ZKImage* ZKBitmapAppearance::findImage(ZKObject* name) {
    auto* text = ZKCast<ZKString>(name);
    ZKImage* image = imageNamed(text);
    return image ? image : ZKImage::imageWithResourceNamed(text);
}
