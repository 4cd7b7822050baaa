#pragma once

#include "Common/UserInterface/Representations/ZTDisplayRep.h"
#include "tests/Common/Model/Detection/SampleAnalysedFile.h"
#include "tests/Common/UserInterface/Views/SampleEditorView.h"

/// The same phrase, with what a tool shows of it. In the window a second is 100 pixels wide, from 20 on, and a semitone
/// 10 pixels high; the first note, C5, is in the middle.
struct EditorItemsFixture : EditorFixture {
    explicit EditorItemsFixture(int32_t noteCount = 8) : EditorFixture(noteCount) { setScales(0.1F); }

    static constexpr float middle = 200;
    void setScales(float pixelsPerCent, float pixelsPerSecond = 100, float pitch = 6000) {
        view->setScales(pixelsPerSecond, pixelsPerCent);
        clipView->scrollToPoint(
            {view->getOriginX() - 20, std::round(view->getOriginY() - pitch * pixelsPerCent) - middle});
    }
    /// As the window shows it.
    ZKRect onScreen(ZKRect rect) const {
        const ZKRect visibleRect = view->getVisibleRect();
        return {rect.x - visibleRect.x, rect.y - visibleRect.y, rect.width, rect.height};
    }
    ZKRect getPlace(int32_t index, ZTRepresentationType type) { return onScreen(getRep(index, type)->getBounds()); }
    /// From the back to the front.
    void show(SXNoteTool tool, const ZTRepresentationTypes& types) {
        view->getCurrentRepresentation()->setRepTypes({});
        view->chooseTool(tool);
        view->shownTypes = types;
        view->updateRepresentationTypes();
        view->discardDrawing();
    }
    template <class Representation = ZTDisplayRep>
    Representation* getRep(int32_t index, ZTRepresentationType type) {
        return static_cast<Representation*>(
            view->getCurrentRepresentation()->findSubRepresentation(sample.getNote(index), type));
    }
    /// Puts a recorded voice in the place of the phrase.
    void record(std::span<const SampleTone> tones, double duration) {
        recording.emplace(renderTones(tones, duration, 44100));
        view->removeAllRepresentations();
        releaseNotes(sample.melody);
        const ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
        waveSegment->initFromDetectedSourceWave(recording->sourceWave);
        waveSegment->insertIntoMelodyAtTime(sample.melody, nullptr, 0);
        sample.melody->findScorePositions(nullptr, 0);
        view->setArrangement(sample.phrase);
    }
    void drawPicture(const std::string& name) {
        draw();
        keepPicture(name);
    }

    std::optional<SampleAnalysedFile> recording;
};
