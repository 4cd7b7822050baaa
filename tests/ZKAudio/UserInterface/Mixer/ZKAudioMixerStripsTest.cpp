/*
 * Checks the strips of the mixer window: where they stand, which tracks they follow and when,
 * which rows they show, and what their faders, buttons and meters tell. The fixture is itself the
 * sample window, so tests change the mixer or use the controls, and then read views, pictures or
 * gains. Changes to the tracks reach an open window at the end of an event, which is why many
 * tests call finishEvent() before they look. A closed window catches up when it is shown again.
 */
#include "SampleMixerWindow.h"

#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerControllerComponent.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A part of a strip that lies in a document of that name.
class SampleComponent : public ZKAudioMixerControllerComponent {
public:
    explicit SampleComponent(ZKString* documentName) : _documentName(documentName) {}
    // Tells the base class which document to load. SayWhatTheyMiss gives a name for which there is
    // none.
    ZKString* getUIDocumentName() override { return _documentName; }

protected:
    // Loading is expected to fail for want of the document, so no mixer has to stand behind this
    // part.
    ZKAudioMixerController* getMixerController() override { return nullptr; }

private:
    ZKRef<ZKString> _documentName;
};

class ZKAudioMixerStripsTest : public Test, protected SampleMixerWindow {
protected:
    ZKView* getRootView() { return controller->getWindow()->getRootView(); }
    // The button is known by its place alone: it is the last pull-down button in the whole window.
    // Another one behind it would break the tests that use this.
    ZKControl* getConfigureButton() { return findAll<ZKPullDownButton>(getRootView()).back(); }
    // Puts a space behind each title, so that one comparison covers both the order and the number
    // of the strips. The master strip is not searched.
    std::string getTrackTitles() {
        std::string titles;
        for (ZKTextField* field : findAll<ZKTextField>(getStripsView()))
            titles += field->getTitle()->getUTF8String() + " ";
        return titles;
    }
    /// A song in the middle of its mixdown.
    void addSong(int32_t trackCount) {
        constexpr const char* titles[] = {"Bass",  "Second lead voice", "Choir", "Drums", "Pads",
                                          "Horns", "Strings",           "Noise"};
        addPlugIn("Multiband Compressor", ZKAudioPlugInDescription::Effect, 2, 2);
        for (int32_t index = 0; index < trackCount; ++index) {
            ZKAudioMixerTrack* track = addTrack(titles[index % 8], 0.2f + 0.1f * static_cast<float>(index % 7));
            // The gains go round through 0.3, 0.5, 0.7, 0.9 and 1.1, so neighbours have their
            // faders at different heights.
            track->setGainFloatValue(0.3f + 0.2f * static_cast<float>(index % 5));
            track->setPanFloatValue(0.25f * static_cast<float>(index % 9 - 4));
            track->setIsMuted(index % 8 == 5);
            track->setIsRecording(index == 2);
        }
    }
};

TEST_F(ZKAudioMixerStripsTest, StandBesideEachOther) {
    addSong(40);
    show();
    choose(find(0, "Equalizer"), "Low Shelf");
    choose(find(0, "Insert"), "Internal/Others/Multiband Compressor");
    choose(find(getMasterStrip(), "Effect Return"), "Internal/Others/Multiband Compressor");
    controller->closeAllProcessorPanels();
    const ZKSize strip = controller->getTrackStripSize();
    // The counts must fall, as the loop only takes tracks away. It removes behind the first ones,
    // so the effects chosen in strip 0 stay until the last round.
    for (const int32_t count : {40, 8, 1, 0}) {
        while (mixer->getNumberOfTracks() > count)
            mixer->_removeTrack(mixer->getTrackAtIndex(count));
        play();
        play();
        keep("Mixer-" + std::to_string(count));
        const ZKRect strips = getStripsView()->getFrame();
        EXPECT_EQ(strips.height, strip.height + 11);
        // The strips begin at 6 and the frame is 11 wider than all of them, which leaves 5 behind
        // the last. Without tracks it does not vanish but is 12 wide.
        EXPECT_EQ(strips.width, count ? static_cast<float>(count) * strip.width + 11 : 12);
        EXPECT_EQ(getStripsView()->getSubviews()->getCount(), count);
        // With fewer than three tracks there is no strip 2 to ask.
        if (count > 2) {
            EXPECT_EQ(getStrip(2)->getFrame(), (ZKRect{6 + 2 * strip.width, 6, strip.width, strip.height}));
        }
        EXPECT_TRUE(find(getRootView(), "Main Output"));
        if (count > 0) {
            // This is the right edge of the last strip, measured in the same way as the left edge
            // of the master strip below, so the gap between them can be at most 16.
            const int lastEnd = placeOf(getStrip(count - 1), strip.width, 0).x;
            EXPECT_LE(placeOf(getMasterStrip(), 0, 0).x, lastEnd + 16) << "no hole between them";
        }
    }
}

TEST_F(ZKAudioMixerStripsTest, FollowTheTracks) {
    addTrack("Bass");
    ZKAudioMixerTrack* lead = addTrack("Lead");
    addTrack("Beat");
    show();
    // The list names Lead alone. It moves to the front, and the tracks that are not named follow
    // in the order they had.
    mixer->setTrackOrder(ZKList::createWithObjects(lead));
    finishEvent();
    EXPECT_EQ(getTrackTitles(), "Lead Bass Beat ");
    lead->setIsInvisible(true);
    finishEvent();
    EXPECT_EQ(getTrackTitles(), "Bass Beat ");
    EXPECT_FALSE(controller->getTrackControllerForTrack(lead));

    const ZKRef<ZKAudioMixer> other = ZKNew<ZKAudioMixer>();
    // Another mixer is shown at once, without finishEvent(), unlike a change to the tracks of the
    // same one.
    controller->setMixer(other);
    EXPECT_EQ(getTrackTitles(), "");
    addTrack("Pads"); // nobody sees it
    EXPECT_EQ(getTrackTitles(), "");
    controller->setMixer(nullptr);
    // Without a mixer the master strip goes too, not only the strips of the tracks.
    EXPECT_FALSE(find(getRootView(), "Main Output"));
    controller->setMixer(mixer);
    EXPECT_EQ(getTrackTitles(), "Bass Beat Pads ");

    controller->closeWindow();
    // Lead becomes visible while the window is closed, so showMixer() has to bring the strips up
    // to date by itself.
    lead->setIsInvisible(false);
    controller->showMixer();
    EXPECT_EQ(getTrackTitles(), "Lead Bass Beat Pads ");
}

// A song may have hundreds, which one step brings or takes.
TEST_F(ZKAudioMixerStripsTest, FollowTheTracksOnceAtTheEndOfAStep) {
    const auto getStripCount = [this] { return getStripsView()->getSubviews()->getCount(); };
    addTrack("Bass");
    show();
    addTrack("Lead");
    addTrack("Beat");
    // Two tracks have come, but the strips are not built before the event ends; hundreds of tracks
    // would otherwise mean as many rebuilds.
    EXPECT_EQ(getStripCount(), 1);
    finishEvent();
    EXPECT_EQ(getStripCount(), 3);

    controller->closeWindow();
    // Lead and Beat came in one step and go in one. Bass was there before and stays.
    undo();
    EXPECT_EQ(getStripCount(), 3) << "nobody sees them";
    controller->showMixer();
    EXPECT_EQ(getTrackTitles(), "Bass ");
}

TEST_F(ZKAudioMixerStripsTest, ShowTheRowsThatTheUserWants) {
    addTrack("Bass");
    show();
    struct Rows {
        const char* title;
        const char* titleWhenHidden;
        const char* titleWhenShownAgain;
    };
    // Three titles are needed because the last kind changes its wording: it starts as "Hide Aux
    // Sends" but comes back as "Hide Auxs".
    const Rows kinds[] = {{"Hide EQs", "Show EQs", "Hide EQs"},
                          {"Hide Inserts", "Show Inserts", "Hide Inserts"},
                          {"Hide Aux Sends", "Show Auxs", "Hide Auxs"}};
    for (const Rows& rows : kinds) {
        // Measured anew for each kind, since the rows of the kinds before it stay hidden at the
        // end of their round.
        const float wholeHeight = controller->getWindow()->getContentSize().height;
        choose(getConfigureButton(), rows.title);
        EXPECT_LT(controller->getWindow()->getContentSize().height, wholeHeight) << rows.title;
        // The master strip has to shrink along with the others, so that its output stays level
        // with those of the tracks.
        EXPECT_EQ(placeOf(find(0, "Output"), 0, 0).y, placeOf(find(getMasterStrip(), "Main Output"), 0, 16).y);
        choose(getConfigureButton(), rows.titleWhenHidden);
        EXPECT_EQ(controller->getWindow()->getContentSize().height, wholeHeight) << rows.title;
        choose(getConfigureButton(), rows.titleWhenShownAgain);
    }
    EXPECT_EQ(getStrip(0)->getSubviews()->getCount(), 1);
    keep("Mixer-Small");

    const float height = controller->getWindow()->getContentSize().height;
    // The hand asks for 150 by 900 but gets 200 by the old height: the width has a lower limit,
    // and the height follows from the rows shown.
    desktop.resizeByHand(*controller->getWindow()->getRootView()->getPlatformWindow(), 150, 900);
    EXPECT_EQ(controller->getWindow()->getContentSize(), (ZKSize{200, height}));
}

TEST_F(ZKAudioMixerStripsTest, HaveTheMainOutputBesideThem) {
    addTrack("Bass", 0.5f);
    show();
    ZKView* master = getMasterStrip();
    const auto getGains = [&] {
        return std::pair(mixer->getGainForOutputChannelAtIndex(0), mixer->getGainForOutputChannelAtIndex(1));
    };
    // A pull of 500 takes the fader all the way down. Left and right are linked at first, so both
    // gains fall to 0.
    drag(find(master, "Left Level"), 0, 500);
    EXPECT_EQ(getGains(), std::pair(0.0f, 0.0f));
    EXPECT_EQ(getEditName(), "Edit Master Level");
    ZKLabel* leftLevel = findAll<ZKLabel>(master)[1]; // the first names the output
    EXPECT_EQ(leftLevel->getTitle()->getUTF8String(), "OFF");
    undo();
    EXPECT_EQ(leftLevel->getTitle()->getUTF8String(), "0 db");
    // Takes the link off. The undo has brought both gains back to 1, so the next pull lowers the
    // right one alone.
    click(findViewWithTitle<ZKControl>(master, "Sync Faders"));
    drag(find(master, "Right Level"), 0, 500);
    EXPECT_EQ(getGains(), std::pair(1.0f, 0.0f));

    click(findViewWithTitle<ZKControl>(master, "Rec Monitor"));
    EXPECT_FALSE(mixer->isPlayingThrough());
    drag(find(master, "Right Level"), 0, 500);
    EXPECT_EQ(getEditName(), "Edit Master Level") << "the monitor can't be undone, and names no other step";
    EXPECT_TRUE(ZKPreferences::getDefaultPreferences()->getObjectForKey("ZKAudioMixerIsPlayingThrough"_zk));
}

TEST_F(ZKAudioMixerStripsTest, ComeBackIntoSightWhenThoseBesideThemGo) {
    addSong(40);
    show();
    // Scrolls to the far end, to a place that no longer exists once three strips are left. The
    // view has to return to the first strip without being told.
    controller->scrollToTrack(mixer->getTrackAtIndex(39));
    while (mixer->getNumberOfTracks() > 3)
        mixer->_removeTrack(mixer->getTrackAtIndex(3));
    finishEvent();
    EXPECT_EQ(getStrip(0)->getVisibleRect(), getStrip(0)->getBounds());
}

TEST_F(ZKAudioMixerStripsTest, AreWholeInAWindowThatWasOpenBefore) {
    addTrack("Bass");
    // The second round has a new controller after the first was closed and detached. A label whose
    // visible part equals its bounds is cut off by nothing around it.
    for (int32_t time = 0; time < 2; ++time) {
        show();
        for (ZKLabel* label : findAll<ZKLabel>(getMasterStrip()))
            EXPECT_EQ(label->getVisibleRect(), label->getBounds()) << label->getTitle()->getUTF8String() << time;
        controller->closeAndDetach();
        controller = ZKNew<ZKAudioMixerController>();
    }
}

TEST_F(ZKAudioMixerStripsTest, ShowWhatIsSilentInAnotherColourThanWhatSounds) {
    addTrack("Bass");
    show();
    const auto getColor = [&](const char* toolTip) {
        // The picture holds what was drawn last, so a change must be drawn before the pixel is
        // read.
        getRootView()->displayIfNeeded();
        const ZKPoint corner = find(0, toolTip)->convertPointToRootView({3, 3});
        return controller->getWindow()->getRootView()->getPlatformWindow()->picture().pixel(ZKTruncate(corner.x),
                                                                                            ZKTruncate(corner.y));
    };
    // Kept from before the first click, so that the end can check that switching Mute off brings
    // back exactly this colour.
    const uint32_t off = getColor("Mute");
    click(find(0, "Mute"));
    click(find(0, "Solo"));
    desktop.movePointer({0, 0});
    EXPECT_EQ(getColor("Mute"), 0xFF9AAB9F);
    EXPECT_EQ(getColor("Solo"), 0xFF8FD67E);
    click(find(0, "Mute"));
    EXPECT_EQ(getColor("Mute"), off);
}

// A recording must not come near the limit. What has been too loud is seen until the song stops.
TEST_F(ZKAudioMixerStripsTest, WarnOfWhatIsTooLoud) {
    ZKAudioMixerTrack* track = addTrack("Bass", 0.7f);
    show();
    const auto isOverloaded = [&](ZKView* strip) { return findAll<ZKAudioMeterView>(strip).front()->isOverloaded(); };
    play();
    EXPECT_FALSE(isOverloaded(getStrip(0)));
    track->setIsRecording(true);
    // The same 0.7 that passed in playback is too much for a recording, while 0.4 is not. The
    // transport stands still here, so the warning goes as soon as the input falls.
    soundCard->input = 0.7f;
    play();
    EXPECT_TRUE(isOverloaded(getStrip(0)));
    soundCard->input = 0.4f;
    play();
    EXPECT_FALSE(isOverloaded(getStrip(0)));

    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    track->setIsRecording(false);
    // The 0.7 of the track doubled makes 1.4, which is above full scale even for playback.
    track->setGainFloatValue(2);
    transport->setIsPlaying(true);
    play();
    EXPECT_TRUE(isOverloaded(getMasterStrip()));
    // The sound is back at 0.7, but the warning has to hold while the transport runs. It goes with
    // the first round after the stop.
    track->setGainFloatValue(1);
    play();
    EXPECT_TRUE(isOverloaded(getMasterStrip()));
    transport->setIsPlaying(false);
    play();
    EXPECT_FALSE(isOverloaded(getMasterStrip()));
}

TEST_F(ZKAudioMixerStripsTest, SayWhatTheyMiss) {
    const ZKRef<SampleComponent> component = ZKNew<SampleComponent>("NoSuchPart"_zk);
    try {
        component->loadComponent();
        FAIL();
    } catch (ZKException* exception) {
        EXPECT_EQ(exception->getName()->getUTF8String(), "ZKResourceException");
        EXPECT_EQ(exception->getReason()->getUTF8String(), "NoSuchPart not found.");
    }
    // The switch belongs to the class and not to one window. If a failed load left it off, the
    // tests that follow would suffer from it.
    EXPECT_TRUE(ZKWindow::realizesWindows());
}

} // namespace
