#include "Common/UserInterface/Rulers/SXEditorHorizRulerView.h"

#include "Common/Model/Time/SXTimeMarker.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "tests/Common/UserInterface/Rulers/SampleRulers.h"
#include "tests/ZKUserInterface/Alerts.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace testing;

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

/// A transport that writes down what it is told.
class Transport : public SXTransportServices {
public:
    Transport() { install(this); }
    ~Transport() override { install(nullptr); }
    bool isPlaying() override { return plays; }
    void startPlaying() override { plays = true; }
    void stopPlaying() override {
        plays = false;
        log += "stop; ";
    }
    void togglePlaying() override { log += "toggle; "; }
    void locateToTime(double seconds) override { log += "locate " + std::to_string(std::lround(seconds)) + "; "; }
    void startScrubbing() override {
        plays = true;
        log += "scrub; ";
    }
    void stopScrubbing() override {
        plays = false;
        log += "end; ";
    }
    void setScrubTarget(double seconds) override { log += std::to_string(std::lround(seconds)) + "; "; }

    bool plays = false;
    std::string log;
};

/// A second is 100 pixels wide, and second 0 lies at 100. The phrase has a bar of 2 s after the other.
class SXZoroHorizRulerViewTest : public Test, protected SampleRuler<SXZoroView> {
protected:
    SXZoroHorizRulerViewTest() : SampleRuler({900, 200}) {
        view->setTimeScale(100, 100);
        arrangement->setPlayRangeUnsnapped(1, 3, false);
        scrollView->setHorizontalRulerView(ruler);
        window->displayIfNeeded();
    }

    static platform::PixelPoint at(double x, int y) { return {static_cast<int>(300 + x), 200 + y}; }
    static platform::PixelPoint atTime(double seconds, int y) { return at(100 + seconds * 100, y); }
    std::vector<double> getPlayRange() const {
        return {arrangement->getArrPlayRangeStartPos(), arrangement->getArrPlayRangeEndPos()};
    }
    void passTime(double seconds) {
        desktop.passTime(seconds);
        ZKEventLoop::getMainLoop().processWaiting();
    }
    SXTimeMarker* addMarker(const char* title, double start, double end) {
        const ZKRef<SXTimeMarker> marker = ZKNew<SXTimeMarker>();
        marker->_setBase(SXTimeMarkerInSeconds);
        marker->_setTitle(ZKString::createWithCString(title));
        marker->_setStartTime(start);
        marker->_setEndTime(end);
        arrangement->getTimeTrack()->addTimeMarker(marker);
        return marker;
    }

    Transport transport;
    ZKRef<SXEditorHorizRulerView> ruler = ZKNew<SXEditorHorizRulerView>();
};

} // namespace

TEST_F(SXZoroHorizRulerViewTest, LooksTheSameWhateverPartIsDrawn) {
    setSampleMap(arrangement->getTimeTrack(),
                 {{0, 4, 120}, {4, 3, 90}, {8, 7, 180}, {10.333, 4, 131}, {10.5, 1, 200}, {11, 5, 66}});
    addMarker("Verse", 1, 3);
    for (const int32_t mode : {SXZoroView::BarsAndBeats, SXZoroView::Seconds}) {
        view->setTimeDisplayMode(mode);
        for (const float pixelsPerSecond : {2.0F, 12.0F, 66.0F, 750.0F, 3000.0F}) {
            view->setTimeScale(pixelsPerSecond, 100);
            EXPECT_TRUE(looksTheSameInPieces(ruler)) << pixelsPerSecond << " in mode " << mode;
            keepPicture(getPicture(),
                        "time-ruler-" + std::to_string(mode) + "-" + std::to_string(static_cast<int>(pixelsPerSecond)));
        }
    }
}

TEST_F(SXZoroHorizRulerViewTest, ShowsItsGripsInEachStyle) {
    const ProductLook look;
    const auto getLightness = [this](int x, int y) {
        const platform::Color color = getPicture().pixel(x, y);
        return static_cast<int>((color >> 16 & 0xFF) + (color >> 8 & 0xFF) + (color & 0xFF)) / 3;
    };
    const int bottom = static_cast<int>(ruler->getBounds().height);
    for (const char* style : {"Flat", "Gray"}) {
        SXAppearance::selectAppearanceStyle(ZKString::createWithCString(style));
        ruler->discardTiles();
        ruler->setNeedsDisplay();
        window->displayIfNeeded();
        keepPicture(getPicture(), std::string("time-ruler-") + style);
        EXPECT_GT(std::abs(getLightness(198, bottom - 5) - getLightness(180, bottom - 5)), 80) << style << ", start";
        EXPECT_GT(std::abs(getLightness(402, bottom - 5) - getLightness(420, bottom - 5)), 80) << style << ", end";
        EXPECT_GT(std::abs(getLightness(96, 13) - getLightness(80, 13)), 80) << style << ", first bar";
    }
}

TEST_F(SXZoroHorizRulerViewTest, EndsTheTitleOfAMarkerBeforeTheNext) {
    SXTimeMarker* intro = addMarker("I", 2, 2.2);
    addMarker("Chorus", 2.3, 4);
    const auto getPictureOfChorus = [&](const char* titleOfIntro) {
        intro->_setTitle(ZKString::createWithCString(titleOfIntro));
        ruler->setNeedsDisplay();
        window->displayIfNeeded();
        std::vector<platform::Color> pixels;
        for (int y = 0; y < 32; ++y)
            for (int x = 340; x < 420; ++x)
                pixels.push_back(getPicture().pixel(x, y));
        return pixels;
    };
    EXPECT_EQ(getPictureOfChorus("I"), getPictureOfChorus("A long introduction"));
}

TEST_F(SXZoroHorizRulerViewTest, LeavesTheTempoOutWhereItWouldMeetTheNextBarLine) {
    const auto showsTempo = [this](float pixelsPerSecond) {
        view->setTimeScale(pixelsPerSecond, 100);
        ruler->setNeedsDisplay();
        window->displayIfNeeded();
        const int barWidth = static_cast<int>(2 * pixelsPerSecond);
        for (int y = 0; y < 20; ++y)
            for (int x = 120; x < 100 + barWidth; ++x) // behind the bar's number
                if (getPicture().pixel(x, y) != getPicture().pixel(x + barWidth, y))
                    return true;
        return false;
    };
    EXPECT_TRUE(showsTempo(100));
    EXPECT_TRUE(showsTempo(36));
    EXPECT_FALSE(showsTempo(30));
    EXPECT_FALSE(showsTempo(20));
}

TEST_F(SXZoroHorizRulerViewTest, ComesToAnEndWhereBarsHaveNoLength) {
    setSampleMap(arrangement->getTimeTrack(), {{0, 4, 120}, {2, 4, 120}, {4, 4, 120}});
    for (const double tempo : {0.0, infinity, double(NAN), 1e12})
        for (const int32_t index : {0, 2}) {
            auto* barPosition =
                arrangement->getTimeTrack()->getBarPositions()->getObjectAtIndex<SXBarTimeDefinition>(index);
            barPosition->_setTempo(tempo);
            arrangement->getTimeTrack()->rebuildClickTable();
            for (const float pixelsPerSecond : {0.01F, 66.0F, 1e6F}) {
                view->setTimeScale(pixelsPerSecond, 100);
                ruler->discardTiles();
                window->displayIfNeeded();
            }
            barPosition->_setTempo(120);
        }
}

TEST_F(SXZoroHorizRulerViewTest, SetsThePlayRangeWithThePointer) {
    view->setQuantizeQuanta(3072); // a quarter note, 0.5 s
    struct Case {
        const char* what;
        double from, to;
        uint8_t modifiers;
        std::vector<double> range;
    };
    const std::vector<Case> cases = {
        {"a click", 5, 5, 0, {1, 3}},
        {"a short way", 5, 5.04, 0, {1, 3}},
        {"to the right", 5.1, 6.4, 0, {5, 6.5}},
        {"to the left, without the grid", 5.1, 4.3, platform::AltModifier, {4.3, 5.1}},
        {"the start", 0.96, 2.2, 0, {2, 3}},
        {"the end", 3.04, 4.7, 0, {1, 4.5}},
        {"the start beyond the end", 0.96, 4.96, 0, {5, 5.5}},
        {"the start by Shift", 2, 2.03, platform::ShiftModifier, {2, 3}},
        {"the end by Command", 2, 5.03, platform::ControlModifier, {1, 5}},
    };
    for (const Case& test : cases) {
        arrangement->setPlayRangeUnsnapped(1, 3, false);
        desktop.holdModifiers(test.modifiers);
        desktop.dragPointer(atTime(test.from, 26), atTime(test.to, 26));
        EXPECT_THAT(getPlayRange(), Pointwise(DoubleNear(0.001), test.range)) << test.what;
    }
    desktop.holdModifiers(0);
    EXPECT_NEAR(arrangement->getArrCurrentPos(), 5.1, 0.001) << "where the last click was";
}

TEST_F(SXZoroHorizRulerViewTest, PlaysWhileTheButtonIsHeld) {
    desktop.later([&] {
        passTime(0.2);
        EXPECT_EQ(transport.log, "");
        passTime(0.2);
        EXPECT_EQ(transport.log, "4; scrub; ");
        desktop.release(atTime(4, 5));
    });
    desktop.press(atTime(4, 5));
    EXPECT_EQ(transport.log, "4; scrub; end; ");
    EXPECT_NEAR(arrangement->getArrCurrentPos(), 4, 0.001);

    transport.log.clear();
    desktop.click(atTime(6, 5));
    passTime(1);
    EXPECT_EQ(transport.log, "") << "after a short press";
    desktop.dragPointer(atTime(2, 5), atTime(6, 5));
    EXPECT_EQ(transport.log, "2; scrub; 3; 4; 5; 6; end; ");
}

TEST_F(SXZoroHorizRulerViewTest, IsSilentWhileTheUserIsAskedSomething) {
    const ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    desktop.later([&] {
        passTime(0.4);
        desktop.later([&] {
            EXPECT_EQ(transport.log, "4; scrub; end; ");
            desktop.release(atTime(4, 5));
            pressButton(desktop, "OK");
        });
        application->runAlertPanel("Remove"_zk, "Shall the track go?"_zk); // a pad has called for it
    });
    desktop.press(atTime(4, 5));
    EXPECT_EQ(transport.log, "4; scrub; end; ");
}

TEST_F(SXZoroHorizRulerViewTest, MovesTheMapByItsAnchorAndChangesTheTempoByABarLine) {
    setSampleMap(arrangement->getTimeTrack(), {{1, 4, 120}});
    const SXBarTimeDefinition* first = arrangement->getTimeTrack()->getFirstBarPosition();
    view->setQuantizeQuanta(3072);
    desktop.dragPointer(atTime(0.96, 15), atTime(2.05, 15));
    EXPECT_NEAR(first->getExternalTime(), 2, 0.001);
    EXPECT_THAT(getPlayRange(), ElementsAre(1, 3));

    desktop.holdModifiers(platform::AltModifier);
    desktop.dragPointer(atTime(4, 5), atTime(5, 5));
    desktop.holdModifiers(0);
    EXPECT_LT(first->getTempo(), 119);
}

// Also beyond a change of tempo.
TEST_F(SXZoroHorizRulerViewTest, MovesTheMapAsFarAsAHandThatIsFast) {
    view->setQuantizeQuanta(3072);
    for (const double secondTempo : {120, 60, 180}) {
        setSampleMap(arrangement->getTimeTrack(), {{1, 4, 120}, {3, 4, secondTempo}});
        desktop.later([&] { desktop.movePointer(atTime(4.8, 15)); });
        desktop.later([&] { desktop.release(atTime(4.8, 15)); });
        desktop.press(atTime(0.96, 15));
        EXPECT_NEAR(arrangement->getTimeTrack()->getFirstBarPosition()->getExternalTime(), 4.5, 0.001) << secondTempo;
    }
}

TEST_F(SXZoroHorizRulerViewTest, MovesTheMapByAnyPlaceOfItsAnchorAlsoWhereBeatsAreNarrow) {
    constexpr int pixelsPerSecond = 10;
    for (const int grabbed : {-8, -4, 0}) {
        setSampleMap(arrangement->getTimeTrack(), {{10, 4, 120}});
        view->setTimeScale(pixelsPerSecond, 100);
        view->setQuantizeQuanta(SXArrangement::SXDoNotSnap);
        const int line = 100 + 10 * pixelsPerSecond;
        desktop.dragPointer(at(line + grabbed, 15), at(line + grabbed + 5 * pixelsPerSecond, 15));
        const SXBarTimeDefinition* first = arrangement->getTimeTrack()->getFirstBarPosition();
        EXPECT_NEAR(first->getExternalTime(), 15, 0.001) << grabbed;
        EXPECT_EQ(first->getTempo(), 120) << grabbed;
    }
}

TEST_F(SXZoroHorizRulerViewTest, TakesTypedTemposAndSignatures) {
    const SXBarTimeDefinition* first = arrangement->getTimeTrack()->getFirstBarPosition();
    view->setEditsTimeTrack(true);
    struct Case {
        platform::PixelPoint label;
        std::u16string typed;
        double tempo;
        int32_t numerator, denominator;
    };
    const std::vector<Case> cases = {
        {at(140, 10), u"96.5", 96.5, 4, 4},
        {at(122, 7), u"3", 96.5, 3, 4},
        {at(122, 15), u"8", 96.5, 3, 8},
        {at(122, 15), u"7", 96.5, 3, 4},
    };
    for (const Case& test : cases) {
        desktop.click(test.label);
        desktop.click(test.label, platform::PointerButton::Left, 2);
        EXPECT_EQ(ruler->getSubviews()->getCount(), 1);
        desktop.type(test.typed);
        desktop.pressKey(platform::Key::Enter, u"\r");
        EXPECT_EQ(ruler->getSubviews()->getCount(), 0);
        EXPECT_EQ(first->getTempo(), test.tempo);
        EXPECT_EQ(first->getSignatureNum(), test.numerator);
        EXPECT_EQ(first->getSignatureDenom(), test.denominator);
    }
}

TEST_F(SXZoroHorizRulerViewTest, LeavesATempoThatWasOnlyLookedAt) {
    setSampleMap(arrangement->getTimeTrack(), {{0, 4, 97.125}});
    view->setEditsTimeTrack(true);
    window->displayIfNeeded();
    desktop.click(at(140, 10), platform::PointerButton::Left, 2);
    desktop.click(atTime(6, 28));
    EXPECT_EQ(ruler->getSubviews()->getCount(), 0);
    EXPECT_EQ(arrangement->getTimeTrack()->getFirstBarPosition()->getTempo(), 97.125);
}

TEST_F(SXZoroHorizRulerViewTest, MovesTheMapByTypedBars) {
    const SXBarTimeDefinition* first = arrangement->getTimeTrack()->getFirstBarPosition();
    const auto openField = [&] { desktop.click(at(97, 15), platform::PointerButton::Left, 2); };
    openField();
    desktop.pressKey(platform::Key::Escape, u"\x1B");
    EXPECT_EQ(first->getExternalTime(), 0);
    openField();
    desktop.click(atTime(6, 28));
    EXPECT_EQ(first->getExternalTime(), 0) << "the suggestion was not taken";
    openField();
    desktop.type(u"-2");
    desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_EQ(first->getExternalTime(), -4);
}

TEST_F(SXZoroHorizRulerViewTest, RenamesMarkersAndStepsThroughThem) {
    EXPECT_EQ(ruler->getNextMarker(), nullptr);
    SXTimeMarker* verse = addMarker("Verse", 2, 4);
    SXTimeMarker* chorus = addMarker("Chorus", 5, 7);
    EXPECT_EQ(ruler->getPreviousMarker(), chorus);
    EXPECT_EQ(ruler->getNextMarker(), verse);
    desktop.click(atTime(2.1, 28), platform::PointerButton::Left, 2);
    desktop.type(u"Intro");
    desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_EQ(verse->getTitle()->getUTF8String(), "Intro");
    EXPECT_THAT(getPlayRange(), ElementsAre(2, 4));
    EXPECT_EQ(transport.log, "locate 2; ");
    EXPECT_EQ(ruler->getPreviousMarker(), nullptr);
    EXPECT_EQ(ruler->getNextMarker(), chorus);
    ruler->selectMarker(chorus);
    EXPECT_EQ(ruler->getNextMarker(), nullptr);
    ZKUndoManager* undoManager = arrangement->getUndoManager();
    undoManager->closeCurrentFrame();
    desktop.click(atTime(2.1, 28), platform::PointerButton::Left, 2);
    desktop.type(u"Chorus");
    desktop.pressKey(platform::Key::Tab, u"\t");
    EXPECT_EQ(verse->getTitle()->getUTF8String(), "Chorus 1") << "menus tell markers apart by their names";
    undoManager->closeCurrentFrame();
    EXPECT_EQ(undoManager->getUndoMenuItemTitle()->getUTF8String(), "Undo Rename Marker");
    undoManager->undo();
    EXPECT_EQ(verse->getTitle()->getUTF8String(), "Intro");
}

TEST_F(SXZoroHorizRulerViewTest, KeepsTheFieldOfAMarkerBesideItAndInSight) {
    const ZKRef<SXTimeMarker> marker = addMarker("Verse", 2, 4);
    ruler->beginEditingMarkerTitle(marker);
    ZKView* const field = window->getRootView()->getSubviews()->getLastObject<ZKView>();
    const auto getDistance = [&] {
        return field->getFrame().x - ruler->convertPointToRootView({ruler->getXForTime(2), 0}).x;
    };
    const ZKRect first = field->getFrame();
    ZKClipView* clipView = view->getEnclosingClipView();
    clipView->scrollToPointAndUpdateScrollers({120, 0});
    EXPECT_EQ(field->getFrame().x, first.x - 120);
    view->setTimeScale(150, 100);
    view->scrollToNewContent({200, 0});
    EXPECT_EQ(getDistance(), 0);
    clipView->scrollToPointAndUpdateScrollers({1500, 0});
    EXPECT_EQ(field->getFrame().x, clipView->convertPointToRootView({}).x);
    desktop.type(u"Chorus");
    desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_EQ(marker->getTitle()->getUTF8String(), "Chorus");
}

TEST_F(SXZoroHorizRulerViewTest, ScrollsOnWhereAMarkerIsTakenAwayWhileItsNameIsOpen) {
    ZKUndoManager* undoManager = arrangement->getUndoManager();
    undoManager->closeCurrentFrame();
    addMarker("Verse", 2, 4)->_setBase(SXTimeMarkerInQuanta);
    undoManager->closeCurrentFrame();
    desktop.click(atTime(2.1, 28), platform::PointerButton::Left, 2);
    undoManager->undo();
    ASSERT_EQ(arrangement->getTimeTrack()->getTimeMarkers()->getCount(), 0);
    view->getEnclosingClipView()->scrollToPointAndUpdateScrollers({120, 0});
    EXPECT_EQ(ruler->getVisibleRect().x, 120);
}

TEST_F(SXZoroHorizRulerViewTest, IsDrawnAnewWhenATrackRecords) {
    arrangement->addNewTrack();
    ZKAudioMixerTrack* track = arrangement->getAudioMixer()->getTracks()->getLastObject<ZKAudioMixerTrack>();
    ruler->setArrangement(arrangement);
    window->displayIfNeeded();
    track->setTitle("Flute"_zk);
    EXPECT_FALSE(window->getRootView()->needsDisplay());
    track->setIsRecording(true);
    EXPECT_TRUE(window->getRootView()->needsDisplay());
    window->displayIfNeeded();
    ruler->setArrangement(nullptr);
    track->setIsRecording(false);
    EXPECT_FALSE(window->getRootView()->needsDisplay());
}

TEST_F(SXZoroHorizRulerViewTest, NothingIsLeftOfWhatGoesWhileItIsEdited) {
    const ZKRef<SXTimeMarker> marker = addMarker("Verse", 2, 4);
    ruler->beginEditingMarkerTitle(marker);
    desktop.type(u"Gone");
    arrangement->getTimeTrack()->_removeTimeMarker(marker);
    desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_EQ(marker->getTitle()->getUTF8String(), "Verse");

    // The ruler goes while somebody types in it, and while the button is held.
    const int32_t count = window->getRootView()->getSubviews()->getCount();
    arrangement->getTimeTrack()->addTimeMarker(marker);
    ruler->beginEditingMarkerTitle(marker);
    EXPECT_EQ(window->getRootView()->getSubviews()->getCount(), count + 1);
    scrollView->setHorizontalRulerView(nullptr);
    EXPECT_EQ(window->getRootView()->getSubviews()->getCount(), count);
    EXPECT_EQ(marker->getTitle()->getUTF8String(), "Verse");

    scrollView->setHorizontalRulerView(ruler);
    window->displayIfNeeded();
    desktop.later([&] {
        scrollView->setHorizontalRulerView(nullptr);
        passTime(1);
        desktop.release(atTime(4, 5));
    });
    desktop.press(atTime(4, 5));
    EXPECT_THAT(transport.log, Not(HasSubstr("scrub")));
}
