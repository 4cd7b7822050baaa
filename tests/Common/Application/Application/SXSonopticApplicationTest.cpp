/*
 * Checks the application as a whole on a simulated desktop: opening, replacing and reverting
 * songs, the arrangement in front with its mixer, undo manager and transport, the menus that
 * follow it, and the alerts raised by device notifications. The fixture launches the program and
 * lets a second pass before each test begins. Tests then drive the application directly or post
 * the notifications a device would send, and let time pass where an alert comes by itself.
 */
#include "tests/Common/Application/Application/SampleProgram.h"

#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Windows/SXArrangementController.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXTimeMarker.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/ZKAudio/SoundFiles/MonoSound.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Writes down each notification of that name.
class Listener : public ZKObject {
public:
    // The centre is told to stop in the destructor, so that it does not call a listener that is
    // gone.
    explicit Listener(const char* name) {
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, ZKString::createStaticWithConstCString(name));
    }
    ~Listener() override { ZKNotificationCenter::getDefaultCenter()->removeObserver(this); }
    void handleNotification(ZKNotification* notification) override {
        heard.push_back(notification->getName()->getUTF8String());
    }
    std::vector<std::string> heard;
};

class SXSonopticApplicationTest : public Test, protected SampleProgram {
protected:
    // The program is launched by the base class, which is complete by then. The second that passes
    // lets the start run to its end.
    SXSonopticApplicationTest() : application(launch()) { passTime(1); }

    SXArrangementDocument* openNewDocument() {
        application->newDocument();
        // A new document is appended to the list, so the last one is the one just opened.
        return application->getArrangementDocuments()->getLastObject<SXArrangementDocument>();
    }
    /// Of two notes.
    ZKFilePath* writeSound() {
        // Start, end and pitch of each tone: half a second each, without a pause between them. The
        // sound is 1.1 long, so a short rest follows the second.
        constexpr SampleTone tones[] = {{0, 0.5, 60}, {0.5, 1, 64}};
        return writeMonoSound(pathOf("Lead.wav"), renderTones(tones, 1.1, 44100));
    }
    void post(const char* name, ZKObject* userInfo = nullptr) {
        ZKNotificationCenter::getDefaultCenter()->postNotification(ZKString::createStaticWithConstCString(name),
                                                                   application, userInfo, ZKPostNow);
    }
    /// What it asks by itself in the next second.
    std::string answerNextAlert(const char* button) {
        desktop.later([] {}); // the user looks on
        return answerAlert(desktop, button, [this] { passTime(1); });
    }

    SXSonopticApplication* const application;
};

TEST_F(SXSonopticApplicationTest, SaysWhatItIs) {
    EXPECT_EQ(application->getTitle()->getUTF8String(), "Sonoptic");
    EXPECT_EQ(application->getVersionString()->getUTF8String(), "1");
    // Asked twice, the application has to return the same object and not build a new one.
    EXPECT_EQ(application->getInfoDictionary(), application->getInfoDictionary());
    EXPECT_EQ(application->getArrangementFormatVersion()->getIntValue(), 825569586);
    EXPECT_EQ(application->getMelodyDefinitionFormatVersion()->getIntValue(), 842412339);
    EXPECT_EQ(application->getToneTitles()->getCount(), 21);
    std::vector<std::string> extensions;
    // Only the first extension of each type is taken, in the order in which the types are listed.
    for (ZKFileType* type : ZKEach<ZKFileType>(application->getDocumentFileTypes()))
        extensions.push_back(type->getExtensions()->getFirstObject<ZKString>()->getUTF8String());
    EXPECT_THAT(extensions, ElementsAre("sar", "html", "xml", "wave", "aiff", "snd"));
}

// -- Documents

TEST_F(SXSonopticApplicationTest, ReplacesTheEmptyDocumentOfItsStart) {
    ZKFilePath* path = pathOf("Song.sar");
    const ZKRef<SXArrangementDocument> song = openNewDocument();
    ASSERT_TRUE(song->writeToFile(path));
    // The song must not be open when it is opened below, or no document would be added or
    // replaced.
    song->closeWindows();

    const auto closeAll = [&] {
        for (SXArrangementDocument* open : ZKEach<SXArrangementDocument>(application->getArrangementDocuments()))
            open->closeWindows();
    };
    // Starts with nothing but an untouched startup document, lets the caller do something to it,
    // opens the song and returns how many songs are open. One means that the startup document was
    // replaced.
    const auto countAfterOpening = [&](auto&& prepare) {
        closeAll();
        SXArrangementDocument* first = openNewDocument();
        first->setStartupDocument(true);
        EXPECT_TRUE(application->isOnlyStartupDocumentOpen());
        prepare(first);
        EXPECT_TRUE(application->openDocumentWithFilePath(path));
        return application->getArrangementDocuments()->getCount();
    };
    const auto getPlace = [](SXArrangementDocument* document) {
        return document->getWindowControllers()->getFirstObject<ZKViewController>()->getWindow()->getFrameOrigin();
    };
    ZKPoint place{};
    // Untouched, it is replaced, and the song takes over the place of its window.
    EXPECT_EQ(countAfterOpening([&](SXArrangementDocument* first) { place = getPlace(first); }), 1);
    EXPECT_EQ(getPlace(application->getArrangementDocuments()->getFirstObject<SXArrangementDocument>()), place);
    // A change by the user makes the document worth keeping, so the song is opened beside it.
    EXPECT_EQ(countAfterOpening([](SXArrangementDocument* first) {
                  first->getArrangement()->addNewTrack();
                  first->getUndoManager()->closeCurrentFrame();
              }),
              2);
    // Saved under a name, it is no longer a mere startup document, even though it is still empty.
    EXPECT_EQ(countAfterOpening([&](SXArrangementDocument* first) {
                  chooser.answer = {folder / "Mine.sar"};
                  EXPECT_TRUE(first->save());
              }),
              2);
    // With a further document open, nothing is replaced: the startup document, the further one and
    // the song make three.
    EXPECT_EQ(countAfterOpening([&](SXArrangementDocument*) { openNewDocument(); }), 3);
    closeAll();
}

// Its recordings are put beside the song, and not beside the link.
TEST_F(SXSonopticApplicationTest, OpensTheSongThatALinkLeadsTo) {
    const ZKRef<SXArrangementDocument> song = openNewDocument();
    ASSERT_TRUE(song->writeToFile(pathOf("Song.sar")));
    song->closeWindows();
    std::filesystem::create_directory(folder / "Mine");
    // The target is relative to the folder of the link, so it leads from Mine back to the song
    // beside it.
    std::filesystem::create_symlink("../Song.sar", folder / "Mine/Link.sar");
    const ZKRef<ZKFilePath> link = pathOf("Mine/Link.sar");
    ASSERT_TRUE(application->openDocumentWithFilePath(link));
    auto* opened = application->getArrangementDocuments()->getLastObject<SXArrangementDocument>();
    // The document keeps the path of the song itself. This is also how the second opening through
    // the link recognises that the song is open.
    EXPECT_EQ(std::string(opened->getFilePath()->getPosixPath()->getUTF8String()), folder / "Song.sar");
    const int32_t count = application->getArrangementDocuments()->getCount();
    ASSERT_TRUE(application->openDocumentWithFilePath(link));
    EXPECT_EQ(application->getArrangementDocuments()->getCount(), count) << "it is open";
    opened->closeWindows();
}

TEST_F(SXSonopticApplicationTest, OpensASongOnce) {
    std::filesystem::create_directory(folder / "Songs");
    // Mine is a link to the folder Songs, so the three names below, one plain, one by way of "..",
    // and one through the link, all lead to the same file.
    std::filesystem::create_directory_symlink("Songs", folder / "Mine");
    SXArrangementDocument* song = openNewDocument();
    chooser.answer = {folder / "Songs/Song.sar"};
    ASSERT_TRUE(song->save());
    // A list of its own, to compare with after each attempt: the same documents have to be open,
    // and no more.
    const ZKRef<ZKList> others = ZKList::createWithList(application->getArrangementDocuments());
    for (const char* name : {"Songs/Song.sar", "Songs/../Songs/Song.sar", "Mine/Song.sar"}) {
        chooser.answer = {folder / name};
        application->chooseAndOpenDocuments();
        EXPECT_TRUE(application->getArrangementDocuments()->isEqual(others)) << name;
    }
    song->closeWindows();
}

// The other document stays in front while the sound is analysed, or its analysis is read.
TEST_F(SXSonopticApplicationTest, LeavesTheHistoryOfOtherDocumentsAloneWhenItOpensOne) {
    ZKFilePath* path = writeSound();
    const ZKRef<SXArrangementDocument> first = openNewDocument();
    // The first round has to analyse the sound, the second can read the result. Both take their
    // own way to the notes, and neither may record its steps with the document opened before.
    for (const char* state : {"new", "analysed"}) {
        ASSERT_TRUE(application->openDocumentWithFilePath(path));
        auto* second = application->getArrangementDocuments()->getLastObject<SXArrangementDocument>();
        ASSERT_EQ(second->getArrangement()->getNumberOfTracksWithNotes(), 1);
        EXPECT_EQ(first->getUndoManager()->getCurrentFrameInvocationCount(), 0) << state;
        EXPECT_FALSE(first->getUndoManager()->canUndo()) << state;
        second->getUndoManager()->removeAllActions();
        second->closeWindows();
    }
}

TEST_F(SXSonopticApplicationTest, ShowsAndPlaysASongThatWasReadAgain) {
    SXArrangementDocument* song = openNewDocument();
    const auto getMelody = [&] { return song->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>(); };
    ASSERT_TRUE(song->importSoundFile(writeSound()));
    // Gives the song a second window, so that both the arrangement and an editor have to follow
    // when the song is read again.
    song->createEditorController(ZKList::createWithObjects(getMelody()));
    song->getUndoManager()->closeCurrentFrame();
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(song->save());

    // Deletes the notes through the view, as the user would from the menu.
    for (ZKString* action : {"ZKSelectAll"_zk, "ZKDelete"_zk})
        application->getCurrentZoroView()->performAction(ZKAction::actionWithName(action));
    song->getUndoManager()->closeCurrentFrame();
    ASSERT_FALSE(getMelody());
    // Holds the former arrangement, so that it can still be asked for its mixer, and so that the
    // new one can't come to lie at the same address.
    const ZKRef<SXArrangement> changed = song->getArrangement();
    EXPECT_THAT(answerAlert(desktop, "Revert", [&] { song->revert(); }), HasSubstr("most recently saved"));
    ASSERT_NE(song->getArrangement(), changed);
    ASSERT_TRUE(getMelody());
    EXPECT_EQ(application->getCurrentArrangement(), song->getArrangement());
    EXPECT_EQ(ZKUndoManager::getCurrentUndoManager(), song->getUndoManager());
    // The former mixer has to let go of the device, or the song read again would not be the one
    // that is heard.
    EXPECT_FALSE(changed->getAudioMixer()->getDevice());
    ASSERT_EQ(song->getWindowControllers()->getCount(), 2);
    // A window still bound to the former arrangement would not have a representation for the new
    // melody.
    for (SXZoroViewController* window : ZKEach<SXZoroViewController>(song->getWindowControllers()))
        EXPECT_TRUE(window->getZoroView()->getRepresentationForItem(getMelody()));
}

TEST_F(SXSonopticApplicationTest, TellsWhyAScriptFails) {
    // The file can be parsed, but its only action is empty, so it is the script and not the syntax
    // that fails.
    folder.write("Broken.xml", "<plist><dict><key>actions</key><array><dict/></array></dict></plist>");
    ZKFilePath* path = pathOf("Broken.xml");
    // Starts as true, so that the false expected below can only come from the call.
    bool isOpen = true;
    EXPECT_THAT(answerAlert(desktop, "OK", [&] { isOpen = application->openDocumentWithFilePath(path); }),
                StartsWith("Cannot open script: "));
    EXPECT_FALSE(isOpen);
}

// -- The current arrangement

TEST_F(SXSonopticApplicationTest, WorksOnTheArrangementInFront) {
    EXPECT_EQ(application->getCurrentArrangement(), nullptr);
    // Without a song there is still a mixer connected to the device. It takes over again when the
    // last song is closed, as the end of this test shows.
    EXPECT_TRUE(application->getCurrentAudioMixer()->getDevice());
    SXArrangementDocument* first = openNewDocument();
    SXArrangementDocument* second = openNewDocument();
    EXPECT_EQ(application->getCurrentDocument(), second);

    const ZKRef<Listener> listener = ZKNew<Listener>("SXCurrentArrangmentChangedNotification");
    application->showArrangementControllerOfDocument(first);
    // The document is in front already, so the second call must not notify again.
    application->showArrangementControllerOfDocument(first);
    EXPECT_THAT(listener->heard, SizeIs(1));
    EXPECT_EQ(application->getCurrentArrangement(), first->getArrangement());
    EXPECT_EQ(ZKUndoManager::getCurrentUndoManager(), first->getUndoManager());
    // One mixer is heard at a time.
    EXPECT_EQ(application->getCurrentAudioMixer(), first->getArrangement()->getAudioMixer());
    EXPECT_TRUE(first->getArrangement()->getAudioMixer()->getDevice());
    EXPECT_FALSE(second->getArrangement()->getAudioMixer()->getDevice());

    // With no document to be spared, all of them are closed.
    application->closeOtherArrangementDocuments(nullptr);
    EXPECT_EQ(application->getCurrentArrangement(), nullptr);
    EXPECT_EQ(application->getCurrentController(), nullptr);
    EXPECT_TRUE(application->getCurrentAudioMixer()->getDevice());
}

TEST_F(SXSonopticApplicationTest, GivesTheTransportTheCycleOfTheArrangement) {
    SXArrangement* arrangement = openNewDocument()->getArrangement();
    const ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    // The range is set while looping is off and reaches the transport once the loop mode is on.
    // Switching the mode off again leaves the range in place.
    application->setPlayRange(2.0, 6.0, false);
    application->setLoopMode(true);
    EXPECT_EQ(transport->getCycleMode(), 1);
    EXPECT_EQ(transport->getCycleStart()->getSongTime(), 2);
    EXPECT_EQ(transport->getCycleEnd()->getSongTime(), 6);
    application->setLoopMode(false);
    EXPECT_EQ(transport->getCycleMode(), 0);
    EXPECT_FALSE(arrangement->getArrLoopMode());
    EXPECT_EQ(application->getPlayRangeEnd(), 6);
}

TEST_F(SXSonopticApplicationTest, ChangesTempoByBeatsAMinute) {
    // Without a song there is no tempo to change, and the result is 0.
    EXPECT_EQ(application->setPlayTempoFromBPM(60), 0);
    SXArrangement* arrangement = openNewDocument()->getArrangement();
    // The play tempo is a factor on the tempo of the song. A new song has 120 beats a minute, so
    // 60 gives 60 / 120 = 0.5, and resetting returns to 1.
    EXPECT_DOUBLE_EQ(application->setPlayTempoFromBPM(60), 0.5);
    EXPECT_DOUBLE_EQ(arrangement->getArrPlayTempo(), 0.5);
    application->resetPlayTempo();
    EXPECT_DOUBLE_EQ(arrangement->getArrPlayTempo(), 1);
    // Index 20 lies just past the last one. Setting it is ignored and reading it gives 0, while 19
    // still holds its value.
    application->setTestParameter(20, 7);
    application->setTestParameter(19, 7);
    EXPECT_EQ(application->getTestParameter(20), 0);
    EXPECT_EQ(application->getTestParameter(19), 7);
}

// -- Menus that follow

TEST_F(SXSonopticApplicationTest, ListsTheMarkersInMenus) {
    SXTimeTrack* timeTrack = openNewDocument()->getArrangement()->getTimeTrack();
    for (const char* title : {"Verse", "Chorus"}) {
        const ZKRef<SXTimeMarker> marker = ZKNew<SXTimeMarker>();
        marker->_setTitle(ZKString::createWithCString(title));
        // The count is taken before the marker is added, so Verse starts at 0 and Chorus at 1.
        marker->_setStartTime(timeTrack->getTimeMarkers()->getCount());
        timeTrack->addTimeMarker(marker);
    }
    application->updateMarkerMenus();
    ZKMenuItem* chorus = findMenuItem("Navigation/Scroll to/Chorus");
    ASSERT_TRUE(chorus);
    // The action has only the tag to tell the markers apart; Chorus is the second and has 1.
    EXPECT_EQ(chorus->getTag(), 1);
    EXPECT_EQ(chorus->getActionName()->getUTF8String(), "SXScrollToMarkerAction");
    // The new song has no markers. Coming to the front is enough to refresh the menus, without a
    // further call of updateMarkerMenus().
    openNewDocument();
    EXPECT_FALSE(findMenuItem("Navigation/Scroll to/Chorus"));
}

// -- What devices tell

TEST_F(SXSonopticApplicationTest, SaysThatTheMachineIsTooSlow) {
    post("ZKAudioDeviceBufferUnderrunNotification");
    // The alert does not come up within the notification but during the second that passes
    // afterwards.
    EXPECT_THAT(answerNextAlert("OK"), StartsWith("A buffer underun occured."));
    post("ZKAudioDeviceBufferUnderrunNotification");
    answerNextAlert("Preferences");
    EXPECT_TRUE(desktop.findWindow("Preferences"));
}

TEST_F(SXSonopticApplicationTest, OpensASongBeforeItSaysThatTheMachineIsTooSlow) {
    post("ZKAudioDeviceBufferUnderrunNotification"); // as the device does, which is stopped for it
    // While something modal goes on, the alert is held back even though its time has come. It is
    // not lost: it appears in the second after the activity has ended.
    application->beginModalActivity();
    passTime(1);
    EXPECT_FALSE(application->isShowingAlert());
    application->endModalActivity();
    EXPECT_THAT(answerNextAlert("OK"), StartsWith("A buffer underun occured."));
}

TEST_F(SXSonopticApplicationTest, LoadsADeviceAgainThatHasFailed) {
    // Unlike the alert for a slow machine, this one comes up while the notification is being
    // posted, so the post itself is what gets answered.
    EXPECT_THAT(answerAlert(desktop, "Reload device driver",
                            [&] { post("ZKAudioDeviceProcessingExceptionNotification", ZKNew<ZKDictionary>()); }),
                StartsWith("Processing audio caused a fatal error."));
    // Choosing to reload must leave the default device running again.
    EXPECT_TRUE(ZKAudioDevice::getDefaultDevice()->isRunning());
}

TEST_F(SXSonopticApplicationTest, RemembersWhichWindowsAreOpen) {
    // The notification makes the application store which windows are visible, but doesn't end it
    // here, so it can be posted again after a window has been closed.
    post("ZKApplicationWillTerminateNotification");
    EXPECT_EQ(getSetting("SXTransportIsVisible"), "YES");
    EXPECT_EQ(getSetting("SXSystemLoadPanelIsVisible"), "NO");
    const ZKRef<ZKWindow> other = ZKNew<ZKWindow>();
    other->initWithStyleMask(ZKWindow::DocumentStyle);
    other->show();
    // Closes the bar by its button, as the user does, so that the stored setting has to follow
    // what he did.
    desktop.pressCloseButton(*desktop.findWindow("Transport Bar"));
    post("ZKApplicationWillTerminateNotification");
    EXPECT_EQ(getSetting("SXTransportIsVisible"), "NO");
    other->close();
}

} // namespace
