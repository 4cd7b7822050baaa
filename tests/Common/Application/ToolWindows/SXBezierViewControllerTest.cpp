/*
 * Opens the Bezier window through its action, keeps a picture of it, checks the ground colour near
 * a corner, and then zooms the view step by step while its width and height have to stay equal.
 */
#include "Common/Application/ToolWindows/SXBezierViewController.h"

#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/ZKUserInterface/ColorAt.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

TEST(SXBezierViewController, ShowsAnEmptyCanvasThatKeepsItsShape) {
    SampleStudio studio;
    const ProductLook look;
    const SXBezierViewController* controller = SXBezierViewController::getSharedController();
    studio.perform("SXShowBezierViewAction");
    const ZKRef<ZKWindow> firstWindow = controller->getWindow();
    ASSERT_TRUE(firstWindow && firstWindow->isVisible());
    firstWindow->display();
    keepPicture(firstWindow->getRootView()->getPlatformWindow()->picture(), "SXBezierViewController");

    SXBezierView* view = controller->getBezierView();
    EXPECT_EQ(colorAt(view, {10, 10}), skin::ground);
    // Each step starts from the size that the last one left. A zoom along one axis scales both
    // sides by the root of two, 700 * 1.41421 = 989.95, and a full zoom doubles or halves them.
    const std::pair<const char*, float> zooms[] = {
        {"ZKZoomInVertically", 989.95F}, {"ZKZoomOutHorizontally", 700}, {"ZKZoomIn", 1400}, {"ZKZoomOut", 700}};
    for (const auto& [action, size] : zooms) {
        SampleApplication::perform(view, action);
        EXPECT_NEAR(view->getFrame().width, size, 0.01) << action;
        EXPECT_NEAR(view->getFrame().height, size, 0.01) << action;
    }
    // firstWindow still holds the old window, so a new one could not be mistaken for it by its
    // address.
    studio.perform("SXShowBezierViewAction");
    EXPECT_NE(controller->getWindow(), firstWindow);
}

} // namespace
