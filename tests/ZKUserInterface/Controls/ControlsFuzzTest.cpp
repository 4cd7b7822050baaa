#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/RandomPerson.h"

#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKColorWell.h"
#include "ZKUserInterface/Controls/ZKComboBox.h"
#include "ZKUserInterface/Controls/ZKCustomCircularSlider.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKProgressBar.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Views/ZKBoxView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Views/ZKSplitView.h"
#include "ZKUserInterface/Views/ZKTabView.h"
#include "ZKUserInterface/Views/ZKTabViewItem.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace {

std::string lastException;

/// A window with every control, on the pages of a tab view and beside it, whose actions now and then take one away.
class Gallery : public ZKResponder, protected WindowFixture {
    ZK_OBJECT(Gallery, ZKResponder)
public:
    Gallery() {
        ZKSetUncaughtExceptionHandler([](ZKException* exception) {
            lastException = exception->getName()->getUTF8String() + ": " +
                            (exception->getReason() ? exception->getReason()->getUTF8String() : "");
        });
        window->setContentSize({620, 400});
        fill();
    }
    ~Gallery() override { ZKSetUncaughtExceptionHandler(nullptr); }

    void fill() {
        const ZKRef<ZKTabView> tabs = ZKNew<ZKTabView>();
        tabs->setFrame({10, 10, 340, 380});
        window->addSubview(tabs);
        for (const char* title : {"Sounds", "Editor"}) {
            const ZKRef<ZKTabViewItem> item = ZKNew<ZKTabViewItem>();
            item->setTitle(ZKString::createWithCString(title));
            item->setView(ZKNew<ZKView>());
            tabs->insertItemAtIndex(item, tabs->getItems()->getCount());
        }
        for (const bool isEnabled : {true, false}) {
            ZKView* page = tabs->getItems()->getObjectAtIndex<ZKTabViewItem>(isEnabled ? 0 : 1)->getView();
            addControls(page, isEnabled);
        }
        tabs->selectItemAtIndex(0);
        addSplitView();
    }

    /// The controls hold whom they send their actions to.
    void close() { window->getRootView()->breakResponderChain(); }
    void displayAll() { window->displayIfNeeded(); }
    static void keep(const std::string& name) {
        const ZKRef<Gallery> gallery = ZKNew<Gallery>();
        gallery->displayAll();
        keepPicture(gallery->window->getRootView()->getPlatformWindow()->picture(), name);
        gallery->close();
    }
    void act(ZKAction*) {
        ++actionCount;
        if (onAction)
            onAction();
    }
    ZKView* pickView(RandomPerson& person) {
        ZKView* view = window->getRootView();
        while (view->getSubviews() && view->getSubviews()->getCount() > 0 && person.pick(5) > 0)
            view = view->getSubviews()->getObjectAtIndex<ZKView>(person.pick(view->getSubviews()->getCount()));
        return view;
    }
    using WindowFixture::desktop;
    using WindowFixture::window;

    int actionCount = 0;
    std::function<void()> onAction;

private:
    template <class Control>
    ZKRef<Control> add(ZKView* page, ZKRect frame, const char* title = nullptr) {
        ZKRef<Control> control = ZKNew<Control>();
        control->setFrame(frame);
        if (title)
            control->setTitle(ZKString::createWithCString(title));
        control->setActionName("act"_zk);
        control->setResponder(this);
        page->addSubview(control);
        return control;
    }

    void addControls(ZKView* page, bool isEnabled) {
        add<ZKLabel>(page, {10, 10, 60, 16}, "Tempo:");
        add<ZKTextField>(page, {80, 8, 90, 18}, "96.00 bpm");
        add<ZKComboBox>(page, {180, 8, 130, 18}, "Slow Air")
            ->setItemTitles(ZKList::createWithObjects("Slow Air"_zk, "Rolling Bass"_zk));
        add<ZKButton>(page, {10, 36, 60, 16}, "Setup");
        add<ZKSwitchButton>(page, {80, 36, 90, 16}, "Pitch Bend")->setIntValue(1);
        add<ZKRadioButton>(page, {180, 36, 90, 16}, "Seconds");
        const auto popUp = add<ZKPopUpButton>(page, {10, 62, 90, 16});
        popUp->setItemTitles(ZKList::createWithObjects("Map Scale"_zk, "Transpose"_zk));
        popUp->selectItemAtIndex(0);
        const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
        menu->addItemWithTitle("Load"_zk, "act"_zk)->setResponder(this);
        menu->addItemWithTitle("Save"_zk, "act"_zk)->setResponder(this);
        add<ZKPullDownButton>(page, {110, 62, 60, 16}, "File")->setMenu(menu);
        add<ZKColorWell>(page, {180, 62, 40, 16})->setColor(ZKColor::colorWithRGB(0.2F, 0.7F, 0.5F));
        add<ZKSlider>(page, {10, 90, 160, 16})->setFloatValue(0.6F);
        add<ZKCustomCircularSlider>(page, {180, 86, 32, 32})->setFloatValue(0.7F);
        add<ZKProgressBar>(page, {10, 116, 160, 12})->setFloatValue(0.4F);
        add<ZKScroller>(page, {10, 136, 160, 16})->setFloatValue(0.3F);
        for (ZKControl* control : ZKEach<ZKControl>(page->getSubviews()))
            control->setIsEnabled(isEnabled);

        const ZKRef<ZKBoxView> box = ZKNew<ZKBoxView>();
        box->setFrame({10, 160, 300, 180});
        box->setTitle("Notes"_zk);
        page->addSubview(box);
        const ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
        scrollView->setFrame({10, 20, 280, 150});
        scrollView->setHasVerticalScroller(true);
        const ZKRef<ZKTextView> text = ZKNew<ZKTextView>();
        text->setFrame({0, 0, 260, 150});
        text->setForegroundColor(ZKAppearance::getCurrentAppearance()->getBlackColor());
        text->setString(ZKString::createWithUTF8String("Phrases follow the song.\nÄnderungen, naïveté, 音楽 and 🎻."));
        scrollView->setDocumentView(text);
        box->addSubview(scrollView);
    }

    void addSplitView() {
        const ZKRef<ZKSplitView> split = ZKNew<ZKSplitView>();
        split->setFrame({360, 10, 250, 380});
        window->addSubview(split);
        for (int index = 0; index < 2; ++index)
            split->addItem(ZKNew<ZKBoxView>(), 50, 50, 1000, 1000, true, index == 0, 0);
        split->adjustSubviews();
    }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
};

ZK_DESCRIBE(Gallery).method<&Gallery::act>("act");

TEST(ControlsTest, LookRightInEachAppearance) {
    const ZKPoolScope pool;
    ZKAppearance* before = ZKAppearance::getCurrentAppearance();
    {
        const ProductLook look;
        Gallery::keep("gallery-product");
    }
    for (const char* identifier : {"SimpleAppearance", "MetalAppearance", "WindowsAppearance"}) {
        ZKAppearance::setCurrentAppearance(
            ZKAppearance::getAppearanceWithIdentifier(ZKString::createWithCString(identifier)));
        Gallery::keep(std::string("gallery-") + identifier);
    }
    ZKAppearance::setCurrentAppearance(before);
}

// CONTROLS_SEEDS=1000 runs it as long as that.
TEST(ControlsFuzzTest, NothingThatAPersonDoesBreaksThem) {
    const ZKPoolScope outerPool;
    const char* wanted = std::getenv("CONTROLS_SEEDS");
    const uint32_t count = wanted ? static_cast<uint32_t>(std::atoi(wanted)) : 5;
    const ProductLook look;
    for (uint32_t seed = 1; seed <= count; ++seed) {
        const ZKRef<Gallery> gallery = ZKNew<Gallery>();
        RandomPerson person(gallery->desktop, seed);
        gallery->onAction = [&] { // as programs do when something is chosen
            ZKView* view = gallery->pickView(person);
            if (person.pick(30) == 0 && view->getSuperview())
                view->removeFromSuperview();
            else if (person.pick(60) == 0)
                gallery->fill();
        };
        for (int step = 0; step < 150; ++step) {
            SCOPED_TRACE("seed " + std::to_string(seed) + ", step " + std::to_string(step));
            const ZKPoolScope pool;
            person.doAndFinish([&] { person.doAnything(); });
            gallery->displayAll();
            ASSERT_EQ(lastException, "");
        }
        gallery->onAction = {};
        gallery->close();
    }
}

} // namespace
