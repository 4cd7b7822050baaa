/*
 * Draws a gallery of controls in four looks and demands that no two pictures are equal, then lets
 * a random person loose on it. `Gallery` owns the window and its controls and installs a handler
 * that writes uncaught exceptions to `lastException`. The fuzz test checks that string after every
 * step and repeats the whole run for each seed.
 */
#include "ZKUserInterface/Application/ZKApplication.h"
#include "tests/ZKUserInterface/Controls/SampleGallery.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/RandomPerson.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>
#include <iterator>
#include <set>

namespace {

// At namespace scope because the handler is a lambda without captures and can reach nothing else.
std::string lastException;

/// Before a desktop in memory.
class Gallery : protected WindowFixture {
public:
    Gallery() {
        ZKSetUncaughtExceptionHandler([](ZKException* exception) {
            lastException = exception->getName()->getUTF8String() + ": " +
                            (exception->getReason() ? exception->getReason()->getUTF8String() : "");
        });
        window->setContentSize({620, 400});
        fill();
    }
    // The handler is shared by the whole process, so it is taken out again with the gallery.
    ~Gallery() { ZKSetUncaughtExceptionHandler(nullptr); }

    void fill() { controls->fill(window); }
    void displayAll() { window->displayIfNeeded(); }
    /// Answers its pixels.
    std::vector<platform::Color> keep(const std::string& name) {
        displayAll();
        const platform::Surface& picture = window->getRootView()->getPlatformWindow()->picture();
        keepPicture(picture, name);
        std::vector<platform::Color> pixels;
        for (int y = 0; y < picture.height(); ++y)
            std::ranges::copy(picture.row(y), std::back_inserter(pixels));
        return pixels;
    }
    // Goes down a random branch and may stop at any level, so that whole groups are picked as well
    // as single controls.
    ZKView* pickView(RandomPerson& person) {
        ZKView* view = window->getRootView();
        while (view->getSubviews() && view->getSubviews()->getCount() > 0 && person.pick(5) > 0)
            view = view->getSubviews()->getObjectAtIndex<ZKView>(person.pick(view->getSubviews()->getCount()));
        return view;
    }
    using WindowFixture::desktop;
    using WindowFixture::window;

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<SampleGallery> controls = ZKNew<SampleGallery>();
};

TEST(ControlsTest, LookOtherwiseInEachAppearance) {
    const ZKPoolScope pool;
    ZKAppearance* before = ZKAppearance::getCurrentAppearance();
    std::set<std::vector<platform::Color>> pictures;
    {
        // In a block of its own, so that this look ends before the others are set.
        const ProductLook look;
        pictures.insert(Gallery().keep("gallery-product"));
    }
    for (const char* identifier : {"SimpleAppearance", "MetalAppearance", "WindowsAppearance"}) {
        ZKAppearance::setCurrentAppearance(
            ZKAppearance::getAppearanceWithIdentifier(ZKString::createWithCString(identifier)));
        // The set refuses a picture it already has, so `second` is false when two looks give the
        // same pixels.
        EXPECT_TRUE(pictures.insert(Gallery().keep(std::string("gallery-") + identifier)).second) << identifier;
    }
    ZKAppearance::setCurrentAppearance(before);
}

// CONTROLS_SEEDS=1000 runs it as long as that.
TEST(ControlsFuzzTest, NothingThatAPersonDoesBreaksThem) {
    const ZKPoolScope outerPool;
    const char* wanted = std::getenv("CONTROLS_SEEDS");
    // Text that isn't a number counts as 0, and then no seed runs.
    const uint32_t count = wanted ? static_cast<uint32_t>(std::atoi(wanted)) : 5;
    const ProductLook look;
    for (uint32_t seed = 1; seed <= count; ++seed) {
        Gallery gallery;
        RandomPerson person(gallery.desktop, seed);
        // Now and then an action takes a view away or fills the gallery again while the control
        // that sent it is still at work. The root view has no superview and is never removed.
        gallery.controls->onAction = [&] { // as programs do when something is chosen
            ZKView* view = gallery.pickView(person);
            if (person.pick(30) == 0 && view->getSuperview())
                view->removeFromSuperview();
            else if (person.pick(60) == 0)
                gallery.fill();
        };
        for (int step = 0; step < 150; ++step) {
            SCOPED_TRACE("seed " + std::to_string(seed) + ", step " + std::to_string(step));
            // One pool for each step, so that released objects really go between steps and don't
            // pile up to the end.
            const ZKPoolScope pool;
            person.doAndFinish([&] { person.doAnything(); });
            gallery.displayAll();
            ASSERT_EQ(lastException, "");
        }
        // The callback refers to `gallery` and `person`, so it is dropped before either is
        // destroyed.
        gallery.controls->onAction = {};
    }
}

} // namespace
