/*
 * Covers images from their bytes to the screen: reading the TBF format, drawing parts of them
 * scaled or see-through, taking snapshots, archiving, and finding them by name or number. Most
 * tests build a small image with one red rectangle and look at single pixels. Tests that set up a
 * product or a resource packet also release the image caches at their end, since those are shared
 * by the whole program.
 */
#include "ZKUserInterface/Graphics/ZKImage.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "tests/BuiltFiles.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gtest/gtest.h>

namespace {

constexpr platform::Color whitePixel = 0xFFFFFFFF;
constexpr platform::Color red = 0xFFFF0000;

ZKData* bytes(std::initializer_list<uint8_t> values) {
    return ZKData::createWithBytes(values.begin(), static_cast<int32_t>(values.size()));
}

ZKRef<ZKImage> makeImage(float width, float height, bool hasAlpha, ZKRect redPart) {
    ZKRef<ZKImage> image = ZKNew<ZKImage>();
    // Without alpha the image starts out white, which the tests rely on for the pixels around the
    // red part.
    image->initOffscreenImage(width, height, 32, hasAlpha);
    image->lockFocus();
    image->getGraphicsContext()->setColor(ZKColor::colorWithRGB(1, 0, 0));
    image->getGraphicsContext()->fillRect(redPart);
    image->unlockFocus();
    return image;
}

// Gives the name of the ZKException that the call throws, or "none". An exception of another type
// passes through and fails the test.
std::string nameOfException(const std::function<void()>& call) {
    try {
        call();
        return "none";
    } catch (ZKException* exception) {
        return exception->getName()->getUTF8String();
    }
}

TEST(ZKImage, ReadsItsOwnFormatFromTheBottomRow) {
    ZKPoolScope pool;
    const auto image = ZKNew<ZKImage>();
    image->initWithTBFData(bytes({9, 9, 0, 4, 0, 1, 0, 2, 0x10, 0x20, 0x30, 0xFF, 0x50, 0x60, 0x70, 0xFF}));
    EXPECT_EQ(image->getSize(), (ZKSize{1, 2}));
    // The first four bytes of pixels end up in row 1, the lower one. Their order is turned round
    // too: 0x10, 0x20, 0x30, 0xFF is read as 0xFF302010.
    EXPECT_EQ(image->getSurface()->pixel(0, 1), 0xFF302010);
    EXPECT_EQ(image->getSurface()->pixel(0, 0), 0xFF706050);
}

TEST(ZKImage, RefusesDamagedData) {
    ZKPoolScope pool;
    const auto read = [](ZKData* data) { return nameOfException([=] { ZKNew<ZKImage>()->initWithTBFData(data); }); };
    // Here the size asks for far more than the four bytes that follow. The next data is one byte
    // short of a single pixel, and the third ends within the header.
    EXPECT_EQ(read(bytes({0, 0, 0, 4, 0xFF, 0xFF, 0xFF, 0xFF, 1, 2, 3, 4})), "ZKResourceException");
    EXPECT_EQ(read(bytes({0, 0, 0, 4, 0, 1, 0, 1, 1, 2, 3})), "ZKResourceException");
    EXPECT_EQ(read(bytes({0, 0, 0})), "ZKResourceException");
    // A side of zero is refused as well, but by an assertion and not as a damaged resource.
    EXPECT_EQ(read(bytes({0, 0, 0, 4, 0, 0, 0, 1})), "ZKAssertionException");
}

TEST(ZKImage, DrawsAPartAtAPoint) {
    ZKPoolScope pool;
    const auto source = makeImage(10, 10, false, {6, 6, 4, 4});
    const auto target = makeImage(20, 20, false, {});
    target->lockFocus();
    // The part is cut to the source, so only 5 by 5 pixels are drawn, at x 2 to 6 and y 3 to 7.
    // Red begins at 6 in the source, one pixel into the part, and so at {3, 4} in the target.
    source->compositeRectToPoint({5, 5, 50, 50}, {2, 3});
    source->compositeRectToPoint({20, 0, 5, 5}, {10, 10}); // lies outside the source
    EXPECT_EQ(target->getSurface()->pixel(2, 3), whitePixel);
    EXPECT_EQ(target->getSurface()->pixel(3, 4), red);
    EXPECT_EQ(target->getSurface()->pixel(6, 7), red);
    EXPECT_EQ(target->getSurface()->pixel(7, 8), whitePixel);

    source->setDrawingSize({20, 20});
    source->drawAtPoint({});
    // At twice the size the last red pixel, {9, 9}, covers 18 and 19 both ways.
    EXPECT_EQ(target->getSurface()->pixel(18, 18), red);
    source->resetDrawingSize();

    target->clearRect({});
    source->setTransparentColor(ZKColor::colorWithRGB(1, 0, 0));
    source->compositeToPoint({}, ZKImage::SourceOver);
    // Red counts as clear now, so the red pixel at {8, 8} leaves the white below it.
    EXPECT_EQ(target->getSurface()->pixel(8, 8), whitePixel);
    source->setTransparentColor(nullptr);
    source->compositeToPoint({}, ZKImage::HalfTransparent);
    // Half of red's blue, 0, and half of white's, 255, make about 128.
    EXPECT_NEAR(static_cast<int>(target->getSurface()->pixel(8, 8) & 0xFF), 128, 1);
    target->unlockFocus();
}

TEST(ZKImage, TakesPicturesOfWhatIsShown) {
    ZKPoolScope pool;
    const auto shown = makeImage(20, 20, false, {8, 8, 4, 4});
    shown->lockFocus();
    shown->getGraphicsContext()->translate(5, 5); // which moves what is drawn, not the pixels
    const auto snapshot = ZKNew<ZKImage>();
    // The rectangle counts in pixels, whatever the translation. Red begins at 8, which is 1 in the
    // snapshot, and ends at 11, which is 4. Moved by 5, the snapshot would have begun at 12 and
    // shown no red.
    snapshot->initWithFocusedRect({7, 7, 6, 6});
    shown->unlockFocus();
    EXPECT_EQ(snapshot->getSurface()->pixel(0, 0), whitePixel);
    EXPECT_EQ(snapshot->getSurface()->pixel(1, 1), red);
    EXPECT_EQ(snapshot->getSurface()->pixel(5, 5), whitePixel);
}

TEST(ZKImage, ShrinksToFitAndNeverGrows) {
    ZKPoolScope pool;
    const auto wide = makeImage(200, 50, true, {});
    // The tighter side decides: 100 / 200 = 0.5, and the height follows with 50 * 0.5 = 25.
    wide->scaleToFitSize(100, 100);
    EXPECT_EQ(wide->getDrawingSize(), (ZKSize{100, 25}));
    const auto small = makeImage(50, 50, true, {});
    small->scaleToFitSize(100, 100);
    EXPECT_EQ(small->getDrawingSize(), (ZKSize{50, 50}));
}

TEST(ZKImage, ArchivesTheNameOfAResource) {
    ZKPoolScope pool;
    SampleProductFolder product;
    product.writeBytes("Resources/Dot.tbf", {0, 0, 0, 4, 0, 1, 0, 1, 0, 0, 0xFF, 0xFF});
    ZKImage* image = ZKImage::imageWithResourceNamed("Dot"_zk);
    ASSERT_TRUE(image);
    // The second request gives the same object, not an equal one.
    EXPECT_EQ(ZKImage::imageWithResourceNamed("Dot"_zk), image);
    EXPECT_FALSE(ZKImage::imageWithResourceNamed("Line"_zk));
    const auto expectCopy = [&](ZKCoder* writer, ZKCoder* reader) {
        auto* copy = ZKCast<ZKImage>(reader->getRootObjectForData(writer->getDataForRootObject(image)));
        // A failed assertion leaves only this lambda, so the other pair of archivers is still
        // tried.
        ASSERT_TRUE(copy);
        EXPECT_EQ(copy->getSurface()->pixel(0, 0), red);
    };
    expectCopy(ZKNew<ZKArchiver>(), ZKNew<ZKUnarchiver>());
    expectCopy(ZKNew<ZKKeyValueArchiver>(), ZKNew<ZKKeyValueUnarchiver>());
    // This image was drawn and has no resource name, so there is nothing to archive.
    EXPECT_EQ(nameOfException([] { ZKNew<ZKArchiver>()->getDataForRootObject(makeImage(2, 2, true, {})); }),
              "ZKNotImplementedException");
    ZKImage::releaseCaches();
}

TEST(ZKImage, TheResourcePacketHasThoseThatHadNumbersOnce) {
    ZKPoolScope pool;
    SampleProductFolder product;
    ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
    for (const int32_t number : {1, 2, 13, 112, 113, 150, 160, 500, 1101, 1117, 1120, 1129, 1130, 1131, 2028})
        EXPECT_TRUE(ZKImage::imageWithLegacyResourceId(number)) << number;
    EXPECT_FALSE(ZKImage::imageWithLegacyResourceId(99));
    ZKImage::releaseCaches();
    // The packet is set for the whole application and would otherwise outlast this test.
    ZKApplication::setResourcePacket(nullptr);
}

TEST(ZKImage, SoftEdgesKeepTheirColor) {
    ZKPoolScope pool;
    const ProductLook look;
    const platform::Surface& circle = *look.appearance->imageNamed("Record"_zk)->getSurface();
    int softPixels = 0;
    for (int y = 0; y < circle.height(); ++y)
        for (int x = 0; x < circle.width(); ++x) {
            const platform::Color color = circle.pixel(x, y);
            const platform::Color alpha = color >> 24;
            // Only the half-clear pixels of the edge count, those with an alpha from 64 to 254.
            if (alpha < 64 || alpha == 255)
                continue;
            ++softPixels;
            EXPECT_NEAR(static_cast<int>(color >> 8 & 0xFF), 0xEE, 4) << x << ", " << y;
        }
    // Without this the test would also pass if the circle had no soft edge and nothing had been
    // compared.
    EXPECT_GT(softPixels, 4);
}

} // namespace
