/*
 * Measures one step of a mouse drag that moves 1,500 selected notes, against the time of one
 * picture at 60 Hz. LongSong fills a melody with copies of one recording, opens it in an editor
 * and then plays the part of the mouse: beginDrag, some calls of drag, endDrag, in that order.
 * Each of them ends with finishEvent, so the work that follows an event is part of what is
 * measured. The point of the last event is shared state, from which the next step starts.
 */
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "benchmarks/Support/Comparison.h"
#include "benchmarks/Support/PictureTime.h"
#include "tests/BuiltFiles.h"
#include "tests/Common/Application/SampleApplication.h"
#include "tests/Common/Model/SampleSourceWave.h"
#include "tests/ZKUserInterface/ProductLook.h"

namespace {

constexpr int32_t notesInRecording = 20;

/// A document of the editing application that plays a recording again and again. All notes are selected in its editor.
class LongSong : SampleApplication {
public:
    // The count goes up by whole recordings of 20 notes: 1,500 notes make 75 segments, and 1,510
    // would make 76. All of them share one source wave.
    explicit LongSong(int32_t noteCount) {
        ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
        SXArrangementDocument* document = openNewDocument();
        const ZKRef<SXMelody> melody = ZKNew<SXMelody>();
        const ZKRef<SXSourceWave> recording = SampleSourceWave::make(notesInRecording);
        for (int32_t count = 0; count < noteCount; count += notesInRecording) {
            const ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
            waveSegment->initFromDetectedSourceWave(recording);
            // Each segment starts where the one before it ends: the second at 20 note lengths, the
            // third at 40.
            waveSegment->insertIntoMelodyAtTime(melody, melody->getMelodyNotes()->getLastObject<SXMelodyNote>(),
                                                count * SampleSourceWave::noteLength);
        }
        melody->_setNotesHaveTonalMeaning(true);
        document->addMelody(melody);
        ZKRunPostEventProcessing(nullptr);
        _view = document->createEditorController(ZKList::createWithObjects(melody))->getEditorView();
        _view->setTool(SXEditPitchTool, nullptr);
        _view->selectAllNotes();
        finishEvent();
    }
    // The packet is set on the application class and not on this object, so it would outlast the
    // song. This body runs before the members and the base class are destroyed.
    ~LongSong() { ZKApplication::setResourcePacket(nullptr); }

    /// Presses the button on a note in the middle.
    void beginDrag() {
        const ZKRect visibleRect = _view->getVisibleRect();
        // Each match overwrites the point, so the last selected note that lies wholly in view is
        // the one that gets the press.
        for (ZTDisplayRep* note : _view->getCurrentRepresentation()->getSelectedSubRepresentations())
            if (const ZKRect area = note->getBounds();
                note->getRepType() == SXEditorNoteRepType && ZKRectContainsRect(visibleRect, area))
                _point = {area.x + area.width / 2, area.y + area.height / 2};
        _view->mouseDown(_point, 0, 1);
        finishEvent();
    }
    void drag(float dy) {
        const ZKPoint next{_point.x, _point.y + dy};
        // std::exchange stores the new point and hands over the old one, so the view gets both
        // ends of the step and finishEvent already reports the new position.
        _view->mouseDragged(next, std::exchange(_point, next), 0);
        finishEvent();
    }
    void endDrag() {
        _view->mouseUp(_point, 0);
        finishEvent();
    }
    float getPitch() const { return _view->getCurrentMelody()->getFirstNote()->getPitch(); }

private:
    void finishEvent() {
        ZKEvent* event = ZKEvent::createMouseEvent(ZKEvent::MouseMoved, _view->convertPointToScreen(_point), 1,
                                                   ZKEvent::LeftButton, 0);
        ZKEvent::setCurrentEvent(event);
        ZKRunPostEventProcessing(event, true);
    }

    const ProductLook _look;
    SXEditorView* _view;
    ZKPoint _point;
};

} // namespace

ZK_COMPARE("drag 1,500 notes of a song to another pitch, beside 1/60 s", 1) {
    LongSong song(1500);
    const float pitch = song.getPitch();
    song.beginDrag();
    float dy = -30;
    song.drag(dy);
    if (song.getPitch() <= pitch)
        std::abort(); // they must move, or this says nothing
    // The sign changes before each step: the first goes down by 30, the next up by 30. So the
    // notes swing between two places however many rounds are run.
    compare([&] { song.drag(dy = -dy); }, spendTimeOfOnePicture);
    song.endDrag();
}
