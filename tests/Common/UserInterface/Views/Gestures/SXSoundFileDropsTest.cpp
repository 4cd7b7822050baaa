/*
 * Drops sound files on the note editor and checks which notes arrive, at what time and pitch, and
 * what the image under the pointer shows. drag() fills the drag pasteboard for calls to the view's
 * own drag methods, while dropFiles() sends paths through the desktop as another program would.
 * Sounds stay analysed after their first drop, so several tests drop one file repeatedly and undo
 * in between, and the order of those drops matters. The sample phrase has six notes, so new ones
 * placed behind them start at index 6.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "tests/Common/Application/SoundLibrary/SampleLibrary.h"
#include "tests/Common/UserInterface/Views/Gestures/SampleGestures.h"
#include "tests/ZKUserInterface/Alerts.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

struct SXSoundFileDrops : GestureFixture, Test {
    // The drag pasteboard is shared by the whole process, so its contents would otherwise reach
    // the next test.
    ~SXSoundFileDrops() override { ZKPasteboard::getDragPasteboard()->clearContents(); }

    /// A part of it, as "start,length", or all.
    ZKRef<ZKDraggingInfo> drag(ZKFilePath* path, ZKPoint point, const char* range = nullptr) {
        ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
        // Clearing comes first, or the range of an earlier drag would still be there when none is
        // given now.
        pasteboard->clearContents();
        pasteboard->setObjectForType(path, "ZKPosixPathPboardType"_zk);
        if (range)
            pasteboard->setObjectForType(ZKString::createWithCString(range), "SXTimeRangePBoardType"_zk);
        ZKRef<ZKDraggingInfo> info = ZKNew<ZKDraggingInfo>();
        const ZKPoint place = view->convertPointToRootView(point);
        info->setDraggingInfo(ZKDraggingInfo::Copy, place.x, place.y, pasteboard, window);
        return info;
    }
    /// From another program.
    uint8_t dropFiles(const std::vector<std::string>& paths, double seconds) {
        // Zooms out where the time lies beyond the right edge of the window. The place is worked
        // out after that, because the zoom moves it.
        if (view->getXForTime(seconds) >= window->getContentSize().width)
            view->zoomBy(0.5F, 1, 0);
        const auto files = std::make_shared<platform::TransferData>();
        files->setFiles(paths);
        return desktop.dropFromOutside(placeAt(getPointAtTime(seconds)), files);
    }
    void drop(ZKFilePath* path, double seconds) {
        EXPECT_EQ(dropFiles({path->getPosixPath()->getUTF8String()}, seconds), platform::CopyDragOperation);
    }
    ZKPoint getPointAtTime(double seconds) const {
        const ZKRect visible = view->getVisibleRect();
        return {view->getXForTime(seconds), visible.y + visible.height / 2};
    }
};

} // namespace

TEST_F(SXSoundFileDrops, BringNotes) {
    drop(recordings.write("Answer.wav", {72, 71}), 3.2);
    ASSERT_EQ(melody->getMelodyNotes()->getCount(), 8);
    // Dropped at 3.2 seconds, the sound snaps back to 3.
    EXPECT_NEAR(getNote(6)->getTimeAnchorPlayTime(), 3, 0.01) << "on the grid";
    EXPECT_TRUE(phrase->getUndoManager()->getUndoMenuItemTitle()->isEqualToCString("Undo Adding Melody"));
    undo();
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 6);
}

TEST_F(SXSoundFileDrops, ComeOneByOne) {
    const std::string sound = recordings.write("Answer.wav", {72, 71})->getPosixPath()->getUTF8String();
    const std::string other = recordings.write("Bass.wav", {48, 47})->getPosixPath()->getUTF8String();
    // Two sounds at once are refused as a whole. A sound together with the file of its analysis
    // counts as one and is accepted, whichever comes first in the list.
    EXPECT_EQ(dropFiles({other, sound}, 3.2), platform::NoDragOperation);
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 6);
    EXPECT_EQ(dropFiles({sound + ".sxd", sound}, 3.2), platform::CopyDragOperation) << "with its analysis";
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 8);
}

TEST_F(SXSoundFileDrops, SayWhyTheyStayInALibraryThatHasNoNotesOfThem) {
    const TestFolder folder;
    std::filesystem::copy(textOf(recordings.write("Answer.wav", {72, 71})), folder / "Answer.wav");
    const ZKRef<ZKFileArchive> library = ZKFileArchive::createWithFilePath(
        writeLibrary(folder / "Flutes", {{"/Answer.wav", folder.read("Answer.wav")}}));
    // Registers the archive under the identifier that is put on the pasteboard below. The two must
    // match, since the path names a place inside the archive and not on the disk.
    SXSourceWavePool::getSharedPool()->resetArchiveEntry(library, "flutes"_zk);
    const ZKRef<ZKDraggingInfo> info = drag(pathOf("/Answer.wav"), getPointAtTime(3.2));
    info->getPasteboard()->setObjectForType("flutes"_zk, "SXFileArchiveIdentifierPBoardType"_zk);
    EXPECT_EQ(answerAlert(desktop, "OK", [&] { EXPECT_FALSE(view->performDrop(info)); }),
              "This sound has no notes in its library, and can only be heard there.");
}

// A phrase begins with its first note. A voice that enters late keeps its silence.
TEST_F(SXSoundFileDrops, ComeToTheSamePlaceOnceTheyAreAnalysed) {
    constexpr double silence = -500; // too low to be heard
    // Notes last half a second and the drop at 4.2 snaps to 4. The phrase loses its leading
    // silence and begins sounding at 4. The voice keeps its four silent parts, 2 seconds, and
    // begins at 6. The last note is half a second later in both.
    const std::pair<ZKFilePath*, double> sounds[] = {
        {recordings.write("Phrase.wav", {silence, 72, 71}), 4},
        {recordings.write("Voice 2.wav", {silence, silence, silence, silence, 72, 71}), 6}};
    // The states come from the order: the first drop meets an unknown sound, the second finds it
    // analysed, as undo removes the notes but not the analysis, and the third also adapts it.
    for (const auto& [path, firstNote] : sounds)
        for (const std::string state : {"unknown", "analysed", "adapted to the same tempo"}) {
            SCOPED_TRACE(state);
            host.adaptsNotes = state.starts_with("adapted");
            drop(path, 4.2);
            EXPECT_NEAR(getNote(melody->getMelodyNotes()->getCount() - 1)->getTimeAnchorPlayTime(), firstNote + 0.5,
                        0.03);
            undo();
        }
}

TEST_F(SXSoundFileDrops, FollowTheTempoFromTheFirstTime) {
    SXTimeTrack* timeTrack = phrase->getTimeTrack();
    timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), 90, true);
    phrase->getUndoManager()->closeCurrentFrame();
    host.adaptsNotes = true;
    ZKFilePath* path = recordings.write("Loop.wav", {72, 71, 72, 71, 72, 71, 72, 71});
    for (const char* state : {"unknown", "analysed"}) {
        drop(path, 4.2);
        const int32_t last = melody->getMelodyNotes()->getCount() - 1;
        // At a tempo of 90 a beat takes 60 / 90, about 0.667 seconds. The recorded notes are half
        // a second apart, so they must have been stretched, even on the first drop.
        EXPECT_NEAR(getNote(last)->getTimeAnchorPlayTime() - getNote(last - 1)->getTimeAnchorPlayTime(), 60 / 90.0,
                    0.01)
            << state;
        undo();
    }
}

// Their image names the scale only for sounds that are analysed.
TEST_F(SXSoundFileDrops, AdaptToTheToneScaleAsTheySay) {
    phrase->getToneScale()->setKeyFromScale(11); // B major
    // The scale was changed directly in the model, so the view has to be told.
    view->toneScaleDidChange();
    view->setPitchSnapMode(SXPitchModeRelativeScale);
    ZKFilePath* path = recordings.write("Loop.wav", {72, 76, 79, 72});
    const auto expectPitch = [&](double pitch) {
        drop(path, 4.2);
        EXPECT_NEAR(getNote(melody->getMelodyNotes()->getCount() - 1)->getPitch(), pitch, 5);
        undo();
    };
    // The same file gives three results: unknown, it keeps its 7200 cents. Analysed, it is moved
    // with its scale down to 7100. With the tuning offset of -101 it ends at 6999.
    expectPitch(7200);
    expectPitch(7100);
    phrase->getToneScale()->_setTuningOffset(-101);
    view->toneScaleDidChange();
    expectPitch(6999);
}

TEST_F(SXSoundFileDrops, AreSeenWhereTheyWouldCome) {
    ZKFilePath* path = recordings.write("Answer.wav", {72, 71, 67, 64});
    const ZKRef<ZKDraggingInfo> info = drag(path, getPointAtTime(1));
    EXPECT_EQ(view->dragEntered(info), ZKDraggingInfo::Copy);
    EXPECT_EQ(view->dragUpdated(info), ZKDraggingInfo::Copy);
    keepPicture("drop-sound");
    view->dragExited(info);
    keepPicture("drop-left");
    view->setTool(SXCorrectDefinitionTool, nullptr);
    EXPECT_EQ(view->dragUpdated(info), ZKDraggingInfo::None) << "a definition has one sound";
}

// They would hide the notes of a short one.
TEST_F(SXSoundFileDrops, SayWhatBecomesOfThemWhereThereIsRoom) {
    ZKFilePath* path = recordings.write("Answer.wav", {72, 71, 67, 64});
    const auto hasText = [&](const char* range) {
        const ZKRef<ZKDraggingInfo> info = drag(path, getPointAtTime(1), range);
        // Ends the drag on both ways out of the lambda, after the picture has been read.
        const ZKScopeExit end([&] { view->dragExited(info); });
        view->dragUpdated(info);
        draw();
        const platform::Surface& picture = window->getRootView()->getPlatformWindow()->picture();
        const ZKPoint middle = view->convertPointToRootView(getPointAtTime(1));
        const int left = static_cast<int>(middle.x) + 10;
        constexpr platform::Color darkest = 0xC0; // of the lanes behind it
        // Searches a field of 16 rows and 90 columns, beginning 10 pixels right of the pointer and
        // above it. One pixel darker than the lanes is taken as text. The range of 1.9 seconds
        // leaves room for it, the one of 0.45 does not.
        for (int y = static_cast<int>(middle.y) - 46; y < static_cast<int>(middle.y) - 30; ++y)
            for (int x = left; x < left + 90; ++x)
                if ((picture.pixel(x, y) & 0xFF) < darkest)
                    return true;
        return false;
    };
    EXPECT_TRUE(hasText("0,1.9"));
    EXPECT_FALSE(hasText("0,0.45"));
}

TEST_F(SXSoundFileDrops, SayThatTheyFollowTheTempoFromTheFirstTime) {
    ZKFilePath* path = recordings.write("Loop.wav", {72, 71, 67, 64});
    const auto getPicture = [&](bool adaptsNotes) {
        host.adaptsNotes = adaptsNotes;
        const ZKRef<ZKDraggingInfo> info = drag(path, getPointAtTime(1));
        const ZKScopeExit end([&] { view->dragExited(info); });
        view->dragUpdated(info);
        draw();
        return readPixels(window->getRootView()->getPlatformWindow()->picture());
    };
    // Path, place and zoom are the same for both pictures, so the difference comes from the host's
    // setting alone.
    EXPECT_TRUE(getPicture(true) != getPicture(false));
}

TEST_F(SXSoundFileDrops, ShowTheNotesOfAnalysedSounds) {
    ZKFilePath* path = recordings.write("Answer.wav", {72, 71, 67, 64});
    const ZKRef<SXDetectSoundfileParameters> parameters = SXDetectSoundfileParameters::createForSoundFile(path);
    parameters->setNotesHaveTonalMeaning(true);
    // Analyses the sound in advance, so that its notes can be shown on the first drag.
    SXSourceWavePool::getSharedPool()->ensureDetected(parameters, path);
    host.adaptsNotes = true;
    view->setPitchSnapMode(SXPitchModeScale);
    view->dragUpdated(drag(path, getPointAtTime(1)));
    keepPicture("drop-notes");
    view->dragExited(drag(path, {}));

    // The second note and most of the third one.
    const ZKRef<ZKDraggingInfo> info = drag(path, getPointAtTime(3.2), "0.4,0.9");
    EXPECT_EQ(view->dragUpdated(info), ZKDraggingInfo::Copy);
    // Follows the order of a real drop: prepare, perform, then conclude. The range starts at 0.4
    // and lasts 0.9 seconds, so it ends at 1.3. With notes of half a second it holds the whole
    // second note and 0.3 seconds of the third, while the last tenth of the first brings no note.
    EXPECT_TRUE(view->prepareDrop(info) && view->performDrop(info));
    view->concludeDrop(info);
    ASSERT_EQ(melody->getMelodyNotes()->getCount(), 8);
    EXPECT_NEAR(getNote(6)->getPitch(), 7100, 5);
    EXPECT_NEAR(getNote(7)->getPitch(), 6700, 5);
}

TEST_F(SXSoundFileDrops, LeaveWhatIsWhereTheyAreSilent) {
    constexpr double silence = -500;
    ZKFilePath* path = recordings.write("Voice 2.wav", {silence, silence, silence, silence, 72, 71});
    drop(path, 0.1);
    std::vector<double> pitches;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
        pitches.push_back(std::round(note->getPitch() / 100));
    // The sound begins with 2 silent seconds. The four notes lying there stay, and the two after
    // them give way to 72 and 71.
    EXPECT_THAT(pitches, ElementsAre(60, 64, 62, 67, 72, 71));
    drop(path, 4.1);
    // Behind the last note there is nothing to keep, so the silence arrives as a note of its own:
    // six, one silent at index 6, and two that sound.
    ASSERT_EQ(melody->getMelodyNotes()->getCount(), 9);
    EXPECT_TRUE(getNote(6)->isSilence()) << "which follows the tempo with the notes";
}
