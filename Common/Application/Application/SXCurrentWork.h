#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>
#include <utility>

class SXArrangement;
class SXArrangementController;
class SXArrangementDocument;
class SXEditorController;
class SXMelody;
class SXZoroView;
class SXZoroViewController;
class ZKDocument;

/// What the user works on. One window controller is the current one; its document, the arrangement in that and the view
/// follow from it. Where there is none, getters answer null, false or 0 and the other operations do nothing.
class SXCurrentWork {
public:
    virtual ~SXCurrentWork() = default;

    /// That of the application; null where another kind of application runs.
    static SXCurrentWork* get();

    /// Called by the controllers, when their window comes to the front or closes. Whoever shows what is current
    /// follows.
    virtual void setCurrentController(SXZoroViewController* controller) = 0;
    SXZoroViewController* getCurrentController() const { return _controller; }
    void controllerWillGo(const SXZoroViewController* controller);
    SXArrangementDocument* getCurrentDocument() const;
    SXArrangement* getCurrentArrangement() const { return _arrangement; }
    /// For a while, as when a sound is detected. Answers the one before.
    SXArrangement* exchangeCurrentArrangement(SXArrangement* arrangement) {
        return std::exchange(_arrangement, arrangement);
    }
    SXZoroView* getCurrentZoroView() const;
    SXMelody* getCurrentMelody() const;

    /// How the current view counts time.
    int32_t getTimeDisplayMode() const;
    /// Whether the current view edits notes, and not the analysis of a recording.
    bool canEditNotes() const;
    /// Whether notes may follow changes of the tempo map.
    bool canStretchNotes() const;
    /// For the user's step that is under way in the current arrangement. The title is translated.
    void nameUndoStep(const char* title);

    // -- The windows of the current document

    SXEditorController* getCurrentEditorController();
    bool isEditorControllerCurrent();
    SXEditorController* getEditorControllerShowingMelody(SXMelody* melody);
    SXArrangementController* showArrangementController();
    SXArrangementController* showArrangementControllerOfDocument(ZKDocument* document);
    void removeMelodyFromEditors(SXMelody* melody);
    void selectTrackInArrangementWindow(int32_t trackIndex);
    /// At a time in seconds, or at the current position where no text is given.
    void openEditorForTrack(int32_t trackIndex, ZKString* position);
    void scrollToMarkerAtIndex(int32_t index);

protected:
    /// The document's undo manager becomes the current one, too.
    void makeCurrent(SXZoroViewController* controller);

private:
    SXZoroViewController* _controller = nullptr; ///< not retained
    SXArrangement* _arrangement = nullptr;       ///< that of its document
};
