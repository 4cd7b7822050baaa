#include "ZKUserInterface/Views/ZKInfoView.h"

#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

class ZKInfoViewTest : public testing::Test, protected WindowFixture {};

TEST_F(ZKInfoViewTest, ShowsItsMessageWhileTheCallerGoesOn) {
    const SampleProductFolder product;
    const ZKRef<ZKInfoView> view = ZKNew<ZKInfoView>();
    view->setFrame({0, 0, 500, 300});
    window->setContentSize({500, 300});
    window->addSubview(view);
    window->displayIfNeeded();
    const auto isWrittenOn = [&] {
        for (int x = 24; x < 100; ++x)
            if (pixel(x, 258) != pixel(10, 258))
                return true;
        return false;
    };
    EXPECT_FALSE(isWrittenOn());
    view->setInfoMessage("Setting up application"_zk);
    EXPECT_TRUE(isWrittenOn());

    const int32_t count = view->getSubviews()->getCount();
    view->setInfoProgress(0.5f);
    EXPECT_EQ(view->getSubviews()->getCount(), count + 1);
    view->setShowsProgress(false);
    EXPECT_EQ(view->getSubviews()->getCount(), count);
}

TEST_F(ZKInfoViewTest, IsAsLargeAsItsPicture) {
    const struct {
        char width; ///< the picture is ten pixels high
        ZKSize size;
    } cases[] = {{0, {500, 300}}, {9, {500, 300}}, {10, {10, 10}}};
    for (const auto& [width, size] : cases) {
        SampleProductFolder product;
        const std::string header{0, 0, 0, 4, 0, width, 0, 10};
        if (width > 0)
            product.write("Resources/InfoPanelBackground.tbf", header + std::string(size_t{4} * 10 * width, 'x'));
        ZKImage::releaseCaches();
        EXPECT_EQ(ZKNew<ZKInfoView>()->getPreferredContentSize(), size);
    }
    ZKImage::releaseCaches();
}

} // namespace
