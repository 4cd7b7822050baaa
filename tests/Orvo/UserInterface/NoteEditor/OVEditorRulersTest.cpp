/*
 * Tests the time ruler and the pitch ruler of the note editor, set up with the editor in one
 * scroll view as they depend on its scales and its key. Pointer events go to screen points that
 * at() works out from quarter notes, and the rulers turn them into a new cycle, play position or
 * selection. The tests write the cycle through the key mapping but read it back from the phrase,
 * and once from the player, so they also cover the way between these. Places are compared in
 * quarter notes, while the objects themselves keep seconds.
 */
#include "Common/Model/Time/SXTimeMarker.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVPhrasePlayer.h"
#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorHorizRulerView.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorVertiRulerView.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/Common/Model/Arrangements/SampleArrangement.h"
#include "tests/Common/UserInterface/Rulers/SampleRulers.h"
#include "tests/ZKUserInterface/ColorAt.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace testing;

namespace {

/// What the panel has behind its editor.
class Ground : public ZKView {
public:
    // Being opaque obliges it to fill whatever rectangle it is asked to draw, which drawRect()
    // does.
    bool isOpaque() override { return true; }
    void drawRect(ZKRect rect) override {
        ZKGraphicsContext::getCurrentContext()->setColor(getAppearance()->getWhiteColor());
        ZKGraphicsContext::getCurrentContext()->fillRect(rect);
    }
};

/// The panel's note editor with its rulers, and a key's phrase of 16 quarter notes in it.
class OVEditorRulersTest : public Test, protected WindowFixture {
protected:
    OVEditorRulersTest() {
        OVAppearance::select();
        OVAppearance::getSharedAppearance()->loadAppearanceColors();
        // The key has its phrase before the view is given the key below, so the view finds the
        // notes as soon as it is connected.
        keyMapping->setPhrase(sample.phrase);
        window->setContentSize({800, 427});
        ground->setFrame({0, 0, 800, 427});
        window->addSubview(ground);
        scrollView->setFrame({0, 0, 800, 427});
        ground->addSubview(scrollView);
        scrollView->setDocumentView(view);
        scrollView->setHorizontalRulerView(timeRuler);
        scrollView->setVerticalRulerView(pitchRuler);
        // Without their backgrounds the clip views let Ground show through wherever the editor and
        // the rulers paint nothing.
        for (ZKView* part :
             {static_cast<ZKView*>(view), static_cast<ZKView*>(timeRuler), static_cast<ZKView*>(pitchRuler)})
            part->getEnclosingClipView()->setDrawsBackground(false);
        view->setKeyMapping(keyMapping);
        window->displayIfNeeded();
    }
    ~OVEditorRulersTest() override {
        // Undoes the connections from the outside in: the view lets go of the key, then the key of
        // the phrase, while all of them still exist.
        view->setKeyMapping(nullptr);
        keyMapping->setPhrase(nullptr);
        ground->removeFromSuperview();
    }

    /// On the screen, so many quarter notes after the start and pixels above the ruler's lower edge.
    platform::PixelPoint at(double quarterNotes, float height) {
        const double time = sample.phrase->getTimeTrack()->getTimeForQuarterNotes(quarterNotes);
        // The view and the ruler share their horizontal places, so an x of the view can be used in
        // the ruler. There y grows downwards and the lower edge is at 24: a height of 4 means y =
        // 20.
        const ZKPoint point = timeRuler->convertPointToScreen({view->getXForTime(time), 24 - height});
        return {static_cast<int>(std::lround(point.x)), static_cast<int>(point.y)};
    }
    void setCycle(double start, double end) {
        keyMapping->setLoopStartTime(sample.phrase->getTimeTrack()->getTimeForQuarterNotes(start));
        keyMapping->setLoopEndTime(sample.phrase->getTimeTrack()->getTimeForQuarterNotes(end));
    }
    std::vector<double> getCycle() const {
        const SXTimeTrack* timeTrack = sample.phrase->getTimeTrack();
        return {timeTrack->getQuarterNotesForTime(sample.phrase->getArrPlayRangeStartPos()),
                timeTrack->getQuarterNotesForTime(sample.phrase->getArrPlayRangeEndPos())};
    }
    double getPlayPosition() const {
        return sample.phrase->getTimeTrack()->getQuarterNotesForTime(keyMapping->getTimeStamp()->getSongTime());
    }
    void keep(const std::string& name) {
        view->invalidateChangedRepresentations();
        window->displayIfNeeded();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
        EXPECT_TRUE(looksTheSameInPieces(timeRuler)) << name;
        EXPECT_TRUE(looksTheSameInPieces(pitchRuler)) << name;
    }

    const ProductLook look;
    SampleArrangement sample{16};
    ZKRef<OVKeyMapping> keyMapping = ZKNew<OVKeyMapping>();
    ZKRef<Ground> ground = ZKNew<Ground>();
    ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    ZKRef<OVEditorView> view = ZKNew<OVEditorView>();
    ZKRef<OVEditorHorizRulerView> timeRuler = ZKNew<OVEditorHorizRulerView>();
    ZKRef<OVEditorVertiRulerView> pitchRuler = ZKNew<OVEditorVertiRulerView>();
};

} // namespace

TEST_F(OVEditorRulersTest, ShowsBarsCycleAndNotes) {
    setCycle(0, 8);
    keep("rulers");
    const float top = view->getVisibleRect().y + 5; // above all notes
    // The place is rounded to a whole pixel, so that a line one pixel wide is hit and not its
    // neighbour.
    const auto colorOf = [&](ZKView* part, double quarterNotes, float y) {
        const double time = sample.phrase->getTimeTrack()->getTimeForQuarterNotes(quarterNotes);
        return colorAt(part, {std::round(view->getXForTime(time)), y});
    };
    // Comparing each beat with the place half a beat later finds the lines without fixing their
    // colour.
    for (int beat = 1; beat < 15; ++beat)
        EXPECT_NE(colorOf(view, beat, top), colorOf(view, beat + 0.5, top)) << "a line at beat " << beat;
    EXPECT_EQ(colorOf(timeRuler, 7.5, 20), skin::deep) << "in the cycle";
    EXPECT_EQ(colorOf(timeRuler, 8.5, 20), skin::ground) << "after it";
    const auto zoom = [&](const char* name, float horizontally, float vertically) {
        view->zoomBy(horizontally, vertically, SXZoroView::ZoomsHorizontally | SXZoroView::ZoomsVertically);
        keep(name);
    };
    // The first two factors go far beyond the limits, so they lead to the smallest and the largest
    // scales. By the limits that OVEditorViewTest expects, 750 pixels a second and 1.5 a cent, the
    // third then gives 112.5 and 0.18.
    zoom("rulers-small", 0.001F, 0.001F);
    zoom("rulers-huge", 1000, 1000);
    zoom("rulers-back", 0.15F, 0.12F);

    // Changing bars, tempos and markers.
    SXTimeTrack* timeTrack = sample.phrase->getTimeTrack();
    setSampleMap(timeTrack, {{}, {4, 3, 120}, {5.5, 7, 90}, {10.166, 4, 150}});
    for (const auto& [title, start] : {std::pair{"Verse", 0.0}, std::pair{"Chorus", 4.0}, std::pair{"End", 6.2}}) {
        const ZKRef<SXTimeMarker> marker = ZKNew<SXTimeMarker>();
        // The base comes first, so that the start that follows is meant in seconds and not in
        // musical time.
        marker->_setBase(SXTimeMarkerInSeconds);
        marker->_setTitle(ZKString::createWithCString(title));
        marker->_setStartTime(start);
        timeTrack->addTimeMarker(marker);
    }
    // Tiles of the ruler that were drawn before the bars, tempos and markers changed would show
    // the old ones.
    view->setNeedsDisplay();
    timeRuler->discardTiles();
    keep("rulers-map");
    timeRuler->beginEditingMarkerTitle(timeTrack->getTimeMarkerAtIndex(1));
    keep("rulers-typing");
}

TEST_F(OVEditorRulersTest, DragsTheCycleAndItsEnds) {
    struct Case {
        const char* what;
        double from, to;
        std::vector<double> before, after;
    };
    const float ends = 5; // pixels outside the range, where the arrows are
    // Turns pixels into quarter notes. At 120 quarter notes a minute a second has two of them:
    // with 100 pixels a second, 5 pixels are 0.05 s or 0.1 quarter notes.
    const double arrow = ends / view->getPixelsPerSecond() * 2;
    // Both ends of a drag carry the same offset, so only the distance counts: 1.4 quarter notes
    // take the start from 1 to 2.4, which goes to 2, and 1.6 take it to 3. An end dragged past the
    // other one stops a quarter note away from it. A press within the range moves all of it, one
    // outside starts a new range.
    const std::vector<Case> cases = {
        {"less than a half goes down", 1 - arrow, 2.4 - arrow, {1, 4}, {2, 4}},
        {"more than a half goes up", 1 - arrow, 2.6 - arrow, {1, 4}, {3, 4}},
        {"the start stays before the end", 1 - arrow, 5 - arrow, {1, 4}, {3, 4}},
        {"the end stays after the start", 4 + arrow, -1 + arrow, {1, 4}, {1, 2}},
        {"the end", 4 + arrow, 6 + arrow, {1, 4}, {1, 6}},
        {"the whole range, farther than it is long", 2, 8, {1, 4}, {7, 10}},
        {"the whole range to the left", 2, 1, {1, 4}, {0, 3}},
        {"a new range", 6, 9, {1, 4}, {6, 9}},
    };
    for (const Case& test : cases) {
        setCycle(test.before[0], test.before[1]);
        desktop.dragPointer(at(test.from, 4), at(test.to, 4));
        EXPECT_THAT(getCycle(), Pointwise(DoubleNear(0.001), test.after)) << test.what;
    }
}

TEST_F(OVEditorRulersTest, PlaysWhatIsSelectedAfterADoubleClick) {
    // Asks the player and not the phrase, in seconds: note 4 lasts from quarter note 4 to 5, which
    // is 2.0 to 2.5 s.
    const auto getPlayedRange = [&] {
        const ZKAudioTimeManager* timeManager = keyMapping->getPlayer()->getTimeManager();
        return std::vector<double>{timeManager->getCycleStart()->getSongTime(),
                                   timeManager->getCycleEnd()->getSongTime()};
    };
    setCycle(0, 1);
    view->selectNote(sample.getNote(4));
    desktop.click(at(6, 4), platform::PointerButton::Left, 2);
    EXPECT_THAT(getCycle(), Pointwise(DoubleNear(0.001), {4.0, 5.0}));
    EXPECT_THAT(getPlayedRange(), Pointwise(DoubleNear(0.001), {2.0, 2.5}));
}

TEST_F(OVEditorRulersTest, DragsThePlayPosition) {
    setCycle(1, 4);
    const double inMarker = 5 / view->getPixelsPerSecond() * 2;
    desktop.dragPointer(at(inMarker, 4), at(2.2 + inMarker, 4));
    EXPECT_NEAR(getPlayPosition(), 2, 0.001);
    EXPECT_THAT(getCycle(), Pointwise(DoubleNear(0.001), {1.0, 4.0})) << "the marker lies over the range";
    // This press is inside the cycle of 1 to 4, yet it takes the marker, which now stands at 2.
    // The position stops at 3, one quarter note before the end.
    desktop.dragPointer(at(2 + inMarker, 4), at(9 + inMarker, 4));
    EXPECT_NEAR(getPlayPosition(), 3, 0.001) << "before the end of the cycle";
}

TEST_F(OVEditorRulersTest, SelectsTheNotesOfAPitch) {
    const auto clickRow = [&](int32_t note) {
        // Pitch grows upwards and y downwards, hence the minus. At 0.1 pixels a cent row 62 is 620
        // pixels above the origin.
        const float y = view->getOriginY() - static_cast<float>(note) * 100 * view->getPixelsPerCent();
        const ZKPoint point = pitchRuler->convertPointToScreen({10, y});
        desktop.click({static_cast<int>(point.x), static_cast<int>(point.y)});
        std::vector<int32_t> notes;
        for (SXMelodyNote* selected : ZKEach<SXMelodyNote>(view->getSelectedNotes()))
            if (!selected->isNonTonal())
                notes.push_back(static_cast<int32_t>(std::lround(selected->getPitch() / 100)));
        return notes;
    };
    EXPECT_THAT(clickRow(62), ElementsAre(62));
    // Only the new pitch is left, so a click replaces the selection before.
    EXPECT_THAT(clickRow(60), ElementsAre(60));
    EXPECT_THAT(clickRow(63), ElementsAre()) << "a silence";
}
