/*
 * Checks the score strip above a note editor: what it writes for a song, where it places the
 * notes, and how it answers clicks, drags, zooming and changes of key or style. The fixture puts
 * both views into one window and links them, so that they scroll and select together. A test
 * changes the song or a view, calls draw() where the views must catch up, and reads the score
 * notes back from the representations. Times are in seconds and note positions in quanta; at the
 * song's tempo one second is two quarter notes.
 */
#include "Common/Application/Score/SXScoreNoteView.h"

#include "Common/Application/Score/SXScoreNoteRep.h"
#include "Common/Application/Score/SXScoreVertiRulerView.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Rulers/SXEditorVertiRulerView.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/Model/ZKUndoManager.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/Common/Application/SampleSong.h"
#include "tests/Common/UserInterface/SampleImages.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

constexpr float windowWidth = 900;
constexpr float stripHeight = 65;
// Unit of the positions and durations of score notes; a time of 1.5 s is 3 * quarter.
constexpr int32_t quarter = SXQuantaPerQuarterNote;

class SongEditor : public SXEditorView {
public:
    SXArrangement* getArrangement() override { return phrase; }
    bool hasToolInspectors() override { return false; }

    // Null at first and handed out by getArrangement as it is, so it has to be set before the
    // editor is put to use.
    ZKRef<SXArrangement> phrase;
};

/// A note editor with its score above it, as in a window of the application.
struct SXScoreNoteViewTest : WindowFixture, SampleImages, Test {
    explicit SXScoreNoteViewTest(std::span<const SampleSong::Tone> tune = SampleSong::tune) : song(tune) {
        window->setContentSize({windowWidth, 300});
        scrollView->setFrame({0, 0, windowWidth, 300});
        window->addSubview(scrollView);
        editor->phrase = song.phrase;
        editor->setFrame({0, 0, windowWidth, 300});
        scrollView->setDocumentView(editor);
        scrollView->setVerticalRulerView(ZKNew<SXEditorVertiRulerView>());

        score->setFrame({0, 0, windowWidth, stripHeight});
        // The link goes both ways: the score takes its notes from the editor, and the editor knows
        // the score as its secondary view. As the horizontal client of the scroll view, the
        // score's clip view follows sideways scrolling.
        score->setEditorView(editor);
        scoreClip->setEnclosingFrame({0, 0, windowWidth, stripHeight});
        scoreClip->setDocumentView(score);
        scoreClip->setVerticalRulerView(ruler);
        scrollView->setHorizontalClient(scoreClip);
        editor->setSecondaryView(score);
        // Comes after the views are linked, so that the score learns of the song too. Drawing once
        // lets a test ask for written notes at the start.
        editor->setArrangement(song.phrase);
        draw();
    }
    // The representations refer to notes of the song, so they are removed while it exists. The
    // window belongs to a base and outlives the views, so they are taken out of it.
    ~SXScoreNoteViewTest() override {
        editor->removeAllRepresentations();
        scrollView->removeFromSuperview();
    }

    void draw() {
        editor->invalidateChangedRepresentations();
        score->invalidateChangedRepresentations();
        window->displayIfNeeded();
    }
    void keep(const std::string& name) {
        draw();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
    }
    // In the order of the score and without rests: the 11 tones of the tune give 9 entries. The
    // pointers belong to the score, so ask again after a change instead of keeping them. The cast
    // relies on the score having no other kind of representation directly below the current one.
    std::vector<SXScoreNoteRep*> getWrittenNotes() const {
        std::vector<SXScoreNoteRep*> notes;
        for (ZTDisplayRep* representation : score->getCurrentRepresentation()->getSubRepresentations()) {
            representation->getBounds(); // lays it out
            notes.push_back(static_cast<SXScoreNoteRep*>(representation));
        }
        return notes;
    }
    std::vector<int32_t> getPositions() const {
        std::vector<int32_t> positions;
        for (const SXScoreNoteRep* note : getWrittenNotes())
            positions.push_back(note->getScoreNote().position);
        return positions;
    }
    platform::PixelPoint at(float x, float y) const {
        const ZKPoint point = score->convertPointToScreen({x, y});
        return {static_cast<int>(point.x), static_cast<int>(point.y)};
    }
    // Points 15 above the note's y, where clicks and drags are meant to hit it. With a value for
    // right, the point lies that far beside the note and serves as the end of a drag.
    platform::PixelPoint atNote(size_t index, float right = 0) const {
        const SXScoreNote& note = getWrittenNotes()[index]->getScoreNote();
        return at(note.x + right, note.y - 15);
    }

    // Declared before the views, so it is destroyed after them.
    SampleSong song;
    ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    ZKRef<ZKClipView> scoreClip = ZKNew<ZKClipView>();
    ZKRef<SongEditor> editor = ZKNew<SongEditor>();
    ZKRef<SXScoreNoteView> score = ZKNew<SXScoreNoteView>();
    ZKRef<SXScoreVertiRulerView> ruler = ZKNew<SXScoreVertiRulerView>();
};

/// A bass in B flat major, with triplets, sixteenths and a note that isn't in the key.
constexpr SampleSong::Tone bassLine[] = {{1.5, 46},     {0.25, 48},    {0.25, 50}, {1, 53},   {1.0 / 3, 51},
                                         {1.0 / 3, 50}, {1.0 / 3, 48}, {2, 46},    {0.5, 52}, {0.5, 53},
                                         {1, 41},       {3, 46},       {1, 0}};

struct SXScoreNoteViewOfBass : SXScoreNoteViewTest {
    // TEST_F makes its fixture without arguments, so another tune needs a type of its own.
    SXScoreNoteViewOfBass() : SXScoreNoteViewTest(bassLine) {}
};

/// Whose own images are light.
struct SXScoreNoteViewOfProduct : ZKPoolScope, ProductLook, SXScoreNoteViewTest {};

} // namespace

TEST_F(SXScoreNoteViewOfBass, StandsOnTheSameStaff) {
    // The scale is changed behind the views' backs, so the score has to be told to display again.
    song.phrase->getToneScale()->setKeyFromScale(10);
    score->setNeedsDisplay();
    keep("score-view-bass");
    std::vector<int32_t> pitches;
    for (const SXScoreNoteRep* note : getWrittenNotes())
        pitches.push_back(note->getScoreNote().pitch);
    // The bass is written two octaves higher than the tune would be: key 46 gives 46 - 36 = 10
    // here, while key 67 gives 67 - 60 = 7 in the tune. That brings the low notes onto the same
    // staff.
    EXPECT_THAT(pitches, ElementsAre(10, 12, 14, 17, 15, 14, 12, 10, 16, 17, 5, 10));
    EXPECT_EQ(getWrittenNotes()[0]->getScoreNote().keySignature, -2);
}

TEST_F(SXScoreNoteViewTest, WritesAGroupAsOneNote) {
    const size_t count = getWrittenNotes().size();
    // Two neighbours of half a quarter note each, starting at one quarter note. As a group they
    // are one note at that position which lasts a whole quarter note, and a click on it selects
    // both.
    const ZKRef<ZKList> notes = ZKList::createWithObjects(song.getNote(1), song.getNote(2));
    song.melody->makeNoteGroup(notes);
    SXZoroView::setWantsNoteGroupSelection(true);
    // The switch is static and would carry over into other tests, so it is reset even if an ASSERT
    // leaves early.
    const ZKScopeExit end([] { SXZoroView::setWantsNoteGroupSelection(false); });
    editor->updateNoteGroupDisplay();
    ASSERT_EQ(getWrittenNotes().size(), count - 1);
    EXPECT_EQ(getWrittenNotes()[1]->getScoreNote().position, quarter);
    EXPECT_EQ(getWrittenNotes()[1]->getScoreNote().duration, quarter);
    desktop.click(atNote(1));
    EXPECT_EQ(editor->getSelectedNotes()->getCount(), 2);

    ZKUndoManager* undoManager = song.phrase->getUndoManager();
    // Ends the undo step that holds the grouping, so that undo() takes it back as a whole.
    undoManager->closeCurrentFrame();
    undoManager->undo();
    draw();
    EXPECT_EQ(getWrittenNotes().size(), count);
    undoManager->redo();
    draw();
    EXPECT_EQ(getWrittenNotes().size(), count - 1);
}

TEST_F(SXScoreNoteViewTest, WritesWhatWasSung) {
    std::vector<std::pair<int32_t, int32_t>> notes;
    for (const SXScoreNoteRep* note : getWrittenNotes())
        notes.emplace_back(note->getScoreNote().position, note->getScoreNote().pitch);
    // Positions add up the lengths before them: 1 + 0.5 + 0.5 puts the fourth note at 2 quarter
    // notes. The rest at 5.5 has no entry, but it moves the next note to 6.
    EXPECT_THAT(notes, ElementsAre(Pair(0, 7), Pair(quarter, 9), Pair(quarter * 3 / 2, 11), Pair(2 * quarter, 14),
                                   Pair(quarter * 7 / 2, 12), Pair(4 * quarter, 11), Pair(5 * quarter, 6),
                                   Pair(6 * quarter, 2), Pair(7 * quarter, 7)));
    EXPECT_EQ(getWrittenNotes()[0]->getScoreNote().keySignature, 1);
    keep("score-view");
    editor->zoomBy(0.5F, 1, SXZoroView::ZoomsHorizontally);
    keep("score-view-small");
    editor->zoomBy(4, 1, SXZoroView::ZoomsHorizontally);
    keep("score-view-large");
}

TEST_F(SXScoreNoteViewTest, StandsWhereTheEditorsNotesAre) {
    const auto getDistance = [&] {
        draw();
        // The fourth note starts after two quarter notes, which is second 1. The distance has to
        // stay at 14 when the zoom doubles, so it is a fixed offset and not a stretch of time.
        return getWrittenNotes()[3]->getScoreNote().x - editor->getXForTime(1);
    };
    EXPECT_NEAR(getDistance(), 14, 1);
    editor->zoomBy(2, 1, SXZoroView::ZoomsHorizontally);
    EXPECT_NEAR(getDistance(), 14, 1);
    EXPECT_EQ(score->getFrame().width, editor->getFrame().width);
    // The rectangle reaches to 100 + 840 = 940, beyond the 900 of the window, so the editor has to
    // scroll. The check against 0 makes sure that it did, as two unscrolled views would agree as
    // well.
    editor->scrollRectToVisible({100, 0, windowWidth - 60, 100});
    EXPECT_EQ(score->getVisibleRect().x, editor->getVisibleRect().x);
    EXPECT_GT(score->getVisibleRect().x, 0);
}

TEST_F(SXScoreNoteViewTest, HasOneLineForNotesWithoutPitch) {
    EXPECT_TRUE(score->hasFiveLines());
    song.melody->_setNotesHaveTonalMeaning(false);
    score->setNeedsDisplay();
    EXPECT_FALSE(score->hasFiveLines());
    // Without pitch the notes share one height, about the middle of the strip of 65.
    for (const SXScoreNoteRep* note : getWrittenNotes())
        EXPECT_EQ(note->getScoreNote().y, 32);
    keep("score-view-drums");
}

TEST_F(SXScoreNoteViewTest, ShowsTheKey) {
    for (const int32_t key : {0, 4, 11, 6}) {
        song.phrase->getToneScale()->setKeyFromScale(key);
        score->setNeedsDisplay();
        // The ruler is a view of its own and has to be told separately.
        ruler->setNeedsDisplay();
        keep("score-view-key-" + std::to_string(key));
        EXPECT_EQ(getWrittenNotes()[0]->getScoreNote().keySignature, song.phrase->getToneScale()->getKeyAccidentals());
    }
}

TEST_F(SXScoreNoteViewOfProduct, CanBeReadInEachStyle) {
    // The style is shared by the whole process, so the default one is selected again at the end.
    const ZKScopeExit end([] { SXAppearance::selectAppearanceStyle(SXAppearance::getDefaultStyleName()); });
    // Plain average of red, green and blue, from 0 for black to 255 for white.
    const auto getLightness = [](platform::Color color) {
        return static_cast<int>((color >> 16 & 0xFF) + (color >> 8 & 0xFF) + (color & 0xFF)) / 3;
    };
    /// How much the strongest pixel there differs from the paper.
    const auto getContrast = [&](ZKView* view, ZKRect rect) {
        const platform::Surface& picture = window->getRootView()->getPlatformWindow()->picture();
        const ZKPoint corner = view->convertPointToView({rect.x, rect.y}, window->getRootView());
        const int paper = getLightness(SXAppearance::getSharedAppearance()->getCanvasColor()->getPixelColor());
        int contrast = 0;
        for (int y = 0; y < static_cast<int>(rect.height); ++y)
            for (int x = 0; x < static_cast<int>(rect.width); ++x) {
                const int there =
                    getLightness(picture.pixel(static_cast<int>(corner.x) + x, static_cast<int>(corner.y) + y));
                // Keeps the largest difference in either direction, so light ink on dark paper
                // counts like dark ink on light paper. Black on white would give 255.
                contrast = std::max(contrast, std::abs(there - paper));
            }
        return contrast;
    };
    for (ZKString* style : ZKEach<ZKString>(SXAppearance::getAppearanceStyleNames())) {
        SXAppearance::selectAppearanceStyle(style);
        // The change of style reaches the views through queued notifications, which have to be
        // delivered before the picture is taken.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        keep(std::string("score-view-style-") + style->getUTF8String());
        const SXScoreNote& note = getWrittenNotes()[3]->getScoreNote();
        EXPECT_GT(getContrast(score, {note.x, note.y - 30, 8, 30}), 120) << style->getUTF8String();
        // Leaves out the last two pixels at the right and at the bottom, so that something drawn
        // along the edge can't pass for a readable staff.
        EXPECT_GT(getContrast(ruler, {0, 0, ruler->getFrame().width - 2, stripHeight - 2}), 120)
            << style->getUTF8String();
    }
}

TEST_F(SXScoreNoteViewTest, IsDrawnAnewInAnotherStyle) {
    class OtherView : public SXScoreNoteView {
    public:
        // Counts the requests instead of passing them on, so this view is not redrawn by them.
        void setNeedsDisplay() override { ++redrawCount; }
        int32_t redrawCount = 0;
    };
    const ZKRef<OtherView> open = ZKNew<OtherView>();
    editor->setSecondaryView(open);
    // Declared after the other view, so it runs before that is released and the editor has its
    // usual score back by then.
    const ZKScopeExit end([&] {
        editor->setSecondaryView(score);
        SXAppearance::selectAppearanceStyle(SXAppearance::getDefaultStyleName());
    });
    // Delivers what is still waiting before the count starts at 0, so that only the change of
    // style can raise it.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    open->redrawCount = 0;
    SXAppearance::selectAppearanceStyle("Blue"_zk);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_GT(open->redrawCount, 0);
}

TEST_F(SXScoreNoteViewTest, SelectsTheNoteThatIsClicked) {
    desktop.click(atNote(3));
    ASSERT_EQ(editor->getSelectedNotes()->getCount(), 1);
    EXPECT_EQ(editor->getSelectedNotes()->getFirstObject(), getWrittenNotes()[3]->getNote());
    // The position jumps to the start of the note: two quarter notes, or 1 s.
    EXPECT_DOUBLE_EQ(editor->getCurrentPosition(), 1);

    // The last note ends at 4.5 s, so 4.6 s lies in the closing rest. A click there sets the
    // position to the place itself; the tolerance allows for the point being cut to whole pixels.
    desktop.click(at(editor->getXForTime(4.6), 60));
    EXPECT_NEAR(editor->getCurrentPosition(), 4.6, 0.02);
}

TEST_F(SXScoreNoteViewTest, MovesNotesAlongTheGrid) {
    editor->setQuantizeQuanta(quarter);
    editor->setTool(SXEditQuantizeTool, nullptr);
    draw();
    const std::vector<int32_t> before = getPositions();
    // A second holds two quarter notes, so a quarter note is half as wide as a second.
    const float pixelsPerQuarterNote = editor->getPixelsPerSecond() / 2;

    desktop.dragPointer(atNote(7), atNote(7, 0.2F * pixelsPerQuarterNote));
    EXPECT_EQ(getPositions(), before) << "the next place is farther away";
    // A drag of 0.6 quarter notes moves the note by half a one: from 6 to 6.5 quarter notes, which
    // is 3.25 s. The drag of 0.2 before it was too short to reach that place.
    desktop.dragPointer(atNote(7), atNote(7, 0.6F * pixelsPerQuarterNote));
    std::vector<int32_t> after = before;
    after[7] += quarter / 2;
    EXPECT_EQ(getPositions(), after);
    EXPECT_DOUBLE_EQ(editor->getCurrentPosition(), 3.25);
}

TEST_F(SXScoreNoteViewTest, ChangesPitchesStepByStep) {
    editor->setTool(SXEditPitchTool, nullptr);
    draw();
    const auto dragBy = [&](int way) {
        // Looked up anew for every drag, because the note's place in the score changes with its
        // pitch.
        const platform::PixelPoint start = atNote(0);
        desktop.dragPointer(start, {start.x, start.y + way});
        draw();
        return getWrittenNotes()[0]->getScoreNote().pitch;
    };
    // Upwards is negative. Five pixels are too few for a step, seven are enough, and seven the
    // other way bring the first pitch back.
    EXPECT_EQ(dragBy(-5), 7);
    EXPECT_GT(dragBy(-7), 7);
    EXPECT_EQ(dragBy(7), 7);
}

TEST_F(SXScoreNoteViewTest, OutlivesTheEditor) {
    // With no editor the score still has to bear a click and a redraw, and its staff origin falls
    // back to the zero point.
    score->setEditorView(nullptr);
    desktop.click(at(100, 30));
    draw();
    EXPECT_EQ(score->getStaffOrigin(), ZKPoint());
}
