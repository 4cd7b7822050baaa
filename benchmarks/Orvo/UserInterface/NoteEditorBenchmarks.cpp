/*
 * Times the note editor while notes are dragged and while it is scrolled or zoomed. The peer
 * spends one sixtieth of a second of processor time, so a ratio is the share of one picture that a
 * step takes: 0.05 stands for about 0.83 ms. NoteEditor sets up the window once, and each measured
 * step ends with its draw. The steps go back and forth, so the view stays near its starting state
 * however many runs there are.
 */
#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorHorizRulerView.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorVertiRulerView.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "benchmarks/Support/Comparison.h"
#include "benchmarks/Support/PictureTime.h"
#include "tests/Common/Model/Arrangements/SampleArrangement.h"
#include "tests/Common/UserInterface/SampleImages.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

namespace {

constexpr int32_t notesInEachSegment = 20;

/// The note editor as it stands in the panel, with a long phrase. The middle of it is seen.
class NoteEditor : public WindowFixture {
public:
    // The note count should be a multiple of 20, as the division drops the rest: 2000 notes make
    // 100 segments with note 1000 as the middle, and 1500 make 75 with note 750.
    explicit NoteEditor(int32_t noteCount = 2000)
        : _middle(noteCount / 2), _sample(notesInEachSegment, noteCount / notesInEachSegment) {
        OVAppearance::getSharedAppearance()->loadAppearanceColors();
        window->setContentSize({964, 430});
        _scrollView->setFrame({0, 0, 964, 430});
        _scrollView->setHasHorizontalScroller(true);
        _scrollView->setHasVerticalScroller(true);
        _scrollView->setHorizontalRulerView(ZKNew<OVEditorHorizRulerView>());
        _scrollView->setVerticalRulerView(ZKNew<OVEditorVertiRulerView>());
        _scrollView->setDocumentView(view);
        window->getRootView()->addSubview(_scrollView);
        view->setArrangement(_sample.phrase);
        view->scrollToTime(SXZoroView::AtMiddle, _sample.getNote(_middle)->getStartTime());
        // Draws once before anything is timed, so that the measured steps begin with a window that
        // has been shown.
        draw();
    }
    ~NoteEditor() {
        // The members still live while this body runs, so the view lets go of the arrangement
        // before _sample is destroyed.
        view->setArrangement(nullptr);
        window->getRootView()->breakResponderChain();
        SXAppearance::selectAppearanceStyle("Flat"_zk); // which needs no skin
    }

    /// What follows every event.
    void draw() {
        // The order matters: notifications may change the view, the changed parts are then
        // invalidated, and displayIfNeeded draws what has been marked by then. Sent later, a
        // notification would miss this picture.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        view->invalidateChangedRepresentations();
        window->displayIfNeeded();
    }
    ZTDisplayRep* getMiddleNote() {
        return view->getCurrentRepresentation()->findSubRepresentation(_sample.getNote(_middle), OVEditorNoteRepType);
    }
    void scrollBy(float x) {
        ZKClipView* clipView = _scrollView->getClipView();
        const ZKPoint position = clipView->getScrollPosition();
        clipView->scrollToPointAndUpdateScrollers({position.x + x, position.y});
    }

private:
    const SampleImages _images; // before all that shows them
    const ProductLook _look;
    const int32_t _middle;
    SampleArrangement _sample;

public:
    const ZKRef<OVEditorView> view = ZKNew<OVEditorView>();

private:
    ZKRef<ZKScrollView> _scrollView = ZKNew<ZKScrollView>();
};

/// Drags the note in the middle up and down, with all that are selected.
class PitchDrag {
public:
    // Grips the note at its centre and takes a second point 200 cents, or two semitones, higher.
    // The y axis points down, so higher means a smaller y. The editor must have drawn the note
    // already, since its bounds are read here.
    explicit PitchDrag(NoteEditor& editor) : _editor(editor) {
        const ZKRect area = editor.getMiddleNote()->getExtendedBounds();
        _point = _low = {area.x + area.width / 2, area.y + area.height / 2};
        _high = {_low.x, _low.y - 200 * editor.view->getPixelsPerCent()};
        editor.view->mouseDown(_point, 0, 1);
        // _point equals _low now, so this step goes to _high, and the note's y must become
        // smaller.
        step();
        if (editor.getMiddleNote()->getExtendedBounds().y >= area.y)
            std::abort(); // it must move, or this says nothing
    }
    // Ends the drag where the pointer was last. The editor must still live then, so it has to be
    // declared before the drag.
    ~PitchDrag() { _editor.view->mouseUp(_point, 0); }

    void step() {
        const ZKPoint next = _point == _low ? _high : _low;
        // std::exchange passes on the previous point and stores the new one, so that the next step
        // goes the other way.
        _editor.view->mouseDragged(next, std::exchange(_point, next), 0);
        _editor.draw();
    }

private:
    NoteEditor& _editor;
    ZKPoint _low;
    ZKPoint _high;
    ZKPoint _point;
};

} // namespace

ZK_COMPARE("drag a note of 2,000 to another pitch, beside 1/60 s", 0.05) {
    NoteEditor editor;
    PitchDrag drag(editor);
    compare([&] { drag.step(); }, spendTimeOfOnePicture);
}

ZK_COMPARE("drag 1,500 notes to another pitch, beside 1/60 s", 1) {
    NoteEditor editor(1500);
    // Must come before the drag begins, since the mouse button goes down in the constructor of
    // PitchDrag and what is selected then moves along.
    editor.view->selectAllNotes();
    PitchDrag drag(editor);
    compare([&] { drag.step(); }, spendTimeOfOnePicture);
}

ZK_COMPARE("scroll the note editor, beside 1/60 s", 0.5) {
    NoteEditor editor;
    float step = 40;
    compare(
        [&] {
            // The sign changes before use: the first run scrolls by -40, the second by 40, and so
            // on between the same two places.
            editor.scrollBy(step = -step);
            editor.draw();
        },
        spendTimeOfOnePicture);
}

ZK_COMPARE("zoom the note editor, beside 1/60 s", 0.5) {
    NoteEditor editor;
    float factor = 1.165F;
    compare(
        [&] {
            // Alternates between about 0.858 and 1.165, whose product is 1, so two runs bring the
            // zoom back, apart from rounding.
            factor = 1 / factor;
            editor.view->zoomBy(factor, factor, SXZoroView::ZoomsHorizontally | SXZoroView::ZoomsVertically);
            editor.draw();
        },
        spendTimeOfOnePicture);
}
