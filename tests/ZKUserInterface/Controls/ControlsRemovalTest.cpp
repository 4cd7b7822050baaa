/*
 * Uses each kind of control by keyboard and pointer while its own action takes away the control,
 * its parent or the whole window. The make functions prepare a control so that it has something to
 * change. `useAndRemove` gives it a mark object, plays the input, closes everything and counts who
 * still holds the mark. A control that lives on would keep its mark, so the expected answer is 0.
 */
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Controls/ZKColorWell.h"
#include "ZKUserInterface/Controls/ZKComboBox.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKCustomCircularSlider.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Controls/ZKTriangle.h"
#include "ZKUserInterface/Graphics/ZKColorGradient.h"
#include "tests/ZKUserInterface/Controls/SampleTarget.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

constexpr ZKRect frame{10, 10, 80, 20};

// Answers the base class, so that all make functions fit the one pointer type in `Case`.
template <class Control>
ZKRef<ZKControl> make() {
    return ZKNew<Control>();
}

ZKRef<ZKControl> makePopUpButton() {
    ZKRef<ZKPopUpButton> button = ZKNew<ZKPopUpButton>();
    button->addItemWithTitle("Reel"_zk);
    return button;
}

ZKRef<ZKControl> makePullDownButton() {
    ZKRef<ZKPullDownButton> button = ZKNew<ZKPullDownButton>();
    // Left empty here: `useAndRemove` adds the command, as it knows the target.
    button->setMenu(ZKNew<ZKMenu>());
    return button;
}

ZKRef<ZKControl> makeComboBox() {
    ZKRef<ZKComboBox> comboBox = ZKNew<ZKComboBox>();
    comboBox->setItemTitles(ZKList::createWithObjects("Reel"_zk));
    return comboBox;
}

ZKRef<ZKControl> makeMatrix() {
    ZKRef<ZKControlMatrix> matrix = ZKNew<ZKControlMatrix>();
    matrix->setPrototype(ZKNew<ZKSwitchButton>());
    matrix->takeAttributesFromPrototype();
    matrix->setMatrixMode(ZKControlMatrix::BitMask);
    return matrix;
}

ZKRef<ZKControl> makeGradientWell() {
    const ZKRef<ZKColorGradient> gradient = ZKNew<ZKColorGradient>();
    gradient->addColorsAndPositions({{ZKColor::colorWithRGB(1, 0, 0), 0}, {ZKColor::colorWithRGB(0, 0, 1), 1}});
    ZKRef<ZKColorWell> well = ZKNew<ZKColorWell>();
    well->setFrame(frame);
    well->setColor(gradient);
    return well;
}

ZKRef<ZKControl> makeScroller() {
    ZKRef<ZKScroller> scroller = ZKNew<ZKScroller>();
    // A knob half as long as its track leaves room to drag it.
    scroller->setKnobProportion(0.5f);
    return scroller;
}

/// Whatever an action takes away goes at once, and nothing of it stays behind.
class ControlsRemovalTest : public Test, protected ControlFixture {
protected:
    // `partCount` comes last, so it equals the number of parts and ends the loop in the test.
    enum Part { Control, Parent, Window, partCount };

    /// The control gets a mark to keep. Answers how many references to it are left in the end.
    int32_t useAndRemove(ZKRef<ZKControl> control, Part part) {
        const ZKRef<ZKObject> mark = ZKNew<ZKList>();
        // Opened after the mark is made and drained before the count, so that autoreleased
        // references from the run aren't counted.
        const ZKPoolScope innerPool;
        openWindow();
        ZKRef<ZKView> parent = ZKNew<ZKView>();
        parent->setFrame({0, 0, 200, 100});
        window->addSubview(parent);
        control->setFrame(frame);
        control->setDefaultObjectValue(mark);
        control->setActionName("change"_zk);
        control->setResponder(target);
        parent->addSubview(control);
        if (auto* button = ZKCast<ZKPullDownButton>(control))
            button->getMenu()->addItemWithResponder("Reel"_zk, "change"_zk, nullptr, target);
        bool isRemoved = false;
        // The callback holds plain pointers, as references would keep alive the very views that
        // should go. `exchange` lets only the first call remove anything; later ones find the flag
        // set and return.
        target->onChange = [&, view = control.get(), above = parent.get()] {
            if (std::exchange(isRemoved, true))
                return;
            if (part == Window)
                return closeWindow();
            (part == Control ? view : above)->removeFromSuperview();
        };
        control->makeKeyView();
        // From here on only the view tree and the controls' own code hold the control, so removing
        // it can destroy it in the middle of its action.
        control = nullptr;
        parent = nullptr;
        desktop.type(u"5\r");
        // This and the Enter below are queued before the pointer moves, so that they are ready if
        // the drag or click opens a menu or panel.
        desktop.later([this] { // in a menu or a panel that has opened
            if (desktop.visibleWindows().empty())
                return;
            const platform::PixelRect opened = desktop.visibleWindows().back()->frame();
            desktop.click({opened.x + 12, opened.y + 12});
        });
        desktop.later([this] { desktop.pressKey(platform::Key::Enter, u"\r"); });
        // The window's origin 300, 200 and the frame's 10, 10 put the control at 310, 210 to 390,
        // 230. The drag starts in its middle, and the click below lands 5 pixels from its right
        // edge, where some controls have a button.
        desktop.dragPointer({350, 220}, {356, 222});
        desktop.click({385, 220});
        while (desktop.hasStepsLeft())
            desktop.processInput(platform::Milliseconds(0));
        // Without this, a control whose action never came would pass untested.
        EXPECT_TRUE(isRemoved);
        // The callback refers to local variables, so it must not outlast them.
        target->onChange = nullptr;
        closeWindow();
        innerPool->drain();
        // The local `mark` is the one reference that is meant to be left, hence the 1 taken off.
        return mark->getRetainCount() - 1;
    }

private:
    void openWindow() {
        closeWindow();
        window = ZKNew<ZKWindow>();
        window->initWithStyleMask(ZKWindow::DocumentStyle);
        window->makeKeyAndOrderFront();
        window->setFrameOrigin({300, 200});
    }
    // Can be called again when the window is already gone: by the action, at the start and at the
    // end. Queued notifications are sent at once, so that none waits with a reference to something
    // removed.
    void closeWindow() {
        if (window && window->isVisible())
            window->close();
        window = nullptr;
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }
};

TEST_F(ControlsRemovalTest, AnActionMayTakeAnythingAway) {
    struct Case {
        const char* name;
        ZKRef<ZKControl> (*make)();
    };
    // Thirteen controls with three parts each make 39 runs, each with a newly made control.
    for (const Case& sample :
         {Case{"button", make<ZKButton>}, Case{"switch", make<ZKSwitchButton>}, Case{"slider", make<ZKSlider>},
          Case{"circular slider", make<ZKCustomCircularSlider>}, Case{"scroller", makeScroller},
          Case{"text field", make<ZKTextField>}, Case{"combo box", makeComboBox},
          Case{"pop-up button", makePopUpButton}, Case{"pull-down button", makePullDownButton},
          Case{"matrix", makeMatrix}, Case{"color well", make<ZKColorWell>}, Case{"gradient well", makeGradientWell},
          Case{"triangle", make<ZKTriangle>}})
        for (int part = 0; part < partCount; ++part) {
            SCOPED_TRACE(std::string(sample.name) + " " + std::to_string(part));
            EXPECT_EQ(useAndRemove(sample.make(), static_cast<Part>(part)), 0);
        }
}

} // namespace
