/*
 * Finds images by name, path or old number, loads them and keeps the named and numbered ones for
 * later calls. A number is turned into a name by a table, a name is offered to the current
 * appearance and then to the application's resources, and the file found is decoded by the
 * platform or, for TBF, here. The initializers raise exceptions, which the static functions turn
 * into null. Two maps hold references to what was loaded until releaseCaches() empties them, so
 * callers who ask for the same name or number usually share one object.
 */
#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Graphics/ZKImageFileTypes.h"

#include <algorithm>
#include <map>

namespace {

// The map is made on first use and never destroyed, so no image is released while the process
// takes down its static objects. The same goes for the map by number.
std::map<std::string, ZKRef<ZKImage>>& getImagesByName() {
    static auto& images = *new std::map<std::string, ZKRef<ZKImage>>;
    return images;
}

std::map<int32_t, ZKRef<ZKImage>>& getImagesByNumber() {
    static auto& images = *new std::map<int32_t, ZKRef<ZKImage>>;
    return images;
}

struct NumberedImage {
    int32_t number;
    const char* name;
};

// Several numbers may share a name, as 1106 and 1107 do. A number should stand here once, since
// the search takes the first entry whose image loads.
constexpr NumberedImage numberedImages[] = {
    {1, "ZoomIn"},
    {2, "ZoomOut"},
    {13, "MetalBG"},
    {112, "CycleEnd"},
    {113, "CycleStart"},
    {150, "Play"},
    {151, "Stop"},
    {152, "Record"},
    {153, "FastForward"},
    {154, "Rewind"},
    {156, "TrackRecord"},
    {157, "TrackSolo"},
    {158, "TrackMute"},
    {160, "RecordOn"},
    {163, "Stereo"},
    {164, "Mono"},
    {500, "InfoPanelBackground"},
    {1100, "MutePointer"},
    {1101, "SelectPointer"},
    {1102, "NoteSeparationPointer"},
    {1103, "PitchPointer"},
    {1104, "PitchModulationPointer"},
    {1105, "AmplitudePointer"},
    {1106, "CrossPointer"},
    {1107, "CrossPointer"},
    {1108, "MovePointer"},
    {1109, "TransitionPointer"},
    {1110, "FormantPointer"},
    {1111, "PitchAssignmentPointer"},
    {1112, "TimeHandlePointer"},
    {1113, "StretchPointer"},
    {1114, "PitchCenterPointer"},
    {1115, "SegmentSeparationPointer"},
    {1116, "CrossPointer"},
    {1117, "ZoomWidthPointer"},
    {1119, "QuantizePointer"},
    {1120, "ZoomPointer"},
    {1122, "PlayPointer"},
    {1123, "PitchDriftPointer"},
    {1124, "CrossPointer"},
    {1125, "NoteAnchorPointer"},
    {1126, "DefineScoreTimePointer"},
    {1127, "ScoreTimePointer"},
    {1128, "MidiSendPointer"},
    {1129, "WidthPointer"},
    {1130, "BorderPointer"},
    {1131, "RangePointer"},
    {2028, "ScoreNotes"},
};

// Runs one of the initializers on a new image. If it raises, the reference releases the unfinished
// image on the way out and the caller gets null.
ZKImage* load(void (ZKImage::*init)(ZKString*), ZKString* name) {
    try {
        ZKRef<ZKImage> image = ZKNew<ZKImage>();
        (image.get()->*init)(name);
        return image.autorelease();
    } catch (ZKException*) {
        return nullptr;
    }
}

} // namespace

// -- By name

ZKImage* ZKImage::imageNamed(ZKString* name) {
    // What the appearance supplies is not put in the map by name, so the appearance in force is
    // asked on each call.
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    ZKImage* image = appearance ? appearance->imageNamed(name) : nullptr;
    return image ? image : imageWithResourceNamed(name);
}

ZKImage* ZKImage::imageWithResourceNamed(ZKString* name) {
    if (!name)
        return nullptr;
    const std::string key = name->getUTF8String();
    if (const auto known = getImagesByName().find(key); known != getImagesByName().end())
        return known->second;
    // Only success is remembered; a name that failed is searched for again next time. The map's
    // reference keeps the autoreleased image alive.
    ZKImage* image = load(&ZKImage::initWithResourceNamed, name);
    if (image)
        getImagesByName()[key] = image;
    return image;
}

ZKImage* ZKImage::createWithResourceFilePath(ZKFilePath* path) {
    try {
        ZKRef<ZKImage> image = ZKNew<ZKImage>();
        image->initWithResourceFilePath(path);
        return image.autorelease();
    } catch (ZKException*) {
        return nullptr;
    }
}

// Images held elsewhere live on, but getResourceId() no longer finds their numbers until they are
// asked for by number again.
void ZKImage::releaseCaches() {
    getImagesByName().clear();
    getImagesByNumber().clear();
}

// Looks among the image types first and then without any restriction of type. Without an
// application there is no path, which ends in the same exception as a missing file.
void ZKImage::initWithResourceNamed(ZKString* name) {
    _resourceName = name;
    ZKApplication* application = ZKApplication::getApplication();
    ZKFilePath* path = application ? application->findResourceOfTypes(name, ZKImageFileTypes()) : nullptr;
    if (application && !path) {
        ZKLog("ZKImage::initWithResourceNamed() asking the application failed. Trying the old way.");
        path = application->findResourceOfTypes(name, nullptr);
    }
    if (!path)
        ZKRaiseException("ZKResourceException", "Resource named %@ not found", name);
    try {
        initWithResourceFilePath(path);
    } catch (ZKException*) {
        // Raised anew so that the message carries the name, which initWithResourceFilePath() does
        // not know.
        ZKRaiseException("ZKResourceException", "Resource named %@ cannot be loaded", name);
    }
}

namespace {

std::unique_ptr<platform::Surface> decode(ZKData* data) {
    // The view passed on points into the locked bytes, so the lock has to last until decoding is
    // done.
    const ZKLockedBytes bytes(data);
    return platform::Surface::decode({reinterpret_cast<const std::byte*>(bytes.begin()), bytes.size()});
}

/// For fine screens our artwork has the same picture once more, with twice as many dots in each direction.
std::unique_ptr<platform::Surface> loadFineImage(ZKFilePath* path, const platform::Surface& plainImage) {
    constexpr int dotsPerPixel = 2;
    if (platform::WindowSystem::currentScale().dotsPerPixel == 1)
        return nullptr;
    ZKString* name = ZKString::createWithFormat("%@@2x", path->getLastPathComponentWithoutExtension());
    ZKFilePath* finePath = path->getDirectory()->getPathToFileWithNameAndType(name, path->getFileExtension());
    ZKData* data = finePath->isFile() ? ZKData::createWithContentsOfFile(finePath) : nullptr;
    const auto dots = data ? decode(data) : nullptr;
    // Only an exact double will do: a plain image of 16 x 16 needs 32 x 32 dots here. Otherwise
    // the caller keeps the plain one.
    if (!dots || dots->width() != plainImage.width() * dotsPerPixel ||
        dots->height() != plainImage.height() * dotsPerPixel)
        return nullptr;
    // The new surface keeps the plain width and height, so layouts see 16 x 16 on either kind of
    // screen. Its rows are counted in dots, which is why the loop runs over all 32.
    auto image = platform::Surface::create(plainImage.width(), plainImage.height(), dots->hasAlpha(), dotsPerPixel);
    for (int y = 0; y < dots->height(); ++y)
        std::ranges::copy(std::as_const(*dots).row(y), image->row(y).begin());
    return image;
}

} // namespace

void ZKImage::initWithResourceFilePath(ZKFilePath* path) {
    ZKData* data = ZKData::createWithContentsOfFile(path);
    if (!data)
        ZKRaiseExceptionWithName("ZKResourceException");
    // This way leads through initWithSize(), so a TBF image ends up offscreen and can be drawn on,
    // unlike the decoded ones below.
    if (path->getFileType()->isEqual(ZKTBFFileType()))
        return initWithTBFData(data);
    auto surface = decode(data);
    if (!surface)
        ZKRaiseExceptionWithName("ZKResourceException");
    if (auto fineSurface = loadFineImage(path, *surface))
        surface = std::move(fineSurface);
    // Being not offscreen is what makes lockFocus() and clearRect() refuse and keeps the image out
    // of the memory count.
    _isOffscreen = false;
    _isOpaque = true;
    useSurface(std::move(surface));
}

void ZKImage::initWithTBFData(ZKData* data) {
    const ZKLockedBytes locked(data);
    const auto* bytes = reinterpret_cast<const uint8_t*>(locked.begin());
    // Two bytes, the higher first: 0x01 0x2C is 300. The size check below has to come before the
    // first use, as the header is read up to its eighth byte.
    const auto number = [&](size_t place) { return static_cast<size_t>(bytes[place] << 8 | bytes[place + 1]); };
    constexpr size_t headerSize = 8;
    if (locked.size() < headerSize)
        ZKRaiseExceptionWithName("ZKResourceException");
    // The distance to the pixels is counted from the fourth byte, so a stored 4 means that they
    // begin at 8, right after the header. An image of 2 x 2 then needs 24 bytes in all.
    const size_t start = number(2) + 4;
    const size_t width = number(4);
    const size_t height = number(6);
    if (locked.size() < start + 4 * width * height)
        ZKRaiseException("ZKResourceException", "The image is shorter than its size says");
    initWithSize(static_cast<float>(width), static_cast<float>(height));
    const uint8_t* pixel = bytes + start;
    // The first row in the data is the lowest of the picture. Counting down inside the condition
    // ends properly at row 0, although the index is unsigned. The four bytes go from the lowest
    // part of the colour to alpha: 10 20 30 FF in hexadecimal becomes 0xFF302010.
    for (size_t row = height; row-- > 0;)
        for (size_t x = 0; x < width; ++x, pixel += 4)
            _surface->setPixel(static_cast<int>(x), static_cast<int>(row),
                               static_cast<platform::Color>(pixel[3]) << 24 |
                                   static_cast<platform::Color>(pixel[2] << 16 | pixel[1] << 8 | pixel[0]));
}

// -- By number

ZKImage* ZKImage::imageWithLegacyResourceId(int32_t number) {
    // 1103 gives white, 150 green and 159 none, but imageWithResourceId() ignores the colour, so
    // only the number decides what comes back.
    const bool isWhite = number > 999;
    const bool isGreen = number == 102 || (number >= 150 && number <= 999 && number != 159);
    return imageWithResourceId(number, isWhite   ? ZKColor::colorWithRGB(1, 1, 1)
                                       : isGreen ? ZKColor::colorWithRGB(0, 1, 0)
                                                 : nullptr);
}

// What had a number once has a name now; the colour belonged to pictures that had no transparency of their own.
ZKImage* ZKImage::imageWithResourceId(int32_t number, ZKColor*) {
    if (const auto known = getImagesByNumber().find(number); known != getImagesByNumber().end())
        return known->second;
    // The image is kept under its number even when the appearance supplied it, and stays so until
    // releaseCaches(). Failures are not kept.
    for (const NumberedImage& numbered : numberedImages)
        if (numbered.number == number)
            if (ZKImage* image = imageNamed(ZKString::createStaticWithConstCString(numbered.name)))
                return getImagesByNumber()[number] = image;
    ZKLog("Cannot load resource with id %i", number);
    return nullptr;
}

// Despite the word create, this is the shared image from the map: a drawing size set on it shows
// wherever else it is used.
ZKImage* ZKImage::createWithLegacyResourceId(int32_t number) { return imageWithLegacyResourceId(number); }

// Compares objects, not names, so only an image that was asked for by number is found. With
// several numbers for one image the lowest of those asked for wins, as the map is sorted. The
// table has no 0, which therefore means none.
int32_t ZKImage::getResourceId() {
    for (const auto& [number, image] : getImagesByNumber())
        if (image == this)
            return number;
    ZKLog("ZKImage::getResourceId(): %s was not loaded from a resource.", getObjectDescription());
    return 0;
}
