/*
 * Uses the track headers beside an arrangement as a user would, with clicks, drags and typed text
 * at fixed pixel places, and checks the tracks, the mixer and the layout. A helper turns a track's
 * index and a place in its header into a point on the desktop; after the input, the user's action
 * is ended, which yields the name of its undo step. Four tracks with headers 80 high and 80 wide
 * are the start of each test that uses the fixture's tracks.
 */
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "tests/Common/Application/Arrangement/SampleTracks.h"
#include "tests/ZKUserInterface/ColorAt.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class SXArrangeVertiRulerViewTest : public testing::Test {
protected:
    // The order is that of the buttons from left to right, since press() computes the place from
    // the value.
    enum Button { Solo, Mute, Record };
    ZKAudioMixerTrack* getMixerTrack(int32_t index) const {
        return tracks.phrase->getTrackAtIndex(index)->getMixerTrack();
    }
    /// In a header, from its upper left corner on.
    platform::PixelPoint at(int32_t track, float x, float y) const {
        // Holds as long as the headers above are 80 high: y 60 in track 2 is 220 from the top.
        return TracksFixture::at(headers, x, y + 80 * static_cast<float>(track));
    }
    std::string click(int32_t track, float x, float y, uint8_t modifiers = 0, int count = 1) {
        tracks.desktop.holdModifiers(modifiers);
        tracks.desktop.click(at(track, x, y), platform::PointerButton::Left, count);
        // Released at once, or the modifiers would also apply to later clicks.
        tracks.desktop.holdModifiers(0);
        return tracks.endUserAction();
    }
    std::string press(Button button, int32_t track, uint8_t modifiers = 0) {
        // The buttons are 20 apart: Solo is hit at 21, Mute at 41 and Record at 61.
        return click(track, 21 + 20 * static_cast<float>(button), 26, modifiers);
    }
    std::vector<int32_t> getSolos() const {
        std::vector<int32_t> solos;
        // The 4 is the number of tracks that the fixture creates below.
        for (int32_t index = 0; index < 4; ++index)
            if (getMixerTrack(index)->isSolo())
                solos.push_back(index);
        return solos;
    }
    std::vector<std::string> getNames() const {
        std::vector<std::string> names;
        for (SXTrack* track : ZKEach<SXTrack>(tracks.phrase->getTracks()))
            names.push_back(track->getName()->getUTF8String());
        return names;
    }

    TracksFixture tracks{4};
    SXArrangeVertiRulerView* headers = tracks.headers;
};

} // namespace

TEST_F(SXArrangeVertiRulerViewTest, LetsOneTrackBeHeardOrSeveral) {
    EXPECT_EQ(press(Solo, 0), "Switch Solo On");
    EXPECT_EQ(press(Solo, 1), "Switch Solo On");
    // Without Shift, a solo takes the place of the one before.
    EXPECT_THAT(getSolos(), ElementsAre(1));
    press(Solo, 3, platform::ShiftModifier);
    EXPECT_THAT(getSolos(), ElementsAre(1, 3));
    // A plain click on a track that is already solo ends the solo of track 3 too.
    EXPECT_EQ(press(Solo, 1), "Switch Solo Off");
    EXPECT_THAT(getSolos(), ElementsAre());

    EXPECT_EQ(press(Mute, 2), "Mute");
    EXPECT_TRUE(getMixerTrack(2)->isMuted());
    EXPECT_EQ(press(Record, 2), "Activate Recording");
    EXPECT_TRUE(getMixerTrack(2)->isRecording());
    press(Solo, 0);
    tracks.keepPicture("track-headers");
    EXPECT_EQ(tracks.view->getSelectedNotes()->getCount(), 0) << "a button is no part of what lies below it";
}

TEST_F(SXArrangeVertiRulerViewTest, SelectsATrackThenItsNotes) {
    // The place is below the name and the buttons. The first click only chooses the track, the
    // second, on the chosen one, selects its notes, and a double click opens the melody without a
    // particular note.
    click(2, 40, 60);
    EXPECT_EQ(tracks.view->getCurrentMelody(), tracks.getMelody(2));
    EXPECT_EQ(tracks.view->getSelectedNotes()->getCount(), 0);
    click(2, 40, 60);
    EXPECT_EQ(tracks.view->getSelectedNotes()->getCount(), tracks.getMelody(2)->getMelodyNotes()->getCount());
    click(2, 40, 60, 0, 2);
    EXPECT_EQ(tracks.view->host.openedMelody, tracks.getMelody(2));
    EXPECT_EQ(tracks.view->host.openedNote, nullptr);
}

TEST_F(SXArrangeVertiRulerViewTest, LetsTheUserTypeAName) {
    // At y 10 lies the name, which a double click opens for typing.
    click(1, 40, 10, 0, 2);
    tracks.desktop.type(u"Bass");
    tracks.keepPicture("track-name");
    tracks.desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_EQ(tracks.endUserAction(), "Editing Track Name");
    EXPECT_THAT(getNames(), ElementsAre("Track 1", "Bass", "Track 3", "Track 4"));
    EXPECT_EQ(getMixerTrack(1)->getTitle()->getUTF8String(), "Bass");
    // The melody now counts as named by the user.
    EXPECT_FALSE(tracks.getMelody(1)->isMelodyNameInitial());

    click(2, 40, 10, 0, 2);
    tracks.desktop.type(u"Nobody");
    // Escape gives up the text, and the old name stays.
    tracks.desktop.pressKey(platform::Key::Escape, u"\x1b");
    EXPECT_EQ(getNames()[2], "Track 3");

    click(3, 40, 10, 0, 2);
    tracks.desktop.type(u"Gone");
    // The track vanishes while its name is being typed. Enter must then neither bring it back nor
    // rename one of the others.
    tracks.phrase->removeTrack(tracks.phrase->getTrackAtIndex(3));
    tracks.draw();
    tracks.desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_THAT(getNames(), ElementsAre("Track 1", "Bass", "Track 3"));
}

TEST_F(SXArrangeVertiRulerViewTest, GivesTheTracksAnotherOrder) {
    const auto drag = [&](int32_t track, int distance) {
        const platform::PixelPoint place = at(track, 40, 10);
        tracks.desktop.dragPointer(place, {place.x, place.y + distance});
        tracks.endUserAction();
        return getNames();
    };
    // A header has to pass half of its neighbour's height, which is 40: 39 changes nothing, 44
    // does.
    EXPECT_THAT(drag(0, 39), ElementsAre("Track 1", "Track 2", "Track 3", "Track 4"));
    EXPECT_THAT(drag(0, 44), ElementsAre("Track 2", "Track 1", "Track 3", "Track 4"));
    // The header starts at 240 and ends at 70, next to the second place at 80.
    EXPECT_THAT(drag(3, -170), ElementsAre("Track 2", "Track 4", "Track 1", "Track 3"));
    // The first track cannot go higher, and the order stays as it is.
    EXPECT_THAT(drag(0, -50), ElementsAre("Track 2", "Track 4", "Track 1", "Track 3"));
    EXPECT_EQ(tracks.phrase->getUndoManager()->getUndoMenuItemTitle()->getUTF8String(), "Undo Moving Track");
    tracks.phrase->getUndoManager()->undo();
    tracks.draw();
    // A single undo takes back the move by 170, which shows that the vain drag after it has left
    // no step.
    EXPECT_THAT(getNames(), ElementsAre("Track 2", "Track 1", "Track 3", "Track 4"));
    // The views of the tracks have followed the undo as well, not just the model.
    EXPECT_EQ(tracks.view->getTrackReps()[1]->getMelody(), tracks.getMelody(1));

    // As a bridge client the order is fixed. The mode belongs to the shared time manager and is
    // set back afterwards.
    ZKAudioTimeManager::getDefaultTimeManager()->setClientMode(ZKAudioTimeManager::BridgeClient);
    EXPECT_THAT(drag(0, 100), ElementsAre("Track 2", "Track 1", "Track 3", "Track 4"));
    ZKAudioTimeManager::getDefaultTimeManager()->setClientMode(ZKAudioTimeManager::StandAlone);
}

TEST_F(SXArrangeVertiRulerViewTest, ShowsADraggedHeaderBelowThePointer) {
    const platform::PixelPoint place = at(1, 40, 10);
    // Both steps are queued before the press, so that the picture and the colours are taken while
    // the button is still down.
    tracks.desktop.later([&] { tracks.desktop.movePointer({place.x, place.y + 30}); });
    tracks.desktop.later([&] {
        tracks.keepPicture("track-dragged");
        // The second header begins at 80 and has been moved by 30, so its edge is now at 110 and
        // no longer at 80.
        EXPECT_EQ(colorAt(headers, {40, 80 + 30}), skin::edge) << "its upper edge";
        EXPECT_NE(colorAt(headers, {40, 80}), skin::edge) << "where it was";
        tracks.desktop.release({place.x, place.y + 30});
    });
    tracks.desktop.press(place);
}

TEST_F(SXArrangeVertiRulerViewTest, ChangesHeightsAndWidth) {
    const auto drag = [&](platform::PixelPoint from, int dx, int dy) {
        tracks.desktop.dragPointer(from, {from.x + dx, from.y + dy});
        tracks.draw();
    };
    // Row 79 is the last of the first header; 40 more make it 120, where the next track then
    // begins.
    drag(at(0, 20, 79), 0, 40);
    EXPECT_EQ(tracks.view->getTrackReps()[0]->getTrackHeight(), 120);
    EXPECT_EQ(tracks.view->getTrackTop(tracks.view->getTrackReps()[1], false), 120);

    const ZKPoint place = tracks.view->convertPointToRootView({0, 0});
    // Two pixels before the right edge the width is taken hold of: 80 and 60 make 140, and the
    // tracks begin there too.
    drag(at(0, 78, 40), 60, 0);
    EXPECT_EQ(headers->getRuleThickness(), 140);
    EXPECT_EQ(headers->getBounds().width, 140);
    EXPECT_EQ(tracks.view->convertPointToRootView({tracks.view->getVisibleRect().x, 0}).x, 140);
    EXPECT_LT(place.x, 140);
    // The edge is now at 140, hence the grip at 138. A width of 40 would result, but 80 is the
    // least.
    drag(at(0, 138, 40), -100, 0);
    EXPECT_EQ(headers->getRuleThickness(), 80);
    drag(at(0, 78, 40), 5000, 0);
    EXPECT_EQ(headers->getRuleThickness(), 360) << "the tracks can still be seen";
    EXPECT_GT(tracks.view->getVisibleRect().width, 300);
}

TEST_F(SXArrangeVertiRulerViewTest, KeepsTheWidthThatTheUserHasChosen) {
    const TestFolder folder;
    // A file in the test's own folder keeps the values away from other settings.
    ZKPreferences::setPreferencesFilePath(pathOf(folder / "settings.xml"));
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKString* key = "SXArrangementVerticalRulerWidth"_zk;
    // Pairs of a stored value and the width that results, between 80 and 360. Here 0 stands for no
    // stored value, while NAN differs from 0 and is really stored.
    for (const auto& [stored, width] : {std::pair{0.0F, 80.0F}, {120, 120}, {50, 80}, {4000, 360}, {NAN, 80}}) {
        preferences->setObjectForKey(stored != 0 ? ZKNumber::createWithFloat(stored) : nullptr, key);
        EXPECT_EQ(ZKNew<SXArrangeVertiRulerView>()->getRuleThickness(), width) << stored;
        // The constructor also writes the width back, so a missing or unusable value is replaced
        // in the preferences.
        EXPECT_EQ(preferences->getFloatForKey(key), width) << stored;
    }
    // Other headers made in this process would otherwise start with the last width.
    preferences->setObjectForKey(nullptr, key);
}
