/*
 * Builds a window with an arrangement of detected melodies, for tests of the track view and of
 * what is shown with it. SampleTunes synthesizes a few tunes, has them analysed and hands out
 * their source waves, from which TracksFixture makes a segment for each track. Tests change the
 * phrase or call perform(), and then draw() or endUserAction() brings the views up to date. The
 * constructor sets the resource packet and the appearance for the whole process and the destructor
 * resets them, so two of these fixtures should not overlap.
 */
#pragma once

#include "Common/Application/Arrangement/SXArrangeHorizRulerView.h"
#include "Common/Application/Arrangement/SXArrangeVertiRulerView.h"
#include "Common/Application/Arrangement/SXArrangementMelodyRep.h"
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/BuiltFiles.h"
#include "tests/Common/Model/Detection/SampleAnalysedFile.h"
#include "tests/Common/Model/Melody/SampleMelody.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

/// Short tunes that somebody has sung, as the detection has heard them. They are detected once for all tests.
class SampleTunes {
public:
    // The first call fills the list, and later ones find it ready. The index wraps around: with
    // three tunes, index 4 gives the second one. Callers with the same tune share one source wave,
    // which stays with the list.
    static SXSourceWave* get(size_t index) {
        static const TestFolder folder; // the files go with the process, which keeps the tunes to its end
        // Allocated and deliberately not deleted, so that no tune is destroyed while the process
        // ends.
        static std::vector<std::unique_ptr<SampleAnalysedFile>>& tunes =
            *new std::vector<std::unique_ptr<SampleAnalysedFile>>;
        if (tunes.empty())
            for (const std::vector<double>& pitches :
                 {std::vector<double>{60, 62, 64, 67, 64, 62, 60, 55}, std::vector<double>{48, 48, 55, 53, 52, 50},
                  std::vector<double>{72, 74, 76, 79, 81, 79, 76, 74, 72, 67}})
                tunes.push_back(std::make_unique<SampleAnalysedFile>(sing(pitches), folder.path()));
        return tunes[index % tunes.size()]->sourceWave;
    }

    static std::string getPath(size_t index) { return get(index)->getSoundFilePath()->getPosixPath()->getUTF8String(); }

private:
    // Tone number i begins at i * 0.5 seconds and lasts 0.45, so the second one sounds from 0.5 to
    // 0.95. Eight pitches make four seconds, the last rest included.
    static std::vector<float> sing(const std::vector<double>& pitches) {
        constexpr double noteLength = 0.5;
        // Keeps equal neighbours apart: the second tune begins with 48 twice, and without a gap
        // that would be one long tone.
        constexpr double rest = 0.05;
        std::vector<SampleTone> tones;
        for (size_t index = 0; index < pitches.size(); ++index) {
            const double start = static_cast<double>(index) * noteLength;
            tones.push_back({start, start + noteLength - rest, pitches[index]});
        }
        return renderTones(tones, static_cast<double>(pitches.size()) * noteLength, 44100);
    }
};

/// The window's controller, as far as the view asks for it.
struct SampleTrackHost final : SXMelodyViewHost {
    // The view gets its phrase through setArrangement() instead.
    SXArrangement* getArrangement() override { return nullptr; }
    bool isNoteAdaptionToTempoActive() override { return adaptsNotes; }
    void setNoteAdaptionToTempoActive(bool isActive) override { adaptsNotes = isActive; }
    void timeScaleDidChange() override {}
    void selectionDidChange(bool) override {}
    ZKRect getInspectorRect() override { return {}; }
    void showAuxiliaryViews(bool) override {}
    // Opens nothing and only notes what was asked for, so that a test can look at it. The pointers
    // do not own the melody or the note.
    void openMelodyInEditor(SXMelody* melody, SXMelodyNote* note) override {
        openedMelody = melody;
        openedNote = note;
    }

    bool adaptsNotes = false;
    SXMelody* openedMelody = nullptr;
    SXMelodyNote* openedNote = nullptr;
};

// Answers with a host of its own in place of a real window controller. The host is a member, so it
// lives as long as the view.
class SampleTrackView : public SXArrangementView {
public:
    SXMelodyViewHost* getWindowController() override { return &host; }
    SampleTrackHost host;
};

/// A phrase at 120 quarter notes a minute with a tune on each track, in a window as the user sees it. Every other track
/// begins two seconds later.
struct TracksFixture : WindowFixture {
    // The views are members and exist already when this body begins. Resources and appearance are
    // set before anything is drawn, and the undo manager is there before the first track, because
    // endUserAction() uses it at the end.
    explicit TracksFixture(int32_t trackCount, ZKSize size = {720, 450}) {
        ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
        SXAppearance::selectAppearanceStyle("Flat"_zk);
        phrase->createUndoManager();
        for (int32_t index = 0; index < trackCount; ++index) {
            phrase->addNewTrack();
            // Even tracks begin at 0 and odd ones at 2 seconds: for track 3, 3 % 2 is 1, times
            // 2.0.
            addTune(index, index % 2 * 2.0);
        }
        window->setContentSize(size);
        scrollView->setFrame({0, 0, size.width, size.height});
        scrollView->setHasHorizontalScroller(true);
        scrollView->setHasVerticalScroller(true);
        scrollView->setHorizontalRulerView(timeRuler);
        scrollView->setVerticalRulerView(headers);
        window->addSubview(scrollView);
        // Larger than the window in both directions, so that there is something to scroll.
        view->setFrame({0, 0, 5000, 1000});
        scrollView->setDocumentView(view);
        view->setArrangement(phrase);
        timeRuler->setArrangement(phrase);
        headers->setArrangement(phrase);
        // Closes the undo frame in which the tracks were made, so that the first action of a test
        // does not become part of it.
        endUserAction();
    }
    // Goes from the outside in: the rulers and the view let go of the phrase before its notes, its
    // undo actions and its resources are released. The image caches are emptied before the
    // resource packet is taken away.
    ~TracksFixture() {
        timeRuler->setArrangement(nullptr);
        headers->setArrangement(nullptr);
        view->removeAllRepresentations();
        view->setArrangement(nullptr);
        scrollView->removeFromSuperview();
        for (SXMelody* melody : ZKEach<SXMelody>(phrase->getMelodies()))
            releaseNotes(melody);
        phrase->getUndoManager()->removeAllActions();
        phrase->releaseResources();
        SXAppearance::selectAppearanceStyle("Gray"_zk);
        ZKImage::releaseCaches();
        ZKApplication::setResourcePacket(nullptr);
    }

    // The index chooses both the track and the tune, so track 3 sings the same tune as track 0.
    // The track must exist already. Score positions are looked for last, when the notes are in the
    // melody.
    void addTune(int32_t trackIndex, double time) {
        SXMelody* melody = getMelody(trackIndex);
        const ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
        waveSegment->initFromDetectedSourceWave(SampleTunes::get(static_cast<size_t>(trackIndex)));
        waveSegment->insertIntoMelodyAtTime(melody, melody->getMelodyNotes()->getLastObject<SXMelodyNote>(), time);
        melody->_setNotesHaveTonalMeaning(true);
        melody->findScorePositions(nullptr, 0);
    }
    SXMelody* getMelody(int32_t trackIndex) const { return phrase->getTrackAtIndex(trackIndex)->getMelody(); }
    SXMelodyNote* getNote(int32_t trackIndex, int32_t noteIndex) const {
        return getMelody(trackIndex)->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(noteIndex);
    }

    // The order matters: a notification may change what has to be painted, then the changed
    // representations are invalidated, and displayIfNeeded() comes last to paint the result.
    void draw() {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        view->invalidateChangedRepresentations();
        window->displayIfNeeded();
    }
    /// Answers what undoing it would be called.
    std::string endUserAction() {
        ZKUndoManager* undoManager = phrase->getUndoManager();
        undoManager->closeCurrentFrame();
        draw();
        ZKUndoStackFrame* frame = undoManager->getLastUndoFrame();
        return frame && frame->getActionName() ? frame->getActionName()->getUTF8String() : std::string();
    }
    // Sends the action straight to the view by its name, without a menu or a key, and ends it as a
    // user's action.
    std::string perform(const char* action) {
        view->performAction(ZKAction::actionWithName(ZKString::createWithCString(action)));
        return endUserAction();
    }

    /// On the screen, of a place in a view.
    static platform::PixelPoint at(ZKView* view, float x, float y) {
        // Fractions are cut off, not rounded: 12.7 becomes pixel 12.
        const ZKPoint point = view->convertPointToScreen({x, y});
        return {ZKTruncate(point.x), ZKTruncate(point.y)};
    }
    // Takes the upper 300 rows over the whole width of the headers, whatever their height is. The
    // window must be at least that high below their origin, as it is at the default size.
    std::vector<platform::Color> getHeaderPixels() const {
        const ZKPoint origin = headers->convertPointToRootView({});
        std::vector<platform::Color> pixels;
        for (int y = 0; y < 300; ++y)
            for (int x = 0; x < ZKTruncate(headers->getBounds().width); ++x)
                pixels.push_back(window->getRootView()->getPlatformWindow()->picture().pixel(x + ZKTruncate(origin.x),
                                                                                             y + ZKTruncate(origin.y)));
        return pixels;
    }
    // Draws first, so that the picture shows the latest changes. The colons below are needed
    // because this method hides the free function of the same name.
    void keepPicture(const std::string& name) {
        draw();
        ::keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
    }

    // The order of the members counts: product and look are ready before the phrase and the views
    // are made, and go after them.
    SampleProductFolder product;
    const ProductLook look;
    ZKRef<SXArrangement> phrase = ZKNew<SXArrangement>();
    ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    ZKRef<SampleTrackView> view = ZKNew<SampleTrackView>();
    ZKRef<SXArrangeHorizRulerView> timeRuler = ZKNew<SXArrangeHorizRulerView>();
    ZKRef<SXArrangeVertiRulerView> headers = ZKNew<SXArrangeVertiRulerView>();
};
