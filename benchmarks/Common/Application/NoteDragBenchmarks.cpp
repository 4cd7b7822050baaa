#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Melody/SXWaveSegment.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "benchmarks/Support/Comparison.h"
#include "benchmarks/Support/PictureTime.h"
#include "tests/Common/Application/SampleApplication.h"
#include "tests/Common/Model/SampleSourceWave.h"
#include "tests/ZKUserInterface/ProductLook.h"

namespace {

/// A document of the editing application, with all notes of a long recording selected in its editor.
class LongRecording : SampleApplication {
public:
    explicit LongRecording(int32_t noteCount) {
        ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(RESOURCE_PACKET))));
        SXArrangementDocument* document = openNewDocument();
        const ZKRef<SXMelody> melody = ZKNew<SXMelody>();
        const ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
        waveSegment->initFromDetectedSourceWave(SampleSourceWave::make(noteCount));
        waveSegment->insertIntoMelodyAtTime(melody, nullptr, 0);
        melody->_setNotesHaveTonalMeaning(true);
        document->addMelody(melody);
        ZKRunPostEventProcessing(nullptr);
        _view = document->createEditorController(ZKList::createWithObjects(melody))->getEditorView();
        _view->setTool(SXEditPitchTool, nullptr);
        _view->selectAllNotes();
        finishEvent();
    }
    ~LongRecording() { ZKApplication::setResourcePacket(nullptr); }

    /// Presses the button on a note in the middle.
    void beginDrag() {
        const ZKRect visibleRect = _view->getVisibleRect();
        for (ZTDisplayRep* note : _view->getCurrentRepresentation()->getSelectedSubRepresentations())
            if (const ZKRect area = note->getBounds();
                note->getRepType() == SXEditorNoteRepType && ZKRectContainsRect(visibleRect, area))
                _point = {area.x + area.width / 2, area.y + area.height / 2};
        _view->mouseDown(_point, 0, 1);
        finishEvent();
    }
    void drag(float dy) {
        const ZKPoint next{_point.x, _point.y + dy};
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
    LongRecording recording(1500);
    const float pitch = recording.getPitch();
    recording.beginDrag();
    float dy = -30;
    recording.drag(dy);
    if (recording.getPitch() <= pitch)
        std::abort(); // they must move, or this says nothing
    compare([&] { recording.drag(dy = -dy); }, spendTimeOfOnePicture);
    recording.endDrag();
}
