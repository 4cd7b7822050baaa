/*
 * Checks an image view by what reaches the window's pixels: makeImage supplies a plain red image,
 * and findImage draws the window and measures the red area, which is compared with the expected
 * place. The other tests look at the view's image itself. One expects a named image to be
 * exchanged once the look has changed and the queued notifications are fired, the other that a
 * drag delivers an image only to a target that accepts drops.
 */
#include "ZKUserInterface/Controls/ZKImageView.h"

#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/ZKUserInterface/Controls/SampleTarget.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

constexpr platform::Color red = 0xFFFF0000;

class ZKImageViewTest : public Test, protected ControlFixture {
protected:
    static ZKRef<ZKImage> makeImage(float width, float height) {
        ZKRef<ZKImage> image = ZKNew<ZKImage>();
        image->initOpaqueWithSize(width, height);
        image->getSurface()->clear(red);
        return image;
    }
    /// The part of the window that is red.
    ZKRect findImage() {
        window->displayIfNeeded();
        ZKRect found;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 200; ++x)
                if (pixel(x, y) == red) {
                    const ZKRect dot{static_cast<float>(x), static_cast<float>(y), 1, 1};
                    // The first red pixel replaces the empty rectangle, so that its origin at 0, 0
                    // does not enter the union.
                    found = found.width > 0 ? ZKUnionRect(found, dot) : dot;
                }
        return found;
    }
};

TEST_F(ZKImageViewTest, FitsAnImageIntoItsPlace) {
    const auto view = add<ZKImageView>({10, 10, 100, 80});
    // An image is centred where it leaves room: 50 in a width of 100 starts at 10 + (100 - 50) / 2
    // = 35. Shrinking does not keep the proportions, so 300 x 50 ends up as 100 x 50. A border of
    // 1 costs a pixel at each edge, which leaves 98 x 78.
    const struct {
        int32_t scaling;
        int32_t border;
        ZKSize size;
        ZKRect place;
    } cases[] = {
        {ZKImageView::ShrinksToFit, 0, {300, 50}, {10, 25, 100, 50}},
        {ZKImageView::ShrinksToFit, 0, {50, 50}, {35, 25, 50, 50}},
        {ZKImageView::ShrinksToFit, 1, {300, 300}, {11, 11, 98, 78}},
        {ZKImageView::NaturalSize, 0, {300, 50}, {10, 25, 100, 50}},
        {ZKImageView::Stretches, 0, {3, 3}, {10, 10, 100, 80}},
    };
    for (const auto& expected : cases) {
        const ZKRef<ZKImage> image = makeImage(expected.size.width, expected.size.height);
        view->setImageScaling(expected.scaling);
        view->setBorderStyle(expected.border);
        view->setImage(image);
        EXPECT_EQ(findImage(), expected.place) << &expected - cases;
        EXPECT_EQ(image->getDrawingSize(), expected.size) << "others show it too";
    }
    view->setImageName(""_zk);
    EXPECT_EQ(findImage(), ZKRect());
}

TEST_F(ZKImageViewTest, ANamedImageFollowsTheAppearance) {
    const ProductLook green;
    const auto view = add<ZKImageView>({10, 10, 100, 80});
    view->setImageName("arrow_left_green"_zk);
    // Holding the old image keeps it alive, so a new one cannot get the same address and pass for
    // it below.
    const ZKRef<ZKImage> before = view->getImage();
    ASSERT_TRUE(before);
    const ProductLook blue("blue");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_NE(view->getImage(), before);
    EXPECT_TRUE(view->getImageName()->isEqualToCString("arrow_left_green"));
}

TEST_F(ZKImageViewTest, ImagesAreDraggedFromOneToAnother) {
    const auto source = add<ZKImageView>({10, 10, 40, 40});
    const auto target = add<ZKImageView>({60, 10, 40, 40});
    source->setImage(makeImage(20, 20));
    source->setDragEnabled(true);
    // The window's content begins at 300, 200 on the screen, so this leads from 20, 20 in the
    // source to 70, 20 in the target.
    const auto drag = [&] { desktop.dragPointer({320, 220}, {370, 220}); };
    drag();
    EXPECT_FALSE(target->getImage());
    target->setDropEnabled(true);
    drag();
    EXPECT_EQ(target->getImage(), source->getImage());
}

} // namespace
