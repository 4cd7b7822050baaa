#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorHorizRulerView.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorVertiRulerView.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "benchmarks/Support/Comparison.h"
#include "tests/Common/Model/Arrangements/SampleArrangement.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <ctime>

namespace {

constexpr int32_t noteCount = 2000;
constexpr int32_t notesInEachSegment = 20;

/// The note editor as it stands in the panel, with a long phrase. The middle of it is seen.
class NoteEditor : public WindowFixture {
public:
    NoteEditor() {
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
        view->scrollToTime(SXZoroView::AtMiddle, _sample.getNote(noteCount / 2)->getStartTime());
        draw();
    }
    ~NoteEditor() {
        view->setArrangement(nullptr);
        window->getRootView()->breakResponderChain();
    }

    /// What follows every event.
    void draw() {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        view->invalidateChangedRepresentations();
        window->displayIfNeeded();
    }
    ZTDisplayRep* getMiddleNote() {
        return view->getCurrentRepresentation()->findSubRepresentation(_sample.getNote(noteCount / 2),
                                                                       OVEditorNoteRepType);
    }
    void scrollBy(float x) {
        ZKClipView* clipView = _scrollView->getClipView();
        const ZKPoint position = clipView->getScrollPosition();
        clipView->scrollToPointAndUpdateScrollers({position.x + x, position.y});
    }

    ZKRef<OVEditorView> view = ZKNew<OVEditorView>();

private:
    const ProductLook _look;
    SampleArrangement _sample{notesInEachSegment, noteCount / notesInEachSegment};
    ZKRef<ZKScrollView> _scrollView = ZKNew<ZKScrollView>();
};

double getProcessorTime() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

/// What a screen that shows 60 pictures a second leaves for each.
void spendTimeOfOnePicture() {
    for (const double end = getProcessorTime() + 1 / 60.0; getProcessorTime() < end;)
        continue;
}

} // namespace

ZK_COMPARE("drag a note of 2,000 to another pitch", 2) {
    NoteEditor editor;
    const ZKRect lowArea = editor.getMiddleNote()->getExtendedBounds();
    const ZKPoint low{lowArea.x + lowArea.width / 2, lowArea.y + lowArea.height / 2};
    const ZKPoint high{low.x, low.y - 200 * editor.view->getPixelsPerCent()};
    ZKPoint point = low;
    const auto drag = [&] {
        const ZKPoint next = point == low ? high : low;
        editor.view->mouseDragged(next, std::exchange(point, next), 0);
        editor.draw();
    };
    editor.view->mouseDown(point, 0, 1);
    drag();
    const ZKRect highArea = editor.getMiddleNote()->getExtendedBounds();
    if (highArea.y >= lowArea.y)
        std::abort(); // it must move, or this says nothing
    compare(drag, [&] {
        editor.view->displayRect(lowArea);
        editor.view->displayRect(highArea);
    });
    editor.view->mouseUp(point, 0);
}

ZK_COMPARE("scroll the note editor, beside 1/60 s", 0.5) {
    NoteEditor editor;
    float step = 40;
    compare(
        [&] {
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
            factor = 1 / factor;
            editor.view->zoomBy(factor, factor, SXZoroView::ZoomsHorizontally | SXZoroView::ZoomsVertically);
            editor.draw();
        },
        spendTimeOfOnePicture);
}
