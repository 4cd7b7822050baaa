#include "ZKUserInterface/Views/ZKIconsView.h"

#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKIconsViewTest : public Test, protected WindowFixture {
protected:
    ZKIconsViewTest() {
        window->setContentSize({404, 160});
        icons->setFrame({0, 0, 404, 160});
        window->addSubview(icons);
        for (const float size : {20, 200, 48, 30, 60}) {
            const ZKRef<ZKImage> image = ZKImage::createWithSize(size, size / 2);
            image->lockFocus();
            ZKGraphicsContext::getCurrentContext()->setColor(ZKColor::colorWithRGB(0.2f, 0.5f, 0.3f));
            ZKGraphicsContext::getCurrentContext()->fillRect(image->getBounds());
            image->unlockFocus();
            const ZKRef<ZKIconsViewItem> item = ZKNew<ZKIconsViewItem>();
            item->setImage(image);
            item->setTitle(ZKString::createWithFormat("Wave %i", static_cast<int32_t>(size)));
            icons->getItems()->addObject(item);
        }
        icons->setShowsTitles(true);
        icons->tileCells();
    }

    ZKRef<ZKIconsView> icons = ZKNew<ZKIconsView>();
};

TEST_F(ZKIconsViewTest, CellsShareTheWidth) {
    struct {
        float width, cellWidth, height;
    } const cases[] = {{404, 96, 132}, {403, 129, 132}, {50, 42, 324}};
    for (const auto& [width, cellWidth, height] : cases) {
        icons->setFrameSize({width, 160});
        icons->tileCells();
        icons->sizeToFit();
        EXPECT_EQ(icons->getRectOfItemAtIndex(4).width, cellWidth) << width;
        EXPECT_EQ(icons->getBounds().height, height) << width;
    }
}

TEST_F(ZKIconsViewTest, PicturesFitTheirCells) {
    window->displayIfNeeded();
    keepPicture(window->getRootView()->getPlatformWindow()->picture(), "icons");
    const platform::Color green = pixel(52, 24);
    EXPECT_EQ(pixel(4 + 96 + 4 + 2, 24), green); // made smaller, as wide as the cell
    EXPECT_NE(pixel(4 + 96 + 2, 24), green);
    icons->showSingleItem(static_cast<ZKIconsViewItem*>(icons->getItems()->getObjectAtIndex(1)));
    EXPECT_EQ(icons->getRectOfItemAtIndex(0).width, 396);
    icons->showSingleItem(nullptr);
    window->displayIfNeeded();
    EXPECT_NE(pixel(200, 60), green);
}

} // namespace
