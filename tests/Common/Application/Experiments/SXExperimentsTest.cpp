/*
 * Opens three experimental windows through their actions and drives them with synthetic mouse
 * events, control values and further actions. The results are read back from the views and from
 * the arrangement, and in places from the pixels drawn or the text printed. The windows belong to
 * shared controllers, so the fixture remembers which ones it has opened and closes them at the end
 * of each test. Pictures of the windows are kept along the way under the names of the actions or
 * steps.
 */
#include "Common/Application/Experiments/SXFormantMappingController.h"
#include "Common/Application/Experiments/SXFormantMappingView.h"
#include "Common/Application/Experiments/SXTestParamController.h"
#include "Common/Application/Experiments/SXTestWaveView.h"
#include "Common/Application/Experiments/SXTestWaveViewController.h"

#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/ZKUserInterface/ColorAt.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXExperimentsTest : public Test, protected SampleStudio {
protected:
    // The controllers are shared and may outlive a test, so a window left open here could still be
    // showing in the next one.
    ~SXExperimentsTest() override {
        for (ZKViewController* controller : shown)
            controller->closeWindow();
    }

    template <class Controller>
    Controller* show(const char* actionName) {
        perform(actionName);
        Controller* controller = Controller::getSharedController();
        shown.push_back(controller);
        keep(controller, actionName);
        return controller;
    }
    static void keep(ZKViewController* controller, const std::string& name) {
        controller->getWindow()->display();
        keepPicture(controller->getWindow()->getRootView()->getPlatformWindow()->picture(), name);
    }
    template <class View>
    static View* findView(ZKViewController* controller, std::string_view title) {
        return findViewWithTitle<View>(controller->getWindow()->getRootView(), title);
    }

    const ProductLook look;
    std::vector<ZKViewController*> shown;
};

TEST_F(SXExperimentsTest, ChangeTheNumbersOfTheCurrentArrangement) {
    // Set before the panel opens, so that exactly this number can be searched for as the text of a
    // field.
    phrase->setTestValue(3, 0.25F);
    auto* controller = show<SXTestParamController>("SXShowTestParamPanelAction");
    auto* field = findView<ZKTextField>(controller, "0.25");
    ASSERT_TRUE(field);
    EXPECT_EQ(field->getTag(), 3);
    field->setFloatValue(0.5F);
    const ZKRef<ZKAction> action = ZKAction::actionWithName("SXTakeTestValueAction"_zk);
    action->setControl(field);
    controller->performAction(action);
    EXPECT_FLOAT_EQ(phrase->getTestValue(3), 0.5F);

    auto* algorithm = findView<ZKPopUpButton>(controller, "2 Phase Resets");
    ASSERT_TRUE(algorithm);
    // Index 3 comes last on purpose: the caption "Attack" of index 7 has to be gone again once
    // another algorithm is chosen.
    const std::pair<int32_t, const char*> captions[] = {{4, "Period Phase"}, {5, "WinMode"}, {7, "Attack"}, {3, "11"}};
    for (const auto& [index, caption] : captions) {
        // Setting the value alone is not relied upon to tell the controller, so the action is sent
        // by hand afterwards.
        algorithm->setIntValue(index);
        SampleApplication::perform(controller, "SXTestParamsTakeAlgorithmIndexAction");
        EXPECT_TRUE(findView<ZKLabel>(controller, caption)) << caption;
    }
    EXPECT_FALSE(findView<ZKLabel>(controller, "Attack"));
}

TEST_F(SXExperimentsTest, MoveFormantsAsTheCurveGoes) {
    auto* controller = show<SXFormantMappingController>("SXShowFormantMappingAction");
    SXFormantMappingView* view = controller->getMappingView();
    constexpr ZKPoint start{50, 550}; // of the curve, from where an octave is 70 pixels
    constexpr ZKPoint higher{50, 515};
    EXPECT_EQ(colorAt(view, {590, 10}), skin::ground);
    EXPECT_EQ(colorAt(view, {start.x - 3, start.y - 1}), skin::accent);
    view->mouseDown(start, 0, 1);
    view->mouseDragged(higher, start, 0);
    EXPECT_EQ(view->getMappedBin(3), 3);
    // The drag goes up by 550 - 515 = 35 pixels, half an octave, and 2^(35/70) = 1.414 moves bin
    // 10 to about 14.1.
    EXPECT_NEAR(view->getMappedBin(10) / 10, std::sqrt(2), 0.01);
    EXPECT_NEAR(view->getMappedBin(511), 511, 8) << "the last point stays";
    keep(controller, "FormantMapping");

    findView<ZKSwitchButton>(controller, " ")->setIntValue(1);
    SampleApplication::perform(controller, "ShowFrequencyMapping");
    EXPECT_EQ(controller->getWindow()->getContentSize().width, 1204);
    keep(controller, "FormantMappingOfBins");
    SampleApplication::perform(controller, "ResetValues");
    EXPECT_EQ(view->getMappedBin(10), 10);

    chooser.answer = {folder / "Lead.wav"};
    SampleApplication::perform(controller, "LoadSpectrum");
    // One sample above 0.01 is enough to tell a loaded sound from silence.
    EXPECT_THAT(controller->getSamples(), AllOf(SizeIs(2048), Contains(Gt(0.01F))));
}

TEST_F(SXExperimentsTest, LookAtTheSamples) {
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // the window hears of the new sound
    ZKRunPostEventProcessing(nullptr);
    application->selectTrackInArrangementWindow(0);
    auto* controller = show<SXTestWaveViewController>("SXShowWaveViewAction");
    SXTestWaveView* view = controller->getWaveView();
    // A width of 6800, for instance, gives (6800 - 2000) / 3 = 1600 pixels for each second.
    const auto getScale = [view] { return (view->getBounds().width - 2000) / 3; }; // for two seconds and one more
    EXPECT_NEAR(getScale(), 1600, 100);
    view->followPosition(1);
    EXPECT_DOUBLE_EQ(view->getPosition(), 1);
    keep(controller, "WaveView");
    EXPECT_EQ(colorAt(view, {view->getVisibleRect().x + 10, 10}), skin::ground);

    const float scale = getScale();
    const ZKPoint point{2600, 300};
    // The first point is where the mouse is now, the second where it was. Ten pixels upwards
    // multiply the scale by 1.02 each, 1.219 in all, and the same way back has to undo this.
    view->mouseDragged({2600, 290}, point, 0);
    EXPECT_NEAR(getScale() / scale, std::pow(1.02, 10), 0.001);
    view->mouseDragged(point, {2600, 290}, 0);
    EXPECT_NEAR(getScale(), scale, 1);
    const double positionBefore = view->getPosition();
    // With Shift held, the 200 pixels downwards must not zoom. The 100 pixels to the left move the
    // position on by 100 / 1600 = 0.0625.
    view->mouseDragged({2500, 500}, point, ZKEvent::ShiftKey);
    EXPECT_NEAR(getScale(), scale, 1);
    EXPECT_NEAR(view->getPosition(), positionBefore + 100 / 1600.0, 0.01);

    view->setOptions({.syncsPhase = true});
    view->moveToPosition(0.25);
    // Read back instead of assumed to be 0.25, since syncing the phase may put it elsewhere.
    const double position = view->getPosition();
    view->followPosition(position + 0.0005); // of a period of some 4 ms
    EXPECT_EQ(view->getPosition(), position);

    internal::CaptureStdout();
    // Both clicks hit the same point, so the distance is 0, and the frequency must be printed as 0
    // too and not as infinity.
    view->mouseDown(point, 0, 1);
    view->mouseDown(point, 0, 1);
    EXPECT_THAT(internal::GetCapturedStdout(), HasSubstr("dist: 0  0.000000   freq: 0.000000"));
    EXPECT_NEAR(phrase->getArrCurrentPos(), 1, 0.01);

    // Far more steps than the limits allow, in both directions. The scale must stay near 1 or
    // above, or a click would be turned into a position far beyond the song; zooming in must leave
    // the width finite and at most 33554432.
    for (int step = 0; step < 200; ++step)
        view->zoomOutHorizontally();
    EXPECT_GE(getScale(), 0.99F);
    view->mouseDown(point, 0, 1);
    EXPECT_LT(phrase->getArrCurrentPos(), 10000);
    for (int step = 0; step < 200; ++step)
        view->zoomInHorizontally();
    EXPECT_TRUE(std::isfinite(view->getBounds().width));
    EXPECT_LE(view->getBounds().width, 1 << 25);
}

} // namespace
