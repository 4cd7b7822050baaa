/*
 * Checks that the equalizer graph follows what is done in the mixer's strips, and that drags on it
 * change the equalizers. The tests fill a mixer window on a desktop in memory, reach the graph
 * through its shared controller and read the equalizers afterwards. A graph has to be opened
 * before it is dragged, as the helpers use it without asking whether it exists.
 */
#include "SampleMixerWindow.h"

#include "ZKAudio/Effects/ZKHiShelfEqualizer.h"
#include "ZKAudio/Effects/ZKPeakingEqualizer.h"
#include "ZKAudio/Mixer/ZKAudioMixerEqualizer.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioEqualizerGraphCtrl.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioEqualizerGraphView.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// On a graph of 600 x 240 an octave is 52.5 pixels wide, and 12 dB are 60 high.
class ZKAudioEqualizerGraphTest : public Test, protected SampleMixerWindow {
protected:
    // Runs while the desktop of the base class still exists. The controller is shared and outlives
    // the test, so the graph gives up this test's equalizers before its window goes.
    ~ZKAudioEqualizerGraphTest() override {
        if (ZKAudioEqualizerGraphView* graph = getGraph())
            graph->removeAllProcessors();
        ZKAudioEqualizerGraphCtrl::getSharedController()->closeAndDetach(); // its window is one of this desktop
    }

    ZKAudioEqualizerGraphView* getGraph() { return ZKAudioEqualizerGraphCtrl::getSharedController()->getGraphView(); }
    void openGraph() {
        choose(findAll<ZKPullDownButton>(controller->getWindow()->getRootView()).back(), "Show EQ Graph");
        getGraph()->getWindow()->setContentSize({600, 240});
    }
    // Fills a slot of the first track, appending slots until the index exists: slot 1 of a mixer
    // without slots takes two turns. The local reference ends on return, so the pointer is good as
    // long as the slot holds the equalizer.
    template <class Equalizer>
    Equalizer* add(int32_t slot, float frequency, float gain) {
        while (mixer->getNumberOfEqualizers() <= slot)
            mixer->addEqualizerSlot();
        const ZKRef<Equalizer> equalizer = ZKNew<Equalizer>();
        equalizer->setFreq(frequency);
        equalizer->setDbGain(gain);
        mixer->getTrackAtIndex(0)->getEqualizerAtIndex(slot)->setProcessor(equalizer);
        finishEvent();
        return equalizer;
    }
    void dragFrom(int x, int y, int toX, int toY) {
        reach(getGraph());
        desktop.dragPointer(placeOf(getGraph(), x, y), placeOf(getGraph(), toX, toY));
        play();
    }
};

TEST_F(ZKAudioEqualizerGraphTest, ShowsWhatWasChosenLastAsLongAsItIsThere) {
    const ZKRef<ZKAudioMixerTrack> bass = addTrack("Bass", 0.25f);
    show();
    choose(find(0, "Equalizer"), "Low Shelf");
    openGraph();
    EXPECT_EQ(getGraph()->getProcessors()->getCount(), 1);
    EXPECT_EQ(getGraph()->getWindow()->getTitle()->getUTF8String(), "EQ: Bass");
    EXPECT_TRUE(getGraph()->getCurrentProcessor());
    choose(find(0, "Equalizer"), "High Shelf");
    EXPECT_EQ(getGraph()->getCurrentProcessor(), bass->getEqualizerAtIndex(0)->getProcessor());
    mixer->_removeTrack(bass);
    passTime(0.5);
    EXPECT_EQ(getGraph()->getProcessors()->getCount(), 0);
    EXPECT_EQ(getGraph()->getWindow()->getTitle()->getUTF8String(), "EQ Graph");

    addTrack("Lead");
    finishEvent();
    ZKAudioEqualizerGraphCtrl::getSharedController()->closeAndDetach();
    choose(find(0, "Equalizer"), "Low Shelf"); // nobody shows it now
    openGraph();
    EXPECT_EQ(getGraph()->getWindow()->getTitle()->getUTF8String(), "EQ: Lead");
}

TEST_F(ZKAudioEqualizerGraphTest, ShowsAndMovesTheEqualizersOfATrack) {
    addTrack("Bass", 0.25f);
    show();
    auto* peak = add<ZKPeakingEqualizer>(0, 420, 12);
    auto* shelf = add<ZKHiShelfEqualizer>(1, 4000, -6);
    openGraph();
    EXPECT_EQ(getGraph()->getProcessors()->getCount(), 0);
    ZKControl* equalizerSwitch = find(0, "Equalizer On");
    click(equalizerSwitch);
    EXPECT_THAT(getGraph()->getProcessors()->getCount(), 1);
    click(equalizerSwitch);
    EXPECT_EQ(getGraph()->getProcessors()->getCount(), 2);
    EXPECT_EQ(getGraph()->getWindow()->getTitle()->getUTF8String(), "EQ: Bass");
    getGraph()->getWindow()->displayIfNeeded();
    keepPicture(getGraph()->getRootView()->getPlatformWindow()->picture(), "EqualizerGraph");

    // 120 pixels are 24 dB, counted from the present gain and not from the pointer's place: 12 +
    // 24 = 36, held at the limit of 18.
    dragFrom(300, 200, 300, 200 - 120); // to the upper edge
    EXPECT_NEAR(peak->getDbGain(), 18, 0.01);
    EXPECT_EQ(getEditName(), "Edit Equalizer");
    undo();
    EXPECT_EQ(peak->getDbGain(), 12);
    document->_undoManager->redo();
    EXPECT_NEAR(peak->getDbGain(), 18, 0.01);
    // 350 pixels are 6.67 octaves, which would take 420 Hz to about 4; it stops at 8.
    dragFrom(300, 30, -50, 30);
    EXPECT_NEAR(peak->getFreq(), 8, 0.01);
    EXPECT_NEAR(peak->getDbGain(), 18, 0.01);

    // 4000 Hz is 3.25 octaves above the 420 Hz at 300, and 300 + 3.25 * 52.5 is about 471.
    const int shelfX = 471;
    dragFrom(shelfX - 10, 100, 300, 100); // beside it
    EXPECT_EQ(shelf->getFreq(), 4000);
    // The handle of a shelf stands at half its gain, so 75 pixels, or 15 dB, count as 30: -6 + 30
    // = 24, held at 18.
    dragFrom(shelfX, 135, shelfX, 135 - 75); // its handle is 3 dB below the middle, and comes to 12 above it
    EXPECT_EQ(shelf->getDbGain(), 18);
    // 45 pixels are 9 dB at the handle and 18 dB of gain, which leads from 18 back to 0.
    dragFrom(shelfX, 60, shelfX, 60 + 45);
    EXPECT_NEAR(shelf->getDbGain(), 0, 0.5);
}

} // namespace
